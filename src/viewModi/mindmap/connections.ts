import { chunk, difference } from 'lodash-es';
import { v4 as createUuid } from 'uuid';
import { onScopeEnd } from '../../binding/screen';
import type { Injector } from '../../framework/injectables';
import type { ListEntry, Uuid } from '../../shared/records';
import { now } from '../../shared/utils/now';
import type { Node } from './bravinet/model';
import { getEntryUuids, type MindmapData } from './mindmapData';

const UUIDS_PER_REQUEST = 100;

const toUuidsByNodeId = (data: MindmapData | null) => new Map(Object.entries(data?.nodeIdToEntryUuidMap ?? {}));

interface Options {
  $injector: Injector;
  scope: angular.IScope;
  listId: number;
  initial: MindmapData | null;
  /** Called when entries were added to the map, removed from it or changed. */
  onChange(): void;
}

export type Connections = ReturnType<typeof makeConnections>;

/** Tracks which node shows which entry. The map never deletes an entry: removing a node only disconnects it. */
export function makeConnections({ $injector, scope, listId, initial, onChange }: Options) {
  const [$rootScope, TavrinStore] = [$injector.get('$rootScope'), $injector.get('TavrinStore')];
  let uuidsByNodeId = toUuidsByNodeId(initial);
  /** The entries of removed nodes, which undo may restore. */
  const formerUuidsByNodeId = new Map<string, Uuid>();
  const entries = new Map<Uuid, ListEntry>();
  /** Blank entries whose card has not been drawn yet. */
  const untitled = new Set<Uuid>();
  let listEntryToUseForNextNode: ListEntry | undefined;
  let runningCreations = 0;

  const getUuids = () => [...uuidsByNodeId.values()];
  const toEntries = (uuids: Uuid[]) => uuids.flatMap((uuid) => entries.get(uuid) ?? []);

  /** Makes the list of unconnected entries check those that were connected or disconnected. */
  function changeConnections(change: () => void) {
    const before = getUuids();
    change();
    const after = getUuids();
    const moved = toEntries([...difference(before, after), ...difference(after, before)]);
    if (moved.length === 0) return;
    const listed = moved.filter(({ uuid, deprecated_at }) => !untitled.has(uuid) && !deprecated_at);
    if (listed.length > 0) $rootScope.$emit('tavrin-collection-listentries-changed', listed);
    onChange();
  }

  function makeBlankEntry() {
    const user = $injector.get('AuthenticationService').currentUser;
    const [timestamp, userId, userName] = [now(), user?.id, user?.displayname];
    const entry = {
      uuid: createUuid(),
      listId,
      displayString: '',
      created_at: timestamp,
      updated_at: timestamp,
      created_by: userId,
      updated_by: userId,
      created_by_displayname: userName,
      updated_by_displayname: userName,
      deprecated_at: null,
      deprecated_by: null,
      deprecated_by_displayname: null,
      origin_created_at: null,
      origin_updated_at: null,
      origin_deprecated_at: null,
    };
    untitled.add(entry.uuid);
    runningCreations++;
    // Not added to the global undo stack, since the map's own history removes the node. The store reports a failure.
    TavrinStore.dispatch(TavrinStore.entry({ listId, uuid: entry.uuid }).create(entry), { addToUndoStack: false })
      .catch((error) => console.warn('The entry of a new node could not be created.', error))
      .finally(() => runningCreations--);
    // The server adds the id and the other values.
    return entry as Partial<ListEntry> as ListEntry;
  }

  function connect(node: Node, entry: ListEntry) {
    listEntryToUseForNextNode = undefined;
    entries.set(entry.uuid, entry);
    changeConnections(() => uuidsByNodeId.set(node.id, entry.uuid));
  }

  for (const change of ['added', 'changed', 'removed'] as const) {
    const stop = $rootScope.$on(`tavrin-collection-listentries-${change}`, (_event, reported) => {
      const known = (reported ?? []).filter((entry) => entry.listId === listId && entries.has(entry.uuid));
      for (const entry of known) entries.set(entry.uuid, entry);
      if (known.length > 0) onChange();
    });
    onScopeEnd(scope, stop);
  }

  return {
    getListEntries: () => toEntries(getUuids()),
    getListEntryForNode: (node: Node) => entries.get(uuidsByNodeId.get(node.id) ?? ''),
    getNodeIdToEntryUuidMap: () => Object.fromEntries(uuidsByNodeId),
    getNodeIdsByUuid: () => new Map([...uuidsByNodeId].map(([nodeId, uuid]) => [uuid, nodeId])),
    getConnectedListEntryUuids: () => [...getUuids(), ...(listEntryToUseForNextNode ? [listEntryToUseForNextNode.uuid] : [])],
    isCreatingEntry: () => runningCreations > 0,
    /** Returns true once for a blank entry, so that only its first card opens in edit mode. */
    takeUntitled: ({ uuid }: ListEntry) => untitled.delete(uuid),

    /** Uses a new blank entry if none is given. */
    useForNextNode(entry = makeBlankEntry()) {
      listEntryToUseForNextNode = entry;
    },
    /** Needed because the root of a new document is not created by an action. */
    connectRoot(root: Node) {
      if (listEntryToUseForNextNode && !uuidsByNodeId.has(root.id)) connect(root, listEntryToUseForNextNode);
    },
    createListEntryForNode(node: Node) {
      changeConnections(() => {
        for (const { id } of node.getBranch()) {
          const former = formerUuidsByNodeId.get(id);
          if (former) uuidsByNodeId.set(id, former);
          formerUuidsByNodeId.delete(id);
        }
      });
      if (!uuidsByNodeId.has(node.id)) connect(node, listEntryToUseForNextNode ?? makeBlankEntry());
    },
    reduceListEntryConnectionsToNodes(nodes: ReadonlyMap<string, Node>) {
      changeConnections(() => {
        for (const [nodeId, uuid] of uuidsByNodeId) {
          if (nodes.has(nodeId)) continue;
          uuidsByNodeId.delete(nodeId);
          formerUuidsByNodeId.set(nodeId, uuid);
        }
      });
    },

    /** Includes archived entries, which keep their nodes. */
    async loadEntries(data: MindmapData | null) {
      const missing = getEntryUuids(data).filter((uuid) => !entries.has(uuid));
      const load = (uuids: Uuid[]) => TavrinStore.entries({ listId }).loadViaUUID({ uuids, allowDeprecated: true });
      const pages = await Promise.all(chunk(missing, UUIDS_PER_REQUEST).map(load));
      for (const entry of pages.flat()) entries.set(entry.uuid, entry);
    },
    replace(data: MindmapData | null) {
      formerUuidsByNodeId.clear();
      changeConnections(() => (uuidsByNodeId = toUuidsByNodeId(data)));
      onChange();
    },
  };
}
