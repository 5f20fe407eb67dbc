import { deleteUser } from '../auth/accounts';
import { emails, type StoredEmail, users } from '../db/tables';
import { found } from '../http/errors';
import { syncMe } from '../http/pushes';
import { handOverMemberships } from './organizations';
import { handOverAccesses } from './sharing';

/**
 * Marks an address as its user's own. What was shared with a person invited under it goes to that user, and any other account
 * that claimed it loses it.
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
