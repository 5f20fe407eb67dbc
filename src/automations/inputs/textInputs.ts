/*
 * Provides the inputs for text and link values, which differ only in the property that holds the
 * template and in the function that builds the expression. Both use the same controller factory
 * and the same page template. An edit travels as a template expression and is wrapped into a new
 * element value before it is reported.
 */
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import {
  buildLinkElementValueExpression,
  buildTextfieldElementValueExpression,
  toTemplateExpression,
} from '../../shared/automations/expressions';
import type { AutomationExpression } from '../../shared/records';
import { bindValueInput } from './valueInput';

/**
 * `key` must name the property under which `build` stores the template. Otherwise an edit would be
 * reported but not shown again.
 */
const makeController = (key: 'text' | 'link', build: (template: AutomationExpression) => AutomationExpression) =>
  inject(['$attrs', '$injector', '$scope'], ($attrs, $injector, $scope) => {
    const { element$, expression$, expressionContext$, report } = bindValueInput($scope, $attrs, $injector);
    expose($scope, {
      element$,
      expressionContext$,
      template$: computed($scope, [expression$], (expression) => toTemplateExpression(expression?.[key])),
      updateTemplate: (template: AutomationExpression) => report(build(template)),
    });
  });

lazyModule('tavrin.automations')
  .component('tavrinAutomationTextfieldElementValueInput', {
    templateUrl: '/lazy-modules/tavrin.automations/text-element-value-input',
    controller: makeController('text', buildTextfieldElementValueExpression),
  })
  .component('tavrinAutomationLinkElementValueInput', {
    templateUrl: '/lazy-modules/tavrin.automations/text-element-value-input',
    controller: makeController('link', buildLinkElementValueExpression),
  });
