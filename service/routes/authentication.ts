import { upperFirst } from 'lodash-es';
import { escapeMarkup } from '../../src/shared/utils/html';
import { toOwnAccess } from '../access/accesses';
import { confirmEmail, findClaimOfReader, findMailedAddress, settleOwner } from '../access/confirmation';
import { announcePerson } from '../access/renamedPeople';
import { sendMail } from '../activity/mails';
import {
  createUser,
  demandOwnSession,
  demandPassword,
  demandPasswordLink,
  demandVerification,
  devices,
  endManagement,
  endSessions,
  findByPassword,
  findRecipient,
  hashNewPassword,
  hasMostClaims,
  isClaimed,
  isEmailTaken,
  mailPasswordLinks,
  mailVerification,
  mayMailTo,
  normalizeEmail,
  openSession,
  organizationThatInvited,
  renameInvited,
  setPassword,
} from '../auth/accounts';
import { demandCaptcha, makeCaptcha } from '../auth/captcha';
import { toCurrentUser } from '../auth/people';
import { isPassword } from '../auth/secrets';
import { signUpCookie } from '../auth/signUpCookie';
import { redirectWithToken, tokenCookie } from '../auth/tokenCookie';
import { demandSecondFactor, endTwoFactor, finishTwoFactor, startTwoFactor } from '../auth/twoFactor';
import { now } from '../db/database';
import { accesses, emails, organizations, type StoredEmail, sessions, users } from '../db/tables';
import { caller, demandOwnPage, seenBy } from '../http/caller';
import { describedFailure, failure, found } from '../http/errors';
import { limitTries } from '../http/limits';
import { isOwnHost } from '../http/ownHost';
import { boolean, fields, filledText, oneOf, optional, orNull, text } from '../http/parameters';
import { syncMe, syncOrganization } from '../http/pushes';
import { plainPage, withHeaders } from '../http/replies';
import { route } from '../http/route';
import { translate } from '../http/translate';

const secondFactor = { token: text, password: text };
const newPassword = { newPassword: text, newPasswordConfirmation: text };
function demandSame(body: { newPassword: string; newPasswordConfirmation: string }) {
  if (body.newPassword !== body.newPasswordConfirmation) throw failure('API_VALIDATION_FAILED', 'The two passwords differ.');
}

/** Signs up. The response is the same if the e-mail address already has an account: its owner is told by mail. */
function signUp({ fullname, email: address, password, marketingConsent }: Registration) {
  const email = normalizeEmail(address ?? '');
  // the earlier mails still work
  const isMailed = mayMailTo(email);
  const response = { emails: [{ email, isPrimary: true, isVerified: false }] };
  if (!isEmailTaken(email) && hasMostClaims(email)) {
    hashNewPassword(password);
    if (isMailed) sendMail(email, translate('MAILS.CHOOSE_ACCOUNT.SUBJECT'), translate('MAILS.CHOOSE_ACCOUNT.TEXT'), '/passwordreset');
    return withHeaders(response, signUpCookie());
  }
  if (isEmailTaken(email)) {
    hashNewPassword(password);
    const owner = found(users.get(findRecipient(email)?.userId));
    const tell = () => sendMail(email, translate('MAILS.HAS_ACCOUNT.SUBJECT'), translate('MAILS.HAS_ACCOUNT.TEXT'), '/login');
    if (isMailed) seenBy(owner, tell);
    return withHeaders(response, signUpCookie());
  }
  const user = createUser({ fullname, email, password, wantsNewsletter: marketingConsent });
  if (isMailed) mailVerification(found(emails.first({ userId: user.id })).id, { didRegister: true });
  return withHeaders(response, signUpCookie(user.id));
}

/** Registers the invited person, who keeps everything that was shared with them. */
function acceptInvitation({ fullname, password, marketingConsent, passedUrlParams: link }: Registration) {
  const invited = findInvitation(link?.verify ?? '', link?.timestamp ?? '', link?.hash ?? '');
  const person = found(users.get(invited.userId));
  if (person.registered_at) throw describedFailure('RESOURCE_ALREADY_EXISTS', 'ERRORS.INVITATION_ACCEPTED');
  setPassword(invited.userId, password);
  confirmEmail(invited);
  const { id } = announcePerson(renameInvited(person, fullname));
  endManagement(users.update(id, { registered_at: now(), wantsNewsletter: marketingConsent }));
  return toCurrentUser(invited.userId);
}

function findInvitation(emailShortId: string, timestamp: string, hash: string) {
  const invited = findMailedAddress(emailShortId);
  if (!invited) throw failure('HASH_INVALID');
  demandVerification(invited, timestamp, hash);
  return invited;
}

/** Returns the data for the sign-up page of an invitation. It may show the e-mail address, which the reader of the mail knows. */
function describeInvitation({ email, userId, invitedBy }: StoredEmail) {
  const person = found(users.get(userId));
  const isAccepted = Boolean(person.registered_at);
  const invitedByName = users.get(invitedBy)?.fullname ?? 'Tavrin';
  return { email, fullname: isAccepted ? '' : person.fullname, isAccepted, hasAccount: isClaimed(email), invitedBy: invitedByName };
}

const registration = fields({
  fullname: filledText,
  email: optional(text),
  password: text,
  marketingConsent: boolean,
  passedUrlParams: optional(fields({ language: optional(text), verify: optional(text), hash: optional(text), timestamp: optional(text) })),
});
type Registration = ReturnType<typeof registration>;

const providerName = oneOf('google', 'apple', 'microsoft', 'facebook', 'trello');
type Provider = ReturnType<typeof providerName>;
/** No flag governs Apple. */
const providerFlags = {
  google: 'canUsersLoginWithGoogle',
  microsoft: 'canUsersLoginWithMicrosoft',
  facebook: 'canUsersLoginWithFacebook',
  trello: 'canUsersLoginWithTrello',
} as const;
const providerQuery = { redirectUrl: optional(text), language: optional(text) };

/** The token is sent to this URL, so it must belong to this server, under any of its host names. */
function toReturnUrl(redirectUrl = '/login'): URL {
  const { origin } = caller();
  const target = URL.canParse(redirectUrl, origin) ? new URL(redirectUrl, origin) : null;
  const isOurs = target && isOwnHost(target.host) && target.port === new URL(origin).port && /^https?:$/.test(target.protocol);
  if (!isOurs) throw failure('API_VALIDATION_FAILED', '"redirectUrl" must lead to this service.');
  return target;
}

/** Returns a page that replaces the provider's own one. Its form posts to the same URL. */
function providerPage(provider: Provider, target: URL) {
  const name = upperFirst(provider);
  return plainPage(
    `Sign in with ${name}`,
    `<p>This page of the local server stands in for ${name}, which is not contacted.</p>
    <p>Everybody who continues here signs in as the same person, "Visitor from ${provider}", and sees what the others have stored.</p>
    <form method="post"><button>Continue</button> <a href="${escapeMarkup(target.href)}">Cancel</a></form>`,
    { formTarget: target.origin },
  );
}

/** Everybody who signs in through a provider gets the same account. */
function signInThrough(provider: Provider, target: URL) {
  demandOwnPage();
  const email = `${provider}@providers.localhost`;
  const known = findRecipient(email);
  const user = users.get(known?.userId) ?? createUser({ fullname: `Visitor from ${provider}`, email, isVerified: true });
  if (provider !== 'apple' && organizations.get(user.organizationId)?.[providerFlags[provider]] === false) {
    throw failure('FORBIDDEN_BY_ORGANIZATION', 'The organization does not allow signing in through this provider.');
  }
  if (!known) {
    users.update(user.id, { registered_at: now(), providers: [{ uuid: user.uuid, provider, created_at: now() }] });
    target.searchParams.set('didRegister', 'true');
  }
  return redirectWithToken(openSession({ userId: user.id }), target.href);
}

export default [
  route('POST /api/v1/auth/register', 'public', {
    body: registration,
    handle: ({ body }) => (body.passedUrlParams?.verify ? acceptInvitation(body) : signUp(body)),
  }),

  route('GET /api/v1/auth/invitations/:emailShortId', 'public', {
    query: { timestamp: text, hash: text },
    handle: ({ params, query }) => describeInvitation(findInvitation(params.emailShortId, query.timestamp, query.hash)),
  }),

  route('POST /api/v1/auth/login', 'public', {
    body: { emailOrUsername: text, password: text, token: optional(orNull(text)) },
    handle({ body: { emailOrUsername, password, token: code } }) {
      const forgetTries = limitTries(`login ${emailOrUsername.trim().toLowerCase()}`, 10, 10);
      limitTries(`login from ${caller().ip}`, 5000, 10);
      const user = findByPassword(emailOrUsername, password);
      if (!user) throw failure('PASSWORD_MISMATCH');
      if (organizations.get(user.organizationId)?.canUsersLoginWithPassword === false) throw failure('SAML_LOGIN_REQUIRED');
      demandSecondFactor(user.id, code);
      forgetTries();
      const token = openSession({ userId: user.id });
      return withHeaders({ user: toCurrentUser(user.id), token }, tokenCookie(token));
    },
  }),

  route('GET /api/v1/users/me/twofactor/setup', 'user', {
    handle: ({ user }) =>
      startTwoFactor(user.id, emails.where({ userId: user.id }).find(({ isPrimary }) => isPrimary)?.email ?? user.username),
  }),
  route('PUT /api/v1/users/me/twofactor/setup', 'user', {
    body: secondFactor,
    handle({ user, body }) {
      demandOwnSession();
      const forgetTries = limitTries(`code of ${user.id}`, 10, 10);
      demandPassword(user, body.password);
      const backupCodes = finishTwoFactor(user.id, body.token);
      forgetTries();
      syncMe(user.id);
      return { user: toCurrentUser(user.id), backupCodes };
    },
  }),
  route('DELETE /api/v1/users/me/twofactor/setup', 'user', {
    body: secondFactor,
    handle({ user, body }) {
      demandOwnSession();
      const forgetTries = limitTries(`code of ${user.id}`, 10, 10);
      demandPassword(user, body.password);
      endTwoFactor(user.id, body.token);
      forgetTries();
      syncMe(user.id);
      return toCurrentUser(user.id);
    },
  }),

  route('GET /api/v1/auth/currentuser', 'user', {
    query: { setCookie: optional(boolean) },
    handle({ user, query }) {
      const token = caller().token;
      return withHeaders(toCurrentUser(user.id), query.setCookie && token ? tokenCookie(token) : {});
    },
  }),

  route('POST /api/v1/auth/logout', 'public', {
    body: { deviceToken: optional(orNull(text)) },
    handle({ user, body }) {
      const { session } = caller();
      if (session) sessions.remove(session.id);
      if (user && body.deviceToken)
        for (const { id } of devices.where({ userId: user.id, deviceToken: body.deviceToken })) devices.remove(id);
      return withHeaders(undefined, tokenCookie('', 0));
    },
  }),

  route('POST /api/v1/auth/logout-other-devices', 'user', {
    handle({ user }) {
      demandOwnSession();
      endSessions(user.id);
      return { token: openSession({ userId: user.id }) };
    },
  }),

  route('GET /api/v1/auth/:provider', 'public', {
    query: providerQuery,
    handle: ({ params, query }) => providerPage(providerName(params.provider, 'provider'), toReturnUrl(query.redirectUrl)),
  }),
  route('POST /api/v1/auth/:provider', 'public', {
    query: providerQuery,
    handle: ({ params, query }) => signInThrough(providerName(params.provider, 'provider'), toReturnUrl(query.redirectUrl)),
  }),

  route('PUT /api/v1/auth/accesses/:accessAllId/password', 'public', {
    body: { password: text },
    handle({ params, body }) {
      const access = found(accesses.find(params.accessAllId));
      if (access.provider !== 'PASSWORD') throw failure('NOT_FOUND');
      const forgetTries = limitTries(`access ${access.id} from ${caller().ip}`, 10, 10);
      if (!isPassword(body.password, access.passwordHash)) throw failure('PASSWORD_MISMATCH');
      const end = access.providerData?.expires_at;
      if (end && Date.parse(end) < Date.now()) throw failure('TIMESTAMP_INVALID');
      forgetTries();
      const token = openSession({ userId: caller().user?.id ?? null, accessId: access.id });
      return withHeaders({ token, access: toOwnAccess(access) }, tokenCookie(token));
    },
  }),

  route('GET /api/v1/auth/captcha/challenge', 'public', {
    query: { inWords: optional(boolean) },
    handle: ({ query }) => makeCaptcha(query),
  }),

  route('POST /api/v1/auth/captcha/solution', 'public', {
    body: { key: text, solution: text },
    handle: ({ body }) => demandCaptcha(body.key, body.solution),
  }),

  route('POST /api/v1/auth/passwordreset/init', 'public', {
    body: { email: text },
    handle({ body }) {
      limitTries(`password reset ${body.email.trim().toLowerCase()}`, 10, 60);
      limitTries(`password reset from ${caller().ip}`, 100, 60);
      // the response does not reveal who has an account
      mailPasswordLinks(body.email);
    },
  }),

  route('GET /api/v1/auth/passwordreset/:userShortId/:hash', 'public', {
    handle: ({ params }) => ({ username: demandPasswordLink(params.userShortId, params.hash).user.username }),
  }),
  route('PUT /api/v1/auth/passwordreset/finish', 'public', {
    body: { userShortId: text, hash: text, ...newPassword },
    handle({ body }) {
      const { user, email } = demandPasswordLink(body.userShortId, body.hash);
      demandSame(body);
      setPassword(user.id, body.newPassword);
      settleOwner(user, email);
    },
  }),

  route('GET /api/v1/organization-invites/:userShortId/:hash', 'public', {
    handle({ params }) {
      const {
        user,
        email: { email },
      } = demandPasswordLink(params.userShortId, params.hash);
      const organization = found(organizationThatInvited(user));
      return { email, name: organization.name, isManaged: user.organizationId === organization.id, hasAccount: isClaimed(email) };
    },
  }),
  route('POST /api/v1/organization-invites/confirm', 'public', {
    body: { hash: text, password: optional(text), userShortId: text },
    handle({ body, user: reader }) {
      const { user, email } = demandPasswordLink(body.userShortId, body.hash);
      if (user.registered_at) throw failure('HASH_INVALID');
      if (reader) {
        // accepted with the reader's own account, if it was signed up with the same address
        const claim = findClaimOfReader(email.email);
        if (!claim) throw failure('FORBIDDEN', 'Sign in to the account of this address.');
        confirmEmail(claim);
        return { email: claim.email };
      }
      if (!body.password) throw failure('MISSING_PARAMETERS', '"password" is missing.');
      setPassword(user.id, body.password);
      users.update(user.id, { registered_at: now() });
      if (user.organizationId) syncOrganization(user.organizationId);
      confirmEmail(email);
      return { email: email.email };
    },
  }),

  route('PUT /api/v1/users/me/changePassword', 'user', {
    body: { oldPassword: text, ...newPassword },
    handle({ user, body }) {
      demandOwnSession();
      demandPassword(user, body.oldPassword);
      demandSame(body);
      setPassword(user.id, body.newPassword);
      syncMe(user.id);
      return { token: openSession({ userId: user.id }) };
    },
  }),

  route('POST /api/v1/users/me/verifyPassword', 'user', {
    body: { password: text },
    handle: ({ user, body }) => demandPassword(user, body.password),
  }),
];
