import { expect, test } from 'vitest';
import { decimalFormats } from '../../shared/constants/formats';
import type { ListElement } from '../../shared/records';
import { makeElement, makeEntry } from '../../shared/testing/listFixture';
import { toEntryValues } from '../../shared/utils/entries/entryValue';
import {
  copyCell,
  fromClipboardText,
  fromTypedText,
  readPasted,
  toClipboardLines,
  toClipboardText,
  type UserFormats,
} from './clipboardValues';

const formats: UserFormats = { getFormat: (type) => (type === 'full' ? 'YYYY-MM-DD HH:mm' : 'YYYY-MM-DD') };

test('numbers and formula results are copied as the user writes them', () => {
  for (const [categoryName, part] of [
    ['Number', 'number'],
    ['Formula', 'value'],
  ] as const) {
    const listElement = makeElement(categoryName);
    const cell = { listElement, categoryName, listEntry: makeEntry(1, toEntryValues(listElement, { [part]: 1.125 })) };
    expect(toClipboardText(cell, { ...formats, decimalFormat: decimalFormats.DECIMAL_COMMA })).toBe('1,125');
  }
});

test('other applications get one line per cell, and text with line breaks stays in its row', () => {
  expect(toClipboardLines(['R&D', 'a "b"\nc', ''])).toBe('R&D\n"a ""b""\nc"\n');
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
  copyCell(clipboardData, cell, toClipboardText(cell, formats));
  expect(clipboardData.getData('text/plain')).toBe(text);

  const readFor = readPasted(new ClipboardEvent('paste', { clipboardData }));
  expect(readFor?.({ ...listElement, uuid: 'another' })).toBe(text);
  const [[name, value]] = Object.entries(values);
  expect(fromClipboardText(readFor?.(listElement) ?? '', cell, formats)).toMatchObject(toEntryValues(listElement, { [name]: value }));
});

test.each([
  ['Textfield', { text: '' }],
  ['Number', { number: null }],
  ['Date', { date: null, endDate: null }],
  ['Categories', { categories: [] }],
] as const)('an empty %s cell replaces the clipboard, and empties the cell into which it is pasted', (categoryName, empty) => {
  const listElement = makeElement(categoryName);
  const clipboardData = new DataTransfer();
  clipboardData.setData('text/plain', 'copied earlier');
  copyCell(clipboardData, { listElement, categoryName, listEntry: makeEntry(1) }, '');
  expect(clipboardData.getData('text/plain')).toBe('');
  const text = readPasted(new ClipboardEvent('paste', { clipboardData }))!(listElement)!;
  expect(fromClipboardText(text, { listElement, categoryName }, formats)).toMatchObject(toEntryValues(listElement, empty as object));
});

test('formatted texts are copied with their formatting into fields that have it, and as lines elsewhere', () => {
  const notes = { ...makeElement('Textfield'), businessData: { textType: 'html' } } as ListElement;
  const html = '<div>R&amp;D <b>now</b></div><ul><li>Map</li></ul>';
  const categoryName = 'Textfield';
  const cell = {
    listElement: notes,
    categoryName,
    listEntry: makeEntry(1, toEntryValues(notes, { text: html, textType: 'html' })),
  } as const;
  const clipboardData = new DataTransfer();
  copyCell(clipboardData, cell, toClipboardText(cell, formats));
  expect(clipboardData.getData('text/html')).toBe(html);
  const paste = (listElement: ListElement) =>
    fromClipboardText(readPasted(new ClipboardEvent('paste', { clipboardData }))!(listElement)!, { listElement, categoryName }, formats);
  const others = [
    { ...notes, uuid: 'other' },
    { ...makeElement('Textfield'), uuid: 'code' },
  ];
  expect([notes, ...others].map(paste)).toEqual([
    toEntryValues(notes, { text: html, textType: 'html' }),
    { other_text: html, other_textType: 'html' },
    { code_text: 'R&D now\nMap', code_textType: 'plain' },
  ]);
  for (const [text, stored] of [
    ['a <b\r\nc', '<div>a &lt;b</div>\n<div>c</div>'],
    ['<p>code</p>', '<div>&lt;p&gt;code&lt;/p&gt;</div>'],
  ])
    expect(fromClipboardText(text, { listElement: notes, categoryName }, formats)).toMatchObject(toEntryValues(notes, { text: stored }));
});

test('a copied text that is only an image does not empty the cell into which it is pasted', () => {
  const notes = { ...makeElement('Textfield'), businessData: { textType: 'html' } } as ListElement;
  const values = toEntryValues(notes, { text: '<div><img src="/a.png"></div>', textType: 'html' });
  const cell = { listElement: notes, categoryName: 'Textfield', listEntry: makeEntry(1, values) } as const;
  const clipboardData = new DataTransfer();
  copyCell(clipboardData, cell, toClipboardText(cell, formats));
  expect(readPasted(new ClipboardEvent('paste', { clipboardData }))!(notes)).toEqual(values);
});

test('a spreadsheet cell with line breaks is pasted without its quotes', () => {
  const read = (text: string) => {
    const clipboardData = new DataTransfer();
    clipboardData.setData('text/plain', text);
    return readPasted(new ClipboardEvent('paste', { clipboardData }))!(undefined);
  };
  expect(['"two\n""lines"""\r\n', '"one"\n', '"a"\n"b"'].map(read)).toEqual(['two\n"lines"', '"one"', '"a"\n"b"']);
});

test.each([
  ['Number', '12,5', { number: 12.5 }],
  ['Number', '1.234,50', { number: 1234.5 }],
  ['Date', '01.02.2030', { date: '2030-02-01', hasTime: false }],
  ['Date', '2030-02-01', { date: '2030-02-01', hasTime: false }],
  ['Number', '25 900,00', { number: 25900 }],
  ['Number', '3 apples', undefined],
  ['Number', '1.2.3', undefined],
  ['Date', '01.02.2030 - 03.02.2030', { date: '2030-02-01', endDate: '2030-02-03', hasTime: false }],
  ['Date', '{"a":1}', undefined],
  ['Date', 'Room 5', undefined],
  ['Number', 'Room 5', undefined],
] as const)("%s: the pasted text %s is read in the user's format, or not at all", (categoryName, text, value) => {
  const listElement = makeElement(categoryName);
  const german: UserFormats = { getFormat: (type) => (type === 'full' ? 'DD.MM.YYYY HH:mm' : 'DD.MM.YYYY'), decimalFormat: 2 };
  const values = fromClipboardText(text, { listElement, categoryName }, german);
  if (!value) return expect(values).toBeUndefined();
  expect(values).toMatchObject(toEntryValues(listElement, value));
  const copied = toClipboardText({ listElement, categoryName, listEntry: makeEntry(1, values) }, german);
  expect(fromClipboardText(copied, { listElement, categoryName }, german)).toEqual(values);
});

test('a typed time moves a date within its day, and a pasted one replaces the whole value', () => {
  const listElement = makeElement('Date');
  const values = { date: '2031-03-04', endDate: '2031-03-06', hasTime: false };
  const cell = { listElement, categoryName: 'Date' as const, listEntry: makeEntry(1, toEntryValues(listElement, values)) };
  const [day, at14] = ['2031-03-05', new Date(2031, 2, 4, 14).toISOString()];
  expect(fromTypedText('14:00', cell, formats)).toMatchObject(toEntryValues(listElement, { date: at14, hasTime: true }));
  expect(fromClipboardText('14:00', cell, formats)).toBeUndefined();
  expect(fromTypedText(day, cell, formats)).toMatchObject(toEntryValues(listElement, { date: day, endDate: '2031-03-07' }));
  expect(fromClipboardText('5/3', cell, formats)).toMatchObject(toEntryValues(listElement, { date: '2031-05-03', endDate: null }));
});
