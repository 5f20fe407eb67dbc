import { ObservableValue } from '../../binding/observableValue';
import { type Moment, moment } from '../../shared/dateTime';
import type { CalendarViewMode } from './contracts';
import { toDayNumber } from './days';

/** Returns the start of the previous or the next day, week or month. */
export const stepDate = (date: Moment, { localeUnit, unit }: CalendarViewMode, step: 1 | -1): Moment =>
  date.clone().startOf(localeUnit).add(step, unit);

/** Whoever has left the calendar on the current day, week or month sees the next one in the morning. Returns null to keep the date. */
export function findDateAfterMidnight(
  selected: Moment,
  { id, localeUnit }: Pick<CalendarViewMode, 'id' | 'localeUnit'>,
  { yesterday, today, isOnMobile }: { yesterday: Moment; today: Moment; isOnMobile: boolean },
): Moment | null {
  if (id === 'week' && !isOnMobile) {
    // this grid selects the first of its seven days, which can be any day of the week
    const isVisible = (day: Moment) => toDayNumber(day) >= toDayNumber(selected) && toDayNumber(day) < toDayNumber(selected) + 7;
    return isVisible(yesterday) && !isVisible(today) ? today.clone().startOf('week') : null;
  }
  const unit = id === 'week' ? 'day' : localeUnit;
  const hasEnded = selected.isSame(yesterday, unit) && !selected.isSame(today, unit);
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
