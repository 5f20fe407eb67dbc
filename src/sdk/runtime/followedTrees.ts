import { isEmpty } from 'lodash-es';
import type { FollowTree, SdkEvent, SdkPort } from '../types';

/**
 * A new first entry renumbers the whole tree. Pages that show a tree hold all its entries: they get only the new
 * paths, since copying 10,000 entries into a page takes longer than all else.
 */
export function makeFollowedTrees() {
  /** One list as often as views of the page follow it. */
  const followed = new WeakMap<SdkPort, readonly number[]>();

  const followTree: FollowTree = (port, { listId, isOver }) => {
    const listIds = followed.get(port) ?? [];
    const index = listIds.indexOf(listId);
    followed.set(port, isOver ? listIds.filter((_id, position) => position !== index) : [...listIds, listId]);
  };

  /** What each page is told of an event; undefined where it knows that already. */
  function abridge(event: SdkEvent): (port: SdkPort) => SdkEvent | undefined {
    const { identifiers, changes } = event;
    if (!changes?.renumbered) return () => event;
    const toFollowers = isEmpty(changes.renumbered.paths) ? undefined : { ...event, changes: { ...changes, changed: undefined } };
    const toOthers = { ...event, changes: { ...changes, renumbered: undefined } };
    return (port) => (followed.get(port)?.includes(identifiers.listId) ? toFollowers : toOthers);
  }
  return { followTree, abridge };
}
