import { onScopeEnd } from '../../../binding/scopeEnd';
import { inject } from '../../../framework/injectables';
import { module } from '../../../framework/modules';
import type { SelectionFocus } from '../../contracts';
import { followSelection } from './followSelection';

/** The value is a `SelectionFocus` or an observable of one. Null disables it. */
module('tavrin.ui').directive(
  'tavrinSelectionFocus',
  inject(['ObservableValueFromTavgularExpression'], (ObservableValueFromTavgularExpression) => ({
    restrict: 'A',
    link(scope: angular.IScope, element: JQLite, attributes: angular.IAttributes) {
      let stop: (() => void) | undefined;
      const selection$ = ObservableValueFromTavgularExpression({ scope, expression: attributes.tavrinSelectionFocus });
      onScopeEnd(
        scope,
        selection$.stream((selection) => {
          stop?.();
          stop = selection ? followSelection(element[0], selection as SelectionFocus) : undefined;
        }),
      );
      onScopeEnd(scope, () => stop?.());
    },
  })),
);
