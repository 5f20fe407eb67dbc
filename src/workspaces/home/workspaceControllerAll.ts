import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { TavrinControlsShared } from '../../shared/constants';
import { readBuildSetting } from '../../shared/readBuildSetting';
import type { CurrentUser } from '../../shared/records';
import type { WorkspaceOrSharedLists } from '../contracts';

const { abTests, userAddons } = TavrinControlsShared;

/** Where the product's introduction is embedded from. Without an address nothing is shown. */
const introductionVideoUrl = readBuildSetting('VITE_INTRODUCTION_VIDEO_URL');

const { key: testKey, groups } = abTests.homeScreenOnboarding;
const groupsWithoutVideo: readonly string[] = [groups.hideVideo.key, groups.hideVideoAndBackgrounds.key];

const isIntroductionWanted = (user: Pick<CurrentUser, 'settings' | 'abTests'> | null) =>
  Boolean(user && !user.settings?.workspaceOnboardingVideoDismissed && !groupsWithoutVideo.includes(user.abTests?.[testKey]));

/** Room that stays below a workspace that is brought into view, in pixels. */
const roomBelow = 350;

/** The home screen: the workspaces of the selected organization with their lists. */
module('tavrin.workspaces').controller(
  'WorkspaceControllerAll',
  inject(
    [
      '$scope',
      '$state',
      '$timeout',
      'AuthenticationService',
      'globals',
      'makeListDragging',
      'ObservableValue',
      'SelectedOrganizationService',
      'TavrinAddonService',
      'TavrinInlineEditInterface',
      'tavrinIsOnMobile',
      'TavrinOrganizationService',
      'TavrinWorkspaceSettingsDialogService',
      'WorkspaceService',
    ],
    (
      $scope,
      $state,
      $timeout,
      AuthenticationService,
      { isMobileApp },
      makeListDragging,
      ObservableValue,
      SelectedOrganizationService,
      TavrinAddonService,
      { attributes, classes },
      tavrinIsOnMobile,
      TavrinOrganizationService,
      TavrinWorkspaceSettingsDialogService,
      WorkspaceService,
    ) => {
      const { isLoading$, recentLists$, selectedOrganization$, workspaces$, workspacesWithSharedLists$ } = SelectedOrganizationService;
      const rerenderCount$ = ObservableValue<number>(0);

      Object.assign($scope, {
        workspacesWithSharedLists$,
        workspacesAreLoading$: isLoading$,
        selectedOrganization$,
        organizationsById$: TavrinOrganizationService.organizationsById$,
        recentLists$,
        showRecentLists$: $scope.ComputedObservableValue(
          [recentLists$, AuthenticationService.userSettings$],
          ({ length }) => length > 0 && TavrinAddonService.areRecentListsVisibleOnHomeScreen(),
        ),
        /** A new key draws a section anew: dragging has moved its elements. */
        sections$: $scope.ComputedObservableValue([workspacesWithSharedLists$, rerenderCount$], (workspaces, count) =>
          workspaces.map((workspace) => ({ key: `${workspace.id}/${count}`, workspace })),
        ),
        introductionVideoUrl,
        isWorkspaceOnboardingVideoVisible$: $scope.ComputedObservableValue(
          [AuthenticationService.currentUser$],
          (user) => Boolean(introductionVideoUrl) && !isMobileApp && isIntroductionWanted(user),
        ),

        goToWorkspace(workspace: WorkspaceOrSharedLists, event: JQuery.TriggeredEvent) {
          const isInEdit = (event.target as Element).closest(`[${attributes.container}].${classes.inProgress}`);
          if (!isInEdit && !workspace.isSharedListsWorkspace)
            TavrinWorkspaceSettingsDialogService.openWorkspaceSettingsDialogModal({ workspace });
        },
        dismissWorkspaceOnboardingVideo: () => AuthenticationService.updateUserSettings({ workspaceOnboardingVideoDismissed: true }),
        getSettingsDialogForRecentLists: () =>
          TavrinAddonService.getSettingsDialogForUserAddon(TavrinAddonService.getUserAddon(userAddons.RECENT_LISTS.id)),
        openCreateWorkspaceModal: WorkspaceService.openCreateWorkspaceModal,
      });

      if (!tavrinIsOnMobile) {
        const dragging = makeListDragging({ onRevert: () => rerenderCount$.setValue(rerenderCount$.getValue() + 1) });
        $scope.$on('$destroy', () => dragging.destroy());
      }

      function scrollDownTo(workspaceId: number) {
        if (!workspaces$.getValue().some(({ id }) => id === workspaceId)) {
          console.debug('scrollDownToWorkspaceById: Workspace not found.', workspaceId);
          return;
        }
        const section = document.querySelector(`.tavrin-workspaces__section[workspace-id="${workspaceId}"]`);
        if (!section) {
          console.debug('scrollDownToWorkspaceById: DOM element not found.', workspaceId);
          return;
        }
        const { bottom } = section.getBoundingClientRect();
        if (bottom + roomBelow > window.innerHeight) section.closest('.tavrin-workspaces')!.scrollTop += bottom - roomBelow;
      }
      const { scrollDownToWorkspaceById } = $state.params;
      if (scrollDownToWorkspaceById) $timeout(() => scrollDownTo(scrollDownToWorkspaceById), 0);
    },
  ),
);
