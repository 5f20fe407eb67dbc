import { expect, test } from 'vitest';
import { numberRows } from '../../shared/utils/csvRows';
import { buildEntries, getColumns, matchByName } from './matching';
import { readableSize } from './newListTexts';
import { findColumnFormats, type Settings, VALUE_PARSER_BY_ELEMENTCATEGORY_NAME } from './values';

type Category = keyof typeof VALUE_PARSER_BY_ELEMENTCATEGORY_NAME;
const element = { uuid: 'f', elementData: { currencyFormat: { symbol: '€', decimal_digits: 2 } } };
const parse = (category: Category, value: string, settings: Settings = {}, column = [value]) =>
  VALUE_PARSER_BY_ELEMENTCATEGORY_NAME[category]!({ element, value, formats: findColumnFormats(category, column, settings) });
/** March 2026 in the time zone of the device. */
const at = (day: number, hour: number, minute: number) => new Date(2026, 2, day, hour, minute).toISOString();

test.each<[Category, string, object | null, Settings?]>([
  ['Textfield', ' a ', { f_text: ' a ' }],
  ['Textfield', "'=SUM(A1)", { f_text: '=SUM(A1)' }],
  ['Textfield', "'Tis", { f_text: "'Tis" }],
  ['Number', '12 kg', { f_number: 12 }],
  ['Number', '1,5', { f_number: 1.5 }],
  ['Number', '3.25e2', { f_number: 325 }],
  ['Number', '1,240.50', { f_number: 1240.5 }],
  ['Number', '1.240,50', { f_number: 1240.5 }, { decimalFormat: 2 }],
  ['Number', '12,50', { f_number: 12.5 }, { decimalFormat: 2 }],
  ['Number', '1.240', { f_number: 1240 }, { decimalFormat: 2 }],
  ['Number', '1.5', { f_number: 1.5 }, { decimalFormat: 2 }],
  ['Number', '€ -1,240.50', { f_number: -1240.5 }],
  ['Number', '1 234,50', { f_number: 1234.5 }],
  ['Number', "1'234.50", { f_number: 1234.5 }],
  ['Number', '3,5 h', { f_number: 3.5 }],
  ['Number', '12 m2', { f_number: 12 }],
  ['Number', '5h30', null],
  ['Number', '10:30', null],
  ['Number', '1.2.3', null],
  ['Number', ' ', null],
  ['Number', 'Infinity', null],
  ['Date', '03/04/2026', { f_date: '2026-03-04', f_hasTime: false }],
  ['Date', '03/04/2026', { f_date: '2026-04-03' }, { dateFormat: 'DD/MM/YYYY' }],
  ['Date', '05/03/2026 14:30', { f_date: at(5, 14, 30), f_hasTime: true }, { dateFormat: 'DD/MM/YYYY' }],
  ['Date', '03/05/2026 2:30 PM - 4:00 PM', { f_date: at(5, 14, 30), f_endDate: at(5, 16, 0), f_hasTime: true }],
  ['Date', 'March 4, 2026 14:30', { f_date: at(4, 14, 30), f_hasTime: true }],
  ['Date', '04.03.2026 14:30 - 05.03.2026', null],
  ['Date', '25/04/2026 - 2026-04-27', { f_date: '2026-04-25', f_endDate: '2026-04-27' }],
  ['Date', 'March 4, 2026 - soon', { f_date: '2026-03-04', f_endDate: null }],
  ['Date', '04.03.2026 for 3 days', { f_date: '2026-03-04', f_duration: '3 days' }],
  ['Date', '25.03.2026 - 26.03.2026 - 27.03.2026', null],
  ['Date', 'Room 5', null],
  ['Link', ' HTTPS://Example.com', { f_link: 'https://example.com/' }],
  ['Link', 'mailto:ada@example.com', { f_link: 'mailto:ada@example.com' }],
  ['Link', 'example.com', null],
  ['Link', 'java\nscript:alert(1)', null],
])('a %s cell %j', (category, value, expected, settings) => {
  if (expected) expect(parse(category, value, settings)).toMatchObject(expected);
  else expect(parse(category, value, settings)).toBeNull();
});

test('a field with formatted texts keeps the lines and characters of a plain cell, and the formatting of an exported one', () => {
  const notes = { uuid: 'f', businessData: { textType: 'html' } };
  const read = (value: string) =>
    VALUE_PARSER_BY_ELEMENTCATEGORY_NAME.Textfield!({ element: notes, value, formats: findColumnFormats('Textfield', [], {}) })!.f_text;
  expect(read('a <b\r\n\nc')).toBe('<div>a &lt;b</div>\n<div><br></div>\n<div>c</div>');
  expect(read('<div>a <b>b</b></div>')).toBe('<div>a <b>b</b></div>');
});

test('all dates and numbers of a column are read in the same format', () => {
  const dates = ['05/03/2026', '13/03/2026', '01/02/2026', 'March 4, 2026'];
  expect(dates.map((value) => parse('Date', value, {}, dates)!.f_date)).toEqual(['2026-03-05', '2026-03-13', '2026-02-01', '2026-03-04']);
  const numbers = ['1.234 h', '1.234,50 h', '3,5 h'];
  expect(numbers.map((value) => parse('Number', value, {}, numbers)!.f_number)).toEqual([1234, 1234.5, 3.5]);
});

test('columns are matched by name without undoing earlier matches', () => {
  const columns = getColumns([['title', '', "'+/-", 'TITLE'], Array(5).fill('x')], true, (number) => `Column ${number}`);
  expect(columns.map(({ name }) => name)).toEqual(['title', 'Column 2', '+/-', 'TITLE', 'Column 5']);
  const elements = ['Title', '+/-', 'Notes'].map((name) => ({ uuid: name, name }));
  expect(matchByName({}, columns, elements)).toEqual({ Title: 3, '+/-': 2 });
  expect(matchByName({ Title: 0, Notes: 2, '+/-': null }, columns, elements)).toEqual({ Title: 0, Notes: 2, '+/-': null });
});

test('empty cells cause neither values nor errors, and every invalid cell is reported with its row', () => {
  const rows = [['a', '1'], ['b', ''], ['c'], ['d', 'x'], ['e', 'x']];
  const { entries, errors } = buildEntries(rows, [{ elementUUID: 'f', index: 1, parse: (value) => parse('Number', value) }]);
  expect([entries, errors.map(({ row }) => row)]).toEqual([[{ f_number: 1 }], [3, 4]]);
});

test('blank lines are left out, and the others keep their numbers', () => {
  expect(numberRows([[''], ['Title', 'Price'], [''], ['a', '1'], ['', ''], ['']])).toEqual({
    data: [
      ['Title', 'Price'],
      ['a', '1'],
      ['', ''],
    ],
    rowNumbers: [2, 4, 5],
  });
});

test('file sizes', () => {
  expect([0, 500, 1536, 1024 ** 2, Number.NaN].map(readableSize)).toEqual(['0 bytes', '500 bytes', '1.5 KB', '1.0 MB', '']);
});
