import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { inDigest } from '../../binding/digest';
import { ObservableValue } from '../../binding/observableValue';
import { onScopeEnd } from '../../binding/scopeEnd';
import type { Injector } from '../../framework/injectables';
import type { List, ListElement } from '../../shared/records';

/** The fields of the lists and what the user may do in them, each per list id, and null until it is known. */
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

  /** Per list id; the answer to an older question is dropped. */
  function followPerList<Value>(ask: (list: List) => PromiseLike<Value>, take: (values: Record<number, Value>) => void) {
    let asked = 0;
    async function refresh() {
      asked += 1;
      const question = asked;
      try {
        const lists = Object.values(listsById$.getValue());
        const values = await Promise.all(lists.map(async (list) => [list.id, await ask(list)] as const));
        if (question === asked && !isDestroyed) inDigest(scope, () => take(Object.fromEntries(values)));
      } catch {
        // told where it happened; the last answer stays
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
      // without fields nothing is ever shown
      if (!listElementsPerList$.getValue()) onFailed();
      throw error;
    }
  }, listElementsPerList$.setValue);

  // fields that change while their list is shown: filters, groups and the order may ask for them at once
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
  const mayIn =
    (permission: 'createListEntries' | 'updateListEntries') =>
    ({ id: listId, workspaceId }: List) =>
      TavrinStore.currentUser().hasPermissions({ listId, workspaceId, permissions: [permission] });
  // The user's role may change while the entries are shown.
  const ownAccesses = TavrinStore.accesses();
  follow(ownAccesses.subscribe(followPerList(mayIn('createListEntries'), createPermissions$.setValue)));
  follow(ownAccesses.subscribe(followPerList(mayIn('updateListEntries'), updatePermissions$.setValue)));

  return { listElementsPerList$, createPermissions$, updatePermissions$, reloadFields };
}
