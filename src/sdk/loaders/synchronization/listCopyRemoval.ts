import { activityTypes } from '../../../shared/constants/activities';
import { now } from '../../../shared/utils/now';
import type { HeldKind, IdentifiersOf, SynchronizationTools } from '../../types';
import { freshRecord, type ListRecords } from './records';

/** The kinds of collections that belong to a list. */
export type OfList =
  | 'LIST_ENTRIES'
  | 'LIST_ELEMENTS'
  | 'VIEWS'
  | 'ACTIVITIES'
  | 'LIST_FILTERS'
  | 'RECURRENCE_RULES'
  | 'CATEGORY_SORT_ORDERS_PER_LIST'
  | 'ACCESSES_PER_LIST';

/** The data downloaded for a list in addition to its elements. */
const COPIED: OfList[] = [
  'LIST_ENTRIES',
  'CATEGORY_SORT_ORDERS_PER_LIST',
  'ACTIVITIES',
  'VIEWS',
  'LIST_FILTERS',
  'ACCESSES_PER_LIST',
  'RECURRENCE_RULES',
];
/** The kinds of data that a page can change while it shows the list. */
const SHOWN: OfList[] = ['LIST_ENTRIES', 'VIEWS'];

const forced = { forcePersist: true };
const { FILTER } = activityTypes;

type Dependencies = Pick<SynchronizationTools, 'inMemoryDb' | 'resourceHandlers'> & { records: ListRecords };

/** Removes the offline copy of a list, with or without the list itself. */
export function makeListCopyRemoval({ inMemoryDb, resourceHandlers, records }: Dependencies) {
  const held = <Name extends HeldKind>(kind: Name, identifiers: IdentifiersOf<Name>) =>
    resourceHandlers[kind].get(inMemoryDb.getData(), identifiers);

  /**
   * Deletes the downloaded data. The record is reset first, so that an interrupted deletion starts again and an empty list is not
   * mistaken for a complete one. With `leavesLoaded` the data stays in memory for the pages, because an undo needs the former values.
   */
  async function clearSynchronizedListData(listId: number, { leavesLoaded = false } = {}) {
    const inUse = leavesLoaded ? SHOWN.filter((kind) => held(kind, { listId })) : [];
    // a pending read from the store would restore the data
    await inMemoryDb.ensureListStateIsLoaded({ listId });
    const record = records.get(listId);
    if (record) {
      const { syncId, activitiesFilter = FILTER.COMMENTS, wasCreatedAutomatically = false } = record;
      await records.replace(listId, () => ({
        ...freshRecord(),
        listId,
        activitiesFilter,
        wasCreatedAutomatically,
        ...(syncId !== undefined && { syncId }),
      }));
    }
    const loaded = inUse.map((kind) => [kind, held(kind, { listId })] as const);
    await Promise.all([
      ...COPIED.map((kind) => inMemoryDb.update(kind, { listId }, null, forced)),
      ...loaded.map(([kind, value]) => inMemoryDb.update(kind, { listId }, value ?? null)),
    ]);
  }

  async function deleteListSynchronization({ listId }: { listId: number }) {
    await clearSynchronizedListData(listId);
    await records.replace(listId, () => null);
  }

  async function deactivateListSynchronization({ listId }: { listId: number }) {
    await clearSynchronizedListData(listId, { leavesLoaded: true });
    await records.replace(listId, () => ({ listId, deactivated_at: now() }));
  }

  /** The list no longer exists, or this user has no access to it. */
  async function removeList(listId: number) {
    const list = held('LIST', { id: listId });
    await Promise.all([
      inMemoryDb.update('LIST', { id: listId }, null, forced),
      inMemoryDb.update('LIST_ELEMENTS', { listId }, null, forced),
      deleteListSynchronization({ listId }),
    ]);
    if (list) resourceHandlers.LIST.publish({ identifiers: { id: listId }, publishType: 'REMOVED', resource: list });
  }

  return { clearSynchronizedListData, deleteListSynchronization, deactivateListSynchronization, removeList };
}
