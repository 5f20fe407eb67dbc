/** Computes the numbers for the chart widget and the month overview. */
import { range, round } from 'lodash-es';
import type { Day } from '../timeAxis/days';
import type { WidgetEntry } from './widgetData';

/** Returns the lines of a scale from 0 to at least `largest`, in at most five steps of 1, 2 or 5 times a power of ten. */
export function getScale(largest: number, isWhole: boolean): number[] {
  if (!(largest > 0)) return [0, 1];
  const power = 10 ** Math.floor(Math.log10(largest / 5));
  const fitting = [1, 2, 5, 10].map((factor) => factor * power).find((step) => step * 5 >= largest) ?? largest;
  const step = isWhole ? Math.max(1, fitting) : fitting;
  return range(Math.ceil(largest / step) + 1).map((index) => round(index * step, 6));
}

type DayFigures = Record<'total' | 'done' | 'overdue', number>;

/** Returns one record for each day. An entry of several days counts on each of them. */
export function countPerDay(entries: readonly WidgetEntry[], firstDay: Day, dayCount: number): DayFigures[] {
  const days = range(dayCount).map(() => ({ total: 0, done: 0, overdue: 0 }));
  for (const {
    timeSpan,
    completionStatus_categories: [status],
  } of entries) {
    if (!timeSpan) continue;
    for (let index = Math.max(0, timeSpan.start - firstDay); index <= Math.min(dayCount - 1, timeSpan.end - firstDay); index++) {
      days[index].total++;
      if (status === 'done' || status === 'overdue') days[index][status]++;
    }
  }
  return days;
}
