/*
 * Covers the less travelled paths of the profile, archive, developer and authorization pages, and
 * scans many of them for accessibility on the way. The tests prepare accounts, lists and clients
 * through the API, then open page after page with visit, which also waits for the content before
 * scanning. Results are read back from the screen or polled from the API. Some tests need a
 * second, signed-out browser page, a disturbed service or a changed in-page object to reach states
 * that ordinary clicks do not give. Every test starts with its own account, but the steps within
 * one rely on their order.
 */
import type { Page } from '@playwright/test';
import { TOTP } from 'otpauth';
import { expectAccessible } from '../fixtures/accessibility';
import { confirmEmail } from '../fixtures/api';
import { front, topDialog } from '../fixtures/dialogs';
import { expect, test } from '../fixtures/journey';
import { makeEntry, makeList, shareList } from '../fixtures/lists';
import { discardLostTexts, lostText, lostTexts, openAs, phone, signIn } from '../fixtures/screens';
import { ask, disturb, mailedLink, password, request, signUp } from '../fixtures/service';

const button = (page: Page, name: string | RegExp) => front(page).getByRole('button', { name, exact: true }).last();
/**
 * Hidden elements are dropped before the last match is taken; otherwise a hidden copy later in the
 * document could be chosen and the click would wait in vain.
 */
const text = (page: Page, words: string) => front(page).getByText(words, { exact: true }).filter({ visible: true }).last();
const click = (page: Page, words: string) => text(page, words).click();

/** Clicks a row, waits for a text of the page that it opens, and checks the accessibility of that page. */
async function visit(page: Page, row: string, content: string) {
  await click(page, row);
  // Unlike the row, the content may be a part of a longer text, so a short phrase from the opened
  // page is enough.
  await expect(page.getByText(content).last()).toBeVisible();
  await expectAccessible(page);
}

async function openProfile(page: Page) {
  await page.getByRole('navigation', { name: 'Main navigation' }).getByRole('button').last().click();
  await expect(page.getByLabel('Full name')).toBeVisible();
}

async function confirmPassword(page: Page) {
  await page.getByPlaceholder('Password', { exact: true }).fill(password);
  // The scan has to come before Enter, while the password prompt is still open.
  await expectAccessible(page);
  await page.keyboard.press('Enter');
}

// Triples the timeout of each test here, since the repeated accessibility scans add to already
// long journeys.
test.beforeEach(() => test.slow());

test('a user changes the primary e-mail address, views the personal data, and sets formats and language', async ({ page, service }) => {
  const ada = await signUp(service);
  const me = () => ask(ada, 'GET', 'users/me');
  const email = `second.${ada.id}@example.com`;
  await ask(ada, 'POST', 'users/me/emails', { email, password });
  // The second address is confirmed before the browser signs in, so the page can offer it as the
  // new primary address.
  await confirmEmail(service, email, ada);
  await signIn(page, ada);
  await openProfile(page);
  await visit(page, email, 'Make it my primary address');
  await click(page, 'Make it my primary address');
  await confirmPassword(page);
  await expect.poll(me).toMatchObject({ email });

  await click(page, 'Newsletter');
  await expect(page.getByText('Please confirm the newsletter')).toBeVisible();
  await click(page, 'Number format');
  await click(page, '123.456,789');
  await visit(page, 'Privacy', 'Show my personal data');
  // The quotation marks belong to the expected text, so the address must appear as a quoted value
  // in the data and not merely as a label elsewhere.
  await visit(page, 'Show my personal data', `"${email}"`);
  await click(page, 'Your right');
  await visit(page, 'Be forgotten', 'Deleting your account');
  await page.getByTitle('Change picture').first().click();
  await expect(page.getByText('Show my initials')).toBeVisible();
  await expectAccessible(page);
  await visit(page, 'General', 'Sounds');
  await click(page, 'Sounds');
  await expect.poll(me).toMatchObject({ settings: { soundEnabled: false } });
  await visit(page, 'Integrations', 'Trello');
  await visit(page, 'Offline storage', 'On this device');
  // Clearing the storage reloads the page. The load listener is registered together with the
  // click, because a listener added later could miss the event. Either wording of the button is
  // accepted.
  await Promise.all([page.waitForEvent('load'), page.getByText(/Clear the offline storage|from this device/).click()]);

  await openProfile(page);
  await click(page, 'Language');
  await click(page, 'Deutsch');
  // Accepts the profile label or the German word for language, whichever is visible after the
  // switch. Taking the first avoids a strict-mode error if both are present.
  await expect(page.getByLabel('Full name').or(text(page, 'Sprache')).first()).toBeVisible();
  // Matches a plain "de" as well as a regional form that begins with it. Waiting for the server
  // here ensures that the following page load reads the new language.
  await expect.poll(async () => (await me()).settings.language).toMatch(/^de/);
  await expectAccessible(page);
  await page.goto('/profile?tab=profile');
  await expect(text(page, 'Sprache')).toBeVisible();
  await expectAccessible(page);
});

test('sends another confirmation e-mail to the first address, and confirms a second one by signing in', async ({
  page,
  browser,
  service,
}) => {
  const ada = await signUp(service, 'Ada', { isConfirmed: false });
  const { emails } = await ask(ada, 'GET', 'users/me');
  const second = `second.${ada.id}@example.com`;
  await ask(ada, 'POST', 'users/me/emails', { email: second, password });
  await signIn(page, ada);
  await openProfile(page);
  await visit(page, emails[0].email, 'This address is not confirmed yet.');
  await button(page, 'Send the link again').click();
  await expect(page.getByText('Open the link in the e-mail to confirm the address.')).toBeVisible();

  // A page opened from the browser gets a context of its own without the session of the first
  // page, so the link is followed by a signed-out visitor.
  const other = await browser.newPage();
  await other.goto((await mailedLink(service, second, '/emails/verify/')).href);
  await expect(other.getByText('Sign in to confirm your e-mail address.')).toBeVisible();
  await other.getByRole('textbox').first().fill(emails[0].email);
  await other.locator('input[type=password]').fill(password);
  await other.keyboard.press('Enter');
  // The order of the array counts: signing in with the first address confirms the second one,
  // whose link was opened, and leaves the first unconfirmed.
  await expect.poll(async () => (await ask(ada, 'GET', 'users/me')).emails).toMatchObject([{ isVerified: false }, { isVerified: true }]);
  await other.close();
});

test('a backup code can be used once, and the selected theme survives a reload', async ({ page, browser, service }) => {
  const ada = await signUp(service);
  const { email } = await ask(ada, 'GET', 'users/me');
  const { secret } = await ask(ada, 'GET', 'users/me/twofactor/setup');
  // The setup is finished by proving possession of the secret with a current code; the response
  // carries the backup codes used below.
  const { backupCodes } = await ask(ada, 'PUT', 'users/me/twofactor/setup', { token: new TOTP({ secret }).generate(), password });
  // Both pages enter the same first backup code. The first sign-in uses it up, so the second must
  // be refused.
  async function enterBackupCode(tab: Page) {
    await tab.goto(`${service.url}/login`);
    await tab.getByRole('textbox').first().fill(email);
    await tab.locator('input[type=password]').fill(password);
    await tab.keyboard.press('Enter');
    await tab.getByLabel('Code').fill(backupCodes[0]);
    await tab.keyboard.press('Enter');
  }
  await enterBackupCode(page);
  await openProfile(page);
  await click(page, 'Theme');
  await click(page, 'Dark');
  await expect(page.locator('body')).toHaveClass(/tavrin-dark-theme/);
  // The class must return after a reload, which shows that the theme is stored and not just
  // applied to the open page.
  await page.reload();
  await expect(page.locator('body')).toHaveClass(/tavrin-dark-theme/);

  const other = await browser.newPage();
  await enterBackupCode(other);
  await expect(other.getByText('code could not be verified')).toBeVisible();
  // The code field has to remain after the refusal, so that the user can enter another code.
  await expect(other.getByLabel('Code')).toBeVisible();
  await other.close();
});

test('signs in with a 2FA code and disables 2FA, and a wrong password does not delete the account', async ({ page, service }) => {
  const ada = await signUp(service);
  const { email } = await ask(ada, 'GET', 'users/me');
  await makeList(ada);
  const { secret } = await ask(ada, 'GET', 'users/me/twofactor/setup');
  const totp = new TOTP({ secret });
  const { backupCodes } = await ask(ada, 'PUT', 'users/me/twofactor/setup', { token: totp.generate(), password });
  await page.goto('/login');
  await page.getByRole('textbox').first().fill(email);
  await page.locator('input[type=password]').fill(password);
  await page.keyboard.press('Enter');
  // use the next code, because the server refuses one that was already used
  await page.getByLabel('Code').fill(totp.generate({ timestamp: Date.now() + 30_000 }));
  await page.keyboard.press('Enter');

  await openProfile(page);
  await visit(page, 'Sign-in and security', 'Sign out on all other devices');
  await click(page, 'Two-factor authentication');
  await confirmPassword(page);
  await visit(page, 'Switch off', 'Your password alone');
  // A backup code is accepted here in place of one from the phone. It is still unused, because the
  // sign-in above was made with a generated code.
  await page.getByPlaceholder('Code').fill(backupCodes[0]);
  await page.keyboard.press('Enter');
  await expect(text(page, 'Off')).toBeVisible();
  // With the feature off, the same row now leads to a new setup with a QR code. Going back leaves
  // that setup unfinished, so the account stays without a second factor.
  await click(page, 'Two-factor authentication');
  await confirmPassword(page);
  await expect(page.getByAltText('QR Code')).toBeVisible();
  await expectAccessible(page);
  await button(page, 'Back').click();

  await visit(page, 'Change password', 'I forgot my password');
  await visit(page, 'I forgot my password', 'The link goes to');
  await button(page, 'Send').click();
  await expect(page.getByText('The link is on its way')).toBeVisible();
  await mailedLink(service, email, '/password');

  await button(page, 'Profile').click();
  await visit(page, 'Delete my account', 'Errands');
  // The anchors do the work of the exact option, which has no effect on a regular expression.
  await button(page, /^(Done|Continue)$/).click();
  await click(page, 'Why are you leaving?');
  await visit(page, 'Another reason', 'This cannot be undone');
  await page.getByRole('dialog', { name: 'Delete your account' }).getByPlaceholder('Password').fill('wrong');
  await button(page, 'Delete my account').click();
  await expect(page.getByText(/could not be deleted/)).toBeVisible();
  await expectAccessible(page);
  await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();
  await page.reload();
  // Seeing the list after a reload shows that the account and its data outlived the refused
  // deletion.
  await expect(text(page, 'Errands')).toBeVisible();
});

test('a user searches the archive, restores and deletes lists, and leaves an organization', async ({ page, service }) => {
  const [ada, zoe] = [await signUp(service), await signUp(service, 'Zoe')];
  const list = await makeList(ada);
  // Thirteen deleted entries are more than the archive shows at once, so the Load more row appears
  // and can be tested.
  for (let count = 1; count <= 13; count++) {
    const entry = await makeEntry(ada, list, `Crate <i>${count}`);
    await ask(ada, 'DELETE', `lists/${list.id}/entries/${entry.id}`, {});
  }
  // Two lists are archived because one is deleted for good below and the other is restored.
  for (const name of ['Old maps', 'Old bills']) {
    const old = await ask(ada, 'POST', `workspaces/${list.workspaceId}/lists`, { name });
    await ask(ada, 'DELETE', `lists/${old.id}`, {});
  }
  const { organizationId } = await ask(zoe, 'GET', 'users/me');
  await ask(zoe, 'PUT', `organizations/${organizationId}`, { name: 'Harbour Works' });
  // Ada gets two separate ties to the organization: a shared list and an administrator role.
  // Leaving therefore takes two steps at the end, first the organization itself and then its
  // workspaces and lists.
  await shareList(zoe, await makeList(zoe, { name: 'Tides' }), ada);
  await ask(zoe, 'POST', `organizations/${organizationId}/accesses`, { userId: ada.id, roleId: 'organizationAdmin' });
  await signIn(page, ada);
  await openProfile(page);

  await visit(page, 'Archive', 'Type to search');
  const search = topDialog(page).getByPlaceholder('Search').last();
  await expect(search).toBeFocused();
  // The surrounding spaces and the lower-case letter must not prevent a match with "Crate". The
  // upper-case search for "Old bills" further down checks the same in the other direction.
  await search.fill(' crate ');
  await visit(page, 'Load more', 'Crate <i>');
  // The text matches as a part of each title, from number 1 to 13, so the count proves that
  // loading more added the rest without duplicates. It also shows the tag as literal text.
  await expect(page.getByText('Crate <i>')).toHaveCount(13);
  await search.fill('BILLS');
  await page.getByRole('tab', { name: 'Lists', exact: true }).click();
  await expect(text(page, 'Old bills')).toBeVisible();
  await expectAccessible(page);
  await button(page, 'Delete').click();
  await expectAccessible(page);
  // The confirmation is found by its visible text across the whole page. Playwright demands a
  // single match for this click, so another visible or hidden element with just this text would
  // make it fail.
  await page.getByText('Delete', { exact: true }).click();
  await expect(page.getByText('List deleted')).toBeVisible();
  // "Old bills" is gone, so emptying the search brings back the other archived list for the
  // restore.
  await search.fill('');
  await button(page, 'Restore').click();
  await expect(page.getByText('List restored')).toBeVisible();

  await button(page, 'Profile').click();
  await visit(page, 'All my organizations', 'Harbour Works');
  await visit(page, 'Harbour Works', 'Leave the organization');
  await button(page, 'Settings').click();
  await expect(text(page, 'Audit log')).toBeVisible();
  await button(page, 'Close').click();
  await click(page, 'Leave the organization');
  await button(page, 'Leave').click();
  await expect(page.getByText('Leave the organization')).toHaveCount(0);
  await click(page, 'Leave all its workspaces and lists');
  await button(page, 'Remove').click();
  await expect(page.getByText('Harbour Works')).toHaveCount(0);
});

test('a developer edits and deletes an OAuth client, and a user denies its request', async ({ page, service }) => {
  const ada = await signUp(service);
  // The address already has a query. A denial must therefore add its error with an ampersand,
  // giving "?from=app&error=access_denied", and keep the existing parameter.
  const redirectUri = `${service.url}/about-us?from=app`;
  const { clientId } = await ask(ada, 'POST', 'oauth/clients', { clientName: 'Tide tables', redirectUri, isPublic: false });
  await openAs(page, ada, '/developer');
  await visit(page, 'Register a client', 'Redirect URI');
  await expect(page.getByLabel('Name', { exact: true })).toBeFocused();
  await page.keyboard.press('Escape');
  await visit(page, 'Tide tables', 'Reset the secret');
  await click(page, 'Edit');
  await page.getByLabel('Website').fill('not a link');
  // An address without a scheme is accepted and completed: the consent page later links to it with
  // https in front and both parameters intact. Only the website is invalid, hence exactly one
  // error message.
  await page.getByLabel('Privacy').fill('example.com/privacy?a=1&b=2');
  await page.getByLabel('Terms').fill('https://example.com/terms');
  await button(page, 'Save').click();
  await expect(page.getByText('This is not a valid URL.')).toHaveCount(1);
  await expectAccessible(page);
  await page.getByLabel('Website').fill('example.com');
  // Leaving with unsaved changes asks what to do. Saving from that question must store the
  // corrected website and return to the list of clients.
  await button(page, 'Back').click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'Save', exact: true }).click();
  await expect(text(page, 'Your clients')).toBeVisible();
  await expect(page.getByText('Not trusted')).toHaveCount(0);

  await page.goto(`/api/v1/oauth/authorize?client_id=${clientId}`);
  await expect(page.getByRole('link', { name: 'privacy policy' })).toHaveAttribute('href', 'https://example.com/privacy?a=1&b=2');
  await expectAccessible(page);
  await button(page, 'Deny').click();
  await page.waitForURL(/about-us\?from=app&error=access_denied/);
  // Refuses the request that loads the consent data, to bring up the error page. The empty list
  // further down lifts the disturbance, and this must happen before trying again, or the retry
  // would fail too.
  await disturb(service, [{ request: '/oauth/requestData', kind: 'refuse' }]);
  await page.goto(`/api/v1/oauth/authorize?client_id=${clientId}`);
  await expect(page.getByText('This did not work. Please try again.')).toBeVisible();
  await expectAccessible(page);
  await disturb(service, []);
  await button(page, 'Try again').click();
  await expect(button(page, 'Deny')).toBeVisible();
  // A key that the service does not know gets a final message, unlike the temporary failure above,
  // which offers a retry.
  await page.goto('/authorize?requestKey=expired');
  await expect(page.getByText('This request cannot be authorized.')).toBeVisible();
  await expectAccessible(page);

  await page.goto('/developer');
  await click(page, 'Tide tables');
  await click(page, 'Reset the secret');
  await button(page, 'OK').click();
  await expect(button(page, 'Done')).toBeVisible();
  await expectAccessible(page);
  await button(page, 'Done').click();
  await click(page, 'Delete');
  // The search is limited to the confirmation, because the page behind it has a Delete control as
  // well.
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete', exact: true }).click();
  await expect(page.getByText('You have no OAuth clients.')).toBeVisible();
});

test('what was typed into an OAuth client but not saved can be copied after a reload', async ({ page, service }) => {
  const ada = await signUp(service);
  await ask(ada, 'POST', 'oauth/clients', { clientName: 'Tide tables', redirectUri: `${service.url}/app`, isPublic: false });
  await openAs(page, ada, '/developer');
  // Finds the client by its current name, so callers must pass the new name once a rename has been
  // saved.
  const edit = async (name: string) => {
    await click(page, name);
    await click(page, 'Edit');
  };
  await edit('Tide tables');
  await page.getByLabel('Name', { exact: true }).fill('Tides');
  await button(page, 'Save').click();
  // nothing of this edit is unsaved
  await click(page, 'Edit');
  await page.reload();
  await expect(text(page, 'Tides')).toBeVisible();
  await edit('Tides');
  await page.getByLabel('Name', { exact: true }).fill('Tides of the harbour');
  await page.reload();
  await expect(lostText(page, 'Tides of the harbour')).toBeVisible();
  // Exactly one copy button means that only the text of the second, unsaved edit was kept; the
  // name saved earlier must not be offered.
  await expect(lostTexts(page).getByRole('button', { name: 'Copy' })).toHaveCount(1);
  await discardLostTexts(page);
});

test('an account without a password shows its sign-in provider, and is deleted after typing a confirmation', async ({ page, service }) => {
  await page.goto('/login');
  await page.getByRole('button', { name: /Facebook/ }).click();
  // The token appears in the address of a request during the redirect. The listener must exist
  // before Continue is clicked, and it catches the token even if the page changes its address
  // right away.
  const arrival = page.waitForRequest(/\/login\?.*token=/);
  await button(page, 'Continue').click();
  const headers = { authorization: `Bearer ${new URL((await arrival).url()).searchParams.get('token')}` };
  // Waits until the sign-in has led into the app before the token is used for a separate request.
  await expect(page.getByLabel('List name')).toBeVisible();
  // skip the onboarding
  await request(service.url, 'POST', '/api/v1/users/me/app-instances', { appType: 'fendra' }, headers);
  await page.goto('/profile');
  await visit(page, 'Sign-in and security', 'Connected accounts');
  await expect(page.locator('.fa.fa-facebook')).toBeVisible();
  await visit(page, 'Two-factor authentication', 'no password of its own');
  await button(page, 'OK').click();
  await button(page, 'Profile').click();
  await click(page, 'Delete my account');
  // The confirmation is case-sensitive: a small first letter leaves the button disabled, and the
  // exact wording enables it.
  await page.getByLabel('Confirmation').fill('delete my account');
  await expect(button(page, 'Delete my account')).toBeDisabled();
  await page.getByLabel('Confirmation').fill('Delete my account');
  await button(page, 'Delete my account').click();
  await expect(page).toHaveURL(/account-deleted|register/);
});

test('opens dialogs that only scripts or unusual accounts can open', async ({ page, service }) => {
  const ada = await signUp(service);
  const { email } = await ask(ada, 'GET', 'users/me');
  await signIn(page, ada);
  // Fetches a dialog through the AngularJS injector of the running app, loading its module on
  // demand. The names travel as one array because evaluate passes a single argument into the page.
  const open = (module: string, name: string) =>
    page.evaluate(
      async ([module, name]) => {
        const { makeDialog } = (window as any).angular.element(document.documentElement).injector().get('tavrinLazyLoad');
        // The promise of open is not awaited, so evaluate returns while the dialog is still
        // showing. The empty handler keeps a rejection, for instance on dismissal, from surfacing
        // as an unhandled error.
        (await makeDialog(module, name)()).open().catch(() => {});
      },
      [module, name],
    );
  for (const [module, name, content] of [
    ['tavrin.dialogs', 'GuestProfileDialog', 'Start of the week'],
    ['tavrin.fendra.dialogs', 'FendraWelcomeDialog', 'Welcome'],
  ]) {
    await open(module, name);
    await expect(topDialog(page)).toContainText(content);
    await expectAccessible(page);
    await page.keyboard.press('Escape');
    // The dialog must be gone before the next round, or the check of the top dialog could look at
    // the old one.
    await expect(page.getByRole('dialog')).toHaveCount(0);
  }

  // simulate an account without an e-mail address, which the local server does not have
  await openProfile(page);
  await click(page, 'Sign-in and security');
  await click(page, 'Change password');
  // Empties the addresses only in the memory of the page; the account on the server keeps its
  // address, so the link can still be sent to it. The change must precede the click that opens the
  // form, and a reload in between would discard it.
  await page.evaluate(() => {
    const { currentUser } = (window as any).angular.element(document.documentElement).injector().get('AuthenticationService');
    currentUser.emails = [];
  });
  await click(page, 'I forgot my password');
  await page.getByLabel('E-mail', { exact: true }).fill(email);
  await page.keyboard.press('Enter');
  await expect(page.getByText('The link is on its way')).toBeVisible();
});

test.describe('on a phone', () => {
  // Applies to the tests of this block alone. These options have to include touch support, because
  // Playwright's tap fails without it.
  test.use(phone);

  test('a link opens a page of the profile', async ({ page, service }) => {
    await openAs(page, await signUp(service), '/profile?tab=integrations');
    await expect(text(page, 'Generate a new API key')).toBeVisible();
    // The page was opened directly by its link, so Back must lead to the profile menu although the
    // user never visited it.
    await button(page, 'Back').tap();
    await expect(text(page, 'Sign out')).toBeVisible();
    await expectAccessible(page);
    await page.goto('/developer');
    await expect(button(page, 'Done')).toBeVisible();
    // A count of zero would also pass on a page that has not rendered yet, so the check for Done
    // has to come first.
    await expect(button(page, 'Cancel')).toHaveCount(0);
  });
});
