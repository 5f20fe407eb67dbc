import { getFocused, isUsingKeyboard } from '../../binding/utils/focus';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';

const focusMain = () => document.querySelector('main')?.focus();

/** The first Tab stop of the page. It is a button, because the router would handle a link to a fragment. */
module('kelbro.utils').directive(
  'tavrinSkipLink',
  inject(['$transitions'], ($transitions) => ({
    restrict: 'E',
    template: '<button type="button" class="tavrin-skip-link tavrin-button-primary" translate="SKIP_TO_CONTENT"></button>',
    link(_scope, element) {
      element.on('click', focusMain);
      // After a link has opened another screen, the focus moves to the new content, because the link no longer exists.
      $transitions.onSuccess({}, (transition) => {
        const isNewScreen = transition.exiting().some((state) => !state.name?.includes('.'));
        if (isNewScreen) setTimeout(() => isUsingKeyboard() && !getFocused() && focusMain());
      });
    },
  })),
);
