/*
 * Decides what a paste becomes while a block or page title is being edited. The paste listener
 * reads the clipboard during the event and picks one path: plain insertion, a file upload, an
 * upload of images inlined in the text, or new blocks. Both upload paths put their markup in
 * through a shared helper, since the edit may have changed meanwhile. The block path saves the
 * edit first and continues it in the last created block.
 */
import { holdKeysDuring } from '../../../binding/keys/typeAhead';
import type { Injector } from '../../../framework/injectables';
import type { FileRecord, ListEntry } from '../../../shared/records';
import type { ChosenFile } from '../../../ui/contracts';
import type { Editor } from './editor';
import type { Edit } from './inlineEdit';

/** Uploads files into the block's own file field. The store reports a failure. */
export async function uploadFiles($injector: Injector, { listId, uuid }: ListEntry, files: readonly ChosenFile[]): Promise<FileRecord[]> {
  const elementUUID = $injector.get('QuilloryEntriesService').filesElement$.getValue()?.uuid;
  if (!elementUUID) throw new Error('The notebook has no field for files.');
  const options = { showToast: true, manualErrorHandling: false, returnUploadedFiles: true } as const;
  return $injector.get('TavrinFileUploadService').uploadFilesForEntry({ listId, entryUUID: uuid, elementUUID, files, ...options });
}

/** Handles paste: uploads files, turns a list into blocks, and inserts everything else as text. */
export function setupPaste({ $injector, blocks, edits }: Editor, edit: Edit) {
  const entries = $injector.get('QuilloryEntriesService');
  const OutlineService = $injector.get('OutlineService');
  const MarkdownService = $injector.get('MarkdownService');
  const MultilineTextService = $injector.get('MultilineTextService');

  /** Inserts the markup after an upload, during which the user may have left the block or returned to it. */
  async function insertLater(markup: string) {
    // Compares uuids rather than edit objects, because a user who returned to the block has a new
    // edit for it. Without such an edit the markup is appended to the latest text.
    const [current, listEntry] = [edits.getCurrent(), edit.getEntry()];
    if (current?.uuid === edit.uuid) current.insert(markup);
    else await OutlineService.updateEntryTitle({ listEntry, title: `${OutlineService.getLatestText(listEntry)} ${markup}`.trim() });
  }

  async function pasteFiles(files: File[]) {
    const uploaded = await uploadFiles($injector, edit.getEntry(), files);
    await insertLater(uploaded.map((file) => MarkdownService.getMarkdownForInlineFile({ file })).join('\n'));
  }

  async function pasteWithImages(text: string) {
    const uploadFile = async (file: File) => (await uploadFiles($injector, edit.getEntry(), [file])).at(-1) as FileRecord;
    await insertLater(await MarkdownService.uploadAndReplaceInlinedImages({ text, uploadFile }));
  }

  async function onMultilineTextPasted(text: string) {
    await edit.save();
    const block = edit.getEntry();
    const { listId, uuid } = block;
    // Insert below the root, because new blocks next to it would not be visible.
    const isRoot = blocks.isRoot(block);
    const place = isRoot ? { parentUuid: uuid } : { parentUuid: entries.getParentUuids(block).at(-1) as string, beforeAnchorUuid: uuid };
    const { mayDelete } = $injector.get('QuilloryCurrentNotebookService');
    // Only an empty, childless block below the root may give way to the new ones; otherwise text
    // or children would go with it.
    const isReplaced = !edit.getText() && !isRoot && !blocks.hasChildren(block) && mayDelete();
    // Depths are absolute: in a block at depth 2, a line indented once gets depth 3. Below the
    // root one more level is added.
    const lines = MultilineTextService.getTextAndIndentationPerLine({ text }).map((line) => ({
      text: line.text,
      depth: entries.getDepth(block) + Number(isRoot) + line.indentation,
    }));
    // Without lines there is no last block to edit, and an empty block must not be removed.
    if (lines.length === 0) return;
    const created = await $injector.get('TavrinStore').runInTransaction(async ({ transactionId }) => {
      const uuids = await OutlineService.createBlocks({ ...place, lines, transactionId });
      if (isReplaced) await $injector.get('QuilloryPageService').deprecateListEntry({ listId, uuid, transactionId });
      return uuids;
    });
    if (isRoot) blocks.openCollapsedListEntry(uuid);
    await edits.startWhenShown(created[created.length - 1]);
  }

  function onPaste(event: ClipboardEvent) {
    const { clipboardData } = event;
    event.preventDefault();
    event.stopPropagation();
    if (!clipboardData) return;
    const text = MarkdownService.extractMarkdownFromClipboard(clipboardData).replace(/\r\n?/g, '\n');
    // office applications also copy text as a picture
    const isText = text.trim() && $injector.get('TavrinFileService').shouldPastedFilesBeIgnored(clipboardData);
    // The files are copied now, because the browser empties the clipboard data when the event is
    // over.
    const files = isText ? [] : [...clipboardData.files];
    // A page title takes one line, so "A\n  B" becomes "A B". This check comes first, so files
    // pasted into a title are not uploaded.
    if (edit.isPage) edit.insert(text.replace(/\s+/g, ' '));
    else if (files.length > 0) pasteFiles(files).catch(console.warn);
    else if (
      !edit.hasConflict() &&
      !MultilineTextService.isMultiline(edit.getText()) &&
      MultilineTextService.isMultilineWithListIndicators(text)
    ) {
      holdKeysDuring(() => onMultilineTextPasted(text));
    } else if (text.includes('](data:image/')) pasteWithImages(text).catch(console.warn);
    else edit.insert(text);
  }

  edit.host.addEventListener('paste', onPaste, { capture: true, signal: edit.signal });
}
