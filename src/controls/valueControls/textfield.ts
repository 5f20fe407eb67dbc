import { kebabCase, once, pick } from 'lodash-es';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { isTextField } from '../../binding/utils/focus';
import { holdKeysDuring } from '../../binding/utils/typeAhead';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { reasonsToCloseDialog } from '../../shared/constants/dialogs';
import { textTypes } from '../../shared/constants/texts';
import type { FileRecord, ListEntry, TextType } from '../../shared/records';
import { getElementCategoryName } from '../../shared/utils/elementCategoryName';
import { entryValueKey, getEntryValue } from '../../shared/utils/entries/entryValue';
import type { RichTextParameters } from '../contracts';
import type { RichTextButtonApi } from '../richTextEditor/buttonApi';
import type { RichTextApi } from '../richTextEditor/richTextEditor';
import { type ControlLabel, controlDirective } from './valueControl';

/** Maximum height of a collapsed text, in pixels. */
const restrictedHeight = 400;
/** Distance in pixels above the control when it is scrolled into view. */
const spaceAbove = 35;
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

lazyModule('tavrin.controls.values').directive(
  'kelbroUiTextfield',
  inject(
    [
      '$q',
      '$timeout',
      'AuthenticationService',
      'connectValueControl',
      'ControlService',
      'replaceUrlsWithLinksFilter',
      'TavrinConfirmService',
      'TavrinFileUploadService',
      'tavrinIsOnMobile',
      'tavrinLazyLoad',
      'TavrinStore',
      'TextfieldControlService',
      'utils',
    ],
    (
      $q,
      $timeout,
      AuthenticationService,
      connectValueControl,
      ControlService,
      replaceUrlsWithLinks,
      TavrinConfirmService,
      TavrinFileUploadService,
      tavrinIsOnMobile,
      tavrinLazyLoad,
      TavrinStore,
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

        // the text being edited
        const listEntryEdit$ = ObservableValue<ListEntry | null>(null);
        const listEntryBeforeEdit$ = ObservableValue<ListEntry | null>(null);
        const buttonApi$ = ObservableValue<RichTextButtonApi | null>(null);
        const keyOf = (suffix: 'text' | 'textType') => entryValueKey(listElement$.getValue(), suffix);
        const getEdited = <Part extends 'text' | 'textType'>(part: Part) =>
          getEntryValue(listEntryEdit$.getValue(), listElement$.getValue(), part);
        const setEdited = (suffix: 'text' | 'textType') => (value: unknown) =>
          listEntryEdit$.setValue({ ...listEntryEdit$.getValue()!, [keyOf(suffix)]: value });
        const takeStoredEntry = () => {
          const entry = TavrinStore.withOwnChanges(listEntry$.getValue());
          listEntryEdit$.setValue(entry);
          listEntryBeforeEdit$.setValue(entry);
        };
        const isDirty = () => {
          const [before, edited] = [listEntryBeforeEdit$.getValue(), listEntryEdit$.getValue()];
          return Boolean(before && edited && ControlService.isControlDirty(listElement$.getValue(), before, edited));
        };

        let isDiscarded = false;
        /** Texts are added one after the other, since each change is based on the previous one. */
        let additions = Promise.resolve();
        /** Adds the Markdown at the end of the stored text, because the position at which it was pasted may no longer exist. */
        async function append(markdown: string) {
          const { listId, uuid } = listEntry$.getValue();
          const model = TavrinStore.entry({ listId, uuid });
          const entry = await model.load();
          const text = getEntryValue(entry, listElement$.getValue(), 'text') ?? '';
          const type = getEntryValue(entry, listElement$.getValue(), 'textType') ?? textTypes.PLAIN;
          const longer = await TextfieldControlService.appendMarkdown({ text, textType: type }, markdown);
          if (longer !== text) await TavrinStore.dispatch(model.update({ [keyOf('text')]: longer, [keyOf('textType')]: type }));
        }
        function addText(markdown: string) {
          const isAtRest = (mode: string) => mode === ControlModi.READ;
          ObservableValue.when(control.controlMode$, isAtRest, () => {
            if (!isDiscarded) additions = additions.then(() => append(markdown)).catch((error) => console.error(error));
          });
        }

        const richTextApi: RichTextApi = {
          addText,
          getText: () => getEdited('text') ?? '',
          setText: setEdited('text'),
          getTextType: () => getEdited('textType') ?? textTypes.PLAIN,
          setTextType: setEdited('textType'),
        };

        function update(): angular.IPromise<unknown> {
          const edited = listEntryEdit$.getValue();
          if (!edited || !isDirty()) return $q.resolve(edited);
          const { listId, uuid } = edited;
          const values = pick(edited, ControlService.getKeysToStore(listElement$.getValue()));
          return TavrinStore.dispatch(TavrinStore.entry({ listId, uuid }).update(values));
        }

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

        const isEditorReady$ = ObservableValue(false);
        /** Resolves to true when the editor has loaded and has the focus, or to false if it will not get the focus. */
        const loadEditor = () =>
          new Promise<boolean>((resolve) => {
            const ended = new AbortController();
            const finish = (hasFocus: boolean) => {
              ended.abort();
              resolve(hasFocus);
            };
            const { signal } = ended;
            const onFocus = ({ target }: FocusEvent) => isTextField(target as Element) && finish(element[0].contains(target as Element));
            document.addEventListener('focusin', onFocus, { signal });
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
        ObservableValue.when(control.canEdit$, prefetchEditor);
        control.controlMode$.onChange((mode) => {
          if (mode === ControlModi.EDIT) {
            isDiscarded = false;
            takeStoredEntry();
            // the info may have been dismissed for another text
            readInfo();
            if (isEditorReady$.getValue()) return;
            holdKeysDuring(loadEditor, () => control.controlMode$.setValue(ControlModi.READ));
          }
          if (mode === ControlModi.READ && isPreviewLarge$.getValue() && !tavrinIsOnMobile) scrollToTop({ onlyWhenAbove: true });
        });

        const isTextfieldInfoDismissed$ = ObservableValue(false);
        const readInfo = () => isTextfieldInfoDismissed$.setValue(Boolean(AuthenticationService.getUserSettings().textfieldInfoDismissed));
        const openEditorDialog = tavrinLazyLoad.makeDialog('tavrin.dialogs', 'RichTextEditorDialog');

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
          listEntryEdit$,
          listEntryBeforeEdit$,
          richTextApi,
          isEditorReady$: isEditorReady$ as ReadOnlyObservableValue<boolean>,
          setButtonApi: (api: RichTextButtonApi) => buttonApi$.setValue(api),
          uploadFile,
          userIsLoggedIn: AuthenticationService.isRegistered(),
          isOnMobile: tavrinIsOnMobile,
          isTextfieldInfoDismissed$,
          dismissTextfieldHelp() {
            isTextfieldInfoDismissed$.setValue(true);
            AuthenticationService.updateUserSettings({ textfieldInfoDismissed: true });
          },
          togglePreview() {
            if (showMore$.getValue()) scrollToTop();
            showMore$.setValue(!showMore$.getValue());
          },

          focusMe: () => buttonApi$.getValue()?.focus(true),
          update,
          reset() {
            isDiscarded = !isDirty();
            if (isDiscarded) return $q.resolve();
            return TavrinConfirmService.confirmUnsavedChanges().then(
              () => {},
              (reason) => {
                // if the user closes the question without an answer, the text is kept
                if (reason === reasonsToCloseDialog.escKeyPress) return;
                isDiscarded = true;
                takeStoredEntry();
              },
            );
          },

          async openFullscreen(event?: Event) {
            // the data of the last edit may be outdated
            if (control.controlMode$.getValue() !== ControlModi.EDIT) takeStoredEntry();
            const { name, businessData } = listElement$.getValue();
            const typed = { text: richTextApi.getText(), textType: richTextApi.getTextType() };
            const parameters: RichTextParameters = {
              ...typed,
              title: name,
              defaultTextType: (businessData as { textType?: TextType }).textType ?? textTypes.PLAIN,
              uploadFile,
              addText,
            };
            isDiscarded = false;
            // prevents the entry details from starting an edit
            event?.preventDefault();
            // the dialog continues with the typed text
            takeStoredEntry();
            $timeout(() => control.$emit('tavrin-entry-arrow-navigation-set-selected-to-read'));
            const result = await openEditorDialog(parameters).then(
              (dialog) => dialog.open().catch(() => null),
              // the loader has reported the failure; save the typed text, as at the end of any edit
              () => typed,
            );
            if (!result) return;
            richTextApi.setText(result.text);
            richTextApi.setTextType(result.textType);
            await update();
          },
        });
      }),
  ),
);
