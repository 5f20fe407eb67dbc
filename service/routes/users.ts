import { buildConstants } from '../../src/shared/buildConstants';
import { hintsShownAgain } from '../../src/shared/changes';
import { apps } from '../../src/shared/editions';
import type { AppType, CurrentUser } from '../../src/shared/records';
import { isSafeLink } from '../../src/shared/urls';
import { buildListEmailAddress } from '../../src/shared/utils/entries/tasks';
import { isFoundBy } from '../../src/shared/utils/foldText';
import { isBlocked, userIdsOf } from '../access/accesses';
import { rememberPerson } from '../access/acquaintances';
import { confirmEmail, findClaimOfReader, findMailedAddress } from '../access/confirmation';
import { mayKnowName } from '../access/profiles';
import { announcePerson, changePerson } from '../access/renamedPeople';
import { accessesOf, collaboratorIdsOf, demand, grantOf } from '../access/rights';
import { deleteAccount, describeSuccession } from '../access/succession';
import { sendMail } from '../activity/mails';
import {
  changeApiKey,
  demandByOrganization,
  demandOwnSession,
  demandPassword,
  demandVerification,
  devices,
  findRecipient,
  isEmailTaken,
  limitMailsTo,
  mailInvitation,
  mailInvitationAgain,
  mailVerification,
  normalizeEmail,
  openSession,
  renameInvited,
} from '../auth/accounts';
import { toCurrentUser, toUser } from '../auth/people';
import { seal } from '../auth/secrets';
import { now, recordsWith, table } from '../db/database';
import { emails, lists, organizations, type StoredUser, users } from '../db/tables';
import { seedDemo } from '../demo';
import { timezoneChanged } from '../events';
import { deleteFile, storeImage, urlOfFile } from '../files/files';
import { caller } from '../http/caller';
import { describedFailure, failure, found } from '../http/errors';
import {
  boolean,
  type Check,
  fields,
  filledText,
  integer,
  json,
  listOf,
  nullable,
  number,
  oneOf,
  optional,
  orNull,
  record,
  recordWith,
  stamp,
  text,
} from '../http/parameters';
import { syncAccesses, syncMe } from '../http/pushes';
import { route } from '../http/route';
import { translate } from '../http/translate';
import { endFormMails } from '../lists/formRecipients';
import { makeInbox } from '../lists/inbox';
import { makeFirstNotebook } from '../lists/notebooks';

const recentLists = table<{ id: number; userId: number; listId: number }>('recentLists', { columns: ['userId', 'listId'] });
const onboardingEvents = table<{ id: number; userId: number; event: unknown }>('onboardingEvents', { columns: ['userId'] });

const appType = oneOf(...(Object.keys(apps) as AppType[]));

/** Changes the caller, notifies their other devices, and returns the whole user. */
function changeMe(user: StoredUser, changes: Partial<StoredUser>): CurrentUser {
  const { timezone } = changePerson(user, changes);
  if (timezone !== user.timezone) timezoneChanged.emit(user.id);
  syncMe(user.id);
  return toCurrentUser(user.id);
}

function withTokens(user: StoredUser, tokens: Record<string, string | null | undefined>) {
  const changed = { ...user.sealedTokens };
  for (const [name, token] of Object.entries(tokens)) {
    if (token) changed[name] = seal(token);
    else if (token === null) delete changed[name];
  }
  return changed;
}

const timezone: typeof text = (value, name) => {
  try {
    return new Intl.DateTimeFormat('en', { timeZone: text(value, name) }) && (value as string);
  } catch {
    throw failure('API_VALIDATION_FAILED', `"${name}" must be a time zone such as Europe/Berlin.`);
  }
};

const profile = {
  fullname: optional(filledText),
  username: optional(filledText),
  initials: optional(text),
  description: optional(orNull(text)),
  timezone: optional(timezone),
  imageLink: optional(orNull(text)),
  isImagePreferred: optional(boolean),
  trello_token: optional(orNull(text)),
};

function changeProfile(user: StoredUser, { trello_token, ...changes }: ReturnType<typeof profileOf>) {
  const isNew = (key: 'fullname' | 'username' | 'initials') => changes[key] !== undefined && changes[key] !== user[key];
  if (isNew('fullname') || isNew('initials')) demandByOrganization(user, 'canUsersChangeTheirNames');
  if (isNew('username')) demandByOrganization(user, 'canUsersChangeTheirUsernames');
  if (!isSafeLink(changes.imageLink)) throw failure('API_VALIDATION_FAILED', '"imageLink" must be a web address.');
  return { user: changeMe(user, { ...changes, sealedTokens: withTokens(user, { trello_token }) }) };
}
const profileOf = fields(profile);

/** Finds one of the caller's own e-mail addresses. */
function ownEmail(emailAllId: string, user: StoredUser) {
  const email = found(emails.find(emailAllId));
  if (email.userId !== user.id) throw failure('NOT_FOUND');
  return email;
}

/** Finds a person without an account whom the caller works with. */
function unregistered(userId: string, user: StoredUser) {
  const person = found(users.find(userId));
  if (!collaboratorIdsOf(user.id).has(person.id)) throw failure('NOT_FOUND');
  if (person.registered_at) throw describedFailure('NOT_ELIGIBLE', 'ERRORS.HAS_SIGNED_UP');
  return person;
}

/** Finds people by name among those whom the caller knows. A complete e-mail address finds the user who has confirmed it. */
function searchUsers(user: StoredUser, query: string, includeSelf: boolean) {
  const wanted = query.trim().toLowerCase();
  const addressed = findRecipient(wanted)?.userId;
  if (addressed) rememberPerson(addressed);
  const known = users.where({ id: [...collaboratorIdsOf(user.id)] });
  const matching = known.filter(({ fullname, username }) => isFoundBy(wanted, `${fullname}\n${username}`));
  const ids = new Set([...matching.map(({ id }) => id), ...(addressed ? [addressed] : [])]);
  if (!includeSelf) ids.delete(user.id);
  return users.where({ id: [...ids] }).map((person) => toUser(person));
}

/** All tables name columns with credentials like this. */
const isSecret = (key: string) => /^sealed|hash(es)?$/i.test(key) || key === 'contentId';
const withoutSecrets = (stored: object) => Object.fromEntries(Object.entries(stored).filter(([key]) => !isSecret(key)));

function personalData(user: StoredUser) {
  // the steps contain former texts of others, also of lists that the user has left
  const { sessions, entrySteps, ...records } = recordsWith('userId', user.id);
  return {
    user: withoutSecrets(user),
    ...Object.fromEntries(Object.entries(records).map(([name, rows]) => [name, rows.map(withoutSecrets)])),
  };
}

/** Others' requests read these settings when they notify the user. */
const settings = recordWith({
  language: nullable(text),
  dateFormat: nullable(text),
  timeFormat: nullable(text),
  startOfTheWeek: nullable(text),
  decimalFormat: nullable(number),
  chats: nullable(listOf(record)),
}) as Check<Partial<StoredUser['settings']>>;

export { seedDemo as seed };

export default [
  route('GET /api/v1/users/me', 'user', { handle: ({ user }) => toCurrentUser(user.id) }),

  route('PUT /api/v1/users/me/settings', 'user', {
    body: settings,
    handle: ({ user, body }) => changeMe(user, { settings: { ...user.settings, ...body } }),
  }),
  route('PUT /api/v1/users/me/reset-onboarding', 'user', {
    handle: ({ user }) => changeMe(user, { settings: { ...user.settings, ...hintsShownAgain } }),
  }),
  route('PUT /api/v1/users/me/background', 'user', {
    body: {
      deviceType: oneOf('desktop', 'tablet', 'mobile'),
      backgroundId: orNull(integer),
      dark: optional(boolean),
      transparent: optional(boolean),
    },
    handle({ user, body: { deviceType, ...background } }) {
      const key = `${deviceType}Background` as const;
      return changeMe(user, { settings: { ...user.settings, [key]: { ...user.settings[key], ...background } } });
    },
  }),
  route('PUT /api/v1/users/me/changeProfile', 'user', { body: profile, handle: ({ user, body }) => changeProfile(user, body) }),
  route('PUT /api/v1/users/me/changeTimezone', 'user', { body: { timezone }, handle: ({ user, body }) => changeMe(user, body) }),
  route('PUT /api/v1/users/me/accept-terms', 'user', {
    body: { terms_accepted_at: stamp },
    handle: ({ user, body }) => changeMe(user, body),
  }),
  route('PUT /api/v1/users/me/accept-privacy-policy', 'user', {
    body: { privacy_policy_accepted_at: stamp },
    handle: ({ user, body }) => changeMe(user, body),
  }),
  route('PUT /api/v1/users/me/tokens', 'user', {
    body: { trello_token: optional(orNull(text)), asana_token: optional(orNull(text)) },
    handle: ({ user, body }) => changeMe(user, { sealedTokens: withTokens(user, body) }).tokens,
  }),
  route('PUT /api/v1/users/me/apikey', 'user', {
    handle({ user }) {
      demandOwnSession();
      changeApiKey(user.id);
      return changeMe(user, {});
    },
  }),

  route('POST /api/v1/users/me/app-instances', 'user', {
    body: { appType },
    handle({ user, body }) {
      const isInstalled = user.appInstances.some((instance) => instance.appType === body.appType);
      if (isInstalled) return toCurrentUser(user.id);
      const { installableApps } = organizations.get(user.organizationId)?.settings ?? {};
      if (installableApps?.[body.appType] === false) throw failure('FORBIDDEN_BY_ORGANIZATION');
      const instance = { uuid: crypto.randomUUID(), appType: body.appType, created_at: now() };
      if (body.appType === 'quillory') makeFirstNotebook(user);
      if (body.appType === 'pemmo') makeInbox(user);
      return changeMe(user, { appInstances: [...user.appInstances, instance] });
    },
  }),
  route('DELETE /api/v1/users/me/app-instances', 'user', {
    body: { password: text, appType },
    handle({ user, body }) {
      demandPassword(user, body.password);
      return changeMe(user, { appInstances: user.appInstances.filter((instance) => instance.appType !== body.appType) });
    },
  }),

  route('POST /api/v1/users/me/image', 'user', {
    handle: ({ user, file }) => changeMe(user, { imageLink: urlOfFile(storeImage(file, { audience: 'users' })), isImagePreferred: true }),
  }),
  route('POST /api/v1/users/me/cover', 'user', {
    handle: ({ user, file }) => changeMe(user, { coverImageId: storeImage(file, { audience: 'users' }).id }),
  }),
  route('DELETE /api/v1/users/me/cover', 'user', {
    handle({ user }) {
      deleteFile(user.coverImageId);
      return changeMe(user, { coverImageId: null });
    },
  }),

  route('POST /api/v1/users/me/emails', 'user', {
    body: { email: text, password: text },
    handle({ user, body }) {
      demandOwnSession();
      demandByOrganization(user, 'canUsersChangeTheirEmails');
      demandPassword(user, body.password);
      const email = normalizeEmail(body.email);
      if (isEmailTaken(email) || emails.first({ userId: user.id, email }))
        throw describedFailure('RESOURCE_ALREADY_EXISTS', 'ERRORS.ADDRESS_HAS_ACCOUNT');
      limitMailsTo(email);
      const isPrimary = emails.where({ userId: user.id }).length === 0;
      mailVerification(emails.insert({ userId: user.id, email, isPrimary, isVerified: false }).id);
      return changeMe(user, {});
    },
  }),
  route('DELETE /api/v1/emails/:emailAllId', 'user', {
    handle({ user, params }) {
      demandOwnSession();
      demandByOrganization(user, 'canUsersChangeTheirEmails');
      const email = ownEmail(params.emailAllId, user);
      if (email.isPrimary) throw describedFailure('NOT_ELIGIBLE', 'ERRORS.PRIMARY_ADDRESS_STAYS');
      endFormMails(accessesOf(user.id), () => emails.remove(email.id));
      return changeMe(user, {});
    },
  }),
  route('PUT /api/v1/emails/:emailAllId/setToPrimary', 'user', {
    body: { password: text },
    handle({ user, params, body }) {
      demandOwnSession();
      demandByOrganization(user, 'canUsersChangeTheirEmails');
      demandPassword(user, body.password);
      const email = ownEmail(params.emailAllId, user);
      if (!email.isVerified) throw describedFailure('NOT_ELIGIBLE', 'ERRORS.ADDRESS_NOT_CONFIRMED');
      for (const { id } of emails.where({ userId: user.id })) emails.update(id, { isPrimary: id === email.id });
      announcePerson(user);
      return { user: changeMe(user, {}), needNewsletterConfirmation: false };
    },
  }),
  route('POST /api/v1/emails/:emailAllId/resendVerificationEmail', 'user', {
    handle({ user, params }) {
      const { id, email } = ownEmail(params.emailAllId, user);
      limitMailsTo(email);
      mailVerification(id);
    },
  }),
  route('PUT /api/v1/emails/:emailAllId/verify', 'public', {
    body: { timestamp: text, hash: text },
    handle({ user, params, body }) {
      const linked = findMailedAddress(params.emailAllId);
      if (!linked) throw failure('HASH_INVALID');
      demandVerification(linked, body.timestamp, body.hash);
      const claim = linked.isVerified ? linked : findClaimOfReader(linked.email);
      if (!claim) throw failure('FORBIDDEN', 'Sign in to the account of this address.');
      if (!claim.isVerified) {
        confirmEmail(claim);
        syncMe(claim.userId);
      }
      const owner = toCurrentUser(claim.userId);
      if (user?.id === owner.id) return { user: owner };
      const response = { user: { id: owner.id, emails: owner.emails } };
      // in the browser that signed up, once
      const signsIn = !linked.isVerified && !owner.isTwoFactorAuthenticationEnabled;
      return signsIn ? { ...response, token: openSession({ userId: owner.id }) } : response;
    },
  }),

  route('GET /api/v1/users/me/succession', 'user', { handle: ({ user }) => describeSuccession(user, 'owner') }),
  route('DELETE /api/v1/users/me', 'user', {
    body: { password: text, reason: optional(orNull(text)) },
    handle({ user, body }) {
      demandByOrganization(user, 'canUsersDeleteThemselves');
      demandPassword(user, body.password);
      deleteAccount(user, 'owner');
    },
  }),
  route('DELETE /api/v1/users/me/providers/:providerUUID', 'user', {
    handle({ user, params }) {
      demandOwnSession();
      const providers = user.providers.filter(({ uuid }) => uuid !== params.providerUUID);
      if (providers.length === user.providers.length) throw failure('NOT_FOUND');
      if (!providers.length && user.isPasswordGenerated) throw describedFailure('NOT_ELIGIBLE', 'ERRORS.ONLY_SIGN_IN');
      return changeMe(user, { providers });
    },
  }),

  route('GET /api/v1/users/me/ip', 'user', { handle: () => ({ ip: caller().ip, isBlocked: isBlocked(caller().holder) }) }),
  route('GET /api/v1/users/me/personal-data', 'user', { handle: ({ user }) => personalData(user) }),
  route('GET /api/v1/users/me/newsletterStatus', 'user', { handle: ({ user }) => user.wantsNewsletter }),
  route('PUT /api/v1/users/me/newsletterStatus', 'user', {
    body: { newNewsletterStatus: boolean },
    handle({ user, body }) {
      users.update(user.id, { wantsNewsletter: body.newNewsletterStatus });
    },
  }),
  route('POST /api/v1/users/me/devices', 'user', {
    body: { deviceToken: filledText, operatingSystem: oneOf('iOS', 'Android') },
    handle({ user, body }) {
      // a phone belongs to the user who signed in last
      for (const { id } of devices.where({ deviceToken: body.deviceToken })) devices.remove(id);
      devices.insert({ userId: user.id, ...body });
    },
  }),
  route('POST /api/v1/users/me/fendra/onboarding/events', 'user', {
    body: { event: json },
    handle({ user, body }) {
      onboardingEvents.insert({ userId: user.id, event: body.event });
    },
  }),
  route('POST /api/v1/users/me/sendListAddress', 'user', {
    body: { listId: integer, hash: text },
    handle({ user, body }) {
      const { isPublic, permissions } = demand('getList', 'list', body.listId);
      const seesMembers = !isPublic && permissions.includes('getListAccesses');
      const { name } = found(lists.get(body.listId));
      const addressFor = (assignee?: string) =>
        buildListEmailAddress({ creator: user.username, assignee, ...body, env: buildConstants.environment });
      const examples = (seesMembers ? userIdsOf({ listId: body.listId }) : [])
        .flatMap((id) => users.get(id)?.username || [])
        .slice(0, 10)
        .map((username) => translate('MAILS.LIST_ADDRESS.ASSIGNED', { username, address: addressFor(username) }));
      const lines = [translate('MAILS.LIST_ADDRESS.TEXT', { name, address: addressFor() }), ...examples];
      sendMail(toUser(user).email ?? '', translate('MAILS.LIST_ADDRESS.SUBJECT', { name }), lines.join('\n'));
    },
  }),
  route('GET /api/v1/users/me/matching-accesses/:userAllId', 'user', {
    handle({ user, params }) {
      const other = found(users.find(params.userAllId));
      const shared = (resource: 'list' | 'workspace') => {
        const ids = accessesOf(other.id).flatMap((access) => access[`${resource}Id`] ?? []);
        return [...new Set(ids)].filter((id) => grantOf({ userId: user.id }, resource, id));
      };
      return { workspaceIds: shared('workspace'), listIds: shared('list') };
    },
  }),

  route('GET /api/v1/users', 'user', {
    query: { query: optional(text), includeSelf: optional(boolean) },
    handle: ({ user, query }) => ({ users: searchUsers(user, query.query ?? '', query.includeSelf ?? false) }),
  }),
  route('GET /api/v1/users/isEmailAvailable', 'user', {
    query: { query: text },
    handle: ({ query }) => !isEmailTaken(query.query),
  }),
  route('GET /api/v1/users/:userAllId/public', 'user', {
    handle({ user, params }) {
      const person = found(users.find(params.userAllId));
      if (!mayKnowName(user, person.id)) throw failure('NOT_FOUND');
      return toUser(person, { withEmail: collaboratorIdsOf(user.id).has(person.id) });
    },
  }),
  route('POST /api/v1/users/:userAllId/recently-used-lists/:listAllId', 'user', {
    handle({ user, params }) {
      if (params.userAllId !== 'me' && users.find(params.userAllId)?.id !== user.id) throw failure('MISSING_PERMISSIONS');
      const list = found(lists.find(params.listAllId));
      demand('getList', 'list', list.id);
      for (const { id } of recentLists.where({ userId: user.id, listId: list.id })) recentLists.remove(id);
      recentLists.insert({ userId: user.id, listId: list.id });
    },
  }),
  route('POST /api/v1/users/:userId/invite', 'user', {
    body: { email: text, name: filledText },
    handle({ user, params, body }) {
      const person = unregistered(params.userId, user);
      // Otherwise the owner of a second address would get everything that was shared with the first.
      if (emails.first({ userId: person.id })) throw describedFailure('NOT_ELIGIBLE', 'ERRORS.IS_INVITED');
      const email = normalizeEmail(body.email);
      if (findRecipient(email)) throw describedFailure('RESOURCE_ALREADY_EXISTS', 'ERRORS.ADDRESS_HAS_ACCOUNT');
      mailInvitation(emails.insert({ userId: person.id, email, isPrimary: true, isVerified: false }).id);
      announcePerson(renameInvited(person, body.name));
      syncAccesses(...collaboratorIdsOf(person.id));
      return toUser(found(users.get(person.id)));
    },
  }),
  route('POST /api/v1/users/:userId/resend-invitation', 'user', {
    handle({ user, params }) {
      mailInvitationAgain(unregistered(params.userId, user));
    },
  }),
];
