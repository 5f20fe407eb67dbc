import { randomUUID } from 'node:crypto';
import type { Page } from '@playwright/test';
import { listViewModi } from '../../src/shared/constants/views';
import { toEntryValues } from '../../src/shared/utils/entries/entryValue';
import type { TavrinStore } from '../../src/shell/contracts';
import { expectAccessible } from '../fixtures/accessibility';
import { meet } from '../fixtures/api';
import { boardCell } from '../fixtures/board';
import { topDialog } from '../fixtures/dialogs';
import { type FilledList, makeFilledList } from '../fixtures/filledList';
import { expect, test } from '../fixtures/journey';
import { makeField, shareList } from '../fixtures/lists';
import { startNetwork } from '../fixtures/network';
import { details, openAs, phone, titles } from '../fixtures/screens';
import { ask, signUp, type TestService, type TestUser } from '../fixtures/service';

test.use({ viewport: { width: 1800, height: 800 }, permissions: ['clipboard-read', 'clipboard-write'] });

async function openTable(page: Page, service: TestService, entryCount: number, { moreFields = [] as string[], url = '' } = {}) {
  const ada = await signUp(service);
  const list = await makeFilledList(ada, entryCount);
  const { uuid: childListUUID } = await ask(ada, 'GET', `lists/${list.id}`);
  for (const name of moreFields) {
    const field = await makeField(ada, list, name, name, name === 'References' ? { childListUUID, multiple: true } : undefined);
    Object.assign(list.fields, { [name]: field });
  }
  const view = { uuid: randomUUID(), type: listViewModi.TABLE, name: 'Table', isPublic: true, settings: {} };
  const { shortId } = await ask(ada, 'POST', `users/me/lists/${list.id}/views`, view);
  const path = `${list.path}?v=${shortId}`;
  await openAs(page, ada, url + path);
  await expect(page.getByRole('columnheader', { name: 'Stage' })).toBeVisible();
  return { ada, list, path, ...locators(page, list) };
}

function locators(page: Page, { fields }: FilledList) {
  const column = (name: string) => page.locator(`[role="gridcell"][list-element-uuid="${fields[name].uuid}"]`);
  return {
    column,
    /** Rows are counted from 1. */
    cell: (row: number, name: string) => page.locator(`[role="row"][virtual-scroller-index="${row}"]`).locator(column(name)),
    header: (name: string) => page.locator(`[role="columnheader"][list-element-uuid="${fields[name].uuid}"]`),
    cursor: page.locator('.tavrin-collection-control-selected'),
    dialog: page.locator('.tavrin-ui-dialog-window:not(.tavrin-ui-dialog-window--leave)'),
  };
}

const loadEntries = (user: TestUser, list: FilledList) => ask(user, 'POST', `lists/${list.id}/entries/filter`, { filter: null });
const stored = (user: TestUser, list: FilledList, row: number, name: string, part: string) =>
  expect.poll(async () => (await loadEntries(user, list))[row - 1]?.[`${list.fields[name].uuid}_${part}`]);

const dialogHasClosed = (page: Page) => expect(page.locator('.tavrin-ui-dialog-window')).toHaveCount(0);

async function press(page: Page, ...keys: string[]) {
  for (const key of keys) await page.keyboard.press(key);
}

/** Presses the keys without waiting for the effect of each one. */
const pressWithoutWaiting = (page: Page, ...keys: string[]) =>
  Promise.all(keys.flatMap((key) => [page.keyboard.down(key), page.keyboard.up(key)]));

test('a table that is printed by the browser fills the page with its rows', async ({ page, service }) => {
  const { cell } = await openTable(page, service, 60);
  await page.emulateMedia({ media: 'print' });
  await expect(cell(12, 'Stage')).toBeInViewport();
});

test('edits every type of value by keyboard only', async ({ page, service }) => {
  const { ada, list, cell, cursor, dialog } = await openTable(page, service, 12);
  await expect(page.locator('.tavrin-aggregation').first()).toHaveText('12');
  await expectAccessible(page);
  await page.getByRole('grid').focus();
  await press(page, 'ArrowUp');
  await expect(cursor).toHaveText('Entry 1');

  await press(page, 'Enter');
  await page.keyboard.type(' <b>&\n');
  await expect(cursor).toHaveText('Entry 2');
  await expect(cell(1, 'Title')).toHaveText('Entry 1 <b>&');
  await stored(ada, list, 1, 'Title', 'text').toBe('Entry 1 <b>&');

  await press(page, 'x', 'Backspace');
  await expect(cursor.getByRole('textbox')).toHaveValue('');
  await press(page, 'Escape');
  await expect(cursor).toHaveText('Entry 2');

  await press(page, 'Tab', 'Tab', 'Enter');
  await expect(dialog.getByRole('textbox')).toBeFocused();
  await page.keyboard.type('Press\n');
  await expect(dialog.getByRole('textbox')).toHaveValue('');
  await press(page, 'Tab');
  await expect(cell(2, 'Area')).toHaveText('LoansPress');
  await dialogHasClosed(page);

  await press(page, 'Enter');
  await expect(dialog.getByRole('textbox')).toBeFocused();
  await page.keyboard.type('03/04/2031\n');
  await expect(cell(2, 'Due')).toHaveText('03/04/2031');
  await dialogHasClosed(page);
  await expect(cell(3, 'Due')).toHaveClass(/control-selected/);

  await press(page, 'ArrowUp', 'ArrowRight', 'Enter');
  await dialog.getByRole('button', { name: 'Remove' }).focus();
  await press(page, 'Enter');
  await expect(cell(2, 'Owner')).toHaveText('');
  await press(page, 'Escape');
  await dialogHasClosed(page);
  // typing also finds a person if there is one already
  await press(page, 'ArrowDown', 'Enter');
  await expect(dialog.locator('.tavrin-ui-dialog')).toBeFocused();
  await page.keyboard.type('Nobody');
  await expect(dialog.getByRole('textbox')).toHaveValue('Nobody');
  await press(page, 'Escape', 'Escape');
  await dialogHasClosed(page);
  await press(page, 'ArrowUp');

  await press(page, 'ArrowRight');
  await page.keyboard.type('125.5');
  await press(page, 'Tab', 'F2');
  await page.keyboard.type('0');
  await press(page, 'Escape');
  await expect(cursor).toHaveText('2.00');
  await press(page, 'ArrowRight', 'Space', 'ArrowRight', 'Enter');
  await page.keyboard.type('?a');
  await press(page, 'Tab', 'Enter');
  await expect(cursor.getByRole('textbox', { name: 'Notes' })).toBeFocused();
  await press(page, 'Shift+Enter');
  await expect(dialog.getByRole('textbox')).toBeFocused();
  await page.keyboard.type('Soon');
  await dialog.getByRole('button', { name: 'Done' }).press('Enter');

  await stored(ada, list, 2, 'Budget', 'number').toBe(125.5);
  await stored(ada, list, 2, 'Hours', 'number').toBe(2);
  await stored(ada, list, 2, 'Ready', 'checked').toBe(true);
  await stored(ada, list, 2, 'Website', 'link').toBe('https://example.com/loans/2?a');
  await stored(ada, list, 2, 'Notes', 'text').toMatch(/object 2\.\s+Soon$/);

  // After Escape the cell keeps the focus, and Tab leaves the grid instead of moving to the next cell.
  await dialogHasClosed(page);
  const focusedCell = page.locator('[role="gridcell"]:focus');
  await press(page, 'Escape');
  await expect(cursor).toHaveCount(0);
  await expect(focusedCell).toHaveCount(1);
  await press(page, 'Tab');
  await expect(focusedCell).toHaveCount(0);
});

test("text typed right after the key that opens a cell's dialog goes into its input", async ({ page, service }) => {
  const { ada, list, cell, cursor, dialog } = await openTable(page, service, 1);
  const values = { [`${list.fields.Title.uuid}_text`]: 'Entry 2', [`${list.fields.Notes.uuid}_text`]: 'One\nTwo' };
  await ask(ada, 'POST', `lists/${list.id}/entries`, { uuid: randomUUID(), sortOrder: 'highest', ...values });
  await expect(cell(2, 'Title')).toHaveText('Entry 2');
  await page.getByRole('grid').focus();
  await press(page, 'ArrowUp', 'ArrowDown', 'Tab', 'Tab');
  await expect(cell(2, 'Area')).toHaveClass(/control-selected/);
  const pressAtOnce = (...keys: string[]) => pressWithoutWaiting(page, ...keys);

  await pressAtOnce('Enter', ...'Presz', 'Backspace', 's');
  await expect(dialog.getByRole('textbox')).toHaveValue('Press');
  await press(page, 'Escape');
  await dialogHasClosed(page);

  // Escape cancels the edit, even if the dialog has not opened yet
  await pressAtOnce('Enter', 'x', 'Escape');
  await expect(cell(2, 'Area')).toHaveClass(/control-selected/);
  await dialogHasClosed(page);

  // open the dialog, fill it in and leave it
  await pressAtOnce('Tab', 'Enter', ...'03/04/2031', 'Tab');
  await expect(cell(2, 'Due')).toHaveText('03/04/2031');
  await expect(cell(2, 'Owner')).toHaveClass(/control-selected/);
  await dialogHasClosed(page);

  await pressAtOnce('Tab', 'Enter', ...'125');
  await expect(cursor.getByRole('textbox')).toHaveValue('125');

  await pressAtOnce('Tab', 'Tab', 'Tab', 'Tab', 'Enter', ...'ac', 'ArrowLeft', 'b', 'End', 'Enter', 'd');
  await expect(dialog.getByRole('textbox')).toContainText(/Twoabc\s*d/);
  await dialog.getByRole('button', { name: 'Done' }).press('Enter');
  await stored(ada, list, 2, 'Notes', 'text').toBe('One\nTwoabc\nd');
  await stored(ada, list, 2, 'Budget', 'number').toBe(125);
  await dialogHasClosed(page);

  // Enter in an empty cell opens the search for people. If there is somebody already, typing does.
  await press(page, ...Array(5).fill('Shift+Tab'));
  await expect(cell(2, 'Owner')).toHaveClass(/control-selected/);
  await pressAtOnce('Enter', ...'Ada');
  await expect(dialog.getByRole('textbox')).toHaveValue('Ada');
  await press(page, 'Escape', 'Escape');
  await dialogHasClosed(page);
  await press(page, 'ArrowUp');
  await expect(cell(1, 'Owner')).toContainText('Ada');
  await pressAtOnce('Enter', ...'Ben');
  await expect(dialog.getByRole('textbox')).toHaveValue('Ben');
});

test('text typed right after the Enter that changes many rows goes into the value', async ({ page, service }) => {
  const { ada, list, cell, cursor, dialog } = await openTable(page, service, 3);
  await cell(1, 'Budget').hover();
  await page.mouse.down();
  await cell(3, 'Budget').hover();
  await page.mouse.up();
  await expect(cursor).toHaveCount(3);
  await pressWithoutWaiting(page, 'Enter', ...'125');
  await expect(dialog.getByRole('textbox', { name: 'Value' })).toHaveValue('125');
  await dialog.getByRole('button', { name: 'Change', exact: true }).click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'Change' }).click();
  await stored(ada, list, 3, 'Budget', 'number').toBe(125);
  await expect(cell(1, 'Budget')).toHaveText('125.00');

  // in other views, Enter changes the titles
  await page.reload();
  await page.getByRole('button', { name: 'List', exact: true }).click();
  for (const title of ['Entry 1', 'Entry 2'])
    await titles(page)
      .getByText(title, { exact: true })
      .click({ modifiers: ['Alt'] });
  await expect(page.getByRole('button', { name: '2 selected' })).toBeVisible();
  await pressWithoutWaiting(page, 'Enter', ...'Nails');
  await expect(dialog.getByRole('textbox', { name: 'Value' })).toHaveValue('Nails');
});

test('edits cells by mouse, and copies and pastes them', async ({ page, service }) => {
  const { ada, list, cell, cursor, dialog } = await openTable(page, service, 14);
  await cell(1, 'Budget').click();
  await cursor.getByRole('textbox').fill('1,200.5');
  await cell(1, 'Ready').getByRole('checkbox').click();
  await expect(cell(1, 'Budget')).toHaveText('1,200.50');
  await stored(ada, list, 1, 'Ready', 'checked').toBe(false);

  await cell(1, 'Due').click();
  await dialog.getByRole('textbox').fill('03/04/2031');
  await press(page, 'Enter');
  await expect(cell(1, 'Due')).toContainText('2031');
  await dialogHasClosed(page);
  await press(page, 'ArrowUp');
  const [{ id }] = await loadEntries(ada, list);
  const inTheAfternoon = { date: '2031-03-04T14:30:00.000Z', hasTime: true };
  await ask(ada, 'PUT', `lists/${list.id}/entries/${id}`, toEntryValues(list.fields.Due, inTheAfternoon));
  await expect(cell(1, 'Due')).toContainText(':30');

  for (const name of ['Due', 'Area', 'Stage', 'Title']) {
    await expect(cell(1, name)).toHaveClass(/control-selected/);
    await press(page, 'ControlOrMeta+c', 'ArrowDown', 'ArrowDown', 'ArrowDown');
    await expect(cell(4, name)).toHaveClass(/control-selected/);
    await press(page, 'ControlOrMeta+v', 'ArrowUp', 'ArrowUp', 'ArrowUp', 'ArrowLeft');
    await expect(cell(4, name)).toHaveText(await cell(1, name).innerText());
  }
  await stored(ada, list, 4, 'Title', 'text').toBe('Entry 1');
  await stored(ada, list, 4, 'Due', 'hasTime').toBe(true);
  await press(page, 'ControlOrMeta+z');
  await expect(cell(4, 'Title')).toHaveText('Entry 4');
  // undo selects the cell whose value it brings back
  await expect(cell(4, 'Title')).toHaveClass(/control-selected/);

  // Spreadsheets add a line break after each cell.
  await page.evaluate(() => navigator.clipboard.writeText('From a sheet\r\n'));
  await press(page, 'ControlOrMeta+v');
  await expect(cell(4, 'Title')).toHaveText('From a sheet');

  // An empty cell replaces what was copied before.
  await cell(5, 'Budget').click();
  await cursor.getByRole('textbox').fill('');
  await press(page, 'Enter', 'ArrowUp');
  await expect(cell(5, 'Budget')).toHaveClass(/control-selected/);
  await press(page, 'ControlOrMeta+c', 'ArrowDown', 'ControlOrMeta+v', 'Enter');
  await stored(ada, list, 6, 'Budget', 'number').toBe(null);

  await page.locator('[virtual-scroller-index="3"] .tavrin-collection-details').click();
  await expect(details(page)).toContainText('Entry 3');

  // the details follow the cursor, but do not take the focus
  await cell(2, 'Budget').click();
  await expect(details(page)).toContainText('Entry 2');
  await page.keyboard.type('5\n');
  await expect(cell(2, 'Budget')).toHaveText('5.00');
  await expect(details(page)).toContainText('Entry 3');
});

test('the cursor can move on while the data SDK is busy, and returns to a value that is refused', async ({ page, service }) => {
  const { cell, cursor } = await openTable(page, service, 4);
  await page.evaluate(() => {
    const { tavrin } = window as unknown as { tavrin: TavrinStore };
    tavrin.dispatch = () =>
      new Promise((_resolve, reject) => addEventListener('refuse', () => reject(new Error('Refused')), { once: true }));
  });
  await cell(1, 'Title').click();
  await page.keyboard.type(' a\n b\n');
  await expect(cursor).toHaveText('Entry 3');
  await expect(cell(1, 'Title')).toHaveText('Entry 1 a');
  await expect(cell(2, 'Title')).toHaveText(' b');
  await page.evaluate(() => dispatchEvent(new Event('refuse')));
  await expect(cursor).toHaveText('Entry 2');
  await expect(cell(1, 'Title')).toHaveText('Entry 1');
});

test('resizes, moves, hides, sorts and filters columns, and keeps these settings after a reload', async ({ page, service }) => {
  const { cell, column, cursor, header, dialog } = await openTable(page, service, 12);
  const names = page.locator('.tavrin-collection-header-name-and-icon');
  const drag = async (from: { x: number; y: number }, by: number) => {
    await page.mouse.move(from.x, from.y);
    await page.mouse.down();
    await page.mouse.move(from.x + by, from.y, { steps: 12 });
    await page.mouse.up();
  };
  const boxOf = async (name: string) => (await header(name).boundingBox()) ?? { x: 0, y: 0, width: 0 };

  const stage = await boxOf('Stage');
  await drag({ x: stage.x + stage.width - 3, y: stage.y + 16 }, 40);
  await expect(cell(3, 'Stage')).toHaveCSS('width', `${stage.width + 40}px`);

  const budget = await boxOf('Budget');
  await drag({ x: budget.x + 40, y: budget.y + 16 }, stage.x - budget.x - 30);
  await expect(names.nth(1)).toHaveText('Budget');
  await expect(cell(1, 'Budget')).toHaveAttribute('virtual-scroller-index', '3');

  await header('Area').hover();
  await page.getByTitle('Options for Area').click();
  await dialog.getByRole('button', { name: 'Hide column' }).click();
  await expect(column('Area')).toHaveCount(0);

  await header('Budget').getByText('Budget').click();
  await expect(header('Budget')).toHaveAttribute('aria-sort', 'ascending');
  await header('Budget').getByText('Budget').click();
  await expect(cell(1, 'Title')).toHaveText('Entry 12');

  await page.reload();
  await expect(cell(1, 'Title')).toHaveText('Entry 12');
  await expect(names).toContainText(['', 'Budget', 'Stage', 'Due']);
  await expect(cell(3, 'Stage')).toHaveCSS('width', `${stage.width + 40}px`);
  await expect(column('Area')).toHaveCount(0);

  await header('Notes').hover();
  await page.getByTitle('Options for Notes').click();
  await dialog.getByRole('textbox').first().fill('Remarks');
  await press(page, 'Enter');
  await expect(header('Notes')).toHaveText('Remarks');
  const term = dialog.locator('tavrin-filter-terms').getByRole('textbox');
  await term.fill('object 1');
  await expect(column('Title')).toHaveText(['Entry 12', 'Entry 11', 'Entry 10', 'Entry 1']);
  await expect(page.locator('.tavrin-aggregation--filtered').nth(1)).toHaveText('1,510.00');
  await expectAccessible(page);
  await term.fill('');
  await expect(column('Title')).toHaveCount(12);
  await dialog.getByRole('button', { name: 'Close' }).click();

  await page.getByTitle('Visible columns').click();
  await dialog.getByRole('switch', { name: 'Area' }).click();
  await expect(column('Area')).toHaveCount(12);
  await press(page, 'Escape');
  await dialogHasClosed(page);

  await page.mouse.move(600, 300);
  await page.mouse.wheel(2000, 0);
  await page.getByRole('button', { name: 'Add a field' }).click();
  // axe-core does not report white text on white
  const hint = dialog.locator('.tavrin-ui-list__rows', { hasText: 'Everything here can be changed later.' });
  await expect(hint).not.toHaveCSS('background-color', 'rgba(0, 0, 0, 0)');
  await dialog.getByLabel('Name', { exact: true }).fill('Lender');
  await dialog.getByRole('button', { name: 'Create' }).click();
  await dialogHasClosed(page);
  await expect(names.last()).toHaveText('Lender');
  await expect(cursor).toBeInViewport();

  // the list has no board yet
  await page.mouse.wheel(-2000, 0);
  await header('Stage').hover();
  await page.getByTitle('Options for Stage').click();
  await dialog.getByRole('button', { name: 'Show as a board' }).click();
  await expect(boardCell(page, 'Doing')).toBeVisible();
});

test('adds rows, selects them by dragging and archives them', async ({ page, service }) => {
  const { ada, list, cell, column, cursor } = await openTable(page, service, 0);
  await page.locator('.tavrin-table-view-canvas .tavrin-collection-row--add-entry').click();
  await expect(cursor).toHaveCount(1);
  await page.keyboard.type('Frames\nPosters\nNails\nLabels\n');
  await expect(column('Title')).toContainText(['Frames', 'Posters', 'Nails', 'Labels', '']);

  // The unused new row disappears as soon as the cursor leaves it.
  await press(page, 'ArrowUp');
  await expect(column('Title')).toHaveCount(4);
  await expect
    .poll(async () => (await loadEntries(ada, list)).map(({ displayString }: { displayString: string }) => displayString))
    .toEqual(['Frames', 'Posters', 'Nails', 'Labels']);

  await cell(1, 'Budget').hover();
  await page.mouse.down();
  await cell(3, 'Budget').hover();
  await page.mouse.up();
  await expect(cursor).toHaveCount(3);
  // nobody could read the question before these keys
  await pressWithoutWaiting(page, 'Delete', '5', 'Enter');
  await page.locator('.tavrin-button-danger').click();
  await expect(column('Title')).toHaveText(['Labels']);
  await expect(page.locator('.select-listentry-index')).toHaveText(['1']);

  await page.getByRole('checkbox', { name: 'Select all' }).click();
  await expect(page.locator('.tavrin-table-view-canvas .tavrin-collection-selected')).toHaveCount(1);
  await page.locator('.select-listentry-index').click();
  await expect(page.getByRole('checkbox', { name: 'Select all' })).toBeChecked({ indeterminate: true });

  // Restored rows return to their previous positions.
  await press(page, 'ControlOrMeta+z');
  await expect(column('Title')).toHaveText(['Frames', 'Posters', 'Nails', 'Labels']);
});

test('changes by a second user appear in place and do not interrupt an edit', async ({ page, service }) => {
  const { ada, list, cell, cursor } = await openTable(page, service, 400);
  const bob = await signUp(service, 'Bob');
  await shareList(ada, { ...list, titleKey: '' }, bob);
  const entries = await ask(bob, 'POST', `lists/${list.id}/entries/filter`, { filter: null, limit: 400 });
  const change = (row: number, values: object) => ask(bob, 'PUT', `lists/${list.id}/entries/${entries[row - 1].id}`, values);
  const archive = (row: number) => ask(bob, 'DELETE', `lists/${list.id}/entries/${entries[row - 1].id}`);
  const restore = (row: number) => ask(bob, 'PUT', `lists/${list.id}/entries/${entries[row - 1].id}/restore`);

  await cell(3, 'Title').click();
  await page.keyboard.type(' of');
  await change(3, { [`${list.fields.Hours.uuid}_number`]: 99 });
  await archive(1);
  // neither of these entries is loaded
  await change(300, { [`${list.fields.Hours.uuid}_number`]: 77 });
  await archive(350);
  await expect(cell(2, 'Hours')).toHaveText('99.00');
  await expect(page.locator('.tavrin-aggregation').first()).toHaveText('398');
  await page.keyboard.type(' mine\n');
  await expect(cell(2, 'Title')).toHaveText('Entry 3 of mine');
  await expect(cursor).toHaveText('Entry 4');

  await expect(page.getByRole('grid')).toHaveAttribute('aria-rowcount', '400');
  await restore(350);
  await expect(page.getByRole('grid')).toHaveAttribute('aria-rowcount', '401');
  await press(page, 'ControlOrMeta+ArrowDown');
  await expect(cell(399, 'Title')).toHaveText('Entry 400');
  await press(page, 'ArrowUp');
  await expect(cursor).toHaveText('Entry 400');
  // last in the manual order, but not in the sort order of the table
  await change(390, { sortOrder: 'highest' });
  await archive(390);
  await expect(page.getByRole('grid')).toHaveAttribute('aria-rowcount', '400');
  await restore(390);
  await expect(page.getByRole('grid')).toHaveAttribute('aria-rowcount', '401');
  await expect(cell(399, 'Title')).toHaveText('Entry 400');
  await press(page, 'End');
  await expect(cursor).toBeInViewport({ ratio: 1 });

  await press(page, 'Home', 'F2');
  await page.keyboard.type(' half');
  await archive(400);
  const toast = page.locator('.tavrin-ui-toast', { hasText: 'This could not be saved' });
  await expect(toast).toContainText('Entry 400 half');
  await expect(toast.getByRole('button', { name: 'Copy' })).toBeVisible();
});

test('two users who add rows at the same time do not type into the rows of each other', async ({ page, service }) => {
  const { ada, list, cell, column, cursor } = await openTable(page, service, 1);
  const bob = await signUp(service, 'Bob');
  await shareList(ada, { ...list, titleKey: '' }, bob);
  async function addAsBob(title: string) {
    await ask(bob, 'POST', `lists/${list.id}/entries`, { uuid: randomUUID(), [`${list.fields.Title.uuid}_text`]: title });
    await expect(column('Title').getByText(title)).toBeVisible();
  }
  await cell(1, 'Title').click();
  await press(page, 'Enter');
  await expect(column('Title')).toHaveCount(2);
  await addAsBob('Cups');
  await page.keyboard.type('Nails');
  await addAsBob('Plates');
  await page.keyboard.type('\nScrews');
  await expect(cursor.getByRole('textbox')).toHaveValue('Screws');
  await addAsBob('Forks');
  await press(page, 'Enter');
  await expect(column('Title')).toHaveCount(7);

  // A correction further up continues with the row below.
  await cell(1, 'Title').click();
  await page.keyboard.type('!\n');
  await expect(column('Title')).toHaveCount(6);
  await expect(cursor).toHaveText(/Nails|Cups/);
  await expect
    .poll(async () => (await loadEntries(ada, list)).map(({ displayString }: { displayString: string }) => displayString).sort())
    .toEqual(['Cups', 'Entry 1!', 'Forks', 'Nails', 'Plates', 'Screws']);
});

test('text typed for a row that a second user has archived does not go into the next one', async ({ page, service }) => {
  const { ada, list, column, cursor } = await openTable(page, service, 8);
  const bob = await signUp(service, 'Bob');
  await shareList(ada, { ...list, titleKey: '' }, bob);
  const entries = await loadEntries(bob, list);
  async function archiveAsBob(...rows: number[]) {
    const count = await column('Title').count();
    await Promise.all(rows.map((row) => ask(bob, 'DELETE', `lists/${list.id}/entries/${entries[row - 1].id}`)));
    await expect(column('Title')).toHaveCount(count - rows.length);
  }
  await page.getByRole('grid').focus();
  await press(page, 'ArrowUp', 'ArrowDown');
  await expect(cursor).toHaveText('Entry 2');
  await archiveAsBob(1, 2);
  await expect(cursor).toHaveCount(0);
  await page.keyboard.type('a\nb');
  await expect(cursor.getByRole('textbox')).toHaveValue('b');
  await archiveAsBob(3);
  await page.keyboard.type('c\n');
  await expect(cursor).toHaveText('Entry 4');
  await archiveAsBob(4);
  await press(page, 'Tab', '7', 'Shift+Tab', 'Enter', 'd', 'ArrowDown');
  await expect(cursor).toHaveText('Entry 5');
  await archiveAsBob(5);
  await press(page, 'ArrowUp');
  await expect(cursor).toHaveText('Entry 6');
  await expect(column('Title')).toHaveText(['Entry 6', 'Entry 7', 'Entry 8']);

  // the user's own removal
  await press(page, 'Escape');
  await page.locator('.select-listentry-index').first().click();
  await press(page, 'Delete');
  await page.getByRole('alertdialog').getByRole('button', { name: 'Archive' }).click();
  await expect(page.locator('.tavrin-collection-selected', { has: column('Title') })).toHaveText(/Entry 7/);
});

test('text typed into a field that a second user deletes does not go into another field', async ({ page, service }) => {
  const { ada, list, cell, cursor, header } = await openTable(page, service, 2);
  await cell(1, 'Title').click();
  await press(page, 'Escape', 'ArrowRight', 'ArrowRight', 'ArrowRight', 'ArrowRight', 'ArrowRight');
  await page.keyboard.type('4');
  await expect(cursor.getByRole('textbox')).toHaveValue('4');
  await ask(ada, 'DELETE', `lists/${list.id}/elements/${list.fields.Budget.id}`);
  await expect(header('Budget')).toHaveCount(0);
  await page.keyboard.type('7\n');
  await press(page, 'ArrowRight');
  await expect(cursor).toHaveCount(1);
  await expect(cell(1, 'Hours')).toHaveText('1.00');
  await stored(ada, list, 1, 'Hours', 'number').toBe(1);
});

test('edits links to entries and files on top of their cells, and copies them to other rows', async ({ page, service }) => {
  await page.setViewportSize({ width: 2700, height: 800 });
  const { ada, list, cell, cursor, dialog } = await openTable(page, service, 4, {
    moreFields: ['References', 'Subentries', 'Dependencies', 'Files'],
  });
  const close = async () => {
    await dialog.getByRole('button', { name: 'Close' }).click();
    await dialogHasClosed(page);
  };
  async function copyDown(name: string, text: string | RegExp) {
    await press(page, 'ControlOrMeta+c', 'ArrowDown');
    await expect(cell(2, name)).toHaveClass(/control-selected/);
    await press(page, 'ControlOrMeta+v');
    await expect(cursor).toHaveText(text);
  }

  await cell(1, 'References').click();
  // the dialog is still growing when the entries appear
  await topDialog(page).getByText('Entry 3').click();
  await expect(cursor).toHaveText('Entry 3');
  await close();
  await copyDown('References', 'Entry 3');
  await cell(3, 'Title').click();
  await page.keyboard.type('a\n');
  await expect(cell(1, 'References')).toHaveText('Entry 3a');

  await cell(1, 'Subentries').click();
  await dialog.locator('.tavrin-ui-dynamic-input').click();
  await page.keyboard.type('Step\n');
  await expect(cell(1, 'Subentries')).toContainText('0/1Step');
  await expect(cell(5, 'Title')).toHaveText('Step');
  await close();

  await cell(1, 'Dependencies').click();
  await expect(dialog).toContainText('Dependencies');
  await close();

  await cell(1, 'Files').click();
  await page
    .locator('input[type="file"]')
    .last()
    .setInputFiles({ name: 'plan.txt', mimeType: 'text/plain', buffer: Buffer.from('Hall') });
  await expect(cell(1, 'Files').getByTitle('plan.txt')).toBeVisible();
  await page.reload();
  await cell(1, 'Files').click();
  await close();
  await copyDown('Files', '1');
  await stored(ada, list, 2, 'Files', 'files').toHaveLength(1);
});

test('a read-only member can select and copy, but changes nothing', async ({ page, browser, service }) => {
  const { ada, list, path } = await openTable(page, service, 2);
  const bob = await signUp(service, 'Bob');
  await ask(ada, 'POST', `lists/${list.id}/accesses`, {
    uuid: randomUUID(),
    userUUID: await meet(ada, bob),
    roleId: 'commentOnlyListUser',
  });
  const other = await browser.newPage({ viewport: { width: 1800, height: 800 } });
  await openAs(other, bob, service.url + path);
  const { cell, column, cursor } = locators(other, list);

  await cell(2, 'Ready').getByRole('checkbox').click();
  await press(other, 'Space', 'ArrowLeft', '7', 'Backspace', 'Enter', 'ArrowDown', 'ArrowLeft');
  await expect(cursor).toHaveText('137.00');
  await expect(column('Hours')).toHaveText(['1.00', '2.00']);
  await expect(cell(2, 'Ready').getByRole('checkbox')).not.toBeChecked();
  await expect(other.locator('.tavrin-collection-row--add-entry').first()).toBeHidden();
  await other.close();
});

test('edits cells and adds rows offline, and sends both to the server later', { tag: '@offline' }, async ({ page, service }) => {
  await page.emulateMedia({ colorScheme: 'dark' });
  const network = await startNetwork(service.url);
  const { ada, list, cell, column } = await openTable(page, service, 3, { url: network.url });
  const isAvailableOffline = async (listId: number) =>
    (window as unknown as { tavrin: TavrinStore }).tavrin.isListAvailableOffline({ listId });
  await expect.poll(() => page.evaluate(isAvailableOffline, list.id)).toBe(true);
  network.cut();

  await cell(3, 'Budget').click();
  await page.keyboard.type('40\n26');
  await press(page, 'Shift+Tab', 'Home');
  await page.keyboard.type('Nails');
  await press(page, 'Tab');
  await expect(column('Title')).toHaveText(['Entry 1', 'Entry 2', 'Entry 3', 'Nails']);
  await expect(page.locator('.tavrin-aggregation', { hasText: '303.00' })).toBeVisible();
  await expectAccessible(page);

  network.mend();
  await stored(ada, list, 3, 'Budget', 'number').toBe(40);
  await stored(ada, list, 4, 'Title', 'text').toBe('Nails');
  await expect(column('Budget')).toHaveText(['100.00', '137.00', '40.00', '26.00']);
  network.close();
});

test.describe('on a phone', () => {
  test.use(phone);

  test('edits cells by touch, and Back closes an opened row', async ({ page, service }) => {
    const { ada, list, cell, column, dialog } = await openTable(page, service, 2);
    await cell(1, 'Title').tap();
    await expect(dialog.getByRole('textbox')).toBeFocused();
    await page.keyboard.type('a');
    await dialog.getByRole('button', { name: 'Done' }).tap();
    await expect(cell(1, 'Title')).toHaveText('Entry 1a');
    await dialogHasClosed(page);

    await page.locator('.tavrin-collection-row--add-entry .tvi-add').tap();
    await expect(details(page)).toBeVisible();
    await page.goBack();
    await dialogHasClosed(page);
    await expect(column('Title')).toHaveCount(3);
    await expect.poll(async () => (await loadEntries(ada, list)).length).toBe(3);
  });

  test('the scroll bar takes no taps on the row below it', async ({ page, service }) => {
    const { cell } = await openTable(page, service, 20);
    await cell(1, 'Title').hover();
    await page.mouse.wheel(0, 2000);
    const addEntry = page.locator('.tavrin-collection-row--add-entry', { has: page.locator('.tvi-add') });
    await expect(addEntry).toBeInViewport({ ratio: 1 });
    const { height = 0 } = (await addEntry.boundingBox()) ?? {};
    await addEntry.tap({ position: { x: 20, y: height - 6 } });
    await expect(details(page)).toBeVisible();
  });
});
