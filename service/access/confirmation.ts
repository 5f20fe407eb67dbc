import { deleteUser, endKeys, hasConfirmedEmail, primaryEmailOf } from '../auth/accounts';
import { forgetTwoFactor } from '../auth/twoFactor';
import { accesses, emails, type StoredEmail, type StoredUser, users } from '../db/tables';
import { found } from '../http/errors';
import { syncMe } from '../http/pushes';
import { changeRole, handOverMemberships } from './organizations';
import { handOverAccesses } from './sharing';

/**
 * Marks an e-mail address as confirmed by its user. The user takes over what was shared with a person invited under it. Any other
 * account that claimed the address loses it.
 */
export function confirmEmail({ id, email, userId }: StoredEmail): void {
  emails.update(id, { isVerified: true });
  for (const rival of emails.where({ email })) {
    if (rival.userId === userId) continue;
    const other = found(users.get(rival.userId));
    if (other.registered_at) {
      emails.remove(rival.id);
      const next = rival.isPrimary && emails.first({ userId: other.id });
      if (next) emails.update(next.id, { isPrimary: true });
      syncMe(other.id);
    } else {
      handOverMemberships(other, userId);
      handOverAccesses(other.id, userId);
      deleteUser(other);
    }
  }
}

/**
 * Secures an account whose e-mail address was proven only by opening a mailed link. Until then, anybody can have signed up with the
 * address and kept ways into the account. This removes them.
 */
export function settleOwner(user: StoredUser): void {
  const primary = primaryEmailOf(user.id);
  if (!primary || hasConfirmedEmail(user.id)) return;
  endKeys(user.id);
  for (const { id } of emails.where({ userId: user.id })) if (id !== primary.id) emails.remove(id);
  users.update(user.id, { providers: [] });
  forgetTwoFactor(user.id);
  const roles = accesses.where({ organizationId: user.organizationId });
  // administrators reach everything in an organization
  if (roles.some(({ userId, roleId }) => userId === user.id && roleId === 'organizationOwner')) {
    for (const role of roles) if (role.roleId === 'organizationAdmin') changeRole(role, 'organizationUser');
  }
  confirmEmail(primary);
}
