/*
 * Computes usage figures from the stored records on each call and keeps no results of its own. The
 * entries of sections take no arguments and count or rank current records, while the exported
 * functions answer questions about a time span. Those that group by period turn timestamps into
 * UTC text labels with periodOf and use the labels as keys, so a label and its data meet only if
 * both were made with the same unit. Periods without data are filled with zero.
 */
import { countBy, groupBy, orderBy, range, sumBy } from 'lodash-es';
import { type Moment, type MomentInput, moment } from '../../src/shared/dateTime';
import { type AppType, type ChartConfig, CODES, type Registration, type RetentionRow, type Stamp } from '../../src/shared/records';
import { userIdsOf } from '../access/accesses';
import { activities } from '../activity/activities';
import { now } from '../db/database';
import { accesses, emails, lists, organizations, type StoredUser, users, workspaces } from '../db/tables';
import { countStoredEntries } from '../entries/store';
import { files } from '../files/files';
import { failure } from '../http/errors';

/** The figures of the operators' console. Nothing records when a user was last seen: a user is active by causing an activity. */

export type PeriodUnit = 'hour' | 'day' | 'week' | 'month' | 'year';

/**
 * Limits the rankings made by top; histograms are not cut.
 */
const MAX_ROWS = 100;
const MAX_PERIODS = 1000;
/**
 * Weeks pair the ISO week with the ISO year, since the calendar year would mislabel days around
 * New Year: 2024-12-30 gives 2025-W01.
 */
const periodFormats = { hour: 'YYYY-MM-DD HH:00', day: 'YYYY-MM-DD', week: 'GGGG-[W]WW', month: 'YYYY-MM', year: 'YYYY' };
const periodOf = (time: MomentInput, unit: PeriodUnit) => moment.utc(time).format(periodFormats[unit]);
/**
 * Moment's plain 'week' starts on a day that depends on the locale; 'isoWeek' starts on Monday, in
 * line with the week labels.
 */
const startOf = (time: MomentInput, unit: PeriodUnit) => moment.utc(time).startOf(unit === 'week' ? 'isoWeek' : unit);

/**
 * Leaves out records without a registration time, such as users who were invited but have not
 * registered.
 */
const allUsers = () => users.select('true').filter(({ registered_at }) => registered_at);
export const liveUsers = () => allUsers().filter(({ deprecated_at }) => !deprecated_at);
const liveLists = () => lists.where({ deprecated_at: null });
const liveWorkspaces = () => workspaces.where({ deprecated_at: null });
const activitiesSince = (time: Stamp) => activities.select('"created_at" >= ?', time);
/**
 * Activities without a user become empty arrays, which flatMap drops.
 */
const activeUserIdsSince = (time: Stamp) => new Set(activitiesSince(time).flatMap(({ userId }) => userId ?? []));
const primaryEmailOf = ({ id }: StoredUser) => emails.where({ userId: id }).find(({ isPrimary }) => isPrimary);

const top = <Row>(rows: Row[], key: keyof Row) => orderBy(rows, key, 'desc').slice(0, MAX_ROWS);
/**
 * Counts how often each value occurs: [2, 3, 2] gives 2 twice and 3 once. Object keys are text,
 * hence Number; whole-number keys are also listed in ascending order, so no sort is needed.
 */
const histogram = (name: string, values: number[]) =>
  Object.entries(countBy(values)).map(([value, count]) => ({ [name]: Number(value), count }));

/** Keyed by the last segment of their routes. */
export const sections = {
  'general-count-data': () => ({
    users: liveUsers().length,
    organizations: organizations.value<number>('count(*)', 'true'),
    workspaces: liveWorkspaces().length,
    lists: liveLists().length,
    entries: sumBy(liveLists(), ({ id }) => countStoredEntries(id)),
    files: files.value<number>('count(*)', 'true'),
    activities: activities.value<number>('count(*)', 'true'),
  }),
  'emails-grouped-by-domain'() {
    // Counts every stored address, not just primary ones, so a user with two addresses is counted
    // twice.
    const counts = countBy(emails.select('true'), ({ email }) => email.split('@')[1]);
    return top(
      Object.entries(counts).map(([domain, count]) => ({ domain, count })),
      'count',
    );
  },
  'lists-grouped-by-member-count': () =>
    histogram(
      'memberCount',
      liveLists().map(({ id }) => userIdsOf({ listId: id }).length),
    ),
  'workspaces-grouped-by-member-count': () =>
    histogram(
      'memberCount',
      liveWorkspaces().map(({ id }) => userIdsOf({ workspaceId: id }).length),
    ),
  'count-workspaces-grouped-by-list-count': () =>
    histogram(
      'listCount',
      liveWorkspaces().map(({ id }) => lists.where({ workspaceId: id, deprecated_at: null }).length),
    ),
  'count-workspace-accesses-grouped-by-owner'() {
    // Groups from groupBy are never empty, so owned[0] exists. The count adds up access rows, so a
    // person with access to two workspaces of the same owner counts twice.
    const rows = Object.values(groupBy(liveWorkspaces(), 'created_by')).map((owned) => ({
      owner: users.get(owned[0].created_by)?.fullname ?? '',
      count: accesses.where({ workspaceId: owned.map(({ id }) => id) }).length,
    }));
    return top(rows, 'count');
  },
  'lists-sorted-by-file-data': () =>
    top(
      liveLists().map(({ id, name }) => ({ id, name, size: sumBy(files.where({ listId: id }), ({ size }) => size ?? 0) })),
      'size',
    ),
  'lists-sorted-by-entry-count': () =>
    top(
      liveLists().map(({ id, name }) => ({ id, name, count: countStoredEntries(id) })),
      'count',
    ),
  'workspaces-sorted-by-entry-count'() {
    const countOf = (workspaceId: number) => sumBy(lists.where({ workspaceId, deprecated_at: null }), ({ id }) => countStoredEntries(id));
    return top(
      liveWorkspaces().map(({ id, name }) => ({ id, name, count: countOf(id) })),
      'count',
    );
  },
};

export function userActivitySince(time: Stamp) {
  const [activeIds, live] = [activeUserIdsSince(time), liveUsers()];
  // Starting from live users ignores activity by deprecated accounts and lets active and inactive
  // add up to the live total.
  const active = live.filter(({ id }) => activeIds.has(id)).length;
  return { active, inactive: live.length - active, deprecated: allUsers().length - live.length };
}

/** Finds users who did much before `time` and have done nothing since. */
export function lostUsers(time: Stamp, minActivities: number) {
  const activeIds = activeUserIdsSince(time);
  // Users without earlier activity have no key here, hence the fallback to 0 below; a minimum of 0
  // therefore includes them.
  const counts = countBy(activities.select('"created_at" < ?', time), 'userId');
  return liveUsers()
    .filter(({ id }) => !activeIds.has(id) && (counts[id] ?? 0) >= minActivities)
    .map((user) => ({ id: user.id, name: user.fullname, email: primaryEmailOf(user)?.email ?? '', activities: counts[user.id] ?? 0 }));
}

function periodsBetween(from: MomentInput, to: MomentInput, unit: PeriodUnit): string[] {
  // Both ends are moved to the start of their period before subtracting, so partly covered periods
  // count in full: from 23:00 to 01:00 the next day is two days.
  const first = startOf(from, unit);
  const count = startOf(to, unit).diff(first, unit) + 1;
  // The negated form also rejects NaN, which invalid dates produce, and it runs before any labels
  // are built.
  if (!(count >= 1 && count <= MAX_PERIODS)) throw failure('API_VALIDATION_FAILED', `The range must have 1 to ${MAX_PERIODS} periods.`);
  // Moment's add changes the object it is called on, so each step needs its own clone.
  return range(count).map((index) => periodOf(first.clone().add(index, unit), unit));
}

const barChart = (label: string, labels: string[], data: number[]): ChartConfig => ({
  data: { labels, datasets: [{ label, data, maxBarThickness: 56 }] },
  options: { plugins: { legend: { display: false } }, scales: { y: { beginAtZero: true, ticks: { precision: 0 } } } },
});

/**
 * The total is not the sum of the bars: a user active on three days appears in three bars but once
 * in activeUserCount.
 */
export function activeUserData(days: number, includeHotTableCount: boolean) {
  // Today is one of the days, so 7 days means today and the six before it.
  const from = startOf(now(), 'day').subtract(days - 1, 'days');
  const labels = periodsBetween(from, now(), 'day');
  const recent = activitiesSince(from.toISOString());
  // Removes null ids first, as they would otherwise count as one more distinct user or list.
  const distinct = (ids: (number | null)[]) => new Set(ids.filter(Boolean)).size;
  const byDay = groupBy(recent, ({ created_at }) => periodOf(created_at, 'day'));
  return {
    graphConfig: barChart(
      'Active users',
      labels,
      labels.map((day) => distinct((byDay[day] ?? []).map(({ userId }) => userId))),
    ),
    activeUserCount: distinct(recent.map(({ userId }) => userId)),
    hotTableCount: includeHotTableCount ? distinct(recent.map(({ listId }) => listId)) : '',
  };
}

export function coldStorageChart(): ChartConfig {
  const all = organizations.select('true');
  const frozen = all.filter(({ frozen_at }) => frozen_at).length;
  return barChart('Organizations', ['Active', 'Frozen'], [all.length - frozen, frozen]);
}

export function automationRuns(unit: PeriodUnit, from: Stamp, to: Stamp): ChartConfig['data'] {
  // Comes before the query so that a range with too many periods fails without reading activities.
  const labels = periodsBetween(from, to, unit);
  const runs = activities.select('"type" = ? AND "created_at" BETWEEN ? AND ?', CODES.activityTypes.AUTOMATION_RUN, from, to);
  const dataset = (label: string, hasFailed: boolean, backgroundColor: string) => {
    // Boolean turns a missing failedAction into false, so each run lands in exactly one of the two
    // datasets.
    const own = runs.filter(({ changedData }) => Boolean(changedData?.failedAction) === hasFailed);
    const counts = countBy(own, ({ created_at }) => periodOf(created_at, unit));
    return { label, backgroundColor, data: labels.map((period) => counts[period] ?? 0) };
  };
  return { labels, datasets: [dataset('Successful runs', false, '#3565c9'), dataset('Failed runs', true, '#c9403a')] };
}

export function registrationsSince(days: number): Registration[] {
  // The limit is the present time of day that many days ago, not midnight. ISO timestamps in UTC
  // sort as text in time order, so a string comparison is enough.
  const from = moment.utc(now()).subtract(days, 'days').toISOString();
  return orderBy(
    liveUsers().filter(({ registered_at }) => registered_at! >= from),
    'registered_at',
    'desc',
  ).map((user) => {
    // The defaults cover users who have no primary address.
    const { email = '', isVerified = false } = primaryEmailOf(user) ?? {};
    const { id, fullname, settings, appInstances, registered_at } = user;
    const apps = appInstances.map(({ appType }) => appType);
    return { id, fullname, language: settings.language ?? 'en', apps, email, isVerified, registered_at: registered_at! };
  });
}

/**
 * periodY is the number of rows, one per registration period, and periodX the number of columns
 * followed from each row's start. Both are counted in periodUnit.
 */
interface RetentionQuery {
  periodEnd: string;
  periodX: number;
  periodY: number;
  periodUnit: PeriodUnit;
  originProviders: string[];
  language?: string;
  appType?: AppType | string;
  abTestFilter?: unknown;
}

/** An invited user's record is older than the registration. The local server has neither SCIM nor SAML accounts. */
const originOf = ({ created_at, registered_at }: StoredUser) => (registered_at! > created_at ? 'invitation' : 'none');

export function retention({ periodEnd, periodX, periodY, periodUnit: unit, ...filter }: RetentionQuery): RetentionRow[] {
  // The period containing periodEnd is the last row: with 2 yearly rows and an end in 2025, the
  // first is 2024.
  const first = startOf(periodEnd, unit).subtract(periodY - 1, unit);
  const matches = (user: StoredUser) =>
    filter.originProviders.includes(originOf(user)) &&
    (!filter.language || (user.settings.language ?? 'en') === filter.language) &&
    (!filter.appType || user.appInstances.some(({ appType }) => appType === filter.appType)) &&
    // the local server does not run A/B tests
    !filter.abTestFilter;
  // Deprecated users stay in their cohort, so later deprecation does not shrink its total.
  const cohorts = groupBy(allUsers().filter(matches), ({ registered_at }) => periodOf(registered_at, unit));
  // One key per period and user, such as "2025 7", replaces a search through the activities for
  // every cell. No column starts before the first row, so older activities are not needed.
  const active = new Set(activitiesSince(first.toISOString()).map(({ created_at, userId }) => `${periodOf(created_at, unit)} ${userId}`));
  // Compares the start of each period with the present, which keeps the current, unfinished period
  // and drops future ones.
  const reached = (start: Moment, count: number) =>
    range(count)
      .map((index) => start.clone().add(index, unit))
      .filter((period) => !period.isAfter(now()));

  return reached(first, periodY).map((start) => {
    const members = cohorts[periodOf(start, unit)] ?? [];
    // The first column is the registration period and counts every member, active or not. If 10
    // users registered in 2024 and 4 of them acted in 2025, the row reads 10, 4.
    const values = reached(start, periodX).map((period, index) => {
      const date = periodOf(period, unit);
      return { date, count: index === 0 ? members.length : members.filter(({ id }) => active.has(`${date} ${id}`)).length };
    });
    // Rows that start in the future were already dropped, so values[0] exists as long as periodX
    // is at least 1.
    return { date: values[0].date, total: members.length, values };
  });
}
