import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { isForInputMethod } from '../../binding/utils/focus';
import { type Injector, inject } from '../../framework/injectables';
import type { List, ViewType } from '../../shared/records';
import type { TextId } from '../../shared/textIds';
import type { DialogHandle } from '../../ui/contracts';
import type { PreAppSetupElement } from '../contracts';

const DONE = 'pre-app-setup-done';
const LAST_STEP = 5;

/** The parts of the list that are known so far. */
export interface Preview {
  name: string;
  tasks?: string[];
  elements?: Omit<PreAppSetupElement, 'uuid'>[];
  viewType?: ViewType;
  /** The field whose values are the columns of a board. */
  columnElement?: PreAppSetupElement;
}

interface StepState {
  isValid$: ReadOnlyObservableValue<boolean>;
  /** The translation id for the input that is still missing. */
  missingId$?: ReadOnlyObservableValue<string | null>;
  /** Without a preview, the pane is decorative. */
  preview$?: ReadOnlyObservableValue<Preview>;
  /** Opens the next step, or creates the list in the last one. Users can always continue. */
  confirm(options: { isSkipped: boolean }): DialogHandle<List> | PromiseLike<List> | undefined;
}

interface Step {
  number: number;
  headingId: TextId;
  textId: TextId;
  contentUrl: string;
  backEvent?: string;
  /** Adds the names that the content's template uses to the scope. */
  setUp(scope: angular.IScope): StepState;
}

/**
 * Makes one dialog of the setup. Each one opens on top of the previous one, which keeps its state in case the user goes back. Creating the
 * list then closes all of them, from the last to the first.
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
          // hide the steps below, which would otherwise all be visible briefly while they are closed one after another
          for (const step of document.querySelectorAll<HTMLElement>('.tavrin-pre-app-setup-dialog')) step.style.visibility = 'hidden';
          $dialog.submit(DONE);
        } catch (error) {
          console.error('The first list could not be created.', error);
        } finally {
          isBusy$.setValue(false);
        }
      }

      /** Enter moves to the next input, and from the last one to the next step. */
      function onKeyDown(event: KeyboardEvent) {
        const inputs: Element[] = $element.find('input:is([type="text"], [type="email"])').get();
        const index = inputs.indexOf(event.target as Element);
        if (event.key !== 'Enter' || isForInputMethod(event) || index === -1) return;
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
