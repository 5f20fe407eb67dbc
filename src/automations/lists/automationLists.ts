/*
 * Builds the dialogs that list automations and lead to creating one, for an organization or for a
 * single list. Both lists share `createListDialog` and differ in the functions they pass for
 * loading and creating. The list dialog may offer suggestions first, which then fill the details
 * dialog with a prepared automation. Another factory opens the details dialog directly with a
 * trigger for matched entries.
 */
import { pick } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, loadResource } from '../../binding/screen';
import { type Injector, inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { buildMatchedEntryTrigger, didAutomationExceededConsecutiveErrorCount } from '../../shared/automations/steps';
import type { Automation } from '../../shared/records';
import type { DialogHandle } from '../../ui/contracts';
import type { AutomationSuggestion } from '../contracts';

function getState(automation: Automation) {
  // Comes first, so that an automation stopped by repeated errors shows the warning whatever its
  // `active` flag says.
  if (didAutomationExceededConsecutiveErrorCount(automation)) {
    return { label: 'DISABLED', color: 'tavrin-color-dangerzone', icon: 'tvi tvi-warning', hint: 'AUTOMATION_STOPPED_TITLE' };
  }
  // Only an explicit false counts as disabled. If `active` is undefined, the automation shows as
  // enabled but without the success color.
  if (automation.active === false) return { label: 'DISABLED', icon: 'fa fa-circle-o' };
  return { label: 'ENABLED', color: automation.active && 'tavrin-color-success', icon: 'fa fa-check-circle' };
}

/**
 * What differs between the two kinds of list. The functions are called when needed: `load` again
 * for a reload, the others when their dialog is to be opened.
 */
interface ListOptions {
  organizationId: number;
  /** Absent for the automations of a whole organization. */
  listId?: number;
  load(): Promise<Automation[]>;
  getCreateDialog(): DialogHandle;
  /**
   * Left out by the dialog for a single list, so the template gets undefined there.
   */
  getActivitiesDialog?: () => DialogHandle;
}

const createListDialog = ($injector: Injector, { organizationId, listId, load, getCreateDialog, getActivitiesDialog }: ListOptions) =>
  $injector.get('TavrinUiDialogService').createDialog({
    listId,
    title: $injector.get('$translate').instant('AUTOMATIONS'),
    isForm: false,
    templateUrl: '/lazy-modules/tavrin.automations/automations-dialog',
    controller: inject(['$rootScope', '$scope', 'AutomationService'], ($rootScope, $scope, { getAutomationDescription }) => {
      const changes = {
        // Hands back the function that `$on` returns, which ends the subscription.
        subscribe: (reload: () => void) =>
          $rootScope.$on('tavrin-automations-might-be-outdated', (_event, where) => {
            // Compares the organization alone. The dialog for one list therefore also reloads
            // after a change that concerns another list of the same organization.
            if (where.organizationId === organizationId) reload();
          }),
      };
      const { value$: automations$, hasFailed$, reload } = loadResource($scope, changes, load);
      // `automations$` can still be without a value, in which case there are no rows. `hasFailed$`
      // is exposed next to it, so the template can tell a failed load from an empty list.
      expose($scope, {
        automations$,
        hasFailed$,
        rows$: computed($scope, [automations$], (automations) =>
          (automations ?? []).map((automation) => ({
            automation,
            description: getAutomationDescription(automation),
            ...getState(automation),
          })),
        ),
        reload,
        getCreateDialog,
        getActivitiesDialog,
        getDetailsDialog: (automation: Automation) =>
          $injector.get('AutomationDetailsDialog')({ organizationId: automation.organizationId, automation }),
      });
    }),
  });

lazyModule('tavrin.automations')
  .factory(
    'OrganizationAutomationsDialog',
    inject(
      ['$injector', 'AutomationService'],
      ($injector, AutomationService) =>
        ({ organizationId }) =>
          createListDialog($injector, {
            organizationId,
            load: () => AutomationService.getAutomations({ organizationId }),
            getCreateDialog: () => $injector.get('AutomationDetailsDialog')({ organizationId }),
            getActivitiesDialog: () =>
              $injector.get('AutomationActivitiesDialog')({
                // The paging parameters come from the activities dialog and are added to the
                // organization for each request.
                loadActivities: (page) => AutomationService.getAutomationActivitiesForOrganization({ organizationId, ...page }),
              }),
          }),
    ),
  )

  .factory(
    'ListAutomationsDialog',
    inject(['$injector', 'AutomationService', 'WorkspacesAndListsLiveCache'], ($injector, AutomationService, liveCache) => ({ listId }) => {
      const organizationId = liveCache.getOrganizationIdForList({ listId });
      // The organization is looked up in the live cache. If it is not found there, the caller gets
      // null instead of a dialog.
      if (!organizationId) return null;
      // The request starts before the dialog is built, so that the suggestions are likely to be
      // there when the user wants to create an automation.
      const suggestions$ = ObservableValue.fromPromise(AutomationService.getSuggestionsForList({ listId }));
      return createListDialog($injector, {
        organizationId,
        listId,
        load: () => AutomationService.getAutomationsForList({ organizationId, listId }),
        getCreateDialog() {
          // Reads what has arrived by now and does not wait. While the suggestions are pending, or
          // if there are none, the empty details dialog opens directly.
          const suggestions = suggestions$.getValue();
          return suggestions?.length
            ? $injector.get('AutomationSuggestionsDialog')({ organizationId, suggestions })
            : $injector.get('AutomationDetailsDialog')({ organizationId });
        },
      });
    }),
  )

  .factory(
    'AutomationSuggestionsDialog',
    inject(
      ['$translate', 'AutomationDetailsDialog', 'AutomationService', 'TavrinUiDialogService'],
      ($translate, AutomationDetailsDialog, { getAutomationDescription }, TavrinUiDialogService) =>
        ({ organizationId, suggestions }) =>
          TavrinUiDialogService.createDialog({
            title: $translate.instant('AUTOMATION_CREATE'),
            isForm: false,
            dialogClassNames: ['tavrin-ui-dialog--large'],
            templateUrl: '/lazy-modules/tavrin.automations/automation-suggestions-dialog',
            controller: inject(['$scope'], ($scope) => {
              expose($scope, {
                suggestions$: ObservableValue(suggestions),
                getAutomationDescription,
                // Called without a suggestion, it opens the details dialog for an automation from
                // scratch. With one, just the four picked properties are passed on, so other data
                // of the suggested automation does not get into the new one.
                getDetailsDialog: (suggestion?: AutomationSuggestion) =>
                  AutomationDetailsDialog({
                    organizationId,
                    automation: suggestion && pick(suggestion.automation, 'name', 'description', 'trigger', 'actions'),
                  }),
              });
            }),
          }),
    ),
  )

  .factory(
    'CreateAutomationWithMatchedEntryTriggerDialog',
    inject(['AutomationDetailsDialog', 'WorkspacesAndListsLiveCache'], (AutomationDetailsDialog, liveCache) => (parameters) => {
      // `parameters` serves twice: its list determines the organization, and as a whole it
      // describes the trigger. As with the list dialog, an unknown organization gives null.
      const organizationId = liveCache.getOrganizationIdForList({ listId: parameters.listId });
      return organizationId
        ? AutomationDetailsDialog({
            organizationId,
            listId: parameters.listId,
            automation: { trigger: buildMatchedEntryTrigger(parameters) },
          })
        : null;
    }),
  );
