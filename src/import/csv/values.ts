/** Converts the text of a cell into the values of an entry, and these into the text of the preview. */

import { uniq } from 'lodash-es';
import { dateFormats, decimalFormats, decimalPatterns, timeFormats } from '../../shared/constants/formats';
import { type Moment, moment } from '../../shared/dateTime';
import type { ElementCategoryName, ListElement, UserSettings } from '../../shared/records';
import { isSafeLink } from '../../shared/urls';
import { unescapeFormula } from '../../shared/utils/csvFormulas';
import { getDateDisplayString, toDayString } from '../../shared/utils/dates/dates';
import { entryValueKey } from '../../shared/utils/entries/entryValue';
import { getFormattedNumberText } from '../../shared/utils/numbers';

export type EntryRecord = Record<string, string | number | boolean | null>;
export type Settings = Pick<UserSettings, 'dateFormat' | 'timeFormat' | 'decimalFormat'>;
type CellElement = Pick<ListElement, 'uuid'> & Partial<Pick<ListElement, 'elementData'>>;

/** Needed because browsers parse any text with a number as a date, for example "Room 5". */
const looksLikeADate = /\d{4}|\d[/.-]\d/;

function parseDateString(text: string | undefined, { dateFormat }: Settings): Moment | null {
  if (!text) return null;
  // skip formats whose separator is missing in the text, because they cannot match and are slow to try
  const dayFormats = uniq([dateFormat ?? [], Object.values(dateFormats)].flat()).filter((format) =>
    text.includes(/\W/.exec(format)?.[0] ?? ''),
  );
  // list these formats explicitly, because the browser would always read a date with a time month first
  const addTimes = (day: string) => Object.values(timeFormats).map((time) => `${day} ${time}`);
  const formats = [...(text.includes(':') ? dayFormats.flatMap(addTimes) : dayFormats), moment.ISO_8601, moment.RFC_2822];
  for (const format of formats) {
    const date = moment(text, format, true);
    if (date.isValid()) return date;
  }
  const date = moment(new Date(looksLikeADate.test(text) ? text : Number.NaN));
  // the server only stores years with four digits
  return date.isValid() && date.year() >= 1000 && date.year() <= 9999 ? date : null;
}

/**
 * Parses the whole cell in the user's number format, which our own export uses, then in the other format, or else the number at its
 * start.
 */
function parseNumber(cell: string, { elementData }: CellElement, { decimalFormat }: Settings): number {
  const text = cell.replace(elementData?.currencyFormat?.symbol ?? '', '');
  const formats = ['POINT', 'COMMA'] as const;
  const preferred = Number(decimalFormat) === decimalFormats.DECIMAL_COMMA ? formats.toReversed() : formats;
  const format = preferred.find((name) => decimalPatterns[name].test(text));
  if (!format) return Number.parseFloat(text);
  return Number.parseFloat(format === 'COMMA' ? text.replaceAll('.', '').replace(',', '.') : text.replaceAll(',', ''));
}

function splitInTwo(text: string, separator: string) {
  const pieces = text.split(separator);
  return pieces.length === 2 ? pieces : null;
}

type Parser = (cell: { element: CellElement; value: string; settings: Settings }) => EntryRecord | null;

/** Returns null for a text that cannot be parsed. */
export const VALUE_PARSER_BY_ELEMENTCATEGORY_NAME: Partial<Record<ElementCategoryName, Parser>> = {
  Textfield: ({ element, value }) => ({ [entryValueKey(element, 'text')]: unescapeFormula(value) }),
  Number({ element, value, settings }) {
    const number = parseNumber(value, element, settings);
    return Number.isFinite(number) ? { [entryValueKey(element, 'number')]: number } : null;
  },
  Date({ element, value, settings }) {
    const range = splitInTwo(value, ' - ');
    const span = range ? null : splitInTwo(value, ' for ');
    const start = parseDateString((range ?? span)?.[0] ?? value, settings);
    const end = parseDateString(range?.[1], settings);
    // store days instead of timestamps, because a date without a time is the same day in all time zones
    return (
      start && {
        [entryValueKey(element, 'date')]: toDayString(start),
        [entryValueKey(element, 'endDate')]: end && toDayString(end),
        [entryValueKey(element, 'duration')]: span?.[1] ?? null,
        [entryValueKey(element, 'hasTime')]: false,
      }
    );
  },
  Link({ element, value }) {
    const link = URL.canParse(value) && new URL(value).href;
    return link && isSafeLink(link) ? { [entryValueKey(element, 'link')]: link } : null;
  },
};

type Stringifier = (value: { element: ListElement; entry: EntryRecord; settings: Settings }) => string | null;

const textOf = (entry: EntryRecord, { uuid }: ListElement, suffix: string) => (entry[`${uuid}_${suffix}`] ?? null) as string | null;

export const ELEMENT_VALUE_STRINGIFIER_BY_ELEMENTCATEGORY_NAME: Partial<Record<ElementCategoryName, Stringifier>> = {
  Textfield: ({ element, entry }) => textOf(entry, element, 'text'),
  Link: ({ element, entry }) => textOf(entry, element, 'link'),
  Number: ({ element, entry, settings }) =>
    getFormattedNumberText({
      number: textOf(entry, element, 'number'),
      listElement: element,
      decimalFormat: Number(settings.decimalFormat) || decimalFormats.DECIMAL_POINT,
    }) || null,
  Date: ({ element, entry, settings }) =>
    getDateDisplayString({
      startDate: textOf(entry, element, 'date'),
      endDate: textOf(entry, element, 'endDate'),
      duration: textOf(entry, element, 'duration'),
      hasTime: false,
      userSettings: settings,
    }) ?? null,
};
