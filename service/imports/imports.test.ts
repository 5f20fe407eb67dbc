/*
 * Exercises the CSV, Wunderlist, board and calendar imports against a running service, and checks
 * by its HTTP API what the lists then contain. The detection of column types is also called
 * directly, without the service. All tests share one service and two users: ada does the imports,
 * while bob owns no lists and so shows what must not leak or be stored. A CSV text usually goes
 * through importCsv, and rowsOf turns the stored entries into plain rows for comparison. Settings
 * of ada outlive a test, so tests that change the decimal format set it back to null as their last
 * step.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { dateFormats, decimalFormats, timeFormats } from '../../src/shared/constants/formats';
import { CODES, type ElementCategoryName } from '../../src/shared/records';
import { request, type TestService, type TestUser } from '../../tests/fixtures/service';
import { type Caller, runForCaller } from '../http/caller';
import { categoryIdOf } from '../lists/elements';
import { ask, codeOf, consent, makeList, startWith, uuid } from '../testing';
import { proposeType, proposeTypes } from './csvColumns';

let service: TestService;
let ada: TestUser;
let bob: TestUser;
beforeAll(async () => {
  [service, ada, bob] = await startWith('Ada', 'Bob');
});
afterAll(() => service.close());

/**
 * `more` is spread last, so a test can add a name or a list and also replace a default, such as
 * the automatic delimiter.
 */
const source = (csvString: string, more = {}) => ({ csvString, delimiter: 'automatic', shouldUseFirstRowAsHeader: true, ...more });
const importCsv = async (csv: string) =>
  (await ask(ada, 'POST', 'workspaces/default/lists/import/csv', source(csv, { list: { name: 'Shop' } }))).list;

/** Returns the entries of a list as rows with the values of the given fields. */
async function rowsOf({ id }: { id: number }, ...keys: [name: string, suffix: string][]) {
  // Values are stored under keys made of the field's uuid and a suffix, so the names of the fields
  // have to be resolved first. A misspelt field name throws, but a wrong suffix just gives null.
  const elements: { name: string; uuid: string }[] = await ask(ada, 'GET', `lists/${id}/elements`);
  const entries: Record<string, unknown>[] = await ask(ada, 'POST', `lists/${id}/entries/filter`, { filter: null, limit: 100 });
  // A missing value becomes null, so that expected rows can state empty cells explicitly.
  return entries.map((entry) =>
    keys.map(([name, suffix]) => entry[`${elements.find((one) => one.name === name)!.uuid}_${suffix}`] ?? null),
  );
}

// Each row has the cells of a column, the expected type and a part of what the first cell is read
// as; an empty object checks the type alone. The other cells matter too: 03/04/2026 alone is 4
// March, but beside 25/04/2026 it is 3 April, because 25 cannot be a month.
it.each<[string[], string, object]>([
  [['1,240.50', '', '-3'], 'Number', { number: 1240.5 }],
  [['1,5', '1.240,25'], 'Number', { number: 1.5 }],
  [['1 234,50', '12'], 'Number', { number: 1234.5 }],
  [['€ 12.00', '€1.50'], 'Number', { number: 12 }],
  [['01067', '10115'], 'Textfield', { text: '01067' }],
  [['12345678901234567890'], 'Textfield', {}],
  [['491511234567'], 'Textfield', { text: '491511234567' }],
  [['150000000', '250000000'], 'Number', { number: 150000000 }],
  [['491,511,234,567.00'], 'Number', { number: 491511234567 }],
  [['0.00333333333333333'], 'Number', { number: 0.00333333333333333 }],
  [['CHF 12.50', 'CHF 3.125'], 'Number', { number: 12.5 }],
  [['R 12', 'R 13'], 'Textfield', {}],
  [['612 345 678', '+49 30'], 'Textfield', {}],
  [['612 345 678'], 'Textfield', {}],
  [['612\u202f345\u202f678'], 'Number', { number: 612345678 }],
  [['12', '12 kg'], 'Textfield', {}],
  [['1.2.13', '2024.1.3'], 'Textfield', {}],
  [['03/04/2026'], 'Date', { date: '2026-03-04', hasTime: false }],
  [['03/04/2026', '25/04/2026'], 'Date', { date: '2026-04-03' }],
  [['2026-03-04 10:00 - 11:30'], 'Date', { date: '2026-03-04T09:00:00.000Z', endDate: '2026-03-04T10:30:00.000Z', hasTime: true }],
  [['2010-07-01 10:00'], 'Date', { date: '2010-07-01T08:00:00.000Z' }],
  [['2026-03-04 - soon'], 'Textfield', {}],
])('detects that the column %j has the type %s', (cells, category, first) => {
  const { result } = runForCaller({} as Caller, () => {
    // Times without a zone are taken as local to the given one. In Berlin, 10:00 is 09:00 UTC on 4
    // March 2026 but 08:00 UTC on 1 July 2010, when summer time applies.
    const type = proposeType(cells, { settings: {}, timezone: 'Europe/Berlin' });
    // The type is proposed from all cells, but only the first is read. In the second row, 1,5
    // becomes 1.5 because 1.240,25 shows that the comma separates decimals.
    return [type.category, type.read(cells[0])];
  });
  expect(result).toMatchObject([category, first]);
});

// Outline positions look like decimal numbers. In 1.1, 1.2, 1.9, 1.10 the last cell follows 1.9 as
// a position, while as a number it would equal 1.1 and lose its zero. The column must therefore
// stay text, whereas 1.10, 1.1, 2.50 is in no such order and becomes numbers.
it.each<[string[], string]>([
  [['1.1', '1.2', '1.9', '1.10'], 'Textfield'],
  [['1', '1.1', '', '1.2', '2', '2.1'], 'Textfield'],
  [['1.01', '1.02', '1.03', '2.01'], 'Textfield'],
  [['1.01', '1.05', '1.09', '1.10'], 'Number'],
  [['1.10', '1.1', '2.50'], 'Number'],
  [['1.1', '1.2', '1.5', '1.50'], 'Number'],
  [['1', '1.1', '1', '1.1'], 'Number'],
  [['1.1'], 'Number'],
  [['1', '2', '3', '3.5'], 'Number'],
])('detects that a first column %j has the type %s, and that a later one consists of measures', (cells, category) => {
  // Every cell is put into both columns, so the same values are judged once as a first column and
  // once as a later one.
  const types = proposeTypes(
    cells.map((cell) => [cell, cell]),
    ['Pos.', 'Length'],
    { settings: {} },
    ';',
  );
  // The second type is Number for every row of the table, since only a first column may hold
  // positions.
  expect(types.map((type) => type.category)).toEqual([category, 'Number']);
});

// The first group of names must turn the cell into text, the second must leave it a number. Part
// of a word is not enough: Smartphones contains phone and Casino ends in no, yet both stay
// numeric.
it.each<[string, string[], string[]]>([
  ['2125550123', ['Phone', 'Work phone', 'Téléphone', 'Customer no.', 'Kundennummer'], ['Budget', 'Smartphones', 'Immobilien', 'Casino']],
  ['10115', ['Zip', 'PLZ', 'Postal code'], ['Postage', 'Invoices']],
  ['2024', ['Year', 'Baujahr', 'Fiscal year', 'Year of birth'], ['Hours', 'Costs per year', 'Jahresumsatz']],
  ['1850', ['Year', 'Jahr'], ['Last year', 'Vorjahr', 'Year total']],
])('reads %s as a code only in columns whose name says so', (cell, ofCodes, ofNumbers) => {
  const categoryOf = (name: string) => proposeType([cell], { settings: {} }, name).category;
  // Filtering for the exceptions makes a failure list exactly the names that were judged wrongly.
  expect(ofCodes.filter((name) => categoryOf(name) !== 'Textfield')).toEqual([]);
  expect(ofNumbers.filter((name) => categoryOf(name) !== 'Number')).toEqual([]);
});

it('a CSV text with quotes, line breaks, a byte-order mark and semicolons becomes a list, whose export can be imported with the same values', async () => {
  // The byte-order mark stands directly before the first header. If it were kept as part of the
  // name, rowsOf would not find the field +/- Price and would throw.
  const list = await importCsv('\uFEFF+/- Price;Article;Arrives\r\n1240.5;"Poster; ""large""\nblue";2026-10-20\r\n-3;=SUM(A1);\r\n');
  const read = (from: { id: number }) => rowsOf(from, ['Article', 'text'], ['+/- Price', 'number'], ['Arrives', 'date']);
  // Doubled quotes become single ones, the quoted semicolon and line break stay in the text, a
  // formula-like cell remains plain text, and the empty last cell becomes null.
  const expected = [
    ['Poster; "large"\nblue', 1240.5, '2026-10-20'],
    ['=SUM(A1)', -3, null],
  ];
  expect(await read(list)).toEqual(expected);
  // One activity covers the whole import. Its count is 2 because the line break inside the quotes
  // does not start another row.
  const [told] = (await ask(ada, 'GET', `lists/${list.id}/activities`)).activities;
  expect(told).toMatchObject({ type: CODES.activityTypes.IMPORTED_AT, bulk_rowcount: 2 });
  // In this format the date is written 10/20/2026, which can only be read with the month first, so
  // the second import needs no hint about the order.
  const exported = await ask(ada, 'GET', `lists/${list.id}/export?exportFormat=csv&dateFormat=MM/DD/YYYY`);
  const again = await importCsv(exported.string);
  expect(await read(again)).toEqual(expected);
  const namesOf = async ({ id }: { id: number }) =>
    (await ask(ada, 'GET', `lists/${id}/elements`)).map(({ name }: { name: string }) => name);
  // Comparing arrays checks the order of the columns as well as their names, including one that
  // starts with a plus sign.
  expect(await namesOf(again)).toEqual(await namesOf(list));
});

it.each([
  { language: 'en', decimalFormat: decimalFormats.DECIMAL_POINT, dateFormat: dateFormats.MDY_SLASH, timeFormat: timeFormats.CLOCK_12 },
  { language: 'fr', decimalFormat: decimalFormats.DECIMAL_COMMA, dateFormat: dateFormats.DMY_SLASH, timeFormat: timeFormats.CLOCK_24 },
])('a CSV file has all values of a list for an import with the same settings: %j', async (settings) => {
  // The settings belong to the user, so they apply to the export and to the import that follows
  // it.
  await ask(ada, 'PUT', 'users/me/settings', settings);
  const francs = { format: { name: 'currency' }, currencyFormat: { symbol: 'CHF' } };
  // The values are listed by field, with one for each of the three entries. They are texts and
  // numbers that are easily changed on the way: leading zeros, a leading apostrophe, HTML
  // entities, blank lines, long numbers and many decimals.
  const fields: [name: string, category: ElementCategoryName, suffix: string, values: unknown[], elementData?: object][] = [
    ['Title', 'Textfield', 'text', ["'=1", 'a "b"; c,\n\n d < &lt;', '-5 is cold']],
    ['Code', 'Textfield', 'text', ['00012', '00450', '07000']],
    ['Phone', 'Textfield', 'text', ['491511234567', '+49 30 12', '0151']],
    ['Site', 'Link', 'link', ['https://example.com/a?b=1&c=%20', 'https://example.com/', null]],
    ['Rate', 'Number', 'number', [0.125, 1.0005, -1234567.891]],
    ['Count', 'Number', 'number', [12345678901, -1000, null], { format: { name: 'integer' } }],
    ['Fee', 'Number', 'number', [-4920.81, 7.919, 0], francs],
    ['Third', 'Formula', 'value', [], { formula: 'Rate / 3' }],
    ['Begin', 'Date', 'date', ['2026-03-04', '2026-04-05', '2026-12-13']],
    ['Call', 'Date', 'date', ['2026-12-31T09:30:00.000Z', null, '2026-01-02T23:45:00.000Z']],
  ];
  const elements = fields.map(([name, category, , , elementData = {}]) => ({ name, elementcategory: categoryIdOf(category), elementData }));
  // Title is left out because the list gets that field anyway; its uuid is looked up below like
  // the others.
  const list = await makeList(ada, elements.slice(1));
  const keyOf = (name: string, suffix: string) => `${list.byName[name].uuid}_${suffix}`;
  for (const index of [0, 1, 2]) {
    // Third has no given values since a formula computes them, so it is skipped rather than
    // written as undefined.
    const values = fields.flatMap(([name, , suffix, given]) => (given.length ? [[keyOf(name, suffix), given[index]]] : []));
    // Only the second and third entries last three days; the first keeps a date without an end.
    const times = { [keyOf('Call', 'hasTime')]: true, [keyOf('Begin', 'duration')]: index ? '3 day' : null };
    // The sort order puts each entry after the ones before it, so rows come back in the order of
    // the index.
    await list.add('', { sortOrder: 'highest', ...Object.fromEntries(values), ...times });
  }
  const { string } = await ask(ada, 'GET', `${list.path}/export?exportFormat=csv&dateFormat=${settings.dateFormat}`);
  const again = await importCsv(`\uFEFF${string}`);
  // An import creates no formula or link fields: computed values come back as numbers and links as
  // text, so the suffixes differ between the two lists.
  const suffixes: Record<string, string> = { value: 'number', link: 'text' };
  const before = await rowsOf(list, ...fields.map(([name, , suffix]): [string, string] => [name, suffix]));
  // 0.125 / 3, rounded to 15 significant digits. This proves that the formula was computed before
  // the two lists are compared.
  expect(before[0]).toContain(0.0416666666666667);
  expect(await rowsOf(again, ...fields.map(([name, , suffix]): [string, string] => [name, suffixes[suffix] ?? suffix]))).toEqual(before);
  // End dates include the first day: three days from 2026-04-05 end on 2026-04-07.
  expect(await rowsOf(again, ['Begin', 'endDate'])).toEqual([[null], ['2026-04-07'], ['2026-12-15']]);
  await ask(ada, 'PUT', 'users/me/settings', { language: null, decimalFormat: null, dateFormat: null, timeFormat: null });
});

it('hundreds in a column count only if no number of the file proves how decimals are written', async () => {
  // 1,125 could mean 1125, the more so beside 250. But 12,50 and 89,90 in another column can only
  // have a decimal comma, which settles it as 1.125.
  const list = await importCsv('Article;Weight;Price\nBall;1,125;12,50\nPlate;250;89,90');
  expect(await rowsOf(list, ['Weight', 'number'])).toEqual([[1.125], [250]]);
});

it('positions decide neither how amounts are written nor how entries are called', async () => {
  await ask(ada, 'PUT', 'users/me/settings', { decimalFormat: decimalFormats.DECIMAL_COMMA });
  // If the positions counted as numbers, 1.1 would suggest a decimal point and 1.250 would become
  // 1.25. With the user's decimal comma it has to be 1250.
  const list = await importCsv('Pos.;Work;Amount\n1.1;Paint;1.250\n1.2;Paint;2.400\n1.3;;64.000');
  expect(await rowsOf(list, ['Pos.', 'text'], ['Work', 'text'], ['Amount', 'number'])).toEqual([
    ['1.1', 'Paint', 1250],
    ['1.2', 'Paint', 2400],
    ['1.3', null, 64000],
  ]);
  const elements: { name: string; isPrimary: boolean }[] = await ask(ada, 'GET', `lists/${list.id}/elements`);
  // Work names the entries although it repeats a value and has an empty cell, while every position
  // is unique.
  expect(elements.find(({ isPrimary }) => isPrimary)?.name).toBe('Work');
  await ask(ada, 'PUT', 'users/me/settings', { decimalFormat: null });
});

it('numbers of a CSV file from one country are read in another', async () => {
  const number = (name: string, format: string) => ({
    name,
    elementcategory: categoryIdOf('Number'),
    elementData: { format: { name: format } },
  });
  const list = await makeList(ada, [number('Count', 'integer'), number('Weight', 'decimal')]);
  // The keys are built by hand because both fields are written by number rather than by name.
  const [count, weight] = ['Count', 'Weight'].map((name) => `${list.byName[name].uuid}_number`);
  await list.add('Flour', { [count]: 1250, [weight]: 1.375 });
  await list.add('Salt', { [count]: 64000, [weight]: 12.125 });
  // Runs once from the first decimal format to the second and once with the formats reversed.
  for (const [from, to] of [Object.values(decimalFormats), Object.values(decimalFormats).reverse()]) {
    await ask(ada, 'PUT', 'users/me/settings', { language: 'en', decimalFormat: from });
    // The semicolon keeps a decimal comma apart from the separator of the columns.
    const { string } = await ask(ada, 'GET', `${list.path}/export?exportFormat=csv&delimiter=;`);
    // The setting changes between export and import, so the import must go by the file. This is
    // hard with three decimals: 1,375 written with a decimal comma reads as 1375 elsewhere.
    await ask(ada, 'PUT', 'users/me/settings', { decimalFormat: to });
    const rows = await rowsOf(await importCsv(string), ['Count', 'number'], ['Weight', 'number']);
    // The entries were added without a sort order, so the rows are sorted before the comparison.
    expect(rows.sort()).toEqual([
      [1250, 1.375],
      [64000, 12.125],
    ]);
  }
  await ask(ada, 'PUT', 'users/me/settings', { decimalFormat: null });
});

it('a CSV file has formatted texts with their formatting, which an import keeps, or with their lines', async () => {
  const list = await makeList(ada, [{ name: 'Notes', elementcategory: categoryIdOf('Textfield') }]);
  const notes = list.byName.Notes.uuid;
  const texts = [
    ['<div>a <b>b</b></div><ul><li>c</li></ul>', 'html'],
    ['# a\n\n- b', 'markdown'],
    ['<b>', 'plain'],
    ['R&amp;D <b>x</b>', 'html'],
  ];
  for (const [text, textType] of texts) {
    // The title looks like HTML but must come back as plain text, which the first column of the
    // result checks.
    await list.add('<p>x</p>', { sortOrder: 'highest', [`${notes}_text`]: text, [`${notes}_textType`]: textType });
  }
  const exportWith = async (includeRichText: boolean) =>
    (await ask(ada, 'GET', `${list.path}/export?exportFormat=csv&includeRichText=${includeRichText}`)).string;
  const read = async (csv: string) => rowsOf(await importCsv(csv), ['Title', 'textType'], ['Notes', 'text'], ['Notes', 'textType']);
  // HTML keeps its type, and a text that mixes loose words with tags gains a surrounding div.
  // Markdown keeps its source but returns as plain, and a plain <b> must not be taken for
  // formatting.
  expect(await read(await exportWith(true))).toEqual([
    ['plain', ...texts[0]],
    ['plain', texts[1][0], 'plain'],
    ['plain', ...texts[2]],
    ['plain', '<div>R&amp;D <b>x</b></div>', 'html'],
  ]);
  // Without formatting, tags vanish, list items get their own lines and &amp; becomes &. The plain
  // <b> stays, as there it is text.
  expect((await read(await exportWith(false))).map(([, text]) => text)).toEqual(['a b\nc', 'a\n\nb', '<b>', 'R&D x']);
});

it('all columns of a file have the same formats of numbers and dates', async () => {
  // 25/04/2026 in the last column fixes the order of day and month for the whole file, so
  // 03/04/2026 is 3 April.
  const dates = await importCsv('Name;Ordered;Arrives\nSoap;03/04/2026;25/04/2026');
  expect(await rowsOf(dates, ['Ordered', 'date'], ['Arrives', 'date'])).toEqual([['2026-04-03', '2026-04-25']]);
  const read = async (csv: string) => rowsOf(await importCsv(csv), ['Count', 'number'], ['Price', 'number']);
  // 2,50 proves the decimal comma, so the point in 1.234 groups thousands. The last case has the
  // two signs swapped and gives the same 1234.
  expect(await read('Name;Count;Price\nSoap;1.234;2,50\nPoster;5.678;12,00')).toEqual([
    [1234, 2.5],
    [5678, 12],
  ]);
  expect(await read('Name;Count;Price\nSoap;1,234;2.50')).toEqual([[1234, 2.5]]);
});

it('the title is the first column with texts, or else with any values', async () => {
  const titlesOf = async (csv: string) => {
    const entries: { displayString: string }[] = await ask(ada, 'POST', `lists/${(await importCsv(csv)).id}/entries/filter`, {
      filter: null,
    });
    return entries.map(({ displayString }) => displayString);
  };
  // The first column has neither a name nor values and Price has numbers, so Article is chosen.
  expect(await titlesOf(',Price,Article\n,5,Soap\n,7,Poster')).toEqual(['Soap', 'Poster']);
  expect(await titlesOf(',Price,Count\n,5,1\n,7,2')).toEqual(['5', '7']);
  // Codes such as postal codes are text but give way to a better column. Notes is no better here,
  // as its first cell is empty.
  expect(await titlesOf('PLZ,Notes,Town\n01067,,Dresden\n50667,old,Cologne')).toEqual(['Dresden', 'Cologne']);
  // Codes win when the other text column repeats itself: two currencies in three rows name the
  // entries worse than unique order numbers. In the next case Town still wins, with one repeated
  // value in four rows.
  expect(await titlesOf('Order,Currency\n0001,EUR\n0002,EUR\n0003,USD')).toEqual(['0001', '0002', '0003']);
  expect((await titlesOf('PLZ,Town\n10115,Berlin\n10117,Berlin\n50667,Cologne\n80331,Munich')).join()).toBe('Berlin,Berlin,Cologne,Munich');
  expect(await titlesOf('EAN,Notes\n4006381333931,\n4006381333948,sold out')).toEqual(['4006381333931', '4006381333948']);
});

it('the preview gives all columns unique names, stores nothing, and explains why a text cannot be read', async () => {
  // The previews run as bob, who has no lists, so that an empty result below proves that nothing
  // was stored.
  const preview = (csv: string, more = {}) => bob.request('POST', '/api/v1/workspaces/default/lists/import/csv/preview', source(csv, more));
  const { body } = await preview('A,A,\n1,2,3', { name: 'shop.csv' });
  // A repeated header gets a number, an empty one is named after its position, and the list's name
  // is the file name without its extension.
  expect(body).toMatchObject({ name: 'shop', delimiter: ',', exampleData: [{ A: '1', 'A 2': 2, 'Column 3': 3 }] });
  expect((await preview('A;B\nx;2\n\n')).body).toMatchObject({ delimiter: ';', exampleData: [{ A: 'x', B: 2 }] });
  expect((await preview('Budget\n12,50\n8')).body).toMatchObject({ exampleData: [{ Budget: '12,50' }, { Budget: '8' }] });
  expect(await ask(bob, 'GET', 'users/me/workspacesWithLists')).toEqual([]);
  // Rows are counted as records, not as lines: the quoted line break does not add to the count but
  // the blank row does, so 1,2,3 is row 4 although it stands on the fifth line.
  for (const [csv, description] of [
    ['a,b\n"x\ny",2\n\n1,2,3', 'Row 4 has more columns'],
    ['a,"b\n1,2', 'quotes in row 1'],
    ['\n', 'no rows'],
  ]) {
    // A fixed delimiter keeps the errors independent of its detection.
    expect((await preview(csv, { delimiter: ',' })).body.error).toMatchObject({
      code: 'C6',
      description: expect.stringContaining(description),
    });
  }
});

it('a Wunderlist export becomes a workspace for each folder, with notes, due dates and subtasks', async () => {
  const task = {
    title: 'Milk',
    completed: true,
    dueDate: '2026-03-04T00:00:00',
    notes: [{ content: 'Oat' }],
    subtasks: [{ title: 'Two' }],
  };
  // The second list has no folder and no tasks at all, and both must be accepted.
  const wunderlistData = [
    { title: 'Groceries', folder: { directoryPath: 'home', title: 'Home' }, tasks: [task] },
    { title: 'inbox', folder: null },
  ];
  const workspaces = await ask(ada, 'POST', 'workspaces/import/wunderlist', { wunderlistData });
  expect(workspaces).toMatchObject([{ name: 'Home', lists: [{ name: 'Groceries' }] }, { lists: [{ name: 'inbox' }] }]);
  const [list] = workspaces[0].lists;
  // A completed task lands in the stage Done, and its due date loses the time.
  expect(await rowsOf(list, ['Notes', 'text'], ['Due date', 'date'], ['Stage', 'categories_sort'])).toMatchObject([
    ['Oat', '2026-03-04', [{ name: 'Done' }]],
  ]);
  const [entry] = await ask(ada, 'POST', `lists/${list.id}/entries/filter`, { filter: null });
  // The subtask does not say whether it is completed, which counts as unchecked.
  expect(entry.checklists).toMatchObject([{ items: [{ text: 'Two', checked: false }] }]);
});

it('imports a board in the background, and only with a token of the same service', async () => {
  // The client chooses the uuid of the new list, so it can ask for the list while the import is
  // still running.
  const trelloBoards = [{ id: 'garden', uuid: uuid() }];
  const path = 'workspaces/default/lists/import/trello';
  const asanaToken = await consent(service, ada, '/api/v1/users/me/oauth/asana');
  // A token obtained for one service is refused by the import of another, even for the same user.
  expect((await ada.request('POST', `/api/v1/${path}`, { trelloToken: asanaToken, trelloBoards })).status).toBe(403);

  const trelloToken = await consent(service, ada, '/stand-ins/trello/1/authorize');
  await ask(ada, 'POST', path, { trelloToken, trelloBoards });
  const load = () => ask(ada, 'GET', `lists/${trelloBoards[0].uuid}`);
  // The request returns before the tasks are there; the list reports isBuilding until they are, so
  // the entries may be read only after this wait.
  await expect.poll(load, { timeout: 5000 }).toMatchObject({ isBuilding: false, deprecated_at: null });
  expect(await rowsOf(await load(), ['Title', 'text'])).toEqual([['Sow the beans'], ['Plant the tulips']]);
  const existing = async (user: TestUser) =>
    (await ask(user, 'GET', `imports/trello/data?trelloToken=${trelloToken}`)).existingListsByBoardId;
  // Earlier imports are looked up by user, not by token: bob sends the same token and sees nothing
  // of ada's list.
  expect([await existing(ada), await existing(bob)]).toEqual([{ garden: [expect.objectContaining({ name: 'Garden' })] }, {}]);
});

it('the consent page redirects to the phone app only', async () => {
  const statusOf = async (url: string) => {
    const path = `/api/v1/users/me/oauth/mstodo?redirectUrl=${encodeURIComponent(url)}`;
    return (await fetch(service.url + path, { headers: { cookie: `access_token=${ada.token}` } })).status;
  };
  // Only the app's own scheme with an empty host is accepted. The second address has the same path
  // but another scheme, and the third would run a script.
  const urls = ['tavrin:///integrations/mstodo', 'https:///integrations/mstodo', 'javascript:alert(1)'];
  expect(await Promise.all(urls.map(statusOf))).toEqual([200, 400, 400]);
  expect((await request(service.url, 'GET', '/stand-ins/asana/api/1.0/users/me')).status).toBe(403);
});

it('imports the events of a calendar into one list, from the start date on, and none twice', async () => {
  const refreshToken = await consent(service, ada, '/api/v1/users/me/oauth/calendars/google');
  const [list, other] = await Promise.all([0, 1].map(() => makeList(ada, [{ name: 'When', elementcategory: 4 }])));
  // The ids of the fields come from the given list, which lets the test send a request whose
  // fields belong to a different list than its path.
  const connection = ({ byName }: typeof list, fromDate: string | null) => ({
    ...{ provider: 'google', refreshToken, calendarId: 'personal', fromDate },
    ...{ titleElementId: byName.Title.id, dateElementId: byName.When.id },
  });
  const path = `${list.path}/connections/calendar`;
  expect(await codeOf(ada, 'POST', path, connection(other, null))).toBe('C2');

  // Starting now leaves out the past event, so two of the calendar's three events arrive.
  await ask(ada, 'POST', path, connection(list, new Date().toISOString()));
  expect(Object.keys(await list.byTitle())).toEqual(['Dentist', 'Island weekend']);
  // A calendar can feed one list at a time, so connecting it to a second one is refused while the
  // first connection exists.
  const refused = await ada.request('POST', `/api/v1/${other.path}/connections/calendar`, connection(other, null));
  expect(refused.body.error.description).toContain('another list');

  expect((await ask(ada, 'DELETE', path)).settings).toEqual({ calendarSync: null });
  // Without a start date the past event is added as well. The two that were already imported are
  // recognised even after disconnecting, so there are three entries and not five.
  await ask(ada, 'POST', path, connection(list, null));
  expect(await list.all()).toHaveLength(3);
});
