/*
 * Creates the dialog for the activities of one workspace, with the logic for its chat input. The
 * workspace is fixed for the dialog's life, while its organization and the user's settings are
 * followed. These two settle the filter and whether timestamps are hidden.
 */
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { activityModes, activityTypes } from '../../shared/constants/activities';

const mode = activityModes.WORKSPACE;

lazyModule('tavrin.dialogs').factory(
  'WorkspaceActivitiesDialog',
  inject(
    [
      '$translate',
      'AuthenticationService',
      'ChatInputLogic',
      'TavrinActivityService',
      'TavrinOrganizationService',
      'TavrinUiDialogService',
    ],
    ($translate, { userSettings$ }, ChatInputLogic, activities, { organizationsById$ }, TavrinUiDialogService) =>
      ({ workspace }) =>
        TavrinUiDialogService.createDialog({
          title: $translate.instant('WORKSPACE_SETTINGS_DIALOG.TABS.ACTIVITIES'),
          isForm: false,
          templateUrl: '/lazy-modules/tavrin.dialogs/tavrin-workspace-activities-dialog',
          controller: inject(['$scope'], ($scope) => {
            // A workspace without an organization looks up -1, and an id that is not in the map
            // also ends as null, so the checks below receive null rather than undefined.
            const organization$ = computed($scope, [organizationsById$], (byId) => byId[workspace.organizationId ?? -1] ?? null);
            // The organization's rule comes first: where system activities are hidden, the filter
            // is comments, whatever the user has saved. Otherwise the saved filter counts, and
            // none is the default.
            expose($scope, {
              workspace,
              chatInputLogic: ChatInputLogic({ workspace$: ObservableValue(workspace) }),
              filter$: computed($scope, [organization$, userSettings$], (organization, settings) =>
                activities.areSystemActivitiesHiddenInModeForOrganization({ organization, mode })
                  ? activityTypes.FILTER.COMMENTS
                  : (settings[activities.getActivityFilterSettingsKey(mode)] ?? activityTypes.FILTER.NONE),
              ),
              hideActivityTimestamps$: computed($scope, [organization$], (organization) =>
                activities.isActivityTimestampHiddenForOrganization({ organization }),
              ),
            });
          }),
        }),
  ),
);
