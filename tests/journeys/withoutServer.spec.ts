/*
 * Checks that the service worker alone can bring back the register page once the server it came
 * from is closed.
 */
import { expect, test } from '../fixtures/journey';
import { startBuiltService } from '../fixtures/service';

test('a reload still shows the app while the server is down', { tag: '@offline' }, async ({ page }) => {
  const service = await startBuiltService();
  await page.goto(service.url);
  await expect(page).toHaveURL(/\/register$/);
  await page.evaluate(async () => {
    await navigator.serviceWorker.ready;
  });
  // The first load may have happened before the worker was in control; this reload goes through
  // it.
  await page.reload();
  await expect(page.locator('body')).toHaveClass(/tavrin-register/);
  await service.close();

  await page.reload();
  await expect(page.locator('body')).toHaveClass(/tavrin-register/);
  await expect(page.locator('#tavrin-loading-screen')).toHaveCount(0);
});
