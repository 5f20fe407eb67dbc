import { isEmpty, isEqual, noop, pick, pickBy } from 'lodash-es';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { didAutomationExceededConsecutiveErrorCount, hasValidSteps } from '../../shared/automations/steps';
import { TavrinErrorCodes } from '../../shared/errorCodes';
import type { Automation } from '../../shared/records';
import { errorOf } from '../../shared/utils/errorOf';
import { makeStepsEditor } from './stepsEditor';

const deleteReason = 'delete-automation-reason';

lazyModule('tavrin.automations').factory(
  'AutomationDetailsDialog',
  inject(
    ['$injector', '$rootScope', '$translate', 'AutomationService', 'TavrinConfirmService', 'TavrinUiDialogService'],
    ($injector, $rootScope, $translate, AutomationService, TavrinConfirmService, TavrinUiDialogService) =>
      ({ organizationId, automation: opened = { name: '', description: '' } }) =>
        TavrinUiDialogService.createDialog<Automation | null>({
          title: $translate.instant(opened.uuid ? 'AUTOMATION' : 'AUTOMATION_CREATE'),
          isWizard: true,
          templateUrl: '/lazy-modules/tavrin.automations/automation-details-dialog',
          controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
            let stored = opened;
            let isDeleting = false;
            const saved = stored.uuid ? { organizationId, automationUUID: stored.uuid } : null;
            const steps = makeStepsEditor($scope, $injector, organizationId, stored);
            const { trigger$, actions$ } = steps;
            const name$ = ObservableValue<string | undefined>(stored.name);
            const description$ = ObservableValue<string | undefined>(stored.description);
            const active$ = ObservableValue<boolean>(stored.active !== false);
            const exceededConsecutiveErrorCount$ = ObservableValue<boolean>(didAutomationExceededConsecutiveErrorCount(stored));
            const resettingConsecutiveErrorCount$ = ObservableValue<boolean>(false);
            const isValid$ = computed(
              $scope,
              [name$, trigger$, actions$],
              (name, trigger, actions) => Boolean(name?.trim()) && hasValidSteps({ trigger, actions }),
            );

            const readEdited = () => ({
              name: name$.getValue(),
              description: description$.getValue(),
              active: active$.getValue(),
              trigger: trigger$.getValue(),
              actions: actions$.getValue(),
            });

            /** Applies changes by other users, except to parts that the user has also changed. */
            async function followOthers(uuid: string) {
              const latest = await AutomationService.getAutomation({ organizationId, uuid });
              const edited = readEdited();
              const isUntouched = (key: keyof typeof edited) => isEqual(edited[key], stored[key]);
              if (isUntouched('name')) name$.setValue(latest.name);
              if (isUntouched('description')) description$.setValue(latest.description);
              if (isUntouched('active')) active$.setValue(latest.active);
              if (isUntouched('trigger')) trigger$.setValue(latest.trigger);
              if (isUntouched('actions')) actions$.setValue(latest.actions);
              exceededConsecutiveErrorCount$.setValue(didAutomationExceededConsecutiveErrorCount(latest));
              stored = latest;
            }
            /** The dialog closes when a colleague deletes the automation, since its row disappears from the list behind it. */
            function reportDeletion(error: unknown) {
              const edited = readEdited();
              if (
                errorOf(error)?.code !== TavrinErrorCodes.NOT_FOUND.code ||
                isDeleting ||
                isEqual(edited, pick(stored, Object.keys(edited)))
              )
                return;
              $injector.get('ToastService').create({
                type: 'warning',
                title: $translate.instant('DETAILS_VIEW.EDITED_PLACE_REMOVED', { name: stored.name }),
                showOkayButton: true,
              });
            }
            onScopeEnd(
              $scope,
              $rootScope.$on('tavrin-automations-might-be-outdated', (_event, where) => {
                // without a response, the dialog does not change
                if (saved && where.organizationId === organizationId) followOthers(saved.automationUUID).catch(reportDeletion);
              }),
            );

            // The service shows a toast for each failed request, so failures are only ignored here.
            expose($scope, {
              ...steps,
              isNewAutomation: !saved,
              name$,
              description$,
              active$,
              exceededConsecutiveErrorCount$,
              resettingConsecutiveErrorCount$,
              isValid$,
              toggleActive() {
                if (!exceededConsecutiveErrorCount$.getValue()) active$.setValue(!active$.getValue());
              },
              async resetConsecutiveErrorCount() {
                if (!saved || resettingConsecutiveErrorCount$.getValue()) return;
                resettingConsecutiveErrorCount$.setValue(true);
                await AutomationService.resetConsecutiveAutomationErrorCount(saved).then(
                  () => exceededConsecutiveErrorCount$.setValue(false),
                  noop,
                );
                resettingConsecutiveErrorCount$.setValue(false);
              },
              getActivitiesDialog: () =>
                saved &&
                $injector.get('AutomationActivitiesDialog')({
                  loadActivities: (page) => AutomationService.getAutomationActivities({ ...saved, ...page }),
                  showAutomationDetails: false,
                }),
              async deleteAutomation() {
                const title = $translate.instant('AUTOMATION_DELETE_CONFIRMATION_TITLE');
                const text = $translate.instant('AUTOMATION_DELETE_CONFIRMATION_MESSAGE');
                if (!saved || !(await ignoreCancel(TavrinConfirmService.confirmDelete({ title, text })))) return;
                isDeleting = true;
                await AutomationService.deleteAutomation(saved).then(
                  () => $dialog.submit(deleteReason),
                  () => {
                    isDeleting = false;
                  },
                );
              },
            });

            /**
             * A reset is saved immediately. The list behind the dialog must be updated too, or it would still show the automation as
             * stopped.
             */
            function closeWithoutSaving({ resolve, reject }: { resolve(result: unknown): void; reject(): void }) {
              const wasReset = didAutomationExceededConsecutiveErrorCount(stored) && !exceededConsecutiveErrorCount$.getValue();
              return wasReset ? resolve({ ...stored, consecutiveErrorCount: 0 }) : reject();
            }

            $dialog.setCloseHandler(async (request) => {
              const { reasonToClose, isCancel, resolve } = request;
              if (reasonToClose === $dialog.reasonsToClose.clickOutside) return;
              if (isCancel) return closeWithoutSaving(request);
              if (reasonToClose === deleteReason) return resolve(null);
              if (!isValid$.getValue()) return;

              const automation = readEdited();
              if (!saved) return resolve(await AutomationService.createAutomation({ organizationId, automation }));
              const updatedAutomation = pickBy(automation, (value, key) => !isEqual(value, stored[key as keyof Automation]));
              if (isEmpty(updatedAutomation)) return closeWithoutSaving(request);
              return resolve(await AutomationService.updateAutomation({ ...saved, updatedAutomation }));
            });
          }),
        }),
  ),
);
