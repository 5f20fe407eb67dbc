import type { Page } from '@playwright/test';
import { expectAccessible } from '../fixtures/accessibility';
import { expect, test } from '../fixtures/journey';
import { signIn } from '../fixtures/screens';
import { ask, makeOperator, signUp } from '../fixtures/service';

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).last();
const open = (page: Page, name: string) => page.getByRole('navigation', { name: 'Admin' }).getByRole('link', { name, exact: true }).click();

test('an operator reads the figures and manages organizations, backgrounds and users', async ({ page, service }) => {
  const [olaf, ada] = [await signUp(service, 'Olaf'), await signUp(service, 'Ada')];
  await makeOperator(olaf);
  await ask(ada, 'POST', 'workspaces', { name: 'Harbour' });
  const { email } = await ask(ada, 'GET', 'users/me');
  await signIn(page, olaf);

  await page.goto('/admin/summary');
  await expect(page.locator('.tavrin-admin-summary__count')).toHaveText(/^\s*\d+\s*$/);
  await open(page, 'Statistics');
  await expect(page.getByRole('cell', { name: 'example.com' })).toBeVisible();
  await button(page, 'Check').click();
  const [download] = await Promise.all([page.waitForEvent('download'), button(page, 'Export').click()]);
  expect(download.suggestedFilename()).toMatch(/^users_with_at_least_300_activities_/);
  await expectAccessible(page);
  await open(page, 'Active Users');
  await expect(page.getByRole('definition')).toHaveText(/[1-9]/);
  await open(page, 'Retention');
  await expect(page.getByTitle(/^[1-9]\d* users registered on/)).toBeVisible();
  await button(page, 'Matrix').click();
  await page.getByText('Registration', { exact: true }).click();
  await expect(page.locator('canvas[width]')).toBeVisible();
  await open(page, 'Automations');
  await button(page, 'Per day').click();
  await page.getByText('Week', { exact: true }).click();
  await expect(page).toHaveURL(/durationUnit=week/);
  await open(page, 'Registrations');
  await expect(page.getByRole('cell', { name: email })).toBeVisible();

  await open(page, 'Cold Storage');
  await page.getByPlaceholder('Organization id or email').fill(email);
  await page.keyboard.press('Enter');
  await button(page, 'Freeze').click();
  await expect(page.getByText('is frozen')).toBeVisible();

  await open(page, 'Organizations');
  await page.getByPlaceholder('Email...').fill(email);
  await page.keyboard.press('Enter');
  await page.getByRole('link', { name: email }).click();
  await page.getByText('Show as organization', { exact: true }).click();
  await button(page, 'Upgrade').click();
  await page.getByText('1 Members').click();
  await page.getByText('Transfer users to this organization').click();
  await page.getByPlaceholder('Email...').fill((await ask(olaf, 'GET', 'users/me')).email);
  await page.keyboard.press('Enter');
  await button(page, 'Transfer user to this organization').click();
  await button(page, 'Transfer').click();
  await expect(page.getByText('2 Members')).toBeVisible();

  await open(page, 'Backgrounds');
  const tiles = page.getByTitle(/^Background \d+$/);
  await expect(tiles.first()).toBeVisible();
  const count = await tiles.count();
  await page.getByTitle('New background').nth(1).click();
  await expect(button(page, 'Create')).toBeDisabled();
  await page
    .getByLabel('Upload')
    .first()
    .setInputFiles({ name: 'shot.png', mimeType: 'image/png', buffer: await page.screenshot() });
  await expectAccessible(page);
  await button(page, 'Create').click();
  await expect(tiles).toHaveCount(count + 1);

  await open(page, 'OAuth');
  await expect(button(page, 'New client')).toBeVisible();
  await open(page, 'Users');
  await page.getByPlaceholder('Enter an email address or userId').fill(String(ada.id));
  await page.keyboard.press('Enter');
  await button(page, 'Delete User').click();
  await button(page, 'Delete').click();
  await expect(page.getByText('User has been deleted successfully.')).toBeVisible();
  expect((await ada.request('GET', '/api/v1/users/me')).status).toBe(401);
});

test('others do not get the console, but the developer pages', async ({ page, service }) => {
  await signIn(page, await signUp(service));
  await page.goto('/admin/retention');
  await expect(page.getByText('Access denied')).toBeVisible();

  await page.goto('/debug');
  await page.getByRole('link', { name: 'Connection' }).click();
  await button(page, 'Send request').click();
  await expect(page.getByText('Success! 1')).toBeVisible();
  await page.goBack();
  await page.getByRole('link', { name: 'Icons' }).click();
  await page.getByRole('searchbox').fill(' ARCHIVE ');
  await expect(button(page, 'archive')).toBeVisible();
  await page.goBack();
  await page.getByRole('link', { name: 'TavrinUiList' }).click();
  await button(page, '🍐 Pear').click();
  await page.goBack();
  await page.getByRole('link', { name: 'TavrinUiDialog' }).click();
  await button(page, 'Modal').click();
  await expect(page.getByText(/^Time: \d+/)).toBeVisible();
  await page.goto('/debug/routes');
  await page.getByText('Paths').click();
  await expect(page.getByText('organization-acquisition', { exact: true })).toBeVisible();
});
