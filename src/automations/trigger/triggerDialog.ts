/*
 * Provides the dialog that edits the trigger of an automation and the one that selects its type.
 * The trigger dialog works on an observable draft, from which it derives the validity and the row
 * that shows the type. Choosing a type goes through changeType, with confirmation texts for the
 * switch. The caller receives the draft only when the dialog is submitted, or left with the answer
 * to save, while the draft is valid.
 */
import { isEqual } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { askBeforeClosing } from '../../binding/texts/valueDraft';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { isValidTrigger, type Step, triggerTypes } from '../../shared/automations/steps';
import type { TypeOption } from '../contracts';
import { changeType, makeSelectDialog } from '../model/editing';

lazyModule('tavrin.automations')
  .factory(
    'SelectAutomationTriggerTypeDialog',
    inject(['$injector', 'AutomationService'], ($injector, AutomationService) => ({ triggerType } = {}) => {
      // One option for each known trigger type. The initial one is found by id below, and stays
      // undefined for a new trigger, so nothing is preselected.
      const options = Object.values(triggerTypes).map((id) => ({ id }));
      return makeSelectDialog<TypeOption>($injector, {
        key: 'id',
        titleTranslateId: 'AUTOMATION_TRIGGER',
        options,
        initialOption: options.find(({ id }) => id === triggerType),
        // The service expects a step, so the id is wrapped as the type of one.
        getTitleForOption: ({ id }) => AutomationService.getTriggerTitle({ type: id }),
        getIconClassNamesForOption: ({ id }) => AutomationService.getTriggerIconClassNames({ type: id }),
      });
    }),
  )

  .factory(
    'AutomationTriggerDialog',
    inject(
      ['$injector', '$translate', 'AutomationService', 'TavrinUiDialogService'],
      ($injector, $translate, AutomationService, TavrinUiDialogService) =>
        ({ organizationId, trigger: initialTrigger }) =>
          TavrinUiDialogService.createDialog({
            title: $translate.instant('AUTOMATION_TRIGGER'),
            templateUrl: '/lazy-modules/tavrin.automations/automation-trigger-dialog',
            controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
              // A new trigger starts as an empty step. An existing one also serves as the baseline
              // for the comparison on closing, so an edit must set a new object instead of
              // changing this one.
              const trigger$ = ObservableValue<Step>(initialTrigger ?? {});
              const isValid$ = computed($scope, [trigger$], (trigger) => isValidTrigger({ trigger }));

              expose($scope, {
                organizationId,
                triggerTypes,
                trigger$,
                isValid$,
                typeRow$: computed($scope, [trigger$], (trigger) => ({
                  title: trigger.type ? AutomationService.getTriggerTitle(trigger) : $translate.instant('NO_SELECTION'),
                  icon: AutomationService.getTriggerIconClassNames(trigger),
                  description: AutomationService.getTriggerDescription(trigger),
                })),
                // Reads the draft at the time of opening, so a type chosen a moment ago is the one
                // preselected.
                getTypeDialog: () => $injector.get('SelectAutomationTriggerTypeDialog')({ triggerType: trigger$.getValue().type }),
                setTriggerType: (option: TypeOption | null) =>
                  changeType($injector, trigger$, option?.id, [
                    'AUTOMATION_TRIGGER_CHANGE_TYPE_CONFIRMATION_TITLE',
                    'AUTOMATION_TRIGGER_CHANGE_TYPE_CONFIRMATION_MESSAGE',
                  ]),
              });

              $dialog.setCloseHandler(async (request) => {
                // Compares by content, so a change that was undone by hand counts as no change.
                const isChanged = !isEqual(trigger$.getValue(), initialTrigger ?? {});
                // Only a cancel leads to the question. A submit is treated as the answer 'save'
                // straight away.
                const answer = request.isCancel ? await askBeforeClosing($injector, request, isChanged) : 'save';
                if (answer === 'discard') request.reject();
                // Saving an invalid draft neither resolves nor rejects, and so does any answer
                // other than the two handled here, so the caller keeps waiting.
                if (answer === 'save' && isValid$.getValue()) request.resolve(trigger$.getValue());
              });
            }),
          }),
    ),
  );
