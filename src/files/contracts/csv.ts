import type { ParseError } from 'papaparse';
import type { TextId } from '../../shared/textIds';

export interface CsvDelimiter {
  id: string;
  /** If null, the parser detects the delimiter. */
  delimiter: string | null;
  translateId: TextId;
  descriptionTranslateId?: TextId;
}

export interface CsvParseResult {
  data: string[][];
  delimiter: string;
  errors: ParseError[];
}

export interface CsvOptions {
  /** Detected if missing or null. */
  delimiter?: string | null;
  /** Encoding of the file. Detected by default. */
  encoding?: string;
  /** Parses in a web worker, so that the page stays responsive. */
  worker?: boolean;
  /** Any other option of the CSV parser. */
  [name: string]: unknown;
}

interface CsvWriteOptions {
  /** Matching cells get a leading apostrophe, so that spreadsheets do not run them as formulas. */
  escapeFormulae?: boolean | RegExp;
  delimiter?: string;
  /** Adds the titles as the first line. */
  header?: boolean;
  newline?: string;
}

export interface CsvParser {
  parse(input: Blob | string, options?: CsvOptions): Promise<CsvParseResult>;
  unparse(table: { fields: string[]; data: unknown[][] }, options?: CsvWriteOptions): string;
}

/** The CSV parser and writer are loaded on first use. */
export interface TavrinCSVService {
  lazyLoad(): angular.IPromise<CsvParser>;
  parse(input: Blob | string, options?: CsvOptions): angular.IPromise<CsvParseResult>;
  stringify(table: { fields: string[]; data: unknown[][] }, options?: CsvWriteOptions): angular.IPromise<string>;
  getParseDelimiters(): CsvDelimiter[];
  getExportDelimiters(): CsvDelimiter[];
  /** Returns a dialog, which resolves to the selected delimiter. */
  getDelimiterSelectionDialog(options: { delimiters: CsvDelimiter[]; selectedDelimiter: CsvDelimiter }): angular.IPromise<unknown>;
  getDefaultExportDelimiter(): CsvDelimiter;
  makeCSVBlob(text: string): Blob;
}

declare module '../../framework/injectables' {
  interface Injectables {
    TavrinCSVService: TavrinCSVService;
  }
}
