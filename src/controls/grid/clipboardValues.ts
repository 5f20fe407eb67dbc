import { isEmpty, isPlainObject, pick, pickBy } from 'lodash-es';
import { moment } from '../../shared/dateTime';
import type { ElementCategoryName, ListElement, ListEntry } from '../../shared/records';
import { toISODateString } from '../../shared/utils/entries/entryDefaults';
import { entryValueKey, getEntryValue, toEntryValues, type ValuePart } from '../../shared/utils/entries/entryValue';
import { unescapeHtml } from '../../shared/utils/html';
import { readNumberInput, toNumberInput } from '../../shared/utils/numbers';

interface Cell {
  listEntry: ListEntry;
  listElement: ListElement;
  categoryName: ElementCategoryName;
}

const copiedAsText: Partial<Record<ElementCategoryName, 'text' | 'link' | 'value'>> = {
  Textfield: 'text',
  Link: 'link',
  Formula: 'value',
};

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

type GetDateFormat = (type: 'date' | 'full') => string;

/** How the user reads and writes dates and numbers. */
export interface UserFormats {
  getFormat: GetDateFormat;
  decimalFormat?: unknown;
}

function describeDate({ listEntry, listElement }: Cell, getFormat: GetDateFormat): string {
  const format = getFormat(getEntryValue(listEntry, listElement, 'hasTime') === true ? 'full' : 'date');
  const ends = [getEntryValue(listEntry, listElement, 'date'), getEntryValue(listEntry, listElement, 'endDate')];
  return ends.flatMap((date) => (date ? moment(date).format(format) : [])).join(' - ');
}

/** Returns the plain text for other applications. Empty if there is nothing to copy. */
export function toClipboardText(cell: Cell, { getFormat, decimalFormat }: UserFormats): string {
  const { listEntry, listElement, categoryName } = cell;
  const part = copiedAsText[categoryName];
  if (part) return String(getEntryValue(listEntry, listElement, part) ?? '');
  switch (categoryName) {
    case 'Number':
      return toNumberInput(getEntryValue(listEntry, listElement, 'number'), decimalFormat);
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
    default:
      return '';
  }
}

/** Returns one line per cell, as expected by spreadsheets. Text with line breaks is quoted. */
export const toClipboardLines = (cells: readonly Cell[], formats: UserFormats) =>
  cells
    .map((cell) => toClipboardText(cell, formats))
    .map((text) => (text.includes('\n') ? `"${text.replaceAll('"', '""')}"` : text))
    .join('\n');

/**
 * Copies the plain text for other applications, and the value itself for this app. Its keys include the field's UUID, so it can
 * only be pasted into the same field.
 */
export function copyCell(clipboardData: DataTransfer | null, cell: Cell, text: string) {
  const keys = ownParts[cell.categoryName]?.map((part) => entryValueKey(cell.listElement, part));
  if (keys) clipboardData?.setData(OWN_TYPE, JSON.stringify(pick(cell.listEntry, keys)));
  if (text) clipboardData?.setData('text/plain', text);
}

function parseObject(text: string): Record<string, unknown> | undefined {
  try {
    const parsed = JSON.parse(text);
    return isPlainObject(parsed) ? parsed : undefined;
  } catch {
    // Most pasted text is not JSON.
    return undefined;
  }
}

/** Accepts only the user's date format and ISO dates. Browsers would parse 01.02. as the second of January. */
function readPastedDate(text: string, getFormat: GetDateFormat) {
  for (const hasTime of [true, false]) {
    const date = moment(text.trim(), [getFormat(hasTime ? 'full' : 'date'), hasTime ? 'YYYY-MM-DD HH:mm' : 'YYYY-MM-DD'], true);
    if (date.isValid()) return { date: toISODateString({ date, hasTime }), hasTime, endDate: null };
  }
  return undefined;
}

/** Parses a pasted text in the user's formats and returns the entry update. Undefined if the text is not valid for the field. */
export function fromClipboardText(
  text: string,
  { listElement, categoryName }: Omit<Cell, 'listEntry'>,
  { getFormat, decimalFormat }: UserFormats,
): Record<string, unknown> | undefined {
  const object = parseObject(text);
  if (object) {
    const values = pickBy(object, (_value, key) => key.startsWith(listElement.uuid));
    return isEmpty(values) ? undefined : values;
  }
  switch (categoryName) {
    case 'Textfield':
      return toEntryValues(listElement, { text });
    case 'Link':
      return toEntryValues(listElement, { link: text });
    case 'Number': {
      const number = readNumberInput(text, decimalFormat, listElement) ?? Number.parseFloat(text);
      return Number.isFinite(number) ? toEntryValues(listElement, { number }) : undefined;
    }
    case 'Date': {
      const value = readPastedDate(text, getFormat);
      return value && toEntryValues(listElement, value);
    }
    default:
      return undefined;
  }
}

/**
 * Reads the clipboard for a field. If the value was copied from the same field, returns it as JSON, otherwise the plain text.
 * Undefined if the clipboard contains only files, which are handled elsewhere.
 */
export function readPasted({ clipboardData }: ClipboardEvent): ((listElement: ListElement | undefined) => string) | undefined {
  const hasText = [...(clipboardData?.items ?? [])].some(({ kind }) => kind !== 'file');
  if (!clipboardData || !hasText) return undefined;
  // Spreadsheets add a line break after each row, even for a single cell.
  const [own, text] = [clipboardData.getData(OWN_TYPE), clipboardData.getData('text/plain').replace(/\r?\n$/, '')];
  const ownKeys = Object.keys(parseObject(own) ?? {});
  return (listElement) => (listElement && ownKeys.some((key) => key.startsWith(listElement.uuid)) ? own : text);
}

/** Returns undefined for keys such as Enter, and for shortcuts. */
export const getPrintableCharacter = ({ key, metaKey }: KeyboardEvent) => (key.length === 1 && !metaKey ? key : undefined);
