/*
 * Browser journeys for files attached to list entries: previewing, deleting and restoring,
 * exporting, and adding them as a visitor. Most of the data is first created over the service's
 * HTTP API, and then the page is opened and driven like a user would. makeListWithFiles is the
 * shared starting point, and the ids it returns keep the upload order, which later steps rely on.
 * Locators such as preview and row are looked up afresh at each use, so one locator follows
 * whichever dialog is on top. Results are checked on screen, in downloaded bytes, or by asking the
 * service again.
 */
import { readFile } from 'node:fs/promises';
import * as xlsx from '@e965/xlsx';
import type { Locator, Page } from '@playwright/test';
import { strFromU8, strToU8, unzipSync, zipSync } from 'fflate';
import Papa from 'papaparse';
import { listViewModi } from '../../src/shared/constants/views';
import { expectAccessible } from '../fixtures/accessibility';
import { topDialog } from '../fixtures/dialogs';
import { urlOf } from '../fixtures/editions';
import { expect, test } from '../fixtures/journey';
import { makeEntry, makeField, makeList, makeView } from '../fixtures/lists';
import { goOffline, startNetwork } from '../fixtures/network';
import { addMicrophone, details, field, openAs, titles } from '../fixtures/screens';
import { ask, disturb, signUp } from '../fixtures/service';

type Upload = [name: string, type: string, content: string | Uint8Array];

/**
 * The width of 900 is what later checks compare with naturalWidth, so the two must change
 * together.
 */
const picture = '<svg xmlns="http://www.w3.org/2000/svg" width="900" height="600"><circle cx="450" cy="300" r="280" fill="teal"/></svg>';
/**
 * An archive member opens a second preview over the first, and last() picks the one added latest
 * to the page.
 */
const preview = (page: Page) => page.locator('.tavrin-file-preview-dialog').last();
/**
 * A string name matches any part of a button's label, ignoring case. Where one label contains
 * another, callers pass an anchored pattern such as /^Download$/.
 */
const row = (page: Page, name: string | RegExp) => topDialog(page).getByRole('button', { name });

/**
 * Signs up a user, creates a list with a Files field called Papers, uploads the contents and
 * attaches them to one entry. With no uploads, the entry is still made, with an empty id array.
 */
async function makeListWithFiles(service: { url: string }, uploads: Upload[], title = 'Press kit') {
  const user = await signUp(service, 'Mara');
  const list = await makeList(user);
  const field = await makeField(user, list, 'Papers', 'Files');
  const ids: number[] = [];
  // Uploads run one after another, so ids[1] belongs to the second upload. The export test needs
  // this to block one particular file.
  for (const [name, type, content] of uploads) {
    const body = new FormData();
    body.append('file', new Blob([content as BlobPart], { type }), name);
    // No content type is set here, because fetch adds the multipart boundary itself when the body
    // is FormData.
    const headers = { authorization: `Bearer ${user.token}` };
    const response = await fetch(`${service.url}/api/v1/lists/${list.id}/elements/${field.id}/files`, { method: 'POST', body, headers });
    // The service answers with an array, and its first item is the uploaded file. An answer of
    // another shape throws here, before the page is opened.
    ids.push((await response.json())[0].id);
  }
  const entry = await makeEntry(user, list, title, { [`${field.uuid}_files`]: ids });
  return { user, list, entry, ids };
}

async function download(page: Page, control: Locator) {
  // Waiting for the download starts before the click. The other way round, a quick download could
  // fire its event before anyone listens.
  const [saved] = await Promise.all([page.waitForEvent('download'), control.click()]);
  return { name: saved.suggestedFilename(), bytes: await readFile(await saved.path()) };
}

function makeWorkbook() {
  // Two sheets with a header row and one body row each, so that switching sheets visibly changes
  // the single body cell from "October rent" to "November rent".
  const book = xlsx.utils.book_new();
  for (const month of ['October', 'November'])
    xlsx.utils.book_append_sheet(book, xlsx.utils.aoa_to_sheet([['Item'], [`${month} rent`]]), month);
  // With type 'array' the library returns an ArrayBuffer, which is wrapped to fit Upload.
  return new Uint8Array(xlsx.write(book, { type: 'array' }));
}

/**
 * A Word document is a ZIP archive, and this one holds just the main part with a single paragraph.
 */
const wordDocument = zipSync({
  'word/document.xml': strToU8(
    '<w:document xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"><w:body><w:p><w:r><w:t>Dear guests</w:t></w:r></w:p></w:body></w:document>',
  ),
});

test('the preview steps through files of every type, and says if it cannot show one', async ({ page, service }) => {
  const office = 'application/vnd.openxmlformats-officedocument';
  // Folder b is added before a, yet the preview is expected to list z.txt, a's y.txt and then b's
  // x.txt. The zero-byte file in a is not among the expected titles.
  const archive = zipSync({
    b: { 'x.txt': strToU8('inside b') },
    a: { 'y.txt': strToU8('y'), empty: new Uint8Array() },
    'z.txt': strToU8('z'),
  });
  // The order matters: the test walks through the files in this sequence. Several contents are
  // awkward on purpose of the checks below: markup in plain text, a script in Markdown, a code
  // fence inside JavaScript, a line break in a CSV cell. large.txt has 10 × 1024 × 1024 + 1 =
  // 10,485,761 characters.
  const { user, list } = await makeListWithFiles(service, [
    ['circle.svg', 'image/svg+xml', picture],
    ['notes.txt', 'text/plain', '<b>not bold</b>'],
    ['readme.md', 'text/markdown', '# Title\n\nSome *text*<script>document.title = "run"</script>'],
    ['main.js', 'text/javascript', 'const fence = `\n```\n# no heading\n`;'],
    ['table.csv', 'text/csv', 'Name;Note\nMilk;"two\nlines"'],
    ['budget.xlsx', `${office}.spreadsheetml.sheet`, makeWorkbook()],
    ['letter.docx', `${office}.wordprocessingml.document`, wordDocument],
    ['kit.zip', 'application/zip', archive],
    ['damaged.zip', 'application/zip', 'no archive'],
    ['damaged.png', 'image/png', 'no picture'],
    ['damaged.pdf', 'application/pdf', 'no document'],
    ['large.txt', 'text/plain', 'x'.repeat(10 * 1024 * 1024 + 1)],
    ['talk.ppt', 'application/vnd.ms-powerpoint', 'slides'],
  ]);
  await openAs(page, user, list.path);
  await titles(page).click();
  await details(page).locator('.tavrin-ui-list__row', { hasText: 'circle.svg' }).locator('.tavrin-ui-list__row__left').click();
  const content = preview(page).locator('.tavrin-file-preview-dialog__content');
  const next = () => page.keyboard.press('ArrowRight');

  // A picture that fails to decode has a natural width of 0, so 900 shows that it was really
  // loaded.
  await expect(content.locator('img')).toHaveJSProperty('naturalWidth', 900);
  await expect(preview(page)).toHaveCSS('color-scheme', 'dark');
  await expectAccessible(page);
  await next();
  // The tags must appear as text. If they were parsed as HTML, the text would be just "not bold".
  await expect(content).toHaveText('<b>not bold</b>');
  await next();
  await expect(content.getByRole('heading')).toHaveText('Title');
  await expect(content.locator('script')).toHaveCount(0);
  await next();
  await expect(content.locator('.hljs-keyword')).toHaveText('const');
  // The source contains a line of three backticks. If the code were shown by wrapping it in a
  // Markdown fence of that length, the fence would end there and "# no heading" would turn into a
  // heading.
  await expect(content.getByRole('heading')).toHaveCount(0);
  await expectAccessible(page);
  await next();
  // The semicolon has to be recognised as the separator, and the quoted line break must stay
  // inside its cell. toHaveText collapses whitespace, so the break compares as a space.
  await expect(content.locator('td')).toHaveText(['Milk', 'two lines']);
  await next();
  await row(page, 'Sheet: October').click();
  await row(page, 'November').click();
  await expect(content.locator('td')).toHaveText(['November rent']);
  await expectAccessible(page);
  await preview(page).getByRole('button', { name: 'Next file' }).click();
  await expect(content).toHaveText('Dear guests');

  await next();
  await expect(content.locator('.tavrin-ui-list__row__title')).toHaveText(['z.txt', 'y.txt', 'x.txt']);
  await expectAccessible(page);
  await content.getByText('x.txt').click();
  await expect(content).toHaveText('inside b');
  // The topmost dialog handles the keys.
  await next();
  await page.keyboard.press('Escape');
  // The arrow key pressed over x.txt must not reach the preview beneath. Had it done so, this
  // heading would read damaged.zip.
  await expect(preview(page).getByRole('heading').first()).toHaveText('kit.zip');

  for (const name of ['damaged.zip', 'damaged.png', 'damaged.pdf']) {
    await preview(page).getByRole('button', { name: 'Next file' }).click();
    // The three damaged files give the same alert, so the heading is checked first. Otherwise the
    // alert of the previous file could satisfy the next check.
    await expect(preview(page).getByRole('heading')).toHaveText(name);
    await expect(content.getByRole('alert')).toContainText('This file cannot be shown');
  }
  await expectAccessible(page);
  await next();
  await expect(content).toContainText('This file is large');
  await next();
  await expect(content).toHaveText('There is no preview for this file');
  await preview(page).getByRole('button', { name: 'Delete' }).click();
  // The confirmation button has the same name as the one in the preview, so the search is limited
  // to the alert dialog.
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click();
  await expect(preview(page)).toHaveCount(0);
  await expect(details(page).locator('.tavrin-ui-list__row', { hasText: 'talk.ppt' })).toHaveCount(0);
});

test('a file that is deleted in its preview is in the activity of its entry, and can be restored to its place', async ({
  page,
  service,
}) => {
  const names = ['plan.txt', 'menu.txt', 'guests.txt'];
  const uploads = names.map((name): Upload => [name, 'text/plain', name]);
  const { user, list, entry } = await makeListWithFiles(service, uploads);
  // The field is added after the entry exists, so the entry starts without a value and shows "No
  // number".
  const hours = `${(await makeField(user, list, 'Hours', 'Number')).uuid}_number`;
  const readEntry = () => ask(user, 'GET', `lists/${list.id}/entries/${entry.uuid}`);
  const shownNames = details(page).locator('.tavrin-ui-list__row', { hasText: '.txt' }).locator('.tavrin-ui-list__row__title');
  const heading = preview(page).getByRole('heading').first();
  // Waiting for the heading makes sure that a preceding arrow key has taken effect, so the
  // intended file is deleted. It returns once the preview has closed.
  const deleteShown = async (name: string) => {
    await expect(heading).toHaveText(name);
    await preview(page).getByRole('button', { name: 'Delete' }).click();
    await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click();
    await expect(preview(page)).toHaveCount(0);
  };
  await openAs(page, user, list.path);
  await titles(page).click();
  await page.getByRole('button', { name: 'No number' }).click();
  await page.keyboard.type('40');
  await page.keyboard.press('Enter');
  // The number has to be stored before the deletion, so that the later undo has an earlier change
  // it could wrongly take back.
  await expect.poll(async () => (await readEntry())[hours]).toBe(40);

  await shownNames.first().click();
  await expect(heading).toHaveText('plan.txt');
  await page.keyboard.press('ArrowRight');
  await deleteShown('menu.txt');
  await expect(shownNames).toHaveText(['plan.txt', 'guests.txt']);
  // The rows no longer show menu.txt, so its name in the details must come from elsewhere, namely
  // the activity.
  await expect(details(page)).toContainText('menu.txt');
  await page.keyboard.press('Control+z');
  // The comparison includes the order: menu.txt has to return between the other two, not at the
  // end.
  await expect(shownNames).toHaveText(names);
  expect((await readEntry())[hours]).toBe(40);

  await page.goto(await makeView(user, list, listViewModi.FILES, 'Files'));
  await page.getByText('plan.txt').click();
  await expect(heading).toHaveText('plan.txt');
  // No file order is assumed for this view, so the test steps until guests.txt is shown. Holding
  // the key for 100 ms gives the heading time to change before it is read again.
  while ((await heading.innerText()) !== 'guests.txt') await page.keyboard.press('ArrowRight', { delay: 100 });
  await deleteShown('guests.txt');
  await expect(page.getByText('guests.txt')).toHaveCount(0);
  await page.keyboard.press('Control+z');
  await expect(page.getByText('guests.txt')).toBeVisible();
});

test('exports a list as CSV, JSON and PDF, and as an archive with its files', { tag: '@offline' }, async ({ page, service }) => {
  // The quotes and comma need escaping in CSV, the "../" would climb a folder if used as a path,
  // and the two scripts test the encoding.
  const title = '../Καλημέρα, "мир"';
  const uploads: Upload[] = ['kept.txt', 'lost.txt'].map((name) => [name, 'text/plain', `about ${name}`]);
  const { user, list, entry, ids } = await makeListWithFiles(service, uploads, title);
  await ask(user, 'POST', `users/me/lists/${list.id}/entries/${entry.uuid}/activities`, { uuid: crypto.randomUUID(), message: 'Привет' });
  // The page is opened through this address instead of the service's own, so that goOffline can
  // cut its connection at the end.
  const network = await startNetwork(service.url);
  await openAs(page, user, network.url + list.path);
  await page.getByRole('button', { name: 'List settings' }).click();
  // Expects the list of export formats to be open and leaves the finished export on screen, so a
  // caller has to go Back before the next format.
  async function exportAs(format: string) {
    await row(page, `Export as ${format}`).click();
    await row(page, `Generate ${format}`).click();
    return download(page, row(page, /^Download$/));
  }

  const csv = await exportAs('CSV');
  expect(csv.name).toBe('Errands.csv');
  // Row 0 holds the column names and row 1 the entry. Parsing has to give back the exact title,
  // with its quotes and comma.
  expect(Papa.parse<string[]>(csv.bytes.toString()).data[1]).toContain(title);
  await expect(page.getByRole('switch', { name: 'Include comments' })).toBeChecked();
  await expectAccessible(page);

  // Makes the second file, lost.txt, unavailable to the page while kept.txt still loads.
  await page.route(`**/files/${ids[1]}`, (route) => route.fulfill({ status: 404, body: '' }));
  await row(page, 'Download with the files').click();
  await expect(page.getByRole('dialog', { name: 'Export files' })).toContainText('lost.txt');
  await expectAccessible(page);
  const zip = unzipSync((await download(page, row(page, 'Continue'))).bytes);
  // Folder entries in the archive end with a slash and are dropped, leaving the files.
  const paths = Object.keys(zip).filter((path) => !path.endsWith('/'));
  // [^/]* admits no slash around the Greek word, so the title must fill one folder name and its
  // "../" must not add a level.
  expect(paths).toEqual(['Errands.csv', expect.stringMatching(/^Files\/Entries\/[^/]*Καλημέρα[^/]*\/Papers\/kept\.txt$/)]);
  expect(strFromU8(zip[paths[1]])).toBe('about kept.txt');
  // The later ZIP export expects both text files, so lost.txt has to be available again.
  await page.unrouteAll();

  await row(page, /^Back$/).click();
  // Parsing and writing again proves that the JSON is valid, and finds the comment even if the
  // file spells its letters as escapes.
  expect(JSON.stringify(JSON.parse((await exportAs('JSON')).bytes.toString()))).toContain('Привет');
  await row(page, /^Back$/).click();
  // latin1 turns each byte into one character, so binary content can be searched as text.
  const pdf = (await exportAs('PDF')).bytes.toString('latin1');
  expect(pdf).toMatch(/^%PDF-/);
  expect(pdf).toContain('/FontName /Roboto');

  await row(page, /^Back$/).click();
  await row(page, 'Export files').click();
  const failure = page.getByText('This did not work.');
  // Requests below this list are refused until disturb is called with an empty array. The second
  // attempt then runs in the same dialog, and must also clear the failure message.
  await disturb(service, [{ request: `/api/v1/lists/${list.id}/`, kind: 'refuse' }]);
  await row(page, 'Generate ZIP').click();
  await expect(failure).toBeVisible();
  await disturb(service, []);
  await row(page, 'Generate ZIP').click();
  const files = await download(page, page.getByRole('button', { name: 'Download', exact: true }));
  expect([files.name, Object.keys(unzipSync(files.bytes)).filter((path) => path.endsWith('.txt')).length]).toEqual(['Errands.zip', 2]);
  await expect(failure).toHaveCount(0);

  await row(page, /^Back$/).click();
  await row(page, 'Export as CSV').click();
  // The connection is cut after the export dialog is open, so generating is the step that meets
  // the offline state.
  await goOffline(page, network);
  await row(page, 'Generate CSV').click();
  await expect(page.getByText('This needs a connection, and you are offline.')).toBeVisible();
  network.close();
});

test('a visitor who may edit a published list adds photos, a drawing and a recording to an entry', async ({ page, browser, service }) => {
  const { user, list } = await makeListWithFiles(service, [], 'Cake');
  await ask(user, 'PUT', `lists/${list.id}/publish`, { roleId: 'listUser' });
  await addMicrophone(page);
  // The visitor opens the public address without openAs, so no user is passed for this page.
  await page.goto(urlOf(service, 'public') + list.path);
  await titles(page).click();
  const add = async (source: string) => {
    await field(page, 'Papers').getByRole('button', { name: 'Add files' }).click();
    await topDialog(page).getByText(source, { exact: true }).click();
  };
  // The promise is created before the click and awaited after it, so the chooser's event cannot be
  // missed.
  const chooser = page.waitForEvent('filechooser');
  await add('Choose a file');
  const photo = { mimeType: 'image/svg+xml', buffer: Buffer.from(picture) };
  await (await chooser).setFiles(['front.svg', 'side.svg', 'top.svg'].map((name) => ({ name, ...photo })));
  await add('Drawing');
  // Dragging from the centre of the canvas to a point near its corner draws one stroke.
  await page.locator('canvas.upper-canvas').dragTo(page.locator('canvas.upper-canvas'), { targetPosition: { x: 40, y: 40 } });
  await topDialog(page).locator('.tavrin-ui-dialog__header').getByRole('button').last().click();
  await expect(field(page, 'Papers')).toContainText('Drawing');
  await add('Record audio');
  // Waits until the timer shows a second, so there is something recorded to save.
  await expect(topDialog(page)).toContainText('0:01');
  await topDialog(page).getByRole('button', { name: 'Save' }).click();

  const names = (reader: Page) => field(reader, 'Papers').locator('[file-id] .tavrin-ui-list__row__title');
  // Three pictures, a drawing and a recording make five. The same count after the reload shows
  // that they were stored.
  await expect(names(page)).toHaveCount(5);
  await page.reload();
  await titles(page).click();
  await expect(names(page)).toHaveCount(5);
  // A new context shares no cookies or storage with the visitor, so the owner sees what the
  // service holds.
  const owner = await (await browser.newContext({ baseURL: service.url })).newPage();
  await openAs(owner, user, list.path);
  await titles(owner).click();
  // The recording's name is not fixed here: /./ accepts one with at least one character.
  await expect(names(owner)).toHaveText(['front.svg', 'side.svg', 'top.svg', 'Drawing.png', /./]);
  await names(owner).first().click();
  await expect(preview(owner).locator('img')).toHaveJSProperty('naturalWidth', 900);
});
