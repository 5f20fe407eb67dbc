/*
 * Applies the creation, archiving or restoring of an entry to the local state tree before the
 * server has answered. Around the entry itself, each routine adjusts three kinds of relatives: the
 * entries it references, its parent, and its descendants in each Subentries field. All steps work
 * on the same tree and read back what earlier ones have stored, so their order matters. Paths are
 * evaluated after the stored entries of a tree are right, because they are derived from these.
 */
import { listEntryReorderConfig } from '../../../shared/constants/lists';
import type { NewEntry, Uuid } from '../../../shared/records';
import { entryValueKey } from '../../../shared/utils/entries/entryValue';
import { getPlaceRange } from '../../runtime/state/entryIndex';
import type { EntryIdentifiers, MarkResourceAsUpdated, StateTree } from '../../types';
import type { FamilyTools } from '../actionHandler';
import type { DerivedKeys, Entry, Values } from './derivedKeys';
import { type MirrorReferences, withoutReference } from './mirrorReferences';
import type { StoredEntries } from './storedEntries';
import { getAllChildrenOfListEntry, type SubentryPaths, treeKeysOf } from './subentryPaths';

/** Creates, archives and restores entries optimistically, with everything that depends on them. */
export function makeCreateDeprecateRestore({
  resourceHandlers: { CURRENT_USER },
  findEntry,
  writtenBy,
  _markNewVersionAsUpdated,
  _markListEntryAsUpdated,
  computeListEntryPropertiesForOptimisticUpdate,
  withElementDefaults,
  listElementsOf,
  getElementsOfCategory,
  updateMirrorReferencesForEntry,
  removeEntryFromMirrorReferences,
  evaluateSubentryPathsForElement,
  evaluateSubentryPathsForList,
  placeInFrontOfMany,
}: FamilyTools & DerivedKeys & StoredEntries & MirrorReferences & SubentryPaths) {
  // A number is used as it is. Null or undefined falls back to the user's setting, and without a
  // setting the entry goes to the low end. For example, with places from 10 to 50, 'highest' gives
  // 50 plus one step, anything else 10 minus one step.
  function getPlace(data: StateTree, listId: number, wanted: NewEntry['sortOrder'] | null): number {
    if (wanted !== undefined && wanted !== null && wanted !== 'highest' && wanted !== 'lowest') return wanted;
    const end = wanted ?? CURRENT_USER.get(data, {})?.settings?.defaultSortOrderForNewEntries;
    const { lowest, highest } = getPlaceRange(data, listId);
    // Nothing can be placed next to an infinite bound: Infinity minus a step is still Infinity,
    // which is no usable position.
    if (lowest === Infinity) return listEntryReorderConfig.defaultStart;
    return end === 'highest' ? highest + listEntryReorderConfig.step : lowest - listEntryReorderConfig.step;
  }

  /**
   * Builds the entry that the server will create from the given values, except for its position. It is unconnected in the trees,
   * as on the server: without that value it would come first, and push all others down until the response arrives.
   */
  function makeNewEntry(
    data: StateTree,
    identifiers: { listId: number; uuid: Uuid },
    entryPrototype: Readonly<Record<string, unknown>>,
  ): Entry {
    const { listId, uuid } = identifiers;
    const values = withElementDefaults(entryPrototype, listElementsOf(data, listId));
    const user = CURRENT_USER.get(data, {});
    const author = user && { created_by: user.id, created_by_displayname: user.displayname };
    // Later spreads win, so computed properties can replace the author fields, while listId and
    // uuid come last and cannot be overridden by the prototype.
    const entry: Entry = {
      ...author,
      ...writtenBy(data),
      ...computeListEntryPropertiesForOptimisticUpdate(data, identifiers, values),
      listId,
      uuid,
    };
    // Only a missing or null flag becomes false, so an entry that was explicitly created as
    // connected stays so.
    for (const element of getElementsOfCategory(data, listId, 'Subentries')) entry[treeKeysOf(element).connected] ??= false;
    return entry;
  }

  function optimisticallyCreateListEntry({
    data,
    identifiers,
    entryPrototype,
    markResourceAsUpdated,
  }: {
    data: StateTree;
    identifiers: EntryIdentifiers;
    entryPrototype: Readonly<Record<string, unknown>>;
    markResourceAsUpdated: MarkResourceAsUpdated;
  }): StateTree {
    const { listId, uuid } = identifiers;
    const entry = makeNewEntry(data, { listId, uuid }, entryPrototype);
    // Turns 'highest', 'lowest' or a missing value into a number, which must happen before the
    // entry is positioned in the tree and stored.
    entry.sortOrder = getPlace(data, listId, entry.sortOrder);
    // On success this writes the path and empty parents into the entry itself, so it has to run
    // before the entry is stored. The isPlaced flag is added for the new entry only; the updates
    // below use the plain callback.
    const markAsAdded: MarkResourceAsUpdated = placeInFrontOfMany(data, entry)
      ? (update) => markResourceAsUpdated({ ...update, isPlaced: true })
      : markResourceAsUpdated;
    _markNewVersionAsUpdated(data, entry, 'ADDED', markAsAdded);
    updateMirrorReferencesForEntry({
      data,
      listElements: listElementsOf(data, listId),
      updatedListEntry: entry,
      markResourceAsUpdated,
    });
    // The new entry must already be in the tree here, since the evaluation reads the stored
    // entries. It may be postponed and joined with that of other changes.
    return evaluateSubentryPathsForList({ data, listId, markResourceAsUpdated, topLevelOrderWasAffected: true });
  }

  // Reads the stored version each time, so that several changes to one entry add up instead of
  // overwriting each other. An entry that is not found is skipped.
  const change = (data: StateTree, identifiers: EntryIdentifiers, make: (entry: Entry) => Entry, mark: MarkResourceAsUpdated) => {
    const entry = findEntry(data, identifiers.listId, identifiers.uuid);
    if (entry) _markListEntryAsUpdated(data, make(entry), 'CHANGED', mark);
  };

  /** Removes the entry from the children of its parent, if that is loaded. */
  function leaveParent(data: StateTree, entry: Entry, elementUuid: Uuid, mark: MarkResourceAsUpdated) {
    // Parents are ordered from the root down, so the last one is the direct parent: with parents
    // [A, B], only B loses the child. The entry's own list of parents is left as it is.
    const uuid = entry[treeKeysOf({ uuid: elementUuid }).parents]?.at(-1);
    if (uuid) change(data, { listId: entry.listId, uuid }, (parent) => withoutReference(parent, elementUuid, entry.uuid), mark);
  }

  function optimisticallyDeprecateListEntry({
    data,
    listId,
    listEntryUuid,
    deprecatedAt = new Date().toISOString(),
    removeEntriesFromReferences = false,
    isMoved = false,
    markResourceAsUpdated,
  }: {
    data: StateTree;
    listId: number;
    listEntryUuid: Uuid;
    deprecatedAt?: string;
    removeEntriesFromReferences?: boolean;
    isMoved?: boolean;
    markResourceAsUpdated: MarkResourceAsUpdated;
  }): StateTree {
    const held = findEntry(data, listId, listEntryUuid);
    if (!held) return data;
    // an entry that was archived with its parent stays below it, and is restored with it
    if (held.deprecated_at) return _markListEntryAsUpdated(data, held, 'REMOVED', markResourceAsUpdated);
    const removal = { deprecated_at: deprecatedAt, deprecated_by: CURRENT_USER.get(data, {})?.id };
    // The isMoved flag goes to this entry alone, whereas its descendants receive just the removal.
    // The key is left out if false, so a stored value is not overwritten.
    const changes: Values = { ...removal, ...(isMoved && { isMoved }) };

    // find the trees first, because the code below removes the parents
    const trees = getElementsOfCategory(data, listId, 'Subentries');
    // Holds one list of descendants per tree, in the order of the trees, so the loop below can
    // look them up by index.
    const below = trees.map((subentriesElement) =>
      getAllChildrenOfListEntry({
        parentEntry: held,
        subentriesElement,
        findListEntry(uuid) {
          const entry = findEntry(data, listId, uuid);
          // Descendants that are already archived are skipped together with their branches, so
          // they keep their own archiving date and user.
          return entry?.deprecated_at ? undefined : entry;
        },
      }),
    );

    // Either the references are cut on both sides, or they stay and the referenced entries only
    // get a renewed record of this entry.
    if (removeEntriesFromReferences) {
      for (const referenceElement of getElementsOfCategory(data, listId, 'References')) {
        const key = entryValueKey(referenceElement, 'references');
        const removedReferences: Uuid[] = held[key] ?? [];
        if (!removedReferences.length) continue;
        // The emptied fields are collected here and stored with the entry at the end; held keeps
        // the former values until then.
        Object.assign(changes, { [key]: [], [`${key}_sort`]: [] });
        removeEntryFromMirrorReferences({ data, listEntryUuid, referenceElement, removedReferences, markResourceAsUpdated });
      }
    } else {
      updateMirrorReferencesForEntry({
        data,
        listElements: listElementsOf(data, listId),
        updatedListEntry: { ...held, ...changes },
        markResourceAsUpdated,
      });
    }

    for (const [index, element] of trees.entries()) {
      leaveParent(data, held, element.uuid, markResourceAsUpdated);
      for (const { uuid } of below[index]) {
        change(data, { listId, uuid }, (entry) => ({ ...entry, ...removal }), markResourceAsUpdated);
      }
    }
    // Starts from the stored version, because the steps above may have changed this very entry,
    // for example if it references itself. Spreading held instead would undo that.
    _markListEntryAsUpdated(data, { ...(findEntry(data, listId, listEntryUuid) ?? held), ...changes }, 'REMOVED', markResourceAsUpdated);
    for (const listElement of trees) {
      // Uses the version from before the removal. With parents [A] the order at the top level
      // stays the same; with none, the entry leaves a gap there.
      const topLevelOrderWasAffected = !held[treeKeysOf(listElement).parents]?.length;
      evaluateSubentryPathsForElement({ data, listElement, markResourceAsUpdated, topLevelOrderWasAffected });
    }
    return data;
  }

  function optimisticallyRestoreListEntry({
    data,
    listId,
    listEntryUuid,
    markResourceAsUpdated,
  }: {
    data: StateTree;
    listId: number;
    listEntryUuid: Uuid;
    markResourceAsUpdated: MarkResourceAsUpdated;
  }): StateTree {
    const held = findEntry(data, listId, listEntryUuid);
    // An entry that is unknown or not archived is left alone, so restoring twice changes nothing.
    if (!held?.deprecated_at) return data;
    const restored = { ...held, deprecated_at: null, isMoved: false };
    // Stored before the steps below, which look up entries in the tree.
    _markListEntryAsUpdated(data, restored, 'ADDED', markResourceAsUpdated);
    // Without an old version, references are only added or renewed. If they were emptied during
    // archiving, there is nothing to add back.
    updateMirrorReferencesForEntry({
      data,
      listElements: listElementsOf(data, listId),
      updatedListEntry: restored,
      markResourceAsUpdated,
    });

    for (const listElement of getElementsOfCategory(data, listId, 'Subentries')) {
      // An entry that was archived along with its parent is still among that parent's children, so
      // it has to be detached when it is restored by itself.
      leaveParent(data, restored, listElement.uuid, markResourceAsUpdated);
      const below = getAllChildrenOfListEntry({
        parentEntry: restored,
        subentriesElement: listElement,
        // Archived entries must be found here, unlike during archiving, because the descendants to
        // restore are archived too. One that was archived separately beforehand has left its
        // parent's children, so it is not reached: if A was archived out of [A, B], restoring the
        // parent brings back only B.
        findListEntry: (uuid) => findEntry(data, listId, uuid),
      });
      for (const { uuid } of below) {
        change(data, { listId, uuid }, (entry) => ({ ...entry, deprecated_at: null }), markResourceAsUpdated);
      }
      // With parents [A], the paths are evaluated immediately and the top level counts as
      // unaffected. Without parents, the top level is renumbered and the evaluation may wait.
      const wasBelow = Boolean(held[treeKeysOf(listElement).parents]?.length);
      // An entry that was below another one keeps its path until the response arrives, so this step must not be merged with others.
      evaluateSubentryPathsForElement({
        data,
        listElement,
        markResourceAsUpdated,
        topLevelOrderWasAffected: !wasBelow,
        atOnce: wasBelow,
      });
    }
    return data;
  }

  return {
    makeNewEntry,
    optimisticallyCreateListEntry,
    optimisticallyDeprecateListEntry,
    optimisticallyRestoreListEntry,
  };
}
