import type { LazyModule } from '../../framework/lazyModules';

/** The grid of files, which the files view of a list and the view over many lists share. */
export default { name: 'tavrin.viewModi.genericFilesView' } satisfies LazyModule;
