import type { List } from '../shared/records';
import type { Permission } from '../shared/roles';
import type { PermissionQuery, TavrinStore } from '../shell/contracts';
import type { ReadOnlyObservableValue } from './contracts';
import { ObservableValue } from './observableValue';
import { computed, onScopeEnd } from './screen';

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

/** Follows the first of the lists in which the user has the permission. Undefined if there is none, and until it is known. */
export function followListWithRight(
  scope: angular.IScope,
  store: Pick<TavrinStore, 'accesses' | 'currentUser'>,
  lists$: ReadOnlyObservableValue<readonly List[]>,
  permission: Permission,
): ReadOnlyObservableValue<List | undefined> {
  const found$ = ObservableValue<List | undefined>(undefined);
  let latest = {};
  async function find() {
    const request = {};
    latest = request;
    const list = await findListWithRight(store, lists$.getValue(), permission);
    if (latest === request) found$.setValue(list);
  }
  onScopeEnd(scope, lists$.stream(find), store.accesses().subscribe(find));
  return found$.readOnly();
}
