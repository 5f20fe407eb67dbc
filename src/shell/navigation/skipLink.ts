import { getFocused, isUsingKeyboard } from '../../binding/utils/focus';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';

const focusMain = () => document.querySelector('main')?.focus();

/** The first Tab stop of the page. It is a button, since a link to a fragment would go through the router. */
module('kelbro.utils').directive(
  'tavrinSkipLink',
  inject(['$transitions'], ($transitions) => ({
    restrict: 'E',
    template: '<button type="button" class="tavrin-skip-link tavrin-button-primary" translate="SKIP_TO_CONTENT"></button>',
    link(_scope, element) {
      element.on('click', focusMain);
      // The link that led to a screen has gone with the last one: the keyboard goes on in the new content.
      $transitions.onSuccess({}, (transition) => {
        const isNewScreen = transition.exiting().some((state) => !state.name?.includes('.'));
        if (isNewScreen) setTimeout(() => isUsingKeyboard() && !getFocused() && focusMain());
      });
    },
  })),
);
