import type { ObservableValue as Writable } from '../../../binding/contracts';
import { onScopeEnd } from '../../../binding/screen';
import { hasCommandKey, holdKeysDuring, whenComposed } from '../../../binding/utils/typeAhead';
import { angular } from '../../../framework/angular';
import type { Injector } from '../../../framework/injectables';
import type { ListEntry, Uuid } from '../../../shared/records';
import type { InlineEditHandle } from '../../../ui/contracts';
import type { Blocks } from './blocks';
import { type EditedText, makeEditedText } from './editedText';
import { names } from './names';
import type { Rows } from './rows';

/** Until a new block has its row. As long as a list is not available offline, that takes the server's response. */
const LONGEST_WAIT_FOR_ROW = 5000;

/** Enter, Escape and paste are ours, so the editor's own handling of them is switched off. */
const editorMarkup = `<div tavrin-inline-edit="none" submit-on-enter="false" custom-paste="true" accept-key-event="acceptsKey(event)"
  on-edit-start="{ value: text }" on-edit-end="onEnd(newValue)"></div>`;

/** The one block or page title that is being edited. */
export interface Edit extends EditedText {
  uuid: Uuid;
  isPage: boolean;
  /** Holds the editor; keys and pastes are caught here on their way down. */
  host: HTMLElement;
  /** Aborted when the edit ends. */
  signal: AbortSignal;
  /** As it is now. */
  getEntry(): ListEntry;
  isChanged(): boolean;
  /** Shows a text that the caller saves itself. */
  setSavedText(text: string, caretPosition: number): void;
  /** Saves what was typed so far, and goes on. */
  save(): Promise<void>;
  /** Saves, and closes the editor. */
  end(): void;
  abort(): void;
  /** While a dialog has the focus. */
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

/** A rescued block on its way to a new page, whose editor goes on with it. */
let continuation: { uuid: Uuid; finish(): void } | undefined;

export type InlineEdits = ReturnType<typeof makeInlineEdits>;

export const isSelectAllBlocks = (event: KeyboardEvent) => hasCommandKey(event) && event.shiftKey && event.key.toLowerCase() === 'a';

/** Each edit gets an editor of its own, so that the next one can start in the very moment in which the last one ends. */
export function makeInlineEdits({ $injector, scope, element, blocks, rows, focusedListEntryUuid$, onStart }: Options) {
  const entries = $injector.get('QuilloryEntriesService');
  const OutlineService = $injector.get('OutlineService');
  const $translate = $injector.get('$translate');
  const { mayEdit } = $injector.get('QuilloryCurrentNotebookService');
  const linkEditor = $injector.get('$compile')(editorMarkup);
  let current: Edit | undefined;

  /** A cleared title keeps the old one. */
  function savePageTitle(listEntry: ListEntry, typed: string) {
    const title = typed.replace(/\s+/g, ' ');
    if (!title && OutlineService.getLatestText(listEntry)) return Promise.resolve();
    return OutlineService.updatePageTitle({
      listEntry,
      title: title || [$translate.instant('UNTITLED_PAGE'), listEntry.id].join(' ').trim(),
    });
  }

  function open(initialEntry: ListEntry, place: HTMLElement, caretPosition: number): Edit {
    const { uuid } = initialEntry;
    const isPage = entries.isListEntryAPage(initialEntry);
    const getEntry = () => entries.find(uuid) ?? initialEntry;
    const ending = new AbortController();
    const host = place.appendChild(document.createElement('div'));
    let savedText = isPage ? OutlineService.getLatestText(initialEntry) : OutlineService.getTextForEditing(initialEntry);

    /** An unchanged text is not written: somebody else may have changed the block while only the caret was in it. */
    async function saveText(title: string) {
      if (!mayEdit() || (title === savedText.trim() && !(isPage && !title))) return;
      const before = savedText;
      savedText = title;
      try {
        await (isPage ? savePageTitle(getEntry(), title) : OutlineService.updateEntryTitle({ listEntry: getEntry(), title }));
      } catch (error) {
        // The end of the edit tries again.
        savedText = before;
        throw error;
      }
    }

    const editScope = Object.assign(scope.$new(true), {
      text: savedText,
      acceptsKey: (event: JQuery.TriggeredEvent) => !isSelectAllBlocks((event.originalEvent ?? event) as KeyboardEvent),
      onEnd(title: string) {
        current = undefined;
        ending.abort();
        if (title !== savedText.trim() && !entries.find(uuid)) continueInNewPage(title, isPage);
        // The store tells the user of a failure.
        else saveText(title).catch(console.warn);
        editScope.$destroy();
        angular.element(host).remove();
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
    // The text is markdown: the browser's own bold and underline would be lost.
    text.input.addEventListener('beforeinput', (event) => event.inputType.startsWith('format') && event.preventDefault());

    let isKeptOpen = false;
    // The rows below move when a long text closes. While the mouse is pressed they stay, or the click would miss its target.
    function stayUntilReleased({ button, target }: MouseEvent) {
      if (button !== 0 || host.contains(target as Node)) return;
      const released = new AbortController();
      handle.setKeepOpen(true);
      const release = () =>
        // After the click.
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
      handle.setKeepOpen(false);
      handle.end({ value });
    }
    return {
      ...text,
      uuid,
      isPage,
      host,
      signal: ending.signal,
      getEntry,
      isChanged: () => text.getText().trim() !== savedText.trim(),
      setSavedText(value, caret) {
        savedText = value;
        handle.setValue(value);
        text.select(caret);
      },
      async save() {
        await saveText(text.getText().trim());
        await OutlineService.whenSaved();
      },
      end: () => close(),
      abort: () => close(savedText.trim()),
      isKeptOpen: () => isKeptOpen,
      async keepOpenDuring(run) {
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
      },
    };
  }

  /** Of a visible block or of the root page. Without a position the caret goes to the end. */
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
        clearTimeout(timer);
        resolve();
      }
      const timer = setTimeout(finish, LONGEST_WAIT_FOR_ROW);
      const unsubscribe = blocks.visibleListEntries$.onChange(() => isReady() && finish());
      if (isReady()) finish();
    });

  const end = () => current?.end();

  /** Where the edited block was last seen. */
  let place: { parents: Uuid[]; beforeAnchorUuid: Uuid | null } | undefined;
  let pageTitle = '';
  function notePlace(uuid: Uuid) {
    const page = entries.getPageForEntry(entries.find(uuid));
    if (page) pageTitle = entries.getText(page);
    const parents = entries.findAll([uuid]).flatMap(entries.getParentUuids);
    const siblings = entries.findAll(parents.slice(-1)).flatMap(entries.getChildUuids);
    // The parent's list of children may lose the block a moment earlier.
    if (siblings.includes(uuid)) place = { parents, beforeAnchorUuid: siblings[siblings.indexOf(uuid) - 1] ?? null };
  }

  /** Somebody else has removed the whole page while the user was writing in it. This editor goes with it, so the next one takes over. */
  function continueInNewPage(text: string, isTitle: boolean) {
    if (!mayEdit()) return;
    const [ToastService, pages] = [$injector.get('ToastService'), $injector.get('QuilloryPageService')];
    holdKeysDuring(async () => {
      const [pageUuid, blockUuid] = await $injector.get('TavrinStore').runInTransaction(async ({ transactionId }) => {
        const parentUuid = await OutlineService.createPage({ title: isTitle ? text : pageTitle, transactionId });
        return [parentUuid, isTitle ? parentUuid : await OutlineService.createBlock({ parentUuid, title: text, transactionId })];
      });
      ToastService.create({ type: ToastService.WARNING, message: $translate.instant('OUTLINE.PAGE_GONE'), showOkayButton: true });
      await new Promise<void>((resolve) => {
        continuation = { uuid: blockUuid, finish: resolve };
        setTimeout(resolve, LONGEST_WAIT_FOR_ROW);
        pages.openPage({ uuid: pageUuid });
      });
      continuation = undefined;
    });
  }

  /** Somebody else has removed the block while the user was writing in it: the text goes on in a new one. */
  function continueInNewBlock({ getText, getSelection, abort }: Edit, parentUuid: Uuid) {
    const [title, { end: caret }] = [getText(), getSelection()];
    const isInPlace = parentUuid === place?.parents.at(-1);
    abort();
    holdKeysDuring(async () => {
      const created = await OutlineService.createBlock({
        parentUuid,
        title,
        ...(isInPlace && { beforeAnchorUuid: place?.beforeAnchorUuid }),
      });
      await startWhenShown(created, caret);
    });
  }

  function followRow() {
    if (!current) return;
    if (current.isPage ? blocks.isRoot(current) : blocks.indexOf(current.uuid) >= 0) notePlace(current.uuid);
    else {
      const isLost = !current.isPage && current.isChanged() && !entries.find(current.uuid);
      const parentUuid = isLost && place?.parents.findLast((parent) => entries.find(parent));
      if (parentUuid) continueInNewBlock(current, parentUuid);
      else end();
    }
  }

  /** For a block that has just been dispatched. */
  async function startWhenShown(uuid: Uuid, caretPosition?: number) {
    await waitUntil(() => entries.find(uuid));
    await whenComposed();
    startInlineEditForBlock(uuid, caretPosition);
  }

  onScopeEnd(
    scope,
    $injector.get('$rootScope').$on('$stateChangeStart', end),
    // Before its row goes: collapsed, or removed by somebody else.
    blocks.visibleListEntries$.onChange(followRow),
    end,
  );

  return {
    getCurrent: () => current,
    end,
    startInlineEditForBlock,
    startWhenShown,
    /** False when there is nothing to go on with from a page that has been removed. */
    takeOver() {
      if (!continuation || !startInlineEditForBlock(continuation.uuid)) return false;
      continuation.finish();
      return true;
    },
    /** A change of the route ends the edit; it goes on once the new root shows. */
    async resumeBelow(root: ListEntry, uuid: Uuid, caretPosition: number) {
      await waitUntil(() => blocks.isRoot(root));
      startInlineEditForBlock(uuid, caretPosition);
    },
  };
}
