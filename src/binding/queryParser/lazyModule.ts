/*
 * `./main`, and the parser it imports, wait until `load` is called.
 */
import type { LazyModule } from '../../framework/lazyModules';

export default { name: 'tavrin.queryParser', load: () => import('./main') } satisfies LazyModule;
