/*
 * Holds the trigger and the actions while an automation is edited, and offers the rows, dialogs
 * and handlers with which the details dialog shows and changes them. A step is added in two
 * stages: a type is chosen, then a prototype of that type opens in the step's own dialog, and only
 * a confirmed result reaches `trigger$` or `actions$`. Rows and the check for further actions are
 * computed from these two observables, so changes are made by setting new values and not by
 * mutating the arrays. Existing actions are found by their uuid.
 */
import { v4 as createUuid } from 'uuid';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { ObservableValue } from '../../binding/observableValue';
import { computed } from '../../binding/screen';
import type { Injector } from '../../framework/injectables';
import { canAddActionsToAutomation, getExpressionContextForAction, isValidAction, type Step } from '../../shared/automations/steps';
import type { Automation, AutomationAction, AutomationTrigger } from '../../shared/records';
import type { TypeOption } from '../contracts';
import { makeSelectDialog } from '../model/editing';
import { mergeAction, tellBothVersions } from '../model/mergeActions';
import { describeAction, describeTrigger } from '../model/stepRows';
import { getSubTitleForTrigger } from './triggerSubTitle';

const actionOptions = [
  { id: 'duplicate', title: 'AUTOMATION_ACTION_OPTION_DUPLICATE_TITLE', icon: 'tvi tvi-copy' },
  { id: 'delete', title: 'AUTOMATION_ACTION_OPTION_DELETE_TITLE', icon: 'tvi tvi-delete tavrin-color-dangerzone' },
] as const;

/**
 * Manages the trigger and the actions of an automation during an edit. Never mutates the stored record, because saving compares with
 * it.
 */
export function makeStepsEditor(scope: angular.IScope, $injector: Injector, organizationId: number, stored: Partial<Automation>) {
  const $translate = $injector.get('$translate');
  const AutomationService = $injector.get('AutomationService');
  const trigger$ = ObservableValue<AutomationTrigger | undefined>(stored.trigger);
  const actions$ = ObservableValue<AutomationAction[]>(stored.actions ?? []);

  const canAddActions$ = computed(scope, { trigger: trigger$, actions: actions$ }, canAddActionsToAutomation);

  // Reads both observables at the time of the call, so the context reflects the latest edits.
  // `action` is left out for an action that is not in the list yet.
  const getContext = (action?: Step) =>
    getExpressionContextForAction({ organizationId, trigger: trigger$.getValue(), actions: actions$.getValue(), action });
  // Opens the current trigger unless another one is passed, as `addTriggerType` does with its
  // prototype.
  const getTriggerDialog = (trigger: Step | undefined = trigger$.getValue()) =>
    $injector.get('AutomationTriggerDialog')({ organizationId, trigger });
  // The action as it was when its dialog opened. `updateAction` uses it as the base of its merge,
  // so `getActionDialog` must have been called for the same action before.
  let openedAction: Step = {};
  function getActionDialog(action: Step) {
    openedAction = action;
    return $injector.get('AutomationActionDialog')({
      organizationId,
      action,
      expressionContext: getContext(action),
      draftKey: stored.uuid,
    });
  }
  // `replace` returns an array so that one function can update, duplicate and delete. With actions
  // a, b and c, returning two items for b gives a, b, copy, c, and returning none gives a, c. If
  // no action has the uuid, the content of the list stays the same.
  const replaceAction = ({ uuid }: AutomationAction, replace: (action: AutomationAction) => AutomationAction[]) =>
    actions$.setValue(actions$.getValue().flatMap((action) => (action.uuid === uuid ? replace(action) : [action])));

  return {
    trigger$,
    triggerRow$: computed(scope, [trigger$], (trigger) => trigger && describeTrigger(AutomationService, trigger)),
    triggerSubTitle$: scope.AsyncComputedObservableValue([trigger$], (trigger) => getSubTitleForTrigger($injector, trigger)),
    getTriggerDialog,
    getTriggerTypeDialog: () => $injector.get('SelectAutomationTriggerTypeDialog')(),
    async addTriggerType(option: TypeOption | null) {
      if (!option) return;
      const prototype = AutomationService.buildTriggerPrototype({ organizationId, triggerType: option.id });
      // The prototype is not stored before the user confirms it, so a cancel leaves the present
      // trigger untouched.
      const trigger = await ignoreCancel(getTriggerDialog(prototype).open());
      if (trigger) trigger$.setValue(trigger);
    },

    actions$,
    actionRows$: computed(scope, [trigger$, actions$], (_trigger, actions) =>
      actions.map((action) => {
        // `getContext` reads `trigger$` itself. The trigger is listed as a dependency only so that
        // the rows are computed again when it changes.
        const context = getContext(action);
        return { action, isValid: isValidAction({ action, context }), ...describeAction(AutomationService, action, context) };
      }),
    ),
    canAddActions$,
    getActionDialog,
    /** Keeps what a colleague has saved while the dialog of the action was open. */
    updateAction: (action: AutomationAction) =>
      replaceAction(action, (latest) => {
        // `latest` is the action now in the list, which `followOthers` may have updated since the
        // dialog opened.
        const { merged, hasBothVersions } = mergeAction(openedAction, action, latest);
        if (hasBothVersions) tellBothVersions($injector, AutomationService.getActionTitle(action));
        return [merged];
      }),
    getActionTypeDialog: () => $injector.get('SelectAutomationActionTypeDialog')(),
    async addActionType(option: TypeOption | null) {
      if (!option) return;
      // Remove the uuid, so that the action dialog treats it as a new action.
      const { uuid: _, ...prototype } = AutomationService.buildActionPrototype({
        organizationId,
        actionType: option.id,
        context: getContext(),
      });
      const action = await ignoreCancel(getActionDialog(prototype).open());
      // The list is read again after the dialog has closed, so changes that arrived meanwhile are
      // kept. The new action gets its uuid here, after the spread, so that later updates can find
      // it.
      if (action) actions$.setValue([...actions$.getValue(), { ...action, uuid: createUuid() }]);
    },
    getActionOptionDialog: () =>
      makeSelectDialog($injector, {
        key: 'id',
        titleTranslateId: 'AUTOMATION_ACTION',
        options: actionOptions,
        getTitleForOption: ({ title }) => $translate.instant(title),
        getIconClassNamesForOption: ({ icon }) => icon,
        // the server rejects automations with more actions
        isOptionDisabled: ({ id }) => id === 'duplicate' && !canAddActions$.getValue(),
      }),
    async handleActionOption(action: AutomationAction, option: (typeof actionOptions)[number] | null) {
      // The copy comes directly after its source. It needs its own uuid, or a later update or
      // delete would apply to both.
      if (option?.id === 'duplicate') replaceAction(action, (source) => [source, { ...source, uuid: createUuid() }]);
      if (option?.id !== 'delete') return;
      const title = $translate.instant('AUTOMATION_ACTION_DELETE_CONFIRMATION_TITLE');
      // An empty array removes the action; if the user cancels, nothing changes.
      if (await ignoreCancel($injector.get('TavrinConfirmService').confirmDelete({ title }))) replaceAction(action, () => []);
    },
  };
}
