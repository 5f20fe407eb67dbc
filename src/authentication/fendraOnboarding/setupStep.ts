import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { type Injector, inject } from '../../framework/injectables';
import type { List, ViewType } from '../../shared/records';
import type { DialogHandle } from '../../ui/contracts';
import type { PreAppSetupElement } from '../contracts';

const DONE = 'pre-app-setup-done';
const LAST_STEP = 5;

/** The list as far as it is known. */
export interface Preview {
  name: string;
  tasks?: string[];
  elements?: Omit<PreAppSetupElement, 'uuid'>[];
  viewType?: ViewType;
}

interface StepState {
  isValid$: ReadOnlyObservableValue<boolean>;
  /** Translation id of what is still missing. */
  missingId$?: ReadOnlyObservableValue<string | null>;
  /** Without one, the pane is decorative. */
  preview$?: ReadOnlyObservableValue<Preview>;
  /** The next step or, in the last one, the creation of the list. Nothing keeps the user here. */
  confirm(options: { isSkipped: boolean }): DialogHandle<List> | PromiseLike<List> | undefined;
}

interface Step {
  number: number;
  headingId: string;
  textId: string;
  contentUrl: string;
  backEvent?: string;
  /** Puts the names for the content's template on the scope. */
  setUp(scope: angular.IScope): StepState;
}

/**
 * One of the setup's dialogs. Each opens on top of the one before, which so keeps its state for the way back; the created list
 * then closes them from the last to the first.
 */
export const makeSetupStep = ($injector: Injector, { number, headingId, textId, contentUrl, backEvent, setUp }: Step): DialogHandle<List> =>
  $injector.get('TavrinUiDialogService').createDialog({
    templateUrl: '/lazy-modules/tavrin.fendra.onboarding/setup-step',
    showHeader: false,
    swipeToDismiss: false,
    submitOnEnter: false,
    dialogClassNames: ['tavrin-ui-dialog--extra-large', 'tavrin-pre-app-setup-dialog'],
    windowClassNames: [number === 1 ? 'tavrin-ui-dialog-window--tavrin-world-background' : 'tavrin-ui-dialog-window--transparent-backdrop'],
    controller: inject(['$dialog', '$element', '$scope'], ($dialog, $element, $scope) => {
      const { isValid$, missingId$, preview$, confirm } = setUp($scope);
      const isBusy$ = ObservableValue(false);
      const { backButtonClicked } = $dialog.reasonsToClose;
      let createdList: List | undefined;

      $dialog.setCloseHandler(({ reasonToClose, resolve, reject }) => {
        if (reasonToClose === DONE) resolve(createdList);
        if (reasonToClose !== backButtonClicked || !backEvent || isBusy$.getValue()) return;
        void $injector.get('TavrinOnboardingService').trackEvent({ name: backEvent });
        reject();
      });

      async function goOn(isSkipped = false) {
        const next = !isBusy$.getValue() && (isSkipped || isValid$.getValue()) && confirm({ isSkipped });
        if (!next) return;
        isBusy$.setValue(true);
        try {
          createdList = await ('open' in next ? ignoreCancel(next.open()) : next);
          if (!createdList) return;
          // the steps below are closed one after another, and would all flash up on the way
          for (const step of document.querySelectorAll<HTMLElement>('.tavrin-pre-app-setup-dialog')) step.style.visibility = 'hidden';
          $dialog.submit(DONE);
        } catch (error) {
          console.error('The first list could not be created.', error);
        } finally {
          isBusy$.setValue(false);
        }
      }

      /** Enter leads from input to input, and from the last one on. */
      function onKeyDown(event: KeyboardEvent) {
        const inputs: Element[] = $element.find('input:is([type="text"], [type="email"])').get();
        const index = inputs.indexOf(event.target as Element);
        if (event.key !== 'Enter' || index === -1) return;
        event.preventDefault();
        if (inputs[index + 1]) (inputs[index + 1] as HTMLElement).focus();
        else if (number < LAST_STEP) void goOn();
      }

      expose($scope, {
        number,
        isLast: number === LAST_STEP,
        headingId,
        textId,
        contentUrl,
        isValid$,
        missingId$: missingId$ ?? ObservableValue(null),
        isBusy$,
        progress$: computed($scope, [isValid$], (isValid) => (number > 1 || isValid ? (100 * number) / LAST_STEP : 0)),
        preview$: preview$ ?? ObservableValue(null),
        goOn,
        goBack: () => $dialog.cancel(backButtonClicked),
        onKeyDown,
      });
    }),
  });
