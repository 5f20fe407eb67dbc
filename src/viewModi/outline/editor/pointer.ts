/*
 * Translates mouse events on the outline into edits, menus, navigation and block selections. A
 * press on text may grow into a drag that selects blocks, and a press with Shift selects a range
 * at once. The click that follows is ignored if the pointer moved; otherwise references come
 * first, then the controls of the row, and last the inline edit. Selections live in the shared
 * selection service, and the focus moves to the container so that keys reach them.
 */
import { onScopeEnd } from '../../../binding/screen';
import { isOnText } from '../../../binding/texts/caretPlace';
import { selectOnFurtherClicks } from '../../../binding/texts/furtherClicks';
import { jQuery } from '../../../framework/jquery';
import type { ListEntry } from '../../../shared/records';
import { openBlockMenu } from './blockMenu';
import type { Editor } from './editor';
import { names } from './names';
import { editTable, previewImage } from './renderedContent';

const SHORTEST_DRAG = 10;
const ownContent = `a, table, .tavrin-code-block--multiline, [tavrin-inline-component], [${names.ignoreClicks}]`;

/** Handles clicks and drags on the rows and on the page title. */
export function followPointer(editor: Editor) {
  const { $injector, scope, element, container, listId, blocks, rows, edits } = editor;
  const entries = $injector.get('QuilloryEntriesService');
  const pages = $injector.get('QuilloryPageService');
  const selection = $injector.get('CollectionServiceSelectedEntries');
  const events = $injector.get('TavrinGlobalEventService');
  const utils = $injector.get('utils');
  const { mayEdit } = $injector.get('QuilloryCurrentNotebookService');
  const listening = new AbortController();
  const { signal } = listening;
  // Listeners on the window and the document would outlive the outline, so they end with its
  // scope.
  onScopeEnd(scope, () => listening.abort());

  const findBy = (target: Element, attribute: string) => entries.find(target.closest(`[${attribute}]`)?.getAttribute(attribute));
  const getSelectedUuids = () => selection.getSelectedListEntryUuids({ listId });

  /* --------------------------------------------------------------------------- clicks */

  /** Edits the text at the position where the click has put the browser's caret. */
  function editAtClick(event: MouseEvent, entry: ListEntry, around: Element) {
    const rendered = around.querySelector(`.${names.rendered}`) as HTMLElement;
    // A caret at or behind the end of the shown text gives no position. With "Hello" shown, caret
    // 2 is converted, while caret 5 leaves `caret` undefined.
    const shownLength = utils.getPlainTextValueOfContentEditableElement({ element: rendered, trim: true }).length;
    const isInside =
      rendered.contains(document.getSelection()?.anchorNode ?? null) && utils.getCaretPositionInElement(rendered) < shownLength;
    const rawText = $injector.get('OutlineService').getTextForEditing(entry);
    // Shown and raw positions differ: the "b" of `**bold**` is shown first but is the third raw
    // character. Convert before the edit starts, while the browser's caret is still in the
    // rendered text.
    const caret = isInside ? utils.getCaretPositionInRawTextForElement({ element: jQuery(rendered), rawText }) : undefined;
    const wasOnText = isOnText(event);
    const edit = edits.startInlineEditForBlock(entry.uuid, caret);
    // where both texts are the same, the browser selects the right word
    if (edit && rendered.textContent?.trim() !== rawText.trim()) selectOnFurtherClicks(wasOnText, () => edit.input);
  }

  /** Returns true if the click was on a reference. */
  function followReference(event: MouseEvent, target: Element): boolean {
    const task = entries.taskListEntriesByUuid$
      .getValue()
      .get(target.closest('[outline-task-uuid]')?.getAttribute('outline-task-uuid') ?? '');
    const referenced = findBy(target, 'outline-reference-uuid');
    if (!task && !referenced) return false;
    // Returning true without preventing the default lets the browser open the link itself. Shift
    // is excluded because it has its own meaning for references below.
    if (!event.shiftKey && events.didUserIntentToOpenContentInANewTab(event)) return true;
    event.preventDefault();
    event.stopPropagation();
    // The checkbox lies inside the task's element, so it must be tested before the task is opened.
    if (task && target.closest('.tavrin-checkboxes')) pages.toggleTask(task).catch(console.warn);
    else if (task) pages.openTask(task);
    else if (referenced && event.shiftKey) editor.openListEntry(referenced, event);
    else if (referenced) pages.openPage(referenced);
    return true;
  }

  function onRowClick(event: MouseEvent, entry: ListEntry, row: Element) {
    const target = event.target as Element;
    const table = target.closest<HTMLTableElement>('table.tavrin-markdown-table');
    const [dot, lineEntry] = [target.closest(`.${names.dot}`), findBy(target, names.lineUuid)];
    if (dot) openBlockMenu(editor, entry, dot);
    else if (target.closest(`.${names.toggle}`)) blocks.toggleListEntryCollapsed(entry.uuid);
    else if (lineEntry) blocks.collapseChildrenForListEntry(lineEntry);
    else if (table && mayEdit() && !target.closest('a')) editTable($injector, entry, table, target.closest('td, th')).catch(console.warn);
    else if (!target.closest(ownContent)) {
      // An image that is not one of the block's files gives undefined, and the click then starts
      // an edit like any other.
      const preview = target instanceof HTMLImageElement ? previewImage($injector, entry, target.src) : undefined;
      if (preview) preview.catch(console.warn);
      else editAtClick(event, entry, row);
    }
  }

  element.addEventListener('click', (event) => {
    const target = event.target as Element;
    // A click from the keyboard or from a script has detail 0. It has no movement of its own, so
    // the last pointer movement must not cancel it.
    const hasMoved = event.detail > 0 && events.didCursorMoveDuringLastClick();
    // Native listeners run outside AngularJS. Scheduling the digest before the early return covers
    // every outcome of the click.
    scope.$applyAsync();
    if (hasMoved || followReference(event, target) || event.shiftKey) return;
    if (getSelectedUuids().length > 0) selection.resetSelection({ listId });
    const [row, title, root] = [target.closest(`[${names.uuid}]`), target.closest(`.${names.pageTitle}`), blocks.rootEntry$.getValue()];
    const entry = findBy(target, names.uuid);
    if (row && entry) onRowClick(event, entry, row);
    else if (title && root && !target.closest('a')) editAtClick(event, root, title);
  });

  container.addEventListener('contextmenu', (event) => {
    const dot = (event.target as Element).closest(`.${names.dot}`);
    const entry = dot && findBy(dot, names.uuid);
    if (!entry || $injector.get('tavrinIsOnMobile')) return;
    event.preventDefault();
    openBlockMenu(editor, entry, dot);
  });

  // Reads the attribute of the target itself, so moving from a line onto anything else sets null
  // and ends the highlight.
  container.addEventListener('mouseover', ({ target }) => rows.hoveredLine$.setValue((target as Element).getAttribute(names.lineUuid)));
  container.addEventListener('mouseleave', () => rows.hoveredLine$.setValue(null));

  /* ------------------------------------------------------------------------ selecting */

  function selectRangeTo({ uuid }: ListEntry) {
    const focusedUuid = edits.getCurrent()?.uuid;
    const visible = blocks.visibleListEntries$.getValue().map((entry) => entry.uuid);
    // The range spans from the first to the last anchor in visible order. With a to e visible and
    // b being edited, a click on d selects b, c and d. Without an edit, the blocks already
    // selected serve as anchors, so a click inside a selection does not shrink it.
    const anchors = new Set([uuid, ...(focusedUuid ? [focusedUuid] : getSelectedUuids())]);
    const isAnchor = (candidate: string) => anchors.has(candidate);
    selection.replaceSelection({ listId, selectedUuids: visible.slice(visible.findIndex(isAnchor), visible.findLastIndex(isAnchor) + 1) });
  }

  /** Moves the focus, so that the next keys apply to the selected blocks. */
  function handOverToSelection() {
    if (getSelectedUuids().length === 0) return;
    container.focus({ preventScroll: true });
    utils.clearTextSelection();
  }

  function selectByDragging(press: MouseEvent) {
    const { events: scrolling } = $injector.get('TavrinUiDragAndDropScrollInterface');
    const dragging = new AbortController();
    const options = { signal: AbortSignal.any([signal, dragging.signal]) };
    // Kept as an offset from the first row, not as a window position, so it stays on the same
    // content when the page scrolls during the drag.
    const start = rows.toOffset(press.clientY);
    let [{ clientY }, isScrolling] = [press, false];

    function select() {
      // Scroll events carry no pointer position, so the last known `clientY` is converted again.
      const current = rows.toOffset(clientY);
      if (Math.abs(current - start) < SHORTEST_DRAG) return;
      if (!isScrolling) jQuery(element).trigger(scrolling.start);
      isScrolling = true;
      // Only crossed row edges count. With rows 28 pixels high, dragging from 5 to 20 selects
      // nothing, while 5 to 40 crosses the edge at 28 and selects both rows that share it.
      const crossed = rows.findCrossed(Math.min(start, current), Math.max(start, current));
      // Descendants come along even if they are collapsed. The set drops those that were also
      // crossed themselves.
      const selectedUuids = new Set(crossed.flatMap((entry) => [entry.uuid, ...entries.getDescendentUuids(entry)]));
      selection.replaceSelection({ listId, selectedUuids: [...selectedUuids] });
      scope.$applyAsync();
    }
    function onMove(event: MouseEvent) {
      clientY = event.clientY;
      select();
    }
    function onRelease() {
      dragging.abort();
      // The drag never got long enough, so this was a plain click and the focus stays where it is.
      if (!isScrolling) return;
      jQuery(element).trigger(scrolling.end);
      handOverToSelection();
    }
    window.addEventListener('mousemove', onMove, options);
    // Scroll events of inner elements do not bubble, so they reach the document only in the
    // capture phase.
    document.addEventListener('scroll', select, { ...options, capture: true });
    window.addEventListener('mouseup', onRelease, options);
  }

  container.addEventListener('mousedown', (event) => {
    const target = event.target as Element;
    const entry = findBy(target, names.uuid);
    if (!entry || events.isRightClick(event) || target.closest(`.${names.dot}`)) return;
    if (!event.shiftKey) {
      if (target.closest(`.${names.text}`)) selectByDragging(event);
    } else if (entry.uuid !== edits.getCurrent()?.uuid && !target.closest('a')) {
      // Keeps the browser from extending its text selection. Within the block being edited, Shift
      // keeps that native behaviour.
      event.preventDefault();
      selectRangeTo(entry);
      handOverToSelection();
      // An edit stays open while the mouse is pressed. End it right after that, or it would receive a key that follows immediately.
      window.addEventListener('mouseup', edits.end, { once: true, signal });
    }
  });
}
