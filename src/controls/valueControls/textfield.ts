import { kebabCase, noop, once } from 'lodash-es';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { holdKeysForDialog, onMessage } from '../../binding/keys/dialogKeys';
import { holdKeysDuring, takeHeldText } from '../../binding/keys/typeAhead';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { type CaretPlace, clickedPlace, isOnText } from '../../binding/texts/caretPlace';
import { selectOnFurtherClicks } from '../../binding/texts/furtherClicks';
import { isTextField } from '../../binding/utils/focus';
import { connectTextApi } from '../../binding/utils/textApi';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { textTypes } from '../../shared/constants/texts';
import type { FileRecord, TextType } from '../../shared/records';
import { getElementCategoryName } from '../../shared/utils/elementCategoryName';
import { entryTextPlace, entryValueKey, getEntryValue } from '../../shared/utils/entries/entryValue';
import type { TextEdit, TextValue } from '../../ui/contracts';
import type { LateText } from '../contracts';
import type { RichTextButtonApi } from '../richTextEditor/buttonApi';
import type { RichTextApi } from '../richTextEditor/richTextEditor';
import { type ControlLabel, controlDirective } from './valueControl';

/** Maximum height of a collapsed text, in pixels. */
const restrictedHeight = 400;
/** Distance in pixels above the control when it is scrolled into view. */
const spaceAbove = 35;
/** Maximum number of frames until the text replaces its editor. */
const longestRedraw = 30;
/** Maximum time to wait for the focus once the editor has loaded. After that, key presses are no longer held back. */
const longestWaitForFocus = 1500;

/** Loads the editor while the user is still reading, so that it is ready for typing right after the first click. */
const prefetchEditor = once(() =>
  // Safari does not support `requestIdleCallback`
  (window.requestIdleCallback ?? setTimeout)(() => {
    // a failure is reported when the editor is actually needed
    import('virtual:tavrin:folder:/src/controls/richTextEditor').catch(() => {});
  }),
);

/** Adds words to the last line, where the caret is when the editor opens. */
function addWords({ text, textType }: TextValue, words: string): string {
  if (textType !== textTypes.HTML) return text + words;
  // the content of a template is not rendered, and loads nothing
  const template = document.createElement('template');
  template.innerHTML = text;
  const texts = document.createTreeWalker(template.content, NodeFilter.SHOW_TEXT);
  let last: Text | undefined;
  while (texts.nextNode()) if ((texts.currentNode as Text).data.trim()) last = texts.currentNode as Text;
  const added = words.split('\n').flatMap((line, index) => (index ? [document.createElement('br'), line] : [line]));
  if (last) last.after(...added);
  else template.content.append(...added);
  return template.innerHTML;
}

lazyModule('tavrin.controls.values').directive(
  'kelbroUiTextfield',
  inject(
    [
      '$timeout',
      'AuthenticationService',
      'connectValueControl',
      'replaceUrlsWithLinksFilter',
      'TavrinFileUploadService',
      'tavrinIsOnMobile',
      'tavrinLazyLoad',
      'TavrinStore',
      'TavrinUrlService',
      'TextDrafts',
      'TextEditing',
      'TextfieldControlService',
      'utils',
    ],
    (
      $timeout,
      AuthenticationService,
      connectValueControl,
      replaceUrlsWithLinks,
      TavrinFileUploadService,
      tavrinIsOnMobile,
      tavrinLazyLoad,
      TavrinStore,
      TavrinUrlService,
      TextDrafts,
      TextEditing,
      TextfieldControlService,
      utils,
    ) =>
      controlDirective('/lazy-modules/tavrin.controls.values/textfield', (place) => {
        const control = connectValueControl<ControlLabel>(
          place,
          {
            // Enter adds a line, but with Ctrl or Meta it ends the edit
            handlesEnter: ({ ctrlKey, metaKey }) => !ctrlKey && !metaKey,
            setToReadWhenKeyboardWillHideOnIOS: true,
          },
          { showElementName: '!*', showElementIcon: '!*' },
        );
        const { ControlModi, getStored, listElement$, listEntry$ } = control;
        const { element } = place;

        // the displayed text
        const displayText$ = computed(control, [listEntry$, listElement$, TextfieldControlService.isMarkdownReady$], (): string => {
          const text: string = getStored('text') ?? '';
          const type: TextType | null = getStored('textType');
          if (type === textTypes.MARKDOWN) return utils.sanitizeHTML(TextfieldControlService.convertRichText(text, type, textTypes.HTML));
          return utils.sanitizeHTML(type === textTypes.PLAIN ? replaceUrlsWithLinks(text) : text);
        });
        const heightOfRenderedText$ = ObservableValue(0);
        // the height is no longer measured after the text was removed
        const isPreviewLarge$ = computed(
          control,
          [heightOfRenderedText$, displayText$],
          (height, text) => Boolean(text) && height > restrictedHeight,
        );
        const showMore$ = ObservableValue(false);

        /** Scrolls to the start of the text, if it is outside the visible area. */
        function scrollToTop({ onlyWhenAbove = false } = {}) {
          const pane = element[0].closest('[tavrin-ui-scrollpane]');
          if (!pane) return;
          const distance = element[0].getBoundingClientRect().top - pane.getBoundingClientRect().top;
          if (onlyWhenAbove && distance >= 0) return;
          pane.scrollTop += distance - spaceAbove;
          control.$emit('tavrin-ui-scrollpane-update');
        }

        /** Keeps the same part of the text in the middle, because its editor has another height. */
        function keepPlace() {
          const pane = element[0].closest('[tavrin-ui-scrollpane]');
          if (!pane) return;
          const middle = pane.getBoundingClientRect().top + pane.clientHeight / 2;
          const editor = element[0].getBoundingClientRect();
          if (editor.top > middle || editor.bottom < middle) return;
          const part = (middle - editor.top) / editor.height;
          let frames = 0;
          function adjust() {
            const text = element[0].getBoundingClientRect();
            if (control.$$destroyed) return;
            // the editor may still be there
            if (text.height === editor.height) return void (++frames < longestRedraw && requestAnimationFrame(adjust));
            pane!.scrollTop += text.top + part * text.height - middle;
            control.$emit('tavrin-ui-scrollpane-update');
          }
          requestAnimationFrame(adjust);
        }

        const buttonApi$ = ObservableValue<RichTextButtonApi | null>(null);
        const keyOf = (suffix: 'text' | 'textType') => entryValueKey(listElement$.getValue(), suffix);
        const stored$ = computed(
          control,
          [listEntry$, listElement$],
          (): TextValue => ({ text: getStored('text') ?? '', textType: getStored('textType') ?? textTypes.PLAIN }),
        );
        const getDraftKey = () => entryTextPlace(listEntry$.getValue(), listElement$.getValue());
        /** The text in the open editor. */
        let edit: TextEdit | undefined;
        /** Shows the changes of others in the large window, while the text is edited there. */
        let showInDialog: typeof showMerged | undefined;

        const findInput = () => element[0].querySelector<HTMLElement>('[contenteditable="true"]');
        let clicked: CaretPlace | undefined;
        // the click replaces the shown text by the editor
        element[0].addEventListener(
          'click',
          (event) => {
            if (control.controlMode$.getValue() === ControlModi.EDIT) return;
            const shown = element[0].querySelector('.tavrin-control-textfield__preview');
            clicked = shown ? clickedPlace(shown, event) : undefined;
            const opensEditor = control.canEdit$.getValue() && !(event.target as Element).closest('a, button, [action]');
            if (opensEditor) selectOnFurtherClicks(isOnText(event), findInput);
          },
          { capture: true },
        );

        function startEdit(): TextEdit {
          const { listId, uuid } = listEntry$.getValue();
          const started = TextEditing.start(control, {
            key: getDraftKey(),
            stored$,
            show: (text) => edit === started && (showInDialog ?? showMerged)(text),
            save({ text, textType }, former) {
              isDiscarded = false;
              return TavrinStore.dispatch(
                TavrinStore.entry({ listId, uuid }).update({ [keyOf('text')]: text, [keyOf('textType')]: textType }),
                {
                  formerValues: { [keyOf('text')]: former.text, [keyOf('textType')]: former.textType },
                },
              );
            },
          });
          started.clicked = clicked;
          clicked = undefined;
          edit = started;
          return started;
        }

        let isDiscarded = false;
        /** Texts are added one after the other, since each change is based on the previous one. */
        let additions = Promise.resolve();
        async function add(late: LateText) {
          const { listId, uuid } = listEntry$.getValue();
          const model = TavrinStore.entry({ listId, uuid });
          const entry = await model.load();
          const text = getEntryValue(entry, listElement$.getValue(), 'text') ?? '';
          const type = getEntryValue(entry, listElement$.getValue(), 'textType') ?? textTypes.PLAIN;
          const longer = await TextfieldControlService.addLateText({ text, textType: type }, late);
          if (longer !== text) await TavrinStore.dispatch(model.update({ [keyOf('text')]: longer, [keyOf('textType')]: type }));
        }
        function addText(late: LateText) {
          const isAtRest = (mode: string) => mode === ControlModi.READ;
          ObservableValue.when(control.controlMode$, isAtRest, () => {
            if (!isDiscarded) additions = additions.then(() => add(late)).catch((error) => console.error(error));
          });
        }

        const { textApi, showMerged } = connectTextApi({
          getText: () => edit?.getText() ?? stored$.getValue(),
          setText: (change) => edit?.setText(change),
          getEdit: () => edit,
        });
        const richTextApi: RichTextApi = { ...textApi, addText };

        async function uploadFile({ file }: { file: File }): Promise<Partial<FileRecord>> {
          const { listId, uuid: entryUUID } = listEntry$.getValue();
          const elements = await TavrinStore.elements({ listId }).load();
          const ecMap = TavrinStore.getEcMap();
          const filesElement = elements.find((element) => getElementCategoryName(element, ecMap) === 'Files');
          if (!filesElement) throw TextfieldControlService.reportMissingFilesField();
          const [stored] = await TavrinFileUploadService.uploadFilesForEntry({
            listId: filesElement.listId,
            elementUUID: filesElement.uuid,
            entryUUID,
            files: [file],
            manualErrorHandling: false,
            showToast: true,
            returnUploadedFiles: true,
          });
          return stored;
        }

        /** Adds what was typed before the editor could receive it to the edited text. */
        function keepHeldText() {
          const words = takeHeldText();
          if (!edit || !words.trim()) return;
          const { textType } = edit.getText();
          const text = addWords(edit.getText(), words);
          edit.setText({ text });
          // the editor may have loaded without getting the focus
          (showInDialog ?? showMerged)({ text, textType });
        }

        /**
         * Holds back keys for the large window, which has to load first. If it fails to load, or the user clicks meanwhile, what was typed
         * until then is added to the text. Rejects if the user presses Escape instead.
         */
        function holdKeysForLargeWindow(signal: AbortSignal) {
          const closed = new Promise((resolve) => signal.addEventListener('abort', resolve));
          const escaped = new Promise<never>((_resolve, reject) =>
            holdKeysForDialog({ closed, hasField: true, onFailure: keepHeldText }, reject),
          );
          addEventListener('pointerdown', keepHeldText, { capture: true, signal });
          return escaped;
        }

        const isEditorReady$ = ObservableValue(false);
        let stopWaitingForEditor = noop;
        /** Resolves to true when the editor has loaded and has the focus, or to false if it will not get the focus. */
        const loadEditor = () =>
          new Promise<boolean>((resolve) => {
            const ended = new AbortController();
            const { signal } = ended;
            const finish = (hasFocus: boolean) => {
              if (signal.aborted) return;
              ended.abort();
              // Escape has already ended the edit, and discards the text
              if (!hasFocus && control.controlMode$.getValue() === ControlModi.EDIT) keepHeldText();
              resolve(hasFocus);
            };
            stopWaitingForEditor = () => finish(false);
            function onFocus({ target }: FocusEvent) {
              if (!isTextField(target as Element)) return;
              const isEditor = element[0].contains(target as Element);
              // the editor may have received the focus from elsewhere, before it has placed the caret
              if (isEditor) buttonApi$.getValue()?.focus();
              finish(isEditor);
            }
            document.addEventListener('focusin', onFocus, { signal });
            onMessage(signal, () => finish(false));
            const isOver = (mode: string) => mode !== ControlModi.EDIT;
            signal.addEventListener(
              'abort',
              ObservableValue.when(control.controlMode$, isOver, () => finish(false)),
            );
            onScopeEnd(control, () => finish(false));
            tavrinLazyLoad.load('tavrin.controls.richTextEditor').then(
              () => {
                isEditorReady$.setValue(true);
                setTimeout(finish, longestWaitForFocus, false);
              },
              // the loader has reported the failure
              () => finish(false),
            );
          });
        ObservableValue.when(control.canEdit$, () => {
          prefetchEditor();
          TextEditing.resume(getDraftKey(), stored$.getValue(), () =>
            control.$emit('tavrin-entry-arrow-navigation-set-control-to-edit', element),
          );
        });
        control.controlMode$.onChange((mode) => {
          if (mode === ControlModi.EDIT) {
            isDiscarded = false;
            startEdit();
            // the info may have been dismissed for another text
            readInfo();
            holdKeysDuring(loadEditor, () => control.controlMode$.setValue(ControlModi.READ));
          }
          // a folded text is much shorter than its editor, so the page would end up far below it
          const isFolded = !tavrinIsOnMobile || !showMore$.getValue();
          if (mode !== ControlModi.READ || !isPreviewLarge$.getValue()) return;
          if (isFolded) scrollToTop({ onlyWhenAbove: true });
          else keepPlace();
        });

        const isTextfieldInfoDismissed$ = ObservableValue(false);
        const readInfo = () => isTextfieldInfoDismissed$.setValue(Boolean(AuthenticationService.getUserSettings().textfieldInfoDismissed));
        const openEditorDialog = tavrinLazyLoad.makeDialog('tavrin.dialogs', 'RichTextEditorDialog');

        async function openFullscreen(event?: Event) {
          stopWaitingForEditor();
          const edited = control.controlMode$.getValue() === ControlModi.EDIT && edit ? edit : startEdit();
          const { name, businessData } = listElement$.getValue();
          isDiscarded = false;
          // prevents the entry details from starting an edit
          event?.preventDefault();
          // the dialog continues with the typed text
          showInDialog = noop;
          $timeout(() => control.$emit('tavrin-entry-arrow-navigation-set-selected-to-read'));
          const ended = new AbortController();
          try {
            const escaped = tavrinIsOnMobile ? [] : [holdKeysForLargeWindow(ended.signal)];
            const { listId, uuid } = listEntry$.getValue();
            const opening = openEditorDialog({
              title: name,
              about: { listId, entryUuid: uuid },
              defaultTextType: (businessData as { textType?: TextType }).textType ?? textTypes.PLAIN,
              uploadFile,
              addText,
              startEdit(_scope, show) {
                showInDialog = show;
                return edited;
              },
              reopen(draft) {
                TextDrafts.set(getDraftKey(), draft);
                // the details continue with the draft when they are opened again
                if (control.$$destroyed)
                  void TavrinUrlService.goToEntryState({ listShortId: control.list$.getValue().shortId, entryAllId: uuid });
                else void openFullscreen();
              },
            });
            const dialog = await Promise.race([opening, ...escaped]);
            await ignoreCancel(dialog.open());
          } catch {
            // The loader has reported the failure. Save the typed text, as at the end of any edit.
            await edited.end();
          }
          ended.abort();
          showInDialog = undefined;
        }

        expose(control, {
          restrictedHeight,
          displayText$,
          heightOfRenderedText$,
          isPreviewLarge$,
          showMore$,
          textfieldClassNames$: computed(
            control,
            [listEntry$, listElement$],
            () => `tavrin-control-textfield--${kebabCase(getStored('textType') ?? '')}`,
          ),
          richTextApi,
          isEditorReady$: isEditorReady$ as ReadOnlyObservableValue<boolean>,
          setButtonApi: (api: RichTextButtonApi) => buttonApi$.setValue(api),
          uploadFile,
          userIsLoggedIn: AuthenticationService.isRegistered(),
          isOnMobile: tavrinIsOnMobile,
          isTextfieldInfoDismissed$,
          dismissTextfieldHelp() {
            isTextfieldInfoDismissed$.setValue(true);
            void AuthenticationService.updateUserSettings({ textfieldInfoDismissed: true });
          },
          togglePreview() {
            if (showMore$.getValue()) scrollToTop();
            showMore$.setValue(!showMore$.getValue());
          },

          focusMe: () => buttonApi$.getValue()?.focus(),
          update() {
            stopWaitingForEditor();
            return Boolean(showInDialog) || edit?.end();
          },
          saveSoFar: () => edit?.saveSoFar(),
          async reset() {
            isDiscarded = true;
            const hasEnded = await edit?.escape();
            if (hasEnded === false) isDiscarded = false;
            return hasEnded;
          },
          openFullscreen,
        });
      }),
  ),
);
