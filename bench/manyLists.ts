// Opens the views over many lists in the built app, with 20 lists of 100 and of 1,000 entries that are available offline.
import { execFileSync } from 'node:child_process';
import { type Browser, chromium, type Page } from '@playwright/test';
import { chromiumArguments, findChromium } from '../scripts/chromium.mjs';
import { makeFilledList } from '../tests/fixtures/filledList';
import { signIn } from '../tests/fixtures/screens';
import { signUp, startBuiltService, type TestService } from '../tests/fixtures/service';

/**
 * The code below starts child processes and launches its own browser, so it needs Node and not a
 * page.
 */
export const environment = 'node';

const LIST_COUNT = 20;
/** The path of each view, and the text that it shows once its entries are loaded. */
const views = {
  today: '.tavrin-badge',
  'bar-chart': '.tavrin-grouped-chart__row',
  'resource-planning': '.tavrin-workload__bar',
  dashboard: '.tavrin-chart__sum',
};

/**
 * Asks the store of the running app through Angular's injector, so the app must have started in
 * the page. The function runs in the browser and gets the id as an argument, because it cannot see
 * variables of this process.
 */
const isAvailableOffline = (page: Page, listId: number) =>
  page.evaluate((id) => {
    const injector = (window as unknown as { angular: angular.IAngularStatic }).angular.element(document.documentElement).injector();
    return injector.get<{ isListAvailableOffline(list: object): Promise<boolean> }>('TavrinStore').isListAvailableOffline({ listId: id });
  }, listId);

async function measureOpening(browser: Browser, service: TestService, size: number) {
  const user = await signUp(service);
  const listIds: number[] = [];
  while (listIds.length < LIST_COUNT) listIds.push((await makeFilledList(user, size, `List ${listIds.length + 1}`)).id);
  const page = await browser.newPage({ baseURL: service.url, viewport: { width: 1440, height: 900 } });
  page.setDefaultTimeout(300_000);
  await signIn(page, user);
  await page.locator('.tavrin-list-badge').first().waitFor();
  // Waits for the lists one by one. Those that finish in the meantime pass at their first check,
  // so the total is the time of the slowest. Opening a view earlier would also measure the
  // downloads.
  for (const listId of listIds) while (!(await isAvailableOffline(page, listId))) await page.waitForTimeout(500);

  const medians: Record<string, number> = {};
  for (const [path, selector] of Object.entries(views)) {
    const times: number[] = [];
    while (times.length < 3) {
      await page.goto(`/${path}`);
      await page.waitForFunction((wanted) => document.querySelector(wanted), selector);
      // `goto` loads a new document, and `performance.now()` counts from the start of that
      // navigation. The value therefore covers loading the app as well as drawing the entries, and
      // no start time is needed.
      times.push(await page.evaluate(() => performance.now()));
    }
    // The middle of three sorted times: 900, 700 and 800 give 800.
    medians[path] = times.sort((one, other) => one - other)[1];
  }
  await page.close();
  return medians;
}

export default async () => {
  // this process runs in development mode, which the build must not inherit
  const built = process.env.BENCH_BUILT;
  if (!built) execFileSync(process.execPath, ['scripts/build.mjs'], { env: { ...process.env, NODE_ENV: '' }, stdio: 'ignore' });
  const service = await startBuiltService({ built });
  const browser = await chromium.launch({ executablePath: findChromium(), args: chromiumArguments });
  try {
    // The awaits run in order, so the two sizes do not compete for the machine.
    const [small, large] = [await measureOpening(browser, service, 100), await measureOpening(browser, service, 1000)];
    return Object.fromEntries(
      Object.keys(views).flatMap((name) => [
        [`${name}, 20 × 100: open, ms`, small[name]],
        [`${name}, 20 × 1,000: open, ms`, large[name]],
        [`${name}: open, large beside small (budget 1.5)`, large[name] / small[name]],
      ]),
    );
  } finally {
    await browser.close();
    await service.close();
  }
};
