import { internalDateFormat } from '../../shared/constants/formats';
import type { Moment } from '../../shared/dateTime';
import type { Day } from '../../shared/records';
import { addDays, isWeekend, toDayNumber } from './days';

/** A day column or cell of a grid. */
export interface GridDay {
  /** At 00:00. */
  date: Moment;
  dateString: Day;
  dayNumber: number;
  /** Counted from the grid's first day. */
  dayIndex: number;
  isWeekend: boolean;
}

export function makeGridDay(firstDate: Moment, dayIndex: number): GridDay {
  // if daylight saving time starts at midnight, the first day may begin at 01:00
  const date = addDays(firstDate, dayIndex).startOf('day');
  return { date, dateString: date.format(internalDateFormat), dayNumber: toDayNumber(date), dayIndex, isWeekend: isWeekend(date) };
}
