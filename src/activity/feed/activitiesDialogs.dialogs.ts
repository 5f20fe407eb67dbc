import type { ReadOnlyObservableValue } from '../../binding/contracts';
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
  const filters$ = computed(scope, [organization$], (organization) =>
    activities.areSystemActivitiesHiddenInModeForOrganization({ organization, mode }) ? [COMMENTS] : [NONE, COMMENTS, SYSTEM_MESSAGES],
  );
  return {
    filters$,
    filter$: computed(scope, [filters$, $injector.get('AuthenticationService').userSettings$], (filters, settings) => {
      const stored = settings[activities.getActivityFilterSettingsKey(mode)] ?? NONE;
      return filters.find((filter) => filter === stored) ?? filters[0];
    }),
    hideActivityTimestamps$: computed(scope, [organization$], (organization) =>
      activities.isActivityTimestampHiddenForOrganization({ organization }),
    ),
    updateFilterSettings: (filter: number) => activities.updateActivityFilterSettings({ mode, filter }),
  };
}

lazyModule('tavrin.dialogs')
  .factory(
    'ListActivitiesDialog',
    inject(
      ['$injector', '$translate', 'ChatInputLogic', 'TavrinOrganizationService', 'TavrinUiDialogService', 'WorkspacesAndListsLiveCache'],
      ($injector, $translate, ChatInputLogic, { organizationsById$ }, TavrinUiDialogService, { allWorkspaces$ }) =>
        ({ list }) =>
          TavrinUiDialogService.createDialog({
            listId: list.id,
            title: $translate.instant('ACTIVITIES.ACTIVITIES'),
            isForm: false,
            dialogClassNames: ['tavrin-activities-dialog'],
            templateUrl: '/lazy-modules/tavrin.dialogs/tavrin-list-activities-dialog',
            controller: inject(['$scope'], ($scope) => {
              const workspace$ = computed(
                $scope,
                [allWorkspaces$],
                (workspaces) => workspaces.find(({ id }) => id === list.workspaceId) ?? null,
              );
              const organization$ = computed(
                $scope,
                [workspace$, organizationsById$],
                (workspace, byId) => byId[workspace?.organizationId ?? -1] ?? null,
              );
              const { filters$, filter$, hideActivityTimestamps$, updateFilterSettings } = followFilters(
                $injector,
                $scope,
                activityModes.LIST,
                organization$,
              );
              const chatInputLogic = ChatInputLogic({ list$: ObservableValue(list), workspace$ });
              onScopeEnd(
                $scope,
                // the filter "changes only" would hide a new comment
                chatInputLogic.onCommentCreated(() => filter$.getValue() === SYSTEM_MESSAGES && updateFilterSettings(NONE)),
              );
              expose($scope, { list, chatInputLogic, filters$, filter$, hideActivityTimestamps$, updateFilterSettings });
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
            templateUrl: '/lazy-modules/tavrin.dialogs/tavrin-user-activities-dialog',
            controller: inject(['$scope'], ($scope) => {
              const { filters$, filter$, hideActivityTimestamps$, updateFilterSettings } = followFilters(
                $injector,
                $scope,
                activityModes.USER,
                organizationOfCurrentUser$,
              );
              expose($scope, { chatInputLogic: ChatInputLogic(), filters$, filter$, hideActivityTimestamps$, updateFilterSettings });
            }),
          }),
    ),
  );
