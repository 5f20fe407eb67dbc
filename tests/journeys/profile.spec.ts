/*
 * Drives browser journeys through a user's account pages: profile data and the archive, two-factor
 * sign-in with a password change and account deletion, and an OAuth client from registration to
 * revoked access. Each test signs up its own user through the service fixture, acts in the page,
 * and checks the outcome on screen or through direct API calls that bypass the browser. Steps
 * inside a test build on each other, so a moved step can leave a later one without its open
 * dialog, password or token. Server state that follows a click is polled, because the click
 * returns before the request has finished.
 */
import type { Page } from '@playwright/test';
import { TOTP } from 'otpauth';
import { expectAccessible } from '../fixtures/accessibility';
import { front } from '../fixtures/dialogs';
import { expect, test } from '../fixtures/journey';
import { openAs, signIn } from '../fixtures/screens';
import { ask, password, request, signUp } from '../fixtures/service';

/**
 * The last match is taken because Playwright refuses to click a locator that matches several
 * elements. The exact option affects string names only; a regular expression has to anchor itself.
 */
const button = (page: Page, name: string | RegExp) => front(page).getByRole('button', { name, exact: true }).last();
const click = (page: Page, text: string) => front(page).getByText(text, { exact: true }).last().click();

async function openProfile(page: Page) {
  await page.getByRole('navigation', { name: 'Main navigation' }).getByRole('button').last().click();
  await expect(page.getByLabel('Full name')).toBeVisible();
}

/**
 * The exact placeholder keeps fields such as "Current password" from matching. Passing another
 * value for typed exercises the refusal, and since fill replaces the old content, a second call
 * can correct it.
 */
async function confirmPassword(page: Page, typed = password) {
  await page.getByPlaceholder('Password', { exact: true }).fill(typed);
  await page.keyboard.press('Enter');
}

test('a user edits the profile, restores entries from the archive and signs out', async ({ page, service }) => {
  const ada = await signUp(service);
  const me = () => ask(ada, 'GET', 'users/me');
  const workspace = await ask(ada, 'POST', 'workspaces', { name: 'Old harbour' });
  // Deleting the workspace before signing in gives the archive something to restore near the end
  // of this test.
  await ask(ada, 'DELETE', `workspaces/${workspace.id}`, {});
  await signIn(page, ada);
  await openProfile(page);
  await expectAccessible(page);

  await page.getByLabel('Initials').fill('ABCDE');
  await expect(page.getByText('Use at most 4 characters.')).toBeVisible();
  // The unclosed tag must survive as plain text: the API has to return exactly this string below.
  await page.getByLabel('Full name').fill('Ada <b>Lovelace');
  await page.keyboard.press('Enter');
  // Five letters exceed the limit of four, so they must not remain in the field after Enter.
  await expect(page.getByLabel('Initials')).not.toHaveValue('ABCDE');
  await click(page, 'Start of the week');
  await click(page, 'Saturday');
  await expect.poll(me).toMatchObject({ fullname: 'Ada <b>Lovelace', settings: { startOfTheWeek: 'saturday' } });

  const second = `second.${ada.id}@example.com`;
  await page.getByPlaceholder('Add an e-mail address').fill(second);
  await page.keyboard.press('Enter');
  await confirmPassword(page, 'wrong');
  // The pattern accepts a message of any wording but rejects an empty alert. The prompt stays
  // open, so the next call fills the same field again.
  await expect(page.getByRole('alert').last()).toHaveText(/\w/);
  await confirmPassword(page);
  await expect.poll(async () => (await me()).emails.length).toBe(2);
  await click(page, second);
  await click(page, 'Delete');
  await button(page, 'OK').click();
  await expect.poll(async () => (await me()).emails.length).toBe(1);
  await click(page, 'All my organizations');
  await expect(page.getByText(/· Owner/)).toBeVisible();

  await page.getByTitle('Change picture').first().click();
  // A screenshot of the page supplies real PNG bytes, so the test needs no image on disk.
  await page.getByLabel('Upload a picture').setInputFiles({ name: 'me.png', mimeType: 'image/png', buffer: await page.screenshot() });
  await expect(page.getByText('Remove the picture')).toBeVisible();
  await click(page, 'Offline storage');
  // Matches a whole text such as "0 B", "12.5 kB" or "3 MB".
  await expect(page.getByText(/^[\d.]+ [kM]?B$/)).toBeVisible();
  await click(page, 'Archive');
  await page.getByRole('tab', { name: 'Workspaces', exact: true }).click();
  await expect(button(page, 'Restore')).toBeVisible();
  await button(page, 'Restore').click();
  await expect(page.getByText('Workspace restored')).toBeVisible();

  await click(page, 'Sign out');
  await expect(page).toHaveURL(/\/login/);
});

test('a user sets up 2FA, changes the password and deletes the account', async ({ page, service }) => {
  const ada = await signUp(service);
  const { email } = await ask(ada, 'GET', 'users/me');
  // Signs in over the API, so these attempts leave the browser session alone. The result is
  // inspected for a token, which shows whether the sign-in succeeded.
  const logIn = (body: object) => request(service.url, 'POST', '/api/v1/auth/login', { emailOrUsername: email, ...body });
  await signIn(page, ada);
  await openProfile(page);
  await click(page, 'Sign-in and security');
  await page.getByText('Asks for a code from your phone').click();
  // The wait starts before the password is submitted; started afterwards, it could miss a fast
  // response.
  const setup = page.waitForResponse(/twofactor\/setup/);
  await confirmPassword(page);
  const { secret } = await (await setup).json();
  await expect(page.getByAltText('QR Code')).toBeVisible();
  await page.getByPlaceholder('Code').fill(new TOTP({ secret }).generate());
  await page.keyboard.press('Enter');
  const backupCode = await page.locator('.tavrin-profile-code').first().innerText();
  // The password alone yields no token, password plus backup code does, and the same code fails
  // the second time because it has been used up.
  expect((await logIn({ password })).body.token).toBeUndefined();
  expect((await logIn({ password, token: backupCode })).body.token).toBeDefined();
  expect((await logIn({ password, token: backupCode })).body.token).toBeUndefined();
  await button(page, 'Done').click();

  await click(page, 'Change password');
  await page.getByPlaceholder('Current password').fill(password);
  await page.getByPlaceholder('New password', { exact: true }).fill('analytical1843');
  await page.getByPlaceholder('Repeat the new password').fill('analytical');
  await page.keyboard.press('Enter');
  await expect(page.getByRole('alert').last()).toHaveText(/differ/);
  await page.getByPlaceholder('Repeat the new password').fill('analytical1843');
  // The repeated password now matches, so the wrong current password is the one error left and the
  // message can be tied to it.
  await page.getByPlaceholder('Current password').fill('wrong');
  await page.keyboard.press('Enter');
  await expect(page.getByText('Wrong password')).toBeVisible();
  await page.getByPlaceholder('Current password').fill(password);
  await page.keyboard.press('Enter');
  await expect(page.getByText('Your password is changed.')).toBeVisible();
  // the message of the first attempt is gone
  await expect(page.getByText('Wrong password')).toHaveCount(0);

  await button(page, 'Profile').click();
  await click(page, 'Delete my account');
  // The new password is needed here, which also proves that the change took effect.
  await page.getByRole('dialog', { name: 'Delete your account' }).getByPlaceholder('Password').fill('analytical1843');
  await button(page, 'Delete my account').click();
  await expect(page).toHaveURL(/account-deleted|register/);
});

test('a user registers an OAuth client, grants it access, and revokes the access again', async ({ page, service }) => {
  const redirectUri = `${service.url}/about-us`;
  await openAs(page, await signUp(service), '/developer');
  await click(page, 'Register a client');
  await page.getByLabel('Name', { exact: true }).fill('Tide <i>tables');
  await button(page, 'Create').click();
  await expect(page.getByRole('alert').last()).toHaveText('Required');
  await page.getByLabel('Redirect URI').fill(redirectUri);
  await button(page, 'Create').click();
  // The locator is evaluated on each use, so it can be defined before the fields exist.
  const registration = page.locator('input[readonly]');
  await button(page, 'OK').click();
  // With a single field, first and last would return the same value; waiting for both keeps the id
  // and the secret apart.
  await expect(registration).toHaveCount(2);
  const [client_id, client_secret] = [await registration.first().inputValue(), await registration.last().inputValue()];
  await button(page, 'Done').click();
  await click(page, 'Tide <i>tables');
  await expect(page.getByText('Reset the secret')).toBeVisible();

  // The state value must come back unchanged in the redirect, next to the code.
  await page.goto(`/api/v1/oauth/authorize?client_id=${client_id}&state=s1`);
  await expect(page.getByText('Continue only if you trust it.')).toBeVisible();
  // Escape must not close the request: the Authorize button is still clicked afterwards.
  await page.keyboard.press('Escape');
  await expectAccessible(page);
  await button(page, 'Authorize').click();
  await page.waitForURL(/about-us\?code=.*state=s1/);
  const code = new URL(page.url()).searchParams.get('code');
  const tokens = await request(service.url, 'POST', '/api/v1/oauth/token', {
    grant_type: 'authorization_code',
    code,
    client_id,
    client_secret,
  });
  // Uses the same access token before and after the disconnection, so a change from 200 to 401 can
  // be put down to the revocation.
  const callApi = async () =>
    (await request(service.url, 'GET', '/api/v1/users/me', undefined, { authorization: `Bearer ${tokens.body.access_token}` })).status;
  expect(await callApi()).toBe(200);

  await page.goto('/profile?tab=integrations');
  await click(page, 'Generate a new API key');
  const apiKey = page.locator('input[aria-label="API key"]');
  await expect(apiKey).toHaveValue(/^\w{8}-\w{32}$/);
  const former = await apiKey.inputValue();
  // Replacing an existing key asks first. Cancelling must keep the former key, and confirming must
  // produce a different one.
  await click(page, 'Generate a new API key');
  await page.getByRole('button', { name: 'Cancel' }).click();
  await expect(page.getByText('Change the API key?')).toHaveCount(0);
  await expect(apiKey).toHaveValue(former);
  await click(page, 'Generate a new API key');
  await page.getByRole('button', { name: 'Change', exact: true }).click();
  await expect(apiKey).not.toHaveValue(former);
  await click(page, 'Tide <i>tables');
  await click(page, 'Disconnect');
  await expect.poll(callApi).toBe(401);
});
