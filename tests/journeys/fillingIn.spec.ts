import { randomUUID } from 'node:crypto';
import { listViewModi } from '../../src/shared/constants/views';
import { expect, test } from '../fixtures/journey';
import { makeEntry, makeField, makeList, makeView, shareList } from '../fixtures/lists';
import { openAs } from '../fixtures/screens';
import { ask, signUp } from '../fixtures/service';

test.use({ viewport: { width: 1800, height: 800 } });

const labels = ['Press', 'Premium', 'Loans'];
const rows = Array.from({ length: 30 }, (_, index) => ({
  title: `Order ${index + 1}`,
  hours: index + 0.5,
  price: 1000 + index,
  label: labels[index % 3],
  website: `example.com/${index + 1}`,
  notes: `No. ${index + 1}, 12.5 & <b>`,
}));

test('thirty rows are filled in by keyboard, beside a colleague who sorts, archives and adds rows', async ({ page, service }) => {
  test.slow();
  const [ada, bob] = [await signUp(service, 'Ada'), await signUp(service, 'Bob')];
  const list = await makeList(ada);
  const old = [await makeEntry(ada, list, 'Old 1'), await makeEntry(ada, list, 'Old 2'), await makeEntry(ada, list, 'Old 3')];
  const predefinedCategories = labels.map((name) => ({ uuid: randomUUID(), name, colorHex: '#8a5aa8' }));
  const hours = await makeField(ada, list, 'Hours', 'Number');
  const price = await makeField(ada, list, 'Price', 'Number');
  const label = await makeField(ada, list, 'Label', 'Categories', { multiple: false, predefinedCategories });
  const website = await makeField(ada, list, 'Website', 'Link');
  const notes = await makeField(ada, list, 'Notes', 'Textfield');
  await shareList(ada, list, bob);
  await openAs(page, ada, await makeView(ada, list, listViewModi.TABLE, 'Table'));
  async function sortAsBob() {
    const views: { uuid: string; name: string; settings: object }[] = await ask(bob, 'GET', `users/me/lists/${list.id}/views`);
    const { uuid, settings } = views.find(({ name }) => name === 'Table')!;
    await ask(bob, 'PUT', `lists/${list.id}/views/${uuid}`, { settings: { ...settings, sortBy: hours.shortId, sortDirection: 'desc' } });
  }

  const cursor = page.locator('.tavrin-collection-control-selected');
  await expect(page.getByRole('grid')).toContainText('Old 3');
  await page.getByRole('grid').focus();
  await page.keyboard.press('ArrowUp');
  await expect(cursor).toHaveText('Old 1');
  await page.keyboard.press('ControlOrMeta+ArrowDown');
  await expect(cursor).toHaveText('Entry');
  for (const [index, row] of rows.entries()) {
    if (index % 7 === 2) await makeEntry(bob, list, `Bob ${index}`);
    if (index % 10 === 5) await ask(bob, 'DELETE', `lists/${list.id}/entries/${old.pop().id}`);
    if (index === 12) await sortAsBob();
    // the beginning of a label is enough to find it
    const texts = [row.title, row.hours, row.price, row.label.slice(0, 4), row.website, row.notes];
    for (const [position, text] of texts.entries()) {
      await page.keyboard.type(String(text));
      await page.keyboard.press('Tab');
      // a typist is slower than this test
      await expect(cursor).toHaveAttribute('aria-colindex', String(3 + ((position + 1) % texts.length)));
    }
  }

  async function readRows() {
    const entries: Record<string, any>[] = await ask(ada, 'POST', `lists/${list.id}/entries/filter`, { filter: null, limit: 100 });
    return entries
      .filter(({ displayString }) => displayString.startsWith('Order'))
      .map((entry) => ({
        title: entry[list.titleKey],
        hours: entry[`${hours.uuid}_number`],
        price: entry[`${price.uuid}_number`],
        label: entry[`${label.uuid}_categories_sort`]?.[0]?.name,
        website: entry[`${website.uuid}_link`],
        notes: entry[`${notes.uuid}_text`],
      }));
  }
  await expect.poll(readRows, { timeout: 60_000 }).toEqual(rows);
});

test('down a column of references, Enter takes what is meant, or creates it once', async ({ page, service }) => {
  const ada = await signUp(service);
  const list = await makeList(ada, { titles: ['One', 'Two', 'Three', 'Four', 'Five', 'Six'] });
  const many = Array.from({ length: 25 }, (_, index) => `Hannah ${index}`);
  const companies = await makeList(ada, { name: 'Companies', titles: ['Lotto AG', 'Bertram', ...many, 'Ann Lee'] });
  const { uuid: childListUUID } = await ask(ada, 'GET', `lists/${companies.id}`);
  const settings = { childListUUID, multiple: false, allowSearch: true, allowCreation: true };
  const customer = await makeField(ada, list, 'Customer', 'References', settings);
  await openAs(page, ada, await makeView(ada, list, listViewModi.TABLE, 'Table'));
  const column = page.locator(`[role="gridcell"][list-element-uuid="${customer.uuid}"]`);
  await expect(column).toHaveCount(6);
  await page.getByRole('grid').focus();
  await page.keyboard.press('ArrowUp');
  await page.keyboard.press('Tab');
  await expect(column.first()).toHaveClass(/control-selected/);
  for (const [index, [typed, name]] of Object.entries({
    Otto: 'Otto',
    lotto: 'Lotto AG',
    Zeta: 'Zeta',
    zeta: 'Zeta',
    bert: 'Bertram',
  }).entries()) {
    await page.keyboard.type(`${typed}\n`);
    await expect(column.nth(index)).toHaveText(name);
    await expect(column.nth(index + 1)).toHaveClass(/control-selected/);
    await expect(page.locator('.tavrin-ui-dialog-window')).toHaveCount(0);
  }
  // Only a part of what the search finds is shown, so "Ann" is neither known to be new nor to mean somebody.
  await page.keyboard.type('Ann\n');
  await expect(page.getByText('Hannah 1', { exact: true })).toBeVisible();
  await page.keyboard.press('Escape');
  const created = await ask(ada, 'POST', `lists/${companies.id}/entries/filter`, { filter: null, limit: 100 });
  expect(created).toHaveLength(4 + many.length + 1);
});
