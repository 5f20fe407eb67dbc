import { expect, test } from '../fixtures/journey';
import { signUp } from '../fixtures/service';

test('a visitor is redirected to the sign-up, and a sign-in link opens the home screen without leaving its token in the URL', async ({
  page,
  service,
}) => {
  await page.goto('/');
  await expect(page).toHaveURL(/\/register$/);
  await expect(page.locator('#tavrin-loading-screen')).toHaveCount(0);

  const { token, request } = await signUp(service);
  await page.goto(`/login?token=${token}`);
  await expect(page.locator('body')).toHaveClass(/tavrin-is-on-homescreen/);
  await expect(page.locator('body')).toHaveClass(/tavrin-is-user/);
  expect(new URL(page.url()).pathname).toBe('/');
  await page.goBack();
  expect(page.url()).not.toContain(token);

  // a returning user is still signed in, even on an unknown URL
  await page.goto('/no/such/page');
  await expect(page.locator('body')).toHaveClass(/tavrin-is-on-homescreen/);
  await expect(page).toHaveURL(/\/$/);

  await request('POST', '/api/v1/auth/logout', {});
  await page.reload();
  await page.getByRole('button', { name: 'Sign in again' }).click();
  await expect(page.locator('body')).toHaveClass(/tavrin-login/);
  await expect(page.locator('body')).toHaveClass(/tavrin-is-guest/);
});

test('a token that the server refuses leads to the sign-in screen, without further attempts', async ({ page }) => {
  await page.goto('/login?token=forgotten-long-ago');
  await expect(page.locator('body')).toHaveClass(/tavrin-login/);
  await expect(page.locator('body')).toHaveClass(/tavrin-is-guest/);
  await expect(page.locator('#tavrin-loading-screen')).toHaveCount(0);

  const requests: string[] = [];
  page.on('request', (sent) => requests.push(sent.url()));
  await page.waitForTimeout(1000);
  expect(requests.filter((url) => url.includes('/auth/'))).toEqual([]);
});
