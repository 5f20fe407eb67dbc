import { isEmpty, isPlainObject, pick, pickBy } from 'lodash-es';
import { moment } from '../../shared/dateTime';
import type { ElementCategoryName, ListElement, ListEntry } from '../../shared/records';
import { entryValueKey, getEntryValue, toEntryValues, type ValuePart } from '../../shared/utils/entryValue';
import { toISODateString } from '../../shared/workerUtils/entryDefaults';

interface Cell {
  listEntry: ListEntry;
  listElement: ListElement;
  categoryName: ElementCategoryName;
}

const copiedAsText: Partial<Record<ElementCategoryName, 'text' | 'number' | 'link' | 'value'>> = {
  Textfield: 'text',
  Number: 'number',
  Link: 'link',
  Formula: 'value',
};

/** The keys carry the field's uuid, so these paste only into the field that they came from. */
const copiedAsJson: Partial<Record<ElementCategoryName, ValuePart[]>> = {
  References: ['references'],
  Dependencies: ['references'],
  Categories: ['categories'],
  Persons: ['persons'],
  Checkbox: ['checked'],
  Date: ['date', 'endDate', 'duration', 'hasTime'],
};

/** Empty when there is nothing to copy. */
export function toClipboardText({ listEntry, listElement, categoryName }: Cell): string {
  const part = copiedAsText[categoryName];
  if (part) return String(getEntryValue(listEntry, listElement, part) ?? '');
  const keys = copiedAsJson[categoryName]?.map((name) => entryValueKey(listElement, name));
  return keys ? JSON.stringify(pick(listEntry, keys)) : '';
}

/** A line for each cell, as spreadsheets read them: a text with lines of its own stands in quotes. */
export const toClipboardLines = (cells: readonly Cell[]) =>
  cells
    .map(toClipboardText)
    .map((text) => (text.includes('\n') ? `"${text.replaceAll('"', '""')}"` : text))
    .join('\n');

function parseObject(text: string): Record<string, unknown> | undefined {
  try {
    const parsed = JSON.parse(text);
    return isPlainObject(parsed) ? parsed : undefined;
  } catch {
    // Most pasted text is not JSON.
    return undefined;
  }
}

/** The entry update for a pasted text; undefined when the text does not fit the field. */
export function fromClipboardText(text: string, { listEntry, listElement, categoryName }: Cell): Record<string, unknown> | undefined {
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
      const number = Number.parseFloat(text);
      return Number.isFinite(number) ? toEntryValues(listElement, { number }) : undefined;
    }
    case 'Date': {
      const date = moment(text);
      // A timestamp in a field without time would show the day before, east of Greenwich.
      const hasTime = getEntryValue(listEntry, listElement, 'hasTime');
      return date.isValid() ? toEntryValues(listElement, { date: toISODateString({ date, hasTime }), endDate: null }) : undefined;
    }
    default:
      return undefined;
  }
}

/** The pasted plain text; undefined when the clipboard holds only files, which are handled elsewhere. */
export function readPastedText({ clipboardData }: ClipboardEvent): string | undefined {
  const hasText = [...(clipboardData?.items ?? [])].some(({ kind }) => kind !== 'file');
  // Spreadsheets end each copied row with a line break, also that of a single cell.
  return hasText ? clipboardData?.getData('text/plain').replace(/\r?\n$/, '') : undefined;
}

/** Undefined for keys such as Enter, and for shortcuts. */
export const getPrintableCharacter = ({ key, metaKey }: KeyboardEvent) => (key.length === 1 && !metaKey ? key : undefined);
