import { ObservableValue } from '../../binding/observableValue';
import { type Moment, moment } from '../../shared/dateTime';
import type { CalendarViewMode } from './contracts';

/** Returns the start of the previous or the next day, week or month. */
export const stepDate = (date: Moment, { localeUnit, unit }: CalendarViewMode, step: 1 | -1): Moment =>
  date.clone().startOf(localeUnit).add(step, unit);

/** The selected date of a calendar screen, and the operations of its header. */
export function makeDateSelection(getViewMode: () => CalendarViewMode) {
  const selectedDate$ = ObservableValue(moment());

  function setSelectedDay({ date }: { date: unknown }) {
    // Also for the selected day: a grid that is still scrolling has left it, and selects another one only when it is at rest.
    if (moment.isMoment(date) && date.isValid()) selectedDate$.setValue(date);
  }

  return {
    selectedDate$,
    setSelectedDay,
    setSelectedDayToToday: () => setSelectedDay({ date: moment().startOf('day') }),
    setSelectedDateToPrevious: () => selectedDate$.setValue(stepDate(selectedDate$.getValue(), getViewMode(), -1)),
    setSelectedDateToNext: () => selectedDate$.setValue(stepDate(selectedDate$.getValue(), getViewMode(), 1)),
  };
}
