import { ObservableValue } from '../../../binding/observableValue';
import { offerLostTexts } from '../../../binding/texts/lostTexts';
import { inject } from '../../../framework/injectables';
import { runBlock } from '../../../framework/runBlocks';
import { TavrinErrorCodes } from '../../../shared/errorCodes';
import { errorOf } from '../../../shared/utils/errorOf';
import type { DialogHandle } from '../../../ui/contracts';
import type { ActionErrorDetails, QueuedAction } from '../../contracts';
import { whenTypingPauses } from '../typingPause';
import { followLostFiles, getLostFiles, isLostComment } from './lostFiles';

/** The name of the record that could not be changed. */
const findName = ({ translateValues }: Partial<ActionErrorDetails>): string => {
  const { displayString, name, list } = (translateValues ?? {}) as Record<string, string | undefined>;
  return displayString ?? name ?? list ?? '';
};

/**
 * Handles failed changes, the oldest first. The user can retry or discard it, and then the next one is shown. If the server will always
 * reject it, it can only be discarded.
 */
runBlock(
  'tavrin.sdk',
  'failedActions',
  inject(['$injector', '$translate', 'TavrinStore'], ($injector, $translate, TavrinStore) => {
    /** A comment shows its failure itself if its conversation still exists. One with files is offered together with them. */
    const isShownElsewhere = (action: QueuedAction) =>
      action.manualErrorHandling && (!isLostComment(action) || getLostFiles(action).length > 0);
    const findFailed = (queue: readonly QueuedAction[]) => queue.find((action) => action.error && !isShownElsewhere(action));
    const failed$ = ObservableValue(findFailed(TavrinStore.getQueue()));
    TavrinStore.onQueueChange((queue) => failed$.setValue(findFailed(queue)));
    followLostFiles($injector);

    let dialog: DialogHandle | undefined;
    /** Counts errors instead of actions, because an action that was retried in another tab may have failed again. */
    let currentFailure = 0;

    /** Changes of a lost list that have no text leave nothing to decide. */
    const isListLost = async (listId: number) =>
      $injector
        .get('ListModelService')
        .getList(listId)
        .then(
          () => false,
          (error) => errorOf(error)?.code === TavrinErrorCodes.NOT_FOUND.code,
        );

    /** The changes that were waiting when the user learnt that the list refuses them. */
    let expected = new Set<string>();

    /** The user knows the reason, and hours of changes may be refused one after the other. */
    function tellRefusal(text: string) {
      const ToastService = $injector.get('ToastService');
      const uniqueKey = 'tavrin-refused-changes';
      const shown = ToastService.toasts$.getValue().find((toast) => toast.uniqueKey === uniqueKey);
      if (shown?.message?.split('\n').includes(text)) return;
      shown?.dismiss();
      ToastService.create({
        type: ToastService.WARNING,
        title: $translate.instant('ACTION_FAILED_DIALOG.HEADING.AN_ERROR_OCCURRED'),
        uniqueKey,
        message: shown ? `${shown.message}\n${text}` : text,
        onClick: false,
        showOkayButton: true,
      });
    }

    async function ask({ action, identifiers, uuid, error, waitForServerResponse }: QueuedAction, failure: number) {
      const isCurrent = () => failure === currentFailure;
      // only the session has ended, and the changes are kept for the next one
      if (error?.code === TavrinErrorCodes.UNAUTHENTICATED.code && (await $injector.get('AuthenticationService').hasSessionEnded())) return;
      const details: Partial<ActionErrorDetails> = await TavrinStore.getActionErrorDetails({ uuid }).catch(() => ({}));
      // many changes have no text of their own for a failure
      if (details.translateId === 'ERRORS.UNKNOWN_ERROR.NAME') details.translateId = `STORE.ACTIONS.${action}`;
      await whenTypingPauses();
      // after a reload, the queue is known before the texts have loaded
      await $injector.get('TavrinLanguageService').isReady();
      // it was retried or discarded elsewhere in the meantime
      if (!isCurrent()) return;
      const isGone = details.code === TavrinErrorCodes.NOT_FOUND.code;
      const isFinal = $injector.get('isRefusal')(details);
      // A dialog that waits for the response still shows the text, and the name of a copy is quickly given again. The user needs the reason.
      const isAtHand = Boolean(waitForServerResponse) || action.startsWith('COPY_');
      if (details.typedText && (isGone || (isFinal && !isAtHand))) {
        // trying again would not help, and a question would delay the later changes
        offerLostTexts($injector, findName(details), details.typedText, identifiers.uuid as string | undefined);
        return void (await $injector.get('discardAction')(uuid));
      }
      if (isFinal && expected.has(uuid)) {
        tellRefusal($injector.get('getTranslatedErrorMessage')({ ...details, serverSideErrorMessage: undefined }));
        return void (await $injector.get('discardAction')(uuid));
      }
      if (isGone && identifiers.listId && (await isListLost(identifiers.listId as number)))
        return void (await $injector.get('discardAction')(uuid));
      if (!isCurrent()) return;
      const opened = $injector.get('ActionFailedDialog')(details, {
        ...(isFinal && { okButtonText: $translate.instant('BUTTONS.OK') }),
        showCancelButton: !isFinal,
        cancelButtonText: $translate.instant('BUTTONS.DISCARD'),
        ignoresEscape: !isFinal,
      });
      dialog = opened;
      const isConfirmed = await opened.open().then(
        () => true,
        () => false,
      );
      if (dialog === opened) dialog = undefined;
      if (isConfirmed && !isFinal) await TavrinStore.retryAction({ uuid });
      // Only discard the change if the user has cancelled the dialog, not if the handler below has closed it.
      else if (isCurrent()) {
        const { listId } = identifiers;
        if (isFinal && listId) {
          expected = new Set(TavrinStore.getQueue().flatMap((other) => (other.identifiers.listId === listId ? other.uuid : [])));
        }
        await $injector.get('discardAction')(uuid);
      }
    }

    failed$.stream((action, previous) => {
      if (action?.uuid === previous?.uuid) return;
      currentFailure++;
      dialog?.cancel();
      dialog = undefined;
      if (action) ask(action, currentFailure).catch((error) => console.error('Could not ask about a failed change:', error));
    });
  }),
);
