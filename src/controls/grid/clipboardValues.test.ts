import { expect, test } from 'vitest';
import type { ListElement } from '../../shared/records';
import { makeElement, makeEntry } from '../../shared/testing/listFixture';
import { toEntryValues } from '../../shared/utils/entries/entryValue';
import { copyCell, fromClipboardText, type GetDateFormat, readPasted, toClipboardLines, toClipboardText } from './clipboardValues';

const getFormat: GetDateFormat = (type) => (type === 'full' ? 'YYYY-MM-DD HH:mm' : 'YYYY-MM-DD');

test('other applications get one line per cell, and text with line breaks stays in its row', () => {
  const listElement = makeElement('Textfield');
  const cells = ['R&D', 'a "b"\nc', ''].map((text, index) => ({
    listEntry: makeEntry(index + 1, { [`${listElement.uuid}_text`]: text }),
    listElement,
    categoryName: 'Textfield' as const,
  }));
  expect(toClipboardLines(cells, getFormat)).toBe('R&D\n"a ""b""\nc"\n');
});

test.each([
  ['Categories', { categories: [2, 1] }, 'Red, Blue'],
  ['Persons', { persons: [7], persons_sort: [{ id: 7, displayname: 'Ada' }] }, 'Ada'],
  ['Date', { date: '2031-03-04', endDate: '2031-03-06', hasTime: false }, '2031-03-04 - 2031-03-06'],
  ['Date', { date: '2031-03-04T14:30:00', hasTime: true }, '2031-03-04 14:30'],
  ['References', { references: ['a'], references_sort: [{ displayString: 'R&amp;D' }] }, 'R&D'],
] as const)('%s are copied as text for other programs, and whole for the same field', (categoryName, values, text) => {
  const predefinedCategories = [
    { id: 1, name: 'Red' },
    { id: 2, name: 'Blue' },
  ];
  const listElement = { ...makeElement(categoryName), elementData: { predefinedCategories } } as ListElement;
  const cell = { listElement, categoryName, listEntry: makeEntry(1, toEntryValues(listElement, values as object)) };
  const clipboardData = new DataTransfer();
  copyCell(clipboardData, cell, toClipboardText(cell, getFormat));
  expect(clipboardData.getData('text/plain')).toBe(text);

  const readFor = readPasted(new ClipboardEvent('paste', { clipboardData }));
  expect(readFor?.({ ...listElement, uuid: 'another' })).toBe(text);
  const [[name, value]] = Object.entries(values);
  expect(fromClipboardText(readFor?.(listElement) ?? '', cell)).toMatchObject(toEntryValues(listElement, { [name]: value }));
});
