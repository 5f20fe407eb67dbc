/** Converts the text of a cell into the values of an entry, and these into the text of the preview. */

import { decimalFormats } from '../../shared/constants/formats';
import { textTypes } from '../../shared/constants/texts';
import { moment } from '../../shared/dateTime';
import type { ElementCategoryName, ListElement, UserSettings } from '../../shared/records';
import { isSafeLink } from '../../shared/urls';
import { unescapeFormula } from '../../shared/utils/csvFormulas';
import { getDateDisplayString } from '../../shared/utils/dates/dates';
import { type DateOrder, findDateOrder, readWrittenDate } from '../../shared/utils/dates/readDates';
import { toISODateString } from '../../shared/utils/entries/entryDefaults';
import { entryValueKey } from '../../shared/utils/entries/entryValue';
import { type FileFormats, findImportedFormat } from '../../shared/utils/fileFormats';
import { getFormattedNumberText } from '../../shared/utils/numbers';
import { findUnit, readWrittenNumber } from '../../shared/utils/readNumbers';
import { htmlToLines, isFormattedText, toTextOfType } from '../../shared/utils/texts/htmlToLines';

/**
 * Holds the values of several fields side by side, each under a key made of the field's uuid and a
 * suffix such as "endDate".
 */
export type EntryRecord = Record<string, string | number | boolean | null>;
export type Settings = Pick<UserSettings, 'dateFormat' | 'timeFormat' | 'decimalFormat'>;
type CellElement = Pick<ListElement, 'uuid'> & Partial<Pick<ListElement, 'businessData' | 'elementData'>>;

/** How the dates and numbers of a whole column are written. */
export interface ColumnFormats {
  dateOrder: DateOrder;
  decimalFormat: number;
  unit: string;
}

/**
 * Decides once for the whole column, because a single cell such as 03/04/2024 does not tell the
 * day from the month. For other categories the detection gets an empty list instead of the cells,
 * so the result still has all three properties.
 */
export function findColumnFormats(category: ElementCategoryName, cells: readonly string[], settings: FileFormats): ColumnFormats {
  const numbers = category === 'Number' ? cells : [];
  return {
    dateOrder: findDateOrder(category === 'Date' ? cells : [], settings.dateFormat),
    decimalFormat: findImportedFormat(numbers, settings),
    unit: findUnit(numbers),
  };
}

/**
 * Accepts short and full names, such as "Mar" and "March", because more letters may follow the
 * first three.
 */
const monthName = /\b(?:jan|feb|mar|apr|may|jun|jul|aug|sep|oct|nov|dec)[a-z]*\b/i;

/** Reads a single date, also with an English month name. */
function parseDate(text: string, order: DateOrder) {
  // The attempts go from strict to lenient: the written formats in the order of the column, then
  // strict ISO 8601, and the parser of the browser last.
  const written = readWrittenDate(text, { order });
  if (written) return written;
  const iso = moment(text, moment.ISO_8601, true);
  // browsers parse any text with a number as a date, for example "Room 5"
  const date = iso.isValid() ? iso : moment(new Date(monthName.test(text) && /\d{4}/.test(text) ? text : Number.NaN));
  // the server only stores years with four digits
  if (!date.isValid() || date.year() < 1000 || date.year() > 9999) return undefined;
  // The parsed date cannot tell midnight from a missing time, so the colon in the text decides:
  // "March 5, 2024 00:00" has a time, "March 5, 2024" has none.
  const hasTime = text.includes(':');
  return { date: toISODateString({ date, hasTime }), endDate: null, hasTime };
}

/**
 * Returns null unless the separator occurs exactly once, so "a - b - c" is not split at all.
 */
function splitInTwo(text: string, separator: string) {
  const pieces = text.split(separator);
  return pieces.length === 2 ? pieces : null;
}

type Parser = (cell: { element: CellElement; value: string; formats: ColumnFormats }) => EntryRecord | null;

/** Returns null for a text that cannot be parsed. */
export const VALUE_PARSER_BY_ELEMENTCATEGORY_NAME: Partial<Record<ElementCategoryName, Parser>> = {
  Textfield({ element, value }) {
    const text = unescapeFormula(value);
    return { [entryValueKey(element, 'text')]: isFormattedText(text) ? text : toTextOfType(text, element.businessData?.textType) };
  },
  // Compares with undefined, so that a 0 in the cell is stored and not reported as an error.
  Number({ element, value, formats }) {
    const number = readWrittenNumber(value, formats.decimalFormat, element, formats.unit);
    return number === undefined ? null : { [entryValueKey(element, 'number')]: number };
  },
  // Besides a single date, this reads a range such as "2024-03-01 - 2024-03-05" and a start with a
  // duration such as "2024-03-01 for 3 days". The text after " for " is stored as the duration
  // without being parsed here.
  Date({ element, value, formats: { dateOrder } }) {
    const range = splitInTwo(value, ' - ');
    const span = range ? null : splitInTwo(value, ' for ');
    // The whole text is tried first, since readWrittenDate may recognize a range itself and then
    // brings its own endDate. Otherwise the first piece is parsed, or the full text if nothing was
    // split.
    const start = readWrittenDate(value, { order: dateOrder }) ?? parseDate((range ?? span)?.[0] ?? value, dateOrder);
    if (!start) return null;
    const end = start.endDate || !range ? undefined : parseDate(range[1], dateOrder);
    // An entry has a single hasTime for both ends, so a range with a time on one side only cannot
    // be stored.
    if (end && end.hasTime !== start.hasTime) return null;
    return {
      [entryValueKey(element, 'date')]: start.date,
      [entryValueKey(element, 'endDate')]: end?.date ?? start.endDate,
      [entryValueKey(element, 'duration')]: span?.[1] ?? null,
      [entryValueKey(element, 'hasTime')]: start.hasTime,
    };
  },
  Link({ element, value }) {
    // canParse comes first because the URL constructor throws on malformed text. The check and the
    // stored value both use the normalized href.
    const link = URL.canParse(value) && new URL(value).href;
    return link && isSafeLink(link) ? { [entryValueKey(element, 'link')]: link } : null;
  },
};

type Stringifier = (value: { element: ListElement; entry: EntryRecord; settings: Settings }) => string | null;

/**
 * Gives null for a missing key. The cast is for the compiler only: under the suffix "number" the
 * value can be a number at run time.
 */
const textOf = (entry: EntryRecord, { uuid }: ListElement, suffix: string) => (entry[`${uuid}_${suffix}`] ?? null) as string | null;

export const ELEMENT_VALUE_STRINGIFIER_BY_ELEMENTCATEGORY_NAME: Partial<Record<ElementCategoryName, Stringifier>> = {
  Textfield({ element, entry }) {
    const text = textOf(entry, element, 'text');
    return text && element.businessData.textType === textTypes.HTML ? htmlToLines(text) : text;
  },
  Link: ({ element, entry }) => textOf(entry, element, 'link'),
  // A decimal format that is 0 or not numeric falls back to the decimal point, and an empty text
  // becomes null.
  Number: ({ element, entry, settings }) =>
    getFormattedNumberText({
      number: textOf(entry, element, 'number'),
      listElement: element,
      decimalFormat: Number(settings.decimalFormat) || decimalFormats.DECIMAL_POINT,
    }) || null,
  // Anything but a stored true, including a missing value, shows the date without a time.
  Date: ({ element, entry, settings }) =>
    getDateDisplayString({
      startDate: textOf(entry, element, 'date'),
      endDate: textOf(entry, element, 'endDate'),
      duration: textOf(entry, element, 'duration'),
      hasTime: entry[entryValueKey(element, 'hasTime')] === true,
      userSettings: settings,
    }) ?? null,
};
