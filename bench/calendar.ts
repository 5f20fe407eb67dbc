/*
 * Times a calendar month view in Chromium against the built service, with 100 entries and then
 * with 1,000, and sets the large month beside the small one and beside the list view. The exported
 * function builds, starts the service and the browser, signs up one user and sends a single page
 * through measureMonth twice. That function opens, edits, drags and scrolls in this order, and
 * each step works on what the one before left on screen. Opening and editing are medians of
 * elapsed time, while dragging and scrolling are script time per step.
 */
import { execFileSync } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { chromium, type Page } from '@playwright/test';
import { chromiumArguments, findChromium } from '../scripts/chromium.mjs';
import { makeFilledList } from '../tests/fixtures/filledList';
import { ask, signUp, startBuiltService, type TestUser } from '../tests/fixtures/service';

export const environment = 'node';

const rounds = 7;
const frames = 90;
/**
 * Sorts the given array in place. Seven times give index 3, the true middle; six also give index
 * 3, the upper of the two middle values.
 */
const median = (times: number[]) => times.sort((one, other) => one - other)[times.length >> 1];

/** A list whose entries all lie within the 28 days from today on, with a month view. */
async function makeMonth(user: TestUser, entryCount: number) {
  // Index 0 and index 28 both fall on today, index 27 on the last day. With 1,000 indexes from 0,
  // the first 20 days get 36 entries and the other 8 get 35.
  const dayOf = (index: number) => new Date(Date.now() + (index % 28) * 86_400_000).toISOString().slice(0, 10);
  const list = await makeFilledList(user, entryCount, `Month of ${entryCount}`, dayOf);
  const makeView = (name: string, type: number, settings: object) =>
    ask(user, 'POST', `users/me/lists/${list.id}/views`, { uuid: randomUUID(), name, type, settings, isPublic: true });
  // Asked before the month view is added, so this is the view the list already had. Its short id
  // makes the path open there, and its name finds the tab that leads back from the month.
  const views = await ask(user, 'GET', `users/me/lists/${list.id}/views/preferred`);
  await makeView('Month', 2, { view: 'month' });
  return { ...list, path: `${list.path}?v=${views.shortId}`, listViewName: views.name as string };
}

/** Milliseconds from the click on a view's tab until the frame after its first entry shows. */
const measureOpening = (page: Page, viewName: string, selector: string) =>
  page.evaluate(
    async ([name, wanted]) => {
      const tab = [...document.querySelectorAll<HTMLElement>('tavrin-list-view-tabs .tavrin-ui-tab')].find(
        (each) => each.textContent.trim() === name,
      );
      const started = performance.now();
      tab?.click();
      // Checked before the first wait, so an element that already matches right after the click
      // ends the timing at once. The caller therefore switches between two views with different
      // selectors.
      while (!document.querySelector(wanted)) await new Promise(requestAnimationFrame);
      // An animation frame callback runs before the frame is painted. The timeout inside it fires
      // as a later task, so the time also covers the layout of the new view.
      await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
      return performance.now() - started;
    },
    [viewName, selector],
  );

/** Milliseconds of script per step. */
async function measureScript(page: Page, step: (index: number) => Promise<unknown>) {
  const session = await page.context().newCDPSession(page);
  // With thread ticks the metrics count the CPU time of the thread, so waiting between two steps
  // adds nothing.
  await session.send('Performance.enable', { timeDomain: 'threadTicks' });
  // ScriptDuration is a running total in seconds, which is why only the difference of two readings
  // counts. A growth of 0.18 s over 90 steps gives 2 ms per step.
  const read = async () => (await session.send('Performance.getMetrics')).metrics.find(({ name }) => name === 'ScriptDuration')?.value ?? 0;
  const before = await read();
  for (let index = 0; index < frames; index += 1) await step(index);
  return (((await read()) - before) * 1000) / frames;
}

async function measureMonth(page: Page, user: TestUser, entryCount: number) {
  const list = await makeMonth(user, entryCount);
  await page.goto(list.path);
  await page.locator('.tavrin-badge-heading').first().waitFor();
  const [monthTimes, listTimes, editTimes]: number[][] = [[], [], []];
  for (let round = 0; round < rounds; round += 1) {
    // The first round starts in the list view, which the navigation has just opened, so there are
    // 7 month times but only 6 list times. Every round ends in the month, where the edits below
    // need the page to be.
    if (round > 0) listTimes.push(await measureOpening(page, list.listViewName, 'tavrin-list-view .tavrin-badge'));
    await page.waitForTimeout(500);
    monthTimes.push(await measureOpening(page, 'Month', '.tavrin-calendar-event'));
    await page.waitForTimeout(1500);
  }

  // The word boundary keeps out "Entry 10" and "Entry 100", while "Entry 1 (3)" still matches. The
  // locator is resolved again at each use, so it finds the card after the edits too.
  const card = page.locator('.tavrin-calendar-event', { hasText: /^\s*Entry 1\b/ });
  const uuid = await card.getAttribute('data-entry-uuid');
  for (let round = 0; round < rounds; round += 1) {
    const change = {
      listId: list.id,
      uuid,
      values: { [`${list.fields.Title.uuid}_text`]: `Entry 1 (${round})` },
      title: `Entry 1 (${round})`,
    };
    const time = await page.evaluate(async ({ listId, uuid, values, title }) => {
      const store = (window as unknown as { angular: angular.IAngularStatic }).angular
        .element(document.documentElement)
        .injector()
        .get('TavrinStore') as {
        dispatch(action: unknown): void;
        entry(identifiers: object): { update(values: object): unknown };
      };
      const element = document.querySelector(`[data-entry-uuid="${uuid}"]`) as Element;
      const started = performance.now();
      store.dispatch(store.entry({ listId, uuid }).update(values));
      // Every round has its own title, so the text of an earlier round cannot end the wait. The
      // text is tested before observing, which covers a card that is updated during the dispatch
      // itself.
      while (!element.textContent?.includes(title)) {
        await new Promise((resolve) => new MutationObserver(resolve).observe(element, { subtree: true, childList: true }));
      }
      return performance.now() - started;
    }, change);
    editTimes.push(time);
    await page.waitForTimeout(300);
  }

  await card.hover();
  await page.mouse.down();
  // The pointer ends at 1212, 656 after 90 steps, still inside the viewport of 1440 by 900.
  const drag = await measureScript(page, (index) => page.mouse.move(500 + index * 8, 300 + index * 4));
  // The metrics have been read by now, so neither this move nor the drop counts as dragging.
  await page.mouse.move(700, 10);
  await page.mouse.up();
  const scroll = await measureScript(page, () =>
    page.evaluate(() => {
      document.querySelector('.tavrin-calendar-month__scroll-container')?.scrollBy(0, 30);
      // Waiting for an animation frame keeps it to one scroll of 30 pixels per frame, 2,700 pixels
      // at most.
      return new Promise(requestAnimationFrame);
    }),
  );
  return { open: median(monthTimes), openList: median(listTimes), edit: median(editTimes), drag, scroll };
}

export default async function measure(): Promise<Record<string, number>> {
  execFileSync('node', ['scripts/build.mjs'], { stdio: 'ignore' });
  const service = await startBuiltService();
  const browser = await chromium.launch({ executablePath: findChromium(), args: chromiumArguments });
  try {
    const user = await signUp(service);
    await ask(user, 'PUT', 'users/me/settings', { releaseNotesWatermark: 1 });
    const page = await browser.newPage({ baseURL: service.url, viewport: { width: 1440, height: 900 } });
    await page.goto(`/login?token=${user.token}`);
    await page.locator('body.tavrin-is-on-homescreen').waitFor();
    const small = await measureMonth(page, user, 100);
    const large = await measureMonth(page, user, 1000);
    // The budgets are only part of the labels; nothing here compares them. Opening in 80 ms and
    // 100 ms would give 1.25.
    return {
      'open a month of 100 entries, ms': small.open,
      'open a month of 1,000 entries, ms': large.open,
      'opening: large against small (budget 1.5)': large.open / small.open,
      'opening: against the list view (budget 1.5)': large.open / large.openList,
      'edit in the large month, ms': large.edit,
      'edit: large against small (budget 1.5)': large.edit / small.edit,
      'dragging in the large month, ms of script per frame (budget 4)': large.drag,
      'scrolling in the large month, ms of script per frame (budget 4)': large.scroll,
    };
  } finally {
    await browser.close();
    await service.close();
  }
}
