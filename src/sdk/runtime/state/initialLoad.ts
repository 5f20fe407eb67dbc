import { isEmpty } from 'lodash-es';
import type { HeldKind, OfflineStore, ResourceHandler, ResourceHandlers, StateTree, StorageHandler, StorageHandlers } from '../../types';
import type { StoreReset } from '../store/storeReset';
import { makeFreshTree } from './freshTree';
import { isStaticList, type StaticList, type StaticLists } from './staticLists';
import { changeTree } from './workingCopy';

/** These kinds are loaded at every start, in this order. */
const KINDS: HeldKind[] = [
  'USERS',
  'GROUPS',
  'ACCESS_TOKEN',
  'USER_RESOURCES_SYNC_TIMESTAMPS',
  'ACCESSES',
  'ELEMENTCATEGORIES',
  'WORKSPACES_WITH_LISTS',
  'USER_VIEWS',
  'CURRENT_USER',
  'LIST_SYNCHRONIZATIONS',
  'WORKSPACE_SYNCHRONIZATIONS',
  'BACKGROUNDS',
  'ORGANIZATIONS',
  'USER_TAGS',
  'USER_TAG_ASSIGNMENTS',
  'MINIMAL_NEW_NOTIFICATIONS',
];

interface Dependencies {
  resourceHandlers: ResourceHandlers;
  storageHandlers: StorageHandlers;
  tavrinIndexedDB: OfflineStore;
  staticLists: StaticLists;
  storeReset: StoreReset;
  onLoad(tree: StateTree): void;
}

/** Creates the initial state from the store, and repairs a store that cannot be read. */
export function makeInitialLoad({
  resourceHandlers,
  storageHandlers,
  tavrinIndexedDB: store,
  staticLists,
  storeReset,
  onLoad,
}: Dependencies) {
  /** Returns the stored tree. `getMissing` provides the static lists that are not stored. */
  async function readTree(getMissing: (kind: StaticList) => Promise<unknown[]>): Promise<StateTree> {
    const values = await Promise.all(
      KINDS.map(async (kind) => {
        const stored = await (storageHandlers[kind] as StorageHandler).load({});
        return isStaticList(kind) && isEmpty(stored) ? getMissing(kind) : stored;
      }),
    );
    return changeTree(makeFreshTree(), (data) => {
      for (const [index, kind] of KINDS.entries()) (resourceHandlers[kind] as ResourceHandler).set(data, {}, values[index]);
    });
  }

  let loading: Promise<void> | undefined;

  async function start() {
    staticLists.requestAll();
    const requestErrors = new Set<unknown>();
    const getMissing = (kind: StaticList) =>
      staticLists.request(kind).catch((error) => {
        requestErrors.add(error);
        throw error;
      });

    await store.initialLoad;
    let tree: StateTree;
    try {
      await storeReset.resetIfOutdated(() => staticLists.request('ELEMENTCATEGORIES'));
      tree = await readTree(getMissing);
    } catch (error) {
      console.error('Loading initial state failed.', error);
      try {
        // recreating the store does not help if a request has failed
        if (!requestErrors.has(error)) await storeReset.repair();
        tree = await readTree(getMissing);
      } catch {
        console.error('Second attempt to load initial state failed.', error);
        // the next attempt may succeed
        if (requestErrors.has(error)) loading = undefined;
        throw error;
      }
    }
    onLoad(tree);
  }

  return {
    /** Resolves once the state is loaded. If the server did not respond, the next caller tries again. */
    load(): Promise<void> {
      if (loading) return loading;
      loading = start();
      loading.then(staticLists.saveAll, () => {}); // errors are reported to those who wait for the initial load
      return loading;
    },
    /** Also called after a failed start. */
    markAsLoaded() {
      loading = Promise.resolve();
    },
    readTree,
  };
}
