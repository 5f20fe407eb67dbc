/*
 * Tests the three field types that link entries: references, subentries and dependencies. Each
 * test prepares its data through the service, works in the details of one entry, and compares both
 * the titles on screen and the values on the server. The page reaches the server through a
 * connection that a test can cut and mend, so changes made offline must show at once and be stored
 * after the connection returns. The helpers for rows, the chooser and dragging are shared by the
 * tests, while every test has its own user and lists.
 */
import type { Locator, Page } from '@playwright/test';
import { expectAccessible } from '../fixtures/accessibility';
import { topDialog } from '../fixtures/dialogs';
import { test as base, expect } from '../fixtures/journey';
import { makeEntry, makeField, makeList, type TestList } from '../fixtures/lists';
import { startNetwork } from '../fixtures/network';
import { details, field, signIn } from '../fixtures/screens';
import { ask, signUp, type TestUser } from '../fixtures/service';

/** The page's connection to the server, which the test can cut. */
const test = base.extend<{ network: Awaited<ReturnType<typeof startNetwork>> }>({
  // Starts one connection for a test and closes it when the test body has finished.
  async network({ service }, use) {
    const network = await startNetwork(service.url);
    await use(network);
    network.close();
  },
  // Relative addresses, such as the one in open, resolve against this connection instead of the
  // service itself. Without this, cutting the network would not affect the page.
  baseURL: ({ network }, use) => use(network.url),
});

interface Entry {
  id: number;
  uuid: string;
  shortId: string;
}

/**
 * Creates the entries one after another, so their order of creation is the order of the titles and
 * callers can destructure the result by position.
 */
async function makeEntries(user: TestUser, list: TestList, titles: string[]) {
  const entries: Entry[] = [];
  for (const title of titles) entries.push(await makeEntry(user, list, title));
  return entries;
}

const open = (page: Page, list: TestList, entry: Entry) => page.goto(`/i/${list.shortId}/${entry.shortId}`);
const titlesIn = (place: Locator) => place.locator('.tavrin-badge-heading');
/**
 * The text may be any part of the row and its case is ignored, so 'Attic' is enough to find the
 * entry with the very long title.
 */
const rowIn = (place: Locator, title: string) => place.locator('.tavrin-linked-entry', { hasText: title });
const chooser = (page: Page) => page.locator('.tavrin-select-reference-dialog');
/**
 * Returns a poll and not a value: the caller adds a matcher and awaits it. The entry is requested
 * again until it matches, because a change on the page reaches the server some time later.
 */
const stored = (user: TestUser, list: TestList, entry: Entry, key: string) =>
  expect.poll(async () => (await ask(user, 'GET', `lists/${list.id}/entries/${entry.id}`))[key]);

/**
 * The chooser has to be gone before this returns, or the next click on the page could hit the
 * dialog instead.
 */
async function choose(page: Page, toggle: Locator, title: string) {
  await toggle.click();
  await chooser(page).locator('.tavrin-displaystring', { hasText: title }).first().click();
  await expect(chooser(page)).toHaveCount(0);
}

/** Drags a row by this distance and keeps the mouse button pressed. */
async function drag(row: Locator, x: number, y: number) {
  const { mouse } = row.page();
  await row.locator('.tavrin-badge-heading').hover({ position: { x: 20, y: 10 } });
  // The mouse takes page coordinates, so the position of the heading is read after the hover,
  // which may have scrolled it into view.
  const box = await row.locator('.tavrin-badge-heading').boundingBox();
  if (!box) throw new Error('The row is not on screen.');
  await mouse.down();
  // A short move of 7 pixels in the vertical direction of the drag comes first, and the full
  // distance follows. For y = -75 the pointer goes from 10 pixels below the top of the heading to
  // 3, then to -65. A y of 0 counts as downward.
  await mouse.move(box.x + 20, box.y + 10 + (y < 0 ? -7 : 7), { steps: 2 });
  // The button stays down so that the caller can decide how the drag ends: with mouse.up to drop,
  // or with Escape to cancel.
  await mouse.move(box.x + 20 + x, box.y + 10 + y, { steps: 4 });
}

test('adds, creates, reorders and removes references, also offline, and updates the mirror field', { tag: '@offline' }, async ({
  page,
  network,
  service,
}) => {
  const ada = await signUp(service);
  const [list, rooms] = [await makeList(ada), await makeList(ada, { name: 'Rooms' })];
  const { uuid: childListUUID } = await ask(ada, 'GET', `lists/${rooms.id}`);
  const reference = await makeField(ada, list, 'Where', 'References', {
    childListUUID,
    multiple: true,
    allowSearch: true,
    allowCreation: true,
    hasMirror: true,
  });
  // The second title contains markup and is too long for its place. It must appear as plain text,
  // which the later match on '<img' confirms.
  const [hall, attic] = await makeEntries(ada, rooms, [
    'Hall',
    'Attic <img src=x> with a name that is much too long for the narrow details',
  ]);
  const [paint] = await makeEntries(ada, list, ['Paint']);
  await signIn(page, ada);
  await open(page, list, paint);
  const where = field(page, 'Where');
  const add = where.getByRole('button', { name: 'Add an entry' });

  await choose(page, add, 'Hall');
  await add.click();
  // Attic is awaited first, because the check that Hall is absent would also pass while the
  // chooser is still empty. Hall is left out since the field already refers to it.
  await expect(chooser(page)).toContainText('Attic');
  await expect(chooser(page)).not.toContainText('Hall');
  await chooser(page).locator('input').fill('Cellar');
  await expect(chooser(page)).toContainText('Nothing found');
  // A search without a result offers to create an entry from the typed text, and the new entry is
  // added to the field in the same step.
  await page.getByRole('button', { name: /New .* “Cellar”/ }).click();
  await expect(titlesIn(where)).toHaveText(['Hall', 'Cellar']);
  await expect(chooser(page)).toHaveCount(0);
  await add.click();
  await expect(chooser(page).locator('input')).toBeFocused();
  await page.keyboard.type('att');
  await expectAccessible(page);
  await page.keyboard.press('Enter');
  await page.keyboard.press('Enter');
  await expect(titlesIn(where)).toHaveText(['Hall', 'Cellar', /^Attic <img/]);

  // From here to mend, the page has to show the new order and the removal without the server.
  // Hall, Cellar, Attic becomes Attic, Hall, Cellar, and then Attic, Hall. The server must end up
  // with exactly that order.
  network.cut();
  await drag(rowIn(where, 'Attic'), 0, -75);
  await page.mouse.up();
  await expect(titlesIn(where)).toHaveText([/^Attic/, 'Hall', 'Cellar']);
  await rowIn(where, 'Cellar').getByTitle('Remove the reference').click();
  await expect(titlesIn(where)).toHaveText([/^Attic/, 'Hall']);
  network.mend();
  await stored(ada, list, paint, `${reference.uuid}_references`).toEqual([attic.uuid, hall.uuid]);

  // Nothing in the test wrote to the mirror field of Hall. Paint appears there only because Paint
  // refers to Hall.
  await rowIn(where, 'Hall').getByRole('link').click();
  await expect(titlesIn(page.locator('.tavrin-ui-dialog-window--modal'))).toHaveText(['Paint']);
});

test('an entry created in a reference field opens with the cursor in its title', async ({ page, service }) => {
  const ada = await signUp(service);
  const [list, rooms] = [await makeList(ada), await makeList(ada, { name: 'Rooms' })];
  const { uuid: childListUUID } = await ask(ada, 'GET', `lists/${rooms.id}`);
  // Without search there is nothing to choose from, so the button creates the entry directly and
  // puts the cursor in its title.
  await makeField(ada, list, 'Where', 'References', { childListUUID, multiple: true, allowSearch: false, allowCreation: true });
  const [paint] = await makeEntries(ada, list, ['Paint']);
  await signIn(page, ada);
  await open(page, list, paint);
  await field(page, 'Where').getByText('Add an entry').click();
  await expect(page.locator('.tavrin-inline-edit-input')).toBeFocused();
  await page.keyboard.type('Hall');
  await page.keyboard.press('Enter');
  // The target list starts out empty, so the first result may not exist yet, and the poll then
  // sees undefined and tries again.
  await expect
    .poll(async () => (await ask(ada, 'POST', `lists/${rooms.id}/entries/filter`, { filter: null }))[0]?.displayString)
    .toBe('Hall');

  // the dialog for choosing entries can create them too
  await makeField(ada, list, 'Near', 'References', { childListUUID, multiple: true, allowSearch: true, allowCreation: true });
  await open(page, list, paint);
  await field(page, 'Near').getByText('Add an entry').click();
  await topDialog(page).getByText('New entry').click();
  await expect(page.locator('.tavrin-inline-edit-input')).toBeFocused();
});

test('types, chooses, nests, drags and detaches subentries, and does not offer ancestors', { tag: '@offline' }, async ({
  page,
  network,
  service,
}) => {
  const ada = await signUp(service);
  const list = await makeList(ada);
  const steps = await makeField(ada, list, 'Steps', 'Subentries', { showPath: true });
  const [move, pack, lone] = await makeEntries(ada, list, ['Move house', 'Pack', 'Lone']);
  await signIn(page, ada);
  await open(page, list, move);
  const tree = field(page, 'Steps');
  // Each call starts a new poll, so the same check can be repeated after every move of Pack.
  const parentsOfPack = () => stored(ada, list, pack, `${steps.uuid}_parents`);
  async function act(title: string, action: string) {
    await rowIn(tree, title).getByTitle('More').click();
    await topDialog(page).getByRole('button', { name: action }).click();
  }

  await tree.locator('.tavrin-ui-dynamic-input').click();
  // The input is clicked once only, so it must keep the focus after Enter for the second title to
  // arrive in it.
  for (const title of ['Boxes', 'Van']) {
    await page.keyboard.type(title);
    await page.keyboard.press('Enter');
  }
  await expect(titlesIn(tree)).toHaveText(['Boxes', 'Van']);
  await choose(page, tree.getByTitle('Add an existing entry'), 'Pack');
  await expect(titlesIn(tree)).toHaveText(['Boxes', 'Van', 'Pack']);
  // Pack moves below Van, the entry above it. Its stored parents contain the whole chain, Move
  // house and Van, hence two. Van was created on the page and its uuid is not known here, so only
  // the length is compared.
  await act('Pack', 'Indent');
  await parentsOfPack().toHaveLength(2);
  await expectAccessible(page);
  // Collapsing Van hides Pack, which shows that Pack is really nested in it.
  await rowIn(tree, 'Van').getByTitle('Collapse').click();
  await expect(titlesIn(tree)).toHaveText(['Boxes', 'Van']);
  await tree.getByTitle('Expand all').click();
  await act('Pack', 'Outdent');
  await parentsOfPack().toEqual([move.uuid]);

  // Escape cancels the drag, although the pointer is at another level.
  await drag(rowIn(tree, 'Van'), 30, 0);
  await page.keyboard.press('Escape');
  await page.mouse.up();
  network.cut();
  // Moving 40 pixels up places Pack before Van, and 30 to the right makes it a child of Boxes.
  // That is why Boxes can now be collapsed.
  await drag(rowIn(tree, 'Pack'), 30, -40);
  await page.mouse.up();
  await expect(titlesIn(tree)).toHaveText(['Boxes', 'Pack', 'Van']);
  await expect(rowIn(tree, 'Boxes').getByTitle('Collapse')).toBeVisible();
  network.mend();
  await parentsOfPack().toHaveLength(2);
  // Move house keeps only Boxes and Van as direct subentries, since Pack now belongs to Boxes.
  await stored(ada, list, move, `${steps.uuid}_references`).toHaveLength(2);

  await open(page, list, pack);
  await expect(tree.getByRole('navigation').getByRole('link')).toHaveText(['Move house', 'Boxes']);
  await tree.getByTitle('Add an existing entry').click();
  // Pack itself and its ancestors Move house and Boxes are missing here, because choosing one of
  // them would close a circle.
  await expect(chooser(page).locator('.tavrin-displaystring')).toHaveText(['Van', 'Lone']);
  await page.keyboard.press('Escape');
  // a change by another user appears immediately
  await ask(ada, 'PUT', `lists/${list.id}/entries/${pack.id}`, { [`${steps.uuid}_references`]: [lone.uuid] });
  await expect(titlesIn(tree)).toHaveText(['Lone']);
  await tree.getByTitle('Show only these in the list').click();
  await expect(titlesIn(page.locator('tavrin-list-view'))).toHaveText(['Lone']);
  await act('Lone', 'Detach');
  await expect(titlesIn(tree)).toHaveCount(0);
});

test('adds dependencies in both directions, reorders, configures and removes them, and refuses a cycle', { tag: '@offline' }, async ({
  page,
  network,
  service,
}) => {
  const ada = await signUp(service);
  const list = await makeList(ada);
  const { uuid } = await makeField(ada, list, 'Order', 'Dependencies');
  const [walls, plan, permit, roof, tiles] = await makeEntries(ada, list, ['Walls', 'Plan', 'Permit', 'Roof', 'Tiles']);
  // The references of a dependency field name the entries that must come first. Tiles therefore
  // waits for Roof, and Roof for Plan, before the page opens.
  await ask(ada, 'PUT', `lists/${list.id}/entries/${tiles.id}`, { [`${uuid}_references`]: [roof.uuid] });
  await ask(ada, 'PUT', `lists/${list.id}/entries/${roof.id}`, { [`${uuid}_references`]: [plan.uuid] });
  await signIn(page, ada);
  await open(page, list, walls);
  const [previous, next] = ['previous', 'next'].map((side) => details(page).locator(`.tavrin-control-dependencies__${side}`));
  const add = details(page).getByRole('button', { name: 'Add a dependency' });
  async function setDirection(name: string) {
    await details(page).getByTitle('Direction').click();
    await topDialog(page).getByText(name).click();
  }

  await setDirection('Waits for');
  await choose(page, add, 'Plan');
  network.cut();
  await choose(page, add, 'Permit');
  await expect(titlesIn(previous)).toHaveText(['Plan', 'Permit']);
  await drag(rowIn(previous, 'Permit'), 0, -40);
  await page.mouse.up();
  await setDirection('Blocks');
  // In this direction the change belongs to the other entry: Walls is appended to the references
  // of Roof, which become Plan, Walls.
  await choose(page, add, 'Roof');
  await expect(titlesIn(next)).toHaveText(['Roof']);
  await setDirection('Waits for');
  // Tiles waits for Roof, and Roof now waits for Walls, so Walls cannot wait for Tiles. The page
  // has to notice this while offline, using the link to Roof that was added a moment ago.
  await choose(page, add, 'Tiles');
  await expect(page.getByText('would wait for each other')).toBeVisible();
  await expect(titlesIn(previous)).toHaveText(['Permit', 'Plan']);
  network.mend();
  await stored(ada, list, walls, `${uuid}_references`).toEqual([permit.uuid, plan.uuid]);
  await stored(ada, list, roof, `${uuid}_references`).toEqual([plan.uuid, walls.uuid]);
  await details(page).getByRole('switch', { name: 'Milestone' }).click();
  await stored(ada, list, walls, `${uuid}_milestone`).toBe(true);

  // The dialog does not offer months, but keeps them when other settings change.
  const tag = { type: 'sf', lag: '2 month', text: '' };
  // Tags are stored in the waiting entry under the uuid of the entry it waits for. This one starts
  // as 'ff', so that changing the type to 'sf' is visible while the lag must stay '2 month'.
  await ask(ada, 'PUT', `lists/${list.id}/entries/${walls.id}`, { [`${uuid}_tags`]: { [plan.uuid]: { ...tag, type: 'ff' } } });
  await rowIn(previous, 'Plan').getByTitle('Finish after finish').click();
  const dialog = page.getByRole('dialog', { name: 'Dependency' });
  await dialog.getByText('Start after finish').click();
  await expectAccessible(page);
  await dialog.getByRole('button', { name: 'Save' }).click();
  await stored(ada, list, walls, `${uuid}_tags`).toEqual({ [plan.uuid]: tag });
  // No tag was stored for this link, and it is still shown as start after finish, so that is the
  // default.
  await rowIn(next, 'Roof').getByTitle('Start after finish').click();
  await dialog.getByText('Earlier by').click();
  // A fraction is refused and the dialog stays open with a message. The valid 3, combined with
  // 'Earlier by', is stored as '-3 day'.
  await dialog.getByLabel('Amount').fill('1.5');
  await dialog.getByRole('button', { name: 'Save' }).click();
  await expect(dialog).toContainText('whole number');
  await dialog.getByLabel('Amount').fill('3');
  await dialog.getByRole('button', { name: 'Save' }).click();
  await stored(ada, list, roof, `${uuid}_tags`).toEqual({ [walls.uuid]: { ...tag, lag: '-3 day' } });

  // The two links are removed in different ways, one with the button in its row and one from its
  // dialog. Only Permit remains, and Roof keeps its own link to Plan.
  await rowIn(next, 'Roof').getByTitle('Remove the dependency').click();
  await rowIn(previous, 'Plan').getByTitle('Start after finish').click();
  await dialog.getByRole('button', { name: 'Remove the dependency' }).click();
  await expect(titlesIn(field(page, 'Order'))).toHaveText(['Permit']);
  await stored(ada, list, roof, `${uuid}_references`).toEqual([plan.uuid]);
});
