/*
 * Drives two connections with outside services through the browser: a calendar whose events fill a
 * list, and a team chat that shows the app inside a frame. Both journeys create a user and a list
 * through the service first and then work with the visible buttons, so later steps rely on the
 * state that earlier ones left behind. The chat journey also reads the webhooks of the list from
 * the service, to check what saving has stored there.
 */
import type { FrameLocator, Page } from '@playwright/test';
import { expectAccessible } from '../fixtures/accessibility';
import { clickAndWait, front } from '../fixtures/dialogs';
import { expect, test } from '../fixtures/journey';
import { makeField, makeList } from '../fixtures/lists';
import { answerConsent } from '../fixtures/outsideServices';
import { openAs, titles } from '../fixtures/screens';
import { ask, password, signUp } from '../fixtures/service';

/**
 * Takes the last visible match within what `front` returns. A string also matches a part of a
 * longer name, so callers pass an anchored pattern such as /^Next$/ where the whole name has to
 * match.
 */
const button = (page: Page | FrameLocator, name: string | RegExp) =>
  front(page).getByRole('button', { name }).filter({ visible: true }).last();

test('enables the calendar sync, imports the events, and disables it', async ({ page, service }) => {
  const mara = await signUp(service, 'Mara');
  const list = await makeList(mara);
  await makeField(mara, list, 'When', 'Date');
  await makeField(mara, list, 'Notes', 'Textfield');
  await openAs(page, mara, list.path);
  await button(page, 'List settings').click();
  await button(page, /^Add-ons/).click();
  const addon = page.locator('.tavrin-addons .tavrin-ui-list__row', { hasText: 'Calendar sync' });
  await addon.getByRole('button', { name: 'Add' }).click();
  // The consent is refused first. The error must leave the Next button usable, because the second
  // attempt starts from it again.
  await answerConsent(page, button(page, /^Next$/), 'Refuse');
  await expect(page.getByText('An error occurred while authorizing calendars.')).toBeVisible();
  await expectAccessible(page);
  await answerConsent(page, button(page, /^Next$/));
  await expect(page.getByText('Signed in as Sample account')).toBeVisible();
  // the authorization remains valid
  await button(page, 'Back').click();
  await expect(page.getByText('Signed in as Sample account')).toHaveCount(0);
  // A plain click is enough this time. If going back had dropped the authorization, the choice of
  // a calendar below would not appear.
  await button(page, /^Next$/).click();

  await button(page, /^Calendar\s*Create/).click();
  await expect(button(page, /^Office/)).toBeDisabled();
  await button(page, 'Personal').click();
  await button(page, /^Events/).click();
  await button(page, 'From a date').click();
  await clickAndWait(button(page, /^Start date/), 1);
  await expectAccessible(page);
  // Escape closes what the start date has opened, and the journey goes on without picking a day.
  await page.keyboard.press('Escape');
  await button(page, /^Next$/).click();
  await button(page, /^Description/).click();
  await expect(button(page, /^Title$/)).toBeDisabled();
  await button(page, /^Notes$/).click();
  await expectAccessible(page);
  await button(page, /^Connect$/).click();
  // The list was made without titles, so both entries come from the calendar. Passing an array
  // checks their number and order too.
  await expect(titles(page)).toHaveText(['Dentist', 'Island weekend']);
  await expect(page.getByTitle('Connected with a calendar')).toHaveCount(1);

  await page.locator('.tavrin-addons').getByRole('button', { name: 'Calendar sync' }).click();
  await expect(page.getByText('Title, When, Notes')).toBeVisible();
  await expectAccessible(page);
  await button(page, 'Switch off').click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'Remove' }).click();
  await expect(page.getByTitle('Connected with a calendar')).toHaveCount(0);
  // The locator is resolved again on use, so it finds the row in its new state.
  await expect(addon.getByRole('button', { name: 'Add' })).toBeVisible();
  // Removing the sync keeps the imported entries.
  await expect(titles(page)).toHaveCount(2);
});

test('in the team chat, a user signs in, sets up a tab and a connector, and signs out of the bot', async ({ page, service }) => {
  test.slow();
  // The random part keeps the address unique between runs. It is chosen here because the sign-in
  // popup needs it later.
  const email = `mara.${crypto.randomUUID()}@example.com`;
  const mara = await signUp(service, 'Mara', { email });
  const list = await makeList(mara, { titles: ['Milk'] });
  // The frame is looked up again on each use, so one locator serves the setup, the tab, the
  // connector and the sign-out.
  const frame = page.frameLocator('iframe');
  const status = page.getByRole('status');
  async function save() {
    await button(page, 'Save').click();
    await expect(status).toHaveText('Saved.');
  }

  await page.goto('/stand-ins/teams');
  await button(page, 'Set up the tab').click();
  await expect(button(frame, 'Sign in')).toBeVisible();
  await expectAccessible(page);
  // The wait has to start before the click, or the popup could open before anything listens for
  // it.
  const [popup] = await Promise.all([page.waitForEvent('popup'), button(frame, 'Sign in').click()]);
  await popup.getByLabel(/E-mail/).fill(email);
  await popup.getByLabel('Password', { exact: true }).fill(password);
  await Promise.all([popup.waitForEvent('close'), button(popup, /^Sign in$/).click()]);

  // Signing in is not enough to save. The status changes only once a list is chosen.
  await expect(status).toHaveText('Not ready to save.');
  await button(frame, 'Create a list').click();
  await expect(frame.getByLabel('Name', { exact: true })).toHaveValue('Harbour crew');
  await button(frame, 'Cancel').click();
  await button(frame, 'Choose a list').click();
  await frame.getByText('Errands').last().click();
  await expect(status).toHaveText('Ready to save.');
  await expectAccessible(page);
  await save();
  await button(page, 'Open the tab').click();
  await expect(frame.locator('.tavrin-badge-heading')).toHaveText(['Milk']);
  await expectAccessible(page);
  await button(page, 'Set up the tab').click();
  await expect(button(frame, /^List\s*Errands/)).toBeVisible();

  const webhooks = () => ask(mara, 'GET', `webhooks/list/${list.id}`);
  await button(page, 'Set up the connector').click();
  await button(frame, 'Choose a list').click();
  await frame.getByText('Errands').last().click();
  await save();
  const [first] = await webhooks();
  await button(page, 'Set up the connector').click();
  await button(frame, /^Event/).click();
  await button(frame, 'New comment').click();
  await expectAccessible(page);
  await save();
  // The second save must replace the first webhook instead of adding one: `others` stays empty
  // while the trigger type differs.
  const [second, ...others] = await webhooks();
  expect([second.provider, second.triggerType === first.triggerType, others]).toEqual(['msteams', false, []]);
  await expect(page.locator('pre')).toContainText('Changes in Errands');

  await button(page, 'Sign out of the bot').click();
  await expect(frame.getByText('Signed in as Mara')).toBeVisible();
  await expectAccessible(page);
  await button(frame, 'Sign out').click();
  await expect(status).toHaveText('The bot is signed out.');
  await expect(frame.getByText('You are signed out.')).toBeVisible();
  // Signing out of the bot reaches the tab as well, which asks for a sign-in again.
  await button(page, 'Open the tab').click();
  await expect(button(frame, 'Sign in')).toBeVisible();
});
