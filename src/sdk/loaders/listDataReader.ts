import type { CurrentUser, ElementCategory, ListElement, Uuid } from '../../shared/records';
import { typed, validateParameters } from '../../shared/utils/validateParameters';
import type { ListData } from '../../shared/utils/views/listData';
import { entriesById } from '../runtime/state/entryIndex';
import type { LoaderTools } from '../types';

const needed = {
  listElementsByUuid: typed<Record<Uuid, ListElement>>('object'),
  elementcategories: typed<readonly ElementCategory[]>('array'),
  currentUser: typed<CurrentUser | null>('object', 'null'),
} as const;

/** The results for each set of entries. They are garbage-collected together with the entries. */
const caches = new WeakMap<object, { dependencies: unknown[]; cache: Map<string, unknown> }>();

function cacheFor(listEntries: object, context: object): Map<string, unknown> {
  // filters such as "today" also depend on the time
  const dependencies = [...Object.values(context), Math.floor(Date.now() / 60_000)];
  const known = caches.get(listEntries);
  if (known?.dependencies.every((value, index) => value === dependencies[index])) return known.cache;
  const cache = new Map<string, unknown>();
  caches.set(listEntries, { dependencies, cache });
  return cache;
}

/**
 * Reads the data for queries on the entries of a list, as the user sees it: including changes that are still queued. The server
 * handles the same queries with the same functions, from its database.
 */
export function makeListDataReader({
  inMemoryDb,
  optimisticState,
  resourceHandlers,
}: Pick<LoaderTools, 'inMemoryDb' | 'optimisticState' | 'resourceHandlers'>) {
  /** Returns everything except the entries. Throws if the fields are not loaded, because nothing can be filtered or sorted without them. */
  function readContext(listId: number): Omit<ListData, 'listEntries'> {
    const data = optimisticState.getData();
    const context = validateParameters(
      {
        listElementsByUuid: resourceHandlers.LIST_ELEMENTS.get(data, { listId }) as Record<Uuid, ListElement>,
        elementcategories: resourceHandlers.ELEMENTCATEGORIES.get(data, {}) as ElementCategory[],
        currentUser: resourceHandlers.CURRENT_USER.get(data, {}) as CurrentUser | null,
      },
      needed,
    );
    return { ...context, userTagAssignments: resourceHandlers.USER_TAG_ASSIGNMENTS.get(data, {}) };
  }

  return {
    readContext,
    async readListData(listId: number): Promise<ListData> {
      await inMemoryDb.ensureListStateIsLoaded({ listId });
      const context = readContext(listId);
      const listEntries = entriesById(optimisticState.getData(), listId);
      return { ...context, listEntries, cache: cacheFor(listEntries, context) };
    },
  };
}
