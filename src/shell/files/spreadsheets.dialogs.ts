import type * as Reader from '@e965/xlsx';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { TavrinExcelService } from '../contracts';

declare module '../../framework/injectables' {
  interface Injectables {
    /** Provided by the lazy module "tavrin.spreadsheetReader". */
    spreadsheetReader: typeof Reader;
  }
}

/** Iterates over the cells that exist, not over the sheet's declared range: a file may declare billions of cells. */
function toRows({ utils }: typeof Reader, sheet: Reader.WorkSheet): string[][] {
  const cells = Object.keys(sheet)
    .filter((name) => !name.startsWith('!'))
    .map((name) => ({ ...utils.decode_cell(name), text: utils.format_cell(sheet[name]) }));
  const firstRow = cells.reduce((first, { r }) => Math.min(first, r), Number.POSITIVE_INFINITY);
  const firstColumn = cells.reduce((first, { c }) => Math.min(first, c), Number.POSITIVE_INFINITY);
  const rows: string[][] = [];
  for (const { r, c, text } of cells) {
    while (rows.length <= r - firstRow) rows.push([]);
    const row = rows[r - firstRow]!;
    while (row.length < c - firstColumn) row.push('');
    row[c - firstColumn] = text;
  }
  return rows;
}

lazyModule('tavrin.dialogs').factory(
  'TavrinExcelService',
  inject(['tavrinLazyLoad'], (tavrinLazyLoad): TavrinExcelService => {
    const withReader = <Result>(use: (reader: typeof Reader) => Result) =>
      tavrinLazyLoad.load('tavrin.spreadsheetReader', ['spreadsheetReader']).then(({ spreadsheetReader }) => {
        if (!spreadsheetReader) throw new Error('The spreadsheet reader failed to load.');
        return use(spreadsheetReader);
      });
    return {
      parseAsWorkbook: ({ buffer }) => withReader((reader) => reader.read(buffer, { type: 'array', cellHTML: false, cellFormula: false })),
      getSheetAsTwoDimensionalArray: ({ sheet }) => withReader((reader) => toRows(reader, sheet)),
    };
  }),
);
