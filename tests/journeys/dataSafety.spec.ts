/*
 * Breaks the service, the connection or the browser's storage around a title edit, and checks that
 * the edit is saved, undone or offered for copying. openList creates a list with the single entry
 * Boiler through the service's API, signs in and returns helpers that read or change the saved
 * title without the page. The tests then compare what the page shows with what the service holds.
 * Faults are set up after openList, because signing in and loading the list need a working service
 * and storage. Where the connection is to be cut, startNetwork runs before it, since the page has
 * to be opened under that network's url.
 */
import type { Page } from '@playwright/test';
import type { TavrinStore } from '../../src/shell/contracts/sdkClient';
import { threadKey } from '../../src/shell/sdkClient/threadNames';
import { expectAccessible } from '../fixtures/accessibility';
import { expect, test } from '../fixtures/journey';
import { makeList } from '../fixtures/lists';
import { goOffline, startNetwork } from '../fixtures/network';
import { details, lostText, revert, signIn, titles } from '../fixtures/screens';
import { ask, disturb, signUp, type TestService } from '../fixtures/service';

/**
 * `prepare` runs between sign-in and the opening of the list, so it can use the signed-in page
 * before the list view loads. `url` affects the page alone: savedTitle and changeElsewhere send
 * their requests as Ada without it.
 */
async function openList(page: Page, service: TestService, url = '', prepare = async (_listId: number) => {}) {
  const ada = await signUp(service);
  const list = await makeList(ada, { titles: ['Boiler'] });
  await signIn(page, ada, url);
  await prepare(list.id);
  await page.goto(url + list.path);
  await expect(titles(page)).toHaveText(['Boiler']);
  const savedTitle = async () => (await ask(ada, 'POST', `lists/${list.id}/entries/filter`, { filter: null }))[0].displayString;
  const changeElsewhere = async (title: string) => {
    const [{ uuid }] = await ask(ada, 'POST', `lists/${list.id}/entries/filter`, { filter: null });
    await ask(ada, 'PUT', `lists/${list.id}/entries/${uuid}`, { [list.titleKey]: title });
  };
  return { list, savedTitle, changeElsewhere };
}

async function appendToTitle(page: Page, text: string) {
  await titles(page).first().click({ button: 'right' });
  // Keys go to whatever has the focus, so typing waits until the editor has it. The text lands
  // behind the present title: "!" turns Boiler into Boiler!.
  await expect(page.locator('.tavrin-badge :read-write:focus')).toBeVisible();
  await page.keyboard.type(text);
  await page.keyboard.press('Enter');
}

const fillStorage = (page: Page) =>
  page.evaluate(() => {
    // The patch sits on the prototype and so reaches every object store of this page's main
    // thread. A worker has its own globals and would keep the working put, and loading another
    // document would bring it back.
    IDBObjectStore.prototype.put = () => {
      throw new DOMException('The disk is full.', 'QuotaExceededError');
    };
  });

test('says that a discarded change with a lost response has been saved, and undo reverts it', async ({ page, service }) => {
  const { list, savedTitle } = await openList(page, service);
  // The edit reaches the service but its answer is cut off, and the lookup of idempotency keys is
  // refused too. The page therefore can't tell whether the edit was saved, and offers to discard
  // it.
  await disturb(service, [
    { request: `PUT /api/v1/lists/${list.id}/entries/`, kind: 'cut' },
    { request: 'GET /api/v1/idempotency-keys/', kind: 'refuse' },
  ]);
  await appendToTitle(page, '!');
  const discard = page.getByRole('button', { name: 'Discard' });
  await expect(discard).toBeVisible();
  // An empty list lifts both disturbances before the click, so that the page can learn that the
  // edit went through.
  await disturb(service, []);
  await discard.click();
  await expect(page.getByText('it had already been saved')).toBeVisible();
  await expect(discard).toBeHidden();
  await expect(titles(page)).toHaveText(['Boiler!']);
  await expectAccessible(page);

  await page.keyboard.press('Control+z');
  await expect(titles(page)).toHaveText(['Boiler']);
  await expect.poll(savedTitle).toBe('Boiler');
});

test('undo works right after the connection is lost, and keeps what others change before it returns', { tag: '@offline' }, async ({
  page,
  service,
}) => {
  const network = await startNetwork(service.url);
  const { savedTitle, changeElsewhere } = await openList(page, service, network.url, async (listId) => {
    // without an offline copy, only the server knows the current values
    await page.evaluate((id) => (window as unknown as { tavrin: TavrinStore }).tavrin.deactivateListSyncForList({ listId: id }), listId);
  });
  await appendToTitle(page, '!');
  await expect.poll(savedTitle).toBe('Boiler!');
  // `void` drops the registration, which evaluate could not pass back to the test. Waiting comes
  // before the cut, while the worker can still load.
  await page.evaluate(async () => void (await navigator.serviceWorker.ready));
  network.cut();
  await revert(page, 'Control+z', ['Boiler']);
  await revert(page, 'Control+y', ['Boiler!']);
  network.mend();

  await goOffline(page, network);
  await revert(page, 'Control+z', ['Boiler']);
  // The undo made offline starts from Boiler!, but the saved title becomes Stove before the
  // connection returns. The values no longer match, so Stove has to stay.
  await changeElsewhere('Stove');
  network.mend();
  await expect(page.getByText('Others have changed some of the values since')).toBeVisible({ timeout: 20_000 });
  await expect(titles(page)).toHaveText(['Stove']);
  expect(await savedTitle()).toBe('Stove');
  network.close();
});

test("an edit is saved even if the browser's storage is full, and the user is notified", async ({ page, service }) => {
  // Run the data SDK in the page's main thread, where the test can access its storage.
  await page.addInitScript((key) => localStorage.setItem(key, 'main thread'), threadKey);
  const { savedTitle } = await openList(page, service);
  await fillStorage(page);
  await appendToTitle(page, '!');
  await expect(page.getByText('not enough space on this device')).toBeVisible();
  await expect.poll(savedTitle).toBe('Boiler!');
  await expect(titles(page)).toHaveText(['Boiler!']);
});

test("titles that are typed offline while the browser's storage is full can be copied", { tag: '@offline' }, async ({ page, service }) => {
  // As in the test before, fillStorage reaches just the main thread, so the data SDK has to run
  // there. The key must be set before the first page loads.
  await page.addInitScript((key) => localStorage.setItem(key, 'main thread'), threadKey);
  const network = await startNetwork(service.url);
  await openList(page, service, network.url);
  await goOffline(page, network);
  await fillStorage(page);
  // With no connection and no storage the new title can be kept nowhere, so the entry falls back
  // to Boiler and the typed text is offered for copying.
  await appendToTitle(page, ' in the cellar');
  const offer = (text: string) => lostText(page, text).getByRole('button', { name: 'Copy' });
  await expect(offer('Boiler in the cellar')).toBeVisible();
  await expect(titles(page)).toHaveText(['Boiler']);

  // The same loss is tried through the heading in the details. Editing starts from Boiler again,
  // so the offer reads "Boiler upstairs", without the cellar.
  await titles(page).click();
  await details(page).getByRole('heading').click();
  await page.keyboard.press('End');
  await page.keyboard.type(' upstairs\n');
  await expect(offer('Boiler upstairs')).toBeVisible();
  network.close();
});
