/*
 * Calls the export endpoints of a running service and compares the plain text, PDF, CSV, JSON and
 * file names that come back. One list, filled before the tests, serves several of them, while
 * tests that need other content make their own. The order matters: the test of file names adds
 * entries to the shared list, so it has to follow those that compare its whole content. Ada's
 * settings are shared as well, which is why the language is reset after use.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { filterTermModi } from '../../src/shared/constants/filters';
import { readYesNo } from '../../src/shared/utils/yesNo';
import { signUp, type TestService, type TestUser } from '../../tests/fixtures/service';
import { ask, codeOf, makeList, makeVisitor, publish, startWith, type TestList, uuid } from '../testing';

const headers = { 'tavrin-app-type': 'corvano' };

let service: TestService;
let ada: TestUser;
let list: TestList;

/**
 * Creates tasks: one is done, one removed and one has a comment. Another one contains a text that a spreadsheet would interpret as a
 * formula.
 */
beforeAll(async () => {
  [service, ada] = await startWith('Ada');
  // The tags turn the field into a task state: Nuts gets the option tagged `done` and is exported
  // with `[x]`, while Bolts has no option and gets `[ ]`.
  const predefinedCategories = ['todo', 'done'].map((tag) => ({ name: tag, resourceTags: [{ tag }] }));
  list = await makeList(
    ada,
    [
      { name: 'Stage', elementcategory: 6, resourceTags: [{ tag: 'stage' }], elementData: { predefinedCategories } },
      { name: 'Count', elementcategory: 2, elementData: { format: { name: 'integer' } } },
      { name: 'Note', elementcategory: 1 },
      { name: 'Ready', elementcategory: 4 },
      { name: 'Files', elementcategory: 15 },
    ],
    { headers },
  );
  const keyOf = (name: string, suffix: string) => `${list.byName[name].uuid}_${suffix}`;
  const done = list.byName.Stage.elementData.predefinedCategories[1].id;
  const items = [
    { text: 'tent', checked: true },
    { text: 'map', checked: false },
  ];
  // The count of -5 also begins with a character that can open a formula, but it has to stay a
  // number in the CSV file. Being below 0, it also keeps Bolts out of filtered exports.
  await list.add('Bolts', {
    [keyOf('Count', 'number')]: -5,
    [keyOf('Note', 'text')]: '=1+1',
    checklists: [{ uuid: uuid(), name: 'Pack', items, shouldCheckedItemsBeHidden: false }],
  });
  // The day is sent as a timestamp without `hasTime`, so exports show 05.03.2024 and no time.
  const values = {
    [keyOf('Count', 'number')]: 7,
    [keyOf('Ready', 'date')]: '2024-03-05T00:00:00.000Z',
    [keyOf('Stage', 'categories')]: [done],
  };
  const nuts = await list.add('Nuts, "big"', values);
  await ask(ada, 'POST', `users/me/${list.path}/entries/${nuts.uuid}/activities`, { uuid: uuid(), message: 'Order more' });
  // Deleting this way only archives the entry: the workspace export can still include it.
  await ask(ada, 'DELETE', `${list.path}/entries/${(await list.add('Gone')).uuid}`, {});
});
afterAll(() => service.close());

/** Builds URLs like the client does: the key is repeated for each item of an array, and objects are converted to JSON. */
const withQuery = (path: string, values: Record<string, unknown>) =>
  `${path}?${new URLSearchParams(
    Object.entries(values).flatMap(([key, value]) =>
      [value].flat().map((item) => [key, typeof item === 'string' ? item : JSON.stringify(item)]),
    ),
  )}`;
const idsOf = (...names: string[]) => names.map((name) => list.byName[name].id);
/**
 * A function, because `list` is not assigned until `beforeAll` has run. The filter accepts Nuts
 * with 7 and rejects Bolts with -5.
 */
const isMany = () => ({
  AND: { TERMS: [{ elementId: list.byName.Count.id, modus: filterTermModi.GREATER_OR_EQUAL, numberFrom: 0 }] },
});

it('exports a list as plain text for e-mails', async () => {
  const plain = async (values: object) =>
    (await ask(ada, 'GET', withQuery(`${list.path}/simple-export`, { exportFormat: 'plain', ...values }), undefined, headers)).plain;
  const orderBy = [{ column: 'sortOrder', direction: 'ASC' }];
  const includedElementIds = idsOf('Title', 'Stage', 'Count', 'Ready');
  const whole: string = await plain({ includedElementIds, includeChecklists: true, orderBy, dateFormat: 'DD.MM.YYYY' });
  // Empty fields get no line, so Bolts has none for Ready. Stage is included too, but shows only
  // as the checkbox.
  const [bolts, nuts] = ['[ ] Bolts\n  Count: -5\n  Pack\n  [x] tent\n  [ ] map', '[x] Nuts, "big"\n  Count: 7\n  Ready: 05.03.2024'];
  // Either order passes, so the test does not depend on whether new entries are placed first or
  // last.
  expect([`${bolts}\n${nuts}`, `${nuts}\n${bolts}`]).toContain(whole);
  // The title opens an entry even if its field is not among the included ones. The note of Nuts is
  // empty and adds nothing.
  expect(await plain({ includedElementIds: idsOf('Note'), filter: isMany(), showTaskCheckbox: false })).toBe('Nuts, "big"');
});

it('exports a list as a PDF with as many pages as needed', async () => {
  const long = await makeList(ada);
  const entries = Array.from({ length: 120 }, (_, index) => ({ uuid: uuid(), [long.title]: `Grüße, Привет ${index}` }));
  await ask(ada, 'POST', `${long.path}/entries-bulk`, entries);
  const response = await fetch(`${service.url}/api/v1/${long.path}/simple-export?exportFormat=pdf`, {
    headers: { authorization: `Bearer ${ada.token}` },
  });
  expect(response.headers.get('content-type')).toBe('application/pdf');
  const document = await response.text();
  expect(document.slice(0, 5)).toBe('%PDF-');
  // The word boundary keeps the `/Type /Pages` node, which groups the pages, from being counted as
  // a page.
  expect(document.match(/\/Type \/Page\b/g)?.length).toBeGreaterThan(1);
});

it('exports a CSV file for spreadsheets, without formulas that they would evaluate', async () => {
  const hidden = Object.values(list.byName).filter(({ name }) => !['Title', 'Count', 'Note'].includes(name));
  // Only Count is given a place, so it comes before Title, and the remaining columns follow.
  const wanted = { exportFormat: 'csv', hiddenElements: hidden.map((element) => element.uuid), elementOrder: [list.byName.Count.uuid] };
  const orderBy = JSON.stringify([{ elementId: list.byName.Count.id, direction: 'asc' }]);
  const { string } = await ask(ada, 'GET', withQuery(`${list.path}/export`, { ...wanted, orderBy, delimiter: ';' }));
  // Lines within a cell end with `\n` alone, so splitting at `\r\n` yields whole rows. The empty
  // rest shows that the archived entry is absent.
  const [head, bolts, nuts, ...others] = string.split('\r\n');
  expect([head, others]).toEqual(['Id;Count;Title;Note;Checklists;Comments', []]);
  // An apostrophe makes spreadsheets take `=1+1` as text. Cells with line breaks or quotes are put
  // in quotes, with inner quotes doubled.
  expect(bolts).toMatch(/^\d+;-5;Bolts;'=1\+1;"Pack\n\[x\] tent\n\[ \] map";$/);
  expect(nuts).toMatch(/^\d+;7;"Nuts, ""big""";;;Ada \(.+\) > Order more$/);
});

it('writes CSV files in the language of the user, with checkboxes that an import can read', async () => {
  const errands = await makeList(ada, [{ name: 'Urgent', elementcategory: 5 }]);
  await errands.add('Library');
  await errands.add('Doctor', { [`${errands.byName.Urgent.uuid}_checked`]: true });
  const hiddenElements = Object.values(errands.byName).flatMap(({ name, uuid }) => (['Title', 'Urgent'].includes(name) ? [] : uuid));
  const exportAs = async (language: string) => {
    await ask(ada, 'PUT', 'users/me/settings', { language });
    const { string } = await ask(ada, 'GET', withQuery(`${errands.path}/export`, { exportFormat: 'csv', hiddenElements }));
    // Drops the Id column. Splitting at commas works only because no cell here contains one.
    return string.split('\r\n').map((row: string) => row.split(',').slice(1));
  };
  const [head, ...rows] = await exportAs('de');
  expect(head).toEqual(['Title', 'Urgent', 'Checklisten', 'Kommentare']);
  expect(rows.sort()).toEqual([
    ['Doctor', 'abgehakt', '', ''],
    ['Library', 'nicht abgehakt', '', ''],
  ]);
  for (const language of ['en', 'es', 'fr', 'it', 'ja', 'ko', 'pt', 'ru', 'zh']) {
    // `readYesNo` has to understand the exported word in each of these languages, or an import
    // would lose the checkbox.
    const read = (await exportAs(language)).slice(1).map(([title, urgent]: string[]) => [title, readYesNo(urgent)]);
    expect(Object.fromEntries(read), language).toEqual({ Doctor: true, Library: false });
  }
  await ask(ada, 'PUT', 'users/me/settings', { language: null });
});

it("writes the files of visitors in their formats, and in the time zone of the list's owner", async () => {
  const talks = await makeList(ada, [
    { name: 'Begins', elementcategory: 4 },
    { name: 'Fee', elementcategory: 2 },
  ]);
  const keyOf = (name: string, suffix: string) => `${talks.byName[name].uuid}_${suffix}`;
  // 22:30 UTC is 00:30 on the next day in Berlin, where summer time is two hours ahead. A wrong
  // time zone would therefore change the day as well.
  await talks.add('', {
    [keyOf('Begins', 'date')]: '2026-07-01T22:30:00.000Z',
    [keyOf('Begins', 'hasTime')]: true,
    [keyOf('Fee', 'number')]: 1234.5,
  });
  await ask(ada, 'PUT', 'users/me/changeTimezone', { timezone: 'Europe/Berlin' });
  const visitor = makeVisitor(service);
  await publish(ada, talks, 'readOnlyListUser', visitor);
  const read = (format: string) => ask(visitor, 'GET', `${talks.path}/${format}`, undefined, { 'accept-language': 'de' });
  // The CSV file leaves out the thousands separator, giving 1234,50, while the plain text has
  // 1.234,50.
  expect((await read('export?exportFormat=csv&delimiter=;')).string).toContain(';02.07.2026 00:30;1234,50;');
  expect((await read('simple-export')).plain).toContain('Begins: 02.07.2026 00:30\n  Fee: 1.234,50');
});

it('escapes formulas, but not phone numbers', async () => {
  const contacts = await makeList(ada);
  // Digits and spaces after the plus are harmless, but with hyphens a spreadsheet would calculate
  // 49 - 30 - 123456 and show -123437. The others contain the cell reference A1.
  for (const title of ['+49 30 123456', '+49-30-123456', '+1 A1', '-1+A1']) await contacts.add(title);
  const { string } = await ask(ada, 'GET', withQuery(`${contacts.path}/export`, { exportFormat: 'csv' }));
  const titles = string.split('\r\n').map((row: string) => row.split(',')[1]);
  expect(titles.slice(1).sort()).toEqual(["'+1 A1", "'+49-30-123456", "'-1+A1", '+49 30 123456']);
});

it('exports a workspace with the lists that the caller may read', async () => {
  const path = `workspaces/${list.workspaceId}/export?exportFormat=json`;
  const { lists } = await ask(ada, 'GET', `${path}&includeDeprecatedEntries=true`);
  expect(lists[0]).toMatchObject({ uuid: list.uuid, name: 'Things' });
  const titles = (entries: any[]) => entries.map(({ displayString }) => displayString).sort();
  expect(titles(lists[0].entries)).toEqual(['Bolts', 'Gone', 'Nuts, "big"']);
  // The query is cut off because `withQuery` adds its own. Without `includeDeprecatedEntries`, and
  // with the filter, only Nuts is left.
  const [{ entries }] = (await ask(ada, 'GET', withQuery(path.split('?')[0], { exportFormat: 'json', filter: isMany() }))).lists;
  expect(entries).toMatchObject([{ comments: [{ userDisplayname: 'Ada', message: 'Order more' }] }]);
});

it('converts titles and names of files to valid names of folders and files', async () => {
  const files = `elements/${list.byName.Files.uuid}/entries`;
  const add = async (title: string, ...names: string[]) => {
    const entry = await list.add(title);
    for (const name of names) {
      const form = new FormData();
      form.append('file', new File(['text'], name, { type: 'text/plain' }));
      const init = { method: 'POST', body: form, headers: { authorization: `Bearer ${ada.token}` } };
      expect((await fetch(`${service.url}/api/v1/${list.path}/${files}/${entry.uuid}/files`, init)).ok).toBe(true);
    }
  };
  // Equal names within an entry are numbered before the extension, giving `plan (2).txt`. Slashes
  // in the title must not lead to other folders.
  await add('../../up', 'plan.txt', 'plan.txt');
  await add('..', 'a.txt');
  // Assigning to the key `__proto__` of an ordinary object would set its prototype instead of
  // adding a folder. The file name is cut to 100 characters, not counting its extension.
  await add('__proto__', `${'b'.repeat(120)}.txt`);
  // The first 100 characters end with the dot, which is dropped too, so 99 remain.
  await add(`${'c'.repeat(99)}. Draft`, 'd.txt');
  const response = await ask(ada, 'POST', `${list.path}/export-files`, { filter: null });
  // The response nests file names in the field's name, and that in the entry's title. Entries
  // without files are left out.
  const names = Object.values<any>(response).flatMap(({ Files }) => Object.keys(Files));
  expect([Object.keys(response).sort(), names.sort()]).toEqual([
    ['_', '_.._up', '_proto_', 'c'.repeat(99)],
    ['a.txt', `${'b'.repeat(100)}.txt`, 'd.txt', 'plan (2).txt', 'plan.txt'],
  ]);
});

it('rejects callers without the right, and invalid parameters', async () => {
  const eve = await signUp(service, 'Eve');
  const paths = ['simple-export', 'export?exportFormat=csv'].map((path) => `${list.path}/${path}`);
  const codes = [...paths, `workspaces/${list.workspaceId}/export?exportFormat=json`].map((path) => codeOf(eve, 'GET', path));
  expect(await Promise.all([...codes, codeOf(eve, 'POST', `${list.path}/export-files`, {})])).toEqual(['C2', 'C2', 'C2', 'C2']);
  // Ada may read the list, so these fail on their values alone: broken JSON, an array as a filter,
  // an unknown format and a number as an order.
  const wrong = ['filter={', 'filter=[]', 'exportFormat=exe', 'orderBy=1'].map((query) => codeOf(ada, 'GET', `${paths[0]}?${query}`));
  expect(await Promise.all(wrong)).toEqual(['C21', 'C21', 'C21', 'C21']);
});
