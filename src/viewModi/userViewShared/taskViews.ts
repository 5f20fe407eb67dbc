/** Shared by the views of today's, upcoming and done tasks. */
import { uniq } from 'lodash-es';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { hasRight } from '../../binding/followRight';
import { ObservableValue } from '../../binding/observableValue';
import { computed, onScopeEnd } from '../../binding/screen';
import type { AddItemControlConfig } from '../../entries/contracts';
import { dateTimeFilterModi, filterTermModi } from '../../shared/constants/filters';
import { type Moment, moment } from '../../shared/dateTime';
import { type Access, CODES, type List } from '../../shared/records';
import { getLastMoment, toDayString } from '../../shared/utils/dates/dates';
import { entryValueKey, getEntryValue } from '../../shared/utils/entries/entryValue';
import type { ViewModel, ViewSettings } from '../../workspaces/contracts';
import { rememberRecentLists } from './addonViews';
import type { EntryListConfig } from './entryList';
import { distinct, reportLoadingFailure, type Screen, setUpUserView } from './userViewFrame';

interface TaskViewSettings extends ViewSettings {
  /**
   * Null or missing shows the tasks of everybody.
   */
  filterByUserId?: number | null;
  recentListIds?: number[];
}

type Source = Parameters<EntryListConfig['getTerms']>[0];

/**
 * Sets up a view that is limited to task lists, and returns its frame with a helper that builds
 * the filter term for done or unfinished tasks.
 */
export function setUpTaskView({ $injector, $scope }: Screen, view: ViewModel, fields?: ('title' | 'date')[]) {
  const utils = $injector.get('utils');
  const frame = setUpUserView<TaskViewSettings>({ $injector, $scope, view, fields, isListShown: (list) => utils.isTaskList({ list }) });

  /** Returns null for a list that has lost the field or the option that marks tasks as done. */
  function getDoneTerm({ list, listElements, filterBuilder }: Source, negated: boolean) {
    const taskData = utils.getTaskData({ list, listElements, elementcategories: frame.elementcategories });
    if (!taskData?.done) {
      console.warn('Unexpected lack of task data. List:', list.id);
      return null;
    }
    // With `negated`, the term matches the tasks that do not have the done option, and so the
    // unfinished ones.
    return filterBuilder.term({ elementId: taskData.listElement.id, modus: filterTermModi.EQUALS, negated, value: [taskData.done.id] });
  }
  return { frame, getDoneTerm };
}

/**
 * The prefixes keep a user and a group with the same id apart. An access with neither id adds
 * nothing, so user 1 twice, group 1 and an empty access make 2.
 */
export const countGrantees = (accesses: readonly Pick<Access, 'userId' | 'groupId'>[]) =>
  new Set(accesses.flatMap(({ userId, groupId }) => (userId ? `user ${userId}` : groupId ? `group ${groupId}` : []))).size;

/** Counts the users and groups that can see each list, by list id. Undefined until it is known. */
function followAccessCounts({ $injector, $scope }: Screen, lists$: ReadOnlyObservableValue<List[]>) {
  const TavrinStore = $injector.get('TavrinStore');
  const isOpenToWorkspace = ({ visibility }: List) => visibility === CODES.listVisibilityTypes.LIST_AND_WORKSPACE_MEMBERS;
  const counts$ = ObservableValue.withOptions<Record<number, number> | undefined>(undefined, distinct);
  let latestRequest = 0;

  async function loadWorkspaceAccesses(workspaceId: number): Promise<Access[]> {
    try {
      const isAllowed = await hasRight(TavrinStore, { workspaceId }, 'getWorkspaceAccesses');
      return isAllowed ? await TavrinStore.workspaceAccesses({ workspaceId }).load() : [];
    } catch {
      // The counts only decide whether "assigned to me" applies, and the list's own members are enough for that.
      return [];
    }
  }

  async function reload(lists: List[]) {
    const request = ++latestRequest;
    const workspaceIds = uniq(lists.filter(isOpenToWorkspace).map(({ workspaceId }) => workspaceId));
    // Holds one promise per workspace, so that several open lists of the same workspace share a
    // single request.
    const ofWorkspace = new Map(workspaceIds.map((id) => [id, loadWorkspaceAccesses(id)]));
    const count = async (list: List) => {
      const own = await TavrinStore.listAccesses({ listId: list.id }).load();
      // Members of the list and of the workspace are counted together, so somebody in both counts
      // once: user 1 in the list and users 1 and 2 in the workspace give 2. The accesses of the
      // workspace matter only for lists that are open to it.
      return [list.id, countGrantees([...own, ...((isOpenToWorkspace(list) && (await ofWorkspace.get(list.workspaceId))) || [])])];
    };
    try {
      // The counts of all lists arrive together or not at all. If the accesses of one list fail to
      // load, `counts$` keeps its former value and the failure is reported.
      const counts = Object.fromEntries(await Promise.all(lists.map(count)));
      if (request === latestRequest) counts$.setValue(counts);
    } catch (error) {
      if (request === latestRequest) reportLoadingFailure({ $injector, $scope }, error);
    }
  }
  // Raising the counter at the end of the scope makes a running request outdated, so it neither
  // sets counts nor reports a failure afterwards.
  onScopeEnd($scope, lists$.stream(reload), () => latestRequest++);
  return counts$;
}

/**
 * For due tasks, `to` limits what is shown, while `from` only separates overdue tasks from the
 * others.
 */
export interface DateRange {
  from: Moment;
  to: Moment;
}

/** Shows unfinished tasks that are due by the end of the range, either of everybody or only of the user. */
export function setUpDueTasks(screen: Screen, view: ViewModel, range$: ReadOnlyObservableValue<DateRange>, fields?: ('title' | 'date')[]) {
  const { $injector, $scope } = screen;
  const { frame, getDoneTerm } = setUpTaskView(screen, view, fields);
  const accessCounts$ = followAccessCounts(screen, frame.lists$);
  const filterByUserId$ = frame.followSetting('filterByUserId', null);

  function getTerms(source: Source) {
    const { list, listElements, filterBuilder } = source;
    const findFirst = (categoryName: string) => listElements.find((element) => frame.getCategoryName(element) === categoryName);
    const [date, persons] = [findFirst('Date'), findFirst('Persons')];
    const isOpen = date && getDoneTerm(source, true);
    // Null leaves the list out, either because it has no date field or because its done option
    // cannot be found.
    if (!isOpen) return null;

    // Only the end is limited, so overdue tasks stay included: a range from 12 to 18 March also
    // finds an unfinished task of 1 March.
    const dateTo = range$.getValue().to.toISOString();
    const terms = [filterBuilder.dateTerm({ elementId: date.id, dateType: dateTimeFilterModi.CUSTOM, dateTo }), isOpen];
    const userId = filterByUserId$.getValue();
    // nobody assigns tasks in a list that only they can see
    const isShared = (accessCounts$.getValue()?.[list.id] ?? 0) > 1;
    // A list that is not shared, or has no field for persons, shows its tasks unfiltered even if
    // "assigned to me" is active.
    if (userId && isShared && persons)
      terms.push(filterBuilder.term({ elementId: persons.id, modus: filterTermModi.CONTAINS, value: [userId] }));
    return terms;
  }

  // `getTerms` reads its observables by `getValue`, so each of them has to be among the
  // `dependencies`. `isReady$` waits for the access counts, because until then every list would
  // seem unshared and the filter by user would be skipped.
  const entryList: EntryListConfig = {
    frame,
    getTerms,
    dependencies: [filterByUserId$, accessCounts$, range$],
    comingIn$: range$,
    isReady$: computed($scope, [accessCounts$], Boolean),
    addItemControlConfig$: ObservableValue({
      ...rememberRecentLists(
        screen,
        () => frame.getSettings().recentListIds,
        (recentListIds) => frame.saveSettings({ recentListIds }),
      ),
      // the last day of the range would match the filter as well
      async createListEntryPrototype({ list, text }) {
        const listElements = await $injector.get('TavrinStore').elements({ listId: list.id }).load();
        // This has to be the same field that `getTerms` filters by, the first date field, or the
        // new task might not appear in the view.
        const date = listElements.find((element) => frame.getCategoryName(element) === 'Date');
        const values = $injector.get('CollectionService').getListEntryUpdateOrCreateParams({ text, list, listElements });
        // The date is spread last, so today replaces a value that the parameters may already hold
        // under that key.
        return { ...values, ...(date && { [entryValueKey(date, 'date')]: toDayString(moment()) }) };
      },
    } satisfies AddItemControlConfig),
    // the group already names the day, unless it is overdue
    splitElementsFilter({ listElement, listEntry }) {
      // Other fields are kept, and so is a date with a time, since the group does not tell the
      // time.
      if (frame.getCategoryName(listElement) !== 'Date' || getEntryValue(listEntry, listElement, 'hasTime')) return true;
      const date = getEntryValue(listEntry, listElement, 'date');
      // With a range from 12 March, a date of 11 March stays visible on its entry, while 13 March
      // is hidden. An empty date is hidden too.
      return Boolean(date) && moment(date).isBefore(range$.getValue().from);
    },
    showOnlyTime({ listElement, listElements, listEntry }) {
      const start = moment(getEntryValue(listEntry, listElement, 'date'));
      const isOfGroup = listElement.id === listElements.find((element) => frame.getCategoryName(element) === 'Date')?.id;
      const isInOneDay = getLastMoment({ listEntry, listElement }).isSame(start, 'day');
      // The day may be left out only for the field that decides the group, and only if the date
      // starts and ends on one day and is not before the range. A date over several days or an
      // overdue one needs its full form.
      return isOfGroup && isInOneDay && start.isSameOrAfter(range$.getValue().from);
    },
  };
  // The setting stores a user id rather than a flag, so switching it on saves the id of the
  // current user, and switching it off saves null.
  const assignedToMe = {
    isActive$: computed($scope, [filterByUserId$], Boolean),
    toggle: () =>
      frame.saveSettings({
        filterByUserId: filterByUserId$.getValue() ? null : $injector.get('AuthenticationService').currentUser$.getValue()?.id,
      }),
  };
  return { frame, entryList, assignedToMe };
}
