import { noop } from 'lodash-es';
import type { ReadOnlyObservableValue as Observable } from '../../binding/contracts';
import { inDigest } from '../../binding/digest';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { ObservableValue } from '../../binding/observableValue';
import { computed, onScopeEnd } from '../../binding/screen';
import { type CaretPlace, clickedPlace, isOnText } from '../../binding/texts/caretPlace';
import { selectOnFurtherClicks } from '../../binding/texts/furtherClicks';
import { getFocused } from '../../binding/utils/focus';
import { connectTextApi } from '../../binding/utils/textApi';
import type { LateText } from '../../controls/contracts';
import type { Injector } from '../../framework/injectables';
import { jQuery } from '../../framework/jquery';
import { textTypes } from '../../shared/constants/texts';
import type { FileRecord, TextType } from '../../shared/records';
import type { TextKey } from '../../shared/utils/texts/textPlace';
import type { TextEdit } from '../../ui/contracts';
import type { WikiText } from './contracts';

type EditMode = 'read' | 'edit';

interface ShownPage {
  isEditing(): boolean;
  escape(): void;
}

/** Where a text is stored. */
interface Place {
  load(): WikiText | PromiseLike<WikiText>;
  /** The text that it replaces is passed as well, so that changes of others are kept. */
  save(text: WikiText, former: WikiText): PromiseLike<unknown>;
}

interface Edit extends TextEdit {
  key: TextKey;
  place: Place;
  isDiscarded: boolean;
}

interface DocumentSource {
  keys: WikiKeys;
  /** Names the shown text, for its draft. Empty as long as there is no text. */
  key$: Observable<TextKey>;
  stored$: Observable<WikiText>;
  canEdit$: Observable<boolean>;
  getTitle(): string;
  getDefaultTextType(): TextType;
  /** Called when an edit starts. The text stays in the same place, even if another page is shown by then. */
  getPlace(): Place;
  uploadFile(parameters: { file: File }): PromiseLike<Partial<FileRecord> | undefined>;
}

export type WikiKeys = ReturnType<typeof holdWikiKeys>;

/** Created once for the view. A page that replaces an archived one must not take the keyboard away from an open dialog. */
export function holdWikiKeys($injector: Injector, scope: angular.IScope) {
  let shown: ShownPage | undefined;
  // This only prevents other shortcuts. Inputs and buttons still receive the keys.
  const keys = $injector.get('TavrinShortcutLogic')(
    'tavrin-wiki-view',
    () => 'modalScope',
    ({ key }) => !shown?.isEditing() && !['Delete', 'Escape', 'Enter'].includes(key ?? ''),
    ({ type }) => type === 'CLOSE' && shown?.escape(),
  );
  keys.requestExclusiveKeyAccess();
  const onKeyDown = (event: JQuery.TriggeredEvent) => keys.handleKey(event);
  jQuery(window).on('keydown', onKeyDown);
  onScopeEnd(scope, () => {
    jQuery(window).off('keydown', onKeyDown);
    keys.releaseExclusiveKeyAccess();
  });

  return {
    follow(page: ShownPage) {
      shown = page;
      return () => {
        if (shown === page) shown = undefined;
      };
    },
  };
}

function followRenderedHtml($injector: Injector, scope: angular.IScope, stored$: Observable<WikiText>) {
  const texts = $injector.get('TextfieldControlService');
  onScopeEnd(
    scope,
    stored$.stream(({ text, textType }) => textType === textTypes.MARKDOWN && void texts.loadMarkdown(text)),
  );
  const toHtml = ({ text, textType }: WikiText) => {
    if (textType === textTypes.MARKDOWN) return texts.convertRichText(text, textType, textTypes.HTML);
    return textType === textTypes.HTML ? text : $injector.get('replaceUrlsWithLinksFilter')(text);
  };
  return computed(scope, [stored$, texts.isMarkdownReady$], (stored) =>
    stored.text ? $injector.get('utils').sanitizeHTML(toHtml(stored)) : '',
  );
}

export type WikiDocument = ReturnType<typeof makeWikiDocument>;

/** Shows a text as HTML, and lets the user edit it in place. Used for the page of an entry and for the landing page. */
export function makeWikiDocument($injector: Injector, scope: angular.IScope, source: DocumentSource) {
  const { key$, stored$, canEdit$ } = source;
  const TextEditing = $injector.get('TextEditing');
  const editMode$ = ObservableValue<EditMode>('read');
  const isEditing = () => editMode$.getValue() === 'edit';
  let current: Edit | undefined;
  const { textApi, showMerged } = connectTextApi({
    getText: () => current?.getText() ?? stored$.getValue(),
    setText: (change) => current?.setText(change),
    getEdit: () => current,
  });
  let clicked: CaretPlace | undefined;

  function startEdit(show: (text: WikiText) => void): Edit {
    const place = source.getPlace();
    const key = key$.getValue();
    let last = stored$.getValue();
    const edit = TextEditing.start(scope, {
      key,
      // another page may be shown before the edit ends
      stored$: computed(scope, [stored$], (stored) => {
        if (key$.getValue() === key) last = stored;
        return last;
      }),
      show,
      save(text, former) {
        edited.isDiscarded = false;
        return place.save(text, former);
      },
    });
    const edited = { ...edit, key, clicked, place, isDiscarded: false };
    clicked = undefined;
    return edited;
  }

  /** Texts are added one after the other, since each change is based on the previous one. */
  let additions: Promise<unknown> = Promise.resolve();
  /** Adds images whose upload ends after the edit. */
  const addTextTo = (edited: Edit | undefined) => (late: LateText) => {
    async function add({ load, save }: Place) {
      const stored = await load();
      const text = await $injector.get('TextfieldControlService').addLateText(stored, late);
      if (text !== stored.text) await save({ ...stored, text }, stored);
    }
    const isAtRest = (mode: EditMode) => mode === 'read';
    ObservableValue.when(editMode$, isAtRest, () => {
      if (edited && !edited.isDiscarded) additions = additions.then(() => add(edited.place)).catch((error) => console.error(error));
    });
  };

  async function editFullScreen() {
    let edited: Edit | undefined;
    const makeDialog = $injector.get('tavrinLazyLoad').makeDialog('tavrin.dialogs', 'RichTextEditorDialog');
    const dialog = await makeDialog({
      title: source.getTitle(),
      defaultTextType: source.getDefaultTextType(),
      uploadFile: source.uploadFile,
      addText: (late: LateText) => addTextTo(edited)(late),
      startEdit(_scope, show) {
        edited = startEdit(show);
        return edited;
      },
      reopen(draft) {
        $injector.get('TextDrafts').set(edited!.key, draft);
        // the page continues with the draft when it is shown again
        if (isOpen && key$.getValue() === edited!.key) void editFullScreen();
      },
    });
    await ignoreCancel(dialog.open({ mode: 'modal' }));
  }

  function edit() {
    if (isEditing() || !canEdit$.getValue()) return;
    if ($injector.get('tavrinIsOnMobilePhone')) return void editFullScreen();
    current = startEdit(showMerged);
    editMode$.setValue('edit');
  }

  const findInput = () => document.querySelector<HTMLElement>('.tavrin-wiki-view__editor [contenteditable="true"]');

  let isOpen = true;
  /** Call this before the text is discarded, and the returned function afterwards. Ctrl+Z then opens the editor with the text again. */
  function keepForUndo({ key, getText, getFormer, isChanged }: Edit) {
    if (!isChanged()) return noop;
    const draft = { ...getText(), former: getFormer() };
    return () =>
      TextEditing.onUndo(() => {
        $injector.get('TextDrafts').set(key, draft);
        // the page continues with the draft when it is shown again
        if (isOpen && key$.getValue() === key) inDigest(scope, edit);
        else history.back();
      });
  }

  /** Returns whether the page is now in read mode. */
  async function stopEditing({ discardChanges = false } = {}) {
    if (!current || !isEditing()) return true;
    current.isDiscarded = discardChanges;
    if (discardChanges) current.discard();
    else {
      // the question gives the focus back to the text, and not to the button, so that the user can go on writing
      if (current.hasConflict()) findInput()?.focus();
      if (!(await current.end())) return false;
    }
    editMode$.setValue('read');
    return true;
  }

  async function discard() {
    const offerUndo = current ? keepForUndo(current) : noop;
    await stopEditing({ discardChanges: true });
    offerUndo();
  }

  let isAsking = false;
  /** Asks what to do with a changed text. Returns false if the user continues writing. */
  async function escape() {
    if (!current || isAsking) return false;
    isAsking = true;
    current.isDiscarded = true;
    const offerUndo = keepForUndo(current);
    const hasEnded = await current.escape();
    isAsking = false;
    if (hasEnded) editMode$.setValue('read');
    else current.isDiscarded = false;
    if (current.isDiscarded) offerUndo();
    return hasEnded;
  }

  /** Moves the focus from the text to the button that edits it again. The nearest element would be the first link below the text. */
  async function escapeByKey() {
    const isWriting = isEditing() && getFocused()?.closest('.tavrin-wiki-view__editor');
    const focusButton = () => document.querySelector<HTMLElement>('.tavrin-wiki-view__edit')?.focus();
    // the button appears with the next digest
    if ((await escape()) && isWriting) void $injector.get('$timeout')(focusButton, 0, false);
  }

  async function leave(go: () => unknown) {
    const link = getFocused();
    // the question gives the focus back to the text, so that the user can go on writing
    findInput()?.focus();
    if (!(await escape())) return;
    link?.focus();
    go();
  }

  const resumeDraft = () =>
    setTimeout(() => {
      if (key$.getValue() && canEdit$.getValue()) TextEditing.resume(key$.getValue(), stored$.getValue(), () => inDigest(scope, edit));
    });

  onScopeEnd(
    scope,
    key$.stream(resumeDraft),
    canEdit$.onChange(resumeDraft),
    $injector.get('$rootScope').$on('$stateChangeStart', (event, toState, toParams, _from, _fromParams, options) => {
      if (!isEditing()) return;
      // there is nothing to save, or the text can no longer be saved, and the page of the list has already offered it for copying
      if (!current?.isChanged() || options?.custom?.isListLost) return void stopEditing({ discardChanges: true });
      if (toState.name === 'logout' && !$injector.get('AuthenticationService').isAuthenticated()) {
        // the session has ended, and the user continues with the draft after the next sign-in
        current = undefined;
        return;
      }
      event.preventDefault();
      void leave(() => $injector.get('$state').go(toState.name ?? '', toParams));
    }),
    () => {
      isOpen = false;
    },
    source.keys.follow({ isEditing, escape: () => void escapeByKey() }),
    // The page closes without a question if another user archives the entry.
    () => void stopEditing(),
  );

  return {
    canEdit$,
    editMode$: editMode$.readOnly(),
    renderedHtml$: followRenderedHtml($injector, scope, stored$),
    isPlainText$: computed(scope, [stored$], ({ textType }) => textType === textTypes.PLAIN),
    edit,
    stopEditing,
    discard,
    uploadFile: source.uploadFile,
    /** For the editor that opens now. */
    getRichTextApi: () => ({ ...textApi, addText: addTextTo(current) }),
    onBodyClicked(event: JQuery.TriggeredEvent) {
      const isSelecting = $injector.get('TavrinGlobalEventService').didCursorMoveDuringLastClick();
      if (isSelecting || event.isDefaultPrevented() || (event.target as Element).closest('a')) return;
      const shown = (event.currentTarget as Element).querySelector('.tavrin-rich-text');
      const click = event.originalEvent as MouseEvent;
      clicked = shown ? clickedPlace(shown, click) : undefined;
      const wasOnText = isOnText(click);
      edit();
      if (isEditing()) selectOnFurtherClicks(wasOnText, findInput);
    },
  };
}
