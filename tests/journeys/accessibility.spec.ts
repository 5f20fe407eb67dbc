/*
 * Walks through the main screens in the light and the dark theme and runs the accessibility check
 * on each state it reaches. Dialogs go through one helper that opens, checks and closes them, so
 * that the next step starts from the bare screen. Each test signs up its own user where it needs
 * one.
 */
import type { Page } from '@playwright/test';
import { expectAccessible } from '../fixtures/accessibility';
import { makeFilledList } from '../fixtures/filledList';
import { expect, test } from '../fixtures/journey';
import { details, field, openAs, signIn, titles } from '../fixtures/screens';
import { signUp } from '../fixtures/service';

/**
 * Leaves out inline windows and windows that are on their way out, so a dialog that is still
 * fading does not count as open.
 */
const floating = (page: Page) =>
  page.locator('.tavrin-ui-dialog-window:not(.tavrin-ui-dialog-window--inline, .tavrin-ui-dialog-window--leave) > .tavrin-ui-dialog');

async function checkDialog(page: Page, open: () => Promise<unknown>) {
  // No other floating dialog may be open at this point, because toBeVisible() fails if the locator
  // matches several elements.
  await open();
  await expect(floating(page)).toBeVisible();
  await expectAccessible(page);
  // One Escape may not be enough to close everything. Each attempt presses it again and waits up
  // to 1000 ms for the count to reach 0.
  await expect(async () => {
    await page.keyboard.press('Escape');
    await expect(floating(page)).toHaveCount(0, { timeout: 1000 });
  }).toPass();
}

for (const colorScheme of ['light', 'dark'] as const) {
  test.describe(`in the ${colorScheme} theme`, () => {
    test.use({ colorScheme });

    test('the sign-in screens have no serious axe violation', async ({ page }) => {
      for (const path of ['/register', '/login']) {
        await page.goto(path);
        // The button is checked in its hover colors; force skips Playwright's wait for the element
        // to be actionable.
        await page.locator('button[type=submit]').first().hover({ force: true });
        await expectAccessible(page);
      }
    });

    test('the home screen and its dialogs have no serious axe violation', async ({ page, service }) => {
      const ada = await signUp(service);
      await makeFilledList(ada, 1);
      await signIn(page, ada);
      await expect(page.locator('.tavrin-list-badge').first()).toBeVisible();
      await expectAccessible(page);
      await checkDialog(page, () => page.getByRole('button', { name: 'New workspace' }).last().click());
      await checkDialog(page, () => page.getByRole('button', { name: 'New list' }).last().click());
      await checkDialog(page, () => page.keyboard.press('Control+k'));
    });

    test('the widget gallery has no serious axe violation', async ({ page, service }) => {
      await openAs(page, await signUp(service), '/debug/tavrin-ui-list');
      await expect(page.getByText('Rows: roles and tones')).toBeVisible();
      await expectAccessible(page);
    });

    test('a list, its entry details and their editors have no serious axe violation', async ({ page, service }) => {
      const ada = await signUp(service);
      const list = await makeFilledList(ada, 4);
      await openAs(page, ada, list.path);
      await titles(page).first().hover();
      await expectAccessible(page);
      await checkDialog(page, () => page.locator('tavrin-list-filter-toggle').getByRole('button').click());

      await titles(page).first().click();
      await expect(field(page, 'Notes')).toContainText('Ask the lender');
      await expectAccessible(page);
      await checkDialog(page, () => field(page, 'Due').locator('.tavrin-ui-list__row').first().click());
      await checkDialog(page, () => details(page).getByText('Add a field').click());
      await field(page, 'Notes').locator('.tavrin-control').click();
      // The check must wait for the focus, or it could run before the editor has replaced the
      // displayed text.
      await expect(field(page, 'Notes').getByRole('textbox')).toBeFocused();
      await expectAccessible(page);
    });
  });
}
