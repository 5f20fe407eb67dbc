import { blockOf, type Clone } from './blocks';

/** After so many milliseconds without scrolling, rows are moved to their places. */
const restMilliseconds = 200;
/** As many as fit into a frame. */
const rowsPerFrame = 4;

interface Shown {
  /** The rows stand behind it. */
  start: ChildNode;
  /** As they are to stand. */
  rows: readonly Clone[];
  /** One that was there before, if any: it keeps its number, and so do its neighbours. */
  stayed: number;
}

const pending = new Map<Node, (held: Element) => void>();
let drags = 0;

/** For a drag, which relies on where rows stand: until the end of it they all stand in order. The held one is not moved. */
export function keepRowsInOrder(held: Element): () => void {
  for (const sort of [...pending.values()]) sort(held);
  drags += 1;
  return () => {
    drags -= 1;
  };
}

const elementOf = (row: Clone): HTMLElement => row[0];

/**
 * Moving a row costs the browser as much as making it: all its styles and its layout are computed again. Rows that are recycled
 * while the user scrolls therefore stay where they are, and `order` shows them in their places. The page itself is put in
 * order when the scrolling has ended, a few rows in each idle moment. Their parent must be a flexible column.
 */
export function makeLateOrder(findStaying: (oldPositions: number[], fixed?: number) => Set<number>) {
  let shown: Shown | undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;

  function sort({ start, rows }: Shown, limit: number, held: Element | null = null) {
    const parent = start.parentNode;
    const places = new Map([...(parent?.childNodes ?? [])].map((node, index) => [node as Node, index]));
    const positions = rows.map((row) => places.get(elementOf(row)) ?? -1);
    // one is elsewhere, as when it is swiped
    if (positions.includes(-1)) return sortSoon(restMilliseconds);

    // a row loses the focus when it moves, and under the pointer it would flicker and miss the end of a click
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
        // the user may have gone on scrolling
        if (waiting && shown === waiting) sort(waiting, rowsPerFrame);
      };
      if (window.requestIdleCallback) window.requestIdleCallback(sortSome, { timeout: restMilliseconds });
      else sortSome();
    }, delay);
  }

  return {
    /** Whether rows may move late now. Once some have, all others must too. */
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
