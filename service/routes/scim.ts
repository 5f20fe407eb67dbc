/** The part of SCIM 2.0 (RFC 7644) that lists, creates and deactivates the users whom an organization manages. */
import { giveRole, provisionUser, removeFromResources, removeMember } from '../access/organizations';
import { endSessions } from '../auth/accounts';
import { hashToken, unseal } from '../auth/secrets';
import { accesses, emails, organizations, type StoredOrganization, type StoredUser, users } from '../db/tables';
import { caller } from '../http/caller';
import { failure } from '../http/errors';
import { boolean, filledText, optional, text } from '../http/parameters';
import { Reply } from '../http/replies';
import { route } from '../http/route';

function authenticate(organizationId: string): StoredOrganization {
  const organization = organizations.find(organizationId);
  const secret = organization?.scimIsEnabled && organization.sealedScimSecret;
  // compare hashes, so that the response time reveals nothing about the secret
  if (!secret || hashToken(unseal(secret)) !== hashToken(caller().unknownToken ?? '')) throw failure('UNAUTHENTICATED');
  return organization;
}

const isActive = ({ id, organizationId }: StoredUser) => Boolean(accesses.first({ organizationId, userId: id }));

const toScimUser = (user: StoredUser) => ({
  schemas: ['urn:ietf:params:scim:schemas:core:2.0:User'],
  id: user.uuid,
  userName: emails.where({ userId: user.id }).find(({ isPrimary }) => isPrimary)?.email,
  displayName: user.fullname,
  active: isActive(user),
});

const reply = (value: object, status = 200) => new Reply(JSON.stringify(value), { 'content-type': 'application/scim+json' }, status);

/** Deactivated users keep their account, but lose their role, groups, accesses and sessions. */
function setActive(params: { organizationId: string; userId: string }, active: boolean): StoredUser {
  const organization = authenticate(params.organizationId);
  const user = users.find(params.userId);
  if (user?.organizationId !== organization.id) throw failure('NOT_FOUND');
  if (active === isActive(user)) return user;
  if (active) giveRole(organization.id, user.id, 'organizationUser');
  else {
    removeFromResources(organization.id, user.id);
    removeMember(organization.id, user.id);
    endSessions(user.id);
  }
  return user;
}

export default [
  route('GET /api/scim/v2/organizations/:organizationId/Users', 'public', {
    handle({ params }) {
      const managed = users.where({ organizationId: authenticate(params.organizationId).id });
      // a deleted account has no e-mail address left
      const Resources = managed.map(toScimUser).filter(({ userName }) => userName);
      return reply({ schemas: ['urn:ietf:params:scim:api:messages:2.0:ListResponse'], totalResults: Resources.length, Resources });
    },
  }),
  route('POST /api/scim/v2/organizations/:organizationId/Users', 'public', {
    body: { userName: filledText, displayName: optional(text) },
    handle: ({ params, body }) =>
      reply(toScimUser(provisionUser(authenticate(params.organizationId), { email: body.userName, name: body.displayName ?? '' })), 201),
  }),
  route('PUT /api/scim/v2/organizations/:organizationId/Users/:userId', 'public', {
    body: { active: boolean },
    handle: ({ params, body }) => reply(toScimUser(setActive(params, body.active))),
  }),
];
