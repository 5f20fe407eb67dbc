/*
 * Default-exports the name of this lazily loaded module, checked against `LazyModule`.
 */
import type { LazyModule } from '../framework/lazyModules';

export default { name: 'tavrin.apiDocumentation' } satisfies LazyModule;
