/*
 * Offers completions for the text around the caret of an edited block. The menu created at the end
 * calls getSuggestions, which runs the matchers over the current text and caret and uses the first
 * one that yields entries. Choosing an entry goes through select, and entries that insert
 * something overwrite the matched range of the text. A remembered quiet state, shared by
 * getSuggestions, select and close, keeps the menu shut until the text or the caret differs from
 * it. The menu object is replaced on each close, so callers go through the returned isOpen and
 * close.
 */
import { isEqual, sortBy } from 'lodash-es';
import { holdKeysDuring } from '../../../binding/keys/typeAhead';
import { jQuery } from '../../../framework/jquery';
import type { ListEntry } from '../../../shared/records';
import * as syntax from '../../../shared/utils/entries/noteReferences';
import type { AutocompleteState, AutocompleteSuggestion } from '../../../ui/contracts';
import { getActionSuggestions } from './blockActions';
import type { Editor } from './editor';
import type { Edit } from './inlineEdit';

/**
 * Applied after sorting, so the best matches survive the cut. The entry for creating a task is
 * added on top of these ten.
 */
const MOST_SUGGESTIONS = 10;
type Match = syntax.OutlineAutocompleteMatch;

/** Returns matching items. Those that begin with the query come first, sorted by length. */
export function findCandidates<Item>(items: readonly Item[], getText: (item: Item) => string, query: string): Item[] {
  const wanted = query.toLowerCase();
  // An empty query is contained in every text, so it matches all items except those without text.
  const found = items.map((item) => ({ item, text: getText(item).toLowerCase() })).filter(({ text }) => text && text.includes(wanted));
  // For "pla", "Plan" sorts as 4 and "Planning" as 8, while "My plan" gets infinity and comes
  // last. The sort is stable, so items that merely contain the query keep their given order.
  return sortBy(found, ({ text }) => (text.startsWith(wanted) ? text.length : Number.POSITIVE_INFINITY))
    .slice(0, MOST_SUGGESTIONS)
    .map(({ item }) => item);
}

/** Handles the menu at the caret. It offers actions after a slash, and the names of pages, blocks and tasks. */
export function setupAutocomplete(editor: Editor, edit: Edit) {
  const { $injector } = editor;
  const entries = $injector.get('QuilloryEntriesService');
  const render = $injector.get('OutlineRenderService');
  const $translate = $injector.get('$translate');
  const element = jQuery(edit.input);
  const getState = (): AutocompleteState => ({ text: edit.getText(), caretPosition: edit.getSelection().end });
  /** The state in which the menu stays closed: where the edit began, and after a selection. This keeps Enter and the arrow keys usable. */
  let quietState: AutocompleteState | undefined = getState();

  // Overwrites the whole match, including the characters around the query. Callers must put back
  // whatever part of beforeQuery and afterQuery should remain.
  const replaceMatch = ({ fullMatchStart, fullMatchEnd }: Match, text: string) => edit.replace(fullMatchStart, fullMatchEnd, text);
  const nothingFound = (key: string, id: string, match: Match): AutocompleteSuggestion => ({
    key,
    title: $translate.instant(id, { title: match.query }),
    iconClassNames: 'tvi tvi-add',
    // Leaves the text alone and puts the caret behind the match. As the text is unchanged, select
    // then keeps the menu closed there.
    onSelect: () => edit.select(match.fullMatchEnd),
  });

  function suggestPages(match: Match): AutocompleteSuggestion[] {
    function choose(title: string) {
      const isTag = !match.beforeQuery.includes('[[');
      const reference = isTag ? syntax.getDefaultSyntaxForPageReference(title) : syntax.getSyntaxForPageReferenceWithoutHashtag(title);
      // Add no space if the next character is one already, or a bracket, which may begin an alias.
      const isFollowed = /[\s(]/.test(edit.getText()[match.fullMatchEnd] ?? '');
      // A chosen tag at the end of the text gets a space if its title is one word, and none if its
      // title contains a space.
      replaceMatch(match, reference + (isFollowed || (isTag && title.includes(' ')) ? '' : ' '));
    }
    const pages = findCandidates(entries.pages$.getValue(), entries.getText, match.query).map((page) => ({
      key: page.uuid,
      title: entries.getText(page),
      iconClassNames: 'tvi tvi-number',
      onSelect: () => choose(entries.getText(page)),
    }));
    // A blank query without pages gives an empty list instead of a placeholder, which lets
    // getSuggestions try the next source.
    return pages.length > 0 || !match.query.trim() ? pages : [nothingFound('new', 'CREATE_PAGE', match)];
  }

  function suggestBlocks(match: Match): AutocompleteSuggestion[] {
    const toHtml = (listEntry: ListEntry | null) => (listEntry ? render.getHtmlTitleForListEntry({ listEntry }) : '');
    // Pages have their own source, and the edited block is left out so that it is not offered as a
    // reference to itself.
    const others = entries.connectedListEntries$.getValue().filter((entry) => !entries.isListEntryAPage(entry) && entry.uuid !== edit.uuid);
    const found = findCandidates(others, entries.getText, match.query).map((block) => ({
      key: block.uuid,
      titleHtml: toHtml(block) || '…',
      subtitle: toHtml(entries.getPageForEntry(block)),
      iconClassNames: 'tvi tvi-number',
      // The inserted uuid stands where the query was, which is how getSuggestions later recognises
      // the reference as finished.
      onSelect: () => replaceMatch(match, match.beforeQuery + block.uuid + match.afterQuery),
    }));
    return found.length > 0 ? found : [nothingFound('none', 'BLOCK_NOT_FOUND_BY_TITLE', match)];
  }

  function suggestTasks(match: Match): AutocompleteSuggestion[] {
    if (!entries.taskList$.getValue()) return [];
    const { query, beforeQuery, afterQuery } = match;
    const write = (uuid: string, title: string) => replaceMatch(match, beforeQuery + uuid + afterQuery + syntax.getSyntaxForAlias(title));
    const createTaskAndReplaceText = (key: string, shown: string, title: string): AutocompleteSuggestion => ({
      key,
      title: shown,
      iconClassNames: 'tvi tvi-add',
      // The uuid is known only once createTask resolves, but the match still holds offsets into
      // the present text. Typing in between would shift them, hence the holding of keys.
      onSelect: () => holdKeysDuring(async () => write(await $injector.get('OutlineService').createTask({ title }), title)),
    });
    const tasks = [...entries.taskListEntriesByUuid$.getValue().values()];
    const newTask = $translate.instant('NEW_TASK');
    // With no tasks and nothing typed there is no name to offer, so the translated default serves
    // as both label and title.
    if (tasks.length === 0 && !query) return [createTaskAndReplaceText('no-tasks-and-no-query', newTask, newTask)];
    return [
      ...findCandidates(tasks, entries.getTaskTitle, query).map((task) => ({
        key: task.uuid,
        title: entries.getTaskTitle(task),
        iconClassNames: 'tvi tvi-to-do2',
        onSelect: () => write(task.uuid, entries.getTaskTitle(task)),
      })),
      createTaskAndReplaceText('new-task', $translate.instant('CREATE_ENTRY_WITH_NAME', { name: query, entryType: 'task' }), query),
    ];
  }

  // The order is the priority: a later matcher gets its turn only if the earlier ones found no
  // match, a finished reference or no suggestions.
  const sources = [
    [syntax.matchPartialActionForAutocomplete, (match: Match) => getActionSuggestions(editor, edit, match)],
    [syntax.matchPartialPageNameForAutocomplete, suggestPages],
    [syntax.matchPartialBlockNameForAutocomplete, suggestBlocks],
    [syntax.matchPartialTaskNameForAutocomplete, suggestTasks],
  ] as const;

  /** If the selected action was cancelled, or has only moved the caret, the trigger stays in the text and the menu stays closed. */
  async function select(onSelect: () => unknown) {
    // Array elements are evaluated from left to right, so the text is read before the action can
    // change it.
    const [{ text }, selected] = [getState(), onSelect()];
    const silence = () => {
      if (edit.getText() === text) quietState = getState();
    };
    // Runs once right after the synchronous part, so that the menu stays closed while an action is
    // pending, and again when it has settled, since the caret may have moved by then.
    silence();
    await selected;
    silence();
  }

  function getSuggestions(): AutocompleteSuggestion[] {
    const state = getState();
    if (isEqual(state, quietState) || document.activeElement !== edit.input) return [];
    // The quiet state is dropped at the first difference, so returning to the same caret position
    // later can open the menu.
    quietState = undefined;
    for (const [findMatch, suggest] of sources) {
      // The slice runs from the start of the query to the end of the match without its closing
      // characters, so it covers the reference even behind the caret.
      const match = findMatch(state);
      // Skip finished references, which contain a uuid. The caret can be anywhere inside.
      if (!match || syntax.isUUID(state.text.slice(match.queryStart, match.fullMatchEnd - match.afterQuery.length))) continue;
      const suggestions = suggest(match);
      // no action matches the text after the slash
      if (suggestions.length === 0) continue;
      return suggestions.map((suggestion) => ({
        ...suggestion,
        characterIndexForPositioning: match.queryStart,
        onSelect: () => select(suggestion.onSelect),
      }));
    }
    return [];
  }

  const { primaryScrollTop$ } = $injector.get('NavigationBarParameterService');
  const create = () => $injector.get('TavrinUiAutocomplete')({ element, limit: 25, getSuggestions, scrollTop$: primaryScrollTop$ });
  let menu = create();
  // The closure reads the variable when the edit ends, so it destroys the latest menu and not the
  // first one.
  edit.signal.addEventListener('abort', () => menu.destroy());

  return {
    /** Checks the caret now, because the browser may report its movement only after the next key. */
    isOpen() {
      // triggerHandler runs jQuery handlers without dispatching a native event, so the menu
      // updates while listeners added with addEventListener, such as the one that notes typed
      // text, are not called.
      if (menu.isOpen$.getValue() || getSuggestions().length > 0) element.triggerHandler('input');
      return menu.isOpen$.getValue();
    },
    close() {
      // Must be set before the new menu exists, or the same text and caret would offer the same
      // suggestions again.
      quietState = getState();
      menu.destroy();
      menu = create();
    },
  };
}
