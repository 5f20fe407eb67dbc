// Measures every view of `bench/views/` in the built app, with a small and a large list, and ten filled fields per entry. Options:
// BENCH_VIEWS=list,table selects views, BENCH_LARGE=10000 sets the large size, and BENCH_ROUNDS=5 the rounds of the leak check.
// BENCH_BUILT=folder measures a copy of an earlier `dist/` for comparison.
import { execFileSync } from 'node:child_process';
import { basename } from 'node:path';
import { type Browser, chromium, type Page } from '@playwright/test';
import { sortBy } from 'lodash-es';
import { chromiumArguments, findChromium } from '../scripts/chromium.mjs';
import { urlOf } from '../tests/fixtures/editions';
import { makeFilledList } from '../tests/fixtures/filledList';
import { details, signIn } from '../tests/fixtures/screens';
import { signUp, startBuiltService, type TestService } from '../tests/fixtures/service';
import * as measures from './frame/measures';
import type { ViewBenchmark } from './frame/types';

export const environment = 'node';

const views = Object.entries(import.meta.glob<ViewBenchmark>('./views/*.ts', { eager: true, import: 'default' }))
  .map(([path, view]) => ({ name: basename(path, '.ts'), view }))
  .filter(({ name }) => process.env.BENCH_VIEWS?.split(',').includes(name) ?? true);
const built = process.env.BENCH_BUILT;
const leakRounds = Number(process.env.BENCH_ROUNDS ?? 30);

type Figures = Record<string, number>;

const isAvailableOffline = (page: Page, listId: number) =>
  page.evaluate((id) => {
    const injector = (window as unknown as { angular: angular.IAngularStatic }).angular.element(document.documentElement).injector();
    return injector.get<{ isListAvailableOffline(list: object): Promise<boolean> }>('TavrinStore').isListAvailableOffline({ listId: id });
  }, listId);

async function measureLeaks(subject: measures.Subject): Promise<Figures> {
  const { page, view } = subject;
  const item = page.locator(view.item).first();
  const ofView = await measures.measureLeaks(subject, leakRounds, async () => {
    await page.locator('.tavrin-navigation-sidebar').getByTitle('Home').click();
    await page.locator('.tavrin-list-badge').first().waitFor();
    await page.goBack();
    await item.waitFor();
  });
  async function openEntry() {
    await (view.opener ? page.locator(view.opener).first() : item).click();
    await details(page).getByRole('heading').waitFor();
    await page.keyboard.press('Escape');
    await details(page).waitFor({ state: 'detached' });
  }
  const ofEntry = view.edition ? [] : await measures.measureLeaks(subject, leakRounds, openEntry);
  return Object.fromEntries([
    ...ofView.map(([name, count]) => [`left behind by each opening of the view: ${name} (budget 0)`, count]),
    ...ofEntry.map(([name, count]) => [`left behind by each opened entry: ${name} (budget 0)`, count]),
  ]);
}

async function measureSize(browser: Browser, service: TestService, view: ViewBenchmark, size: number, withLeaks: boolean) {
  const user = await signUp(service);
  const list = await (view.edition?.makeList(user, size) ?? makeFilledList(user, size, undefined, view.getDueDay));
  const baseURL = view.edition ? urlOf(service, view.edition.appType) : service.url;
  const url = await view.prepare(user, list);
  const context = await browser.newContext({ baseURL, viewport: { width: 1440, height: 900 } });
  context.setDefaultTimeout(300_000);
  const page = await context.newPage();
  await signIn(page, user);
  const devTools = await context.newCDPSession(page);
  await devTools.send('Performance.enable', { timeDomain: 'threadTicks' });
  const subject = { page, devTools, view, url, size };

  await measures.open(subject);
  // the list is first copied for offline use, which would affect all results
  while (!(await isAvailableOffline(page, list.id))) await page.waitForTimeout(500);

  const figures: Figures = { 'open, ms': await measures.measureOpening(subject) };
  const memory = await measures.measureMemory(subject);
  figures['heap, MB'] = memory.heap;
  if (view.typeTitle) figures['edit, ms'] = await measures.measureEditing(subject, view.typeTitle);
  if (view.isDraggable) figures['drag, script per frame, ms (budget 4)'] = await measures.measureDragging(subject);
  const scrolling = await measures.measureScrolling(subject);
  figures['scroll, script per frame, ms (budget 4)'] = scrolling.script;
  figures['scroll, all work per frame, ms'] = scrolling.all;
  figures['nodes after scrolling'] = (await measures.measureMemory(subject)).nodes;
  if (view.endsWithLastEntry) {
    figures['jump to the end, ms'] = await measures.measureJump(subject);
    figures['heap after the jump, MB'] = (await measures.measureMemory(subject)).heap;
  }
  if (view.rows) {
    await measures.open(subject);
    figures['scroll beside a static page (budget 2)'] = scrolling.all / (await measures.measureStaticScrolling(subject, view.rows)).all;
  }
  if (withLeaks) await measures.open(subject);
  const leaks = withLeaks ? await measureLeaks(subject) : {};
  await context.close();
  return { figures, leaks };
}

/** The maximum ratio of each result to that of the small list. */
const growthBudgets: Figures = {
  'open, ms': 1.5,
  'edit, ms': 1.5,
  'jump to the end, ms': 3,
  'heap, MB': 1,
  'heap after the jump, MB': 1,
  'nodes after scrolling': 1,
};

async function measureView(browser: Browser, service: TestService, { name, view }: (typeof views)[number]): Promise<Figures> {
  const figures: Figures = {};
  const largeSize = Math.min(view.largeSize ?? 50_000, Number(process.env.BENCH_LARGE ?? 50_000));
  const smallSize = view.largeSize ? view.largeSize / 10 : 1000;
  const small = await measureSize(browser, service, view, smallSize, leakRounds > 0);
  const large = await measureSize(browser, service, view, largeSize, false);
  for (const [what, figure] of Object.entries(small.figures)) {
    figures[`${name}, ${smallSize}: ${what}`] = figure;
    figures[`${name}, ${largeSize}: ${what}`] = large.figures[what];
    if (what in growthBudgets)
      figures[`${name}: ${what.split(',')[0]}, large beside small (budget ${growthBudgets[what]})`] = large.figures[what] / figure;
  }
  for (const [what, figure] of Object.entries(small.leaks)) figures[`${name}: ${what}`] = figure;
  return figures;
}

/** Prints the figures of each view at once, and goes on after one that fails. */
export default async (print: (figures: Figures) => void) => {
  // this process runs in development mode, which the build must not inherit
  if (!built) execFileSync(process.execPath, ['scripts/build.mjs'], { env: { ...process.env, NODE_ENV: '' }, stdio: 'ignore' });
  const service = await startBuiltService({ built });
  const browser = await chromium.launch({ executablePath: findChromium(), args: chromiumArguments });
  const failed: string[] = [];
  let openingOfList = Number.NaN;
  try {
    // the others are compared with the list view
    for (const { name, view } of sortBy(views, ({ name }) => name !== 'list')) {
      try {
        const figures = await measureView(browser, service, { name, view });
        const opening = Object.entries(figures).find(([what]) => what.endsWith(': open, ms'))![1];
        if (name === 'list') openingOfList = opening;
        else if (openingOfList) figures[`${name}: open, beside the list view (budget 1.5)`] = opening / openingOfList;
        print(figures);
      } catch (error) {
        failed.push(name);
        console.error(`  ${name} failed:`, error);
        for (const context of browser.contexts()) await context.close();
      }
    }
  } finally {
    await browser.close();
    await service.close();
  }
  if (failed.length) throw new Error(`These views have failed: ${failed.join(', ')}`);
};
