import { sortBy } from 'lodash-es';
import { apps } from '../../src/shared/editions';
import { type AdminMember, type AdminOrganization, type AppType, CODES } from '../../src/shared/records';
import { userIdsOf } from '../access/accesses';
import { memberIdsOfOrganization } from '../access/groups';
import { acquireUser, changeOrganization, giveRole, resourcesOf, toOrganizationUser } from '../access/organizations';
import { deleteAccount, describeSuccession } from '../access/succession';
import { demandOwnSession, findEmail } from '../auth/accounts';
import { toCurrentUser } from '../auth/people';
import { forgetTwoFactor } from '../auth/twoFactor';
import { now } from '../db/database';
import { accesses, emails, organizations, type StoredOrganization, users, workspaces } from '../db/tables';
import { backgrounds, catalogue, toBackground, withdrawBackground } from '../files/backgrounds';
import { files } from '../files/files';
import { failure, found } from '../http/errors';
import { amount, boolean, type Check, fields, filledText, listOf, oneOf, optional, orNull, text } from '../http/parameters';
import { syncMe } from '../http/pushes';
import { withHeaders } from '../http/replies';
import { route } from '../http/route';

const PAGE_SIZE = 25;

function toAdminOrganization({ id, name, showAsOrganization, frozen_at = null }: StoredOrganization): AdminOrganization {
  const toMembers = (ids: Iterable<number>): AdminMember[] =>
    users
      .where({ id: [...ids] })
      .filter(({ deprecated_at }) => !deprecated_at)
      .map((user) => {
        const { roleId = null, ...shown } = toOrganizationUser(user, id);
        return { ...shown, roleId, emails: emails.where({ userId: user.id }).map(({ email }) => ({ email })) };
      });
  const memberIds = memberIdsOfOrganization(id);
  const held = resourcesOf(id);
  const holderIds = [
    ...held.workspaces.flatMap(({ id }) => userIdsOf({ workspaceId: id })),
    ...held.lists.flatMap(({ id }) => userIdsOf({ listId: id })),
  ];
  const members = toMembers(memberIds);
  const { fullname, emails: ownerEmails = [] } = members.find(({ roleId }) => roleId === 'organizationOwner') ?? {};
  const externalUsers = toMembers(new Set(holderIds.filter((userId) => !memberIds.has(userId))));
  return { id, name, showAsOrganization, frozen_at, owner: { fullname, emails: ownerEmails }, users: members, externalUsers };
}

const findOrganization = ({ organizationId }: { organizationId: string }) => found(organizations.find(organizationId));

function findLiveUser(id: string | number | undefined) {
  const user = id === undefined ? undefined : users.find(id);
  return user && !user.deprecated_at ? user : undefined;
}

/** Operators see an account, but not the secrets that would let them act as its owner. */
const toInspectedUser = (user?: { id: number }) => withHeaders(user ? { ...toCurrentUser(user.id), api_key: null, tokens: {} } : null, {});

const publicImage: Check<string> = (value, name) => {
  const file = files.find(text(value, name));
  if (!file?.isImage || file.audience !== 'everybody')
    throw failure('API_VALIDATION_FAILED', `"${name}" must be a picture that an operator uploaded.`);
  return file.shortId;
};
const { ADMIN_COLOR, ADMIN_IMAGE, ADMIN_TEXTURE, ADMIN_THEMES } = CODES.backgroundTypes;
const background = {
  type: oneOf(ADMIN_COLOR, ADMIN_IMAGE, ADMIN_TEXTURE, ADMIN_THEMES),
  theme: oneOf(...Object.values(CODES.backgroundThemes)),
  style: optional(orNull(oneOf(...Object.values(CODES.backgroundStyles)))),
  colorHex: orNull(text),
  fileId: orNull(publicImage),
  previewFileShortId: orNull(publicImage),
  resourceTags: listOf(fields({ tag: filledText, appType: oneOf(...(Object.keys(apps) as AppType[])) })),
};
const findInCatalogue = ({ backgroundId }: { backgroundId: string }) => found(catalogue().find(({ id }) => String(id) === backgroundId));

export default [
  route('GET /api/internal/admin/organizations', 'admin', {
    query: { skip: optional(amount), email: optional(text) },
    handle({ query: { skip = 0, email } }) {
      const userId = email ? (findEmail(email)?.userId ?? 0) : null;
      const memberships = userId === null ? [] : accesses.where({ userId });
      const isOwn = ({ id }: StoredOrganization) =>
        memberships.some(({ organizationId, roleId }) => organizationId === id && roleId === 'organizationOwner');
      const all =
        userId === null
          ? organizations.select('true ORDER BY id')
          : // the console names an organization by its owner
            sortBy(
              organizations.where({ id: memberships.flatMap(({ organizationId }) => organizationId ?? []) }),
              (organization) => !isOwn(organization),
            );
      return { total: all.length, organizations: all.slice(skip, skip + PAGE_SIZE).map(toAdminOrganization) };
    },
  }),
  route('GET /api/internal/admin/organizations/:organizationId', 'admin', {
    handle: ({ params }) => toAdminOrganization(findOrganization(params)),
  }),
  route('PUT /api/internal/admin/organizations/:organizationId', 'admin', {
    body: { showAsOrganization: boolean },
    handle({ params, body }) {
      if (!body.showAsOrganization) throw failure('NOT_ELIGIBLE', 'An organization cannot become a private one again.');
      return toAdminOrganization(changeOrganization(findOrganization(params), body));
    },
  }),
  route('PUT /api/internal/admin/organizations/:organizationId/freeze', 'admin', {
    handle: ({ params }) => void organizations.update(findOrganization(params).id, { frozen_at: now() }),
  }),
  route('PUT /api/internal/admin/organizations/:organizationId/unfreeze', 'admin', {
    handle: ({ params }) => void organizations.update(findOrganization(params).id, { frozen_at: null }),
  }),
  route('PUT /api/internal/admin/organizations/:organizationId/add-from-email-domain', 'admin', {
    body: { domain: filledText },
    handle({ params, body }) {
      const organization = findOrganization(params);
      // only confirmed e-mail addresses count: anybody can add one that is not theirs
      const matching = emails
        .select('true')
        .filter(({ email, isVerified }) => isVerified && email.endsWith(`@${body.domain.toLowerCase()}`));
      for (const { userId } of matching) {
        if (!accesses.first({ organizationId: organization.id, userId })) giveRole(organization.id, userId, 'organizationUser');
      }
      return toAdminOrganization(organization);
    },
  }),
  route('PUT /api/internal/admin/transfer/organizations/:organizationId/users/:userId', 'admin', {
    handle({ params }) {
      demandOwnSession();
      const organization = findOrganization(params);
      acquireUser(organization.id, found(findLiveUser(params.userId)));
      return toAdminOrganization(organization);
    },
  }),

  route('GET /api/internal/admin/backgrounds', 'admin', { handle: () => catalogue().map(toBackground) }),
  route('POST /api/internal/admin/backgrounds', 'admin', {
    body: background,
    handle: ({ body }) => toBackground(backgrounds.insert({ ...body, style: body.style ?? null, userId: null, listId: null })),
  }),
  route('PUT /api/internal/admin/backgrounds/:backgroundId', 'admin', {
    body: background,
    handle: ({ params, body }) => toBackground(backgrounds.update(findInCatalogue(params).id, { ...body, style: body.style ?? null })),
  }),
  route('DELETE /api/internal/admin/backgrounds/:backgroundId', 'admin', {
    handle: ({ params }) => withdrawBackground(findInCatalogue(params)),
  }),

  route('GET /api/v1/users/find-user-by-email', 'admin', {
    query: { email: text },
    handle: ({ query }) => toInspectedUser(findLiveUser(findEmail(query.email)?.userId)),
  }),
  route('GET /api/v1/users/:userId', 'admin', { handle: ({ params }) => toInspectedUser(findLiveUser(params.userId)) }),
  route('GET /api/v1/users/:userId/succession', 'admin', {
    handle: ({ params }) => describeSuccession(found(findLiveUser(params.userId)), 'manager'),
  }),
  route('DELETE /api/v1/users/:userId', 'admin', {
    handle: ({ params }) => void deleteAccount(found(findLiveUser(params.userId)), 'manager'),
  }),
  route('GET /api/v1/users/:userId/workspaces', 'admin', {
    handle({ params }) {
      const held = accesses.where({ userId: found(findLiveUser(params.userId)).id });
      return workspaces.where({ id: held.flatMap(({ workspaceId }) => workspaceId ?? []), deprecated_at: null });
    },
  }),
  route('DELETE /api/internal/users/:userId/twofactor/setup', 'admin', {
    handle({ params }) {
      const user = found(findLiveUser(params.userId));
      forgetTwoFactor(user.id);
      syncMe(user.id);
      return toInspectedUser(user);
    },
  }),
];
