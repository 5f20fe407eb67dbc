import { randomUUID } from 'node:crypto';
import type { Page } from '@playwright/test';
import { dateFormats, decimalFormats } from '../../src/shared/constants/formats';
import { listViewModi } from '../../src/shared/constants/views';
import { openDialogs, topDialog } from '../fixtures/dialogs';
import { expect, test } from '../fixtures/journey';
import { makeEntry, makeField, makeList, makeView, shareList } from '../fixtures/lists';
import { details, openAs, phone, tablet } from '../fixtures/screens';
import { ask, signUp, type TestUser } from '../fixtures/service';

test.use({ viewport: { width: 3600, height: 800 }, permissions: ['clipboard-read', 'clipboard-write'] });

const formats = {
  point: { decimalFormat: decimalFormats.DECIMAL_POINT, dateFormat: dateFormats.MDY_SLASH },
  comma: { decimalFormat: decimalFormats.DECIMAL_COMMA, dateFormat: dateFormats.DMY_DOT },
};

/**
 * What is typed and what is stored for it, for three values of each field. The second one is typed with a superfluous letter. "old" is in the
 * cells before. Names are stored as ids.
 */
const written = {
  Number: { part: 'number', typed: ['12.5', '125', '7'], stored: [12.5, 125, 7], old: 10, commas: true },
  Link: { part: 'link', typed: ['a.de', 'b.de', 'c.de/?d=e&f'], stored: ['a.de', 'b.de', 'c.de/?d=e&f'], old: 'old.de' },
  Date: {
    part: 'date',
    typed: ['25/12/2027', '12/31/2028', '2029-01-30'],
    stored: ['2027-12-25', '2028-12-31', '2029-01-30'],
    old: '2031-03-04',
  },
  Textfield: { part: 'text', typed: ['R&D', 'a < b', '=5+3'], stored: ['R&D', 'a < b', '=5+3'], old: 'old' },
  // his name is the beginning of another one
  Persons: { part: 'persons', typed: ['Ben', 'ada', 'Cleo'], stored: ['Ben', 'Ada', 'Cleo'], old: 'Ada' },
  Categories: { part: 'categories', typed: ['Press', 'loans', 'Premium'], stored: ['Press', 'Loans', 'Premium'], old: 'Loans' },
  References: { part: 'references', typed: ['Entry 2', 'entry 3', 'Entry 4'], stored: ['Entry 2', 'Entry 3', 'Entry 4'], old: 'Entry 3' },
  Dependencies: { part: 'references', typed: ['Extra 1', 'extra 2', 'Extra 3'], stored: ['Extra 1', 'Extra 2', 'Extra 3'], old: undefined },
};
const isEmptied = (name: string) => ['Number', 'Link', 'Date', 'Textfield'].includes(name);

/** Types the text, in which keys such as {Enter} are pressed. */
async function play(page: Page, keys: string, delay: number) {
  for (const part of keys.split(/(\{[^}]+\})/).filter(Boolean)) {
    if (part.startsWith('{')) await page.keyboard.press(part.slice(1, -1));
    else await page.keyboard.type(part, { delay });
    if (delay) await page.waitForTimeout(delay);
  }
}

/** Both grids can show the list. */
async function makeSheet(user: TestUser) {
  const list = await makeList(user);
  const { uuid: childListUUID } = await ask(user, 'GET', `lists/${list.id}`);
  const tree = await makeField(user, list, 'Steps', 'Subentries', { childListUUID });
  await makeField(user, list, 'After', 'Dependencies', { childListUUID });
  await makeField(user, list, 'When', 'Date');
  const addRow = (row: number, values: object): Promise<{ id: number; uuid: string }> =>
    makeEntry(user, list, `Entry ${row}`, { [`${tree.uuid}_connected`]: true, [`${tree.uuid}_sortOrder`]: row, ...values });
  async function open(page: Page, grid: 'table' | 'timeline', fields: { uuid: string }[], more: object = {}) {
    const settings = { ...Object.fromEntries(fields.map(({ uuid }) => [uuid, { isHidden: false }])), ...more };
    await openAs(page, user, await makeView(user, list, grid === 'table' ? listViewModi.TABLE : listViewModi.GANTT, 'Sheet', settings));
  }
  const read = (entries: { id: number }[], key: string) =>
    Promise.all(
      entries.map(async ({ id }) => {
        const value = (await ask(user, 'GET', `lists/${list.id}/entries/${id}`))[key];
        return value?.length === 0 ? null : (value ?? null);
      }),
    );
  return { list, childListUUID, addRow, open, read };
}

/** Selects the first cell of the column. */
async function selectFirst(page: Page, { uuid }: { uuid: string }) {
  await page.locator(`[role="gridcell"][list-element-uuid="${uuid}"]`).first().click();
  await expect(page.locator('[role="gridcell"] input:focus, .tavrin-ui-dialog-window :focus')).toHaveCount(1);
  await page.keyboard.press('Escape');
  // the search has opened on top
  await expect(async () => {
    if ((await openDialogs(page).count()) > 0) await page.keyboard.press('Escape');
    await expect(openDialogs(page)).toHaveCount(0, { timeout: 1000 });
  }).toPass();
}

for (const [grid, format, delay] of [
  ['table', 'point', 0],
  ['table', 'comma', 60],
  ['timeline', 'comma', 0],
  ['timeline', 'point', 60],
] as const)
  test(`what is typed stands where it was typed: ${grid}, decimal ${format}, ${delay} ms a key`, async ({ page, service }) => {
    const ada = await signUp(service, 'Ada');
    await ask(ada, 'PUT', 'users/me/settings', { language: 'en', ...formats[format] });
    const { list, childListUUID, addRow, open, read } = await makeSheet(ada);
    const ids: Record<string, unknown> = { Ada: (await ask(ada, 'GET', 'users/me')).id };
    for (const name of ['Ben', 'Benno', 'Cleo']) {
      const person = await signUp(service, name);
      await shareList(ada, list, person);
      ids[name] = (await ask(person, 'GET', 'users/me')).id;
    }
    const predefinedCategories = ['Press', 'Premium', 'Loans'].map((name) => ({ uuid: randomUUID(), name, colorHex: '#8a5aa8' }));
    const settings = {
      Persons: { multiple: false },
      Categories: { multiple: false, predefinedCategories },
      References: { multiple: false, childListUUID, allowSearch: true },
      Dependencies: { childListUUID },
    };
    const fields = Object.entries(written).map(async ([name, { part }]) => {
      const { uuid } = await makeField(ada, list, name, name, settings[name as keyof typeof settings]);
      return [name, { uuid, key: `${uuid}_${part}` }] as const;
    });
    const columns = Object.fromEntries(await Promise.all(fields));
    const elements: { uuid: string; elementData: any }[] = await ask(ada, 'GET', `lists/${list.id}/elements`);
    const labels = elements.find(({ uuid }) => uuid === columns.Categories.uuid)!.elementData.predefinedCategories;
    for (const { name, id } of labels) ids[name] = id;
    const entries: { id: number; uuid: string }[] = [];
    for (let row = 1; row <= 8; row++) entries.push(await addRow(row, {}));
    for (const [index, { uuid }] of entries.entries()) ids[`Entry ${index + 1}`] = uuid;
    for (const title of ['Extra 1', 'Extra 2', 'Extra 3']) ids[title] = (await makeEntry(ada, list, title)).uuid;
    const toStored = (name: string, value: unknown) => (isEmptied(name) ? value : value === undefined ? null : [ids[String(value)]]);
    const old = Object.fromEntries(Object.entries(written).map(([name, field]) => [columns[name].key, toStored(name, field.old)]));
    for (const { id } of entries) await ask(ada, 'PUT', `lists/${list.id}/entries/${id}`, old);
    await open(page, grid, Object.values(columns));

    for (const [name, field] of Object.entries(written)) {
      const [first, second, third] = field.typed.map((text) => ('commas' in field && format === 'comma' ? text.replace('.', ',') : text));
      await selectFirst(page, columns[name]);
      await page.evaluate((text) => navigator.clipboard.writeText(text), third);
      await play(page, `${first}{Enter}${second}1{Backspace}{Enter}{Control+v}{ArrowDown}{Control+v}{ArrowDown}`, delay);
      await play(page, `${first}{Control+z}{Escape}{ArrowDown}${second}{Tab}`, delay);

      const [one, two, three, before] = [...field.stored, field.old].map((value) => toStored(name, value));
      await expect
        .poll(() => read(entries.slice(0, 6), columns[name].key), { message: name })
        .toEqual([one, two, three, three, before, two]);
      await expect(openDialogs(page)).toHaveCount(0);
      if (!isEmptied(name)) continue;
      await selectFirst(page, columns[name]);
      await play(page, '{Delete}{ArrowDown}{Backspace}{ArrowDown}', delay);
      await expect.poll(() => read(entries.slice(0, 3), columns[name].key), { message: name }).toEqual([null, null, three]);
    }
  });

for (const grid of ['table', 'timeline'] as const)
  test(`a Japanese word is composed in the selected cell, and lines are added to a text: ${grid}`, async ({ page, service }) => {
    const ada = await signUp(service);
    const { list, addRow, open, read } = await makeSheet(ada);
    const [city, notes] = [await makeField(ada, list, 'City', 'Textfield'), await makeField(ada, list, 'Notes', 'Textfield')];
    const values = { [`${notes.uuid}_text`]: '<div>One</div><div>Two</div>', [`${notes.uuid}_textType`]: 'html' };
    const entries = [await addRow(1, values), await addRow(2, values)];
    await open(page, grid, [city, notes]);
    const devices = await page.context().newCDPSession(page);
    const compose = (text: string) =>
      devices.send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length });
    await selectFirst(page, city);
    await play(page, 'Rome{Enter}', 0);
    for (const text of ['k', 'きょ', 'きょうと']) await compose(text);
    await devices.send('Input.insertText', { text: '京都' });
    await play(page, '{Tab} and more{Enter}', 0);
    await expect.poll(() => read(entries, `${city.uuid}_text`)).toEqual(['Rome', '京都']);
    const [first, second] = [values[`${notes.uuid}_text`], '<div>One</div><div>Two and more</div>'];
    await expect.poll(() => read(entries, `${notes.uuid}_text`)).toEqual([first, second]);

    await page.evaluate(() => navigator.clipboard.writeText('Three\nFour'));
    await selectFirst(page, notes);
    await play(page, ', {Control+v}', 0);
    const third = '<div>One</div><div>Two, Three</div><div>Four</div>';
    await expect.poll(() => read(entries, `${notes.uuid}_text`)).toEqual([third, second]);
  });

for (const grid of ['table', 'timeline'] as const)
  test(`what is typed after a click into a cell goes on to the next cells: ${grid}`, async ({ page, service }) => {
    const ada = await signUp(service, 'Ada');
    await ask(ada, 'PUT', 'users/me/settings', { language: 'en', ...formats.comma });
    const { list, addRow, open, read } = await makeSheet(ada);
    const ben = await signUp(service, 'Ben');
    await shareList(ada, list, ben);
    const [idOfAda, idOfBen] = [(await ask(ada, 'GET', 'users/me')).id, (await ask(ben, 'GET', 'users/me')).id];
    const who = await makeField(ada, list, 'Who', 'Persons', { multiple: false });
    const due = await makeField(ada, list, 'Due', 'Date');
    const hours = await makeField(ada, list, 'Hours', 'Number');
    const entries = [
      await addRow(1, {}),
      await addRow(2, { [`${due.uuid}_date`]: '2027-03-04T09:30:00.000Z', [`${due.uuid}_hasTime`]: true }),
    ];
    entries.push(await addRow(3, {}));
    await open(page, grid, [who, due, hours]);
    async function fillIn(row: number, { uuid }: { uuid: string }, keys: string) {
      const cell = page.locator(`[role="gridcell"][list-element-uuid="${uuid}"]`).nth(row);
      await cell.click();
      await expect(openDialogs(page)).not.toHaveCount(0);
      await play(page, keys, 30);
      await expect(openDialogs(page)).toHaveCount(0);
    }
    const stored = (key: string) => expect.poll(() => read(entries, key));

    await fillIn(0, who, 'Ada{Enter}Ben{Enter}Ada{Enter}');
    await stored(`${who.uuid}_persons`).toEqual([[idOfAda], [idOfBen], [idOfAda]]);
    // the first one is there already
    await fillIn(0, who, 'Ada{Enter}Ada{Enter}');
    await stored(`${who.uuid}_persons`).toEqual([[idOfAda], [idOfAda], [idOfAda]]);

    await fillIn(1, who, 'Ben{Shift+Enter}Ben{Enter}');
    await stored(`${who.uuid}_persons`).toEqual([[idOfBen], [idOfBen], [idOfAda]]);

    // an empty date shows the present day, which is not stored
    await fillIn(0, who, 'Ada{Tab}{Tab}1{Tab}');
    await fillIn(0, due, '{Tab}10{Tab}');
    await stored(`${due.uuid}_date`).toEqual([null, '2027-03-04T09:30:00.000Z', null]);
    await fillIn(1, due, '24.12.2027{Tab}15:00{Tab}11{Tab}');
    await fillIn(2, due, '24.12.2027 16:00{Tab}12{Tab}');
    await stored(`${who.uuid}_persons`).toEqual([[idOfAda], [idOfBen], [idOfAda]]);
    await stored(`${due.uuid}_date`).toEqual([null, '2027-12-24T15:00:00.000Z', '2027-12-24T16:00:00.000Z']);
    await stored(`${hours.uuid}_number`).toEqual([10, 11, 12]);

    // an input method composes the next name while the first one is being saved
    await page.locator(`[role="gridcell"][list-element-uuid="${who.uuid}"]`).first().click();
    await expect(openDialogs(page)).not.toHaveCount(0);
    await play(page, 'Ben', 30);
    await expect(topDialog(page).locator('input:focus')).toHaveValue('Ben');
    await play(page, '{Enter}', 30);
    const devices = await page.context().newCDPSession(page);
    for (const text of ['A', 'Ad', 'Ada']) {
      await devices.send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length });
      await page.waitForTimeout(60);
    }
    await devices.send('Input.insertText', { text: 'Ada' });
    await play(page, '{Enter}', 0);
    await expect.poll(async () => (await read(entries, `${who.uuid}_persons`))[0]).toEqual([idOfBen]);
  });

test('a chosen label is kept when the next key leads on, and given up with Escape', async ({ page, service }) => {
  const ada = await signUp(service);
  const { list, addRow, open, read } = await makeSheet(ada);
  const makeLabels = () => ['Paid', 'Open', 'Late'].map((name) => ({ uuid: randomUUID(), name, colorHex: '#8a5aa8' }));
  const state = await makeField(ada, list, 'State', 'Categories', { multiple: false, predefinedCategories: makeLabels() });
  const tags = await makeField(ada, list, 'Tags', 'Categories', { multiple: true, predefinedCategories: makeLabels() });
  const hours = await makeField(ada, list, 'Hours', 'Number');
  const entries = [await addRow(1, {}), await addRow(2, {}), await addRow(3, {})];
  await open(page, 'table', [state, tags, hours]);
  async function choose(row: number, { uuid }: { uuid: string }, labels: string[], keys: string) {
    await page.locator(`[role="gridcell"][list-element-uuid="${uuid}"]`).nth(row).click();
    await expect(topDialog(page).locator('input:focus')).toHaveCount(1);
    for (const name of labels) await topDialog(page).getByRole('button', { name, exact: true }).click();
    await play(page, keys, 30);
    await expect(openDialogs(page)).toHaveCount(0);
  }
  const expectNames = async (field: { uuid: string }, names: string[]) => {
    const key = `${field.uuid}_categories_sort`;
    const readNames = async () =>
      (await read(entries, key)).map((labels) => (labels ?? []).map(({ name }: { name: string }) => name).join());
    await expect.poll(readNames).toEqual(names);
  };

  await choose(0, state, ['Paid'], '{Enter}Open{Enter}');
  await choose(2, state, ['Paid', 'Late'], '{Tab}Open{Tab}10{Enter}');
  await expectNames(state, ['Paid', 'Open', 'Late']);
  // the second click takes the label away
  await choose(0, state, ['Paid'], '{Enter}');
  await choose(1, state, ['Late'], '{Escape}');
  await expectNames(state, ['', 'Open', 'Late']);

  await choose(0, tags, ['Paid', 'Late'], '{Tab}11{Enter}');
  // without the mouse
  await choose(1, tags, [], '{ArrowDown}{Enter}{Tab}12{Enter}');
  await expectNames(tags, ['Paid,Late', 'Paid', 'Open']);
  await expect.poll(() => read(entries, `${hours.uuid}_number`)).toEqual([11, 12, 10]);

  // the click ends the search
  await page.locator(`[role="gridcell"][list-element-uuid="${tags.uuid}"]`).nth(1).click();
  await play(page, 'la', 30);
  await topDialog(page).getByRole('button', { name: 'Late', exact: true }).click();
  await play(page, '{Tab}13{Enter}', 30);
  await expectNames(tags, ['Paid,Late', 'Paid,Late', 'Open']);
  await expect.poll(() => read(entries, `${hours.uuid}_number`)).toEqual([11, 13, 10]);

  // but the labels that it has found stay where they are, and the next letter begins another search
  await page.locator(`[role="gridcell"][list-element-uuid="${tags.uuid}"]`).nth(2).click();
  await play(page, 'e', 30);
  const found = topDialog(page).locator('.tavrin-category-item');
  await expect(found).toHaveText(['Open', 'Late']);
  const places = await Promise.all([0, 1].map(async (index) => (await found.nth(index).boundingBox())!));
  for (const { x, y, width } of places) await page.mouse.click(x + width - 3, y + 5);
  await play(page, 'op', 30);
  await topDialog(page).getByRole('button', { name: 'Open', exact: true }).click();
  // somebody may also click into the search line first
  await topDialog(page).locator('input').click();
  await play(page, 'Paid{Enter}{Tab}14{Enter}', 30);
  await expectNames(tags, ['Paid,Late', 'Paid,Late', 'Late,Open,Paid']);
  await expect.poll(() => read(entries, `${hours.uuid}_number`)).toEqual([11, 13, 14]);
});

test('a date is typed after a double click, and the present day can be typed or picked', async ({ page, service }) => {
  const ada = await signUp(service);
  await ask(ada, 'PUT', 'users/me/settings', { language: 'en', ...formats.comma });
  const { list, addRow, open, read } = await makeSheet(ada);
  const due = await makeField(ada, list, 'Due', 'Date');
  const hours = await makeField(ada, list, 'Hours', 'Number');
  const entries: { id: number }[] = [];
  for (let row = 1; row <= 7; row++) entries.push(await addRow(row, {}));
  await open(page, 'table', [due, hours]);
  const field = page.getByRole('textbox', { name: 'Date', exact: true });
  const cells = page.locator(`[role="gridcell"][list-element-uuid="${due.uuid}"]`);
  async function openCell(row: number, distance = 60) {
    const { x, y, height } = (await cells.nth(row).boundingBox())!;
    await page.mouse.click(x + distance, y + height / 2);
    await expect(field).toBeFocused();
  }
  async function clickAgain() {
    await page.mouse.down({ clickCount: 2 });
    await page.mouse.up({ clickCount: 2 });
  }

  // the second click hits the title of the dialog, or its button "Cancel"
  for (const [row, distance] of [90, 30].entries()) {
    await openCell(row, distance);
    await clickAgain();
    await play(page, '24.12.2027{Tab}10{Tab}', 30);
  }
  const [day, month, year] = await page.evaluate(() => new Date().toLocaleDateString('en-GB').split('/'));
  await openCell(2);
  await play(page, `${day}.${month}.${year}`, 60);
  await page.mouse.click(3000, 700);
  await expect(openDialogs(page)).toHaveCount(0);
  await openCell(3);
  await page.locator('.tavrin-date-time-picker__days [aria-pressed="true"]').click();
  await play(page, '{Tab}10{Tab}', 30);
  // nothing was typed
  await openCell(4);
  await play(page, '{Tab}10{Tab}', 30);
  const todayButton = page.getByRole('button', { name: 'Today', exact: true });
  await openCell(5);
  await todayButton.click();
  await play(page, '{Tab}10{Enter}', 30);
  await openCell(6);
  await todayButton.focus();
  await play(page, '{Enter}{Tab}10{Enter}', 30);
  const today = `${year}-${month}-${day}`;
  await expect.poll(() => read(entries, `${due.uuid}_date`)).toEqual(['2027-12-24', '2027-12-24', today, today, null, today, today]);
  await expect.poll(() => read(entries, `${hours.uuid}_number`)).toEqual([10, 10, null, 10, 10, 10, 10]);
});

test('in the dialog of a cell, the down arrow leads to what was typed, and not to an earlier result', async ({ page, service }) => {
  const [ada, ben] = [await signUp(service, 'Ada'), await signUp(service, 'Ben')];
  const { list, childListUUID, addRow, open, read } = await makeSheet(ada);
  await shareList(ada, list, ben);
  const who = await makeField(ada, list, 'Who', 'Persons', { multiple: true });
  const linked = await makeField(ada, list, 'Linked', 'References', { childListUUID, multiple: true, allowSearch: true });
  const entries: { id: number; uuid: string }[] = [];
  for (let row = 1; row <= 3; row++) entries.push(await addRow(row, {}));
  await open(page, 'table', [who, linked]);
  async function choose({ uuid }: { uuid: string }, row: number, keys: string) {
    await page.locator(`[role="gridcell"][list-element-uuid="${uuid}"]`).nth(row).click();
    await expect(openDialogs(page)).not.toHaveCount(0);
    await play(page, `${keys}{ArrowDown}{Enter}{Tab}`, 30);
    await expect(openDialogs(page)).toHaveCount(0);
  }
  await choose(who, 0, 'Ben');
  // while the first result is loading
  await choose(who, 1, '');
  const ids = await Promise.all([ben, ada].map(async (user) => [(await ask(user, 'GET', 'users/me')).id]));
  await expect.poll(() => read(entries, `${who.uuid}_persons`)).toEqual([...ids, null]);

  await choose(linked, 0, 'Entry 2');
  await choose(linked, 1, 'Entry 3');
  await choose(linked, 2, '');
  const readLinked = async () => (await read(entries, `${linked.uuid}_references`)).map((uuids) => uuids?.length && uuids[0]);
  await expect.poll(readLinked).toEqual([entries[1].uuid, entries[2].uuid, expect.any(String)]);
});

test('a person or entry that was chosen with the arrow keys is not replaced by the next name', async ({ page, service }) => {
  const [ada, ben] = [await signUp(service, 'Ada'), await signUp(service, 'Ben')];
  const { list, childListUUID, addRow, open, read } = await makeSheet(ada);
  await shareList(ada, list, ben);
  const who = await makeField(ada, list, 'Who', 'Persons', { multiple: false });
  const linked = await makeField(ada, list, 'Linked', 'References', { childListUUID, multiple: false, allowSearch: true });
  const entries: { id: number; uuid: string }[] = [];
  for (let row = 1; row <= 3; row++) entries.push(await addRow(row, {}));
  await open(page, 'table', [who, linked]);
  async function fillIn({ uuid }: { uuid: string }, keys: string) {
    await page.locator(`[role="gridcell"][list-element-uuid="${uuid}"]`).first().click();
    await expect(openDialogs(page)).not.toHaveCount(0);
    await play(page, keys, 30);
    await expect(openDialogs(page)).toHaveCount(0);
  }
  await fillIn(who, 'Ben{ArrowDown}{Enter}Ada{Enter}');
  const [idOfBen, idOfAda] = await Promise.all([ben, ada].map(async (user) => (await ask(user, 'GET', 'users/me')).id));
  await expect.poll(() => read(entries, `${who.uuid}_persons`)).toEqual([[idOfBen], [idOfAda], null]);
  await fillIn(linked, 'Entry 2{ArrowDown}{Enter}Entry 3{Enter}');
  await expect.poll(() => read(entries, `${linked.uuid}_references`)).toEqual([[entries[1].uuid], [entries[2].uuid], null]);
});

test('what is typed right after Escape goes into the cell, also while its dialog opens', async ({ page, service }) => {
  const ada = await signUp(service);
  const { childListUUID, addRow, open, read, list } = await makeSheet(ada);
  const linked = await makeField(ada, list, 'Linked', 'References', { childListUUID, multiple: true, allowSearch: true });
  const entries: { id: number; uuid: string }[] = [];
  for (let row = 1; row <= 9; row++) entries.push(await addRow(row, {}));
  await open(page, 'table', [linked]);
  for (const [row, { uuid }] of entries.entries()) {
    await page.locator(`[list-entry-uuid="${uuid}"] [list-element-uuid="${linked.uuid}"]`).click();
    // before, during and after the opening of the search
    await page.waitForTimeout(row * 25);
    await play(page, '{Escape}Entry 3{Enter}{Escape}', 0);
    await expect.poll(() => read([entries[row]], `${linked.uuid}_references`), { message: `row ${row}` }).toEqual([[entries[2].uuid]]);
    await expect(async () => {
      await page.keyboard.press('Escape');
      await expect(openDialogs(page)).toHaveCount(0, { timeout: 1000 });
    }).toPass();
  }
});

for (const grid of ['table', 'timeline'] as const)
  test(`Space ticks a checkbox between two texts, and other keys go into none of them: ${grid}`, async ({ page, service }) => {
    const ada = await signUp(service);
    const { list, addRow, open, read } = await makeSheet(ada);
    const room = await makeField(ada, list, 'Room', 'Textfield');
    const ready = await makeField(ada, list, 'Ready', 'Checkbox');
    const notes = await makeField(ada, list, 'Notes', 'Textfield');
    const entries = [await addRow(1, {}), await addRow(2, {})];
    await open(page, grid, [room, ready, notes]);
    await selectFirst(page, room);
    await play(page, 'Hall{Tab}x{Space}{Tab}Cold{Enter}', 60);
    await expect.poll(() => read(entries, `${notes.uuid}_text`)).toEqual(['Cold', null]);
    await expect.poll(() => read([entries[0]], `${ready.uuid}_checked`)).toEqual([true]);
    expect(await read(entries, `${room.uuid}_text`)).toEqual(['Hall', null]);
  });

test('if a colleague archives the selected row of the timeline, nothing is typed into the next one', async ({ page, service }) => {
  const [ada, ben] = [await signUp(service, 'Ada'), await signUp(service, 'Ben')];
  const { list, addRow, open, read } = await makeSheet(ada);
  const hours = await makeField(ada, list, 'Hours', 'Number');
  const entries = [await addRow(1, {}), await addRow(2, {}), await addRow(3, {}), await addRow(4, {})];
  await shareList(ada, list, ben, 'listAdmin');
  await open(page, 'timeline', [hours]);
  await selectFirst(page, hours);
  await page.keyboard.press('ArrowDown');
  const row = ({ uuid }: { uuid: string }) => page.locator(`[list-entry-uuid="${uuid}"]`);
  await ask(ben, 'DELETE', `lists/${list.id}/entries/${entries[1].id}`);
  await expect(row(entries[1])).toHaveCount(0);
  await play(page, '42', 0);
  await play(page, '{ArrowDown}7{Enter}', 0);
  await expect.poll(() => read([entries[0], entries[2], entries[3]], `${hours.uuid}_number`)).toEqual([null, 7, null]);

  // after one's own archiving, the next row is selected
  await page.keyboard.press('ArrowUp');
  await ask(ada, 'DELETE', `lists/${list.id}/entries/${entries[2].id}`);
  await expect(row(entries[2])).toHaveCount(0);
  await play(page, '8{Enter}', 0);
  await expect.poll(() => read([entries[0], entries[3]], `${hours.uuid}_number`)).toEqual([null, 8]);
});

for (const grid of ['table', 'timeline'] as const)
  test(`what is typed is added to the text of a colleague who changes it during the edit: ${grid}`, async ({ page, service }) => {
    const [ada, ben] = [await signUp(service, 'Ada'), await signUp(service, 'Ben')];
    const { list, addRow, open, read } = await makeSheet(ada);
    const room = await makeField(ada, list, 'Room', 'Textfield');
    const entry = await addRow(1, { [`${room.uuid}_text`]: 'Hall' });
    await shareList(ada, list, ben, 'listAdmin');
    await open(page, grid, [room]);
    await selectFirst(page, room);
    await page.keyboard.press('Enter');
    await ask(ben, 'PUT', `lists/${list.id}/entries/${entry.id}`, { [`${room.uuid}_text`]: 'Hall 2' });
    await expect(page.locator('input:focus')).toHaveValue('Hall 2');
    await play(page, ', upstairs{Enter}', 0);
    await expect.poll(() => read([entry], `${room.uuid}_text`)).toEqual(['Hall 2, upstairs']);
  });

for (const grid of ['table', 'timeline'] as const)
  test(`what is typed replaces the value that a colleague has put into the open, empty cell: ${grid}`, async ({ page, service }) => {
    const [ada, ben] = [await signUp(service, 'Ada'), await signUp(service, 'Ben')];
    const { list, addRow, open, read } = await makeSheet(ada);
    const hours = await makeField(ada, list, 'Hours', 'Number');
    const entry = await addRow(1, {});
    await shareList(ada, list, ben, 'listAdmin');
    await open(page, grid, [hours]);
    await page.locator(`[role="gridcell"][list-element-uuid="${hours.uuid}"]`).first().click();
    await expect(page.locator('[role="gridcell"] input:focus')).toHaveCount(1);
    await ask(ben, 'PUT', `lists/${list.id}/entries/${entry.id}`, { [`${hours.uuid}_number`]: 5 });
    await expect(page.locator('input:focus')).toHaveValue('5');
    await play(page, '7{Enter}', 0);
    await expect.poll(() => read([entry], `${hours.uuid}_number`)).toEqual([7]);
  });

for (const grid of ['table', 'timeline'] as const)
  test(`both texts are kept if a colleague saves one while another is typed into the same cell: ${grid}`, async ({ page, service }) => {
    const [ada, ben] = [await signUp(service, 'Ada'), await signUp(service, 'Ben')];
    const { list, addRow, open, read } = await makeSheet(ada);
    const note = await makeField(ada, list, 'Note', 'Textfield');
    const key = `${note.uuid}_text`;
    await shareList(ada, list, ben, 'listAdmin');
    const cases = [
      { former: '', theirs: 'Two hurt', typed: 'Net torn', stored: 'Two hurt\nNet torn' },
      { former: 'All well', theirs: 'Two hurt', typed: 'Net torn', stored: 'Two hurt\nNet torn' },
      { former: 'All well', theirs: 'Two hurt\nLine lost', typed: 'Net torn', stored: 'Two hurt\nLine lost\nNet torn' },
      { former: 'One\nTwo', theirs: 'Zero\nOne\nTwo', typed: ' more', stored: 'Zero\nOne\nTwo more' },
      { former: 'All well', theirs: 'Two hurt', typed: '', stored: 'Two hurt' },
    ];
    const entries: { id: number }[] = [];
    for (const [row, { former }] of cases.entries()) entries.push(await addRow(row + 1, { [key]: former }));
    await open(page, grid, [note]);
    await selectFirst(page, note);
    for (const [row, { theirs, typed }] of cases.entries()) {
      await play(page, typed || '{F2}', 0);
      await ask(ben, 'PUT', `lists/${list.id}/entries/${entries[row].id}`, { [key]: theirs });
      await play(page, '{Enter}', 0);
    }
    await expect.poll(() => read(entries, key)).toEqual(cases.map(({ stored }) => stored));
  });

for (const grid of ['table', 'timeline'] as const)
  test(`the text of a colleague is kept if Ctrl+Z or Shift+Enter continues an edit: ${grid}`, async ({ page, service }) => {
    const [ada, ben] = [await signUp(service, 'Ada'), await signUp(service, 'Ben')];
    const { list, addRow, open, read } = await makeSheet(ada);
    const note = await makeField(ada, list, 'Note', 'Textfield');
    const key = `${note.uuid}_text`;
    await shareList(ada, list, ben, 'listAdmin');
    const entries = [await addRow(1, { [key]: 'All well' }), await addRow(2, {})];
    await open(page, grid, [note]);
    await selectFirst(page, note);
    for (const [row, keys] of ['{Escape}{Control+z}{Enter}', '{Shift+Enter}'].entries()) {
      await play(page, 'Net torn', 0);
      await ask(ben, 'PUT', `lists/${list.id}/entries/${entries[row].id}`, { [key]: 'Two hurt' });
      await expect(page.locator(`[role="gridcell"][list-element-uuid="${note.uuid}"]`).nth(row)).toContainText('Two hurt');
      await play(page, keys, 0);
    }
    await expect(topDialog(page).locator(':focus')).toContainText('Net torn');
    await page.keyboard.press('Tab');
    await expect.poll(() => read(entries, key)).toEqual([0, 1].map(() => expect.stringMatching(/^Two hurt\nNet torn\s*$/)));
  });

test('Shift+Enter goes on with what was typed, although a colleague has formatted the text meanwhile', async ({ page, service }) => {
  const [ada, ben] = [await signUp(service, 'Ada'), await signUp(service, 'Ben')];
  const { list, addRow, open } = await makeSheet(ada);
  const note = await makeField(ada, list, 'Note', 'Textfield');
  await shareList(ada, list, ben, 'listAdmin');
  const entry = await addRow(1, { [`${note.uuid}_text`]: 'All well' });
  await open(page, 'table', [note]);
  await selectFirst(page, note);
  await play(page, 'Net torn', 0);
  const formatted = { [`${note.uuid}_text`]: '<p>Two <b>hurt</b></p>', [`${note.uuid}_textType`]: 'html' };
  await ask(ben, 'PUT', `lists/${list.id}/entries/${entry.id}`, formatted);
  await expect(page.locator(`[role="gridcell"][list-element-uuid="${note.uuid}"]`)).toContainText('Two hurt');
  await page.keyboard.press('Shift+Enter');
  await expect(topDialog(page).locator(':focus')).toHaveText(/^\s*Net torn\s*$/);
});

test("what was typed into a cell before the browser ended the page is added to a colleague's text", async ({ context, page, service }) => {
  const [ada, ben] = [await signUp(service, 'Ada'), await signUp(service, 'Ben')];
  const { list, addRow, open, read } = await makeSheet(ada);
  const note = await makeField(ada, list, 'Note', 'Textfield');
  const key = `${note.uuid}_text`;
  await shareList(ada, list, ben, 'listAdmin');
  const entry = await addRow(1, { [key]: 'All well' });
  await open(page, 'table', [note]);
  await selectFirst(page, note);
  await page.keyboard.type('Net torn');
  const isDraftStored = () => page.evaluate(() => Object.values(localStorage).some((value) => value.includes('Net torn')));
  await expect.poll(isDraftStored).toBe(true);
  const url = page.url();
  // without the event in which a page saves open cells
  await page.close({ runBeforeUnload: false });
  await ask(ben, 'PUT', `lists/${list.id}/entries/${entry.id}`, { [key]: 'Two hurt' });
  const next = await context.newPage();
  await next.goto(url);
  await expect(next.locator('.tavrin-cell-input:focus')).toHaveValue('Net torn');
  await next.keyboard.press('Enter');
  await expect.poll(() => read([entry], key)).toEqual(['Two hurt\nNet torn']);
});

for (const grid of ['table', 'timeline'] as const)
  test(`a row stays while it is filled in, although the filter hides a value: ${grid}`, async ({ page, service }) => {
    const ada = await signUp(service);
    const { list, addRow, open, read } = await makeSheet(ada);
    const [hours, website] = [await makeField(ada, list, 'Hours', 'Number'), await makeField(ada, list, 'Website', 'Link')];
    const entries = [await addRow(1, {}), await addRow(2, {}), await addRow(3, {}), await addRow(4, {})];
    const isNotSeven = { elementId: hours.id, modus: 'equals', negated: true, numberFrom: '7', numberTo: null };
    await open(page, grid, [hours, website], { filter: { AND: { TERMS: [isNotSeven] } } });
    const row = ({ uuid }: { uuid: string }) => page.locator(`[list-entry-uuid="${uuid}"]`);
    await selectFirst(page, hours);
    await play(page, '7{Tab}a.de{Enter}b.de{Enter}', 60);
    await expect.poll(() => read(entries, `${website.uuid}_link`)).toEqual(['a.de', 'b.de', null, null]);
    await expect(row(entries[0])).toHaveCount(0);

    // the value is saved while the mouse button is down
    const click = (field: { uuid: string }) => row(entries[2]).locator(`[list-element-uuid="${field.uuid}"]`).click({ delay: 300 });
    await click(hours);
    await play(page, '7', 60);
    await click(website);
    // an entry that comes back above doesn't move the row away during the next clicks
    await ask(ada, 'DELETE', `lists/${list.id}/entries/${entries[1].uuid}`);
    await expect(row(entries[1])).toHaveCount(0);
    await ask(ada, 'PUT', `lists/${list.id}/entries/${entries[1].uuid}/restore`);
    await expect(row(entries[1]).first()).toBeVisible();
    await click(hours);
    await click(website);
    const topOf = async (entry: { uuid: string }) => (await row(entry).first().boundingBox())!.y;
    expect(await topOf(entries[2])).toBeLessThan(await topOf(entries[3]));
    await play(page, 'c.de{Enter}', 60);
    await expect.poll(() => read(entries, `${website.uuid}_link`)).toEqual(['a.de', 'b.de', 'c.de', null]);
    await expect(row(entries[2])).toHaveCount(0);

    // undo brings the row back, and the next value goes there
    await page.keyboard.press('Control+z');
    await expect.poll(() => read(entries, `${website.uuid}_link`)).toEqual(['a.de', 'b.de', null, null]);
    await page.keyboard.press('Control+z');
    await expect(row(entries[2]).first()).toBeVisible();
    await play(page, '8{Enter}', 60);
    await expect.poll(() => read(entries, `${hours.uuid}_number`)).toEqual([7, null, 8, null]);
  });

for (const grid of ['table', 'timeline'] as const)
  test(`a click ticks a checkbox while the row above, which was just filled in, leaves the filter: ${grid}`, async ({ page, service }) => {
    const ada = await signUp(service);
    const { list, addRow, open, read } = await makeSheet(ada);
    const [hours, paid] = [await makeField(ada, list, 'Hours', 'Number'), await makeField(ada, list, 'Paid', 'Checkbox')];
    const entries = [await addRow(1, {}), await addRow(2, {}), await addRow(3, {}), await addRow(4, {})];
    const isNotSeven = { elementId: hours.id, modus: 'equals', negated: true, numberFrom: '7', numberTo: null };
    await open(page, grid, [hours, paid], { filter: { AND: { TERMS: [isNotSeven] } } });
    await selectFirst(page, hours);
    await page.keyboard.type('7');
    // the value is saved while the mouse button is down
    const cell = page.locator(`[list-entry-uuid="${entries[2].uuid}"] [list-element-uuid="${paid.uuid}"]`);
    await cell.locator('.tavrin-cell-checkbox').click({ delay: 300 });
    await expect.poll(() => read(entries, `${paid.uuid}_checked`)).toEqual([null, null, true, null]);
    await expect(page.locator(`[list-entry-uuid="${entries[0].uuid}"]`)).toHaveCount(0);
  });

for (const grid of ['table', 'timeline'] as const)
  test(`a click that follows quickly neither loses a typed name nor is lost itself: ${grid}`, async ({ page, service }) => {
    const ada = await signUp(service);
    const { list, addRow, open, read } = await makeSheet(ada);
    const owner = await makeField(ada, list, 'Owner', 'Persons', { multiple: false });
    const predefinedCategories = [{ uuid: randomUUID(), name: 'Sent', colorHex: '#8a5aa8' }];
    const state = await makeField(ada, list, 'State', 'Categories', { multiple: false, predefinedCategories });
    const [paid, notes] = [await makeField(ada, list, 'Paid', 'Checkbox'), await makeField(ada, list, 'Notes', 'Textfield')];
    const text = { [`${notes.uuid}_text`]: '<div>One</div><div>Two</div>', [`${notes.uuid}_textType`]: 'html' };
    const entries = [await addRow(1, text), await addRow(2, {})];
    await open(page, grid, [owner, state, paid, notes]);
    const cell = (row: number, { uuid }: { uuid: string }) =>
      page.locator(`[list-entry-uuid="${entries[row].uuid}"] [list-element-uuid="${uuid}"]`);
    const tick = cell(0, paid).locator('.tavrin-cell-checkbox');
    await expect(tick).toBeVisible();

    // the editors are still loading when the next cells are clicked
    await page.route('**/*', async (route) => {
      await page.waitForTimeout(1500);
      await route.continue();
    });
    await cell(0, notes).click();
    await play(page, ' and three', 0);
    await cell(0, owner).click();
    await play(page, 'Ada{Enter}', 0);
    await tick.click();
    await cell(0, state).click();
    await play(page, 'Sent{Enter}', 0);
    await expect(cell(0, state)).toHaveText('Sent');
    await expect(cell(0, owner)).toContainText('Ada');
    const { id } = await ask(ada, 'GET', 'users/me');
    await expect.poll(() => read(entries, `${owner.uuid}_persons`)).toEqual([[id], null]);
    await expect.poll(() => read(entries, `${paid.uuid}_checked`)).toEqual([true, null]);
    await expect.poll(() => read(entries, `${notes.uuid}_text`)).toEqual(['<div>One</div><div>Two and three</div>', null]);
    await page.unrouteAll({ behavior: 'wait' });
    await expect(openDialogs(page)).toHaveCount(0);

    // another value of the row changes while the mouse button is down
    await cell(1, paid).locator('.tavrin-cell-checkbox').hover();
    await page.mouse.down();
    await ask(ada, 'PUT', `lists/${list.id}/entries/${entries[1].id}`, { [`${owner.uuid}_persons`]: [id] });
    await expect(cell(1, owner)).toContainText('Ada');
    await page.mouse.up();
    await expect.poll(() => read(entries, `${paid.uuid}_checked`)).toEqual([true, true]);
  });

test('the rows of a filtered table are ticked off one after the other', async ({ page, service }) => {
  const ada = await signUp(service);
  const { list, addRow, open, read } = await makeSheet(ada);
  const paid = await makeField(ada, list, 'Paid', 'Checkbox');
  const entries = [await addRow(1, {}), await addRow(2, {}), await addRow(3, {})];
  const isUnpaid = { elementId: paid.id, modus: 'equals', checked: 'notSelected' };
  await open(page, 'table', [paid], { filter: { AND: { TERMS: [isUnpaid] } } });
  for (const { uuid } of entries.slice(0, 2)) {
    await page.locator(`[list-entry-uuid="${uuid}"] [list-element-uuid="${paid.uuid}"] .tavrin-cell-checkbox`).click({ delay: 100 });
  }
  await expect.poll(() => read(entries, `${paid.uuid}_checked`)).toEqual([true, true, null]);
});

for (const grid of ['table', 'timeline'] as const)
  test(`undo selects the cell whose value it brings back: ${grid}`, async ({ page, service }) => {
    const ada = await signUp(service);
    const { list, addRow, open, read } = await makeSheet(ada);
    const hours = await makeField(ada, list, 'Hours', 'Number');
    const entries = [await addRow(1, {}), await addRow(2, {}), await addRow(3, {}), await addRow(4, {})];
    const expectHours = (values: unknown[]) => expect.poll(() => read(entries, `${hours.uuid}_number`)).toEqual(values);
    await open(page, grid, [hours]);
    await selectFirst(page, hours);
    await play(page, '10{Enter}20{Enter}30{Enter}1:30{Enter}', 60);
    const unsaved = page.getByTitle('Not saved');
    await expect(unsaved).toHaveText('1:30');
    await unsaved.click();
    await page.keyboard.press('Escape');
    await expect(unsaved).toHaveCount(0);
    await page.keyboard.press('Control+z');
    await expect(unsaved).toHaveText('1:30');
    await play(page, '40{Enter}', 60);
    await expectHours([10, 20, 30, 40]);
    await page.keyboard.press('Control+z');
    await expectHours([10, 20, 30, null]);
    await page.keyboard.press('Control+z');
    await expect(unsaved).toHaveText('1:30');
    await page.keyboard.press('Control+z');
    await expect(unsaved).toHaveCount(0);
    await expectHours([10, 20, 30, null]);
    await page.keyboard.press('Control+z');
    await expectHours([10, 20, null, null]);
    await play(page, '35{Enter}40{Enter}', 60);
    await expectHours([10, 20, 35, 40]);
    if (grid === 'table') return;
    // no cell is selected below the last row
    await play(page, '77{Enter}{ArrowUp}36{Enter}', 60);
    await expectHours([10, 20, 36, 40]);
  });

test('what is typed in the timeline goes into the selected cell, also out of view and after Escape', async ({ page, service }) => {
  const ada = await signUp(service);
  const { list, addRow, open, read } = await makeSheet(ada);
  const hours = await makeField(ada, list, 'Hours', 'Number');
  const entries = [await addRow(1, {}), await addRow(2, {}), await addRow(3, {}), await addRow(4, {})];
  await open(page, 'timeline', [hours]);
  await selectFirst(page, hours);
  for (let row = 0; row < 50; row++) await addRow(-row, {});
  await expect(page.locator(`[list-entry-uuid="${entries[0].uuid}"]`)).toHaveCount(0);
  await play(page, '2011{Enter}5{Enter}{Escape}{ArrowDown}7{Enter}', 60);
  await expect.poll(() => read(entries, `${hours.uuid}_number`)).toEqual([2011, 5, null, 7]);
  expect(await read(entries, list.titleKey)).toEqual(['Entry 1', 'Entry 2', 'Entry 3', 'Entry 4']);
});

for (const grid of ['table', 'timeline'] as const)
  test(`beside an open entry, what is typed goes into the cell that was clicked: ${grid}`, async ({ page, service }) => {
    const ada = await signUp(service);
    const { list, addRow, open, read } = await makeSheet(ada);
    const hours = await makeField(ada, list, 'Hours', 'Number');
    const predefinedCategories = [{ uuid: randomUUID(), name: 'Paid', colorHex: '#8a5aa8' }];
    const state = await makeField(ada, list, 'State', 'Categories', { predefinedCategories });
    const entries = [await addRow(1, {}), await addRow(2, {}), await addRow(3, {})];
    await open(page, grid, [hours, state]);
    await page.getByRole('row').filter({ hasText: 'Entry 1' }).first().hover();
    await page
      .locator(grid === 'table' ? '.tavrin-collection-details' : '.tavrin-gantt-view__title')
      .first()
      .click();
    await expect(details(page).getByRole('heading')).toBeVisible();
    await page.locator(`[list-entry-uuid="${entries[1].uuid}"] [list-element-uuid="${hours.uuid}"]`).click();
    await play(page, '42{Enter}43{Enter}', 60);
    await expect.poll(() => read(entries, `${hours.uuid}_number`)).toEqual([null, 42, 43]);

    await page.locator(`[list-entry-uuid="${entries[1].uuid}"] [list-element-uuid="${state.uuid}"]`).click();
    await expect(page.locator('.tavrin-ui-dialog-window--dropdown input:focus')).toHaveCount(1);
    await play(page, 'paid{Enter}{Enter}', 60);
    await expect(page.locator('.tavrin-ui-dialog-window--dropdown')).toHaveCount(0);
    await expect(page.locator(`[list-element-uuid="${state.uuid}"]`).getByText('Paid')).toHaveCount(1);
  });

test.describe('on a phone', () => {
  test.use(phone);

  test('the title of an entry that was added to a table can be typed at once', async ({ page, service }) => {
    const ada = await signUp(service);
    const { open } = await makeSheet(ada);
    await open(page, 'table', []);
    await page.locator('.tavrin-collection-row-container--add-entry').first().tap();
    await expect(page.getByRole('dialog').locator('input:focus, textarea:focus, [contenteditable]:focus')).toHaveCount(1);
    await page.keyboard.type('Anvil');
    await page.goBack();
    await expect(page.getByRole('gridcell', { name: 'Anvil' })).toBeVisible();
  });

  test('a column is filled in with an external keyboard', async ({ page, service }) => {
    const ada = await signUp(service);
    const { list, addRow, open, read } = await makeSheet(ada);
    const hours = await makeField(ada, list, 'Hours', 'Number');
    const entries = [await addRow(1, {}), await addRow(2, {}), await addRow(3, {})];
    await page.setViewportSize({ width: 3600, height: 844 });
    await open(page, 'table', [hours]);
    await page.locator(`[list-entry-uuid="${entries[0].uuid}"] [list-element-uuid="${hours.uuid}"]`).tap();
    await expect(page.locator('[role="gridcell"] input:focus')).toHaveCount(1);
    await play(page, '42{Enter}43{Enter}{ArrowUp}', 60);
    await expect.poll(() => read(entries, `${hours.uuid}_number`)).toEqual([42, 43, null]);
    // it would keep the on-screen keyboard open
    await expect(page.locator('[role="gridcell"] input')).toHaveCount(0);
  });

  test('the lowest cells of a table stay open and in view when the keyboard makes the window lower', async ({ page, service }) => {
    const ada = await signUp(service);
    const { list, addRow, open, read } = await makeSheet(ada);
    const hours = await makeField(ada, list, 'Hours', 'Number');
    const entries: { id: number; uuid: string }[] = [];
    for (let row = 1; row <= 16; row++) entries.push(await addRow(row, {}));
    const [width, height] = [3600, 844];
    await page.setViewportSize({ width, height });
    await open(page, 'table', [hours]);

    async function fillIn(field: string, text: string, remaining = height - 300) {
      const cell = page.locator(`[list-entry-uuid="${entries[15].uuid}"] [list-element-uuid="${field}"]`);
      await cell.tap();
      await expect(page.locator('input:focus, [contenteditable]:focus')).toHaveCount(1);
      await page.setViewportSize({ width, height: remaining });
      await expect(cell).toBeInViewport({ ratio: 1 });
      await page.keyboard.type(text);
      await page.setViewportSize({ width, height });
    }
    await fillIn(hours.uuid, '42');
    await page.keyboard.press('Enter');
    // as in landscape
    await fillIn(hours.uuid, '43', 150);
    await page.keyboard.press('Enter');
    await fillIn(list.titleKey.replace('_text', ''), ' and more');
    await page.getByRole('button', { name: 'Done' }).tap();
    await expect.poll(() => read([entries[15]], `${hours.uuid}_number`)).toEqual([43]);
    await expect.poll(() => read([entries[15]], list.titleKey)).toEqual(['Entry 16 and more']);
  });
});

test.describe('on a tablet', () => {
  test.use(tablet);

  test('the title of an entry that was added to a table can be typed after the keyboard has opened', async ({ page, service }) => {
    const ada = await signUp(service);
    const list = await makeList(ada, { titles: Array.from({ length: 19 }, (_, index) => `Entry ${index + 1}`) });
    await openAs(page, ada, await makeView(ada, list, listViewModi.TABLE, 'Table'));
    await page.locator('.tavrin-collection-row-container--add-entry').first().tap();
    await expect(page.locator('[role="gridcell"] input:focus')).toHaveCount(1);
    await page.setViewportSize({ ...tablet.viewport, height: tablet.viewport.height - 400 });
    await expect(page.locator('[role="gridcell"]:has(input:focus)')).toBeInViewport({ ratio: 1 });
    await page.keyboard.type('Anvil');
    await page.keyboard.press('Enter');
    await expect(page.getByRole('gridcell', { name: 'Anvil' })).toBeVisible();
  });

  test('a cell of the timeline stays open when the keyboard makes the window lower', async ({ page, service }) => {
    const ada = await signUp(service);
    const { list, addRow, open, read } = await makeSheet(ada);
    const hours = await makeField(ada, list, 'Hours', 'Number');
    for (let row = 1; row < 33; row++) await addRow(row, {});
    const last = await addRow(33, {});
    await open(page, 'timeline', [hours]);
    // shows the last rows
    await page.locator('.tavrin-gantt-view__scroller').evaluate((scroller) => scroller.scrollTo(0, scroller.scrollHeight));
    const cell = page.locator(`[list-entry-uuid="${last.uuid}"] [list-element-uuid="${hours.uuid}"]`);
    await cell.tap();
    await expect(cell.locator('input:focus')).toBeVisible();
    await page.setViewportSize({ ...tablet.viewport, height: tablet.viewport.height - 300 });
    await expect(cell).toBeInViewport({ ratio: 1 });
    await page.keyboard.type('42');
    await page.keyboard.press('Enter');
    await expect.poll(() => read([last], `${hours.uuid}_number`)).toEqual([42]);
  });
});
