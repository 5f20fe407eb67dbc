/*
 * Binds a form field to an observable in both directions. Values from the observable's stream are
 * written to the field until the scope ends, and the field's events write back what the user
 * enters. Other elements are ignored.
 */
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { onScopeEnd } from '../screen';

module('tavgular')
  .factory(
    'attachTavModel',
    inject([], () => ({ scope, element, model$ }) => {
      const isCheckbox = element.attr('type') === 'checkbox';
      const read = () => (isCheckbox ? element.prop('checked') : element.val());
      const write = (value: string) => {
        if (isCheckbox) element.prop('checked', Boolean(value));
        // setting the same text again would move the text cursor
        else if (value !== element.val()) element.val(value);
      };

      onScopeEnd(scope, model$.stream(write));
      element.on(isCheckbox ? 'change' : 'textinput input', () => {
        const value = read();
        // Both text events can report the same change, and the comparison keeps the second from
        // setting the value again.
        if (value !== model$.getValue()) model$.setValue(value);
      });
    }),
  )
  .directive(
    'tavModel',
    inject(['attachTavModel'], (attachTavModel) => ({
      restrict: 'A',
      link(scope, element, attributes) {
        if (element.is('input, textarea')) attachTavModel({ scope, element, model$: scope.$eval(attributes.tavModel) });
      },
    })),
  );
