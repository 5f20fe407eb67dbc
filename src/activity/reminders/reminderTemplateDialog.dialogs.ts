/*
 * Runs the dialog for a field's default reminder. The offset control edits a draft, and the close
 * handler saves it and resolves with the reloaded templates. Deleting is a separate path of two
 * confirmed steps, first the template and then, if wanted, the reminders of that field; it ends by
 * submitting, which the close handler recognises by isDeleted. Requests run through attempt, which
 * handles the busy state and the failure messages for both paths.
 */
import { isEmpty } from 'lodash-es';
import { v4 as createUuid } from 'uuid';
import { startAttempt } from '../../binding/failureToast';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { ReminderTemplate } from '../../shared/records';
import type { TextId } from '../../shared/textIds';
import { validateParameters } from '../../shared/utils/validateParameters';
import type { ReminderTemplateModalParameters } from '../contracts';
import { defaultOffset, isMode } from './reminderModes';

/**
 * Keyed by the mode parameter, which is validated before it is used as an index.
 */
const modes = {
  add: {
    header: 'REMINDERS.REMINDER_TEMPLATE_MODAL.ADD_DEFAULT_REMINDER',
    info: 'REMINDERS.REMINDER_TEMPLATE_MODAL.ADD_DEFAULT_REMINDER_INFO',
  },
  change: {
    header: 'REMINDERS.REMINDER_TEMPLATE_MODAL.CHANGE_DEFAULT_REMINDER',
    info: 'REMINDERS.REMINDER_TEMPLATE_MODAL.CHANGE_DEFAULT_REMINDER_INFO',
  },
};

const makeController = ({ mode, listElement, listId, reminderTemplate }: ReminderTemplateModalParameters) =>
  inject(
    ['$dialog', '$injector', '$scope', '$translate', 'ReminderModelService', 'ReminderTemplateService', 'TavrinConfirmService'],
    ($dialog, $injector, $scope, $translate, model, { loadReminderTemplates }, TavrinConfirmService) => {
      // A template passed in "add" mode is ignored, so what follows can tell adding from changing
      // by stored alone.
      const stored = mode === 'change' ? reminderTemplate : null;
      const uuid = stored?.uuid ?? createUuid();
      const draft: { offset: string | null } = { offset: stored?.offset ?? defaultOffset };
      const createReminderForExisting$ = ObservableValue(false);
      const isBusy$ = ObservableValue(false);
      const isValid$ = ObservableValue(true);
      // The offset control writes null for an invalid amount, and this turns it into a disabled
      // submit button.
      $scope.$watch(() => Boolean(draft.offset), isValid$.setValue);

      /** Returns whether the request has succeeded. Failures are shown as toasts. */
      async function attempt(request: () => PromiseLike<unknown>, errorId: TextId): Promise<boolean> {
        const tellFailure = startAttempt($injector, { textId: errorId, action: 'reminder template' });
        isBusy$.setValue(true);
        try {
          await request();
          return true;
        } catch (error) {
          tellFailure(error);
          return false;
        } finally {
          // Runs after success and failure alike, so the user can try again when the dialog stays
          // open.
          isBusy$.setValue(false);
        }
      }

      let isDeleted = false;
      $dialog.setCloseHandler(async ({ isSubmit, resolve, reject: cancel }) => {
        const { offset } = draft;
        if (!isSubmit) return cancel();
        // Nothing needs saving after a deletion or without a change. The result tells them apart:
        // undefined for a deleted template, the stored one for an unchanged template. When adding,
        // stored is null and its offset undefined, so a draft of "1 day" or null never matches and
        // isn't mistaken for unchanged.
        if (isDeleted || offset === stored?.offset) return resolve(isDeleted ? undefined : stored);
        // Submitting can also be triggered without the button, so validity and a running request
        // are checked here as well.
        if (!offset || isBusy$.getValue()) return;
        const template = {
          uuid,
          offset,
          listId,
          elementId: listElement.id,
          userId: $injector.get('AuthenticationService').getCurrentUserId(),
        };
        // attempt reports only success or failure, so the loaded list is carried out of the
        // callback in this variable.
        let templates: ReminderTemplate[] | undefined;
        const isSaved = await attempt(async () => {
          if (stored) await model.updateReminderTemplate(template);
          else await model.addReminderTemplateForMe(template, { createReminderForExisting: createReminderForExisting$.getValue() });
          // Part of the same attempt, so a failed reload is reported like a failed save and
          // cancels the dialog.
          templates = await loadReminderTemplates();
        }, 'REMINDERS.REMINDER_TEMPLATE_MODAL.SAVE_ERROR');
        return isSaved ? resolve(templates) : cancel();
      });

      const ask = (titleId: TextId, textId: TextId) =>
        TavrinConfirmService.confirmAsBoolean({
          title: $translate.instant(titleId),
          text: $translate.instant(textId),
          okButtonText: $translate.instant('BUTTONS.DELETE'),
          okButtonClass: 'tavrin-button-danger',
          cancelButtonText: $translate.instant('BUTTONS.NO'),
        });
      const attemptDeletion = (request: () => PromiseLike<unknown>) => attempt(request, 'REMINDERS.REMINDER_TEMPLATE_MODAL.DELETE_ERROR');

      async function deleteTemplate() {
        if (isBusy$.getValue()) return;
        // if the second step has failed, retry only that one
        if (!isDeleted) {
          const isConfirmed = await ask(
            'REMINDERS.REMINDER_TEMPLATE_MODAL.DELETE_CONFIRMATION_TITLE',
            'REMINDERS.REMINDER_TEMPLATE_MODAL.DELETE_CONFIRMATION_MESSAGE',
          );
          // A refused confirmation stops the expression before any request is made. The flag
          // becomes true only if both the removal and the reload have succeeded.
          isDeleted = isConfirmed && (await attemptDeletion(() => model.removeReminderTemplate(uuid).then(loadReminderTemplates)));
          if (!isDeleted) return;
        }
        const deletesExisting = await ask(
          'REMINDERS.REMINDER_TEMPLATE_MODAL.DELETE_EXISTING_TITLE',
          'REMINDERS.REMINDER_TEMPLATE_MODAL.DELETE_EXISTING_MESSAGE',
        );
        // Declining to delete the existing reminders closes the dialog too, since the template is
        // already gone. If that request fails, the dialog stays open with isDeleted set, and the
        // next click goes straight to the second question.
        if (!deletesExisting || (await attemptDeletion(() => model.deleteRemindersForMe({ elementId: listElement.id })))) $dialog.submit();
      }

      expose($scope, {
        draft,
        isStored: Boolean(stored),
        info: $translate.instant(modes[mode].info, { name: listElement.name }),
        createReminderForExisting$,
        isBusy$,
        submitDisabled$: computed($scope, [isBusy$, isValid$], (isBusy, isValid) => isBusy || !isValid),
        deleteTemplate,
      });
    },
  );

/** Adds, changes or deletes the default reminder of a date field. */
lazyModule('tavrin.dialogs').factory(
  'ReminderTemplateDialog',
  inject(['$translate', 'TavrinUiDialogService'], ($translate, TavrinUiDialogService) => (parameters) => {
    const { mode, listElement, listId, reminderTemplate } = parameters;
    validateParameters(
      { mode, listElement, listId },
      { mode: { customCheck: isMode }, listElement: { type: 'object' }, listId: { type: 'number' } },
    );
    // Thrown before a dialog exists, because without a stored template the controller would treat
    // the change as an addition.
    if (mode === 'change' && isEmpty(reminderTemplate)) throw new Error('ReminderTemplate to edit required');
    return TavrinUiDialogService.createDialog({
      listId,
      title: $translate.instant(modes[mode].header),
      templateUrl: '/templates/notifications/reminder-template-modal',
      controller: makeController(parameters),
    });
  }),
);
