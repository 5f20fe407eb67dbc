import { mirrored } from './mirrored';
import type { RoleId } from './records';

/** The kinds of resources that have roles. */
export const roleScopes = mirrored(['list', 'workspace', 'organization', 'oauthClient']);
export type RoleScope = keyof typeof roleScopes;

export const permissions = mirrored([
  // lists
  'getList',
  'updateList',
  'updateListVisibility',
  'deprecateList',
  'deleteList',
  'getListAccesses',
  'createListAccesses',
  'deprecateListAccesses',
  'getListActivities',
  'createListActivities',
  'updateListActivities',
  'deprecateListActivities',
  'getListEntries',
  'createListEntries',
  'updateListEntries',
  'deprecateListEntries',
  'getListElements',
  'getDeprecatedListElements',
  'createListElements',
  'updateListElements',
  'reorderListElements',
  'deprecateListElements',
  'getListFilters',
  'createListFilters',
  'updateListFilters',
  'deprecateListFilters',
  'getListFiles',
  'createListFiles',
  'updateListFiles',
  'deprecateListFiles',
  'updateCategoriesSortOrder',
  'getListViews',
  'createListViews',
  'updateListViews',
  'reorderListViews',
  'deprecateListViews',
  'transferOwnershipOfList',
  'moveListToAnotherWorkspace',
  'assignRolesInList',
  'getWebhooksForList',
  'createWebhooksForList',
  'publishList',
  'unpublishList',
  // workspaces
  'getWorkspace',
  'getWorkspaceViews',
  'createWorkspaceViews',
  'updateWorkspaceViews',
  'reorderWorkspaceViews',
  'deprecateWorkspaceViews',
  'createListsInWorkspace',
  'reorderListsInWorkspace',
  'updateWorkspace',
  'deprecateWorkspace',
  'getWorkspaceAccesses',
  'getListUsersOfWorkspace',
  'createWorkspaceAccesses',
  'deprecateWorkspaceAccesses',
  'getWorkspaceActivities',
  'createWorkspaceActivities',
  'updateWorkspaceActivities',
  'deprecateWorkspaceActivities',
  'transferOwnershipOfWorkspace',
  'assignRolesInWorkspace',
  'createWebhookForWorkspace',
  // organizations
  'getOrganizationAccesses',
  'createOrganizationAccesses',
  'updateOrganizationAccesses',
  'deprecateOrganizationAccesses',
  'getOrganizationUsers',
  'createOrganizationUsers',
  'deleteOrganizationUsers',
  'updateOrganizationUsers',
  'getOrganizationGroups',
  'createOrganizationGroups',
  'updateOrganizationGroups',
  'deleteOrganizationGroups',
  'updateOrganizationGroupMemberships',
  'updateOrganization',
  'getOrganizationDetails',
  'acquireOrganizationUsers',
  'getOrganizationActivities',
  'createChatInOrganization',
  'createWorkspaceInOrganization',
  'removeUsersFromWorkspacesAndListsOfOrganization',
  'createUserViewInOrganization',
  'installAppsForOrganizationUsers',
  'uninstallAppsForOrganizationUsers',
  'deprecateOrganizationResource',
  'createOrganizationResourceAccess',
  'deprecateOrganizationResourceAccess',
  'transferOwnershipOfOrganizationResource',
  'getOrganizationAutomations',
  'updateOrganizationAutomations',
  'transferWorkspaceToOrganization',
]);
export type Permission = keyof typeof permissions;

export interface Role {
  readonly id: RoleId;
  readonly scope: RoleScope;
  readonly translateId: string;
  readonly descriptionTranslateId: string;
  readonly permissions: readonly Permission[];
  /** 1 is the strongest role. Unique across all scopes. */
  readonly sortOrder: number;
}

type Permissions = readonly Permission[];

const readOnlyList: Permissions = [
  'getList',
  'getListAccesses',
  'getListEntries',
  'getListElements',
  'getListViews',
  'getListActivities',
  'getListFilters',
  'getListFiles',
  'updateListViews',
];
const commentOnlyList: Permissions = [...readOnlyList, 'createListActivities', 'updateListActivities', 'deprecateListActivities'];
const listContributor: Permissions = [
  ...commentOnlyList,
  'getWebhooksForList',
  'createListEntries',
  'updateListEntries',
  'updateCategoriesSortOrder',
  'createListViews',
  'reorderListViews',
  'deprecateListViews',
  'createListFilters',
  'updateListFilters',
  'deprecateListFilters',
  'createListFiles',
  'updateListFiles',
  'deprecateListFiles',
];
const listUser: Permissions = [...listContributor, 'deprecateListEntries'];
const listAdmin: Permissions = [
  ...listUser,
  'updateList',
  'assignRolesInList',
  'publishList',
  'unpublishList',
  'createListAccesses',
  'deprecateListAccesses',
  'getDeprecatedListElements',
  'createListElements',
  'updateListElements',
  'reorderListElements',
  'deprecateListElements',
  'createWebhooksForList',
];
const listOwner: Permissions = [
  ...listAdmin,
  'deprecateList',
  'updateListVisibility',
  'transferOwnershipOfList',
  'moveListToAnotherWorkspace',
  'deleteList',
];
/** Allows adding entries, but not reading them. */
const writeOnlyList: Permissions = [
  'getList',
  'getListViews',
  'getListElements',
  'createListEntries',
  'createListFiles',
  'updateListEntries',
];

// A workspace role also applies to the lists of the workspace, so it includes the corresponding list role.
const readWorkspace: Permissions = ['getWorkspace', 'getWorkspaceAccesses', 'getWorkspaceActivities', 'getWorkspaceViews'];
const commentInWorkspace: Permissions = [
  ...readWorkspace,
  'createWorkspaceActivities',
  'updateWorkspaceActivities',
  'deprecateWorkspaceActivities',
];
const workspaceMember: Permissions = [...commentInWorkspace, 'createWebhookForWorkspace'];
const workspaceAdmin: Permissions = [
  ...listAdmin,
  ...workspaceMember,
  'createListsInWorkspace',
  'reorderListsInWorkspace',
  'updateWorkspace',
  'createWorkspaceAccesses',
  'deprecateWorkspaceAccesses',
  'assignRolesInWorkspace',
  'transferWorkspaceToOrganization',
  'createWorkspaceViews',
  'updateWorkspaceViews',
  'reorderWorkspaceViews',
  'deprecateWorkspaceViews',
];
const workspaceOwner: Permissions = [...workspaceAdmin, 'getListUsersOfWorkspace', 'deprecateWorkspace', 'transferOwnershipOfWorkspace'];

const organizationEditor: Permissions = ['getOrganizationAccesses', 'createChatInOrganization'];
const organizationUser: Permissions = [
  ...organizationEditor,
  'createWorkspaceInOrganization',
  'createUserViewInOrganization',
  'transferWorkspaceToOrganization',
];
const organizationAdmin: Permissions = [
  ...organizationUser,
  'getOrganizationAutomations',
  'updateOrganizationAutomations',
  'createOrganizationAccesses',
  'updateOrganizationAccesses',
  'deprecateOrganizationAccesses',
  'getOrganizationUsers',
  'createOrganizationUsers',
  'updateOrganizationUsers',
  'deleteOrganizationUsers',
  'getOrganizationGroups',
  'createOrganizationGroups',
  'updateOrganizationGroups',
  'updateOrganizationGroupMemberships',
  'deleteOrganizationGroups',
  'getOrganizationActivities',
  'updateOrganization',
  'getOrganizationDetails',
  'acquireOrganizationUsers',
  'removeUsersFromWorkspacesAndListsOfOrganization',
  'deprecateOrganizationResource',
  'createOrganizationResourceAccess',
  'deprecateOrganizationResourceAccess',
  'transferOwnershipOfOrganizationResource',
  'installAppsForOrganizationUsers',
  'uninstallAppsForOrganizationUsers',
];

/** Roles are displayed in this order, with the strongest one first in each scope. */
const table: [RoleId, RoleScope, Permissions][] = [
  ['listOwner', 'list', listOwner],
  ['listAdmin', 'list', listAdmin],
  ['listUser', 'list', listUser],
  ['listContributor', 'list', listContributor],
  ['commentOnlyListUser', 'list', commentOnlyList],
  ['writeOnlyListUser', 'list', writeOnlyList],
  ['readOnlyListUser', 'list', readOnlyList],
  ['workspaceOwner', 'workspace', workspaceOwner],
  ['workspaceAdmin', 'workspace', workspaceAdmin],
  ['workspaceUser', 'workspace', [...listUser, ...workspaceMember]],
  ['workspaceContributor', 'workspace', [...listContributor, ...workspaceMember]],
  ['commentOnlyWorkspaceUser', 'workspace', [...commentOnlyList, ...commentInWorkspace]],
  ['readOnlyWorkspaceUser', 'workspace', [...readOnlyList, ...readWorkspace]],
  ['organizationOwner', 'organization', organizationAdmin],
  ['organizationAdmin', 'organization', organizationAdmin],
  ['organizationUser', 'organization', organizationUser],
  ['organizationEditor', 'organization', organizationEditor],
  ['oauthClientOwner', 'oauthClient', []],
];

const translationName = (id: string) => id.replace(/[A-Z]/g, '_$&').toUpperCase();

export const roles = Object.fromEntries(
  table.map(([id, scope, granted], index): [RoleId, Role] => [
    id,
    {
      id,
      scope,
      translateId: `ROLES.${translationName(id)}`,
      descriptionTranslateId: `ROLE_DESCRIPTIONS.${translationName(id)}`,
      permissions: granted,
      sortOrder: index + 1,
    },
  ]),
) as Readonly<Record<RoleId, Role>>;

const forMembersOnly: Permissions = [
  'getListActivities',
  'createListActivities',
  'updateListActivities',
  'deprecateListActivities',
  'getWebhooksForList',
  'createListViews',
  'reorderListViews',
  'deprecateListViews',
  'updateListFilters',
  'deprecateListFilters',
  'deprecateListFiles',
];

/**
 * Returns the permissions that a role gives to visitors of a published list. Visitors see the current data, but neither activities,
 * which contain former values, nor comments. They cannot change views and filters that others see, nor delete files permanently.
 */
export const getVisitorPermissions = (roleId: RoleId): Permissions =>
  roles[roleId].permissions.filter((permission) => !forMembersOnly.includes(permission));
