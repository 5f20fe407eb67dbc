/*
 * Covers what surrounds the lists: the navigation, the background and theme, and the home screen
 * on a phone. Each test creates its own user with two workspaces over the API and then signs in to
 * the browser with the token of that user. Changes made by dragging are checked against the order
 * that the server returns, not only against the page.
 */
import type { Locator, Page } from '@playwright/test';
import { expect, test } from '../fixtures/journey';
import { signUp, type TestService } from '../fixtures/service';

const resourceTags = [{ appType: 'fendra', tag: 'workspace', isOwner: true }];

/** Creates a user with two workspaces. */
async function signUpWithLists(service: TestService) {
  const user = await signUp(service);
  const lists: Record<string, any> = {};
  for (const [name, names] of Object.entries({ House: ['Garden', 'Repairs', 'Shopping'], Museum: ['Posters'] })) {
    const { body: workspace } = await user.request('POST', '/api/v1/workspaces', { name, resourceTags });
    // Creates the lists one at a time, so that their order is fixed: the drag test starts from
    // Garden, Repairs, Shopping.
    for (const list of names) {
      const { body } = await user.request('POST', `/api/v1/workspaces/${workspace.id}/lists`, { name: list, resourceTags });
      // Keyed by the name alone, so list names must differ across both workspaces.
      lists[list] = body;
    }
  }
  // Takes the name of a list and returns the names of all lists in its workspace, in the order of
  // the server. The workspace is the one in which the list was created: after Repairs has moved,
  // asking for 'Repairs' would still read House.
  const listsOf = async (list: string) => {
    const { body } = await user.request('GET', `/api/v1/workspaces/${lists[list].workspaceId}/lists`);
    return body.map(({ name }: { name: string }) => name);
  };
  return { ...user, lists, listsOf };
}

async function signIn(page: Page, token: string) {
  await page.goto(`/login?token=${token}`);
  // Waits until the app has started, so that callers can navigate or click right away.
  await expect(page.locator('body')).toHaveClass(/tavrin-is-on-homescreen/);
}

/**
 * Drops a row just before the target. Both boxes are measured before the mouse moves, so the rows
 * have to be visible and at rest by then.
 */
async function drag(page: Page, row: Locator, target: Locator) {
  const from = (await row.boundingBox())!;
  const to = (await target.boundingBox())!;
  await page.mouse.move(from.x + 60, from.y + from.height / 2);
  await page.mouse.down();
  // Moves a few pixels first, with the button held, so that the drag begins at the row and not
  // halfway to the target.
  await page.mouse.move(from.x + 60, from.y + from.height / 2 - 8, { steps: 3 });
  // Ends 4 pixels below the upper edge of the target, which places the row before it: Shopping
  // dropped on Garden gives Shopping, Garden, Repairs.
  await page.mouse.move(to.x + 60, to.y + 4, { steps: 10 });
  await page.mouse.up();
}

test('the navigation opens lists, stays docked, and saves the new order after a drag', async ({ page, service }) => {
  const { token, listsOf } = await signUpWithLists(service);
  await signIn(page, token);
  const navigation = page.locator('.tavrin-navigation');
  const row = (name: string) => navigation.locator('.tavrin-navigation__lists .tavrin-ui-list__row', { hasText: name });

  await page.locator('.tavrin-navigation-sidebar__button').first().click();
  await page.locator('.tavrin-navigation-dialog').getByTitle('Dock').click();
  await expect(page.locator('[dock-mode="outerLeft"] .tavrin-navigation')).toBeVisible();
  await row('Repairs').click();
  await expect(page.locator('.tavrin-navigation-bar__title')).toHaveText('Repairs');
  await expect(row('Repairs')).toHaveClass(/tavrin-navigation__selected-list/);

  // the positions of docked dialogs are saved after a short delay
  await expect.poll(() => page.evaluate(() => localStorage.getItem('tavrinDockSettings'))).toContain('outerLeft');
  await page.reload();
  await expect(row('Repairs')).toHaveClass(/tavrin-navigation__selected-list/);
  // The docked navigation must be restored once, not opened a second time.
  await expect(navigation).toHaveCount(1);

  await drag(page, row('Shopping'), row('Garden'));
  await expect.poll(() => listsOf('Garden')).toEqual(['Shopping', 'Garden', 'Repairs']);

  // moving a list to another workspace needs a confirmation
  await drag(page, row('Repairs'), row('Posters'));
  const question = page.locator('.tavrin-ui-dialog-window--alert');
  // After cancelling, Repairs must still be in the first workspace; the same drag is then repeated
  // and confirmed.
  await question.getByText('Cancel').click();
  await expect(question).toHaveCount(0);
  await expect(navigation.locator('.tavrin-navigation__lists').first()).toContainText('Repairs');
  await drag(page, row('Repairs'), row('Posters'));
  await question.getByText('Move', { exact: true }).click();
  // Asks by way of Posters, since that list was created in the workspace that receives Repairs.
  await expect.poll(() => listsOf('Posters')).toEqual(['Repairs', 'Posters']);
  await expect(navigation.locator('.tavrin-navigation__lists').last()).toContainText('Repairs');

  await navigation.getByRole('searchbox').fill('gar');
  await expect(navigation.locator('.tavrin-navigation__lists .tavrin-ui-list__row__title')).toHaveText(['Garden']);
});

test('a list shows its own background and other pages that of the user, in the dark theme if the system uses it', async ({
  page,
  service,
}) => {
  const { token, lists, request } = await signUpWithLists(service);
  const { body: backgrounds } = await request('GET', '/api/v1/backgrounds');
  const matrix = backgrounds.find(({ theme }: { theme: string }) => theme === 'matrix');
  // Sets the background of a single list, so the theme has to change on entering and leaving it.
  await request('PUT', `/api/v1/lists/${lists.Posters.id}/background`, { backgroundId: matrix.id });

  // Set before signing in, so the app already finds the dark scheme when it loads.
  await page.emulateMedia({ colorScheme: 'dark' });
  await signIn(page, token);
  const body = page.locator('body');
  await expect(body).toHaveClass(/tavrin-dark-theme/);
  await page.goto(`/c/${lists.Posters.shortId}`);
  await expect(body).toHaveClass(/tavrin-matrix-theme/);
  await expect(page.locator('.tavrin-background')).toHaveCSS('background-image', /url/);
  await page.locator('.tavrin-navigation-sidebar').getByTitle('Home').click();
  // The theme of the list must not stick once the user is back on the home screen.
  await expect(body).toHaveClass(/tavrin-dark-theme/);
});

test.describe('on a phone', () => {
  // Applies to the tests in this group only. Playwright allows tap() only with hasTouch.
  test.use({
    viewport: { width: 390, height: 844 },
    isMobile: true,
    hasTouch: true,
    userAgent: 'Mozilla/5.0 (Linux; Android 14; Pixel 8) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/126.0 Mobile Safari/537.36',
  });

  test('the home screen contains the navigation', async ({ page, service }) => {
    const { token } = await signUpWithLists(service);
    await signIn(page, token);
    const row = page.locator('.tavrin-mobile-home .tavrin-navigation .tavrin-ui-list__row', { hasText: 'Garden' }).first();
    await row.tap();
    // during the transition, the page contains copies of both screens
    const bar = page.locator('.tavrin-app:not(.tavrin-mobile-transition-container--clone) .tavrin-navigation-bar');
    await expect(bar.getByRole('heading')).toHaveText('Garden');
    await bar.getByTitle('Home').tap();
    // The locator is evaluated anew here, so it finds the row of the home screen shown after the
    // return.
    await expect(row).toBeVisible();
  });
});
