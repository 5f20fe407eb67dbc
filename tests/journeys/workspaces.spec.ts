/*
 * Drives the home screen and the workspace dialogs in a real browser, as one user or two. The
 * first test builds its workspace and list through the screen, with a second user watching in
 * another browser context, and finally asks the service who has access. The other tests create
 * their workspaces by request before signing in, so that the page starts with known content.
 * Because the screen updates after requests and animations, expectations are retried until they
 * hold, and single reads come only after such a wait.
 */
import type { Browser, Page } from '@playwright/test';
import { front, topDialog } from '../fixtures/dialogs';
import { expect, test } from '../fixtures/journey';
import { signIn } from '../fixtures/screens';
import { signUp, type TestUser } from '../fixtures/service';

/** Opens the home screen in a separate browser context, as on another computer. */
async function openHome(browser: Browser, url: string, user: TestUser): Promise<Page> {
  // A context has its own cookies and storage, so two users can be signed in at once. It stays
  // open on return: the caller closes it through `page.context()`.
  const context = await browser.newContext({ baseURL: url });
  const page = await context.newPage();
  await signIn(page, user);
  return page;
}

/**
 * Asks the service as this user and takes the account's first address; an account without one
 * makes this throw.
 */
const addressOf = async (user: TestUser): Promise<string> => (await user.request('GET', '/api/v1/auth/currentuser')).body.emails[0].email;

test('creates a list with a second member, who sees it immediately, and invites a person without an account', async ({
  browser,
  service,
}) => {
  const [mara, jon] = await Promise.all([signUp(service, 'Mara'), signUp(service, 'Jon')]);
  const page = await openHome(browser, service.url, mara);
  // Jon's page is open before the workspace exists and is not reloaded later, so the list can only
  // appear there if the page updates itself.
  const other = await openHome(browser, service.url, jon);

  await page.getByText('You have no workspace yet').waitFor();
  await page.getByRole('button', { name: 'New workspace' }).last().click();
  await page.getByLabel('Name', { exact: true }).fill('Autumn exhibition');
  await page.keyboard.press('Enter');
  await expect(page.getByRole('button', { name: 'Autumn exhibition' })).toBeVisible();

  await page.getByRole('button', { name: 'New list' }).click();
  await page.getByRole('button', { name: 'Start with an empty list' }).click();
  await front(page).getByLabel('Name', { exact: true }).fill('Object loans');

  const add = page.getByRole('button', { name: 'Add somebody to the list' });
  await add.click();
  await topDialog(page)
    .getByPlaceholder('Name or e-mail address')
    .fill(await addressOf(jon));
  await page.getByText('Jon', { exact: true }).click();
  // Waits until Jon's entry shows before the dialog is opened again for the next person.
  await expect(page.getByText('Admin')).toBeVisible();
  await add.click();
  await topDialog(page).getByPlaceholder('Name or e-mail address').fill('ida.holm@example.org');
  await page.keyboard.press('Enter');
  // The proposed name comes from the part before the @: "ida.holm" becomes "Ida Holm".
  await expect(page.getByLabel('Full name')).toHaveValue('Ida Holm');
  // The next Enter goes to whatever has the focus, so the focus must have arrived here first.
  await expect(page.getByLabel('E-mail address', { exact: true })).toBeFocused();
  await page.keyboard.press('Enter');
  await expect(page.getByText('ida.holm@example.org', { exact: true })).toBeVisible();

  await page.getByRole('button', { name: 'Create' }).click();
  // The list's id is read from this address further down, which needs the navigation to have
  // happened.
  await expect(page).toHaveURL(/\/c\//);
  await expect(page.getByRole('dialog')).toHaveCount(0);

  // Jon still sees Mara's workspace after he has made one of his own.
  const shown = other.locator('.tavrin-workspaces');
  await expect(shown.getByRole('link', { name: 'Object loans' })).toBeVisible();
  await other.getByRole('button', { name: 'New workspace' }).last().click();
  await other.getByLabel('Name', { exact: true }).fill('My own');
  await other.keyboard.press('Enter');
  await expect(shown.getByRole('button', { name: 'My own' })).toBeVisible();
  await expect(shown.getByRole('link', { name: 'Object loans' })).toBeVisible();

  // `\w+` stops at the next slash, so "/c/Ab12/object-loans" would give "Ab12". The skipped first
  // element is the whole match.
  const [, shortId] = /\/c\/(\w+)/.exec(page.url())!;
  const { body } = await mara.request('GET', `/api/v1/lists/${shortId}/accesses`);
  // Sorted, so the order of the answer does not matter. Ida is among the users although she never
  // signed up.
  expect(body.users.map(({ fullname }: any) => fullname).sort()).toEqual(['Ida Holm', 'Jon', 'Mara']);
  await other.context().close();
  await page.context().close();
});

test('drags lists to another position, and after a confirmation to another workspace', async ({ page, service }) => {
  const user = await signUp(service);
  const make = async (path: string, name: string) => (await user.request('POST', path, { name })).body;
  for (const [name, lists] of Object.entries({ Museum: ['Loans', 'Texts'], Shop: ['Stock'] })) {
    const { id } = await make('/api/v1/workspaces', name);
    for (const list of lists) await make(`/api/v1/workspaces/${id}/lists`, list);
  }
  await signIn(page, user);
  const section = (name: string) => page.locator('.tavrin-workspaces__section', { has: page.getByRole('button', { name, exact: true }) });
  // Does not wait: it gives an empty array while the section is missing, hence the polling around
  // it. The button for a new list has the same class, so "New list" ends each expected array.
  const namesIn = (name: string) => section(name).locator('.tavrin-list-badge__name').allTextContents();
  await expect.poll(() => namesIn('Shop')).toEqual(['Stock', 'New list']);

  // Picks up one list and drops it near the left edge of another, which puts it in front: dragging
  // "Loans" to "Stock" gives "Loans", "Stock".
  async function drag(list: string, target: string) {
    const boxOf = async (name: string) => (await page.getByRole('link', { name }).boundingBox())!;
    // the previous confirmation may still cover the lists while it closes
    await expect(async () => {
      // Measured again on each attempt, since the lists may have moved. A missing box throws here,
      // which also leads to another attempt.
      const { x, y } = await boxOf(list);
      await page.mouse.move(x + 30, y + 80);
      await page.mouse.down();
      await page.mouse.move(x + 50, y + 80, { steps: 5 });
      const isCarried = (await page.locator('.gu-mirror').count()) > 0;
      // A failed attempt must release the button before the next one presses it. After a
      // successful one it stays pressed until the drop below.
      if (!isCarried) await page.mouse.up();
      expect(isCarried).toBe(true);
    }).toPass();
    const { x, y } = await boxOf(target);
    await page.mouse.move(x + 10, y + 80, { steps: 10 });
    await page.mouse.up();
  }

  // The initial order is read from the page instead of assumed; the expectations below build on
  // it.
  const [first, second] = (await namesIn('Museum')) as string[];
  await drag(second, first);
  await expect.poll(() => namesIn('Museum')).toEqual([second, first, 'New list']);
  // After a reload the order can only come from what was stored, not from what the drag left on
  // the page.
  await page.reload();
  await expect.poll(() => namesIn('Museum')).toEqual([second, first, 'New list']);

  await drag('Loans', 'Stock');
  await page.getByText('Move to Shop?').waitFor();
  await page.getByRole('button', { name: 'Cancel' }).click();
  // Cancelling puts the list back at its previous position, with the order of the first drag
  // intact.
  await expect.poll(() => namesIn('Museum')).toEqual([second, first, 'New list']);
  await expect.poll(() => namesIn('Shop')).toEqual(['Stock', 'New list']);

  await drag('Loans', 'Stock');
  await page.getByRole('button', { name: 'Move', exact: true }).click();
  await expect.poll(() => namesIn('Shop')).toEqual(['Loans', 'Stock', 'New list']);
  await expect.poll(() => namesIn('Museum')).toEqual(['Texts', 'New list']);
});

test('scrolls to a new workspace below all others', async ({ page, service }) => {
  const user = await signUp(service);
  for (const name of ['Museum', 'Shop', 'Café', 'Harbour', 'Archive', 'School']) await user.request('POST', '/api/v1/workspaces', { name });
  await signIn(page, user);
  const home = page.locator('.tavrin-workspaces');
  // "School" is created last. The container must have content to overflow before it can be
  // scrolled.
  await expect(home.getByRole('button', { name: 'School' })).toBeAttached();
  // the page restores its scroll position, which must not override the scrolling to the new workspace
  await home.evaluate((element) => element.scrollTo(0, 40));
  await page.getByRole('button', { name: 'New workspace' }).click();
  await page.getByLabel('Name', { exact: true }).fill('Zeppelins');
  await page.keyboard.press('Enter');
  // Being visible would not be enough: Playwright also counts elements as visible that are
  // scrolled out of view.
  await expect(home.getByRole('button', { name: 'Zeppelins' })).toBeInViewport();
});

test('the docked lists of a workspace stay open when another list opens', async ({ page, service }) => {
  const user = await signUp(service);
  const { body: workspace } = await user.request('POST', '/api/v1/workspaces', { name: 'Museum' });
  for (const name of ['Loans', 'Texts']) await user.request('POST', `/api/v1/workspaces/${workspace.id}/lists`, { name });
  await signIn(page, user);
  await page.getByRole('link', { name: 'Loans' }).click();
  await page.locator('.tavrin-navigation-bar__workspace').click();
  const lists = page.locator('.tavrin-ui-dialog');
  // Looked up anew at each use, so the same locator finds "Loans" first and "Texts" later. If the
  // dialog closed, it would find nothing and the last expectation would fail.
  const current = lists.locator('[aria-current=page]');
  await expect(current).toContainText('Loans');
  // The pattern is anchored and case-sensitive, so a name such as "Undock" does not match.
  await lists.getByRole('button', { name: /^Dock/ }).click();
  await lists.getByRole('link', { name: 'Texts' }).click();
  await expect(current).toContainText('Texts');
});
