import type { LazyModule } from '../../framework/lazyModules';

/** The grid of files that the files view of a list and the one over many lists share. */
export default { name: 'tavrin.viewModi.genericFilesView' } satisfies LazyModule;
