/*
 * Exports the name of a lazy module, checked against `LazyModule`.
 */
import type { LazyModule } from '../../framework/lazyModules';

export default { name: 'tavrin.dialogs.tableEditor' } satisfies LazyModule;
