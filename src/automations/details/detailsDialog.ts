/*
 * Registers the dialog in which an automation is created, edited or deleted. On opening, an
 * earlier draft is merged with the opened record, and the result fills one observable per field;
 * the steps editor owns those of the trigger and the actions. `edited$` joins them again, and the
 * draft, the merge with other users' changes and the save all compare it with `stored`, the last
 * known record. When an event says that automations may be outdated, the record is fetched again
 * and becomes the new `stored`. The close handler decides between saving, deleting and leaving,
 * and ends the draft only after the request has succeeded.
 */
import { isEmpty, isEqual, noop, pickBy } from 'lodash-es';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { keepValueDraft, readValueDraft } from '../../binding/texts/valueDraft';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { didAutomationExceededConsecutiveErrorCount, hasValidSteps } from '../../shared/automations/steps';
import { TavrinErrorCodes } from '../../shared/errorCodes';
import type { Automation } from '../../shared/records';
import { errorOf } from '../../shared/utils/errorOf';
import type { CloseRequest } from '../../ui/contracts';
import { actionDraftKey } from '../model/editing';
import { mergeAutomation, tellBothVersions } from '../model/mergeActions';
import { makeStepsEditor } from './stepsEditor';

type Edited = Partial<Pick<Automation, 'name' | 'description' | 'active' | 'trigger' | 'actions'>>;
/**
 * Fills in the same defaults as the observables, so that both sides of a comparison have the same
 * shape. A new automation with just `name` and `description` becomes `active: true` and `actions:
 * []` here, which equals the untouched `edited$` and so does not count as changed.
 */
const toEdited = ({ name, description, active = true, trigger, actions = [] }: Partial<Automation>): Edited => ({
  name,
  description,
  active,
  trigger,
  actions,
});

/**
 * Marks a close that follows a successful delete. The close handler tests for it before it checks
 * validity, so an automation with an incomplete name or step can still be deleted.
 */
const deleteReason = 'delete-automation-reason';

lazyModule('tavrin.automations').factory(
  'AutomationDetailsDialog',
  inject(
    ['$injector', '$rootScope', '$translate', 'AutomationService', 'TavrinConfirmService', 'TavrinUiDialogService'],
    ($injector, $rootScope, $translate, AutomationService, TavrinConfirmService, TavrinUiDialogService) =>
      ({ organizationId, listId, automation: opened = { name: '', description: '' } }) =>
        TavrinUiDialogService.createDialog<Automation | null>({
          listId,
          title: $translate.instant(opened.uuid ? 'AUTOMATION' : 'AUTOMATION_CREATE'),
          keepsTexts: true,
          isWizard: true,
          templateUrl: '/lazy-modules/tavrin.automations/automation-details-dialog',
          controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
            // The record that edits are measured against. Values from an earlier draft go into the
            // observables and not in here, so they still count as unsaved changes.
            let stored = opened;
            let isDeleting = false;
            // Null means that the automation does not exist on the server yet. Everything that
            // needs a uuid checks this first.
            const saved = stored.uuid ? { organizationId, automationUUID: stored.uuid } : null;
            // In organization 7, an automation without a uuid gets the key `automation-7-new`, so
            // new automations of one organization share a single draft.
            const draftKey = `automation-${organizationId}-${opened.uuid ?? 'new'}`;
            const earlier = readValueDraft($injector, draftKey, toEdited(opened));
            // Takes the same order as in `followOthers`: the state from which the edits started,
            // the edits, and the current record.
            const { merged: initial, hasBothVersions } = mergeAutomation(earlier.former, earlier.value, toEdited(opened));
            if (hasBothVersions) tellBothVersions($injector, opened.name ?? '');
            // `initial` comes last so that the merged trigger and actions win, while `stored`
            // still supplies the uuid that the editor uses as a draft key.
            const steps = makeStepsEditor($scope, $injector, organizationId, { ...stored, ...initial });
            const { trigger$, actions$ } = steps;
            const name$ = ObservableValue<string | undefined>(initial.name);
            const description$ = ObservableValue<string | undefined>(initial.description);
            // A missing value counts as active, as in `toEdited`.
            const active$ = ObservableValue<boolean>(initial.active !== false);
            const exceededConsecutiveErrorCount$ = ObservableValue<boolean>(didAutomationExceededConsecutiveErrorCount(stored));
            const resettingConsecutiveErrorCount$ = ObservableValue<boolean>(false);
            const isValid$ = computed(
              $scope,
              [name$, trigger$, actions$],
              (name, trigger, actions) => Boolean(name?.trim()) && hasValidSteps({ trigger, actions }),
            );

            const edited$ = computed(
              $scope,
              [name$, description$, active$, trigger$, actions$],
              (name, description, active, trigger, actions): Edited => ({ name, description, active, trigger, actions }),
            );
            const readEdited = edited$.getValue;
            const draft = keepValueDraft({
              $injector,
              scope: $scope,
              key: draftKey,
              value$: edited$,
              // These are functions because `followOthers` replaces `stored`. A value read once
              // would keep comparing the draft with an outdated record.
              getFormer: () => toEdited(stored),
              // Uses `||` so that an empty name also falls back to the title for new automations.
              getName: () => stored.name || $translate.instant('AUTOMATION_CREATE'),
              // During a delete nothing counts as changed, since there will be no record left to
              // which the edits could apply.
              isChanged: () => !isDeleting && !isEqual(readEdited(), toEdited(stored)),
              // an action that is open in its own dialog has a newer version there
              readLatest: () => ({
                ...readEdited(),
                actions: readEdited().actions?.map(
                  (action) => readValueDraft($injector, actionDraftKey(organizationId, opened.uuid, action), action).value,
                ),
              }),
            });

            /** Applies changes by other users, except to parts that the user has also changed. */
            async function followOthers(uuid: string) {
              // The edits are read after this request has finished, so whatever the user types
              // while it runs is part of the merge.
              const latest = await AutomationService.getAutomation({ organizationId, uuid });
              const { merged, hasBothVersions } = mergeAutomation(toEdited(stored), readEdited(), toEdited(latest));
              if (hasBothVersions) tellBothVersions($injector, latest.name);
              // Must come after the merge, which needs the old record as its base. If the user
              // changed the name and a colleague the description, the name stays as typed and the
              // new description is taken. The name still differs from the new `stored`, so it is
              // saved later.
              stored = latest;
              name$.setValue(merged.name);
              description$.setValue(merged.description);
              active$.setValue(merged.active !== false);
              trigger$.setValue(merged.trigger);
              actions$.setValue(merged.actions ?? []);
              exceededConsecutiveErrorCount$.setValue(didAutomationExceededConsecutiveErrorCount(latest));
            }
            /** Without a response, the dialog does not change. */
            function closeIfDeleted(error: unknown) {
              const isGone = errorOf(error)?.code === TavrinErrorCodes.NOT_FOUND.code;
              // During the user's own delete, a missing record is expected, and `deleteAutomation`
              // closes the dialog itself.
              if (isGone && !isDeleting) $dialog.cancel($dialog.reasonsToClose.recordRemoved);
            }
            // `$on` returns the function that removes the listener. `$rootScope` outlives the
            // dialog, so without this the listener would keep running after the close.
            onScopeEnd(
              $scope,
              $rootScope.$on('tavrin-automations-might-be-outdated', (_event, where) => {
                // A new automation has nothing to fetch, and events of other organizations do not
                // concern this one.
                if (saved && where.organizationId === organizationId) followOthers(saved.automationUUID).catch(closeIfDeleted);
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
                // While the automation is stopped because of errors, the switch has no effect; the
                // error count must be reset first.
                if (!exceededConsecutiveErrorCount$.getValue()) active$.setValue(!active$.getValue());
              },
              async resetConsecutiveErrorCount() {
                // A second call during a running request is ignored.
                if (!saved || resettingConsecutiveErrorCount$.getValue()) return;
                resettingConsecutiveErrorCount$.setValue(true);
                // `noop` handles the failure, so the next statement runs either way and ends the
                // busy state. After a failure the automation still shows as stopped.
                await AutomationService.resetConsecutiveAutomationErrorCount(saved).then(
                  () => exceededConsecutiveErrorCount$.setValue(false),
                  noop,
                );
                resettingConsecutiveErrorCount$.setValue(false);
              },
              // Returns null for a new automation, which has no activities to load.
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
                // Set before the request, because the event about outdated automations can arrive
                // before the response. The refetch would then find no record and cancel the
                // dialog.
                isDeleting = true;
                await AutomationService.deleteAutomation(saved).then(
                  () => $dialog.submit(deleteReason),
                  () => {
                    // The record still exists, so the edits count as changes again and the dialog
                    // stays open.
                    isDeleting = false;
                  },
                );
              },
            });

            /**
             * A reset is saved immediately. The list behind the dialog must be updated too, or it would still show the automation as
             * stopped.
             */
            function closeWithoutSaving({ resolve, rejectWithoutQuestion }: Pick<CloseRequest, 'resolve' | 'rejectWithoutQuestion'>) {
              // The reset changes only the observable and leaves `stored` as it was. If `stored`
              // is over the limit and the observable is false, the reset happened in this dialog.
              const wasReset = didAutomationExceededConsecutiveErrorCount(stored) && !exceededConsecutiveErrorCount$.getValue();
              return wasReset ? resolve({ ...stored, consecutiveErrorCount: 0 }) : rejectWithoutQuestion();
            }

            $dialog.setCloseHandler(async (request) => {
              const { reasonToClose, isCancel, resolve } = request;
              // The request is left unanswered, so a click beside the dialog does not discard the
              // edits.
              if (reasonToClose === $dialog.reasonsToClose.clickOutside) return;
              // The replaced rejection makes a cancel after a reset still hand the updated record
              // to the caller. If `draft.cancel` returns true, the code goes on to the save below.
              if (isCancel && !(await draft.cancel({ ...request, rejectWithoutQuestion: () => closeWithoutSaving(request) }))) return;
              if (reasonToClose === deleteReason) {
                draft.end();
                return resolve(null);
              }
              if (!isValid$.getValue()) return;

              const automation = readEdited();
              // Sends only the fields that differ from `stored`. If just the name was edited, the
              // update is `{ name }`, and the other fields on the server are not overwritten.
              const updatedAutomation = pickBy(automation, (value, key) => !isEqual(value, stored[key as keyof Automation]));
              // Without changes there is no request. A new automation skips this check and is sent
              // whole.
              if (saved && isEmpty(updatedAutomation)) return closeWithoutSaving(request);
              const result = saved
                ? await AutomationService.updateAutomation({ ...saved, updatedAutomation })
                : await AutomationService.createAutomation({ organizationId, automation });
              // If the request fails, the `await` above throws and this is not reached, so the
              // draft is kept and the dialog is not resolved.
              draft.end();
              return resolve(result);
            });
          }),
        }),
  ),
);
