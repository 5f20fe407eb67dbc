import { omit } from 'lodash-es';
import type { RenamedPerson, Stamp } from '../../src/shared/records';
import { toUser } from '../auth/people';
import { now } from '../db/database';
import { lists, type StoredUser, users } from '../db/tables';
import { describedFailure } from '../http/errors';
import { syncPeople } from '../http/pushes';
import { userIdsOf } from './accesses';
import { accessesOf, collaboratorIdsOf, may } from './rights';

/**
 * Clients store the names and pictures of people in entries and activities, which do not change with them. So they load the people whose
 * `profile_updated_at` is newer than the last one that they know.
 */

const shownKeys = ['fullname', 'username', 'initials', 'description', 'imageLink', 'isImagePreferred', 'coverImageId'] as const;

/** Includes the lists of workspaces, whose members and the guests of one of these lists are no collaborators of each other. */
export function listIdsOf(userId: number): number[] {
  const held = accessesOf(userId);
  const around = lists.where({ workspaceId: held.flatMap(({ workspaceId }) => workspaceId ?? []) }).filter(({ visibility }) => visibility);
  return [...new Set([...held.flatMap(({ listId }) => listId ?? []), ...around.map(({ id }) => id)])];
}
const membersOf = (listIds: readonly number[]) => listIds.flatMap((listId) => userIdsOf({ listId }));

/** Returns everybody who sees the name of a user. */
const viewersOf = (userId: number) => new Set([...collaboratorIdsOf(userId), ...membersOf(listIdsOf(userId))]);

/** Call this after changing an e-mail address that others see, and before the accesses of a deleted user end. */
export function announcePerson({ id }: Pick<StoredUser, 'id'>): StoredUser {
  syncPeople([...viewersOf(id)]);
  return users.update(id, { profile_updated_at: now() });
}

/** Changes a user. If others can see the change, their clients are notified. */
export function changePerson(user: StoredUser, changes: Partial<StoredUser>): StoredUser {
  const holder = changes.username && users.first({ username: changes.username });
  if (holder && holder.id !== user.id) throw describedFailure('RESOURCE_ALREADY_EXISTS', 'ERRORS.USERNAME_TAKEN');
  const changed = users.update(user.id, changes);
  return shownKeys.some((key) => key in changes && changes[key] !== user[key]) ? announcePerson(user) : changed;
}

export const newestRenaming = (): Stamp | null => users.value<Stamp | null>('max("profile_updated_at")', 'true');

/**
 * Returns the people whom the user sees and who have changed since then, and all deleted people, whose accesses do not tell any more who
 * saw them. Only collaborators come with their e-mail addresses. Invited people who signed up with another account keep their names.
 */
export function renamedSince(userId: number, since: Stamp): RenamedPerson[] {
  const collaborators = collaboratorIdsOf(userId);
  const shown = listIdsOf(userId).filter((id) => may({ userId }, 'getListAccesses', 'list', id));
  const seen = new Set([...collaborators, ...membersOf(shown)]);
  const changed = users.select('"profile_updated_at" > ?', since);
  return changed
    .filter(({ id, deprecated_at, successorId }) => (deprecated_at ? !successorId : seen.has(id)))
    .map((user) => {
      const person = toUser(user, { withEmail: collaborators.has(user.id) });
      return user.deprecated_at ? omit(person, ['uuid', 'shortId', 'organizationId', 'registered_at']) : person;
    });
}
