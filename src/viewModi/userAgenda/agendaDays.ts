import { type Moment, moment } from '../../shared/dateTime';
import type { EntryGroup } from '../userViewShared/listGroups';
import type { DateRange } from '../userViewShared/taskViews';

/** Returns seven days from today, or the current week of the locale. */
export const getAgendaRange = (fromToday: boolean, now: Moment): DateRange =>
  fromToday
    ? { from: now.clone().startOf('day'), to: now.clone().add(6, 'days').endOf('day') }
    : { from: now.clone().startOf('week'), to: now.clone().endOf('week') };

interface DayContext {
  range: DateRange;
  now: Moment;
  dateFormat: string;
  translate(id: string): string;
}

/** Groups tasks by the day on which they begin. Those that have begun before the range belong to today, or to their last day if that is over. */
export function getDayGroup(start: Moment, end: Moment, { range, now, dateFormat, translate }: DayContext): EntryGroup {
  const [today, firstDay, lastDay] = [now, start, end].map((date) => date.clone().startOf('day'));
  const day = firstDay.isBefore(range.from) ? moment.min(lastDay, today) : firstDay;
  if (day.isBefore(range.from)) return { id: translate('OVERDUE'), title: translate('OVERDUE'), sortOrder: -1 };

  const nearDay = ['DATE_AND_TIME.TODAY', 'DATE_AND_TIME.TOMORROW'][day.diff(today, 'days')];
  const title = `${nearDay ? translate(nearDay) : day.format('dddd')}, ${day.format(dateFormat)}`;
  return { id: title, title, sortOrder: day.diff(range.from, 'days') };
}
