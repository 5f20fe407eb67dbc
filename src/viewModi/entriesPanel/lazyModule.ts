import type { LazyModule } from '../../framework/lazyModules';

/** The panel of entries that a tree, map or timeline does not show, and its button. */
export default { name: 'tavrin.viewModi.entriesPanel' } satisfies LazyModule;
