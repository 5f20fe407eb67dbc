import { v4 as createUuid } from 'uuid';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { followRight } from '../../binding/followRight';
import { ObservableValue } from '../../binding/observableValue';
import { paginate } from '../../binding/paginate';
import { computed, expose, loadResource } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { apps } from '../../shared/editions';
import type { AppType, OrganizationGroup, User } from '../../shared/records';
import type { Role } from '../../shared/roles';
import type { TextId } from '../../shared/textIds';
import { findRole, rolesOfScope } from '../sharing/accessRules';
import { followRecord, handled } from './pageHelpers';
import { makeReachedSections } from './reachedSections';
import { findReachedByUser, noResources } from './resourceRules';
import type { Edition } from './types';

const PAGE_SIZE = 10;

type RoleOption = { id: string } & Pick<Role, 'translateId' | 'descriptionTranslateId'>;
/** The option for a guest, who has no access to the organization itself. */
const noOrganizationRole: RoleOption = {
  id: 'no-user-organization-role',
  translateId: 'DEFAULT',
  descriptionTranslateId: 'ROLE_DESCRIPTIONS.NO_USER_ORGANIZATION_ROLE',
};

lazyModule('tavrin.organization.settings').factory(
  'OrganizationUserDialog',
  inject(
    ['OrganizationSettingsService'],
    (settings) =>
      ({ user$: givenUser$, ...state }) =>
        settings.createPage({
          title: givenUser$.getValue().fullname,
          templateUrl: '/lazy-modules/tavrin.organization.settings/user-page',
          controller: inject(
            [
              '$dialog',
              '$scope',
              '$translate',
              'AuthenticationService',
              'globals',
              'OrganizationListResourceDialog',
              'OrganizationWorkspaceResourceDialog',
              'SelectOrganizationGroupDialog',
              'SharedAppLogic',
              'TavrinStore',
              'TavrinUiSelectDialog',
              'TavrinOrganizationService',
              'tavrinLazyLoad',
            ],
            (
              $dialog,
              $scope,
              $translate,
              AuthenticationService,
              globals,
              OrganizationListResourceDialog,
              OrganizationWorkspaceResourceDialog,
              SelectOrganizationGroupDialog,
              SharedAppLogic,
              TavrinStore,
              TavrinUiSelectDialog,
              organizations,
              tavrinLazyLoad,
            ) => {
              const { organization$ } = state;
              const resources$ = computed($scope, [state.resources$], (resources) => resources ?? noResources);
              const everybody$ = computed($scope, [resources$], ({ users, externalUsers }) => [...users, ...externalUsers]);
              const user$ = followRecord($scope, $dialog, givenUser$.getValue(), everybody$);
              const target = { organizationId: organization$.getValue().id, userId: user$.getValue().id };
              const { organizationId, userId } = target;
              const reload = () => settings.reloadResources(state);
              const aboutUser = () => ({ values: { user: user$.getValue().fullname }, isDanger: true });

              const accesses = TavrinStore.organizationAccesses({ organizationId });
              const loadAccess = async () => (await accesses.load()).find((access) => access.userId === userId);
              const { value$: access$ } = loadResource($scope, accesses, loadAccess);
              const role$ = computed(
                $scope,
                [access$],
                (access): RoleOption => rolesOfScope('organization').find(({ id }) => id === access?.roleId) ?? noOrganizationRole,
              );
              const canUpdate$ = followRight($scope, TavrinStore, { organizationId }, 'updateOrganizationAccesses');
              const canChangeRole$ = computed($scope, [canUpdate$, role$], (canUpdate, { id }) => canUpdate && id !== 'organizationOwner');

              const isMe = userId === AuthenticationService.getCurrentUserId();
              // only owners can change their own name
              const canRename$ = computed(
                $scope,
                [canUpdate$, role$, user$],
                (canUpdate, { id }, user) => canUpdate && user.organizationId === organizationId && (isMe || id !== 'organizationOwner'),
              );

              async function setUserRole(role: RoleOption) {
                const roleId = findRole(role.id)?.id;
                const access = await loadAccess();
                if (access)
                  await settings.save(
                    state,
                    roleId ? accesses.update({ uuid: access.uuid, roleId }) : accesses.delete({ uuid: access.uuid }),
                  );
                else if (roleId) await settings.save(state, accesses.create({ uuid: createUuid(), userId, roleId }));
              }

              const groups$ = computed($scope, [resources$], ({ groups }) => groups.filter(({ userIds }) => userIds.includes(userId)));
              const groupIds$ = computed($scope, [groups$], (groups) => groups.map(({ id }) => id));
              const groupModel = ({ id }: OrganizationGroup) => TavrinStore.organizationGroup({ organizationId, id });

              const installedApps$ = computed($scope, [user$], ({ appInstances = [] }) =>
                appInstances.map(({ appType }) => settings.toEdition(appType)),
              );
              const isManagedElsewhere$ = computed($scope, [user$], (user) => user.organizationId !== organizationId);
              const installableApps$ = computed(
                $scope,
                [installedApps$, organization$, isManagedElsewhere$],
                (installed, organization, isManagedElsewhere) =>
                  Object.values(apps)
                    .filter(() => !isManagedElsewhere)
                    .filter(({ type, hiddenInAppSelection }) => type === globals.appType || !hiddenInAppSelection)
                    .filter(({ type }) => !installed.some((edition) => edition.type === type))
                    .filter(({ type }) => organizations.isAppInstallableForOrganization({ organization, appType: type }))
                    .map(({ type }) => settings.toEdition(type)),
              );
              const appTypeWithRunningAction$ = ObservableValue<AppType | null>(null);

              const changeApp = (textIds: [TextId, TextId, TextId], send: typeof organizations.installAppForUser, isDanger: boolean) =>
                handled(async ({ type, name }: Edition) => {
                  if (appTypeWithRunningAction$.getValue()) return;
                  await settings.confirm(textIds, { values: { app: name }, isDanger });
                  appTypeWithRunningAction$.setValue(type);
                  await send({ ...target, appType: type }).then(reload, (error) => settings.showError(error, textIds[0]));
                  appTypeWithRunningAction$.setValue(null);
                });

              const isInvited$ = computed($scope, [user$], ({ registered_at, emails }) => !registered_at && Boolean(emails?.length));
              const isGuest$ = computed($scope, [user$], organizations.isUserGuest);
              const canRemove$ = computed(
                $scope,
                [isManagedElsewhere$, isGuest$],
                (isManagedElsewhere, isGuest) => isManagedElsewhere && !isGuest,
              );
              const isDeletingUser$ = ObservableValue(false);
              // an organization can only delete users whom it manages, and never its owner
              const canDelete$ = computed(
                $scope,
                [organization$, isManagedElsewhere$, role$],
                ({ allowManualProvisioning }, isManagedElsewhere, { id }) =>
                  allowManualProvisioning !== false && !isManagedElsewhere && id !== 'organizationOwner',
              );
              const onlyIf = (condition$: ReadOnlyObservableValue<boolean>, action: () => Promise<unknown>) =>
                handled(async () => condition$.getValue() && action());

              const reachedSections = makeReachedSections(
                $scope,
                computed($scope, [resources$], (resources) => findReachedByUser(resources, userId)),
                PAGE_SIZE,
                settings,
                SharedAppLogic,
              );

              expose($scope, {
                user$,
                role$,
                canUpdate$,
                canChangeRole$,
                canRename$,
                isInvited$,
                isGuest$,
                isManagedElsewhere$,
                canRemove$,
                isDeletingUser$,
                canDelete$,
                installedApps$,
                installableApps$,
                appTypeWithRunningAction$,
                reachedSections,
                groups: paginate($scope, groups$, PAGE_SIZE),
                isImported: organizations.isUserImported,
                getGroupName: organizations.getGroupName,
                getRoleDialog: () =>
                  canChangeRole$.getValue()
                    ? TavrinUiSelectDialog<RoleOption>({
                        titleTranslateId: 'ROLES_TITLE',
                        key: 'id',
                        options: [noOrganizationRole, ...rolesOfScope('organization', 'organizationOwner')],
                        initialOption: role$.getValue(),
                        getTitleForOption: (role) => $translate.instant(role.translateId),
                        getSubTitleForOption: (role) => $translate.instant(role.descriptionTranslateId),
                      })
                    : null,
                setUserRole: handled(setUserRole),
                updateUser: (updates: Partial<Pick<User, 'fullname' | 'username' | 'initials'>>) =>
                  settings.save(state, TavrinStore.user({ id: userId }).updateInOrganization({ organizationId, ...updates })),
                getGroupChoice: () =>
                  SelectOrganizationGroupDialog({
                    organization$,
                    disabledGroupIds$: groupIds$,
                    includeAllUsersGroup: false,
                    title: $translate.instant('ADD_USER_NAME_TO_GROUP', { user: user$.getValue().fullname }),
                  }),
                addUserToGroup: handled((group: OrganizationGroup) => settings.save(state, groupModel(group).addUser({ userId }))),
                removeUserFromGroup: handled((group: OrganizationGroup) => settings.save(state, groupModel(group).removeUser({ userId }))),
                installAppForUser: changeApp(
                  ['STORE.ACTIONS.INSTALL_APP', 'CONFIRM_APP_INSTALLATION_FOR_USER_TEXT', 'BUTTONS.INSTALL'],
                  organizations.installAppForUser,
                  false,
                ),
                uninstallAppForUser: changeApp(
                  ['STORE.ACTIONS.UNINSTALL_APP', 'CONFIRM_APP_UNINSTALL_FOR_USER_TEXT', 'BUTTONS.UNINSTALL'],
                  organizations.uninstallAppForUser,
                  true,
                ),
                getResourcePage: (type: 'workspace' | 'list', id: number) =>
                  type === 'list'
                    ? OrganizationListResourceDialog({ ...state, listId: id })
                    : OrganizationWorkspaceResourceDialog({ ...state, workspaceId: id }),

                deleteUser: onlyIf(canDelete$, async () => {
                  if (isDeletingUser$.getValue()) return;
                  await settings.confirm(['DELETE_ORGANIZATION_USER', 'DELETE_ORGANIZATION_USER_MESSAGE', 'BUTTONS.DELETE'], aboutUser());
                  isDeletingUser$.setValue(true);
                  await TavrinStore.deleteOrganizationUser(target).then(reload, (error) =>
                    settings.showError(error, 'DELETE_ORGANIZATION_USER'),
                  );
                  isDeletingUser$.setValue(false);
                }),
                sendInvitation: handled(async () => {
                  const { ShareDialogService } = await tavrinLazyLoad.load('tavrin.dialogs', ['ShareDialogService']);
                  await ShareDialogService.resendInvitationEmail(user$.getValue());
                }),
                addUserToOrganization: onlyIf(isGuest$, async () => {
                  await settings.confirm(['ADD_USER_TO_ORGANIZATION', 'ADD_USER_TO_ORGANIZATION_MESSAGE', 'BUTTONS.ADD']);
                  await organizations.addUserToOrganization(target);
                  await reload();
                }),
                acquireUser: onlyIf(isManagedElsewhere$, async () => {
                  await settings.confirm(
                    ['ORGANIZATION_ACQUIRE_USER', 'ORGANIZATION_ACQUIRE_USER_CONFIRM_MESSAGE', 'BUTTONS.ACQUIRE'],
                    aboutUser(),
                  );
                  await organizations.acquireUser(target);
                }),
                removeUserFromResources: onlyIf(isGuest$, async () => {
                  await settings.confirmRemoval(state, user$.getValue());
                  await organizations.removeUserFromResourcesOfAllApps(target);
                  await reload();
                }),
                removeUserFromOrganization: onlyIf(canRemove$, async () => {
                  await settings.confirm(
                    ['REMOVE_USER_FROM_ORGANIZATION', 'REMOVE_USER_FROM_ORGANIZATION_MESSAGE', 'BUTTONS.REMOVE'],
                    aboutUser(),
                  );
                  await organizations.removeUserFromOrganization(target);
                  await reload();
                }),
              });
            },
          ),
        }),
  ),
);
