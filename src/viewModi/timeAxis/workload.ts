/** Computes how many hours of work each person has, and when. */
import { memoize, range } from 'lodash-es';
import type { Injector } from '../../framework/injectables';
import { moment } from '../../shared/dateTime';
import type { Uuid } from '../../shared/records';
import { formatNumber } from '../../shared/utils/numbers';
import { type Day, fromDay, getIsoWeekday, type TimeSpan, toDay, type Unit } from './days';

/**
 * Work without people is booked under this key, so its hours still appear in the statistics
 * instead of being lost.
 */
export const UNASSIGNED_USER_ID = -1;

/**
 * Both ends of timeSpan belong to the work. The hours are the total for the entry, not a figure
 * per day or per person.
 */
export interface Work {
  uuid: Uuid;
  timeSpan: TimeSpan;
  hours: number;
  userIds: readonly number[];
  isDone: boolean;
}

export interface WorkloadRules {
  excludeSaturdays: boolean;
  excludeSundays: boolean;
  maxWorkloadPerDayAndUser: number;
}

/**
 * Sums for one person in one day or one column. The uuids are sets because an entry is added again
 * for each of its days: a task of three days in the same week still counts once in that column.
 */
interface WorkloadStats {
  workload: number;
  workloadOfOpenTasks: number;
  entryUuids: Set<Uuid>;
  openEntryUuids: Set<Uuid>;
}

/** The columns are keyed by their first day. */
export type UserWorkload = Record<'days' | 'columns', Map<Day, WorkloadStats>>;
type WorkloadEvaluation = 'FINE' | 'WARNING' | 'PROBLEMATIC';

const shouldDateBeExcluded = (day: Day, rules: WorkloadRules) =>
  (rules.excludeSaturdays && getIsoWeekday(day) === 6) || (rules.excludeSundays && getIsoWeekday(day) === 7);
/**
 * The end day is included, but range leaves out its upper bound. A span from 5 to 7 gives 5, 6 and
 * 7.
 */
const listDays = ({ start, end }: TimeSpan) => range(start, end + 1);
export const getWorkingDays = (timeSpan: TimeSpan, rules: WorkloadRules) =>
  listDays(timeSpan).filter((day) => !shouldDateBeExcluded(day, rules));

/**
 * Creates the node on first use. Finished work adds to the total figures but not to the open ones,
 * so the open figures are part of the totals.
 */
function addShare(nodes: Map<Day, WorkloadStats>, day: Day, { uuid, isDone }: Work, share: number) {
  const node = nodes.get(day) ?? { workload: 0, workloadOfOpenTasks: 0, entryUuids: new Set<Uuid>(), openEntryUuids: new Set<Uuid>() };
  nodes.set(day, node);
  node.workload += share;
  node.entryUuids.add(uuid);
  if (isDone) return;
  node.workloadOfOpenTasks += share;
  node.openEntryUuids.add(uuid);
}

/** Distributes each entry's hours evenly over its working days and its people. */
export function getWorkloadStatistics(works: readonly Work[], unit: Unit, rules: WorkloadRules) {
  const statistics = new Map<number, UserWorkload>();
  // Many entries fall on the same days, so the date calculation runs once per day and not again
  // for each entry and person.
  const getColumn = memoize((day: Day) => toDay(fromDay(day).startOf(unit)));
  // entries with the same date share their time span object
  const getDays = memoize((timeSpan: TimeSpan) => {
    const workingDays = getWorkingDays(timeSpan, rules);
    // Work that lies wholly on excluded days, such as a single Saturday, uses those days after
    // all. Otherwise the share would be divided by zero and the hours would appear nowhere.
    return workingDays.length > 0 ? workingDays : listDays(timeSpan);
  });
  for (const work of works) {
    const days = getDays(work.timeSpan);
    const userIds = work.userIds.length > 0 ? work.userIds : [UNASSIGNED_USER_ID];
    // For example, 12 hours over 3 working days and 2 people give 2 hours per day and person.
    const share = work.hours / days.length / userIds.length;
    for (const userId of userIds) {
      const ofUser = statistics.get(userId) ?? { days: new Map(), columns: new Map() };
      statistics.set(userId, ofUser);
      for (const day of days) {
        addShare(ofUser.days, day, work, share);
        addShare(ofUser.columns, getColumn(day), work, share);
      }
    }
  }
  return statistics;
}

/**
 * Rounds to whole percent, so with a maximum of 8 hours, 6 hours give 75 and 8.03 hours still give
 * 100.
 */
export const toPercent = (hours: number, rules: WorkloadRules) => Math.round((hours / rules.maxWorkloadPerDayAndUser) * 100);

export function evaluateWorkloadOnDay(day: Day, hours: number, rules: WorkloadRules): WorkloadEvaluation {
  // This must come before the check for excluded days, or a weekend without work would be
  // PROBLEMATIC.
  if (hours <= 0) return 'FINE';
  const percent = toPercent(hours, rules);
  if (percent > 100 || shouldDateBeExcluded(day, rules)) return 'PROBLEMATIC';
  // With a maximum of 8 hours, 7.2 hours are 90 percent and give WARNING, as do exactly 8 hours.
  // The limit itself is not yet PROBLEMATIC.
  return percent >= 90 ? 'WARNING' : 'FINE';
}

export function getWorstWorkloadEvaluationForUser(
  { days }: UserWorkload,
  column: TimeSpan,
  rules: WorkloadRules,
  figure: 'workload' | 'workloadOfOpenTasks',
): WorkloadEvaluation {
  // Judges day by day, not by the column's sum, so one overloaded day marks a week that has room
  // on its other days. Days without work count as 0 hours.
  const evaluations = listDays(column).map((day) => evaluateWorkloadOnDay(day, days.get(day)?.[figure] ?? 0, rules));
  // The order of this list decides the result: the worse evaluation must come first.
  return (['PROBLEMATIC', 'WARNING'] as const).find((evaluation) => evaluations.includes(evaluation)) ?? 'FINE';
}

/**
 * The number format and the language are read once, when the formatter is made. A later change
 * needs a new formatter.
 */
export function makeHoursFormat($injector: Injector) {
  const { decimalFormat } = $injector.get('AuthenticationService').getUserSettings();
  // Only English writes the number and the unit without a space.
  const unit = moment.locale().startsWith('en') ? 'h' : '\u00a0h';
  return (hours: number) => `${formatNumber(hours, decimalFormat)}${unit}`;
}
/**
 * Gives an empty string for zero hours, which callers can test to leave out the figure together
 * with its parentheses.
 */
export function makeWorkloadFormat($injector: Injector) {
  const formatHours = makeHoursFormat($injector);
  return (hours: number) => (hours > 0 ? formatHours(hours) : '');
}
