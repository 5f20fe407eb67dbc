import { ObservableValue } from '../../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../../binding/screen';
import { inject } from '../../../framework/injectables';
import { module } from '../../../framework/modules';
import { TavrinControlsShared } from '../../../shared/constants';
import type { UserSettings } from '../../../shared/records';
import type { DialogName } from '../../contracts';
import { getEditionUserViews } from '../editions/userViewLinks';

const { userAddons, userViewModi } = TavrinControlsShared;

const dockKey = 'navigationPanel';

/** The time in ms for which the navigation stays open after an entry was dropped on a list, so that users see the result. */
const timeToSee = 300;

/** The user's views over many lists, each with its add-on and the state that opens it. */
const userViews = [
  { addon: userAddons.USER_CALENDAR, viewType: 'USER_CALENDAR', state: 'userCalendar' },
  { addon: userAddons.USER_ASSIGNMENTS, viewType: 'USER_ASSIGNMENTS', state: 'userAssignments' },
  { addon: userAddons.USER_TAGS, viewType: 'USER_TAGS', state: 'userTags' },
  { addon: userAddons.USER_FILES, viewType: 'USER_FILES', state: 'userFiles' },
] as const;

/** The narrow sidebar on the left with links to the navigation, the search, views and the user menu. */
module('tavrin.apps').component('tavrinFendraNavigationSidebar', {
  templateUrl: '/apps/fendra/templates/tavrin-fendra-navigation-sidebar',
  controller: inject(
    [
      '$rootScope',
      '$scope',
      '$timeout',
      'appConfig',
      'globals',
      'AuthenticationService',
      'GlobalSearchService',
      'NavigationBarParameterService',
      'NavigationDialog',
      'TavrinLanguageService',
      'TavrinUiDialogService',
      'tavrinIsInsideAnIframe',
      'tavrinLazyLoad',
    ],
    (
      $rootScope,
      $scope,
      $timeout,
      appConfig,
      { appType },
      AuthenticationService,
      GlobalSearchService,
      NavigationBarParameterService,
      NavigationDialog,
      TavrinLanguageService,
      TavrinUiDialogService,
      isInsideAFrame,
      tavrinLazyLoad,
    ) => {
      const { isNavigationDialogVisible$, workspace$, list$, view$ } = NavigationBarParameterService;
      const { dockModes, getDockSettingsForKey, updateDockSettings } = TavrinUiDialogService;

      const isDocked$ = ObservableValue<boolean>(false);
      onScopeEnd($scope, TavrinUiDialogService.streamIsDockedAndOpenForKey(dockKey, isDocked$.setValue));

      // The user record does not contain the defaults, and some add-ons are enabled by default.
      const isAddonEnabled = ({ addon, settings }: { addon: { key: keyof UserSettings }; settings: UserSettings }) =>
        Boolean(settings[addon.key]);

      // while an entry is dragged, the navigation is open, so that it can be dropped on a list
      const endOfDrags = $rootScope.$on('tavrin-move-entry-to-list:drag', () => {
        const wasVisible = isNavigationDialogVisible$.getValue();
        const shouldHide = !wasVisible || getDockSettingsForKey(dockKey)?.dockMode !== dockModes.outerLeft;
        isNavigationDialogVisible$.setValue(true);
        const endOfDrag = $rootScope.$on('tavrin-move-entry-to-list:dragend', () => {
          endOfDrag();
          if (shouldHide) $timeout(() => isNavigationDialogVisible$.setValue(false), timeToSee);
        });
      });
      onScopeEnd($scope, endOfDrags);

      const lazyDialog = <Name extends DialogName>(name: Name) => tavrinLazyLoad.makeDialog('tavrin.dialogs', name);

      expose($scope, {
        NavigationDialog,
        GlobalResourceSearchDialog: lazyDialog('GlobalResourceSearchDialog'),
        UserActivitiesDialog: lazyDialog('UserActivitiesDialog'),
        WorkspaceListsDialog: lazyDialog('WorkspaceListsDialog'),

        currentUser$: AuthenticationService.currentUser$,
        userSettings$: AuthenticationService.userSettings$,
        selectedWorkspace$: workspace$,
        selectedList$: list$,
        view$,
        isNavigationDialogVisible$,
        isWorkspaceListsDialogOpen$: ObservableValue(false),
        isUserActivitiesDialogOpen$: ObservableValue(false),
        isGlobalSearchDialogOpen$: GlobalSearchService.isDialogOpen$,
        navigationSidebarIsVisible$: computed(
          $scope,
          [AuthenticationService.isAuthenticated$, TavrinLanguageService.isReady$],
          (isAuthenticated, isReady) => !isInsideAFrame && isAuthenticated && isReady,
        ),
        navigationSidebarIsDocked$: isDocked$,

        userAddons,
        // only the general edition has these add-ons
        userViews: appType === 'fendra' ? userViews : [],
        editionUserViews: getEditionUserViews(appConfig),
        isAddonEnabled,
        getClassNamesForView: ({ view, viewType }: { view?: { type: number }; viewType: keyof typeof userViewModi }) =>
          view?.type === userViewModi[viewType] ? ['tavrin-navigation-sidebar__button--active'] : [],

        onEmptySpaceClicked() {
          const wasVisible = isNavigationDialogVisible$.getValue();
          isNavigationDialogVisible$.setValue(!wasVisible);
          if (wasVisible) updateDockSettings({ key: dockKey, dockMode: dockModes.none });
        },
      });
    },
  ),
});
