/*
 * Registers the directive for a rich text editor whose text can be plain text, HTML or Markdown.
 * The controller keeps the text, the selected type and the API of the open editor in observables,
 * and subscriptions pass their changes on to the host's textApi and setButtonApi. Merged texts
 * take the opposite way, from the host's onMerged through the open editor into the same
 * observables. The API for plain text is built here, while other editors hand theirs over through
 * initializedButtonApi. Switching the type converts the text first and changes the type last,
 * because the plain editor copies the text at that moment.
 */
import { noop } from 'lodash-es';
import type { ReadOnlyObservableValue, Unsubscribe } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { type CaretPlace, rangeAt, readPlace } from '../../binding/texts/caretPlace';
import { replaceText } from '../../binding/texts/replaceText';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { textTypes } from '../../shared/constants/texts';
import type { TextType } from '../../shared/records';
import { findTextChanges } from '../../shared/utils/texts/textChanges';
import { validateParameters } from '../../shared/utils/validateParameters';
import type { LateText, TextValue } from '../contracts';
import type { RichTextButtonApi, UploadFile } from './buttonApi';
import { buttonsOf } from './buttons';
// registers the conversion to Markdown for TextfieldControlService
import '../htmlToMarkdown.dialogs';

/** The host stores the text. The editor passes on every change immediately. */
export interface RichTextApi {
  /**
   * Read only while the editor is created. Later changes on the host's side reach the editor
   * through onMerged.
   */
  getText(): string;
  setText(text: string): void;
  getTextType(): TextType;
  /**
   * When a switch of type also changes the text, setText receives the converted text before this
   * is called with the new type.
   */
  setTextType(type: TextType): void;
  /** The text before the user's changes, and where the user has clicked to start the edit. */
  getStart?(): { former?: TextValue; clicked?: CaretPlace };
  addText?(late: LateText): void;
  /** Calls back with texts that the open editor has to show, because they contain the changes of others. */
  onMerged?(show: (text: TextValue) => void): Unsubscribe;
}

interface Bindings {
  textApi: RichTextApi;
  setButtonApi?: (locals: { api: RichTextButtonApi | null }) => void;
  /**
   * Counts as true if the attribute is missing. With false, the footer is still there for HTML and
   * Markdown, but not for plain text.
   */
  allowSwitchingTextType?: boolean;
  uploadFile?: UploadFile;
  showButtons$?: ReadOnlyObservableValue<boolean>;
  autofocus?: boolean;
  placeholder$?: ReadOnlyObservableValue<string>;
}

/**
 * The selected type is held as one of these objects, so code that sets it looks the entry up here
 * instead of building a new one.
 */
const options = (['PLAIN', 'HTML', 'MARKDOWN'] as const).map((name) => ({
  type: textTypes[name] as TextType,
  translateId: `RICH_TEXT_EDITOR.EDITOR_TYPES.${name}`,
}));
type TextTypeOption = (typeof options)[number];

/** Returns where the edit starts: where the user has clicked, or has written last in a draft. */
function findStart({ getText, getStart }: RichTextApi): CaretPlace | undefined {
  // Without a former text, the current text is compared with itself, which leaves the clicked
  // place as the start.
  const text = getText();
  const { former = { text }, clicked } = getStart?.() ?? {};
  const last = findTextChanges(former.text, text).at(-1);
  if (!last) return clicked;
  // Each tag becomes as many blanks as it has characters, so offsets in the text stay valid:
  // "<b>Hi</b>" turns into three blanks, "Hi" and four blanks.
  const withoutTags = text.replace(/<[^<>]*>/g, (tag) => ' '.repeat(tag.length));
  // Nothing differs after the last change, so its end has the same distance from the end in both
  // texts. If "Hello world" (11) became "Hello big world" (15) and the change ends at 6 in the
  // former text, the place is 15 - (11 - 6) = 10, just before "world".
  return readPlace(withoutTags, text.length - (former.text.length - last.to));
}

const aFunction = { type: 'function' } as const;

/** Edits a text with the editor for its type. */
lazyModule('tavrin.controls.richTextEditor').directive(
  'richTextEditor',
  inject(
    [
      '$translate',
      'ShortcutService',
      'tavgularComponentBindings',
      'TavrinConfirmService',
      'TavrinGlobalEventService',
      'tavrinIsOnMobile',
      'tavrinLazyLoad',
      'TextfieldControlService',
      'openMarkdownHelp',
      'utils',
    ],
    (
      $translate,
      ShortcutService,
      tavgularComponentBindings,
      TavrinConfirmService,
      TavrinGlobalEventService,
      tavrinIsOnMobile,
      tavrinLazyLoad,
      TextfieldControlService,
      openMarkdownHelp,
      utils,
    ): angular.IDirective => ({
      restrict: 'E',
      scope: {},
      templateUrl: TextfieldControlService.templateUrls.RICH_TEXT_EDITOR,
      controller: inject(['$scope', '$element', '$attrs'], (scope, element, attributes) => {
        const bindings = tavgularComponentBindings<Bindings>(scope, attributes, {
          textApi: '*',
          setButtonApi: '?&',
          allowSwitchingTextType: '?*',
          uploadFile: '?&',
          showButtons$: '?$',
          autofocus: '?!*',
          placeholder$: '?$',
        });
        const { textApi, allowSwitchingTextType = true } = bindings;
        // The host passes this object through a template attribute, where TypeScript doesn't check
        // its shape.
        validateParameters(textApi, {
          getText: aFunction,
          setText: aFunction,
          getTextType: aFunction,
          setTextType: aFunction,
          getStart: { type: ['function', 'undefined'] },
          addText: { type: ['function', 'undefined'] },
          onMerged: { type: ['function', 'undefined'] },
        });

        // Undefined if the host's type is not among the options. Then switchTextType returns
        // without doing anything.
        const selectedTextType$ = ObservableValue<TextTypeOption | undefined>(options.find(({ type }) => type === textApi.getTextType()));
        const text$ = ObservableValue(textApi.getText());
        const buttonApi$ = ObservableValue<RichTextButtonApi | null>(null);
        const hasFocus$ = ObservableValue(false);
        const isSourceShown$ = ObservableValue(false);
        const placeholder$: ReadOnlyObservableValue<string> =
          bindings.placeholder$ ?? ObservableValue($translate.instant('RICH_TEXT_EDITOR.INPUT_PLACEHOLDER'));

        const toolbarHeight$ = ObservableValue(0);
        // Publishes the height as a CSS variable on the nearest surrounding scroll pane. Without
        // such a pane, nothing happens.
        toolbarHeight$.onChange((height) => {
          element[0].closest<HTMLElement>('[tavrin-ui-scrollpane]')?.style.setProperty('--toolbar-height', `${height}px`);
        });

        // The scope's id makes the name unique, so that one editor doesn't release the key access
        // of another one on the same page.
        const keyListener = `rich-text-dialog--${scope.$id}`;
        const release = () => void TavrinGlobalEventService.releaseExclusiveKeyListenerAccess(keyListener);
        const subscriptions = [
          text$.onChange((text) => textApi.setText(text)),
          selectedTextType$.onChange((option) => option && textApi.setTextType(option.type)),
          buttonApi$.onChange((api) => bindings.setButtonApi?.({ api })),
          // undo and redo apply to the text while it has the focus, not to the last change of data
          hasFocus$.onChange((hasFocus) => {
            if (!hasFocus) release();
            else {
              TavrinGlobalEventService.requestExclusiveKeyListenerAccess(
                keyListener,
                (event) => ShortcutService.isUndo(event) || ShortcutService.isRedo(event),
              );
            }
          }),
        ];
        // The array is read when the scope ends, so subscriptions pushed to it further down are
        // removed too. The release covers an editor that is removed while it still has the focus.
        onScopeEnd(scope, () => {
          for (const unsubscribe of subscriptions) unsubscribe();
          release();
        });

        // For the same type, the open editor shows the text first. The plain editor thereby writes
        // a trimmed text to text$, and setting text$ afterwards restores the exact merged text.
        // For another type, text$ has to be set before the type, because the plain editor takes
        // its content from text$ when it is selected.
        const showMerged = ({ text, textType }: TextValue) => {
          const isOtherType = textType !== selectedTextType$.getValue()?.type;
          if (!isOtherType) buttonApi$.getValue()?.showMerged?.(text);
          text$.setValue(text);
          // this replaces the editor
          if (isOtherType) selectedTextType$.setValue(options.find(({ type }) => type === textType));
        };
        onScopeEnd(scope, textApi.onMerged?.(showMerged) ?? noop);

        async function switchTextType(option?: TextTypeOption | null) {
          const selected = selectedTextType$.getValue();
          if (!option || !selected || option.type === selected.type) return;
          // Only formatted text needs a confirmation. Plain or empty text is converted without
          // asking.
          if (selected.type !== textTypes.PLAIN && text$.getValue()) {
            const isConfirmed = await TavrinConfirmService.confirmAsBoolean({
              title: $translate.instant('RICH_TEXT_EDITOR.CONFIRM_MODE_SWITCH.TITLE'),
              text: $translate.instant('RICH_TEXT_EDITOR.CONFIRM_MODE_SWITCH.INSTRUCTIONS', {
                fromMode: $translate.instant(selected.translateId),
                toMode: $translate.instant(option.translateId),
              }),
              okButtonClass: 'tavrin-button-danger',
              okButtonText: $translate.instant('RICH_TEXT_EDITOR.CONFIRM_MODE_SWITCH.CONFIRM_BUTTON'),
            });
            if (!isConfirmed) return;
          }
          if (selected.type === textTypes.MARKDOWN) {
            // without the Markdown renderer, the text would be converted as plain text
            await TextfieldControlService.loadMarkdown(text$.getValue());
            if (!TextfieldControlService.isMarkdownReady$.getValue()) return;
          }
          // Reads the text again after the waiting above, so that it converts the current text and
          // not the one from the start of the switch.
          const converted = TextfieldControlService.convertRichText(text$.getValue(), selected.type, option.type);
          // HTML is inserted into the page, so sanitize it here; the other types are made safe when they are rendered
          text$.setValue(option.type === textTypes.HTML ? utils.sanitizeHTML(converted) : converted);
          isSourceShown$.setValue(false);
          // the previous editor is removed without a blur event
          hasFocus$.setValue(false);
          // Has to come after text$ is set: selecting plain text copies text$ into plainText$,
          // which would otherwise get the unconverted text.
          selectedTextType$.setValue(option);
        }

        const findPlainInput = () => element.find('.tavrin-ui-dynamic-input');
        // Determined once, from the text as it was when the editor was created.
        const start = findStart(textApi);
        // Separate from text$, so that trimming doesn't change the input while the user types:
        // after "Hi " the input keeps its blank, while text$ and the host get "Hi".
        const plainText$ = ObservableValue(text$.getValue());
        subscriptions.push(
          // browsers add a line break at the end of every text
          plainText$.onChange((text) => text$.setValue((text ?? '').trimEnd())),
          selectedTextType$.onChange((option) => {
            if (option?.type !== textTypes.PLAIN) return;
            // plainText$ isn't updated while another editor is open, so it has to catch up here.
            plainText$.setValue(text$.getValue());
            initializePlainButtonApi();
          }),
        );
        const autofocus = bindings.autofocus ?? true;
        function initializePlainButtonApi() {
          let hasStarted = false;
          const api: RichTextButtonApi = {
            focus(moveCaretToEnd) {
              findPlainInput().trigger('focus');
              if (moveCaretToEnd) utils.placeCaretAtEndOfContentEditableElement(findPlainInput());
              // The first focus goes to the start of the edit, even if the caret was just moved to
              // the end. Later calls leave the caret where it is or at the end.
              if (hasStarted || !start) return;
              hasStarted = true;
              const { startContainer, startOffset } = rangeAt(findPlainInput()[0], start);
              document.getSelection()?.collapse(startContainer, startOffset);
            },
            isFocused: () => findPlainInput().is(':focus'),
            // The new content also passes through the subscription of plainText$, which trims it
            // for text$.
            showMerged: (text) => plainText$.setValue(replaceText(utils, findPlainInput(), text)),
          };
          buttonApi$.setValue(api);
          // the template is linked, but not inserted into the page yet
          if (autofocus) setTimeout(api.focus);
        }
        // The subscription above only reacts to later changes, so an editor that opens with plain
        // text needs this call. It must stay below the declarations of start and autofocus, which
        // the function uses, and below the subscription that reports the API to the host.
        if (selectedTextType$.getValue()?.type === textTypes.PLAIN) initializePlainButtonApi();

        const delegateFocus = () => buttonApi$.getValue()?.focus(true);
        /** Clicking on the free space around the text keeps or sets its focus. */
        function keepFocus(event: JQuery.TriggeredEvent) {
          const target = event.target as Element;
          // Clicks on the text itself, on a source field or on a button keep their normal effect.
          if (target.closest('[contenteditable="true"], textarea, button')) return;
          event.preventDefault();
          // Elsewhere, such as in a gap between buttons, the click doesn't set the focus.
          if (target.closest('.tavrin-rich-text-editor__text') || target === event.currentTarget) delegateFocus();
        }

        // The textApi exposed here is not the host's. It reads and writes text$, so changes by the
        // inner editors reach the host through the subscription.
        expose(scope, {
          textTypes,
          textTypeOptions: options,
          selectedTextType$,
          text$,
          plainText$,
          textApi: { getText: text$.getValue, setText: text$.setValue },
          buttonApi$,
          hasFocus$,
          toolbarHeight$,
          isSourceShown$,
          placeholder$,
          showButtons$: bindings.showButtons$ ?? ObservableValue(false),
          buttonGroups$: computed(scope, [buttonApi$], buttonsOf),
          press: (member: 'bold', event: Event) => buttonApi$.getValue()?.[member]?.(event),
          allowSwitchingTextType,
          hasFooter$: computed(scope, [selectedTextType$], (option) => allowSwitchingTextType || option?.type !== textTypes.PLAIN),
          autofocus,
          start,
          uploadFile: (file: File) => bindings.uploadFile?.({ file }),
          addLateText: (late: LateText) => textApi.addText?.(late),
          isOnMobile: tavrinIsOnMobile,
          switchTextType,
          // Builds the dialog on each call, so it opens with the type selected at that time.
          getTextTypeDialog: () =>
            tavrinLazyLoad.makeDialog(
              'tavrin.dialogs',
              'TavrinUiSelectDialog',
            )({
              options,
              key: 'type',
              displayKey: 'translateId',
              translateOptions: true,
              titleTranslateId: 'RICH_TEXT_EDITOR.TEXT_TYPE',
              initialOption: selectedTextType$.getValue(),
            }),
          // The title names the view that a click leads to, not the current one.
          getSourceModeTitle: (isShown: boolean) =>
            $translate.instant(isShown ? 'RICH_TEXT_EDITOR.BUTTON_BAR.VIEW_RICH_TEXT' : 'RICH_TEXT_EDITOR.BUTTON_BAR.VIEW_SOURCECODE'),
          toggleSourceMode() {
            // Read before source is called, so the result is the opposite of the state before the
            // click, even if that call changes it.
            const wasHidden = !isSourceShown$.getValue();
            buttonApi$.getValue()?.source?.();
            isSourceShown$.setValue(wasHidden);
          },
          openMarkdownHelp,
          initializedButtonApi: (api: RichTextButtonApi) => buttonApi$.setValue(api),
          initializePlainButtonApi,
          delegateFocus,
          keepFocus,
        });
      }),
    }),
  ),
);
