/** The dialogs before, during and after the tour's coach marks. */
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { type Injector, inject } from '../../framework/injectables';
import type { DialogHandle, DialogPage } from '../../ui/contracts';

const CONFETTI_DELAY_MS = 250;
/**
 * The close handlers compare these reasons by value, so the same constant must be used for closing
 * and for checking.
 */
const [ABORT, COMPLETE] = ['onboarding:abort', 'onboarding:complete'];
const checklistItems = [
  'IN_APP_ONBOARDING.CREATE_ACCOUNT',
  'IN_APP_ONBOARDING.CREATE_LIST',
  'IN_APP_ONBOARDING.MANAGE_LIST',
  'IN_APP_ONBOARDING.GET_INSPIRED_BY_TEMPLATES',
  'IN_APP_ONBOARDING.DOWNLOAD_DESKTOP_APP',
];

/** Closes the dialog if another tour starts while it is open. */
const cancelWithTour = ($injector: Injector, $scope: angular.IScope, $dialog: DialogPage) =>
  onScopeEnd(
    $scope,
    $injector.get('$rootScope').$on('tavrin-onboarding-flow:abort', () => $dialog.cancel(ABORT)),
  );

export const IntroVideoDialog = ($injector: Injector) =>
  $injector.get('TavrinUiDialogService').createDialog({
    templateUrl: '/lazy-modules/tavrin.fendra.onboarding/tour-intro',
    dialogClassNames: ['tavrin-ui-dialog--extra-large', 'tavrin-onboarding-welcome-dialog'],
    showHeader: false,
    isForm: false,
    controller: inject(
      ['$dialog', '$sce', '$scope', '$translate', 'AuthenticationService', 'TavrinOnboardingService', 'TavrinUrlService'],
      ($dialog, $sce, $scope, $translate, { currentUser }, { trackEvent }, { goToBookDemoMarketingPage }) => {
        void trackEvent({ name: 'in-app-intro-video-opened' });
        // An abort settles the dialog without the tracking event, because the user did not finish
        // the intro. Reasons other than abort and submit settle nothing here.
        $dialog.setCloseHandler(({ reasonToClose, resolve }) => {
          if (reasonToClose === ABORT) resolve();
          if (reasonToClose !== $dialog.reasonsToClose.submitButtonClicked) return;
          void trackEvent({ name: 'in-app-intro-video-closed' });
          resolve();
        });
        // The function that $on returns ends the subscription. It runs with the dialog's scope, as
        // the root scope would otherwise keep a listener for each dialog that was opened.
        cancelWithTour($injector, $scope, $dialog);
        // Each language has its own video or none.
        const url = $translate.instant('IN_APP_ONBOARDING.INTRO_VIDEO');
        expose($scope, {
          title: $translate.instant('WELCOME_DIALOG.TITLE', { user: currentUser?.fullname }),
          videoUrl: url.startsWith('https://') ? $sce.trustAsResourceUrl(url) : null,
          goToBookDemoMarketingPage,
        });
      },
    ),
  });

/** Resolves with whether the user wants to repeat the tour. */
export const SuccessDialog = ($injector: Injector): DialogHandle<boolean> =>
  $injector.get('TavrinUiDialogService').createDialog({
    templateUrl: '/lazy-modules/tavrin.fendra.onboarding/tour-success',
    dialogClassNames: ['tavrin-ui-dialog--small', 'tavrin-onboarding-success-dialog', 'tavrin-ui-list-container--gaps-around-rows'],
    showHeader: false,
    isForm: false,
    controller: inject(
      ['$dialog', '$scope', 'TavrinOnboardingService', 'TavrinUrlService'],
      ($dialog, $scope, { runConfettiAnimation, trackEvent }, { goToBookDemoMarketingPage }) => {
        // The animation's cleanup is registered inside the callback, because there is nothing to
        // destroy until it has started. If the dialog closes within the first 250 ms, clearing the
        // timer prevents the start altogether.
        const timer = setTimeout(() => {
          const confetti = runConfettiAnimation();
          onScopeEnd($scope, () => confetti?.destroy());
        }, CONFETTI_DELAY_MS);
        onScopeEnd($scope, () => clearTimeout(timer));
        cancelWithTour($injector, $scope, $dialog);
        // This dialog resolves for whatever reason it closes. Only 'restart' gives true, so an
        // abort by another tour counts as not repeating.
        $dialog.setCloseHandler(({ reasonToClose, resolve }) => {
          void trackEvent({ name: 'in-app-finished' });
          resolve(reasonToClose === 'restart');
        });
        expose($scope, { goToBookDemoMarketingPage });
      },
    ),
  });

/** Dims the page and shows the progress of the tour in a corner. */
export function openChecklist($injector: Injector, onSkip: () => void) {
  // Two of the five items are done from the start, so three calls of completeNextItem bring the
  // count to 5.
  const doneCount$ = ObservableValue(2);
  const backdrop = Object.assign(document.createElement('div'), { className: 'tavrin-onboarding-backdrop' });
  const toggle = Object.assign(document.createElement('div'), { className: 'tavrin-onboarding-checklist-toggle' });
  toggle.setAttribute('keep-dialogs-open-on-click', '');
  doneCount$.stream((done) => {
    toggle.textContent = $injector.get('$translate').instant('IN_APP_ONBOARDING.PROGRESS', { done, total: checklistItems.length });
  });
  // Both elements are attached to the body, outside the dialog, so closing the dialog does not
  // remove them. That is left to uncoverPage.
  document.body.append(backdrop, toggle);

  const dialog = $injector.get('TavrinUiDialogService').createDialog({
    templateUrl: '/lazy-modules/tavrin.fendra.onboarding/tour-checklist',
    dialogClassNames: ['tavrin-onboarding-checklist'],
    windowClassNames: ['tavrin-ui-dialog-window--within-reach'],
    title: $injector.get('$translate').instant('IN_APP_ONBOARDING.GET_STARTED'),
    mode: 'dropdown',
    toggleElement: toggle,
    showHeader: false,
    showDropdownArrow: false,
    keepCurrentFocus: true,
    controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
      // Just the skip link and close() settle the dialog here. Other ways of closing a dropdown do
      // not count as the end of the tour.
      $dialog.setCloseHandler(({ reasonToClose, resolve }) => {
        if (reasonToClose === ABORT || reasonToClose === COMPLETE) resolve();
      });
      expose($scope, {
        items$: computed($scope, [doneCount$], (count) => checklistItems.map((titleId, index) => ({ titleId, done: index < count }))),
        // The caller learns of the skip before the dialog closes, so it can react before the
        // promise of open() settles.
        abortOnboarding() {
          onSkip();
          $dialog.cancel(ABORT);
        },
      });
    }),
  });
  // Calling this twice does no harm, since removing a detached element has no effect. The caller
  // can therefore uncover the page early, although it happens again when the dialog ends.
  const uncoverPage = () => {
    backdrop.remove();
    toggle.remove();
  };
  // With finally, the page is uncovered whether the dialog resolves or rejects. Otherwise the
  // backdrop could stay on the page.
  void dialog.open().finally(uncoverPage);

  return {
    // The count has no upper limit here, so a fourth call would report 6 of 5.
    completeNextItem: () => doneCount$.setValue(doneCount$.getValue() + 1),
    uncoverPage,
    close: () => dialog.submit(COMPLETE),
  };
}
