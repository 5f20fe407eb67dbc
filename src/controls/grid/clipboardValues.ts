import { isEmpty, isPlainObject, pickBy } from 'lodash-es';
import { textTypes } from '../../shared/constants/texts';
import { moment } from '../../shared/dateTime';
import type { ElementCategoryName, ListElement, ListEntry, TextType } from '../../shared/records';
import { findFirstMeant, readDateInput, readTypedDate } from '../../shared/utils/dates/readDates';
import { entryValueKey, getEntryValue, toEntryValues, type ValuePart } from '../../shared/utils/entries/entryValue';
import { unescapeHtml } from '../../shared/utils/html';
import { toNumberInput } from '../../shared/utils/numbers';
import { readNumberInput } from '../../shared/utils/readNumbers';
import { htmlToLines, toTextOfType } from '../../shared/utils/texts/htmlToLines';

export interface Cell {
  listEntry: ListEntry;
  listElement: ListElement;
  categoryName: ElementCategoryName;
}

/** The format for pasting within this app. Other applications get plain text. */
const OWN_TYPE = 'application/x-tavrin-values+json';
const ownParts: Partial<Record<ElementCategoryName, ValuePart[]>> = {
  References: ['references'],
  Dependencies: ['references'],
  Categories: ['categories'],
  Persons: ['persons'],
  Files: ['files'],
  Checkbox: ['checked'],
  Date: ['date', 'endDate', 'duration', 'hasTime'],
};

export type Values = Record<string, unknown>;

type GetDateFormat = (type: 'date' | 'full') => string;

/** How the user reads and writes dates and numbers. */
export interface UserFormats {
  getFormat: GetDateFormat;
  decimalFormat?: unknown;
}

export const getTextType = ({ listEntry, listElement }: Partial<Cell> & Pick<Cell, 'listElement'>) =>
  getEntryValue(listEntry, listElement, 'textType') ?? (listElement.businessData?.textType as TextType | undefined) ?? textTypes.PLAIN;

/** Whether the value is a text that is edited in one line. */
export const isOneLine = (cell: Omit<Cell, 'categoryName'>) =>
  getTextType(cell) === textTypes.PLAIN && !getEntryValue(cell.listEntry, cell.listElement, 'text')?.includes('\n');

const isFormatted = ({ categoryName, ...cell }: Cell) => categoryName === 'Textfield' && getTextType(cell) === textTypes.HTML;

function describeDate({ listEntry, listElement }: Cell, getFormat: GetDateFormat): string {
  const format = getFormat(getEntryValue(listEntry, listElement, 'hasTime') === true ? 'full' : 'date');
  const ends = [getEntryValue(listEntry, listElement, 'date'), getEntryValue(listEntry, listElement, 'endDate')];
  return ends.flatMap((date) => (date ? moment(date).format(format) : [])).join(' - ');
}

/** Returns the plain text for other applications. Empty if there is nothing to copy. */
export function toClipboardText(cell: Cell, { getFormat, decimalFormat }: UserFormats): string {
  const { listEntry, listElement, categoryName } = cell;
  switch (categoryName) {
    case 'Textfield': {
      const text = getEntryValue(listEntry, listElement, 'text') ?? '';
      return isFormatted(cell) ? htmlToLines(text) : text;
    }
    case 'Link':
      return getEntryValue(listEntry, listElement, 'link') ?? '';
    case 'Number':
    case 'Formula': {
      const number = getEntryValue(listEntry, listElement, categoryName === 'Number' ? 'number' : 'value');
      return toNumberInput(number, decimalFormat);
    }
    case 'Date':
      return describeDate(cell, getFormat);
    case 'Categories': {
      const ids = getEntryValue(listEntry, listElement, 'categories') ?? [];
      const labels = listElement.elementData.predefinedCategories ?? [];
      return labels.flatMap(({ id, name }) => (ids.includes(id) ? name : [])).join(', ');
    }
    case 'Persons':
      return (getEntryValue(listEntry, listElement, 'persons_sort') ?? []).map(({ displayname }) => displayname).join(', ');
    case 'Files':
      return (getEntryValue(listEntry, listElement, 'filesData') ?? []).map(({ fileName }) => fileName).join(', ');
    case 'References':
    case 'Subentries':
    case 'Dependencies':
      return (getEntryValue(listEntry, listElement, 'references_sort') ?? [])
        .map(({ displayString }) => unescapeHtml(displayString ?? ''))
        .join(', ');
    case 'Created_at':
    case 'Updated_at':
    case 'Deprecated_at': {
      const time = listEntry[categoryName.toLowerCase() as 'created_at'];
      return time ? moment(time).format(getFormat('date')) : '';
    }
    case 'Created_by':
    case 'Updated_by':
    case 'Deprecated_by':
      return listEntry[`${categoryName.toLowerCase() as 'created_by'}_displayname`] ?? '';
    default:
      return '';
  }
}

/** Returns one line per cell, as expected by spreadsheets. Text with line breaks is quoted. */
export const toClipboardLines = (texts: readonly string[]) =>
  texts.map((text) => (text.includes('\n') ? `"${text.replaceAll('"', '""')}"` : text)).join('\n');

const emptyLists: readonly ValuePart[] = ['references', 'categories', 'persons', 'files'];

/**
 * Copies the plain text for other applications, and the value itself for this app. Its keys include the field's UUID, so it can
 * only be pasted into the same field, except for formatted texts. An empty cell replaces the clipboard too, so that pasting it empties
 * another one.
 */
export function copyCell(clipboardData: DataTransfer | null, cell: Cell, text: string) {
  const { categoryName, listElement, listEntry } = cell;
  // a text can consist of an image alone
  const html = isFormatted(cell) ? getEntryValue(listEntry, listElement, 'text') : null;
  if (html) clipboardData?.setData('text/html', html);
  const parts: readonly ValuePart[] = html ? ['text', 'textType'] : (ownParts[categoryName] ?? []);
  const own = parts.map((part) => [
    entryValueKey(listElement, part),
    getEntryValue(listEntry, listElement, part) ?? (emptyLists.includes(part) ? [] : null),
  ]);
  clipboardData?.setData(OWN_TYPE, JSON.stringify(Object.fromEntries(own)));
  clipboardData?.setData('text/plain', text);
}

function parseObject(text: string): Values | undefined {
  try {
    const parsed = JSON.parse(text);
    return isPlainObject(parsed) ? parsed : undefined;
  } catch {
    // Most pasted text is not JSON.
    return undefined;
  }
}

/** Reads a pasted text in the user's formats and returns the entry update. Undefined if the text is not valid for the field. */
export function fromClipboardText(
  text: string | Values,
  { listEntry, listElement, categoryName }: Omit<Cell, 'listEntry'> & Partial<Cell>,
  { getFormat, decimalFormat }: UserFormats,
): Values | undefined {
  if (typeof text !== 'string') return text;
  if (categoryName === 'Textfield') {
    const textType = getTextType({ listEntry, listElement });
    return toEntryValues(listElement, { text: toTextOfType(text, textType), textType });
  }
  // several cells
  if (/[\n\t]/.test(text)) return undefined;
  switch (categoryName) {
    case 'Link':
      return toEntryValues(listElement, { link: text.trim() || null });
    case 'Number': {
      const number = readNumberInput(text, decimalFormat, listElement);
      return number === undefined ? undefined : toEntryValues(listElement, { number });
    }
    case 'Date': {
      const value = readDateInput(text, getFormat('date'), findFirstMeant(getEntryValue(listEntry, listElement, 'date')));
      return value && toEntryValues(listElement, value);
    }
    default:
      return undefined;
  }
}

/** The same for a text that is typed into the cell. A date keeps what such a text does not name, such as its time. */
export function fromTypedText(
  text: string | Values,
  cell: Parameters<typeof fromClipboardText>[1],
  formats: UserFormats,
): Values | undefined {
  if (typeof text !== 'string' || cell.categoryName !== 'Date') return fromClipboardText(text, cell, formats);
  const { listEntry, listElement } = cell;
  const at = <Part extends ValuePart>(part: Part) => getEntryValue(listEntry, listElement, part);
  const value = { date: at('date') ?? null, endDate: at('endDate'), duration: at('duration'), hasTime: at('hasTime') };
  const typed = readTypedDate(text, formats.getFormat('date'), value);
  return typed && toEntryValues(listElement, typed);
}

/** Spreadsheets add a line break after each row, even for a single cell, and quote a cell that has line breaks itself. */
function readSpreadsheetCell(clipboardText: string): string {
  const text = clipboardText.replace(/\r?\n$/, '');
  const quoted = text.includes('\n') && text.startsWith('"') && text.endsWith('"') ? text.slice(1, -1).replaceAll('""', '\0') : '"';
  return quoted.includes('"') ? text : quoted.replaceAll('\0', '"');
}

/** Returns a formatted text for another field with formatted texts. */
function findFormattedText(copied: Values | undefined, listElement: ListElement | undefined): Values | undefined {
  const copiedFrom = Object.keys(copied ?? {}).find((key) => key.endsWith('_textType'));
  if (!copiedFrom || listElement?.businessData?.textType !== textTypes.HTML) return undefined;
  return toEntryValues(listElement, { text: String(copied![copiedFrom.replace('_textType', '_text')]), textType: textTypes.HTML });
}

/**
 * Reads the clipboard for a field. Returns the value if it was copied from the same field, otherwise the plain text, which is
 * empty if it was copied from an empty cell. Undefined if the clipboard has neither, for example only files, which are handled elsewhere.
 */
export function readPasted({
  clipboardData,
}: ClipboardEvent): ((listElement: ListElement | undefined) => string | Values | undefined) | undefined {
  const hasText = [...(clipboardData?.items ?? [])].some(({ kind }) => kind !== 'file');
  if (!clipboardData || !hasText) return undefined;
  const [own, text] = [clipboardData.getData(OWN_TYPE), readSpreadsheetCell(clipboardData.getData('text/plain'))];
  const copied = parseObject(own);
  return (listElement) => {
    const values = pickBy(copied, (_value, key) => listElement && key.startsWith(listElement.uuid));
    if (!isEmpty(values)) return values;
    return findFormattedText(copied, listElement) ?? (text || (own ? '' : undefined));
  };
}

/** An input would join pasted lines, such as three numbers to one. Returns its text with these lines, or undefined if there is only one. */
export function readPastedLines(event: ClipboardEvent): string | undefined {
  const pasted = readSpreadsheetCell(event.clipboardData?.getData('text/plain') ?? '').replaceAll('\r\n', '\n');
  if (!pasted.includes('\n') || !(event.target instanceof HTMLInputElement)) return undefined;
  event.preventDefault();
  const { value, selectionStart, selectionEnd } = event.target;
  return value.slice(0, selectionStart ?? 0) + pasted + value.slice(selectionEnd ?? 0);
}

/** Whether the value is a text, number, date or link. */
export const isWritten = (name: ElementCategoryName) => ['Textfield', 'Number', 'Date', 'Link'].includes(name);
/** The part of the value that contains names, which are searched. */
export const namedParts = { Categories: 'categories', Persons: 'persons', References: 'references', Dependencies: 'references' } as const;
export const isSearched = (name: ElementCategoryName) => name in namedParts;
/** Returns undefined for keys such as Enter, and for shortcuts. */
export const getPrintableCharacter = ({ key, metaKey }: KeyboardEvent) => (key.length === 1 && !metaKey ? key : undefined);
