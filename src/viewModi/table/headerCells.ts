import type { ObservableValue as Observable } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { expose, onScopeEnd } from '../../binding/screen';
import type { ListElement, Uuid } from '../../shared/records';
import { getColumnClass, LEFT_COLUMNS } from './layout';

interface Needs {
  scope: angular.IScope;
  $compile: angular.ICompileService;
  /** The buttons from the view's template: select all, add an entry, add a field. */
  staticCells: JQLite;
  getColumns(): readonly ListElement[];
}

export type HeaderCells = ReturnType<typeof makeHeaderCells>;

/** Makes the cells of the header row. Each is created once and kept as long as its column exists, even outside the page. */
export function makeHeaderCells({ scope, $compile, staticCells, getColumns }: Needs) {
  const fieldCells = new Map<Uuid, { node: JQLite; scope: angular.IScope; listElement$: Observable<ListElement> }>();

  function getFieldCell(element: ListElement) {
    const known = fieldCells.get(element.uuid);
    if (known) return known.node;
    const cellScope = scope.$new();
    const listElement$ = ObservableValue<ListElement>(element);
    expose(cellScope, { listElement$ });
    const node = $compile('<div tavrin-table-view-list-element-header-cell role="columnheader"></div>')(cellScope);
    node
      .addClass(`tavrin-collection-cell tavrin-collection-header-cell ${getColumnClass(element)}`)
      .attr('list-element-uuid', element.uuid);
    fieldCells.set(element.uuid, { node, scope: cellScope, listElement$ });
    scope.$applyAsync();
    return node;
  }

  function keepOnly(columns: readonly ListElement[]) {
    for (const [uuid, cell] of fieldCells) {
      const element = columns.find((column) => column.uuid === uuid);
      if (element) {
        if (element !== cell.listElement$.getValue()) cell.listElement$.setValue(element);
        continue;
      }
      cell.scope.$destroy();
      cell.node.remove();
      fieldCells.delete(uuid);
    }
  }

  onScopeEnd(scope, () => {
    keepOnly([]);
    staticCells.remove();
  });

  return {
    keepOnly,
    get(columnIndex: number) {
      const element = getColumns()[columnIndex - LEFT_COLUMNS];
      return element ? getFieldCell(element) : staticCells.eq(Math.min(columnIndex, LEFT_COLUMNS));
    },
  };
}
