import { onScopeEnd } from '../../binding/screen';
import type { Injector } from '../../framework/injectables';
import type { List, Uuid } from '../../shared/records';

/**
 * If the row of the cursor no longer matches the filter, it stays until the cursor leaves it. Otherwise, the next value would go to the entry
 * that takes its place.
 */
export function followCursorRow($injector: Injector, scope: angular.IScope, list: List, onLeave: (row: Uuid) => void) {
  const selection = $injector.get('CollectionServiceSelectedEntries');
  const ofList = { listId: list.id };
  let kept: Uuid | undefined;
  /** Returns undefined if several rows are selected. */
  function find(): Uuid | undefined {
    const uuids = selection.getSelectedListEntryUuids(ofList);
    return uuids.length === 1 && !selection.getSelectAllFlag(ofList) ? uuids[0] : undefined;
  }
  onScopeEnd(
    scope,
    selection.onChange(() => kept && kept !== find() && onLeave(kept)),
  );
  return {
    find,
    getKept: () => kept,
    keep(row: Uuid | undefined) {
      kept = row;
    },
  };
}
