import type { FollowList, SdkPort } from '../types';

/** Which lists each page follows. One as often as views of the page do. */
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
