import type { ReadOnlyObservableValue } from '../../../binding/contracts';
import { followRight } from '../../../binding/followRight';
import { computed } from '../../../binding/screen';
import type { Injectables } from '../../../framework/injectables';
import type { List, ListEntry } from '../../../shared/records';

/** Whether the user may edit the entry. This requires update access to its list, and an entry that is not archived. */
export function observeMayEdit(
  $scope: angular.IScope,
  TavrinStore: Injectables['TavrinStore'],
  list$: ReadOnlyObservableValue<List>,
  listEntry$: ReadOnlyObservableValue<ListEntry>,
): ReadOnlyObservableValue<boolean> {
  const isPermitted$ = followRight($scope, TavrinStore, list$.getValue(), 'updateListEntries');
  return computed($scope, [isPermitted$, listEntry$], (isPermitted, { deprecated_at }) => isPermitted && !deprecated_at);
}
