import { onScopeEnd } from '../../../binding/screen';
import { isAttributeTruthy } from '../../../binding/utils/attributes';
import { getFocused, isTextField } from '../../../binding/utils/focus';
import { inject } from '../../../framework/injectables';
import { module } from '../../../framework/modules';

const fields = 'input, textarea, [contenteditable]:not([contenteditable="false"])';
const patienceMilliseconds = 2000;

/** Whether a dialog has opened on top of the element during the delay and has the focus. */
function isCoveredByFocusedDialog(element: Element) {
  const own = element.closest('.tavrin-ui-dialog-window');
  const focused = document.activeElement?.closest('.tavrin-ui-dialog-window:not(.tavrin-ui-dialog-window--leave)');
  return Boolean(own && focused && own.compareDocumentPosition(focused) === Node.DOCUMENT_POSITION_FOLLOWING);
}

/**
 * Focuses the field of a dialog or form when it appears. On phones and tablets this is opt-in, because the keyboard would cover half
 * of the screen.
 */
module('tavrin.ui').directive(
  'tavrinUiAutofocus',
  inject(['$timeout', 'tavrinIsInsideAnIframe', 'tavrinIsOnMobile'], ($timeout, tavrinIsInsideAnIframe, tavrinIsOnMobile) => ({
    restrict: 'A',
    link(scope: angular.IScope, element: JQLite, attributes: angular.IAttributes) {
      const isOn = tavrinIsOnMobile ? isAttributeTruthy(attributes, 'autofocusOnMobile') : attributes.autofocusOnDesktop !== 'false';
      if (!isOn || !isAttributeTruthy(attributes, 'tavrinUiAutofocus')) return;

      let frame = 0;
      onScopeEnd(scope, () => cancelAnimationFrame(frame));

      /** Fields of components may be rendered after the delay. Waits for them, unless the user focuses another element. */
      function waitForField(focused: Element | null, until = performance.now() + patienceMilliseconds) {
        frame = requestAnimationFrame(() => {
          const { activeElement } = document;
          const isElsewhere = activeElement !== focused && !activeElement?.contains(element[0]);
          if (isElsewhere || performance.now() > until) return;
          if (element.find(fields).length > 0) focus();
          else waitForField(focused, until);
        });
      }

      function focus() {
        const focused = document.activeElement;
        if (attributes.stealFocus === 'false' && focused && focused !== document.body) return;
        const found = element.is(fields) ? element : element.find(fields);
        if (found.length === 0) return waitForField(focused);
        for (const field of found.toArray()) field.focus();
        if (isAttributeTruthy(attributes, 'selectTextOnFocus') && found.is('input, textarea')) (found[0] as HTMLInputElement).select?.();
      }

      const delays = [attributes.timeoutBeforeFocus];
      if (tavrinIsOnMobile && attributes.timeoutBeforeFocusOnMobile !== undefined) delays.unshift(attributes.timeoutBeforeFocusOnMobile);
      const delay = Math.max(Number.parseInt(delays[0], 10) || 0, tavrinIsInsideAnIframe ? 1 : 0);
      if (delay === 0) return focus();
      const focusedBefore = getFocused();
      /** By the end of the delay, the user may already have the caret in another field of the dialog. */
      function focusUnlessBusy() {
        const focused = getFocused();
        const isInDialog = element[0].closest('.tavrin-ui-dialog-window')?.contains(focused);
        const isBusy = isInDialog && isTextField(focused) && focused !== focusedBefore;
        if (!isBusy && !isCoveredByFocusedDialog(element[0])) focus();
      }
      const timer = $timeout(focusUnlessBusy, delay, false);
      onScopeEnd(scope, () => $timeout.cancel(timer));
    },
  })),
);
