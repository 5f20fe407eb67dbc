import { blockOf, type Clone } from './blocks';

/** The time in ms without scrolling after which the rows are moved. */
const restMilliseconds = 200;
/** The number of rows that can be moved within a frame. */
const rowsPerFrame = 4;

interface Shown {
  /** The node before the first row. */
  start: ChildNode;
  /** The rows in their final order. */
  rows: readonly Clone[];
  /** The index of a row that already existed, if any. It keeps its position, so that its neighbours do not move either. */
  stayed: number;
}

const pending = new Map<Node, (held: Element) => void>();
let drags = 0;

/** Keeps the rows in order until the end of a drag, because the drag relies on their positions. The dragged element is not moved. */
export function keepRowsInOrder(held: Element): () => void {
  for (const sort of [...pending.values()]) sort(held);
  drags += 1;
  return () => {
    drags -= 1;
  };
}

const elementOf = (row: Clone): HTMLElement => row[0];

/**
 * Moving a row takes the browser as long as creating it, because its styles and layout are computed again. So recycled rows are not
 * moved while the user scrolls, but positioned with `order`. Their DOM order is corrected after scrolling, a few rows at a time while
 * the browser is idle. The parent must be a flex container with one column.
 */
export function makeLateOrder(findStaying: (oldPositions: number[], fixed?: number) => Set<number>) {
  let shown: Shown | undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;

  function sort({ start, rows }: Shown, limit: number, held: Element | null = null) {
    const parent = start.parentNode;
    const places = new Map([...(parent?.childNodes ?? [])].map((node, index) => [node as Node, index]));
    const positions = rows.map((row) => places.get(elementOf(row)) ?? -1);
    // one row is somewhere else, for example while it is swiped
    if (positions.includes(-1)) return sortSoon(restMilliseconds);

    // Moving a row removes its focus, and under the pointer it would flicker and lose a click.
    const focused = rows.findIndex((row) => elementOf(row).contains(document.activeElement));
    const fixed = focused === -1 ? rows.findIndex((row) => elementOf(row).contains(held) || elementOf(row).matches(':hover')) : focused;
    const staying = findStaying(positions, fixed);
    let last: ChildNode = start;
    let moved = 0;
    for (const [index, row] of rows.entries()) {
      const nodes = blockOf(row).get() as ChildNode[];
      if (!staying.has(index)) {
        if (moved === limit) return sortSoon(0);
        last.after(...nodes);
        moved += 1;
      }
      last = nodes.at(-1)!;
    }
    clearTimeout(timer);
    shown = undefined;
    if (parent) pending.delete(parent);
    for (const row of rows) elementOf(row).style.order = '';
  }

  function sortSoon(delay: number) {
    clearTimeout(timer);
    timer = setTimeout(() => {
      const waiting = shown;
      const sortSome = () => {
        // the user may have continued to scroll
        if (waiting && shown === waiting) sort(waiting, rowsPerFrame);
      };
      if (window.requestIdleCallback) window.requestIdleCallback(sortSome, { timeout: restMilliseconds });
      else sortSome();
    }, delay);
  }

  return {
    /** Whether rows may be moved later. Once some are out of order, this also applies to all others. */
    isAllowed: () => drags === 0 || shown !== undefined,
    isPending: () => shown !== undefined,
    show(next: Shown) {
      const { start, rows } = next;
      const stayed = Math.max(0, next.stayed);
      const first = rows.length > 0 ? Number(elementOf(rows[stayed]).style.order) - stayed : 0;
      rows.forEach((row, index) => {
        const { style } = elementOf(row);
        const order = String(first + index);
        if (style.order !== order) style.order = order;
      });
      shown = next;
      pending.set(start.parentNode!, (held) => shown && sort(shown, Number.POSITIVE_INFINITY, held));
      sortSoon(restMilliseconds);
    },
  };
}
