/*
 * Opens a stored badge view and a stored graph view of the same list and changes each through its
 * controls. The list, its two number fields and its entries are created through the service before
 * the page opens. The graph half runs on the entries that the badge half leaves behind, so its
 * expected maximum depends on them.
 */
import type { Page } from '@playwright/test';
import { listViewModi } from '../../src/shared/constants/views';
import { expectAccessible } from '../fixtures/accessibility';
import { drag, pointOf } from '../fixtures/calendar';
import { topDialog } from '../fixtures/dialogs';
import { expect, test } from '../fixtures/journey';
import { makeEntry, makeField, makeList, makeView } from '../fixtures/lists';
import { openAs, titles } from '../fixtures/screens';
import { signUp } from '../fixtures/service';

/**
 * Waits at the end until no dialog is left, so that the next click cannot land on one that is
 * still closing.
 */
async function choose(page: Page, button: string, option: string) {
  await page.getByRole('button', { name: button }).click();
  await topDialog(page).getByText(option, { exact: true }).click();
  await expect(page.getByRole('dialog')).toHaveCount(0);
}

test('stored badge and graph views open and can be changed', async ({ page, service }) => {
  const user = await signUp(service);
  const list = await makeList(user);
  const price = await makeField(user, list, 'Price', 'Number');
  const weight = await makeField(user, list, 'Weight', 'Number');
  for (const [title, value] of Object.entries({ Milk: 2, Cheese: 9, Bread: 4 })) {
    await makeEntry(user, list, title, { [`${price.uuid}_number`]: value, [`${weight.uuid}_number`]: 100 });
  }
  await openAs(page, user, await makeView(user, list, listViewModi.BADGE, 'Cards'));
  await expect(titles(page)).toHaveText(['Milk', 'Cheese', 'Bread']);
  await choose(page, 'Sort by: None', 'Price');
  await choose(page, 'Ascending', 'Descending');
  // Wine is stored while the view is open, so it has to appear without a reload, with its 5
  // between 9 and 4.
  await makeEntry(user, list, 'Wine', { [`${price.uuid}_number`]: 5 });
  await expect(titles(page)).toHaveText(['Cheese', 'Wine', 'Bread', 'Milk']);
  await page.getByRole('button', { name: 'Arrange fields' }).click();
  const field = (name: string) => topDialog(page).locator('.tavrin-ui-list__row', { hasText: name });
  await field('Weight').hover();
  // Weight is dropped on the Price row and moves ahead of it, which is why the Cheese card shows
  // 100.00 before 9.00.
  await drag(page, await pointOf(field('Weight')), await pointOf(field('Price'), { y: 4 }));
  await expect(topDialog(page).locator('.tavrin-ui-list__row__title').nth(1)).toHaveText('Weight');
  await expectAccessible(page);
  await page.getByRole('button', { name: 'Done' }).click();
  await expect(page.locator('.tavrin-badge', { hasText: 'Cheese' })).toContainText(/100\.00\s*9\.00/);
  await page.locator('tavrin-badge-view').getByRole('button', { name: 'Add' }).click();
  await expect(titles(page)).toHaveCount(5);
  await expectAccessible(page);

  await page.goto(await makeView(user, list, listViewModi.GRAPH, 'Graph'));
  await page.getByRole('button', { name: 'Remove Price' }).click();
  await expect(page.getByText('Please select at least one field for the y-axis.')).toBeVisible();
  await choose(page, 'Add series', 'Price');
  // The wait starts before the click, since a response that came sooner would be missed. Looking
  // for MAX skips other graph requests: for the prices 2, 9, 4 and 5 the maximum is 9, while the
  // sum would be 20.
  const response = page.waitForResponse(
    (sent) => sent.url().endsWith('/filter/graph') && Boolean(sent.request().postData()?.includes('MAX')),
  );
  await choose(page, 'Sum', 'Maximum');
  expect(Object.values((await (await response).json()).graphData[0])).toContain(9);
  await expect(page.locator('.tavrin-graph-view__message')).toHaveCount(0);
  await expectAccessible(page);
});
