import { randomBytes } from 'node:crypto';
import { getDateDisplayString } from '../../src/shared/utils/dates/dates';
import { getTimezoneName } from '../../src/shared/utils/dates/timezones';
import { getLocalizedUserSettings } from '../../src/shared/utils/regionalSettings';
import { changePerson } from '../access/renamedPeople';
import { may } from '../access/rights';
import { addAccess, endAccess } from '../access/store';
import { sendMail } from '../activity/mails';
import { now, table } from '../db/database';
import {
  accesses,
  emails,
  groups,
  lists,
  organizations,
  type Session,
  type StoredAccess,
  type StoredEmail,
  type StoredOrganization,
  type StoredUser,
  sessions,
  users,
  userTags,
  workspaces,
} from '../db/tables';
import { accountDeleted, keysEnded } from '../events';
import { deleteFile, files, type StoredFile } from '../files/files';
import { caller, isOAuthClient, seenBy } from '../http/caller';
import { describedFailure, failure, found } from '../http/errors';
import { countTry, limitTries } from '../http/limits';
import { syncOrganization } from '../http/pushes';
import { callersLanguage, translate } from '../http/translate';
import { plainAppearance } from '../lists/appearance';
import { commonPasswords } from './commonPasswords';
import { hashPassword, hashToken, isPassword, isSigned, makeToken, seal, sign } from './secrets';
import { forgetTwoFactor } from './twoFactor';

/** Users, their e-mail addresses, passwords and sessions. Shared by the sign-in and profile routes. */

/** Phones that receive push notifications. */
export const devices = table<{ id: number; userId: number; deviceToken: string; operatingSystem: string }>('devices', {
  columns: ['userId', 'deviceToken'],
});

/** The e-mail records that accounts have lost, because another account has confirmed the address (`emailId`). */
export const lostClaims = table<{ id: number; shortId: string; userId?: number; emailId: number }>('lostClaims', {
  columns: ['shortId', 'userId'],
});

const address = /^[^\s@]+@[^\s@]+\.[^\s@]+$/;

export function normalizeEmail(text: string) {
  const email = text.trim().toLowerCase();
  if (email.length > 254 || !address.test(email)) throw describedFailure('API_VALIDATION_FAILED', 'ERRORS.INVALID_EMAIL');
  return email;
}

/**
 * An e-mail address has several records while accounts claim it without confirmation, or somebody has been invited under it.
 * `confirmEmail` decides which one stays.
 */
const recordsOf = (email: string) => emails.where({ email: email.trim().toLowerCase() });

/** For operators only. To share something with the user of an e-mail address, call `findRecipient`. */
export function findEmail(email: string) {
  const records = recordsOf(email);
  return records.find(({ isVerified }) => isVerified) ?? records.at(0);
}

/** Whether somebody has confirmed the e-mail address. An unconfirmed claim does not keep others from using it. */
export const isEmailTaken = (email: string) => recordsOf(email).some(({ isVerified }) => isVerified);

/**
 * Limits how many accounts can sign up with an e-mail address that nobody has confirmed. Otherwise anybody could slow down its owner's
 * sign-in, or push the owner's account out of those that are checked.
 */
const MOST_CLAIMS = 5;

/** Returns the account that has confirmed the e-mail address, else the accounts that claim it, newest first. */
function claimsTo(email: string) {
  const records = recordsOf(email).filter(({ userId }) => users.get(userId)?.registered_at);
  const confirmed = records.filter(({ isVerified }) => isVerified);
  return confirmed.length ? confirmed : records.slice(0, MOST_CLAIMS).reverse();
}

export const isClaimed = (email: string) => claimsTo(email).length > 0;
export const hasMostClaims = (email: string) => claimsTo(email).length >= MOST_CLAIMS;

export const primaryEmailOf = (userId: number) => emails.where({ userId }).find(({ isPrimary }) => isPrimary);
export const hasConfirmedEmail = (userId: number) => emails.where({ userId }).some(({ isVerified }) => isVerified);

/** Finds who receives what is shared with an e-mail address: the user who has confirmed it, or the person invited under it. */
export function findRecipient(email: string) {
  const records = recordsOf(email);
  return records.find(({ isVerified }) => isVerified) ?? records.find(({ userId }) => !users.get(userId)?.registered_at);
}

/**
 * Finds the account that keeps an organization from creating one for an e-mail address. Somebody who was only invited to lists or
 * workspaces gets the new account too, and decides by mail which one to use.
 */
export const findAccountOf = (email: string) =>
  recordsOf(email).find(({ isVerified, userId }) => {
    const user = found(users.get(userId));
    return isVerified || (!user.registered_at && organizationThatInvited(user));
  });

export function hashNewPassword(password: string) {
  if (password.length < 8 || !/\d/.test(password)) throw failure('PASSWORD_CHECK_FAILED');
  if (commonPasswords.has(password.toLowerCase())) throw failure('PASSWORD_BLACKLISTED');
  return hashPassword(password);
}

/** Whether the user has sent the request, not an OAuth client or an API key that acts for them. */
export const isOwnSession = () => !isOAuthClient() && caller().session !== null;

/** For sign-in settings, roles in organizations, and everything else that would outlast the user's consent. */
export function demandOwnSession() {
  if (!isOwnSession()) throw failure('FORBIDDEN', 'This takes a session of your own.');
}

/** If the server generated the user's password, the client's form sends an empty one. */
export function demandPassword(user: StoredUser, password: string) {
  if (user.isPasswordGenerated && password === '') return demandOwnSession();
  const forgetTries = limitTries(`password of ${user.id}`, 20, 10);
  if (!isPassword(password, user.passwordHash)) throw failure('PASSWORD_MISMATCH');
  forgetTries();
}

/** Starts a session and returns its token, which is not stored. */
export function openSession(session: Pick<Session, 'userId'> & Partial<Session>) {
  const { user, session: current } = caller();
  // otherwise the session would outlive the key
  if (user && !current) throw failure('FORBIDDEN', 'An API key cannot start a session.');
  if (users.get(session.userId)?.deactivated_at) throw failure('ACCOUNT_DEACTIVATED');
  const token = makeToken();
  // a session that an OAuth client starts for a user ends with the client's own access
  const { clientId, expires_at } = current ?? {};
  sessions.insert({ accessId: null, clientId, expires_at, ...session, hash: hashToken(token) });
  return token;
}

export function endSessions(userId: number) {
  for (const { id } of sessions.where({ userId })) sessions.remove(id);
}

/** Revokes all access without the password: sessions on all devices, OAuth clients and the API key. */
export function endKeys(userId: number) {
  users.update(userId, { apiKeyHash: null, sealedApiKey: null });
  endSessions(userId);
  keysEnded.emit(userId);
}

export function setPassword(userId: number, password: string) {
  users.update(userId, { passwordHash: hashNewPassword(password), isPasswordGenerated: false });
  endKeys(userId);
}

export const initialsOf = (name: string) => {
  const words = name.split(/\s+/).filter(Boolean);
  return [words[0], ...(words.length > 1 ? [words.at(-1)!] : [])].map((word) => [...word][0].toUpperCase()).join('');
};

function freeUsername(email: string) {
  const wanted = email.split('@')[0].replace(/[^\w.-]/g, '') || 'user';
  let username = wanted;
  for (let count = 2; users.first({ username }); count++) username = `${wanted}${count}`;
  return username;
}

export interface NewUser {
  fullname: string;
  email?: string;
  /** Absent if the user was invited and has not signed up yet. */
  password?: string;
  wantsNewsletter?: boolean;
  isVerified?: boolean;
  /** The organization that manages the user. If absent, the user gets a private one. */
  organizationId?: number;
}

/** Creates a user with an organization and the primary tag, which every user has from the start. */
export function createUser({
  fullname,
  email,
  password,
  organizationId,
  wantsNewsletter = false,
  isVerified = false,
}: NewUser): StoredUser {
  const passwordHash = password === undefined ? null : hashNewPassword(password);
  // An unconfirmed claim to an e-mail address does not prevent an invitation under it, and an invitation does not prevent sign-up.
  const findOther = organizationId ? findAccountOf : password === undefined ? findRecipient : isEmailTaken;
  if (email && findOther(email)) {
    throw describedFailure('RESOURCE_ALREADY_EXISTS', 'ERRORS.ADDRESS_HAS_ACCOUNT');
  }
  const user = users.insert({
    fullname,
    username: freeUsername(email ?? fullname),
    initials: initialsOf(fullname),
    description: null,
    imageLink: null,
    isImagePreferred: false,
    coverImageId: null,
    organizationId: null,
    registered_at: password ? now() : null,
    settings: {},
    appInstances: [],
    providers: [],
    passwordHash,
    isPasswordGenerated: !password,
    apiKeyHash: null,
    sealedApiKey: null,
    sealedTokens: {},
    isSuperAdmin: false,
    timezone: null,
    backgroundId: null,
    terms_accepted_at: null,
    privacy_policy_accepted_at: null,
    wantsNewsletter,
  });
  if (email) emails.insert({ userId: user.id, email, isPrimary: true, isVerified });

  userTags.insert({ userId: user.id, name: 'Starred', colorHex: '#f5b301', sortOrder: 1, isPrimary: true });
  if (!organizationId) return givePrivateOrganization(user);
  addAccess({ userId: user.id, organizationId, roleId: 'organizationUser' });
  return users.update(user.id, { organizationId });
}

/** Gives the user an organization of their own, so that nobody else manages the account. */
export function givePrivateOrganization(user: StoredUser): StoredUser {
  const { id: organizationId } = organizations.insert({
    name: user.fullname,
    ...plainAppearance,
    showAsOrganization: false,
    allowManualProvisioning: false,
    canUsersChangeTheirEmails: true,
    canUsersChangeTheirNames: true,
    canUsersChangeTheirUsernames: true,
    canUsersDeleteThemselves: true,
    settings: {},
  });
  addAccess({ userId: user.id, organizationId, roleId: 'organizationOwner' });
  return users.update(user.id, { organizationId });
}

/** Names a person who has not signed up yet, as if they had been invited with this name. */
export function renameInvited({ id, organizationId }: StoredUser, fullname: string): StoredUser {
  const own = accesses.first({ organizationId, userId: id });
  if (own?.roleId === 'organizationOwner') organizations.update(own.organizationId!, { name: fullname });
  return users.update(id, { fullname, initials: initialsOf(fullname) });
}

/** An organization manages an account only with its holder's consent. Users who sign up another way are only members. */
export function endManagement(user: StoredUser): void {
  const { organizationId } = user;
  const isOwner = accesses.first({ organizationId, userId: user.id })?.roleId === 'organizationOwner';
  if (!isOwner) givePrivateOrganization(user);
}

const DAY = 24 * 60 * 60 * 1000;
const INVITATION_TIME = 30 * DAY;

/** Counts a mail, and returns whether it may be sent. Anybody can have mails sent to any e-mail address. */
export function mayMailTo(email: string): boolean {
  limitTries(`mails from ${caller().ip}`, 1000, 60);
  return countTry(`mails to ${email}`, 60) <= 10;
}

export function limitMailsTo(email: string) {
  if (!mayMailTo(email)) throw describedFailure('API_LIMIT_EXCEEDED', 'ERRORS.TOO_MANY_MAILS');
}

/** Mails the link that confirms an e-mail address. */
export function mailVerification(emailId: number, { didRegister = false } = {}) {
  const { email, shortId } = found(emails.get(emailId));
  const timestamp = String(Date.now());
  const path = `/emails/verify/${shortId}/${timestamp}/${sign('verify', email, timestamp)}${didRegister ? '?didRegister=true' : ''}`;
  // without the user's name: it could be any text, sent to anybody
  const text = translate(didRegister ? 'MAILS.CONFIRM_ADDRESS.SIGNED_UP' : 'MAILS.CONFIRM_ADDRESS.ADDED');
  sendMail(email, translate('MAILS.CONFIRM_ADDRESS.SUBJECT'), text, path);
}

/**
 * Returns who invites with this mail, and says what for: names the organization, or else a list or workspace to which both have access by
 * now, if there is one.
 */
function describeInviter({ id, userId, invitedBy }: StoredEmail, organization?: StoredOrganization) {
  const inviter = caller().user ?? users.get(invitedBy);
  emails.update(id, { invitedBy: inviter?.id });
  const name = inviter?.fullname ?? organization?.name ?? translate('MAILS.INVITATION.SOMEBODY');
  const subject = translate('MAILS.INVITATION.SUBJECT', { name });
  if (inviter && organization?.showAsOrganization)
    return { subject, wish: translate('MAILS.INVITATION.WISH_WITH_ORGANIZATION', { name, organization: organization.name }) };
  const sees = ({ listId, workspaceId }: StoredAccess) => {
    const holder = { userId: inviter?.id ?? null };
    if (listId) return may(holder, 'getList', 'list', listId);
    return workspaceId ? may(holder, 'getWorkspace', 'workspace', workspaceId) : false;
  };
  const { listId, workspaceId } = accesses.where({ userId }).find(sees) ?? {};
  const place = lists.get(listId) ?? workspaces.get(workspaceId);
  const wish = place
    ? translate('MAILS.INVITATION.WISH_WITH_PLACE', { name, place: place.name })
    : translate('MAILS.INVITATION.WISH', { name });
  return { subject, wish };
}

/** Mails an invited person the link to sign up, in the language of the user who invites them. */
export function mailInvitation(emailId: number) {
  const record = found(emails.get(emailId));
  const { email, shortId } = record;
  const timestamp = String(Date.now());
  const link = new URLSearchParams({ verify: shortId, timestamp, hash: sign('verify', email, timestamp) });
  const { subject, wish } = describeInviter(record);
  const hint = recordsOf(email).length > 1 ? [translate('MAILS.INVITATION.SIGN_IN')] : [];
  sendMail(email, subject, [wish, translate('MAILS.INVITATION.SIGN_UP'), ...hint].join('\n\n'), `/register?${link}`);
}

/** Mails the link with which a member of an organization sets the first password, and agrees to be managed by it. */
export function mailMembership(user: StoredUser, organization: StoredOrganization) {
  const record = found(primaryEmailOf(user.id));
  const { email } = record;
  const { id, name } = organization;
  const { subject, wish } = describeInviter(record, organization);
  const path = `/organization-invite/${user.shortId}/${passwordLinkHash(user, email)}`;
  const consequence = user.organizationId === id ? [translate('MAILS.INVITATION.MANAGEMENT', { name })] : [];
  sendMail(email, subject, [wish, translate('MAILS.INVITATION.CHOOSE_PASSWORD'), ...consequence].join('\n\n'), path);
}

/** Mails an invited person a new link. A member of an organization gets the one that also names the consequences. */
export function mailInvitationAgain(person: StoredUser): void {
  const organization = organizationThatInvited(person);
  if (organization) mailMembership(person, organization);
  else mailInvitation(found(primaryEmailOf(person.id)).id);
}

export function organizationThatInvited({ id }: StoredUser): StoredOrganization | undefined {
  const role = accesses.where({ userId: id }).find(({ organizationId, roleId }) => organizationId && roleId !== 'organizationOwner');
  return organizations.get(role?.organizationId);
}

/**
 * Mails password reset links to the user who has confirmed the e-mail address, else to each account that was signed up with it. A person
 * who was only invited has no password yet, and gets a new invitation.
 */
export function mailPasswordLinks(address: string) {
  const invited = isClaimed(address) ? undefined : users.get(findRecipient(address)?.userId);
  if (invited) mailInvitationAgain(invited);
  const records = claimsTo(address).filter(({ userId, isPrimary, isVerified }) => isVerified || (isPrimary && !hasConfirmedEmail(userId)));
  for (const { email, userId, isVerified } of records) {
    const user = found(users.get(userId));
    seenBy(user, () => {
      const { username, fullname, created_at: startDate, timezone, settings } = user;
      // accounts have no settings before the first sign-in
      const userSettings = { ...getLocalizedUserSettings(callersLanguage(), [caller().language]), ...settings };
      const made = getDateDisplayString({ startDate, hasTime: true, timezone, userSettings });
      const values = { username, fullname, date: `${made} (${getTimezoneName(timezone)})` };
      const text = records.length > 1 ? translate('MAILS.PASSWORD.TEXT_WITH_ACCOUNT', values) : translate('MAILS.PASSWORD.TEXT');
      // see `settleOwner`
      const consequence = isVerified ? [] : [translate('MAILS.PASSWORD.CONSEQUENCE')];
      const path = `/passwordreset/finish/${user.shortId}/${passwordLinkHash(user, email)}`;
      sendMail(email, translate('MAILS.PASSWORD.SUBJECT'), [text, ...consequence].join('\n\n'), path);
    });
  }
}

export function demandVerification({ email, invitedBy, isVerified }: StoredEmail, timestamp: string, hash: string) {
  if (!isSigned(hash, 'verify', email, timestamp)) throw failure('HASH_INVALID');
  if (Date.now() - Number(timestamp) > (invitedBy || isVerified ? INVITATION_TIME : 7 * DAY)) throw failure('TIMESTAMP_INVALID');
}

/** The values that a password link signs. The link works once, and proves ownership of the e-mail address that it was sent to. */
const passwordLinkParts = ({ id, passwordHash }: StoredUser, time: number, email: string) =>
  ['password', id, time, passwordHash ?? '', email] as const;
function passwordLinkHash(user: StoredUser, email: string, time = Date.now()) {
  return `${time}.${sign(...passwordLinkParts(user, time, email))}`;
}

/** Returns the user of a password link, and the e-mail address that it was sent to. Throws if the link is invalid or too old. */
export function demandPasswordLink(userShortId: string, hash: string): { user: StoredUser; email: StoredEmail } {
  const user = users.first({ shortId: userShortId });
  const time = Number(hash.split('.')[0]);
  const isFor = ({ email }: StoredEmail) => isSigned(hash.split('.')[1] ?? '', ...passwordLinkParts(user!, time, email));
  const email = user && emails.where({ userId: user.id }).find(isFor);
  const present = user && !email ? lostClaims.where({ userId: user.id }).flatMap(({ emailId }) => emails.get(emailId) ?? []) : [];
  const lost = present.find(isFor);
  if (!user || !(lost || email)) throw failure('HASH_INVALID');
  // with the first password, an invited person accepts the invitation
  if (Date.now() - time > (user.registered_at ? DAY : INVITATION_TIME)) throw failure('TIMESTAMP_INVALID');
  // Links were mailed to several accounts of the address, and another one was used. The reader owns the address, so may know which.
  if (lost) throw describedFailure('HASH_INVALID', 'ERRORS.ADDRESS_OF_OTHER_ACCOUNT', { username: found(users.get(lost.userId)).username });
  return { user, email: email! };
}

type Permission = 'canUsersChangeTheirEmails' | 'canUsersChangeTheirNames' | 'canUsersChangeTheirUsernames' | 'canUsersDeleteThemselves';

/** The organization that manages a user decides what the user may change. */
export function demandByOrganization(user: StoredUser, permission: Permission) {
  if (organizations.get(user.organizationId)?.[permission] === false) throw failure('FORBIDDEN_BY_ORGANIZATION');
}

/** Letters and digits: eight, a hyphen, and 32. */
export function changeApiKey(userId: number) {
  const characters = randomBytes(64)
    .toString('base64')
    .replace(/[^a-z0-9]/gi, '');
  const key = `${characters.slice(0, 8)}-${characters.slice(8, 40)}`;
  users.update(userId, { apiKeyHash: hashToken(key), sealedApiKey: seal(key) });
}

const DELETED_NAME = 'Deleted user';

/**
 * Deletes the account with everything that belongs to it, except for lists and workspaces: `deleteAccount` deals with them first. Content
 * that the user wrote for others stays, without a name.
 */
export function deleteUser(user: StoredUser) {
  for (const access of accesses.where({ userId: user.id })) {
    if (access.roleId !== 'organizationOwner') endAccess(access, { userId: user.id });
    // a private organization has its owner's name, and stays if others use a workspace in it
    else if (organizations.get(access.organizationId)?.showAsOrganization === false) {
      organizations.update(access.organizationId!, { name: DELETED_NAME });
    }
    if (access.organizationId) syncOrganization(access.organizationId);
  }
  for (const group of groups.select("EXISTS (SELECT 1 FROM json_each(data, '$.userIds') WHERE value = ?)", user.id)) {
    groups.update(group.id, { userIds: group.userIds.filter((id) => id !== user.id) });
  }
  for (const email of emails.where({ userId: user.id })) emails.remove(email.id);
  const isPersonal = ({ listId, workspaceId, audience }: StoredFile) => !listId && !workspaceId && audience !== 'everybody';
  for (const file of files.where({ userId: user.id })) if (isPersonal(file)) deleteFile(file.id);
  for (const { id } of devices.where({ userId: user.id })) devices.remove(id);
  endSessions(user.id);
  accountDeleted.emit(user.id);
  forgetTwoFactor(user.id);
  changePerson(user, {
    fullname: DELETED_NAME,
    username: `deleted-${user.shortId}`,
    initials: '?',
    description: null,
    imageLink: null,
    coverImageId: null,
    settings: {},
    appInstances: [],
    providers: [],
    passwordHash: null,
    apiKeyHash: null,
    sealedApiKey: null,
    sealedTokens: {},
    deprecated_at: now(),
  });
}

/** Returns the accounts that a sign-in may mean. Several can claim an e-mail address until one confirms it; the password decides. */
export function findUsers(emailOrUsername: string): StoredUser[] {
  const name = emailOrUsername.trim();
  const claimants = claimsTo(name).map(({ userId }) => found(users.get(userId)));
  return claimants.length ? claimants : users.where({ username: name });
}

/** Returns the account with that password. Unknown names are checked too, so that response times do not reveal who has an account. */
export function findByPassword(emailOrUsername: string, password: string): StoredUser | undefined {
  const meant = findUsers(emailOrUsername);
  if (!meant.length) isPassword(password, null);
  return meant.find(({ passwordHash }) => isPassword(password, passwordHash));
}
