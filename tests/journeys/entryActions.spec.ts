import type { Page } from '@playwright/test';
import { expectAccessible } from '../fixtures/accessibility';
import { front, row, topDialog } from '../fixtures/dialogs';
import { openEdition } from '../fixtures/editions';
import { makeFilledList } from '../fixtures/filledList';
import { makeForm } from '../fixtures/forms';
import { expect, test } from '../fixtures/journey';
import { makeField, makeList } from '../fixtures/lists';
import { details, openAs, phone, titles } from '../fixtures/screens';
import { ask, disturb, signUp, type TestService, type TestUser } from '../fixtures/service';
import { dayFromToday, makeTaskList } from '../fixtures/taskLists';

async function openList(page: Page, service: TestService, count: number) {
  const ada = await signUp(service);
  const list = await makeFilledList(ada, count);
  await openAs(page, ada, list.path);
  await expect(titles(page).first()).toHaveText('Entry 1');
  return { ada, list };
}

const readEntries = (user: TestUser, listId: number): Promise<Record<string, unknown>[]> =>
  ask(user, 'POST', `lists/${listId}/entries/filter`, { filter: null, limit: 10_000 });
const button = (page: Page, name: string | RegExp) => front(page).getByRole('button', { name, exact: true }).last();
const card = (page: Page, title: string) => titles(page).getByText(title, { exact: true });

test('edits the title of a card, duplicates, moves and archives it through its menu', async ({ page, service }) => {
  const { ada, list } = await openList(page, service, 3);
  const target = await makeFilledList(ada, 0, 'Storage');
  await page.reload();
  const menu = page.locator('.tavrin-badge-edit-shadow__controls-list');

  await card(page, 'Entry 1').click({ button: 'right' });
  await expect(menu.getByText('Archive')).toBeVisible();
  await page.keyboard.type('!');
  await expectAccessible(page);
  await menu.getByText('Duplicate').click();
  await expect(titles(page).getByText('Entry 1!')).toHaveCount(2);

  await card(page, 'Entry 2').click({ button: 'right' });
  await menu.getByText('Archive').click();
  await expect(card(page, 'Entry 2')).toHaveCount(0);

  await card(page, 'Entry 3').click({ button: 'right' });
  await menu.getByText(/^Move/).click();
  const dialog = page.getByRole('dialog', { name: 'Move task to another list' });
  await expect(dialog).toContainText('Storage');
  await dialog.getByRole('button', { name: /^Hours/ }).click();
  await button(page, 'Budget').click();
  await button(page, 'Move').click();
  await expect(dialog).toContainText('lead to the same field');
  await expectAccessible(page);
  await dialog.getByRole('button', { name: /^Hours/ }).click();
  await button(page, 'Leave out').click();
  await button(page, 'Move').click();
  await expect(card(page, 'Entry 3')).toHaveCount(0);
  await expect
    .poll(() => readEntries(ada, target.id))
    .toMatchObject([
      { displayString: 'Entry 3', [`${target.fields.Budget.uuid}_number`]: 174, [`${target.fields.Hours.uuid}_number`]: null },
    ]);
  expect(await readEntries(ada, list.id)).toHaveLength(2);
});

test('sets a value in all but three of 1,000 entries', async ({ page, service }) => {
  const { ada, list } = await openList(page, service, 1000);
  await page.keyboard.press('Control+a');
  for (const title of ['Entry 2', 'Entry 4', 'Entry 5']) await card(page, title).click({ modifiers: ['Alt'] });
  await page.getByRole('button', { name: /997/ }).click();
  await topDialog(page).locator('.tvi-bulk').click();

  const dialog = page.getByRole('dialog', { name: 'Change a field' });
  await dialog.getByRole('button', { name: /^Field/ }).click();
  await button(page, 'Hours').click();
  await dialog.getByRole('textbox').fill('many');
  await expect(button(page, 'Change')).toBeDisabled();
  const choose = async (action: string) => {
    await dialog.getByRole('button', { name: /^Action/ }).click();
    await button(page, action).click();
  };
  // only "Empty" can clear a field
  await choose('Replace');
  await dialog.getByRole('textbox').first().fill('3');
  await expect(button(page, 'Change')).toBeDisabled();
  await dialog.getByRole('textbox').last().fill('4');
  await expect(button(page, 'Change')).toBeEnabled();
  await choose('Set');
  await dialog.getByRole('textbox').fill('40');
  await expectAccessible(page);
  await button(page, 'Change').click();
  await page.getByRole('alertdialog', { name: 'Change 997 entries?' }).getByRole('button', { name: 'Change' }).click();

  const unchanged = async () =>
    (await readEntries(ada, list.id))
      .filter((entry) => entry[`${list.fields.Hours.uuid}_number`] !== 40)
      .map(({ displayString }) => displayString);
  await expect.poll(async () => (await unchanged()).sort()).toEqual(['Entry 2', 'Entry 4', 'Entry 5']);
});

test('makes an entry repeat, prints it without its scripts, and lists it under recent entries', async ({ page, service }) => {
  const { ada, list } = await openList(page, service, 1);
  const [entry] = await readEntries(ada, list.id);
  const { Notes, Website } = list.fields;
  const formula = await makeField(ada, list, 'Formula', 'Textfield');
  const plain = await makeField(ada, list, 'Plain', 'Textfield');
  await ask(ada, 'PUT', `lists/${list.id}/entries/${entry.id}`, {
    [`${Notes.uuid}_text`]: '<b>Bold</b><img src="x" alt="" onerror="top.hacked = true">',
    [`${Notes.uuid}_textType`]: 'html',
    [`${formula.uuid}_text`]: '$$x^2$$ <img src="x" alt="" onerror="top.hacked = true">',
    [`${formula.uuid}_textType`]: 'markdown',
    [`${plain.uuid}_text`]: 'a < b, R&D, &lt;',
    [`${Website.uuid}_link`]: 'https://example.com/"onmouseover="top.hacked=true',
  });
  await ask(ada, 'POST', `users/me/lists/${list.id}/entries/${entry.uuid}/activities`, {
    uuid: crypto.randomUUID(),
    message: 'Two\nlines',
  });
  await card(page, 'Entry 1').click();

  await details(page).getByText('Repeat', { exact: true }).click();
  await button(page, /^Date field/).click();
  await expect(button(page, 'Due')).toBeVisible();
  await expectAccessible(page);
  await button(page, 'Due').click();
  await page.getByRole('dialog', { name: 'Repeat' }).getByRole('spinbutton').fill('2');
  await expectAccessible(page);
  await button(page, 'Create').click();
  await details(page)
    .getByText(/^Every 2 weeks on \w+$/)
    .click();
  await expect(topDialog(page)).toContainText(/Next\s*\d/);
  await expectAccessible(page);
  await button(page, 'Delete').click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click();
  await expect(details(page).getByText('Repeat', { exact: true })).toBeVisible();

  await details(page).locator('.tvi-more2').first().click();
  await button(page, 'Print').click();
  await button(page, 'Generate PDF').click();
  const dialog = page.getByRole('dialog', { name: 'Print' });
  await expect(dialog.getByRole('button', { name: 'Print' })).toBeVisible();
  await expectAccessible(page);
  const printed = dialog.frameLocator('iframe').locator('.print-list-entry');
  await expect(printed).toContainText(/^Entry 1StageTo doAreaLoans.*Budget100\.00.*Bold[\s\S]*Comments.*: Two\s?lines$/);
  await expect(printed.getByText('lines').locator('br')).toHaveCount(1);
  await expect(printed.getByText('a < b, R&D, &lt;', { exact: true })).toBeVisible();
  await expect(printed.locator('[onerror], [onmouseover]')).toHaveCount(0);
  await expect(printed.locator('h1')).toHaveCSS('margin', '0px');
  await expect(printed.locator('.katex')).toHaveCSS('font-family', /KaTeX_Main/);

  await page.goto('/');
  await expect(page.locator('.tavrin-list-badge').first()).toBeVisible();
  await page.keyboard.press('Control+f');
  const recent = page.getByRole('group', { name: 'Recent entries' }).getByText('Entry 1');
  await expect(recent).toBeVisible();
  await expectAccessible(page);
  await recent.click();
  await expect(details(page).getByRole('heading')).toHaveText('Entry 1');
});

test("turns selected entries into subentries through a card's menu, and filters the list by them", async ({ page, service }) => {
  const ada = await signUp(service);
  const list = await makeFilledList(ada, 3);
  await makeField(ada, list, 'Steps', 'Subentries');
  await openAs(page, ada, list.path);

  await card(page, 'Entry 3').click({ modifiers: ['Alt'] });
  async function addSelected() {
    await card(page, 'Entry 1').click({ button: 'right' });
    await page.locator('.tavrin-badge-edit-shadow__control .tvi-subitems').click();
  }
  await disturb(service, [{ request: `PUT /api/v1/lists/${list.id}/entries/`, kind: 'refuse', error: 'MISSING_PERMISSIONS' }]);
  await addSelected();
  await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();
  await expect(page.getByRole('row', { selected: true })).toContainText('Entry 3');
  await disturb(service, []);
  await addSelected();
  await expect(page.getByText('One entry now stands below')).toBeVisible();
  await expect(page.getByRole('row', { selected: true })).toHaveCount(0);
  await card(page, 'Entry 1').click({ button: 'right' });
  await button(page, 'Show only it and its subentries').click();
  await expect(titles(page)).toHaveText(['Entry 1', 'Entry 3']);
});

test('refused copies are reported by one dialog, and leave no error behind', async ({ page, service }) => {
  const ada = await signUp(service);
  const list = await makeList(ada, { titles: ['Boiler', 'Crane'] });
  const form = await makeForm(ada, list);
  await openAs(page, ada, list.path);
  const copies = ['entries/copy', 'views/'].map((path) => `POST /api/v1/lists/${list.id}/${path}`);
  await disturb(
    service,
    copies.map((request) => ({ request, kind: 'refuse', error: 'MISSING_PERMISSIONS' })),
  );
  const expectReport = async () => {
    const report = page.getByRole('alertdialog', { name: 'A change could not be saved' });
    await expect(report).toContainText('You are not allowed to do this.');
    await report.getByRole('button', { name: 'OK' }).click();
    await expect(page.getByRole('alertdialog')).toHaveCount(0);
  };

  await expect(titles(page)).toHaveCount(2);
  await page.keyboard.press('ControlOrMeta+a');
  await button(page, '2 selected').click();
  await button(page, 'Duplicate').click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'Duplicate' }).click();
  await expectReport();

  await page.goto(form.path);
  await button(page, 'View options').click();
  await row(page, 'Duplicate the form').click();
  await expect(page.getByRole('alertdialog')).toBeVisible();
  await page.keyboard.press('Escape');
  await expect(page.getByRole('alertdialog')).toHaveCount(0);
  await row(page, 'Duplicate the form').click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'Duplicate' }).click();
  await expectReport();
});

test.describe('on a phone', () => {
  test.use(phone);

  test('selects entries by taps, adds a label, and copies and moves them to another list', async ({ page, service }) => {
    const ada = await signUp(service);
    const [list, target] = [await makeFilledList(ada, 3), await makeFilledList(ada, 0, 'Storage')];
    await openAs(page, ada, list.path);
    await page.getByTitle('Select entries').tap();
    for (const title of ['Entry 1', 'Entry 2']) await card(page, title).tap();
    await button(page, '2 selected').tap();
    await expect(button(page, 'Set a value')).toBeVisible();
    await expectAccessible(page);

    await button(page, 'Set a value').tap();
    // the page behind the dialogs also has an "Add" button
    for (const name of [/^Field/, 'Area', 'Choose', /^Action/, 'Add', 'Choose']) {
      await topDialog(page).getByRole('button', { name, exact: true }).last().tap();
    }
    await page.getByRole('checkbox', { name: 'Press' }).tap();
    await expectAccessible(page);
    await button(page, 'Change').tap();
    await page.getByRole('alertdialog').getByRole('button', { name: 'Change' }).tap();
    const countLabels = async (of: typeof list) =>
      (await readEntries(ada, of.id)).map((entry) => (entry[`${of.fields.Area.uuid}_categories`] as number[]).length);
    await expect.poll(() => countLabels(list)).toEqual([2, 2, 1]);

    // setting a value closes the menu
    for (const name of ['2 selected', 'Copy tasks to another list', 'Copy']) await button(page, name).tap();
    await expect.poll(() => countLabels(target)).toEqual([2, 2]);
    for (const name of ['Move tasks to another list', 'Move']) await button(page, name).tap();
    await expect(titles(page)).toHaveText(['Entry 3']);
    await expect(page.getByRole('button', { name: '0 selected', exact: true })).toBeVisible();
  });
});

test.describe('in Berlin', () => {
  test.use({ timezoneId: 'Europe/Berlin' });

  test('a weekly entry keeps its time of day when daylight saving time changes', async ({ page, service }) => {
    const { ada, list } = await openList(page, service, 1);
    const [entry] = await readEntries(ada, list.id);
    const path = `lists/${list.id}/entries/${entry.id}`;
    const { uuid } = list.fields.Due;
    await ask(ada, 'PUT', path, { [`${uuid}_date`]: '2027-03-22T08:00:00.000Z', [`${uuid}_hasTime`]: true });
    await expect(page.getByText('03/22/2027 9:00 AM')).toBeVisible();
    await card(page, 'Entry 1').click();
    await details(page).getByText('Repeat', { exact: true }).click();
    await button(page, 'Create').click();
    await expect(details(page).getByText('Every week on Monday')).toBeVisible();

    const { occurrence } = await ask(ada, 'GET', path);
    const next = await ask(ada, 'POST', `lists/${list.id}/recurrence/rules/${occurrence.ruleId}/occurrences`, { sequence: 1 });
    expect(next[`${uuid}_date`]).toBe('2027-03-29T07:00:00.000Z');
  });
});

test('a task that repeats when it is done reappears a week after its due date', async ({ page, service }) => {
  const ada = await signUp(service);
  const garden = await makeTaskList(ada, 'pemmo', 'Garden', { Water: { due: 1 } });
  await openEdition(page, service, ada, 'pemmo', garden.path);
  await card(page, 'Water').click();
  await details(page).getByText('Repeat', { exact: true }).click();
  await page.getByRole('dialog', { name: 'Repeat' }).getByText('After it is done', { exact: true }).click();
  await expectAccessible(page);
  await button(page, 'Create').click();
  await expect(details(page).getByText(/^Every week/)).toBeVisible();
  await details(page).getByRole('checkbox', { name: 'Mark entry as done' }).last().click();

  const dueDays = async () => (await readEntries(ada, garden.id)).map((entry) => entry[`${garden.field('dueDate').uuid}_date`]).sort();
  await expect.poll(dueDays).toEqual([dayFromToday(1), dayFromToday(8)]);
});
