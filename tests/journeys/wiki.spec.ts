/*
 * Browser journeys through the wiki view of a list, which shows entries as pages beside a
 * navigation and lets users write in them. Many of the tests start from the small handbook that
 * makeWiki builds through the service. They then act in the page as a user would and compare two
 * things: what the page shows, through the locator functions, and what the service has stored,
 * through readTours. Changes by a second user are sent straight to the service, and the tests wait
 * until these show in the page before they go on, since the order of the two decides the outcome.
 */
import { randomUUID } from 'node:crypto';
import type { Page } from '@playwright/test';
import { expectAccessible } from '../fixtures/accessibility';
import { openDialogs, topDialog } from '../fixtures/dialogs';
import { urlOf } from '../fixtures/editions';
import { expect, test } from '../fixtures/journey';
import { makeEntry, makeField, makeList, makeView, shareList } from '../fixtures/lists';
import { goOffline, startNetwork } from '../fixtures/network';
import { details, lostText, lostTexts, openAs, phone, titles } from '../fixtures/screens';
import { ask, disturb, signUp, type TestUser } from '../fixtures/service';

/**
 * Builds three pages in two categories: Harbour and Salt in Rooms, Tours in Visitors. The tests
 * rely on these names, their order and the text "At noon" of Tours, so a change here affects many
 * expected lists. The returned path opens the list directly in the wiki view.
 */
async function makeWiki(user: TestUser) {
  const list = await makeList(user, { name: 'Handbook' });
  const text = await makeField(user, list, 'Text', 'Textfield');
  const predefinedCategories = ['Rooms', 'Visitors'].map((name) => ({ uuid: randomUUID(), name, colorHex: '#3a6ea5' }));
  const topic = await makeField(user, list, 'Topic', 'Categories', { predefinedCategories });
  // The categories were sent with a uuid, but an entry refers to them by the numeric id that the
  // service has given them. They are therefore taken from the answer, in the order in which they
  // were sent.
  const [rooms, visitors] = Reflect.get(topic, 'elementData').predefinedCategories;
  const write = (title: string, { id }: { id: number }, content: string, textType: string) =>
    makeEntry(user, list, title, {
      [`${topic.uuid}_categories`]: [id],
      [`${text.uuid}_text`]: content,
      [`${text.uuid}_textType`]: textType,
    });
  // The two texts of Rooms differ in their type. In the markdown of Harbour, the image would throw
  // an error if its handler ever ran; in the plain text of Salt, the tags must stay visible as
  // characters.
  await write('Harbour', rooms, '## Before opening\n\nRead the **hygrometer**. <img src=x onerror="throw 1">', 'markdown');
  await write('Salt', rooms, '<b>as typed</b>', 'plain');
  const tours = await write('Tours', visitors, 'At noon', 'plain');
  const view = await ask(user, 'POST', `users/me/lists/${list.id}/views`, {
    uuid: randomUUID(),
    type: 13,
    name: 'Wiki',
    isPublic: true,
    settings: {},
  });
  // Asks the service and not the page, so a test can tell a text that is merely displayed from one
  // that is stored. It is usually polled, because a save may finish after the page already shows
  // the new text.
  const readTours = async () => (await ask(user, 'GET', `lists/${list.id}/entries/${tours.uuid}`))[`${text.uuid}_text`];
  return { list, text, tours, readTours, path: `${list.path}?v=${view.shortId}` };
}

const navigation = (page: Page) => page.getByRole('navigation', { name: 'Pages', exact: true });
/**
 * The headings of groups are links too, so they count as rows: with the data of makeWiki there are
 * six, namely the start page, two categories and three pages.
 */
const rows = (page: Page) => navigation(page).locator('a');
const title = (page: Page) => page.locator('.tavrin-wiki-view__title');
const body = (page: Page) => page.locator('.tavrin-wiki-view__body');
const editor = (page: Page) => page.locator('.tavrin-wiki-view__editor').getByRole('textbox');

test('groups, shows, searches and adds pages', async ({ page, service }) => {
  const ada = await signUp(service);
  const wiki = await makeWiki(ada);
  await openAs(page, ada, wiki.path);
  await expect(body(page)).toContainText('This is the start page');
  await expect(rows(page)).toHaveText(['Start page', 'Rooms', 'Harbour', 'Salt', 'Visitors', 'Tours']);

  await navigation(page).getByText('Harbour').click();
  await expect(body(page).locator('strong')).toHaveText('hygrometer');
  await expect(page.locator('.tavrin-wiki-entry__fields')).toHaveText('Rooms');
  await navigation(page).getByText('Salt').click();
  await expect(body(page)).toHaveText('<b>as typed</b>');
  await expectAccessible(page);
  await expect(page.getByRole('button', { name: 'Wiki', exact: true })).toHaveAttribute('aria-current', 'page');
  await page.keyboard.press('ControlOrMeta+p');
  await topDialog(page).getByRole('button', { name: 'Generate PDF' }).click();
  // An array with one title demands exactly one heading of the first level, so the document may
  // contain the open page and no other.
  await expect(topDialog(page).frameLocator('iframe').getByRole('heading', { level: 1 })).toHaveText(['Salt']);
  await page.keyboard.press('Escape');
  await title(page).getByText('Salt').click();
  await page.keyboard.press('End');
  // The click has put the title into editing and End has moved the caret behind "Salt", so the
  // result is "Saltworks". The line break at the end is typed as Enter, which confirms the title.
  await page.keyboard.type('works\n');

  await page.getByRole('searchbox').fill('works');
  // The group of a hit stays visible with it, and so does the start page, although neither
  // contains the search text.
  await expect(rows(page)).toHaveText(['Start page', 'Rooms', 'Saltworks']);
  await page.getByRole('searchbox').fill('');
  await page.getByRole('button', { name: 'Add a page' }).click();
  await expect(topDialog(page)).toContainText('Add a page');
  await topDialog(page).getByRole('textbox').first().fill('Front desk');
  await page.keyboard.press('Enter');
  await expect(title(page)).toHaveText('Front desk');

  await page.getByTitle('View options').click();
  await page.getByText('Group by').click();
  await topDialog(page).getByText('Title', { exact: true }).click();
  // Grouped by title, the pages stand under their initial letters. The list also proves that the
  // rename and the added page have arrived in the navigation.
  await expect(rows(page)).toHaveText(['Start page', 'F', 'Front desk', 'H', 'Harbour', 'S', 'Saltworks', 'T', 'Tours']);
});

test('what is typed into an empty page is saved, also right after it was added', async ({ page, service }) => {
  const ada = await signUp(service);
  const list = await makeList(ada, { titles: ['Clock'] });
  await makeField(ada, list, 'Text', 'Textfield');
  await openAs(page, ada, await makeView(ada, list, 13, 'Wiki'));
  await navigation(page).getByText('Clock').click();
  await page.getByText('Nothing is written here yet').click();
  await expect(editor(page)).toBeFocused();
  await page.keyboard.type('Serviced in May');
  await page.getByRole('button', { name: 'Save' }).click();
  await expect(body(page)).toContainText('Serviced in May');

  // Nothing is typed into Roof before Stairs is added, so an open but empty editor must not hold
  // the user up with a question. After the loop the focused editor belongs to Stairs, and that
  // page receives the text.
  for (const name of ['Roof', 'Stairs']) {
    await page.getByRole('button', { name: 'Add a page' }).click();
    await topDialog(page).getByRole('textbox').first().fill(name);
    await page.keyboard.press('Enter');
    await expect(title(page)).toHaveText(name);
    await expect(editor(page)).toBeFocused();
  }
  await page.keyboard.type('Swept on Fridays');
  await page.getByRole('button', { name: 'Save' }).click();
  await expect(body(page)).toContainText('Swept on Fridays');
});

test('a list without a text field gets one for formatted notes, in which the first page is written', async ({ page, service }) => {
  const ada = await signUp(service);
  const list = await makeList(ada, { titles: ['Tours'] });
  await makeField(ada, list, 'Notes', 'Number');
  await openAs(page, ada, await makeView(ada, list, 13, 'Wiki'));
  // The list already has a field called "Notes", here one for numbers, so the proposed name for
  // the new field gets a 2 to remain distinct.
  await expect(page.getByText('Notes 2', { exact: true })).toBeVisible();
  await page.getByRole('button', { name: 'Add to the list' }).click();
  await expect(navigation(page).getByText('Tours')).toBeVisible();
  await page.reload();
  await navigation(page).getByText('Tours').click();
  await body(page).getByText('Nothing is written here yet').click();
  await expect(editor(page)).toBeFocused();
  // Bold is switched on before typing, so the saved text has to come back as formatted. The check
  // accepts either of the two usual elements for bold.
  await page.keyboard.press('ControlOrMeta+b');
  await page.keyboard.type('At noon');
  await page.getByRole('button', { name: 'Save' }).click();
  await expect(body(page).locator('b, strong')).toHaveText('At noon');

  await page.locator('.tavrin-list-view-tabs').getByTitle('List', { exact: true }).click();
  await expect(titles(page)).toHaveText(['Tours']);
  // Changing to the list view while Tours is open must not carry that page over as an opened
  // entry.
  await expect(details(page), 'the page was not opened as an entry').toHaveCount(0);
});

test('leaving a page with unsaved text needs a confirmation', async ({ page, service }) => {
  const ada = await signUp(service);
  const wiki = await makeWiki(ada);
  await openAs(page, ada, wiki.path);
  await navigation(page).getByText('Tours').click();
  const text = body(page).getByText('At noon');
  // The double click lands in the middle of the element, which is wider than its few words. It
  // therefore selects nothing, and what is typed next is added at the end.
  await text.dblclick();
  await expect(editor(page)).toBeFocused();
  await page.keyboard.type(' on weekdays');
  await expect(editor(page), 'a double click beside the words selects none of them').toHaveText('At noon on weekdays');
  await page.getByRole('button', { name: 'Discard' }).click();
  // the toolbar of the editor moves the text between the two clicks
  await text.dblclick({ position: { x: 35, y: 10 } });
  await expect.poll(() => page.evaluate(() => String(getSelection()))).toBe('noon');
  await page.keyboard.type('one');
  await page.getByRole('button', { name: 'Discard' }).click();
  await expect(body(page)).toHaveText('At noon');
  // Undo also works after the editor was discarded: it opens again with the text that was thrown
  // away, "At one", while the page had gone back to "At noon".
  await page.keyboard.press('Control+z');
  await expect(editor(page)).toHaveText('At one');
  await editor(page).fill('At three');
  const question = page.getByRole('alertdialog');
  await navigation(page).getByText('Start page').click();
  await expect(question).toContainText('Save your changes?');
  // Escape answers the question with neither choice: the user stays on the page, with the focus
  // back in the editor. The same click on the navigation is then repeated to take the other way.
  await page.keyboard.press('Escape');
  await expect(editor(page)).toBeFocused();
  await navigation(page).getByText('Start page').click();
  await question.getByRole('button', { name: 'Save' }).click();
  // After saving, the move that the question had interrupted is carried out. The start page bears
  // the name of the list as its title, and the focus rests on its row in the navigation.
  await expect(title(page)).toHaveText('Handbook');
  await expect(rows(page).filter({ hasText: 'Start page' })).toBeFocused();
  await expect.poll(wiki.readTours).toBe('At three');

  await body(page).click();
  await editor(page).fill('Welcome **aboard**');
  await page.getByRole('button', { name: 'Save' }).click();
  await expect(body(page).locator('strong')).toHaveText('aboard');
  await body(page).click();
  // This text is discarded on the way to Salt. The reload then makes the page fetch its data anew,
  // so that "Welcome aboard" shows that "Gone" was never stored.
  await editor(page).fill('Gone');
  await navigation(page).getByText('Salt').click();
  await question.getByRole('button', { name: 'Discard' }).click();
  await expect(title(page)).toHaveText('Salt');
  await page.reload();
  await navigation(page).getByText('Start page').click();
  await expect(body(page)).toHaveText('Welcome aboard');
});

test('Escape moves the focus from the text to its "Edit" button, also after a question', async ({ page, service }) => {
  const ada = await signUp(service);
  const wiki = await makeWiki(ada);
  await openAs(page, ada, wiki.path);
  await navigation(page).getByText('Tours').click();
  await expect(title(page)).toHaveText('Tours');
  const edit = page.getByRole('button', { name: 'Edit', exact: true });
  await edit.press('Enter');
  await expect(editor(page)).toBeFocused();
  await page.keyboard.press('Escape');
  await expect(edit).toBeFocused();

  // The key is sent to whatever has the focus, so this step works only if Escape has really
  // returned it to the button.
  await page.keyboard.press('Enter');
  await expect(editor(page)).toBeFocused();
  // Unlike the first round, the text is now changed, so Escape leads to the question before the
  // editor closes. The last check only looks for the word, since the position of the caret is not
  // fixed here.
  await page.keyboard.type('Today ');
  await page.keyboard.press('Escape');
  await page.getByRole('alertdialog').getByRole('button', { name: 'Save' }).press('Enter');
  await expect(edit).toBeFocused();
  await expect.poll(wiki.readTours).toContain('Today');
});

test('the details of a page that another user archives can still be closed', async ({ page, service }) => {
  const ada = await signUp(service);
  const { list, path, tours } = await makeWiki(ada);
  const cellar = await makeEntry(ada, list, 'Cellar');
  await openAs(page, ada, path);
  // The same course runs twice, once closed with the Escape key and once with the button. The
  // constant assertion keeps each row a tuple, so that name, entry and function retain their own
  // types when taken apart.
  for (const [name, { uuid }, close] of [
    ['Tours', tours, () => page.keyboard.press('Escape')],
    ['Cellar', cellar, () => topDialog(page).getByTitle('Close').click()],
  ] as const) {
    await navigation(page).getByText(name).click();
    await page.getByRole('button', { name: 'Details' }).click();
    await expect(topDialog(page)).toContainText(name);
    // The request does not come from the page, which therefore learns of it as a change from
    // outside. The view behind falls back to the start page while the dialog stays open, and
    // closing must still work although its page is gone.
    await ask(ada, 'DELETE', `lists/${list.id}/entries/${uuid}`);
    await expect(topDialog(page)).toContainText('In the archive');
    await expect(title(page)).toHaveText('Handbook');
    await close();
    await expect(page.locator('.tavrin-entry-details-dialog')).toHaveCount(0);
  }
});

test('with a subentries field, the navigation shows the tree', async ({ page, service }) => {
  const ada = await signUp(service);
  const wiki = await makeWiki(ada);
  const tree = await makeField(ada, wiki.list, 'Chapters', 'Subentries');
  const schools = await makeEntry(ada, wiki.list, 'Schools');
  // Makes Schools a child of Tours. The navigation then follows the tree instead of the
  // categories, and Schools stands directly after its parent.
  await ask(ada, 'PUT', `lists/${wiki.list.id}/entries/${wiki.tours.uuid}`, { [`${tree.uuid}_references`]: [schools.uuid] });
  await openAs(page, ada, wiki.path);
  await expect(rows(page)).toHaveText(['Start page', 'Harbour', 'Salt', 'Tours', 'Schools']);
  await navigation(page).getByText('Schools').click();
  // Opening a page inside the tree narrows the navigation to its branch, so Harbour and Salt
  // disappear. The breadcrumb names the way to the page but not the page itself.
  await expect(rows(page)).toHaveText(['Start page', 'Tours', 'Schools']);
  await expect(page.locator('.tavrin-wiki-view__breadcrumb a')).toHaveText(['Start page', 'Tours']);
});

test('in the dark theme: opens every dialog, and keeps the order and the width', async ({ page, service }) => {
  const ada = await signUp(service);
  const wiki = await makeWiki(ada);
  await page.emulateMedia({ colorScheme: 'dark' });
  await openAs(page, ada, wiki.path);
  await expect(body(page)).toContainText('This is the start page');
  await expectAccessible(page);
  await navigation(page).getByText('Tours').click();
  await expect(title(page)).toHaveText('Tours');
  await page.getByRole('button', { name: 'Edit', exact: true }).click();
  await expect(editor(page)).toBeFocused();
  await expectAccessible(page);
  await page.getByRole('button', { name: 'Discard' }).click();

  await page.getByTitle('View options').click();
  const dialog = topDialog(page);
  for (const [row, option] of [
    ['Text of the pages', 'Text'],
    ['Group by', 'Topic'],
    ['Order of pages', 'Title'],
    ['Direction', 'Descending'],
  ]) {
    await dialog.getByText(row, { exact: true }).click();
    // The slider belongs to the main panel, so its disappearance shows that the list of options
    // has taken over. Without this wait the accessibility check could examine the wrong panel.
    await expect(dialog.getByRole('slider')).toBeHidden();
    await expectAccessible(page);
    // The same word can also stand in a part of the dialog that is hidden at the moment.
    // Restricting the match to visible elements avoids an ambiguous locator.
    await dialog.getByText(option, { exact: true }).filter({ visible: true }).click();
  }
  await dialog.getByRole('slider').press('ArrowDown');
  await expect(page.locator('.tavrin-wiki-view__page')).toHaveCSS('width', /^7\d\dpx$/);
  // The expected pattern allows for widths from 700 to 799 pixels. The exact value is read from
  // the page and serves twice below: it must occur in the stored view and be in force again after
  // the reload.
  const width = await page.locator('.tavrin-wiki-view__page').evaluate((element) => getComputedStyle(element).width);
  await expectAccessible(page);
  await dialog.getByText('Fields above the text').click();
  await expect(dialog.getByRole('slider')).toBeHidden();
  await expectAccessible(page);
  // The open dialog may cover the title, and a normal click would wait for the title to be
  // reachable. Forcing it sends the click to that point all the same, which closes the dialog.
  await title(page).click({ position: { x: 1, y: 1 }, force: true });
  await expect(page.getByText('Fields above the text')).toHaveCount(0);
  await expect.poll(async () => JSON.stringify(await ask(ada, 'GET', `users/me/lists/${wiki.list.id}/views`))).toContain(width);
  await page.reload();
  // Descending order applies within a group: Salt now precedes Harbour, while Rooms still precedes
  // Visitors.
  await expect(rows(page)).toHaveText(['Start page', 'Rooms', 'Salt', 'Harbour', 'Visitors', 'Tours']);
  await expect(page.locator('.tavrin-wiki-view__page')).toHaveCSS('width', width);
});

test('a page shows the changes of a second user, and pages can be edited and added offline', { tag: '@offline' }, async ({
  page,
  service,
}) => {
  const [ada, bob] = [await signUp(service), await signUp(service, 'Bob')];
  const wiki = await makeWiki(ada);
  await shareList(ada, wiki.list, bob);
  // Ada's page reaches the service through this address, which can be cut and mended. Bob's
  // requests go to the service directly and do not depend on it.
  const network = await startNetwork(service.url);
  await openAs(page, ada, network.url + wiki.path);
  await navigation(page).getByText('Tours').click();
  await expect(body(page)).toHaveText('At noon');
  await ask(bob, 'PUT', `lists/${wiki.list.id}/entries/${wiki.tours.uuid}`, { [`${wiki.text.uuid}_text`]: 'At one' });
  await expect(body(page)).toHaveText('At one');

  await body(page).click();
  await editor(page).fill('At four');
  await makeEntry(bob, wiki.list, 'Shop');
  // Bob's new page arrives while Ada is typing. Waiting for it here makes sure that the update has
  // been worked in before the connection is cut, and the editor must still hold "At four"
  // afterwards.
  await expect(navigation(page)).toContainText('Shop');
  await goOffline(page, network);
  await page.getByRole('button', { name: 'Save' }).click();
  await expect(body(page)).toHaveText('At four');
  await navigation(page).getByText('Start page').click();
  await body(page).getByText('This is the start page').click();
  await editor(page).fill('Offline');
  await page.getByRole('button', { name: 'Save' }).click();
  await expect(body(page)).toHaveText('Offline');
  await page.getByRole('button', { name: 'Add a page' }).click();
  await topDialog(page).getByRole('textbox').first().fill('Front desk');
  await page.keyboard.press('Enter');
  await expect(title(page)).toHaveText('Front desk');
  // Going away and back shows that a page added offline can be opened again before the service
  // knows of it.
  await navigation(page).getByText('Tours').click();
  await navigation(page).getByText('Front desk').click();
  await expect(title(page)).toHaveText('Front desk');
  network.mend();
  // The text was saved while there was no connection, so it can reach the service only after the
  // connection is mended. Hence the polling.
  await expect.poll(wiki.readTours).toBe('At four');
  network.close();
});

test('pasted pictures arrive, also without a field for them and after the text was saved; a refused upload is reported', async ({
  page,
  service,
}) => {
  const ada = await signUp(service);
  const wiki = await makeWiki(ada);
  // The event is built inside the browser, where the clipboard classes exist, and the name is
  // handed over as an argument because the function cannot see variables of the test. The event is
  // cancelable so that the editor can replace the default paste.
  const pastePicture = (name: string) =>
    editor(page).evaluate((element, fileName) => {
      const clipboardData = new DataTransfer();
      clipboardData.items.add(new File(['x'], fileName, { type: 'image/png' }));
      element.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
    }, name);
  await openAs(page, ada, wiki.path);
  await body(page).getByText('This is the start page').click();
  await pastePicture('map.png');
  await expect(editor(page)).toContainText('![map.png](');
  await page.getByRole('button', { name: 'Save' }).click();
  // The pasted file holds a single letter and is no valid picture. The element can thus only be
  // expected to exist, not to be visible.
  await expect(body(page).getByAltText('map.png')).toBeAttached();

  const upload = `POST /api/v1/lists/${wiki.list.id}/elements`;
  await navigation(page).getByText('Harbour').click();
  await body(page).getByText('Before opening').click();
  // The delay of five seconds keeps the upload running while the text is saved and another page is
  // opened. The picture has to end up in Harbour, where it was pasted, and must not touch the text
  // of Tours.
  await disturb(service, [{ request: upload, kind: 'late', delay: 5000 }]);
  await pastePicture('quay.png');
  await page.getByRole('button', { name: 'Save' }).click();
  await navigation(page).getByText('Tours').click();
  await expect(body(page)).toHaveText('At noon');
  await navigation(page).getByText('Harbour').click();
  await expect(body(page).getByAltText('quay.png')).toBeAttached();
  await expect(body(page)).toContainText('Before opening');
  expect(await wiki.readTours()).toBe('At noon');

  await body(page).getByText('Before opening').click();
  await expect(editor(page)).toBeFocused();
  await page.keyboard.type('At the quay: ');
  await disturb(service, [{ request: upload, kind: 'refuse', error: 'BAD_REQUEST' }]);
  await pastePicture('crane.png');
  const refusal = page.getByRole('alertdialog', { name: 'A change could not be saved' });
  await expect(refusal).toContainText('“crane.png” could not be uploaded.');
  // The refusal is lifted before the second attempt, so that this upload can succeed. The picture
  // must then be inserted, with the words typed before it still there.
  await disturb(service, []);
  await refusal.getByRole('button', { name: 'Try again' }).click();
  await expect(editor(page)).toContainText('![crane.png](');
  await expect(editor(page)).toContainText('At the quay: ');
});

test('a published wiki shows the pictures and files in its texts to visitors', async ({ page, service }) => {
  const ada = await signUp(service);
  const { list, tours, text, path } = await makeWiki(ada);
  const { id } = await makeField(ada, list, 'Pictures', 'Files');
  const body = new FormData();
  body.append(
    'file',
    new Blob(['<svg xmlns="http://www.w3.org/2000/svg" width="90" height="60"/>'], { type: 'image/svg+xml' }),
    'quay.svg',
  );
  // Only the token is set. The content type is left to fetch, which derives it from the form data
  // together with the boundary between the parts.
  const headers = { authorization: `Bearer ${ada.token}` };
  const upload = `${service.url}/api/v1/lists/${list.id}/elements/${id}/entries/${tours.uuid}/files`;
  const entry = await (await fetch(upload, { method: 'POST', body, headers })).json();
  // The key of the files begins with a part that depends on the field, so it is found by its
  // ending. Of the value, a list of files, the first is taken.
  const [file] = Object.entries<{ shortId: string }[]>(entry).find(([key]) => key.endsWith('_filesData'))![1];
  const url = `${service.url}/api/v1/lists/${list.id}/files`;
  const written = {
    [`${text.uuid}_text`]: `![quay](${url}/${file.shortId}) [plan](${url}/${file.shortId})`,
    [`${text.uuid}_textType`]: 'markdown',
  };
  await ask(ada, 'PUT', `lists/${list.id}/entries/${tours.uuid}`, written);
  await ask(ada, 'PUT', `lists/${list.id}/publish`, {});

  await page.goto(urlOf(service, 'public') + path);
  await page.locator('#tavrin-main').getByRole('link', { name: 'Tours' }).click();
  // A natural width of 90 is the width given in the uploaded drawing, so the picture must really
  // have loaded, not just have its element in place.
  await expect(page.getByAltText('quay')).toHaveJSProperty('naturalWidth', 90);
  // The wait for the new tab has to begin before the click, or the tab could open unnoticed.
  const [opened] = await Promise.all([page.waitForEvent('popup'), page.getByRole('link', { name: 'plan' }).click()]);
  await expect(opened.locator('svg')).toHaveAttribute('width', '90');
});

test('a text that another user has changed meanwhile is shown before it is replaced', async ({ page, service }) => {
  const [ada, bob] = [await signUp(service), await signUp(service, 'Bob')];
  const wiki = await makeWiki(ada);
  await shareList(ada, wiki.list, bob);
  await openAs(page, ada, wiki.path);
  await navigation(page).getByText('Tours').click();
  await body(page).getByText('At noon').click();
  await editor(page).fill('At four');
  await ask(bob, 'PUT', `lists/${wiki.list.id}/entries/${wiki.tours.uuid}`, { [`${wiki.text.uuid}_text`]: 'At one' });
  // Shop is added after Bob's change of the text and serves as a signal: once it is in the
  // navigation, the page has had news from Bob, while Ada's editor still holds her own text.
  await makeEntry(bob, wiki.list, 'Shop');
  await expect(navigation(page)).toContainText('Shop');

  await page.getByRole('button', { name: 'Save' }).click();
  await expect(topDialog(page)).toContainText(/At four[\s\S]*At one/);
  await expectAccessible(page);
  // Escape closes the comparison without a decision: Ada's text stays in the editor and Bob's
  // stays stored. Saving again brings the same choice, and only then is his text replaced.
  await page.keyboard.press('Escape');
  await expect(editor(page)).toHaveText('At four');
  expect(await wiki.readTours()).toBe('At one');
  await page.getByRole('button', { name: 'Save' }).click();
  await topDialog(page).getByText('Replace it with your text').click();
  await expect(body(page)).toHaveText('At four');
  await expect.poll(wiki.readTours).toBe('At four');
});

test('pages of a long wiki that were packed to save memory work like all others', async ({ page, service }) => {
  const [ada, bob] = [await signUp(service), await signUp(service, 'Bob')];
  const { list, text, tours, path, readTours } = await makeWiki(ada);
  await shareList(ada, list, bob);
  const tree = await makeField(ada, list, 'Chapters', 'Subentries');
  // The full stop keeps the names distinct in searches by part of a text: "Page 2." does not occur
  // in "Page 20.", whereas "Page 2" would.
  const pages = Array.from({ length: 150 }, (_, index) => ({
    uuid: randomUUID(),
    sortOrder: 'highest',
    [list.titleKey]: `Page ${index}.`,
    [`${text.uuid}_text`]: `Text ${index}.`,
  }));
  await ask(ada, 'POST', `lists/${list.id}/entries-bulk`, pages);
  const changeAsBob = (uuid: string, values: object) => ask(bob, 'PUT', `lists/${list.id}/entries/${uuid}`, values);
  await openAs(page, ada, path);
  await navigation(page).getByText('Tours').click();
  // Walks the scopes of AngularJS depth first, children before siblings, to the first one that
  // holds the current entry. An entry counts as packed if its uuid is an accessor and not a plain
  // value. While no scope or entry is found the answer is false, so it can be polled.
  const isPacked = () =>
    page.evaluate(() => {
      type Scope = { $$childHead?: Scope; $$nextSibling?: Scope; currentListEntry$?: { getValue(): object } };
      const { angular } = window as unknown as { angular: angular.IAngularStatic };
      const find = (scope?: Scope): Scope | undefined =>
        scope && (scope.currentListEntry$ ? scope : (find(scope.$$childHead) ?? find(scope.$$nextSibling)));
      const entry = find(angular.element(document.documentElement).injector().get<Scope>('$rootScope'))?.currentListEntry$?.getValue();
      return Boolean(entry && Object.getOwnPropertyDescriptor(entry, 'uuid')?.get);
    });
  // The rest is meaningful only once the open entry is packed; otherwise the steps below would
  // exercise ordinary entries.
  await expect.poll(isPacked).toBe(true);

  await changeAsBob(tours.uuid, { [`${tree.uuid}_references`]: [pages[2].uuid, pages[149].uuid] });
  await expect(rows(page)).toHaveText(['Start page', 'Tours', 'Page 2.', 'Page 149.']);
  await changeAsBob(pages[2].uuid, { [list.titleKey]: 'Guides' });
  await navigation(page).getByText('Guides').click();
  await expect(body(page)).toHaveText('Text 2.');
  await page.locator('.tavrin-wiki-view__breadcrumb').getByText('Tours').click();
  await body(page).getByText('At noon').click();
  await editor(page).fill('At two');
  await changeAsBob(pages[149].uuid, { [list.titleKey]: 'Tickets' });
  await expect(navigation(page)).toContainText('Tickets');
  await page.getByRole('button', { name: 'Save' }).click();
  await expect(body(page)).toHaveText('At two');
  await expect.poll(readTours).toBe('At two');

  await navigation(page).getByText('Start page').click();
  await expect(rows(page)).toHaveCount(1 + 3 + 150);
  await page.getByRole('searchbox').fill('Page 14');
  // Page 14 and the nine pages from 140 to 148 match. Page 149 is missing because Bob has renamed
  // it to Tickets.
  await expect(rows(page)).toHaveText(['Start page', 'Page 14.', ...Array.from({ length: 9 }, (_, index) => `Page ${140 + index}.`)]);
});

test('a read-only member can read and search, but not edit', async ({ page, service }) => {
  const [ada, bob] = [await signUp(service), await signUp(service, 'Bob')];
  const wiki = await makeWiki(ada);
  await shareList(ada, wiki.list, bob, 'readOnlyListUser');
  await openAs(page, bob, wiki.path);
  await page.getByRole('searchbox').fill('tour');
  await expect(rows(page)).toHaveText(['Start page', 'Visitors', 'Tours']);
  await navigation(page).getByText('Tours').click();
  // For a member who may write, this click opens the editor. Here it must have no such effect, so
  // none of the three buttons may appear.
  await body(page).getByText('At noon').click();
  await expect(page.getByRole('button', { name: /^(Edit|Save|Add a page)$/ })).toHaveCount(0);
});

test('a refused save shows the text that was not saved, until the user has copied it', async ({ page, service }) => {
  const [ada, bob] = [await signUp(service), await signUp(service, 'Bob')];
  const wiki = await makeWiki(ada);
  const access = await shareList(ada, wiki.list, bob);
  await openAs(page, bob, wiki.path);
  await navigation(page).getByText('Tours').click();
  await body(page).getByText('At noon').click();
  await editor(page).fill('At six\nand seven');
  // The right to write is withdrawn while the text is still in the editor, so the save that
  // follows is refused.
  await ask(ada, 'PUT', `lists/${wiki.list.id}/accesses/${access.uuid}`, { roleId: 'readOnlyListUser' });
  await page.getByRole('button', { name: 'Save' }).click();
  const offer = lostText(page, 'and seven');
  await expect(offer).toContainText(/Tours\s*At six\s+and seven/);
  await expect(body(page)).toHaveText('At noon');
  await expect(page.getByRole('alertdialog')).toHaveCount(0);
  // The unsaved text has to survive a reload, since it exists nowhere else: the page already shows
  // the stored "At noon" again. Copying it is what removes the offer.
  await page.reload();
  await offer.getByRole('button', { name: 'Copy' }).click();
  await expect(lostTexts(page)).toHaveCount(0);
});

test('if the right to edit ends, the start page and titles stay the same for all, and their author can copy the text', async ({
  page,
  service,
}) => {
  const [ada, bob] = [await signUp(service), await signUp(service, 'Bob')];
  const wiki = await makeWiki(ada);
  const access = await shareList(ada, wiki.list, bob);
  const editButton = page.getByRole('button', { name: 'Edit', exact: true });
  // Changes Bob's role and then waits until his page has reacted, judged by the button for adding
  // pages. Without that wait, the next step could run with the old rights still in force in the
  // page.
  async function allow(isAllowed: boolean) {
    const roleId = isAllowed ? 'listAdmin' : 'readOnlyListUser';
    await ask(ada, 'PUT', `lists/${wiki.list.id}/accesses/${access.uuid}`, { roleId });
    await expect(page.getByRole('button', { name: 'Add a page' })).toHaveCount(isAllowed ? 1 : 0);
  }
  await openAs(page, bob, wiki.path);
  await editButton.click();
  await editor(page).fill('Welcome to the harbour');
  await allow(false);
  await page.getByRole('button', { name: 'Save' }).click();
  await expect(lostTexts(page)).toContainText('Welcome to the harbour');
  await expect(body(page)).not.toContainText('Welcome');

  await allow(true);
  await navigation(page).getByText('Tours').click();
  await title(page).getByText('Tours').click();
  await page.keyboard.press('End');
  await page.keyboard.type(' at noon');
  await allow(false);
  // Enter would normally confirm the new title. With the right gone, the typed title is offered as
  // lost text and the heading keeps "Tours".
  await page.keyboard.press('Enter');
  await expect(lostText(page, 'Tours at noon')).toHaveCount(1);
  await expect(title(page)).toHaveText('Tours');
  await expect(page.getByRole('alertdialog')).toHaveCount(0);
});

test.describe('on a phone', () => {
  test.use(phone);

  test('opens a page through the navigation, and edits it full screen', async ({ page, service }) => {
    const ada = await signUp(service);
    const wiki = await makeWiki(ada);
    await openAs(page, ada, wiki.path);
    await page.getByTitle('Show the navigation').tap();
    await expect(navigation(page)).toBeVisible();
    await expectAccessible(page);
    await navigation(page).getByText('Tours').tap();
    await expect(body(page)).toHaveText('At noon');
    // On a phone the editor opens as a dialog over the whole screen, so the text box is looked up
    // in the topmost dialog and not in the body of the wiki.
    await body(page).getByText('At noon').tap();
    await topDialog(page).getByRole('textbox').fill('At five');
    await expect(page.getByRole('button', { name: 'Done', exact: true }), 'there is none above the keyboard').toHaveCount(1);
    await expectAccessible(page);
    await topDialog(page)
      .getByRole('button', { name: /Save|Done/ })
      .tap();
    await expect.poll(wiki.readTours).toBe('At five');

    const views = page.getByRole('button', { name: 'Wiki', exact: true });
    await views.tap();
    // Choosing the view that is already open has nothing to switch, but it must still close the
    // dialog.
    await topDialog(page).getByText('Wiki', { exact: true }).tap();
    await expect(openDialogs(page), 'the view is already shown').toHaveCount(0);
    await views.tap();
    await topDialog(page).getByText('List', { exact: true }).tap();
    await expect(titles(page).first()).toBeVisible();
    await expect(details(page), 'the page was not opened as an entry').toHaveCount(0);
  });

  test('what was typed is there again after the system has ended the page', async ({ page, service }) => {
    const ada = await signUp(service);
    const wiki = await makeWiki(ada);
    await openAs(page, ada, wiki.path);
    await page.getByTitle('Show the navigation').tap();
    await navigation(page).getByText('Tours').tap();
    await body(page).getByText('At noon').tap();
    await topDialog(page).getByRole('textbox').fill('At five');
    // The draft is written to the storage of the browser some time after typing. Closing the page
    // before it is there would lose the text.
    await expect.poll(() => page.evaluate(() => JSON.stringify(localStorage))).toContain('At five');
    const [context, url] = [page.context(), page.url()];
    await page.close();
    // The new page belongs to the same context and so shares its storage with the closed one. A
    // fresh context would start without the draft.
    const later = await context.newPage();
    await later.goto(url);
    await expect(topDialog(later).getByRole('textbox')).toHaveText('At five');
    // The draft is back in the editor, but the service must still hold the old text until the user
    // saves.
    expect(await wiki.readTours()).toBe('At noon');
    await topDialog(later)
      .getByRole('button', { name: /Save|Done/ })
      .tap();
    await expect.poll(wiki.readTours).toBe('At five');
  });
});
