import { union } from 'lodash-es';
import type { TagAssignment } from '../../src/shared/records';
import { pushToUser } from '../http/pushes';
import { isVisibleTo } from './responses';
import type { StoredEntry } from './store';
import { tagAssignments } from './tags';

type Place = Pick<TagAssignment, 'userId' | 'listId' | 'listEntryId'>;

/** Changes the tags of an entry. All tags that a user has given to an entry are stored in one record. */
export function assignTags(place: Place, change: (tagIds: readonly number[]) => number[]): TagAssignment {
  const known = tagAssignments.first(place);
  const tagIds = change(known?.tagIds ?? []);
  const assignment = known ? tagAssignments.update(known.id, { tagIds }) : tagAssignments.insert({ ...place, tagIds });
  pushToUser(place.userId, 'tagAssignments', 'update', [assignment]);
  return assignment;
}

/** Lets the stars and other tags of an entry go along to the list that it has moved to, for all who can open it there. */
export function moveTags(entry: StoredEntry, moved: StoredEntry): void {
  for (const { userId, tagIds } of tagAssignments.where({ listId: entry.listId, listEntryId: entry.id })) {
    if (!tagIds.length || !isVisibleTo(userId, moved)) continue;
    assignTags({ userId, listId: entry.listId, listEntryId: entry.id }, () => []);
    assignTags({ userId, listId: moved.listId, listEntryId: moved.id }, (held) => union(held, tagIds));
  }
}
