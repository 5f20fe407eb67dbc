import type { ReadOnlyObservableValue as Observable } from '../../binding/contracts';
import { ignoreCancel, isCancel } from '../../binding/ignoreCancel';
import { ObservableValue } from '../../binding/observableValue';
import { computed, onScopeEnd } from '../../binding/screen';
import type { Injector } from '../../framework/injectables';
import { jQuery } from '../../framework/jquery';
import { textTypes } from '../../shared/constants/texts';
import type { FileRecord, TextType } from '../../shared/records';
import type { WikiText } from './contracts';

type EditMode = 'read' | 'edit';

interface ShownPage {
  isEditing(): boolean;
  discard(): void;
}

/** Where a text is stored. */
interface Place {
  load(): WikiText | PromiseLike<WikiText>;
  save(changes: Partial<WikiText>): PromiseLike<unknown>;
}

interface Edit {
  place: Place;
  isDiscarded: boolean;
}

interface DocumentSource {
  keys: WikiKeys;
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
    ({ type }) => type === 'CLOSE' && shown?.discard(),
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
  const { stored$, canEdit$ } = source;
  const editMode$ = ObservableValue<EditMode>('read');
  const isEditing = () => editMode$.getValue() === 'edit';
  let pending: Partial<WikiText> = {};
  /** The text as it was when the edit began. */
  let former = stored$.getValue();
  let lastSaved: WikiText | undefined;
  const startEdit = (): Edit => ({ place: source.getPlace(), isDiscarded: false });
  let current = startEdit();
  const hasChanges = () => isEditing() && Object.keys(pending).length > 0;

  /**
   * Returns whether the user's text may replace the stored one. If another user has changed that, asks, and rejects if the user
   * cancels.
   */
  async function mayReplace(own: WikiText, before: WikiText): Promise<boolean> {
    const present = stored$.getValue();
    if ([before, own, lastSaved].some((known) => known?.text === present.text)) return true;
    const makeDialog = $injector.get('tavrinLazyLoad').makeDialog('tavrin.dialogs', 'ChangedTextDialog');
    return (await makeDialog({ own, present })).open({ mode: 'modal' });
  }

  async function saveOver(before: WikiText, changes: Partial<WikiText>, { place }: Edit) {
    const own = { ...before, ...changes };
    if (!(await mayReplace(own, before))) return;
    lastSaved = own;
    await place.save(changes);
  }

  /** Texts are added one after the other, since each change is based on the previous one. */
  let additions: Promise<unknown> = Promise.resolve();
  /** Adds images whose upload ends after the edit at the end of the stored text, because their position may no longer exist. */
  const addTextTo = (edited: Edit) => (markdown: string) => {
    async function append({ load, save }: Place) {
      const stored = await load();
      const text = await $injector.get('TextfieldControlService').appendMarkdown(stored, markdown);
      if (text !== stored.text) await save({ ...stored, text });
    }
    const isAtRest = (mode: EditMode) => mode === 'read';
    ObservableValue.when(editMode$, isAtRest, () => {
      if (!edited.isDiscarded) additions = additions.then(() => append(edited.place)).catch((error) => console.error(error));
    });
  };

  async function editFullScreen() {
    const before = stored$.getValue();
    const edited = startEdit();
    const addText = addTextTo(edited);
    const makeDialog = $injector.get('tavrinLazyLoad').makeDialog('tavrin.dialogs', 'RichTextEditorDialog');
    const { uploadFile } = source;
    const defaultTextType = source.getDefaultTextType();
    let written = before;
    for (;;) {
      const dialog = await makeDialog({ ...written, defaultTextType, title: source.getTitle(), uploadFile, addText });
      const result = await ignoreCancel(dialog.open({ mode: 'modal' }));
      edited.isDiscarded = !result;
      if (!result) return;
      written = { text: result.text, textType: result.textType };
      try {
        return await saveOver(before, written, edited);
      } catch (error) {
        // the store reports a failure; users who cancel the question continue to edit
        if (!isCancel(error)) return;
      }
    }
  }

  function edit() {
    if (isEditing() || !canEdit$.getValue()) return;
    if ($injector.get('tavrinIsOnMobilePhone')) return void editFullScreen();
    pending = {};
    former = stored$.getValue();
    current = startEdit();
    editMode$.setValue('edit');
  }

  /** Returns whether the page is now in read mode. */
  async function stopEditing({ discardChanges = false } = {}) {
    if (!isEditing()) return true;
    try {
      if (!discardChanges && hasChanges()) await saveOver(former, pending, current);
    } catch {
      // The store reports the failure, or the user has decided to continue. The text stays in the editor.
      return false;
    }
    current.isDiscarded = discardChanges;
    editMode$.setValue('read');
    return true;
  }

  let isAsking = false;
  async function askBeforeLeaving(leave: () => unknown) {
    isAsking = true;
    const shouldSave = await ignoreCancel($injector.get('TavrinConfirmService').confirmUnsavedChanges());
    const hasStopped = await stopEditing({ discardChanges: !shouldSave });
    isAsking = false;
    if (hasStopped) leave();
  }

  const namespace = `.wiki-document-${scope.$id}`;
  jQuery(window).on(`beforeunload${namespace}`, (event) => {
    if (hasChanges()) event.preventDefault();
  });

  onScopeEnd(
    scope,
    $injector.get('$rootScope').$on('$stateChangeStart', (event, toState, toParams) => {
      if (!isEditing()) return;
      event.preventDefault();
      if (!isAsking) void askBeforeLeaving(() => $injector.get('$state').go(toState.name ?? '', toParams));
    }),
    source.keys.follow({ isEditing, discard: () => void stopEditing({ discardChanges: true }) }),
    () => {
      jQuery(window).off(namespace);
      // The page closes without a question if another user archives the entry.
      void stopEditing();
    },
  );

  return {
    canEdit$,
    editMode$: editMode$.readOnly(),
    renderedHtml$: followRenderedHtml($injector, scope, stored$),
    isPlainText$: computed(scope, [stored$], ({ textType }) => textType === textTypes.PLAIN),
    edit,
    stopEditing,
    uploadFile: source.uploadFile,
    /** For the editor that opens now. */
    getRichTextApi: () => ({
      addText: addTextTo(current),
      getText: () => pending.text ?? former.text,
      getTextType: () => pending.textType ?? former.textType,
      setText(text: string) {
        // Include the text type in which it was written, because it may only be a default that is not stored.
        pending = { textType: former.textType, ...pending, text };
      },
      setTextType(textType: TextType) {
        pending = { ...pending, textType };
      },
    }),
    onBodyClicked(event: JQuery.TriggeredEvent) {
      const isSelecting = $injector.get('TavrinGlobalEventService').didCursorMoveDuringLastClick();
      if (!isSelecting && !event.isDefaultPrevented() && !(event.target as Element).closest('a')) edit();
    },
  };
}
