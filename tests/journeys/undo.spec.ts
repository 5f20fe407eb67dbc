import type { Page } from '@playwright/test';
import { topDialog } from '../fixtures/dialogs';
import { expect, test } from '../fixtures/journey';
import { makeEntry, makeField, makeList, shareList, type TestList } from '../fixtures/lists';
import { openAs, titles } from '../fixtures/screens';
import { ask, signUp, type TestUser } from '../fixtures/service';

/** Undo takes back what its user has done in one step, and nothing that anybody has done since. */

const readEntries = (user: TestUser, { id }: Pick<TestList, 'id'>): Promise<Record<string, unknown>[]> =>
  ask(user, 'POST', `lists/${id}/entries/filter`, { filter: null });
const messages = (page: Page) => page.locator('.tavrin-ui-toasts-container');

async function setForAll(page: Page, field: string, value: string) {
  await page.keyboard.press('Control+a');
  await page.getByRole('button', { name: 'selected' }).click();
  await topDialog(page).locator('.tvi-bulk').click();
  const dialog = page.getByRole('dialog', { name: 'Change a field' });
  await dialog.getByRole('button', { name: /^Field/ }).click();
  await topDialog(page).getByRole('button', { name: field, exact: true }).click();
  await dialog.getByRole('textbox').fill(value);
  await topDialog(page).getByRole('button', { name: 'Change', exact: true }).click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'Change' }).click();
  await expect(dialog).toHaveCount(0);
}

test('a value that was set for many goes back where the field still holds it, and the message says how many stay', async ({
  page,
  service,
}) => {
  const [ada, ben] = [await signUp(service, 'Ada'), await signUp(service, 'Ben')];
  const list = await makeList(ada, { name: 'Fair' });
  await shareList(ada, list, ben);
  const { uuid: field } = await makeField(ada, list, 'Hours', 'Number');
  const key = `${field}_number`;
  const [stand, posters] = [await makeEntry(ada, list, 'Stand', { [key]: 3 }), await makeEntry(ada, list, 'Posters', { [key]: 4 })];
  await openAs(page, ada, list.path);
  await expect(titles(page)).toHaveCount(2);
  await setForAll(page, 'Hours', '8');
  await ask(ben, 'PUT', `lists/${list.id}/entries/${stand.uuid}`, { [key]: 9 });
  await ask(ben, 'PUT', `lists/${list.id}/entries/${posters.uuid}`, { [list.titleKey]: 'Banners' });
  await page.keyboard.press('Control+z');
  await expect(messages(page)).toContainText('1 entry in “Fair” has changed since. It stays as it is.');
  expect((await readEntries(ada, list)).map((entry) => [entry.displayString, entry[key]])).toEqual([
    ['Stand', 9],
    ['Banners', 4],
  ]);
});
