import type { LazyModule } from '../../framework/lazyModules';

/** The Markdown dialect with formulas and highlighted code, and the conversion from HTML. */
export default { name: 'tavrin.markdown.plugins' } satisfies LazyModule;
