/*
 * Plays through moving entries from one list to another and checks what the mover, a colleague
 * with the entry open and someone with an old link get to see. Each test signs up its own users
 * and builds its own lists through the service. A move then starts from the selection menu and its
 * dialog, from a card dropped by dragToList, or from a direct request that an open page has to
 * follow. Outcomes are read from the page and, through readEntries, from the server, which is
 * polled where the page may be ahead of it. A refusal set with disturb lasts until disturb is
 * called with an empty array.
 */
import { randomUUID } from 'node:crypto';
import type { Page } from '@playwright/test';
import { listViewModi } from '../../src/shared/constants/views';
import { expectAccessible } from '../fixtures/accessibility';
import { openDialogs, topDialog } from '../fixtures/dialogs';
import { expect, test } from '../fixtures/journey';
import { makeEntry, makeField, makeList, makeView, shareList, type TestList } from '../fixtures/lists';
import { details, field, openAs, titles } from '../fixtures/screens';
import { ask, disturb, signUp, type TestUser } from '../fixtures/service';

/**
 * Asks the server and not the page, so a change that the page shows before it is saved does not
 * count yet. A null filter leaves no condition on the entries.
 */
const readEntries = (user: TestUser, { id }: Pick<TestList, 'id'>): Promise<Record<string, unknown>[]> =>
  ask(user, 'POST', `lists/${id}/entries/filter`, { filter: null });

/** Drags a card to the navigation, which opens, and drops it on a list. */
async function dragToList(page: Page, title: string, list: string) {
  // hasText matches any part of the text and ignores case, so the name passed in must not occur
  // within the name of another list in the navigation.
  const target = page.locator('.tavrin-move-entry-to-list-target', { hasText: list });
  const card = titles(page).getByText(title, { exact: true });
  // waits until the rows stand still
  await card.hover({ position: { x: 5, y: 5 } });
  // Measured only after the hover, because a row that is still moving would give a position that
  // is soon out of date.
  const { x, y } = (await card.boundingBox())!;
  await page.mouse.down();
  // The button went down at 5, 5 within the card, so this moves the pointer 15 pixels each way in
  // steps of 3, a short pull before the long way to the top of the page.
  await page.mouse.move(x + 20, y + 20, { steps: 5 });
  await page.mouse.move(900, 20, { steps: 10 });
  // The mouse button stays down through all attempts, so a failed one simply moves on with the
  // same drag. The short timeouts inside make an attempt give up quickly instead of using up the
  // time of the test.
  await expect(async () => {
    // a pointer that rests does not open the navigation
    if (!(await target.isVisible())) await page.mouse.move(890, 20, { steps: 3 });
    const box = (await target.boundingBox({ timeout: 1000 }))!;
    // diagonally, so that the pointer leaves the top of the page before it reaches the navigation
    await page.mouse.move(box.x + 20, box.y + box.height / 2, { steps: 20 });
    // The drop must wait for this class: releasing the button before the list has noticed the
    // pointer would drop the card on nothing.
    await expect(target).toHaveClass(/hovered/, { timeout: 500 });
  }).toPass();
  await page.mouse.up();
}

test('an entry that is dragged onto another list keeps its values, and asks only about those without a field of the same name', async ({
  page,
  service,
}) => {
  const ada = await signUp(service);
  const [from, to] = [await makeList(ada, { name: 'Fair' }), await makeList(ada, { name: 'Archive room' })];
  const [start, due, cost] = [
    await makeField(ada, from, 'Start', 'Date'),
    await makeField(ada, from, 'Due', 'Date'),
    await makeField(ada, from, 'Cost', 'Number'),
  ];
  // Due comes before Start here, the other way round than in the first list. Fields matched by
  // position would swap the two dates, so the test can tell a match by name from one by order.
  const [dueThere, startThere, hours] = [
    await makeField(ada, to, 'Due', 'Date'),
    await makeField(ada, to, 'Start', 'Date'),
    await makeField(ada, to, 'Hours', 'Number'),
  ];
  const dates = { [`${start.uuid}_date`]: '2026-03-02', [`${due.uuid}_date`]: '2026-03-05' };
  await makeEntry(ada, from, 'Stand', dates);
  // Cost has no namesake in the other list, so only this entry needs a decision. Stand has no cost
  // and must move without any question.
  await makeEntry(ada, from, 'Posters', { ...dates, [`${cost.uuid}_number`]: 1234.5 });
  await openAs(page, ada, from.path);
  await expect(titles(page)).toHaveCount(2);

  await dragToList(page, 'Stand', 'Archive room');
  await expect(titles(page)).toHaveCount(1);
  const datesThere = { [`${startThere.uuid}_date`]: '2026-03-02', [`${dueThere.uuid}_date`]: '2026-03-05' };
  // The same dates now stand under the uuids of the fields in the target list. toMatchObject also
  // compares the length of the array, so there must be exactly one entry.
  await expect.poll(() => readEntries(ada, to)).toMatchObject([{ displayString: 'Stand', ...datesThere }]);

  await dragToList(page, 'Posters', 'Archive room');
  // The name is matched only at its start because the row also shows the suggested field, Hours,
  // which is a number field like Cost.
  const row = topDialog(page).getByRole('button', { name: /^Cost/ });
  await expect(row).toContainText('Hours');
  await expect(topDialog(page)).toContainText('Check the marked fields');
  await expectAccessible(page);
  await row.click();
  await topDialog(page).getByRole('button', { name: 'Leave out' }).click();
  await topDialog(page).getByRole('button', { name: 'Move', exact: true }).click();
  await expect(titles(page)).toHaveCount(0);
  // Hours must be null: the suggestion was turned down with “Leave out”, so 1234.5 may not arrive
  // there.
  await expect
    .poll(() => readEntries(ada, to))
    .toMatchObject([{ displayString: 'Stand' }, { displayString: 'Posters', ...datesThere, [`${hours.uuid}_number`]: null }]);
});

test('a move to another list and a value set in many entries can be undone', async ({ page, service }) => {
  const ada = await signUp(service);
  const [from, to] = [await makeList(ada, { name: 'Fair' }), await makeList(ada, { name: 'Archive room' })];
  const hours = await makeField(ada, from, 'Hours', 'Number');
  const key = `${hours.uuid}_number`;
  // Lights gets no value, so that undoing has to bring back an empty field as well as the two
  // threes.
  for (const title of ['Stand', 'Posters', 'Lights']) await makeEntry(ada, from, title, title === 'Lights' ? {} : { [key]: 3 });
  await openAs(page, ada, from.path);
  await expect(titles(page)).toHaveCount(3);
  // Reads the field from the server in the order of the entries: 3, 3, null at the start.
  const valuesOf = async () => (await readEntries(ada, from)).map((entry) => entry[key]);

  await page.keyboard.press('Control+a');
  await page.getByRole('button', { name: 'selected' }).click();
  await topDialog(page).locator('.tvi-bulk').click();
  const dialog = page.getByRole('dialog', { name: 'Change a field' });
  await dialog.getByRole('button', { name: /^Field/ }).click();
  await topDialog(page).getByRole('button', { name: 'Hours', exact: true }).click();
  await dialog.getByRole('textbox').fill('8');
  await topDialog(page).getByRole('button', { name: 'Change', exact: true }).click();
  await page.getByRole('alertdialog', { name: 'Change 3 entries?' }).getByRole('button', { name: 'Change' }).click();
  await expect.poll(valuesOf).toEqual([8, 8, 8]);
  // The shortcuts below are meant for the list, so the dialog has to be gone before the first one
  // is pressed.
  await expect(dialog).toHaveCount(0);
  // Undo, redo and undo again, each with the values the server must then have. The key of this
  // loop hides the outer one, but valuesOf still reads the field, since it was defined with the
  // outer key.
  for (const [key, values] of [
    ['z', [3, 3, null]],
    ['y', [8, 8, 8]],
    ['z', [3, 3, null]],
  ]) {
    // the server has the change before the page has the response, so this also presses keys during the previous step
    await page.keyboard.press(`Control+${key}`);
    await expect.poll(valuesOf).toEqual(values);
  }
  await page.keyboard.press('Escape');

  await dragToList(page, 'Lights', 'Archive room');
  await expect(titles(page)).toHaveText(['Stand', 'Posters']);
  // Without this wait the last check of the test could pass too early, as the target list is also
  // empty before the move has reached the server.
  await expect.poll(() => readEntries(ada, to)).toHaveLength(1);
  await page.keyboard.press('Control+z');
  // Lights has to return to its old place at the end, not just to the list.
  await expect(titles(page)).toHaveText(['Stand', 'Posters', 'Lights']);
  // together with the card, without waiting for the count of the server
  expect(await page.getByRole('button', { name: /\d entries$/ }).innerText()).toBe('3 entries');
  await expect.poll(() => readEntries(ada, to)).toHaveLength(0);
});

test('a move of all entries takes along the subentry that a colleague adds while the dialog is open', async ({ page, service }) => {
  const [ada, ben] = [await signUp(service), await signUp(service, 'Ben')];
  const [list, target] = [await makeList(ada, { titles: ['Rooms', 'Loans'] }), await makeList(ada, { name: 'Storage' })];
  await shareList(ada, list, ben);
  // Both lists have a field named Steps, so the tree can be kept. Only the one in the first list
  // is needed later, to add the subentry under it.
  const [tree] = [await makeField(ada, list, 'Steps', 'Subentries'), await makeField(ada, target, 'Steps', 'Subentries')];
  await openAs(page, ada, list.path);
  await expect(titles(page)).toHaveCount(2);
  await page.keyboard.press('ControlOrMeta+a');
  for (const name of ['2 selected', 'Move entries to another list']) await page.getByRole('button', { name }).click();
  const move = topDialog(page).getByRole('button', { name: 'Move', exact: true });
  // An enabled button shows that the dialog is ready with the two selected entries. The colleague
  // must add the third one after that, or the test would not cover the case in its title.
  await expect(move).toBeEnabled();
  const [{ id }] = await readEntries(ada, list);
  await ask(ben, 'POST', `lists/${list.id}/entries/${id}/elements/${tree.id}/subentries`, { uuid: randomUUID(), [list.titleKey]: 'Floor' });
  // The page has to know the new subentry before the move is confirmed. The selection was made
  // when there were only two entries.
  await expect(titles(page)).toHaveCount(3);
  await move.click();
  // Sorted, because the test is about which entries arrive and not about their order.
  const moved = async () => (await readEntries(ada, target)).map(({ displayString }) => displayString).sort();
  await expect.poll(moved).toEqual(['Floor', 'Loans', 'Rooms']);
  await expect(titles(page)).toHaveCount(0);
});

test('a move is reported as done when the server has saved it, and not if it refuses', async ({ page, service }) => {
  const ada = await signUp(service);
  const from = await makeList(ada, { name: 'Fair', titles: ['Stand', 'Posters'] });
  // The entry in the target list gives the other tab something to wait for: once its title is
  // shown, the list has been loaded there.
  const to = await makeList(ada, { name: 'Archive room', titles: ['Lights'] });
  // entries are only moved before the server's response if both lists are on the device
  const otherTab = await page.context().newPage();
  await openAs(otherTab, ada, to.path);
  await expect(titles(otherTab)).toHaveCount(1);
  await openAs(page, ada, from.path);
  await expect(titles(page)).toHaveCount(2);
  const messages = page.locator('.tavrin-ui-toasts-container');
  // Selects the first two cards by position, so it can run twice, provided that both cards are
  // back in the list and no dialog is open.
  async function move() {
    for (const index of [0, 1])
      await titles(page)
        .nth(index)
        .click({ modifiers: ['Alt'] });
    await page.getByRole('button', { name: 'selected' }).click();
    await topDialog(page).getByRole('button', { name: 'Move entries to another list' }).click();
    await topDialog(page).getByRole('button', { name: 'Move', exact: true }).click();
  }
  // The path ends before the id of the target list, so a move from this list is refused whatever
  // its destination.
  await disturb(service, [{ request: `PUT /api/v1/lists/${from.id}/moveToList/`, kind: 'refuse', error: 'MISSING_PERMISSIONS' }]);
  await move();
  const question = page.getByRole('alertdialog');
  await expect(question).toBeVisible();
  // Read once and not retried: a retrying check would also pass after a message shown too early
  // had disappeared again.
  expect(await messages.innerText()).toBe('');
  await disturb(service, []);
  await question.getByRole('button', { name: 'OK' }).click();
  // The refused move has to be taken back on the page, with both cards in their old order. The
  // second run of move relies on that.
  await expect(titles(page)).toHaveText(['Stand', 'Posters']);
  await page.keyboard.press('Escape');
  await move();
  await expect(messages).toContainText('Moved 2 entries to “Archive room”.');
});

test('fields to match that could not be loaded can be loaded again', async ({ page, service }) => {
  const ada = await signUp(service);
  const from = await makeList(ada, { name: 'Fair', titles: ['Stand', 'Posters'] });
  const to = await makeList(ada, { name: 'Archive room' });
  await openAs(page, ada, from.path);
  for (const title of ['Stand', 'Posters'])
    await titles(page)
      .getByText(title)
      .click({ modifiers: ['Alt'] });
  // Has to be in place before the dialog opens, because that is when the suggestions are
  // requested.
  await disturb(service, [{ request: 'elementMappingSuggestions', kind: 'refuse' }]);
  await page.getByRole('button', { name: 'selected' }).click();
  await topDialog(page).getByRole('button', { name: 'Move entries to another list' }).click();
  const move = topDialog(page).getByRole('button', { name: 'Move', exact: true });
  await expect(topDialog(page).getByRole('alert')).toContainText('The fields could not be loaded.');
  // The failed request does not block the move itself: the button can be used although the fields
  // are unknown.
  await expect(move).toBeEnabled();
  await expectAccessible(page);
  // Lifted before the click on “Try again”, otherwise the second request would be refused like the
  // first.
  await disturb(service, []);
  await topDialog(page).getByRole('button', { name: 'Try again' }).click();
  await expect(topDialog(page).getByRole('alert')).toHaveCount(0);
  await move.click();
  await expect(titles(page)).toHaveCount(0);
  await expect.poll(() => readEntries(ada, to)).toHaveLength(2);
});

test('whoever has an entry open that is moved to another list learns that, and is not offered to restore it', async ({ page, service }) => {
  const [ada, ben] = [await signUp(service, 'Ada'), await signUp(service, 'Ben')];
  const [from, to] = [await makeList(ada, { name: 'Fair' }), await makeList(ada, { name: 'Archive room' })];
  // Ben gets only the first list, so after the move he has no access to the place where the entry
  // is now.
  await shareList(ada, from, ben);
  const { uuid } = await makeEntry(ada, from, 'Stand');
  await openAs(page, ben, from.path);
  await titles(page).getByText('Stand').click();
  await expect(details(page)).toContainText('Stand');
  // A locator is looked up anew at each use, so this one serves for both states: no button after
  // the move, a visible one after the deletion.
  const restore = details(page).getByRole('button', { name: 'Restore', exact: true });

  // The move is sent under this key, and the undo request below names the same key to say which
  // step it takes back.
  const stepUuid = crypto.randomUUID();
  await ask(ada, 'PUT', `lists/${from.id}/moveToList/${to.id}`, { listEntryUuids: [uuid] }, { 'idempotency-key': stepUuid });
  await expect(details(page)).toContainText('Moved to another list');
  await expect(restore).toHaveCount(0);

  await ask(ada, 'PUT', `lists/${from.id}/entries/undo-step`, {}, { 'tavrin-undone': stepUuid });
  await expect(details(page)).not.toContainText('Moved to another list');
  // The counterpart to the move: an entry that was deleted does offer “Restore”, which shows that
  // the button was missing above because of the move.
  await ask(ada, 'DELETE', `lists/${from.id}/entries/${uuid}`);
  await expect(details(page)).toContainText('In the archive');
  await expect(restore).toBeVisible();
});

test('other views of the list open beside an entry that has just been moved away, and Back returns to the first one', async ({
  page,
  service,
}) => {
  const ada = await signUp(service);
  const [from, to] = [await makeList(ada, { name: 'Fair' }), await makeList(ada, { name: 'Archive room' })];
  await makeView(ada, from, listViewModi.TABLE, 'Costs', {});
  const { uuid } = await makeEntry(ada, from, 'Stand');
  await openAs(page, ada, from.path);
  await titles(page).getByText('Stand').click();
  await expect(details(page)).toContainText('Stand');
  // Sent directly to the service while the entry is open, so the page has to learn of the move
  // without a click or a reload.
  await ask(ada, 'PUT', `lists/${from.id}/moveToList/${to.id}`, { listEntryUuids: [uuid] });
  await expect(details(page)).toContainText('Moved to another list');

  // Tells the two views apart: the element is there in Costs and must be gone again after going
  // back.
  const table = page.locator('tavrin-table-view');
  await page.getByRole('button', { name: 'Costs' }).click();
  await expect(table).toBeVisible();
  await expect(details(page)).toContainText('Moved to another list');
  // One step back has to undo the change of view alone. The details of the moved entry stay open
  // beside the first view.
  await page.goBack();
  await expect(table).toHaveCount(0);
  await expect(details(page)).toContainText('Moved to another list');
});

test('says before a move which dependencies are lost, because the other entry stays', async ({ page, service }) => {
  const ada = await signUp(service);
  const [from, to] = [await makeList(ada, { name: 'Fair' }), await makeList(ada, { name: 'Archive room' })];
  const after = await makeField(ada, from, 'After', 'Dependencies');
  // The target list can hold dependencies too, so any that are lost are lost because of an entry
  // that stays, not for want of a field.
  await makeField(ada, to, 'After', 'Dependencies');
  const dig = await makeEntry(ada, from, 'Dig');
  const build = await makeEntry(ada, from, 'Build', { [`${after.uuid}_references`]: [dig.uuid] });
  // There are three dependencies in all: Build on Dig, Paint on Dig and Paint on Build. Moving
  // Build and Paint loses the two on Dig, while the one between them goes along.
  await makeEntry(ada, from, 'Paint', { [`${after.uuid}_references`]: [dig.uuid, build.uuid] });
  // Accepts singular and plural, so lost('2 dependencies') matches “2 dependencies on entries that
  // stay behind”.
  const lost = (count: string) => new RegExp(`${count} on (an entry that stays|entries that stay) behind`);
  await openAs(page, ada, from.path);
  await expect(titles(page)).toHaveCount(3);

  async function openMove() {
    await page.getByRole('button', { name: 'selected' }).click();
    await topDialog(page).getByRole('button', { name: 'Move entries to another list' }).click();
    // Waits until the dialog is ready. The check further down that nothing is lost would otherwise
    // pass on a dialog that has not worked it out yet.
    await expect(topDialog(page).getByRole('button', { name: 'Move', exact: true })).toBeEnabled();
  }
  for (const title of ['Build', 'Paint'])
    await titles(page)
      .getByText(title)
      .click({ modifiers: ['Alt'] });
  await openMove();
  await expect(topDialog(page)).toContainText(lost('2 dependencies'));
  await expectAccessible(page);
  // the menu from which the dialog was opened is still there
  await page.keyboard.press('Escape');
  await expect(openDialogs(page)).toHaveCount(1);
  await page.keyboard.press('Escape');
  await expect(openDialogs(page)).toHaveCount(0);
  // With Dig selected as well, both ends of all three dependencies move and the warning must
  // disappear.
  await titles(page)
    .getByText('Dig')
    .click({ modifiers: ['Alt'] });
  await openMove();
  await expect(topDialog(page)).not.toContainText('stay');
  await page.keyboard.press('Escape');
  await page.keyboard.press('Escape');

  await dragToList(page, 'Build', 'Archive room');
  const question = page.getByRole('alertdialog', { name: 'Move to “Archive room”?' });
  // Build alone depends on one entry that stays, Dig. That Paint, which stays, depends on Build is
  // not part of this count.
  await expect(question).toContainText(lost('A dependency'));
  await question.getByRole('button', { name: 'Move' }).click();
  await expect(titles(page)).toHaveText(['Dig', 'Paint']);
});

test('says before a move that subentries will stand side by side in a list without a field for them', async ({ page, service }) => {
  const ada = await signUp(service);
  const [from, to] = [await makeList(ada, { name: 'Fair' }), await makeList(ada, { name: 'Archive room' })];
  const tree = await makeField(ada, from, 'Parts', 'Subentries');
  const lamp = await makeEntry(ada, from, 'Lamp');
  const stand = await makeEntry(ada, from, 'Stand');
  // Can be defined before the page is opened, since the locator is resolved only when used, each
  // time in the dialog that is then on top.
  const moveButton = topDialog(page).getByRole('button', { name: 'Move', exact: true });
  await openAs(page, ada, from.path);
  await expect(titles(page)).toHaveCount(2);
  await page.keyboard.press('Control+a');
  await page.getByRole('button', { name: 'selected' }).click();
  await topDialog(page).getByRole('button', { name: 'Move entries to another list' }).click();
  await expect(moveButton).toBeEnabled();
  // The missing field alone is no reason for the warning: Lamp and Stand do not belong together
  // yet.
  await expect(topDialog(page)).not.toContainText('side by side');
  // Two presses close the dialog and the menu beneath it, and the third one reaches the list
  // itself.
  for (let dialog = 0; dialog < 3; dialog++) await page.keyboard.press('Escape');

  // Makes Lamp a subentry of Stand. From here on, moving Stand concerns Lamp too, even if only
  // Stand is dragged.
  await ask(ada, 'PUT', `lists/${from.id}/entries/${stand.uuid}`, { [`${tree.uuid}_references`]: [lamp.uuid] });
  await dragToList(page, 'Stand', 'Archive room');
  const question = page.getByRole('alertdialog', { name: 'Move to “Archive room”?' });
  await expect(question).toContainText('side by side');
  await question.getByRole('button', { name: 'Cancel' }).click();
  // the navigation stays open for a moment after the drop, and the list gets no keys until then
  await expect(openDialogs(page)).toHaveCount(0);
  await page.keyboard.press('Control+a');
  await page.getByRole('button', { name: 'selected' }).click();
  await topDialog(page).getByRole('button', { name: 'Move entries to another list' }).click();
  await expect(topDialog(page)).toContainText('side by side');
  await expectAccessible(page);
  // The field is added while the dialog is open. Closing and opening the dialog again makes it
  // look at the target list afresh; a single Escape is enough because the menu stays open.
  await makeField(ada, to, 'Parts', 'Subentries');
  await page.keyboard.press('Escape');
  await topDialog(page).getByRole('button', { name: 'Move entries to another list' }).click();
  await expect(moveButton).toBeEnabled();
  await expect(topDialog(page)).not.toContainText('side by side');
});

test('a link to a moved entry leads on to it, and others learn only that it was moved', async ({ browser, page, service }) => {
  const [ada, ben] = [await signUp(service, 'Ada'), await signUp(service, 'Ben')];
  const from = await makeList(ada, { name: 'Fair' });
  const [between, to] = [await makeList(ada, { name: 'Hall' }), await makeList(ada, { name: 'Archive room' })];
  await shareList(ada, from, ben);
  const { uuid, shortId } = await makeEntry(ada, from, 'Stand');
  // A moved entry gets a new uuid in its new list, so the second move has to name the one from
  // this response and not the original.
  const [moved] = await ask(ada, 'PUT', `lists/${from.id}/moveToList/${between.id}`, { listEntryUuids: [uuid] });
  const [last] = await ask(ada, 'PUT', `lists/${between.id}/moveToList/${to.id}`, { listEntryUuids: [moved.uuid] });
  // Made from the ids in the first list, two moves behind the place where the entry is in the end.
  const link = `/i/${from.shortId}/${shortId}`;

  await openAs(page, ben, link);
  await expect(details(page)).toContainText('Moved to another list');
  await expect(details(page)).toContainText('moved this entry to another list');
  await expect(details(page).getByPlaceholder('Write a comment')).toHaveCount(0);
  await expect(details(page).getByRole('button', { name: 'Open', exact: true })).toHaveCount(0);

  // A context of its own keeps Ada's session apart from Ben's, and the base URL lets the relative
  // link work there.
  const pageOfAda = await (await browser.newContext({ baseURL: service.url })).newPage();
  await openAs(pageOfAda, ada, link);
  // The link has to skip Hall and lead straight to the last list, with the short id that the entry
  // has there.
  await expect(pageOfAda).toHaveURL(new RegExp(`/i/${to.shortId}/${last.shortId}/`));
  await expect(details(pageOfAda)).toContainText('Stand');
  await expect(details(pageOfAda).getByPlaceholder('Write a comment')).toBeVisible();

  // The link must work even without the list it names, so the way to the entry may not depend on
  // that list.
  await ask(ada, 'DELETE', `lists/${from.id}`);
  await pageOfAda.goto(link);
  await expect(pageOfAda).toHaveURL(new RegExp(`/i/${to.shortId}/${last.shortId}/`));
  await expect(details(pageOfAda)).toContainText('Stand');
});

test('the archive restores moved entries only one by one, and says where they are now', async ({ page, service }) => {
  const ada = await signUp(service);
  const from = await makeList(ada, { name: 'Fair', titles: ['Stand', 'Posters', 'Lights'] });
  const to = await makeList(ada, { name: 'Archive room' });
  // Relies on the server returning the entries in the order of the titles above.
  const [stand, posters, lights] = await readEntries(ada, from);
  await ask(ada, 'PUT', `lists/${from.id}/moveToList/${to.id}`, { listEntryUuids: [stand.uuid, posters.uuid] });
  await ask(ada, 'DELETE', `lists/${from.id}/entries/${lights.uuid}`);
  await openAs(page, ada, from.path);
  await page.getByRole('button', { name: 'List settings' }).click();
  const hub = page.locator('.tavrin-hub');
  await hub.getByRole('button', { name: /^Archive$/ }).click();
  // Limits the titles to those inside the hub, so that cards of the list behind it are not
  // counted.
  const cards = titles(page).and(hub.locator('*'));
  await expect(cards).toHaveText(['Lights', 'Stand', 'Posters']);
  await expect(hub.getByText('Moved to another list')).toHaveCount(2);
  await expectAccessible(page);

  // Nothing is selected, and still the button speaks of one entry: two of the three were moved, so
  // Lights is the only one that can be restored without a question.
  await hub.getByRole('button', { name: 'Restore this entry' }).click();
  await topDialog(page).getByRole('button', { name: 'Restore', exact: true }).click();
  await expect(cards).toHaveText(['Stand', 'Posters']);
  await expect(hub.getByRole('button', { name: /^Restore/ })).toBeDisabled();

  // Restores a single moved entry and picks one of the answers in the dialog that names its
  // present list. Exactly one card is selected each time.
  const restoreOne = async (title: string, answer: string) => {
    await cards.getByText(title).click({ modifiers: ['Alt'] });
    await hub.getByRole('button', { name: 'Restore this entry' }).click();
    await page.getByRole('alertdialog', { name: 'Now in “Archive room”' }).getByRole('button', { name: answer }).click();
  };
  await restoreOne('Stand', 'Restore this copy too');
  await expect(cards).toHaveText(['Posters']);
  await restoreOne('Posters', 'Open');
  await expect(details(page)).toContainText('Posters');
  await expect(page).toHaveURL(new RegExp(`/i/${to.shortId}/`));
  // Stand is back as a copy, while “Open” restored nothing, so Posters is missing. Lights was
  // restored first but stands last, as in the original order.
  expect((await readEntries(ada, from)).map(({ displayString }) => displayString)).toEqual(['Stand', 'Lights']);
});

test('a moved customer stays in an order after the archive was emptied, which leads to their new list', async ({
  browser,
  page,
  service,
}) => {
  const [ada, ben] = [await signUp(service), await signUp(service)];
  const customers = await makeList(ada, { name: 'Customers' });
  const [orders, former] = [await makeList(ada, { name: 'Orders' }), await makeList(ada, { name: 'Former customers' })];
  // Ben needs all three lists: the orders to see the reference, the customers for their archive
  // and the former customers to be led there.
  for (const list of [customers, orders, former]) await shareList(ada, list, ben);
  const { uuid: childListUUID } = await ask(ada, 'GET', `lists/${customers.id}`);
  const customer = await makeField(ada, orders, 'Customer', 'References', { childListUUID });
  const ann = await makeEntry(ada, customers, 'Ann');
  // The order refers to Ann by her uuid in Customers and is not changed afterwards, so the
  // reference has to find her by itself after the move.
  const order = await makeEntry(ada, orders, 'Roses', { [`${customer.uuid}_references`]: [ann.uuid] });
  await ask(ada, 'PUT', `lists/${customers.id}/moveToList/${former.id}`, { listEntryUuids: [ann.uuid] });

  const pageOfBen = await (await browser.newContext({ baseURL: service.url })).newPage();
  const archives = [];
  // The order matters, as archives[0] must be Ada's. The const assertion keeps each pair a tuple,
  // so that page and user have their own types.
  for (const [own, user] of [
    [page, ada],
    [pageOfBen, ben],
  ] as const) {
    await openAs(own, user, customers.path);
    await own.getByRole('button', { name: 'List settings' }).click();
    const hub = own.locator('.tavrin-hub');
    await hub.getByRole('button', { name: /^Archive$/ }).click();
    await expect(titles(own).and(hub.locator('*'))).toHaveText(['Ann']);
    archives.push(hub);
  }
  await archives[0].getByRole('button', { name: 'Delete this entry' }).click();
  await topDialog(page).getByRole('button', { name: 'Delete', exact: true }).click();
  // Ada deletes, but Ben's open archive has to become empty too, without a reload.
  for (const archive of archives) await expect(archive).toContainText('No archived entries');

  await pageOfBen.goto(`/i/${orders.shortId}/${order.shortId}`);
  await field(pageOfBen, 'Customer').getByText('Ann').click();
  await details(pageOfBen).getByRole('button', { name: 'Open', exact: true }).click();
  await expect(pageOfBen).toHaveURL(new RegExp(`/i/${former.shortId}/`));
});

test('a checklist item that is not added yet can be copied after the user has moved the entry', async ({ page, service }) => {
  const ada = await signUp(service);
  const from = await makeList(ada, { name: 'Fair', titles: ['Stand'] });
  await makeList(ada, { name: 'Archive room' });
  await openAs(page, ada, from.path);
  await titles(page).click();
  await details(page).getByText('Add a checklist').click();
  // The text is typed but not confirmed, so it exists only in the input when the entry moves away.
  await details(page).getByPlaceholder('Add an item').fill('Call the bank');
  await details(page).getByTitle('More').click();
  await topDialog(page).getByText(/^Move/).click();
  await topDialog(page).getByRole('button', { name: 'Move', exact: true }).click();
  // Found by the typed text itself, so the message must show what would otherwise be lost.
  const offer = page.locator('.tavrin-ui-toast', { hasText: 'Call the bank' });
  await expect(offer.getByRole('button', { name: 'Copy' })).toBeVisible();
});
