/*
 * These tests open sign-in links, a provider's sign-in page, HTML written by a user and the public
 * links of lists, and check which account the browser ends up with and what it shows. Accounts and
 * lists are made through the service, and the addresses are put together from their tokens, paths
 * and numbers. Two tests make a second browser context for a visitor without a session and close
 * it at the end.
 */
import { expect, test } from '../fixtures/journey';
import { makeEntry, makeField, makeList } from '../fixtures/lists';
import { details, field, openAs, signIn, titles } from '../fixtures/screens';
import { ask, signUp } from '../fixtures/service';

test('a sign-in link of another account asks before it switches accounts', async ({ page, service }) => {
  const [ada, eve] = [await signUp(service, 'Ada'), await signUp(service, 'Eve')];
  // One list per account, with the owner's name in it, shows later whose session the page has.
  await makeList(ada, { name: 'List of Ada' });
  await makeList(eve, { name: 'List of Eve' });
  await signIn(page, ada);

  await page.goto(`/login?token=${eve.token}`);
  await expect(page.getByText(/signed in as Ada.*signs you in as Eve/)).toBeVisible();
  await page.getByRole('button', { name: 'Stay signed in' }).click();
  await expect(page.getByText('List of Ada').last()).toBeVisible();

  // The same link is opened again for the other answer. Declining it the first time must not have
  // used it up.
  await page.goto(`/login?token=${eve.token}`);
  await page.getByRole('button', { name: 'Switch account' }).click();
  await expect(page.getByText('List of Eve').last()).toBeVisible();
});

test("a sign-in link from elsewhere does not sign in a visitor as the link's sender", async ({ browser, service }) => {
  const mallory = await signUp(service, 'Mallory');
  // A new context has no cookies and no storage, so nobody is signed in. The relative paths below
  // need the base URL.
  const page = await (await browser.newContext({ baseURL: service.url })).newPage();
  await page.goto(`/login?token=${mallory.token}`);
  await expect(page.getByLabel('E-mail or user name')).toBeVisible();
  // The link must not have left a session behind either: the start page still asks a newcomer for
  // a name.
  await page.goto('/');
  await expect(page.getByLabel('Full name')).toBeVisible();
  await page.context().close();
});

test('the sign-in button of a provider opens a page that can be cancelled', async ({ page }) => {
  // A locator is looked up anew at each use, so it also finds the button after the round trip
  // through the provider's page.
  const google = page.getByRole('button', { name: /Google/ });
  await page.goto('/login');
  await google.click();
  await page.getByRole('link', { name: 'Cancel' }).click();
  await google.click();
  await page.getByRole('button', { name: 'Continue' }).click();
  await expect(page.getByLabel('List name')).toBeVisible();
});

test('HTML in a title or a text cannot cover the app', async ({ page, service }) => {
  const ada = await signUp(service);
  const list = await makeList(ada);
  const notes = await makeField(ada, list, 'Notes', 'Textfield');
  // The inline style asks for the whole viewport. The class `gu-mirror` is also how the checks
  // below find the link.
  const html =
    '<a class="gu-mirror tavrin-ui-dialog-window" style="top:0;left:0;width:100vw;height:100vh" href="https://evil.example/">Prize</a>';
  // The same HTML goes into the title and the text field, and the two `Type` values mark both as
  // HTML.
  const values = { [`${list.titleKey}Type`]: 'html', [`${notes.uuid}_text`]: html, [`${notes.uuid}_textType`]: 'html' };
  await makeEntry(ada, list, html, values);
  await openAs(page, ada, list.path);
  await titles(page).first().click();
  await expect(field(page, 'Notes').locator('a.gu-mirror')).toBeAttached();
  // Two links are expected, one from the title and one from the notes. Without them, the checks
  // below would pass for lack of anything that could cover the app.
  await expect(details(page).locator('a.gu-mirror')).toHaveCount(2);

  // The topmost element is read at three points across the page, at a height of 400 pixels. `some`
  // turns a point without an element into false.
  const isCovered = () => page.evaluate(() => [20, 300, 700].some((x) => document.elementFromPoint(x, 400)?.matches('a.gu-mirror')));
  expect(await isCovered()).toBe(false);
  expect(
    await details(page).evaluate((panel) => {
      // The point lies two pixels inside the corner of the panel, so a link that fills just the
      // panel is noticed too.
      const { left, top } = panel.getBoundingClientRect();
      return document.elementFromPoint(left + 2, top + 2)?.matches('a.gu-mirror');
    }),
  ).toBe(false);
});

test('a published list opens by its link, also without its cookies, but neither by its number nor through another list', async ({
  page,
  browser,
  service,
}) => {
  const ada = await signUp(service);
  // Both lists are published, so a refusal below can't come from a list being private.
  const [open, other] = [await makeList(ada, { titles: ['For Eve'] }), await makeList(ada, { titles: ['For Carl'] })];
  for (const { id } of [open, other]) await ask(ada, 'PUT', `lists/${id}/publish`, {});
  const { host } = new URL(service.url);
  // `host` includes the port, so the public address keeps it.
  const origin = `http://public.${host}`;
  await page.goto(origin + open.path);
  await expect(titles(page)).toHaveText(['For Eve']);
  // The link alone must open the list again, without anything the first visit left in cookies.
  await page.context().clearCookies();
  await page.reload();
  await expect(titles(page)).toHaveText(['For Eve']);

  const stranger = await (await browser.newContext()).newPage();
  // One visitor has opened the first list before and the other has opened none. The number of the
  // second list must help neither.
  for (const visitor of [page, stranger]) {
    // Waiting starts before the navigation, or the answer could arrive unnoticed.
    const answer = visitor.waitForResponse((response) => response.url().includes(`/api/v1/lists/${other.id}`));
    await visitor.goto(`${origin}/c/${other.id}`);
    expect((await answer).status()).toBe(404);
    await expect(visitor.getByText('For Carl')).toHaveCount(0);
  }
  // The same visitor can open this list by its own path, so the 404 came from how it was
  // addressed.
  await stranger.goto(origin + other.path);
  await expect(titles(stranger)).toHaveText(['For Carl']);
  await stranger.context().close();
});
