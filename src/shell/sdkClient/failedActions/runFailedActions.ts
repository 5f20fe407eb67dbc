import { ObservableValue } from '../../../binding/observableValue';
import { hasAllLines, offerToCopy } from '../../../binding/offerLostText';
import { inject } from '../../../framework/injectables';
import { runBlock } from '../../../framework/runBlocks';
import { TavrinErrorCodes } from '../../../shared/errorCodes';
import { errorOf } from '../../../shared/utils/errorOf';
import type { DialogHandle, ToastOptions } from '../../../ui/contracts';
import type { ActionErrorDetails, QueuedAction } from '../../contracts';
import { whenTypingPauses } from '../typingPause';

/** Nobody remembers more than a line of what they have written, so a long text stays on screen until the user has copied it. */
const isLongText = (text: string) => text.length > 100 || text.includes('\n');

/**
 * Handles failed changes, the oldest first. The user can retry or discard it, and then the next one is shown. If the server will always
 * reject it, it can only be discarded.
 */
runBlock(
  'tavrin.sdk',
  'failedActions',
  inject(['$injector', '$translate', 'TavrinStore'], ($injector, $translate, TavrinStore) => {
    /** A comment shows its failure itself, but the conversation may have been removed with its entry. */
    const isLostComment = ({ action, error }: QueuedAction) =>
      /^CREATE_.*_COMMENT$/.test(action) && error?.code === TavrinErrorCodes.NOT_FOUND.code;
    const findFailed = (queue: readonly QueuedAction[]) =>
      queue.find((action) => action.error && (!action.manualErrorHandling || isLostComment(action)));
    const failed$ = ObservableValue(findFailed(TavrinStore.getQueue()));
    TavrinStore.onQueueChange((queue) => failed$.setValue(findFailed(queue)));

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

    /** Adds a text to the message with that key, because the changes of hours may be refused one after the other. */
    function showTogether(uniqueKey: string, text: string, toOptions: (message: string) => ToastOptions) {
      const ToastService = $injector.get('ToastService');
      const toasts = ToastService.toasts$.getValue();
      if (toasts.some(({ message }) => hasAllLines(message, text))) return;
      const shown = toasts.find((toast) => toast.uniqueKey === uniqueKey);
      shown?.dismiss();
      ToastService.create({
        type: ToastService.WARNING,
        title: $translate.instant('ACTION_FAILED_DIALOG.HEADING.AN_ERROR_OCCURRED'),
        uniqueKey,
        ...toOptions(shown ? `${shown.message}\n${text}` : text),
      });
    }

    const offerText = (text: string) => showTogether('tavrin-refused-texts', text, (message) => offerToCopy($injector, message));
    const tellRefusal = (text: string) =>
      showTogether('tavrin-refused-changes', text, (message) => ({ message, onClick: false, showOkayButton: true }));

    async function ask({ action, identifiers, uuid, error }: QueuedAction, failure: number) {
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
      const { typedText = '' } = details;
      const isComment = action.endsWith('_COMMENT');
      if ((isGone && typedText) || (isFinal && expected.has(uuid))) {
        // trying again would not help, and a question would delay the later changes
        if (typedText) offerText(typedText);
        // the user knows the reason
        else tellRefusal($injector.get('getTranslatedErrorMessage')({ ...details, serverSideErrorMessage: undefined }));
        return void (await $injector.get('discardAction')(uuid));
      }
      if (isGone && identifiers.listId && (await isListLost(identifiers.listId as number)))
        return void (await $injector.get('discardAction')(uuid));
      if (!isCurrent()) return;
      const canCopyInDialog =
        isFinal && typedText !== '' && !isLongText(typedText) && $injector.get('getTranslatedErrorMessage')(details).includes(typedText);
      const opened = $injector.get('ActionFailedDialog')(details, {
        ...(isFinal && { okButtonText: $translate.instant('BUTTONS.OK') }),
        showCancelButton: !isFinal || canCopyInDialog,
        cancelButtonText: $translate.instant(isFinal ? 'BUTTONS.COPY_TO_CLIPBOARD' : 'BUTTONS.DISCARD'),
        ignoresEscape: !isFinal || canCopyInDialog,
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
        if (canCopyInDialog) {
          if (!isConfirmed && !(await $injector.get('utils').copyToClipboardWithToast(typedText))) offerText(typedText);
        } else if (typedText && (isFinal || isComment)) offerText(typedText);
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
