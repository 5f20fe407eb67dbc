import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { hasRight } from '../../binding/followRight';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import type { SubentriesDragAndDrop } from '../../entries/contracts';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { List, ListElement, ListEntry, Uuid } from '../../shared/records';
import { getElementCategoryName } from '../../shared/utils/elementCategoryName';
import { getEntryValue, toEntryValues } from '../../shared/utils/entries/entryValue';

interface Bindings {
  list$: ReadOnlyObservableValue<List>;
  listEntry$: ReadOnlyObservableValue<ListEntry | undefined>;
  listElement$: ReadOnlyObservableValue<ListElement>;
  showSubentriesHierarchyInPrimaryElement$?: ReadOnlyObservableValue<boolean>;
  subentriesDragAndDropLogic?: SubentriesDragAndDrop;
  collapsedEntryUuids$?: ReadOnlyObservableValue<readonly Uuid[]>;
  /** Entries whose children are loading. */
  openingEntryUuids$?: ReadOnlyObservableValue<readonly Uuid[]>;
  /** Called when the user clicks the expand button. The host stores which entries are collapsed. */
  onToggleSubentries?: (locals: { listEntry: ListEntry }) => unknown;
}

/** Shows a value of an entry. Only checkboxes can be edited. The primary field can also show the entry's place in the tree. */
lazyModule('tavrin.controls.grid').component('tavrinEntryCellContent', {
  templateUrl: '/templates/shared/controls/entry-cell-content',
  controller: inject(
    ['$attrs', '$element', '$scope', 'drawCellValue', 'ReminderService', 'tavgularComponentBindings', 'TavrinStore'],
    function (this: angular.IController, $attrs, $element, $scope, drawCellValue, ReminderService, tavgularComponentBindings, TavrinStore) {
      const bindings = tavgularComponentBindings<Bindings>($scope, $attrs, {
        list$: '<',
        listEntry$: '<',
        listElement$: '<',
        showSubentriesHierarchyInPrimaryElement$: '?$',
        subentriesDragAndDropLogic: '?*',
        collapsedEntryUuids$: '?<',
        openingEntryUuids$: '?<',
        onToggleSubentries: '?&',
      });
      const { list$, listEntry$, listElement$, subentriesDragAndDropLogic: tree } = bindings;
      const categoryName = getElementCategoryName(listElement$.getValue(), TavrinStore.getEcMap());

      function draw() {
        const listEntry = listEntry$.getValue();
        const content = listEntry && drawCellValue({ list: list$.getValue(), listElement: listElement$.getValue(), listEntry });
        $element[0].querySelector('.tavrin-entry-cell-content__value')?.replaceChildren(content ?? '');
      }
      this.$postLink = () => {
        onScopeEnd($scope, ObservableValue.stream([list$, listEntry$, listElement$], draw));
        if (categoryName === 'Date') onScopeEnd($scope, ReminderService.onChange(draw));
      };

      $element.on('click', '.tavrin-cell-checkbox', async () => {
        const [list, listEntry, listElement] = [list$.getValue(), listEntry$.getValue(), listElement$.getValue()];
        if (!listEntry || !(await hasRight(TavrinStore, list, 'updateListEntries'))) return;
        const values = toEntryValues(listElement, { checked: !getEntryValue(listEntry, listElement, 'checked') });
        await TavrinStore.dispatch(TavrinStore.entry({ listId: list.id, uuid: listEntry.uuid }).update(values));
      });

      const hierarchy$ = computed(
        $scope,
        {
          listEntry: listEntry$,
          listElement: listElement$,
          isShown: bindings.showSubentriesHierarchyInPrimaryElement$,
          collapsed: bindings.collapsedEntryUuids$,
          opening: bindings.openingEntryUuids$,
          subentriesElement: tree?.subentriesElement$,
          parentListEntry: tree?.parentListEntry$,
          maxVisualDepth: tree?.maxVisualDepth$,
          dndListEntry: tree?.dndListEntry$,
          dndTargetDepth: tree?.dndTargetDepth$,
        },
        ({ listEntry, listElement, isShown, collapsed, opening, subentriesElement, maxVisualDepth = 0, ...drag }) => {
          if (!tree || !isShown || !listEntry || !listElement.isPrimary || !subentriesElement) return null;
          const isCollapsed = collapsed?.includes(listEntry.uuid) ?? false;
          const openIcon = opening?.includes(listEntry.uuid) ? 'tvi tvi-spinner fa-spin fa-fw' : 'tvi tvi-arrow-open fa-fw';
          return {
            inset: tree.getInsetForEntry({ ...drag, listEntry, listElement: subentriesElement, maxVisualDepth }),
            hasToggle: Boolean(getEntryValue(listEntry, subentriesElement, 'references')?.length),
            icon: isCollapsed ? 'tvi tvi-scroll-right fa-fw' : openIcon,
            isExpanded: String(!isCollapsed),
          };
        },
        { distinctUntilChanged: true },
      );

      expose($scope, {
        hierarchy$,
        toggleSubentries(event: Event) {
          const listEntry = listEntry$.getValue();
          if (!listEntry || !bindings.onToggleSubentries) return;
          // The same click must not start editing the cell.
          event.stopPropagation();
          bindings.onToggleSubentries({ listEntry });
        },
      });
    },
  ),
});
