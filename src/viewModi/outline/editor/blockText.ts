import { ObservableValue } from '../../../binding/observableValue';
import { computed } from '../../../binding/screen';
import type { Injector } from '../../../framework/injectables';
import { textTypes } from '../../../shared/constants/texts';
import type { ListEntry, Uuid } from '../../../shared/records';
import { entryTextPlace } from '../../../shared/utils/entries/entryValue';
import { getReferencedPageTitles, renamePageReferences } from '../../../shared/utils/entries/noteReferences';
import { errorOf } from '../../../shared/utils/errorOf';
import type { TextEdit, TextValue } from '../../../ui/contracts';

interface Options {
  $injector: Injector;
  scope: angular.IScope;
  entry: ListEntry;
  /** Shows a text with the changes of others in the open editor. Returns false if that is not possible now. */
  show(text: string): unknown;
  /** Starts the edit of a title again, if the user undoes the Escape that has reset it. */
  reopen?(): void;
}

/** Names the text of a block or page for its draft. */
export function blockTextKey($injector: Injector, entry: ListEntry) {
  const element = $injector.get('QuilloryEntriesService').primaryElement$.getValue();
  return element ? entryTextPlace(entry, element) : entry.uuid;
}

/** Returns the text of a block as the user edits it, or the title of a page. */
export function readForEditing($injector: Injector, entry: ListEntry): TextValue {
  const OutlineService = $injector.get('OutlineService');
  return $injector.get('QuilloryEntriesService').isListEntryAPage(entry)
    ? { text: OutlineService.getLatestText(entry), textType: textTypes.PLAIN }
    : { text: OutlineService.getTextForEditing(entry), textType: textTypes.MARKDOWN };
}

/** Saves the text of the edited block or page title, keeps its draft, and merges it with the changes of others. */
export function makeBlockText({ $injector, scope, entry, show, reopen }: Options) {
  const entries = $injector.get('QuilloryEntriesService');
  const OutlineService = $injector.get('OutlineService');
  const { mayEdit } = $injector.get('QuilloryCurrentNotebookService');
  const isPage = entries.isListEntryAPage(entry);
  const getEntry = () => entries.find(entry.uuid) ?? entry;
  let edit: TextEdit | undefined;
  /** Why the last save has failed. */
  let failure: unknown;

  /**
   * The pages that the text refers to, by their titles in the editor. If one is renamed while the user is typing, it keeps its former
   * title there until the text is saved. Otherwise the link would lead to a new page with that title.
   */
  const pages = new Map<string, Uuid>();
  function notePages(text: string) {
    for (const title of getReferencedPageTitles(text)) {
      const page = pages.has(title) ? undefined : entries.findPageByTitle(title);
      if (page) pages.set(title, page.uuid);
    }
  }
  const getPresentTitle = (title: string) => {
    const page = entries.find(pages.get(title));
    return page && entries.getText(page);
  };

  function readStored(): TextValue {
    const stored = readForEditing($injector, getEntry());
    if (isPage) return stored;
    if (!edit?.isChanged()) {
      pages.clear();
      notePages(stored.text);
      return stored;
    }
    const formerTitles = new Map([...pages.keys()].map((title) => [getPresentTitle(title), title]));
    return { ...stored, text: renamePageReferences(stored.text, (title) => formerTitles.get(title)) };
  }
  const restarts$ = ObservableValue(0);
  const stored$ = computed(
    scope,
    [entries.connectedListEntries$, entries.taskListEntriesByUuid$, OutlineService.pendingTexts$, restarts$],
    readStored,
  );

  /** Saves the title of a page. Keeps the old title if the new one is empty. Resolves to false if another page has the new one. */
  function savePageTitle(typed: string) {
    const listEntry = getEntry();
    const title = typed.replace(/\s+/g, ' ').trim();
    if (!title && OutlineService.getLatestText(listEntry)) return Promise.resolve(true);
    const untitled = $injector.get('$translate').instant('UNTITLED_PAGE');
    return OutlineService.updatePageTitle({ listEntry, title: title || [untitled, listEntry.id].join(' ').trim() });
  }

  async function save({ text }: TextValue) {
    let isSaved = true;
    try {
      if (isPage) isSaved = await savePageTitle(text);
      else await OutlineService.updateEntryTitle({ listEntry: getEntry(), title: renamePageReferences(text.trim(), getPresentTitle) });
    } catch (error) {
      failure = error;
      throw error;
    }
    if (!isSaved) throw new Error('Another page has this title.');
  }

  const start = () =>
    $injector.get('TextEditing').start(scope, {
      key: blockTextKey($injector, entry),
      stored$,
      isOneLine: isPage,
      save,
      show: ({ text }) => show(text),
      reopen,
    });
  let current = start();
  edit = current;
  function restart() {
    edit = undefined;
    restarts$.setValue(restarts$.getValue() + 1);
    current = start();
    edit = current;
  }

  /** Leaves the title of a page as it was. A page without one gets its first. */
  async function keepTitle() {
    current.discard();
    if (mayEdit()) await savePageTitle('').catch(console.warn);
  }

  return {
    getText: () => current.getText().text,
    setText(text: string) {
      if (!isPage) notePages(text);
      current.setText({ text });
    },
    /** Blanks around the text are not saved. */
    isChanged: () => current.isChanged() && current.getText().text.trim() !== stored$.getValue().text.trim(),
    hasConflict: () => current.hasConflict(),
    /** Saves the text, and continues the edit. */
    async save() {
      if (!(await current.end())) throw new Error('The text was not saved.');
      await OutlineService.whenSaved();
      restart();
    },
    /** Continues with a text that the caller saves. */
    restart() {
      current.discard();
      restart();
    },
    escape: () => current.escape(),
    discard: () => current.discard(),
    /** Saves the text. Resolves to false if the user wants to continue writing instead of choosing a version. */
    async end() {
      failure = undefined;
      if (await current.end()) return true;
      if (failure) {
        // The store has reported the refusal of the server, and the user has discarded the change. After other failures the draft stays.
        if (errorOf(failure)?.code) current.discard();
        return true;
      }
      // a message has told the user that another page has this title
      if (isPage) await keepTitle();
      return isPage;
    },
    keepTitle,
  };
}
