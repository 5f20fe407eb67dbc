import { uniqueId } from 'lodash-es';
import { runEditCommand } from '../../../binding/keys/typeAhead';
import { onScopeEnd } from '../../../binding/screen';
import { inject } from '../../../framework/injectables';
import { jQuery } from '../../../framework/jquery';
import { module } from '../../../framework/modules';

/** Tells the input which keys the field around it allows. Without an owner, the input's attributes decide. */
export interface InputOwner {
  usesEnter: boolean;
  usesEscape: boolean;
}

interface Bindings {
  onChange: (locals: { $event: unknown; value: string }) => unknown;
  onEnter?: (locals: { $event: unknown; value: string }) => unknown;
  onEsc?: (locals: { $event: unknown; value: string }) => unknown;
  onFocus?: (locals: { $event: unknown; value: string }) => unknown;
  onBlur?: (locals: { $event: unknown; value: string }) => unknown;
  resetOnEnter: boolean;
  resetOnEsc: boolean;
  blurOnEnter: boolean;
  blurOnEsc: boolean;
  initialValue: string | number | undefined;
  requestExclusiveKeyListenerAccess: string | undefined;
}

const writesPoint = () => new Intl.NumberFormat().format(1.5).includes('.');

/**
 * Handles the keys of single-line inputs. They only handle Enter and Escape if these keys have an effect. Otherwise, the dialog
 * around them receives the keys.
 */
module('tavrin.ui.forms').directive(
  'tavrinUiInput',
  inject(
    ['$injector', 'EventKeyCodes', 'ShortcutService', 'TavrinGlobalEventService', 'tavgularComponentBindings', 'tavrinIsOnMobile'],
    ($injector, EventKeyCodes, ShortcutService, TavrinGlobalEventService, tavgularComponentBindings, tavrinIsOnMobile) => ({
      restrict: 'A',
      scope: {},
      require: '?^^tavrinUiListRowInput',
      link(scope: angular.IScope, element: JQLite, attributes: angular.IAttributes, owner: InputOwner | null) {
        const bindings = tavgularComponentBindings<Bindings>(scope, attributes, {
          onChange: '&',
          onEnter: '?&',
          onEsc: '?&',
          onFocus: '?&',
          onBlur: '?&',
          resetOnEnter: '!',
          resetOnEsc: '!',
          blurOnEnter: '!',
          blurOnEsc: '!',
          initialValue: '*',
          requestExclusiveKeyListenerAccess: '@',
        });
        const { onChange, onFocus, onBlur, resetOnEnter, resetOnEsc, blurOnEnter, blurOnEsc, initialValue } = bindings;
        const onEnter = owner?.usesEnter === false ? undefined : bindings.onEnter;
        const onEsc = owner?.usesEscape === false ? undefined : bindings.onEsc;
        const input = element[0] as HTMLInputElement;
        const page = jQuery(document);
        const identifier = `tavrin-ui-input-${scope.$id}`;
        const namespace = uniqueId('.tavrinUiInput');
        let hasEnded = false;

        const inDigest = (call: () => void) => {
          if (!hasEnded) scope.$applyAsync(call);
        };

        function setText(text: string) {
          input.value = text;
          // triggers the events that update bindings and `on-change`
          for (const name of ['input', 'change']) input.dispatchEvent(new Event(name, { bubbles: true }));
        }

        /**
         * Resets after the key event is over, because the dialog around the field checks during the event whether the field contains
         * text.
         */
        const resetLater = () => setTimeout(() => hasEnded || setText(''));

        /**
         * Runs when the key is released, or before the next one is handled, which fast typists press earlier. Listens on the document,
         * because the focus may have moved.
         */
        function atKeyRelease(pressed: JQuery.TriggeredEvent, call: (event: JQuery.TriggeredEvent) => void) {
          const events = `keydown${namespace} keyup${namespace}`;
          function onKey(event: JQuery.TriggeredEvent) {
            const key = event.originalEvent as KeyboardEvent | undefined;
            if (key?.repeat || key === pressed.originalEvent) return;
            page.off(events, onKey);
            scope.$apply(() => call(event));
          }
          page.on(events, onKey);
        }

        let reportChange = () => {};
        function onInput($event: JQuery.TriggeredEvent) {
          reportChange = () => {
            reportChange = () => {};
            onChange({ $event, value: input.value });
          };
          inDigest(() => reportChange());
        }

        function onKeyDown(event: JQuery.TriggeredEvent) {
          const keyCode = event.keyCode ?? event.which;
          // fast typists press Enter before the digest, and the late change would then remove the error message of the form
          if (keyCode === EventKeyCodes.Enter) reportChange();
          // the Enter key that opened the dialog may still be pressed
          if (keyCode === EventKeyCodes.Enter && !(event.originalEvent as KeyboardEvent | undefined)?.repeat) {
            const { value } = input;
            if (resetOnEnter) resetLater();
            if (onEnter) atKeyRelease(event, ($event) => onEnter({ $event, value }));
            if (blurOnEnter) input.blur();
          }
          if (keyCode === EventKeyCodes.ESC) {
            if (resetOnEsc) resetLater();
            if (!onEsc && !blurOnEsc) return;
            atKeyRelease(event, ($event) => {
              const { value } = input;
              onEsc?.({ $event, value });
              if (blurOnEsc) input.blur();
              if (input.value === value) return;
              $injector.get('TextEditing').onUndo(() => {
                input.focus();
                setText(value);
              });
            });
          }
        }

        /** The browser joins pasted lines with blanks, which would make a single number of several. */
        function pasteLines({ originalEvent }: JQuery.TriggeredEvent) {
          const pasted = (originalEvent as ClipboardEvent).clipboardData?.getData('text/plain') ?? '';
          if (input.inputMode !== 'decimal' || !pasted.trim().includes('\n')) return;
          originalEvent!.preventDefault();
          runEditCommand(
            'insertText',
            pasted
              .trim()
              .split(/\s*\n\s*/)
              .join('; '),
          );
        }

        /** Browsers drop a comma that is not their own decimal separator, so that "1,5" would become 15. */
        function typeComma({ originalEvent }: JQuery.TriggeredEvent) {
          if (input.type !== 'number' || (originalEvent as InputEvent).data !== ',' || !writesPoint()) return;
          originalEvent!.preventDefault();
          runEditCommand('insertText', '.');
        }

        /** Browsers would change the number, although the user wants to scroll. */
        const ignoreWheel = (event: JQuery.TriggeredEvent) => event.preventDefault();

        function acceptsKey(event: JQuery.TriggeredEvent) {
          if (ShortcutService.isGlobalSearch(event) || bindings.requestExclusiveKeyListenerAccess === 'always') return true;
          const keyCode = event.keyCode ?? event.which;
          if (keyCode === EventKeyCodes.Enter) return resetOnEnter ? input.value !== '' : Boolean(onEnter) || blurOnEnter;
          if (keyCode === EventKeyCodes.ESC) return resetOnEsc ? input.value !== '' : Boolean(onEsc) || blurOnEsc;
          return true;
        }

        const claimsKeys = bindings.requestExclusiveKeyListenerAccess !== 'false';
        const release = () => claimsKeys && TavrinGlobalEventService.releaseExclusiveKeyListenerAccess(identifier);

        element
          .on('keydown', onKeyDown)
          .on('input textinput', onInput)
          .on('paste', pasteLines)
          .on('beforeinput', typeComma)
          .on('focusin', ($event) => {
            // jQuery also calls this for an input that cannot be focused, such as in a dialog that is closing
            if (document.activeElement !== input) return;
            if (input.type === 'number') element.on('wheel', ignoreWheel);
            if (claimsKeys) TavrinGlobalEventService.requestExclusiveKeyListenerAccess(identifier, acceptsKey);
            onFocus?.({ $event, value: input.value });
            inDigest(() => {});
          })
          .on('focusout', ($event) => {
            element.off('wheel', ignoreWheel);
            release();
            onBlur?.({ $event, value: input.value });
            inDigest(() => {});
          });

        const hasClearButton = attributes.clearable !== undefined && attributes.clearable !== 'false' && !tavrinIsOnMobile;
        if (hasClearButton) addClearButton(element, () => setText(''));
        if (initialValue) element.val(initialValue);

        onScopeEnd(scope, () => {
          // The field disappears with its dialog, or with the right to change its value. Its text is saved as if the user had left it.
          if (document.activeElement === input) onBlur?.({ $event: null, value: input.value });
          hasEnded = true;
          release();
          page.off(namespace);
        });
      },
    }),
  ),
);

/** Adds a button at the right edge that clears the field. It is visible while the field contains text. */
function addClearButton(field: JQLite, reset: () => void) {
  const button = angular
    .element(
      '<button type="button" tabindex="-1" class="tavrin-ui-input__clear tavrin-ui-icon-button"><i class="tvi tvi-close"></i></button>',
    )
    .attr('aria-hidden', 'true')
    .hide();
  const update = () => {
    const hasText = field.val() !== '';
    button.toggle(hasText);
    field.toggleClass('tavrin-ui-input--clearable', hasText);
  };
  field.after(button);
  field.on('keyup focusin input', update);
  button.on('click', () => {
    reset();
    setTimeout(update);
  });
}
