import { compareLines } from './compareLines';

/** The characters `from` to `to` (exclusive) are replaced by `insert`. */
export interface TextChange {
  from: number;
  to: number;
  insert: string;
}

const toLines = (text: string) => text.split(/(?<=\n)/);

/** Returns what has to be replaced in a text to get another one. Lines that are in both stay as they are. */
export function findTextChanges(before: string, after: string): TextChange[] {
  const [former, present] = [toLines(before), toLines(after)];
  let [at, line] = [0, 0];
  return compareLines(former, present).map((change) => {
    const { from, to, start, end } = change;
    for (; line < from; line++) at += former[line].length;
    const old = former.slice(from, to).join('');
    const insert = present.slice(start, end).join('');
    const longest = Math.min(old.length, insert.length);
    let [head, tail] = [0, 0];
    while (head < longest && old[head] === insert[head]) head++;
    while (tail < longest - head && old.at(-1 - tail) === insert.at(-1 - tail)) tail++;
    return { from: at + head, to: at + old.length - tail, insert: insert.slice(head, insert.length - tail) };
  });
}

/** Returns the new position of the caret after the changes, so that it stays in its line. */
export function moveCaret(changes: readonly TextChange[], position: number): number {
  let moved = position;
  for (const { from, to, insert } of changes) {
    if (position < from) break;
    // at the start of a line, whole lines are inserted above the caret
    const isBehind = position > to || (position === to && (from < to || insert.endsWith('\n')));
    if (isBehind) moved += insert.length - (to - from);
    else moved += Math.min(position - from, insert.length) - (position - from);
  }
  return moved;
}
