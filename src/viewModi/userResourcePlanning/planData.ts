/** Provides the people of the resource plan and their work. */
import { memoize, noop, sortBy, uniq, uniqBy } from 'lodash-es';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { computed, loadResource, onScopeEnd } from '../../binding/screen';
import type { List, ListEntry } from '../../shared/records';
import { entryValueKey, getEntryValue } from '../../shared/utils/entries/entryValue';
import { isTaskDone } from '../../shared/utils/entries/tasks';
import { getTimeSpan, getTimeSpanKeys, memoizePerDate } from '../timeAxis/days';
import { UNASSIGNED_USER_ID, type Work } from '../timeAxis/workload';
import { followAllEntries, followViewSources, memoizePerEntry } from '../userChartShared/allEntries';
import { loadNamedUsers } from '../userViewShared/namedUsers';
import { distinct, followListElements, type ListWithElements, type Screen, type setUpUserView } from '../userViewShared/userViewFrame';
import type { PlanViewSettings } from './contracts';
import type { PlannedUser } from './csvTable';
import { getDefaultUserFilter } from './userFilter';

/**
 * The part of a list's synchronization state that decides whether its members are still to be
 * expected.
 */
interface ListSynchronization {
  wasSynchronizedAtLeastOnce?: boolean;
  error?: unknown;
  deactivated_at?: string;
}

/**
 * Counts the lists in their first synchronization, during which their members are still loading. Undefined until that is known. Ignores
 * lists that are not available offline, and those whose synchronization has failed.
 */
function followLoadingLists({ $injector, $scope }: Screen, lists$: ReadOnlyObservableValue<List[]>) {
  const TavrinStore = $injector.get('TavrinStore');
  const synchronizations$ = ObservableValue<Record<number, ListSynchronization | undefined>>();
  // Collects changes that arrive before the first full answer. They are spread over that answer,
  // since they may be newer than it.
  const changed: Record<number, ListSynchronization | undefined> = {};
  onScopeEnd(
    $scope,
    TavrinStore.onListSynchronizationChanged(({ listId, synchronization }) => {
      changed[listId] = synchronization;
      // Before the first answer nothing is published, because a few changed lists alone would look
      // like the complete state.
      if (synchronizations$.getValue()) synchronizations$.setValue({ ...synchronizations$.getValue(), ...changed });
    }),
  );
  // without this information, don't wait
  void TavrinStore.getActiveListSynchronizations()
    .catch(noop)
    .then((active) => synchronizations$.setValue({ ...active, ...changed }));

  // A list without a state counts as not loading. Of three lists, one with an empty state, one
  // synchronized before and one without a state, only the first is counted.
  const isLoading = (state: ListSynchronization | undefined) =>
    state && !state.wasSynchronizedAtLeastOnce && !state.error && !state.deactivated_at;
  return computed(
    $scope,
    [lists$, synchronizations$],
    (lists, states) => states && lists.filter(({ id }) => isLoading(states[id])).length,
    distinct,
  );
}

/**
 * Combines three sources for the plan: the people, the entries of all lists, and the fields that
 * say what an entry's date, persons and hours are. Entries become work items, and these are split
 * into scheduled works and unscheduled hours. Work items also feed back into the people, because
 * someone who has left is added if open work still names them. The results are observables bound
 * to the screen's scope.
 */
export function followPlanData(screen: Screen, frame: ReturnType<typeof setUpUserView<PlanViewSettings>>) {
  const { $injector, $scope } = screen;
  const TavrinStore = $injector.get('TavrinStore');
  const loadingListCount$ = followLoadingLists(screen, frame.lists$);

  const userFilter$ = frame.followSetting('userFilter', getDefaultUserFilter());
  // Reduced to the ids, because the people depend on which lists there are and not on their other
  // data.
  const listIds$ = computed($scope, [frame.lists$], (lists) => lists.map(({ id }) => id), distinct);
  const people = loadResource(
    $scope,
    { subscribe: (reload) => ObservableValue.onChange([userFilter$, listIds$, loadingListCount$], reload) },
    async () => {
      // Holds for undefined as well as for a positive count: people asked for too early could be
      // incomplete. The count is among the triggers above, so the load runs again once it reaches
      // 0.
      if (loadingListCount$.getValue() !== 0) return undefined;
      // by list, because a workspace's view only uses lists of its organization
      const sourceFilter = { mode: 'allowList' as const, listIds: listIds$.getValue(), workspaceIds: [], organizationIds: [] };
      // The order matters for the destructuring: first the people under the chosen filter, then
      // those under the default one. The second result tells people hidden by the filter from
      // those who have left.
      const [users, everybody] = await Promise.all(
        [userFilter$.getValue(), getDefaultUserFilter()].map((userFilter) => TavrinStore.users().filter({ userFilter, sourceFilter })),
      );
      // The candidates are loaded without the source filter, so the choice is not limited to
      // members of the shown lists.
      return { users, everybody: new Set(everybody.map(({ id }) => id)), candidates: await TavrinStore.users().load() };
    },
  );
  const unassigned: PlannedUser = {
    id: UNASSIGNED_USER_ID,
    fullname: $injector.get('$translate').instant('WIKI_VIEW.UNASSIGNED'),
    initials: '-',
  };

  const elementsByListId$ = followListElements(screen, frame.lists$);
  // The order of the kinds must match the names on the left.
  const [dates$, persons$, numbers$] = (['Date', 'Persons', 'Number'] as const).map((kind) => frame.followElementsOfKind(kind));

  // Uses the first element of each kind. A field is undefined if the view has no such element or
  // this list does not contain it.
  const findFields = (source: ListWithElements) => ({
    date: frame.findListElement(dates$.getValue()[0], source),
    persons: frame.findListElement(persons$.getValue()[0], source),
    workload: frame.findListElement(numbers$.getValue()[0], source),
  });

  const getTaskData = (source: ListWithElements) =>
    $injector.get('utils').getTaskData({ ...source, elementcategories: frame.elementcategories });

  /** Returns the keys of the entry values that `makeWorkReader` uses. */
  function getValueKeys(source: ListWithElements) {
    const { date, persons, workload } = findFields(source);
    const taskData = getTaskData(source);
    return [
      ...(date ? getTimeSpanKeys(date) : []),
      ...(persons ? [entryValueKey(persons, 'persons')] : []),
      ...(workload ? [entryValueKey(workload, 'number')] : []),
      ...(taskData ? [taskData.listElementKey] : []),
    ];
  }
  const entries = followAllEntries(screen, followViewSources($scope, frame, elementsByListId$, getValueKeys), elementsByListId$);

  const makeTimeSpanReader = memoizePerDate(getTimeSpan);
  /** Returns null for a list without a date or persons field. */
  function makeWorkReader(source: ListWithElements) {
    const { date, persons, workload } = findFields(source);
    // Hours and task state are optional, but without a date or persons field an entry cannot be
    // placed in the plan.
    if (!date || !persons) return null;
    const taskData = getTaskData(source);
    const readTimeSpan = makeTimeSpanReader(date);
    // Missing or non-numeric hours become 0, because NaN is falsy. Without persons the list is
    // empty, which unscheduledHours$ later counts as unassigned.
    const read = (entry: ListEntry) => ({
      uuid: entry.uuid,
      timeSpan: readTimeSpan(entry),
      hours: Number(getEntryValue(entry, workload, 'number')) || 0,
      userIds: getEntryValue(entry, persons, 'persons') ?? [],
      isDone: Boolean(taskData && isTaskDone(entry, taskData)),
    });
    return memoizePerEntry(read);
  }
  // The last three inputs are not parameters of the callback, but findFields reads them, so they
  // must be listed for the readers to be renewed. Each change creates a new cache, which drops the
  // readers made for the old fields; in between, a list's reader is built once.
  const getWorkReader$ = computed(
    $scope,
    [frame.listsById$, elementsByListId$, dates$, persons$, numbers$],
    (listsById, elementsByListId) =>
      memoize((listId: number) => {
        const [list, listElements] = [listsById[listId], elementsByListId?.[listId]];
        return list && listElements ? makeWorkReader({ list, listElements }) : null;
      }),
  );
  // An entry whose list has no reader yields an empty array and so disappears; each other entry
  // yields one work item.
  const works$ = computed($scope, [entries.listEntries$, getWorkReader$], (listEntries, getReader) =>
    (listEntries ?? []).flatMap((entry) => getReader(entry.listId)?.(entry) ?? []),
  );

  /** People who have left keep their row as long as they have open tasks. */
  const formerIds$ = computed(
    $scope,
    [works$, people.value$],
    (works, known) =>
      known ? uniq(works.flatMap((work) => (work.isDone ? [] : work.userIds))).filter((id) => !known.everybody.has(id)) : [],
    distinct,
  );
  // Only ids are known from the entries, so the names are loaded separately; until then there are
  // no former people.
  const formerUsers$ = $scope.AsyncComputedObservableValue([formerIds$], (ids) => loadNamedUsers($injector, ids), [] as PlannedUser[]);

  return {
    loadingListCount$,
    userFilter$,
    findFields,
    /** Everybody whom the user filter can show or hide. */
    candidates$: computed($scope, [people.value$, formerUsers$], (known, former): PlannedUser[] =>
      sortBy(uniqBy([...(known?.candidates ?? []), ...former], 'id'), 'displayname'),
    ),
    users$: computed($scope, [people.value$, formerUsers$, userFilter$], (known, former, { mode, userIds }): PlannedUser[] => {
      // The comparison covers both modes: with 4 in userIds, "denyList" hides 4 and shows 5, while
      // "allowList" shows 4 and hides 5.
      const shownFormer = former.filter(({ id }) => userIds.includes(id) === (mode !== 'denyList'));
      // The unassigned row is put in front after sorting and is not subject to the user filter.
      // Before the people are known there are no rows at all, not even this one.
      return known ? [unassigned, ...sortBy([...known.users, ...shownFormer], 'displayname')] : [];
    }),
    scheduledWorks$: computed($scope, [works$], (works) => works.filter(({ timeSpan }) => timeSpan) as Work[]),
    unscheduledHours$: computed($scope, [works$], (works) => {
      const byUserId = new Map<number, number>();
      for (const { hours, userIds } of works.filter(({ timeSpan }) => !timeSpan)) {
        // Work without persons goes to the unassigned row, which also keeps the divisor below from
        // being 0.
        const shares = userIds.length > 0 ? userIds : [UNASSIGNED_USER_ID];
        // Hours are split evenly: 6 hours for two people add 3 to each, and for nobody they add 6
        // to the unassigned row.
        for (const userId of shares) byUserId.set(userId, (byUserId.get(userId) ?? 0) + hours / shares.length);
      }
      return byUserId;
    }),
    isLoaded$: computed($scope, [entries.listEntries$, people.value$], (listEntries, known) => Boolean(listEntries && known)),
    hasFailed$: computed($scope, [entries.hasFailed$, people.hasFailed$], (...failures) => failures.includes(true)),
    // Restarts both sources, which also serves to recover after hasFailed$. The caller gets back
    // only the result of reloading the entries.
    reload() {
      people.reload();
      return entries.reload();
    },
  };
}
export type PlanData = ReturnType<typeof followPlanData>;
