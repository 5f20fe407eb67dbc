import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { inDigest } from '../../binding/digest';
import { hasRight } from '../../binding/followRight';
import { ObservableValue } from '../../binding/observableValue';
import { onScopeEnd } from '../../binding/scopeEnd';
import type { Injector } from '../../framework/injectables';
import type { List, ListElement } from '../../shared/records';

/**
 * Follows the fields of the lists and the user's permissions in them. Each is a record by list id, and null until it has loaded.
 */
export function followListFacts(
  scope: angular.IScope,
  $injector: Injector,
  { listsById$, onFailed }: { listsById$: ReadOnlyObservableValue<Record<number, List>>; onFailed(): void },
) {
  const TavrinStore = $injector.get('TavrinStore');
  const follow = (end: () => void) => onScopeEnd(scope, end);
  let isDestroyed = false;
  follow(() => {
    isDestroyed = true;
  });
  const listElementsPerList$ = ObservableValue<Record<number, ListElement[]> | null>(null);

  /** Requests a value for each list. Responses to outdated requests are dropped. */
  function followPerList<Value>(ask: (list: List) => PromiseLike<Value>, take: (values: Record<number, Value>) => void) {
    let requests = 0;
    async function refresh() {
      requests += 1;
      const request = requests;
      try {
        const lists = Object.values(listsById$.getValue());
        const values = await Promise.all(lists.map(async (list) => [list.id, await ask(list)] as const));
        if (request === requests && !isDestroyed) inDigest(scope, () => take(Object.fromEntries(values)));
      } catch {
        // the failure was reported where it happened; keep the last values
      }
    }
    follow(listsById$.stream(refresh));
    return refresh;
  }
  const reloadFields = followPerList(async ({ id: listId }) => {
    try {
      await TavrinStore.whenEcMapReady;
      return await TavrinStore.elements({ listId }).load();
    } catch (error) {
      console.error('Could not load listElements for', listId, error);
      // without the fields, no entry can be shown
      if (!listElementsPerList$.getValue()) onFailed();
      throw error;
    }
  }, listElementsPerList$.setValue);

  // follow fields that change while their list is shown: filters, groups and sorting may need them immediately
  let endFields: (() => void)[] = [];
  const releaseFields = () => {
    for (const end of endFields.splice(0)) end();
  };
  follow(
    listsById$.stream((listsById) => {
      releaseFields();
      endFields = Object.values(listsById).map(({ id: listId }) =>
        TavrinStore.elements({ listId }).subscribe(({ elements }) => {
          const known = listElementsPerList$.getValue();
          if (known) listElementsPerList$.setValue({ ...known, [listId]: elements });
        }),
      );
    }),
  );
  follow(releaseFields);

  const createPermissions$ = ObservableValue<Record<number, boolean> | null>(null);
  const updatePermissions$ = ObservableValue<Record<number, boolean> | null>(null);
  const mayIn = (permission: 'createListEntries' | 'updateListEntries') => (list: List) => hasRight(TavrinStore, list, permission);
  // The user's role can change while the entries are shown.
  const ownAccesses = TavrinStore.accesses();
  follow(ownAccesses.subscribe(followPerList(mayIn('createListEntries'), createPermissions$.setValue)));
  follow(ownAccesses.subscribe(followPerList(mayIn('updateListEntries'), updatePermissions$.setValue)));

  return { listElementsPerList$, createPermissions$, updatePermissions$, reloadFields };
}
