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

/** What a page or the designer tells all controls below it. */
export interface FormControlContext {
  titlePrefixByControlKey: Record<string, string>;
  /** Absent in the designer. */
  memory?: FillingMemory;
}

interface ContextController {
  context$: ReadOnlyObservableValue<FormControlContext>;
}

export const findControlContext = (element: JQLite) =>
  (element.controller('formControlContext') as ContextController | undefined)?.context$;

const isHiddenInForm = ({ visibility }: FormControl) => visibility === 'hidden' || visibility === 'confirmationEmailOnly';

interface Bindings {
  control$: ReadOnlyObservableValue<FormControl>;
  resultEntry$?: Observable<ResultEntry>;
  /** Absent in the designer. */
  formHooks?: FormHooks;
  transactionId?: string;
}

lazyModule('tavrin.forms')
  .directive(
    'formControlContext',
    inject(['tavgularBindings'], (tavgularBindings) => ({
      restrict: 'A',
      controller: inject(['$attrs', '$scope'], function (this: ContextController, $attrs, $scope) {
        this.context$ = tavgularBindings<ContextController>($scope, $attrs, { context$: '$formControlContext' }).context$;
      }),
    })),
  )

  /** Shows a control by the component of its type. A changed control is drawn anew, so components read theirs once. */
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
        const control$ = computed($scope, [given.control$], (control) => control, { distinctUntilChanged: true });
        const isVisible$ = computed($scope, [control$], (control) => !formHooks || !isHiddenInForm(control));
        const render = makeComponentRenderer($compile, $scope, $element);
        $element.addClass('tavrin-form-view-control');

        onScopeEnd(
          $scope,
          control$.stream(({ type, title }) => {
            const isQuestion = FormService.isInputControlType(type);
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

  .component('tavrinFormViewUnkownControl', { templateUrl: '/lazy-modules/tavrin.forms/unknown-control' })

  /** An error in a row of its own. The form around it is invalid while there is a message. */
  .component('tavrinFormErrorRow', {
    templateUrl: '/lazy-modules/tavrin.forms/error-row',
    controller: inject(
      ['$attrs', '$element', '$scope', 'tavgularComponentBindings'],
      ($attrs, $element, $scope, tavgularComponentBindings) => {
        const { message$ } = tavgularComponentBindings<{ message$: ReadOnlyObservableValue<string | null> }>($scope, $attrs, {
          message$: '$',
        });
        const form: TavrinFormController | undefined = $element.controller('tavrinForm');
        if (form) onScopeEnd($scope, form.registerErrorMessage(String($scope.$id), message$));
        expose($scope, {
          activeErrorMessage$: computed($scope, [message$, form?.showErrors$], (message, isShown) => (isShown ? message : null)),
        });
      },
    ),
  });
