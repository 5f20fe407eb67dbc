/*
 * Ties the selection mode of a list to the Back button for as long as a scope lives.
 */
import { endOnBack as endModeOnBack } from '../../../binding/backSteps';
import { inDigest } from '../../../binding/digest';
import { computed, onScopeEnd } from '../../../binding/screen';
import type { SelectedEntries } from '../../../entries/contracts';

/** Lets Back end the selection before it leaves the list. */
export function endOnBack(scope: angular.IScope, { count$, selectionModeActive$, setSelectionModeActive }: SelectedEntries) {
  // With the mode off, a single selected entry does not count: 1 gives false, 2 gives true.
  const isSelecting$ = computed(scope, [selectionModeActive$, count$], (isActive, count) => isActive || count > 1, {
    distinctUntilChanged: true,
  });
  onScopeEnd(
    scope,
    endModeOnBack(isSelecting$, () => inDigest(scope, () => setSelectionModeActive(false))),
  );
}
