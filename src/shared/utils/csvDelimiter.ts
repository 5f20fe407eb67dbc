import Papa from 'papaparse';

/**
 * Whether the commas of a text belong to the cells of a single column: the first line has none, and the others are in numbers or before a blank,
 * as in "12,50" and "Miller, Anna".
 */
function hasCommasInCells(text: string): boolean {
  const [firstLine] = text.trimStart().split(/[\r\n]/, 1);
  return !firstLine.includes(',') && !/[;\t]|\D,\S|,(?:[^\d ]|$)/.test(text);
}

/** Detects the delimiter of a CSV text. Empty lines do not count, because they would hide the delimiter of a table with two columns. */
export function detectDelimiter(text: string, delimitersToGuess?: string[]): string {
  const { delimiter } = Papa.parse(text, { skipEmptyLines: true, preview: 1, ...(delimitersToGuess && { delimitersToGuess }) }).meta;
  // such a text has no semicolons, so they leave its cells whole
  return delimiter === ',' && hasCommasInCells(text) ? ';' : delimiter;
}
