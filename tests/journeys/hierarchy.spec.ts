/*
 * Drives the hierarchy view in a real browser and checks folding, indenting, dragging, filtering,
 * moving, undoing and paged loading. The tests first build their lists through requests to the
 * service and then open the view, so the screen starts from known data. Structure is mostly
 * checked by expectTree, which flattens the connected tree into one string such as 'Rooms -Floor'
 * and polls until it matches. A drag has a fixed order: pickUp presses the mouse button, holdBelow
 * moves the pointer, and the test itself drops with mouse up or cancels with Escape.
 */
import type { Page } from '@playwright/test';
import { listViewModi } from '../../src/shared/constants/views';
import type { TavrinStore } from '../../src/shell/contracts';
import { expectAccessible } from '../fixtures/accessibility';
import { topDialog } from '../fixtures/dialogs';
import { makeFilledList } from '../fixtures/filledList';
import { expect, test } from '../fixtures/journey';
import { makeEntry, makeField, makeList, makeView, shareList } from '../fixtures/lists';
import { startNetwork } from '../fixtures/network';
import { openAs, phone } from '../fixtures/screens';
import { ask, signUp } from '../fixtures/service';

const tree = (page: Page) => page.getByRole('tree', { name: 'Hierarchy' });
const panel = (page: Page) => page.getByRole('tree', { name: 'Unconnected' });
/**
 * Names no tree, so it finds rows in the hierarchy and in the panel of unconnected entries alike.
 * The text matches as a substring, which is why the long lists end their titles with a dot: 'Entry
 * 1' would also match 'Entry 10', but 'Entry 1.' does not.
 */
const row = (page: Page, title: string) => page.getByRole('tree').getByRole('treeitem').filter({ hasText: title });

/** Compares the visible titles, which are indented by one dash per level. */
const expectTree = (page: Page, expected: string) =>
  expect
    .poll(() =>
      tree(page)
        .getByRole('treeitem')
        .evaluateAll((items) =>
          items
            .map((item) => '-'.repeat(Math.max(0, Number(item.ariaLevel) - 1)) + item.querySelector('.tavrin-badge-heading')?.textContent)
            .join(' '),
        ),
    )
    .toBe(expected);

/**
 * Gives viewport coordinates 200 pixels from the row's left edge and at the given share of its
 * height. The row must be rendered, because boundingBox gives null for a hidden one and reading x
 * then throws.
 */
async function pointIn(page: Page, title: string, share = 0.5) {
  const box = (await row(page, title).boundingBox())!;
  return { x: box.x + 200, y: box.y + box.height * share };
}
/**
 * Presses in the middle of the row, shifts the pointer by 8 pixels and waits for the body class
 * that marks a running drag. The mouse button is still down on return, so the caller has to end
 * the drag.
 */
async function pickUp(page: Page, title: string) {
  const point = await pointIn(page, title);
  await page.mouse.move(point.x, point.y);
  await page.mouse.down();
  await page.mouse.move(point.x + 8, point.y, { steps: 3 });
  await expect(page.locator('body')).toHaveClass(/hierarchy-view-drag-and-drop-in-progress/);
}
/**
 * Moves the pointer near the bottom of the named row until the placeholder directly follows that
 * row. The point is measured again on each attempt because rows shift during the drag. The
 * sideways offset chooses the level: below 'Texts', 35 pixels to the right makes the dragged entry
 * a subentry.
 */
async function holdBelow(page: Page, title: string, sideways = 0) {
  // The position changes as soon as the dragged row is above it.
  await expect(async () => {
    const { x, y } = await pointIn(page, title, 0.85);
    await page.mouse.move(x + sideways, y, { steps: 2 });
    // On the last row the sibling is missing and the class name undefined. The assertion then
    // fails like a wrong position does, and toPass tries again.
    expect(await row(page, title).evaluate((item) => item.nextElementSibling?.className)).toContain('drag-placeholder');
  }).toPass({ timeout: 15_000 });
}

/**
 * Places six entries in the tree, where a leading dash stands for depth 1, and adds 'Piano' and
 * 'Bench' without a path, so these two stay unconnected.
 */
async function makeTree(service: { url: string }) {
  const user = await signUp(service);
  const list = await makeList(user, { name: 'Exhibition plan' });
  const field = await makeField(user, list, 'Subtasks', 'Subentries');
  // Holds the entry placed last, after which the next one goes. It is null for 'Rooms', which has
  // no predecessor. '-Floor' then sends the id of 'Rooms' with depth 1 and becomes its subentry,
  // so the requests must run one after another.
  let beforeAnchorAllId = null;
  for (const line of ['Rooms', '-Floor', '-Cases', 'Loans', '-Model', 'Texts']) {
    const { uuid } = await makeEntry(user, list, line.replace('-', ''));
    const place: object = { beforeAnchorAllId, targetDepth: Number(line.startsWith('-')), connected: true, elementAllId: field.uuid };
    await ask(user, 'PUT', `lists/${list.id}/entries/${uuid}/path`, place);
    beforeAnchorAllId = uuid;
  }
  for (const title of ['Piano', 'Bench']) await makeEntry(user, list, title);
  return { user, list, path: await makeView(user, list, listViewModi.HIERARCHY, 'Hierarchy') };
}

test.use({ viewport: { width: 1440, height: 900 } });

test('folds, indents and reorders entries, also offline, and a second user sees the same tree', { tag: '@offline' }, async ({
  page,
  browser,
  service,
}) => {
  const { user, list, path } = await makeTree(service);
  const member = await signUp(service);
  await shareList(user, list, member);
  // Only the first user's page goes through this connection. The second user opens service.url
  // directly, so cutting the network leaves that page online.
  const network = await startNetwork(service.url);
  await openAs(page, user, network.url + path);
  await expectTree(page, 'Rooms -Floor -Cases Loans -Model Texts');

  await row(page, 'Loans').getByRole('button', { name: 'Collapse' }).click();
  // The fold has to survive a reload: 'Model' stays hidden under 'Loans' afterwards.
  await page.reload();
  await expectTree(page, 'Rooms -Floor -Cases Loans Texts');
  await row(page, 'Texts').hover();
  // Indenting turns 'Texts' into a subentry of the collapsed 'Loans' above it. 'Loans' opens in
  // the process, and 'Texts' comes before 'Model'.
  await row(page, 'Texts').getByRole('button', { name: 'Indent' }).click();
  await expectTree(page, 'Rooms -Floor -Cases Loans -Texts -Model');

  const other = await browser.newPage();
  await openAs(other, member, service.url + path);
  await expectTree(other, 'Rooms -Floor -Cases Loans -Texts -Model');

  network.cut();
  await page.locator('.tavrin-hierarchy-view .tavrin-ui-dynamic-input').click();
  await page.keyboard.type('Party\n');
  await expectTree(page, 'Party Rooms -Floor -Cases Loans -Texts -Model');
  // The keys act on the focused row, so their order matters. ArrowDown only moves the focus from
  // the input to 'Party'. Alt+ArrowDown then carries it past the whole 'Rooms' branch,
  // Alt+ArrowRight makes it the last subentry of 'Rooms', and Alt+ArrowUp swaps it with 'Cases'.
  for (const [key, expected] of [
    ['ArrowDown', 'Party Rooms -Floor -Cases Loans -Texts -Model'],
    ['Alt+ArrowDown', 'Rooms -Floor -Cases Party Loans -Texts -Model'],
    ['Alt+ArrowRight', 'Rooms -Floor -Cases -Party Loans -Texts -Model'],
    ['Alt+ArrowUp', 'Rooms -Floor -Party -Cases Loans -Texts -Model'],
  ]) {
    await page.keyboard.press(key);
    await expectTree(page, expected);
  }
  await expect(row(page, 'Party')).toBeFocused();
  // Home moves the focus from 'Party' to 'Rooms', the first row, so that the next shortcut folds
  // that branch.
  await page.keyboard.press('Home');
  await page.keyboard.press('Control+ArrowLeft');
  await expectTree(page, 'Rooms Loans -Texts -Model');
  // While the connection is cut, the second user sees neither 'Party' nor the fold. After mending,
  // 'Party' arrives at its final place, but 'Rooms' stays open there, since folding does not carry
  // over to the other user.
  await expectTree(other, 'Rooms -Floor -Cases Loans -Texts -Model');
  network.mend();
  await expectTree(other, 'Rooms -Floor -Party -Cases Loans -Texts -Model');
  await other.close();
  network.close();
});

test('drags entries between levels, and into and out of the tree', async ({ page, service }) => {
  const { user, path } = await makeTree(service);
  await openAs(page, user, path);
  await expectTree(page, 'Rooms -Floor -Cases Loans -Model Texts');

  await pickUp(page, 'Rooms');
  // The subentries of a dragged entry are hidden during the drag. Escape must bring them back, and
  // the mouse up that follows it must no longer drop anything.
  await expectTree(page, 'Rooms Loans -Model Texts');
  await holdBelow(page, 'Texts', 30);
  await page.keyboard.press('Escape');
  await page.mouse.up();
  await expectTree(page, 'Rooms -Floor -Cases Loans -Model Texts');

  await pickUp(page, 'Rooms');
  // The branch moves as a whole: 'Rooms' lands on the second level below 'Texts', which pushes
  // 'Floor' and 'Cases' to the third, written with two dashes.
  await holdBelow(page, 'Texts', 35);
  await page.mouse.up();
  await expectTree(page, 'Loans -Model Texts -Rooms --Floor --Cases');

  // dragging further to the right than allowed expands the collapsed entry above
  await row(page, 'Loans').getByRole('button', { name: 'Collapse' }).click();
  await expectTree(page, 'Loans Texts -Rooms --Floor --Cases');
  await pickUp(page, 'Cases');
  await holdBelow(page, 'Loans', 30);
  // Checked before the mouse is released, because the collapsed entry has to open during the drag.
  await expect(row(page, 'Model')).toBeVisible();
  await page.mouse.up();
  await expectTree(page, 'Loans -Cases -Model Texts -Rooms --Floor');

  if (!(await panel(page).isVisible())) await page.getByRole('button', { name: 'Unconnected' }).click();
  await expect(panel(page).getByRole('treeitem')).toHaveCount(2);
  await expectAccessible(page);
  await pickUp(page, 'Piano');
  // 'Floor' is the last row of the tree at this point, so 'Piano' becomes the new last one.
  await holdBelow(page, 'Floor', -150);
  await page.mouse.up();
  await expect(tree(page).getByRole('treeitem').last()).toContainText('Piano');
  await pickUp(page, 'Loans');
  // 'Bench' is in the panel, so this drop disconnects 'Loans'. Its subentries 'Cases' and 'Model'
  // go along and follow it there, while 'Piano' is absent because it was connected before.
  await holdBelow(page, 'Bench');
  await page.mouse.up();
  await expect(panel(page).locator('.tavrin-badge-heading')).toHaveText(['Bench', 'Loans', 'Cases', 'Model']);
  await page.getByRole('searchbox', { name: 'Find an entry' }).fill('ben');
  await expect(panel(page).locator('.tavrin-badge-heading')).toHaveText(['Bench']);
});

test('a read-only member cannot add entries, and a filter expands only the paths to its matches', async ({ page, service }) => {
  const { user, list, path } = await makeTree(service);
  const reader = await signUp(service);
  await shareList(user, list, reader, 'readOnlyListUser');
  await openAs(page, reader, path);
  // Waits for loaded content first. The count of zero on the next line would also hold on a page
  // that is still empty.
  await expect(row(page, 'Piano')).toBeVisible();
  await expect(page.getByRole('textbox', { name: 'Add an entry' })).toHaveCount(0);
  await expectTree(page, 'Rooms -Floor -Cases Loans -Model Texts');
  // The number follows the position: 'Loans' is the second entry on the top level and 'Model' its
  // first subentry.
  await expect(row(page, 'Model').getByText('2.1.')).toBeVisible();
  await page.getByRole('button', { name: 'Collapse all' }).click();
  await expectTree(page, 'Rooms Loans Texts');
  await page.getByRole('button', { name: 'Expand all' }).click();
  await page.locator('tavrin-list-filter-toggle').getByRole('button').click();
  const text = page.locator('tavrin-filter-terms input').first();
  await text.fill('Model');
  // Everything was expanded before, so the filter also has to fold 'Rooms', which has no match
  // inside. 'Rooms', 'Loans' and 'Texts' stay visible but are marked as not matching, hence the
  // count of 3. Clearing the text brings the expanded tree back.
  await expectTree(page, 'Rooms Loans -Model Texts');
  await expect(tree(page).locator('.tavrin-hierarchy-view-row--does-not-match-filter')).toHaveCount(3);
  await text.fill('');
  await expectTree(page, 'Rooms -Floor -Cases Loans -Model Texts');
});

test("a new tree shows the list's entries, can use another field, and moves to another list with its subentries", async ({
  page,
  service,
}) => {
  const user = await signUp(service);
  const list = await makeList(user, { titles: ['Rooms', 'Floor'] });
  const target = await makeList(user, { name: 'Storage' });
  await makeField(user, list, 'Steps', 'Subentries');
  const chapters = await makeField(user, list, 'Chapters', 'Subentries');
  const { uuid: targetTree } = await makeField(user, target, 'Steps', 'Subentries');
  const entries: { uuid: string; displayString: string }[] = await ask(user, 'POST', `lists/${list.id}/entries/filter`, { filter: null });
  const [rooms, floor] = ['Rooms', 'Floor'].map((title) => entries.find(({ displayString }) => displayString === title)!);
  // Connects 'Floor' to 'Rooms' in 'Chapters' only. The view therefore starts flat and shows the
  // nesting once that field is chosen.
  await ask(user, 'PUT', `lists/${list.id}/entries/${rooms.uuid}`, { [`${chapters.uuid}_references`]: [floor.uuid] });
  // Created after both fields, this entry is the one counted as unconnected, while the two older
  // entries stand in the tree.
  await makeEntry(user, list, 'Later');
  await openAs(page, user, await makeView(user, list, listViewModi.HIERARCHY, 'Hierarchy'));
  await expectTree(page, 'Rooms Floor');
  await expect(page.getByRole('button', { name: 'Unconnected 1' })).toBeVisible();

  await page.getByRole('button', { name: 'View options' }).click();
  await topDialog(page)
    .getByRole('button', { name: /^Hierarchy/ })
    .click();
  await topDialog(page).getByText('Chapters').click();
  await expectTree(page, 'Rooms -Floor');
  await topDialog(page).getByRole('button', { name: 'Done' }).click();

  await row(page, 'Rooms').locator('.tavrin-badge').click({ button: 'right' });
  await page.getByText('Move to another list').click();
  await expect(topDialog(page).getByText('Take 1 subentry along')).toBeVisible();
  await expectAccessible(page);
  await topDialog(page).getByRole('button', { name: 'Move', exact: true }).click();
  // Without rows the joined string is empty, so 'Floor' must have left together with 'Rooms'.
  await expectTree(page, '');
  const readMoved = async () => {
    const moved: Record<string, any>[] = await ask(user, 'POST', `lists/${target.id}/entries/filter`, { filter: null });
    // A path has one six-digit number per level, joined by dots: '000001.000001' is the first
    // subentry of the first entry. The nesting came from 'Chapters' and has to arrive in the
    // target's 'Steps'.
    return moved.map((entry) => [entry.displayString, entry[`${targetTree}_path`]]);
  };
  // the tree shows the move before the server has made it
  await expect.poll(readMoved).toEqual([
    ['Rooms', '000001'],
    ['Floor', '000001.000001'],
  ]);
});

test('undoing the completion of a task also reopens its subtasks', async ({ page, service }) => {
  const user = await signUp(service);
  const list = await makeFilledList(user, 3);
  const field = await makeField(user, list, 'Subtasks', 'Subentries');
  // The first entry returned becomes the parent. The checks below rely on it being 'Entry 1', with
  // the other two as its subentries.
  const [parent, ...children] = (await ask(user, 'POST', `lists/${list.id}/entries/filter`, { filter: null })) as { uuid: string }[];
  const values = { [`${field.uuid}_connected`]: true, [`${field.uuid}_references`]: children.map(({ uuid }) => uuid) };
  await ask(user, 'PUT', `lists/${list.id}/entries/${parent.uuid}`, values);
  await openAs(page, user, await makeView(user, list, listViewModi.HIERARCHY, 'Hierarchy'));
  // Checks all three rows, so titles that are not passed must be unticked.
  const expectTicked = async (...titles: string[]) => {
    for (const title of ['Entry 1', 'Entry 2', 'Entry 3']) {
      await expect(row(page, title).getByRole('checkbox')).toBeChecked({ checked: titles.includes(title) });
    }
  };
  // Runs inside the browser through page.evaluate, so it can use the page's globals but no
  // variables of the test.
  const isSaved = async () => (window as unknown as { tavrin: TavrinStore }).tavrin.isQueueEmpty();

  // 'Entry 3' is ticked on its own first. Undoing the completion of 'Entry 1' must then reopen
  // 'Entry 1' and 'Entry 2' but leave 'Entry 3' ticked, and 'Entry 2' must get its earlier status
  // 'Doing' back.
  await row(page, 'Entry 3').locator('.tavrin-checkboxes').click();
  await expectTicked('Entry 3');
  await row(page, 'Entry 1').locator('.tavrin-checkboxes').click();
  await expectTicked('Entry 1', 'Entry 2', 'Entry 3');
  await expect.poll(() => page.evaluate(isSaved)).toBe(true);
  await page.keyboard.press('ControlOrMeta+z');
  await expectTicked('Entry 3');
  await expect(row(page, 'Entry 2')).toContainText('Doing');
});

test('a long tree is loaded in pages and only partly rendered', async ({ page, service }) => {
  const user = await signUp(service);
  const list = await makeList(user);
  const { uuid } = await makeField(user, list, 'Subtasks', 'Subentries');
  const entries = Array.from({ length: 1100 }, (_, index) => ({
    uuid: crypto.randomUUID(),
    [list.titleKey]: `Entry ${index}.`,
    [`${uuid}_connected`]: true,
    [`${uuid}_sortOrder`]: index + 1,
  }));
  await ask(user, 'POST', `lists/${list.id}/entries-bulk`, entries);
  await openAs(page, user, await makeView(user, list, listViewModi.HIERARCHY, 'Hierarchy'));
  await expect(row(page, 'Entry 0.')).toBeVisible();
  // rows that are scrolled out of view are reused for other entries
  await tree(page).hover();
  for (let turn = 0; turn < 5; turn += 1) {
    const first = tree(page).getByRole('treeitem').first();
    // The locator is evaluated anew on each use and means whichever row comes first at that
    // moment. Its key is kept so that a changed key proves the scroll took effect before the next
    // turn.
    const last = await first.getAttribute('selection-key');
    await page.mouse.wheel(0, 900);
    await expect(first).not.toHaveAttribute('selection-key', last!);
  }
  // the rest of the tree is still loading
  await expect(async () => {
    // End is pressed again on each attempt, since the last entry may not be loaded yet. The short
    // timeout keeps the attempts close together.
    await page.keyboard.press('End');
    await expect(row(page, 'Entry 1099.')).toBeInViewport({ ratio: 0.9, timeout: 500 });
  }).toPass();
  expect(await tree(page).getByRole('treeitem').count()).toBeLessThan(50);
  await row(page, 'Entry 1098.').hover();
  await row(page, 'Entry 1098.').getByRole('button', { name: 'Archive' }).click();
  await expect(row(page, 'Entry 1098.')).toHaveCount(0);
  // Archiving near the end must not make the tree jump: the neighbouring row is still in view.
  await expect(row(page, 'Entry 1097.')).toBeInViewport();
});

test('far down in a long tree, cards show all their fields and a filter finds its matches', async ({ page, service }) => {
  const user = await signUp(service);
  const list = await makeList(user);
  const notes = await makeField(user, list, 'Notes', 'Textfield');
  const { uuid } = await makeField(user, list, 'Subtasks', 'Subentries');
  // Creates 850 entries and makes the first one the parent of the other 849. The bulk request has
  // to come first, because the second request refers to the children by id. Called with 0 and 850,
  // it gives the roots the sort orders 1 and 851 and the titles 'Entry 0.' to 'Entry 1699.'.
  const makeBranch = async (first: number) => {
    const entries = Array.from({ length: 850 }, (_, index) => ({
      uuid: crypto.randomUUID(),
      [list.titleKey]: `Entry ${first + index}.`,
      [`${notes.uuid}_text`]: `Note ${first + index}.`,
    }));
    await ask(user, 'POST', `lists/${list.id}/entries-bulk`, entries);
    const [root, ...children] = entries;
    const values = {
      [`${uuid}_connected`]: true,
      [`${uuid}_sortOrder`]: first + 1,
      [`${uuid}_references`]: children.map((child) => child.uuid),
    };
    await ask(user, 'PUT', `lists/${list.id}/entries/${root.uuid}`, values);
  };
  await makeBranch(0);
  await makeBranch(850);
  await openAs(page, user, await makeView(user, list, listViewModi.HIERARCHY, 'Hierarchy'));
  const isAvailableOffline = async (listId: number) =>
    (window as unknown as { tavrin: TavrinStore }).tavrin.isListAvailableOffline({ listId });
  // The list id is passed as an argument because the function runs in the browser and cannot reach
  // the test's variables. The reload waits until the list is available offline.
  await expect.poll(() => page.evaluate(isAvailableOffline, list.id)).toBe(true);
  await page.reload();
  await row(page, 'Entry 0.').click({ modifiers: ['Alt'] });
  await expect(async () => {
    await page.keyboard.press('End');
    await expect(row(page, 'Entry 1699.')).toBeInViewport({ timeout: 500 });
  }).toPass();
  await expect(row(page, 'Entry 1699.')).toContainText('Note 1699.');

  await page.locator('tavrin-list-filter-toggle').getByRole('button').click();
  await page.locator('tavrin-filter-terms input').first().fill('Entry 1300.');
  await tree(page).hover();
  await page.mouse.wheel(0, -100_000);
  // 'Entry 1300.' belongs to the second branch. With the first branch folded to its root, the
  // second row is 'Entry 850.', the root on the path to the match.
  await expect(tree(page).getByRole('treeitem').nth(1)).toContainText('Entry 850.');
});

test.describe('on a phone', () => {
  test.use(phone);

  test('folds and connects entries', async ({ page, service }) => {
    const { user, path } = await makeTree(service);
    await openAs(page, user, path);
    await row(page, 'Rooms').getByRole('button', { name: 'Collapse' }).tap();
    await expectTree(page, 'Rooms Loans -Model Texts');
    await page.getByRole('button', { name: 'Unconnected' }).tap();
    await row(page, 'Piano').getByRole('button', { name: 'Connect' }).tap();
    await expectTree(page, 'Piano Rooms Loans -Model Texts');
    await topDialog(page).getByRole('button', { name: 'Close' }).tap();
    await expect(page.locator('.tavrin-ui-dialog-window')).toHaveCount(0);

    // Measured after the dialog has closed, when 'Piano' is a row of the tree.
    const { y } = await pointIn(page, 'Piano');
    const devTools = await page.context().newCDPSession(page);
    // Swipes to the left across the row with raw touch events: the finger goes down at x = 330 and
    // moves through 300 and 200 to 100. The touchEnd that follows has no points, as the finger has
    // left the screen. The swipe has to reveal 'Disconnect'.
    for (const x of [330, 300, 200, 100])
      await devTools.send('Input.dispatchTouchEvent', { type: x === 330 ? 'touchStart' : 'touchMove', touchPoints: [{ x, y }] });
    await devTools.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
    await page.getByRole('button', { name: 'Disconnect' }).tap();
    await expectTree(page, 'Rooms Loans -Model Texts');
  });
});
