import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { followRight } from '../../binding/followRight';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, followResource, onScopeEnd } from '../../binding/screen';
import { inject, local } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { TavrinControlsShared } from '../../shared/constants';
import { moment } from '../../shared/dateTime';
import type { Access, OrganizationGroup, User, Workspace } from '../../shared/records';
import type { Permission } from '../../shared/roles';
import {
  findRole,
  getExpirationState,
  isPublicAccess,
  mergeMemberAccesses,
  passwordAccessesOf,
  restrictionsOf,
  valuesOfNarrowed,
} from './accessRules';
import { alreadyReported, followAccesses, followNarrowedAccesses } from './memberRows';
import { makeMemberSections } from './memberSections';

const { LIST_MEMBERS, LIST_AND_WORKSPACE_MEMBERS } = TavrinControlsShared.listVisibilityTypes;
const expirationClassNames = { never: '', later: '', soon: 'tavrin-color-warning', expired: 'tavrin-color-dangerzone' };

/** Shows who has access to a list: members, groups, the public, and people with a password. Every change is sent at once. */
lazyModule('tavrin.dialogs').factory(
  'ListAccessDialog',
  inject(
    [
      '$translate',
      'AccessService',
      'appConfig',
      'ShareDialogService',
      'TavrinConfirmService',
      'tavrinLazyLoad',
      'TavrinOrganizationService',
      'TavrinStore',
      'TavrinUiDialogService',
      'TavrinUrlService',
      'utils',
    ],
    (
      $translate,
      AccessService,
      appConfig,
      ShareDialogService,
      TavrinConfirmService,
      tavrinLazyLoad,
      TavrinOrganizationService,
      TavrinStore,
      TavrinUiDialogService,
      TavrinUrlService,
      utils,
    ) => {
      const makeDetailsDialog = tavrinLazyLoad.makeDialog('tavrin.dialogs', 'ListAccessDetailsDialog');
      const makeCreationDialog = tavrinLazyLoad.makeDialog('tavrin.dialogs', 'CreateListAccessDialog');

      function getAccessSubtitle(access?: Access): string {
        const role = findRole(access?.roleId);
        if (!access || !role) return '';
        const names = restrictionsOf(access)
          .map((id) => $translate.instant(id))
          .join(', ');
        return $translate.instant(role.translateId) + (names && ` (${names})`);
      }

      function getExpirationText({ providerData }: Access): string {
        const state = getExpirationState(providerData?.expires_at, Date.now());
        if (state === 'never') return '';
        return $translate.instant(state === 'expired' ? 'EXPIRED_ON_DATE' : 'EXPIRES_ON_DATE', {
          date: moment(providerData?.expires_at).format('ll'),
        });
      }

      return ({ list, workspace }) => {
        const listId = list.id;
        const accessesModel = TavrinStore.listAccesses({ listId });
        const remove = ({ uuid }: Access) => TavrinStore.dispatch(accessesModel.delete({ uuid }));
        const resolve = { organization: TavrinOrganizationService.getOrganizationForList({ listId }) };

        return TavrinUiDialogService.createDialog({
          listId,
          title: $translate.instant('LIST_SETTINGS_DIALOG.TABS.MEMBERS'),
          isForm: false,
          templateUrl: '/lazy-modules/tavrin.dialogs/list-access-dialog',
          resolve,
          controller: inject(
            ['$dialog', '$injector', '$scope', local(resolve, 'organization')],
            ($dialog, $injector, $scope, organization) => {
              const { workspaceId } = list;
              const { containerKey } = $dialog;
              const list$ = followResource($scope, TavrinStore.list({ id: listId }), list);
              const workspace$: ReadOnlyObservableValue<Workspace | null> = workspace?.id
                ? followResource($scope, TavrinStore.workspace({ id: workspace.id }), workspace)
                : ObservableValue(null);
              const may = (permission: Permission) => followRight($scope, TavrinStore, { listId, workspaceId }, permission);
              const canUpdateListVisibility$ = may('updateListVisibility');

              const ofList = followAccesses($scope, accessesModel);
              ofList.load();
              const ofWorkspace = followAccesses($scope, TavrinStore.workspaceAccesses({ workspaceId }));
              const seesWorkspace$ = followRight($scope, TavrinStore, { workspaceId }, 'getWorkspaceAccesses');
              onScopeEnd(
                $scope,
                seesWorkspace$.stream((isAllowed) => void (isAllowed && ofWorkspace.load())),
              );
              const workspaceAccesses$ = computed($scope, [ofWorkspace.accesses$, seesWorkspace$], (held, isAllowed) =>
                isAllowed ? held : [],
              );

              const listIsVisibleInWorkspace$ = computed($scope, [list$], ({ visibility }) => visibility === LIST_AND_WORKSPACE_MEMBERS);
              const narrowed$ = followNarrowedAccesses($scope, $injector, listId, { subscribe: ofList.accesses$.onChange });
              const shownAccesses$ = computed(
                $scope,
                [ofList.accesses$, workspaceAccesses$, listIsVisibleInWorkspace$, narrowed$],
                (own, inherited, isVisible, narrowed) =>
                  mergeMemberAccesses(own, isVisible ? [...narrowed, ...inherited] : narrowed.filter((access) => !access.workspaceId)),
              );
              /** Creates a separate access for members who only have access through the workspace. */
              function getRoleDialog(access: Access, holder: { user?: User; group?: OrganizationGroup } = {}) {
                if (!members.canAssignRoles$.getValue()) return null;
                const parameters = { list: list$.getValue(), ...holder };
                return access.listId
                  ? makeDetailsDialog({ access, ...parameters })
                  : makeCreationDialog({ ...parameters, ...valuesOfNarrowed(access) });
              }

              const members = makeMemberSections($scope, $injector, {
                resource: 'list',
                organization,
                model: accessesModel,
                may,
                ownAccesses$: ofList.accesses$,
                shownAccesses$,
                getCreatorId: () => list$.getValue().created_by,
                getRoleDialog,
              });

              const makePublishDialog = appConfig.getInContext('PublishListDialog', { list });
              expose($scope, {
                ...members,
                hasFailed$: ofList.hasFailed$,
                reload: ofList.load,
                publicAccess$: computed($scope, [ofList.accesses$], (held) => held.find(isPublicAccess)),
                passwordProtectedAccesses$: computed($scope, [ofList.accesses$], passwordAccessesOf),
                listIsVisibleInWorkspace$,
                workspaceAccessSubTitle$: computed($scope, [workspace$, workspaceAccesses$], (current, held) =>
                  current
                    ? $translate.instant('SHARE_DIALOG.WORKSPACE_VISIBILITY.WORKSPACE_ACCESS_SUB_TITLE', {
                        accesses: AccessService.getSummaryForAccesses(held),
                        workspace: current.name,
                      })
                    : '',
                ),

                canUpdateListVisibility$,
                canTransfer$: may('transferOwnershipOfList'),
                canPublishList$: computed($scope, [may('publishList')], (isAllowed) => isAllowed && makePublishDialog !== null),
                canCreatePasswordListAccesses$: computed(
                  $scope,
                  [members.canCreateAccesses$],
                  (isAllowed) => isAllowed && appConfig.get('supportsPasswordAccesses') === true,
                ),
                addMemberText: $translate.instant('SHARE_DIALOG.ACTIONS.ADD_MEMBER_TO_LIST'),
                getAccessSubtitle,
                getExpirationText,
                getExpirationClassName: ({ providerData }: Access) =>
                  expirationClassNames[getExpirationState(providerData?.expires_at, Date.now())],

                ListAccessDetailsDialog: (access: Access) => getRoleDialog(access),
                PublishListDialog: () => makePublishDialog?.({ list: list$.getValue() }) ?? null,
                TransferOwnershipDialog: () =>
                  tavrinLazyLoad.makeDialog('tavrin.dialogs', 'TransferOwnershipDialog')({ list: list$.getValue() }),
                CreatePasswordProtectedAccessDialog: () =>
                  tavrinLazyLoad.makeDialog('tavrin.dialogs', 'CreatePasswordProtectedAccessDialog')({ list: list$.getValue() }),

                toggleListVisibility() {
                  if (!canUpdateListVisibility$.getValue()) return;
                  const visibility = list$.getValue().visibility === LIST_MEMBERS ? LIST_AND_WORKSPACE_MEMBERS : LIST_MEMBERS;
                  TavrinStore.dispatch(TavrinStore.list({ id: listId }).updateVisibility({ visibility })).catch(alreadyReported);
                },
                openAddMemberDialog: () =>
                  ShareDialogService.openListAddMemberModal({ list: list$.getValue(), containerKey }).catch(alreadyReported),
                openInviteForUser: (user: User) =>
                  user.emailCount ||
                  ShareDialogService.inviteOrReplaceExistingListUser({ list: list$.getValue(), user, containerKey }).catch(alreadyReported),
                deleteAccess: (access: Access) =>
                  TavrinConfirmService.confirmDelete({
                    title: $translate.instant('REMOVE_ACCESS'),
                    text: $translate.instant('REMOVE_ACCESS_CONFIRMATION'),
                    okButtonText: $translate.instant('BUTTONS.REMOVE'),
                  })
                    .then(() => remove(access))
                    .catch(alreadyReported),
                copyPasswordAccessLink({ uuid }: Access) {
                  const redirect = TavrinUrlService.getListHref({ listShortId: list.shortId, includeView: false });
                  const link = TavrinUrlService.getAbsolutePathOfState('authenticate-password-protected-access', {
                    accessAllId: uuid,
                    redirect,
                  });
                  utils.copyToClipboardWithToast(link).catch(alreadyReported);
                },
              });
            },
          ),
        });
      };
    },
  ),
);
