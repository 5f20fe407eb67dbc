import { printingEvent } from '../../binding/directives/observeSize';
import type { Injector } from '../../framework/injectables';
import type { Uuid } from '../../shared/records';
import type { DragAdapter, Drake, ScrollerConfig, VirtualScrollerApi, Wrapper } from '../../ui/contracts';
import type { makeRetries } from '../entryData/retries';
import type { RowPool } from './rowPool';
import type { TreeEntries } from './treeEntries';
import type { TreeRows } from './treeRows';

export type EntryScroller = ReturnType<typeof makeEntryScroller>;

/** Shows rows in a virtually scrolled list. It keeps its rows while it is not mounted. A drag moves them in place. */
export function makeEntryScroller(
  $injector: Injector,
  pool: RowPool,
  { rows$, completeAround }: TreeEntries,
  attempt: ReturnType<typeof makeRetries>,
) {
  const VirtualScroller = $injector.get('VirtualScroller');
  const rowHeight = $injector.get('TavrinBadgeUtils').getMinHeightForBadge();
  let rows = rows$.getValue();
  let scroller: VirtualScrollerApi | undefined;
  let container: Wrapper | undefined;
  let dragAdapter: DragAdapter | undefined;
  /** Set during a redraw: the rows not requested again so far. The other rows stay in the page and so keep the focus and the caret. */
  let unclaimed: Set<Element> | undefined;
  /** The row to keep in view while real heights replace the estimated ones, until the user presses the pointer. */
  let revealedUuid: Uuid | undefined;

  const contains = (element: Element) => Boolean(container?.[0].contains(element));
  /** The heights of rows that are higher than the default, as reported by the observer. Reading them would force a layout while scrolling. */
  const heights = new Map<Uuid, number>();
  const heightOf = (uuid: Uuid | undefined) => heights.get(uuid ?? '') ?? rowHeight;
  /** Only rows that have been in view are measured. */
  const heightAt = (rowIndex: number) => heightOf(rows.heldAt(rowIndex)?.uuid);
  const resizeObserver = new ResizeObserver((resized) => {
    let isOutdated = false;
    for (const { target, borderBoxSize } of resized) {
      const [{ blockSize }] = borderBoxSize;
      const uuid = pool.uuidOf(target);
      if (target === container?.[0]) isOutdated = true;
      else if (contains(target) && blockSize > 0 && Math.abs(heightOf(uuid) - blockSize) >= 1) {
        heights.set(uuid, blockSize);
        isOutdated = true;
      }
    }
    // Wait for the next frame: measuring renders more rows, which the observer may not report within this frame.
    if (revealedUuid || isOutdated) requestAnimationFrame(measure);
  });

  function scrollToRevealed() {
    const rowIndex = rows.indexOf(revealedUuid);
    if (rowIndex !== -1) scroller?.scrollTo({ rowIndex, minimalMovement: true });
  }
  function measure() {
    scroller?.sizeChanged();
    scrollToRevealed();
  }

  function release(row: Element) {
    resizeObserver.unobserve(row);
    // The other list may already have taken over the row.
    if (contains(row)) pool.park(row, rows.indexOf(pool.uuidOf(row)) !== -1);
  }

  function redraw() {
    if (!scroller) return;
    unclaimed = new Set();
    scroller.rerenderViewport({ newRowCount: rows.length });
    unclaimed.forEach(release);
    unclaimed = undefined;
  }

  async function completeRows() {
    if (!scroller) return;
    const { firstIndex, lastIndex } = scroller.getViewport().rows.partiallyVisible;
    const completed = await completeAround(rows, firstIndex, lastIndex);
    if (completed.length === 0) return;
    pool.redraw(completed);
    await completeRows();
  }
  const completeRowsInView = () => void attempt(completeRows);

  return {
    contains,
    getRows: () => rows,
    getApi: () => scroller,
    reveal(uuid: Uuid) {
      revealedUuid = uuid;
      scrollToRevealed();
    },

    /** `draggedIndex` is the new place of the dragged row. */
    show(next: TreeRows, draggedIndex?: number) {
      const isSameOrder = next.isSameOrder(rows);
      const addedIndex = isSameOrder || draggedIndex !== undefined ? undefined : next.findAdded(rows);
      rows = next;
      rows.forEachHeld(pool.update);
      if (draggedIndex !== undefined) dragAdapter?.setDragIndex(draggedIndex);
      // The other rows stay where they are in the page.
      if (addedIndex !== undefined && scroller) scroller.addRowAt({ rowIndex: addedIndex });
      else if (!isSameOrder) redraw();
      completeRowsInView();
    },

    followDrags(drake: Drake) {
      dragAdapter = VirtualScroller.DragulaRowAdapter({
        drake,
        moveDataOfRow({ oldRowIndex, newRowIndex }) {
          rows = rows.moved(oldRowIndex, newRowIndex);
        },
        removeDataOfRow({ rowIndex }) {
          rows = rows.without(rowIndex);
        },
        addDataOfRow({ row, rowIndex }) {
          const entry = pool.entryOf(row[0]);
          if (entry) rows = rows.inserted(rowIndex, entry);
          resizeObserver.observe(row[0]);
        },
      });
    },

    /** Returns a function that unmounts the list. */
    mount(element: Wrapper) {
      const config: ScrollerConfig = {
        container: element,
        rowCount: rows.length,
        rowHeight,
        dynamicRowHeight: true,
        getDynamicRowHeight: ({ rowIndex }) => heightAt(rowIndex),
        preRenderRows: 5,
        minHeightScrollbarY: 20,
        skipParameterValidation: true,
        useNativeScrollingWhenPossible: $injector.get('tavrinIsOnMobile'),
        renderRow({ rowIndex }) {
          const row = pool.take(rows.at(rowIndex)!);
          unclaimed?.delete(row[0]);
          resizeObserver.observe(row[0]);
          return row;
        },
        refillRow({ row, rowIndex }) {
          if (!pool.refill(row[0], rows.at(rowIndex)!)) return false;
          // The observer reports a height only once, and this row now shows another entry.
          resizeObserver.unobserve(row[0]);
          resizeObserver.observe(row[0]);
          return true;
        },
        onAfterRender() {
          pool.drawFilled();
          completeRowsInView();
        },
        onBeforeRowRemoved({ row }) {
          const uuid = pool.uuidOf(row[0]);
          if (unclaimed && rows.indexOf(uuid) !== -1) unclaimed.add(row[0]);
          else release(row[0]);
          return false;
        },
      };
      const mounted = VirtualScroller(dragAdapter?.attachToConfig(config) ?? config);
      [container, scroller] = [element, mounted];
      resizeObserver.observe(element[0]);
      const fitToPaper = () => mounted.sizeChanged();
      addEventListener(printingEvent, fitToPaper);
      const forgetRevealed = () => {
        revealedUuid = undefined;
      };
      for (const type of ['wheel', 'pointerdown']) element[0].addEventListener(type, forgetRevealed, { capture: true, passive: true });
      const markAsUsed = ({ target }: Event) => {
        const row = (target as Element).closest('[selection-key]');
        if (row) pool.markAsUsed(row);
      };
      for (const type of ['pointerdown', 'touchstart', 'focusin', 'drop'])
        element[0].addEventListener(type, markAsUsed, { capture: true, passive: true });
      return () => {
        pool.discardRowsIn(element[0]);
        mounted.destroy({ clearDOM: false });
        removeEventListener(printingEvent, fitToPaper);
        // When the dialog is docked, the new one opens before the old one has closed.
        if (scroller !== mounted) return;
        resizeObserver.disconnect();
        [container, scroller] = [undefined, undefined];
      };
    },
  };
}
