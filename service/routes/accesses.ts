import { pick } from 'lodash-es';
import { type AccessesResponse, CODES, type ListRoleId, type OrganizationRoleId, type WorkspaceRoleId } from '../../src/shared/records';
import { roles } from '../../src/shared/roles';
import { keepChangesOfOthers } from '../../src/shared/utils/entries/mergeChanges';
import {
  accessesTo,
  keptInList,
  keptInWorkspace,
  narrowedAccesses,
  ownAccesses,
  toAccess,
  toOwnAccess,
  userIdsOf,
  withPeople,
} from '../access/accesses';
import { findPerson } from '../access/acquaintances';
import { changeRole, findRole, giveRole, takeRole } from '../access/organizations';
import { accessesForVisitors } from '../access/profiles';
import { accessesOf, grantOf, groupIdsOf, holdsInOrganization, refuseVisitors } from '../access/rights';
import {
  changeAccess,
  findAccess,
  giveByPassword,
  invitationsTo,
  invite,
  removeAccess,
  removeFromLists,
  replaceMember,
  type Shared,
  share,
  takeAlong,
  transfer,
} from '../access/sharing';
import { demandOwnSession } from '../auth/accounts';
import { toUser } from '../auth/people';
import { accesses, lists, type StoredUser, users, workspaces } from '../db/tables';
import { filterTree } from '../entries/queryParameters';
import { caller } from '../http/caller';
import { failure, found } from '../http/errors';
import { fields, filledText, integer, listOf, oneOf, optional, orNull, stamp, text, uuid } from '../http/parameters';
import { route } from '../http/route';

/** The roles that can be given. There is one owner, who changes by a transfer alone. */
const rolesOf = <Id extends string>(wanted: 'list' | 'workspace' | 'organization') =>
  oneOf(...(Object.values(roles).flatMap(({ id, scope }) => (scope === wanted && !id.endsWith('Owner') ? [id] : [])) as string[] as Id[]));
const listRole = rolesOf<ListRoleId>('list');
const workspaceRole = rolesOf<WorkspaceRoleId>('workspace');
const organizationRole = rolesOf<OrganizationRoleId>('organization');

const elementRestrictions = fields({
  mode: oneOf(...Object.values(CODES.elementRestrictionModes)),
  elementIds: listOf(integer),
});
const entryRestrictions = fields({ filter: filterTree });
const restrictions = {
  elementRestrictions: optional(orNull(elementRestrictions)),
  entryRestrictions: optional(orNull(entryRestrictions)),
};

const holder = { uuid: optional(uuid), userUUID: optional(orNull(uuid)), groupUUID: optional(orNull(uuid)) };
const invitation = { email: text, name: filledText };

/** Users may always give up their own access. */
const isOwnAccess = ({ id }: StoredUser, { accessAllId }: Record<string, string>) => accesses.find(accessAllId)?.userId === id;
const isOperator = ({ isSuperAdmin }: StoredUser) => isSuperAdmin;

/** Everybody with access, also through a group or, for a list, its workspace. */
const peopleOf = (place: Shared) => {
  const ids = userIdsOf(place);
  const withEmail = ids.includes(caller().user?.id ?? 0);
  return users.where({ id: ids }).map((user) => toUser(user, { withEmail }));
};

const mayRemoveAccesses = holdsInOrganization('deprecateOrganizationResourceAccess');
const mayTransfer = holdsInOrganization('transferOwnershipOfOrganizationResource');

export default [
  route('GET /api/v1/users/me/accesses', 'user', { handle: ({ user }) => accessesOf(user.id).map(toOwnAccess) }),
  route('GET /api/v1/users/me/sync-accesses', 'user', { handle: () => ownAccesses(caller().holder) }),
  route('GET /api/v1/users/me/accesses/:accessAllId', 'public', {
    handle({ user, params }) {
      const access = found(accesses.find(params.accessAllId));
      const { holder, session } = caller();
      const isHeld =
        (access.id === session?.accessId && access.listId && grantOf(holder, 'list', access.listId)) ||
        (user && (access.userId === user.id || (access.groupId && groupIdsOf(user.id).includes(access.groupId))));
      if (!isHeld) throw failure('NOT_FOUND');
      return toAccess(access);
    },
  }),

  route('GET /api/v1/lists/:listAllId/accesses', 'list: getListAccesses', {
    query: { keptBy: optional(integer) },
    handle({ list, grant, query: { keptBy } }): AccessesResponse {
      if (grant.isPublic) return accessesForVisitors(list, grant);
      const kept = keptBy ? { kept: keptInList(list, keptBy) } : {};
      return { ...accessesTo({ listId: list.id }), narrowed: narrowedAccesses(list), ...kept };
    },
  }),
  route('POST /api/v1/lists/:listAllId/accesses', 'list: createListAccesses', {
    body: {
      ...holder,
      ...restrictions,
      roleId: optional(listRole),
      provider: optional(orNull(oneOf(CODES.accessProviders.PASSWORD))),
      providerData: optional(orNull(fields({ name: text, password: optional(text), expires_at: optional(orNull(stamp)) }))),
    },
    handle({ list, body: { userUUID, groupUUID, provider, providerData, roleId, ...given } }) {
      const place = { listId: list.id };
      if (!provider) return share(place, { userUUID, groupUUID }, { roleId: roleId ?? 'listAdmin', ...given });
      const { name, password, expires_at = null } = providerData ?? {};
      if (!name || !password) throw failure('MISSING_PARAMETERS', 'The access needs a name and a password.');
      return giveByPassword(place, { name, password, expires_at }, { roleId: roleId ?? 'readOnlyListUser', ...given });
    },
  }),
  route('PUT /api/v1/lists/:listAllId/accesses/:accessAllId', 'list: assignRolesInList', {
    body: { ...restrictions, roleId: optional(listRole) },
    handle({ list, params, body, formerValues }) {
      const access = findAccess({ listId: list.id }, params.accessAllId);
      // a dialog that was opened earlier does not know which fields were hidden since
      const isSameMode = body.elementRestrictions?.mode === access.elementRestrictions?.mode;
      return changeAccess(access, isSameMode ? keepChangesOfOthers(access, body, pick(formerValues, 'elementRestrictions')) : body);
    },
  }),
  route('DELETE /api/v1/lists/:listAllId/accesses/:accessAllId', 'list: deprecateListAccesses', {
    alsoFor: (user, params) => isOwnAccess(user, params) || mayRemoveAccesses(user, params),
    handle: ({ list, params }) => removeAccess(findAccess({ listId: list.id }, params.accessAllId)),
  }),
  route('GET /api/v1/lists/:listAllId/users', 'list: getListAccesses', {
    handle: ({ list, grant }) => (grant.isPublic ? accessesForVisitors(list, grant).users : peopleOf({ listId: list.id })),
  }),
  route('PUT /api/v1/lists/:listId/users/:userId/replace', 'list: createListAccesses', {
    body: { replacementUserId: integer },
    handle: ({ list, params, body }) => replaceMember(list, integer(params.userId, 'userId'), body.replacementUserId),
  }),
  route('GET /api/v1/lists/:listAllId/invites', 'list: getListAccesses', {
    handle({ list, grant }) {
      refuseVisitors(grant);
      return invitationsTo({ listId: list.id });
    },
  }),
  route('POST /api/v1/lists/:listAllId/invites', 'list: createListAccesses', {
    body: { ...invitation, roleId: optional(listRole) },
    handle: ({ list, body }) => invite({ listId: list.id }, { roleId: 'listAdmin', ...body }),
  }),
  route('PUT /api/v1/lists/:listAllId/owner/:userAllId', 'list: transferOwnershipOfList', {
    alsoFor: (user, params) => isOperator(user) || mayTransfer(user, params),
    handle({ list, params }) {
      demandOwnSession();
      transfer({ listId: list.id }, params.userAllId);
      return lists.get(list.id);
    },
  }),

  route('GET /api/v1/workspaces/:workspaceAllId/accesses', 'workspace: getWorkspaceAccesses', {
    query: { keptBy: optional(integer) },
    handle: ({ workspace: { id }, query: { keptBy } }) => ({
      ...accessesTo({ workspaceId: id }),
      ...(keptBy ? { kept: keptInWorkspace(id, keptBy) } : {}),
    }),
  }),
  route('POST /api/v1/workspaces/:workspaceAllId/accesses', 'workspace: createWorkspaceAccesses', {
    body: { ...holder, roleId: optional(workspaceRole) },
    handle: ({ workspace, body: { userUUID, groupUUID, roleId = 'workspaceAdmin', uuid } }) =>
      share({ workspaceId: workspace.id }, { userUUID, groupUUID }, { roleId, ...(uuid ? { uuid } : {}) }),
  }),
  route('PUT /api/v1/workspaces/:workspaceAllId/accesses/:accessAllId', 'workspace: assignRolesInWorkspace', {
    body: { roleId: workspaceRole },
    handle: ({ workspace, params, body }) => changeAccess(findAccess({ workspaceId: workspace.id }, params.accessAllId), body),
  }),
  route('DELETE /api/v1/workspaces/:workspaceAllId/accesses/:accessAllId', 'workspace: deprecateWorkspaceAccesses', {
    alsoFor: (user, params) => isOwnAccess(user, params) || mayRemoveAccesses(user, params),
    query: { alsoFromLists: optional(listOf(integer)) },
    handle({ workspace, params, query: { alsoFromLists } }) {
      const access = findAccess({ workspaceId: workspace.id }, params.accessAllId);
      if (alsoFromLists && access.userId) removeFromLists(workspace.id, access.userId, alsoFromLists);
      return removeAccess(access);
    },
  }),
  route('GET /api/v1/workspaces/:workspaceAllId/users', 'workspace: getWorkspaceAccesses', {
    handle: ({ workspace }) => peopleOf({ workspaceId: workspace.id }),
  }),
  route('DELETE /api/v1/workspaces/:workspaceAllId/users/:userAllId', 'workspace: deprecateWorkspaceAccesses', {
    alsoFor: (user, { userAllId }) => users.find(userAllId)?.id === user.id,
    handle({ workspace, params }) {
      const userId = found(users.find(params.userAllId)).id;
      return removeAccess(found(accesses.first({ workspaceId: workspace.id, userId })));
    },
  }),
  route('POST /api/v1/workspaces/:workspaceAllId/invites', 'workspace: createWorkspaceAccesses', {
    body: { ...invitation, roleId: optional(workspaceRole) },
    handle: ({ workspace, body }) => invite({ workspaceId: workspace.id }, { roleId: 'workspaceAdmin', ...body }),
  }),
  route('PUT /api/v1/workspaces/:workspaceAllId/owner/:userAllId', 'workspace: transferOwnershipOfWorkspace', {
    alsoFor: (user, params) => isOperator(user) || mayTransfer(user, params),
    handle({ workspace, params, user }) {
      demandOwnSession();
      const heir = transfer({ workspaceId: workspace.id }, params.userAllId);
      if (!user?.isSuperAdmin) takeAlong(workspace, heir);
      return workspaces.get(workspace.id);
    },
  }),

  route('GET /api/v1/organizations/:organizationId/accesses', 'organization: getOrganizationAccesses', {
    handle: ({ organization }) => accessesTo({ organizationId: organization.id }),
  }),
  route('POST /api/v1/organizations/:organizationId/accesses', 'organization: createOrganizationAccesses', {
    body: { uuid: optional(uuid), userId: integer, roleId: organizationRole },
    handle({ organization, body }) {
      demandOwnSession();
      const { accesses, ...people } = withPeople([giveRole(organization.id, findPerson(body.userId).id, body.roleId, body.uuid)]);
      return { access: accesses[0], ...people };
    },
  }),
  route('PUT /api/v1/organizations/:organizationId/accesses/:accessAllId', 'organization: updateOrganizationAccesses', {
    body: { roleId: organizationRole },
    handle({ organization, params, body }) {
      demandOwnSession();
      return { access: toAccess(changeRole(findRole(organization.id, params.accessAllId), body.roleId)) };
    },
  }),
  route('DELETE /api/v1/organizations/:organizationId/accesses/:accessAllId', 'organization: deprecateOrganizationAccesses', {
    handle: ({ organization, params }) => ({ access: toAccess(takeRole(findRole(organization.id, params.accessAllId))) }),
  }),
];
