/** Provides the entries of a dashboard. They are loaded once for all widgets, and each widget filters its own. */
import { groupBy, memoize, uniq, uniqBy } from 'lodash-es';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { computed } from '../../binding/screen';
import type { SourceFilter } from '../../collection/contracts';
import { dateTimeFilterModi, filterTermModi } from '../../shared/constants/filters';
import { taskStatus } from '../../shared/constants/lists';
import { moment } from '../../shared/dateTime';
import type { FilterTerm, FilterTree } from '../../shared/records';
import { getTaskStatusForEntry, isTaskDone } from '../../shared/utils/entries/tasks';
import { combineFilterTrees, isFilterEmpty } from '../../shared/utils/filters/filterTrees';
import { getTimeSpan, getTimeSpanKeys, memoizePerDate, type TimeSpan } from '../timeAxis/days';
import { buildSources, followAllEntries, memoizePerEntry } from '../userChartShared/allEntries';
import { type ChartRoles, distinctElements, followChartData, getGroupByOptions } from '../userChartShared/chartData';
import { getVirtualTermsForGroup, makeDateTerm } from '../userChartShared/groupFilter';
import { type ChartElement, type ChartGroup, NO_VALUE_KEY, type VirtualEntry } from '../userChartShared/grouping';
import { distinct, followListElements, type ListWithElements, type Screen, type UserViewFrame } from '../userViewShared/userViewFrame';
import type { DashboardWidget, ShowEntriesRequest, WidgetSettings } from './contracts';

/**
 * Has to match the start of completionStatus_categories, the entry field that holds the value for
 * this grouping.
 */
const STATUS_KEY = 'completionStatus';
type CompletionStatus = 'done' | 'open' | 'overdue';

/** Entries of lists without tasks have no status. */
export type WidgetEntry = VirtualEntry & { completionStatus_categories: CompletionStatus[]; timeSpan?: TimeSpan };

/** A task is overdue after its last day. */
function getStatusFilter(status: CompletionStatus, { stage, dueDate }: ChartRoles): FilterTree | null {
  // Without a stage, done and open cannot be told apart, so there is no filter.
  if (!stage) return null;
  const isDone: FilterTerm = {
    elementKey: stage.key,
    modus: filterTermModi.EQUALS,
    negated: status !== 'done',
    filterCategories: ['done' as never],
  };
  // Without a due date nothing can be overdue, and open means everything that is not done.
  if (status === 'done' || !dueDate) return { AND: { TERMS: [isDone] } };
  const { EMPTY, OVERDUE, TODAY, UPCOMING } = dateTimeFilterModi;
  const [undated, past, today, upcoming] = [EMPTY, OVERDUE, TODAY, UPCOMING].map((type) => makeDateTerm(dueDate.key, type));
  // Today is excluded, so an unfinished task that was due at 9:00 today still counts as open at
  // noon.
  if (status === 'overdue') return { AND: { TERMS: [isDone, past, { ...today, negated: true }] } };
  // Both parts have to hold: not done, and one of undated, today or upcoming. Tasks without a date
  // thus end up under open.
  return { AND: { TERMS: [isDone], OR: { TERMS: [undated, today, upcoming] } } };
}

interface Options {
  widgets$: ReadOnlyObservableValue<DashboardWidget[]>;
  defaultSourceFilter$: ReadOnlyObservableValue<SourceFilter>;
  organizationId$: ReadOnlyObservableValue<number | undefined>;
}

/**
 * Data flows from the widgets to the lists that they need, then to elements and loaded entries,
 * and finally to followEntries, which filters and converts them for one widget. The shared values
 * live in the scope of the screen, while followEntries takes the scope of its caller. Clicks in
 * charts and calendars come back through getRequestForGroups and getListIds.
 */
export function followWidgetData(screen: Screen, frame: UserViewFrame, { widgets$, defaultSourceFilter$, organizationId$ }: Options) {
  const { $injector, $scope } = screen;
  const TavrinStore = $injector.get('TavrinStore');
  const { extractListsThatMatchSourceFilter } = $injector.get('UserViewSourceSelectionService');
  const chartData = followChartData(screen, frame);
  const { translate, roles$ } = chartData;

  // A personal dashboard keeps all workspaces; one of a workspace is limited to the same
  // organization.
  const workspaces$ = computed($scope, [frame.workspaces$, organizationId$], (workspaces, organizationId) =>
    workspaces.filter((workspace) => !frame.view.workspaceId || workspace.organizationId === organizationId),
  );
  // Uses the source filter of the widget only if that overrides the default. Current values are
  // read without being followed, so a computed value that calls this has to list
  // defaultSourceFilter$ itself.
  const getLists = ({ overrideDefaultSourceFilter, sourceFilter }: WidgetSettings = {}) =>
    extractListsThatMatchSourceFilter({
      workspaces: workspaces$.getValue(),
      sourceFilter: overrideDefaultSourceFilter ? sourceFilter : defaultSourceFilter$.getValue(),
    });
  // A list that several widgets use is kept once. Chat widgets add no lists.
  const lists$ = computed(
    $scope,
    [widgets$, workspaces$, defaultSourceFilter$],
    (widgets) =>
      uniqBy(
        widgets.flatMap(({ type, settings }) => (type === 'chat' ? [] : getLists(settings))),
        'id',
      ),
    distinct,
  );
  const elementsByListId$ = followListElements(screen, lists$);

  const getTaskData = (source: ListWithElements) =>
    $injector.get('utils').getTaskData({ ...source, elementcategories: frame.elementcategories });
  /** Returns the keys of the entry values that the converter below reads. */
  function getValueKeys(source: ListWithElements) {
    // Each value that makeConverter reads has to be listed here. One that is left out could be
    // missing from the entries while no widget has a filter.
    const [taskData, dateElement] = [getTaskData(source), frame.findListElement(roles$.getValue()?.dueDate?.virtualElement, source)];
    return [
      ...chartData.getValueKeys(source),
      ...(dateElement ? getTimeSpanKeys(dateElement) : []),
      ...(taskData ? [taskData.listElementKey] : []),
    ];
  }
  /** The filter of a widget may use any value. */
  const hasFilter$ = computed(
    $scope,
    [widgets$],
    (widgets) => widgets.some(({ settings }) => !isFilterEmpty(settings?.virtualFilterTree ?? {})),
    distinct,
  );
  // Waits for elements and roles. As soon as one widget has a filter, buildSources gets no
  // getValueKeys, so that loading is not limited to those keys.
  const { listEntries$, hasFailed$, reload } = followAllEntries(
    screen,
    computed(
      $scope,
      [lists$, elementsByListId$, roles$, hasFilter$],
      (lists, elementsByListId, roles, hasFilter) =>
        elementsByListId && roles ? buildSources(lists, elementsByListId, () => ({}), hasFilter ? undefined : getValueKeys) : null,
      distinct,
    ),
    elementsByListId$,
  );
  const entriesByListId$ = computed($scope, [listEntries$], (entries) => entries && groupBy(entries, 'listId'));

  function makeConverters(roles: ChartRoles) {
    // One point in time for all entries, so that they are judged alike. getConverter$ makes new
    // converters when the day changes.
    const now = moment();
    const makeDateReader = memoizePerDate((entry, dateElement) => ({
      timeSpan: getTimeSpan(entry, dateElement),
      isOverdue: getTaskStatusForEntry({ entry, dateElement, now }) === taskStatus.overdue,
    }));
    function makeConverter(source: ListWithElements) {
      const virtualize = chartData.makeVirtualizer(roles, source);
      const taskData = getTaskData(source);
      const dateElement = frame.findListElement(roles.dueDate?.virtualElement, source);
      const readDate = dateElement && makeDateReader(dateElement);
      return memoizePerEntry((entry): WidgetEntry => {
        const date = readDate?.(entry);
        // Done wins over overdue: a finished task past its date is done. An unfinished task
        // without a date is open.
        const openStatus = date?.isOverdue ? 'overdue' : 'open';
        return {
          ...virtualize(entry),
          completionStatus_categories: taskData ? [isTaskDone(entry, taskData) ? 'done' : openStatus] : [],
          timeSpan: date?.timeSpan,
        };
      });
    }
    // Keyed by list id, because followEntries passes a new source object on each call, which the
    // default key would never match. Widgets with the same list thus share a converter.
    return memoize(makeConverter, ({ list }) => list.id);
  }
  // Only the roles are used, but the other dependencies renew the converters, since old ones keep
  // the elements and the time that they were made with.
  const getConverter$ = computed($scope, [roles$, elementsByListId$, lists$, chartData.today$], (roles) =>
    roles ? makeConverters(roles) : undefined,
  );

  // Not an element of a list but computed for each entry. Here colorHex holds a CSS variable,
  // which the chart passes on unchanged as a style.
  const statusElement: ChartElement = {
    key: STATUS_KEY,
    kind: 'categories',
    name: translate('WIDGETS.STATUS'),
    iconClassNames: 'tvi tvi-check',
    categories: (['done', 'open', 'overdue'] as const).map((key) => ({
      key,
      name: translate(`WIDGETS.STATUSES.${key.toUpperCase()}`),
      colorHex: `var(--status-${key})`,
    })),
  };
  const getOptions = (roles: ChartRoles) => distinctElements([statusElement, ...getGroupByOptions(roles)]);

  return {
    chartData,
    hasFailed$,
    reload,

    /** Uses the keys under which widgets store the options. That of people is "assignments". */
    getGroupByOptions: (roles: ChartRoles) =>
      getOptions(roles).map((option) => (option === roles.persons ? { ...option, key: 'assignments' } : option)),
    // Turns the stored key assignments back into the role of people. An unknown key gives
    // undefined, and the chart then groups by list.
    findGroupBy: (roles: ChartRoles, storedKey?: string | null) =>
      storedKey === 'assignments' ? roles.persons : getOptions(roles).find(({ key }) => key === storedKey),

    /** Undefined while loading. */
    followEntries: (scope: angular.IScope, settings$: ReadOnlyObservableValue<WidgetSettings>) =>
      computed(scope, [settings$, entriesByListId$, getConverter$, defaultSourceFilter$], (settings, entriesByListId, getConverter) => {
        // Not listed as a dependency, because getConverter$ already changes with it.
        const elementsByListId = elementsByListId$.getValue();
        if (!entriesByListId || !getConverter || !elementsByListId) return undefined;
        const lists = getLists(settings);
        // The filter of the widget is made concrete for each list and then applied to the entries
        // that are already loaded.
        return buildSources(lists, elementsByListId, (source) => frame.concretizeFilter(source, settings.virtualFilterTree ?? {})).flatMap(
          ({ listId, filter }) => {
            const listElements = elementsByListId[listId];
            const matching = TavrinStore.entries({ listId }).applyFilterSync({
              listEntries: entriesByListId[listId] ?? [],
              filter: filter as FilterTree,
              listElements,
              elementcategories: frame.elementcategories,
              currentUser: $injector.get('AuthenticationService').currentUser,
              userTagAssignments: [],
            });
            // The assertion holds because listId belongs to a source built from these lists. One
            // converter serves all matching entries of the list.
            const convert = getConverter({ list: lists.find(({ id }) => id === listId)!, listElements });
            return matching.map((entry) => convert(entry));
          },
        );
      }),

    /** Returns the request for the entries of the last group, which is nested in the previous ones. */
    getRequestForGroups(groups: readonly ChartGroup[], settings: WidgetSettings): ShowEntriesRequest {
      const { CONTAINS, EMPTY } = filterTermModi;
      const filters = groups.map((group): FilterTree | null => {
        // The status is computed and not stored in a list, so its filter is made from stage and
        // due date. For entries without a status there is none, and the other groups and listIds
        // narrow the result.
        if (group.element.key === STATUS_KEY)
          return group.key === NO_VALUE_KEY ? null : getStatusFilter(group.key as CompletionStatus, roles$.getValue()!);
        return { AND: { TERMS: getVirtualTermsForGroup(group, chartData.today$.getValue(), { ofCategory: CONTAINS, ofNothing: EMPTY }) } };
      });
      // Needs at least one group. The lists are those of the entries in the innermost group:
      // entries of lists 7, 7 and 9 give [7, 9].
      return {
        filter: filters.reduce((all, filter) => combineFilterTrees(all, filter), settings.virtualFilterTree ?? null),
        listIds: uniq(groups[groups.length - 1].entries.map(({ listId }) => listId)),
      };
    },
    getListIds: (settings: WidgetSettings) => getLists(settings).map(({ id }) => id),
  };
}
export type WidgetData = ReturnType<typeof followWidgetData>;

/** The data that the grid passes to each widget. */
export interface WidgetBindings {
  widget$: ReadOnlyObservableValue<DashboardWidget>;
  widgetData: WidgetData;
  onShowEntries(locals: { request: ShowEntriesRequest }): void;
}
/**
 * The keys have to match WidgetBindings, because each widget component passes both together.
 */
export const widgetBindings = { widget$: '<', widgetData: '*', onShowEntries: '&' } as const;
