import { keyBy, sortBy } from 'lodash-es';
import { followRight } from '../../binding/followRight';
import { paginate } from '../../binding/paginate';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { Access, List, OrganizationResources, OrganizationUser, Workspace } from '../../shared/records';
import type { Permission } from '../../shared/roles';
import type { TextId } from '../../shared/textIds';
import { getRoleSortOrder } from '../../shared/utils/roleSorting';
import { isOwnerRole } from '../sharing/accessRules';
import { handled } from './pageHelpers';
import { accessesOfList, accessesOfWorkspace, findReachedByUser, noResources } from './resourceRules';
import type { SettingsState } from './types';

const PAGE_SIZE = 10;

const textsByKind = {
  workspace: {
    users: 'USERS',
    groups: 'GROUPS',
    removalTitle: 'SHARE_DIALOG.ACTIONS.REMOVE_MEMBER_FROM_WORKSPACE',
    removal: 'SHARE_DIALOG.CONFIRM_REMOVING_MEMBER_FROM_WORKSPACE',
    transfer: 'TRANSFER_OWNERSHIP_DIALOG.CONFIRM_WORKSPACE',
    deprecate: 'ORGANIZATION_SETTINGS.DEPRECATE_WORKSPACE',
  },
  list: {
    users: 'SHARE_DIALOG.LIST_MEMBERS.HEADING',
    groups: 'SHARE_DIALOG.LIST_GROUPS',
    removalTitle: 'SHARE_DIALOG.ACTIONS.REMOVE_MEMBER_FROM_LIST',
    removal: 'SHARE_DIALOG.CONFIRM_REMOVING_ACCESS_TO_LIST',
    transfer: 'TRANSFER_OWNERSHIP_DIALOG.CONFIRM_LIST',
    deprecate: 'LIST_SETTINGS_DIALOG.ACTIONS.DEPRECATE',
  },
} satisfies Record<string, Record<string, TextId>>;
type Kind = keyof typeof textsByKind;

interface Holder {
  id: number;
  name: string;
  access: Access;
  role: string;
  isOwner: boolean;
}

const findResource = (kind: Kind, id: number, { workspaces, lists }: OrganizationResources): Workspace | List | undefined =>
  (kind === 'list' ? lists : workspaces).find((resource) => resource.id === id);

/** Describes the page of a workspace or list. It shows who has access, regardless of the administrator's own access. */
const describePage = (kind: Kind, id: number, state: SettingsState) => ({
  title: findResource(kind, id, state.resources$.getValue() ?? noResources)?.name,
  templateUrl: '/lazy-modules/tavrin.organization.settings/resource-page',
  controller: inject(
    [
      '$dialog',
      '$scope',
      '$translate',
      'AuthenticationService',
      'OrganizationListResourceDialog',
      'OrganizationSettingsService',
      'SelectOrganizationUserDialog',
      'SharedAppLogic',
      'TavrinConfirmService',
      'TavrinStore',
      'TavrinOrganizationService',
    ],
    (
      $dialog,
      $scope,
      $translate,
      AuthenticationService,
      OrganizationListResourceDialog,
      settings,
      SelectOrganizationUserDialog,
      SharedAppLogic,
      TavrinConfirmService,
      TavrinStore,
      organizations,
    ) => {
      const texts = textsByKind[kind];
      const isList = kind === 'list';
      const organizationId = state.organization$.getValue().id;
      const may = (permission: Permission) => followRight($scope, TavrinStore, { organizationId }, permission);
      const model = isList ? TavrinStore.list({ id }) : TavrinStore.workspace({ id });
      const accessesModel = isList ? TavrinStore.listAccesses({ listId: id }) : TavrinStore.workspaceAccesses({ workspaceId: id });

      const resources$ = computed($scope, [state.resources$], (resources) => resources ?? noResources);
      const resource$ = computed($scope, [resources$], (resources) => findResource(kind, id, resources));
      const name$ = computed($scope, [resource$], (resource) =>
        isList ? SharedAppLogic.getListName(resource as List) : SharedAppLogic.getWorkspaceName(resource as Workspace),
      );
      const accesses$ = computed($scope, [resources$], (resources) => (isList ? accessesOfList : accessesOfWorkspace)(resources, id));

      function joinAccesses<Item extends { id: number }>(items: Item[], key: 'userId' | 'groupId', getName: (item: Item) => string) {
        const byHolder = keyBy(accesses$.getValue(), key);
        const rows = items.flatMap((item) => {
          const access = byHolder[item.id];
          if (!access) return [];
          const role = settings.getRoleTitle(access.roleId) || 'Unknown Role';
          return [{ id: item.id, item, name: getName(item), access, role, isOwner: isOwnerRole(access.roleId) }];
        });
        return sortBy(rows, [({ access }) => getRoleSortOrder(access), ({ name }) => name.toLowerCase(), 'id']);
      }
      const users$ = computed($scope, [accesses$], () => {
        const { users, externalUsers } = resources$.getValue();
        return joinAccesses([...users, ...externalUsers], 'userId', ({ fullname }) => fullname);
      });
      const groups$ = computed($scope, [accesses$], () =>
        joinAccesses(resources$.getValue().groups, 'groupId', organizations.getGroupName),
      );
      const lists$ = computed($scope, [resources$], (resources) =>
        resources.lists
          .filter(({ workspaceId }) => !isList && workspaceId === id)
          .map((list) => ({
            id: list.id,
            resource: list,
            name: SharedAppLogic.getListName(list),
            info: organizations.getResourceAccessSummary(accessesOfList(resources, list.id)),
          })),
      );

      const candidates$ = computed($scope, [resource$, resources$], (resource, { users }) =>
        sortBy(
          users.filter((user) => user.organizationId === organizationId && user.id !== resource?.created_by),
          [({ fullname }) => fullname.toLowerCase(), 'id'],
        ),
      );

      /** Names the role that a group still gives to a person who is removed from the workspace. */
      function describeRemaining({ name, access }: Holder): string {
        if (isList || !access.userId) return '';
        const accesses = resources$.getValue().accesses.filter(({ uuid }) => uuid !== access.uuid);
        const { workspaces } = findReachedByUser({ ...resources$.getValue(), accesses }, access.userId);
        const role = settings.getRoleTitle(workspaces.find((workspace) => workspace.id === id)?.roleId);
        return role && $translate.instant('SHARE_DIALOG.MEMBER_KEEPS_ROLE_OF_GROUP', { user: name, role });
      }

      expose($scope, {
        texts,
        resource$,
        name$,
        editions$: computed($scope, [resource$], (resource) => (resource ? settings.getEditions(resource) : [])),
        users: paginate($scope, users$, PAGE_SIZE),
        groups: paginate($scope, groups$, PAGE_SIZE),
        lists: paginate($scope, lists$, PAGE_SIZE),
        canTransfer$: computed(
          $scope,
          [may('transferOwnershipOfOrganizationResource'), candidates$],
          (mayTransfer, candidates) => mayTransfer && candidates.length > 0,
        ),
        // the account of the owner was deleted
        lacksOwner$: computed($scope, [resource$, users$], (resource, users) => !!resource && !users.some(({ isOwner }) => isOwner)),
        canRemove$: may('deprecateOrganizationResourceAccess'),
        canDeprecate$: may('deprecateOrganizationResource'),
        getListPage: (listId: number) => OrganizationListResourceDialog({ ...state, listId }),
        removeAccess: handled(async (holder: Holder) => {
          const { name, access, isOwner } = holder;
          if (isOwner) return;
          await settings.confirm([texts.removalTitle, texts.removal, 'BUTTONS.REMOVE'], {
            values: { user: name },
            isDanger: true,
            furtherText: describeRemaining(holder),
          });
          await settings.save(state, accessesModel.delete({ uuid: access.uuid }));
        }),
        getOwnerChoice: () =>
          SelectOrganizationUserDialog({ users$: candidates$, title: $translate.instant('TRANSFER_OWNERSHIP_DIALOG.HEADING') }),
        transferOwnership: handled(async (user: OrganizationUser) => {
          const resource = resource$.getValue();
          if (!resource) return;
          const isYours = resource.created_by === AuthenticationService.getCurrentUserId();
          await settings.confirm(['TRANSFER_OWNERSHIP_DIALOG.HEADING', texts.transfer], {
            // all candidates belong to the organization
            values: { name: name$.getValue(), user: user.fullname, isYours, mayMove: false },
          });
          await settings.save(state, model.transferOwnership({ userId: user.id }));
        }),
        deprecate: handled(async () => {
          const resource = resource$.getValue();
          if (!resource) return;
          const otherLists = SharedAppLogic.nameListsOfOtherApps(lists$.getValue().map((row) => row.resource));
          await (isList
            ? TavrinConfirmService.confirmDeprecateList(resource)
            : TavrinConfirmService.confirmDeprecateWorkspace(resource, { otherLists }));
          await settings.save(state, model.deprecate());
          $dialog.submit();
        }),
      });
    },
  ),
});

lazyModule('tavrin.organization.settings')
  .factory(
    'OrganizationWorkspaceResourceDialog',
    inject(
      ['OrganizationSettingsService'],
      (settings) =>
        ({ workspaceId, ...state }) =>
          settings.createPage(describePage('workspace', workspaceId, state)),
    ),
  )
  .factory(
    'OrganizationListResourceDialog',
    inject(
      ['OrganizationSettingsService'],
      (settings) =>
        ({ listId, ...state }) =>
          settings.createPage(describePage('list', listId, state)),
    ),
  );
