import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Page } from '@playwright/test';
import { expectAccessible } from '../fixtures/accessibility';
import { inEdition, openEdition, urlOf } from '../fixtures/editions';
import { expect, test } from '../fixtures/journey';
import { makeList } from '../fixtures/lists';
import { addLine, clientRuns, details, titles } from '../fixtures/screens';
import { ask as request, signUp } from '../fixtures/service';

const ask = async <Result>(page: Page, key: string, context: object = {}): Promise<Result> => {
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

test('the first edition of a user is installed automatically, and its views accept entries as soon as a list exists', async ({
  page,
  service,
}) => {
  const newcomer = await signUp(service, 'Grace', { skipsFirstRun: false });
  await page.goto(`${urlOf(service, 'pemmo')}/login?token=${newcomer.token}`);
  await expect(page.locator('body')).toHaveClass(/tavrin-is-on-homescreen/);
  expect(await installed(newcomer)).toEqual(['pemmo']);
  await page.getByRole('link', { name: 'Today' }).click();
  await expect(page.getByText('Nothing is due today')).toBeVisible();
  await expect(addLine(page)).toHaveCount(1);
  // without the inbox, there is no list for a new task
  const [{ id }] = await request(newcomer, 'GET', 'users/me/workspacesWithLists');
  await request(newcomer, 'DELETE', `workspaces/${id}`);
  await expect(addLine(page)).toHaveCount(0);
  await makeList(inEdition(newcomer, 'pemmo'));
  await addLine(page).click();
  await page.keyboard.type('Water the roses\n');
  await expect(titles(page)).toHaveText(['Water the roses']);
});

test('a link to another edition keeps the user signed in, and asks before it installs that edition', async ({ page, service }) => {
  const member = await signUp(service, 'Alan');
  await openEdition(page, service, member, 'fendra');
  await page.evaluate(() => {
    const urls = (window as any).angular.element(document.documentElement).injector().get('TavrinUrlService');
    location.href = urls.convertToAppUrl(location.href, { type: 'pemmo', subdomain: 'pemmo' });
  });
  await expect(page.getByText('Tavrin Pemmo')).toBeVisible();
  // the loading screen would cover the button
  await expect(page.locator('#tavrin-loading-screen')).toBeHidden();
  expect(await installed(member)).toEqual(['fendra']);
  await page.getByRole('button', { name: 'Start' }).click();
  await expect(page.locator('body')).toHaveClass(/tavrin-is-on-homescreen/);
  expect(await installed(member)).toEqual(['fendra', 'pemmo']);
});

test('the services that editions can replace work in the production build', async ({ page, service }) => {
  await page.goto(urlOf(service, 'pemmo'));
  await expect(page).toHaveURL(/\/register$/);
  expect(await ask(page, 'transformListElementsForSimpleListExport', { listElements: [{ id: 1 }] })).toEqual([{ id: 1 }]);
  expect(await ask(page, 'loadPreferredListViewParams', { similarViewAllId: 'abc' })).toMatchObject({ similarViewAllId: 'abc' });
  expect(await ask(page, 'renderEntryAsHtmlForPrint', { listEntry: { displayString: 'R&D' } })).toBe('R&amp;D');
  // only the general edition has this dialog
  expect(await ask(page, 'HelpDialog')).toBeNull();
});

test('a new list in the task edition contains tasks', async ({ page, service }) => {
  const user = await signUp(service);
  const list = await makeList(inEdition(user, 'pemmo'), { titles: ['Water the roses'] });
  await openEdition(page, service, user, 'pemmo', list.path);
  await expect(page.getByRole('checkbox')).toHaveCount(1);
});

test('a workspace page offers a dashboard in the project edition, and shows lists in the others', async ({ page, service }) => {
  const user = await signUp(service);
  await makeList(inEdition(user, 'corvano'), { name: 'Harbour wall' });
  await openEdition(page, service, user, 'corvano');
  await page.getByRole('button', { name: 'Lists and views' }).click();
  await page.getByRole('link', { name: 'Dashboards' }).click();
  await expect(page.locator('tavrin-empty-dashboard')).toBeVisible();
  await expectAccessible(page);

  await page.locator('tavrin-empty-dashboard').getByRole('button').click();
  await page.getByLabel('Name', { exact: true }).fill('Progress');
  await page.keyboard.press('Enter');
  await expect(page).toHaveURL(/\?v=/);
  await expect(page.getByRole('region', { name: 'Progress' })).toBeVisible();
  await expect(page.locator('tavrin-chat-comment-input')).toBeVisible();
  await page.emulateMedia({ media: 'print' });
  expect(await page.locator('.tavrin-widgets-view').evaluate((view) => getComputedStyle(view, '::before').content)).toBe('"Progress"');
  await expect(page.locator('tavrin-chat-comment-input')).toBeHidden();
  await page.emulateMedia({ media: null });

  const { workspaceId } = await makeList(user, { name: 'Errands' });
  const { shortId } = await request(user, 'GET', `workspaces/${workspaceId}`);
  await page.emulateMedia({ colorScheme: 'dark' });
  await openEdition(page, service, user, 'fendra', `/w/${shortId}`);
  await expect(page.locator('.tavrin-workspace-page').getByText('Errands')).toBeVisible();
  await expect(page.locator('.tavrin-navigation-bar').getByRole('button', { name: 'Workspace settings' })).toBeVisible();
});

test('the documentation is a published list, which opens without an account on the public host, also in a frame of another site', async ({
  page,
  service,
}) => {
  await page.goto('/about-us/en/?page_id=tutorials');
  await titles(page).filter({ hasText: 'Sharing' }).click();
  await expect(details(page).locator('strong')).toHaveText('published');

  const site = createServer((_, response) => {
    response.setHeader('content-type', 'text/html');
    response.end(`<iframe width="1000" height="700" src="${urlOf(service, 'public')}/c/documentation?hide=filters"></iframe>`);
  });
  await new Promise<void>((resolve) => site.listen(0, '127.0.0.1', resolve));
  try {
    await page.goto(`http://127.0.0.1:${(site.address() as AddressInfo).port}`);
    await expect(page.frameLocator('iframe').locator('.tavrin-badge-heading').first()).toHaveText('Workspaces and lists');
  } finally {
    site.closeAllConnections();
    site.close();
  }
});
