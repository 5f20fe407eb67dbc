import Papa from 'papaparse';

/** Detects the delimiter of a CSV text. Empty lines do not count, because they would hide the delimiter of a table with two columns. */
export const detectDelimiter = (text: string, delimitersToGuess?: string[]): string =>
  Papa.parse(text, { skipEmptyLines: true, preview: 1, ...(delimitersToGuess && { delimitersToGuess }) }).meta.delimiter;
