import { indentLess, indentMore, redo, selectAll, undo } from '@codemirror/commands';
import { insertNewlineContinueMarkupCommand } from '@codemirror/lang-markdown';
import { type ChangeSpec, EditorSelection, type EditorState, type Line } from '@codemirror/state';
import type { EditorView } from '@codemirror/view';

type Command = (view: EditorView) => boolean;

/** Toggles the numbers of lines. An empty line gets a number only if none of the lines before it has got one. */
export function numberLines(lines: readonly string[]): string[] {
  let number = 1;
  return lines.map((line) => {
    if (/^\d\. /.test(line)) return line.slice(3);
    if (!line && number > 1) return line;
    number += 1;
    return `${number - 1}. ${line}`;
  });
}

/** Adds bullets, or removes them if every line has one. */
export function toggleBullets(lines: readonly string[]): string[] {
  const bullet = /^(\s*)[-*+] /;
  const filled = lines.filter((line) => line.trim());
  if (filled.length && filled.every((line) => bullet.test(line))) return lines.map((line) => line.replace(bullet, '$1'));
  return lines.map((line) => (bullet.test(line) || (!line.trim() && lines.length > 1) ? line : line.replace(/^\s*/, '$&- ')));
}

const linesOf = (state: EditorState, from: number, to: number): Line[] => {
  const lines = [state.doc.lineAt(from)];
  while (lines.at(-1)!.to < to) lines.push(state.doc.line(lines.at(-1)!.number + 1));
  return lines;
};

/** Replaces the lines of each selection, and moves the cursor after the last one. */
const rewriteLines =
  (rewrite: (lines: readonly string[]) => string[]): Command =>
  (view) => {
    const { state } = view;
    const changes: ChangeSpec[] = [];
    let end = 0;
    for (const { from, to } of state.selection.ranges) {
      const lines = linesOf(state, from, to);
      const rewritten = rewrite(lines.map(({ text }) => text));
      for (const [index, line] of lines.entries()) changes.push({ from: line.from, to: line.to, insert: rewritten[index] });
      end = lines.at(-1)!.to;
    }
    const change = state.changes(changes);
    view.dispatch({ changes: change, selection: { anchor: change.mapPos(end, 1) }, scrollIntoView: true, userEvent: 'input' });
    return true;
  };

/** Adds markers around each selection, or removes existing ones. At the end of marked text, the cursor moves behind the marker. */
const toggleMarks =
  (mark: string): Command =>
  (view) => {
    const { state } = view;
    const isMarked = (from: number, to: number) =>
      state.sliceDoc(from - mark.length, from) === mark && state.sliceDoc(to, to + mark.length) === mark;
    const isBeforeClosingMark = (position: number) =>
      state.sliceDoc(position, position + mark.length) === mark &&
      state.sliceDoc(state.doc.lineAt(position).from, position).split(mark).length % 2 === 0;
    view.dispatch(
      state.changeByRange(({ from, to }) => {
        const inner = { from: from + mark.length, to: to - mark.length };
        if (from >= mark.length && isMarked(from, to)) {
          const changes = [
            { from: from - mark.length, to: from },
            { from: to, to: to + mark.length },
          ];
          return { changes, range: EditorSelection.range(from - mark.length, to - mark.length) };
        }
        if (inner.to >= inner.from && isMarked(inner.from, inner.to)) {
          const changes = [
            { from, to: inner.from },
            { from: inner.to, to },
          ];
          return { changes, range: EditorSelection.range(from, inner.to - mark.length) };
        }
        if (from === to && isBeforeClosingMark(from)) return { range: EditorSelection.cursor(from + mark.length) };
        const changes = [
          { from, insert: mark },
          { from: to, insert: mark },
        ];
        return { changes, range: EditorSelection.range(from + mark.length, to + mark.length) };
      }),
      { scrollIntoView: true, userEvent: 'input' },
    );
    return true;
  };

const fence = '```';

/** Encloses the selected lines in code fences, which are on separate lines. */
const toggleCodeBlock: Command = (view) => {
  const { state } = view;
  const { from, to } = state.selection.main;
  const lines = linesOf(state, from, to);
  const [first, last] = [lines[0], lines.at(-1)!];
  const before = first.number > 1 ? state.doc.line(first.number - 1) : null;
  const after = last.number < state.doc.lines ? state.doc.line(last.number + 1) : null;
  const isFenced = before?.text.startsWith(fence) && after?.text.trim() === fence;
  const changes = isFenced
    ? [
        { from: before!.from, to: first.from },
        { from: last.to, to: after!.to },
      ]
    : [
        { from: first.from, insert: `${fence}\n` },
        { from: last.to, insert: `\n${fence}` },
      ];
  const change = state.changes(changes);
  const selection = EditorSelection.range(change.mapPos(from, 1), change.mapPos(to, from === to ? 1 : -1));
  view.dispatch({
    changes: change,
    selection: isFenced || from !== to ? selection : { anchor: first.from + 4 + from - first.from },
    userEvent: 'input',
  });
  return true;
};

const tableTemplate = '| A | B | C |\n|---|---|---|\n|   |   |   |\n|   |   |   |';

/** A table needs an empty line before and after it. */
const insertTable: Command = (view) => {
  const { state } = view;
  const { from, to } = state.selection.main;
  const before = from === 0 ? '' : state.sliceDoc(from - 1, from) === '\n' ? '\n' : '\n\n';
  const insert = `${before}${tableTemplate}\n\n`;
  const header = from + before.length + 2;
  view.dispatch({
    changes: { from, to, insert },
    selection: EditorSelection.range(header, header + 1),
    scrollIntoView: true,
    userEvent: 'input',
  });
  return true;
};

const insertNewLine = insertNewlineContinueMarkupCommand({ nonTightLists: false });

/**
 * Continues a list on the next line. On an empty item it ends the list, with an empty line after it: the text would otherwise belong to the
 * last item.
 */
export const continueList: Command = (view) => {
  const before = view.state.doc.lines;
  if (!insertNewLine(view)) return false;
  const { doc, selection, lineBreak } = view.state;
  const line = doc.lineAt(selection.main.head);
  const hasEnded = doc.lines === before && /^[\s>]*$/.test(line.text);
  if (hasEnded && line.number > 1 && !/^[\s>]*$/.test(doc.line(line.number - 1).text)) {
    view.dispatch(view.state.replaceSelection(lineBreak + line.text), { scrollIntoView: true, userEvent: 'input' });
  }
  return true;
};

export const markdownCommands = {
  bold: toggleMarks('**'),
  italic: toggleMarks('_'),
  code: toggleCodeBlock,
  unorderedList: rewriteLines(toggleBullets),
  orderedList: rewriteLines(numberLines),
  table: insertTable,
  undo,
  redo,
  indentMore,
  indentLess,
  selectAll,
} satisfies Record<string, Command>;
