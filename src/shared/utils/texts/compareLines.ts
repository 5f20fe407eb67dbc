/** The former lines `from` to `to` (exclusive) were replaced by the present lines `start` to `end`. */
export interface ChangedLines {
  from: number;
  to: number;
  start: number;
  end: number;
}

/** Returns the present place of a former line. For a changed line it is the place of its replacement. */
export function movedLine(changes: readonly ChangedLines[], line: number): number {
  const change = changes.findLast(({ from }) => from <= line);
  if (!change) return line;
  const { from, to, start, end } = change;
  return line < to ? Math.min(start + line - from, Math.max(start, end - 1)) : end + line - to;
}

type Pair = readonly [former: number, present: number];

/** Largest table for comparing two parts without a common unique line. Larger parts count as replaced as a whole. */
const LARGEST_TABLE = 250_000;

/** Returns the most pairs that are in the same order in both texts. The pairs must be sorted by their first line. */
function longestRising(pairs: readonly Pair[]): Pair[] {
  const ends: number[] = [];
  const previous: number[] = [];
  for (const [index, [, line]] of pairs.entries()) {
    let [low, high] = [0, ends.length];
    while (low < high) {
      const middle = (low + high) >> 1;
      if (pairs[ends[middle]][1] < line) low = middle + 1;
      else high = middle;
    }
    previous[index] = low ? ends[low - 1] : -1;
    ends[low] = index;
  }
  const rising: Pair[] = [];
  for (let at = ends.at(-1) ?? -1; at >= 0; at = previous[at]) rising.push(pairs[at]);
  return rising.reverse();
}

/** Pairs the lines that occur exactly once in both texts. */
function pairUniqueLines(former: readonly string[], present: readonly string[]): Pair[] {
  const index = (lines: readonly string[]) => {
    const places = new Map<string, number>();
    for (const [at, line] of lines.entries()) places.set(line, places.has(line) ? -1 : at);
    return places;
  };
  const others = index(present);
  const pairs = [...index(former)].map(([line, at]): Pair => [at, others.get(line) ?? -1]);
  return longestRising(pairs.filter(([at, other]) => at >= 0 && other >= 0));
}

/** Pairs as many equal lines as possible, with a table of all combinations. */
function pairByTable(former: readonly string[], present: readonly string[]): Pair[] {
  const [height, width] = [former.length, present.length];
  if (height * width > LARGEST_TABLE) return [];
  const lengths = Array.from({ length: height + 1 }, () => new Uint32Array(width + 1));
  for (let row = height - 1; row >= 0; row--) {
    for (let column = width - 1; column >= 0; column--) {
      lengths[row][column] =
        former[row] === present[column] ? lengths[row + 1][column + 1] + 1 : Math.max(lengths[row + 1][column], lengths[row][column + 1]);
    }
  }
  const pairs: Pair[] = [];
  for (let [row, column] = [0, 0]; row < height && column < width; ) {
    if (former[row] === present[column]) pairs.push([row++, column++]);
    else if (lengths[row + 1][column] >= lengths[row][column + 1]) row++;
    else column++;
  }
  return pairs;
}

/**
 * Compares two texts line by line. Lines that occur once in both texts divide them into short parts, so the work stays small for
 * long texts too.
 */
export function compareLines(former: readonly string[], present: readonly string[]): ChangedLines[] {
  const changes: ChangedLines[] = [];
  function compare(from: number, to: number, start: number, end: number, pair: typeof pairByTable) {
    while (from < to && start < end && former[from] === present[start]) [from, start] = [from + 1, start + 1];
    while (from < to && start < end && former[to - 1] === present[end - 1]) [to, end] = [to - 1, end - 1];
    if (from === to && start === end) return;
    const pairs = from === to || start === end ? [] : pair(former.slice(from, to), present.slice(start, end));
    if (pairs.length === 0 && pair === pairByTable) {
      changes.push({ from, to, start, end });
      return;
    }
    const [offset, otherOffset] = [from, start];
    for (const [line, other] of [...pairs, [to - offset, end - otherOffset]]) {
      compare(from, offset + line, start, otherOffset + other, pairByTable);
      [from, start] = [offset + line + 1, otherOffset + other + 1];
    }
  }
  compare(0, former.length, 0, present.length, pairUniqueLines);
  return changes;
}
