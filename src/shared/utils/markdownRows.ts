/** Splits a row of a markdown table into cells. Escaped pipes do not separate cells. With a count, exactly that many cells are returned. */
export function splitCellsForMarkdownRow(row: string, count?: number): string[] {
  // a pipe after an odd number of backslashes is escaped
  const marked = row.replace(/(?<!\\)(\\*)\|/g, (match, backslashes: string) => (backslashes.length % 2 ? match : `${backslashes} |`));
  const cells = marked.split(' |');
  if (!cells[0].trim()) cells.shift();
  if (cells.length && !cells.at(-1)?.trim()) cells.pop();

  if (count !== undefined) {
    cells.length = Math.min(cells.length, count);
    while (cells.length < count) cells.push('');
  }
  return cells.map((cell) => cell.trim().replaceAll('\\|', '|'));
}
