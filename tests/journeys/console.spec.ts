/*
 * Walks through the admin console as an operator, and through the developer pages as an ordinary
 * user. Accounts are made by requests, and makeOperator runs before the page is opened as that
 * user; the tests then click through the pages and confirm the important results with requests in
 * the name of the people affected. Two helpers carry most steps: open follows a link of the admin
 * navigation, and button picks a button in whatever is in front. Other tests may have left data in
 * the same service, so counts are compared with an earlier count or matched loosely.
 */
import type { Page } from '@playwright/test';
import { TOTP } from 'otpauth';
import { expectAccessible } from '../fixtures/accessibility';
import { front, topDialog } from '../fixtures/dialogs';
import { expect, test } from '../fixtures/journey';
import { openAs, phone } from '../fixtures/screens';
import { ask, disturb, makeOperator, password, signUp } from '../fixtures/service';

/**
 * The exact name separates 'Delete' from 'Delete User' and 'Disable' from 'Disable 2FA', so the
 * same helper can press a button and then the one that confirms it. If several have the name, the
 * last in the document is taken.
 */
const button = (page: Page, name: string) => front(page).getByRole('button', { name, exact: true }).last();
/**
 * Follows the link instead of loading the address, so the app keeps running from page to page.
 */
const open = (page: Page, name: string) => page.getByRole('navigation', { name: 'Admin' }).getByRole('link', { name, exact: true }).click();

test('an operator sees the statistics and manages organizations, backgrounds and users', async ({ page, service }) => {
  const [olaf, ada] = [await signUp(service, 'Olaf'), await signUp(service, 'Ada')];
  await makeOperator(olaf);
  // The name turns up again at the end, where deleting Ada's account has to announce the loss of
  // this workspace.
  await ask(ada, 'POST', 'workspaces', { name: 'Harbour' });
  const { email } = await ask(ada, 'GET', 'users/me');
  await openAs(page, olaf, '/admin/summary');
  await expect(page.locator('.tavrin-admin-summary__count')).toHaveText(/^\s*\d+\s*$/);
  await open(page, 'Statistics');
  await expect(page.getByRole('cell', { name: 'example.com' })).toBeVisible();
  await button(page, 'Check').click();
  // The wait stands first in the array, so it is already listening when the click starts the
  // download.
  const [download] = await Promise.all([page.waitForEvent('download'), button(page, 'Export').click()]);
  expect(download.suggestedFilename()).toMatch(/^users_with_at_least_300_activities_/);
  await expectAccessible(page);
  await open(page, 'Active Users');
  // Any digit but zero will do, as the number depends on the users that other tests have made.
  await expect(page.getByRole('definition')).toHaveText(/[1-9]/);
  await open(page, 'Retention');
  await expect(page.getByTitle(/^[1-9]\d* users registered on/)).toBeVisible();
  await button(page, 'Matrix').click();
  await page.getByText('Registration', { exact: true }).click();
  await expect(page.locator('canvas[width]')).toBeVisible();
  await open(page, 'Automations');
  await button(page, 'Per day').click();
  await page.getByText('Week', { exact: true }).click();
  await expect(page).toHaveURL(/durationUnit=week/);
  await open(page, 'Registrations');
  await expect(page.getByRole('cell', { name: email })).toBeVisible();
  await Promise.all([page.waitForEvent('download'), page.getByText('Export to csv').click()]);

  await open(page, 'Cold Storage');
  await page.getByPlaceholder('Organization id or email').fill(email);
  await page.keyboard.press('Enter');
  await button(page, 'Freeze').click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'Freeze' }).click();
  await expect(page.getByText('is frozen')).toBeVisible();
  // The following steps upgrade the same organization and add a member to it, so it must not stay
  // frozen.
  await button(page, 'Unfreeze').click();
  await expect(page.getByText('is active')).toBeVisible();

  await open(page, 'Organizations');
  await page.getByPlaceholder('Email...').fill(email);
  await page.keyboard.press('Enter');
  await page.getByRole('link', { name: email }).click();
  await page.getByText('Show as organization', { exact: true }).click();
  await button(page, 'Upgrade').click();
  await page.getByText('1 Members').click();
  await page.getByText('Transfer users to this organization').click();
  // Olaf moves himself, which takes the organization from '1 Members' to '2 Members'.
  await page.getByPlaceholder('Email...').fill((await ask(olaf, 'GET', 'users/me')).email);
  await page.keyboard.press('Enter');
  await expect(page.getByText('Olaf', { exact: true })).toBeVisible();
  await expectAccessible(page);
  await button(page, 'Transfer user to this organization').click();
  await button(page, 'Transfer').click();
  await expect(page.getByText('2 Members')).toBeVisible();

  await open(page, 'Backgrounds');
  const tiles = page.getByTitle(/^Background \d+$/);
  await expect(tiles.first()).toBeVisible();
  // count() does not wait, hence the check for a first tile before it. The number is the base for
  // the two later checks, one more after creating and the same again after deleting.
  const count = await tiles.count();
  await page.getByTitle('New background').nth(1).click();
  await expect(button(page, 'Create')).toBeDisabled();
  // A screenshot of the page serves as the image, so a real PNG is at hand without a file.
  await page
    .getByLabel('Upload')
    .first()
    .setInputFiles({ name: 'shot.png', mimeType: 'image/png', buffer: await page.screenshot() });
  await expectAccessible(page);
  await button(page, 'Create').click();
  await expect(tiles).toHaveCount(count + 1);
  // Reads the last background of the list afresh on each call. That is the one just made, provided
  // that the tile count has gone up first; later calls show whether the changes were saved.
  const newest = async () => (await olaf.request('GET', '/api/internal/admin/backgrounds')).body.at(-1);
  const tile = page.getByTitle(`Background ${(await newest()).id}`, { exact: true });
  await tile.click();
  await topDialog(page).getByText('Dark Theme').click();
  await topDialog(page).getByText('Fendra').click();
  await page.getByText('Visible', { exact: true }).click();
  await button(page, 'Save').click();
  // Polled, because saving goes on after the click. The fileId has to be there still, so changing
  // the theme and tags must not lose the image.
  await expect.poll(newest).toMatchObject({ theme: 'dark', fileId: expect.any(String), resourceTags: [{ appType: 'fendra' }] });
  // The tile is clicked again next, and an open dialog would lie over it.
  await expect(page.getByRole('dialog')).toHaveCount(0);
  await tile.click();
  await button(page, 'Preview').click();
  await expectAccessible(page);
  await button(page, 'Delete').click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click();
  await expect(tiles).toHaveCount(count);

  await open(page, 'OAuth');
  await expect(button(page, 'New client')).toBeVisible();
  await open(page, 'Users');
  await page.getByPlaceholder('Enter an email address or userId').fill(String(ada.id));
  await page.keyboard.press('Enter');
  await button(page, 'Delete User').click();
  await expect(page.getByRole('alertdialog')).toContainText(/Deleted with the account: .*workspace “Harbour”/);
  await button(page, 'Delete').click();
  await expect(page.getByText('User has been deleted successfully.')).toBeVisible();
  // Uses request rather than ask in order to read the status. 401 means that Ada's existing
  // session ended with her account.
  expect((await ada.request('GET', '/api/v1/users/me')).status).toBe(401);
});

test('an operator transfers workspaces, adds a domain, disables 2FA and manages an OAuth client', async ({ page, service }) => {
  const [olaf, ada, bob] = [await signUp(service, 'Olaf'), await signUp(service, 'Ada'), await signUp(service, 'Bob')];
  await makeOperator(olaf);
  // Two workspaces for two kinds of transfer: 'Paid' moves to the organization and stays Bob's,
  // while 'Owned' also gets Ada as its owner.
  const [paid, owned] = [await ask(bob, 'POST', 'workspaces', { name: 'Paid' }), await ask(bob, 'POST', 'workspaces', { name: 'Owned' })];
  const { organizationId } = await ask(ada, 'GET', 'users/me');
  const { email } = await ask(bob, 'GET', 'users/me');
  const row = (text: string) => page.locator('.tavrin-ui-list__row', { hasText: text }).last();
  await openAs(page, olaf, `/admin/organizations/${organizationId}`);
  await page.getByText('Show as organization', { exact: true }).click();
  await button(page, 'Upgrade').click();
  await expect(page.getByText('Shown as an organization', { exact: true })).toBeVisible();
  await expectAccessible(page);
  await page.getByText('Transfer workspaces to this organization').click();
  await page.getByPlaceholder('Email...').fill(email);
  await page.keyboard.press('Enter');
  await row('Paid').getByRole('button', { name: 'Move here' }).click();
  await button(page, 'Transfer').click();
  await expect(row('Paid')).toContainText('In this organization');
  await expectAccessible(page);
  await row('Owned').getByRole('button', { name: 'Transfer ownership' }).click();
  await button(page, 'Transfer').click();
  await expect(row('Owned')).toContainText('Owner: Ada');
  // Both workspaces end with Ada's organizationId and differ in created_by: ada.id for 'Owned',
  // bob.id for 'Paid'.
  expect(await ask(ada, 'GET', `workspaces/${owned.id}`)).toMatchObject({ created_by: ada.id, organizationId });
  expect(await ask(bob, 'GET', `workspaces/${paid.id}`)).toMatchObject({ created_by: bob.id, organizationId });

  await page.getByText(/^\d+ Members/).click();
  for (const domain of ['@ ', '@@example.com']) {
    await page.getByText('Add all users from email domain').click();
    await topDialog(page).getByPlaceholder('example.com').fill(domain);
    await button(page, 'Continue').click();
    await expect(page.getByText(domain === '@ ' ? 'That is not an email domain.' : 'with a @example.com email')).toBeVisible();
  }
  await button(page, 'Add Users').click();
  await expect(row('Olaf')).toBeVisible();
  await expectAccessible(page);

  // Turns on two-factor authentication for Bob without an authenticator app: the setup returns the
  // secret, and a code computed from it is sent back with the password. Such a code is valid for a
  // short time, so it is generated within the request.
  const { secret } = await ask(bob, 'GET', 'users/me/twofactor/setup');
  await ask(bob, 'PUT', 'users/me/twofactor/setup', { password, token: new TOTP({ secret }).generate() });
  await open(page, 'Users');
  await page.getByPlaceholder('Enter an email address or userId').fill(email);
  await page.keyboard.press('Enter');
  await expect(button(page, 'Disable 2FA')).toBeVisible();
  await expectAccessible(page);
  await button(page, 'Disable 2FA').click();
  await button(page, 'Disable').click();
  await expect(button(page, 'Disable 2FA')).toHaveCount(0);
  // The button vanishes on the operator's page; this asks Bob's own account whether the change was
  // stored.
  await expect.poll(async () => (await ask(bob, 'GET', 'users/me')).isTwoFactorAuthenticationEnabled).toBe(false);

  await open(page, 'OAuth');
  await button(page, 'New client').click();
  // The tag in the name has to show up as text, since the row is found by the literal 'Tide
  // <i>tables' later on.
  await page.getByLabel('Name', { exact: true }).fill('Tide <i>tables');
  await page.getByLabel('Redirect URI').fill('https://tides.example/back');
  await expectAccessible(page);
  await button(page, 'Create').click();
  await button(page, 'OK').click();
  await expect(page.locator('input[readonly]')).toHaveCount(2);
  await expectAccessible(page);
  await button(page, 'Done').click();
  await row('Tide <i>tables').click();
  await button(page, 'Edit').click();
  await page.getByLabel('Name', { exact: true }).fill('Tides');
  await expectAccessible(page);
  await button(page, 'Save').click();
  await button(page, 'Reset the secret').click();
  await button(page, 'OK').click();
  // The new secret appears in a dialog on top of the client's own. 'Done' closes the upper one,
  // which leaves one for Escape.
  await expect(page.getByRole('dialog')).toHaveCount(2);
  await button(page, 'Done').click();
  await expect(page.getByRole('dialog')).toHaveCount(1);
  await page.keyboard.press('Escape');
  // The old name does not contain 'Tides', so finding this row also proves that the new name was
  // saved.
  await expect(row('Tides')).toContainText('Not trusted');
  await expectAccessible(page);
  await row('Tides').click();
  await button(page, 'Delete').click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click();
  await expect(page.getByText('No first-party clients')).toBeVisible();
});

test('every page of the console is accessible in the dark theme', async ({ page, service }) => {
  const olaf = await signUp(service, 'Olaf');
  await makeOperator(olaf);
  // Set before the page opens, so that the app starts in the dark theme.
  await page.emulateMedia({ colorScheme: 'dark' });
  await openAs(page, olaf, '/admin/summary');
  const pages = ['Statistics', 'Active Users', 'Retention', 'Automations', 'Registrations', 'Cold Storage', 'Organizations', 'Backgrounds'];
  // 'Summary' comes last because the test starts there; this way the link leads to it from another
  // page.
  for (const name of [...pages, 'Summary']) {
    await open(page, name);
    // Waiting for the title makes sure that the new page is there. A count of 0 spinners could
    // otherwise pass on the page being left, and the accessibility check would look at the wrong
    // one.
    await expect(page).toHaveTitle(new RegExp(name));
    await expect(page.locator('.tavrin-admin .fa-spin')).toHaveCount(0);
    await expectAccessible(page);
  }
});

test('every page of the console says when it could not load, and tries again', async ({ page, service }) => {
  const olaf = await signUp(service, 'Olaf');
  await makeOperator(olaf);
  // Signs in on a page outside the console, while nothing is refused yet. The refusal is then in
  // place before the first console page loads.
  await openAs(page, olaf, '/debug');
  const content = page.locator('.tavrin-admin__page');
  const retry = content.getByRole('button', { name: 'Try again' });
  // Has no limit on how often it refuses, so it lasts until disturb is called with an empty list.
  const refuse = () => disturb(service, [{ request: '/api/internal/admin', kind: 'refuse' }]);
  await refuse();
  await page.goto('/admin/summary');
  const pages = ['Statistics', 'Active Users', 'Retention', 'Automations', 'Registrations', 'Cold Storage', 'Organizations', 'Backgrounds'];
  for (const name of ['Summary', ...pages, 'OAuth']) {
    await test.step(name, async () => {
      // Needed in every round, as the round before ended by lifting the refusal.
      await refuse();
      await open(page, name);
      // This page shows its error after a search, so one has to be started.
      if (name === 'Organizations') await content.getByRole('button', { name: 'Search' }).click();
      // The statistics load in six parts that fail and are retried separately; the other pages
      // have one button.
      await expect(retry).toHaveCount(name === 'Statistics' ? 6 : 1);
      // A failed request must not look like an empty result, which would tell the operator that
      // there are no users or clients.
      await expect(content.getByText(/^No (users|organizations|first-party clients)|^Couldn't find/)).toHaveCount(0);
      await expectAccessible(page);
      await disturb(service, []);
      // Presses one button after the other until none is left, which covers both the page with six
      // and those with one.
      while ((await retry.count()) > 0) await retry.first().click();
      await expect(content.locator('.fa-spin')).toHaveCount(0);
      // Checked again once the spinners are gone, since a retry that failed would bring its button
      // back.
      await expect(retry).toHaveCount(0);
    });
  }

  await open(page, 'Automations');
  // The click counts as done when a response has come. Showing the same selection three times must
  // therefore send a request each time, or the wait runs out.
  const show = () =>
    Promise.all([page.waitForResponse(/admin\/automations/), content.getByRole('button', { name: 'Show', exact: true }).click()]);
  for (let time = 1; time <= 3; time++) await show();
});

test('other users cannot open the console, but can open the developer pages', async ({ page, service }) => {
  // Nobody is signed in yet, so the console has to offer the sign-in instead of the refusal that
  // Ada, Bob or any other signed-in user without the role would get.
  await page.goto('/admin/retention');
  await expect(page.getByRole('heading', { name: 'Sign in to Tavrin' }), 'an operator may be signed out').toBeVisible();
  await openAs(page, await signUp(service), '/admin/retention');
  await expect(page.getByText('No access')).toBeVisible();

  await page.goto('/debug');
  await page.getByRole('link', { name: 'Connection' }).click();
  await button(page, 'Send request').click();
  await expect(page.getByText('Success! 1')).toBeVisible();
  await expectAccessible(page);
  await page.goBack();
  await page.getByRole('link', { name: 'Icons' }).click();
  // The spaces and capitals are deliberate: the search has to ignore both to find 'archive'.
  await page.getByRole('searchbox').fill(' ARCHIVE ');
  await expect(button(page, 'archive')).toBeVisible();
  await expectAccessible(page);
  await page.goBack();
  await page.getByRole('link', { name: 'TavrinUiList' }).click();
  await button(page, '🍐 Pear').click();
  await expectAccessible(page);
  await page.goBack();
  await page.getByRole('link', { name: 'TavrinUiDialog' }).click();
  await button(page, 'Modal').click();
  await expect(page.getByText(/^Time: \d+/)).toBeVisible();
  await expectAccessible(page);
  await page.goto('/debug/routes');
  await page.getByText('Paths').click();
  await expect(page.getByText('organization-acquisition', { exact: true })).toBeVisible();
  await expectAccessible(page);
});

test.describe('on a phone', () => {
  test.use(phone);
  test('an operator loads more organizations, and closing a page goes back', async ({ page, service }) => {
    const olaf = await signUp(service, 'Olaf');
    await makeOperator(olaf);
    // Together with Olaf's, these make more than the 25 organizations of the first load, so there
    // is something left to load.
    for (let count = 1; count <= 25; count++) await signUp(service, `User${count}`, { isConfirmed: false, skipsFirstRun: false });
    await openAs(page, olaf, '/admin/summary');
    await page.getByRole('navigation', { name: 'Admin' }).getByRole('link', { name: 'Organizations' }).tap();
    await topDialog(page).getByRole('button', { name: 'Search' }).tap();
    const more = page.getByRole('button', { name: /Load More/ });
    await expect(more).toContainText('Loaded 25 of');
    await expectAccessible(page);

    await more.tap();
    // Fits 26 to 99, so the number must have grown: 'Loaded 26 of' and 'Loaded 50 of' match,
    // 'Loaded 25 of' does not.
    await expect(more).toContainText(/Loaded (2[6-9]|[3-9]\d) of/);

    // The list also contains organizations from earlier tests.
    const last = page.getByRole('link', { name: /User25/ });
    // How many loads it takes depends on the organizations already there. Each attempt loads more
    // if User25 is not visible, then gives it two seconds to appear before the next one.
    await expect(async () => {
      if (!(await last.isVisible())) await more.tap();
      await expect(last).toBeVisible({ timeout: 2000 });
    }).toPass();
    await last.tap();
    // On a phone the pages lie on top of each other as dialogs. Each 'Cancel' has to go back one
    // step, from the organization to the list and from there to the summary, which the addresses
    // confirm.
    await page.getByRole('dialog', { name: 'User25' }).getByRole('button', { name: 'Cancel' }).tap();
    await expect(page).toHaveURL(/organizations$/);
    await page.getByRole('dialog', { name: 'Organizations' }).getByRole('button', { name: 'Cancel' }).tap();
    await expect(page).toHaveURL(/summary$/);
    await page.getByRole('navigation', { name: 'Admin' }).getByRole('link', { name: 'Cold Storage' }).tap();
    await expect(page.getByPlaceholder('Organization id or email')).toBeVisible();
    // Checks that the page fills the width of the phone's screen rather than a narrow column
    // beside the navigation.
    expect(await page.evaluate(() => document.querySelector('.tavrin-admin__page')!.clientWidth)).toBeGreaterThan(350);
  });
});
