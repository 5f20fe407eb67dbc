/*
 * Replaces the parser's own table rule with one that records where a table stands in the source.
 * `parseTable` recognizes a table by its second line, from which `readColumns` derives the number
 * and alignment of the columns. `pushRow` then emits the tokens of the header and of each body row
 * with exactly that many columns in mind. Line numbers count from 0, and the end of a range is
 * exclusive.
 */
import type { MarkdownIt, StateBlock } from 'markdown-it';

type Alignment = 'left' | 'right' | 'center' | '';

/** Returns the columns of a separator line such as `|:---|---:|`, or null for any other line. */
function readColumns(line: string): Alignment[] | null {
  if (!/^[-:|][-:| ]*$/.test(line)) return null;
  const pieces = line.split('|').map((piece) => piece.trim());
  const columns: Alignment[] = [];
  for (const [index, piece] of pieces.entries()) {
    // Outer pipes leave an empty first or last piece, which is no column. `|:--|--:|` gives `left`
    // and `right`. An empty piece in between fails the next check, so `|--||--|` is no separator
    // line.
    if (!piece && (index === 0 || index === pieces.length - 1)) continue;
    if (!/^:?-+:?$/.test(piece)) return null;
    const [isLeft, isRight] = [piece.startsWith(':'), piece.endsWith(':')];
    columns.push(isLeft && isRight ? 'center' : isRight ? 'right' : isLeft ? 'left' : '');
  }
  // A lone `|` has only empty outer pieces and therefore no columns.
  return columns.length ? columns : null;
}

/** Adds tables that keep their source lines, so that they can be edited in place. */
export const makeTablePlugin = ({ splitCellsForMarkdownRow }: { splitCellsForMarkdownRow: (row: string, count?: number) => string[] }) =>
  function addTables(parser: MarkdownIt): void {
    const contentOf = ({ src, bMarks, tShift, eMarks }: StateBlock, line: number) =>
      src.slice(bMarks[line] + tShift[line], eMarks[line]).trim();

    function pushRow(state: StateBlock, line: number, columns: Alignment[], tag: 'th' | 'td') {
      // the lines of body rows can be computed from the table's own
      const map: [number, number] | null = tag === 'th' ? [line, line + 1] : null;
      state.push('tr_open', 'tr', 1).map = map;
      for (const [index, text] of splitCellsForMarkdownRow(contentOf(state, line), columns.length).entries()) {
        const cell = state.push(`${tag}_open`, tag, 1);
        cell.map = map;
        if (columns[index]) cell.attrs = [['style', `text-align:${columns[index]}`]];
        const content = state.push('inline', '', 0);
        content.content = text;
        content.map = map;
        // The parser's inline pass fills this array later, from `content`.
        content.children = [];
        state.push(`${tag}_close`, tag, -1);
      }
      state.push('tr_close', 'tr', -1);
    }

    function parseTable(state: StateBlock, startLine: number, endLine: number, isLookingAhead: boolean): boolean {
      // A line indented less than the current block, such as a list item, no longer belongs to it.
      const isInside = (line: number) => line < endLine && state.sCount[line] >= state.blkIndent;
      const isCode = (line: number) => state.sCount[line] - state.blkIndent >= 4;
      const ruleLine = startLine + 1;
      if (!isInside(ruleLine) || state.isEmpty(ruleLine) || isCode(startLine) || isCode(ruleLine)) return false;
      const columns = readColumns(contentOf(state, ruleLine));
      if (!columns || !contentOf(state, startLine).includes('|')) return false;
      // Look-ahead only asks whether a table starts here, so no token may be pushed before this
      // point.
      if (isLookingAhead) return true;

      let end = startLine + 2;
      // An empty line has no `|` either, so it ends the table too.
      while (isInside(end) && contentOf(state, end).includes('|')) end += 1;

      const table = state.push('table_open', 'table', 1);
      table.map = [startLine, end];
      table.attrs = [
        ['class', 'tavrin-markdown-table'],
        ['data-start-line', startLine],
        ['data-end-line', end],
      ];
      state.push('thead_open', 'thead', 1).map = [startLine, startLine + 1];
      pushRow(state, startLine, columns, 'th');
      state.push('thead_close', 'thead', -1);
      state.push('tbody_open', 'tbody', 1).map = [startLine + 2, end];
      for (let line = startLine + 2; line < end; line += 1) pushRow(state, line, columns, 'td');
      state.push('tbody_close', 'tbody', -1);
      state.push('table_close', 'table', -1);
      // The parser continues at this line.
      state.line = end;
      return true;
    }

    // `alt` must be given again, since replacing a rule resets it. It lets a table interrupt a
    // paragraph without an empty line before it.
    parser.block.ruler.at('table', parseTable, { alt: ['paragraph', 'reference'] });
  };
