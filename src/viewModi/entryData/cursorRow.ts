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
  // while the mouse button is down, the rows must not move, or the click would reach another one
  let isPressed = false;
  /** The row of the cursor before the press, which may have selected another one. */
  let former: Uuid | undefined;
  /** Returns undefined if several rows are selected. */
  function find(): Uuid | undefined {
    if (isPressed) return former;
    const uuids = selection.getSelectedListEntryUuids(ofList);
    return uuids.length === 1 && !selection.getSelectAllFlag(ofList) ? uuids[0] : undefined;
  }
  const leave = () => kept && kept !== find() && onLeave(kept);
  const listeners = new AbortController();
  const options = { capture: true, signal: listeners.signal };
  const press = () => {
    former = find();
    isPressed = true;
  };
  const release = () => {
    isPressed = false;
    // after the click
    setTimeout(() => listeners.signal.aborted || leave());
  };
  window.addEventListener('pointerdown', press, options);
  for (const type of ['pointerup', 'pointercancel']) window.addEventListener(type, release, options);
  onScopeEnd(
    scope,
    selection.onChange(() => isPressed || leave()),
    () => listeners.abort(),
  );
  return {
    find,
    getKept: () => kept,
    keep(row: Uuid | undefined) {
      kept = row;
    },
  };
}
