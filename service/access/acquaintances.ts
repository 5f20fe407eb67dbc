import { table } from '../db/database';
import { type StoredUser, users } from '../db/tables';
import { caller } from '../http/caller';
import { failure, found } from '../http/errors';
import { collaboratorIdsOf, may } from './rights';

/**
 * User ids are easy to guess, and naming a user reveals their e-mail address. So callers can name only people with whom they share
 * something, and strangers whose complete e-mail address they have searched for.
 */
const acquaintances = table<{ id: number; userId: number; knownId: number }>('acquaintances', { columns: ['userId', 'knownId'] });

/** Call this when the caller has entered the person's complete e-mail address. */
export function rememberPerson(knownId: number): void {
  const userId = caller().user!.id;
  if (!acquaintances.first({ userId, knownId })) acquaintances.insert({ userId, knownId });
}

/** Somebody who was removed from an organization shares nothing with its administrators any more, but it still manages the account. */
function isManagedBy(user: StoredUser, personId: number): boolean {
  const organizationId = users.get(personId)?.organizationId;
  return Boolean(organizationId && may({ userId: user.id }, 'createOrganizationAccesses', 'organization', organizationId));
}

export const isAcquainted = (user: StoredUser, personId: number): boolean =>
  user.id === personId ||
  user.isSuperAdmin ||
  acquaintances.first({ userId: user.id, knownId: personId }) !== undefined ||
  collaboratorIdsOf(user.id).has(personId) ||
  isManagedBy(user, personId);

/** The person of that id, uuid or short id, if the caller may name them. */
export function findPerson(allId: number | string): StoredUser {
  const person = found(users.find(allId));
  const { user } = caller();
  if (!user || !isAcquainted(user, person.id) || person.deprecated_at) throw failure('NOT_FOUND');
  return person;
}
