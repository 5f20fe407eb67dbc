import { isEmpty } from 'lodash-es';
import type { SdkEvent, SdkPort } from '../types';
import { makeFollowedLists } from './followedLists';

/**
 * A new first entry renumbers the whole tree. Pages that show a tree hold all its entries: they get only the new
 * paths, since copying 10,000 entries into a page takes longer than all else.
 */
export function makeFollowedTrees() {
  const { follow, isFollowedBy } = makeFollowedLists();

  /** Returns the version of an event for each page; undefined if the page knows it already. */
  function abridge(event: SdkEvent): (port: SdkPort) => SdkEvent | undefined {
    if (event.name !== 'resourceChanged') return () => event;
    const { identifiers, changes } = event;
    if (!changes?.renumbered) return () => event;
    const toFollowers = isEmpty(changes.renumbered.paths) ? undefined : { ...event, changes: { ...changes, changed: undefined } };
    const toOthers = { ...event, changes: { ...changes, renumbered: undefined } };
    return (port) => (isFollowedBy(port, identifiers.listId ?? 0) ? toFollowers : toOthers);
  }
  return { followTree: follow, abridge };
}
