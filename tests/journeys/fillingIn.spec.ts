/*
 * Journeys that type into the table view at speed and then ask the service what was stored. They
 * cover long keyboard entry during a colleague's changes, reference cells that are given partial
 * or unknown names, and text typed before a new row is ready. Lists and fields are created before
 * the page opens, and the order of the fields decides which cell each Tab reaches. Saving runs
 * behind the typing, so stored values are polled where they may still be on their way.
 */
import { randomUUID } from 'node:crypto';
import { listViewModi } from '../../src/shared/constants/views';
import { expect, test } from '../fixtures/journey';
import { makeEntry, makeField, makeList, makeView, shareList } from '../fixtures/lists';
import { startNetwork } from '../fixtures/network';
import { openAs } from '../fixtures/screens';
import { ask, signUp } from '../fixtures/service';
import { delaySdk } from '../fixtures/slowSdk';

test.use({ viewport: { width: 1800, height: 800 } });

const labels = ['Press', 'Premium', 'Loans'];
const people = ['Ada', 'Bob'];
/**
 * Index 0 gives "01" and index 29 gives "30", so thirty rows fit into March.
 */
const day = (index: number) => String(index + 1).padStart(2, '0');
/**
 * These are both the source of the typed text and the expected result. Row 4, for example, is
 * "Order 5" with 4.5 hours, label Premium, owner Ada and Customer 0. The time has no zone, so it
 * is read as local time and the browser must use the same zone.
 */
const rows = Array.from({ length: 30 }, (_, index) => ({
  title: `Order ${index + 1}`,
  hours: index + 0.5,
  when: new Date(`2027-03-${day(index)}T14:30`).toISOString(),
  label: labels[index % 3],
  owner: people[index % 2],
  customer: `Customer ${index % 4}`,
  website: `example.com/${index + 1}`,
  notes: `No. ${index + 1}, 12.5 & <b>`,
}));
/** A name that does not exist stays in its cell, marked as not saved. */
const isMistyped = (index: number) => index % 9 === 4;

test('thirty rows are filled in by keyboard, beside a colleague who sorts, archives and adds rows', async ({ page, service }) => {
  // Triples the test's timeout, as several hundred cells' worth of typing and saving would be
  // slow.
  test.slow();
  const [ada, bob] = [await signUp(service, 'Ada'), await signUp(service, 'Bob')];
  const list = await makeList(ada);
  const old = [await makeEntry(ada, list, 'Old 1'), await makeEntry(ada, list, 'Old 2'), await makeEntry(ada, list, 'Old 3')];
  const predefinedCategories = labels.map((name) => ({ uuid: randomUUID(), name, colorHex: '#8a5aa8' }));
  const hours = await makeField(ada, list, 'Hours', 'Number');
  const when = await makeField(ada, list, 'When', 'Date');
  const label = await makeField(ada, list, 'Label', 'Categories', { multiple: false, predefinedCategories });
  const owner = await makeField(ada, list, 'Owner', 'Persons', { multiple: false });
  const customers = await makeList(ada, { name: 'Customers', titles: ['Customer 0', 'Customer 1', 'Customer 2', 'Customer 3'] });
  // A References field names its target list by uuid, which is read from the service here.
  const { uuid: childListUUID } = await ask(ada, 'GET', `lists/${customers.id}`);
  const customer = await makeField(ada, list, 'Customer', 'References', { childListUUID, multiple: false, allowSearch: true });
  const website = await makeField(ada, list, 'Website', 'Link');
  const notes = await makeField(ada, list, 'Notes', 'Textfield');
  await shareList(ada, list, bob);
  const network = await startNetwork(service.url, { delay: 50 });
  await openAs(page, ada, network.url + (await makeView(ada, list, listViewModi.TABLE, 'Table')));
  // Changes the sorting of the view that Ada is typing in. The existing settings are spread first,
  // so the rest of them is sent back unchanged. Descending hours put later rows above earlier
  // ones, against the order of typing.
  async function sortAsBob() {
    const views: { uuid: string; name: string; settings: object }[] = await ask(bob, 'GET', `users/me/lists/${list.id}/views`);
    const { uuid, settings } = views.find(({ name }) => name === 'Table')!;
    await ask(bob, 'PUT', `lists/${list.id}/views/${uuid}`, { settings: { ...settings, sortBy: hours.shortId, sortDirection: 'desc' } });
  }

  const cursor = page.locator('.tavrin-collection-control-selected');
  // The keys below depend on the rows, so the last old entry must be visible first.
  await expect(page.getByRole('grid')).toContainText('Old 3');
  await page.getByRole('grid').focus();
  await page.keyboard.press('ArrowUp');
  await expect(cursor).toHaveText('Old 1');
  await page.keyboard.press('ControlOrMeta+ArrowDown');
  // The cursor is now on the row for a new entry, below the existing ones, where typing begins.
  await expect(cursor).toHaveText('Entry');
  for (const [index, row] of rows.entries()) {
    // Bob adds a row at 2, 9, 16 and 23.
    if (index % 7 === 2) await makeEntry(bob, list, `Bob ${index}`);
    // This happens at 5, 15 and 25, which uses up the three old entries from the last to the
    // first. More rows in the loop would need more old entries, as pop() on an empty array gives
    // undefined.
    if (index % 10 === 5) await ask(bob, 'DELETE', `lists/${list.id}/entries/${old.pop().id}`);
    if (index === 12) await sortAsBob();
    // the beginning of a name is enough to find it
    const name = isMistyped(index) ? 'Nobody' : row.owner;
    const date = `03/${day(index)}/2027 2:30 pm`;
    // The texts follow the column order, and the Tab after the notes has to lead to the title of
    // the next row. Four letters of the label are needed: Press and Premium share "Pre" and differ
    // at "Pres" and "Prem".
    for (const text of [row.title, row.hours, date, row.label.slice(0, 4), name, row.customer, row.website, row.notes]) {
      await page.keyboard.type(String(text));
      await page.keyboard.press('Tab');
    }
  }

  async function readRows() {
    // At most 30 typed, 4 of Bob's and 3 old entries exist, so the limit of 100 cuts nothing off.
    // Keeping titles that start with "Order" leaves the typed ones.
    const entries: Record<string, any>[] = await ask(ada, 'POST', `lists/${list.id}/entries/filter`, { filter: null, limit: 100 });
    return entries
      .filter(({ displayString }) => displayString.startsWith('Order'))
      .map((entry) => ({
        title: entry[list.titleKey],
        hours: entry[`${hours.uuid}_number`],
        when: entry[`${when.uuid}_date`] && new Date(entry[`${when.uuid}_date`]).toISOString(),
        label: entry[`${label.uuid}_categories_sort`]?.[0]?.name,
        owner: entry[`${owner.uuid}_persons_sort`]?.[0]?.displayname,
        customer: entry[`${customer.uuid}_references_sort`]?.[0]?.displayString,
        website: entry[`${website.uuid}_link`],
        notes: entry[`${notes.uuid}_text`],
      }));
  }
  // The unknown name "Nobody" must not reach the service, so these rows are expected without an
  // owner. toEqual treats an undefined value like a missing one.
  const stored = rows.map((row, index) => ({ ...row, owner: isMistyped(index) ? undefined : row.owner }));
  // The comparison covers the order of the rows as well as their values, and allows up to a minute
  // for outstanding saves.
  await expect.poll(readRows, { timeout: 60_000 }).toEqual(stored);
  await expect(page.getByTitle('Not saved').first()).toHaveText('Nobody');
  network.close();
});

test('down a column of references, Enter takes what is meant, and creates nothing', async ({ page, service }) => {
  const ada = await signUp(service);
  const list = await makeList(ada, { titles: ['One', 'Two', 'Three', 'Four', 'Five', 'Six'] });
  // These make "Hann" ambiguous, with 25 names that begin with it.
  const many = Array.from({ length: 25 }, (_, index) => `Hannah ${index}`);
  const companies = await makeList(ada, { name: 'Companies', titles: ['Lotto AG', 'Bertram', ...many, 'Ann Lee'] });
  const { uuid: childListUUID } = await ask(ada, 'GET', `lists/${companies.id}`);
  // Creation is allowed, so the final count would reveal an entry made by mistake for an unknown
  // name.
  const settings = { childListUUID, multiple: false, allowSearch: true, allowCreation: true };
  const customer = await makeField(ada, list, 'Customer', 'References', settings);
  await openAs(page, ada, await makeView(ada, list, listViewModi.TABLE, 'Table'));
  const column = page.locator(`[role="gridcell"][list-element-uuid="${customer.uuid}"]`);
  await expect(column).toHaveCount(6);
  await page.getByRole('grid').focus();
  await page.keyboard.press('ArrowUp');
  await page.keyboard.press('Tab');
  await expect(column.first()).toHaveClass(/control-selected/);
  // Each line break is an Enter that ends one cell and moves down. "lotto" and "bert" each have
  // one match and are completed, "Zeta" has none and "Hann" has too many, so those two stay as
  // typed and unsaved.
  await page.keyboard.type('lotto\nZeta\nbert\nHann\n');
  await expect(column).toHaveText(['Lotto AG', 'Zeta', 'Bertram', 'Hann', '', '']);
  await expect(column.getByTitle('Not saved')).toHaveText(['Zeta', 'Hann']);
  await expect(page.locator('.tavrin-ui-dialog-window')).toHaveCount(0);
  const created = await ask(ada, 'POST', `lists/${companies.id}/entries/filter`, { filter: null, limit: 100 });
  // The 25 Hannahs and the three other companies make 28, the number there was before typing.
  expect(created).toHaveLength(many.length + 3);
});

test('what is typed right after a click on "Add an entry" is the title of the new row', async ({ page, service }) => {
  const ada = await signUp(service);
  const list = await makeList(ada);
  const notes = await makeField(ada, list, 'Notes', 'Textfield');
  const first = await makeEntry(ada, list, 'First', { [`${notes.uuid}_text`]: 'Fragile' });
  const paid = await makeField(ada, list, 'Paid', 'Checkbox');
  // the data SDK finds out which values the new row needs to match the filter
  const filter = { AND: { TERMS: [{ elementId: paid.id, modus: 'equals', checked: 'notSelected' }] } };
  // Seven characters at 30 ms apart take about 210 ms, less than the 300 given here, so the typing
  // is meant to run ahead of the new row.
  await delaySdk(page, 300);
  await openAs(page, ada, await makeView(ada, list, listViewModi.TABLE, 'Unpaid', { filter, [notes.uuid]: { isHidden: false } }));
  await page.locator(`[role="gridcell"][list-element-uuid="${notes.uuid}"]`).click();
  // The notes cell of the first entry is now being edited. This is where the text would land if
  // the click below did not move the input in time.
  await expect(page.locator('[role="gridcell"] input')).toBeFocused();
  await page.locator('.tavrin-table-view-canvas .tavrin-collection-row--add-entry').click({ position: { x: 180, y: 12 } });
  await page.keyboard.type('Second\n', { delay: 30 });
  const read = async () =>
    (await ask(ada, 'POST', `lists/${list.id}/entries/filter`, { filter: null, limit: 9 })).map((entry: any) => entry[list.titleKey]);
  // The new title must arrive complete: a lost first letter would show here.
  await expect.poll(read).toEqual(['First', 'Second']);
  // The cell that had the focus before the click must keep its text.
  expect((await ask(ada, 'GET', `lists/${list.id}/entries/${first.id}`))[`${notes.uuid}_text`]).toBe('Fragile');
});
