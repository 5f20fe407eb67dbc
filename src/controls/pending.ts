/*
 * States what holds while `ControlServiceArrowNavigation` is pending: no cell is selected.
 */
import type { Pending } from '../framework/standIns';

export default {
  ControlServiceArrowNavigation: { meanwhile: 'The table has no selected cell.' },
} satisfies Pending;
