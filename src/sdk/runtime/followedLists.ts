import type { FollowList, SdkPort } from '../types';

/** Keeps track of the lists that each page shows. Several views of a page can show the same list. */
export function makeFollowedLists() {
  const followed = new WeakMap<SdkPort, readonly (number | undefined)[]>();

  const follow: FollowList = (port, { listId, isOver }) => {
    const listIds = followed.get(port) ?? [];
    const index = listIds.indexOf(listId);
    followed.set(port, isOver ? listIds.filter((_id, position) => position !== index) : [...listIds, listId]);
  };
  const isFollowedBy = (port: SdkPort, listId: number) => Boolean(followed.get(port)?.some((id) => id === undefined || id === listId));
  return { follow, isFollowedBy };
}
