/*
 * Answers, as an observable, whether a board can be grouped by a field of the given category.
 * Fixed conditions are checked first and end in a constant false; otherwise the right to create
 * views and the list's current views are combined and followed for the life of the scope.
 */
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { followRight } from '../../binding/followRight';
import { ObservableValue } from '../../binding/observableValue';
import { computed } from '../../binding/screen';
import type { Injector } from '../../framework/injectables';
import { viewTypes } from '../../shared/constants/views';
import type { ElementCategoryName, List, View } from '../../shared/records';

/** Whether the user can group a board by the field, either an existing or a new one. Visitors cannot change the grouping of a view. */
export function followBoardGrouping(
  $injector: Injector,
  scope: angular.IScope,
  { id: listId, workspaceId }: List,
  category: ElementCategoryName,
): ReadOnlyObservableValue<boolean> {
  const TavrinStore = $injector.get('TavrinStore');
  const isSupported =
    ['Categories', 'Persons'].includes(category) && $injector.get('appConfig').get('isListViewTypeSupported')(viewTypes.KANBAN);
  // Returning here avoids following the right and streaming the views when neither could change
  // the answer.
  if (!isSupported || !$injector.get('AuthenticationService').currentUser) return ObservableValue(false);

  const mayCreateViews$ = followRight(scope, TavrinStore, { listId, workspaceId }, 'createListViews');
  // The empty array is set before streaming starts, because computed calls some on the value and
  // needs an array even before the views arrive.
  const views$ = scope.setupObservableValue<View[]>((observable) => {
    observable.setValue([]);
    return TavrinStore.listViews({ listId }).stream(observable.setValue);
  });
  // Without the right to create views, one existing board is enough: false with a single KANBAN
  // view gives true, false with no views gives false.
  return computed(scope, [mayCreateViews$, views$], (mayCreate, views) => mayCreate || views.some(({ type }) => type === viewTypes.KANBAN));
}
