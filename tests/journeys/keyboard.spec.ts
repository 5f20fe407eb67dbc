/*
 * Checks that the app can be worked by keyboard: where the focus is after a key, whether it can be
 * seen, and where it goes when its element disappears. The tests prepare lists through the
 * service, open them in the page and move with `press`, which checks the visible focus after the
 * key, and `tabTo`, which builds on it and limits the number of Tab stops. Focus and selection are
 * separate states here: a row can have the focus without being selected, and Delete asks its
 * question only for a selected one. Steps build on each other, since a key starts from where the
 * previous one left the focus.
 */
import type { Locator, Page } from '@playwright/test';
import { listViewModi } from '../../src/shared/constants/views';
import { openEdition } from '../fixtures/editions';
import { makeFilledList } from '../fixtures/filledList';
import { expect, test } from '../fixtures/journey';
import { makeView, shareList } from '../fixtures/lists';
import { addLine, details, field, openAs, titles } from '../fixtures/screens';
import { ask, password, signUp } from '../fixtures/service';
import { makeTaskList } from '../fixtures/taskLists';

/**
 * The title has to match exactly, otherwise "Entry 1" would also find the rows of "Entry 10" and
 * "Entry 12".
 */
const row = (page: Page, title: string) => page.getByRole('row').filter({ has: page.getByText(title, { exact: true }) });

/** Fails if the focused element has neither an outline nor a text cursor. */
const expectVisibleFocus = (page: Page) =>
  expect
    .poll(() =>
      page.evaluate(() => {
        const focused = document.activeElement as HTMLElement;
        // Without a focused element the browser reports the body. An element that is hidden but
        // still focused counts as no focus too.
        if (focused === document.body || !focused.checkVisibility()) return 'nothing has the focus';
        // The page itself has no outline. Pressing Tab focuses its first element.
        if (focused.localName === 'main') return 'visible';
        // A ring may be drawn by the element itself or by the ::before of its next sibling. An
        // element without a next sibling is checked through its own ::before instead.
        const rings = [getComputedStyle(focused), getComputedStyle(focused.nextElementSibling ?? focused, '::before')];
        const hasRing =
          rings.some(({ outlineStyle }) => outlineStyle !== 'none') || getComputedStyle(focused, '::after').borderTopWidth === '2px';
        // A 2px border on ::after counts as a ring as well, and an editable element passes because
        // it shows a text cursor. The returned string ends up in the failure message, so it
        // carries the start of the element's HTML.
        return hasRing || focused.matches(':read-write') ? 'visible' : `no ring on ${focused.outerHTML.slice(0, 200)}`;
      }),
    )
    .toBe('visible');

/**
 * Steps that call `page.keyboard.press` directly skip the focus check, for instance Enter on the
 * login form, which leaves the page.
 */
async function press(page: Page, key: string) {
  await page.keyboard.press(key);
  await expectVisibleFocus(page);
}

/**
 * Presses Tab until the target has the focus, but at most `most` times, and not at all if it is
 * already there. The limit is part of what is tested: with 1, the target has to be the very next
 * stop, and an additional stop before it makes the last line fail.
 */
async function tabTo(page: Page, target: Locator, most: number) {
  await expect(target).toBeVisible();
  const hasArrived = () => target.evaluate((element) => element === document.activeElement);
  for (let count = 0; count < most && !(await hasArrived()); count += 1) await press(page, 'Tab');
  await expect(target).toBeFocused({ timeout: 1000 });
}

test('signs in, opens a list, adds an entry, edits five fields and archives it, by keyboard only', async ({ page, service }) => {
  const ada = await signUp(service);
  await makeFilledList(ada, 30);
  const { emails } = await ask(ada, 'GET', 'users/me');

  await page.goto('/login');
  // The login page has to focus its first input by itself, since the test types without clicking.
  await expect(page.locator('input:focus')).toBeVisible();
  await page.keyboard.type(emails[0].email);
  await press(page, 'Tab');
  await page.keyboard.type(password);
  await page.keyboard.press('Enter');

  const listLink = page.locator('main a', { hasText: 'Exhibition' });
  await expect(listLink).toBeVisible();
  // The reload makes tabbing start at the top of the page again, so that the first Tab can reach
  // the skip button.
  await page.reload();
  await expect(listLink).toBeVisible();
  await tabTo(page, page.getByRole('button', { name: 'Skip to content' }), 1);
  await press(page, 'Enter');
  await tabTo(page, listLink, 10);
  await press(page, 'Enter');

  await tabTo(page, addLine(page), 3);
  await page.keyboard.type('Order frames');
  await press(page, 'Enter');
  await expect(titles(page).first()).toHaveText('Order frames');
  await press(page, 'ArrowDown');
  await expect(row(page, 'Order frames')).toBeFocused();
  await press(page, 'Alt+Enter');
  await expect(page.getByRole('region', { name: 'Order frames' })).toBeFocused();

  // The first row inside a field is the element that takes the focus and that Enter or Space acts
  // on.
  const value = (name: string) => field(page, name).locator('.tavrin-ui-list__row').first();
  await tabTo(page, value('Due'), 16);
  await press(page, 'Enter');
  const dropdown = page.locator('.tavrin-ui-dialog-window--dropdown');
  // Only one day of the calendar is a Tab stop, and the arrow keys move between the days. It
  // starts at today, so one ArrowRight followed by Enter picks tomorrow.
  await tabTo(page, dropdown.locator('.tavrin-date-time-picker__days [tabindex="0"]'), 4);
  await press(page, 'ArrowRight');
  await press(page, 'Enter');
  // Tab leaves the end of the dropdown and continues at its header.
  await tabTo(page, dropdown.getByRole('button', { name: 'Done' }), 12);
  await press(page, 'Enter');
  // 86,400,000 milliseconds are one day. The text is built in the browser's display format, with
  // two digits for month and day.
  await expect(field(page, 'Due')).toContainText(
    new Date(Date.now() + 86_400_000).toLocaleDateString('en-US', { month: '2-digit', day: '2-digit', year: 'numeric' }),
  );
  await expect(value('Due')).toBeFocused();

  // Runs one full edit: Enter opens the textbox, a second Enter confirms it, and the focus must
  // come back to the value. The next call depends on that, because its limit of 6 Tabs counts from
  // there.
  const type = async (name: string, text: string) => {
    await tabTo(page, value(name), 6);
    await press(page, 'Enter');
    await expect(field(page, name).getByRole('textbox')).toBeFocused();
    await page.keyboard.type(text);
    await press(page, 'Enter');
    await expect(value(name)).toBeFocused();
    await expect(value(name)).toContainText(text);
  };
  await type('Budget', '250');
  await type('Hours', '3');
  await tabTo(page, value('Ready'), 2);
  await press(page, 'Space');
  await expect(field(page, 'Ready').getByRole('checkbox', { name: 'Ready' })).toBeChecked();
  await type('Website', 'https://example.com/frames');

  // The closed entry is no longer selected, but keeps the focus, and the arrow keys continue from it.
  await press(page, 'Escape');
  await expect(details(page)).toHaveCount(0);
  await expect(row(page, 'Order frames')).toBeFocused();
  await expect(page.getByRole('row', { selected: true })).toHaveCount(0);
  // The row has the focus but is not selected, so Delete must not ask anything. After the arrow
  // keys have selected the row again, the same key opens the question.
  await press(page, 'Delete');
  await expect(page.getByRole('alertdialog')).toHaveCount(0);
  await press(page, 'ArrowDown');
  await expect(row(page, 'Entry 1')).toBeFocused();
  await press(page, 'ArrowUp');
  await expect(row(page, 'Order frames')).toBeFocused();
  await page.keyboard.press('Delete');
  const question = page.getByRole('alertdialog', { name: 'Archive “Order frames”?' });
  await tabTo(page, question.getByRole('button', { name: 'Archive' }), 2);
  await press(page, 'Enter');
  await expect(titles(page).first()).toHaveText('Entry 1');
  // The archived row takes the focus with it, so the focus has to move on to the entry that took
  // its place.
  await expect(row(page, 'Entry 1')).toBeFocused();
});

test('a list is a single Tab stop, and its focus and selection stay together', async ({ page, service }) => {
  const ada = await signUp(service);
  // The list has to be long enough for a focused row to leave the page when the grid is scrolled
  // to its end.
  const list = await makeFilledList(ada, 400);
  await openAs(page, ada, list.path);
  await expect(titles(page).first()).toHaveText('Entry 1');
  const grid = page.getByRole('grid');
  const selected = page.getByRole('row', { selected: true });

  await addLine(page).click();
  await tabTo(page, row(page, 'Entry 1'), 3);
  await press(page, 'ArrowDown');
  await expect(selected).toContainText('Entry 2');
  await expect(selected).toBeFocused();
  // One Tab must leave the grid altogether, whatever the number of rows. Shift+Tab then returns to
  // Entry 2, the row that was left, and not to the first one.
  await page.keyboard.press('Tab');
  await expect(grid.locator(':focus')).toHaveCount(0);
  await press(page, 'Shift+Tab');
  await expect(row(page, 'Entry 2')).toBeFocused();

  // screen readers set the focus like this
  await row(page, 'Entry 7').focus();
  await expect(selected).toContainText('Entry 7');

  // The row is scrolled out of the page, but the arrow keys still continue from it.
  await grid.evaluate((element) => element.scrollTo(0, element.scrollHeight));
  // The grid takes over the focus when the row is removed. It remembers the position, so ArrowDown
  // leads from Entry 7 to Entry 8.
  await expect(grid).toBeFocused();
  await press(page, 'ArrowDown');
  await expect(row(page, 'Entry 8')).toBeFocused();

  // Enter edits the title with the cursor at its end, which is why the exclamation mark lands
  // behind the 8.
  await press(page, 'Enter');
  await page.keyboard.type('!');
  await press(page, 'Enter');
  await expect(row(page, 'Entry 8!')).toBeFocused();

  await page.locator('tavrin-list-filter-toggle').getByRole('button').focus();
  await page.keyboard.press('Enter');
  await expect(page.locator('tavrin-filter-terms')).toBeVisible();
  // Enter belongs to the focused button here and must not also open the title of the selected
  // entry for editing.
  await expect(page.locator('.tavrin-badge-heading:read-write')).toHaveCount(0);
  await page.keyboard.press('Escape');
  await expect(page.locator('tavrin-list-filter-toggle').getByRole('button')).toBeFocused();

  await row(page, 'Entry 9').focus();
  await page.keyboard.press('Space');
  await expect(page.locator('.tavrin-badge:not(.tavrin-badge-checked)').getByText('Entry 9', { exact: true })).toHaveCount(0);
});

test('Escape returns the focus to the entry that was clicked, and a click shows no focus ring', async ({ page, service }) => {
  const ada = await signUp(service);
  const list = await makeFilledList(ada, 20);
  await openAs(page, ada, list.path);
  await expect(titles(page).first()).toHaveText('Entry 1');
  const panel = page.locator('.tavrin-entry-details-dialog');

  // Moving by keyboard first puts the browser into the state in which it would show focus rings,
  // so the clicks below have to suppress them. In the second round, the Escape of the first one
  // has the same effect.
  await page.locator('tavrin-list-filter-toggle').getByRole('button').focus();
  await page.keyboard.press('Shift+Tab');
  for (const title of ['Entry 2', 'Entry 4']) {
    await page.getByText(title, { exact: true }).first().click();
    await expect(panel).toBeFocused();
    await expect(page.locator(':focus-visible')).toHaveCount(0);
    await press(page, 'Escape');
    await expect(row(page, title)).toBeFocused();
  }
});

test('the focus goes to the next entry when the current one leaves, and Escape keeps it in its place', async ({ page, service }) => {
  // Bob is needed because one entry is to disappear through somebody else's request and not
  // through a key.
  const [ada, bob] = [await signUp(service), await signUp(service, 'Bob')];
  const list = await makeFilledList(ada, 30);
  await shareList(ada, list, bob);
  await openAs(page, ada, list.path);
  await expect(titles(page).first()).toHaveText('Entry 1');
  const selected = page.getByRole('row', { selected: true });

  await row(page, 'Entry 2').focus();
  await expect(row(page, 'Entry 2')).toHaveAccessibleName(/^Entry 2 /);
  // Space ticks off the focused entry, which then leaves its place: Entry 2 hands the focus to
  // Entry 3, and Entry 3 hands it to Entry 4. Exactly one row stays selected throughout.
  for (const next of ['Entry 3', 'Entry 4']) {
    await page.keyboard.press('Space');
    await expect(row(page, next)).toBeFocused();
    await expect(selected).toHaveCount(1);
  }
  // The attribute holds the uuid of the selected entry, Entry 4 at this point, and the request of
  // Bob needs it.
  const uuid = await selected.getAttribute('selection-key');
  await ask(bob, 'DELETE', `lists/${list.id}/entries/${uuid}`);
  await expect(row(page, 'Entry 5')).toBeFocused();
  // Escape clears the selection but keeps the position, so ArrowDown continues from Entry 5 to
  // Entry 6.
  await press(page, 'Escape');
  await expect(selected).toHaveCount(0);
  await press(page, 'ArrowDown');
  await expect(row(page, 'Entry 6')).toBeFocused();

  // An entry that was ticked off in its details is no longer in its place when they close.
  await press(page, 'Alt+Enter');
  const isDone = details(page).getByRole('checkbox', { name: 'Mark entry as done' });
  await isDone.focus();
  await page.keyboard.press('Space');
  await expect(isDone).toHaveCount(0);
  await press(page, 'Escape');
  await expect(row(page, 'Entry 7')).toBeFocused();
  // Enter opens the details again, and edits the title of a selected entry.
  await press(page, 'Enter');
  await expect(page.getByRole('region', { name: 'Entry 7' })).toBeFocused();
  // the arrow keys come while the details are closing
  await Promise.all(['Escape', 'ArrowDown', 'ArrowDown', 'ArrowUp', 'ArrowUp'].map((key) => page.keyboard.press(key)));
  await expect(details(page)).toHaveCount(0);
  await expect(row(page, 'Entry 7')).toBeFocused();
  await page.keyboard.press('Enter');
  await page.keyboard.type('!');
  await press(page, 'Enter');
  await expect(row(page, 'Entry 7!')).toBeFocused();
});

test('in a table and on a board, the details follow the arrow keys until Escape', async ({ page, service }) => {
  const ada = await signUp(service);
  const list = await makeFilledList(ada, 12);
  // Both settings point to the Stage field, which puts the entries into columns.
  const settings = { kanbanElementUuid: list.fields.Stage.uuid, categoryElementUuid: list.fields.Stage.uuid };
  const table = await makeView(ada, list, listViewModi.TABLE, 'Table');
  const board = await makeView(ada, list, listViewModi.KANBAN, 'Board', settings);
  await openAs(page, ada, table);
  // The same keys lead to different entries: the table goes from Entry 3 to 4 and 5, while the
  // board stays within a column and goes from 3 to 5 and 7.
  for (const [path, first, second, third] of [
    [table, 'Entry 3', 'Entry 4', 'Entry 5'],
    [board, 'Entry 3', 'Entry 5', 'Entry 7'],
  ]) {
    await page.goto(path);
    const item = (title: string) => page.locator('[selection-key]', { has: page.getByText(title, { exact: true }) }).last();
    await item(first).focus();
    await page.keyboard.press('Alt+Enter');
    await expect(page.getByRole('region', { name: first })).toBeFocused();
    await page.keyboard.press('ArrowDown');
    await expect(page.getByRole('region', { name: second })).toBeVisible();
    // ArrowDown arrives while the details are still closing. It has to move on from the second
    // entry without opening the third one.
    await Promise.all(['Escape', 'ArrowDown'].map((key) => page.keyboard.press(key)));
    // The focus may be on the item itself or on something inside it.
    await expect(item(third).and(page.locator(':focus-within'))).toBeVisible();
    await expect(details(page)).toHaveCount(0);
  }
});

test('the focus stays nearby when a key removes the focused element, and a click leaves it alone', async ({ page, service }) => {
  const ada = await signUp(service);
  const list = await makeFilledList(ada, 20);
  await openAs(page, ada, list.path);
  await expect(titles(page).first()).toHaveText('Entry 1');
  // Uses focus and Enter instead of a click, because a click is meant to behave differently. The
  // exact title matters, as "Dock" would otherwise match "Undock" too.
  const pressButton = async (title: string) => {
    await page.getByTitle(title, { exact: true }).focus();
    await page.keyboard.press('Enter');
  };

  await row(page, 'Entry 2').focus();
  await press(page, 'Alt+Enter');
  await expect(page.getByRole('region', { name: 'Entry 2' })).toBeFocused();
  await pressButton('Undock');
  await pressButton('Next entry');
  // Undocked details are a dialog, while docked ones are a region. The focus has to survive both
  // the change of form and the change of entry.
  await expect(page.getByRole('dialog', { name: 'Entry 3' })).toBeFocused();
  await press(page, 'Escape');
  await expect(row(page, 'Entry 3')).toBeFocused();
  // the former dialog is still closing
  await expect(page.getByTitle('Dock', { exact: true })).toHaveCount(0);
  await page.keyboard.press('Alt+Enter');
  await pressButton('Dock');
  // Pressing Dock removes that button, so the focus has to go to the one that replaces it.
  await expect(page.getByTitle('Undock', { exact: true })).toBeFocused();
  await press(page, 'Escape');

  await page.keyboard.press('Tab');
  await addLine(page).focus();
  await press(page, 'Escape');
  await addLine(page).click();
  await page.keyboard.press('Escape');
  // A focus that comes back late would be missed, because a count of 0 is already met right after
  // Escape. The pause gives it time to show up.
  await page.waitForTimeout(600);
  await expect(page.locator(':focus')).toHaveCount(0);
});

test('tasks of several lists can be ticked off one after another', async ({ page, service }) => {
  const ada = await signUp(service);
  const url = await openEdition(page, service, ada, 'pemmo');
  // Gives each of the four titles a due value of 0. The second list adds Roof, so that the page
  // shows tasks from more than one list.
  const today = Object.fromEntries(['Mow', 'Water', 'Prune', 'Rake'].map((title) => [title, { due: 0 }]));
  await makeTaskList(ada, 'pemmo', 'Garden', today);
  await makeTaskList(ada, 'pemmo', 'House', { Roof: { due: 0 } });
  await page.goto(`${url}/today`);
  const checkboxOf = (title: string) => page.locator('.tavrin-badge', { hasText: title }).getByRole('checkbox');
  await expect(checkboxOf('Roof')).toBeVisible();
  await page.keyboard.press('Tab');
  await checkboxOf('Water').focus();
  // Ticking off Water has to hand the focus to Prune, and ticking off Prune to Rake, so Space can
  // be pressed again without tabbing.
  for (const next of ['Prune', 'Rake']) {
    await page.keyboard.press('Space');
    await expect(checkboxOf(next)).toBeFocused();
  }
});

test('Enter closes an editor in the details even if the browser has not run its timers since it opened', async ({ page, service }) => {
  const ada = await signUp(service);
  const list = await makeFilledList(ada, 1);
  await openAs(page, ada, list.path);
  await titles(page).click();
  const hours = field(page, 'Hours');
  await tabTo(page, hours.locator('.tavrin-ui-list__row'), 30);

  // Timers set from now on never run their callback. This comes after the details have been
  // opened, so that only the editor has to work without timers.
  await page.evaluate(() => Object.assign(window, { setTimeout: () => 0 }));
  await page.keyboard.press('Enter');
  await expect(hours.getByRole('textbox')).toBeFocused();
  await page.keyboard.type('3');
  await page.keyboard.press('Enter');
  // The typed 3 is added behind the stored value, and the result is shown with two decimals.
  await expect(hours).toContainText('13.00');
});
