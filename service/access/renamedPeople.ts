import type { Stamp, User } from '../../src/shared/records';
import { toUser } from '../auth/people';
import { now } from '../db/database';
import { type StoredUser, users } from '../db/tables';
import { syncPeople } from '../http/pushes';
import { collaboratorIdsOf } from './rights';

/**
 * Clients store the names and pictures of people in entries and activities, which do not change with them. So they load the people whose
 * `profile_updated_at` is newer than the last one that they know.
 */

const shownKeys = ['fullname', 'username', 'initials', 'description', 'imageLink', 'isImagePreferred', 'coverImageId'] as const;

/** Changes a user. If others can see the change, their clients are notified. */
export function changePerson(user: StoredUser, changes: Partial<StoredUser>): StoredUser {
  if (!shownKeys.some((key) => key in changes && changes[key] !== user[key])) return users.update(user.id, changes);
  syncPeople([...collaboratorIdsOf(user.id)]);
  return users.update(user.id, { ...changes, profile_updated_at: now() });
}

export const newestRenaming = (): Stamp | null => users.value<Stamp | null>('max("profile_updated_at")', 'true');

/** Returns the caller's collaborators that have changed since then, and all deleted people, of whom nothing is left to reveal. */
export function renamedSince(userId: number, since: Stamp): User[] {
  const known = collaboratorIdsOf(userId);
  const changed = users.select('"profile_updated_at" > ?', since);
  return changed.filter(({ id, deprecated_at }) => deprecated_at || known.has(id)).map((user) => toUser(user));
}
