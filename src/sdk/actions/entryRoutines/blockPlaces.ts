import { sortBy } from 'lodash-es';
import type { ListElement, Uuid } from '../../../shared/records';
import { findByResourceTag } from '../../../shared/utils/tasks';
import type { StateTree, UndoAction } from '../../types';
import type { Entry } from './derivedKeys';
import { treeKeysOf } from './subentryPaths';

interface Readers {
  findEntry(data: StateTree, listId: number, uuid: Uuid): Entry | undefined;
  listElementsOf(data: StateTree, listId: number): readonly ListElement[];
}

/**
 * A restored entry comes back at the top of its tree, which in a notebook would turn a block into a page. So the undo of a removal
 * is followed by the moves that put the blocks back where they stand now.
 */
export function movesBackIntoPages(
  { findEntry, listElementsOf }: Readers,
  data: StateTree,
  listId: number,
  uuids: readonly Uuid[],
): Pick<UndoAction, 'followUps'> {
  const tree = findByResourceTag(listElementsOf(data, listId), { appType: 'quillory', tag: 'subpages' });
  if (!tree) return {};
  const keys = treeKeysOf(tree);
  const removed = new Set(uuids);
  const places = uuids.flatMap((uuid) => {
    const parents: Uuid[] = findEntry(data, listId, uuid)?.[keys.parents] ?? [];
    const parentUuid = parents.at(-1);
    // one that goes with an ancestor comes back with it
    if (!parentUuid || parents.some((ancestor) => removed.has(ancestor))) return [];
    const siblings: Uuid[] = findEntry(data, listId, parentUuid)?.[keys.children] ?? [];
    const index = siblings.indexOf(uuid);
    return { uuid, index, beforeAnchorAllId: siblings[index - 1] ?? parentUuid, targetDepth: parents.length };
  });
  // A block may be the anchor of the next one.
  const followUps = sortBy(places, 'index').map(({ uuid, beforeAnchorAllId, targetDepth }) => ({
    action: 'UPDATE_PATH_OF_LIST_ENTRY',
    identifiers: { listId, uuid },
    payload: { beforeAnchorAllId, targetDepth, elementAllId: tree.uuid, connected: true },
  }));
  return followUps.length > 0 ? { followUps } : {};
}
