import { deleteUser, devices, endKeys, givePrivateOrganization, hasConfirmedEmail, isOwnSession, lostClaims } from '../auth/accounts';
import { hasSignedUpHere } from '../auth/signUpCookie';
import { forgetTwoFactor } from '../auth/twoFactor';
import { stopAutomationsOfMoved } from '../automations/movedLists';
import { automations } from '../automations/store';
import { accesses, emails, lists, type StoredEmail, type StoredUser, users, workspaces } from '../db/tables';
import { managedPersonJoined } from '../events';
import { caller } from '../http/caller';
import { found } from '../http/errors';
import { syncMe } from '../http/pushes';
import { changeList } from '../lists/lists';
import { webhooks } from '../lists/webhooks';
import { memberIdsOfOrganization } from './groups';
import { handOverMemberships, isManaged, removeMember } from './organizations';
import { announcePerson } from './renamedPeople';
import { handOverAccesses, revokeAccess } from './sharing';
import { endAccess, updateAccess } from './store';
import { moveListsOfOthers } from './succession';

/** Finds the address to which a link was mailed. The link may be one of several, and another one may have been used. */
export const findMailedAddress = (emailAllId: string) =>
  emails.find(emailAllId) ?? emails.get(lostClaims.first({ shortId: emailAllId })?.emailId);

/**
 * Finds the account for which the reader of a mail confirms its address. Several accounts may claim it, and the link may have been
 * mailed for another one. The link proves only that the address is the reader's: the account is the one that is signed in, else the
 * one that has signed up in this browser.
 */
export function findClaimOfReader(email: string): StoredEmail | undefined {
  const claims = emails.where({ email }).filter(({ userId }) => users.get(userId)?.registered_at);
  const { user } = caller();
  if (user) return isOwnSession() ? claims.find(({ userId }) => userId === user.id) : undefined;
  return claims.find(({ userId, isPrimary }) => isPrimary && !hasConfirmedEmail(userId) && hasSignedUpHere(userId));
}

/**
 * Marks an e-mail address as confirmed by its user. The user takes over what was shared with a person invited under it. Any other
 * account that claimed the address loses it.
 */
export function confirmEmail({ id, email, userId }: StoredEmail): void {
  emails.update(id, { isVerified: true });
  for (const rival of emails.where({ email })) {
    if (rival.userId === userId) continue;
    lostClaims.insert({ shortId: rival.shortId, userId: rival.userId, emailId: id });
    const other = found(users.get(rival.userId));
    if (other.registered_at) {
      emails.remove(rival.id);
      const next = rival.isPrimary && emails.first({ userId: other.id });
      if (next) emails.update(next.id, { isPrimary: true });
      if (rival.isPrimary) announcePerson(other);
      syncMe(other.id);
    } else {
      handOverMemberships(other, userId);
      handOverAccesses(other.id, userId);
      if (isManaged(other)) managedPersonJoined.emit(other.organizationId!, userId);
      deleteUser(other);
      users.update(other.id, { successorId: userId });
    }
  }
}

/**
 * Secures an account whose password was replaced through a mail to an address that the account had not confirmed. Somebody else may have
 * signed up with the address. This removes every way into the account and its data except the new password.
 */
export function settleOwner(user: StoredUser, mailed: StoredEmail): void {
  if (mailed.isVerified) return;
  endKeys(user.id);
  for (const { id } of emails.where({ userId: user.id })) if (id !== mailed.id) emails.remove(id);
  emails.update(mailed.id, { isPrimary: true });
  for (const { id } of devices.where({ userId: user.id })) devices.remove(id);
  users.update(user.id, { providers: [] });
  forgetTwoFactor(user.id);
  leaveOwnOrganization(user);
  confirmEmail(mailed);
}

/**
 * Single sign-on, provisioning and administrators give access to a whole organization. So the user gets a new one, with the workspaces of
 * the former one. If that has other members, the user still owns it.
 */
function leaveOwnOrganization(user: StoredUser): void {
  const own = accesses.first({ userId: user.id, organizationId: user.organizationId });
  if (own?.roleId !== 'organizationOwner') return;
  const formerId = own.organizationId!;
  const { organizationId } = givePrivateOrganization(user);
  if (memberIdsOfOrganization(formerId).size === 1) {
    updateAccess(own, { roleId: 'organizationUser' });
    removeMember(formerId, user.id);
  }
  // they act with the user's rights, so the user decides whether they go on
  for (const { id, ownerId } of automations.where({ organizationId: formerId })) {
    if (ownerId === user.id) automations.update(id, { organizationId: organizationId!, active: false });
  }

  const owned = accesses.where({ userId: user.id }).flatMap(({ roleId, workspaceId }) => (roleId === 'workspaceOwner' ? workspaceId! : []));
  for (const workspace of workspaces.where({ id: owned, organizationId: formerId })) {
    moveListsOfOthers(workspace, user.id);
    workspaces.update(workspace.id, { organizationId });
    stopAutomationsOfMoved({ workspaceId: workspace.id });
    const moved = lists.where({ workspaceId: workspace.id });
    for (const access of [...accesses.where({ workspaceId: workspace.id }), ...accesses.where({ listId: moved.map(({ id }) => id) })]) {
      if (access.userId === user.id) continue;
      // only lists of people without a working account still have another owner here
      if (access.roleId === 'listOwner') endAccess(access, { userId: user.id });
      else revokeAccess(access);
    }
    for (const list of moved) {
      for (const { id } of webhooks.where({ listId: list.id })) webhooks.remove(id);
      // their URLs and addresses work without signing in
      if (list.settings?.iCalLink || list.settings?.emails) changeList(list, { settings: { iCalLink: null, emails: null } });
    }
  }
}
