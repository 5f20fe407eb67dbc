/** Exports put an apostrophe before what a spreadsheet would compute; imports take it away again. */
export const unescapeFormula = (cell: string) => cell.replace(/^'(?=[=+\-@\t\r])/, '');
