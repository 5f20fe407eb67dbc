/*
 * Lets images and tables be changed from the rendered text and writes the result back into the
 * block's Markdown. Image changes are applied as a function to the latest text once the preview or
 * upload has finished. A table stays linked to the block while its editor is open: edits flow out
 * through `onChange`, and changes by others flow in through `show`, which moves the table's line
 * range.
 */
import { ignoreCancel } from '../../../binding/ignoreCancel';
import type { PreviewParameters } from '../../../files/contracts';
import type { Injector } from '../../../framework/injectables';
import type { FileRecord, ListEntry } from '../../../shared/records';
import { getEntryValue } from '../../../shared/utils/entries/entryValue';
import { compareLines, movedLine } from '../../../shared/utils/texts/compareLines';
import { makeBlockText } from './blockText';
import { uploadFiles } from './paste';

/** Opens images and tables of a rendered text in their own editors. */

function changeText($injector: Injector, listEntry: ListEntry, change: (text: string) => string) {
  const { getLatestText, updateEntryTitle } = $injector.get('OutlineService');
  // The passed entry may be outdated after a long preview, so the current one supplies the text.
  const current = $injector.get('QuilloryEntriesService').find(listEntry.uuid) ?? listEntry;
  return updateEntryTitle({ listEntry, title: change(getLatestText(current)) });
}

/** Finds the image by its URL, because an annotated image has another file name than in the markdown. */
export function removeImage(text: string, url: string): string {
  // For the URL `u`, "a ![x](u) b" has `](u)` at 5 and the nearest `![` before it at 2, which
  // leaves "a " and " b". Only the first match is removed, and a text without one is returned
  // unchanged.
  const target = `](${url})`;
  const end = text.indexOf(target);
  const start = text.lastIndexOf('![', end);
  return end < 0 || start < 0 ? text : text.slice(0, start) + text.slice(end + target.length);
}

/** Does nothing for an image that is not one of the block's files. */
export function previewImage($injector: Injector, listEntry: ListEntry, url: string): Promise<void> | undefined {
  const TavrinFileService = $injector.get('TavrinFileService');
  const files = getEntryValue(listEntry, $injector.get('QuilloryEntriesService').filesElement$.getValue(), 'filesData') ?? [];
  const shortId = $injector.get('TavrinUrlService').getResourceIdFromUrl({ url, resource: 'files' });
  const file = files.find((candidate) => candidate.shortId === shortId);
  if (!file) return undefined;
  const toUrl = ({ shortId: fileId }: FileRecord) => TavrinFileService.imageUrl({ fileId, listId: listEntry.listId });

  const handleAnnotations: PreviewParameters['handleAnnotations'] = async ({ file: annotated, filePreviewDialog }) => {
    try {
      const [uploaded] = await uploadFiles($injector, listEntry, [annotated]);
      // The replacement is a function so that a `$` in the URL is not read as a replacement
      // pattern.
      await changeText($injector, listEntry, (text) => text.replace(toUrl(file), () => toUrl(uploaded)));
    } finally {
      filePreviewDialog.cancel();
    }
  };
  const { mayEdit } = $injector.get('QuilloryCurrentNotebookService');
  const preview = TavrinFileService.openPreview({ file, files, ...(mayEdit() && { handleAnnotations }) });
  return Promise.resolve(preview).then(async (reason) => {
    if (reason !== 'file-deleted') return;
    await changeText($injector, listEntry, (text) => removeImage(text, toUrl(file)));
  });
}

/** Whether the line is the second one of a Markdown table. */
const isSeparator = (line = '') => /^[\s|:-]+$/.test(line) && line.includes('-');

export async function editTable($injector: Injector, listEntry: ListEntry, table: HTMLTableElement, cell: HTMLTableCellElement | null) {
  // Missing attributes become NaN and end the function below. `endLine` is exclusive.
  let [startLine, endLine] = [table.dataset.startLine, table.dataset.endLine].map(Number);
  if (!Number.isInteger(startLine) || !Number.isInteger(endLine)) return;
  const hasHeader = [...table.querySelectorAll('th')].some(({ textContent }) => textContent?.trim());
  // `sectionRowIndex` starts again in the table body, so a body cell below a filled header is one
  // row further down: the first body row gets 1. An empty header is not counted.
  const rowIndex =
    ((cell?.parentElement as HTMLTableRowElement | null)?.sectionRowIndex ?? 0) + Number(hasHeader && cell?.localName === 'td');
  const initialCell = { rowIndex, columnIndex: cell?.cellIndex ?? 0 };
  const scope = $injector.get('$rootScope').$new(true);
  /** Others may change the block while the table is open. If the table cannot be found in it, their changes are merged at the end. */
  function show(text: string) {
    const present = text.split('\n');
    // Follows the separator line, which comes right after the header. At position 0 it would have
    // no header above it, so the table counts as not found.
    const separator = movedLine(compareLines(lines, present), startLine + 1);
    if (separator === 0 || !isSeparator(present[separator])) return false;
    const end = present.findIndex((line, index) => index > separator && !line.trim());
    [lines, startLine, endLine] = [present, separator - 1, end < 0 ? present.length : end];
    markdownTable = lines.slice(startLine, endLine).join('\n');
    showTable?.(markdownTable);
    return true;
  }
  const blockText = makeBlockText({ $injector, scope, entry: listEntry, show });
  // `show` uses this and the next two variables, so it must not be called before they are
  // initialised.
  let lines = blockText.getText().split('\n');
  let markdownTable = lines.slice(startLine, endLine).join('\n');
  let showTable: ((changed: string) => void) | undefined;
  const onOpen = (showChanged: typeof showTable) => {
    showTable = showChanged;
  };
  function onChange(changed: string) {
    markdownTable = changed;
    // `lines` keeps the text from before these edits, so the same range is replaced each time,
    // even after the table has grown.
    blockText.setText([...lines.slice(0, startLine), changed, ...lines.slice(endLine)].join('\n'));
  }
  let hasEnded = false;
  // The editor opens again with the current table until the block text reports that it has ended.
  // Cancelling discards the changes first.
  while (!hasEnded) {
    const edited = await ignoreCancel(
      $injector.get('TavrinTableEditorService').modifyMarkdownTable({ markdownTable, initialCell, onChange, onOpen }),
    );
    if (edited === undefined) blockText.discard();
    hasEnded = await blockText.end();
  }
  scope.$destroy();
}
