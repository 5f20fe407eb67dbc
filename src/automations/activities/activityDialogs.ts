/*
 * Defines two dialogs for the runs of automations: a list that loads page by page, and the details
 * of a single run. The list gets its data from the `loadActivities` function of the caller,
 * collects the pages in an observable and turns them into rows. Each row can open the second
 * dialog, which needs no request because the activity carries the automation, the failed action
 * and the context of its run.
 */
import { uniqBy } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { translateError } from '../../binding/translateError';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { Activity } from '../../shared/records';
import { describeAction, describeTrigger } from '../model/stepRows';

const PAGE_SIZE = 50;

lazyModule('tavrin.automations')
  .factory(
    'AutomationActivitiesDialog',
    inject(
      ['$translate', 'AutomationActivityDialog', 'AutomationService', 'TavrinUiDialogService'],
      ($translate, AutomationActivityDialog, AutomationService, TavrinUiDialogService) =>
        ({ loadActivities, showAutomationDetails = true }) =>
          TavrinUiDialogService.createDialog({
            title: $translate.instant('AUTOMATION_RUNS'),
            isForm: false,
            templateUrl: '/lazy-modules/tavrin.automations/automation-activities-dialog',
            controller: inject(['$scope'], ($scope) => {
              const activities$ = ObservableValue<Activity[]>([]);
              const thereAreMoreResults$ = ObservableValue<boolean>(false);
              const loading$ = ObservableValue<boolean>(false);
              const hasFailed$ = ObservableValue<boolean>(false);
              /** The number of received runs. It exceeds the displayed ones if new runs have moved some of the last page to the next. */
              let received = 0;

              async function loadMoreActivities() {
                // Only one request runs at a time. A second one would start with the same `skip`,
                // fetch the same page and count it twice in `received`.
                if (loading$.getValue()) return;
                loading$.setValue(true);
                hasFailed$.setValue(false);
                try {
                  // `received` grows only after the page has arrived, so a retry after a failure
                  // asks for the same page again.
                  const page = await loadActivities({ skip: received, limit: PAGE_SIZE });
                  received += page.activities.length;
                  // The first occurrence of a uuid wins, so rows already shown keep their place.
                  // If two new runs arrive after the first 50, the next page repeats two: 98 are
                  // shown while `received` is 100, and the next request must skip 100.
                  activities$.setValue(uniqBy([...activities$.getValue(), ...page.activities], 'uuid'));
                  thereAreMoreResults$.setValue(page.thereAreMoreResults);
                } catch {
                  hasFailed$.setValue(true);
                }
                // Reached after success and failure alike. If it stayed true, the guard at the top
                // would block each later request.
                loading$.setValue(false);
              }

              function toRow(activity: Activity) {
                // With automation details the name is the title and the outcome goes below it.
                // Without them the outcome moves up to the title, and there is no second line. An
                // empty name counts as missing because of `||`.
                const outcome = AutomationService.getAutomationActivityTitle(activity);
                return {
                  activity,
                  icon: AutomationService.getAutomationActivityIconClassNames(activity),
                  title: showAutomationDetails ? activity.changedData?.automation?.name || 'Unknown Automation' : outcome,
                  subTitle: showAutomationDetails ? outcome : null,
                };
              }

              expose($scope, {
                rows$: computed($scope, [activities$], (activities) => activities.map(toRow)),
                thereAreMoreResults$,
                loading$,
                hasFailed$,
                loadMoreActivities,
                getActivityDialog: (activity: Activity) => AutomationActivityDialog({ activity, showAutomationDetails }),
              });
              // Loads the first page at once. The promise can be dropped, because a failed request
              // is reported through `hasFailed$`.
              void loadMoreActivities();
            }),
          }),
    ),
  )

  /** Shows one run, with the automation as it was at that time. */
  .factory(
    'AutomationActivityDialog',
    inject(
      ['$translate', 'AutomationService', 'TavrinUiDialogService'],
      ($translate, AutomationService, TavrinUiDialogService) =>
        ({ activity, showAutomationDetails = true }) => {
          // An activity without a stored automation has nothing to show, so the caller gets null
          // instead of a dialog and must allow for that.
          const { automation, failedAction, context } = activity.changedData ?? {};
          if (!automation) return null;

          // The message of the error is passed as its description, replacing a description that
          // the error may already have. Without a failed action this still runs, but the result is
          // not used for successful steps.
          const reason = translateError($translate, { ...failedAction?.error, description: failedAction?.error?.message }).description;
          // Builds one row for the trigger and one for each action, in the order of the
          // automation. With actions A, B and C, a failure in B and a context that holds only A,
          // the statuses are success, success, fail and not-run.
          const steps = [
            { key: 'trigger', status: 'success', ...describeTrigger(AutomationService, automation.trigger) },
            ...automation.actions.map((action) => {
              const row = { key: action.uuid, ...describeAction(AutomationService, action, { automation }) };
              // Compared before the context is consulted, so the failed action is shown as failed
              // even if the context has an entry for it. The reason takes the place of the usual
              // subtitle.
              if (action.uuid === failedAction?.uuid)
                return {
                  ...row,
                  status: 'fail',
                  subTitle: reason || $translate.instant('ERRORS.UNKNOWN_ERROR.DESCRIPTION'),
                };
              // Only `undefined` means that the action did not run. A stored result of null still
              // counts as success.
              return { ...row, status: context?.actions?.[action.uuid] === undefined ? 'not-run' : 'success' };
            }),
          ];

          return TavrinUiDialogService.createDialog({
            title: $translate.instant('AUTOMATION_RUN'),
            isForm: false,
            templateUrl: '/lazy-modules/tavrin.automations/automation-activity-dialog',
            controller: inject(['$scope'], ($scope) => {
              expose($scope, {
                activity,
                automation,
                showAutomationDetails,
                description: AutomationService.getAutomationDescription(automation),
                outcomeIcon: AutomationService.getAutomationActivityIconClassNames(activity),
                outcome: AutomationService.getAutomationActivityTitle(activity),
                steps$: ObservableValue(steps),
              });
            }),
          });
        },
    ),
  );
