/*
 * Copies stored data of a list, workspace or organization from the store into the tree on the
 * first request and lets the read tracker share or skip repeated reads. A request waits until the
 * SDK is ready, reads the kinds of its owner side by side, and puts them into the tree in a single
 * change unless the result has become outdated. Pages are told about a change only if the tree is
 * a different object afterwards. Lists without an offline copy take a shorter path that looks at
 * the last used view alone.
 */
import { isEmpty } from 'lodash-es';
import { flag, validateParameters } from '../../../shared/utils/validateParameters';
import type { HeldKind, Identifiers, InMemoryDb, ResourceHandler, StorageHandler } from '../../types';
import type { EntryLoading } from './entryLoading';
import { integer } from './offlineAvailability';
import type { StateTools } from './stateTools';

/** These kinds are loaded when the list is first needed. Its entries are loaded separately. */
const OF_LIST: HeldKind[] = [
  'LIST_ELEMENTS',
  'VIEWS',
  'ACTIVITIES',
  'LAST_USED_VIEW_UUID_PER_LIST',
  'CATEGORY_SORT_ORDERS_PER_LIST',
  'ACCESSES_PER_LIST',
  'LIST_FILTERS',
  'RECURRENCE_RULES',
];
const OF_WORKSPACE: HeldKind[] = [
  'ACCESSES_PER_WORKSPACE',
  'ACTIVITIES_PER_WORKSPACE',
  'WORKSPACE_VIEWS',
  'LAST_USED_VIEW_UUID_PER_WORKSPACE',
];

/**
 * The entry loader is passed in, because entries are merged separately from the other kinds and
 * can take much longer.
 */
interface Dependencies extends StateTools {
  loadEntries: EntryLoading['loadEntries'];
}

/** Reads the stored data of lists, workspaces and organizations into the tree when they are first needed. */
export function makeOnDemandLoading({
  resourceHandlers,
  storageHandlers,
  tavrinIndexedDB: store,
  history,
  reads,
  writes,
  loadEntries,
  isListAvailableOffline,
  whenReady,
  triggerChange,
}: Dependencies): Pick<
  InMemoryDb,
  'ensureListStateIsLoaded' | 'ensureWorkspaceStateIsLoaded' | 'ensureOrganizationStateIsLoaded' | 'ensureStatesAreLoaded'
> {
  const getData = history.getTree;

  // Resolves to false if the values were dropped. The read tracker then forgets the read, so the
  // next caller tries again. `isWanted` is asked after the read, when the situation may have
  // changed.
  async function loadIntoTree(kinds: HeldKind[], identifiers: Identifiers, isWanted = (_values: unknown[]) => true): Promise<boolean> {
    // Must start before the first await, so that a replacement during the waiting or the reading
    // is noticed.
    const isReplaced = history.watchForReplacement();
    // Pending writes are already in the tree but perhaps not in the store. Reading earlier could
    // bring back their former values.
    await writes.latest;
    const values = await Promise.all(kinds.map((kind) => (storageHandlers[kind] as StorageHandler).load(identifiers)));
    if (isReplaced() || !isWanted(values)) return false;
    const stored = kinds.map((kind, index) => ({ handler: resourceHandlers[kind] as ResourceHandler, value: values[index] }));
    // without a store, all data is in the tree
    const missing = stored.filter(({ handler }) => store.isSupported !== false || handler.get(getData(), identifiers) == null);
    // All kinds are set in one change, so the tree never shows the views of a list without its
    // filters, for example.
    history.change((data) => {
      for (const { handler, value } of missing) handler.set(data, identifiers, value);
    });
    return true;
  }

  // Compares trees by identity, so a request that finds everything loaded announces nothing. If
  // `load` fails, the error reaches the caller without an announcement.
  async function announcing(isAnnounced: boolean, load: () => Promise<unknown>) {
    const former = getData();
    await load();
    if (isAnnounced && getData() !== former) triggerChange();
  }

  /** The only stored data of a list that is not available offline. It is read each time, because another tab may have changed it. */
  async function readLastUsedView(listId: number) {
    const kind = 'LAST_USED_VIEW_UUID_PER_LIST';
    const getHeld = () => resourceHandlers[kind].get(getData(), { listId });
    // Remembered for two checks. A stored value equal to it brings no news. If it differs, the
    // value is read again after pending writes, and set only if this one is still held: with
    // `table` held and `calendar` stored, `calendar` is set unless the user has opened another
    // view by then.
    const former = getHeld();
    const stored = await storageHandlers[kind]?.load({ listId });
    // This is almost always the case. Do not wait for pending writes then, because changes of the user wait for this function.
    if (stored === null || stored === former) return;
    // a view that was opened in the meantime takes precedence
    await loadIntoTree([kind], { listId }, ([uuid]) => uuid !== null && getHeld() === former);
  }

  const ensureListStateIsLoaded: InMemoryDb['ensureListStateIsLoaded'] = async (params) => {
    const {
      listId,
      triggerChange: isAnnounced,
      withEntries,
      otherResponse,
    } = validateParameters(params, {
      listId: integer,
      triggerChange: flag(true),
      withEntries: flag(true),
      otherResponse: { type: ['object', 'undefined'] },
    });
    await whenReady();
    // Has to follow `whenReady`, because the answer comes from synchronization records in the
    // tree.
    if (!isListAvailableOffline({ listId })) return announcing(isAnnounced, () => readLastUsedView(listId));
    // Looks at the tree at the time of the call, so a list that was removed during the read is not
    // filled again.
    const isWanted = () => Boolean(resourceHandlers.LIST.get(getData(), { id: listId }));
    // Both parts run side by side and announce separately, so views and filters can be shown
    // before a long list of entries is complete.
    await Promise.all([
      announcing(isAnnounced, () => reads.readOnce('listId', listId, () => loadIntoTree(OF_LIST, { listId }, isWanted))),
      withEntries && announcing(isAnnounced, () => loadEntries({ listId, isWanted, otherResponse })),
    ]);
  };

  const ensureWorkspaceStateIsLoaded: InMemoryDb['ensureWorkspaceStateIsLoaded'] = async (params) => {
    const { workspaceId, triggerChange: isAnnounced } = validateParameters(params, {
      workspaceId: integer,
      triggerChange: flag(true),
    });
    await whenReady();
    // Nothing is checked about offline availability here, and the values are accepted unless the
    // tree was replaced.
    await announcing(isAnnounced, () => reads.readOnce('workspaceId', workspaceId, () => loadIntoTree(OF_WORKSPACE, { workspaceId })));
  };

  return {
    ensureListStateIsLoaded,
    ensureWorkspaceStateIsLoaded,

    async ensureOrganizationStateIsLoaded(params) {
      const { organizationId } = validateParameters(params, { organizationId: { type: 'number' } });
      await whenReady();
      // The announcement is part of the read itself. Callers that join a running read or come
      // after a successful one cause no further announcement.
      await reads.readOnce('organizationId', organizationId, async () => {
        const isRead = await loadIntoTree(['ACCESSES_PER_ORGANIZATION'], { organizationId });
        triggerChange();
        return isRead;
      });
    },

    async ensureStatesAreLoaded({ listIds, workspaceIds, withEntries }) {
      // Returns before waiting for anything, so an empty request announces nothing.
      if (isEmpty(listIds) && isEmpty(workspaceIds)) return;
      // The inner calls are silenced and one comparison spans all of them. Lists [7, 7] and
      // workspace 1 give at most one announcement, and the second 7 joins the read of the first.
      await announcing(true, () =>
        Promise.all([
          ...(listIds ?? []).map((listId) => ensureListStateIsLoaded({ listId, triggerChange: false, withEntries })),
          ...(workspaceIds ?? []).map((workspaceId) => ensureWorkspaceStateIsLoaded({ workspaceId, triggerChange: false })),
        ]),
      );
    },
  };
}
