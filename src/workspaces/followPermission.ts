import type { ReadOnlyObservableValue } from '../binding/contracts';
import type { Permission } from '../shared/roles';
import type { PermissionQuery, TavrinStore } from '../shell/contracts';

/** Whether the user holds a permission, kept current until the scope ends. Undefined until the first answer. */
export const followPermission = (
  scope: angular.IScope,
  store: Pick<TavrinStore, 'currentUser'>,
  where: Pick<PermissionQuery, 'listId' | 'workspaceId'>,
  permission: Permission,
): ReadOnlyObservableValue<boolean | undefined> =>
  scope.setupObservableValue(store.currentUser().setupObservablePermissions({ ...where, permissions: [permission] }));
