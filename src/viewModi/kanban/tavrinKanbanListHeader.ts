/*
 * Drives the header of one board cell. For each axis of the cell it keeps observables for the
 * field, the header objects and their joined name, and refreshes them whenever
 * headerObjectsHandler reports a change. The x axis is followed in every case, the y axis only if
 * the cell has values for it. Both names are combined into one and reported to the parent through
 * onNamed. The same observables feed the template and the menu dialog, which also receives the
 * function that starts a new card.
 */
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { FilterTree, List, ListElement } from '../../shared/records';
import type { ViewModel } from '../../workspaces/contracts';
import type { Cell } from './cellData';
import type { AddItemPosition, Axis, Combination, HeaderObjectsHandler, ViewSettingsHandler } from './contracts';

/**
 * The two callbacks take their arguments as one object of named locals, as AngularJS expression
 * bindings do.
 */
interface Bindings {
  cell: Cell;
  list: List;
  filter: FilterTree;
  view: ViewModel;
  viewSettingsHandler: ViewSettingsHandler;
  headerObjectsHandler: HeaderObjectsHandler;
  offerInlineCreationOfEntries$: ReadOnlyObservableValue<boolean>;
  moveAddItemControl(locals: { position: AddItemPosition }): void;
  onNamed(locals: { name: string }): void;
}

/** Shows the header of a cell: the names of its column and section, its count, and buttons for their menus. */
lazyModule('tavrin.viewModi.kanban').component('tavrinKanbanListHeader', {
  templateUrl: '/lazy-modules/tavrin.viewModi.kanban/kanban-list-header',
  controller: inject(
    ['$attrs', '$scope', 'CollectionService', 'EntryService', 'KanbanListHeaderDialog', 'tavgularComponentBindings'],
    ($attrs, $scope, CollectionService, EntryService, KanbanListHeaderDialog, tavgularComponentBindings) => {
      const bound = tavgularComponentBindings<Bindings>($scope, $attrs, {
        cell: '*',
        list: '*',
        filter: '*',
        view: '*',
        viewSettingsHandler: '*',
        headerObjectsHandler: '*',
        offerInlineCreationOfEntries$: '<',
        moveAddItemControl: '&',
        onNamed: '&',
      });
      const { cell, list, filter, headerObjectsHandler } = bound;

      // Reads the current values once for the start and again on every change. The getters ask the
      // handler afresh each time, because the objects depend on the element that the axis has at
      // that moment.
      function followAxis(axis: Axis, identifiers: Combination) {
        const getElement = () => headerObjectsHandler.getElementForAxis(axis) as ListElement;
        const getObjects = () => headerObjectsHandler.getHeaderObjectsForElementWithIdentifiers(getElement(), identifiers);
        const element$ = ObservableValue(getElement());
        const headerObjects$ = ObservableValue(getObjects());
        onScopeEnd(
          $scope,
          headerObjectsHandler.onChange(() => {
            element$.setValue(getElement());
            headerObjects$.setValue(getObjects());
          }),
        );
        const joinedName$ = computed($scope, [element$, headerObjects$], (element, objects) =>
          headerObjectsHandler.makeGetJoinedNameForHeaderObjects(element)(objects),
        );
        return { identifiers, element$, headerObjects$, joinedName$ };
      }
      const column = followAxis('x', cell.valuesX);
      // Without sections valuesY is missing and section stays falsy, so later uses need a
      // fallback.
      const section = cell.valuesY && followAxis('y', cell.valuesY);

      const joinedNameY$ = section?.joinedName$ ?? ObservableValue(null);
      // With the column "Open" and the section "Berlin" the parent receives "Open, Berlin";
      // without a section y is null and it receives "Open".
      onScopeEnd(
        $scope,
        ObservableValue.stream([column.joinedName$, joinedNameY$], (x, y) => bound.onNamed({ name: y === null ? x : `${x}, ${y}` })),
      );

      // The flag is read on each call, so a change of it takes effect without rebuilding the
      // header. Only the inline control uses the position; the dialog gets the list, its fields
      // and the filter instead.
      function openAddItemControl(position: AddItemPosition) {
        if (bound.offerInlineCreationOfEntries$.getValue()) return bound.moveAddItemControl({ position });
        const listElements = CollectionService.getElements();
        void ignoreCancel(EntryService.openCreateEntryDialogForList({ list, listElements, filterTree: filter }));
      }

      expose($scope, {
        cell,
        list,
        view: bound.view,
        viewSettingsHandler: bound.viewSettingsHandler,
        headerObjectsX$: column.headerObjects$,
        joinedNameX$: column.joinedName$,
        headerObjectsY$: section?.headerObjects$ ?? ObservableValue(null),
        joinedNameY$,
        onAddEntryButtonClicked: () => openAddItemControl('top'),
        // A request for the y axis falls back to the column if the cell has no section. The total
        // is copied when the menu opens, while the spread observables stay live.
        getMenu: (axis: Axis) =>
          KanbanListHeaderDialog({
            ...(axis === 'y' && section ? section : column),
            list,
            filter,
            headerObjectsHandler,
            openAddItemControl,
            filteredTotal: cell.filteredTotal,
          }),
      });
    },
  ),
});
