/*
 * Gives the CSV code a module name and imports it only when `load` is called.
 */
import type { LazyModule } from '../../framework/lazyModules';

export default { name: 'tavrin.csv', load: () => import('./main') } satisfies LazyModule;
