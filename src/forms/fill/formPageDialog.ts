/*
 * Runs a form as a stack of dialogs, one for each page the user reaches. The page opened first
 * creates the shared state and gets the transaction; goOn hands both to the next page in a
 * Filling, along with the path taken so far. On each page, the rules are matched against the
 * shared answers, which decides the visible controls, the next page and whether the page submits.
 * The close handler receives the requests to close, and passes them to submit or cancel.
 * Cancelling a later page just uncovers the one below, while cancelling the first ends the whole
 * filling.
 */
import { isEqual, pickBy } from 'lodash-es';
import { endOnBack } from '../../binding/backSteps';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { type Injector, inject, local } from '../../framework/injectables';
import { formCloseReasons, reasonsToCloseDialog } from '../../shared/constants/dialogs';
import { captchaOptions } from '../../shared/constants/publicPages';
import type { ListEntry } from '../../shared/records';
import type { CloseRequest, DialogHandle, DialogOptions } from '../../ui/contracts';
import { findMatchingActions, getNextPageIndex, getVisibleControls, isSubmitPage } from '../answers';
import type { FormDialogOptions } from '../contracts';
import type { FormControlContext } from '../frame/controlFrame';
import { makePageState } from './pageState';
import { abandonFilling, type Filling, followSubmission, needsCaptcha, submitFilling } from './submission';

const { clickOutside, inlineContainerDestroyed, listLost, stateChange, toggleButtonDestroyed } = reasonsToCloseDialog;

/** The container or the list of the form is gone, or the form restarts. In these cases, it closes even if it is not cancelable. */
export const forcedCloseReasons: readonly unknown[] = [
  inlineContainerDestroyed,
  listLost,
  toggleButtonDestroyed,
  ...Object.values(formCloseReasons),
];

/**
 * A missing cancelable counts as true, here and in the dialogs that use these options, so the
 * window and its close handler agree.
 */
export const getFormWindowOptions = ({
  isPreview,
  cancelable = true,
}: Pick<FormDialogOptions, 'isPreview' | 'cancelable'>): DialogOptions => ({
  showHeader: false,
  swipeToDismiss: false,
  shouldCloseOnStateChange: () => cancelable,
  isOfState: !cancelable,
  windowClassNames: ['tavrin-form-dialog-window'],
  dialogClassNames: ['tavrin-form-dialog', ...(isPreview ? ['tavrin-form-dialog--preview'] : [])],
});

/**
 * A page opens at the top of its frame. If the frame is higher than the screen, that may be far above the button that opened the page, so
 * this scrolls the page around the frame.
 */
export function bringTopOfFrameIntoView($injector: Injector) {
  // Outside an iframe there is no surrounding page to scroll.
  if (!$injector.get('tavrinIsInsideAnIframe')) return;
  // for elements in a dialog, browsers only scroll inside the frame, because its position is fixed
  const top = document.createElement('div');
  // A temporary element marks the top of the document. With "nearest", the browser scrolls no
  // further than needed, and not at all if the top is already visible.
  document.body.prepend(top);
  top.scrollIntoView({ block: 'nearest' });
  top.remove();
}

/**
 * Gets the id of the transaction that the entry is created in. The fields are loaded even if the
 * caller has passed the id of a running transaction, since that does not show that they are there.
 */
async function beginOrJoinTransaction($injector: Injector, { list, transactionId }: FormDialogOptions) {
  const TavrinStore = $injector.get('TavrinStore');
  // inside a transaction, the SDK can only create an entry if it has loaded the list's fields
  await TavrinStore.elements({ listId: list.id }).load();
  return transactionId ?? (await TavrinStore.beginTransaction()).transactionId;
}

/** Shows one page of a form. Further pages open on top of it in the same container, and share the state of the first. */
export function InternalFormPageDialog(
  $injector: Injector,
  options: FormDialogOptions,
  index: number,
  running?: Filling,
): DialogHandle<ListEntry> {
  const { pages } = options;
  const page = pages[index];
  // A later page takes the id of the running transaction, so the fields are loaded and a
  // transaction is begun for the first page alone.
  const resolve = { transactionId: () => running?.transactionId ?? beginOrJoinTransaction($injector, options) };

  return $injector.get('TavrinUiDialogService').createDialog<ListEntry>({
    ...getFormWindowOptions(options),
    listId: options.list.id,
    title: page.title || options.list.name,
    isForm: true,
    isWizard: true,
    resolve,
    templateUrl: '/lazy-modules/tavrin.forms/form-page',
    controller: inject(
      [
        '$dialog',
        '$element',
        '$scope',
        '$timeout',
        '$translate',
        'FormService',
        'TavrinConfirmService',
        'tavrinIsOnMobile',
        'utils',
        local(resolve, 'transactionId'),
      ],
      ($dialog, $element, $scope, $timeout, $translate, FormService, TavrinConfirmService, tavrinIsOnMobile, utils, transactionId) => {
        // Later pages must use the state of the first. With a state of their own, the answers of
        // earlier pages would be missing when the form is submitted.
        const state = running?.state ?? makePageState($injector, $scope, options, $dialog, index);
        // The path is copied, not extended in place. After page 0 leads to page 2, the new page
        // has [0, 2] and the first still has [0], so the user can go back and take another branch.
        const filling: Filling = { options, transactionId, state, pageIndexes: [...(running?.pageIndexes ?? []), index] };
        const { resultEntry$, criticalError$, captchaKind$, isClosed$, potentialDuplicates$ } = state;
        // This means the page that was opened first, which need not have index 0, because the
        // caller can choose where to start.
        const isFirstPage = !running;
        // An inline form has no window to dismiss, so it counts as uncancelable whatever the
        // options say.
        const cancelable = (options.cancelable ?? true) && $dialog.mode !== 'inline';
        const isLastPage = index === pages.length - 1;
        const isValid$ = ObservableValue(true);
        const showErrors$ = ObservableValue(false);
        const submitInProgress$ = ObservableValue(false);
        // Looks for a submission that was still queued when the form was last left, for example by
        // a reload. Until its outcome is known, submitting is blocked, since the same answers
        // could be sent twice.
        const earlierSubmission = isFirstPage && options.waitForServerResponse ? state.cache.readSubmission() : null;
        const awaitsEarlierSubmission$ = ObservableValue(Boolean(earlierSubmission));
        // Set once the earlier submission has gone through. From then on, submit closes the form
        // with this entry instead of sending another.
        let sentEntry: ListEntry | null = null;
        if (!isFirstPage) bringTopOfFrameIntoView($injector);
        const goBack = () => $dialog.cancel($dialog.reasonsToClose.backButtonClicked);
        // leaving the form would lose the chosen files
        if (!isFirstPage && !cancelable) onScopeEnd($scope, endOnBack(ObservableValue(true), goBack));

        // The submit state, the button text and the visible controls all derive from these
        // actions, so they cannot disagree about which rules apply.
        const matchingActions$ = computed(
          $scope,
          [state.answersForRules$],
          (answers) => findMatchingActions(page, answers, state.logicContext),
          { distinctUntilChanged: true },
        );
        const isSubmitPage$ = computed($scope, [matchingActions$], (actions) => isSubmitPage(page, actions));
        const submitButtonText$ = computed($scope, [isSubmitPage$], (submits) =>
          FormService.getSubmitButtonText({ page, pages, isSubmitPage: submits }),
        );
        // While one of the three reasons holds, submit returns without sending. An earlier
        // submission that failed lifts its own block in onEarlierSubmissionEnded.
        const isBlocked$ = computed(
          $scope,
          [criticalError$, isClosed$, awaitsEarlierSubmission$],
          (error, isClosed, isWaiting) => Boolean(error) || isWaiting || isClosed,
        );

        const hasCaptcha = needsCaptcha($injector, state);
        if (hasCaptcha && captchaKind$.getValue() === captchaOptions.recaptcha.key) {
          // submitting loads it again, and reports a failure then
          $injector
            .get('RecaptchaService')
            .preloadDependencies()
            .catch(() => {});
        }
        // The list of duplicates changes the height of the page, so the scrollbar is updated in
        // the next frame, when the new height can be measured.
        onScopeEnd(
          $scope,
          potentialDuplicates$.onChange(() => requestAnimationFrame(() => $dialog.updateScrollbar())),
        );

        // Makes the error messages visible and leads the user to the first one. It serves both
        // invalid answers and a failed submission, so there may be no message to scroll to.
        function showErrors() {
          showErrors$.setValue(true);
          // The messages only exist in the DOM after the digest has rendered them, so the search
          // has to wait.
          $timeout(() => {
            const message = $element.find('.tavrin-form-error-message').first();
            const control = message.closest('.tavrin-form-view-control, .tavrin-form-captcha');
            if (message.length === 0) return;
            // A message outside a control is scrolled to by itself. Focusing uses preventScroll
            // because the browser would otherwise jump and disturb the animation.
            utils.scrollIntoView({ element: control.length > 0 ? control : message, animationDuration: 300 });
            if (!tavrinIsOnMobile)
              control.find('input:not([hidden]), [contenteditable="true"], [tabindex="0"]')[0]?.focus({ preventScroll: true });
          });
        }

        const confirmDuplicates = () =>
          TavrinConfirmService.confirmAsBoolean({
            title: $translate.instant('POTENTIAL_DUPLICATES'),
            text: $translate.instant('POTENTIAL_DUPLICATES_INSTRUCTIONS'),
            okButtonText: submitButtonText$.getValue(),
          });

        // Handles the main button of the page: it validates, then opens the next page or asks the
        // dialog to submit. Nothing is sent here; that happens in submit, through the close
        // handler.
        async function goOn() {
          // If the dropdown does not close, the user is still busy with it, and the page stays.
          if (!(await $dialog.closeDropdown())) return;
          if (!isValid$.getValue()) return showErrors();
          // The rules may skip pages, so the next index can be higher than index + 1. Null means
          // that no page follows.
          const next = getNextPageIndex(pages, index, matchingActions$.getValue());
          if (next !== null) {
            const { containerKey, windowClassNames } = $dialog;
            // Waits until the next page has closed. Going back rejects its promise, which is
            // expected here and must not surface as an error.
            await ignoreCancel(InternalFormPageDialog($injector, options, next, filling).open({ containerKey, windowClassNames }));
            return;
          }
          // A page that is a submit page by its rules or settings goes on without the question
          // about duplicates.
          const hasDuplicates = !isSubmitPage$.getValue() && potentialDuplicates$.getValue().length > 0;
          if (!hasDuplicates || (await confirmDuplicates())) $dialog.submit($dialog.reasonsToClose.submitButtonClicked);
        }

        // Sends the entry, and calls close if that succeeds. On each return without close, the
        // dialog stays open.
        async function submit(close: CloseRequest<ListEntry>['resolve']) {
          // The answers have already reached the server, so the cached copy and the new
          // transaction are dropped. This has to come before the check of isBlocked$, which is
          // still true at this point.
          if (sentEntry) {
            state.cache.discard();
            await abandonFilling($injector, filling);
            return close(sentEntry);
          }
          // Protects against a submit request on a page in the middle of the form, where later
          // pages may still hold unanswered questions.
          if (!(isLastPage || isSubmitPage$.getValue()) || isBlocked$.getValue()) return;
          if (!isValid$.getValue()) return showErrors();
          submitInProgress$.setValue(true);
          // the step that failed has reported the reason
          await submitFilling($injector, filling).then(close, showErrors);
          // Also reached after a failure, because showErrors handles the rejection, so the user
          // can try again.
          submitInProgress$.setValue(false);
        }

        /** Returns the answers without the values that the form has set itself. */
        const readAnswers = () => pickBy(resultEntry$.getValue(), (answer) => answer !== '' && answer !== null && !isEqual(answer, []));
        // The answers as they were before the user's first action, which include the defaults.
        // With a default of A = 1, the snapshot is { A: 1 }; typing B makes the answers differ
        // from it, and clearing B makes them equal again.
        let filledIn: ReturnType<typeof readAnswers> | undefined;
        // jQuery's "one" runs the handler once for each of the three events, so a later event of
        // another kind must not replace the snapshot. After a reload it is empty, so that restored
        // answers count as changes.
        $element.one('keydown beforeinput pointerdown', () => {
          // answers from before a reload are the user's own
          filledIn ??= state.memory.answeredKeys.size > 0 ? {} : readAnswers();
        });
        // Held files count at once, without a comparison. Without a snapshot the user has not
        // touched the page, so there is nothing of theirs to lose.
        const hasAnswers = () =>
          Object.keys(state.memory.heldFiles$.getValue()).length > 0 || (filledIn !== undefined && !isEqual(readAnswers(), filledIn));
        // A rejected confirmation becomes false, so that cancel simply stops and the form stays
        // open.
        const mayDiscard = () =>
          TavrinConfirmService.confirmDelete({
            title: $translate.instant('FORMS.DISCARD_ANSWERS'),
            okButtonText: $translate.instant('BUTTONS.DISCARD'),
          }).catch(() => false);

        async function cancel({ reasonToClose, reject, rejectWithoutQuestion }: CloseRequest<ListEntry>) {
          // the answers are kept for when the user returns, unless there is no form any more
          const close = reasonToClose === listLost ? reject : rejectWithoutQuestion;
          // The page below goes on with the same state and transaction, so neither may be cleaned
          // up here.
          if (!isFirstPage) return close();
          const isForced = forcedCloseReasons.includes(reasonToClose);
          // A change of state is not among the forced reasons, so an uncancelable form ignores it.
          if (!cancelable && !isForced) return;
          // the user may have pressed Escape for something else, for example to close suggestions
          const isAccident =
            reasonToClose === $dialog.reasonsToClose.escKeyPress || reasonToClose === $dialog.reasonsToClose.swipeToDismiss;
          // Other reasons, such as the cancel button, go on without this question.
          if (isAccident && hasAnswers() && !(await mayDiscard())) return;
          // only delete the answers if the user cancels
          if (isForced || reasonToClose === stateChange) state.cache.flush();
          else state.cache.discard();
          // The transaction is abandoned before the dialog closes, and not earlier, since the user
          // could still have decided to stay.
          await abandonFilling($injector, filling);
          close();
        }

        $dialog.setCloseHandler((request: CloseRequest<ListEntry>) => {
          // A click beside the form is neither resolved nor rejected, so it has no effect, even on
          // a cancelable form.
          if (request.reasonToClose === clickOutside) return;
          return request.isSubmit ? submit(request.resolve) : cancel(request);
        });

        // Either closes the form with the entry that was sent, or forgets the queued copy and lets
        // the user submit the restored answers.
        function onEarlierSubmissionEnded(wasSent: boolean) {
          if (wasSent) {
            sentEntry = earlierSubmission;
            // This takes the usual way through the close handler, where submit finds sentEntry.
            // The entry must therefore be set first, or the request would be ignored as blocked.
            $timeout(() => $dialog.submit($dialog.reasonsToClose.submitButtonClicked));
          } else {
            state.cache.forgetSubmission();
            awaitsEarlierSubmission$.setValue(false);
          }
        }
        if (earlierSubmission) onScopeEnd($scope, followSubmission($injector, earlierSubmission, onEarlierSubmissionEnded));

        let isGoingOn = false;
        // The form's own captcha appears just where the form can be sent: on the last page, or
        // where the rules make the page submit. A desktop preview has no cancel button.
        expose($scope, {
          page,
          transactionId,
          resultEntry$,
          formHooks: state.formHooks,
          captcha$: state.captcha$,
          controlContext: { titlePrefixByControlKey: state.titlePrefixByControlKey, memory: state.memory } satisfies FormControlContext,
          coverImageSrc$: state.coverImageSrc$,
          progress$: state.progress$,
          potentialDuplicates$,
          totalPotentialDuplicates$: state.totalPotentialDuplicates$,
          isClosed$,
          criticalError$,
          awaitsEarlierSubmission$,
          isBlocked$,
          isValid$,
          showErrors$,
          submitInProgress$,
          submitButtonText$,
          visibleControls$: computed($scope, [matchingActions$], (actions) => getVisibleControls(page, actions)),
          renderCaptcha$: computed(
            $scope,
            [captchaKind$, isSubmitPage$],
            (kind, submits) => hasCaptcha && kind === captchaOptions.tavrin.key && (isLastPage || submits),
          ),
          hideBranding: options.hideBranding,
          // a separate page starts at its top, and the form may be embedded in a page of another site
          takesFocus: cancelable,
          showCancelButton: isFirstPage && cancelable && (!options.isPreview || tavrinIsOnMobile),
          showBackButton: !isFirstPage,
          goBack,
          async onSubmitButtonClicked() {
            // a double click must not open the next page twice
            if (isGoingOn) return;
            // Set before the first await in goOn, and kept until the next page has closed.
            // Resetting it in finally keeps the button usable after an error.
            isGoingOn = true;
            await goOn().finally(() => {
              isGoingOn = false;
            });
          },
          startAgain: options.startAgain ?? (() => state.firstPage.cancel(formCloseReasons.startAgain)),
        });
      },
    ),
  });
}
