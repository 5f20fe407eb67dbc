/*
 * Registers the controller of the statistics page, which has table sections driven by one list of
 * paths and two tools that query the server on request. Each section gets its own loader and table
 * observable, and the shape of the answer decides how it becomes a table. The tools, one for user
 * activity and one for lost users, run their requests through a runner with its own loading flag.
 * Their results are appended, so earlier runs stay visible for comparison.
 */
import { startCase } from 'lodash-es';
import { startAttempt } from '../binding/failureToast';
import { ObservableValue } from '../binding/observableValue';
import { computed, expose } from '../binding/screen';
import { inject } from '../framework/injectables';
import { lazyModule } from '../framework/modules';
import { moment } from '../shared/dateTime';
import { type AdminTable, makeLoader, toTable } from './parts';
import '/templates/admin/admin-statistics.html';

type Row = Record<string, string | number>;

/** Path, heading, name in the error toast, and whether the section loads when the page opens. */
const sectionTable = [
  ['emails-grouped-by-domain', 'Emails by domain', 'the emails grouped by domain', true],
  ['lists-grouped-by-member-count', 'Collections by members', 'the collections grouped by the number of members', true],
  ['workspaces-grouped-by-member-count', 'Teams by members', 'the teams grouped by the number of members', true],
  ['count-workspaces-grouped-by-list-count', 'Teams by collections', 'the teams grouped by the number of collections', true],
  ['count-workspace-accesses-grouped-by-owner', 'Team accesses by owner', 'the team accesses grouped by owner', true],
  ['lists-sorted-by-file-data', 'Collections by file data', 'the collections sorted by file data', true],
  ['general-count-data', 'General counts', 'the general count data', false],
  ['lists-sorted-by-entry-count', 'Collections by items', 'the collections sorted by item counts', false],
  ['workspaces-sorted-by-entry-count', 'Teams by items', 'the teams sorted by item counts', false],
] as const;

/** Shows records with their properties as columns, and a single record as one row per property. */
function tableOf(response: Row | Row[]): AdminTable {
  // The record { userCount: 5 } becomes one row with "User Count" and 5.
  if (!Array.isArray(response))
    return toTable(
      ['Name', 'Count'],
      Object.entries(response).map(([key, value]) => [startCase(key), value]),
    );
  // Headings come from the first record alone and cells from each record's own value order, so the
  // records must share the same properties in the same order. An empty list gives a table without
  // headings or rows.
  return toTable(Object.keys(response[0] ?? {}).map(startCase), response.map(Object.values));
}

/**
 * Counts back whole calendar days and returns the time in UTC: 0 gives the start of today, 1 the
 * start of yesterday, whatever the time of day.
 */
const startOfDaysAgo = (days: number) => moment().subtract(days, 'days').startOf('day').toISOString();

interface ActivityCounts {
  active: number;
  inactive: number;
  deprecated: number;
}

/**
 * Kept with each result so that an export can repeat exactly the query that was counted.
 */
interface LostUsersQuery {
  date: string;
  minActivities: number;
}

lazyModule('tavrin.admin').controller(
  'AdminControllerStatistics',
  inject(
    ['$injector', '$scope', 'TavrinCSVService', 'TavrinFileService', 'TavrinRestInternal'],
    ($injector, $scope, TavrinCSVService, TavrinFileService, TavrinRestInternal) => {
      /** Makes a function that runs a section's request, with a loading flag and an error toast. */
      function makeRunner(title: string) {
        const loading$ = ObservableValue(false);
        // Errors of the work are caught here, so the flag is cleared after a failure as well and
        // callers need no catch of their own.
        async function run(work: () => Promise<void>) {
          const tellFailure = startAttempt($injector, { title });
          loading$.setValue(true);
          try {
            await work();
          } catch (error) {
            console.warn(title, error);
            tellFailure(error);
          }
          loading$.setValue(false);
        }
        return { loading$, run };
      }

      const sections = sectionTable.map(([path, title, subject, loadsAtStart]) => {
        const table$ = ObservableValue<AdminTable | null>(null);
        const loader = makeLoader<Row | Row[]>($injector, $scope, {
          title: `Loading ${subject} did not work.`,
          request: () => TavrinRestInternal.get(`admin/${path}`),
          apply: (response) => table$.setValue(tableOf(response)),
        });
        // The other sections keep a null table until their exposed loader is run.
        if (loadsAtStart) void loader.load();
        return { title, table$, loader };
      });

      const activity = makeRunner('Counting inactive users did not work as expected.');
      // Each row holds its numbers in the order of the headings below: days, active, inactive,
      // deprecated.
      const activityRows$ = ObservableValue<number[][]>([]);
      const userActivity = {
        days$: ObservableValue(14),
        loading$: activity.loading$,
        table$: computed($scope, [activityRows$], (rows) => toTable(['Days', 'Active', 'Inactive', 'Deprecated'], rows)),
        check: () =>
          activity.run(async () => {
            // The field may hold text, and the row needs a number.
            const days = Number(userActivity.days$.getValue());
            const counts = await TavrinRestInternal.get<ActivityCounts>('admin/user-activity-info-from-date', {
              date: startOfDaysAgo(days),
            });
            // The list is read after the await, so a row added by an overlapping run is kept. A
            // new array is set instead of changing the old one.
            activityRows$.setValue([...activityRows$.getValue(), [days, counts.active, counts.inactive, counts.deprecated]]);
          }),
      };

      const lost = makeRunner('Getting lost users did not work as expected.');
      const lostUsers = {
        days$: ObservableValue(14),
        minActivities$: ObservableValue(300),
        loading$: lost.loading$,
        results$: ObservableValue<{ key: number; days: number; lostUsers: number; params: LostUsersQuery }[]>([]),
        check: () =>
          lost.run(async () => {
            const days = Number(lostUsers.days$.getValue());
            const params = { date: startOfDaysAgo(days), minActivities: Number(lostUsers.minActivities$.getValue()) };
            const response = await TavrinRestInternal.get<{ lostUsers: number }>('admin/lost-users', params);
            const results = lostUsers.results$.getValue();
            // The list only grows, and nothing is awaited between reading and setting it, so its
            // length makes a unique key: 0, 1, 2 and so on.
            lostUsers.results$.setValue([...results, { key: results.length, days, lostUsers: response.lostUsers, params }]);
          }),
        // Takes the stored query of a result, not the current fields, which may have changed
        // since. It shares the runner with the check, hence also the loading flag and the error
        // title.
        export: ({ date, minActivities }: LostUsersQuery) =>
          lost.run(async () => {
            const csv = await TavrinRestInternal.get<string>('admin/lost-users/csv', { date, minActivities });
            // Parsing the stored time gives back the local day the count began with, even where
            // its UTC form falls on the day before. The second day is the day of the export.
            const [from, to] = [moment(date), moment()].map((day) => day.format('YYYY-MM-DD'));
            const filename = `users_with_at_least_${minActivities}_activities_that_were_not_active_between_${from}_and_${to}.csv`;
            await TavrinFileService.downloadBlob({ blob: TavrinCSVService.makeCSVBlob(csv), filename });
          }),
      };

      expose($scope, { sections, userActivity, lostUsers });
    },
  ),
);
