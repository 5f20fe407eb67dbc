import type { LazyModule } from '../../framework/lazyModules';

/** The markdown dialect with its formulas and coloured code, and the way back from HTML. */
export default { name: 'tavrin.markdown.plugins' } satisfies LazyModule;
