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

/** Each move runs over the whole list. Of more entries, only the blocks of a notebook go back: at the top they would be pages. */
const MOST_MOVES = 100;

/**
 * A restored entry comes back at the top of its trees. So the undo of a removal is followed by the moves that put the entries back
 * below the parents that they have now.
 */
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
      // one that goes with an ancestor comes back with it
      if (!parentUuid || parents.some((ancestor) => removed.has(ancestor))) return [];
      const siblings: Uuid[] = findEntry(data, listId, parentUuid)?.[keys.children] ?? [];
      const index = siblings.indexOf(uuid);
      const connected = entry?.[keys.connected] !== false;
      return { uuid, index, beforeAnchorAllId: siblings[index - 1] ?? parentUuid, targetDepth: parents.length, connected };
    });
    if (places.length > MOST_MOVES && !findByResourceTag([tree], { appType: 'quillory', tag: 'subpages' })) return [];
    // An entry may be the anchor of the next one.
    return sortBy(places, 'index').map(({ uuid, index: _index, ...place }) => ({
      action: 'UPDATE_PATH_OF_LIST_ENTRY',
      identifiers: { listId, uuid },
      payload: { ...place, elementAllId: tree.uuid },
    }));
  });
  return followUps.length > 0 ? { followUps } : {};
}
