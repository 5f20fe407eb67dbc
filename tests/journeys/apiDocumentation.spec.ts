/*
 * Walks through the API documentation as a reader would: by its menu, its search, the links in its
 * text and direct addresses. The title of the dialog and the highlighted menu row tell the tests
 * which page is open, and they wait for these before they go on. One helper follows the rows of a
 * page down to the last level and returns the same way, and the tests for the single menu entries
 * are built on it.
 */
import type { Page } from '@playwright/test';
import { expectAccessible } from '../fixtures/accessibility';
import { expect, test } from '../fixtures/journey';
import { phone } from '../fixtures/screens';

const title = (page: Page) => page.locator('.tavrin-ui-dialog__header__center');
const activeRow = (page: Page) => page.locator('.tavrin-ui-dialog-toggle--open');
/**
 * Takes the last match, since the same name can also occur on a page further back.
 */
const row = (page: Page, name: string) => page.getByRole('button', { name }).last();

test('the API documentation can be browsed, searched and opened at a section', async ({ page }) => {
  await page.goto('/docs/api');
  await expect(page).toHaveURL(/overview\/introduction$/);
  await expect(activeRow(page)).toHaveText('Welcome!');
  await page.keyboard.press('Escape');
  await expectAccessible(page);

  await page.getByRole('link', { name: 'Authentication and Authorization' }).click();
  await row(page, 'OAuth 2.0 Authorization Flow').click();
  await row(page, 'How to retrieve an access token for a user').click();
  await expect(title(page)).toHaveText('Retrieve an access token');
  await page.getByRole('button', { name: 'Back', exact: true }).click();
  await page.getByRole('link', { name: 'register your app' }).click();
  await expect(activeRow(page)).toHaveText('Tavrin Developer Portal');

  await page.getByPlaceholder('Search API...').fill('watermark');
  await expect(page.locator('.tavrin-api-documentation-menu a')).toHaveCount(1);
  await page.getByRole('link', { name: 'Get list activities from watermark' }).click();
  // the page that opens takes the focus
  await expect(row(page, 'POST Request')).toBeVisible();
  // The empty search brings back the other links of the menu, one of which is clicked further
  // down.
  await page.getByPlaceholder('Search API...').fill('');
  await row(page, 'POST Request').click();
  await expect(page.getByText('Data Structure (object)')).toBeVisible();
  await expectAccessible(page);
  await row(page, 'updated_at (DateString)').click();
  await expect(title(page)).toHaveText('DateString');
  // A type opened from a row is only a page on top, so the address remains that of the section.
  await expect(page).toHaveURL(/activities-sync$/);
  await page.getByRole('link', { name: 'Search list activities' }).click();
  await row(page, 'listAllId').click();
  await expect(title(page)).toHaveText('Parameter: listAllId');
  await expectAccessible(page);
  await page.goto('/docs/api/authentication/overview');
  await expect(title(page)).toHaveText('Overview');
  await expectAccessible(page);

  await page.goto('/docs/api/type/webhook');
  await expect(title(page)).toHaveText('Webhook');
  // When the page is opened by its address, the menu has to scroll to the highlighted row by
  // itself.
  await expect(activeRow(page)).toBeInViewport();
  // the first page opens instead of one that does not exist
  await page.goto('/docs/api/type/constructor');
  await expect(activeRow(page)).toHaveText('Welcome!');
  await expect(page).toHaveURL(/overview\/introduction$/);
});

/** Opens each linked page, and goes back. */
async function openSubpages(page: Page) {
  // Every page is checked before its rows are opened. A page without such rows ends the recursion,
  // as the loop then has nothing to do.
  await expectAccessible(page);
  const rows = page.locator('.tavrin-ui-list__row[role="button"]:visible');
  const former = await title(page).innerText();
  // The names are read once before the loop, because the rows on the screen change as soon as a
  // page opens.
  for (const name of await rows.locator('.tavrin-ui-list__row__title').allInnerTexts()) {
    await test.step(name, async () => {
      await row(page, name).click();
      // The changed title is the sign that the new page is there. Without this wait the next call
      // could read the rows of the former page. It also means that a page must not have the same
      // title as the one it was opened from.
      await expect(title(page)).not.toHaveText(former);
      await openSubpages(page);
      await page.getByRole('button', { name: 'Back', exact: true }).click();
      await expect(title(page)).toHaveText(former);
    });
  }
}

// Each group becomes a test of its own, so a failure names the part of the menu it comes from.
for (const names of [
  ['Tavrin Structure'],
  ['Examples'],
  ['Authentication and Authorization', 'Naming Conventions', 'Errors', 'Quotas', 'Rate Limits'],
]) {
  test(`the pages below ${names.join(', ')} open`, async ({ page }) => {
    // Triples the time limit, as every page below is opened and checked for accessibility.
    test.slow();
    await page.goto('/docs/api');
    for (const name of names) {
      await page.getByRole('link', { name, exact: true }).click();
      await expect(activeRow(page)).toHaveText(name);
      await openSubpages(page);
    }
  });
}

test.describe('on a phone', () => {
  test.use(phone);
  test('the API documentation opens its pages on top of the menu', async ({ page }) => {
    await page.goto('/docs/api');
    // The second round shows that going back leaves a menu in which the same link works again. The
    // word is passed to the checks so that a failure tells the round.
    for (const time of ['first', 'second']) {
      await page.getByRole('link', { name: 'Register OAuth client' }).tap();
      await expect(row(page, 'Response 200'), time).toBeVisible();
      await page.getByRole('button', { name: 'Back', exact: true }).tap();
      await expect(page.getByPlaceholder('Search API...'), time).toBeVisible();
    }
  });
});
