import type { Page } from '@playwright/test';
import { CODES } from '../../src/shared/records';
import { openEdition } from '../fixtures/editions';
import { makeFilledList } from '../fixtures/filledList';
import { expect, test } from '../fixtures/journey';
import { makeView } from '../fixtures/lists';
import { makeProjects } from '../fixtures/projects';
import { signIn } from '../fixtures/screens';
import { signUp } from '../fixtures/service';

/**
 * Prints the page. Returns the number of sheets and cards, and the right edges of the elements on paper, as shares of its width. Hidden
 * ones have 0.
 */
async function print(page: Page, selectors: string[], landscape = false) {
  await page.evaluate((wanted) => {
    const measure = ({ matches }: MediaQueryListEvent) => {
      if (!matches) return;
      const getEdge = (element: Element) => element.getBoundingClientRect().right / document.documentElement.clientWidth;
      const edges = wanted.map((selector) => Math.max(0, ...[...document.querySelectorAll(selector)].map(getEdge)));
      Object.assign(window, { onPaper: { edges, cards: document.querySelectorAll('.tavrin-badge').length } });
    };
    matchMedia('print').addEventListener('change', measure, { once: true });
  }, selectors);
  const pdf = await page.pdf({ format: 'A4', landscape });
  const onPaper: { edges: number[]; cards: number } = await page.evaluate(() => Reflect.get(window, 'onPaper'));
  return { sheets: pdf.toString('latin1').match(/\/Type\s*\/Page\b/g)?.length ?? 0, ...onPaper };
}

const tools = [
  '.tavrin-main button.tavrin-ui-icon-button',
  '.tavrin-add-item-control',
  '.virtual-scroller-scrollbar-rail-y',
  '.tavrin-navigation-sidebar',
];

test('what is on the screen is printed in its full width, again and again, and without tools', async ({ page, service }) => {
  const ada = await signUp(service);
  const list = await makeFilledList(ada, 30);
  const views: [type: number, settings: object, last: string][] = [
    [CODES.viewTypes.CALENDAR, { view: 'month' }, '.tavrin-calendar-month__week-day-names > :last-child'],
    [
      CODES.viewTypes.KANBAN,
      { sortByX: Reflect.get(list.fields.Stage, 'shortId'), aggregateBy: 'COUNT' },
      '[role="grid"][aria-label="Done"]',
    ],
    [CODES.viewTypes.TABLE, {}, '[role="columnheader"]:has-text("Owner")'],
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
  await signIn(page, ada);
  for (const type of [CODES.viewTypes.LIST, CODES.viewTypes.TABLE]) {
    await page.goto(await makeView(ada, list, type, 'Printed'));
    const entry = (number: number) => page.locator('#tavrin-main').getByText(`Entry ${number}`, { exact: true });
    await expect(entry(10)).toBeInViewport();
    await page.mouse.move(700, 500);
    await page.mouse.wheel(0, 1200);
    await expect(entry(10)).not.toBeInViewport();
    await expect(entry(45)).toBeInViewport();
    const { cards, sheets } = await print(page, []);
    if (type === CODES.viewTypes.LIST) expect(cards).toBe(120);
    else expect(sheets).toBe(1);
    await expect(entry(10)).not.toBeInViewport();
    await expect(entry(45)).toBeInViewport();
  }
});

test('widgets that do not fit onto a sheet are printed on the next one', async ({ page, service }) => {
  const [ada, grace] = [await signUp(service, 'Ada'), await signUp(service, 'Grace')];
  await makeProjects(ada, grace);
  await page.goto(`${await openEdition(page, service, ada, 'corvano')}/dashboard`);
  await expect(page.locator('.tavrin-month-overview')).toBeVisible();
  expect((await print(page, [])).sheets).toBe(1);
  expect((await print(page, [], true)).sheets).toBe(2);
});
