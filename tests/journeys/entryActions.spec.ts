import type { Page } from '@playwright/test';
import { expectAccessible } from '../fixtures/accessibility';
import { makeFilledList } from '../fixtures/filledList';
import { expect, test } from '../fixtures/journey';
import { details, signIn, titles } from '../fixtures/screens';
import { ask, signUp, type TestService, type TestUser } from '../fixtures/service';

async function openList(page: Page, service: TestService, count: number) {
  const ada = await signUp(service);
  const list = await makeFilledList(ada, count);
  await signIn(page, ada);
  await page.goto(list.path);
  await expect(titles(page).first()).toHaveText('Entry 1');
  return { ada, list };
}

const readEntries = (user: TestUser, listId: number): Promise<Record<string, unknown>[]> =>
  ask(user, 'POST', `lists/${listId}/entries/filter`, { filter: null, limit: 10_000 });
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true }).last();
const card = (page: Page, title: string) => titles(page).getByText(title, { exact: true });

test('the menu around a card edits its title, duplicates, moves and archives', async ({ page, service }) => {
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

test('a value is set for all but three of 1,000 entries', async ({ page, service }) => {
  const { ada, list } = await openList(page, service, 1000);
  await page.keyboard.press('Control+a');
  for (const title of ['Entry 2', 'Entry 4', 'Entry 5']) await card(page, title).click({ modifiers: ['Alt'] });
  await page.getByRole('button', { name: /997/ }).click();
  await page.locator('.tavrin-ui-dialog .tvi-bulk').click();

  const dialog = page.getByRole('dialog', { name: 'Change a field' });
  await dialog.getByRole('button', { name: /^Field/ }).click();
  await button(page, 'Hours').click();
  await dialog.getByRole('textbox').fill('many');
  await expect(button(page, 'Change')).toBeDisabled();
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

test('an entry is made to repeat, is printed without its scripts, and is among the recent entries', async ({ page, service }) => {
  const { ada, list } = await openList(page, service, 1);
  const [entry] = await readEntries(ada, list.id);
  const { Notes, Website } = list.fields;
  await ask(ada, 'PUT', `lists/${list.id}/entries/${entry.id}`, {
    [`${Notes.uuid}_text`]: '<b>Bold</b><img src="x" onerror="top.hacked = true">',
    [`${Notes.uuid}_textType`]: 'html',
    [`${Website.uuid}_link`]: 'https://example.com/"onmouseover="top.hacked=true',
  });
  await card(page, 'Entry 1').click();

  await details(page).getByText('Add a repetition').click();
  await page.getByRole('dialog', { name: 'Repetition' }).getByRole('spinbutton').fill('2');
  await expectAccessible(page);
  await button(page, 'Create').click();
  await details(page)
    .getByText(/^Every 2 weeks on \w+$/)
    .click();
  await expect(page.getByRole('dialog', { name: 'Repetition' })).toContainText(/Next\s*\d/);
  await button(page, 'Delete').click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click();
  await expect(details(page).getByText('Add a repetition')).toBeVisible();

  await details(page).locator('.tvi-more2').first().click();
  await button(page, 'Print').click();
  await button(page, 'Generate PDF').click();
  const dialog = page.getByRole('dialog', { name: 'Print' });
  await expect(dialog.getByRole('button', { name: 'Print' })).toBeVisible();
  const printed = dialog.frameLocator('iframe').locator('.print-list-entry');
  await expect(printed).toContainText(/^Entry 1StageTo doAreaLoans.*Budget100\.00.*Bold$/);
  await expect(printed.locator('[onerror], [onmouseover]')).toHaveCount(0);
  await expect(printed.locator('h1')).toHaveCSS('margin', '0px');

  await page.goto('/');
  await expect(page.locator('.tavrin-list-badge').first()).toBeVisible();
  await page.keyboard.press('Control+f');
  await page.getByRole('group', { name: 'Recent entries' }).getByText('Entry 1').click();
  await expect(details(page).getByRole('heading')).toHaveText('Entry 1');
});
