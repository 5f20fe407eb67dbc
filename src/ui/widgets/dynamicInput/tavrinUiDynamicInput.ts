/*
 * Keeps the text of an editable element and an observable model equal in both directions. Input
 * and pasted text go through `takeText` into the model, and streamed model values come back
 * through `follow`, which also reports the change and stores the draft. Both compare before they
 * write, which ends the circle and leaves the caret alone while the user types. Focus decides when
 * the field claims the keyboard and where the caret goes.
 */
import type { ObservableValue as Observable } from '../../../binding/contracts';
import { ObservableValue } from '../../../binding/observableValue';
import { onScopeEnd } from '../../../binding/screen';
import { isAttributeTruthy } from '../../../binding/utils/attributes';
import { inject } from '../../../framework/injectables';
import { module } from '../../../framework/modules';
import type { TextKey } from '../../../shared/utils/texts/textPlace';
import type { InputOwner } from '../inputs/tavrinUiInput';

type Handler = (locals?: object) => unknown;

interface Bindings {
  onChange: Handler;
  onFocus: Handler;
  onBlur: Handler;
  onEnter?: Handler;
  onEnterDesktop?: Handler;
  onEsc?: Handler;
  model$?: Observable<string>;
  initialValue?: string;
  storageKey?: TextKey;
}

/** A text field that grows with its content. It is an editable element whose value is plain text. */
module('tavrin.ui.forms').directive(
  'tavrinUiDynamicInput',
  inject(
    [
      'EventKeyCodes',
      'ShortcutService',
      'TavrinFileService',
      'TavrinGlobalEventService',
      'TextDrafts',
      'tavgularComponentBindings',
      'tavrinIsOnMobile',
      'utils',
    ],
    (
      EventKeyCodes,
      ShortcutService,
      TavrinFileService,
      TavrinGlobalEventService,
      TextDrafts,
      tavgularComponentBindings,
      tavrinIsOnMobile,
      utils,
    ) => ({
      restrict: 'E',
      replace: true,
      scope: {},
      require: '?^^tavrinUiListRowInput',
      template: '<div class="tavrin-ui-dynamic-input" contenteditable="true" role="textbox" aria-multiline="true" dir="auto"></div>',
      link(scope: angular.IScope, element: JQLite, attributes: angular.IAttributes, owner: InputOwner | null) {
        const bindings = tavgularComponentBindings<Bindings>(scope, attributes, {
          onChange: '&',
          onFocus: '&',
          onBlur: '&',
          onEnter: '?&',
          onEnterDesktop: '?&',
          onEsc: '?&',
          model$: '?=tavModel',
          initialValue: '*',
          storageKey: '*',
        } as const);
        const { onChange, onFocus, onBlur, initialValue, storageKey } = bindings;
        // An enclosing row input can switch the Escape handler off. Then `acceptsKey` refuses
        // Escape too.
        const onEsc = owner?.usesEscape === false ? undefined : bindings.onEsc;
        // On desktop, `onEnterDesktop` takes precedence over `onEnter`; on mobile it is ignored.
        const onEnter = (!tavrinIsOnMobile && bindings.onEnterDesktop) || bindings.onEnter;
        // Without a bound model, the field keeps its text in an observable of its own.
        const model$: Observable<string> = bindings.model$ ?? ObservableValue('');
        // The bare attribute arrives as an empty string and counts as on; only its absence or
        // "false" turns it off.
        const resetOnEnter = attributes.resetOnEnter !== undefined && attributes.resetOnEnter !== 'false';
        const claimsKeys = attributes.requestExclusiveKeyListenerAccess !== 'false';
        const identifier = `tavrin-ui-input-${scope.$id}`;
        let hasFocus = false;
        /** The selection when the focus has left, and the text at that time. A `Range` would not follow the field to another place. */
        let left: { selected: [Node, number, Node, number]; text: string } | undefined;

        const readText = () => utils.getPlainTextValueOfContentEditableElement({ element, trim: attributes.trim !== 'false' });
        // A model holding null or undefined counts as empty text, so an empty field does not write
        // to it.
        const valueNow = () => model$.getValue() ?? '';

        function takeText() {
          // browsers leave a line break in an empty element, which would hide the placeholder
          if (!element.text() && element.children().length <= 1) element.empty();
          const text = readText();
          // The stream then calls `follow` with the text just read, which does not rewrite the
          // element.
          if (text !== valueNow()) model$.setValue(text);
        }

        function follow(value: string | null | undefined, isFirst: boolean) {
          const text = value ?? '';
          // An empty start is not a change: it neither calls `onChange` nor stores a draft. A
          // first value with text does both.
          if (isFirst && !text) return;
          // Compares with the text as read, not with the raw content, so whatever `readText` drops
          // may stay in the element during typing.
          if (text !== readText()) {
            element.text(text);
            // for instance after undo, the user goes on writing behind the text
            if (text && hasFocus) utils.placeCaretAtEndOfContentEditableElement(element);
          }
          // Can be called inside a digest as well as outside one, where `$apply` would throw
          // during a running digest.
          scope.$applyAsync(() => onChange({ value: text }));
          if (storageKey) TextDrafts.set(storageKey, { text });
        }

        function onKeyDown(event: JQuery.TriggeredEvent) {
          // A field that claims keys reacts only while the service grants it access. One that does
          // not claim them handles every key event that reaches it.
          if (claimsKeys && !TavrinGlobalEventService.hasKeyListenerAccess(identifier, event)) return;
          const keyCode = event.keyCode ?? event.which;
          // On desktop, Shift+Enter is left to the browser as a line break; on mobile, Enter calls
          // the handler with or without Shift.
          if (keyCode === EventKeyCodes.Enter && (tavrinIsOnMobile || !event.shiftKey)) {
            if (resetOnEnter) event.preventDefault();
            // Must run before the reset. With "Hi" in the field, the handler receives "Hi", and
            // only then does the model become empty and `follow` clear the element.
            onEnter?.({ $event: event, value: valueNow() });
            if (resetOnEnter) model$.setValue('');
            scope.$applyAsync();
          }
          if (keyCode === EventKeyCodes.ESC) {
            onEsc?.({ $event: event, value: valueNow() });
            scope.$applyAsync();
          }
        }

        function onPaste(event: JQuery.TriggeredEvent) {
          const { clipboardData } = event.originalEvent as ClipboardEvent;
          if (!clipboardData || TavrinFileService.shouldPastedTextBeIgnored(clipboardData)) return;
          const text = clipboardData.getData('text/plain');
          if (!text) return;
          event.preventDefault();
          // Inserts the plain text only, so no formatting gets into the field. The model is
          // updated directly afterwards; an additional input event would find equal texts and
          // change nothing.
          utils.insertTextAtCaretPosition(text);
          takeText();
        }

        // Handed over together with the claim to the keys. Enter is accepted only if it has an
        // effect: an empty field with `resetOnEnter` and no handler refuses it.
        function acceptsKey(event: JQuery.TriggeredEvent) {
          if (ShortcutService.isGlobalSearch(event)) return true;
          const keyCode = event.keyCode ?? event.which;
          if (keyCode === EventKeyCodes.Enter) return (resetOnEnter && valueNow() !== '') || Boolean(onEnter);
          if (keyCode === EventKeyCodes.ESC) return Boolean(onEsc);
          return true;
        }

        const release = () => claimsKeys && TavrinGlobalEventService.releaseExclusiveKeyListenerAccess(identifier);

        element
          .on('keydown', onKeyDown)
          .on('input textinput', takeText)
          .on('paste', onPaste)
          .on('focusin', ($event) => {
            // jQuery also reports a focus that the field already has
            if (!$event.originalEvent) return;
            hasFocus = true;
            if (claimsKeys) TavrinGlobalEventService.requestExclusiveKeyListenerAccess(identifier, acceptsKey);
            // Restores the selection only if the text is unchanged and the old node is still in
            // the element. `element.text()` replaces the nodes, so after a rewrite the caret goes
            // to the end instead.
            if (left?.text && left.text === readText() && element[0].contains(left.selected[0])) {
              // the user goes on writing after a question, or comes back from another window
              document.getSelection()?.setBaseAndExtent(...left.selected);
            } else utils.placeCaretAtEndOfContentEditableElement(element);
            scope.$applyAsync(() => onFocus({ $event, value: valueNow() }));
          })
          .on('focusout', ($event) => {
            hasFocus = false;
            const { anchorNode, anchorOffset, focusNode, focusOffset } = document.getSelection()!;
            const isInside = anchorNode && focusNode && element[0].contains(anchorNode);
            // A caret behind "Hel" in a single text node is kept as [node, 3, node, 3]. If the
            // selection is already elsewhere, nothing is kept.
            left = isInside ? { selected: [anchorNode, anchorOffset, focusNode, focusOffset], text: readText() } : undefined;
            release();
            scope.$applyAsync(() => onBlur({ $event, value: valueNow() }));
          });
        if (isAttributeTruthy(attributes, 'forceSingleLinePlaceholder')) {
          element.addClass('tavrin-ui-dynamic-input--force-single-line-placeholder');
        }
        // A div has no native placeholder, so assistive technology gets the text as a label,
        // unless the element has its own.
        if (attributes.placeholder && !attributes.ariaLabel) element.attr('aria-label', attributes.placeholder);

        // A stored draft wins over the initial value. If both are empty, the model keeps what it
        // holds.
        const firstValue = (storageKey && TextDrafts.get(storageKey)?.text) || initialValue;
        // Has to precede the subscription, so that `follow` does not see this write as a separate
        // change.
        if (firstValue) model$.setValue(firstValue);
        let isFirst = true;
        const unsubscribe = model$.stream((value) => {
          follow(value, isFirst);
          isFirst = false;
        });

        onScopeEnd(scope, () => {
          unsubscribe();
          release();
          // If the field disappears while focused, the handler is called directly, as the scope is
          // ending. It must cope with a null event.
          if (hasFocus) onBlur({ $event: null, value: valueNow() });
        });
      },
    }),
  ),
);
