/*
 * Turns workload per person and day into a table of text cells. The range is first widened to
 * whole periods, and each person's days are then summed under the first day of their period, so
 * that columns and sums meet on the same key. Days outside the range are summed too but find no
 * column.
 */
import { range } from 'lodash-es';
import type { Moment } from '../../shared/dateTime';
import type { User } from '../../shared/records';
import { toNumberInput } from '../../shared/utils/numbers';
import { roundResult } from '../../shared/utils/sums';
import { type Day, fromDay, toDay, type Unit } from '../timeAxis/days';
import { UNASSIGNED_USER_ID, type UserWorkload } from '../timeAxis/workload';

export type PlannedUser = Pick<User, 'id'> & Partial<User>;

/** The default number of past and future periods in an export. */
export const defaultReach: Record<Unit, number> = { day: 31, week: 12, month: 12, quarter: 20, year: 5 };

function getPeriodHeader(start: Moment, unit: Unit) {
  // The month is left out of the start if both ends share it: "07-13 Jan 2024", but "31 Dec-06 Jan
  // 2024".
  if (unit === 'week' || unit === 'month') {
    const end = start.clone().endOf(unit);
    return `${start.format(end.isSame(start, 'month') ? 'DD' : 'DD MMM')}-${end.format('DD MMM YYYY')}`;
  }
  return start.format({ day: 'DD MMM YYYY', quarter: 'YYYY/[Q]Q', year: 'YYYY' }[unit]);
}

interface Parameters {
  statistics: ReadonlyMap<number, UserWorkload>;
  users: readonly PlannedUser[];
  unit: Unit;
  startDate: Moment;
  endDate: Moment;
  translate(id: string): string;
  decimalFormat: unknown;
}

/** Returns a row for each person, with a column for each period of the range. */
export function buildWorkloadTable({ statistics, users, unit, startDate, endDate, translate, decimalFormat }: Parameters) {
  // Clones are needed because startOf and endOf change a moment in place, and the dates belong to
  // the caller.
  const [start, end] = unit === 'day' ? [startDate, endDate] : [startDate.clone().startOf(unit), endDate.clone().endOf(unit)];
  // The difference counts completed units, hence the 1: from 1 January to the end of 31 March it
  // is 2 months, which makes 3 columns. A reversed range gives none.
  const count = end.isBefore(start, 'day') ? 0 : end.diff(start, unit) + 1;
  const periods = range(count).map((index) => start.clone().add(index, unit));

  function getCells(userId: number) {
    const sums = new Map<Day, number>();
    for (const [day, { workload }] of statistics.get(userId)?.days ?? []) {
      // Must use the same unit as the periods, or the lookup below would miss the sums.
      const period = toDay(fromDay(day).startOf(unit));
      sums.set(period, (sums.get(period) ?? 0) + workload);
    }
    return periods
      .map((period) => sums.get(toDay(period)))
      .map((hours) => (hours ? `${toNumberInput(roundResult(hours), decimalFormat)}h` : ''));
  }

  // The row for unassigned work comes first, whatever its translated name is; the others follow by
  // name.
  const rows = users
    .map(({ id, displayname }) => ({ id, name: displayname || translate('WIKI_VIEW.UNASSIGNED') }))
    .sort(
      (one, other) => Number(other.id === UNASSIGNED_USER_ID) - Number(one.id === UNASSIGNED_USER_ID) || one.name.localeCompare(other.name),
    );
  return {
    fields: [translate('WORKSPACE_SETTINGS_DIALOG.TABS.MEMBERS'), ...periods.map((period) => getPeriodHeader(period, unit))],
    data: rows.map(({ id, name }) => [name, ...getCells(id)]),
  };
}
