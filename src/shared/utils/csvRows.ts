/** Leaves out empty lines. The numbers are the row numbers in a spreadsheet. */
export function numberRows(lines: readonly string[][]) {
  const isFilled = (row: string[]) => row.length > 1 || row[0] !== '';
  return { data: lines.filter(isFilled), rowNumbers: lines.flatMap((row, index) => (isFilled(row) ? index + 1 : [])) };
}
