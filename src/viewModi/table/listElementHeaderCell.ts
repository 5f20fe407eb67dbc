import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { labelled } from '../../binding/utils/labelled';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { ListElement } from '../../shared/records';
import type { TableSort } from './tableData';

/** The table's scope, with the column's field added. */
interface HeaderScope extends angular.IScope {
  listElement$: ReadOnlyObservableValue<ListElement>;
  sort$: ReadOnlyObservableValue<TableSort | null>;
  sortOrderIsInconsistent$: ReadOnlyObservableValue<boolean>;
}

/** Shows the name, the sort direction and the menu button of a column. */
lazyModule('tavrin.viewModi.table').directive(
  'tavrinTableViewListElementHeaderCell',
  inject(['$translate', 'CollectionService'], ($translate, CollectionService) => ({
    restrict: 'A',
    templateUrl: '/lazy-modules/tavrin.viewModi.table/table-view-list-element-header-cell',
    controller: inject(['$element', '$scope'], ($element, $scope) => {
      const { listElement$, sort$, sortOrderIsInconsistent$ } = $scope as HeaderScope;
      const direction$ = computed($scope, [listElement$, sort$], ({ uuid }, sort) =>
        sort?.listElement.uuid === uuid ? sort.direction : null,
      );
      onScopeEnd(
        $scope,
        direction$.stream((direction) => $element.attr('aria-sort', direction && `${direction}ending`)),
      );
      expose($scope, {
        direction$,
        icon$: computed($scope, [listElement$], CollectionService.getIconClassNamesForListElement),
        title$: computed(
          $scope,
          [listElement$, direction$, sortOrderIsInconsistent$],
          ({ name, description }, direction, isInconsistent) => {
            if (direction && isInconsistent) return $translate.instant('TABLE_VIEW.HEADER_CELL.COUNT_INCONSISTENT');
            return description ? labelled(name, description) : name;
          },
        ),
      });
    }),
  })),
);
