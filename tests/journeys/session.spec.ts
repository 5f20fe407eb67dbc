import type { Page } from '@playwright/test';
import { expect, test } from '../fixtures/journey';
import { clientRuns } from '../fixtures/screens';
import { signUp } from '../fixtures/service';

/** Calls a method of one of the client's AngularJS services, as the screens do. */
const ask = async <Result>(page: Page, name: string, member: string, ...values: unknown[]): Promise<Result> => {
  await clientRuns(page);
  return page.evaluate(
    async ([service, call, parameters]) => {
      const injector = (window as any).angular.element(document.documentElement).injector();
      return injector.get(service)[call](...parameters);
    },
    [name, member, values] as const,
  );
};

test('the page shows the English texts', async ({ page }) => {
  await page.goto('/');
  await ask(page, 'TavrinLanguageService', 'isReady');
  expect(await ask(page, '$translate', 'instant', 'BUTTONS.CANCEL')).toBe('Cancel');
  await expect(page.locator('html')).toHaveAttribute('translate', 'no');
});

test('signing in and out in one tab affects every tab, and survives a reload', async ({ page, context, service }) => {
  const { token } = await signUp(service);
  const second = await context.newPage();
  for (const tab of [page, second]) {
    await tab.goto('/');
    expect(await ask(tab, 'AuthenticationService', 'checkAuthenticated')).toBe(false);
  }
  expect(await ask(page, 'AuthenticationService', 'loginWithToken', token)).toMatchObject({ fullname: 'Ada' });
  await expect.poll(() => ask(second, 'AuthenticationService', 'isAuthenticated')).toBe(true);
  await second.reload();
  expect(await ask(second, 'AuthenticationService', 'checkAuthenticated')).toBe(true);

  await ask(page, 'AuthenticationService', 'logout');
  await expect.poll(() => ask(second, 'AuthenticationService', 'isAuthenticated')).toBe(false);
});
