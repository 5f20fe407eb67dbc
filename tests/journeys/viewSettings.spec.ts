/*
 * Browser journeys through the settings of a list view: the dialog and its name, slider and
 * picture options, a refused save, the deletion of a view, and the figure in the footer. The tests
 * prepare a fresh user and list through the service, then act in the page and wait on its
 * locators. Where a change must reach others or outlast the page, they look at a second browser
 * page, ask the service, or reload.
 */
import { randomUUID } from 'node:crypto';
import type { Page } from '@playwright/test';
import { expectAccessible } from '../fixtures/accessibility';
import { expect, test } from '../fixtures/journey';
import { makeEntry, makeField, makeList, shareList } from '../fixtures/lists';
import { openAs } from '../fixtures/screens';
import { ask, disturb, signUp, type TestService } from '../fixtures/service';

/**
 * Later assertions count on these numbers: the card of Frames is recognised by 120, and the footer
 * must first show 120 + 30 = 150.
 */
async function signUpWithBudget(service: TestService) {
  const ada = await signUp(service);
  const list = await makeList(ada);
  const budget = await makeField(ada, list, 'Budget', 'Number');
  await makeEntry(ada, list, 'Frames', { [`${budget.uuid}_number`]: 120 });
  await makeEntry(ada, list, 'Posters', { [`${budget.uuid}_number`]: 30 });
  return { ada, list, budget };
}

const card = (page: Page) => page.locator('.tavrin-badge', { hasText: 'Frames' });
const settings = (page: Page) => page.locator('.tavrin-view-settings-dialog');
const openSettings = (page: Page) => page.getByTitle('View options').click();

/**
 * A click two pixels from the left edge sets the slider to its low end. Waiting until 120 has left
 * the card lets the callers go on only after the change has taken effect.
 */
async function showTitlesOnly(page: Page) {
  await settings(page)
    .getByRole('slider', { name: /^Fields shown on/ })
    .click({ position: { x: 2, y: 10 } });
  await expect(card(page)).not.toContainText('120');
}

test('view settings change the cards, also for a second user, and Escape reverts them', async ({ page, browser, service }) => {
  const { ada, list } = await signUpWithBudget(service);
  const bob = await signUp(service, 'Bob');
  await shareList(ada, list, bob);
  await openAs(page, ada, list.path);
  await expect(card(page)).toContainText('120');
  const other = await browser.newPage();
  await openAs(other, bob, service.url + list.path);
  await expect(card(other)).toContainText('120');

  await openSettings(page);
  await expect(settings(page).getByRole('button', { name: 'Delete' })).toBeDisabled();
  await expectAccessible(page);
  await settings(page).getByRole('textbox').fill('Never saved');
  await showTitlesOnly(page);
  // Name and slider are both changed but not confirmed, so Escape has two things to undo: the
  // figure returns, and the typed name is found nowhere.
  await page.keyboard.press('Escape');
  await expect(card(page)).toContainText('120');
  await expect(page.getByText('Never saved')).toHaveCount(0);

  await openSettings(page);
  await showTitlesOnly(page);
  await settings(page).getByRole('button', { name: 'Picture' }).click();
  await page.getByRole('button', { name: /^Left/ }).click();
  await expect(settings(page).getByRole('button', { name: 'Picture' })).toContainText('Left');
  await settings(page).getByRole('textbox').fill('Short <b>cards</b>');
  await page.keyboard.press('Enter');
  // Bob's page is not reloaded, so the new name has to reach it by itself. The tags in it are
  // matched as literal characters.
  await expect(other.getByTitle('Short <b>cards</b>')).toBeVisible();
  await expect(card(other)).not.toContainText('120');
  await expect(card(other)).toHaveClass(/tavrin-badge-image-left/);
  await other.close();
});

test('a click on the tab of the open view opens its settings, and the next click closes them', async ({ page, service }) => {
  const { ada, list } = await signUpWithBudget(service);
  await openAs(page, ada, list.path);
  const tab = page.locator('.tavrin-list-view-tabs__group .tavrin-ui-tab');
  await expect(card(page)).toContainText('120');
  const readView = async () => (await ask(ada, 'GET', `users/me/lists/${list.id}/views`))[0];
  const before = await readView();
  await tab.click();
  await expect(settings(page)).toHaveCount(1);
  await expect(settings(page).getByRole('slider')).toBeVisible();
  await settings(page).getByRole('textbox').fill('Cards');
  await tab.click();
  await expect(settings(page)).toHaveCount(0);
  // The click on the tab has closed the dialog, but the request may still be under way, so the
  // service is polled until it returns the new name. Only then are the settings compared.
  await expect.poll(readView).toMatchObject({ name: 'Cards' });
  // saves only what the user has changed
  expect((await readView()).settings).toEqual(before.settings);
});

test('the name of a view can be copied if the server refuses it', async ({ page, service }) => {
  const { ada, list } = await signUpWithBudget(service);
  await openAs(page, ada, list.path);
  await openSettings(page);
  await disturb(service, [{ request: `PUT /api/v1/lists/${list.id}/views`, kind: 'refuse', error: 'MISSING_PERMISSIONS' }]);
  await settings(page).getByRole('textbox').fill('Wall');
  await page.keyboard.press('Enter');
  const offer = page.locator('.tavrin-ui-toast', { hasText: 'Wall' });
  await expect(offer.getByRole('button', { name: 'Copy' })).toBeVisible();
  await disturb(service, []);
});

test('a view whose filter was deleted still opens, and can be deleted itself', async ({ page, service }) => {
  const { ada, list } = await signUpWithBudget(service);
  await openAs(page, ada, list.path);
  await expect(card(page)).toBeVisible();
  const [{ type }] = await ask(ada, 'GET', `users/me/lists/${list.id}/views`);
  // No filter is made here, so the id refers to none, and the dialog shows it as a deleted filter.
  // The type is copied from the existing view, so that the card locator works in this view too.
  const view = await ask(ada, 'POST', `users/me/lists/${list.id}/views`, {
    uuid: randomUUID(),
    type,
    name: 'Spare',
    settings: { filterId: 99999 },
  });
  await page.goto(`${list.path}?v=${view.shortId}`);
  await expect(card(page)).toBeVisible();

  await openSettings(page);
  await settings(page).getByRole('button', { name: 'Deleted filter' }).click();
  await page.getByRole('button', { name: 'None', exact: true }).click();
  await expect(settings(page)).not.toContainText('Deleted filter');

  await settings(page).getByRole('button', { name: 'Delete' }).click();
  await page.locator('.tavrin-button-danger').click();
  await expect(page.getByTitle('Spare')).toHaveCount(0);
  // The address held the id of the deleted view. It has to lose it, and the card must show again
  // in a remaining view.
  await expect(page).not.toHaveURL(new RegExp(view.shortId));
  await expect(card(page)).toBeVisible();
});

test('the footer of the list shows the sum of a number field, stays up to date and keeps the chosen aggregation', async ({
  page,
  service,
}) => {
  const { ada, list, budget } = await signUpWithBudget(service);
  await openAs(page, ada, list.path);
  const figure = page.locator('.tavrin-aggregation');
  const toggle = page.locator('.tavrin-aggregation-toggle');
  await expect(figure).toHaveText(/150/);
  await makeEntry(ada, list, 'Nails', { [`${budget.uuid}_number`]: 6 });
  await expect(figure).toHaveText(/156/);

  await toggle.click();
  await page.getByRole('button', { name: 'Off', exact: true }).click();
  await expect(figure).toHaveCount(0);
  await toggle.click();
  await page.getByRole('button', { name: 'Average' }).click();
  // There are three entries now: (120 + 30 + 6) / 3 = 52. The reload afterwards shows that the
  // chosen aggregation is stored and not just kept in the page.
  await expect(figure).toHaveText(/52/);
  await page.reload();
  await expect(figure).toHaveText(/52/);
});
