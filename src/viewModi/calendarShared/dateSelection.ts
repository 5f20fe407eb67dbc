import { ObservableValue } from '../../binding/observableValue';
import { type Moment, moment } from '../../shared/dateTime';
import type { CalendarViewMode } from './contracts';
import { toDayNumber } from './days';

/** Returns the start of the previous or the next day, week or month. */
export const stepDate = (date: Moment, { localeUnit, unit }: CalendarViewMode, step: 1 | -1): Moment =>
  date.clone().startOf(localeUnit).add(step, unit);

type ShownMode = Pick<CalendarViewMode, 'id' | 'localeUnit'> & { isOnMobile: boolean };

/** Returns whether the grid shows the day while this date is selected. */
function isShown(day: Moment, selected: Moment, { id, localeUnit, isOnMobile }: ShownMode) {
  if (id !== 'week' || isOnMobile) return selected.isSame(day, id === 'week' ? 'day' : localeUnit);
  // this grid selects the first of its seven days, which can be any day of the week
  const index = toDayNumber(day) - toDayNumber(selected);
  return index >= 0 && index < 7;
}

/** Returns the day that users mean while they look at this week or month, for example when they add an entry. */
export const findMeantDay = (selected: Moment, today: Moment, mode: ShownMode) => (isShown(today, selected, mode) ? today : selected);

/** Whoever has left the calendar on the current day, week or month sees the next one in the morning. Returns null to keep the date. */
export function findDateAfterMidnight(
  selected: Moment,
  mode: ShownMode,
  { yesterday, today }: { yesterday: Moment; today: Moment },
): Moment | null {
  const hasEnded = isShown(yesterday, selected, mode) && !isShown(today, selected, mode);
  if (mode.id === 'week' && !mode.isOnMobile) return hasEnded ? today.clone().startOf('week') : null;
  return hasEnded || selected.isSame(yesterday, 'day') ? today.clone() : null;
}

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
