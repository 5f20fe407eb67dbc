/** Exports add an apostrophe before texts that a spreadsheet would interpret as a formula. Imports remove it again. */
export const unescapeFormula = (cell: string) => cell.replace(/^'(?=[=+\-@\t\r])/, '');
