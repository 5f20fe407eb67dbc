/**
 * Measures the script time that a virtualized table of 100 columns needs per animation frame while
 * it is scrolled down and to the right. One loop drives both the VirtualScroller and a small
 * hand-written row window through the same function type, and both build their DOM with the same
 * helpers, so the ratios compare the windowing and not the cells. The three cases run one after
 * another in each turn, and the pooled times of the counted turns are reduced to a median and a
 * 95th percentile. It needs a real page, because it uses the DOM and animation frames.
 */
const columnCount = 100;
const rowHeight = 32;
const columnWidth = 100;
const width = 1200;
const height = 800;
const frames = 240;

const makeRow = () => {
  const row = document.createElement('div');
  row.style.cssText = `display: flex; height: ${rowHeight}px`;
  return row;
};

const makeCell = (rowIndex: number, columnIndex: number) => {
  const cell = document.createElement('div');
  cell.style.cssText = `flex: none; width: ${columnWidth}px`;
  cell.textContent = `${rowIndex}:${columnIndex}`;
  return cell;
};

const makeContainer = () => {
  const container = document.createElement('div');
  container.style.cssText = `position: relative; overflow: hidden; width: ${width}px; height: ${height}px`;
  document.body.append(container);
  return container;
};

type ScrollTo = (scrollTop: number, scrollLeft: number) => void;

/** A minimal implementation for comparison, with fixed sizes, no sticky cells and no events. */
function makePlainWindow(rowCount: number): { scrollTo: ScrollTo; container: HTMLElement } {
  const container = makeContainer();
  const canvas = document.createElement('div');
  container.append(canvas);
  // Both ranges include `first` and exclude `end`. The child of the canvas at position i is row
  // `rows.first + i`, and each drawn row holds exactly the cells of `columns`.
  let rows = { first: 0, end: 0 };
  let columns = { first: 0, end: 0 };

  return {
    container,
    scrollTo(scrollTop, scrollLeft) {
      // One spare row is kept on either side where the table has one. A scrollTop of 16,000,000
      // gives first 499,999 and end 500,026, which is 27 rows for a container that shows 25.
      const next = {
        first: Math.max(0, Math.floor(scrollTop / rowHeight) - 1),
        end: Math.min(rowCount, Math.ceil((scrollTop + height) / rowHeight) + 1),
      };
      const nextColumns = {
        first: Math.max(0, Math.floor(scrollLeft / columnWidth) - 1),
        end: Math.min(columnCount, Math.ceil((scrollLeft + width) / columnWidth) + 1),
      };
      // Rows leave only at the top and are added only at the bottom, so callers must pass offsets
      // that do not decrease.
      while (rows.first < rows.end && rows.first < next.first) {
        canvas.firstElementChild!.remove();
        rows.first += 1;
      }
      // No row is left on the first call or after a jump beyond the window, so the range restarts
      // at the new position instead of filling the gap.
      if (rows.first === rows.end) rows = { first: next.first, end: next.first };
      for (let index = rows.first; index < rows.end; index++) {
        const row = canvas.children[index - rows.first];
        for (let column = columns.first; column < nextColumns.first; column++) row.firstElementChild!.remove();
        for (let column = columns.end; column < nextColumns.end; column++) row.append(makeCell(index, column));
      }
      // Set after the loop above, which needs the old range to know which cells to remove and add,
      // and before the loop below, which draws new rows with the new range.
      columns = nextColumns;
      for (; rows.end < next.end; rows.end++) {
        const row = makeRow();
        for (let column = columns.first; column < columns.end; column++) row.append(makeCell(rows.end, column));
        canvas.append(row);
      }
      // The canvas holds just the drawn part, so it is shifted by the distance from its first row
      // to the offset. For row 499,999 at 16,000,000 that is -32 pixels.
      const x = columns.first * columnWidth - scrollLeft;
      const y = rows.first * rowHeight - scrollTop;
      canvas.style.transform = `translate3d(${x}px, ${y}px, 0)`;
    },
  };
}

/** Returns the script time of each frame while scrolling by three rows per frame, and sometimes by a column. */
async function scroll(scrollTo: ScrollTo, startRow: number) {
  const times: number[] = [];
  for (let frame = 0; frame < frames; frame++) {
    await new Promise(requestAnimationFrame);
    const started = performance.now();
    // The column advances every tenth frame, so the last frame, 239, is at column 23.
    scrollTo((startRow + 3 * frame) * rowHeight, Math.floor(frame / 10) * columnWidth);
    times.push(performance.now() - started);
  }
  // skip the first frame, which draws everything
  return times.slice(1);
}

/**
 * Sorts a copy. Four counted turns of 239 times give 956 values, of which 0.5 picks index 478 and
 * 0.95 picks index 908.
 */
const share = (times: number[], part: number) => times.toSorted((a, b) => a - b)[Math.floor(times.length * part)];

/** Scrolls a table of 100 columns, and compares it with a shorter one and with rows drawn by a minimal implementation. */
export default async () => {
  // imported here, because the runner first reads this file outside of a page
  const { jQuery } = await import('../src/framework/jquery');
  const { VirtualScroller } = await import('../src/ui/gridVirtualizer/api');

  const scrollGrid = async (rowCount: number, startRow: number) => {
    const container = makeContainer();
    const api = VirtualScroller({
      container: jQuery(container),
      rowCount,
      columnCount,
      rowHeight,
      columnWidth,
      useNativeScrollingWhenPossible: false,
      skipParameterValidation: true,
      // one rendering per frame
      fps: 1000,
      renderRow: () => jQuery(makeRow()),
      renderColumn: ({ rowIndex, columnIndex }) => jQuery(makeCell(rowIndex, columnIndex)),
    });
    await new Promise(requestAnimationFrame);
    const times = await scroll((scrollTop, scrollLeft) => {
      api.scrollTop(scrollTop);
      api.scrollLeft(scrollLeft);
    }, startRow);
    const lastRow = startRow + 3 * (frames - 1);
    // The check reads the DOM, so drawing that the scroller may have postponed gets a moment to
    // finish. Column 30 is outside the first view and inside the last one, so its text proves that
    // both directions were followed.
    await new Promise((resolve) => setTimeout(resolve, 20));
    if (!api.isRowRendered({ rowIndex: lastRow }) || !container.textContent!.includes(`${lastRow}:30`))
      throw new Error('The grid did not follow.');
    api.destroy();
    container.remove();
    return times;
  };

  const times = { plain: [] as number[], short: [] as number[], long: [] as number[] };
  // take turns, so that the machine affects all results equally; the first turn is a warm-up
  for (let turn = 0; turn < 5; turn++) {
    const plainWindow = makePlainWindow(1_000_000);
    const plain = await scroll(plainWindow.scrollTo, 500_000);
    plainWindow.container.remove();
    const short = await scrollGrid(1000, 100);
    const long = await scrollGrid(1_000_000, 500_000);
    if (turn === 0) continue;
    times.plain.push(...plain);
    times.short.push(...short);
    times.long.push(...long);
  }

  return {
    '1,000,000 rows: median script time of a frame, ms': share(times.long, 0.5),
    '1,000,000 rows: 95th percentile, ms': share(times.long, 0.95),
    'median beside 1,000 rows': share(times.long, 0.5) / share(times.short, 0.5),
    '95th percentile beside 1,000 rows': share(times.long, 0.95) / share(times.short, 0.95),
    'median beside a plain window of rows': share(times.long, 0.5) / share(times.plain, 0.5),
    '95th percentile beside a plain window of rows': share(times.long, 0.95) / share(times.plain, 0.95),
  };
};
