import type { ObservableValue as Writable } from '../../../binding/contracts';
import { hasCommandKey, holdKeysDuring, whenComposed } from '../../../binding/keys/typeAhead';
import { onScopeEnd } from '../../../binding/screen';
import { offerLostTexts } from '../../../binding/texts/lostTexts';
import type { Injector } from '../../../framework/injectables';
import { jQuery } from '../../../framework/jquery';
import type { ListEntry, Uuid } from '../../../shared/records';
import { shorten } from '../../../shared/utils/text';
import { findTextChanges, moveCaret } from '../../../shared/utils/texts/textChanges';
import type { InlineEditHandle } from '../../../ui/contracts';
import type { Blocks } from './blocks';
import { makeBlockText, readForEditing } from './blockText';
import { type EditedText, makeEditedText } from './editedText';
import { names } from './names';
import type { Rows } from './rows';

/** The longest wait for the row of a new block. If the list is not available offline, the row appears after the server's response. */
const LONGEST_WAIT_FOR_ROW = 5000;

/** This module handles Enter, Escape and paste itself, so they are disabled in the inline editor. */
const editorMarkup = `<div tavrin-inline-edit="none" submit-on-enter="false" custom-paste="true" accept-key-event="acceptsKey(event)"
  on-edit-start="{ value: text, hasDraft: true }" on-edit-end="onEnd(newValue)"></div>`;

/** The block or page title that is being edited. There is only one at a time. */
export interface Edit extends EditedText {
  uuid: Uuid;
  isPage: boolean;
  /** Contains the editor. Key and paste events are caught here in the capture phase. */
  host: HTMLElement;
  /** Aborted when the edit ends. */
  signal: AbortSignal;
  /** Returns the current version of the entry. */
  getEntry(): ListEntry;
  isChanged(): boolean;
  /** Whether somebody else has changed the same line, so that saving asks the user. */
  hasConflict(): boolean;
  /** Shows a text that the caller saves itself. */
  setSavedText(text: string, caretPosition: number): void;
  /** Saves the typed text without ending the edit. */
  save(): Promise<void>;
  /** Saves the text and closes the editor. */
  end(): void;
  abort(): void;
  /** Ends the edit, and asks whether to save a changed block. Resolves to false if the user continues writing. */
  escape(): Promise<boolean>;
  /** Returns true while a dialog has the focus. */
  isKeptOpen(): boolean;
  keepOpenDuring<Result>(run: () => PromiseLike<Result>): Promise<Result>;
}

interface Options {
  $injector: Injector;
  scope: angular.IScope;
  element: HTMLElement;
  blocks: Blocks;
  rows: Rows;
  focusedListEntryUuid$: Writable<Uuid | null>;
  onStart(edit: Edit): void;
}

/** A block whose page was deleted during the edit. The editor of the replacement page continues the edit. */
let continuation: { uuid: Uuid; caret: number; finish(): void } | undefined;

export type InlineEdits = ReturnType<typeof makeInlineEdits>;

export const isSelectAllBlocks = (event: KeyboardEvent) => hasCommandKey(event) && event.shiftKey && event.key.toLowerCase() === 'a';

/** Creates a new editor for each edit, so that the next edit can start at the moment when the last one ends. */
export function makeInlineEdits({ $injector, scope, element, blocks, rows, focusedListEntryUuid$, onStart }: Options) {
  const entries = $injector.get('QuilloryEntriesService');
  const OutlineService = $injector.get('OutlineService');
  const $translate = $injector.get('$translate');
  const { mayEdit } = $injector.get('QuilloryCurrentNotebookService');
  const linkEditor = $injector.get('$compile')(editorMarkup);
  let current: Edit | undefined;

  function open(initialEntry: ListEntry, place: HTMLElement, caretPosition: number): Edit {
    const { uuid } = initialEntry;
    const isPage = entries.isListEntryAPage(initialEntry);
    const getEntry = () => entries.find(uuid) ?? initialEntry;
    const ending = new AbortController();
    const host = place.appendChild(document.createElement('div'));
    let isKeptOpen = false;
    /** The text and the caret when the edit ends. */
    let left: { typed: string; caret: number } | undefined;

    /** Shows a text with the changes of others. During a dialog the focus must stay there, and the texts are merged at the end. */
    function show(merged: string) {
      if (isKeptOpen) return false;
      const [shown, { start, end }] = [text.getText(), text.getSelection()];
      if (shown === merged) return true;
      const changes = findTextChanges(shown, merged);
      handle.setValue(merged);
      text.select(moveCaret(changes, start), moveCaret(changes, end));
      return true;
    }
    const reopen = () => startInlineEditForBlock(uuid);
    const baseScope = scope.$new(true);
    const blockText = makeBlockText({
      $injector,
      scope: baseScope,
      entry: initialEntry,
      show,
      reopen,
    });

    const editScope = Object.assign(baseScope, {
      text: blockText.getText(),
      acceptsKey: (event: JQuery.TriggeredEvent) => !isSelectAllBlocks((event.originalEvent ?? event) as KeyboardEvent),
      onEnd(title: string) {
        current = undefined;
        ending.abort();
        const wasMoved = uuid === movedUuid;
        // the next edit of this block begins with its stored text
        if (wasMoved) movedUuid = undefined;
        if ((blockText.isChanged() || wasMoved) && !entries.find(uuid)) {
          blockText.discard();
          continueInNewPage((!isPage && left?.typed) || title, isPage, left?.caret);
        } else if (isPage && !title) void blockText.keepTitle();
        else void blockText.end().then((hasEnded) => hasEnded || reopen());
        editScope.$destroy();
        jQuery(host).remove();
        place.closest('[tavrin-inline-edit-container]')?.classList.remove('tavrin-inline-edit-in-progress');
        focusedListEntryUuid$.setValue(null);
      },
    });
    const editor = linkEditor(editScope, (clone) => void clone?.appendTo(host)) as JQLite;
    editor.attr('aria-label', $translate.instant(isPage ? 'OUTLINE.PAGE_TITLE' : 'OUTLINE.BLOCK_TEXT'));
    const handle: InlineEditHandle = editor.data('tavrinInlineEditApi');
    handle.start();
    const text = makeEditedText($injector.get('utils'), (handle.getInputElement() as JQLite)[0]);
    text.input.ariaMultiLine = String(!isPage);
    text.select(caretPosition);
    // The text is markdown, so the browser's own bold and underline would be lost.
    text.input.addEventListener('beforeinput', (event) => event.inputType.startsWith('format') && event.preventDefault());
    text.input.addEventListener('input', () => blockText.setText(text.getText()));

    // Closing a long text moves the rows below. Keep it open while the mouse is pressed, or the click would miss its target.
    function stayUntilReleased({ button, target }: MouseEvent) {
      if (button !== 0 || host.contains(target as Node)) return;
      const released = new AbortController();
      handle.setKeepOpen(true);
      const release = () =>
        // Wait for the click.
        setTimeout(() => {
          released.abort();
          if (ending.signal.aborted || isKeptOpen) return;
          handle.setKeepOpen(false);
          if (document.activeElement !== text.input) handle.end();
        });
      for (const name of ['mouseup', 'dragend']) window.addEventListener(name, release, { capture: true, signal: released.signal });
    }
    window.addEventListener('mousedown', stayUntilReleased, { capture: true, signal: ending.signal });

    function close(value?: string) {
      left = value === undefined ? { typed: text.getText(), caret: text.getSelection().end } : undefined;
      handle.setKeepOpen(false);
      handle.end({ value });
    }
    /** Closes the editor without saving. */
    function abort() {
      blockText.discard();
      close(readForEditing($injector, getEntry()).text.trim());
    }
    async function keepOpenDuring<Result>(run: () => PromiseLike<Result>) {
      const { start, end } = text.getSelection();
      isKeptOpen = true;
      handle.setKeepOpen(true);
      try {
        return await run();
      } finally {
        if (!ending.signal.aborted) text.select(start, end);
        isKeptOpen = false;
        handle.setKeepOpen(false);
      }
    }
    return {
      ...text,
      uuid,
      isPage,
      host,
      signal: ending.signal,
      getEntry,
      isChanged: blockText.isChanged,
      hasConflict: blockText.hasConflict,
      setSavedText(value, caret) {
        blockText.restart();
        handle.setValue(value);
        text.select(caret);
      },
      async save() {
        const before = text.getText();
        // the user goes on, and may delete the block
        movedUuid = undefined;
        await blockText.save();
        // The saved text has the changes of others, or is the version that the user has chosen.
        if (text.getText() !== before) blockText.setText(text.getText());
        else if (before.trim() !== blockText.getText().trim()) show(blockText.getText());
      },
      end: () => close(),
      abort,
      async escape() {
        const hasEnded = !blockText.isChanged() || (await keepOpenDuring(blockText.escape));
        if (hasEnded) abort();
        return hasEnded;
      },
      isKeptOpen: () => isKeptOpen,
      keepOpenDuring,
    };
  }

  /** Edits a visible block or the root page. Without a position, the caret goes to the end. */
  function startInlineEditForBlock(uuid: Uuid, caretPosition = Number.POSITIVE_INFINITY): Edit | undefined {
    if (current?.uuid === uuid) return current;
    current?.end();
    const entry = entries.find(uuid);
    if (!entry || !mayEdit() || !scope.$root) return undefined;
    focusedListEntryUuid$.setValue(uuid);
    blocks.keptUuid$.setValue(uuid);
    rows.drawFocusedRow();
    const textElement = entries.isListEntryAPage(entry)
      ? element.querySelector<HTMLElement>(`.${names.pageTitle}`)
      : rows.getElement(uuid)?.querySelector<HTMLElement>(`.${names.text}`);
    if (!textElement) {
      focusedListEntryUuid$.setValue(null);
      return undefined;
    }
    current = open(entry, textElement, caretPosition);
    notePlace(uuid);
    textElement.scrollIntoView({ block: 'nearest' });
    onStart(current);
    return current;
  }

  const waitUntil = (isReady: () => unknown) =>
    new Promise<void>((resolve) => {
      function finish() {
        unsubscribe();
        stopWaitingForEnd();
        clearTimeout(timer);
        resolve();
      }
      const timer = setTimeout(finish, LONGEST_WAIT_FOR_ROW);
      const unsubscribe = blocks.visibleListEntries$.onChange(() => isReady() && finish());
      const stopWaitingForEnd = scope.$on('$destroy', finish);
      if (isReady()) finish();
    });

  const end = () => current?.end();

  /** The new block to which the text of a deleted one was moved. Its page may be deleted a moment later. */
  let movedUuid: Uuid | undefined;
  /** The last known place of the edited block. */
  let place: { parents: Uuid[]; beforeAnchorUuid: Uuid | null } | undefined;
  let pageTitle = '';
  function notePlace(uuid: Uuid) {
    const page = entries.getPageForEntry(entries.find(uuid));
    if (page) pageTitle = entries.getText(page);
    const parents = entries.findAll([uuid]).flatMap(entries.getParentUuids);
    const siblings = entries.findAll(parents.slice(-1)).flatMap(entries.getChildUuids);
    // The block may already be missing from its parent's list of children.
    if (siblings.includes(uuid)) place = { parents, beforeAnchorUuid: siblings[siblings.indexOf(uuid) - 1] ?? null };
  }

  /** Another user has deleted the whole page during the edit. Copies the text to a new page, whose editor continues the edit. */
  function continueInNewPage(text: string, isTitle: boolean, caret = text.length) {
    if (!mayEdit()) return void offerLostTexts($injector, shorten(text), [text]);
    const [ToastService, pages] = [$injector.get('ToastService'), $injector.get('QuilloryPageService')];
    holdKeysDuring(async () => {
      const [pageUuid, blockUuid] = await $injector.get('TavrinStore').runInTransaction(async ({ transactionId }) => {
        const parentUuid = await OutlineService.createPage({ title: isTitle ? text : pageTitle, transactionId });
        return [parentUuid, isTitle ? parentUuid : await OutlineService.createBlock({ parentUuid, title: text, transactionId })];
      });
      ToastService.create({ type: ToastService.WARNING, message: $translate.instant('OUTLINE.PAGE_GONE'), showOkayButton: true });
      await new Promise<void>((resolve) => {
        continuation = { uuid: blockUuid, caret, finish: resolve };
        setTimeout(resolve, LONGEST_WAIT_FOR_ROW);
        pages.openPage({ uuid: pageUuid });
      });
      continuation = undefined;
    });
  }

  /** Another user has deleted the block during the edit. Continues the edit in a new block. */
  function continueInNewBlock({ getText, getSelection, abort }: Edit, parentUuid: Uuid) {
    const [title, { end: caret }] = [getText(), getSelection()];
    const isInPlace = parentUuid === place?.parents.at(-1);
    movedUuid = undefined;
    abort();
    holdKeysDuring(async () => {
      const beforeAnchorUuid = isInPlace ? place?.beforeAnchorUuid : undefined;
      const created = await OutlineService.createBlock({ parentUuid, title, beforeAnchorUuid }).catch(() => undefined);
      movedUuid = created;
      if (created) await startWhenShown(created, caret);
      // the page was deleted as well, before the new block was shown
      if (!entries.find(created)) continueInNewPage(title, false, caret);
    });
  }

  function followRow() {
    if (!current) return;
    if (current.isPage ? blocks.isRoot(current) : blocks.indexOf(current.uuid) >= 0) notePlace(current.uuid);
    else {
      const hasText = current.isChanged() || current.uuid === movedUuid;
      const isLost = !current.isPage && hasText && !entries.find(current.uuid);
      const parentUuid = isLost && place?.parents.findLast((parent) => entries.find(parent));
      if (parentUuid) continueInNewBlock(current, parentUuid);
      else end();
    }
  }

  /** Edits a block that was just created, as soon as it is shown. */
  async function startWhenShown(uuid: Uuid, caretPosition?: number) {
    await waitUntil(() => entries.find(uuid));
    await whenComposed();
    startInlineEditForBlock(uuid, caretPosition);
  }

  onScopeEnd(
    scope,
    $injector.get('$rootScope').$on('$stateChangeStart', end),
    // Must run before the row of a block is removed, because it was collapsed or deleted by another user.
    blocks.visibleListEntries$.onChange(followRow),
    end,
  );

  return {
    getCurrent: () => current,
    end,
    startInlineEditForBlock,
    startWhenShown,
    /** Continues the edit from a deleted page. Returns false if there is none. */
    takeOver() {
      if (!continuation || !startInlineEditForBlock(continuation.uuid, continuation.caret)) return false;
      continuation.finish();
      return true;
    },
    /** Continues an edit that a route change has ended, once the new root is shown. */
    async resumeBelow(root: ListEntry, uuid: Uuid, caretPosition: number) {
      await waitUntil(() => blocks.isRoot(root));
      startInlineEditForBlock(uuid, caretPosition);
    },
  };
}
