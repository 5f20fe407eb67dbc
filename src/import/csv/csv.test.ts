import { expect, test } from 'vitest';
import { numberRows } from '../../shared/utils/csvRows';
import { buildEntries, getColumns, matchByName } from './matching';
import { readableSize } from './newListTexts';
import { type Settings, VALUE_PARSER_BY_ELEMENTCATEGORY_NAME } from './values';

type Category = keyof typeof VALUE_PARSER_BY_ELEMENTCATEGORY_NAME;
const element = { uuid: 'f', elementData: { currencyFormat: { symbol: '€', decimal_digits: 2 } } };
const parse = (category: Category, value: string, settings: Settings = {}) =>
  VALUE_PARSER_BY_ELEMENTCATEGORY_NAME[category]!({ element, value, settings });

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
  ['Number', ' ', null],
  ['Number', 'Infinity', null],
  ['Date', '03/04/2026', { f_date: '2026-03-04', f_hasTime: false }],
  ['Date', '03/04/2026', { f_date: '2026-04-03' }, { dateFormat: 'DD/MM/YYYY' }],
  ['Date', '03/04/2026 14:30', { f_date: '2026-04-03' }, { dateFormat: 'DD/MM/YYYY' }],
  ['Date', '03.04.2026 2:30 PM', { f_date: '2026-04-03' }],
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

test('columns are matched by name without undoing earlier matches', () => {
  const columns = getColumns([['title', '', 'Price', 'TITLE'], Array(5).fill('x')], true, (number) => `Column ${number}`);
  expect(columns.map(({ name }) => name)).toEqual(['title', 'Column 2', 'Price', 'TITLE', 'Column 5']);
  const elements = ['Title', 'Price', 'Notes'].map((name) => ({ uuid: name, name }));
  expect(matchByName({}, columns, elements)).toEqual({ Title: 3, Price: 2 });
  expect(matchByName({ Title: 0, Notes: 2, Price: null }, columns, elements)).toEqual({ Title: 0, Notes: 2, Price: null });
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
