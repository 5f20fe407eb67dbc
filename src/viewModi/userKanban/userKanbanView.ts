/*
 * Builds the scope of a board whose columns come from one grouping field and whose cards can be
 * split again by a second one. Saved settings flow into the two grouping observables, from there
 * into the columns and, after hiding and sorting, into the visible columns. A column key has no
 * meaning for a single list, so findGroupValue translates it into that list's field and value. The
 * column filter, the validity check and the card move share this translation, so a moved card
 * receives the value that the target column filters for. User actions write settings or the entry,
 * and the board follows from the observables.
 */
import '/templates/viewModi/userKanban/user-kanban-view.html';
import { memoize, sample, union, without } from 'lodash-es';
import { computed, expose } from '../../binding/screen';
import type { VirtualElement } from '../../collection/contracts';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { filterTermModi } from '../../shared/constants/filters';
import { categoryColors } from '../../shared/constants/lists';
import type { List, ListElement, ListEntry } from '../../shared/records';
import { entryValueKey, getEntryValue } from '../../shared/utils/entries/entryValue';
import { makeFilterTreeBuilder } from '../../shared/utils/filters/filterTrees';
import type { ViewSettings } from '../../workspaces/contracts';
import { manualOrder } from '../userViewShared/listGroups';
import type { NamedUser } from '../userViewShared/namedUsers';
import { distinct, type ListWithElements, loadOnce, setUpUserView } from '../userViewShared/userViewFrame';
import { type GroupOfEntry, getSortOrderBetween, getVisibleColumns, NO_VALUE_KEY, replacePerson, toSecondaryGroups } from './boardRules';
import type { CardMove, Column, GroupKey } from './contracts';
import { loadFormerMembers } from './formerMembers';

/**
 * The colour is picked at random, so the cache is what keeps a person's colour the same each time
 * the columns are computed again. The parameter only serves as the cache key.
 */
const getUserColor = memoize((_userId: number) => sample(categoryColors)?.colorHex);
const noKeys: GroupKey[] = [];
/**
 * Stands for "no grouping applies", which differs from NO_VALUE_KEY: that one means the entry was
 * examined and has no usable value.
 */
const ungrouped: GroupOfEntry = { key: null, title: null };
/**
 * The empty fallback lets callers search an element without categories and simply find nothing.
 */
const categoriesOf = (element: VirtualElement) => element.elementData?.predefinedCategories ?? [];

interface UserKanbanViewSettings extends ViewSettings {
  /**
   * A missing key, or one that no option has, falls back to the first option. For the secondary
   * key below it means that there is no second grouping.
   */
  groupByElementKey?: string | null;
  secondaryGroupByElementKey?: string | null;
  /**
   * Stores what is hidden and not what is shown, so a column that is added later counts as
   * visible.
   */
  hiddenGroupKeys?: GroupKey[];
  sortedGroupKeys?: GroupKey[];
}

/**
 * Both records are keyed by list id and may lack the list of an entry; such an entry ends up
 * ungrouped.
 */
interface ColumnEntries {
  listEntries: ListEntry[];
  listElementsPerList: Record<number, ListElement[] | undefined> | null;
  listsById: Record<number, List | undefined>;
}

/** Shows the entries of many lists on a board, with a column for each stage or each person. */
lazyModule('tavrin.viewModi.userKanban').controller(
  'UserKanbanViewController',
  inject(
    ['$injector', '$scope', '$translate', 'AuthenticationService', 'TavrinStore', 'ToastService', 'VirtualElementsService', 'initialView'],
    ($injector, $scope, $translate, { currentUser$ }, TavrinStore, ToastService, VirtualElementsService, view) => {
      const frame = setUpUserView<UserKanbanViewSettings>({ $injector, $scope, view: view!, fields: ['title', 'categories', 'persons'] });
      const { lists$, saveSettings } = frame;
      const isPersons = (element: VirtualElement) => frame.getCategoryName(element) === 'Persons';
      const getNoValueTitle = ({ name }: { name: string }) => $translate.instant('NO_VALUE_FOR_ELEMENT', { element: name });

      // The signed-in person is put first, so their column directly follows the one for unassigned
      // entries in groups$.
      const users$ = loadOnce($scope, async () => [
        currentUser$.getValue()!,
        ...(await TavrinStore.users().loadSuggestionsForAssignmentsView({})),
      ]);

      /* ------------------------------------------------------------------ columns */

      const groupByOptions$ = frame.followElementsOfKind('Categories', 'Persons');
      const findOption = (options: VirtualElement[], wanted: unknown) => options.find(({ key }) => key === wanted);
      // Undefined only if there are no options at all. With the options a and c, a saved key b
      // selects a.
      const groupBy$ = computed(
        $scope,
        [groupByOptions$, frame.followSetting('groupByElementKey', null)],
        (options, key) => findOption(options, key) ?? options.at(0),
        distinct,
      );
      // Uses findOption without a fallback, so an option that has disappeared turns the second
      // grouping off.
      const secondaryGroupBy$ = computed(
        $scope,
        [groupByOptions$, frame.followSetting('secondaryGroupByElementKey', null)],
        findOption,
        distinct,
      );

      // Needs the loaded members as input for the loader. For category columns, or before the
      // members are there, the result is an empty list.
      const formerMembers$ = $scope.AsyncComputedObservableValue(
        [groupBy$, users$, lists$],
        (persons, members, lists) =>
          persons && isPersons(persons) && members ? loadFormerMembers($injector, frame, { lists, persons, members }) : [],
        [] as NamedUser[],
      );

      const groups$ = computed(
        $scope,
        [groupBy$, users$, formerMembers$, lists$],
        (element, users, formerMembers, lists): Column[] => {
          if (!element) return [];
          // This column always comes first and collects the entries whose grouping field is empty.
          const noValue = {
            key: NO_VALUE_KEY,
            name: isPersons(element) ? $translate.instant('WIKI_VIEW.UNASSIGNED') : getNoValueTitle(element),
          };
          if (isPersons(element)) {
            const toColumn = ({ id, fullname = '' }: NamedUser): Column => ({ key: id, name: fullname, colorHex: getUserColor(id) });
            // Former members come last and carry takesNoEntries, which sets their columns apart
            // from those of current members.
            return [noValue, ...(users ?? []).map(toColumn), ...formerMembers.map((user) => ({ ...toColumn(user), takesNoEntries: true }))];
          }
          // Keeps a category if at least one shown list has it: with listIds 3 and 7 it stays as
          // long as list 7 is shown. A category without listIds is dropped.
          return [noValue, ...categoriesOf(element).filter(({ listIds }) => lists.some(({ id }) => listIds?.includes(id)))];
        },
        distinct,
      );
      const hiddenKeys$ = frame.followSetting('hiddenGroupKeys', noKeys);
      const visibleGroups$ = computed(
        $scope,
        [groups$, hiddenKeys$, frame.followSetting('sortedGroupKeys', noKeys)],
        getVisibleColumns,
        distinct,
      );
      // The union keeps a key from being stored twice when a hidden column is hidden again.
      const hideGroup = ({ key }: Column) => saveSettings({ hiddenGroupKeys: union(hiddenKeys$.getValue(), [key]) });
      const showGroup = ({ key }: Column) => saveSettings({ hiddenGroupKeys: without(hiddenKeys$.getValue(), key) });

      /** Returns the list's field for a grouping, and the value that puts an entry into the group. Undefined if the list lacks either. */
      function findGroupValue(virtualElement: VirtualElement | undefined, key: GroupKey, source: ListWithElements) {
        // The grouping element spans several lists, while filters and updates need the field of
        // this one list.
        const listElement = frame.findListElement(virtualElement, source);
        if (!virtualElement || !listElement) return undefined;
        const valueKey = entryValueKey(listElement, isPersons(virtualElement) ? 'persons' : 'categories');
        // An empty array is a valid result here: it clears the field in a move and goes with the
        // EMPTY term in a filter. Callers must therefore test for undefined and not for an empty
        // ids array.
        if (key === NO_VALUE_KEY) return { listElement, valueKey, ids: [] };
        // Person keys are user ids and only need a conversion to a number. Category keys belong to
        // the virtual element and must be mapped to the list's own category, of which the first is
        // taken.
        const [id] = isPersons(virtualElement)
          ? [Number(key)]
          : (VirtualElementsService.concretizeVirtualCategoryKeys({
              list: source.list,
              listElement,
              virtualElement,
              virtualCategoryKeys: [String(key)],
            }) ?? []);
        // Rejects a category that the list does not have (undefined) as well as a person key that
        // is not a number, such as "abc", which becomes NaN.
        return id && Number.isFinite(id) ? { listElement, valueKey, ids: [id] } : undefined;
      }

      /** Throws for a list that has no entries in this column, so that it is left out. */
      function getFilterForGroup({ group, ...source }: ListWithElements & { group: Column }) {
        const found = findGroupValue(groupBy$.getValue(), group.key, source);
        if (!found) throw new Error(`The list ${source.list.id} has no value for the column ${group.key}.`);
        const builder = makeFilterTreeBuilder({ listElements: source.listElements, elementcategories: frame.elementcategories });
        const modus = group.key === NO_VALUE_KEY ? filterTermModi.EMPTY : filterTermModi.CONTAINS;
        // The column's term is added to the view's own filter, made concrete for the same list, so
        // a column never replaces what the user has filtered.
        return builder.filterTree({
          terms: [builder.term({ elementId: found.listElement.id, modus, value: found.ids })],
          baseTree: frame.concretizeFilter(source),
        });
      }

      /* --------------------------------------------------------- secondary groups */

      function getSecondaryGroup(virtualElement: VirtualElement, listEntry: ListEntry, source: ListWithElements): GroupOfEntry {
        const listElement = frame.findListElement(virtualElement, source);
        // The order -2 lies below the -1 that findIndex yields for an unknown person and below the
        // 0 of the first known one, which keeps the three cases apart.
        const noValue = { key: NO_VALUE_KEY, title: getNoValueTitle(listElement ?? virtualElement), sortOrder: -2 };
        if (!listElement) return noValue;

        if (isPersons(virtualElement)) {
          const users = users$.getValue();
          // Until the people are loaded, each assigned person would look unknown, so no group is
          // given yet. The board can group again because secondaryGroupDependencies$ includes
          // users$.
          if (!users) return ungrouped;
          // Only the first person counts: an entry assigned to 5 and 9 appears under 5, and not
          // twice.
          const userId = getEntryValue(listEntry, listElement, 'persons')?.[0];
          if (userId === undefined) return noValue;
          const sortOrder = users.findIndex(({ id }) => id === userId);
          // For a person missing from users$ the index is -1, so the lookup gives undefined and
          // the translated "not found" title is used. The key stays the real user id, so two
          // unknown people remain separate groups.
          return { key: userId, title: users[sortOrder]?.fullname ?? $translate.instant('USER_KANBAN_VIEW.USER_NOT_FOUND'), sortOrder };
        }
        const categoryIds = getEntryValue(listEntry, listElement, 'categories') ?? [];
        // Works in the opposite direction to findGroupValue: from the list's own category ids to
        // the key shared across lists. Again only the first one counts.
        const firstKey = VirtualElementsService.virtualizeConcreteCategoryIds({
          list: source.list,
          listElement,
          virtualElement,
          categoryIds,
        })?.[0];
        // The position among the predefined categories gives the order of the groups. A key that
        // is not found gives -1, hence no category and the group for no value.
        const sortOrder = categoriesOf(virtualElement).findIndex(({ key }) => key === firstKey);
        const category = categoriesOf(virtualElement)[sortOrder];
        return category ? { key: category.key, title: category.name, sortOrder } : noValue;
      }

      function buildSecondaryGroups({ listEntries, listElementsPerList, listsById }: ColumnEntries) {
        const element = secondaryGroupBy$.getValue();
        // Without a second grouping, the result still has the shape of a group list, with one
        // group that holds all entries.
        if (!element) return [{ ...ungrouped, sortOrder: 0, listEntries }];
        return toSecondaryGroups(listEntries, (listEntry) => {
          const [list, listElements] = [listsById[listEntry.listId], listElementsPerList?.[listEntry.listId]];
          return list && listElements ? getSecondaryGroup(element, listEntry, { list, listElements }) : ungrouped;
        });
      }

      /* ------------------------------------------------------------ moving a card */

      function toValues(virtualElement: VirtualElement | undefined, sourceKey: GroupKey | undefined, key: GroupKey, move: CardMove) {
        // The move is passed as the source here, because it also carries the list and its
        // elements.
        const found = findGroupValue(virtualElement, key, move);
        if (found) {
          const persons = getEntryValue(move.listEntry, found.listElement, 'persons') ?? [];
          // A category value is replaced as a whole. For persons, the current ones are passed on
          // together with the source and target, because an entry may have other people besides
          // the one whose column it leaves.
          return { [found.valueKey]: isPersons(virtualElement!) ? replacePerson(persons, Number(sourceKey), found.ids) : found.ids };
        }
        // A label is found only if the target is a category known to the view, so the message can
        // name the category that the list lacks. In other cases it names the field.
        const label = virtualElement && categoriesOf(virtualElement).find((category) => category.key === key)?.name;
        const message = label
          ? $translate.instant('USER_KANBAN_VIEW.CATEGORY_NOT_FOUND', { label, list: move.list.name })
          : $translate.instant('USER_KANBAN_VIEW.FIELD_NOT_FOUND', { field: virtualElement?.name, list: move.list.name });
        ToastService.create({ message, timeout: 3000 });
        // Throwing while the update is still being built keeps moveListEntry from dispatching
        // anything.
        throw new Error('CATEGORY_NOT_FOUND_ERROR');
      }

      /** Not async, because the board expects an exception if the move is rejected. */
      function moveListEntry(move: CardMove) {
        const { listEntry, sourceGroupKey, targetGroupKey, secondarySourceGroupKey, secondaryTargetGroupKey } = move;
        // An undefined target means that the move says nothing about secondary groups, so that
        // field must stay untouched.
        const changesSecondaryGroup = secondaryTargetGroupKey !== undefined && secondaryTargetGroupKey !== secondarySourceGroupKey;
        // The whole update is assembled before the dispatch, so if either grouping is rejected,
        // not even the sort order changes. Spreading false adds no keys, so a move within a column
        // writes only the sort order.
        const update = {
          sortOrder: getSortOrderBetween(move.previousListEntry, move.nextListEntry),
          ...(sourceGroupKey !== targetGroupKey && toValues(groupBy$.getValue(), sourceGroupKey, targetGroupKey, move)),
          ...(changesSecondaryGroup && toValues(secondaryGroupBy$.getValue(), secondarySourceGroupKey, secondaryTargetGroupKey, move)),
        };
        return TavrinStore.dispatch(TavrinStore.entry({ listId: listEntry.listId, uuid: listEntry.uuid }).update(update));
      }

      expose($scope, {
        view: frame.view,
        view$: frame.view$,
        filterLogic: frame.filterLogic,
        virtualElements$: frame.virtualElements$,
        virtualElementsLoaded$: frame.virtualElementsLoaded$,
        lists$,
        groupByOptions$,
        groupBy$,
        secondaryGroupBy$,
        visibleGroups$,
        columnSwitches$: computed($scope, [groups$, hiddenKeys$], (groups, hidden) =>
          groups.map((group) => ({ ...group, isVisible: !hidden.includes(group.key) })),
        ),
        filterDependencies$: computed(
          $scope,
          [frame.filterLogic.debouncedVirtualFilterTree$, groupBy$, secondaryGroupBy$],
          (...values) => values,
        ),
        secondaryGroupDependencies$: computed($scope, [secondaryGroupBy$, users$], (...values) => values),

        // The same field cannot serve both groupings. Choosing the current secondary field for the
        // columns therefore clears the second grouping in the same save.
        onGroupByOptionSelected: ({ key }: VirtualElement) =>
          saveSettings({ groupByElementKey: key, ...(key === secondaryGroupBy$.getValue()?.key && { secondaryGroupByElementKey: null }) }),
        // Null turns the second grouping off. The field already used for the columns is ignored.
        onSecondaryGroupByOptionSelected(option: VirtualElement | null) {
          if (!option || option.key !== groupBy$.getValue()?.key) saveSettings({ secondaryGroupByElementKey: option?.key ?? null });
        },
        isSecondaryGroupingOptionDisabled: ({ key }: VirtualElement) => key === groupBy$.getValue()?.key,
        hideGroup,
        toggleGroupVisibility: (group: Column) => (hiddenKeys$.getValue().includes(group.key) ? showGroup(group) : hideGroup(group)),
        // Stores the keys in exactly the order of the columns passed in.
        sortGroups: (sortedGroups: Column[]) => saveSettings({ sortedGroupKeys: sortedGroups.map(({ key }) => key) }),

        // Makes the same lookup on which getFilterForGroup throws, so a list can be tested
        // beforehand.
        isListValidForGroup: ({ group, ...source }: ListWithElements & { group: Column }) =>
          Boolean(findGroupValue(groupBy$.getValue(), group.key, source)),
        getFilterForGroup,
        // Sorting by the secondary field first keeps the entries of one group together, and the
        // manual order decides within it. A list without that field uses the manual order alone.
        getOrderBy(source: ListWithElements) {
          const element = frame.findListElement(secondaryGroupBy$.getValue(), source);
          return element ? [{ elementId: element.id, direction: 'asc' }, ...manualOrder] : manualOrder;
        },
        buildSecondaryGroups,
        moveListEntry,
      });
    },
  ),
);
