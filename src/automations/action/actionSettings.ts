/*
 * Registers four action settings components that share one controller and differ only in name and
 * template. The controller binds the step being edited and derives its `message` input as a
 * template expression for display. An edit is handed to `setInputs` together with the same
 * observable, so the step stays the single source of the message and no copy is kept here.
 */
import type { ObservableValue, ReadOnlyObservableValue } from '../../binding/contracts';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { toTemplateExpression } from '../../shared/automations/expressions';
import type { ExpressionContext, Step } from '../../shared/automations/steps';
import type { AutomationExpression } from '../../shared/records';
import { setInputs } from '../model/editing';

interface Bindings {
  /**
   * Writable, unlike the other two bindings, because `updateMessage` changes the step through it.
   */
  action$: ObservableValue<Step>;
  organizationId$: ReadOnlyObservableValue<number>;
  expressionContext$: ReadOnlyObservableValue<ExpressionContext>;
}

const controller = inject(['$attrs', '$scope', 'tavgularComponentBindings'], ($attrs, $scope, tavgularComponentBindings) => {
  const { action$, organizationId$, expressionContext$ } = tavgularComponentBindings<Bindings>($scope, $attrs, {
    action$: '=',
    organizationId$: '$',
    expressionContext$: '$',
  });
  // One set of names serves all four templates, so renaming or removing one affects each of them.
  // A step without inputs passes `undefined` to `toTemplateExpression`.
  expose($scope, {
    action$,
    organizationId$,
    expressionContext$,
    message$: computed($scope, [action$], ({ inputs }) => toTemplateExpression(inputs?.message)),
    updateMessage: (message: AutomationExpression) => setInputs(action$, { message }),
  });
});

lazyModule('tavrin.automations')
  .component('tavrinAutomationCreateEntryActionSettings', {
    templateUrl: '/lazy-modules/tavrin.automations/create-entry-action-settings',
    controller,
  })
  .component('tavrinAutomationUpdateEntryActionSettings', {
    templateUrl: '/lazy-modules/tavrin.automations/update-entry-action-settings',
    controller,
  })
  .component('tavrinAutomationDeprecateEntryActionSettings', {
    templateUrl: '/lazy-modules/tavrin.automations/deprecate-entry-action-settings',
    controller,
  })
  .component('tavrinAutomationCreateEntryCommentActionSettings', {
    templateUrl: '/lazy-modules/tavrin.automations/create-entry-comment-action-settings',
    controller,
  });
