/*
 * Offers two directives with the same copy button. One wraps a field and reads its value from the
 * DOM at the moment of the click, the other evaluates the `get-text` expression of its parent.
 * Both skip empty text and leave the copying to `utils`.
 */
import { expose } from '../../../binding/screen';
import { inject } from '../../../framework/injectables';
import { module } from '../../../framework/modules';

/**
 * Shared by both templates, so each scope has to expose a `copy` function.
 */
const button = `<button type="button" class="tavrin-ui-icon-button" ng-click="copy()"
  translate-attr="::{ title: 'BUTTONS.COPY_TO_CLIPBOARD' }"><i class="tvi tvi-copy"></i></button>`;

module('tavrin.ui.forms')
  /** A field with a button that copies its content. */
  .directive(
    'tavrinUiCopyToClipboard',
    inject(['utils'], (utils) => ({
      transclude: true,
      scope: true,
      template: `<span class="tavrin-ui-copy-to-clipboard"><span class="tavrin-ui-copy-to-clipboard__content" ng-transclude></span>${button}</span>`,
      link(scope: angular.IScope, element: JQLite, { selector = 'input' }: angular.IAttributes) {
        expose(scope, {
          copy() {
            // Without a `selector` attribute the first input counts. If nothing matches, `val`
            // gives undefined and nothing is copied.
            const text = element.find(selector).first().val();
            if (text) void utils.copyToClipboardWithToast(String(text));
          },
        });
      },
    })),
  )

  .directive(
    'tavrinUiClipboardButton',
    inject(['utils'], (utils) => ({
      restrict: 'E',
      scope: { getText: '&' },
      template: button,
      link(scope: angular.IScope & { getText?: () => unknown }) {
        expose(scope, {
          copy() {
            const text = scope.getText!();
            if (text) void utils.copyToClipboardWithToast(text as string);
          },
        });
      },
    })),
  );
