/*
 * Sets the frame around a form's controls. A page or the designer puts a context on an ancestor
 * element, and the controls below look it up through findControlContext. The view component picks
 * a component by the control's type and has makeComponentRenderer draw it, handing over
 * observables. The header shows the control with its title prefix, and the error row reports its
 * message to the surrounding form.
 */
import type { ObservableValue as Observable, ReadOnlyObservableValue } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { TavrinFormController } from '../../ui/contracts';
import type { FormControl, ResultEntry } from '../contracts';
import type { FormHooks } from '../fill/formHooks';
import type { FillingMemory } from '../fill/pageState';
import { makeComponentRenderer } from './renderComponent';

/** The context that a page or the designer provides to all its controls. */
export interface FormControlContext {
  titlePrefixByControlKey: Record<string, string>;
  /** Undefined in the designer. */
  memory?: FillingMemory;
}

interface ContextController {
  context$: ReadOnlyObservableValue<FormControlContext>;
}

/**
 * Angular's controller lookup starts at the element and climbs its ancestors, so the element must
 * already be in the page. The result is undefined where no ancestor carries the context directive,
 * and callers have to allow for that.
 */
export const findControlContext = (element: JQLite) =>
  (element.controller('formControlContext') as ContextController | undefined)?.context$;

const isHiddenInForm = ({ visibility }: FormControl) => visibility === 'hidden' || visibility === 'confirmationEmailOnly';

interface Bindings {
  control$: ReadOnlyObservableValue<FormControl>;
  resultEntry$?: Observable<ResultEntry>;
  /** Undefined in the designer. */
  formHooks?: FormHooks;
  transactionId?: string;
}

lazyModule('tavrin.forms')
  .directive(
    'formControlContext',
    inject(['tavgularBindings'], (tavgularBindings) => ({
      restrict: 'A',
      controller: inject(['$attrs', '$scope'], function (this: ContextController, $attrs, $scope) {
        // Kept on the controller rather than the scope, because findControlContext reads it from
        // there.
        this.context$ = tavgularBindings<ContextController>($scope, $attrs, { context$: '$formControlContext' }).context$;
      }),
    })),
  )

  /** Shows a control with the component of its type. When the control changes, it is redrawn, so components can read it once. */
  .component('tavrinFormViewControl', {
    controller: inject(
      ['$attrs', '$compile', '$element', '$scope', 'FormService', 'tavgularComponentBindings'],
      ($attrs, $compile, $element, $scope, FormService, tavgularComponentBindings) => {
        const given = tavgularComponentBindings<Bindings>($scope, $attrs, {
          control$: '<',
          resultEntry$: '?=',
          formHooks: '?*',
          transactionId: '?*',
        });
        const { formHooks, transactionId } = given;
        // Passes on a control only when it differs from the last one, since each value that
        // arrives here redraws the component and discards its scope.
        const control$ = computed($scope, [given.control$], (control) => control, { distinctUntilChanged: true });
        // Without formHooks, as in the designer, a hidden control stays visible so that it can
        // still be edited. With them, a visibility of 'confirmationEmailOnly' gives false.
        const isVisible$ = computed($scope, [control$], (control) => !formHooks || !isHiddenInForm(control));
        const render = makeComponentRenderer($compile, $scope, $element);
        $element.addClass('tavrin-form-view-control');

        // Runs for each new control. The renderer destroys the former component's scope before it
        // draws, so state held only in that component is lost.
        onScopeEnd(
          $scope,
          control$.stream(({ type, title }) => {
            const isQuestion = FormService.isInputControlType(type);
            // Null makes jQuery remove an attribute. A control that changes from a question to
            // another type therefore loses its role and label, and a question with an empty title
            // gets no label.
            $element.attr({ role: isQuestion ? 'group' : null, 'aria-label': (isQuestion && title) || null });
            render(FormService.getComponentForControlType(type), {
              control: control$,
              resultEntry: given.resultEntry$ ?? ObservableValue<ResultEntry>({}),
              formHooks,
              transactionId,
              isVisible: isVisible$,
            });
          }),
        );
      },
    ),
  })

  .component('tavrinFormViewControlHeader', {
    templateUrl: '/lazy-modules/tavrin.forms/control-header',
    controller: inject(
      ['$attrs', '$element', '$scope', 'tavgularComponentBindings'],
      ($attrs, $element, $scope, tavgularComponentBindings) => {
        const { control$ } = tavgularComponentBindings<Pick<Bindings, 'control$'>>($scope, $attrs, { control$: '<' });
        // The prefix is empty if there is no context, or if the context has no entry for the
        // control's key.
        expose($scope, {
          control$,
          isHiddenInForm$: computed($scope, [control$], isHiddenInForm),
          prefix$: computed(
            $scope,
            [control$, findControlContext($element)],
            ({ key }, context) => context?.titlePrefixByControlKey[key] ?? '',
          ),
        });
      },
    ),
  })

  .component('tavrinFormViewUnknownControl', { templateUrl: '/lazy-modules/tavrin.forms/unknown-control' })

  /** Shows an error message in a separate row. While there is one, the surrounding form is invalid. */
  .component('tavrinFormErrorRow', {
    templateUrl: '/lazy-modules/tavrin.forms/error-row',
    controller: inject(
      ['$attrs', '$element', '$scope', 'tavgularComponentBindings'],
      ($attrs, $element, $scope, tavgularComponentBindings) => {
        const { message$ } = tavgularComponentBindings<{ message$: ReadOnlyObservableValue<string | null> }>($scope, $attrs, {
          message$: '$',
        });
        const form: TavrinFormController | undefined = $element.controller('tavrinForm');
        // The scope's id is unique within the app, so rows in the same form don't overwrite each
        // other's message. The registration ends with the scope, otherwise a removed row could
        // keep the form invalid.
        if (form) onScopeEnd($scope, form.registerErrorMessage(String($scope.$id), message$));
        expose($scope, {
          activeErrorMessage$: computed($scope, [message$, form?.showErrors$], (message, isShown) => (isShown ? message : null)),
        });
      },
    ),
  });
