/*
 * Registers two lazily loaded dialogs: one selects the type of an automation action, the other
 * edits the action. The editor starts with the given action merged with an earlier draft and keeps
 * the working copy in `action$`, from which the validity and the type row are computed. Closing it
 * collects pending edits first and then resolves with the action if that is valid.
 */
import { isEqual } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { keepValueDraft, readValueDraft } from '../../binding/texts/valueDraft';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { actionTypes, isValidAction, type Step } from '../../shared/automations/steps';
import type { TypeOption } from '../contracts';
import { actionDraftKey, changeType, flushEditsEvent, makeSelectDialog } from '../model/editing';
import { mergeAction, tellBothVersions } from '../model/mergeActions';

lazyModule('tavrin.automations')
  .factory(
    'SelectAutomationActionTypeDialog',
    inject(['$injector', 'AutomationService'], ($injector, AutomationService) => ({ actionType } = {}) => {
      // If there is no type yet, the search for the initial option finds nothing, and the dialog
      // starts without a selection.
      const options = Object.values(actionTypes).map((id) => ({ id }));
      return makeSelectDialog<TypeOption>($injector, {
        key: 'id',
        titleTranslateId: 'AUTOMATION_ACTION',
        options,
        initialOption: options.find(({ id }) => id === actionType),
        getTitleForOption: ({ id }) => AutomationService.getActionTitle({ type: id }),
        getIconClassNamesForOption: ({ id }) => AutomationService.getActionIconClassNames({ type: id }),
      });
    }),
  )

  .factory(
    'AutomationActionDialog',
    inject(
      ['$injector', '$translate', 'AutomationService', 'TavrinUiDialogService'],
      ($injector, $translate, AutomationService, TavrinUiDialogService) =>
        ({ organizationId, expressionContext, action: initialAction = {}, draftKey }) =>
          TavrinUiDialogService.createDialog({
            keepsTexts: true,
            title: $translate.instant('AUTOMATION_ACTION'),
            templateUrl: '/lazy-modules/tavrin.automations/automation-action-dialog',
            controller: inject(['$dialog', '$element', '$scope', '$timeout'], ($dialog, $element, $scope, $timeout) => {
              // Reading and keeping the draft must use the same key, or an earlier draft would not
              // be found again.
              const key = actionDraftKey(organizationId, draftKey, initialAction);
              const earlier = readValueDraft($injector, key, initialAction);
              // Merges three versions: the action from which the draft was started, the draft
              // itself, and the action as it is now. If both versions have to be kept, the user is
              // told.
              const { merged, hasBothVersions } = mergeAction(earlier.former, earlier.value, initialAction);
              if (hasBothVersions) tellBothVersions($injector, AutomationService.getActionTitle(initialAction));
              const action$ = ObservableValue<Step>(merged);
              const draft = keepValueDraft({
                $injector,
                scope: $scope,
                key,
                value$: action$,
                getFormer: () => initialAction,
                getName: () => AutomationService.getActionTitle(initialAction),
                // Compares by content, so an edit that was undone no longer counts as a change.
                isChanged: () => !isEqual(action$.getValue(), initialAction),
              });
              const isValid$ = computed($scope, [action$], (action) => isValidAction({ action, context: expressionContext }));

              expose($scope, {
                organizationId,
                expressionContext,
                actionTypes,
                isNewAction: !initialAction.uuid,
                action$,
                isValid$,
                typeRow$: computed($scope, [action$], (action) => ({
                  title: action.type ? AutomationService.getActionTitle(action) : $translate.instant('NO_SELECTION'),
                  icon: AutomationService.getActionIconClassNames(action),
                  description: AutomationService.getActionDescription(action),
                })),
                // Reads the type when the dialog is opened, so the current choice is preselected,
                // not the initial one.
                getTypeDialog: () => $injector.get('SelectAutomationActionTypeDialog')({ actionType: action$.getValue().type }),
                setActionType: (option: TypeOption | null) =>
                  changeType($injector, action$, option?.id, [
                    'AUTOMATION_ACTION_CHANGE_TYPE_CONFIRMATION_TITLE',
                    'AUTOMATION_ACTION_CHANGE_TYPE_CONFIRMATION_MESSAGE',
                  ]),
              });

              $dialog.setCloseHandler(async (request) => {
                // The broadcast runs its listeners synchronously, so pending edits are in
                // `action$` before it is checked below. A listener reports invalid input by
                // preventing the default.
                const { defaultPrevented: hasInvalidInput } = $scope.$broadcast(flushEditsEvent);
                // A cancel ends here unless `draft.cancel` gives a truthy result; in that case it
                // continues like a submit, with the same checks.
                if (request.isCancel && !(await draft.cancel(request))) return;
                // the inputs are marked in the next digest
                if (hasInvalidInput) $timeout(() => $element[0].querySelector<HTMLElement>('[aria-invalid="true"]')?.focus(), 0, false);
                // Leaves the request unanswered and the draft in place, so the user can correct
                // the action.
                if (hasInvalidInput || !isValid$.getValue()) return;
                // The draft ends only now that the action is accepted; before this point, its
                // texts could still be needed.
                draft.end();
                request.resolve(action$.getValue());
              });
            }),
          }),
    ),
  );
