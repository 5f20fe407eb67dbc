import type { LazyModule } from '../../../framework/lazyModules';

/** The dialogs for pages of the notes edition. */
export default { name: 'tavrin.quillory.dialogs', dependencies: ['tavrin.viewModi.outline'] } satisfies LazyModule;
