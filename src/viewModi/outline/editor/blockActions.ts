/*
 * Builds the actions of the menu that opens after a slash, filtered by what the user has typed
 * behind it. Each action replaces the whole matched command with new text: markup with the caret
 * inside, the present time or date, or the result of a dialog. The edit is kept open while a
 * dialog is shown, and the dialog's text is inserted only if the edit has not been aborted
 * meanwhile.
 */
import { upperFirst } from 'lodash-es';
import { ignoreCancel } from '../../../binding/ignoreCancel';
import { moment } from '../../../shared/dateTime';
import type { FileRecord } from '../../../shared/records';
import type { TextId } from '../../../shared/textIds';
import type { OutlineAutocompleteMatch } from '../../../shared/utils/entries/noteReferences';
import type { AutocompleteSuggestion, DialogHandle, RichTextLink } from '../../../ui/contracts';
import type { Editor } from './editor';
import type { Edit } from './inlineEdit';
import { uploadFiles } from './paste';

const STARTING_TABLE = '|A|B|C|\n|---|---|---|\n| | | |\n| | | |';

/**
 * The title and the keywords are translation ids. The search compares their translations, and not
 * the key.
 */
type BlockAction = [key: string, titleTranslateId: TextId, iconClassNames: string, onSelect: () => unknown, keywordTranslateIds?: TextId[]];

/**
 * Escapes the characters that would end the name or the address too early. The name 'a]b' becomes
 * 'a\]b', and the address 'x y(1)' becomes 'x%20y\(1\)'. A missing name gives empty brackets.
 */
const writeLink = ({ linkName, linkUrl }: RichTextLink) =>
  `[${(linkName ?? '').replace(/[\\[\]]/g, '\\$&')}](${linkUrl.replace(/\s/g, '%20').replace(/[()]/g, '\\$&')})`;

/** Returns the actions that the menu offers after a slash. */
export function getActionSuggestions({ $injector }: Editor, edit: Edit, match: OutlineAutocompleteMatch): AutocompleteSuggestion[] {
  const $translate = $injector.get('$translate');
  const { makeDialog } = $injector.get('tavrinLazyLoad');
  const replaceTrigger = (text: string) => edit.replace(match.fullMatchStart, match.fullMatchEnd, text);

  // Inserts both parts and puts the caret between them. If the command starts at position 10, '[['
  // and ']]' give '[[]]' with the caret at 12. A single argument serves for both sides, as with
  // '**' for bold.
  const markup =
    (prefix: string, postfix = prefix) =>
    () => {
      replaceTrigger(prefix + postfix);
      edit.select(match.fullMatchStart + prefix.length);
    };
  const now = (type: 'time' | 'date') => () => replaceTrigger(moment().format($injector.get('DateControlService').getFormat(type)));

  /** Runs a dialog and inserts its result. If the user cancels, the slash command stays in the text. */
  const ask =
    (getText: () => PromiseLike<string>, { endsEdit = false } = {}) =>
    async () => {
      const text = await ignoreCancel(edit.keepOpenDuring(getText));
      // A cancelled dialog yields undefined, which is not the same as an empty text: that would
      // still replace the command. After an abort the positions of the match no longer belong to
      // an open edit, so the result is dropped.
      if (text === undefined || edit.signal.aborted) return;
      replaceTrigger(text);
      if (endsEdit) edit.end();
    };
  const open = async <Result>(dialog: PromiseLike<DialogHandle<Result>>) => (await dialog).open();
  const toFileMarkup = (file: FileRecord) => $injector.get('MarkdownService').getMarkdownForInlineFile({ file });
  const insertAsTavrinInline = ({ linkUrl, linkName }: RichTextLink) =>
    $injector.get('TavrinEmbedRenderService').buildTavrinInlineAnchorHTML({ url: linkUrl, text: linkName });
  const listEntry = edit.getEntry();

  const image = ask(async () => `!${writeLink(await open(makeDialog('tavrin.dialogs', 'RichTextAddImageDialog')()))}`);
  const link = ask(async () => writeLink(await open(makeDialog('tavrin.dialogs', 'RichTextAddLinkDialog')())));
  const embed = ask(async () => insertAsTavrinInline(await open(makeDialog('tavrin.dialogs', 'RichTextEmbedExternalLinkDialog')())));
  const file = ask(async () => toFileMarkup(await open(makeDialog('tavrin.quillory.dialogs', 'QuilloryFileUploadDialog')({ listEntry }))));
  const word = ask(() => open(makeDialog('tavrin.quillory.dialogs', 'QuilloryWordImportDialog')({ listEntry })), { endsEdit: true });
  const drawing = ask(async () => {
    // transformResult hands the drawing back unchanged, so the record of the uploaded file gets
    // out through this variable. The last line of the action relies on the upload being finished
    // when the dialog resolves.
    let stored: FileRecord[] = [];
    const transformResult = async (drawn: { file: File }) => {
      stored = await uploadFiles($injector, listEntry, [drawn.file]);
      return drawn;
    };
    await open(makeDialog('tavrin.dialogs', 'TavrinUiDrawDialog')({ transformResult }));
    return toFileMarkup(stored[0]);
  });
  const entry = ask(async () => {
    const found = await open(makeDialog('tavrin.dialogs', 'GlobalSearchDialog')({ resolveWithEntry: true }));
    const list = await $injector.get('WorkspacesAndListsLiveCache').getList({ id: found.listId });
    // An entry without a short id is addressed by its uuid. If the list is not found, its short id
    // stays undefined.
    const target = { listShortId: list?.shortId, entryAllId: found.shortId || found.uuid, absolute: true, includeView: false };
    return insertAsTavrinInline({ linkUrl: $injector.get('TavrinUrlService').getEntryHref(target), linkName: found.displayString });
  });
  // The line breaks put the table on lines of its own, even if the command stands in the middle of
  // a line.
  const table = ask(
    async () => `\n${await $injector.get('TavrinTableEditorService').modifyMarkdownTable({ markdownTable: STARTING_TABLE })}\n`,
    { endsEdit: true },
  );

  // Further search terms for the file upload, so that a user who looks for a photo or a recording
  // finds it too.
  const recordings: TextId[] = ['IMAGE', 'FILES.UPLOAD.RECORD_VIDEO', 'FILES.UPLOAD.RECORD_AUDIO', 'FILES.UPLOAD.TAKE_PHOTO'];
  // The filter below keeps this order, so it is also the order in the menu.
  const actions: BlockAction[] = [
    ['page-reference', 'PAGE_REFERENCE', 'tvi tvi-number', markup('[[', ']]')],
    ['block-reference', 'BLOCK_REFERENCE', 'tvi tvi-text', markup('((', '))')],
    ['image', 'IMAGE', 'fa fa-picture-o', image, ['OUTLINE.KEYWORDS.IMAGE']],
    ['inline-task', 'TASK', 'tvi tvi-to-do2', markup('!((', '))')],
    ['select-file', 'FILES.UPLOAD.FILE_UPLOAD', 'tvi tvi-attachment', file, recordings],
    ['import-file', 'IMPORT_WORD_FILE', 'fa fa-file-word-o', word],
    ['draw', 'FILES.DRAWING', 'tvi tvi-theme-o', drawing, ['IMAGE']],
    ['embed-list-entry', 'LIST_ENTRIES.DEFAULT_ENTRY_NAME_PLURAL', 'tvi tvi-subitems', entry],
    ['table', 'VIEW_MODI.TABLE', 'tvi tvi-table', table],
    ['link', 'ELEMENTCATEGORIES.LINK', 'tvi tvi-link', link],
    ['embed-external-link', 'RICH_TEXT_EDITOR.EMBED_EXTERNAL_LINK.HEADING', 'fa fa-share-alt', embed],
    ['bold', 'RICH_TEXT_EDITOR.BUTTON_BAR.BOLD', 'tvi tvi-bold', markup('**')],
    ['italics', 'RICH_TEXT_EDITOR.BUTTON_BAR.ITALIC', 'tvi tvi-italic', markup('_')],
    ['strikethrough', 'SHORTCUTS.STRIKETHROUGH', 'fa fa-strikethrough', markup('~')],
    ['latex', 'OUTLINE.LATEX', 'fa fa-superscript', markup('$$')],
    ['code', 'RICH_TEXT_EDITOR.BUTTON_BAR.CODE', 'fa fa-code', markup('`')],
    ['code-block', 'RICH_TEXT_EDITOR.BUTTON_BAR.CODE_BLOCK', 'tvi tvi-code-block', markup('\n```javascript\n', '\n```')],
    ['current-time', 'CURRENT_TIME', 'tvi tvi-time', now('time')],
    ['current-date', 'CURRENT_DATE', 'tvi tvi-today', now('date')],
  ];

  // Only an explicit false hides the task action. It stays if no workspace is selected or the
  // setting is missing.
  const showsTasks = $injector.get('QuilloryCurrentNotebookService').selectedWorkspace$.getValue()?.settings.quilloryShowTasks !== false;
  const translateToEnglish = (id: string) => $translate.instant(id, undefined, undefined, 'en');
  const query = match.query.toLowerCase();
  // Finds the query anywhere in the translation, in the user's language or in English, without
  // regard to case: 'old' finds 'Bold'. An empty query is part of every text, so it excludes
  // nothing right after the slash.
  const isFound = (id: string) => [$translate.instant(id), translateToEnglish(id)].some((text) => text.toLowerCase().includes(query));
  return actions
    .filter(([key, id, , , keywords = []]) => (showsTasks || key !== 'inline-task') && [id, ...keywords].some(isFound))
    .map(([key, id, iconClassNames, onSelect]) => ({
      key,
      title: upperFirst($translate.instant(id)),
      iconClassNames,
      onSelect,
    }));
}
