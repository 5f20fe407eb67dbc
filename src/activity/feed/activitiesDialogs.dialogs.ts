/*
 * Registers three dialogs that show the activities of a list, of a workspace or of the user with
 * one shared template. Each controller first determines the organization, because its rules decide
 * which filters and timestamps are shown, and passes it to `followFilters`. That function combines
 * the rules with the user's stored choice. The controllers then expose the result together with
 * the comment input and the right to comment, as values that are bound to the dialog's scope.
 */
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { followRight } from '../../binding/followRight';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { type Injector, inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { activityModes, activityTypes } from '../../shared/constants/activities';
import type { Organization } from '../../shared/records';

const { NONE, COMMENTS, SYSTEM_MESSAGES } = activityTypes.FILTER;

/** Follows the filters that the organization allows, and the user's stored selection. */
function followFilters(
  $injector: Injector,
  scope: angular.IScope,
  mode: string,
  organization$: ReadOnlyObservableValue<Organization | null>,
) {
  const activities = $injector.get('TavrinActivityService');
  // The order matters, since the first filter is the fallback for `filter$`. The service also
  // answers true without an organization, so only COMMENTS is offered until one is known.
  const filters$ = computed(scope, [organization$], (organization) =>
    activities.areSystemActivitiesHiddenInModeForOrganization({ organization, mode }) ? [COMMENTS] : [NONE, COMMENTS, SYSTEM_MESSAGES],
  );
  return {
    filters$,
    filter$: computed(scope, [filters$, $injector.get('AuthenticationService').userSettings$], (filters, settings) => {
      const stored = settings[activities.getActivityFilterSettingsKey(mode)] ?? NONE;
      // A stored filter that is not allowed is replaced for display but stays stored. With
      // SYSTEM_MESSAGES stored and only COMMENTS allowed, the result is COMMENTS; once all three
      // are allowed, SYSTEM_MESSAGES applies again.
      return filters.find((filter) => filter === stored) ?? filters[0];
    }),
    hideActivityTimestamps$: computed(scope, [organization$], (organization) =>
      activities.isActivityTimestampHiddenForOrganization({ organization }),
    ),
    // Does not set `filter$` itself, which follows when `userSettings$` carries the new choice.
    updateFilterSettings: (filter: number) => activities.updateActivityFilterSettings({ mode, filter }),
  };
}

/**
 * All three dialogs use this template, so a name that it reads has to be exposed by each of the
 * three controllers.
 */
const templateUrl = '/lazy-modules/tavrin.dialogs/activities-dialog';

lazyModule('tavrin.dialogs')
  .factory(
    'ListActivitiesDialog',
    inject(
      [
        '$injector',
        '$translate',
        'ChatInputLogic',
        'TavrinOrganizationService',
        'TavrinStore',
        'TavrinUiDialogService',
        'WorkspacesAndListsLiveCache',
      ],
      ($injector, $translate, ChatInputLogic, { organizationsById$ }, TavrinStore, TavrinUiDialogService, { allWorkspaces$ }) =>
        ({ list }) =>
          TavrinUiDialogService.createDialog({
            listId: list.id,
            title: $translate.instant('ACTIVITIES.ACTIVITIES'),
            isForm: false,
            dialogClassNames: ['tavrin-activities-dialog'],
            templateUrl,
            controller: inject(['$scope'], ($scope) => {
              // Null while the workspace is not among the loaded ones. The organization is then
              // null too, and the filters shrink to COMMENTS until the workspace appears.
              const workspace$ = computed(
                $scope,
                [allWorkspaces$],
                (workspaces) => workspaces.find(({ id }) => id === list.workspaceId) ?? null,
              );
              // A missing id becomes the key -1, which gives null as long as no organization has
              // that id.
              const organization$ = computed(
                $scope,
                [workspace$, organizationsById$],
                (workspace, byId) => byId[workspace?.organizationId ?? -1] ?? null,
              );
              const filters = followFilters($injector, $scope, activityModes.LIST, organization$);
              // Both places are set, but the list is the more specific one, so new comments belong
              // to the list.
              const chatInputLogic = ChatInputLogic({ list$: ObservableValue(list), workspace$ });
              // `onCommentCreated` returns its unsubscribe function, which is handed on here, so
              // that a closed dialog no longer changes the filter setting.
              onScopeEnd(
                $scope,
                // the filter "changes only" would hide a new comment
                chatInputLogic.onCommentCreated(() => filters.filter$.getValue() === SYSTEM_MESSAGES && filters.updateFilterSettings(NONE)),
              );
              expose($scope, { ...filters, chatInputLogic, mayComment$: followRight($scope, TavrinStore, list, 'createListActivities') });
            }),
          }),
    ),
  )
  .factory(
    'WorkspaceActivitiesDialog',
    inject(
      ['$injector', '$translate', 'ChatInputLogic', 'TavrinOrganizationService', 'TavrinStore', 'TavrinUiDialogService'],
      ($injector, $translate, ChatInputLogic, { organizationsById$ }, TavrinStore, TavrinUiDialogService) =>
        ({ workspace }) =>
          TavrinUiDialogService.createDialog({
            title: $translate.instant('WORKSPACE_SETTINGS_DIALOG.TABS.ACTIVITIES'),
            isForm: false,
            templateUrl,
            controller: inject(['$scope'], ($scope) => {
              // The workspace is used as it was passed in, so only the organizations need to be
              // followed.
              const organization$ = computed($scope, [organizationsById$], (byId) => byId[workspace.organizationId ?? -1] ?? null);
              // The order of the properties matters: `filters$` has to come after the spread in
              // order to replace the list of filters. `filter$` was already computed from the real
              // list, so the stored choice still takes effect.
              expose($scope, {
                ...followFilters($injector, $scope, activityModes.WORKSPACE, organization$),
                // there is no choice of filters
                filters$: ObservableValue(null),
                chatInputLogic: ChatInputLogic({ workspace$: ObservableValue(workspace) }),
                mayComment$: followRight($scope, TavrinStore, { workspaceId: workspace.id }, 'createWorkspaceActivities'),
              });
            }),
          }),
    ),
  )
  .factory(
    'UserActivitiesDialog',
    inject(
      ['$injector', '$translate', 'ChatInputLogic', 'TavrinOrganizationService', 'TavrinUiDialogService'],
      ($injector, $translate, ChatInputLogic, { organizationOfCurrentUser$ }, TavrinUiDialogService) =>
        () =>
          TavrinUiDialogService.createDialog({
            title: $translate.instant('HOME_SCREEN.USER_ACTIVITIES'),
            isForm: false,
            dialogClassNames: ['tavrin-activities-dialog', 'tavrin-user-activities-dialog'],
            templateUrl,
            controller: inject(['$scope'], ($scope) => {
              const filters = followFilters($injector, $scope, activityModes.USER, organizationOfCurrentUser$);
              // This feed spans many places, so there is none to which a new comment could belong.
              // The input therefore gets no place, and commenting stays off.
              expose($scope, { ...filters, chatInputLogic: ChatInputLogic(), mayComment$: ObservableValue(false) });
            }),
          }),
    ),
  );
