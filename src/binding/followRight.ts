import type { List } from '../shared/records';
import type { Permission } from '../shared/roles';
import type { PermissionQuery, TavrinStore } from '../shell/contracts';
import type { ReadOnlyObservableValue } from './contracts';
import { computed } from './screen';

type Place = Pick<PermissionQuery, 'listId' | 'workspaceId'>;

type Follow = (
  scope: angular.IScope,
  store: Pick<TavrinStore, 'currentUser'>,
  place$: ReadOnlyObservableValue<Place | null>,
  permission: Permission,
) => ReadOnlyObservableValue<boolean>;

const makeFollow =
  (negated: boolean): Follow =>
  (scope, store, place$, permission) => {
    const distinctPlace$ = computed(scope, [place$], (place) => place, { distinctUntilChanged: true });
    return scope.setupObservableValue<boolean>((isPermitted$) => {
      let stopAsking = () => {};
      const stop = distinctPlace$.stream((place) => {
        stopAsking();
        isPermitted$.setValue(false);
        stopAsking = place
          ? store.currentUser().setupObservablePermissions({ ...place, permissions: [permission], negated })(isPermitted$)
          : () => {};
      });
      return [stop, () => stopAsking()];
    });
  };

/** Whether the user has a permission in the current list or workspace. False until it is known. */
export const followRight = makeFollow(false);

/** Whether the user lacks a permission in the current list or workspace. Also false until it is known. */
export const followMissingRight = makeFollow(true);

/** Returns the first list in which the user has the permission. */
export async function findListWithRight<Item extends Pick<List, 'id' | 'workspaceId'>>(
  store: Pick<TavrinStore, 'currentUser'>,
  lists: readonly Item[],
  permission: Permission,
): Promise<Item | undefined> {
  for (const list of lists) {
    const { id: listId, workspaceId } = list;
    if (await store.currentUser().hasPermissions({ listId, workspaceId, permissions: [permission] })) return list;
  }
  return undefined;
}
