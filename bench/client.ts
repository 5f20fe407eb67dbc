/*
 * Measures how fast a changed title reaches the screen in lists of 100 and of 10,000 entries, and
 * how fast the home screen appears for a returning user. The exported function builds the client,
 * starts the service and a browser, and uses one signed-in page for all measurements. The start is
 * measured first, before the two long lists exist, and openPage has by then loaded the client
 * once.
 */
import { execFileSync } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { type Browser, chromium, type Page } from '@playwright/test';
import { findChromium } from '../scripts/chromium.mjs';
import { makeList } from '../tests/fixtures/lists';
import { ask, signUp, startBuiltService, type TestUser } from '../tests/fixtures/service';

export const environment = 'node';

/**
 * One frame at 60 Hz, about 16.7 ms, so a change that takes 25 ms is reported as 1.5.
 */
const frame = 1000 / 60;
const rounds = 21;
const median = (times: number[]) => times.sort((one, other) => one - other)[times.length >> 1];

async function openPage(browser: Browser, baseURL: string, { token, request }: TestUser) {
  await request('PUT', '/api/v1/users/me/settings', { releaseNotesWatermark: 1 });
  const page = await (await browser.newContext({ baseURL, viewport: { width: 1440, height: 900 } })).newPage();
  await page.goto(`/login?token=${token}`);
  await page.locator('.tavrin-list-badge').first().waitFor();
  return page;
}

/** Milliseconds from the dispatch of a new title until the entry's card, in the default view of its list, says it. */
async function measureDispatch(page: Page, user: TestUser, entryCount: number) {
  const list = await makeList(user, { titles: Array.from({ length: entryCount }, (_, index) => `Entry ${index + 1}`) });
  const uuid = randomUUID();
  // The entry to change comes on top of the others and asks for the lowest sort order. Its card
  // has to be in the document, because the loop below only finds titles that are rendered.
  await ask(user, 'POST', `lists/${list.id}/entries`, { uuid, [list.titleKey]: 'First', sortOrder: 'lowest' });
  await page.goto(list.path);
  await page.locator('.tavrin-badge-heading').first().waitFor();
  const times: number[] = [];
  for (let round = 0; round < rounds; round += 1) {
    const change = { listId: list.id, uuid, titleKey: list.titleKey, title: `Changed ${round}` };
    const time = await page.evaluate(async ({ listId, uuid, titleKey, title }) => {
      const store = (window as any).angular.element(document.documentElement).injector().get('TavrinStore');
      // Starts the clock in an animation frame, so that each round begins at the same point of a
      // frame.
      await new Promise(requestAnimationFrame);
      const started = performance.now();
      store.dispatch(store.entry({ listId, uuid }).update({ [titleKey]: title }));
      // Looks through all headings again after each batch of mutations, so it also works when the
      // card is replaced instead of updated. The title is new in every round, so an older one
      // cannot match.
      while (![...document.querySelectorAll('.tavrin-badge-heading')].some(({ textContent }) => textContent === title)) {
        await new Promise((resolve) =>
          new MutationObserver(resolve).observe(document.body, { subtree: true, childList: true, characterData: true }),
        );
      }
      return performance.now() - started;
    }, change);
    times.push(time);
    await page.waitForTimeout(50);
  }
  return median(times);
}

/** Milliseconds from the navigation until the home screen shows its lists. */
async function measureStart(page: Page) {
  const times: number[] = [];
  for (let round = 0; round < 9; round += 1) {
    await page.goto('/');
    await page.locator('.tavrin-list-badge').first().waitFor();
    // The page's clock starts at zero with each navigation, so its current value is already the
    // time since then.
    times.push(await page.evaluate(() => performance.now()));
  }
  return median(times);
}

/** The built client with its worker and the service, as a user has them. */
export default async () => {
  // this process is one of development, which would be built in
  execFileSync(process.execPath, ['scripts/build.mjs'], { env: { ...process.env, NODE_ENV: '' }, stdio: 'inherit' });
  const service = await startBuiltService();
  const browser = await chromium.launch({ executablePath: findChromium() });
  try {
    const user = await signUp(service);
    // The home screen needs at least one list, because openPage and measureStart both wait for a
    // list badge.
    await makeList(user);
    const page = await openPage(browser, service.url, user);
    const start = await measureStart(page);
    const few = await measureDispatch(page, user, 100);
    const many = await measureDispatch(page, user, 10_000);
    return {
      'change of one of 10,000 entries, from dispatch to screen, ms': many,
      'beside the time of one frame': many / frame,
      'beside the same in a list of 100': many / few,
      'from the navigation to the home screen, for somebody who comes back, ms': start,
    };
  } finally {
    await browser.close();
    await service.close();
  }
};
