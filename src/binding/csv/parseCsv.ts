import { parse } from 'papaparse';
import type { CsvOptions, CsvParseResult } from '../contracts';

/** The whole text at once: read in pieces, a letter could be cut in two. */
export async function parseCsv(input: Blob | string, { encoding = 'utf-8', worker: _, ...options }: CsvOptions): Promise<CsvParseResult> {
  const text = typeof input === 'string' ? input : new TextDecoder(encoding).decode(await input.arrayBuffer());
  const { data, errors } = parse<string[]>(text, { ...options, delimiter: options.delimiter ?? '' });
  // a table of one column has none to detect
  return { data, errors: errors.filter(({ code }) => code !== 'UndetectableDelimiter') };
}
