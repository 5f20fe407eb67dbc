/** The part of SCIM 2.0 (RFC 7644) that finds, creates, renames and deactivates the users whom an organization manages. */
import { changeManaged, findManaged, provisionUser, setActive } from '../access/organizations';
import { findAccountOf, initialsOf, normalizeEmail, primaryEmailOf } from '../auth/accounts';
import { hashToken, unseal } from '../auth/secrets';
import { accesses, organizations, type StoredOrganization, type StoredUser, users } from '../db/tables';
import { caller } from '../http/caller';
import { failure } from '../http/errors';
import { boolean, fields, filledText, integer, optional, orNull, text } from '../http/parameters';
import { Reply } from '../http/replies';
import { route } from '../http/route';

function authenticate(organizationId: string): StoredOrganization {
  const organization = organizations.find(organizationId);
  const secret = organization?.scimIsEnabled && organization.sealedScimSecret;
  // compare hashes, so that the response time reveals nothing about the secret
  if (!secret || hashToken(unseal(secret)) !== hashToken(caller().unknownToken ?? '')) throw failure('UNAUTHENTICATED');
  return organization;
}

const toScimUser = (user: StoredUser) => ({
  schemas: ['urn:ietf:params:scim:schemas:core:2.0:User'],
  id: user.uuid,
  userName: primaryEmailOf(user.id)?.email,
  displayName: user.fullname,
  active: !user.deactivated_at && Boolean(accesses.first({ organizationId: user.organizationId, userId: user.id })),
});

const reply = (value: object, status = 200) => new Reply(JSON.stringify(value), { 'content-type': 'application/scim+json' }, status);

const names = {
  displayName: optional(orNull(text)),
  name: optional(orNull(fields({ formatted: optional(text), givenName: optional(text), familyName: optional(text) }))),
};
const fullnameOf = ({ displayName, name }: { displayName?: string | null; name?: Record<string, string | undefined> | null }): string =>
  (displayName || name?.formatted || [name?.givenName, name?.familyName].filter(Boolean).join(' ')).trim();

/** Identity providers look for a person with this filter before they create or change one. Any other filter is refused. */
function parseFilter(filter: string): string {
  const [, userName] = /^\s*userName\s+eq\s+"([^"\\]*)"\s*$/i.exec(filter) ?? [];
  if (userName === undefined) throw failure('API_VALIDATION_FAILED', '"filter" must be: userName eq "…".');
  return userName.toLowerCase();
}

export default [
  route('GET /api/scim/v2/organizations/:organizationId/Users', 'public', {
    query: { filter: optional(text), startIndex: optional(integer), count: optional(integer) },
    handle({ params, query }) {
      const managed = users.where({ organizationId: authenticate(params.organizationId).id });
      const wanted = query.filter === undefined ? undefined : parseFilter(query.filter);
      // a deleted account has no e-mail address left
      const found = managed.map(toScimUser).filter(({ userName }) => userName && (wanted === undefined || userName === wanted));
      const startIndex = Math.max(1, query.startIndex ?? 1);
      const Resources = found.slice(startIndex - 1, startIndex - 1 + Math.max(0, query.count ?? found.length));
      const schemas = ['urn:ietf:params:scim:api:messages:2.0:ListResponse'];
      return reply({ schemas, totalResults: found.length, startIndex, itemsPerPage: Resources.length, Resources });
    },
  }),
  route('GET /api/scim/v2/organizations/:organizationId/Users/:userId', 'public', {
    handle: ({ params }) => reply(toScimUser(findManaged(authenticate(params.organizationId), params.userId))),
  }),
  route('POST /api/scim/v2/organizations/:organizationId/Users', 'public', {
    body: { userName: filledText, active: optional(boolean), ...names },
    handle({ params, body }) {
      const organization = authenticate(params.organizationId);
      if (findAccountOf(normalizeEmail(body.userName))) {
        const detail = 'This userName already has an account.';
        return reply({ schemas: ['urn:ietf:params:scim:api:messages:2.0:Error'], scimType: 'uniqueness', detail, status: '409' }, 409);
      }
      const user = provisionUser(organization, { email: body.userName, name: fullnameOf(body) });
      return reply(toScimUser(setActive(organization.id, user, body.active ?? true)), 201);
    },
  }),
  route('PUT /api/scim/v2/organizations/:organizationId/Users/:userId', 'public', {
    body: { userName: optional(text), active: optional(boolean), ...names },
    handle({ params, body: { userName, active, ...given } }) {
      const organization = authenticate(params.organizationId);
      const user = findManaged(organization, params.userId);
      if (userName !== undefined && userName.trim().toLowerCase() !== primaryEmailOf(user.id)?.email) {
        throw failure('API_VALIDATION_FAILED', '"userName" cannot be changed.');
      }
      const fullname = fullnameOf(given);
      const isNew = fullname && fullname !== user.fullname;
      const changed = isNew ? changeManaged(organization, user, { fullname, initials: initialsOf(fullname) }) : user;
      return reply(toScimUser(active === undefined ? changed : setActive(organization.id, changed, active)));
    },
  }),
];
