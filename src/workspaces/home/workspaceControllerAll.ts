/*
 * Feeds the home screen from the selected organization's observable values and handles its
 * actions. Workspaces become keyed sections, and a counter in the key lets a reverted drag force a
 * redraw. Dragging is only set up off mobile, and is destroyed with the scope. If the route names
 * a workspace to scroll to, a chain of timeouts looks for its section until it is drawn or the
 * looks run out; the pending timeout is cancelled with the scope.
 */
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import '/templates/workspaces/workspacesAll.html';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { TavrinControlsShared } from '../../shared/constants';
import { readBuildSetting } from '../../shared/readBuildSetting';
import type { CurrentUser } from '../../shared/records';
import type { WorkspaceOrSharedLists } from '../contracts';

const { abTests, userAddons } = TavrinControlsShared;

/** The URL of the embedded introduction video. Without it, nothing is shown. */
const introductionVideoUrl = readBuildSetting('VITE_INTRODUCTION_VIDEO_URL');

const { key: testKey, groups } = abTests.homeScreenOnboarding;
/**
 * Both groups go without the video; a user in another group or in none may see it.
 */
const groupsWithoutVideo: readonly string[] = [groups.hideVideo.key, groups.hideVideoAndBackgrounds.key];

/**
 * No user means no video. For a user without settings or test groups, the optional chaining yields
 * undefined, which counts as not dismissed and not excluded.
 */
const isIntroductionWanted = (user: Pick<CurrentUser, 'settings' | 'abTests'> | null) =>
  Boolean(user && !user.settings?.workspaceOnboardingVideoDismissed && !groupsWithoutVideo.includes(user.abTests?.[testKey]));

/** The space in pixels below a workspace that is scrolled into view. */
const roomBelow = 350;

/**
 * One look comes first and up to 20 follow at intervals of 100 ms, so the search gives up after
 * about two seconds.
 */
const looksForWorkspace = 20;
const timeBetweenLooks = 100;

/** Shows the home screen with the workspaces of the selected organization and their lists. */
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
      SelectedOrganizationService,
      TavrinAddonService,
      { attributes, classes },
      tavrinIsOnMobile,
      TavrinOrganizationService,
      TavrinWorkspaceSettingsDialogService,
      WorkspaceService,
    ) => {
      const { isLoading$, recentLists$, selectedOrganization$, workspaces$, workspacesWithSharedLists$ } = SelectedOrganizationService;
      // Raising the count from 0 to 1 turns the key of workspace 7 from 7/0 into 7/1, though the
      // workspace itself is unchanged.
      const rerenderCount$ = ObservableValue<number>(0);

      expose($scope, {
        workspacesWithSharedLists$,
        workspacesAreLoading$: isLoading$,
        selectedOrganization$,
        organizationsById$: TavrinOrganizationService.organizationsById$,
        recentLists$,
        showRecentLists$: computed(
          $scope,
          [recentLists$, AuthenticationService.userSettings$],
          ({ length }) => length > 0 && TavrinAddonService.areRecentListsVisibleOnHomeScreen(),
        ),
        /** A new key redraws a section after dragging has moved its elements. */
        sections$: computed($scope, [workspacesWithSharedLists$, rerenderCount$], (workspaces, count) =>
          workspaces.map((workspace) => ({ key: `${workspace.id}/${count}`, workspace })),
        ),
        introductionVideoUrl,
        isWorkspaceOnboardingVideoVisible$: computed(
          $scope,
          [AuthenticationService.currentUser$],
          (user) => Boolean(introductionVideoUrl) && !isMobileApp && isIntroductionWanted(user),
        ),

        goToWorkspace(workspace: WorkspaceOrSharedLists, event: JQuery.TriggeredEvent) {
          // A click inside a text that is being edited belongs to the editor, so it must not open
          // the settings.
          const isInEdit = (event.target as Element).closest(`[${attributes.container}].${classes.inProgress}`);
          if (!isInEdit && !workspace.isSharedListsWorkspace)
            void TavrinWorkspaceSettingsDialogService.openWorkspaceSettingsDialogModal({ workspace });
        },
        dismissWorkspaceOnboardingVideo: () => AuthenticationService.updateUserSettings({ workspaceOnboardingVideoDismissed: true }),
        getSettingsDialogForRecentLists: () =>
          TavrinAddonService.getSettingsDialogForUserAddon(TavrinAddonService.getUserAddon(userAddons.RECENT_LISTS.id)),
        openCreateWorkspaceModal: WorkspaceService.openCreateWorkspaceModal,
      });

      if (!tavrinIsOnMobile) {
        const dragging = makeListDragging({ onRevert: () => rerenderCount$.setValue(rerenderCount$.getValue() + 1) });
        onScopeEnd($scope, () => dragging.destroy());
      }

      /** A new workspace is only drawn after its permissions have arrived, so retry until it is found. */
      let looking: angular.IPromise<void> | undefined;
      onScopeEnd($scope, () => looking && $timeout.cancel(looking));
      function scrollDownTo(workspaceId: number, looksLeft = looksForWorkspace) {
        // The data and the page are checked separately, as a workspace may be known before its
        // section is drawn. The final message tells which of the two was absent.
        const isKnown = workspaces$.getValue().some(({ id }) => id === workspaceId);
        const section = isKnown && document.querySelector(`.tavrin-workspaces__section[workspace-id="${workspaceId}"]`);
        if (section) {
          const { bottom } = section.getBoundingClientRect();
          if (bottom + roomBelow > window.innerHeight) section.closest('.tavrin-workspaces')!.scrollTop += bottom - roomBelow;
        } else if (looksLeft > 0) {
          // The false skips the digest, as looking changes nothing on the scope. The new promise
          // replaces the old one, so that the end of the scope cancels the current wait.
          looking = $timeout(() => scrollDownTo(workspaceId, looksLeft - 1), timeBetweenLooks, false);
        } else {
          console.debug(`scrollDownToWorkspaceById: ${isKnown ? 'DOM element' : 'Workspace'} not found.`, workspaceId);
        }
      }
      const { scrollDownToWorkspaceById } = $state.params;
      // The zero delay lets the current run finish first, so that the template has a chance to be
      // drawn.
      if (scrollDownToWorkspaceById) looking = $timeout(() => scrollDownTo(scrollDownToWorkspaceById), 0, false);
    },
  ),
);
