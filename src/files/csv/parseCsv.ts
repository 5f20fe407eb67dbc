import { parse } from 'papaparse';
import type { CsvOptions, CsvParseResult } from '../contracts';
import { decodeText } from './decodeText';

/** The whole text at once: read in pieces, a letter could be cut in two. */
export async function parseCsv(input: Blob | string, { encoding, worker: _, ...options }: CsvOptions): Promise<CsvParseResult> {
  const decode = (bytes: ArrayBuffer) => (encoding ? new TextDecoder(encoding).decode(bytes) : decodeText(bytes));
  const text = typeof input === 'string' ? input : decode(await input.arrayBuffer());
  const { data, errors } = parse<string[]>(text, { ...options, delimiter: options.delimiter ?? '' });
  // a table of one column has none to detect
  return { data, errors: errors.filter(({ code }) => code !== 'UndetectableDelimiter') };
}
