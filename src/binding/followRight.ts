import type { Permission } from '../shared/roles';
import type { PermissionQuery, TavrinStore } from '../shell/contracts';
import type { ReadOnlyObservableValue } from './contracts';
import { computed } from './screen';

type Place = Pick<PermissionQuery, 'listId' | 'workspaceId'>;

/** Whether the user has a permission in the current list or workspace. False until that is known. */
export function followRight(
  scope: angular.IScope,
  store: Pick<TavrinStore, 'currentUser'>,
  place$: ReadOnlyObservableValue<Place | null>,
  permission: Permission,
): ReadOnlyObservableValue<boolean> {
  const distinctPlace$ = computed(scope, [place$], (place) => place, { distinctUntilChanged: true });
  return scope.setupObservableValue<boolean>((isGranted$) => {
    let stopAsking = () => {};
    const stop = distinctPlace$.stream((place) => {
      stopAsking();
      isGranted$.setValue(false);
      stopAsking = place ? store.currentUser().setupObservablePermissions({ ...place, permissions: [permission] })(isGranted$) : () => {};
    });
    return [stop, () => stopAsking()];
  });
}
