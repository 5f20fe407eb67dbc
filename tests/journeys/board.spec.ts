/*
 * Browser tests that drive a kanban board by mouse, keyboard and touch and compare what it shows
 * with short summaries such as 'To do (3): Frames Posters Piano'. A test signs up its own users,
 * builds a list and a board through the service, opens it in a page, and then acts in that page or
 * sends changes as another user. Saving runs in the background, so a test that goes on to cut the
 * network or reload after a change first waits for the page's queue to be empty. Failures are
 * switched on with `disturb` and stay in force until a later call replaces them.
 */
import type { ConsoleMessage, Locator, Page } from '@playwright/test';
import { sortBy } from 'lodash-es';
import { listViewModi } from '../../src/shared/constants/views';
import { expectAccessible } from '../fixtures/accessibility';
import { boardCard, boardCell, expectBoard, makeBoard } from '../fixtures/board';
import { drag, pointOf } from '../fixtures/calendar';
import { topDialog } from '../fixtures/dialogs';
import { expect, test } from '../fixtures/journey';
import { makeEntry, makeField, makeList, makeView, shareList } from '../fixtures/lists';
import { startNetwork } from '../fixtures/network';
import { details, lostTexts, openAs, phone } from '../fixtures/screens';
import { ask, disturb, signUp } from '../fixtures/service';

/**
 * Starting data for most boards here: three cards in 'To do', one in 'Doing' and none in 'Done'.
 * The budgets deviate from the order of insertion, so sorting is visible: ascending, 'To do' reads
 * Posters 30, Frames 120, Piano 500. Changing a card here changes the expected lists, counts and
 * orders of many tests.
 */
const cards = {
  Frames: { stage: 'To do', budget: 120 },
  Posters: { stage: 'To do', budget: 30 },
  Piano: { stage: 'To do', budget: 500 },
  Texts: { stage: 'Doing', budget: 40 },
};
/**
 * `first()` narrows this to one element, because Playwright refuses to act on a locator that
 * matches several.
 */
const title = (cell: Locator) => cell.locator('.tavrin-kanban-view__header__title').first();
/**
 * Takes a single cell, or the whole board as its scope. With the whole board it matches one count
 * per column, and `toHaveText` with an array then compares them from left to right.
 */
const count = (cell: Locator) => cell.locator('.tavrin-kanban-view__header .tavrin-count');
const selected = (page: Page) => page.locator('.tavrin-badge-selected .tavrin-badge-heading');
/**
 * Kept as a string because it is evaluated inside the page, where the `angular` global exists. The
 * process that runs the test has no such global.
 */
const isQueueEmpty = "angular.element(document.documentElement).injector().get('TavrinStore').isQueueEmpty()";
/**
 * Returns an assertion to await, not a boolean: it polls until the page's queue is empty and fails
 * on timeout. It says nothing about whether another user's page has received the change yet.
 */
const isSaved = (page: Page) => expect.poll(() => page.evaluate(isQueueEmpty)).toBe(true);

/** Presses the key again if the board has ignored it, which it does while the previous action is still running. */
async function pressKey(page: Page, key: string) {
  let wasDropped = false;
  const listen = (message: ConsoleMessage) => {
    // `||=` keeps the flag set once it is true, so an unrelated message that follows cannot clear
    // it.
    wasDropped ||= message.text().includes('dropped one');
  };
  // Listening starts before the key is pressed, otherwise a message logged during the key's
  // handling could be missed.
  page.on('console', listen);
  await page.keyboard.press(key);
  // Waiting for an animation frame gives the page time to handle the key and log its message
  // before the listener is removed.
  await page.evaluate(() => new Promise(requestAnimationFrame));
  page.off('console', listen);
  // The repeat has no limit of its own: it ends when a press is accepted or the test runs out of
  // time. The listener is already removed here, so repeated presses do not pile up listeners.
  if (wasDropped) await pressKey(page, key);
}

/**
 * Opens the menu of one column and clicks a row in it. The row is looked up in the whole page
 * rather than in the cell, by a part of its text, so the text has to match exactly one element on
 * the page.
 */
async function chooseFromMenu(cell: Locator, row: string) {
  // the previous menu stays open until its action is done, and a click would only close it
  await expect(cell.page().locator('.tavrin-ui-dialog')).toHaveCount(0);
  // Without `exact`, `getByTitle` would also accept longer titles that contain the word, in upper
  // or lower case.
  await cell.getByTitle('Column', { exact: true }).click();
  await cell.page().getByText(row).click();
}

test('drags cards and columns, also offline, and Escape cancels a drag', { tag: '@offline' }, async ({ page, service }) => {
  const ada = await signUp(service);
  // without settings the board chooses its field itself
  const board = await makeBoard(ada, cards, { columns: '' });
  // The page is opened through this network's address, so cutting it takes the page offline while
  // the service itself keeps running.
  const network = await startNetwork(service.url);
  await openAs(page, ada, network.url + board.path);
  await expectBoard(page, ['To do (3): Frames Posters Piano', 'Doing (1): Texts', 'Done (0):']);
  await expectAccessible(page);

  // Measured once while the board is at rest and used for two drags. The point lies under the only
  // card in 'Doing', so a card dropped there comes after Texts.
  const belowTexts = await pointOf(boardCard(page, 'Texts'), { y: 200 });
  // The callback runs while the card is still held. The board already shows the card in its new
  // place and counts it there, 2 and 2 instead of 3 and 1, and Escape has to restore the old
  // state.
  await drag(page, await pointOf(boardCard(page, 'Frames')), belowTexts, async () => {
    await expectBoard(page, ['To do (2): Posters Piano', 'Doing (2): Texts Frames', 'Done (0):']);
    await page.keyboard.press('Escape');
  });
  await expectBoard(page, ['To do (3): Frames Posters Piano', 'Doing (1): Texts', 'Done (0):']);

  await drag(page, await pointOf(boardCard(page, 'Posters')), belowTexts);
  // The move of Posters has to be saved before the connection is cut, so that the move of Piano is
  // the only one made offline.
  await isSaved(page);
  network.cut();
  await drag(page, await pointOf(boardCard(page, 'Piano')), await pointOf(boardCell(page, 'Done')));
  await expectBoard(page, ['To do (1): Frames', 'Doing (2): Texts Posters', 'Done (1): Piano']);
  network.mend();

  // A column is dragged by its title. The target is near the left edge of the 'To do' title, so
  // 'Done' lands in front of it and the order becomes Done, To do, Doing.
  await drag(page, await pointOf(title(boardCell(page, 'Done'))), await pointOf(title(boardCell(page, 'To do')), { x: 5 }));
  await expectBoard(page, ['Done (1): Piano', 'To do (1): Frames', 'Doing (2): Texts Posters']);
  // The reload must not start while changes are still queued. Afterwards the same summary has to
  // appear again, including the card that was moved offline.
  await isSaved(page);
  await page.reload();
  await expectBoard(page, ['Done (1): Piano', 'To do (1): Frames', 'Doing (2): Texts Posters']);
  network.close();
});

test('a card with a date is no taller than others, and only an empty board says that it is empty', async ({ page, service }) => {
  const ada = await signUp(service);
  const list = await makeList(ada);
  // This test creates its own field with two categories instead of using `makeBoard`, because it
  // needs a date field beside it and a board that starts without cards.
  const predefinedCategories = ['To do', 'Done'].map((name) => ({ uuid: crypto.randomUUID(), name, colorHex: '#3a6ea5' }));
  await makeField(ada, list, 'Stage', 'Categories', { predefinedCategories });
  const due = await makeField(ada, list, 'Due', 'Date');
  await openAs(page, ada, await makeView(ada, list, listViewModi.KANBAN, 'Board'));
  // The board has two empty columns, yet the text may appear only once: it belongs to the board,
  // not to a column.
  await expect(page.getByText('No entries')).toHaveCount(1);

  await makeEntry(ada, list, 'Posters');
  // Values of a date field are stored under keys built from the field's uuid and a suffix. This
  // one has a date without a time.
  await makeEntry(ada, list, 'Texts', { [`${due.uuid}_date`]: '2030-05-06T00:00:00.000Z', [`${due.uuid}_hasTime`]: false });
  const cards = page.locator('.tavrin-badge');
  // The `s` flag lets the dot match line breaks between title and date. Only the year is compared,
  // since midnight UTC on 6 May can be 5 May in another time zone. Waiting for both texts also
  // matters for the measurement below, because `evaluateAll` reads the elements at once without
  // waiting.
  await expect(cards).toHaveText([/Posters/, /Texts.*2030/s]);
  await expect(page.getByText('No entries')).toHaveCount(0);
  const heights = await cards.evaluateAll((elements) => elements.map((element) => element.getBoundingClientRect().height));
  expect(heights[1]).toBe(heights[0]);
});

test('two users see the same order, which keeps a card below the one that it was dropped on', async ({ page, browser, service }) => {
  const ada = await signUp(service);
  const ben = await signUp(service);
  const board = await makeBoard(ada, {});
  await shareList(ada, board.list, ben);
  await openAs(page, ada, board.path);
  // A new browser context has its own cookies and storage, so Ben's session cannot mix with Ada's.
  const other = await (await browser.newContext()).newPage();
  await openAs(other, ben, service.url + board.path);
  const add = async (on: Page, text: string) => {
    await boardCell(on, 'To do').getByRole('textbox').click();
    // `type` sends the line break as the Enter key, which saves the card.
    await on.keyboard.type(`${text}\n`);
  };
  await add(page, 'Call Jim');
  // Both pages must show the first card before they add the next ones. Only then do they start
  // from the same last card and compete for the place after it.
  for (const each of [page, other]) await expect(boardCard(each, 'Call Jim')).toBeVisible();
  // both devices choose the same place
  await Promise.all([add(page, 'Buy paint'), add(other, 'Fix door')]);
  const titles = (on: Page) => boardCell(on, 'To do').locator('.tavrin-badge-heading');
  for (const each of [page, other]) await expect(titles(each)).toHaveCount(3);
  await isSaved(page);
  await isSaved(other);
  // Which of the two simultaneous cards comes first is not fixed, so the order is read from Ada's
  // page and then required of Ben's. `allTextContents` does not wait, which is why the three cards
  // and both queues are checked beforehand.
  const [, second, third] = await titles(page).allTextContents();
  await expect(titles(other)).toHaveText(['Call Jim', second, third]);

  // The steps build on each other. From Call Jim, second, third, the first drop lands on the
  // second card and gives second, Call Jim, third. The next lands on the third card and gives
  // second, third, Call Jim.
  for (const [dropped, order] of [
    [second, [second, 'Call Jim', third]],
    [third, [second, third, 'Call Jim']],
  ] as const) {
    // The offset aims at the lower part of the target card, so that the dragged card lands below
    // it.
    await drag(page, await pointOf(boardCard(page, 'Call Jim')), await pointOf(boardCard(page, dropped), { y: 30 }));
    await isSaved(page);
    for (const each of [page, other]) await expect(titles(each)).toHaveText([...order]);
  }
  await page.reload();
  await expect(titles(page)).toHaveText([second, third, 'Call Jim']);
  await other.context().close();
});

test('columns that others add or move do not interrupt somebody who types', async ({ page, service }) => {
  const [ada, ben] = [await signUp(service), await signUp(service)];
  const board = await makeBoard(ada, cards);
  await shareList(ada, board.list, ben);
  await openAs(page, ada, board.path);
  const line = boardCell(page, 'Doing').getByRole('textbox');
  await line.click();
  await page.keyboard.type('Order wood');
  // Puts the caret before the last letter. The '!' typed later then gives 'Order woo!d' only if
  // text, focus and caret have all survived; a line that was merely focused again could put it at
  // the end.
  await page.keyboard.press('ArrowLeft');
  // This entry has no stage, so it makes a 'No Stage' column appear while Ada is in the middle of
  // her text.
  await makeEntry(ben, board.list, 'Stray');
  await expect(boardCell(page, 'No Stage')).toBeVisible();
  await page.keyboard.type('!');
  await expect(line).toHaveText('Order woo!d');

  // the board is built again for swimlanes
  const fields: { id: number; name: string; shortId: string }[] = await ask(ben, 'GET', `lists/${board.list.id}/elements`);
  const fieldOf = (name: string) => fields.find((field) => field.name === name);
  const views: { uuid: string; name: string; settings: object }[] = await ask(ben, 'GET', `users/me/lists/${board.list.id}/views`);
  const view = views.find(({ name }) => name === 'Board');
  // Spreads the settings read at the start and puts `sortByY` over them. An undefined value is
  // left out of JSON, so calling this without an argument removes the swimlanes again.
  const divideBy = (sortByY?: string) =>
    ask(ben, 'PUT', `lists/${board.list.id}/views/${view?.uuid}`, { settings: { ...view?.settings, sortByY } });
  await divideBy(fieldOf('Owner')?.shortId);
  // With swimlanes a cell is named by column and lane. The text has to move from the cell 'Doing'
  // to 'Doing, No Owner' together with its focus, and back again after the second call.
  const lineInLane = boardCell(page, 'Doing, No Owner').getByRole('textbox');
  await expect(lineInLane).toBeFocused();
  await page.keyboard.type('!');
  await expect(lineInLane).toHaveText('Order woo!d!');
  await divideBy();
  await expect(line).toBeFocused();

  await page.getByRole('button', { name: 'Add a column' }).click();
  // The name is typed in two halves, with Ben's reordering of the columns between them. A column
  // called 'Later' can only result if the open input keeps its text and focus while the columns
  // around it move.
  await page.keyboard.type('Lat');
  const order = { toSortId: [], beforeAnchorId: -1 };
  await ask(ben, 'PUT', `lists/${board.list.id}/elements/${fieldOf('Stage')?.id}/kanbanSort`, order);
  await expect(page.locator('.tavrin-kanban-view__column').first()).toContainText('No Stage');
  await page.keyboard.type('er\n');
  await expect(boardCell(page, 'Later').getByRole('textbox')).toBeFocused();
  await expect(page.getByRole('button', { name: 'Add a column' })).toBeVisible();
  await expect(line).toHaveText('Order woo!d!');
});

test('selects, moves and adds cards across columns and swimlanes by keyboard', async ({ page, service }) => {
  const ada = await signUp(service);
  // Lights is the only card with an owner, which gives two swimlanes: 'No Owner' with the usual
  // four cards, and one for Ada.
  const board = await makeBoard(ada, { ...cards, Lights: { stage: 'To do', owners: [ada.id] } }, { sections: 'owner' });
  await openAs(page, ada, board.path);
  await expect(boardCard(page, 'Lights')).toBeVisible();
  // Reads Ada's displayed name from the label of the grid around her card. The label has the form
  // 'column, lane', so the part after the comma is the name that later cell lookups need.
  const name = await boardCard(page, 'Lights').evaluate((card) => card.closest('[role="grid"]')?.ariaLabel?.split(', ')[1]);
  await expectAccessible(page);

  // Each key starts from the selection that the previous one left, so the rows cannot be
  // reordered. Shift extends or shrinks the selection. A plain arrow replaces it: from Frames and
  // Posters, ArrowRight selects only Texts.
  for (const [key, titles] of [
    ['ArrowDown', ['Frames']],
    ['Shift+ArrowDown', ['Frames', 'Posters']],
    ['Shift+ArrowDown', ['Frames', 'Posters', 'Piano']],
    ['Shift+ArrowUp', ['Frames', 'Posters']],
    ['ArrowRight', ['Texts']],
    ['ArrowLeft', ['Frames']],
    ['End', ['Piano']],
  ] as const) {
    await pressKey(page, key);
    // The second argument names the pressed key in the failure message, which would otherwise not
    // tell which row failed.
    await expect(selected(page), key).toHaveText([...titles]);
  }
  const titlesIn = (cell: string) => boardCell(page, cell).locator('.tavrin-badge-heading');
  // Piano is still selected from the End key above. With Alt the keys move that card instead of
  // the selection: up one place, into the next column, to its end, and from there down into the
  // next swimlane.
  await pressKey(page, 'Alt+ArrowUp');
  await expect(titlesIn('To do, No Owner')).toHaveText(['Frames', 'Piano', 'Posters']);
  await pressKey(page, 'Alt+ArrowRight');
  await expect(titlesIn('Doing, No Owner')).toHaveText(['Piano', 'Texts']);
  await pressKey(page, 'Alt+End');
  await expect(titlesIn('Doing, No Owner')).toHaveText(['Texts', 'Piano']);
  await pressKey(page, 'Alt+ArrowDown');
  await expect(titlesIn(`Doing, ${name}`)).toHaveText(['Piano']);

  // Piano is the last card of its cell, so ArrowDown goes on to the line for new cards.
  await pressKey(page, 'ArrowDown');
  await expect(boardCell(page, `Doing, ${name}`).getByRole('textbox')).toBeFocused();
  // Enter saves a card and leaves the focus in the line, so the second title can follow without
  // another click.
  await page.keyboard.type('Chairs\nWine\n');
  await expect(titlesIn(`Doing, ${name}`)).toHaveText(['Piano', 'Chairs', 'Wine']);

  // Restricted to the first column, so that the index stands for a lane and not for a header in
  // another column.
  const lanes = page.locator('.tavrin-kanban-view__column[virtual-scroller-index="0"] .tavrin-kanban-view__header__section');
  await drag(page, await pointOf(lanes.nth(1)), await pointOf(lanes.nth(0)));
  await isSaved(page);
  await expect(lanes.nth(1)).toHaveText('No Owner');
});

test('keys in the details beside the board move inside of them, and do not open another card', async ({ page, service }) => {
  const ada = await signUp(service);
  const { path } = await makeBoard(ada, { Compass: { stage: 'To do' }, Sextant: { stage: 'To do' }, Anchor: { stage: 'Doing' } });
  // The low window makes the details taller than their visible part. Without something to scroll,
  // the End key could not raise `scrollTop` above 0.
  await page.setViewportSize({ width: 1440, height: 420 });
  await openAs(page, ada, path);
  await boardCard(page, 'Compass').click();
  const tabs = details(page).getByRole('tab');
  await tabs.first().focus();
  // If the board took this key, it would go to Anchor in the next column instead of to the second
  // tab.
  await page.keyboard.press('ArrowRight');
  await expect(tabs.nth(1)).toBeFocused();

  const scrollTop = () => page.locator('.tavrin-entry-detail-popup-body').evaluate((element) => element.scrollTop);
  await page.keyboard.press('Home');
  await expect.poll(scrollTop).toBe(0);
  await page.keyboard.press('End');
  await expect.poll(scrollTop).toBeGreaterThan(0);
  await expect(details(page)).toContainText('Compass');

  // The panel itself has the focus after it has opened: the arrow keys open the next card.
  await page.getByRole('region', { name: 'Compass' }).focus();
  await page.keyboard.press('ArrowDown');
  await expect(details(page)).toContainText('Sextant');
});

test('column menus add, rename, move and archive only cards of their column', async ({ page, service }) => {
  const ada = await signUp(service);
  const board = await makeBoard(ada, { ...cards, Stray: {} });
  await page.setViewportSize({ width: 1900, height: 800 });
  await openAs(page, ada, board.path);
  await expectBoard(page, ['No Stage (1): Stray', 'To do (3): Frames Posters Piano', 'Doing (1): Texts', 'Done (0):']);

  // Adding at the top matters for the later summary, where the new card stands before Stray. The
  // markup in its title has to appear as plain text.
  await chooseFromMenu(boardCell(page, 'No Stage'), 'Add at the top');
  await expect(boardCell(page, 'No Stage').getByRole('textbox')).toBeFocused();
  await page.keyboard.type('<b>Idea</b>\n');
  await expect(count(boardCell(page, 'No Stage'))).toHaveText('2');
  await expect(page.locator('.tavrin-ui-dialog')).toHaveCount(0);
  // If the server refuses the name, the user can copy it.
  const refusal = { request: `PUT /api/v1/lists/${board.list.id}/elements/`, kind: 'refuse' } as const;
  await disturb(service, [refusal]);
  await boardCell(page, 'No Stage').getByTitle('Column', { exact: true }).click();
  // The locator is resolved anew at each use, so it also serves the menu of 'Doing' further down.
  const name = topDialog(page).getByRole('textbox');
  await name.fill('Ideas');
  await page.keyboard.press('Enter');
  await page.getByRole('button', { name: 'Discard' }).click();
  const offer = page.locator('.tavrin-ui-toast', { hasText: 'Ideas' });
  await expect(offer.getByRole('button', { name: 'Copy' })).toBeVisible();
  await offer.getByText('Discard').click();
  // The refusal is lifted before the second attempt. The menu is still open, so the same name can
  // be entered again, and this time 'No Stage' becomes a column called 'Ideas' that keeps both
  // cards.
  await disturb(service, []);
  await name.fill('Ideas');
  await page.keyboard.press('Enter');
  await expectBoard(page, ['Ideas (2): <b>Idea</b> Stray', 'To do (3): Frames Posters Piano', 'Doing (1): Texts', 'Done (0):']);

  // A name that the server refuses is reverted, in the menu too.
  await disturb(service, [refusal]);
  await boardCell(page, 'Doing').getByTitle('Column', { exact: true }).click();
  await name.fill('In work');
  await page.keyboard.press('Enter');
  await page.getByRole('button', { name: 'Discard' }).click();
  await expect(name).toHaveValue('Doing');
  await disturb(service, []);

  // The menu of 'Doing' is still open after the refused name, so this moves Texts, the only card
  // there, to 'Done'.
  await page.getByText('Move these').click();
  await topDialog(page).getByText('Done').click();
  await expect(count(boardCell(page, 'Done'))).toHaveText('1');

  // Taking the stage away from Piano brings 'No Stage' back, with Piano as its only card.
  // Archiving must therefore leave the two cards in 'Ideas' alone, and hiding the column keeps it
  // out of the summaries below.
  await board.update(ada, 'Piano', { stage: undefined });
  await chooseFromMenu(boardCell(page, 'No Stage'), 'Archive these');
  await page.getByRole('alertdialog').getByRole('button', { name: 'Archive' }).click();
  await chooseFromMenu(boardCell(page, 'No Stage'), 'Hide');

  // undo brings a column back in its place, with its cards
  const [all, others] = [
    ['Ideas (2): <b>Idea</b> Stray', 'To do (2): Frames Posters', 'Doing (0):', 'Done (1): Texts'],
    ['Ideas (2): <b>Idea</b> Stray', 'Doing (0):', 'Done (1): Texts'],
  ];
  await chooseFromMenu(boardCell(page, 'To do'), 'Delete');
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click();
  await expectBoard(page, others);
  // Undo, redo and undo again end with 'To do' restored, which the later summaries rely on.
  await page.keyboard.press('Control+z');
  await expectBoard(page, all);
  await page.keyboard.press('Control+y');
  await expectBoard(page, others);
  await page.keyboard.press('Control+z');
  await expectBoard(page, all);

  await chooseFromMenu(boardCell(page, 'Doing'), 'Delete');
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click();
  await expectBoard(page, ['Ideas (2): <b>Idea</b> Stray', 'To do (2): Frames Posters', 'Done (1): Texts']);

  await page.getByRole('button', { name: 'Add a column' }).click();
  // Keys go to whatever has the focus, so the test waits for an editable element with focus before
  // it types.
  await expect(page.locator(':read-write:focus')).toBeVisible();
  await page.keyboard.type('Review\n');
  await expect(boardCell(page, 'Review').getByRole('textbox')).toBeFocused();

  await boardCell(page, 'Done').getByTitle('Add at the top').click();
  await expect(boardCell(page, 'Done').locator(':read-write:focus')).toBeVisible();
  await page.keyboard.type('First\n');
  await expect(boardCell(page, 'Done').locator('.tavrin-badge-heading')).toHaveText(['First', 'Texts']);
});

test('counts and sums stay correct while a second user edits cards that are not loaded', async ({ page, service }) => {
  const [ada, bob] = [await signUp(service), await signUp(service, 'Bob')];
  // With a budget of 1 on each of the 300 cards, the sum of a column equals its count until a card
  // gets another budget, which makes later sums easy to follow.
  const many = Object.fromEntries(Array.from({ length: 300 }, (_, index) => [`Card ${index + 1}`, { stage: 'To do', budget: 1 }]));
  const board = await makeBoard(ada, many);
  await shareList(ada, board.list, bob);
  await openAs(page, ada, board.path);
  const counts = count(page.locator('.tavrin-kanban-view'));
  await expect(counts).toHaveText(['300', '0', '0']);

  // The new budget must not change the count, while the moved card takes 'To do' from 300 to 299
  // and 'Done' to 1. The new entry gives 'Doing' its 1.
  await board.update(bob, 'Card 250', { budget: 51 });
  await board.update(bob, 'Card 200', { stage: 'Done' });
  await makeEntry(bob, board.list, 'New', board.toValues({ stage: 'Doing', budget: 7 }));
  await expect(counts).toHaveText(['299', '1', '1']);

  await pressKey(page, 'ArrowDown');
  await pressKey(page, 'End');
  await expect(boardCard(page, 'Card 300')).toBeInViewport({ ratio: 0.9 });

  await counts.first().click();
  await topDialog(page).getByText('Budget').click();
  // 'To do' holds 298 cards of 1 and one of 51, which makes 349. 'Doing' has the new card with 7,
  // 'Done' the moved one with 1.
  await expect(counts).toHaveText(['349.00', '7.00', '1.00']);
  // Stage and budget change in one update, so the old value has to leave one sum and the new value
  // enter the other: 349 - 1 = 348 and 1 + 20 = 21.
  await board.update(bob, 'Card 150', { stage: 'Done', budget: 20 });
  await expect(counts).toHaveText(['348.00', '7.00', '21.00']);

  await boardCard(page, 'Card 299').click();
  await expect(details(page)).toContainText('Card 299');
  await pressKey(page, 'ArrowUp');
  await expect(details(page)).toContainText('Card 298');
});

test('saves new cards at the bottom and in order, although the cards above cannot be loaded', async ({ page, service }) => {
  const ada = await signUp(service);
  const many = Object.fromEntries(Array.from({ length: 300 }, (_, index) => [`Card ${index + 1}`, { stage: 'To do' }]));
  const board = await makeBoard(ada, many);
  const download = { request: `lists/${board.list.id}/entries/sync`, kind: 'refuse' };
  await disturb(service, [download]);
  await openAs(page, ada, board.path);
  const toDo = boardCell(page, 'To do');
  await expect(count(toDo)).toHaveText('300');
  // A new call replaces the earlier list, so `download` has to be named again. The second request
  // is refused only after the count of 300 has appeared.
  await disturb(service, [download, { request: `lists/${board.list.id}/entries/filter`, kind: 'refuse' }]);

  await toDo.getByRole('textbox').click();
  await page.keyboard.type('Late\n');
  // some cards are counted twice until the server has counted again
  await expect(count(toDo)).toHaveText(/30[12]/);
  // Dispatches a paste event with its own data, so the test needs no access to the system
  // clipboard. It has to bubble for listeners further up to receive it.
  await toDo.getByRole('textbox').evaluate((input) => {
    const clipboardData = new DataTransfer();
    clipboardData.setData('text/plain', 'One\nTwo\nThree');
    input.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
  });
  await page.getByRole('button', { name: /3 entries/ }).click();
  // 300 cards, 'Late' and the three pasted ones make 304. The pattern allows more because of the
  // double counting described above.
  await expect(count(toDo)).toHaveText(/30[4-9]/);
  // Has to come before the titles are read, because `readLastTitles` uses the same filter request
  // that was refused until now.
  await disturb(service, []);
  const readLastTitles = async () => {
    const entries: Record<string, unknown>[] = await ask(ada, 'POST', `lists/${board.list.id}/entries/filter`, { limit: 400 });
    // Sorts by the numeric value of `sortOrder`, since comparing strings would put '10' before
    // '9'. The limit of 400 above covers the 304 entries, so the last five are really the bottom
    // of the list.
    return sortBy(entries, ({ sortOrder }) => Number(sortOrder))
      .slice(-5)
      .map((entry) => entry[board.list.titleKey]);
  };
  await expect.poll(readLastTitles).toEqual(['Card 300', 'Late', 'One', 'Two', 'Three']);
});

test('groups by people and sorts by a field in the view options', async ({ page, service }) => {
  const ada = await signUp(service);
  const board = await makeBoard(ada, cards);
  await openAs(page, ada, board.path);
  const settings = page.locator('.tavrin-view-settings-dialog');
  // The row is clicked in the settings, the option in the dialog that opens on top of them. Exact
  // matching keeps 'Columns' or 'Owner' from matching a longer text.
  async function choose(row: string, option: string) {
    await settings.getByText(row, { exact: true }).click();
    await topDialog(page).getByText(option, { exact: true }).click();
  }
  await page.getByTitle('View options').click();
  await choose('Order of cards', 'Budget');
  await expectBoard(page, ['To do (3): Posters Frames Piano', 'Doing (1): Texts', 'Done (0):']);
  await choose('Direction', 'Descending');
  await choose('Columns', 'Owner');
  // No card has an owner, so all four share one column and are sorted by budget across their
  // former stages: 500, 120, 40, 30. Raising Posters to 200 below puts it between Piano and
  // Frames.
  await expect(boardCell(page, 'No Owner').locator('.tavrin-badge-heading')).toHaveText(['Piano', 'Frames', 'Texts', 'Posters']);
  await expectAccessible(page);
  await board.update(ada, 'Posters', { budget: 200 });
  await expect(boardCell(page, 'No Owner').locator('.tavrin-badge-heading')).toHaveText(['Piano', 'Posters', 'Frames', 'Texts']);
});

test.describe('on a phone', () => {
  test.use(phone);

  test('a card follows the finger after a long press, and a swipe shows the next column', async ({ page, service }) => {
    const ada = await signUp(service);
    const board = await makeBoard(ada, cards);
    await openAs(page, ada, board.path);
    // Playwright's own touchscreen offers only a tap, so press, move and release are sent through
    // the DevTools protocol, which works in Chromium only.
    const session = await page.context().newCDPSession(page);
    // `touchEnd` is called without points, which sends the empty list that the protocol requires
    // for it.
    const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...touchPoints: { x: number; y: number }[]) =>
      session.send('Input.dispatchTouchEvent', { type, touchPoints });

    const [from, to] = [await pointOf(boardCard(page, 'Frames')), await pointOf(boardCard(page, 'Piano'), { y: -2 })];
    await touch('touchStart', from);
    // The floating copy of the card shows that the long press was recognised. If the finger moved
    // earlier, the gesture could count as a swipe.
    await expect(page.locator('.gu-mirror')).toBeVisible();
    await touch('touchMove', to);
    await expect(boardCell(page, 'To do').locator('.tavrin-badge-heading')).toHaveText(['Posters', 'Piano', 'Frames']);
    await touch('touchEnd');
    await isSaved(page);

    await touch('touchStart', { x: 320, y: 600 });
    // Moves the finger left in several steps, as a real swipe does, instead of one jump from 320
    // to 100.
    for (const x of [280, 200, 100]) await touch('touchMove', { x, y: 600 });
    await touch('touchEnd');
    await expect(boardCard(page, 'Texts')).toBeInViewport({ ratio: 1 });
    await expect(page.locator('.tavrin-kanban-view__dots > div').nth(1)).toHaveClass(/--active/);
  });

  test('a reminder does not cover the line for new cards', async ({ page, service }) => {
    const ada = await signUp(service);
    const titles = Array.from({ length: 20 }, (_, index) => `Card ${index}`);
    const { list, path } = await makeBoard(ada, Object.fromEntries(titles.map((name) => [name, { stage: 'To do' }])));
    const { id: entryId } = await makeEntry(ada, list, 'Call the plumber');
    // The reminder is due two seconds from now, so it appears soon after the board is opened. The
    // test waits for its toast before it taps.
    const reminder = { uuid: crypto.randomUUID(), listId: list.id, entryId, alarmDate: new Date(Date.now() + 2000).toISOString() };
    await ask(ada, 'POST', 'users/me/reminders', { reminders: [reminder] });
    await openAs(page, ada, path);
    await expect(page.locator('.tavrin-ui-toast')).toContainText('Call the plumber');
    const newCard = boardCell(page, 'To do').locator('.tavrin-add-item-control .tavrin-ui-dynamic-input');
    // Playwright taps only when the element itself would receive the touch, so a toast lying over
    // the line makes this step fail.
    await newCard.tap();
    await expect(newCard).toBeFocused();
  });
});

test('moves a card through its menu, and filters cards and counts', async ({ page, service }) => {
  const ada = await signUp(service);
  const board = await makeBoard(ada, cards);
  await openAs(page, ada, board.path);
  await boardCard(page, 'Texts').hover();
  await boardCard(page, 'Texts').getByTitle('Edit').click();
  await page.getByText('Move on the board').click();
  const dialog = topDialog(page);
  await dialog.getByText('Stage').click();
  await dialog.getByText('To do').click();
  await dialog.getByText('Position').click();
  // Position 3 counts from 1 and gives Frames, Posters, Texts, Piano. `exact` keeps other texts
  // that contain a 3 from matching.
  await dialog.getByText('3', { exact: true }).click();
  await dialog.getByRole('button', { name: 'Move', exact: true }).click();
  await expectBoard(page, ['To do (4): Frames Posters Texts Piano', 'Doing (0):', 'Done (0):']);

  await page.locator('tavrin-list-filter-toggle').getByRole('button').first().click();
  await topDialog(page).getByRole('textbox').first().fill('Piano');
  // With a filter the summary shows matching cards before the slash and the column's total after
  // it.
  await expectBoard(page, ['To do (1 / 4): Piano', 'Doing (0 / 0):', 'Done (0 / 0):']);
  // Frames is hidden by the filter when it moves, so only the totals may change: 'To do' from 4 to
  // 3 and 'Done' from 0 to 1.
  await board.update(ada, 'Frames', { stage: 'Done' });
  await expectBoard(page, ['To do (1 / 3): Piano', 'Doing (0 / 0):', 'Done (0 / 1):']);
});

test('what is typed about a column is saved or can be copied if the page is reloaded', async ({ page, service }) => {
  const ada = await signUp(service);
  const board = await makeBoard(ada, { ...cards, Stray: {} });
  await openAs(page, ada, board.path);
  await boardCell(page, 'To do').getByTitle('Column', { exact: true }).click();
  await topDialog(page).getByRole('textbox').fill('Next');
  // Reloads with the menu still open and without Enter, so the name has to be saved by leaving the
  // page.
  await page.reload();
  await expect(boardCell(page, 'Next')).toBeVisible();

  const offer = lostTexts(page);
  await boardCell(page, 'No Stage').getByTitle('Column', { exact: true }).click();
  await topDialog(page).getByRole('textbox').fill('Ideas');
  await page.reload();
  await expect(offer).toContainText('Ideas');
  // The offer is discarded so that it cannot be mistaken for the one expected at the end of the
  // test.
  await offer.getByText('Discard').click();

  await page.goto(await makeView(ada, board.list, listViewModi.TABLE, 'Table'));
  const header = (name: string) => page.getByRole('columnheader', { name });
  await header('Stage').hover();
  await header('Stage').getByRole('button', { name: 'Options for Stage' }).click();
  await topDialog(page).getByRole('textbox', { name: 'Name' }).fill('Phase');
  await page.reload();
  await expect(header('Phase')).toBeVisible();

  await header('Phase').hover();
  await header('Phase').getByRole('button', { name: 'Options for Phase' }).click();
  await page.getByText('Field settings').click();
  await topDialog(page).getByRole('textbox', { name: 'Description' }).fill('Where it stands');
  // Playwright dismisses a dialog that has no listener, so the handler that accepts the question
  // must be registered before the reload. `once` limits it to this one dialog.
  page.once('dialog', (question) => question.accept());
  await page.reload();
  await expect(offer).toContainText('Where it stands');
});

test('in the dark theme: opens every dialog, renames a label and adds a column for a member', async ({ page, service }) => {
  const [ada, bob] = [await signUp(service), await signUp(service, 'Bob')];
  const board = await makeBoard(ada, cards);
  await page.emulateMedia({ colorScheme: 'dark' });
  await openAs(page, ada, board.path);
  const toDo = boardCell(page, 'To do');
  const dialogs = page.locator('.tavrin-ui-dialog');
  async function checkAndClose(text: string) {
    await expect(topDialog(page)).toContainText(text);
    await expectAccessible(page);
    // One Escape may close only the topmost dialog. The block therefore repeats key and check
    // until none is left, and the short timeout lets a failed check give way to the next press
    // quickly.
    await expect(async () => {
      await page.keyboard.press('Escape');
      await expect(dialogs).toHaveCount(0, { timeout: 1000 });
    }).toPass();
  }

  // These rows only open their dialogs, which are closed again without confirming. The later
  // summary, still with three cards in the first column, depends on that.
  for (const [row, text] of [
    ['Move these', 'Done'],
    ['Set a value', 'Stage'],
    ['Create an automation', 'Stage'],
    ['Delete', 'from the board?'],
  ]) {
    await chooseFromMenu(toDo, row);
    await checkAndClose(text);
  }
  await count(toDo).click();
  await checkAndClose('Count or add up');
  await boardCard(page, 'Texts').hover();
  await boardCard(page, 'Texts').getByTitle('Edit').click();
  await page.getByText('Move on the board').click();
  await checkAndClose('Position');

  await toDo.getByTitle('Column', { exact: true }).click();
  await dialogs.getByRole('textbox').fill('<i>Next</i>');
  await page.keyboard.press('Enter');
  // The menu is still open after the label was renamed, which its row 'Add at the bottom' shows.
  // The markup in the label has to appear as text in the summary below.
  await checkAndClose('Add at the bottom');
  await expectBoard(page, ['<i>Next</i> (3): Frames Posters Piano', 'Doing (1): Texts', 'Done (0):']);

  await page.getByTitle('View options').click();
  await page.getByText('Columns', { exact: true }).click();
  await topDialog(page).getByText('Owner', { exact: true }).click();
  await checkAndClose('Swimlanes');
  await page.getByRole('button', { name: 'Add somebody to the list' }).click();
  // Bob's address is not known to the test, so it is read from the service with his own account
  // and typed in by Ada.
  await topDialog(page)
    .getByPlaceholder('Name or e-mail address')
    .fill((await ask(bob, 'GET', 'users/me')).email);
  await dialogs.getByText('Bob', { exact: true }).click();
  await expect(boardCell(page, 'Bob')).toBeVisible();
});

test('a member who becomes read-only while the board is open sees it, but cannot change it', async ({ page, service }) => {
  const [ada, bob] = [await signUp(service), await signUp(service, 'Bob')];
  const board = await makeBoard(ada, cards, { columns: '' });
  const { uuid } = await shareList(ada, board.list, bob, 'listAdmin');
  await openAs(page, bob, board.path);
  const addColumn = page.locator('.tavrin-kanban-view__column--add');
  // Bob starts as an administrator of the list and sees the control. Without this check, its
  // absence later would not prove that the change of role removed it.
  await expect(addColumn).toBeVisible();
  await ask(ada, 'PUT', `lists/${board.list.id}/accesses/${uuid}`, { roleId: 'readOnlyListUser' });
  // Waits until the open board has taken over the new role. The attempts below would otherwise run
  // with the old rights.
  await expect(addColumn).toHaveCount(0);
  const cells = ['To do (3): Frames Posters Piano', 'Doing (1): Texts', 'Done (0):'];
  await expectBoard(page, cells);
  await pressKey(page, 'ArrowDown');
  await expect(selected(page)).toHaveText('Frames');
  // Selecting still works for a read-only member, but neither this key nor the drag after it may
  // move a card. The same summary as before is compared at the end.
  await pressKey(page, 'Alt+ArrowRight');
  await drag(page, await pointOf(boardCard(page, 'Piano')), await pointOf(boardCell(page, 'Done')));
  await expect(page.locator('.tavrin-kanban-view').getByRole('textbox')).toHaveCount(0);
  // Counts only visible buttons, so one that remains hidden in the page does not fail the test.
  await expect(page.getByTitle('Column', { exact: true }).filter({ visible: true })).toHaveCount(0);
  await expectBoard(page, cells);
});
