/*
 * Opens a stored mind map in the browser and checks that editing, undo, keyboard, touch, migration
 * and restricted rights give the expected drawing and stored document. openMap builds a list and a
 * map from the plan and waits until it is drawn; openMapForTwo adds a second user on a page of
 * their own. expectMap turns the nested nodes into a short text, so whole maps can be compared at
 * once. Besides the screen, map.read shows what was saved, and map.store replaces the document as
 * if somebody else had changed it, so a test must wait for pending saves before it stores or
 * reloads.
 */
import type { Browser, Page } from '@playwright/test';
import { expectAccessible } from '../fixtures/accessibility';
import { meet } from '../fixtures/api';
import { topDialog } from '../fixtures/dialogs';
import { expect, test } from '../fixtures/journey';
import { type Branch, makeLegacyMindmap } from '../fixtures/legacyMindmap';
import { makeEntry, makeList, shareList } from '../fixtures/lists';
import { startNetwork } from '../fixtures/network';
import { addLine, openAs, phone } from '../fixtures/screens';
import { ask, signUp } from '../fixtures/service';

const area = (page: Page) => page.locator('#tavrin-mindmap-view-drawing-area');
/**
 * hasText also finds parts of a title and ignores case, so no title in these maps should contain
 * another one.
 */
const card = (page: Page, title: string) => area(page).locator('.tavrin-badge').filter({ hasText: title });
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });
const unconnected = (page: Page) => page.locator('.mindmap-view-unconnected-entries-dialog .tavrin-badge-heading');

/**
 * Describes the drawing as text and polls until it equals the expected one. The inner function
 * runs in the browser, so it can use nothing from this module; its name is needed for the
 * recursion.
 */
const expectMap = (page: Page, expected: string) =>
  expect
    .poll(() =>
      area(page).evaluate(function describe(element: Element): string {
        // Takes the card exactly two levels below, so the title of a child node is never mistaken
        // for that of its parent.
        const title = element.querySelector(':scope > * > .tavrin-badge .tavrin-badge-heading')?.textContent;
        // Sorting makes the text independent of the order in the document: Rooms with Floor and
        // Cases reads Rooms(Cases Floor).
        const children = [...element.querySelectorAll(':scope > .node-container')].map(describe).sort().join(' ');
        // The drawing area is not a node itself, so it yields just its children, and an empty map
        // yields an empty text.
        return element.matches('.node-container') ? `${title}${children && `(${children})`}` : children;
      }),
    )
    .toBe(expected);

async function pressNodeButton(page: Page, title: string, name: string) {
  await card(page, title).hover();
  // Climbs from the card to its node and searches there, but not in nested nodes, since each child
  // may have a button of the same name.
  await card(page, title).locator('xpath=../../*[not(contains(@class, "node-container"))]').getByRole('button', { name }).click();
}

/**
 * Drags the centre of a card to the centre of another one, or by a distance in screen pixels. A
 * distance keeps the size of the start box, so adding it to the corner shifts the centre by the
 * same amount.
 */
async function drag(page: Page, from: ReturnType<typeof card>, to: ReturnType<typeof card> | { x: number; y: number }) {
  await from.hover();
  const start = (await from.boundingBox())!;
  const end = 'x' in to ? { ...start, x: start.x + to.x, y: start.y + to.y } : (await to.boundingBox())!;
  await page.mouse.down();
  // Moves in 8 steps, so that the page receives moves on the way and not just one jump to the
  // target.
  await page.mouse.move(end.x + end.width / 2, end.y + end.height / 2, { steps: 8 });
  await page.mouse.up();
}

/**
 * Each branch holds a title, its x and y offset from the parent and its children. A negative x
 * lies to the left, as with Texts.
 */
const plan: Branch = [
  'Plan',
  0,
  0,
  [
    [
      'Rooms',
      260,
      -160,
      [
        ['Floor', 240, -60],
        ['Cases', 240, 40],
      ],
    ],
    ['Loans', 260, 100],
    ['Texts', -280, -80],
  ],
];
/**
 * The plan as expectMap describes it, with siblings in alphabetical order. Both must be changed
 * together.
 */
const stored = 'Plan(Loans Rooms(Cases Floor) Texts)';

/**
 * The data is always created through the service, while url can lead the page through another
 * address, such as a network that the test can cut.
 */
async function openMap(page: Page, service: { url: string }, url = service.url) {
  const user = await signUp(service);
  const list = await makeList(user, { name: 'Exhibition' });
  const map = await makeLegacyMindmap(user, list, plan);
  // These two entries get no node, so they start in the dialog of unconnected entries.
  for (const title of ['Piano', 'Bench']) await makeEntry(user, list, title);
  await openAs(page, user, url + map.path);
  await expectMap(page, stored);
  return { user, list, map };
}

test.use({ viewport: { width: 1700, height: 900 } });

async function openMapForTwo(page: Page, browser: Browser, service: { url: string }, url = service.url) {
  const { user, list, map } = await openMap(page, service, url);
  const member = await signUp(service);
  await shareList(user, list, member);
  // A new page from the browser has its own context, so the second login does not replace the
  // first. The tests have to close it themselves.
  const other = await browser.newPage();
  // The second user always connects directly to the service, so cutting the network of the first
  // page leaves this one online.
  await openAs(other, member, service.url + map.path);
  await expectMap(other, stored);
  const expectBoth = async (expected: string) => {
    await expectMap(page, expected);
    await expectMap(other, expected);
  };
  return { map, other, expectBoth };
}

test('edits a stored map with undo and redo, also offline, and a second user sees the changes', { tag: '@offline' }, async ({
  page,
  browser,
  service,
}) => {
  const network = await startNetwork(service.url);
  const { map, other, expectBoth } = await openMapForTwo(page, browser, service, network.url);
  await expect(unconnected(page)).toHaveText(['Piano', 'Bench']);
  await expectAccessible(page);

  await drag(page, card(page, 'Rooms'), card(page, 'Texts'));
  await expectBoth('Plan(Loans Texts(Rooms(Cases Floor)))');
  await button(page, 'Undo').click();
  await expectBoth(stored);
  // Undo appends Rooms as the last child although the plan has it first. Its offset, colour and
  // both children must be back as well.
  expect((await map.read()).mindmapDocument.mindmap.root.children.at(-1)).toMatchObject({
    offset: { x: 260, y: -160 },
    branchColor: '#1f7a8c',
    children: [{ offset: { x: 240 } }, { offset: { x: 240 } }],
  });

  await pressNodeButton(page, 'Rooms', 'Remove from the map');
  await page
    .getByRole('alertdialog')
    .getByRole('button', { name: /Remove|Disconnect/ })
    .click();
  await expectBoth('Plan(Loans Texts)');
  // Removing Rooms also disconnects its children, but their entries survive and are listed before
  // the two that were never connected.
  await expect(unconnected(page)).toHaveText(['Rooms', 'Floor', 'Cases', 'Piano', 'Bench']);
  await page.keyboard.press('Control+z');
  await expectBoth(stored);
  await page.keyboard.press('Control+y');
  await expectBoth('Plan(Loans Texts)');

  await drag(page, unconnected(page).filter({ hasText: 'Piano' }), card(page, 'Texts'));
  await expectBoth('Plan(Loans Texts(Piano))');
  network.cut();
  await pressNodeButton(page, 'Loans', 'Add a node below it');
  await expect(area(page).locator(':read-write')).toBeFocused();
  // The title contains markup characters that must show up literally; parsed as HTML, the tag
  // would vanish from the text. The line break ends the input.
  await page.keyboard.type('Ship <b> & sea\n');
  await expectMap(page, 'Plan(Loans(Ship <b> & sea) Texts(Piano))');
  // The other page must not know the node yet, which shows that it was created offline and is
  // delivered only after the network is mended.
  await expectMap(other, 'Plan(Loans Texts(Piano))');
  network.mend();
  await expectBoth('Plan(Loans(Ship <b> & sea) Texts(Piano))');
  await expect(unconnected(page)).toHaveText(['Rooms', 'Floor', 'Cases', 'Bench']);
  await other.close();
  network.close();
});

test('a page does not save the map that it has just received', async ({ page, browser, service }) => {
  const { map, other, expectBoth } = await openMapForTwo(page, browser, service);
  // A page that saves the received map would add the current date to it, at the latest when the user leaves the view.
  const received = await map.read();
  // A save by either page would bring this date back, so the final comparison would fail.
  delete received.mindmapDocument.dates.modified;
  // Emptying the map first ensures that both pages really receive the document again, instead of
  // already showing it.
  await map.store(null);
  for (const viewer of [page, other]) await expect(viewer.getByText('This mind map is empty')).toBeVisible();
  await map.store(received);
  await expectBoth(stored);
  await other.locator('.tavrin-list-view-tabs').getByTitle('List', { exact: true }).click();
  // Leaves the view and adds an entry from the same page. Once it arrives at the first user, a
  // save queued before it would have arrived too, so the map can be read without a fixed delay.
  await addLine(other).click();
  await other.keyboard.type('Queued behind any save\n');
  await expect(unconnected(page).filter({ hasText: 'Queued' })).toBeVisible();
  expect(await map.read()).toEqual(received);
  await other.close();
});

test('selects, moves, folds, adds and removes nodes by keyboard, and keeps zoom and positions after a reload', async ({
  page,
  service,
}) => {
  const { map } = await openMap(page, service);
  const selected = area(page).locator('.tavrin-badge-selected .tavrin-badge-heading');
  const press = async (...keys: string[]) => {
    for (const key of keys) await page.keyboard.press(key);
  };
  await area(page).click({ position: { x: 2000, y: 1300 } });
  // Ends on Loans and extends the selection up to Rooms; the next Shift+ArrowDown takes Rooms out
  // again.
  await press('ArrowUp', 'ArrowRight', 'Shift+ArrowUp');
  await expect(selected).toHaveText(['Rooms', 'Loans']);
  await press('Shift+ArrowDown');
  await expect(selected).toHaveText(['Loans']);
  // Moves Loans down, from y 100 to the 120 expected below, then goes up to Rooms and folds it,
  // which hides Floor.
  await press('Alt+ArrowDown', 'ArrowUp', 'Control+ArrowLeft');
  await expect(card(page, 'Floor')).toBeHidden();
  // Adds a child to the folded Rooms, which has to unfold so that the new node can be seen.
  await press('Tab');
  await expect(area(page).locator(':read-write')).toBeFocused();
  await page.keyboard.type('Light and shade\n');
  await expect(card(page, 'Floor')).toBeVisible();
  await expect(selected).toHaveText(['Light and shade']);
  // When another user moves a node, the map is rendered again, and the keyboard navigation must still work.
  const readBranches = async () => (await map.read()).mindmapDocument.mindmap.root.children;
  // Waits until the third child of Rooms is saved. Reading earlier would give a document without
  // it, and storing that would remove the node.
  await expect.poll(async () => (await readBranches()).map(({ children }: { children: object[] }) => children.length)).toContain(3);
  const moved = await map.read();
  for (const { offset } of moved.mindmapDocument.mindmap.root.children) if (offset.x < 0) offset.x = -400;
  await map.store(moved);
  // A card that is missing during a new rendering gives NaN, which fails the comparison and lets
  // the poll try again.
  const getX = async (title: string) => (await card(page, title).boundingBox())?.x ?? Number.NaN;
  // Texts moves from 280 to 400 to the left of Plan, so a distance above 350 shows that the stored
  // change has been drawn.
  await expect.poll(async () => (await getX('Plan')) - (await getX('Texts'))).toBeGreaterThan(350);
  await press('Delete');
  await expectMap(page, stored);
  await expect(selected).toHaveText(['Rooms']);

  for (let step = 0; step < 10; step++) await button(page, 'Zoom out').click();
  await expect(card(page, 'Texts')).toHaveCSS('width', '100px');
  // the title is as high as its card, which cuts the rest
  const height = await card(page, 'Texts').evaluate((element) => getComputedStyle(element).height);
  await expect(card(page, 'Texts').locator('.tavrin-badge-content')).toHaveCSS('height', height);
  await drag(page, card(page, 'Rooms'), { x: -260, y: -40 });
  // At half size, a drag by -260 and -40 pixels counts double in the map: 260 - 520 = -260 and
  // -160 - 80 = -240. Rooms is now on the left, so the offsets of its children change sign.
  await expect
    .poll(async () => (await map.read()).mindmapDocument.mindmap.root.children)
    .toMatchObject([{ offset: { x: -260, y: -240 }, children: [{ offset: { x: -240 } }, {}] }, { offset: { y: 120 } }, {}]);
  await page.reload();
  await expect(card(page, 'Texts')).toHaveCSS('width', '100px');

  await page.getByTitle('View options').click();
  await expect(page.getByText('Fields show only at 100 % zoom.')).toBeVisible();
  await expectAccessible(page);
});

test('searches and exports a map, and migrates it once', async ({ page, service }) => {
  const { user, list } = await openMap(page, service);
  await page.locator('.mindmap-view-unconnected-entries-dialog').getByRole('searchbox').fill('ben');
  await expect(unconnected(page)).toHaveText(['Bench']);

  await button(page, 'Export as image').click();
  // Starts waiting before the click, otherwise a quick download could be missed.
  const download = page.waitForEvent('download');
  await page.getByRole('link', { name: 'Download' }).click();
  expect((await download).suggestedFilename()).toBe('Exhibition.png');
  await expectAccessible(page);
  await page.keyboard.press('Escape');

  await button(page, 'Update the mind map').click();
  await expect(button(page, 'Convert')).toBeVisible();
  await expectAccessible(page);
  // The double click tries to start the conversion twice; exactly one view of the new type may
  // result.
  await button(page, 'Convert').dblclick();
  await expect(area(page)).toBeHidden();
  await expect(page.locator('tavrin-mindmap-view-v2 .tavrin-badge-heading')).toHaveCount(5);
  const views: { type: number; shortId: string }[] = await ask(user, 'GET', `users/me/lists/${list.id}/views`);
  const migrated = views.filter(({ type }) => type === 11);
  expect(migrated).toHaveLength(1);
  expect(page.url()).toContain(migrated[0].shortId);
});

test('clears a map and starts a new one, and leaves an unreadable map unchanged', async ({ page, service }) => {
  const { map } = await openMap(page, service);
  await card(page, 'Plan').click({ button: 'right' });
  await page.getByText('Clear the mind map').click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'Clear the mind map' }).click();
  await expect.poll(map.read).toBeNull();
  // Clearing removes the nodes but no entries: the six of the plan join Piano and Bench.
  await expect(unconnected(page)).toHaveCount(8);
  await expectAccessible(page);

  await drag(page, unconnected(page).filter({ hasText: 'Bench' }), page.getByText('This mind map is empty'));
  await expectMap(page, 'Bench');
  // The map with Bench must be saved before null is stored, or its late save could bring it back.
  await expect.poll(map.read).not.toBeNull();
  await map.store(null);
  await button(page, 'Start the map').click();
  await expect(area(page).locator(':read-write')).toBeFocused();
  await page.keyboard.type('Fresh\n');
  await expect.poll(map.read).not.toBeNull();
  await page.reload();
  await expectMap(page, 'Fresh');

  // Keeps the rest of the stored data but removes the root. The page must report this and must not
  // overwrite the document with an empty map.
  const broken = { ...(await map.read()), mindmapDocument: { mindmap: {} } };
  await map.store(broken);
  await page.reload();
  await expect(page.getByText('This mind map could not be loaded')).toBeVisible();
  expect(await map.read()).toEqual(broken);
});

test('a read-only member can fold, filter and open entries, but changes nothing', async ({ page, service }) => {
  const [owner, reader] = [await signUp(service), await signUp(service)];
  const list = await makeList(owner);
  const map = await makeLegacyMindmap(owner, list, plan);
  // Grants the role directly on the server, since the reader needs less than the usual rights of a
  // member.
  const access = { uuid: crypto.randomUUID(), userUUID: await meet(owner, reader), roleId: 'readOnlyListUser' };
  await ask(owner, 'POST', `lists/${list.id}/accesses`, access);
  await openAs(page, reader, map.path);
  await drag(page, card(page, 'Rooms'), card(page, 'Texts'));
  await expectMap(page, stored);
  await expect(button(page, 'Remove from the map')).toHaveCount(0);
  await pressNodeButton(page, 'Rooms', 'Collapse');
  await expect(card(page, 'Floor')).toBeHidden();

  await pressNodeButton(page, 'Texts', 'Open details');
  await expect(page).toHaveURL(/\/i\//);
  await page.locator('#tavrin-mindmap-view').click({ position: { x: 50, y: 50 } });
  await expect(page).not.toHaveURL(/\/i\//);

  await page.locator('tavrin-list-filter-toggle').getByRole('button').click();
  await page.locator('tavrin-filter-terms input').first().fill('oo');
  // Only Rooms and Floor contain "oo", so the other four cards are marked as filtered and stay in
  // the map.
  await expect(area(page).locator('.tavrin-mindmap-view-badge-filtered .tavrin-badge-heading')).toHaveText([
    'Plan',
    'Cases',
    'Loans',
    'Texts',
  ]);
});

test.describe('on a phone', () => {
  test.use(phone);

  test('edits and pinches a map, and the dialog closes while an entry is dragged onto a node', async ({ page, service }) => {
    await openMap(page, service);
    // Playwright's touchscreen can only tap, so pinching and dragging send touch events through
    // the DevTools protocol, which requires Chromium.
    const devTools = await page.context().newCDPSession(page);
    // The index of a point serves as the identity of its finger, so fingers must keep their order
    // between calls. No points means that all are lifted.
    const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...points: [x: number, y: number][]) =>
      devTools.send('Input.dispatchTouchEvent', { type, touchPoints: points.map(([x, y], id) => ({ x, y, id })) });

    await area(page).locator('.root > .creator-wrapper').getByRole('button').tap();
    await expect(card(page, 'Entry')).toBeVisible();
    await button(page, 'Undo').tap();
    await expectMap(page, stored);
    await expect(card(page, 'Plan')).toBeInViewport({ ratio: 1 });
    // the reload centres the map again
    await page.reload();
    await expectMap(page, stored);

    await touch('touchStart', [100, 300], [300, 300]);
    // The distance between the fingers shrinks from 200 to 100 pixels, which halves the zoom and
    // gives cards of 100 pixels.
    await touch('touchMove', [150, 300], [250, 300]);
    await touch('touchEnd');
    await expect(card(page, 'Plan')).toHaveCSS('width', '100px');

    // The target is measured before the dialog with the unconnected entries opens over the map.
    const target = (await card(page, 'Plan').boundingBox())!;
    await page.getByRole('button', { name: 'Unconnected' }).tap();
    // A trial tap waits until the row is stable and can be hit, without tapping it, so the box
    // measured next is its final position.
    await unconnected(page).getByText('Piano').tap({ trial: true });
    const row = (await unconnected(page).getByText('Piano').boundingBox())!;
    await touch('touchStart', [195, row.y + 8]);
    // The finger rests until dragging has begun; only then may it move.
    await expect(page.locator('body')).toHaveClass(/tavrin-ui-dragging/);
    for (const y of [row.y - 30, 90]) await touch('touchMove', [195, y]);
    await touch('touchMove', [target.x + target.width / 2, target.y + 8]);
    // Lifting the finger before the node is marked as the target could end the drag without
    // connecting Piano.
    await expect(card(page, 'Plan')).toHaveClass(/dropzone-over/);
    await touch('touchEnd');
    await expect(page.getByRole('dialog')).toHaveCount(0);
    await expectMap(page, 'Plan(Loans Piano Rooms(Cases Floor) Texts)');

    await page.getByRole('button', { name: 'Old map' }).tap();
    await topDialog(page).getByRole('button', { name: 'Edit', exact: true }).tap();
    await topDialog(page).getByText('Clear the mind map').tap();
    await page.getByRole('alertdialog').getByRole('button', { name: 'Clear the mind map' }).tap();
    await expectMap(page, '');
  });
});
