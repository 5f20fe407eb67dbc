/*
 * Serves organizations: their details and settings, how their users sign in, members, managed
 * accounts and apps. Two relations must be kept apart: a record in accesses gives a person a role,
 * while organizationId on the user names the organization that the account belongs to. Most
 * changes pass through changeOrganization, and the result is converted before it is returned.
 * Taking over an account needs two steps: the organization has a signed link mailed, and the
 * person confirms it while signed in. Routes that decide who can sign in call demandOwnSession
 * before they write.
 */
import { apps } from '../../src/shared/editions';
import { type AppType, CODES, type OrganizationUser } from '../../src/shared/records';
import { findPerson } from '../access/acquaintances';
import { refreshGroupOfAll } from '../access/groups';
import {
  acquireUser,
  changeManaged,
  changeOrganization,
  findManaged,
  giveRole,
  inviteMember,
  isCertificate,
  isManaged,
  makeManagedUser,
  organizationResources,
  organizationsOf,
  organizationUsers,
  removeFromResources,
  removeMember,
  toDetails,
  toOrganization,
  toOrganizationUser,
} from '../access/organizations';
import { may } from '../access/rights';
import { deleteAccount } from '../access/succession';
import { recordActivity } from '../activity/activities';
import { sendMail } from '../activity/mails';
import { demandOwnSession, findAccountOf } from '../auth/accounts';
import { isAddress, isAmong } from '../auth/ipAddresses';
import { toUser } from '../auth/people';
import { isSigned, makeToken, seal, sign } from '../auth/secrets';
import { now } from '../db/database';
import { accesses, organizations, type StoredOrganization, type StoredUser, users } from '../db/tables';
import { managedPersonJoined } from '../events';
import { deleteFile, storeImage } from '../files/files';
import { caller, seenBy } from '../http/caller';
import { describedFailure, failure, found } from '../http/errors';
import { boolean, type Check, fields, filledText, integer, listOf, oneOf, optional, orNull, recordOf, text } from '../http/parameters';
import { syncMe, syncOrganization } from '../http/pushes';
import { route, type Upload } from '../http/route';
import { translate } from '../http/translate';
import { appearance } from '../lists/appearance';
import { makeInbox } from '../lists/inbox';

/**
 * The accepted values come from the keys of apps, so an edition added there is accepted here too.
 */
const appType = oneOf(...(Object.keys(apps) as AppType[]));
/**
 * Lets people use some member routes on themselves. The id from the path is resolved with
 * users.find, as in the handlers of those routes, so both mean the same user.
 */
const isMe = (user: StoredUser, { userId }: Record<string, string>) => users.find(userId)?.id === user.id;

/**
 * Builds one optional boolean check for each name: flags('samlIsEnabled') gives an object with
 * that single key. The const type parameter keeps the names as literals, and the cast restores
 * them because Object.fromEntries loses them, so a misspelt field of the body is a type error.
 */
const flags = <const Names extends readonly string[]>(...names: Names) =>
  Object.fromEntries(names.map((name) => [name, optional(boolean)])) as { [Name in Names[number]]: ReturnType<typeof optional<boolean>> };

const address: Check<string> = (value, name) => {
  // Lower case gives IPv6 addresses one spelling, whichever way their letters were typed.
  const given = filledText(value, name).toLowerCase();
  if (!isAddress(given)) throw describedFailure('API_VALIDATION_FAILED', 'ERRORS.INVALID_IP_ADDRESS');
  return given;
};
const settings = {
  installableApps: optional(recordOf(boolean)),
  hideAppSelector: optional(boolean),
  hideActivitiesInMode: optional(recordOf(boolean)),
  hideActivityTimestamps: optional(boolean),
  preventExternalUserAccesses: optional(boolean),
  ipAddressRestrictions: optional(listOf(fields({ addresses: listOf(address) }))),
};

type Picture = 'imageId' | 'coverImageId';
/** Images of the organization have no owner, so that they stay when the user who uploaded them deletes their account. */
const storePicture = (file: Upload) => storeImage(file, { audience: 'users', userId: null }).id;
/**
 * Serves upload and removal alike; an id of null clears the picture. The former file is deleted
 * here, so nothing else may still refer to it.
 */
const setPicture = (organization: StoredOrganization, key: Picture, id: number | null) => {
  deleteFile(organization[key]);
  return toOrganization(changeOrganization(organization, { [key]: id }));
};

const DAY = 24 * 60 * 60 * 1000;
/** Valid once: it signs the user's current organization, which changes afterwards. */
const acquisitionHash = ({ id, organizationId }: StoredUser, acquirerId: number, time: number) =>
  `${time}.${sign('acquisition', id, organizationId ?? 0, acquirerId, time)}`;
/**
 * Gives the organization that the link names, or fails. It must be called with the signed-in user,
 * since the signature covers that user's id: a link opened from another account does not match.
 */
function demandAcquisition(user: StoredUser, organizationId: string | number, hash: string): StoredOrganization {
  // The hash has the form "time.signature". Without a dot the signature falls back to empty text,
  // so that isSigned still receives a string.
  const [time, signature = ''] = hash.split('.');
  const organization = organizations.find(organizationId);
  // The values and their order must be the same as in acquisitionHash, or no link would verify.
  // That includes the 0 that stands in for a missing organization.
  const isValid = organization && isSigned(signature, 'acquisition', user.id, user.organizationId ?? 0, organization.id, Number(time));
  if (!isValid) throw failure('HASH_INVALID');
  // The age is tested after the signature, because the time is read from the link and means
  // nothing until it is verified. A link that is exactly seven days old, 604,800,000 milliseconds,
  // still passes.
  if (Date.now() - Number(time) > 7 * DAY) throw failure('TIMESTAMP_INVALID');
  return organization;
}

/**
 * Changes nothing about the account; it only mails the link. The hash is made from the person's
 * present organization, so the link stops matching as soon as that changes.
 */
function askToManage({ id, name }: StoredOrganization, person: StoredUser): void {
  const { email } = toUser(person);
  if (!email) throw failure('NOT_ELIGIBLE', 'This person has no address.');
  const link = `/organization-acquisition/${id}/${acquisitionHash(person, id, Date.now())}`;
  // The texts are translated inside the callback, so this happens under the view of the person who
  // gets the mail and not of whoever caused it.
  seenBy(person, () =>
    sendMail(email, translate('MAILS.MANAGEMENT.SUBJECT', { name }), translate('MAILS.MANAGEMENT.TEXT', { name }), link),
  );
}
// Registered once, when this module is loaded. Somebody whose account is already managed gets no
// mail.
managedPersonJoined.listen((organizationId, userId) => {
  const user = found(users.get(userId));
  // as in `acquisition`: the organization that manages the account decides first
  if (!isManaged(user)) askToManage(found(organizations.get(organizationId)), user);
});

/** Members can be added without their consent, so an organization may change the editions only of users whom it manages. */
function findUserForApps(organization: StoredOrganization, userId: string): StoredUser {
  const user = found(users.find(userId));
  // Singles out members whose account belongs elsewhere, to give them a reason in the error.
  // Everybody else is left to findManaged, which decides whether the organization manages the
  // user.
  if (user.organizationId !== organization.id && accesses.first({ organizationId: organization.id, userId: user.id })) {
    throw failure('FORBIDDEN', 'The organization does not manage this user.');
  }
  return findManaged(organization, userId);
}

/**
 * Takes the complete new list, since the update replaces the stored one; callers derive it from
 * the user they have just read. Both pushes follow the update, so that they find the new state.
 */
function changeApps(organization: StoredOrganization, user: StoredUser, appInstances: StoredUser['appInstances']): void {
  users.update(user.id, { appInstances });
  syncMe(user.id);
  syncOrganization(organization.id);
}

export default [
  route('GET /api/v1/users/me/organizations', 'user', {
    handle: ({ user }) => ({ organizations: organizationsOf(user.id), myOrganizationId: user.organizationId }),
  }),
  route('GET /api/v1/users/me/organization-details', 'user', {
    handle: ({ user }) => toDetails(found(organizations.get(user.organizationId))),
  }),
  route('GET /api/v1/organizations/:organizationId/details', 'organization: getOrganizationDetails', {
    handle: ({ organization }) => toDetails(organization),
  }),
  route('GET /api/v1/organizations/:organizationId/resources', 'organization: getOrganizationAccesses', {
    handle: ({ organization, grant }) => organizationResources(organization, grant),
  }),
  route('GET /api/v1/organizations/:organizationId/users', 'organization: getOrganizationUsers', {
    handle: ({ organization }) => ({ users: organizationUsers(organization.id) }),
  }),

  route('PUT /api/v1/organizations/:organizationId', 'organization: updateOrganization', {
    body: {
      name: optional(orNull(text)),
      ...appearance,
    },
    // A name of null is stored as empty text, while a missing name leaves the stored one alone.
    handle: ({ organization, body: { name, ...values } }) =>
      toOrganization(changeOrganization(organization, { ...values, ...(name === undefined ? {} : { name: name ?? '' }) })),
  }),
  route('PUT /api/v1/organizations/:organizationId/permissions', 'organization: updateOrganization', {
    body: flags(
      'canUsersDeleteThemselves',
      'canUsersChangeTheirEmails',
      'canUsersChangeTheirNames',
      'canUsersChangeTheirUsernames',
      'canUsersLoginWithPassword',
      'canUsersLoginWithGoogle',
      'canUsersLoginWithFacebook',
      'canUsersLoginWithMicrosoft',
      'canUsersLoginWithTrello',
      'allowManualProvisioning',
    ),
    handle({ organization, body }) {
      demandOwnSession();
      // Compares with false because undefined means that the flag was not sent. Passwords can be
      // switched off only while single sign-on is enabled, and the route for SAML keeps the same
      // rule from its side.
      if (body.canUsersLoginWithPassword === false && !organization.samlIsEnabled) {
        throw failure('NO_SIGN_IN_LEFT');
      }
      return toDetails(changeOrganization(organization, body));
    },
  }),
  route('PUT /api/v1/organizations/:organizationId/settings', 'organization: updateOrganization', {
    body: settings,
    handle({ organization, body }) {
      // Only a change of the address restrictions demands the user's own session. An empty list is
      // truthy, so lifting the restrictions demands it too.
      if (body.ipAddressRestrictions) demandOwnSession();
      // Joins the groups into one list: two groups with two addresses and one address give three.
      const allowed = (body.ipAddressRestrictions ?? []).flatMap(({ addresses }) => addresses);
      // The caller's own address must be among the allowed ones, or saving would lock them out. An
      // empty list restricts nothing and skips the test.
      if (allowed.length && !isAmong(caller().ip, allowed)) {
        // the settings show the description
        throw describedFailure('API_VALIDATION_FAILED', 'ERRORS.OWN_IP_ADDRESS_MISSING');
      }
      // of these records, clients send only what they change
      const before = organization.settings;
      for (const key of ['installableApps', 'hideActivitiesInMode'] as const) {
        // The spread below replaces whole values, so without this merge a partial record would
        // erase its other keys. Stored { a: true, b: false } and sent { b: true } become { a:
        // true, b: true }. A key can therefore be changed this way but not removed.
        if (body[key]) body[key] = { ...before?.[key], ...body[key] };
      }
      // Settings that were not sent keep their stored value. ipAddressRestrictions is not merged,
      // so clients have to send it in full.
      return toDetails(changeOrganization(organization, { settings: { ...before, ...body } }));
    },
  }),
  route('PUT /api/v1/organizations/:organizationId/saml', 'organization: updateOrganization', {
    body: {
      ...flags('samlIsEnabled', 'samlProvisionUsers'),
      samlLoginUrl: optional(orNull(text)),
      samlEntityId: optional(orNull(text)),
      samlCertificate: optional(orNull(text)),
    },
    handle({ organization, body }) {
      demandOwnSession();
      // Lays the sent values over the stored ones, so the checks below judge the state that would
      // result, even if a request carries a single field.
      const { samlIsEnabled, samlLoginUrl, samlEntityId, samlCertificate } = { ...organization, ...body };
      // Parses only after canParse has agreed, since the constructor would throw otherwise.
      // Schemes other than http and https are refused.
      if (samlLoginUrl && !(URL.canParse(samlLoginUrl) && /^https?:$/.test(new URL(samlLoginUrl).protocol))) {
        throw describedFailure('API_VALIDATION_FAILED', 'ERRORS.INVALID_LOGIN_URL');
      }
      if (samlCertificate && !isCertificate(samlCertificate)) throw describedFailure('API_VALIDATION_FAILED', 'ERRORS.INVALID_CERTIFICATE');
      // The counterpart of the rule for passwords: single sign-on cannot be switched off while
      // passwords are off, because the users would have no way in.
      if (organization.samlIsEnabled && !samlIsEnabled && organization.canUsersLoginWithPassword === false) {
        throw failure('NO_SIGN_IN_LEFT');
      }
      // Applies while single sign-on stays enabled as well, so sending samlCertificate as null is
      // refused until it is disabled.
      if (samlIsEnabled && !(samlLoginUrl && samlEntityId && samlCertificate)) {
        throw failure('API_VALIDATION_FAILED', 'Single sign-on needs an address, an entity id and a certificate.');
      }
      return toDetails(changeOrganization(organization, body));
    },
  }),
  route('PUT /api/v1/organizations/:organizationId/scim', 'organization: updateOrganization', {
    body: { scimIsEnabled: boolean },
    handle({ organization, body }) {
      demandOwnSession();
      // A secret is made only if there is none yet. Switching SCIM off and on again keeps the old
      // one, so a connected directory needs no new setup.
      return toDetails(changeOrganization(organization, { sealedScimSecret: organization.sealedScimSecret ?? seal(makeToken()), ...body }));
    },
  }),
  route('PUT /api/v1/organizations/:organizationId/scim/secret', 'organization: updateOrganization', {
    handle({ organization }) {
      demandOwnSession();
      // Overwrites the secret whether or not there was one, so whatever uses SCIM must be given
      // the new one.
      return toDetails(changeOrganization(organization, { sealedScimSecret: seal(makeToken()) }));
    },
  }),

  route('POST /api/v1/organizations/:organizationId/image', 'organization: updateOrganization', {
    // The new image is stored before setPicture runs, because arguments are evaluated first. If
    // storing fails, the former picture and its file remain.
    handle: ({ organization, file }) => setPicture(organization, 'imageId', storePicture(file)),
  }),
  route('DELETE /api/v1/organizations/:organizationId/image', 'organization: updateOrganization', {
    handle: ({ organization }) => setPicture(organization, 'imageId', null),
  }),
  route('POST /api/v1/organizations/:organizationId/cover', 'organization: updateOrganization', {
    handle: ({ organization, file }) => setPicture(organization, 'coverImageId', storePicture(file)),
  }),
  route('DELETE /api/v1/organizations/:organizationId/cover', 'organization: updateOrganization', {
    handle: ({ organization }) => setPicture(organization, 'coverImageId', null),
  }),

  route('POST /api/v1/organizations/:organizationId/members', 'organization: createOrganizationAccesses', {
    body: { userId: integer },
    handle({ organization, body }) {
      const { id } = findPerson(body.userId);
      // Somebody who already has a role keeps it. Without the test, adding an owner again would go
      // on to give them the role of an ordinary user.
      if (!accesses.first({ organizationId: organization.id, userId: id })) giveRole(organization.id, id, 'organizationUser');
    },
  }),
  route('DELETE /api/v1/organizations/:organizationId/members/:userId', 'organization: deprecateOrganizationAccesses', {
    alsoFor: isMe,
    handle: ({ organization, params }) => removeMember(organization.id, found(users.find(params.userId)).id),
  }),
  route('POST /api/v1/organizations/:organizationId/members/invites', 'organization: createOrganizationAccesses', {
    body: { email: text, name: filledText },
    handle: ({ organization, body }) => ({ user: inviteMember(organization, body) }),
  }),

  route('POST /api/v1/organizations/:organizationId/users', 'organization: createOrganizationUsers', {
    body: { name: filledText, email: text },
    handle: ({ organization, body }) => makeManagedUser(organization, body),
  }),
  route('POST /api/v1/organizations/:organizationId/users/import', 'organization: createOrganizationUsers', {
    body: { users: listOf(fields({ email: text, name: text })) },
    handle({ organization, body }) {
      const result = {
        createdUsers: [] as OrganizationUser[],
        existingOrganizationUsers: [] as OrganizationUser[],
        existingExternalUsers: [] as OrganizationUser[],
      };
      // Each row is looked up when its turn comes, after the earlier ones were created, so an
      // address that is listed twice can be found the second time. The rows are handled one by
      // one, and an error in one ends the loop.
      for (const given of body.users) {
        // An unknown address gives no account, and the lookup with undefined then yields no user.
        const known = users.get(findAccountOf(given.email)?.userId);
        if (!known) result.createdUsers.push(makeManagedUser(organization, given));
        else {
          // Inside means either that the account belongs to this organization or that the person
          // holds a role in it.
          const isInside =
            known.organizationId === organization.id || accesses.first({ organizationId: organization.id, userId: known.id });
          // People from outside are described by stranger, which adds no more than the address the
          // caller already had. It is defined after the routes, which works because handlers run
          // only once the module has loaded.
          result[isInside ? 'existingOrganizationUsers' : 'existingExternalUsers'].push(
            isInside ? toOrganizationUser(known, organization.id) : stranger(known, given.email),
          );
        }
      }
      return result;
    },
  }),
  route('PUT /api/v1/organizations/:organizationId/users/:userId', 'organization: updateOrganizationUsers', {
    body: { fullname: optional(filledText), username: optional(filledText), initials: optional(text) },
    handle({ organization, params, body }) {
      // findManaged stands between the id in the path and the change, so the handler changes only
      // a user whom it returns for this organization.
      const changed = changeManaged(organization, findManaged(organization, params.userId), body);
      return { user: toOrganizationUser(changed, organization.id) };
    },
  }),
  route('DELETE /api/v1/organizations/:organizationId/users/:userId', 'organization: deleteOrganizationUsers', {
    handle({ organization, params }) {
      const user = findManaged(organization, params.userId);
      // The role has to be read before the deletion. An owner is refused even if the organization
      // manages the account; a managed user without a role passes, hence the optional access
      // below.
      const role = accesses.first({ organizationId: organization.id, userId: user.id });
      if (role?.roleId === 'organizationOwner') throw describedFailure('NOT_ELIGIBLE', 'ERRORS.NOT_FOR_OWNER');
      deleteAccount(user, 'manager');
      // The record carries the name itself, taken from the user read before the deletion, so it
      // can be shown without the account. The group of all users is refreshed before the push, so
      // that clients are told when both are done.
      recordActivity({
        type: CODES.activityTypes.DEPRECATED_ORGANIZATION_USER,
        organizationId: organization.id,
        changedData: { userDisplayname: user.fullname },
      });
      refreshGroupOfAll(organization.id);
      syncOrganization(organization.id);
    },
  }),
  route(
    'DELETE /api/v1/organizations/:organizationId/users/:userId/accesses',
    'organization: removeUsersFromWorkspacesAndListsOfOrganization',
    {
      alsoFor: isMe,
      handle: ({ organization, params }) => removeFromResources(organization.id, found(users.find(params.userId))),
    },
  ),
  route(
    'DELETE /api/v1/organizations/:organizationId/apps/:appType/users/:userId/accesses',
    'organization: removeUsersFromWorkspacesAndListsOfOrganization',
    {
      alsoFor: isMe,
      // Path parameters are not checked by the route, so appType is called by hand, with the name
      // that its error should show. The third argument narrows the removal to one app.
      handle: ({ organization, params }) =>
        removeFromResources(organization.id, found(users.find(params.userId)), appType(params.appType, 'appType')),
    },
  ),
  route('POST /api/v1/organizations/:organizationId/users/:userId/app-instances', 'organization: installAppsForOrganizationUsers', {
    body: { appType },
    handle({ organization, params, body }) {
      const user = findUserForApps(organization, params.userId);
      // Only an explicit false forbids an app. If the app or the whole record is missing from the
      // settings, it may be installed.
      if (organization.settings.installableApps?.[body.appType] === false) throw failure('FORBIDDEN_BY_ORGANIZATION');
      // Installing twice changes nothing, and returning here also avoids a second inbox.
      if (user.appInstances.some((instance) => instance.appType === body.appType)) return;
      // Comes before the app is recorded: if making the inbox fails, the user has no instance yet
      // and the call can be repeated.
      if (body.appType === 'pemmo') makeInbox(user);
      changeApps(organization, user, [...user.appInstances, { uuid: crypto.randomUUID(), appType: body.appType, created_at: now() }]);
    },
  }),
  route(
    'DELETE /api/v1/organizations/:organizationId/users/:userId/app-instances/:appType',
    'organization: uninstallAppsForOrganizationUsers',
    {
      handle({ organization, params }) {
        const user = findUserForApps(organization, params.userId);
        // installableApps is not consulted, so an app that was forbidden later can still be
        // removed. If the user does not have the app, the same list is written again.
        changeApps(
          organization,
          user,
          user.appInstances.filter((instance) => instance.appType !== params.appType),
        );
      },
    },
  ),

  route('POST /api/v1/organizations/:organizationId/acquisition', 'organization: acquireOrganizationUsers', {
    body: { userId: integer },
    handle({ organization, body }) {
      const person = findPerson(body.userId);
      if (person.organizationId === organization.id) throw describedFailure('NOT_ELIGIBLE', 'ERRORS.IS_MANAGED');
      // An account that another organization manages may be asked for only by somebody who could
      // also delete users there. The first test has already excluded this organization, so
      // organizationId means the other one.
      if (isManaged(person) && !may(caller().holder, 'deleteOrganizationUsers', 'organization', person.organizationId!)) {
        throw describedFailure('FORBIDDEN_BY_ORGANIZATION', 'ERRORS.MANAGED_BY_ANOTHER_ORGANIZATION');
      }
      // Nothing is taken over yet: the account changes only when the person confirms the link.
      askToManage(organization, person);
    },
  }),
  route('GET /api/v1/users/me/organization-acquisition/:organizationId/:hash', 'user', {
    handle({ user, params }) {
      // Checks the link without using it up, so the person can see which organization asks before
      // they decide. Only its id and name are given, as they need not be a member.
      const { id, name } = demandAcquisition(user, params.organizationId, params.hash);
      return { organization: { id, name } };
    },
  }),
  route('POST /api/v1/users/me/organization-acquisition/confirm', 'user', {
    body: { organizationId: integer, hash: text },
    handle({ user, body }) {
      demandOwnSession();
      // The link is checked again, because this route can be called without the one above and time
      // may have passed in between. It must precede acquireUser, which changes the organization
      // that the signature covers.
      const organization = demandAcquisition(user, body.organizationId, body.hash);
      acquireUser(organization.id, user);
    },
  }),
];

/** Callers who know only a person's e-mail address learn nothing else about them. */
const stranger = (user: StoredUser, email: string): OrganizationUser => ({
  ...toUser(user, { withEmail: false }),
  emails: [{ email: email.trim().toLowerCase(), isPrimary: true }],
  appInstances: [],
});
