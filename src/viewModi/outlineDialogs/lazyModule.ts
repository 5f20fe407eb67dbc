import type { LazyModule } from '../../framework/lazyModules';

/** The dialogs around a page of the notes edition. */
export default { name: 'tavrin.quillory.dialogs', dependencies: ['tavrin.viewModi.outline'] } satisfies LazyModule;
