import type { LazyModule } from '../../framework/lazyModules';

/** The notes edition, with pages made of nested blocks that can refer to each other. */
export default { name: 'tavrin.viewModi.outline', viewTypes: ['OUTLINE'], dependencies: ['tavrin.markdown.plugins'] } satisfies LazyModule;
