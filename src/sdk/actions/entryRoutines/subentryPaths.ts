import { compact, isEqual } from 'lodash-es';
import type { ListElement, ListEntry, Stamp, Uuid } from '../../../shared/records';
import {
  arrangeTopLevel,
  evaluateSubentryPathsForElement as evaluateTree,
  findPathAtTop,
  findTopLevel,
  type TopLevel,
} from '../../../shared/utils/entries/subentries';
import { now } from '../../../shared/utils/now';
import { getPlaceRange, replaceMany, summarizeEntries } from '../../runtime/state/entryIndex';
import { complete, completeLater, writable } from '../../runtime/state/workingCopy';
import { seesAllEntries } from '../../seesAllEntries';
import type { InMemoryDb, MarkResourceAsUpdated, ResourceUpdate, StateTree } from '../../types';
import type { FamilyTools } from '../actionHandler';
import type { DerivedKeys, Entry } from './derivedKeys';
import type { StoredEntries } from './storedEntries';

/** The keys of a Subentries field. All other values are derived from the children. */
export const treeKeysOf = ({ uuid }: Pick<ListElement, 'uuid'>) => ({
  children: `${uuid}_references` as const,
  childrenSort: `${uuid}_references_sort` as const,
  parents: `${uuid}_parents` as const,
  path: `${uuid}_path` as const,
  connected: `${uuid}_connected` as const,
  sortOrder: `${uuid}_sortOrder` as const,
});

/**
 * Adding an entry at the top renumbers the whole tree. Above this number of entries, pages that have loaded the tree receive only the
 * new paths.
 */
const MOST_MARKED_SINGLY = 100;

/** Returns all descendants of an entry: first its children, then theirs. */
export function getAllChildrenOfListEntry({
  parentEntry,
  subentriesElement,
  findListEntry,
}: {
  parentEntry: Entry;
  subentriesElement: Pick<ListElement, 'uuid'>;
  findListEntry: (uuid: Uuid) => Entry | undefined;
}): Entry[] {
  const { children } = treeKeysOf(subentriesElement);
  // guard against a circular reference, although the server does not create any
  const found = new Set<Uuid>([parentEntry.uuid]);
  const collect = (parent: Entry): Entry[] => {
    const direct: Entry[] = [];
    for (const uuid of parent[children] ?? []) {
      const child = found.has(uuid) ? undefined : findListEntry(uuid);
      if (!child) continue;
      found.add(uuid);
      direct.push(child);
    }
    return [...direct, ...direct.flatMap(collect)];
  };
  return collect(parentEntry);
}

interface Evaluation {
  data: StateTree;
  markResourceAsUpdated: MarkResourceAsUpdated;
  /** Whether top-level entries may have been added, removed or moved. */
  topLevelOrderWasAffected: boolean;
}

/** A computation that several changes of one step have requested. It runs once. */
interface Joined {
  topLevelOrderWasAffected: boolean;
  marks: Set<MarkResourceAsUpdated>;
}
/** Keyed by the uuid of the field. */
type Waiting = Map<Uuid, Joined>;

export function makeSubentryPaths({
  resourceHandlers,
  isListAvailableOffline,
  entriesOf,
  findEntry,
  storeEntry,
  _markListEntryAsUpdated,
  updateEveryEntrySeperately,
  getElementsOfCategory,
}: FamilyTools & DerivedKeys & StoredEntries) {
  const waiting = new WeakMap<StateTree, Waiting>();
  const nameOf = (listId: number, uuid: Uuid | '' = '') => `subentryPaths ${listId} ${uuid}`;

  interface Places {
    uuid: Uuid;
    topLevel: TopLevel | undefined;
    /** Whether an evaluation would change nothing. Undefined until it has been checked. */
    isArranged?: boolean;
  }
  const placesOfBases = new WeakMap<object, Places>();

  function findPlaces(data: StateTree, { listId, uuid }: ListElement) {
    const { summary, base, changes } = summarizeEntries<Places>(data, listId, placesOfBases, (entries) => ({
      uuid,
      topLevel: findTopLevel({ uuid }, entries),
    }));
    return {
      summary,
      base: base as Readonly<Record<Uuid, Entry>>,
      changes: changes as ReadonlyMap<Uuid, Entry | undefined>,
      topLevel: summary.uuid === uuid ? summary.topLevel : undefined,
      changed: findTopLevel({ uuid }, compact([...changes.values()])),
      isChanged: (other: Uuid) => changes.has(other),
    };
  }

  function isArranged({ summary, base }: ReturnType<typeof findPlaces>, listElement: ListElement): boolean {
    if (summary.uuid !== listElement.uuid) return false;
    const { children } = treeKeysOf(listElement);
    const isLive = (uuid: Uuid) => Boolean(base[uuid]) && !base[uuid].deprecated_at;
    const findChange = () => {
      let hasChange = Object.values(base).some((entry) => !entry.deprecated_at && !(entry[children] ?? []).every(isLive));
      if (hasChange) return true;
      evaluateTree<Entry>({
        listElement,
        listEntriesByUuid: base,
        isPartOfTree: (entry) => !entry.deprecated_at,
        copyBeforeChange: (entry) => ({ ...entry }),
        markListEntryAsUpdated() {
          hasChange = true;
        },
        topLevelOrderWasAffected: true,
      });
      return hasChange;
    };
    summary.isArranged ??= !findChange();
    return summary.isArranged;
  }

  /**
   * New entries at the top move whole branches, whose inner order stays the same. Finding these is much faster than an evaluation.
   * Returns undefined if more has changed since the last evaluation.
   */
  function moveBranches(data: StateTree, listElement: ListElement, updated_at?: Stamp) {
    const keys = treeKeysOf(listElement);
    const places = findPlaces(data, listElement);
    const { base, changes, topLevel, changed } = places;
    if (!topLevel || !changed || changes.size === 0) return undefined;

    const tailOf = (path: string | null | undefined) => path?.split('.').slice(1);
    let count = topLevel.count;
    for (const [uuid, entry] of changes) {
      if (!entry || entry.deprecated_at) return undefined;
      const former = base[uuid];
      const staysInBranch = former
        ? !former.deprecated_at &&
          [keys.children, keys.parents, keys.connected, keys.sortOrder].every((key) => isEqual(former[key], entry[key])) &&
          isEqual(tailOf(former[keys.path]), tailOf(entry[keys.path]))
        : entry[keys.parents]?.length === 0 && entry[keys.sortOrder] && !entry[keys.children]?.length;
      if (!staysInBranch) return undefined;
      if (!former) count += 1;
    }
    if (!isArranged(places, listElement)) return undefined;

    const { sorted, paths } = arrangeTopLevel(new Map([...topLevel.orders, ...changed.orders]));
    const moved: Uuid[] = [];
    const highest: Uuid[] = [];
    const move = (entry: Entry): Entry => {
      if (entry.deprecated_at) return entry;
      const [root = entry.uuid] = entry[keys.parents] ?? [];
      const start = paths.get(root) as string;
      const path: string = entry[keys.path] ?? '';
      if (path.startsWith(start)) return entry;
      const placed = { ...entry };
      placed[keys.path] = start + path.slice(start.length);
      if (updated_at) placed.updated_at = updated_at;
      moved.push(entry.uuid);
      if (root === entry.uuid) highest.push(root);
      return placed;
    };
    const replaced = replaceMany(data, listElement.listId, move as (entry: object) => ListEntry);
    placesOfBases.set(replaced, { uuid: listElement.uuid, topLevel: { orders: sorted, count }, isArranged: true });
    return { moved, highest };
  }

  /** All entries have new versions now. Fills the caches in advance, so that the next new entry need not wait for them. */
  function prepareForNewEntry(data: StateTree, listElement: ListElement) {
    setTimeout(() => {
      getPlaceRange(data, listElement.listId);
      isArranged(findPlaces(data, listElement), listElement);
    });
  }

  /** `updated_at` is the new timestamp of the renumbered entries. If absent, they keep their own. */
  function evaluate({
    data,
    listElement,
    markResourceAsUpdated,
    topLevelOrderWasAffected,
    updated_at,
  }: Evaluation & { listElement: ListElement; updated_at?: Stamp }) {
    const { parents, path } = treeKeysOf(listElement);
    const { listId } = listElement;
    const markManyAsUpdated = (uuids: Iterable<Uuid>, highest: Uuid[]) => {
      const renumbered = { keys: { path, parents }, uuids: new Set(uuids), highest };
      markResourceAsUpdated({ resource: 'LIST_ENTRIES', identifiers: { listId }, publishType: 'CHANGED', renumbered });
    };
    const markAsUpdated = (uuid: Uuid) =>
      markResourceAsUpdated({ resource: 'LIST_ENTRY', identifiers: { listId, uuid }, publishType: 'CHANGED' });

    const branches = topLevelOrderWasAffected ? moveBranches(data, listElement, updated_at) : undefined;
    if (branches) {
      if (branches.moved.length > MOST_MARKED_SINGLY) markManyAsUpdated(branches.moved, branches.highest);
      else branches.moved.forEach(markAsUpdated);
      return;
    }

    const entries = entriesOf(data, listId);
    const moved: Entry[] = [];
    const highest: Uuid[] = [];
    evaluateTree<Entry>({
      listElement,
      listEntriesByUuid: entries,
      // an entry whose parents are not loaded would seem to be at the top level
      isPartOfTree: (entry) => !entry.deprecated_at && !entry[parents]?.some((uuid: Uuid) => !entries[uuid]),
      copyBeforeChange: (entry) => ({ ...entry }),
      markListEntryAsUpdated(entry, publishType, renumbered) {
        if (!renumbered) {
          _markListEntryAsUpdated(data, entry, publishType, markResourceAsUpdated);
          return;
        }
        moved.push(entry);
        if (renumbered === 'itself') highest.push(entry.uuid);
        if (updated_at) entry.updated_at = updated_at;
      },
      topLevelOrderWasAffected,
    });
    if (moved.length > MOST_MARKED_SINGLY) {
      // skip the checks of the resource handler, because there can be 10,000 entries
      const members = writable(data, 'entriesPerList', listId);
      for (const entry of moved) members[entry.uuid] = entry as ListEntry;
      markManyAsUpdated(
        moved.map(({ uuid }) => uuid),
        highest,
      );
      prepareForNewEntry(data, listElement);
    } else {
      for (const entry of moved) {
        storeEntry(data, { listId, uuid: entry.uuid }, entry);
        markAsUpdated(entry.uuid);
      }
    }
  }

  /** Runs the postponed computation for the list. Call it before reading paths or the order at the top level. */
  const completeSubentryPaths = (data: StateTree, listId: number) => complete(data, nameOf(listId));

  /**
   * Computes the paths of one Subentries field, over all live entries of its list. A hundred queued changes would request this a
   * hundred times, so it is postponed until they are all applied or the paths are needed. The ancestors of entries must be right
   * until then: callers that change them pass `atOnce`.
   */
  function evaluateSubentryPathsForElement(evaluation: Evaluation & { listElement: ListElement; atOnce?: boolean }): StateTree {
    const { data, listElement, markResourceAsUpdated, topLevelOrderWasAffected, atOnce = false } = evaluation;
    const { listId, uuid } = listElement;
    const ofStep: Waiting = waiting.get(data) ?? new Map();
    const run = () => {
      const { marks, ...joined } = ofStep.get(uuid) as Joined;
      ofStep.delete(uuid);
      const markForAll = (update: ResourceUpdate) => {
        for (const mark of marks) mark(update);
      };
      try {
        evaluate({ ...joined, data, listElement, markResourceAsUpdated: markForAll, updated_at: now() });
      } catch (error) {
        // the other changes of the step are still valid
        console.error('Optimistic update failed.', { listId, listElementUuid: uuid }, error);
      }
    };

    if (atOnce || !completeLater(data, nameOf(listId, uuid), run)) {
      completeSubentryPaths(data, listId);
      evaluate({ ...evaluation, updated_at: now() });
      return data;
    }
    const joined = ofStep.get(uuid);
    ofStep.set(uuid, {
      topLevelOrderWasAffected: topLevelOrderWasAffected || Boolean(joined?.topLevelOrderWasAffected),
      marks: (joined?.marks ?? new Set()).add(markResourceAsUpdated),
    });
    waiting.set(data, ofStep);
    return data;
  }

  function evaluateSubentryPathsForList({ listId, ...evaluation }: Evaluation & { listId: number }): StateTree {
    for (const listElement of getElementsOfCategory(evaluation.data, listId, 'Subentries')) {
      evaluateSubentryPathsForElement({ ...evaluation, listElement });
    }
    return evaluation.data;
  }

  /**
   * Positions a new entry before many others, so that the pages can show it while the paths of the others are computed. Returns false
   * if that needs a full evaluation, or is not worth it.
   */
  function placeInFrontOfMany(data: StateTree, entry: Entry): boolean {
    const [listElement, further] = getElementsOfCategory(data, entry.listId, 'Subentries');
    if (!listElement || further) return false;
    const found = findPathAtTop(listElement, entry, findPlaces(data, listElement), MOST_MARKED_SINGLY);
    if (found === undefined) return false;
    const { parents, path } = treeKeysOf(listElement);
    Object.assign(entry, { [path]: found, [parents]: [] });
    return true;
  }

  /** Stores the entries of a response, and computes the resulting paths before any change is published. */
  async function updateInMemoryDbWithMultipleEntriesAndEvaluateSubentryPaths({
    listId,
    listEntries,
    inMemoryDb,
    topLevelOrderWasAffected,
    isPushedBack = false,
    isFollowed = false,
  }: {
    listId: number;
    listEntries?: readonly (ListEntry | null | undefined)[] | null;
    inMemoryDb: InMemoryDb;
    topLevelOrderWasAffected: boolean;
    /**
     * Set if a push with all renumbered entries will follow. They are stored then, because storing 10,000 entries takes longer than
     * everything else.
     */
    isPushedBack?: boolean;
    /** Set if another change of this kind is queued. The paths are then computed with its response. */
    isFollowed?: boolean;
  }): Promise<void> {
    await updateEveryEntrySeperately({ listEntries, inMemoryDb, triggerChange: false });
    const stored = inMemoryDb.getData();
    const [listElement] = getElementsOfCategory(stored, listId, 'Subentries');
    // without the whole list, the paths cannot be computed, and the server sends them
    const isWhole =
      isListAvailableOffline(stored, { id: listId }) && inMemoryDb.areEntriesLoaded({ listId }) && seesAllEntries(stored, listId);
    if (listElement && !isFollowed && isWhole) {
      try {
        /** Use the server's timestamps. With those of this device, changes of others that have not arrived yet would seem outdated. */
        const changed = new Map<Uuid, Stamp | undefined>();
        inMemoryDb.derive((data) => {
          const markResourceAsUpdated: MarkResourceAsUpdated = ({ identifiers, renumbered }) => {
            if (renumbered && isPushedBack) return;
            for (const uuid of renumbered?.uuids ?? [identifiers.uuid ?? '']) changed.set(uuid, findEntry(data, listId, uuid)?.updated_at);
          };
          evaluate({ data, listElement, markResourceAsUpdated, topLevelOrderWasAffected });
          for (const [uuid, updated_at] of changed) {
            const entry = findEntry(data, listId, uuid);
            if (entry && entry.updated_at !== updated_at) storeEntry(data, { listId, uuid }, { ...entry, updated_at });
          }
        });
        const values = [...changed.keys()].flatMap((uuid) => resourceHandlers.LIST_ENTRY.get(inMemoryDb.getData(), { listId, uuid }) ?? []);
        await inMemoryDb.updateMultipleOf({ resource: 'LIST_ENTRY', values, triggerChange: false });
      } catch (error) {
        console.warn('updateInMemoryDbSubentryPathsForList failed.', listId, error);
      }
    }
    inMemoryDb.triggerChange();
  }

  return {
    completeSubentryPaths,
    evaluateSubentryPathsForElement,
    evaluateSubentryPathsForList,
    placeInFrontOfMany,
    updateInMemoryDbWithMultipleEntriesAndEvaluateSubentryPaths,
  };
}

export type SubentryPaths = ReturnType<typeof makeSubentryPaths>;
