/*
 * Plays journeys in which changes travel between a page, the service and sometimes a second user:
 * live updates, a right that changes during startup, work done while the network is cut, and undo
 * by keyboard. In the tests with two users, Mara creates a list that names Jon by his address, and
 * Jon opens it in a browser context of his own, so that both stay signed in side by side. One side
 * then acts while retrying assertions watch the other. The steps build on one another, because the
 * expected titles depend on the entries typed before.
 */
import type { Page, Route } from '@playwright/test';
import { expect, test } from '../fixtures/journey';
import { makeList, shareList } from '../fixtures/lists';
import { startNetwork, withoutSharedWorker } from '../fixtures/network';
import {
  addField,
  addLine,
  createList,
  details,
  field,
  openAs,
  revert,
  signIn,
  titles,
  typeEntries,
  waitAfterMove,
} from '../fixtures/screens';
import { ask, signUp, type TestUser } from '../fixtures/service';

const addressOf = async (user: TestUser): Promise<string> => (await ask(user, 'GET', 'auth/currentuser')).emails[0].email;

/** Logs the time until the other user sees a change. It is no assertion, because a busy machine would fail it. */
async function isSeen(what: string, check: () => Promise<void>) {
  // The clock starts after the caller's action has finished, so the figure leaves out the typing.
  // A change that never appears still fails the test, because check rejects before the annotation
  // is added.
  const started = Date.now();
  await check();
  test.info().annotations.push({ type: 'seen by others after', description: `${Date.now() - started} ms: ${what}` });
}

async function changeNumber(page: Page, name: string, value: string) {
  // The keys go to whatever has the focus, so the textbox must have it before typing starts, or
  // the first digits could get lost.
  await field(page, name).locator('.tavrin-control').click();
  await expect(field(page, name).getByRole('textbox')).toBeFocused();
  await page.keyboard.type(value);
  await page.keyboard.press('Enter');
}

test('a user who is added while a list is created immediately sees every change in it', async ({ page, browser, service }) => {
  test.slow();
  const [mara, jon] = [await signUp(service, 'Mara'), await signUp(service, 'Jon')];
  const other = await (await browser.newContext({ baseURL: service.url })).newPage();
  await signIn(other, jon);
  await signIn(page, mara);
  await createList(page, 'Object loans', [{ name: 'Jon', address: await addressOf(jon) }]);
  await other.goto(new URL(page.url()).pathname);
  // Jon has the list open before Mara types, so her entries have to reach a page that is already
  // loaded.
  await expect(addLine(other)).toBeVisible();

  await addLine(page).click();
  await typeEntries(page, ['Tide clock']);
  await isSeen('a new entry', () => expect(titles(other)).toHaveText(['Tide clock']));
  await typeEntries(page, ['Logbook']);
  // A new entry goes on top, so typing Tide clock and then Logbook gives Logbook, Tide clock.
  await expect(titles(other)).toHaveText(['Logbook', 'Tide clock']);

  await waitAfterMove(other);
  // Both users open the same entry, Logbook, so that a field or title changed on one side can be
  // read in the details on the other.
  await titles(other).first().click();
  await titles(page).first().click();
  await addField(page, 'Number', 'Insurance');
  await isSeen('a new field', () => expect(field(other, 'Insurance')).toBeVisible());
  await changeNumber(page, 'Insurance', '85');
  await isSeen('a number', () => expect(field(other, 'Insurance')).toContainText('85.00'));
  await details(other).getByRole('heading').click();
  await other.keyboard.press('End');
  await other.keyboard.type(' of 1911');
  await other.keyboard.press('Enter');
  await isSeen('a title', () => expect(details(page).getByRole('heading')).toHaveText('Logbook of 1911'));
  await expect(titles(page)).toHaveText(['Logbook of 1911', 'Tide clock']);
  await other.context().close();
});

test('a right that changes while the app is starting takes effect without a reload', async ({ page, service }) => {
  const [ada, ben] = [await signUp(service, 'Ada'), await signUp(service, 'Ben')];
  const list = await makeList(ada, { titles: ['Boiler'] });
  const access = await shareList(ada, list, ben, 'readOnlyListUser');
  await withoutSharedWorker(page);
  // the page has read the rights, but gets no pushes yet
  const answerLate = async (route: Route) => {
    // The order matters: the answer is fetched while Ben can only read, then his role is raised,
    // and then the page gets the outdated answer. With the role raised first, the page would start
    // with the new right and the test would show nothing.
    const response = await route.fetch();
    await ask(ada, 'PUT', `lists/${list.id}/accesses/${access.uuid}`, { roleId: 'listAdmin' });
    await route.fulfill({ response });
  };
  await page.route('**/users/me/sync-accesses', answerLate, { times: 1 });
  await openAs(page, ben, list.path);
  await expect(addLine(page)).toBeVisible();
});

test('changes made offline, before the page was closed, are saved once and appear for other users', { tag: '@offline' }, async ({
  page,
  context,
  browser,
  service,
}) => {
  test.slow();
  const [mara, jon] = [await signUp(service, 'Mara'), await signUp(service, 'Jon')];
  // Mara's page goes through network.url, which can be cut, while Jon uses service.url directly
  // and stays online throughout.
  const network = await startNetwork(service.url);
  await signIn(page, mara, network.url);
  // The page is loaded again after the cut, which needs an active service worker. The void drops
  // the registration, so nothing has to be passed back from the browser.
  await page.evaluate(async () => void (await navigator.serviceWorker.ready));
  await createList(page, 'Object loans', [{ name: 'Jon', address: await addressOf(jon) }]);
  await addLine(page).click();
  await typeEntries(page, ['Tide clock', 'Logbook']);
  const url = page.url();
  const path = new URL(url).pathname;
  await titles(page).first().click();
  // The field is created while online, so that later just its value is changed offline.
  await addField(page, 'Number', 'Insurance');
  await details(page).getByTitle('Close').click();
  const other = await (await browser.newContext({ baseURL: service.url })).newPage();
  await openAs(other, jon, path);
  await expect(titles(other)).toHaveText(['Logbook', 'Tide clock']);

  network.cut();
  await page.goto(network.url);
  await page.getByRole('link', { name: 'Object loans' }).first().click();
  await expect(titles(page)).toHaveText(['Logbook', 'Tide clock']);
  await addLine(page).click();
  await typeEntries(page, ['Sextant', 'Anchor']);
  await expect(titles(page)).toHaveText(['Anchor', 'Sextant', 'Logbook', 'Tide clock']);
  // Index 2 is Logbook, because the two offline entries, Anchor and Sextant, now stand above it.
  await titles(page).nth(2).click();
  await changeNumber(page, 'Insurance', '85');
  await expect(field(page, 'Insurance')).toContainText('85.00');
  // Closing the page discards what it held in memory. The context stays open, so the next page
  // finds what the browser has stored.
  await page.close();

  const later = await context.newPage();
  await later.goto(url);
  await expect(titles(later)).toHaveText(['Anchor', 'Sextant', 'Logbook', 'Tide clock']);
  // Jon still sees two entries, which shows that the four in Mara's new page come from her browser
  // and not from the service.
  await expect(titles(other)).toHaveText(['Logbook', 'Tide clock']);
  network.mend();
  await expect(titles(other)).toHaveText(['Anchor', 'Sextant', 'Logbook', 'Tide clock'], { timeout: 60_000 });
  await waitAfterMove(other);
  await titles(other).nth(2).click();
  await expect(field(other, 'Insurance')).toContainText('85.00');
  await expect(titles(later)).toHaveText(['Anchor', 'Sextant', 'Logbook', 'Tide clock']);
  // A path such as /a/b splits into an empty string, a and b, so index 2 is the second segment.
  // The limit of 100 leaves room for duplicates: an entry saved twice would make the count exceed
  // 4.
  expect(await ask(mara, 'POST', `lists/${path.split('/')[2]}/entries/filter`, { filter: null, limit: 100 })).toHaveLength(4);
  await other.context().close();
  network.close();
});

test('undoes and redoes the last changes by keyboard', async ({ page, service }) => {
  const mara = await signUp(service, 'Mara');
  await signIn(page, mara);
  await createList(page, 'Object loans');
  await addLine(page).click();
  await typeEntries(page, ['Tide clock', 'Logbook', 'Sextant']);
  await expect(titles(page)).toHaveText(['Sextant', 'Logbook', 'Tide clock']);
  await titles(page).nth(1).click();
  await details(page).getByRole('heading').click();
  await page.keyboard.press('End');
  await page.keyboard.type(' of 1911');
  await page.keyboard.press('Enter');
  await expect(titles(page)).toHaveText(['Sextant', 'Logbook of 1911', 'Tide clock']);

  // Undo runs backwards through the steps: first the new title goes, then Sextant, the entry typed
  // last. Redo brings them back in the opposite order.
  await revert(page, 'Control+z', ['Sextant', 'Logbook', 'Tide clock']);
  await revert(page, 'Control+z', ['Logbook', 'Tide clock']);
  await revert(page, 'Control+y', ['Sextant', 'Logbook', 'Tide clock']);
  await revert(page, 'Control+y', ['Sextant', 'Logbook of 1911', 'Tide clock']);
  await page.reload();
  await expect(titles(page)).toHaveText(['Sextant', 'Logbook of 1911', 'Tide clock']);
});
