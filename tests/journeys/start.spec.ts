import { expect, test } from '../fixtures/journey';

test('the root URL shows the client', async ({ page }) => {
  await page.goto('/');
  await expect(page.locator('body')).toHaveClass(/tavrin-body/);
  await expect(page).toHaveTitle(/Tavrin/);
});
