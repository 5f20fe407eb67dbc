/*
 * Takes data from outside the app through the import dialogs and checks the lists that result, for
 * CSV text, online services, a Wunderlist file and calendars. Each test begins with start, which
 * signs in a new user with one list, and most then open the choice of sources with showImporters.
 * Sources that need permission go through answerConsent, while files are built in memory by
 * chooseFile. Results are read from the page, from the service or from a new CSV export.
 */
import { readFileSync } from 'node:fs';
import type { Page } from '@playwright/test';
import Papa from 'papaparse';
import { expectAccessible } from '../fixtures/accessibility';
import { front, topDialog } from '../fixtures/dialogs';
import { expect, test } from '../fixtures/journey';
import { makeEntry, makeField, makeList } from '../fixtures/lists';
import { answerConsent } from '../fixtures/outsideServices';
import { signIn, titles } from '../fixtures/screens';
import { ask, signUp, type TestService } from '../fixtures/service';

/**
 * Looks in the front layer and takes the last visible match. A plain string matches part of a name
 * regardless of case, so anchored patterns such as /^Import$/ are used where a longer name would
 * match too.
 */
const button = (page: Page, name: string | RegExp) => front(page).getByRole('button', { name }).filter({ visible: true }).last();
const importButton = (page: Page) => button(page, /^Import$/);
/**
 * Hands the text to the last file input of the top dialog without a file on disk. The type is
 * text/plain even for names ending in .csv or .json.
 */
const chooseFile = (page: Page, name: string, text: string) =>
  topDialog(page)
    .locator('input[type=file]')
    .last()
    .setInputFiles({ name, mimeType: 'text/plain', buffer: Buffer.from(text) });

async function start(page: Page, service: TestService) {
  const mara = await signUp(service, 'Mara');
  const list = await makeList(mara);
  await signIn(page, mara);
  return { mara, list };
}

async function showImporters(page: Page) {
  await button(page, 'New list').click();
  await button(page, 'Bring in a list').click();
}

test('imports a CSV file and pasted rows as lists', async ({ page, service }) => {
  await start(page, service);
  await showImporters(page);
  // An array makes toHaveText check the number and the order of the buttons as well as their
  // texts.
  await expect(topDialog(page).getByRole('button', { name: /Trello|Wunderlist|Asana|To Do|CSV|Calendar/ })).toHaveText([
    'Trello',
    'Wunderlist',
    'Asana',
    'Microsoft To Do',
    'CSV',
    'Calendar sync',
  ]);
  await button(page, 'CSV').click();
  await expect(button(page, 'Preview')).toBeDisabled();
  await button(page, 'Fill in an example').click();
  await expectAccessible(page);
  await button(page, 'Preview').click();
  await expect(page.getByRole('cell', { name: 'Build spaceship' })).toBeVisible();
  await button(page, 'Back').click();

  // The sample combines a byte order mark, semicolons, a quoted cell with a separator, doubled
  // quotes and a line break, markup, and an empty last cell. It must give two entries, although
  // the first one spans two lines of text.
  await chooseFile(
    page,
    'shop.csv',
    '\uFEFFArticle;Price;Delivery\r\n"Poster; ""large""\nblue";€12.00;2026-10-30\r\n<b>Tar soap</b>;€6.90;\r\n',
  );
  // The file has no space in '€12.00', so this cell shows a formatted amount and not the raw text.
  await expect(page.getByRole('cell', { name: '€ 12.00' })).toBeInViewport();
  await expectAccessible(page);
  await button(page, /^Separator/).click();
  // A wrong separator has to block the import, and choosing the semicolon again must release it
  // without a new upload.
  await button(page, 'Space').click();
  await expect(page.getByText('Try another separator')).toBeVisible();
  await expect(importButton(page)).toBeDisabled();
  await expectAccessible(page);
  await button(page, /^Separator/).click();
  await button(page, 'Semicolon (;)').click();
  await expect(importButton(page)).toBeEnabled();

  // Aborts just the first request. The dialog has to keep its data, because the second click on
  // the same button must succeed.
  await page.route('**/import/csv', (route) => route.abort(), { times: 1 });
  await importButton(page).click();
  await expect(page.getByText('This works again as soon as you are online.')).toBeVisible();
  await importButton(page).click();
  await expect(page).toHaveURL(/\/c\/.*shop/);
  // The tags must appear as literal text in the title. The pattern allows any white space where
  // the cell had its line break.
  await expect(titles(page)).toHaveText([/Poster; "large"\s+blue/, '<b>Tar soap</b>']);
  await expect(page.getByRole('dialog')).toHaveCount(0);
});

test('the CSV export of a list can be imported with the same values', async ({ page, service }) => {
  const { mara, list } = await start(page, service);
  const price = await makeField(mara, list, 'Price', 'Number');
  const delivery = await makeField(mara, list, 'Delivery', 'Date');
  // These values are easily damaged on the way: a title with quotes, a comma, a semicolon and a
  // line break here, and below a leading equals sign, accents, a negative number and 3 February,
  // which would change if day and month were swapped.
  await makeEntry(mara, list, 'Poster; "large",\nblue', { [`${price.uuid}_number`]: 1240, [`${delivery.uuid}_date`]: '2026-10-30' });
  await makeEntry(mara, list, '=Crème brûlée', { [`${price.uuid}_number`]: -7, [`${delivery.uuid}_date`]: '2026-02-03' });
  async function exportCsv() {
    await button(page, 'List settings').click();
    await button(page, 'Export as CSV').click();
    await button(page, 'Generate CSV').click();
    // Starts waiting before the click, as the download event could otherwise pass unnoticed. The
    // promise is awaited only afterwards.
    const download = page.waitForEvent('download');
    await button(page, /^Download$/).click();
    return readFileSync(await (await download).path(), 'utf8');
  }
  await page.goto(list.path);
  const exported = await exportCsv();
  // Picks the cells by column name, so further columns or another column order do not affect the
  // comparison.
  const valuesOf = (csv: string) =>
    Papa.parse<Record<string, string>>(csv, { header: true }).data.map(({ Title, Price, Delivery }) => [Title, Price, Delivery]);
  expect(valuesOf(exported)[0]).toEqual(['Poster; "large",\nblue', '1240.00', '10/30/2026']);

  await page.goto('/');
  await showImporters(page);
  await button(page, 'CSV').click();
  await chooseFile(page, 'copy.csv', exported);
  await importButton(page).click();
  await expect(page).toHaveURL(/\/c\/.*copy/);
  await expect(titles(page)).toHaveText([/Poster; "large",\s+blue/, '=Crème brûlée']);
  // Exports the imported copy again and compares it with the first export, so both sides have the
  // same number and date format.
  expect(valuesOf(await exportCsv())).toEqual(valuesOf(exported));
});

test('adds 10,000 rows to a list as soon as every cell is valid', async ({ page, service }) => {
  // Triples the time limit of this test, which has to cover 10,000 rows.
  test.slow();
  const { mara, list } = await start(page, service);
  await makeField(mara, list, 'Insurance', 'Number');
  const arrives = await makeField(mara, list, 'Arrives', 'Date');
  await page.goto(list.path);
  await button(page, 'List settings').click();
  await page
    .locator('.tavrin-hub')
    .getByRole('button', { name: /^(Settings|General)/ })
    .first()
    .click();
  await button(page, /Import .*CSV/).click();
  await expect(page.getByText('No file yet.')).toBeVisible();
  await expectAccessible(page);
  // The quote before 'b' is never closed, which makes the text invalid as CSV.
  await chooseFile(page, 'broken.csv', 'a,"b\nc');
  await expect(page.getByText('This file could not be read as CSV.')).toBeVisible();

  // Date.UTC carries surplus days into the next month: index 0 gives 2026-01-01 and index 31 gives
  // 2026-02-01. Staying in UTC throughout keeps the local time zone from shifting the day.
  const day = (index: number) => new Date(Date.UTC(2026, 0, 1 + index)).toISOString().slice(0, 10);
  // Only the 'Insurance' column is broken, in its first three cells. 'Value' holds a number in
  // every row, so it can take its place later.
  const rows = Array.from({ length: 10_000 }, (_, index) => `Object ${index},${index < 3 ? 'unknown' : index},${index},${day(index)}`);
  // With the header in row 1 and the empty line in row 2, 'Object 0' is in row 3. The three bad
  // cells are therefore reported as rows 3, 4 and 5.
  await chooseFile(page, 'loans.csv', ['title,Insurance,Value,Arrives', '', ...rows].join('\n'));
  // The message uses the row numbers of a spreadsheet, where empty lines count.
  await expect(page.getByText('3 rows cannot be read: 3 (unknown), 4 (unknown), 5 (unknown)')).toBeVisible();
  await expect(importButton(page)).toBeDisabled();
  await expectAccessible(page);
  // Pointing the 'Insurance' field at the 'Value' column removes the three errors, and all 10,000
  // rows become importable.
  await button(page, /^Insurance/).click();
  await button(page, /^Value$/).click();
  await expect(page.getByText('10,000 entries')).toBeVisible();
  await button(page, 'Add a field').click();
  await page.getByRole('dialog', { name: 'New field' }).getByLabel('Name', { exact: true }).fill('Lender');
  await button(page, 'Create').click();
  // The file has no column for the new field. It stays unassigned and must not block the import.
  await expect(button(page, /^Lender\s*No column/)).toBeVisible();
  await expectAccessible(page);
  await importButton(page).click();
  await expect(page.getByRole('dialog', { name: 'Import from CSV' })).toHaveCount(0, { timeout: 30_000 });
  // The closed dialog does not prove that the entries are stored, so the count is polled on the
  // service with a limit of its own.
  await expect.poll(() => ask(mara, 'GET', `lists/${list.id}/statistics`), { timeout: 60_000 }).toMatchObject({ entriesTotal: 10_000 });
  const [first] = await ask(mara, 'POST', `lists/${list.id}/entries/filter`, { filter: null, limit: 1 });
  expect(first).toMatchObject({ displayString: 'Object 0', [`${arrives.uuid}_date`]: '2026-01-01' });
});

test('imports boards and projects in the background, and lists both services as connected in the profile', async ({ page, service }) => {
  await start(page, service);
  await showImporters(page);
  await answerConsent(page, button(page, 'Trello'));
  await page.getByRole('checkbox', { name: 'Garden' }).click();
  await page.getByRole('checkbox', { name: 'Museum shop' }).click();
  await expectAccessible(page);
  await importButton(page).click();
  await expect(page.getByText('Imported: 2 / 2')).toBeVisible();
  await button(page, /^OK/).click();

  await showImporters(page);
  // Refuses first, to check that a failed connection is reported and that the same source can be
  // connected on the next attempt.
  await answerConsent(page, button(page, 'Asana'), 'Refuse');
  await expect(page.getByText('Asana could not be connected.')).toBeVisible();
  await button(page, /^OK/).click();
  await showImporters(page);
  await answerConsent(page, button(page, /^Asana$/));
  await button(page, 'Summer timetable').click();
  // Comes after the click on 'Summer timetable', when the projects are loaded. Before that, a
  // count of zero would prove nothing.
  await expect(page.getByText('Former clients')).toHaveCount(0);
  await expectAccessible(page);
  await importButton(page).click();
  await expect(page.getByText('Imported: 1 / 1')).toBeVisible();
  await expect(page.getByRole('main').getByText('Summer timetable')).toHaveCount(1);
  await button(page, /^OK/).click();

  // the stored token is used, without a second pop-up
  await showImporters(page);
  await button(page, /^Trello$/).click();
  // 'Garden' was imported above, so the dialog now offers it as a link to the existing list.
  const earlierImport = topDialog(page).getByRole('link', { name: 'Garden' });
  await expect(earlierImport).toBeVisible();
  await expectAccessible(page);
  await earlierImport.click();
  await expect(titles(page)).toHaveText(['Sow the beans', 'Plant the tulips']);

  await page.getByRole('navigation', { name: 'Main navigation' }).getByRole('button').last().click();
  await button(page, 'Integrations').click();
  const trello = page.getByRole('switch', { name: 'Trello' });
  await expect(page.getByRole('switch', { name: 'Asana' })).toBeChecked();
  await expect(trello).toBeChecked();
  // Switching off disconnects at once, whereas switching on again goes through the consent step.
  await trello.click();
  await expect(trello).not.toBeChecked();
  await answerConsent(page, trello);
  await expect(trello).toBeChecked();
});

test('imports To Do folders and a Wunderlist export as lists, without completed tasks', async ({ page, service }) => {
  await start(page, service);
  await showImporters(page);
  await answerConsent(page, button(page, 'Microsoft To Do'));
  await page.getByText('Home', { exact: true }).last().hover();
  await page.getByRole('button', { name: 'Select all' }).first().click();
  await expect(page.getByRole('checkbox', { name: 'Repairs' })).toBeChecked();
  await expect(button(page, 'Deselect all')).toBeVisible();
  await expectAccessible(page);
  await importButton(page).click();
  await expect(page.getByRole('main').getByText('Groceries')).toBeVisible();

  await showImporters(page);
  await button(page, 'Wunderlist').click();
  await expect(button(page, 'No, thanks')).toBeVisible();
  await expectAccessible(page);
  await button(page, 'No, thanks').click();
  await expect(page.getByRole('link', { name: 'the export page' })).toHaveAttribute('href', /about-us/);
  await expectAccessible(page);
  // This is valid JSON but an object, so it passes the parser and must be turned down for its
  // shape.
  await chooseFile(page, 'Tasks.json', '{}');
  await expect(page.getByText('Invalid data, must be an array of wunderlist lists.')).toBeVisible();
  await page.getByRole('alert').getByRole('button', { name: /^OK/ }).click();
  // One open and one completed task: only 'Tent' may arrive in the list.
  const tasks = [
    { title: 'Tent', completed: false },
    { title: 'Map', completed: true },
  ];
  const folder = { directoryPath: 'trips', title: 'Trips' };
  await chooseFile(
    page,
    'Tasks.json',
    JSON.stringify([
      { id: 1, title: 'inbox', directoryPath: 'inbox', tasks: [] },
      { id: 2, title: 'Camping', folder, tasks },
    ]),
  );
  await expect(page.getByRole('checkbox', { name: 'Inbox' })).toBeVisible();
  await page.getByRole('checkbox', { name: 'Camping' }).click();
  await expectAccessible(page);
  await importButton(page).click();
  await page.getByRole('main').getByText('Camping').click();
  await expect(titles(page)).toHaveText(['Tent']);
  await expect(page.locator('.tavrin-badge-checkbox')).toHaveCount(1);
});

test('imports a calendar as a list', async ({ page, service }) => {
  await start(page, service);
  await showImporters(page);
  await button(page, 'Calendar sync').click();
  await expect(button(page, 'Next')).toBeDisabled();
  await page.getByLabel('Name', { exact: true }).fill('Rehearsals');
  await expectAccessible(page);
  // The name has to be filled in before this step, as 'Next' is disabled without it. The calendar
  // can be chosen only after consent.
  await answerConsent(page, button(page, 'Next'));
  await button(page, /^Calendar\s*Create/).click();
  await button(page, 'Choir').click();
  await button(page, /^Connect$/).click();
  await expect(titles(page)).toHaveText(['Rehearsal']);
  await expect(page.getByTitle('Connected with a calendar')).toBeVisible();
});

test('shows the calendar wizard, and a message on a list whose import is still running', async ({ page, service }) => {
  const { list } = await start(page, service);
  // No control opens the wizard, and the local server imports too quickly for a click during the import.
  await page.evaluate(async ({ workspaceId }) => {
    const { makeDialog } = (window as any).angular.element(document.documentElement).injector().get('tavrinLazyLoad');
    const parameters = { workspace: { id: workspaceId }, onCreationComplete() {}, onCancel() {} };
    (await makeDialog('tavrin.dialogs', 'CreateListFromCalendarSyncDialog')(parameters)).open();
  }, list);
  await page.getByLabel('Name', { exact: true }).fill('Rehearsals');
  await expectAccessible(page);
  await answerConsent(page, button(page, 'Google Calendar'));
  await button(page, 'Choir').click();
  await expectAccessible(page);

  // Shows the message for the ordinary list made by start; no import is running.
  await page.evaluate((building) => {
    const injector = (window as any).angular.element(document.documentElement).injector();
    injector.get('ListImportInProgressDialog')({ list: building }).open();
  }, list);
  await expect(page.getByText('This list is still being filled.')).toBeVisible();
  await expectAccessible(page);
});
