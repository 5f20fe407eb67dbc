import type { ReadOnlyObservableValue } from '../binding/contracts';
import type { Permission } from '../shared/roles';
import type { PermissionQuery, TavrinStore } from '../shell/contracts';

/** Follows one of the user's permissions until the scope ends. Undefined until it is known. */
export const followPermission = (
  scope: angular.IScope,
  store: Pick<TavrinStore, 'currentUser'>,
  where: Pick<PermissionQuery, 'listId' | 'workspaceId'>,
  permission: Permission,
): ReadOnlyObservableValue<boolean | undefined> =>
  scope.setupObservableValue(store.currentUser().setupObservablePermissions({ ...where, permissions: [permission] }));
