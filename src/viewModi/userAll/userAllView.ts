/*
 * Connects the saved settings of the view with the entry list and its controls. The settings hold
 * just the keys of the fields, which are resolved to virtual elements and then, per list, to that
 * list's own element. The controls do not change the grouping or order directly: they save the
 * settings, and the observables that follow these settings update the list. A key whose field no
 * longer exists resolves to nothing, so the view falls back to grouping by list or to the manual
 * order.
 */
import '/templates/viewModi/userAll/user-all-view.html';
import { computed, expose } from '../../binding/screen';
import type { VirtualElement } from '../../collection/contracts';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { ListEntry } from '../../shared/records';
import { getEntryValue } from '../../shared/utils/entries/entryValue';
import type { ViewSettings } from '../../workspaces/contracts';
import type { Choice } from '../userViewShared/controls';
import type { EntryListConfig } from '../userViewShared/entryList';
import {
  byList,
  type EntryGroup,
  type FieldOrder,
  getDirectionTranslateId,
  getListGroup,
  getNextOrder,
  manualOrder,
} from '../userViewShared/listGroups';
import { type ListWithElements, setUpUserView } from '../userViewShared/userViewFrame';

interface UserAllViewSettings extends ViewSettings {
  /** Null for grouping by list. */
  groupByElementKey?: Choice['key'] | null;
  /** Only the first item is used. */
  orderBy?: FieldOrder[] | FieldOrder | null;
}

/** Shows all entries of the view's lists, grouped by list or by a field that they share. */
lazyModule('tavrin.viewModi.userAll').controller(
  'UserAllViewController',
  inject(
    ['$injector', '$scope', '$state', '$translate', 'VirtualElementsService', 'initialView'],
    ($injector, $scope, $state, $translate, VirtualElementsService, view) => {
      const frame = setUpUserView<UserAllViewSettings>({ $injector, $scope, view: view!, initialFilterTree: $state.params.filter });
      const { virtualElements$ } = frame;
      // Returns undefined while the elements are not yet loaded, and also when no element has the
      // wanted key.
      const findElement = (elements: VirtualElement[] | undefined, wanted: unknown) => elements?.find(({ key }) => key === wanted);

      // An option for the menu that is not a real field. Its key is saved as null, see
      // onGroupByOptionSelected.
      const listOption: Choice = { key: 'listId', name: $translate.instant('LIST'), iconClassNames: 'tvi tvi-collection-two' };
      const groupElement$ = computed($scope, [virtualElements$, frame.followSetting('groupByElementKey', null)], findElement);

      const order$ = computed($scope, [frame.followSetting('orderBy', [])], (stored): FieldOrder | undefined => {
        // Accepts the three stored forms: flat turns a single order into a list of one and leaves
        // an array as it is. Null and an empty array both end up without an order.
        const [first] = [stored].flat();
        return first && { elementKey: first.elementKey, direction: first.direction ?? 'asc' };
      });
      const orderElement$ = computed($scope, [virtualElements$, order$], (elements, order) => findElement(elements, order?.elementKey));

      /** Returns the entry's group. An entry with several values belongs to the group of the first one. */
      function getGroup({ listEntry, ...source }: ListWithElements & { listEntry: ListEntry }): EntryGroup {
        // No element means that the view is grouped by list.
        const virtualElement = groupElement$.getValue();
        if (!virtualElement) return getListGroup(source);
        // The value -2 stays below the -1 that findIndex returns for a category missing from the
        // predefined ones, so the two cases do not share a position.
        const noSelection = { id: null, title: $translate.instant('NO_SELECTION'), sortOrder: -2 };
        const listElement = frame.findListElement(virtualElement, source);
        // A list that lacks the field has no value for it, so its entries join those whose field
        // is empty.
        if (!listElement) return noSelection;

        if (frame.getCategoryName(listElement) === 'Persons') {
          // The id is that of the user, not of the field, so entries from different lists come
          // together under the same person.
          const user = getEntryValue(listEntry, listElement, 'persons_sort')?.[0];
          return user ? { id: user.id, title: user.displayname, sortOrder: user.id } : noSelection;
        }
        // Grouping is possible by persons and by categories. An element of another kind falls back
        // to the list.
        if (frame.getCategoryName(listElement) !== 'Categories') return getListGroup(source);
        const category = getEntryValue(listEntry, listElement, 'categories_sort')?.[0];
        if (!category) return noSelection;
        // Category ids differ from list to list. The virtual key is what lets matching categories
        // of several lists form one group.
        const keys = VirtualElementsService.virtualizeConcreteCategoryIds({
          list: source.list,
          listElement,
          virtualElement,
          categoryIds: [category.id],
        });
        return {
          // without a virtual category, it must not be grouped with entries that have no value
          id: keys?.[0] ?? `category ${category.id}`,
          title: category.name,
          sortOrder: listElement.elementData?.predefinedCategories?.findIndex(({ id }) => id === category.id),
        };
      }

      // Depends on the order element, so that the list is built again when another field is
      // chosen.
      const entryList: EntryListConfig = {
        frame,
        // Adds no condition of its own, so entries are not restricted beyond the filter of the
        // frame.
        getTerms: () => [],
        hasEditionTerms: true,
        dependencies: [orderElement$],
        getOrderBy(source) {
          const element = frame.findListElement(orderElement$.getValue(), source);
          // The list comes first, then the chosen field, then the manual order for entries with
          // equal values. If the entry's list lacks the field, that step is left out.
          return [byList, ...(element ? [{ elementId: element.id, direction: order$.getValue()?.direction }] : []), ...manualOrder];
        },
        getGroup,
        groupDependency$: groupElement$,
        isGroupedByList$: computed($scope, [groupElement$], (element) => !element),
      };

      expose($scope, {
        filterLogic: frame.filterLogic,
        virtualElements$,
        entryList,
        groupByOptions$: computed($scope, [frame.followElementsOfKind('Categories', 'Persons')], (elements) => [listOption, ...elements]),
        groupBy$: computed($scope, [groupElement$], (element) => element ?? listOption),
        // Translates the list option back to null, the stored form for grouping by list.
        onGroupByOptionSelected: ({ key }: Choice) => frame.saveSettings({ groupByElementKey: key === listOption.key ? null : key }),
        orderByOptions$: computed($scope, [virtualElements$], (elements) =>
          elements?.filter(VirtualElementsService.offerToOrderByVirtualElement),
        ),
        orderElement$,
        direction$: computed($scope, [order$], (order) => $translate.instant(getDirectionTranslateId(order?.direction))),
        // Null removes the order. Otherwise the present order is passed along, because the next
        // direction depends on it as well as on the chosen field.
        orderByVirtualElement: (element: VirtualElement | null) =>
          frame.saveSettings({ orderBy: element && [getNextOrder(order$.getValue(), element.key)] }),
      });
    },
  ),
);
