/** Proposes the type of a CSV column. A column is a number or a date only if every cell is one, so that no value is lost. */
import { isEqual, uniq } from 'lodash-es';
import { currencies } from '../../src/shared/constants/formats';
import type { ElementData } from '../../src/shared/records';
import { unescapeFormula } from '../../src/shared/utils/csvFormulas';
import { findDateOrder, readWrittenDate } from '../../src/shared/utils/dates/readDates';
import { type FileFormats, findFileFormats, findImportedFormat } from '../../src/shared/utils/fileFormats';
import { readNumberIn } from '../../src/shared/utils/numbers';
import { isFormattedText } from '../../src/shared/utils/texts/htmlToLines';
import { toHalfWidth } from '../../src/shared/utils/texts/toHalfWidth';

/** The values of one field, by suffix. */
type Values = Record<string, string | number | boolean | null>;

export interface ColumnType {
  category: 'Textfield' | 'Number' | 'Date';
  elementData: Pick<ElementData, 'currencyFormat' | 'format'>;
  /** Returns undefined for a cell that is not of this type. */
  read(cell: string): Values | undefined;
}

export interface Reader {
  settings: FileFormats;
  timezone?: string | null;
}

export const titleColumn: ColumnType = {
  category: 'Textfield',
  elementData: {},
  read: (cell) => ({ text: unescapeFormula(cell), textType: 'plain' }),
};

export const textColumn: ColumnType = {
  ...titleColumn,
  read: (cell) => (isFormattedText(cell) ? { text: cell, textType: 'html' } : titleColumn.read(cell)),
};

/** These texts are no good titles. */
export const codeColumn: ColumnType = { ...titleColumn };

/** These texts are only titles if there are no others. */
const positionColumn: ColumnType = { ...titleColumn };

/**
 * Numbers with leading zeros, phone numbers like "612 345 678" or "491511234567", and numbers with too many digits to be stored exactly stay
 * text.
 */
const isCode = (digits: string) =>
  /^(?:\+|-?0\d|-?\.)|\D$|^\d{3} \d{3} \d{3}$|^-?\d{11,}$/.test(digits) || digits.replace(/^\D*0[.,]?0*|\D/g, '').length > 17;

/**
 * Shorter codes look like amounts, so the name of their column has to say what they are. As numbers they would be shown as 2,125,550,123.00,
 * 10,115.00 and 2,024.00.
 */
const codes: readonly { name: RegExp; digits: RegExp }[] = [
  {
    name: /t[eé]l[eé](?:ph|f)o|\b(?:phone|t[eé]l\b|fax|mobile?\b|m[oó]vil|handy|cell\b|cellulare|celular)|телефон|電話|电话|手机|전화/i,
    digits: /^\d{7,}$/,
  },
  { name: /.(?:number|nummer|\b(?:no|nr|id))\.?$/i, digits: /^\d{9,}$/ },
  {
    name: /\b(?:zip|plz|cep)\b|post(?:al)? ?code|postleitzahl|c[oó]d(?:e|ice|igo) postale?|индекс|郵便番号|邮编|邮政编码|우편번호/i,
    digits: /^\d{4,9}$/,
  },
  { name: /^(?:year|jahr|ann[ée]e|a[ñn]o|anno|год|年|年度|年份|연도|년도)$/i, digits: /^[12]\d{3}$/ },
  // amounts, too, can have such names: "Year of birth", but "Last year"
  { name: /^(?:(?:year|jahr|ann[ée]e|a[ñn]o|anno|год) .+|\p{L}+ year|\p{L}+jahr)$/iu, digits: /^(?:19|20)\d{2}$/ },
];

const areCodes = (cells: readonly string[], column: string) =>
  codes.some(({ name, digits }) => name.test(column) && cells.every((cell) => digits.test(cell.trim())));

/** Finds the currency as our exports write it, "CHF 12.50". Without a sign, it could be any code in front of a number. */
const findSymbol = (cell: string) =>
  currencies.find(({ symbol }) => cell.startsWith(`${symbol} `) && /\d[.,]\d\d+$/.test(cell))?.symbol ?? /[$€£¥]/.exec(cell)?.[0];

function numberColumn(cells: readonly string[], { settings }: Reader, name: string): ColumnType {
  const symbol = findSymbol(toHalfWidth(cells[0]));
  const digitsOf = (cell: string) =>
    toHalfWidth(cell)
      .replace(symbol ?? '', '')
      .trim();
  const elementData = symbol ? { format: { name: 'currency' }, currencyFormat: { symbol, decimal_digits: 2 } } : {};
  const format = findImportedFormat(cells, settings);
  const hasCodes = areCodes(cells, name);
  return {
    category: 'Number',
    elementData,
    read(cell) {
      const digits = digitsOf(cell);
      const number = hasCodes || isCode(digits) ? undefined : readNumberIn(format, digits);
      return number === undefined || Math.abs(number) >= 1e15 ? undefined : { number };
    },
  };
}

function dateColumn(cells: readonly string[], { settings, timezone }: Reader): ColumnType {
  const order = findDateOrder(cells, settings.dateFormat);
  return {
    category: 'Date',
    elementData: {},
    read(cell) {
      // without a year of four digits, or with dots after it, the text is more likely a version number
      const date = /\d{4}(?!\.)/.test(cell) ? readWrittenDate(cell, { order, timezone }) : undefined;
      return date && { ...date };
    },
  };
}

/** Whether a text is a code such as a postcode, an EAN or a phone number. */
const hasOnlyDigits = (cell: string) => /^\s*\+?\d[\d\s]*$/.test(cell);

/**
 * Whether numbers are positions: 1.1, 1.2 … 1.10, 2.1, perhaps with headings such as 1 and 2. As numbers, 1.1 and 1.10 would be the same. Some
 * positions may be missing, but prices and measures are rarely in such an order.
 */
function arePositions(texts: readonly string[]): boolean {
  // offers often have 1.01 instead of 1.1
  const cells = texts.map((text) => text.replace(/\.0(?=\d$)/, '.'));
  const isNext = (cell: string, index: number) => {
    const [head, part = 0] = (cells[index - 1] ?? '0').split('.').map(Number);
    return [`${head}.${part + 1}`, `${head + 1}`, `${head + 1}.1`].includes(cell);
  };
  if (cells.length < 2 || !cells.slice(0, 2).includes('1.1') || uniq(cells).length < cells.length) return false;
  return cells.filter(isNext).length >= 0.75 * cells.length;
}

export function proposeType(cells: readonly (string | undefined)[], reader: Reader, name = ''): ColumnType {
  const filled = uniq(cells).filter((cell): cell is string => Boolean(cell?.trim()));
  if (!filled.length) return textColumn;
  const type = [numberColumn(filled, reader, name), dateColumn(filled, reader)].find(({ read }) => filled.every(read));
  return type ?? (filled.every(hasOnlyDigits) ? codeColumn : textColumn);
}

/** The rows by which the formats of a file are found. */
const SAMPLE = 1000;

export function proposeTypes(
  rows: readonly (readonly string[])[],
  names: readonly string[],
  { settings, timezone }: Reader,
  delimiter: string,
): ColumnType[] {
  // positions stand in front of what they number
  const hasPositions = arePositions(rows.flatMap(([cell]) => cell?.trim() || []));
  const propose = (formats: Reader['settings']) =>
    names.map((name, index) => {
      if (hasPositions && index === 0) return positionColumn;
      const cells = rows.map((row) => row[index]);
      return proposeType(cells, { settings: formats, timezone }, name);
    });
  const types = propose(settings);
  const columnsOf = (category: ColumnType['category']) =>
    types.flatMap((type, index) => (type.category === category ? [rows.slice(0, SAMPLE).flatMap((row) => row[index] || [])] : []));
  const ofFile = findFileFormats({ delimiter, numbers: columnsOf('Number'), dates: columnsOf('Date').flat() }, settings);
  return isEqual(ofFile, findFileFormats({ delimiter: '', numbers: [], dates: [] }, settings)) ? types : propose(ofFile);
}
