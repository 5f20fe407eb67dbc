import type { ListElement, ListEntry, Uuid } from '../../../shared/records';
import { evaluateSubentryPathsForElement as evaluateTree } from '../../../shared/workerUtils/subentries';
import { changeTree, complete, completeLater } from '../../runtime/state/workingCopy';
import type { Identifiers, InMemoryDb, MarkResourceAsUpdated, ResourceUpdate, StateTree } from '../../types';
import type { FamilyTools } from '../actionHandler';
import type { DerivedKeys, Entry } from './derivedKeys';
import type { StoredEntries } from './storedEntries';

/** Keys of one Subentries field. Everything but the children follows from them. */
export const treeKeysOf = ({ uuid }: Pick<ListElement, 'uuid'>) => ({
  children: `${uuid}_references`,
  childrenSort: `${uuid}_references_sort`,
  parents: `${uuid}_parents`,
  path: `${uuid}_path`,
  connected: `${uuid}_connected`,
  sortOrder: `${uuid}_sortOrder`,
});

/** A new first entry renumbers the whole tree: beyond this, pages that hold the tree are told only the new paths. */
const MOST_MARKED_SINGLY = 100;

/** All entries below this one, each once: the direct children first, then those of each. */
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
  // a circle, which the service does not make, must not hold up the client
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
  /** Whether top-level entries may have come, gone or moved. */
  topLevelOrderWasAffected: boolean;
}

/** What several changes of one step have asked for. */
interface Joined {
  topLevelOrderWasAffected: boolean;
  marks: Set<MarkResourceAsUpdated>;
}
/** By the uuid of the field. */
type Waiting = Map<Uuid, Joined>;

export function makeSubentryPaths({
  resourceHandlers,
  isListAvailableOffline,
  entriesOf,
  storeEntry,
  _markListEntryAsUpdated,
  updateEveryEntrySeperately,
  getElementsOfCategory,
}: FamilyTools & DerivedKeys & StoredEntries) {
  const waiting = new WeakMap<StateTree, Waiting>();
  const nameOf = (listId: number, uuid: Uuid | '' = '') => `subentryPaths ${listId} ${uuid}`;

  function evaluate({ data, listElement, markResourceAsUpdated, topLevelOrderWasAffected }: Evaluation & { listElement: ListElement }) {
    const { parents, path } = treeKeysOf(listElement);
    const { listId } = listElement;
    const entries = entriesOf(data, listId);
    const uuids = new Set<Uuid>();
    const highest: Uuid[] = [];
    const updated_at = new Date().toISOString();
    evaluateTree<Entry>({
      listElement,
      listEntriesByUuid: entries,
      // without its parents, which are not loaded, an entry would seem to stand at the top
      isPartOfTree: (entry) => !entry.deprecated_at && !entry[parents]?.some((uuid: Uuid) => !entries[uuid]),
      copyBeforeChange: (entry) => ({ ...entry }),
      markListEntryAsUpdated(entry, publishType, renumbered) {
        if (!renumbered) {
          _markListEntryAsUpdated(data, entry, publishType, markResourceAsUpdated);
          return;
        }
        uuids.add(entry.uuid);
        if (renumbered === 'itself') highest.push(entry.uuid);
        storeEntry(data, { listId, uuid: entry.uuid }, Object.assign(entry, { updated_at }));
      },
      topLevelOrderWasAffected,
    });
    if (uuids.size > MOST_MARKED_SINGLY) {
      const renumbered = { keys: { path, parents }, uuids, highest };
      markResourceAsUpdated({ resource: 'LIST_ENTRIES', identifiers: { listId }, publishType: 'CHANGED', renumbered });
    } else
      for (const uuid of uuids) markResourceAsUpdated({ resource: 'LIST_ENTRY', identifiers: { listId, uuid }, publishType: 'CHANGED' });
  }

  /** Works out what was put off for the list. Whoever reads paths or the order at the top calls it first. */
  const completeSubentryPaths = (data: StateTree, listId: number) => complete(data, nameOf(listId));

  /**
   * Computes the paths of one Subentries field, over all live entries of its list. A hundred queued changes ask for it a
   * hundred times, so it is done at their end, or when somebody needs the paths. The ancestors of entries must be right
   * until then: whoever changes them asks for it `atOnce`.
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
        evaluate({ ...joined, data, listElement, markResourceAsUpdated: markForAll });
      } catch (error) {
        // the other changes of the step are good
        console.error('Optimistic update failed.', { listId, listElementUuid: uuid }, error);
      }
    };

    if (atOnce || !completeLater(data, nameOf(listId, uuid), run)) {
      completeSubentryPaths(data, listId);
      evaluate(evaluation);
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

  /** Stores what the service has answered, and the paths that follow from it, before anybody hears of a change. */
  async function updateInMemoryDbWithMultipleEntriesAndEvaluateSubentryPaths({
    listId,
    listEntries,
    inMemoryDb,
    topLevelOrderWasAffected,
    isPushedBack = false,
  }: {
    listId: number;
    listEntries?: readonly (ListEntry | null | undefined)[] | null;
    inMemoryDb: InMemoryDb;
    topLevelOrderWasAffected: boolean;
    /** The push that follows brings all renumbered entries, and they are stored then: of 10,000 that takes longer than all else. */
    isPushedBack?: boolean;
  }): Promise<void> {
    await updateEveryEntrySeperately({ listEntries, inMemoryDb, triggerChange: false });
    const stored = inMemoryDb.getData();
    const [listElement] = getElementsOfCategory(stored, listId, 'Subentries');
    // else the state does not hold the whole list, and the service knows better
    if (listElement && isListAvailableOffline(stored, { id: listId }) && inMemoryDb.areEntriesLoaded({ listId })) {
      try {
        const changed = new Map<Uuid, Identifiers>();
        const pushedBack = new Map<Uuid, Identifiers>();
        const evaluated = changeTree(stored, (data) =>
          evaluate({
            data,
            listElement,
            markResourceAsUpdated({ identifiers, renumbered }) {
              const found = renumbered && isPushedBack ? pushedBack : changed;
              for (const uuid of renumbered?.uuids ?? [identifiers.uuid]) found.set(uuid, { ...identifiers, uuid });
            },
            topLevelOrderWasAffected,
          }),
        );
        const { LIST_ENTRY } = resourceHandlers;
        const read = (found: typeof changed) =>
          [...found.values()].map((identifiers) => ({
            ...LIST_ENTRY.get(evaluated, identifiers),
            // with the time of this device, changes of others that are on their way would seem outdated
            updated_at: LIST_ENTRY.get(stored, identifiers).updated_at,
          }));
        const common = { resource: 'LIST_ENTRY', triggerChange: false };
        await inMemoryDb.updateMultipleOf({ ...common, values: read(pushedBack), onlyInMemory: true });
        await inMemoryDb.updateMultipleOf({ ...common, values: read(changed) });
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
    updateInMemoryDbWithMultipleEntriesAndEvaluateSubentryPaths,
  };
}

export type SubentryPaths = ReturnType<typeof makeSubentryPaths>;
