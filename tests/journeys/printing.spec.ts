import type { Page } from '@playwright/test';
import { chromiumArguments, ensureChromium } from '../../scripts/chromium.mjs';
import { CODES } from '../../src/shared/records';
import { openEdition } from '../fixtures/editions';
import { makeFilledList } from '../fixtures/filledList';
import { makeLoanForm } from '../fixtures/forms';
import { expect, test } from '../fixtures/journey';
import { makeField, makeView } from '../fixtures/lists';
import { makeNotebook } from '../fixtures/notebook';
import { makeProjects } from '../fixtures/projects';
import { field, openAs, phone, signIn } from '../fixtures/screens';
import { ask, signUp, type TestUser } from '../fixtures/service';

// shows scroll bars, as most desktops do: they take room on the screen, but not on paper
test.use({ launchOptions: { executablePath: ensureChromium(), args: chromiumArguments, ignoreDefaultArgs: ['--hide-scrollbars'] } });

/**
 * Prints the page. Returns the number of sheets, entries and labels, whether "…" shows that rows follow, and the right edges of the
 * elements on paper, as shares of its width. Hidden ones have 0.
 */
async function print(page: Page, selectors: string[], landscape = false) {
  await page.evaluate((wanted) => {
    const measure = ({ matches }: MediaQueryListEvent) => {
      if (!matches) return;
      const getEdge = (element: Element) => element.getBoundingClientRect().right / document.documentElement.clientWidth;
      const edges = wanted.map((selector) => Math.max(0, ...[...document.querySelectorAll(selector)].map(getEdge)));
      const entries = [...document.querySelectorAll('.tavrin-badge, .tavrin-outline-view__row')].filter((entry) => entry.checkVisibility());
      const view = document.querySelector('.tavrin-collection-view');
      const hasMore = view !== null && getComputedStyle(view, '::after').content === '"…"';
      const labels = [...document.querySelectorAll('.tavrin-badge-control-categories')].filter((label) => label.checkVisibility());
      Object.assign(window, { onPaper: { edges, entries: entries.length, labels: labels.length, hasMore } });
    };
    matchMedia('print').addEventListener('change', measure, { once: true });
  }, selectors);
  const pdf = await page.pdf({ format: 'A4', landscape });
  const onPaper: { edges: number[]; entries: number; labels: number; hasMore: boolean } = await page.evaluate(() =>
    Reflect.get(window, 'onPaper'),
  );
  return { sheets: pdf.toString('latin1').match(/\/Type\s*\/Page\b/g)?.length ?? 0, ...onPaper };
}

const tools = [
  '.tavrin-main button.tavrin-ui-icon-button',
  '.tavrin-add-item-control',
  '.virtual-scroller-scrollbar-rail-y',
  '.tavrin-navigation-sidebar',
];

/** Returns one day of this month after the other. A month with several full days may need a second sheet. */
const throughTheMonth = (index: number) => `${new Date().toISOString().slice(0, 8)}${String((index % 28) + 1).padStart(2, '0')}`;

test('what is on the screen is printed in its full width, again and again, and without tools', async ({ page, service }) => {
  const ada = await signUp(service);
  const list = await makeFilledList(ada, 30, 'Exhibition', throughTheMonth);
  const views: [type: number, settings: object, last: string][] = [
    [CODES.viewTypes.CALENDAR, { view: 'month' }, '.tavrin-calendar-month__week-day-names > :last-child'],
    [CODES.viewTypes.TABLE, {}, '[role="columnheader"]:has-text("Owner")'],
    [CODES.viewTypes.CALENDAR, { view: 'day' }, '.tavrin-calendar-day-header--today'],
  ];
  await signIn(page, ada);
  for (const [type, settings, last] of views) {
    await page.goto(await makeView(ada, list, type, 'Printed', settings));
    const element = page.locator(last).first();
    await expect(element).toBeInViewport();
    await element.evaluate((node) => node.setAttribute('data-last', ''));
    for (const isAcross of [false, true, false]) {
      const { sheets, edges } = await print(page, ['[data-last]', ...tools], isAcross);
      expect(sheets).toBe(1);
      expect(edges[0]).toBeGreaterThan(0.3);
      expect(edges[0]).toBeLessThanOrEqual(1);
      expect(edges.slice(1)).toEqual(tools.map(() => 0));
    }
    await expect(element).toBeInViewport();
  }
});

test('a scrolled list is printed from its first to its last entry, and stays where it was', async ({ page, service }) => {
  const ada = await signUp(service);
  const list = await makeFilledList(ada, 120);
  const tree = await makeField(ada, list, 'Tree', 'Subentries');
  const [root, ...children]: { uuid: string }[] = await ask(ada, 'POST', `lists/${list.id}/entries/filter`, { limit: 120 });
  await ask(ada, 'PUT', `lists/${list.id}/entries/${root.uuid}`, {
    [`${tree.uuid}_connected`]: true,
    [`${tree.uuid}_references`]: children.map(({ uuid }) => uuid),
  });
  await signIn(page, ada);
  for (const type of [CODES.viewTypes.LIST, CODES.viewTypes.TABLE, CODES.viewTypes.HIERARCHY]) {
    await page.goto(await makeView(ada, list, type, 'Printed'));
    const entry = (number: number) => page.locator('#tavrin-main').getByText(`Entry ${number}`, { exact: true });
    await expect(entry(10)).toBeInViewport();
    await page.mouse.move(700, 500);
    await page.mouse.wheel(0, 1200);
    await expect(entry(10)).not.toBeInViewport();
    await expect(entry(45)).toBeInViewport();
    const { entries, sheets, hasMore } = await print(page, []);
    if (type === CODES.viewTypes.LIST) expect(entries).toBe(120);
    else expect(sheets).toBe(1);
    expect(hasMore).toBe(type !== CODES.viewTypes.LIST);
    // the screen has room for 25
    if (type === CODES.viewTypes.HIERARCHY) expect(entries).toBeGreaterThan(50);
    await expect(entry(10)).not.toBeInViewport();
    await expect(entry(45)).toBeInViewport();
  }
});

test('cards that are only in view on paper are printed with their labels', async ({ page, service }) => {
  const ada = await signUp(service);
  const list = await makeFilledList(ada, 70, 'Exhibition', () => new Date().toISOString().slice(0, 10));
  const tree = await makeField(ada, list, 'Tree', 'Subentries');
  const entries: { uuid: string }[] = await ask(ada, 'POST', `lists/${list.id}/entries/filter`, { limit: 70 });
  for (const { uuid } of entries) await ask(ada, 'PUT', `lists/${list.id}/entries/${uuid}`, { [`${tree.uuid}_connected`]: true });
  await signIn(page, ada);
  const views: [type: number, labelsPerEntry: number, hasMore: boolean][] = [
    [CODES.viewTypes.HIERARCHY, 2, true],
    [CODES.viewTypes.CALENDAR, 1, false],
    [CODES.viewTypes.BADGE, 2, true],
  ];
  for (const [type, labelsPerEntry, hasMore] of views) {
    await page.goto(await makeView(ada, list, type, 'Printed', { view: 'week' }));
    await expect(page.locator('.tavrin-badge-control-categories').first()).toBeVisible();
    await print(page, []);
    const onPaper = await print(page, []);
    expect(onPaper.entries).toBeGreaterThan(40);
    expect(onPaper).toMatchObject({ labels: onPaper.entries * labelsPerEntry, hasMore });
  }
});

test.describe('in Firefox', () => {
  test.use({ userAgent: 'Mozilla/5.0 (X11; Linux x86_64; rv:140.0) Gecko/20100101 Firefox/140.0' });

  test('what is in view is printed, though nothing is scrolled in the copy of the page that is printed', async ({ page, service }) => {
    const ada = await signUp(service);
    const list = await makeFilledList(ada, 1, 'Exhibition', throughTheMonth);
    for (const category of ['Subentries', 'Dependencies']) await makeField(ada, list, category, category);
    const views: [type: number, shown: string][] = [
      [CODES.viewTypes.CALENDAR, '.tavrin-calendar-day-header--today'],
      [CODES.viewTypes.GANTT, '.tavrin-gantt-view__scroller .tavrin-time-axis__today-line'],
      [CODES.viewTypes.MINDMAP_V2, '.tavrin-mindmap-view-v2__root'],
    ];
    await signIn(page, ada);
    for (const [type, shown] of views) {
      await page.goto(await makeView(ada, list, type, 'Printed', { view: 'day' }));
      await expect(page.locator(shown)).toBeInViewport();
      await page.evaluate(() => {
        const copy = () => {
          for (const element of document.querySelectorAll('*')) element.scrollTo(0, 0);
        };
        matchMedia('print').addEventListener('change', copy, { once: true });
      });
      const { edges } = await print(page, [shown]);
      expect(edges[0]).toBeGreaterThan(0.3);
      expect(edges[0]).toBeLessThanOrEqual(1);
      await expect(page.locator(shown)).toBeInViewport();
    }
  });

  test('a timeline has drawn the rows of a sheet at once, because no microtasks run before it is printed', async ({ page, service }) => {
    const ada = await signUp(service);
    const list = await makeFilledList(ada, 60);
    for (const category of ['Subentries', 'Dependencies']) await makeField(ada, list, category, category);
    await openAs(page, ada, await makeView(ada, list, CODES.viewTypes.GANTT, 'Timeline'));
    await expect(page.locator('.tavrin-gantt-view__scroller').getByText('Entry 15', { exact: true }).first()).toBeInViewport();
    const rowCount = await page.evaluate(() => {
      dispatchEvent(new Event('beforeprint'));
      return document.querySelectorAll('.tavrin-gantt-view__row[list-entry-uuid]').length;
    });
    // the screen has room for 25
    expect(rowCount).toBeGreaterThan(45);
  });
});

const makeBoard = async (user: TestUser, entryCount: number) => {
  const list = await makeFilledList(user, entryCount);
  return makeView(user, list, CODES.viewTypes.KANBAN, 'Board', { sortByX: Reflect.get(list.fields.Stage, 'shortId') });
};

test('boards and outlines are printed with all entries, and stay where they were', async ({ page, service }) => {
  const ada = await signUp(service);
  await openAs(page, ada, await makeBoard(ada, 60));
  const card = (number: number) => page.locator('.tavrin-kanban-view').getByText(`Entry ${number}`, { exact: true });
  await expect(card(2)).toBeInViewport();
  await page.mouse.move(500, 500);
  await page.mouse.wheel(0, 1500);
  await expect(card(2)).not.toBeInViewport();
  const board = await print(page, ['.tavrin-kanban-view__printed :last-child > .tavrin-kanban-view__header', ...tools]);
  expect(board.entries).toBe(60);
  expect(board.sheets).toBeGreaterThan(1);
  expect(board.edges[0]).toBeGreaterThan(0.7);
  expect(board.edges[0]).toBeLessThanOrEqual(1);
  expect(board.edges.slice(1)).toEqual(tools.map(() => 0));
  await expect(card(2)).not.toBeInViewport();

  const notebook = await makeNotebook(ada);
  const path = await notebook.addPage(
    'Long page',
    Array.from({ length: 150 }, (_, index) => `Block ${index + 1}`),
  );
  await openEdition(page, service, ada, 'quillory', path);
  await expect(page.getByText('Block 1', { exact: true })).toBeInViewport();
  await page.mouse.wheel(0, 1500);
  await expect(page.getByText('Block 60', { exact: true })).toBeInViewport();
  const outline = await print(page, []);
  expect(outline.entries).toBe(150);
  expect(outline.sheets).toBeGreaterThan(2);
  await expect(page.getByText('Block 60', { exact: true })).toBeInViewport();
});

test('the pictures of all cards are printed, also of those that were never in view', async ({ page, service }) => {
  const ada = await signUp(service);
  const list = await makeFilledList(ada, 40);
  const { id } = await makeField(ada, list, 'Pictures', 'Files');
  const entries: { uuid: string }[] = await ask(ada, 'POST', `lists/${list.id}/entries/filter`, { limit: 40 });
  const body = new FormData();
  const picture = await page.screenshot({ clip: { x: 0, y: 0, width: 37, height: 23 } });
  body.append('file', new Blob([new Uint8Array(picture)], { type: 'image/png' }), 'quay.png');
  const url = `${service.url}/api/v1/lists/${list.id}/elements/${id}/entries/${entries[39].uuid}/files`;
  await fetch(url, { method: 'POST', body, headers: { authorization: `Bearer ${ada.token}` } });
  const sortByX = Reflect.get(list.fields.Stage, 'shortId');
  await openAs(page, ada, await makeView(ada, list, CODES.viewTypes.KANBAN, 'Board', { sortByX }));
  await expect(page.locator('.tavrin-badge').first()).toBeVisible();
  expect((await page.pdf()).toString('latin1')).toMatch(/\/Height 23\b/);
});

test('a month is printed from its first to its last week on one sheet', async ({ page, service }) => {
  const ada = await signUp(service);
  const list = await makeFilledList(ada, 10, 'Exhibition', throughTheMonth);
  await openAs(page, ada, await makeView(ada, list, CODES.viewTypes.CALENDAR, 'Month', { view: 'month' }));
  const isOther = '.tavrin-calendar-month__day--other-month';
  await expect(page.locator(isOther).first()).toBeAttached();
  const days = [`[tavrin-calendar-view-date$="-01"]:not(${isOther})`, `[tavrin-calendar-view-date$="-28"]:not(${isOther})`];
  for (const isAcross of [true, false]) {
    const { sheets, edges } = await print(page, [...days, `[tavrin-calendar-view-date$="-15"]${isOther}`], isAcross);
    expect([sheets, ...edges.map((edge) => edge > 0)]).toEqual([1, true, true, false]);
  }
});

test.describe('on phones', () => {
  test.use(phone);

  test('a board is printed on several sheets, and an open entry instead of it', async ({ page, service }) => {
    const ada = await signUp(service);
    await openAs(page, ada, await makeBoard(ada, 60));
    const card = page.locator('.tavrin-kanban-view').getByText('Entry 1', { exact: true });
    await expect(card).toBeInViewport();
    expect((await print(page, [])).sheets).toBeGreaterThan(1);
    await card.tap();
    await expect(field(page, 'Notes')).toBeVisible();
    const { sheets, entries, edges } = await print(page, ['.tavrin-entry-details__title', '.tavrin-entry-details__add']);
    expect([sheets, entries]).toEqual([1, 0]);
    expect(edges[0]).toBeGreaterThan(0.7);
    expect(edges[1]).toBe(0);
  });
});

test('the designer of a form is printed with all pages below each other', async ({ page, service }) => {
  const ada = await signUp(service);
  const { form } = await makeLoanForm(ada);
  await openAs(page, ada, form.path);
  await expect(page.locator('.tavrin-form-view__page')).toHaveCount(3);
  expect((await print(page, [])).sheets).toBeGreaterThan(1);
});

test('widgets that do not fit onto a sheet are printed on the next one', async ({ page, service }) => {
  const [ada, grace] = [await signUp(service, 'Ada'), await signUp(service, 'Grace')];
  await makeProjects(ada, grace);
  await openEdition(page, service, ada, 'corvano', '/dashboard');
  await expect(page.locator('.tavrin-month-overview')).toBeVisible();
  expect((await print(page, [])).sheets).toBe(1);
  expect((await print(page, [], true)).sheets).toBe(2);
});
