import { CODES } from '../../src/shared/records';
import { toAccess, toGroup } from '../access/accesses';
import { addSubgroup, addToGroup, deleteGroup, findChangeableGroup, makeGroup, takeFromGroup, takeSubgroup } from '../access/groups';
import { recordActivity } from '../activity/activities';
import { groups } from '../db/tables';
import { filledText, integer, optional, orNull, text } from '../http/parameters';
import { syncOrganization } from '../http/pushes';
import { route } from '../http/route';

export default [
  route('POST /api/v1/organizations/:organizationId/groups', 'organization: createOrganizationGroups', {
    body: { name: filledText },
    handle({ organization, body }) {
      const { group, access } = makeGroup({ organizationId: organization.id, ...body });
      recordActivity({
        type: CODES.activityTypes.CREATED_ORGANIZATION_GROUP,
        organizationId: organization.id,
        changedData: { groupName: group.name },
      });
      syncOrganization(organization.id);
      return { group: toGroup(group), access: toAccess(access) };
    },
  }),
  route('PUT /api/v1/organizations/:organizationId/groups/:groupId', 'organization: updateOrganizationGroups', {
    body: { name: optional(filledText), description: optional(orNull(text)) },
    handle({ organization, params, body }) {
      const group = findChangeableGroup(organization.id, params.groupId);
      syncOrganization(organization.id);
      return toGroup(groups.update(group.id, body));
    },
  }),
  route('DELETE /api/v1/organizations/:organizationId/groups/:groupId', 'organization: deleteOrganizationGroups', {
    handle: ({ organization, params }) => deleteGroup(findChangeableGroup(organization.id, params.groupId)),
  }),

  route('POST /api/v1/organizations/:organizationId/groups/:groupId/subgroups', 'organization: updateOrganizationGroupMemberships', {
    body: { subgroupId: integer },
    handle({ organization, params, body }) {
      const group = findChangeableGroup(organization.id, params.groupId);
      return addSubgroup(group, findChangeableGroup(organization.id, body.subgroupId));
    },
  }),
  route(
    'DELETE /api/v1/organizations/:organizationId/groups/:groupId/subgroups/:subgroupId',
    'organization: updateOrganizationGroupMemberships',
    {
      handle: ({ organization, params }) =>
        takeSubgroup(findChangeableGroup(organization.id, params.groupId), integer(params.subgroupId, 'subgroupId')),
    },
  ),
  route('POST /api/v1/organizations/:organizationId/groups/:groupId/users', 'organization: updateOrganizationGroupMemberships', {
    body: { userId: integer },
    handle: ({ organization, params, body }) => addToGroup(findChangeableGroup(organization.id, params.groupId), body.userId),
  }),
  route('DELETE /api/v1/organizations/:organizationId/groups/:groupId/users/:userId', 'organization: updateOrganizationGroupMemberships', {
    handle: ({ organization, params }) =>
      takeFromGroup(findChangeableGroup(organization.id, params.groupId), integer(params.userId, 'userId')),
  }),
];
