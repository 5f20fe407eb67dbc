/*
 * Exports the module's name, checked against the LazyModule type without widening it.
 */
import type { LazyModule } from '../../framework/lazyModules';

export default { name: 'tavrin.controls.dateTimePicker' } satisfies LazyModule;
