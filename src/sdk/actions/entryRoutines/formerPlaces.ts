import { sortBy } from 'lodash-es';
import type { ListElement, Uuid } from '../../../shared/records';
import { findByResourceTag } from '../../../shared/utils/entries/tasks';
import type { StateTree, UndoAction } from '../../types';
import type { Entry } from './derivedKeys';
import { treeKeysOf } from './subentryPaths';

interface Readers {
  findEntry(data: StateTree, listId: number, uuid: Uuid): Entry | undefined;
  getElementsOfCategory(data: StateTree, listId: number, name: 'Subentries'): readonly ListElement[];
}

/**
 * Each move iterates over the whole list. If more entries were removed, only the blocks of a notebook are moved back, because they
 * would become pages at the top level.
 */
const MOST_MOVES = 100;

/** The server remembers what an action has changed, for example the references of the entries that it has archived. */
export const undoOnServer = (listId: number): UndoAction => ({ action: 'UNDO_LIST_ENTRIES_STEP', identifiers: { listId }, payload: {} });

/** Restored entries are placed at the top level of their trees. So the undo of a removal also moves them back below their parents. */
export function movesBackBelowParents(
  { findEntry, getElementsOfCategory }: Readers,
  data: StateTree,
  listId: number,
  uuids: readonly Uuid[],
): Pick<UndoAction, 'followUps'> {
  const removed = new Set(uuids);
  const followUps = getElementsOfCategory(data, listId, 'Subentries').flatMap((tree) => {
    const keys = treeKeysOf(tree);
    const places = uuids.flatMap((uuid) => {
      const entry = findEntry(data, listId, uuid);
      const parents: Uuid[] = entry?.[keys.parents] ?? [];
      const parentUuid = parents.at(-1);
      // an entry that was removed with an ancestor is restored with it
      if (!parentUuid || parents.some((ancestor) => removed.has(ancestor))) return [];
      const siblings: Uuid[] = findEntry(data, listId, parentUuid)?.[keys.children] ?? [];
      const index = siblings.indexOf(uuid);
      const connected = entry?.[keys.connected] !== false;
      return { uuid, index, beforeAnchorAllId: siblings[index - 1] ?? parentUuid, targetDepth: parents.length, connected };
    });
    if (places.length > MOST_MOVES && !findByResourceTag([tree], { appType: 'quillory', tag: 'subpages' })) return [];
    // An entry may be the anchor of the next one, so keep their order.
    return sortBy(places, 'index').map(({ uuid, index: _index, ...place }) => ({
      action: 'UPDATE_PATH_OF_LIST_ENTRY',
      identifiers: { listId, uuid },
      payload: { ...place, elementAllId: tree.uuid },
      // the redo removes the entry again, wherever it is
      needsNoUndo: true,
    }));
  });
  return followUps.length > 0 ? { followUps } : {};
}
