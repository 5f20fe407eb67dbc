/*
 * Lets the user pick an expression that refers to data of an earlier step. The three factories at
 * the end differ in the pair of functions they hand over, one for the trigger and one for actions.
 * The shared first page turns the trigger and the relevant actions into rows, and binds the
 * matching function to each row as getPlaceholders. The second page calls that function, shows the
 * result and resolves with the chosen expression.
 */
import { ObservableValue } from '../../binding/observableValue';
import { expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { getRelevantActionsForPlaceholder } from '../../shared/automations/steps';
import type { AutomationExpression } from '../../shared/records';
import type { Placeholder } from '../contracts';
import { describeAction, describeTrigger } from '../model/stepRows';

lazyModule('tavrin.automations')
  /** Shows the earlier steps. The user selects the placeholder on a second page for one of them, whose result closes both pages. */
  .factory(
    'SelectAutomationPlaceholderDialog',
    inject(
      ['$translate', 'AutomationService', 'SelectAutomationStepPlaceholderDialog', 'TavrinUiDialogService'],
      ($translate, AutomationService, SelectAutomationStepPlaceholderDialog, TavrinUiDialogService) =>
        ({ context, getPlaceholdersForTrigger, getPlaceholdersForAction }) =>
          TavrinUiDialogService.createDialog<AutomationExpression>({
            title: $translate.instant('AUTOMATION_USE_DATA_FROM'),
            useAsMaster: true,
            isForm: false,
            templateUrl: '/lazy-modules/tavrin.automations/select-automation-placeholder-dialog',
            controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
              const { trigger } = context.automation;
              // Wrapping the trigger in an array lets a missing one produce no row, without a
              // separate case when the rows are joined below.
              const triggerRows = (trigger ? [trigger] : []).map((step) => ({
                ...describeTrigger(AutomationService, step),
                // Binds the step and the context now but loads nothing yet. The work starts when
                // the second page calls this function, and opening that page again asks anew.
                getPlaceholders: () => getPlaceholdersForTrigger({ trigger: step, context }),
              }));
              // Takes its actions from the helper rather than from the automation directly,
              // because only the steps relevant to this context may be offered.
              const actionRows = getRelevantActionsForPlaceholder(context).map((action) => ({
                ...describeAction(AutomationService, action, context),
                getPlaceholders: () => getPlaceholdersForAction({ action, context }),
              }));
              expose($scope, {
                steps$: ObservableValue([...triggerRows, ...actionRows]),
                getStepDialog: SelectAutomationStepPlaceholderDialog,
              });
              // This page has no expression of its own to give, so a close request that reaches
              // this handler rejects, whether it is a cancel or not.
              $dialog.setCloseHandler(({ reject }) => reject());
            }),
          }),
    ),
  )

  .factory(
    'SelectAutomationStepPlaceholderDialog',
    inject(
      ['$translate', 'TavrinUiDialogService'],
      ($translate, TavrinUiDialogService) =>
        ({ getPlaceholders }) =>
          TavrinUiDialogService.createDialog<AutomationExpression>({
            title: $translate.instant('AUTOMATION_CHOOSE_DATA'),
            isWizard: true,
            isForm: false,
            templateUrl: '/lazy-modules/tavrin.automations/select-automation-step-placeholder-dialog',
            controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
              // Null means that loading is still going on. An empty array means that it has ended,
              // either without any placeholders or with a failure, and hasFailed$ tells those two
              // apart.
              const placeholders$ = ObservableValue<Placeholder[] | null>(null);
              const hasFailed$ = ObservableValue<boolean>(false);
              let chosen: AutomationExpression | undefined;

              async function load() {
                try {
                  // The await has to stay inside the try block, since returning the promise
                  // unawaited would let a rejection pass the catch.
                  placeholders$.setValue(await getPlaceholders());
                } catch {
                  // The flag is set before the list, so that whoever reacts to the end of loading
                  // already finds the failure recorded.
                  hasFailed$.setValue(true);
                  placeholders$.setValue([]);
                }
              }

              expose($scope, {
                placeholders$,
                hasFailed$,
                selectExpression(expression: AutomationExpression) {
                  // Must be set before the submit, because the close handler below reads it to
                  // decide on the result.
                  chosen = expression;
                  $dialog.submit();
                },
              });
              $dialog.setCloseHandler(({ isCancel, resolve, reject }) => {
                // A cancel rejects even if something was chosen. A submit without a choice settles
                // nothing, so the caller gets a result only with a real expression.
                if (isCancel) reject();
                else if (chosen) resolve(chosen);
              });
              // Started last, when the scope and the close handler are ready. Nobody awaits the
              // promise, which is why load has to deal with a failure of getPlaceholders itself.
              void load();
            }),
          }),
    ),
  )

  .factory(
    'SelectEntryExpressionPlaceholderDialog',
    inject(
      ['AutomationService', 'SelectAutomationPlaceholderDialog'],
      (AutomationService, SelectAutomationPlaceholderDialog) =>
        ({ context, validListId }) =>
          SelectAutomationPlaceholderDialog({
            context,
            // The first page passes just the step and the context. The list id is added here, so
            // that the shared page needs no knowledge of it.
            getPlaceholdersForTrigger: (step) => AutomationService.getEntryExpressionPlaceholdersForTrigger({ ...step, validListId }),
            getPlaceholdersForAction: (step) => AutomationService.getEntryExpressionPlaceholdersForAction({ ...step, validListId }),
          }),
    ),
  )

  .factory(
    'SelectDateElementExpressionPlaceholderDialog',
    inject(
      ['AutomationService', 'SelectAutomationPlaceholderDialog'],
      (AutomationService, SelectAutomationPlaceholderDialog) =>
        ({ context }) =>
          SelectAutomationPlaceholderDialog({
            context,
            getPlaceholdersForTrigger: AutomationService.getDateElementExpressionPlaceholdersForTrigger,
            getPlaceholdersForAction: AutomationService.getDateElementExpressionPlaceholdersForAction,
          }),
    ),
  )

  .factory(
    'SelectTemplateExpressionPlaceholderDialog',
    inject(
      ['AutomationService', 'SelectAutomationPlaceholderDialog'],
      (AutomationService, SelectAutomationPlaceholderDialog) =>
        ({ context }) =>
          SelectAutomationPlaceholderDialog({
            context,
            getPlaceholdersForTrigger: AutomationService.getTemplateExpressionPlaceholdersForTrigger,
            getPlaceholdersForAction: AutomationService.getTemplateExpressionPlaceholdersForAction,
          }),
    ),
  );
