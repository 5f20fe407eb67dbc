import type { List } from '../shared/records';
import type { Permission } from '../shared/roles';
import type { PermissionPlace, PermissionQuery, TavrinStore } from '../shell/contracts';
import type { ReadOnlyObservableValue } from './contracts';
import { ObservableValue } from './observableValue';
import { computed, onScopeEnd } from './screen';

/** A list itself, because a right in it may come from its workspace, or what is known of the place. */
type Place = Pick<List, 'id' | 'workspaceId'> | (PermissionPlace & { id?: never });

const toQuery = (place: Place) => (place.id === undefined ? place : { listId: place.id, workspaceId: place.workspaceId });

type Follow = (
  scope: angular.IScope,
  store: Pick<TavrinStore, 'currentUser'>,
  place: Place | null | ReadOnlyObservableValue<Place | null | undefined>,
  ...permissions: Permission[]
) => ReadOnlyObservableValue<boolean>;

const makeFollow =
  (kind: Pick<PermissionQuery, 'negated' | 'seesAll'>): Follow =>
  (scope, store, place, ...permissions) => {
    const answer$ = ObservableValue(false);
    let stopAsking = () => {};
    const ask = (current?: Place | null) => {
      stopAsking();
      answer$.setValue(false);
      stopAsking = current
        ? store.currentUser().setupObservablePermissions({ ...toQuery(current), permissions, ...kind })(answer$)
        : () => {};
    };
    if (ObservableValue.isObservable(place)) {
      const place$ = computed(scope, [place], (current) => current && toQuery(current), { distinctUntilChanged: true });
      onScopeEnd(scope, place$.stream(ask));
    } else ask(place as Place | null);
    onScopeEnd(scope, () => stopAsking());
    return answer$.readOnly();
  };

/** Whether the user may do this here: has all of the permissions, now and after every change. False until it is known. */
export const followRight = makeFollow({ negated: false });

/** Whether the user lacks one of the permissions. Also false until it is known. */
export const followMissingRight = makeFollow({ negated: true });

/** Whether the user may do this here, and nothing in the list is hidden from them. Also false until it is known. */
export const followRightInAll = makeFollow({ seesAll: true });

/** Whether the user may do this here at the moment. Screens that offer it use `followRight`. */
export const hasRight = (store: Pick<TavrinStore, 'currentUser'>, place: Place, ...permissions: Permission[]): angular.IPromise<boolean> =>
  store.currentUser().hasPermissions({ ...toQuery(place), permissions });

/** Returns the first list in which the user has the permission. */
export async function findListWithRight<Item extends Pick<List, 'id' | 'workspaceId'>>(
  store: Pick<TavrinStore, 'currentUser'>,
  lists: readonly Item[],
  permission: Permission,
): Promise<Item | undefined> {
  for (const list of lists) if (await hasRight(store, list, permission)) return list;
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
