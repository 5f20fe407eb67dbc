import { isEmpty, noop } from 'lodash-es';
import type { ActionObject, OptimisticStateTools } from '../../types';
import { payloadValues } from '../actionHandler';

/** The most frequent actions. In a list without trees they only need their own entry. */
const actionsOnOneEntry = new Set([
  'CREATE_LIST_ENTRY',
  'UPDATE_LIST_ENTRY',
  'UPDATE_CHECKLISTS_OF_LIST_ENTRY',
  'DEPRECATE_LIST_ENTRY',
  'CREATE_LIST_ENTRY_COMMENT',
]);
/** Returns the target list of an action that moves entries. */
const targetOf = (action: ActionObject) => (payloadValues(action) as { targetListId?: number }).targetListId;

const kindsOfEntries = new Set(['LIST_ENTRY', 'LIST_ENTRIES', 'LIST_ENTRY_ACTIVITY']);

/** Loads the data that an action changes from the offline store, so that the result can be shown. */
export function makeStateLoading({ inMemoryDb, resourceHandlers, connectionChecker }: OptimisticStateTools) {
  const isKept = (listId: number | undefined): listId is number => Boolean(listId && inMemoryDb.isListAvailableOffline({ listId }));

  async function load(action: ActionObject, { withEntries }: { withEntries: boolean }): Promise<void> {
    await inMemoryDb.initialLoad;
    const { listId, workspaceId } = action.identifiers;
    await Promise.all([
      ...[listId, targetOf(action)].filter(isKept).map((id) => inMemoryDb.ensureListStateIsLoaded({ listId: id, withEntries })),
      workspaceId && inMemoryDb.ensureWorkspaceStateIsLoaded({ workspaceId }),
    ]);
  }

  /**
   * While a long list is being loaded from the store, the user works with a page of entries from the server. Most edits only need the
   * entries of that page.
   */
  function needsAllEntries({ action, resource, identifiers, payload }: ActionObject, listId: number): boolean {
    if (!kindsOfEntries.has(resource)) return false;
    if (!actionsOnOneEntry.has(action) || !connectionChecker.isOnline()) return true;
    const { listEntryUuid, uuid = '' } = identifiers;
    const data = inMemoryDb.getData();
    const tree = resourceHandlers.ELEMENTCATEGORIES.get(data, {})?.find(({ name }) => name === 'Subentries');
    const elements = Object.values(resourceHandlers.LIST_ELEMENTS.get(data, { listId }) ?? {});
    const isHeld = action === 'CREATE_LIST_ENTRY' || resourceHandlers.LIST_ENTRY.get(data, { listId, uuid: listEntryUuid ?? uuid });
    const refersToOthers = Object.entries(payload ?? {}).some(([key, value]) => key.endsWith('_references') && !isEmpty(value));
    return !isHeld || refersToOthers || elements.some(({ elementcategory }) => elementcategory === tree?.id);
  }

  function isHeldWhole(action: ActionObject): boolean {
    const { listId, workspaceId } = action.identifiers;
    return Boolean(listId && !workspaceId && !targetOf(action) && inMemoryDb.isListStateLoaded({ listId }));
  }

  /** For each list, the promise of the last action that had to wait for data. Later actions must not overtake it. */
  const lastLoading = new Map<number, Promise<unknown>>();

  /** Loads the data for a new change, or for one that was stored before the start. */
  return async function loadStateFor(action: ActionObject): Promise<void> {
    await inMemoryDb.initialLoad;
    const { listId, listEntryUuid, uuid = '' } = action.identifiers;
    async function loadWhatIsNeeded() {
      // this is almost always the case
      if (isHeldWhole(action)) return;
      await load(action, { withEntries: false });
      const isOnOneEntry = actionsOnOneEntry.has(action.action) && action.action !== 'CREATE_LIST_ENTRY';
      if (isKept(listId) && isOnOneEntry) await inMemoryDb.ensureEntryIsLoaded({ listId, uuid: listEntryUuid ?? uuid });
      if (listId && needsAllEntries(action, listId)) await load(action, { withEntries: true });
    }
    const loading = ((listId && lastLoading.get(listId)) || Promise.resolve()).then(loadWhatIsNeeded);
    // each dispatch handles its own errors
    if (listId) lastLoading.set(listId, loading.catch(noop));
    await loading;
  };
}
