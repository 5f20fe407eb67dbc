import { cpSync, rmSync } from 'node:fs';
import type { Page } from '@playwright/test';
import { build } from 'vite';
import { test as base, expect } from '../fixtures/journey';
import { clientRuns } from '../fixtures/screens';
import { signUp, startBuiltService, type TestService } from '../fixtures/service';

const built = '.cache/editions/pemmo';

/** The client of another edition, built like the delivered one. */
const test = base.extend<object, { service: TestService }>({
  service: [
    // biome-ignore lint/correctness/noEmptyPattern: the test runner reads the names of what a fixture needs from here
    async ({}, use) => {
      process.env.VITE_APP_TYPE = 'pemmo';
      await build({ logLevel: 'error', build: { outDir: `${built}/client`, emptyOutDir: true } });
      delete process.env.VITE_APP_TYPE;
      cpSync('dist/service', `${built}/service`, { recursive: true });
      const service = await startBuiltService({ built });
      await use(service);
      await service.close();
      rmSync(built, { recursive: true, force: true });
    },
    { scope: 'worker', timeout: 120_000 },
  ],
});

const ask = async <Answer>(page: Page, key: string, context: object = {}): Promise<Answer> => {
  await clientRuns(page);
  return page.evaluate(
    ([name, values]) => {
      const injector = (window as any).angular.element(document.documentElement).injector();
      return injector.get('appConfig').getInContext(name, values);
    },
    [key, context] as const,
  );
};

const installed = async (user: Awaited<ReturnType<typeof signUp>>) => {
  const { body } = await user.request('GET', '/api/v1/users/me');
  return (body.user ?? body).appInstances?.map(({ appType }: { appType: string }) => appType);
};

// one worker, one build
test.describe.configure({ mode: 'default' });

test('the first edition of a user is installed at once', async ({ page, service }) => {
  const newcomer = await signUp(service, 'Grace');
  await page.goto(`/login?token=${newcomer.token}`);
  await expect(page.locator('body')).toHaveClass(/tavrin-is-on-homescreen/);
  expect(await installed(newcomer)).toEqual(['pemmo']);
});

test('whoever has an edition already is asked before he gets another', async ({ page, service }) => {
  const member = await signUp(service, 'Alan');
  await member.request('POST', '/api/v1/users/me/app-instances', { appType: 'fendra' });
  await page.goto(`/login?token=${member.token}`);
  await expect(page.getByText('Tavrin Pemmo')).toBeVisible();
  expect(await installed(member)).toEqual(['fendra']);
  await page.getByRole('button', { name: 'Start' }).click();
  await expect(page.locator('body')).toHaveClass(/tavrin-is-on-homescreen/);
  expect(await installed(member)).toEqual(['fendra', 'pemmo']);
});

test('what an edition can replace answers in the delivered build', async ({ page }) => {
  await page.goto('/');
  await expect(page).toHaveURL(/\/register$/);
  expect(await ask(page, 'transformListElementsForSimpleListExport', { listElements: [{ id: 1 }] })).toEqual([{ id: 1 }]);
  expect(await ask(page, 'loadPreferredListViewParams', { similarViewAllId: 'abc' })).toMatchObject({ similarViewAllId: 'abc' });
  expect(await ask(page, 'renderEntryAsHtmlForPrint', { listEntry: { displayString: 'R&D' } })).toBe('R&amp;D');
  // only the general edition has it
  expect(await ask(page, 'HelpDialog')).toBeNull();
});
