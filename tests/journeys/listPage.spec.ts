/*
 * Drives the page of a list in a real browser, through its URL, filter, view tabs, loading phase,
 * sign-in and start without browser storage. Each test signs up its own user and creates its data
 * through the service before the browser signs in, so the steps in the page start from a known
 * state. Later steps build on earlier ones within a test, for instance on the count of entries or
 * the open view, so their order matters.
 */
import { expectAccessible } from '../fixtures/accessibility';
import { expect, test } from '../fixtures/journey';
import { makeList } from '../fixtures/lists';
import { details, openAs, signIn, titles } from '../fixtures/screens';
import { ask, password, signUp } from '../fixtures/service';

test('opens a list by its URL, filters it, and shows it in a second view', async ({ page, service }) => {
  const ada = await signUp(service);
  const workspace = await ask(ada, 'POST', 'workspaces', { name: 'Museum' });
  const list = await ask(ada, 'POST', `workspaces/${workspace.id}/lists`, { name: 'Autumn exhibition', defaultViewModus: 5 });
  // Values of an entry are keyed by the uuid of the field plus a suffix, so the primary field has
  // to be looked up before entries can be given a title.
  const title = (await ask(ada, 'GET', `lists/${list.id}/elements`)).find(({ isPrimary }: { isPrimary: boolean }) => isPrimary);
  for (const text of ['Write the wall texts', 'Paint the walls', 'Find a piano']) {
    await ask(ada, 'POST', `lists/${list.id}/entries`, { [`${title.uuid}_text`]: text });
  }

  await openAs(page, ada, `/c/${list.shortId}`);
  // The address opened above has just the short id. The page itself adds the readable name and the
  // `v` parameter, which later tells the two views apart.
  await expect(page).toHaveURL(/\/c\/\w+\/autumn-exhibition\?v=\w+$/);
  const filter = page.locator('tavrin-list-filter-toggle');
  await expect(filter).toContainText('3 entries');

  await filter.getByRole('button').click();
  await page.locator('tavrin-filter-terms input').first().fill('wall');
  // “wall” occurs in “Write the wall texts” and “Paint the walls”, but not in “Find a piano”,
  // hence 2 of 3.
  await expect(filter).toContainText('2 of 3 entries');
  await expect(page.locator('.tavrin-badge')).toHaveCount(2);
  await page.keyboard.press('Escape');

  // a message explains that the filter hides the new entry
  const line = page.getByRole('textbox', { name: 'Add an entry' });
  await line.fill('Hang the pictures');
  await line.press('Enter');
  await expect(page.locator('.tavrin-ui-toast')).toContainText('“Hang the pictures” was added, but the filter hides it.');
  await page.locator('.tavrin-ui-toast').getByRole('button', { name: 'Open' }).click();
  await expect(details(page).getByRole('heading')).toHaveText('Hang the pictures');
  await page.keyboard.press('Escape');
  await expect(filter).toContainText('2 of 4 entries');

  // conditions set by the user also apply in the next view
  await page.locator('.tavrin-ui-tab[tab-key=add]').click();
  await page.locator('.tavrin-create-view-grid .tavrin-ui-list__row').first().click();
  await expectAccessible(page);
  await page.getByRole('button', { name: 'Create', exact: true }).click();
  // The control that adds a view is a tab as well. Without the exclusion the count below would be
  // 3.
  const tabs = page.locator('tavrin-list-view-tabs .tavrin-ui-tab:not([tab-key=add])');
  await expect(tabs).toHaveCount(2);
  await expect(tabs.nth(1)).toHaveClass(/selected/);
  await expect(filter).toContainText('2 of 4 entries');
  const second = page.url();

  await tabs.first().click();
  // Waits for the address of the first view. Going back earlier could leave the page before the
  // switch has reached the history.
  await expect(page).not.toHaveURL(second);
  await page.goBack();
  await expect(page).toHaveURL(second);
  await expect(tabs.nth(1)).toHaveClass(/selected/);
  await page.reload();
  await expect(page).toHaveURL(second);
  await expect(filter).toContainText('4 entries');
});

test('switching views keeps an open entry open', async ({ page, service }) => {
  const ada = await signUp(service);
  const list = await makeList(ada, { titles: ['Bread', 'Milk'] });
  await openAs(page, ada, list.path);
  await page.locator('.tavrin-ui-tab[tab-key=add]').click();
  await page.locator('.tavrin-create-view-grid .tavrin-ui-list__row').first().click();
  await page.getByRole('button', { name: 'Create', exact: true }).click();
  const tabs = page.locator('tavrin-list-view-tabs .tavrin-ui-tab:not([tab-key=add])');
  await expect(tabs.nth(1)).toHaveClass(/selected/);

  await titles(page).first().click();
  await expect(details(page).getByRole('heading')).toHaveText('Bread');
  // A handle stays bound to this very element, whereas a locator would find the element of the new
  // view after the switch.
  const oldView = await page.locator('tavrin-list-view').elementHandle();
  // dialogs ignore clicks outside in their first half second
  await tabs.first().click({ delay: 600 });
  // Until the old view has left the document, the checks below could pass on its remains. A
  // missing handle yields undefined, which is not false, so it fails here too.
  await expect.poll(() => oldView?.evaluate((element) => element.isConnected)).toBe(false);
  await expect(tabs.first()).toHaveClass(/selected/);
  await expect(details(page).getByRole('heading')).toHaveText('Bread');
  await titles(page).last().click();
  await expect(details(page).getByRole('heading')).toHaveText('Milk');
});

test('Escape while a list is loading does not keep entries from opening afterwards', async ({ page, service }) => {
  const ada = await signUp(service);
  // The loop alternates between the lists: even turns open the one with Milk and Bread, odd turns
  // the one with Stand and Posters.
  const lists = [await makeList(ada, { titles: ['Milk', 'Bread'] }), await makeList(ada, { name: 'Fair', titles: ['Stand', 'Posters'] })];
  await signIn(page, ada);
  for (const [index, title] of ['Bread', 'Posters', 'Milk', 'Stand', 'Bread', 'Posters'].entries()) {
    await page
      .locator(`a[href^="${lists[index % 2].path}"]`)
      .first()
      .click();
    let isLoading = true;
    // Not awaited yet, so that Escape can be pressed during the wait. `finally` also ends the loop
    // below if the title does not appear in time.
    const shown = titles(page)
      .getByText(title)
      .waitFor()
      .finally(() => {
        isLoading = false;
      });
    // only a few moments matter
    while (isLoading) await page.keyboard.press('Escape');
    // Passes on the error of a failed wait, which the loop alone would hide.
    await shown;
    await titles(page).getByText(title).click();
    await expect(details(page)).toContainText(title);
    await page.getByRole('link', { name: 'Home' }).first().click();
  }
});

test('a session that ends while a list opens leads to the sign-in screen, and back to the list afterwards', async ({ page, service }) => {
  const ada = await signUp(service);
  const list = await makeList(ada, { titles: ['Bread'] });
  // Read before the logout, while the session that the request relies on still exists.
  const { emails } = await ask(ada, 'GET', 'users/me');
  await signIn(page, ada);
  const link = page.locator('main').getByRole('link', { name: 'Errands' });
  await expect(link).toBeVisible();
  // Ends the session through the service and not in the page, which therefore learns of it when it
  // next needs the session.
  await ask(ada, 'POST', 'auth/logout', {});
  await page.goto(list.path);

  await page.getByRole('button', { name: 'Sign in again' }).click();
  await expect(page.locator('body')).toHaveClass(/tavrin-login/);
  await page.locator('.tavrin-login-dialog input').first().fill(emails[0].email);
  await page.locator('input[type=password]').fill(password);
  await page.keyboard.press('Enter');
  await expect(titles(page)).toHaveText(['Bread']);
});

test('in a frame without access to storage, locks and workers, a list opens from memory', async ({ page, service }) => {
  const ada = await signUp(service);
  await makeList(ada, { titles: ['Bread'] });
  // Init scripts run before the scripts of the page on every navigation, so this has to be
  // registered before the sign-in loads the app.
  await page.addInitScript(() => {
    const deny = () => {
      throw new DOMException('Access is denied.', 'SecurityError');
    };
    Object.assign(window, { Worker: undefined, SharedWorker: undefined });
    IDBFactory.prototype.open = deny;
    // `request` returns a promise, so its denial has to be a rejection, while `open` above throws
    // at once.
    LockManager.prototype.request = async () => deny();
  });
  await signIn(page, ada);
  await page.locator('main').getByRole('link', { name: 'Errands' }).click();
  await expect(titles(page)).toHaveText(['Bread']);
});
