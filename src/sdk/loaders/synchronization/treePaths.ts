import { ELEMENT_CATEGORIES, type ListEntry, type Uuid } from '../../../shared/records';
import { evaluateSubentryPathsForElement } from '../../../shared/utils/entries/subentries';
import { seesAllEntries } from '../../seesAllEntries';
import type { HeldKind, IdentifiersOf, SynchronizationTools } from '../../types';

const subentries = ELEMENT_CATEGORIES.find(({ name }) => name === 'Subentries');
/** Milliseconds. */
const LONGEST_WAIT = 4000;

/** Keeps the paths of the entries in the trees of a list correct, while the user's own changes and those of others arrive. */
export function makeTreePaths({ inMemoryDb, optimisticState, resourceHandlers }: SynchronizationTools) {
  const held = <Name extends HeldKind>(kind: Name, identifiers: IdentifiersOf<Name>) =>
    resourceHandlers[kind].get(inMemoryDb.getData(), identifiers);

  const hasTree = (listId: number) =>
    Object.values(held('LIST_ELEMENTS', { listId }) ?? {}).some(({ elementcategory }) => elementcategory === subentries?.id);

  /**
   * Resolves once all entries that this user is adding to a tree are sent. Each new entry moves all others, so an earlier response
   * would be outdated immediately.
   */
  const whenNewEntriesAreSent = (listId: number) =>
    new Promise<void>((resolve) => {
      const check = () => {
        if (optimisticState.isSendingNewEntries(listId)) return;
        clearTimeout(timer);
        end();
        resolve();
      };
      const end = optimisticState.onQueueChange(check);
      const timer = setTimeout(() => {
        end();
        resolve();
      }, LONGEST_WAIT);
      check();
    });

  /**
   * A change by this user may have been computed with an entry that was already deleted, which leaves a gap in the paths. The server
   * does not send them again, because its own paths are correct.
   */
  async function renewPaths(listId: number) {
    if (!seesAllEntries(inMemoryDb.getData(), listId)) return;
    const moved = new Map<Uuid, ListEntry>();
    const trees = Object.values(held('LIST_ELEMENTS', { listId }) ?? {}).filter(
      ({ elementcategory, deprecated_at }) => elementcategory === subentries?.id && !deprecated_at,
    );
    for (const listElement of trees) {
      const entries: Record<Uuid, ListEntry> = { ...held('LIST_ENTRIES', { listId }), ...Object.fromEntries(moved) };
      evaluateSubentryPathsForElement<ListEntry>({
        listElement,
        listEntriesByUuid: entries,
        isPartOfTree: ({ deprecated_at }) => !deprecated_at,
        copyBeforeChange: (entry) => ({ ...entry }),
        markListEntryAsUpdated: (entry) => void moved.set(entry.uuid, entry),
        topLevelOrderWasAffected: true,
      });
    }
    const values = [...moved.values()];
    if (values.length === 0) return;
    await inMemoryDb.updateMultipleOf({ resource: 'LIST_ENTRY', values, forcePersist: true });
    resourceHandlers.LIST_ENTRIES.publish({ identifiers: { listId }, publishType: 'CHANGED', resource: values });
  }

  const closeGaps = (listId: number) =>
    renewPaths(listId).catch((error) => console.info('The paths of a tree could not be renewed.', listId, error));

  /** Lists that this user has changed since their paths were last compared with all entries. */
  const changedHere = new Set<number>();
  optimisticState.onQueueChange((queue) => {
    for (const { identifiers } of queue) if (identifiers.listId) changedHere.add(identifiers.listId);
  });

  /**
   * The response to a change by this user updates the paths of the stored entries. Changes by others may be missing among these. They
   * arrive with their own paths, but without those of the following entries, which have not changed on the server.
   */
  async function renewPathsAfterOwnChanges(listId: number) {
    if (!changedHere.has(listId) || !optimisticState.isQueueEmpty() || !inMemoryDb.areEntriesLoaded({ listId })) return;
    changedHere.delete(listId);
    await closeGaps(listId);
  }

  return { hasTree, whenNewEntriesAreSent, closeGaps, renewPathsAfterOwnChanges };
}
