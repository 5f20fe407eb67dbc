/*
 * Covers the ways into an account: signing up, confirming an address, signing in with and without
 * a second factor, accepting an invitation and replacing a password. Links sent by e-mail are read
 * through the service or opened from the `/mails` page, and then followed in a browser tab. Tabs
 * from `context.newPage()` share cookies and storage with the first one, whereas
 * `browser.newPage()` starts with none and so stands for another device. Several tests finish by
 * asking the API, which shows that the server has stored what the page displays.
 */
import type { Page } from '@playwright/test';
import { TOTP } from 'otpauth';
import { topDialog } from '../fixtures/dialogs';
import { expect, test } from '../fixtures/journey';
import { makeList } from '../fixtures/lists';
import { confirmOnPage, openAs, phone, signUpOnPage } from '../fixtures/screens';
import { ask, mailedLink, password, signUp } from '../fixtures/service';

/**
 * Looks only inside the dialog named "Sign in", since fields with the same labels can be on the
 * page twice during the change of forms. It returns right after pressing Enter, without waiting
 * for an outcome, so that it serves for wrong passwords too; the caller checks what follows.
 */
const signIn = async (page: Page, name: string, password: string) => {
  // the form for signing up may still be leaving
  const form = page.getByRole('dialog', { name: 'Sign in' });
  await form.getByLabel('E-mail or user name').fill(name);
  await form.getByLabel('Password', { exact: true }).fill(password);
  await page.keyboard.press('Enter');
};

test('the tab in which a user has signed up notices that the link was opened in another one', async ({ page, context }) => {
  const address = await signUpOnPage(page);
  const other = await context.newPage();
  await confirmOnPage(other, address);
  await expect(other.getByLabel('List name')).toBeVisible();
  await page.getByRole('button', { name: 'Continue as Mara Lind' }).click();
  await expect(page.getByLabel('List name')).toBeVisible();
});

test('a new user signs up, opens the link in the e-mail and sees the setup, and mistakes are shown at their fields', async ({
  page,
  context,
  service,
}) => {
  const taken = await signUp(service);
  const { body: known } = await taken.request('GET', '/api/v1/auth/currentuser');
  // The time in the address keeps it from colliding with an account left by an earlier run.
  const address = `mara.${Date.now()}@example.org`;
  await page.goto('/');

  const name = page.getByLabel('Full name');
  const email = page.getByLabel('E-mail', { exact: true });
  // Hides the imported `password` within this test: here the name is the field, not a string.
  const password = page.getByLabel('Password', { exact: true });
  const submit = page.getByRole('button', { name: 'Sign up' });
  await expect(submit).toBeDisabled();
  await page.getByLabel('I accept the terms').press(' ');
  await name.fill('Mara Lind');
  await email.fill(known.emails[0].email);
  // Seven characters and no digit, so it breaks both parts of the rule. The value filled in later
  // has 13 characters and four digits.
  await password.fill('harbour');
  await submit.click();
  await expect(page.getByText('Use 8 characters or more, with at least one number.')).toBeVisible();
  // Checks that the message is tied to the field for screen readers, not merely visible near it.
  await expect(password).toHaveAccessibleDescription('Use 8 characters or more, with at least one number.');
  await password.fill('Harbour-2026x');
  // The message has to disappear on typing, before the form is submitted again.
  await expect(page.getByText('Use 8 characters or more')).toHaveCount(0);
  await submit.click();
  // Only the e-mail says whether the account already exists.
  await expect(page.getByRole('dialog', { name: 'Check your mail' })).toContainText(known.emails[0].email);
  // For a known address the page shows the same dialog as for a new one, but the mailed link leads
  // to the sign-in.
  expect((await mailedLink(service, known.emails[0].email)).pathname).toBe('/login');

  await page.goto('/register');
  await page.getByLabel('I accept the terms').press(' ');
  await name.fill('Mara Lind');
  await password.fill('Harbour-2026x');
  await email.fill(address);
  await password.press('Enter');
  await expect(page.getByRole('dialog', { name: 'Check your mail' })).toContainText(address);
  await page.keyboard.press('Escape');
  await page.getByRole('dialog').getByText('Sign in', { exact: true }).click();
  await expect(page).toHaveURL(/\/login/);

  await signIn(page, address, 'wrong-1');
  await expect(page.getByText('Wrong password. Please try again.')).toBeVisible();
  // the next attempt needs no click
  await expect(page.getByLabel('Password', { exact: true })).toBeFocused();

  const mails = await context.newPage();
  await mails.goto('/mails');
  // More than one link may match the pattern, and `click` accepts a single element, hence
  // `first()`.
  await mails
    .getByRole('link', { name: /email|verify/i })
    .first()
    .click();
  await expect(mails.getByRole('dialog', { name: 'Name your first list' })).toBeVisible();

  // this tab offers the account that has signed in in the other tab
  await page.getByRole('button', { name: 'Continue as Mara Lind' }).click();
  await expect(page.getByRole('dialog', { name: 'Name your first list' })).toBeVisible();
});

test('signing in opens the requested page and closes the sign-in dialog', async ({ page, service }) => {
  const user = await signUp(service);
  const { body } = await user.request('GET', '/api/v1/auth/currentuser');
  await page.goto('/login');
  await signIn(page, body.emails[0].email, 'engine1843');
  await expect(page.locator('body')).toHaveClass(/tavrin-is-on-homescreen/);
  // A count of 0 means that the dialog has left the document; a hidden one would still be counted.
  await expect(page.locator('.tavrin-login-dialog')).toHaveCount(0);
});

test('confirms an address on another device with the password, before the setup, and signs out no other device', async ({
  page,
  browser,
  service,
}) => {
  const email = `cleo.${Date.now()}@example.org`;
  // Leaves the address unconfirmed and the first run ahead, so that the setup dialog can appear
  // after the sign-in.
  const cleo = await signUp(service, 'Cleo', { email, isConfirmed: false, skipsFirstRun: false });
  const link = (await mailedLink(service, email)).href;
  await page.goto(link);
  const request = page.getByText('Sign in to confirm your e-mail address');
  await expect(request).toBeVisible();
  await expect(page.getByLabel('E-mail or user name')).toHaveValue(email);
  // The link already fills in the address, so the user has only the password to type.
  await expect(page.getByLabel('Password', { exact: true })).toBeFocused();
  await signIn(page, email, password);
  await expect(page.getByRole('dialog', { name: 'Name your first list' })).toBeVisible();
  await expect(request).toHaveCount(0);
  // Sent as the user that `signUp` returned rather than through the page, so it also shows that
  // this earlier session still works. `toMatchObject` compares array lengths, so there must be
  // exactly one address.
  expect((await ask(cleo, 'GET', 'users/me')).emails).toMatchObject([{ email, isVerified: true }]);

  // A page made from `browser` gets a context of its own, without the session of the first page.
  // Opening the used link there must report the address as verified instead of asking for the
  // password to confirm it.
  const other = await browser.newPage();
  await other.goto(link);
  await expect(other.getByText('Your e-mail address is verified')).toBeVisible();
  await expect(other.getByLabel('E-mail or user name')).toHaveValue(email);
  // The page came from `browser`, not from the test's `context`, so the test closes it itself.
  await other.close();
});

test.describe('on a phone', () => {
  test.use(phone);

  test('the request to confirm an address does not cover the buttons of the dialog for the 2FA code', async ({ page, service }) => {
    const email = `cleo.${Date.now()}@example.org`;
    const cleo = await signUp(service, 'Cleo', { email, isConfirmed: false });
    const totp = new TOTP({ secret: (await ask(cleo, 'GET', 'users/me/twofactor/setup')).secret });
    // Turning on the second factor takes a current code made from the secret as well as the
    // password. The answer contains the backup codes, one of which is used below; unlike a
    // generated code, it doesn't run out with the clock.
    const { backupCodes } = await ask(cleo, 'PUT', 'users/me/twofactor/setup', { token: totp.generate(), password });
    await page.goto((await mailedLink(service, email)).href);
    await expect(page.getByText('Sign in to confirm your e-mail address')).toBeVisible();
    await page.getByLabel('Password', { exact: true }).fill(password);
    await page.keyboard.press('Enter');
    await topDialog(page).getByLabel('Code').fill(backupCodes[0]);
    // This tap is the real check: Playwright waits until the button itself would receive it, so a
    // message lying over the button makes the test fail.
    await topDialog(page).getByRole('button', { name: 'Continue' }).tap();
    await expect(page.locator('body')).toHaveClass(/tavrin-is-on-homescreen/);
  });
});

// Makes two tests, whose titles end in "signed out" and "signed in".
for (const isSignedIn of [false, true]) {
  test(`a user who has not confirmed the address yet accepts an invitation, signed ${isSignedIn ? 'in' : 'out'}`, async ({
    page,
    service,
  }) => {
    const nora = await signUp(service, 'Nora');
    const email = `cleo.${Date.now()}@example.org`;
    const cleo = await signUp(service, 'Cleo', { email, isConfirmed: false });
    const list = await makeList(nora, { name: 'Shared plan' });
    await ask(nora, 'POST', `lists/${list.id}/invites`, { email, name: 'Cleo' });
    // This address is also sent a link for confirming it, so the path `/register` is given to ask
    // for the invitation.
    const link = (await mailedLink(service, email, '/register')).href;
    if (isSignedIn) await openAs(page, cleo, link);
    else {
      await page.goto(link);
      await page.getByText('Somebody has signed up with this address already').getByRole('link', { name: 'sign in' }).click();
      await expect(page.getByLabel('E-mail or user name')).toHaveValue(email);
      // the form for signing up is still closing
      await expect(page.getByLabel('Password', { exact: true })).toHaveCount(1);
      await signIn(page, email, password);
    }
    await expect(page.getByText('Shared plan').first()).toBeVisible();
    // Reading the list as Cleo proves that the invitation gave access on the server, beyond the
    // name showing up on the page.
    expect(await ask(cleo, 'GET', `lists/${list.id}`)).toMatchObject({ name: 'Shared plan' });
  });
}

test('replaces a forgotten password through a link in an e-mail', async ({ page, context, service }) => {
  const user = await signUp(service);
  const { body } = await user.request('GET', '/api/v1/auth/currentuser');
  const address = body.emails[0].email;
  await page.goto('/login');
  await page.getByLabel('E-mail or user name').fill(address);
  await page.getByRole('button', { name: 'Forgot your password?' }).click();
  const email = page.getByLabel('E-mail', { exact: true });
  await expect(email).toHaveValue(address);
  await expect(email).toBeFocused();
  await page.keyboard.press('Enter');
  await expect(page.getByText('the link is on its way')).toBeVisible();
  await page.getByRole('button', { name: 'Done' }).click();
  await expect(page.getByLabel('E-mail or user name')).toHaveCount(1);

  const mails = await context.newPage();
  await mails.goto('/mails');
  // Takes the address of the link instead of clicking it, because the same link is opened a second
  // time after the password has changed.
  const link = (await mails
    .getByRole('link', { name: /passwordreset/ })
    .first()
    .getAttribute('href'))!;
  await mails.goto(link);
  await mails.getByRole('textbox', { name: 'New password' }).fill('short');
  await mails.keyboard.press('Enter');
  await expect(mails.getByRole('alert')).toContainText('Use 8 characters or more');
  await mails.getByRole('textbox', { name: 'New password' }).fill('Harbour-2027y');
  // Differs from the first field in the last letter only, `z` against `y`, and meets the length
  // rule, so the mismatch is the one mistake left.
  await mails.getByLabel('Once more').fill('Harbour-2027z');
  await mails.getByRole('button', { name: 'Save' }).click();
  await expect(mails.getByText('The two passwords differ')).toBeVisible();
  await mails.getByLabel('Once more').fill('Harbour-2027y');
  await mails.getByRole('button', { name: 'Save' }).click();
  await expect(mails.getByText('Password saved')).toBeVisible();
  await expect(mails.getByRole('button', { name: 'Cancel' })).toHaveCount(0);
  await mails.getByRole('button', { name: 'Done' }).click();
  // The `$` makes sure that nothing from the reset link, such as a query, is left at the end of
  // the URL.
  await expect(mails).toHaveURL(/\/register$/);

  // The link works once: after a saved password it must be refused.
  await mails.goto(link);
  await expect(mails.getByText('This link is not valid')).toBeVisible();

  // The first tab still shows the sign-in form from before the reset, so the new password is tried
  // there without reloading.
  await signIn(page, address, 'Harbour-2027y');
  await expect(page.locator('body')).toHaveClass(/tavrin-is-on-homescreen/);
});
