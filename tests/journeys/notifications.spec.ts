import type { BrowserContext, Locator, Page } from '@playwright/test';
import { expectAccessible } from '../fixtures/accessibility';
import { row, topDialog } from '../fixtures/dialogs';
import { expect, test } from '../fixtures/journey';
import { makeEntry, makeField, makeList, shareList } from '../fixtures/lists';
import { details, field, lostTexts, openAs, phone, signIn, titles } from '../fixtures/screens';
import { ask, signUp } from '../fixtures/service';

const toasts = (page: Page) => page.locator('.tavrin-ui-toast');
const bell = (page: Page) => page.locator('[data-onboarding-anchor-id="tavrin-navigation-sidebar:notifications"]');
const inHours = (hours: number) => new Date(Date.now() + hours * 3_600_000).toISOString();
/** Writes the title of the open desktop notification to the document's dataset. */
const fakeDesktop = (context: BrowserContext) =>
  context.addInitScript(() => {
    class FakeNotification {
      static permission = 'granted';
      constructor(title: string) {
        document.documentElement.dataset.desktop = title;
      }
      close() {
        document.documentElement.dataset.desktop = '';
      }
    }
    Object.assign(window, { Notification: FakeNotification });
  });

test('mentions arrive as badge, toast and e-mail, can be read in the popup, and respect the settings', async ({ page, service }) => {
  const [ada, bob] = [await signUp(service), await signUp(service, 'Bob')];
  const list = await makeList(bob);
  const entry = await makeEntry(bob, list, '<img src=x> Paint');
  await shareList(bob, list, ada);
  const { username, email } = await ask(ada, 'GET', 'users/me');
  const comment = (message: string) => ask(bob, 'POST', `users/me/lists/${list.id}/entries/${entry.id}/activities`, { message });
  const mailCount = async () =>
    (await (await page.request.get(`/mails?to=${encodeURIComponent(email)}`)).text()).split('<h2>Bob mentioned you').length - 1;
  await ask(ada, 'POST', `users/me/subscriptions/lists/${list.id}`, {});
  await openAs(page, ada, list.path);
  await expect(bell(page)).toHaveText('1');
  await expect(bell(page)).toHaveAccessibleName('Notifications 1');

  await comment(`@${username} which colour?`);
  await expect(toasts(page)).toContainText('Bob (<img src=x> Paint)');
  await comment('@all and when?');
  await expect(bell(page)).toHaveText('3');
  expect(await mailCount()).toBe(2);

  await bell(page).click();
  const rows = page.locator('.tavrin-notification-row');
  await expect(rows).toHaveText([/and when/, /which colour/, /shared the list/]);
  await expectAccessible(page);
  await rows.first().getByTitle('Mark as read').click();
  await expect(bell(page)).toHaveText('2');
  await rows.first().getByTitle('Mark as unread').click();
  await expect(bell(page)).toHaveText('3');
  await page.getByText('Mark all as read').click();
  await expect(page.locator('.tavrin-notification-row--new')).toHaveCount(0);
  await rows.first().getByTitle('Open').click();
  await expect(details(page)).toBeVisible();

  await page.goto(list.path);
  await bell(page).click();
  await page.getByText('Notification settings').click();
  await expect(page.getByText('Restore the defaults')).toBeVisible();
  await expectAccessible(page);
  await page.getByText('What you follow', { exact: true }).click();
  await expectAccessible(page);
  await topDialog(page).getByTitle('Stop following').click();
  await page.getByText('Stop following').click();
  await expect(page.getByText('You follow nothing yet')).toBeVisible();
  await page.keyboard.press('Escape');
  await page.getByText('Mentions', { exact: true }).click();
  await page.getByText('Email', { exact: true }).click();
  await expectAccessible(page);
  await page.keyboard.press('Escape');
  await expect.poll(async () => (await ask(ada, 'GET', 'users/me')).settings.notificationSettings?.mentions.email).toBe(false);
  await comment(`@${username} hello?`);
  await expect(bell(page)).toHaveText('1');
  expect(await mailCount()).toBe(2);
  await page.getByText('Restore the defaults').click();
  await expect.poll(async () => (await ask(ada, 'GET', 'users/me')).settings.notificationSettings.mentions.email).toBe(true);

  await ask(bob, 'DELETE', `lists/${list.id}/entries/${entry.id}`, {});
  await ask(bob, 'DELETE', `lists/${list.id}/deprecated-entries/${entry.id}`);
  await page.goto(list.path);
  await bell(page).click();
  await expect(page.getByText('Notification settings')).toBeVisible();
  await expect(rows.filter({ hasText: 'which colour' })).toHaveCount(0);
});

test('the text of a form that closes with a click on a toast can be copied', async ({ page, service }) => {
  const [ada, bob] = [await signUp(service), await signUp(service, 'Bob')];
  const [own, shared] = [await makeList(ada), await makeList(bob, { name: 'Boats' })];
  const entry = await makeEntry(bob, shared, 'Paint');
  await shareList(bob, shared, ada);
  await openAs(page, ada, own.path);
  await page.getByRole('button', { name: 'List settings' }).click();
  await row(page, 'Fields').click();
  await row(page, 'Add a field').click();
  await page.getByRole('dialog', { name: 'New field' }).getByLabel('Name').fill('Length at the waterline');

  const { username } = await ask(ada, 'GET', 'users/me');
  await ask(bob, 'POST', `users/me/lists/${shared.id}/entries/${entry.id}/activities`, { message: `@${username} which colour?` });
  await toasts(page).getByText('which colour?').click();
  await expect(details(page)).toBeVisible();
  await expect(lostTexts(page)).toContainText('Length at the waterline');
});

test('an assignment is announced in every tab, and reading it in one tab clears the others', async ({ page, context, service }) => {
  const [ada, bob] = [await signUp(service), await signUp(service, 'Bob')];
  const list = await makeList(bob);
  const helpers = await makeField(bob, list, 'Helpers', 'Persons');
  const entry = await makeEntry(bob, list, 'Paint');
  await shareList(bob, list, ada);
  const general = { email: true, toast: true, notification: true, desktopNotification: true };
  await ask(ada, 'PUT', 'users/me/settings', { notificationSettings: { general } });
  await fakeDesktop(context);
  await signIn(page, ada);
  const other = await context.newPage();
  await other.goto('/');
  for (const tab of [page, other]) await expect(bell(tab)).toHaveText('1');

  await ask(bob, 'PUT', `lists/${list.id}/entries/${entry.id}`, { [`${helpers.uuid}_persons`]: [ada.id] });
  const text = 'Bob added you to Helpers of Paint.';
  for (const tab of [page, other]) {
    await expect(bell(tab)).toHaveText('2');
    await expect(toasts(tab)).toHaveText(text);
  }
  await expect(other.locator('html')).toHaveAttribute('data-desktop', text);
  const { email } = await ask(ada, 'GET', 'users/me');
  expect(await (await page.request.get(`/mails?to=${encodeURIComponent(email)}`)).text()).toContain('Bob added you to Helpers of “Paint”.');

  await toasts(page).getByText(text).click();
  await expect(details(page)).toBeVisible();
  await expect(toasts(other)).toHaveCount(0);
  await expect(bell(other)).not.toHaveText('2');
  await expect(other.locator('html')).toHaveAttribute('data-desktop', '');
});

test('reminders appear on the desktop, although they are not in the list of notifications, unless their list is muted', async ({
  page,
  context,
  service,
}) => {
  const ada = await signUp(service);
  const [list, muted] = [await makeList(ada), await makeList(ada, { name: 'Muted' })];
  await ask(ada, 'PUT', 'users/me/settings', { notificationSettingsPerList: { [muted.id]: { muted_at: new Date().toISOString() } } });
  await fakeDesktop(context);
  await openAs(page, ada, list.path);
  await expect(bell(page)).toBeVisible();
  const desktop = page.locator('html');
  for (const [{ id: listId, ...place }, title] of [[list, 'Call the plumber'] as const, [muted, 'Sweep'] as const]) {
    const { id: entryId } = await makeEntry(ada, { id: listId, ...place }, title);
    await ask(ada, 'POST', 'users/me/reminders', {
      reminders: [{ uuid: crypto.randomUUID(), listId, entryId, alarmDate: inHours(0.001) }],
    });
    await expect(toasts(page).filter({ hasText: title })).toBeVisible();
    await expect(desktop).toHaveAttribute('data-desktop', /Call the plumber/);
  }
  await expect(bell(page)).toHaveText(/0/);
});

test('the pop-up and the desktop notification of a comment close when its entry is opened, even if the list of notifications lacks it', async ({
  page,
  context,
  service,
}) => {
  const [ada, bob] = [await signUp(service), await signUp(service, 'Bob')];
  const list = await makeList(bob);
  const entry = await makeEntry(bob, list, 'Paint');
  await shareList(bob, list, ada);
  await ask(ada, 'PUT', 'users/me/settings', {
    notificationSettings: { mentions: { toast: true, desktopNotification: true, notification: false } },
  });
  await fakeDesktop(context);
  await openAs(page, ada, list.path);
  await expect(titles(page)).toHaveText('Paint');
  const { username } = await ask(ada, 'GET', 'users/me');
  await ask(bob, 'POST', `users/me/lists/${list.id}/entries/${entry.id}/activities`, { message: `@${username} which colour?` });
  await expect(toasts(page)).toContainText('which colour?');
  const desktop = page.locator('html');
  await expect(desktop).toHaveAttribute('data-desktop', /Bob/);
  await titles(page).click();
  await expect(details(page)).toContainText('which colour?');
  await expect(toasts(page)).toHaveCount(0);
  await expect(desktop).toHaveAttribute('data-desktop', '');
});

test('shows at most five reminders at a time, which can be snoozed or marked as done', async ({ page, service }) => {
  const ada = await signUp(service);
  const list = await makeList(ada);
  await makeField(ada, list, 'Due', 'Date');
  const remind = async (title: string, alarmDate: string) => {
    const reminder = { uuid: crypto.randomUUID(), listId: list.id, entryId: (await makeEntry(ada, list, title)).id, alarmDate };
    await ask(ada, 'POST', 'users/me/reminders', { reminders: [reminder] });
    return () => ask(ada, 'GET', `reminder/${reminder.uuid}`);
  };
  await openAs(page, ada, list.path);
  await expect(bell(page)).toBeVisible();
  const call = await remind('Call the plumber', inHours(0.001));
  const toast = toasts(page).filter({ hasText: 'Call the plumber' });
  await toast.getByTitle('Remind me again in').click({ timeout: 15_000 });
  await page.getByText('1 hour').click();
  await expect(toast).toHaveCount(0);
  expect(await call()).toMatchObject({ isPostponement: true, checked_at: null });

  for (let index = 1; index <= 7; index++) await remind(`Chore ${index}`, inHours(0.001));
  await expect.poll(async () => (await ask(ada, 'GET', 'users/me/reminders?overdue=true')).reminders.length).toBe(7);
  await expect(toasts(page)).toHaveCount(6);
  await page.reload();
  const chores = toasts(page).filter({ hasText: 'Chore' });
  await expect(chores).toHaveCount(5);
  // the newest message is in sight, although there are more than fit
  await expect(toasts(page).last()).toBeInViewport({ ratio: 0.9 });
  await expectAccessible(page);
  await page.setViewportSize(phone.viewport);
  const showMore = (await page.locator('.tavrin-ui-toasts__expand').boundingBox())!;
  const isCovered = ({ x, y }: { x: number; y: number }) =>
    Boolean(document.elementFromPoint(x / 2, y + 10)?.closest('.tavrin-ui-toasts-container'));
  expect(await page.evaluate(isCovered, showMore)).toBe(false);
  await page.setViewportSize({ width: 1440, height: 900 });

  // the date picker lies above the toasts in the same corner
  await page.locator('#tavrin-main').getByText('Call the plumber').click();
  await field(page, 'Due').locator('.tavrin-control-date').click();
  await topDialog(page).getByText('Today', { exact: true }).click();
  await topDialog(page).getByRole('button', { name: 'Done' }).click();
  await expect(field(page, 'Due')).toContainText(/\d{4}/);
  // the end of the details can be scrolled clear of them
  await details(page).getByText('created this entry').hover();

  const more = toasts(page).filter({ hasText: 'more reminder' });
  await chores.first().getByTitle('Mark the reminder as done').click();
  await expect(chores).toHaveCount(4);
  await expect(more).toContainText('There are 2 more reminders.');
  await more.getByTitle('Show more').click();
  await expect(chores).toHaveCount(5);
  await expect(more).toContainText('There is one more reminder.');
  await more.getByTitle('Mark all reminders as done').click();
  await expect(toasts(page)).toHaveCount(0);
  expect((await ask(ada, 'GET', 'users/me/reminders?overdue=true')).reminders).toEqual([]);
});

test('sets reminders for a time, relative to a date, and as the default of a field', async ({ page, service }) => {
  const ada = await signUp(service);
  const list = await makeList(ada);
  const due = await makeField(ada, list, 'Due', 'Date');
  const entry = await makeEntry(ada, list, 'Paint', { [`${due.uuid}_date`]: inHours(100), [`${due.uuid}_hasTime`]: true });
  const stored = () => ask(ada, 'GET', 'users/me/reminders');
  const modal = page.locator('.tavrin-reminder-modal');
  await openAs(page, ada, `/i/${list.shortId}/${entry.shortId}`);

  await details(page).getByText('Add a reminder').click();
  await expectAccessible(page);
  await modal.getByRole('button', { name: 'Save' }).click();
  await details(page).getByTitle('Mark the reminder as done').click();
  await expect.poll(stored).toMatchObject([{ elementId: null, checked_at: expect.any(String) }]);
  await details(page).getByTitle('Remove the reminder').click();
  await expect.poll(stored).toEqual([]);
  await expect(modal).toHaveCount(0);

  await details(page).getByText('Due', { exact: true }).click();
  await page.getByText('Remind me of this date').click();
  await modal.getByLabel('Amount').fill('');
  await expect(modal.getByRole('button', { name: 'Save' })).toBeDisabled();
  await modal.getByLabel('Amount').fill('5');
  await expect(modal.getByRole('alert')).toHaveText('The reminder would be in the past.');
  await expect(modal.getByRole('button', { name: 'Save' })).toBeDisabled();
  await modal.getByLabel('Amount').fill('3');
  await modal.getByRole('button', { name: 'days' }).click();
  await page.getByText('hours', { exact: true }).click();
  await expectAccessible(page);
  await modal.getByRole('button', { name: 'Save' }).click();
  await expect.poll(stored).toMatchObject([{ elementId: due.id, offset: '3 hour' }]);

  await page.reload();
  await details(page).locator('.tavrin-control-date').getByText(/\d{4}/).first().click();
  await page.locator('.tavrin-date-edit').getByLabel('Amount').fill('5');
  await page.keyboard.press('Enter');
  await expect.poll(stored).toMatchObject([{ elementId: due.id, offset: '5 hour' }]);

  await page.reload();
  await details(page).getByText('Due', { exact: true }).click();
  await page.getByText('Set a default reminder').click();
  await page.getByRole('dialog', { name: 'New default reminder' }).getByRole('button', { name: 'Save' }).click();
  await expect.poll(() => ask(ada, 'GET', 'users/me/reminders/templates')).toMatchObject([{ elementId: due.id, offset: '1 day' }]);

  await page.reload();
  await details(page).getByText('Default reminder', { exact: true }).click();
  await page.getByLabel('Amount').fill('2');
  await expectAccessible(page);
  await page.getByRole('button', { name: 'Save' }).click();
  await details(page).getByText('2 days before the date').click();
  await topDialog(page).getByText('Delete the default reminder').click();
  for (const name of ['Delete the default reminder?', 'Also delete the existing reminders?']) {
    await page.getByRole('alertdialog', { name }).getByRole('button', { name: 'Delete' }).click();
  }
  await expect.poll(stored).toEqual([]);
  await expect(details(page).getByText('Default reminder')).toHaveCount(0);
});

test.describe('on a phone', () => {
  test.use(phone);

  test('a notification about a comment on a list shows the comment, also if the list is open', async ({ page, service }) => {
    const [ada, bob] = [await signUp(service), await signUp(service, 'Bob')];
    const list = await makeList(ada);
    await shareList(ada, list, bob);
    await ask(ada, 'POST', `users/me/subscriptions/lists/${list.id}`, {});
    const comment = (message: string) => ask(bob, 'POST', `users/me/lists/${list.id}/activities`, { message });
    await comment('Who has the key?');
    await signIn(page, ada);
    await page.getByRole('button', { name: 'Notifications' }).tap();
    await page.locator('.tavrin-notification-row', { hasText: 'Who has the key?' }).getByTitle('Open').tap();
    await expect(topDialog(page)).toContainText('Who has the key?');
    await topDialog(page).getByTitle('Close').tap();

    await comment('Found it');
    await page.getByTitle('Notifications').first().tap();
    await page.locator('.tavrin-notification-row', { hasText: 'Found it' }).getByTitle('Open').tap();
    await expect(topDialog(page).getByPlaceholder('Write a comment')).toBeVisible();
    await expect(topDialog(page)).toContainText('Found it');
  });

  test('a notification opens the entry at its comment, and reminders stay beside the keyboard while somebody types', async ({
    page,
    service,
  }) => {
    const [ada, bob] = [await signUp(service), await signUp(service, 'Bob')];
    const list = await makeList(ada);
    for (let number = 1; number <= 14; number += 1) await makeField(ada, list, `Note ${number}`, 'Textfield');
    await makeField(ada, list, 'Due', 'Date');
    const entry = await makeEntry(ada, list, 'Boiler');
    await shareList(ada, list, bob);
    await ask(ada, 'POST', `users/me/subscriptions/lists/${list.id}`, {});
    await ask(bob, 'POST', `users/me/lists/${list.id}/entries/${entry.id}/activities`, { message: 'It drips again' });
    // more than the details load at first
    for (let number = 1; number <= 51; number += 1) {
      await ask(ada, 'POST', `users/me/lists/${list.id}/entries/${entry.id}/activities`, { message: `Answer ${number}` });
    }
    await signIn(page, ada);
    await page.getByRole('button', { name: 'Notifications' }).tap();
    await page.locator('.tavrin-notification-row', { hasText: 'It drips again' }).getByTitle('Open').tap();
    await expect(details(page).getByText('Note 14')).toBeAttached();
    await expect(details(page).getByText('It drips again')).toBeInViewport();

    const reminder = { uuid: crypto.randomUUID(), listId: list.id, entryId: entry.id, alarmDate: inHours(1 / 1200) };
    await ask(ada, 'POST', 'users/me/reminders', { reminders: [reminder] });
    await page.goto(list.path);
    await expect(toasts(page)).toBeVisible();
    // menus come from below, and lie above the toasts there
    await titles(page).first().tap();
    await details(page).getByRole('button', { name: 'More', exact: true }).tap();
    await topDialog(page).getByText('Archive', { exact: true }).tap({ trial: true });
    await page.goto('/');
    await expect(toasts(page)).toBeVisible();
    await page.getByRole('button', { name: 'Add', exact: true }).tap();
    await topDialog(page).getByText('Add-ons').tap({ trial: true });
    // the last rows of a dialog can be scrolled clear of them
    await page.goto(list.path);
    await titles(page).first().tap();
    await field(page, 'Due').locator('.tavrin-control-date').tap();
    await expect(toasts(page)).toBeVisible();
    await topDialog(page).getByText('Remove the date').tap();

    await page.goto(list.path);
    await expect(toasts(page)).toBeVisible();
    await page.getByRole('button', { name: 'Search' }).first().tap();
    await page.getByRole('searchbox').or(page.getByRole('textbox')).or(page.getByRole('combobox')).last().tap();
    const bar = page.locator('.tavrin-mobile-accessory-bar');
    const top = async (target: Locator) => (await target.boundingBox())?.y;
    await expect(toasts(page)).toContainText('Boiler');
    await expect(toasts(page).getByRole('button')).toHaveCount(0);
    expect(await top(toasts(page))).toBe(await top(bar));
    await bar.getByRole('button').last().tap();
    await expect(toasts(page).getByRole('button')).toHaveCount(2);
  });
});
