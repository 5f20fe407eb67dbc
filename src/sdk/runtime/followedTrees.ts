import { isEmpty } from 'lodash-es';
import type { SdkEvent, SdkPort } from '../types';
import { makeFollowedLists } from './followedLists';

/**
 * A new first entry renumbers the whole tree. Pages that show a tree have loaded all its entries, so they only receive the new paths.
 * Copying 10,000 entries to a page would take longer than everything else.
 */
export function makeFollowedTrees() {
  const { follow, isFollowedBy } = makeFollowedLists();

  /** Returns a function that reduces an event to the part that a page needs. It returns undefined if the page already has the data. */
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
