/*
 * Declares the picker's lazy module under the name its directive registers with.
 */
import { declareLazyModule } from '../../framework/modules';

declareLazyModule('tavrin.controls.dateTimePicker');
