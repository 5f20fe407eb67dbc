/*
 * Measures how long people wait for the built client when every message to and from the service is
 * delayed. The pages load from the address of the simulated network, which stands between the
 * browser and the service. Each round of measureFirstDay uses new browser contexts for the first
 * visit. The page of the last round is then kept, its service worker becomes ready and both lists
 * are opened once, and only then are the later visits timed on it.
 */
import { execFileSync } from 'node:child_process';
import { type Browser, chromium, type Page } from '@playwright/test';
import { findChromium } from '../scripts/chromium.mjs';
import { makeList, type TestList } from '../tests/fixtures/lists';
import { startNetwork } from '../tests/fixtures/network';
import { acceptTokens } from '../tests/fixtures/screens';
import { signUp, startBuiltService, type TestUser } from '../tests/fixtures/service';

export const environment = 'node';

/** The latency in milliseconds in each direction. */
const delay = 100;
const rounds = 7;
const median = (times: number[]) => times.sort((one, other) => one - other)[times.length >> 1];

const time = async (run: () => Promise<unknown>) => {
  const started = performance.now();
  await run();
  return performance.now() - started;
};
/**
 * Returns as soon as the navigation is committed, not at the load event, so the timing ends with
 * the element that the caller waits for.
 */
const open = (page: Page, path: string) => page.goto(path, { waitUntil: 'commit' });
const homeIsThere = (page: Page) => page.locator('.tavrin-list-badge').first().waitFor();

/** Measures how long a visitor and then a user wait in a browser that has never loaded the client, and how long on the next visit. */
async function measureFirstDay(browser: Browser, baseURL: string, { token }: TestUser) {
  // Each context has its own cookies, cache and service workers, so the user's page gains nothing
  // from what the visitor has loaded.
  const newPage = async () => (await browser.newContext({ baseURL, viewport: { width: 1440, height: 900 } })).newPage();
  const visitor = await newPage();
  const signUpPage = await time(async () => {
    await open(visitor, '/');
    await visitor.locator('input[type=password]').waitFor();
  });
  await visitor.context().close();

  const page = await newPage();
  const home = await time(async () => {
    await acceptTokens(page);
    await open(page, `/login?token=${token}`);
    await homeIsThere(page);
  });
  // The context of this page stays open, and the caller has to close it.
  return { page, signUpPage, home };
}

/** Opens the built client over a connection with high latency, which reveals sequential requests. */
export default async () => {
  execFileSync(process.execPath, ['scripts/build.mjs'], { env: { ...process.env, NODE_ENV: '' }, stdio: 'inherit' });
  const service = await startBuiltService();
  // A request and its response take at least 200 ms together, so three requests in sequence cost
  // 600 ms or more.
  const network = await startNetwork(service.url, { delay });
  const browser = await chromium.launch({ executablePath: findChromium() });
  try {
    const user = await signUp(service);
    const titlesOf = (name: string) => Array.from({ length: 10_000 }, (_, index) => `${name} ${index + 1}`);
    const lists: TestList[] = [];
    for (const name of ['Errands', 'Chores']) lists.push(await makeList(user, { name, titles: titlesOf(name) }));

    const firstDays: Awaited<ReturnType<typeof measureFirstDay>>[] = [];
    for (let round = 0; round < rounds; round += 1) {
      // Closes the page of the round before. In the first round there is none, and the page of the
      // last round stays open for the measurements below.
      await firstDays.at(-1)?.page.context().close();
      firstDays.push(await measureFirstDay(browser, network.url, user));
    }
    const { page } = firstDays.at(-1)!;
    // Remove the latency while the service worker stores the client. It loads two files at a time, which would otherwise take a minute.
    network.setDelay(0);
    await page.evaluate(async () => void (await navigator.serviceWorker.ready));
    // The latency has to be back before the lists are opened and the later visits are timed.
    network.setDelay(delay);
    for (const list of lists) {
      await open(page, list.path);
      await page.locator('.tavrin-badge-heading').first().waitFor();
    }

    const later = { home: [] as number[], list: [] as number[], otherList: [] as number[] };
    for (let round = 0; round < rounds; round += 1) {
      // A full navigation home starts each round, so the first list is always opened from the home
      // screen and the second from the first list.
      later.home.push(await time(() => open(page, '/').then(() => homeIsThere(page))));
      const openList = ({ shortId }: TestList, name: string) =>
        time(async () => {
          // Changes the state inside the running client, so no document is loaded again.
          await page.evaluate((listShortId) => {
            const injector = angular.element(document.documentElement).injector();
            injector.get<{ go(state: string, params: object): unknown }>('$state').go('list', { listShortId });
          }, shortId);
          // The titles start with the name of their list, such as "Chores 1", so a heading left
          // over from the other list does not end the wait.
          await page.locator('.tavrin-badge-heading', { hasText: name }).first().waitFor();
        });
      later.list.push(await openList(lists[0], 'Errands'));
      later.otherList.push(await openList(lists[1], 'Chores'));
    }
    return {
      'sign-up page, in a new browser, ms': median(firstDays.map(({ signUpPage }) => signUpPage)),
      'home screen of a user, in a new browser, ms': median(firstDays.map(({ home }) => home)),
      'home screen, the next time, ms': median(later.home),
      'from there to a list of 10,000 entries, ms': median(later.list),
      'from there to another one, ms': median(later.otherList),
    };
  } finally {
    // The browser goes first, so that no page is still using the network or the service when they
    // close.
    await browser.close();
    network.close();
    await service.close();
  }
};
