import { onScopeEnd } from '../../binding/screen';
import { getFocused, isTextField } from '../../binding/utils/focus';
import type { Injector } from '../../framework/injectables';
import type { List, ListElement, Uuid } from '../../shared/records';

/**
 * Calls back with the cell whose value the user undoes or redoes in a grid. It is selected, so that the next value goes there. If the filter
 * hides its row, `select` returns false, and is called again once the undo has brought the row back.
 */
export function followRevertedCell(
  $injector: Injector,
  scope: angular.IScope,
  list: List,
  getColumns: () => readonly ListElement[],
  select: (entryUuid: Uuid, element: ListElement) => boolean,
) {
  const { actions, onRevert } = $injector.get('TavrinStore');
  let selectHidden: (() => boolean) | undefined;
  const forget = () => {
    selectHidden = undefined;
  };
  onScopeEnd(
    scope,
    // the user has gone on to another cell
    $injector.get('CollectionServiceSelectedEntries').onChange(forget),
    $injector.get('CollectionService').onVisibleEntriesChanged(() => !isTextField(getFocused()) && selectHidden?.() && forget()),
    onRevert(({ action, identifiers, keys }) => {
      const { listId, uuid } = identifiers as { listId?: number; uuid?: Uuid };
      const focused = getFocused();
      // the user may already be typing the next value
      if (action !== actions.UPDATE_LIST_ENTRY || listId !== list.id || !uuid || isTextField(focused)) return;
      if (focused && !focused.closest('[role="grid"]')) return;
      const element = getColumns().find((column) => keys.some((key) => key.startsWith(`${column.uuid}_`)));
      if (element && !select(uuid, element)) selectHidden = () => select(uuid, element);
    }),
  );
}
