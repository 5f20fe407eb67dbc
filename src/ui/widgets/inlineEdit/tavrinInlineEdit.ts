import { onScopeEnd } from '../../../binding/screen';
import { jQuery } from '../../../framework/jquery';
import '../inlineEditInterface';
import { replaceText } from '../../../binding/texts/replaceText';
import { isAttributeTruthy, isSwitchedOn } from '../../../binding/utils/attributes';
import { inject } from '../../../framework/injectables';
import { module } from '../../../framework/modules';
import { TavrinSharedUtils } from '../../../shared/utils';
import type { InlineEditHandle, InlineEditText, TextEdit } from '../../contracts';

interface Edit {
  input?: JQLite;
  oldValue: string;
  /** Only for texts that others may change. */
  text?: TextEdit;
  /** Set if the owner keeps a draft, so that the text survives the end of the page. */
  hasDraft?: boolean;
  /** The text that was passed on last. */
  knownValue?: string;
  isStopping?: boolean;
  hasReported?: boolean;
  /** Details of the end, for the owner. */
  circumstances?: { caretPosition?: number; keyCode?: number };
  /** Functions that clean up after the edit: key listeners, the confirmation before leaving the page, and the scroll bar. */
  release: (() => void)[];
}

const page = () => jQuery(window);

/** Scrolls a long text to the caret, which the browser only does when the user types. */
function showCaret(input: HTMLElement) {
  const before = document.getSelection()?.getRangeAt(0).cloneRange();
  before?.setStart(input, 0);
  const line = [...(before?.getClientRects() ?? [])].at(-1);
  // on an empty line, the caret has no box and is below the text before it
  const hidden = line ? line.bottom + line.height - input.getBoundingClientRect().bottom : 0;
  if (hidden > 0) input.scrollTop += hidden;
}

/** Edits text in place: an editable copy replaces the text until the edit ends. */
module('tavrin.ui').directive(
  'tavrinInlineEdit',
  inject(
    [
      '$injector',
      '$q',
      '$rootScope',
      '$translate',
      'EventKeyCodes',
      'TavrinFileService',
      'TavrinGlobalEventService',
      'TavrinInlineEditInterface',
      'tavrinIsOnMobile',
      'tavrinUiScrollpaneInit',
      'utils',
    ],
    (
      $injector,
      $q,
      $rootScope,
      $translate,
      EventKeyCodes,
      TavrinFileService,
      TavrinGlobalEventService,
      { classes, attributes: names, events: { namespace }, data },
      tavrinIsOnMobile,
      tavrinUiScrollpaneInit,
      utils,
    ) => ({
      restrict: 'EA',
      link(scope: angular.IScope, element: JQLite, attributes: angular.IAttributes) {
        const is = (name: string) => isAttributeTruthy(attributes, name);
        const evaluate = (name: string, locals?: object) => scope.$eval(attributes[name], locals);
        const identifier = `tavrin-inline-edit-${scope.$id}`;
        const isMultiline = isSwitchedOn(attributes.multiline);
        const startParameters = {
          selectText: { type: 'boolean', default: is('selectTextInitially') },
          caretPosition: { type: ['number', 'undefined'] },
        } as const;
        const findContainer = () => element.closest(`[${names.container}]`);

        /** The current edit. It exists from its start until its result has been handled. */
        let edit: Edit | undefined;
        let keepOpen = false;

        const readValue = ({ trim = true } = {}) =>
          edit?.input ? utils.getPlainTextValueOfContentEditableElement({ element: edit.input, trim }) : '';
        const isChanged = () => edit?.text?.isChanged() ?? readValue() !== edit?.oldValue;
        const hasKeys = (event?: JQuery.TriggeredEvent) =>
          Boolean(edit) && TavrinGlobalEventService.hasKeyListenerAccess(identifier, event);

        function letGo({ release }: Edit) {
          for (const end of release.splice(0)) end();
        }

        function askBeforeLeaving(): () => void {
          const name = `beforeunload.${identifier}`;
          page().on(name, (event: { originalEvent: BeforeUnloadEvent; preventDefault(): void }) => {
            // texts with drafts ask themselves if a draft could not be stored
            if (!edit?.input || edit.text || edit.hasDraft || !isChanged()) return undefined;
            const text = $translate.instant('UNSAVED_CHANGES_CONFIRM_LEAVE');
            event.preventDefault();
            event.originalEvent.returnValue = text;
            return text;
          });
          return () => page().off(name);
        }

        /** Keeps all keys for this edit, and asks before its text is lost. */
        function hold({ release }: Edit) {
          TavrinGlobalEventService.requestExclusiveKeyListenerAccess(identifier, (event) =>
            attributes.acceptKeyEvent ? evaluate('acceptKeyEvent', { event }) : true,
          );
          release.push(() => TavrinGlobalEventService.releaseExclusiveKeyListenerAccess(identifier), askBeforeLeaving());
          // phones may close hidden pages without a warning, so end the edit when the page is hidden
          if (tavrinIsOnMobile) release.push(TavrinGlobalEventService.documentIsVisible$.onChange((isVisible) => isVisible || stop()));
        }

        /** Tells the owner the result. */
        function report(ending: Edit, newValue: string, oldValue: string): unknown {
          if (ending.hasReported) return undefined;
          ending.hasReported = true;
          return evaluate('onEditEnd', { newValue, oldValue, ...ending.circumstances });
        }

        function startText(starting: Edit, { key, stored$, isOneLine, reopen = () => start() }: InlineEditText): TextEdit {
          return $injector.get('TextEditing').start(scope, {
            key,
            isOneLine,
            stored$,
            // the code that saves the text reports its errors, and an error must not keep the editor open
            save: ({ text }, former) => $q((resolve) => resolve(report(starting, text, former.text))).catch(console.info),
            show({ text }) {
              if (!starting.input) return false;
              replaceText(utils, starting.input, text);
              starting.knownValue = readValue();
              return true;
            },
            reopen,
          });
        }

        /** Tells the owner that nothing had to be saved. */
        function reportStored(ending: Edit) {
          const { text = '' } = ending.text?.getText() ?? {};
          return report(ending, text, text);
        }

        /** Passes on what the user has typed. */
        function takeText(value = readValue()) {
          if (!edit?.text || value === edit.knownValue) return;
          edit.knownValue = value;
          edit.text.setText({ text: value });
        }

        /** Returns an empty string if the element shows its placeholder. */
        function readShownText() {
          const isPlaceholder = attributes.valueIsPlaceholder
            ? evaluate('valueIsPlaceholder')
            : element.hasClass('tavrin-displaystring-default');
          return isPlaceholder ? '' : element.text().trim();
        }

        function start(options: { selectText?: boolean; caretPosition?: number } = {}) {
          const { selectText, caretPosition } = TavrinSharedUtils.validateParameters(options, startParameters);
          if (edit) return;
          const starting: Edit = { oldValue: readShownText(), release: [] };
          edit = starting;

          hold(starting);
          const result: boolean | { value?: string; hasDraft?: boolean } | InlineEditText | undefined = evaluate('onEditStart');
          if (result && typeof result === 'object') {
            if ('stored$' in result) starting.text = startText(starting, result);
            else starting.hasDraft = result.hasDraft;
            starting.oldValue = starting.text?.getText().text ?? (result as { value?: string }).value ?? '';
          }
          if (!$rootScope.$$phase) $rootScope.$digest();

          const { oldValue } = starting;
          // the digest may have removed the element
          if (result === false || scope.$$destroyed) {
            letGo(starting);
            edit = undefined;
            evaluate('onEditEnd', { newValue: oldValue, oldValue });
            return;
          }
          open(starting);

          const { input } = starting as { input: JQLite };
          if (caretPosition !== undefined && Number.isFinite(caretPosition) && caretPosition < oldValue.length) {
            input[0].focus();
            utils.setCaretPositionInContentEditableElement(input, caretPosition);
          } else {
            utils.placeCaretAtEndOfContentEditableElement(input);
            if (isMultiline) input[0].scrollIntoView({ block: 'nearest' });
          }
          if (isMultiline) showCaret(input[0]);
          if (selectText) utils.selectTextOfContentEditableElement(input);
          findContainer().addClass(classes.inProgress);
          listen(input);
        }

        function open(starting: Edit) {
          const input = element.clone() as JQLite;
          input
            .removeAttr('id')
            .attr({ contenteditable: 'true', role: 'textbox', 'aria-multiline': String(isMultiline) })
            .css('text-overflow', 'clip')
            .removeClass('tavrin-displaystring-default')
            .addClass(classes.input)
            .text(starting.oldValue);
          if (!input.attr('aria-label')) input.attr('aria-label', attributes.title || element.text().trim());
          if (isMultiline) input.addClass(classes.multiline);
          element.after(input).hide();
          starting.input = input;
          starting.knownValue = readValue();

          if (!isMultiline || !isSwitchedOn(attributes.overflowScroll)) return;
          const paneScope = scope.$new(true);
          starting.release.push(() => paneScope.$destroy());
          const scrollOptions = '{ suppressScrollX: true, scrollYMarginOffset: 5 }';
          setTimeout(() => {
            if (edit === starting && !starting.isStopping) {
              tavrinUiScrollpaneInit({ scope: paneScope, element: input, attributes: { scrollOptions } });
            }
          });
        }

        function stop({ value, keyCode }: { value?: string; keyCode?: number } = {}) {
          if (!edit?.input || edit.isStopping || keepOpen) return;
          const stopping = edit;
          const { input, oldValue, text } = stopping as { input: JQLite } & Edit;
          const newValue = value ?? readValue();
          const caretPosition = utils.getCaretPositionInRawTextForElement({ element: input, rawText: newValue });
          takeText(value);
          stopping.isStopping = true;
          stopping.circumstances = { caretPosition, ...(keyCode !== undefined && { keyCode }) };
          letGo(stopping);
          // Saving takes a moment, and the next keys are no longer for this text.
          if (keyCode !== undefined) input[0].blur();

          const close = () => {
            edit = undefined;
            findContainer().removeClass(classes.inProgress);
            input.remove();
            element.show();
          };
          const continueEdit = () => {
            stopping.isStopping = false;
            hold(stopping);
            // a click elsewhere has moved the caret away
            if (input[0].contains(document.getSelection()?.anchorNode ?? null)) input[0].focus();
            else handle.focus();
          };
          const end = () => {
            if (!text) return report(stopping, newValue, oldValue);
            const isUnchanged = !text.isChanged();
            const ended = text.end();
            if (isUnchanged) return reportStored(stopping);
            return ended.then((hasEnded) => (hasEnded ? reportStored(stopping) : false));
          };
          // the code that saves the text reports its errors, and an error must not keep the editor open
          $q((resolve) => resolve(end())).then(
            (result) => (text && result === false && !scope.$$destroyed ? continueEdit() : close()),
            close,
          );
          scope.$applyAsync();
        }

        async function escapeText(text: TextEdit, keyCode: number) {
          const wasKeptOpen = keepOpen;
          // the question takes the focus
          keepOpen = true;
          const hasEnded = await text.escape();
          keepOpen = wasKeptOpen;
          if (hasEnded) stop({ keyCode });
          else handle.focus();
        }

        async function escape() {
          const keyCode = EventKeyCodes.ESC;
          const discard = () => {
            edit?.input?.text(edit.oldValue);
            stop({ keyCode });
          };
          if (!isChanged()) return stop({ keyCode });
          if (edit?.text) return escapeText(edit.text, keyCode);
          if (!is('confirmResetOnEscape')) return discard();

          const wasKeptOpen = keepOpen;
          keepOpen = true;
          const answer = await $injector.get('TavrinConfirmService').askToSave();
          keepOpen = wasKeptOpen;
          if (answer === 'save') stop({ keyCode });
          if (answer === 'discard') discard();
        }

        function isSubmit(event: JQuery.TriggeredEvent): boolean {
          if (event.keyCode !== EventKeyCodes.Enter) return false;
          if (attributes.submitOnEnter) return Boolean(evaluate('submitOnEnter', { event }));
          return tavrinIsOnMobile || !isMultiline || !event.shiftKey;
        }

        function paste(event: JQuery.TriggeredEvent) {
          const { clipboardData } = event.originalEvent as ClipboardEvent;
          if (!hasKeys(event) || !clipboardData || TavrinFileService.shouldPastedTextBeIgnored(clipboardData)) return;
          const text = clipboardData.getData('text/plain');
          if (!text) return;
          if (attributes.customPaste) evaluate('customPaste', { event });
          else {
            event.preventDefault();
            utils.insertTextAtCaretPosition(text);
          }
        }

        function listen(input: JQLite) {
          input
            .on('focusout', () => {
              // the window has lost the focus, but the text is still being edited
              if (tavrinIsOnMobile || document.activeElement !== input[0]) stop();
            })
            .on('keydown', (event: JQuery.TriggeredEvent) => {
              if (!hasKeys(event)) return;
              if (isSubmit(event)) {
                event.preventDefault();
                stop({ keyCode: EventKeyCodes.Enter });
              } else if (event.keyCode === EventKeyCodes.ESC) void escape();
            })
            .on('paste', paste)
            .on('input', () => {
              takeText();
              scope.$applyAsync(() => edit && evaluate('onEdit', { value: readValue() }));
            });
        }

        const handle: InlineEditHandle = {
          getValue: readValue,
          setValue: (value) => edit?.input?.text(value) ?? jQuery([]),
          getInputElement: () => (!edit?.isStopping && edit?.input) || null,
          hasKeyListenerAccess: hasKeys,
          start,
          end: stop,
          abort() {
            edit?.text?.discard();
            stop({ value: edit?.oldValue });
          },
          setKeepOpen(isKeptOpen) {
            keepOpen = isKeptOpen;
          },
          focus() {
            if (edit?.input) utils.placeCaretAtEndOfContentEditableElement(edit.input);
          },
        };
        element.data(data.api, handle);

        const startEvents: string = attributes.tavrinInlineEdit || 'click';
        if (startEvents !== 'none') {
          element.on(startEvents, (event) => {
            if (event.type === 'click' && TavrinGlobalEventService.didCursorMoveDuringLastClick()) return;
            if (is('ignoreClicksOnLinks') && event.target.closest?.('a')) return;
            // The browser may not have placed the text cursor, such as after a press on a selection or on something that can be dragged.
            const point = document.caretPositionFromPoint?.(event.clientX ?? 0, event.clientY ?? 0);
            if (point && element[0].contains(point.offsetNode)) document.getSelection()?.collapse(point.offsetNode, point.offset);
            const hasCaret = !tavrinIsOnMobile && element[0].contains(document.getSelection()?.anchorNode ?? null);
            start({ caretPosition: hasCaret ? utils.getCaretPositionInElement(element) : undefined });
          });
        }

        const container = findContainer();
        const startByTrigger = (event: JQuery.TriggeredEvent) => {
          const isOwn = jQuery(event.currentTarget).closest(`[${names.container}]`)[0] === container[0];
          if (isOwn && !TavrinGlobalEventService.didCursorMoveDuringLastClick()) start();
        };
        container.on(`click.${namespace}`, `[${names.trigger}]`, startByTrigger);

        onScopeEnd(scope, () => {
          stop();
          // the owner's dialog may have kept the edit open, but the keys must be released in any case
          if (edit) letGo(edit);
          element.data(data.api, null);
          container.off(`click.${namespace}`, startByTrigger);
        });
      },
    }),
  ),
);
