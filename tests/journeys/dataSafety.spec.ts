import type { Page } from '@playwright/test';
import { threadKey } from '../../src/shell/sdkClient/threadNames';
import { expectAccessible } from '../fixtures/accessibility';
import { expect, test } from '../fixtures/journey';
import { makeList } from '../fixtures/lists';
import { signIn, titles } from '../fixtures/screens';
import { ask, request, signUp, type TestService } from '../fixtures/service';

async function openList(page: Page, service: TestService) {
  const ada = await signUp(service);
  const list = await makeList(ada, { titles: ['Boiler'] });
  await signIn(page, ada);
  await page.goto(list.path);
  await expect(titles(page)).toHaveText(['Boiler']);
  const savedTitle = async () => (await ask(ada, 'POST', `lists/${list.id}/entries/filter`, { filter: null }))[0].displayString;
  return { list, savedTitle };
}

async function appendToTitle(page: Page, text: string) {
  await titles(page).first().click({ button: 'right' });
  await expect(page.locator('.tavrin-badge :read-write:focus')).toBeVisible();
  await page.keyboard.type(text);
  await page.keyboard.press('Enter');
}

test('discarding a change whose response was lost says that it is saved, and undo takes it back', async ({ page, service }) => {
  const { list, savedTitle } = await openList(page, service);
  const disturb = (disturbances: object[]) => request(service.url, 'PUT', '/test/disturbances', { disturbances });
  await disturb([
    { request: `PUT /api/v1/lists/${list.id}/entries/`, kind: 'cut' },
    { request: 'GET /api/v1/idempotency-keys/', kind: 'refuse' },
  ]);
  await appendToTitle(page, '!');
  const discard = page.getByRole('button', { name: 'Discard' });
  await expect(discard).toBeVisible();
  await disturb([]);
  await discard.click();
  await expect(page.getByText('it had already been saved')).toBeVisible();
  await expect(discard).toBeHidden();
  await expect(titles(page)).toHaveText(['Boiler!']);
  await expectAccessible(page);

  await page.keyboard.press('Control+z');
  await expect(titles(page)).toHaveText(['Boiler']);
  await expect.poll(savedTitle).toBe('Boiler');
});

test('with a full store an edit is saved all the same, and the user is told', async ({ page, service }) => {
  // In the page's own thread, where the test can reach the store.
  await page.addInitScript((key) => localStorage.setItem(key, 'main thread'), threadKey);
  const { savedTitle } = await openList(page, service);
  await page.evaluate(() => {
    IDBObjectStore.prototype.put = () => {
      throw new DOMException('The disk is full.', 'QuotaExceededError');
    };
  });
  await appendToTitle(page, '!');
  await expect(page.getByText('not enough space on this device')).toBeVisible();
  await expect.poll(savedTitle).toBe('Boiler!');
  await expect(titles(page)).toHaveText(['Boiler!']);
});
