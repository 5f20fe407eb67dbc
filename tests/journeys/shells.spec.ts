/*
 * Drives the app inside two native hosts, a desktop bridge and a phone shell, both replaced by
 * fakes that an init script puts into the page before the app loads. Tests reach the fakes through
 * `window`: they read the recorded calls to see what the app asked of its host, and fire listeners
 * to play the host's side. Users, lists and fields are made through the API first, so that the
 * page is used only for the behaviour under test. On the phone, sign-in is finished by handing the
 * app a URL with the user's token rather than by typing a password.
 */
import type { Page } from '@playwright/test';
import type { PhoneShell } from '../../src/shell/contracts/phoneShell';
import { expectAccessible } from '../fixtures/accessibility';
import { ask, password, signUp } from '../fixtures/api';
import { topDialog } from '../fixtures/dialogs';
import { expect, test } from '../fixtures/journey';
import { makeField, makeList } from '../fixtures/lists';
import { details, field, phone, titles } from '../fixtures/screens';
import { type FakeShell, installDesktopBridge, installPhoneShell } from '../fixtures/shells';

/**
 * `Window` declares none of these properties, so each use casts through `unknown`. `Required`
 * covers only `handleOpenUrl`; other members of the phone shell may still be optional, which is
 * why the file chooser test asserts them with `!`.
 */
type ShellWindow = {
  fakeShell: FakeShell;
  chooseMenuEntry(labels: string[]): boolean;
  tavrinPhone: PhoneShell & Required<Pick<PhoneShell, 'handleOpenUrl'>>;
};

/**
 * Returns the pending poll, so the caller has to add a matcher and await it. The value is the
 * argument list of the latest call: `[]` means called without arguments, while `undefined` means
 * not called yet and keeps the poll running.
 */
const lastCall = (page: Page, name: string) =>
  expect.poll(() => page.evaluate((key) => (window as unknown as ShellWindow).fakeShell.calls[key]?.at(-1), name));

/**
 * Fires a shell event as soon as the app listens for it. Without a listener the result is
 * `undefined` and nothing has been called, so polling again is harmless. With one listener the
 * result is 1 and the poll ends, so the event arrives once. Two listeners would give 2, and the
 * event would be sent again until the timeout.
 */
const send = (page: Page, event: string, value?: unknown) =>
  expect
    .poll(() =>
      page.evaluate(
        ([name, payload]) => (window as unknown as ShellWindow).fakeShell.listeners[name]?.map((call) => call(payload)).length,
        [event, value] as const,
      ),
    )
    .toBe(1);

test('the desktop shell opens the sign-in from the landing page, and lists through its menu', async ({ page, service }) => {
  const user = await signUp(service);
  await ask(user, 'POST', 'users/me/app-instances', { appType: 'fendra' });
  await makeList(user, { name: 'Errands', titles: ['Buy milk'] });
  const { emails } = await ask(user, 'GET', 'users/me');
  // A menu path needs a workspace that contains a list, so those whose `lists` has length 0 are
  // dropped and the first of the rest is taken.
  const [workspace] = (await ask(user, 'GET', 'users/me/workspacesWithLists')).filter(({ lists }: { lists: [] }) => lists.length);
  // Polls because the menu may not hold the entry yet. The labels lead down the menu level by
  // level, such as File, then Sign out.
  const choose = (...labels: string[]) =>
    expect.poll(() => page.evaluate((path) => (window as unknown as ShellWindow).chooseMenuEntry(path), labels)).toBe(true);
  // Has to come before `goto`: init scripts run ahead of the page's own scripts, so the app finds
  // the bridge when it starts.
  await page.addInitScript(installDesktopBridge, undefined);

  await page.goto('/desktop-app-landing-page');
  await expect(page.getByRole('heading', { name: 'Welcome to the desktop app' })).toBeVisible();
  await expectAccessible(page);
  await page.getByRole('link', { name: 'What the desktop app can do' }).click();
  await expect(page.getByRole('heading', { level: 2 })).toHaveCount(6);
  await expectAccessible(page);
  await choose('Help', 'Documentation');
  await lastCall(page, 'openUrl').toEqual([`${service.url}/documentation`]);

  await page.locator('.tavrin-desktop-page').getByRole('link', { name: 'Sign in' }).click();
  await page.getByLabel('E-mail or user name').fill(emails[0].email);
  await page.getByLabel('Password', { exact: true }).fill(password);
  await page.keyboard.press('Enter');
  await choose('Lists', workspace.name, 'Errands');
  await expect(titles(page)).toHaveText(['Buy milk']);
  await lastCall(page, 'setBadgeCount').toEqual([0]);
  // The single argument is the array of menu items. Other items may stand beside the workspace,
  // and in any order.
  await lastCall(page, 'setDockMenu').toEqual([expect.arrayContaining([expect.objectContaining({ label: workspace.name })])]);
  await choose('File', 'Sign out');
  await expect(page.getByLabel('E-mail or user name')).toBeVisible();
});

test.describe('on a phone', () => {
  test.use(phone);

  test('in the phone shell, a URL completes the sign-in, a push notification opens its list, and a quick action the search', async ({
    page,
    service,
  }) => {
    const user = await signUp(service);
    await ask(user, 'POST', 'users/me/app-instances', { appType: 'fendra' });
    const list = await makeList(user, { titles: ['Buy milk'] });
    await page.addInitScript(installPhoneShell, undefined);

    await page.goto('/');
    await page.getByRole('link', { name: 'Sign in' }).tap();
    await expect(page.getByLabel('E-mail or user name')).toBeVisible();
    await lastCall(page, 'hideSplash').toEqual([]);
    await lastCall(page, 'fetchUpdate').toEqual([]);

    await page.evaluate(
      (token) => (window as unknown as ShellWindow).tavrinPhone.handleOpenUrl(`fendra:///login?token=${token}`),
      user.token,
    );
    await lastCall(page, 'closeTab').toEqual([]);
    await lastCall(page, 'setCookie').toEqual([expect.objectContaining({ name: 'access_token', secure: true })]);
    await expect(page.getByText('Errands').first()).toBeVisible();

    // Starts waiting before the event is sent and is awaited only afterwards; a wait begun later
    // could miss a quick request.
    const registered = page.context().waitForEvent('request', (request) => request.url().endsWith('/users/me/devices'));
    await send(page, 'registration', { registrationId: 'device-1' });
    expect((await registered).postDataJSON()).toEqual({ deviceToken: 'device-1', operatingSystem: 'iOS' });

    await send(page, 'push', { additionalData: { foreground: false, tavrinNotification: { listShortId: list.shortId } } });
    await expect(titles(page)).toHaveText(['Buy milk']);

    await send(page, 'quickAction', { type: 'GLOBAL_SEARCH' });
    await expect(topDialog(page).getByPlaceholder(/Search/)).toBeVisible();
  });

  test("the phone's pickers add files to an entry and to a comment, and the settings say if pushes are disabled", async ({
    page,
    service,
  }) => {
    const user = await signUp(service);
    const list = await makeList(user, { titles: ['Buy milk'] });
    await makeField(user, list, 'Papers', 'Files');
    await page.addInitScript(installPhoneShell, undefined);
    await page.goto('/');
    await expect(page.getByRole('link', { name: 'Sign in' })).toBeVisible();
    await page.evaluate(
      (token) => (window as unknown as ShellWindow).tavrinPhone.handleOpenUrl(`fendra:///login?token=${token}`),
      user.token,
    );
    // Changes the fakes in the running page, after the init script has installed them. A full page
    // load would run that script again, so the test moves on by taps alone from here.
    await page.evaluate(() => {
      const { push, fileChooser } = (window as unknown as ShellWindow).tavrinPhone;
      push!.hasPermission = async () => ({ isEnabled: false });
      const { choose } = fileChooser!;
      // simulate a user who closes the file chooser the first time
      fileChooser!.choose = async () => {
        // Puts the original back before returning, so the first call yields `null` and the second
        // one reaches the fake's own chooser.
        fileChooser!.choose = choose;
        return null;
      };
    });

    await page.getByText('Errands').first().tap();
    await titles(page).tap();
    for (const _ of ['closed', 'chosen']) {
      await details(page).getByTitle('Attach').tap();
      await page.getByText('Choose a file', { exact: true }).tap();
      // The menu has to go after a cancelled choice as well as after a real one. Waiting for it
      // also keeps the second pass from tapping an entry of the old menu.
      await expect(page.getByText('Choose a file', { exact: true })).toHaveCount(0);
    }
    await expect(details(page).getByText('Tide table.pdf')).toBeVisible();
    await details(page).getByTitle('Send').tap();
    await expect(details(page).locator('.tavrin-activity-comment', { hasText: 'Tide table.pdf' })).toBeVisible();
    for (const [source, name] of [
      ['Take a photo', 'photo.jpg'],
      ['Record a video', 'tide.mp4'],
    ]) {
      await field(page, 'Papers').getByText('Add files').tap();
      // the previous menu may still be closing
      await topDialog(page).getByText(source, { exact: true }).tap();
      await expect(field(page, 'Papers')).toContainText(name);
    }
    await field(page, 'Papers').getByText('photo.jpg').tap();
    const closePreview = topDialog(page).locator('.tavrin-file-preview-dialog__actions').getByTitle('Close');
    // A ratio of 1 demands that the whole button is on the screen; one that is partly cut off
    // fails.
    await expect(closePreview).toBeInViewport({ ratio: 1 });
    await closePreview.tap();

    await details(page).getByTitle('Close').tap();
    await page.getByRole('button', { name: 'Home' }).tap();
    // the home screen and a copy of it are both on the page during the transition
    const notifications = page.locator('.tavrin-navigation-bar__notifications');
    // Waits until one match is left, because `tap` rejects a locator that matches two elements.
    await expect(notifications).toHaveCount(1);
    await notifications.tap();
    await page.getByText('Notification settings').tap();
    await expect(page.getByText("Notifications are off in the phone's settings")).toBeVisible();
  });

  test('uploads a photo with a new entry in the phone shell', async ({ page, service }) => {
    const user = await signUp(service);
    const list = await makeList(user);
    await page.addInitScript(installPhoneShell, undefined);
    await page.goto('/');
    await page.getByRole('link', { name: 'Sign in' }).tap();
    await expect(page.getByLabel('E-mail or user name')).toBeVisible();
    await page.evaluate(
      (token) => (window as unknown as ShellWindow).tavrinPhone.handleOpenUrl(`fendra:///login?token=${token}`),
      user.token,
    );
    await expect(page.getByText('Errands').first()).toBeVisible();

    await page.getByRole('button', { name: /^Add/ }).last().tap();
    await page.getByText('Add an entry').tap();
    const dialog = page.locator('.tavrin-global-add-entry-dialog');
    await dialog.getByRole('textbox').fill('Receipt');
    // Two taps in a row must still leave one photo, both in the dialog and, after creating the
    // entry, on the server.
    for (const _time of ['first', 'second']) await dialog.getByRole('button', { name: 'Take a photo' }).tap();
    await expect(dialog.getByText('photo.jpg')).toHaveCount(1);
    await page.getByRole('button', { name: 'Create', exact: true }).tap();
    // Collects the values of all keys that end in `_files` from the first entry. An entry with one
    // such key holding `[a]` gives `[a]`, since `flatMap` unpacks the array and other keys add
    // nothing. Before the entry exists the result is empty, so the poll below simply tries again.
    const files = async () => {
      const [entry] = await ask(user, 'POST', `lists/${list.id}/entries/filter`, { filter: null });
      return Object.entries(entry ?? {}).flatMap(([key, value]) => (key.endsWith('_files') ? value : []));
    };
    await expect.poll(files).toHaveLength(1);
  });
});
