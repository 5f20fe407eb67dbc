import { difference } from 'lodash-es';
import { whenComposed } from '../../../binding/keys/typeAhead';
import { textTypes } from '../../../shared/constants/texts';
import type { ListEntry, Uuid } from '../../../shared/records';
import { mergeTexts } from '../../../shared/utils/texts/mergeTexts';
import type { Editor } from './editor';
import type { Edit } from './inlineEdit';

/**
 * Editing steps that change blocks. Each first saves the typed text outside its transaction, so that undoing a split or a join restores
 * the text as it was right before.
 */
export function makeSteps({ $injector, blocks, edits, container }: Editor, edit: Edit) {
  const entries = $injector.get('QuilloryEntriesService');
  const OutlineService = $injector.get('OutlineService');
  const { deprecateListEntry } = $injector.get('QuilloryPageService');
  const { mayDelete } = $injector.get('QuilloryCurrentNotebookService');
  const TavrinStore = $injector.get('TavrinStore');
  const { getDepth } = entries;
  const { uuid } = edit;
  const getParentUuid = (entry: ListEntry) => entries.getParentUuids(entry).at(-1) as Uuid;

  /** The text as it was last typed, without what the browser's undo has taken back since. */
  let typed: string | undefined;
  const noteTyped = (event: Event) => {
    if (!(event as InputEvent).inputType?.startsWith('history')) typed = edit.getText().trim();
  };
  edit.input.addEventListener('input', noteTyped, { signal: edit.signal });

  /** Lets redo repeat what was typed and undone in this editor. The browser's own history ends with the editor. */
  function keepTypedForRedo() {
    const [former, mine] = [edit.getText().trim(), typed];
    if (mine === undefined || mine === former) return;
    TavrinStore.addRedo(async () => {
      const listEntry = entries.find(uuid);
      if (!listEntry) return;
      const toTextValue = (text: string) => ({ text, textType: textTypes.MARKDOWN });
      const theirs = OutlineService.getTextForEditing(listEntry);
      const title = mergeTexts(toTextValue(former), toTextValue(mine), toTextValue(theirs)).withBoth.text;
      await (edit.isPage ? OutlineService.updatePageTitle({ listEntry, title }) : OutlineService.updateEntryTitle({ listEntry, title }));
    });
  }

  async function insertBlockAbove(listEntry: ListEntry) {
    const parentUuid = getParentUuid(listEntry);
    const siblings = entries.findAll([parentUuid]).flatMap(entries.getChildUuids);
    await OutlineService.createBlock({ parentUuid, beforeAnchorUuid: siblings[siblings.indexOf(uuid) - 1] ?? null });
    edit.input.scrollIntoView({ block: 'nearest' });
  }

  /** Handles Enter. */
  async function split() {
    const [text, { end: caret }] = [edit.getText(), edit.getSelection()];
    const [before, after] = [text.slice(0, caret), text.slice(caret)];
    await edit.save();
    const listEntry = edit.getEntry();
    const isRoot = blocks.isRoot(listEntry);
    if (!isRoot && !text && getDepth(listEntry) > blocks.getRootDepth() + 1) return blocks.decreaseDepthOfConnectedListEntry({ listEntry });
    if (!isRoot && !before) return insertBlockAbove(listEntry);

    if (isRoot) blocks.openCollapsedListEntry(uuid);
    const next = blocks.getNeighbour(uuid, 1);
    const becomesFirstChild = isRoot || (next && entries.getParentUuids(next).includes(uuid));
    const place = becomesFirstChild
      ? { parentUuid: uuid, beforeAnchorUuid: null }
      : { parentUuid: getParentUuid(listEntry), beforeAnchorUuid: uuid };
    if (!after.trim()) return edits.startWhenShown(await OutlineService.createBlock(place));

    await whenComposed();
    edit.setSavedText(before, caret);
    try {
      const created = await TavrinStore.runInTransaction(async ({ transactionId }) => {
        await OutlineService.updateEntryTitle({ listEntry, title: before, transactionId });
        return OutlineService.createBlock({ ...place, title: after, transactionId });
      });
      await edits.startWhenShown(created, 0);
    } catch (error) {
      edit.setSavedText(text, caret);
      throw error;
    }
  }

  /** Appends the text to the upper block and deletes the lower one. */
  const join = (upper: ListEntry, lower: ListEntry, title: string | undefined) =>
    TavrinStore.runInTransaction(async ({ transactionId }) => {
      if (title !== undefined) await OutlineService.updateEntryTitle({ listEntry: upper, title, transactionId });
      await deprecateListEntry({ listId: lower.listId, uuid: lower.uuid, transactionId });
    });

  /** Handles Backspace at the start of a block. The first block of a page has nothing to join, and is only deleted if it is empty. */
  async function joinWithPrevious() {
    const text = edit.getText().trim();
    const [listEntry, previous] = [edit.getEntry(), blocks.getNeighbour(uuid, -1)];
    if (!mayDelete() || blocks.hasChildren(listEntry) || blocks.isRoot(listEntry) || (text && !previous)) return;
    await edit.save();
    const previousText = previous ? OutlineService.getTextForEditing(entries.find(previous.uuid) ?? previous) : '';
    await join(previous ?? listEntry, listEntry, text ? previousText + text : undefined);
    edit.abort();
    if (previous) edits.startInlineEditForBlock(previous.uuid, previousText.length);
    else container.focus();
  }

  /** Handles Delete at the end of a block. */
  async function joinWithNext(next: ListEntry) {
    if (!mayDelete() || blocks.hasChildren(next)) return;
    const text = edit.getText().slice(0, edit.getSelection().end).trimStart();
    await edit.save();
    const title = text + OutlineService.getTextForEditing(entries.find(next.uuid) ?? next);
    await join(edit.getEntry(), next, title);
    edit.setSavedText(title, text.length);
  }

  /** Collapses the block first, so that the move does not count its descendants as rows. */
  async function moveBlockAndKeepFocus(step: 1 | -1) {
    blocks.collapseListEntry(uuid);
    const passed = blocks.getNeighbour(uuid, step);
    const root = blocks.rootEntry$.getValue();
    if (!passed || !root) return;
    const beyond = blocks.getNeighbour(uuid, 2 * step);
    const place =
      step > 0
        ? { anchor: passed, targetDepth: getDepth(beyond ?? passed) }
        : { anchor: beyond ?? root, targetDepth: beyond ? getDepth(passed) : getDepth(root) + 1 };
    await OutlineService.move({ listEntry: edit.getEntry(), ...place });
    edit.input.scrollIntoView({ block: 'nearest' });
  }

  /** Undoes or redoes the last step, and keeps the caret as close to its position as possible. */
  async function revert(direction: 'undo' | 'redo') {
    const { end: caret } = edit.getSelection();
    const isAtEnd = caret === edit.getText().length;
    const getShown = () => blocks.visibleListEntries$.getValue().map((entry) => entry.uuid);
    const shown = getShown();
    const index = shown.indexOf(uuid);
    if (direction === 'undo') keepTypedForRedo();
    edit.end();
    await OutlineService.whenSaved();
    try {
      await TavrinStore[direction]();
    } catch (error) {
      const ToastService = $injector.get('ToastService');
      const { instant } = $injector.get('$translate');
      const title = instant(direction === 'undo' ? 'UNDO_FAILED' : 'REDO_FAILED');
      ToastService.create({ type: ToastService.ERROR, title, message: instant((error as Error).message), timeout: 3000 });
    }
    // If the block is gone, continue in the one that was restored, or else in the nearest one, preferably above.
    const restored = difference(getShown(), shown);
    const target = [uuid, ...restored, ...shown.slice(0, index).reverse(), ...shown.slice(index)].find(
      (candidate) => blocks.indexOf(candidate) >= 0,
    );
    if (target) edits.startInlineEditForBlock(target, target === uuid && !isAtEnd ? caret : undefined);
    else container.focus();
  }

  /** Handles Enter in the title of a page. */
  async function continueBelowTitle() {
    const wasCleared = !edit.getText().trim() && edit.isChanged();
    // A title that another page has stays in the editor.
    if (!wasCleared) await edit.save();
    edit.end();
    await OutlineService.whenSaved();
    if (wasCleared) container.focus();
    else await edits.startWhenShown(await OutlineService.createBlock({ parentUuid: uuid, beforeAnchorUuid: null }));
  }

  async function createSiblingRightAfter() {
    await edit.save();
    const listEntry = edit.getEntry();
    const place = blocks.isRoot(listEntry) ? { parentUuid: uuid } : { parentUuid: getParentUuid(listEntry), beforeAnchorUuid: uuid };
    await edits.startWhenShown(await OutlineService.createBlock(place));
  }

  async function changeDepth(amount: 1 | -1) {
    await edit.save();
    const change = amount > 0 ? blocks.increaseDepthOfConnectedListEntry : blocks.decreaseDepthOfConnectedListEntry;
    await change({ listEntry: edit.getEntry() });
  }

  return { split, joinWithPrevious, joinWithNext, moveBlockAndKeepFocus, revert, continueBelowTitle, createSiblingRightAfter, changeDepth };
}
