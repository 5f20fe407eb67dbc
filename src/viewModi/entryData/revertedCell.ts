import { onScopeEnd } from '../../binding/screen';
import { getFocused, isTextField } from '../../binding/utils/focus';
import type { Injector } from '../../framework/injectables';
import type { List, ListElement, Uuid } from '../../shared/records';

/** Calls back with the cell whose value the user undoes or redoes in a grid. It is selected, so that the next value goes there. */
export function followRevertedCell(
  $injector: Injector,
  scope: angular.IScope,
  list: List,
  getColumns: () => readonly ListElement[],
  select: (entryUuid: Uuid, element: ListElement) => void,
) {
  const { actions, onRevert } = $injector.get('TavrinStore');
  onScopeEnd(
    scope,
    onRevert(({ action, identifiers, keys }) => {
      const { listId, uuid } = identifiers as { listId?: number; uuid?: Uuid };
      const focused = getFocused();
      // the user may already be typing the next value
      if (action !== actions.UPDATE_LIST_ENTRY || listId !== list.id || !uuid || isTextField(focused)) return;
      if (focused && !focused.closest('[role="grid"]')) return;
      const element = getColumns().find((column) => keys.some((key) => key.startsWith(`${column.uuid}_`)));
      if (element) select(uuid, element);
    }),
  );
}
