import { parse } from 'papaparse';
import { detectDelimiter } from '../../shared/utils/csvDelimiter';
import type { CsvOptions, CsvParseResult } from '../contracts';
import { decodeText } from './decodeText';

/** Decodes the whole text at once, because chunks could split a character. */
export async function parseCsv(input: Blob | string, { encoding, worker: _, ...options }: CsvOptions): Promise<CsvParseResult> {
  const decode = (bytes: ArrayBuffer) => (encoding ? new TextDecoder(encoding).decode(bytes) : decodeText(bytes));
  const text = typeof input === 'string' ? input : decode(await input.arrayBuffer());
  const { data, errors, meta } = parse<string[]>(text, { ...options, delimiter: options.delimiter || detectDelimiter(text) });
  // a table with a single column has no delimiter to detect
  return { data, delimiter: meta.delimiter, errors: errors.filter(({ code }) => code !== 'UndetectableDelimiter') };
}
