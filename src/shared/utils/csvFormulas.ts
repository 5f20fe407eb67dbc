/** Spreadsheets evaluate texts that begin like this. Numbers are harmless, also with blanks between thousands, and so are phone numbers. */
const isFormula = (text: string) => /^[=+\-@\t\r]/.test(text) && !/^[+-][\d., \u00A0\u202F]+$/.test(text);

/** Adds an apostrophe before formulas, and before texts that already have one there, since an import removes one. */
export const escapeFormula = (text: string) => (isFormula(text) || /^'+[=+\-@\t\r]/.test(text) ? `'${text}` : text);

/** Removes the apostrophe that `escapeFormula` has added. */
export const unescapeFormula = (cell: string) => cell.replace(/^'(?='*[=+\-@\t\r])/, '');
