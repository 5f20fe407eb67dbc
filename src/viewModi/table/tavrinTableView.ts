import { followRight } from '../../binding/followRight';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { holdKeysDuring } from '../../binding/keys/typeAhead';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, followChanges, followResource, onScopeEnd } from '../../binding/screen';
import type { ListFilter } from '../../collection/contracts';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { List, ListElement, ShortId } from '../../shared/records';
import { getElementCategoryName } from '../../shared/utils/elementCategoryName';
import type { SelectionFocus } from '../../ui/contracts';
import type { ViewModel, ViewSettings } from '../../workspaces/contracts';
import { followRevertedCell } from '../entryData/revertedCell';
import { reorderableColumns, resizableColumnStyles, resizableColumns } from './columnTools';
import { getColumnClass, LEFT_COLUMNS } from './layout';
import { getFakeListEntry } from './newEntry';
import { dragToSelectEntries, ensureVisibility, rowHoveredClass } from './rowTools';
import { fromSelectionKey, toSelectionKey } from './selectionMarks';
import { followTableData, type TableSort, toFilterTree } from './tableData';
import { initTableVirtualScroller, type TableGrid } from './tableGrid';
import type { TableRows } from './tableRows';

interface TableViewSettings extends ViewSettings {
  /** The ShortID of a field. Null for the manual order. */
  sortBy?: ShortId | null;
  sortDirection?: 'asc' | 'desc';
}

interface Bindings {
  list: List;
  listElements: ListElement[];
  view: ViewModel;
  filter?: ListFilter | null;
}

/** Shows the entries of a list as a spreadsheet, with a row for each entry and a column for each visible field. */
lazyModule('tavrin.viewModi.table').component('tavrinTableView', {
  templateUrl: '/lazy-modules/tavrin.viewModi.table/table-view',
  controller: inject(
    [
      '$attrs',
      '$element',
      '$injector',
      '$scope',
      'CollectionService',
      'CollectionServiceSelectedEntries',
      'ControlServiceArrowNavigation',
      'EntryService',
      'listUserConfigFilter',
      'tavgularComponentBindings',
      'tavrinIsOnMobile',
      'tavrinLazyLoad',
      'TavrinStore',
    ],
    (
      $attrs,
      $element,
      $injector,
      $scope,
      CollectionService,
      selection,
      navigation,
      EntryService,
      listUserConfig,
      tavgularComponentBindings,
      isOnMobile,
      tavrinLazyLoad,
      TavrinStore,
    ) => {
      const given = tavgularComponentBindings<Bindings>($scope, $attrs, { list: '*', filter: '*', listElements: '*', view: '*' });
      const { list, view } = given;
      const ofList = { listId: list.id };
      const listElements$ = followResource($scope, TavrinStore.elements(ofList), given.listElements, ({ elements }) => elements);
      const view$ = followChanges($scope, view, () => view);

      /* ------------------------------------------------------------- columns */

      const columns$ = ObservableValue<readonly ListElement[]>([]);
      let isReadingColumns = false;
      function updateColumns() {
        // Reading stores a configuration for each field without one, which the view would report as a change.
        if (isReadingColumns) return;
        isReadingColumns = true;
        const columns = listUserConfig(view, listElements$.getValue());
        isReadingColumns = false;
        const before = columns$.getValue();
        if (columns.length !== before.length || columns.some((column, index) => column !== before[index])) columns$.setValue(columns);
      }
      onScopeEnd($scope, ObservableValue.stream([listElements$, view$], updateColumns));

      const getWidth = (element: ListElement) =>
        Math.max(0, Number.parseInt(view.getWidthOfElement(element) ?? '', 10)) ||
        TavrinStore.getEcMap()[element.elementcategory]?.width ||
        160;

      /* ------------------------------------------------------------- sorting */

      function readSort(elements: readonly ListElement[]): TableSort | null {
        const { sortBy, sortDirection } = view.getSettings<TableViewSettings>();
        const listElement = elements.find(({ shortId }) => sortBy && shortId === sortBy);
        return listElement ? { listElement, direction: sortDirection === 'desc' ? 'desc' : 'asc' } : null;
      }
      const sort$ = ObservableValue(readSort(given.listElements));

      /** Sorts ascending, then descending, then not at all. */
      function sortByListElement(listElement: ListElement) {
        const before = sort$.getValue();
        const direction = before?.listElement.uuid === listElement.uuid ? before.direction : undefined;
        const sort: TableSort | null = direction === 'desc' ? null : { listElement, direction: direction ? 'desc' : 'asc' };
        sort$.setValue(sort);
        data.reload();
        view.extendSettings<TableViewSettings>({ sortBy: sort ? listElement.shortId : null, sortDirection: sort?.direction ?? 'asc' });
        return view.save();
      }

      /* ------------------------------------------------------------- grid */

      let grid: TableGrid | undefined;
      const selectionFocus$ = ObservableValue<SelectionFocus | null>(null);
      const isReady$ = ObservableValue(false);

      function buildGrid(rows: TableRows) {
        const common = { $injector, scope: $scope, columns$, getWidth };
        const built = initTableVirtualScroller({ ...common, element: $element, list, rows });
        const tools = { ...common, grid: built, view$ };
        resizableColumnStyles(tools);
        resizableColumns(tools);
        ensureVisibility($element[0], built);
        if (!isOnMobile) {
          reorderableColumns(tools);
          dragToSelectEntries({ scope: $scope, grid: built, selection, ...ofList });
          rowHoveredClass(built);
        }
        built.container.on('click', '.tavrin-collection-row-container--add-entry', () => void addEntry());
        data.placeOfAddEntry.redirectClicks(built.container, '.tavrin-collection-row--add-entry');

        const { marks } = built;
        selectionFocus$.setValue({
          onChange: selection.onChange,
          getCursor: () => {
            const cell = navigation.getSelected();
            return cell && toSelectionKey(cell.listEntry.uuid, cell.element.uuid);
          },
          isSelected: (key) => marks.isRowSelected(fromSelectionKey(key)[0]),
          locate(key) {
            const [entryUuid, elementUuid] = fromSelectionKey(key);
            const index = rows.findRowIndex(entryUuid);
            const keyAt = (position: number) => {
              const entry = rows.getAt(position);
              return entry && toSelectionKey(entry.uuid, elementUuid);
            };
            return index === -1 ? undefined : { index, keyAt };
          },
          mayReplace: (key) => data.isRemovedByUser(fromSelectionKey(key)[0]),
          onItemsChange: CollectionService.onVisibleEntriesChanged,
          select(key) {
            const [entryUuid, elementUuid] = fromSelectionKey(key);
            const columnIndex = columns$.getValue().findIndex(({ uuid }) => uuid === elementUuid);
            void navigation.selectCellAt({ rowIndex: rows.findRowIndex(entryUuid), columnIndex });
          },
        });
        isReady$.setValue(true);
        grid = built;
        return built;
      }

      const data = followTableData({ $injector, scope: $scope, list, listElements$, view$, sort$, buildGrid });
      followRevertedCell($injector, $scope, list, columns$.getValue, (entryUuid, element) => {
        const rowIndex = data.rows.findRowIndex(entryUuid);
        if (rowIndex === -1) return false;
        void navigation.selectCellAt({ rowIndex, columnIndex: columns$.getValue().indexOf(element) });
        return true;
      });
      onScopeEnd(
        $scope,
        listElements$.onChange((elements, before = []) => {
          const sorted = sort$.getValue()?.listElement;
          // the device may get a new view before the new field by which it is sorted
          const late = readSort(elements.filter(({ uuid }) => !before.some((old) => old.uuid === uuid)));
          if (sorted && !elements.some(({ uuid }) => uuid === sorted.uuid)) sort$.setValue(null);
          else if (!sorted && late) sort$.setValue(late);
          else if (!elements.some((element) => changesValues(element, before))) return;
          data.reloadValues();
        }),
      );

      /** Returns whether values have changed without an entry event, because a field is new or restored, or has another type or formula. */
      function changesValues({ uuid, elementcategory, elementData }: ListElement, before: readonly ListElement[]) {
        const old = before.find((element) => element.uuid === uuid);
        return old?.elementcategory !== elementcategory || old.elementData.formulaWithIds !== elementData.formulaWithIds;
      }

      /* ------------------------------------------------------------- new entries */

      const mayCreate$ = followRight($scope, TavrinStore, list, 'createListEntries');

      async function addEntry() {
        if (!mayCreate$.getValue()) return;
        if (EntryService.useDialogForCreationOfEntriesInList({ list })) {
          const filterTree = toFilterTree(CollectionService.getFilter());
          await ignoreCancel(EntryService.openCreateEntryDialogForList({ list, listElements: listElements$.getValue(), filterTree }));
          return;
        }
        if (isOnMobile && navigation.hidesEntries()) {
          // the details of an empty entry would close while its title is typed, if it is hidden from the user
          const dialog = await tavrinLazyLoad.makeDialog(
            'tavrin.dialogs',
            'GlobalAddEntryDialog',
          )({ selectedList: list, showListSelection: false, getListEntryDefaults: () => getFakeListEntry($injector, list) });
          await ignoreCancel(dialog.open());
          return;
        }
        async function addRow() {
          const entry = await getFakeListEntry($injector, list);
          data.append(entry);
          const created = navigation.startEntry(entry);
          await navigation.selectCellAt({ rowIndex: data.rows.findRowIndex(entry.uuid), columnIndex: 0 });
          return { created };
        }
        // until the row is selected, what is typed would replace the value of the former cell
        if (!isOnMobile) return holdKeysDuring(addRow);
        const { created } = await addRow();
        await ignoreCancel(EntryService.openEntryModal({ list, listEntry: await created!, editTitle: true }));
      }

      /* ------------------------------------------------------------- select all */

      const selectAll$ = $scope.setupObservableValue<'none' | 'some' | 'all'>((state$) => {
        const read = () =>
          state$.setValue(!selection.getSelectAllFlag(ofList) ? 'none' : selection.areAllListEntriesSelected(ofList) ? 'all' : 'some');
        read();
        return selection.onChange(read);
      });

      expose($scope, {
        list,
        view,
        view$,
        listElements$,
        columns$,
        sort$,
        isReady$,
        mayCreate$,
        selectAll$,
        selectionFocus$,
        isOnMobile,
        aggregations$: data.aggregations$,
        sortOrderIsInconsistent$: data.sortOrderIsInconsistent$,
        entryName: $injector.get('utils').getListEntryNameForList({ list }),
        supportsCreatingCustomElements: $injector.get('appConfig').get('supportsCreatingCustomElements') !== false,
        footerColumns$: computed($scope, [columns$], (columns) =>
          columns.map((listElement) => ({
            listElement,
            key: `${listElement.uuid}:${listElement.elementcategory}`,
            className: getColumnClass(listElement),
            isNumber: ['Number', 'Formula'].includes(getElementCategoryName(listElement, TavrinStore.getEcMap())),
          })),
        ),

        addEntry,
        sortByListElement,
        toggleSelectAll: () => selection.setSelectAllFlag({ ...ofList, selectAll: selectAll$.getValue() === 'none' }),
        ListElementHeaderDialog: (listElement: ListElement) =>
          tavrinLazyLoad.makeDialog(
            'tavrin.dialogs',
            'ListElementHeaderDialog',
          )({
            list,
            view,
            listElement,
            listElements: listElements$.getValue(),
            filterTree: toFilterTree(CollectionService.getFilter()),
            listEntriesFilteredTotal: data.rows.getCount(),
          }),
        SwitchVisibleElementsDialog: () =>
          tavrinLazyLoad.makeDialog(
            'tavrin.dialogs',
            'SwitchVisibleElementsDialog',
          )({
            view,
            elements: $injector.get('listUserConfigWithHiddenFilter')(view, listElements$.getValue()),
          }),
        AddElementDialog: () =>
          tavrinLazyLoad.makeDialog('tavrin.dialogs', 'CreateListElementDialog')({ list, elements: listElements$.getValue() }),
        onElementAdded({ uuid }: ListElement) {
          const findColumn = (columns: readonly ListElement[]) => columns.findIndex((column) => column.uuid === uuid);
          function showColumn() {
            const columnIndex = findColumn(columns$.getValue());
            grid?.virtualScroller.scrollTo({ columnIndex: columnIndex + LEFT_COLUMNS, minimalMovement: true });
            if (!isOnMobile) void navigation.selectCellAt({ rowIndex: 0, columnIndex });
          }
          // The dialog may close before the store has published the field.
          onScopeEnd(
            $scope,
            ObservableValue.when(columns$, (columns) => findColumn(columns) >= 0, showColumn),
          );
        },
      });
    },
  ),
});
