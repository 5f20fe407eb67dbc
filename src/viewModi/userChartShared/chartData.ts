/**
 * Provides the data for grouping: the field for each role, the entries with virtual fields, and the people and lists that they refer
 * to.
 */
import { keyBy, memoize, uniqBy } from 'lodash-es';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { followToday } from '../../binding/dates/today';
import { ObservableValue } from '../../binding/observableValue';
import { computed } from '../../binding/screen';
import type { VirtualElement } from '../../collection/contracts';
import type { ElementCategoryName, List, ListEntry } from '../../shared/records';
import { getLastMoment } from '../../shared/utils/dates/dates';
import { entryValueKey } from '../../shared/utils/entries/entryValue';
import { formatNumber } from '../../shared/utils/numbers';
import { getTimeSpanKeys, memoizePerDate } from '../timeAxis/days';
import { makeHoursFormat } from '../timeAxis/workload';
import { loadNamedUsers } from '../userViewShared/namedUsers';
import type { ListWithElements, Screen, UserViewFrame } from '../userViewShared/userViewFrame';
import { type ElementsByListId, memoizePerEntry } from './allEntries';
import { type ChartElement, type ChartUser, type GroupingContext, makeGrouping, type Translate, type VirtualEntry } from './grouping';

/** A role without a field is not offered to the user. */
export type ChartRoles = Record<'list' | 'organization' | 'count', ChartElement> &
  Partial<Record<'stage' | 'tags' | 'persons' | 'workload' | 'dueDate', ChartElement>>;

/** The virtual fields of a chart, unless the edition provides others. */
export const chartFields = ['title', 'categories', 'persons', 'workload'] as const;

/**
 * Drops missing roles and keeps the first element for each key. This matters when a single field
 * has two roles: if `tags` and `stage` are the same field, it appears once, at the position of the
 * first.
 */
export const distinctElements = (elements: readonly (ChartElement | undefined)[]) =>
  uniqBy(
    elements.filter((element) => element !== undefined),
    'key',
  );
/**
 * The order here is the order of the options that the user gets.
 */
export const getGroupByOptions = ({ persons, tags, stage, dueDate, list, organization }: ChartRoles) =>
  distinctElements([persons, tags, stage, dueDate, list, organization]);
/**
 * The count has to stay first, because `setUpChartView` uses the first option when no valid choice
 * is stored.
 */
export const getAggregateOptions = ({ count, workload }: ChartRoles) => distinctElements([count, workload]);

/**
 * Assigns fields to roles by their category and position. Of the categories fields A, B and C, A
 * becomes the stage and C the tags, while B has no role. With A alone, both roles are A. Lists,
 * organizations and the count need no field, so they exist for every view.
 */
function findRoles(frame: UserViewFrame, virtualElements: VirtualElement[], translate: Translate): ChartRoles {
  // Keeps the virtual element in the result, because `findReaders` needs it to find the matching
  // field of each list.
  const ofCategory = (name: ElementCategoryName, kind: ChartElement['kind']) =>
    virtualElements
      .filter((element) => frame.getCategoryName(element) === name)
      .map(
        (virtualElement): ChartElement => ({
          key: virtualElement.key,
          name: virtualElement.name,
          kind,
          iconClassNames: frame.getIconClassNamesForVirtualElement(virtualElement),
          categories: virtualElement.elementData?.predefinedCategories,
          virtualElement,
        }),
      );
  const categories = ofCategory('Categories', 'categories');
  return {
    stage: categories[0],
    tags: categories.at(-1),
    persons: ofCategory('Persons', 'persons')[0],
    workload: ofCategory('Number', 'number')[0],
    dueDate: ofCategory('Date', 'date')[0],
    list: { key: 'listId', kind: 'list', name: translate('LIST'), iconClassNames: 'tvi tvi-collection-two' },
    organization: { key: 'organizationId', kind: 'organization', name: translate('ORGANIZATION'), iconClassNames: 'fa fa-suitcase' },
    count: { key: 'count', kind: 'count', name: translate('KANBAN_VIEW.VIEW_SETTINGS.COUNT_OPTION'), iconClassNames: 'tvi tvi-number' },
  };
}

/**
 * Builds the data in two branches that start at `roles$`. One collects the lookups for
 * `getGrouping`, the other turns list entries into virtual entries with the same keys for all
 * lists. Calling it starts the request for the users at once, and everything computed is bound to
 * the given scope.
 */
export function followChartData({ $injector, $scope }: Screen, frame: UserViewFrame) {
  const translate: Translate = (id, values) => $injector.get('$translate').instant(id, values);
  const { virtualizeConcreteCategoryIds } = $injector.get('VirtualElementsService');
  const { workspacesById$, listsById$ } = $injector.get('WorkspacesAndListsLiveCache');
  const today$ = followToday($scope);
  const formatHours = makeHoursFormat($injector);
  const { decimalFormat } = $injector.get('AuthenticationService').getUserSettings();

  // Without virtual elements there are no roles, and then neither lookups nor virtual entries.
  const roles$ = computed($scope, [frame.virtualElements$], (elements) => elements && findRoles(frame, elements, translate));

  /** Null while the users are loading. */
  const usersById$ = ObservableValue<Record<number, ChartUser> | null>(null);
  // `keyBy` keeps the last item for an id, so a loaded record of the current user replaces the one
  // put first. If the request fails, the current user is still known.
  const withCurrentUser = (users: ChartUser[]) => keyBy([$injector.get('AuthenticationService').currentUser as ChartUser, ...users], 'id');
  // Both outcomes set a value. If a failure left null, `lookups$` would stay undefined and the
  // chart would never appear.
  $injector
    .get('TavrinStore')
    .users()
    .loadAllCollaborators()
    .then(
      (users) => usersById$.setValue(withCurrentUser(users)),
      (error) => {
        console.error('The people of the chart could not be loaded.', error);
        usersById$.setValue(withCurrentUser([]));
      },
    );

  /** Only entries name people who have left. Each is loaded once, when a group needs the name. */
  const loadUser = memoize((id: number) => {
    // Spreads the value as it is when the answer arrives, so that requests finishing in any order
    // keep each other's names. The new value leads to a new grouping, which may ask for the same
    // id again; `memoize` answers that without another request.
    void loadNamedUsers($injector, [id]).then(([user]) => usersById$.setValue({ ...usersById$.getValue(), [id]: user }));
  });

  /** The data that `getGrouping` needs. Undefined until all of it is loaded. */
  const lookups$ = computed(
    $scope,
    [roles$, usersById$, listsById$, workspacesById$, $injector.get('TavrinOrganizationService').organizationsById$, today$],
    (roles, usersById, listsById, workspacesById, organizationsById, today) =>
      roles && usersById ? { roles, usersById, listsById, workspacesById, organizationsById, today } : undefined,
  );
  type Lookups = NonNullable<ReturnType<typeof lookups$.getValue>>;

  // Derives the end with `getLastMoment` instead of reading one value. That is why its reader
  // below names all keys from `getTimeSpanKeys` as its source.
  const readEnd = memoizePerDate((listEntry, listElement) => getLastMoment({ listEntry, listElement }).toISOString());
  /** Looks up the fields of a list once instead of for each entry. */
  const findReaders = (roles: ChartRoles, source: ListWithElements) =>
    distinctElements([roles.persons, roles.workload, roles.dueDate, roles.tags, roles.stage]).flatMap(({ key, kind, virtualElement }) => {
      // A list without the field gets no reader, so the virtual entries of that list lack the key
      // altogether.
      const listElement = frame.findListElement(virtualElement, source);
      if (!listElement || !virtualElement) return [];
      const part = kind as 'persons' | 'number' | 'date' | 'categories';
      // Translates one id at a time to keep the positions. An id without a virtual counterpart
      // becomes null instead of vanishing: if only 4 belongs to 'a', then [9, 4] becomes [null,
      // 'a']. The first position decides in which group an entry counts.
      const toKey = memoize(
        (id: number) => virtualizeConcreteCategoryIds({ list: source.list, listElement, virtualElement, categoryIds: [id] })?.[0] ?? null,
      );
      const valueKey = entryValueKey(listElement, part);
      const read = (entry: ListEntry) => Reflect.get(entry, valueKey);
      const readKeys = (entry: ListEntry) => ((read(entry) ?? []) as number[]).map((id) => toKey(id));
      // The target name joins the key of the virtual field and the part, for example
      // `tags_categories`. The filters in `groupFilter.ts` read the categories under the same
      // name.
      const reader = { from: [valueKey], to: `${key}_${part}`, read: part === 'categories' ? readKeys : read };
      // A date needs two readers, one for the stored date and one for the derived end.
      return part === 'date' ? [reader, { from: getTimeSpanKeys(listElement), to: `${key}_endDate`, read: readEnd(listElement) }] : reader;
    });
  // The readers are found once for the list; the returned function then only applies them to each
  // entry. Since the target names come from virtual fields, entries of different lists can be
  // grouped together.
  function makeVirtualizer(roles: ChartRoles, source: ListWithElements) {
    const readers = findReaders(roles, source);
    return (entry: ListEntry) => {
      const virtual: Record<string, unknown> = { uuid: entry.uuid, listId: entry.listId };
      for (const { to, read } of readers) virtual[to] = read(entry);
      return virtual as VirtualEntry;
    };
  }

  return {
    today$,
    translate,
    formatNumber: (number: number) => formatNumber(number, decimalFormat),
    roles$,
    lookups$,
    makeVirtualizer,
    /** Returns the keys of the entry values that a virtualizer reads. */
    getValueKeys: (source: ListWithElements): string[] => {
      const roles = roles$.getValue();
      return roles ? findReaders(roles, source).flatMap(({ from }) => from) : [];
    },
    // The workload field is passed on even if the chart counts entries, because the texts of a
    // group then show its hours as well.
    getGrouping: ({ roles, ...lookups }: Lookups, aggregateBy: ChartElement, options?: Pick<GroupingContext, 'countsEveryCategory'>) =>
      makeGrouping({ ...lookups, ...options, loadUser, translate, formatHours, aggregateBy, workloadElement: roles.workload }),

    /** Leaves out entries of other lists, which live changes can contain. */
    followVirtualEntries(
      listEntries$: ReadOnlyObservableValue<ListEntry[] | undefined>,
      elementsByListId$: ReadOnlyObservableValue<ElementsByListId | null>,
    ) {
      // Depends on the lists, fields and roles but not on the entries, so a changed entry leaves
      // the virtualizers in place. When fields or roles change, all of them are replaced, because
      // their readers are bound to the old ones.
      const getVirtualizer$ = computed($scope, [frame.listsById$, elementsByListId$, roles$], (listsById, elementsByListId, roles) => {
        if (!elementsByListId || !roles) return undefined;
        return memoize((listId: number) => {
          // An unknown list yields undefined, and the entries of that list are filtered out below.
          const [list, listElements] = [listsById[listId] as List | undefined, elementsByListId[listId]];
          return list && listElements && memoizePerEntry(makeVirtualizer(roles, { list, listElements }));
        });
      });
      // Stays undefined until both the entries and the virtualizers exist. An empty array
      // therefore means that there are no entries, not that they are still loading.
      return computed(
        $scope,
        [listEntries$, getVirtualizer$],
        (entries, getVirtualizer) =>
          getVirtualizer && entries?.map((entry) => getVirtualizer(entry.listId)?.(entry)).filter((entry) => entry !== undefined),
      );
    },
  };
}
