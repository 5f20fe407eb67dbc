/*
 * Checks that typed text is not lost when the user leaves or when its place disappears: on a
 * reload, a closed page, a lost connection, an ended session, or a deletion by somebody else. The
 * tests type in the page without confirming, cause the interruption, and then look for the text in
 * its old place, on the server, or in a message that offers it for copying. Requests sent with
 * `ask` do not go through the page, so they play the part of a colleague or another device. Where
 * a page is closed or left for another one, the test first waits until the draft is in
 * localStorage, because a new page can restore only what was stored there.
 */
import { randomUUID } from 'node:crypto';
import { listViewModi } from '../../src/shared/constants/views';
import { boardCard, boardCell, makeBoard } from '../fixtures/board';
import { row, topDialog } from '../fixtures/dialogs';
import { makeForm } from '../fixtures/forms';
import { expect, test } from '../fixtures/journey';
import { makeEntry, makeField, makeList, shareList } from '../fixtures/lists';
import { startNetwork } from '../fixtures/network';
import { addLine, details, discardLostTexts, field, lostText, lostTexts, openAs, phone, titles, typeEntries } from '../fixtures/screens';
import { ask, disturb, password, signUp } from '../fixtures/service';

test('unsaved input survives a reload', async ({ page, service }) => {
  const ada = await signUp(service);
  const list = await makeList(ada, { titles: ['Boiler'] });
  // The first category that the service returns is used as the text field, and creating a field
  // needs its id.
  const [textfield] = await ask(ada, 'GET', 'elementcategories');
  await ask(ada, 'POST', `lists/${list.id}/elements`, { uuid: randomUUID(), name: 'Notes', elementcategory: textfield.id });
  await openAs(page, ada, list.path);

  await addLine(page).click();
  // Neither this text nor the one in the field is confirmed with Enter, so after the reload both
  // can only come from what was kept while typing.
  await page.keyboard.type('Pressure ga');
  await titles(page).first().click();
  await field(page, 'Notes').locator('.tavrin-control').click();
  await expect(field(page, 'Notes').getByRole('textbox')).toBeFocused();
  await page.keyboard.type('Serviced in Ma');
  await page.reload();
  await expect(field(page, 'Notes')).toContainText('Serviced in Ma');
  await expect(addLine(page)).toHaveText('Pressure ga');
  await addLine(page).click();
  // Typing continues at the end of the restored text: "Pressure ga" and "uge" make "Pressure
  // gauge".
  await page.keyboard.type('uge');
  await page.keyboard.press('Enter');
  await expect(titles(page)).toHaveText(['Pressure gauge', 'Boiler']);

  const view = { uuid: randomUUID(), type: listViewModi.TABLE, name: 'Table', isPublic: true, settings: {} };
  const { shortId } = await ask(ada, 'POST', `users/me/lists/${list.id}/views`, view);
  // The view was created through the service, so the test opens it by its short id in the address.
  await page.goto(`${list.path}?v=${shortId}`);
  await page.getByRole('gridcell', { name: 'Serviced in Ma' }).click();
  // The table cell is typed into directly and again left unconfirmed before the reload.
  await page.keyboard.type('Leaks');
  await expect(page.getByRole('gridcell', { name: 'Leaks' })).toBeVisible();
  await page.reload();
  await expect(page.getByRole('gridcell', { name: 'Leaks' })).toBeVisible();
});

test('unsaved input in a checklist, below an entry and in a column is restored', async ({ page, service }) => {
  const ada = await signUp(service);
  // Both cards are in the same column, so the test can switch between their details while the
  // column keeps its own draft.
  const { list, path } = await makeBoard(ada, { Boiler: { stage: 'To do' }, Pump: { stage: 'To do' } });
  await makeField(ada, list, 'Parts', 'Subentries');
  await openAs(page, ada, path);
  const line = boardCell(page, 'To do').locator('.tavrin-add-item-control .tavrin-ui-dynamic-input');
  await line.click();
  await page.keyboard.type('Pressure ga');
  await boardCard(page, 'Boiler').click();
  await details(page).getByText('Add a checklist').click();
  const item = details(page).getByPlaceholder('Add an item');
  await item.fill('Close the val');
  const subentry = details(page).locator('.tavrin-linked-entries__add .tavrin-ui-dynamic-input');
  await subentry.click();
  await page.keyboard.type('Sea');
  await boardCard(page, 'Pump').click();
  await expect(details(page).getByRole('heading', { name: 'Pump' })).toBeVisible();
  // A draft belongs to its entry. The line below Pump must stay empty although the same line below
  // Boiler has text.
  await expect(subentry).toHaveText('');
  await page.reload();
  await expect(line).toHaveText('Pressure ga');
  await boardCard(page, 'Boiler').click();
  // The checklist item is an input and has a value, while the other two lines are editable
  // elements and have text.
  await expect(item).toHaveValue('Close the val');
  await expect(subentry).toHaveText('Sea');
});

test('text whose field a colleague deletes can still be copied', async ({ page, service }) => {
  const ada = await signUp(service);
  const list = await makeList(ada, { titles: ['Boiler'] });
  const notes = await makeField(ada, list, 'Notes', 'Textfield');
  await openAs(page, ada, list.path);
  await titles(page).first().click();
  await field(page, 'Notes').locator('.tavrin-control').click();
  await expect(field(page, 'Notes').getByRole('textbox')).toBeFocused();
  await page.keyboard.type('Serviced in May');
  // The field is deleted while its editor is still open and the text has not been confirmed.
  await ask(ada, 'DELETE', `lists/${list.id}/elements/${notes.id}`);
  // The message names the field too, so that the user can tell where the text belonged.
  await expect(lostTexts(page)).toContainText('Notes');
  await expect(lostTexts(page)).toContainText('Serviced in May');
});

test('text in the dialog of a field can still be copied if a colleague deletes the field', async ({ page, service }) => {
  const ada = await signUp(service);
  const list = await makeList(ada);
  // One existing label is needed, because the test changes its name as well as adding a new one.
  const predefinedCategories = [{ uuid: randomUUID(), name: 'Done', colorHex: '#3a6ea5' }];
  const stage = await makeField(ada, list, 'Stage', 'Categories', { predefinedCategories });
  await makeField(ada, list, 'Notes', 'Textfield');
  await openAs(page, ada, list.path);
  const offer = lostTexts(page);
  const textbox = (name: string) => topDialog(page).getByRole('textbox', { name });
  await page.getByRole('button', { name: 'List settings' }).click();
  await row(page, 'Fields').click();

  // nothing is offered if the user deletes the field
  await row(page, 'Notes').click();
  await textbox('Description').fill('Not needed');
  await row(page, 'Archive field').click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'Archive' }).click();
  await expect(row(page, 'Notes')).toHaveCount(0);

  await row(page, 'Stage').click();
  await textbox('Description').fill('From order to delivery');
  await textbox('Add a label').fill('Shipped');
  await page.keyboard.press('Enter');
  // The first label is the existing "Done". End moves the cursor behind it, so the typed part
  // makes "Done and paid".
  await textbox('Name of the label').first().click();
  await page.keyboard.press('End');
  await page.keyboard.type(' and paid');
  await ask(ada, 'DELETE', `lists/${list.id}/elements/${stage.id}`);
  // Three kinds of text have to be rescued: the description, a label that was just added, and the
  // changed name of an old one.
  for (const text of ['From order to delivery', 'Shipped', 'Done and paid']) await expect(offer).toContainText(text);
  // They share a single message instead of getting one each.
  await expect(offer).toHaveCount(1);
});

test('text in the dialog of a field stays there if the server refuses it', async ({ page, service }) => {
  const ada = await signUp(service);
  const list = await makeList(ada);
  await makeField(ada, list, 'Notes', 'Textfield');
  await openAs(page, ada, list.path);
  await page.getByRole('button', { name: 'List settings' }).click();
  await row(page, 'Fields').click();
  const description = topDialog(page).getByRole('textbox', { name: 'Description' });
  // The same has to hold for changing an existing field and for creating a new one, whose dialogs
  // differ in the button that saves.
  for (const [opener, button] of [
    ['Notes', 'Save'],
    ['Add a field', 'Create'],
  ]) {
    await row(page, opener).click();
    await description.fill('From order to delivery');
    // From here on the service refuses requests for the fields of this list, until the empty array
    // below lifts the rule.
    await disturb(service, [{ request: `/api/v1/lists/${list.id}/elements`, kind: 'refuse', error: 'MISSING_PERMISSIONS' }]);
    await topDialog(page).getByRole('button', { name: button }).click();
    await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();
    await disturb(service, []);
    // The dialog must still be open with its text after the error, so that the second attempt can
    // succeed without typing anything again.
    await expect(description).toHaveText('From order to delivery');
    await topDialog(page).getByRole('button', { name: button }).click();
    await expect(description).toHaveCount(0);
  }
});

test('the dialog of a field closes if the connection is lost while it is being saved', async ({ page, service }) => {
  const ada = await signUp(service);
  const list = await makeList(ada, { titles: ['Boiler'] });
  const { id } = await makeField(ada, list, 'Notes', 'Textfield');
  // The page reaches the service through a connection of its own, which can be cut while `ask` and
  // `disturb` keep working.
  const network = await startNetwork(service.url);
  await openAs(page, ada, network.url + list.path);
  await titles(page).first().click();
  await field(page, 'Notes').getByText('Notes').first().click();
  const name = topDialog(page).getByRole('textbox', { name: 'Name', exact: true });
  await name.fill('Remarks');
  // The answer is held back so that the connection can be cut while the save is still under way.
  await disturb(service, [{ request: `PUT /api/v1/lists/${list.id}/elements/${id}`, kind: 'late', delay: 10_000 }]);
  const save = topDialog(page).getByRole('button', { name: 'Save' });
  await save.click();
  // The button disappears once saving has begun. Cutting the connection before that would test a
  // different case.
  await expect(save).toHaveCount(0);
  network.cut();
  await expect(name).toHaveCount(0);
  // The new name is shown although the page has not received an answer to its request.
  await expect(field(page, 'Remarks')).toBeVisible();
  await disturb(service, []);
  network.close();
});

test('text can still be copied if a colleague deletes its entry for good', async ({ page, service }) => {
  const ada = await signUp(service);
  const list = await makeList(ada);
  await makeField(ada, list, 'Notes', 'Textfield');
  await openAs(page, ada, list.path);
  // Maps each place to the steps that put the cursor there. The key is also used in the title of
  // the entry and in the typed text, so the rounds cannot be mistaken for one another.
  const places = {
    'in the large editor': async () => {
      await field(page, 'Notes').hover();
      await field(page, 'Notes').getByTitle('Edit in a large window').click();
      await expect(page.locator('.tavrin-rich-text-dialog [contenteditable="true"]')).toBeFocused();
    },
    'in the field': async () => {
      await field(page, 'Notes').locator('.tavrin-control').click();
      await expect(field(page, 'Notes').getByRole('textbox')).toBeFocused();
    },
    'as a comment': () => page.getByRole('textbox', { name: 'Write a comment' }).click(),
    'as a title': () => details(page).getByRole('heading').click(),
    'as a new item': async () => {
      await details(page).getByText('Add a checklist').click();
      await expect(details(page).getByPlaceholder('Add an item')).toBeFocused();
    },
    'on the card': () => titles(page).filter({ hasText: 'on the card' }).click({ button: 'right' }),
  };
  for (const [place, open] of Object.entries(places)) {
    // The entry is created while the page is open, so the page has to show it by itself before it
    // can be clicked.
    const { uuid } = await makeEntry(ada, list, `Boiler ${place}`);
    await titles(page).filter({ hasText: place }).click();
    await expect(details(page)).toBeVisible();
    await open();
    await page.keyboard.type(`Typed ${place}`);
    await ask(ada, 'DELETE', `lists/${list.id}/entries/${uuid}`);
    // The first request only archives the entry. The second one removes it from the archive, and
    // with that for good.
    await ask(ada, 'DELETE', `lists/${list.id}/deprecated-entries/${uuid}`);
    const message = lostText(page, `Typed ${place}`);
    // The text must be offered exactly once, even if it was visible in more than one place.
    await expect(message).toHaveCount(1);
    await expect(message.getByRole('button', { name: 'Copy' })).toBeVisible();
    await expect(details(page)).toHaveCount(0);
  }
});

test('text can still be copied if its entry is gone when the user returns', async ({ page, service }) => {
  const ada = await signUp(service);
  const list = await makeList(ada);
  const { uuid } = await makeEntry(ada, list, 'Boiler');
  await openAs(page, ada, list.path);
  await titles(page).first().click();
  await page.getByRole('textbox', { name: 'Write a comment' }).fill('Half a comment');
  await details(page).getByRole('heading').click();
  await page.keyboard.type(' room');
  // Waits until the draft has been written. Closing the page earlier could lose the text before it
  // was stored.
  await expect.poll(() => page.evaluate(() => JSON.stringify(localStorage))).toContain('Boiler room');
  // The page is closed before the entry is deleted, so no open page can notice the deletion and
  // offer the text at once.
  await page.close();
  await ask(ada, 'DELETE', `lists/${list.id}/entries/${uuid}`);
  await ask(ada, 'DELETE', `lists/${list.id}/deprecated-entries/${uuid}`);
  // A new page in the same context shares the localStorage of the closed one, as if the user had
  // come back later.
  const later = await page.context().newPage();
  await later.goto(list.path);
  for (const text of ['Boiler room', 'Half a comment']) await expect(lostText(later, text)).toBeVisible();
  await discardLostTexts(later);
  // Discarding has to remove the drafts from the storage too, otherwise they would be offered
  // again on the next visit.
  await expect.poll(() => later.evaluate(() => JSON.stringify(localStorage))).not.toContain('Boiler room');
});

test('text can still be copied if its checklist, view or list is gone when the user returns', async ({ page, service }) => {
  // Ben does the typing and Ada the deleting, so the texts are lost through somebody else.
  const [ada, ben] = [await signUp(service), await signUp(service)];
  const [list, other] = [await makeList(ada, { titles: ['Boiler'] }), await makeList(ada, { name: 'Shed', titles: ['Pump'] })];
  for (const shared of [list, other]) await shareList(ada, shared, ben);
  const checklists = [{ uuid: randomUUID(), name: 'Parts', items: [{ text: 'Valve', checked: false }] }];
  const readEntries = () => ask(ada, 'POST', `lists/${list.id}/entries/filter`, { filter: null, limit: 10 });
  const [{ uuid }] = await readEntries();
  await ask(ada, 'PUT', `lists/${list.id}/entries/${uuid}`, { checklists });
  const settings = { pages: [{ key: 'first', title: 'Start', controls: [] }] };
  const form = await makeForm(ada, list, settings);
  // Waits until the text is in the storage. It is awaited before each change of page, because
  // leaving too early could lose the draft.
  const isStored = (text: string) => expect.poll(() => page.evaluate(() => JSON.stringify(localStorage))).toContain(text);

  await openAs(page, ben, list.path);
  await titles(page).first().click();
  await details(page).getByText('Valve').click();
  await page.keyboard.type(' of brass');
  await isStored('Valve of brass');
  await page.goto(form.path);
  await page.getByRole('group', { name: 'Page 1' }).locator('.tavrin-form-editable-text').first().click();
  await page.keyboard.type(' here');
  await isStored('Start here');
  await page.goto(other.path);
  await titles(page).first().click();
  await details(page).getByRole('heading').click();
  await page.keyboard.type(' station');
  await isStored('Pump station');
  await page.close();
  // Removes all three places while Ben has no page open: the checklist from its entry, the form
  // from its list, and the second list as a whole.
  await ask(ada, 'PUT', `lists/${list.id}/entries/${uuid}`, { checklists: [] });
  await ask(ada, 'DELETE', `lists/${list.id}/views/${form.uuid}`);
  await ask(ada, 'DELETE', `lists/${other.id}`, {});

  const later = await page.context().newPage();
  // The start page is opened instead of one of the lists, as the texts must be offered even if
  // their own place can no longer be visited.
  await later.goto('/');
  for (const text of ['Pump station', 'Valve of brass', 'Start here']) await expect(lostText(later, text)).toBeVisible();
  await discardLostTexts(later);
  // Checks the keys and not the contents, so that no emptied draft stays behind.
  await expect.poll(() => later.evaluate(() => Object.keys(localStorage).filter((key) => key.startsWith('tavrin-text-draft')))).toEqual([]);
});

test('text can still be copied if a colleague deletes its view', async ({ page, service }) => {
  const ada = await signUp(service);
  const list = await makeList(ada);
  const settings = { pages: [{ key: 'first', title: 'Start', controls: [{ key: 'lead', type: 'textOutput', text: 'one' }] }] };
  const form = await makeForm(ada, list, settings);
  await openAs(page, ada, form.path);
  // Maps each place in the form to the steps that put the cursor there. The key becomes part of
  // the typed text, which tells the two rounds apart.
  const places = {
    'in the dialog of a question': async () => {
      await page.getByRole('button', { name: 'Edit: Paragraph' }).click();
      await topDialog(page).locator('.cm-content').click();
    },
    'as a title': () => page.getByRole('group', { name: 'Page 1' }).locator('.tavrin-form-editable-text').first().click(),
  };
  // Each round deletes the view it works on, so the variable has to follow the new form that is
  // made at the end of the round.
  let { uuid } = form;
  for (const [place, open] of Object.entries(places)) {
    await open();
    await page.keyboard.type(`Typed ${place}`);
    await ask(ada, 'DELETE', `lists/${list.id}/views/${uuid}`);
    const message = lostText(page, `Typed ${place}`);
    await expect(message).toHaveCount(1);
    await expect(message.getByRole('button', { name: 'Copy' })).toBeVisible();
    // The deletion is reported only by the message with the text, and no question may cover the
    // page.
    await expect(page.getByRole('alertdialog')).toHaveCount(0);
    const next = await makeForm(ada, list, settings);
    uuid = next.uuid;
    await page.goto(next.path);
  }
});

test('a name that is being typed when the page is reloaded is saved', async ({ page, service }) => {
  const ada = await signUp(service);
  const list = await makeList(ada);
  await openAs(page, ada, list.path);
  await page.getByRole('button', { name: 'List settings' }).click();
  // `fill` changes the name without confirming it, and the page is reloaded right afterwards.
  await topDialog(page).locator('.tavrin-hub__name').fill('Errands in May');
  await page.reload();
  // Asks the service instead of the page, since a restored draft in the page would not prove that
  // the name was saved. It polls because the save may arrive only after the reload.
  await expect.poll(async () => (await ask(ada, 'GET', `lists/${list.id}`)).name).toBe('Errands in May');
});

test('changes that the data SDK could not receive before a reload are saved afterwards', async ({ page, service }) => {
  const ada = await signUp(service);
  const list = await makeList(ada, { titles: ['Boiler'] });
  const [textfield] = await ask(ada, 'GET', 'elementcategories');
  // The uuid is chosen here because it forms the key under which the service returns the text,
  // `${notes}_text`.
  const notes = randomUUID();
  await ask(ada, 'POST', `lists/${list.id}/elements`, { uuid: notes, name: 'Notes', elementcategory: textfield.id });
  await openAs(page, ada, list.path);
  await titles(page).first().click();
  await field(page, 'Notes').locator('.tavrin-control').click();
  await expect(field(page, 'Notes').getByRole('textbox')).toBeFocused();
  await page.keyboard.type('Serviced in Ma');

  // Replaces the method only after the text has been typed. The reload brings the original back,
  // as a new page starts with fresh built-in objects.
  await page.evaluate(() => {
    // the worker no longer receives messages
    MessagePort.prototype.postMessage = () => {};
  });
  await page.reload();
  await expect(field(page, 'Notes')).toContainText('Serviced in Ma');
  const readEntries = () => ask(ada, 'POST', `lists/${list.id}/entries/filter`, { filter: null, limit: 10 });
  // Seeing the text in the field is not enough. It also has to reach the service without any
  // further input.
  await expect.poll(async () => (await readEntries())[0][`${notes}_text`]).toBe('Serviced in Ma');
});

test('changes made after the session has ended elsewhere are saved after signing in again', { tag: '@offline' }, async ({
  page,
  service,
}) => {
  const ada = await signUp(service);
  const list = await makeList(ada, { titles: ['Boiler'] });
  const { emails } = await ask(ada, 'GET', 'auth/currentuser');
  // Only the page uses this connection, so the logout below reaches the service while the page is
  // cut off.
  const network = await startNetwork(service.url);
  await openAs(page, ada, network.url + list.path);
  await expect(titles(page)).toHaveText(['Boiler']);

  network.cut();
  await addLine(page).click();
  await typeEntries(page, ['Lamp', 'Chimney']);
  // New entries go to the top, so Chimney, which was typed last, comes first.
  await expect(titles(page)).toHaveText(['Chimney', 'Lamp', 'Boiler']);
  // Ends the session while the page is offline, so the page learns about it only after the
  // connection has been mended.
  await ask(ada, 'POST', 'auth/logout', {});
  network.mend();
  // The page has to reconnect and notice the ended session first, hence the long timeout.
  await page.getByRole('button', { name: 'Sign in again' }).click({ timeout: 60_000 });
  await page.getByLabel('E-mail or user name').fill(emails[0].email);
  await page.getByLabel('Password', { exact: true }).fill(password);
  await page.keyboard.press('Enter');
  // after signing in, the user is back in the list
  await expect(titles(page)).toHaveText(['Chimney', 'Lamp', 'Boiler']);
  // The logout also ended the session that `ask` uses for Ada, so reading the entries needs a new
  // token.
  const { body } = await ada.request('POST', '/api/v1/auth/login', { emailOrUsername: emails[0].email, password });
  const authorization = `Bearer ${body.token}`;
  const saved = () => ask(ada, 'POST', `lists/${list.id}/entries/filter`, { filter: null, limit: 10 }, { authorization });
  // Three entries on the service mean that both offline ones were saved once, next to Boiler.
  await expect.poll(saved).toHaveLength(3);
  network.close();
});

test.describe('on a phone', () => {
  test.use(phone);

  test('unsaved input is saved when the page is hidden', async ({ page, service }) => {
    const ada = await signUp(service);
    const list = await makeList(ada, { titles: ['Boiler'] });
    const [textfield] = await ask(ada, 'GET', 'elementcategories');
    const notes = randomUUID();
    await ask(ada, 'POST', `lists/${list.id}/elements`, { uuid: notes, name: 'Notes', elementcategory: textfield.id });
    const readEntry = async () => (await ask(ada, 'POST', `lists/${list.id}/entries/filter`, { filter: null, limit: 10 }))[0];
    // Imitates switching to another app and back: the page is told that it is hidden and then that
    // it is visible again. The property has to be configurable, or defining it a second time with
    // another value would throw.
    const leaveForAnotherApp = () =>
      page.evaluate(() => {
        for (const isHidden of [true, false]) {
          Object.defineProperty(document, 'hidden', { value: isHidden, configurable: true });
          document.dispatchEvent(new Event('visibilitychange'));
        }
      });
    await openAs(page, ada, list.path);

    await titles(page).first().tap();
    await field(page, 'Notes').locator('.tavrin-control').tap();
    await expect(field(page, 'Notes').getByRole('textbox')).toBeFocused();
    await page.keyboard.type('Serviced in Ma');
    await leaveForAnotherApp();
    // The text was not confirmed, so hiding the page has to be what sends it to the service.
    await expect.poll(async () => (await readEntry())[`${notes}_text`]).toBe('Serviced in Ma');
    await details(page).getByRole('heading').tap();
    await page.keyboard.type(' roo');
    await leaveForAnotherApp();
    // The title is checked separately because it has its own editor and is stored under its own
    // key.
    await expect.poll(async () => (await readEntry())[list.titleKey]).toBe('Boiler roo');
  });
});

test('a long text that was only read closes without a question, also if a colleague has changed it', async ({ page, service }) => {
  const ada = await signUp(service);
  const list = await makeList(ada);
  const notes = await makeField(ada, list, 'Notes', 'Textfield');
  const write = (count: number) => ({
    [`${notes.uuid}_text`]: Array.from({ length: count }, (_, index) => `Line ${index + 1}`).join('\n\n'),
    [`${notes.uuid}_textType`]: 'markdown',
  });
  const { id } = await makeEntry(ada, list, 'Boiler', write(400));
  await openAs(page, ada, list.path);
  const editor = page.locator('.tavrin-rich-text-dialog [contenteditable="true"]');
  for (const change of [undefined, write(401)]) {
    await titles(page).first().click();
    await field(page, 'Notes').hover();
    await field(page, 'Notes').getByTitle('Edit in a large window').click();
    await expect(editor).toBeFocused();
    if (change) await ask(ada, 'PUT', `lists/${list.id}/entries/${id}`, change);
    await editor.hover();
    await page.mouse.wheel(0, -4000);
    // Scrolling up takes the last lines out of the editor's content. What the editor contains
    // therefore changes although nothing was typed, and closing must not treat this as an edit.
    await expect(editor).not.toContainText('Line 399');
    await page.keyboard.press('Escape');
    await expect(editor).toHaveCount(0);
    await expect(page.getByRole('alertdialog')).toHaveCount(0);
    // A draft that was stored by mistake would show up after a reload, so the test reloads before
    // it looks for lost texts.
    await page.reload();
    await expect(titles(page)).toHaveText('Boiler');
    await expect(lostTexts(page)).toHaveCount(0);
    await page.goto(list.path);
  }
});
