import { table } from '../db/database';
import { type StoredUser, users } from '../db/tables';
import { caller } from '../http/caller';
import { failure, found } from '../http/errors';
import { collaboratorIdsOf } from './rights';

/**
 * Ids of people are easy to guess, and whoever names somebody learns the address. So only those can be named with whom the caller
 * shares something, and strangers whose whole address the caller has searched for.
 */
const acquaintances = table<{ id: number; userId: number; knownId: number }>('acquaintances', { columns: ['userId', 'knownId'] });

/** The caller knew the person's whole address. */
export function rememberPerson(knownId: number): void {
  const userId = caller().user!.id;
  if (!acquaintances.first({ userId, knownId })) acquaintances.insert({ userId, knownId });
}

export const isAcquainted = (user: StoredUser, personId: number): boolean =>
  user.id === personId ||
  user.isSuperAdmin ||
  acquaintances.first({ userId: user.id, knownId: personId }) !== undefined ||
  collaboratorIdsOf(user.id).has(personId);

/** The person of that id, uuid or short id, if the caller may name them. */
export function findPerson(allId: number | string): StoredUser {
  const person = found(users.find(allId));
  const { user } = caller();
  if (!user || !isAcquainted(user, person.id) || person.deprecated_at) throw failure('NOT_FOUND');
  return person;
}
