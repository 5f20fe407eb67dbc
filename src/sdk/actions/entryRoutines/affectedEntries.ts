import type { FilterTree, ListEntry, Uuid } from '../../../shared/records';
import { filterListEntries } from '../../../shared/utils/filters/filterEntries';
import { isFilterEmpty } from '../../../shared/utils/filters/filterTrees';
import type { StateTree, UndoAction } from '../../types';
import type { FamilyTools } from '../actionHandler';
import type { Entry } from './derivedKeys';
import type { StoredEntries } from './storedEntries';
import type { SubentryPaths } from './subentryPaths';

/** Above this number, every change of the queue would block the client. */
export const MOST_REMOVED_AT_ONCE = 1000;

/** An undo that removes more entries than can be shown at once lasts until the server has responded. */
export const waitIfMany = ({ length }: readonly unknown[]): Pick<UndoAction, 'waitForServerResponse'> =>
  length > MOST_REMOVED_AT_ONCE ? { waitForServerResponse: 'whileOnline' } : {};

interface Selection {
  data: StateTree;
  listId: number;
  listEntryUuids: readonly Uuid[];
  filter?: FilterTree | null;
  /** Selects all entries except the listed ones. */
  invert?: boolean;
}

/** Finds the entries that a bulk change affects: the listed ones, or those that match a filter. */
export function makeAffectedEntries({
  resourceHandlers: { LIST_ELEMENTS, ELEMENTCATEGORIES, CURRENT_USER, USER_TAG_ASSIGNMENTS },
  isListAvailableOffline,
  entriesOf,
  findEntry,
  completeSubentryPaths,
}: FamilyTools & StoredEntries & SubentryPaths) {
  const isListed = ({ filter, invert }: Selection) => invert !== true && isFilterEmpty(filter);

  return {
    /** Returns null if only the server knows them. */
    getAffectedListEntryUuids({
      preFilterListEntries = (entries) => entries,
      ...selection
    }: Selection & { preFilterListEntries?: (entries: Entry[]) => Entry[] }): Uuid[] | null {
      const { data, listId, listEntryUuids, filter = null, invert } = selection;
      if (isListed(selection)) return [...listEntryUuids];
      if (!isListAvailableOffline(data, { id: listId })) return null;

      // the filter may depend on the position in the tree
      completeSubentryPaths(data, listId);
      const matching = filterListEntries({
        listEntries: preFilterListEntries(Object.values(entriesOf(data, listId))) as ListEntry[],
        filter,
        listElementsByUuid: LIST_ELEMENTS.get(data, { listId }) ?? {},
        elementcategories: ELEMENTCATEGORIES.get(data, {}) ?? [],
        currentUser: CURRENT_USER.get(data, {}) ?? null,
        userTagAssignments: USER_TAG_ASSIGNMENTS.get(data, {}),
      });
      const listed = new Set(listEntryUuids);
      return matching.map(({ uuid }) => uuid).filter((uuid) => listed.has(uuid) !== (invert === true));
    },

    areAffectedListEntriesCached(selection: Selection): boolean {
      const { data, listId, listEntryUuids } = selection;
      if (!isListed(selection)) return isListAvailableOffline(data, { id: listId });
      return listEntryUuids.some((uuid) => findEntry(data, listId, uuid));
    },
  };
}
