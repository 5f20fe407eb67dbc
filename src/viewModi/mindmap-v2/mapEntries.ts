import { chunk, debounce, isEqual, sortBy } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import { onScopeEnd } from '../../binding/screen';
import type { ListEntry, Uuid } from '../../shared/records';
import { renumberInPlace } from '../../shared/utils/entries/renumbering';
import type { EntryChanges } from '../../shell/contracts';
import { isConnected, pathOf } from '../entryData/tree';
import { makeTreeLoading, type TreeSource } from '../entryData/treeLoading';
import { childrenOf, type MapNode, type MapTree, toNode, toTree } from './mapTree';

/** The number of entries per request. */
const MAX_REQUESTED = 1000;
/** The page keeps complete records of a larger map only for entries with a card. The worker has the others. */
const MAX_WHOLE = 250;
const RELEASE_DELAY_MS = 500;

interface Options extends TreeSource {
  /** Returns whether all entries must stay complete. */
  needsAll(): boolean;
}

/** Other values that the list page needs of every entry. Only top-level entries need the path, since children are stored in order. */
type Label = [shortId: string | undefined, displayString: string | undefined, topPath: string];

/** Follows all entries of a mind map. Loads and subscribes only after the first `reload`. */
export function followMapEntries({ needsAll, ...source }: Options) {
  const { $injector, scope, listId, selectedElement$ } = source;
  const TavrinStore = $injector.get('TavrinStore');
  const tree$ = ObservableValue<MapTree>(toTree([]));
  /** The labels in tree order. They are rarely read, and stored as bytes because one non-Latin letter would double the size of a string. */
  let labels = new Uint8Array();
  let whole = new Map<Uuid, ListEntry>();
  let withCards: ReadonlySet<Uuid> = new Set();
  /** The latest pending request for each entry. A change that arrives before the response is newer. */
  const requests = new Map<Uuid, object>();
  const { model, state$, reload } = makeTreeLoading({
    ...source,
    connected: true,
    beginLoad,
    onChange: (changes) => merge(tree$.getValue(), [changes]),
  });

  const readLabels = (tree: MapTree) => {
    const inOrder: Label[] = labels.length > 0 ? JSON.parse(new TextDecoder().decode(labels)) : [];
    return new Map([...tree.values()].map(({ uuid }, index) => [uuid, inOrder[index]]));
  };

  function merge(former: MapTree, changeSets: readonly EntryChanges[]) {
    const field = selectedElement$.getValue();
    const labelOf = readLabels(former);
    const nodes = new Map([...former.values()].map((node) => [node.uuid, node]));
    for (const { added, changed, removed, renumbered } of changeSets) {
      if (renumbered) {
        renumberInPlace(whole.values(), renumbered);
        for (const [uuid, label] of labelOf) if (label[2]) label[2] = renumbered.paths[uuid] ?? label[2];
      }
      const gone = new Set(removed?.map(({ uuid }) => uuid));
      const present = new Map([...(added ?? []), ...(changed ?? [])].map((entry) => [entry.uuid, entry]));
      for (const uuid of [...gone, ...present.keys()]) {
        const entry = present.get(uuid);
        requests.delete(uuid);
        if (!entry || gone.has(uuid) || entry.deprecated_at || !isConnected(entry, field)) {
          nodes.delete(uuid);
          whole.delete(uuid);
          continue;
        }
        const [node, formerNode] = [toNode(entry, field), nodes.get(uuid)];
        // The nodes of a branch share their list of ancestors, which a new node would not.
        if (!isEqual(node, formerNode)) nodes.set(uuid, node);
        whole.set(uuid, entry);
        labelOf.set(uuid, [entry.shortId, entry.displayString, node.ancestors.length > 0 ? '' : (pathOf(entry, field) ?? '')]);
      }
    }
    const tree = toTree(nodes.values());
    labels = new TextEncoder().encode(JSON.stringify(Array.from(tree.values(), ({ uuid }) => labelOf.get(uuid))));
    tree$.setValue(tree);
  }

  function beginLoad() {
    const loaded: ListEntry[] = [];
    return {
      add: (entries: ListEntry[]) => void loaded.push(...entries),
      show(changeSets: EntryChanges[]) {
        whole = new Map();
        requests.clear();
        merge(toTree([]), [{ added: loaded }, ...changeSets]);
      },
    };
  }

  async function release() {
    // Keep them if the worker has no copy, because they would have to come from the server, which may be out of reach.
    if (whole.size <= MAX_WHOLE || !(await TavrinStore.isListAvailableOffline({ listId })) || needsAll() || requests.size > 0) return;
    whole = new Map([...whole].filter(([uuid]) => withCards.has(uuid)));
  }
  const releaseSoon = debounce(() => void release().catch(console.warn), RELEASE_DELAY_MS);

  /** Resolves with whether any entry was loaded. */
  async function complete(uuids: readonly Uuid[]): Promise<boolean> {
    const request = {};
    for (const uuid of uuids) requests.set(uuid, request);
    let hasArrived = false;
    try {
      for (const part of chunk(uuids, MAX_REQUESTED)) {
        for (const entry of await model.loadViaUUID({ uuids: part })) {
          if (requests.get(entry.uuid) !== request) continue;
          whole.set(entry.uuid, entry);
          hasArrived = true;
        }
      }
    } finally {
      for (const uuid of uuids) if (requests.get(uuid) === request) requests.delete(uuid);
      releaseSoon();
    }
    return hasArrived;
  }

  /** Returns the entries in the order of their paths, without field values. */
  function list(): ListEntry[] {
    const tree = tree$.getValue();
    const labelOf = readLabels(tree);
    const nodes = new Map<Uuid, MapNode>();
    function visit(node: MapNode) {
      // While the parts of a change arrive, an entry may have two parents or none.
      if (nodes.has(node.uuid)) return;
      nodes.set(node.uuid, node);
      childrenOf(tree, node).forEach(visit);
    }
    for (const node of [...sortBy(childrenOf(tree), ({ uuid }) => labelOf.get(uuid)?.[2]), ...tree.values()]) visit(node);
    return Array.from(nodes.values(), ({ uuid, id }) => {
      const [shortId, displayString] = labelOf.get(uuid) ?? [];
      return { id, uuid, listId, shortId, displayString } as ListEntry;
    });
  }

  onScopeEnd(scope, releaseSoon.cancel);

  return {
    tree$: tree$.readOnly(),
    state$,
    reload,
    list,
    /** Returns undefined while only the worker has the entry. */
    find: (uuid: Uuid) => whole.get(uuid),
    /** Returns undefined while some entries are incomplete. */
    getAllWhole: () => (whole.size === tree$.getValue().size ? [...whole.values()] : undefined),
    /** Sets which entries have a card. Resolves with whether any missing entry was loaded. */
    async showCards(uuids: ReadonlySet<Uuid>): Promise<boolean> {
      withCards = uuids;
      releaseSoon();
      const tree = tree$.getValue();
      const missing = [...uuids].filter((uuid) => !whole.has(uuid) && !requests.has(uuid) && tree.has(uuid));
      return missing.length > 0 && complete(missing);
    },
    /** Resolves once all entries are complete. They stay so for a short time, or as long as they are needed. */
    async completeAll(): Promise<void> {
      const missing = Array.from(tree$.getValue().values(), ({ uuid }) => uuid).filter((uuid) => !whole.has(uuid));
      if (missing.length > 0 && (await complete(missing))) tree$.setValue(tree$.getValue());
    },
  };
}
