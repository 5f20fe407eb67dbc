import { readFileSync } from 'node:fs';
import type { Locator, Page } from '@playwright/test';
import { listViewModi } from '../../src/shared/constants/views';
import { expectAccessible } from '../fixtures/accessibility';
import { topDialog } from '../fixtures/dialogs';
import { control, makeForm, primaryField } from '../fixtures/forms';
import { expect, test } from '../fixtures/journey';
import { makeEntry, makeField, makeList, makeView, shareList } from '../fixtures/lists';
import { goOffline, startNetwork } from '../fixtures/network';
import { details, openAs, phone } from '../fixtures/screens';
import { ask, signUp } from '../fixtures/service';

const map = (page: Page) => page.getByRole('tree', { name: 'Mind map' });
const node = (page: Page, title: string) => map(page).getByRole('treeitem').filter({ hasText: title });
const root = (page: Page) => page.locator('.tavrin-mindmap-view-v2__root');
const panel = (page: Page) => page.locator('.tavrin-entries-panel');
const unconnected = (page: Page) => panel(page).locator('.tavrin-badge-heading');

/** Compares the titles, which are sorted alphabetically and indented by one dash per level. */
const expectNodes = (page: Page, expected: string) =>
  expect
    .poll(() =>
      map(page)
        .getByRole('treeitem')
        .evaluateAll((items) =>
          items
            .map((item) => item.querySelector('.tavrin-badge-heading')?.textContent + '-'.repeat(Number(item.ariaLevel ?? 1) - 1))
            .sort()
            .join(' '),
        ),
    )
    .toBe(expected);

/** Compares the distance from the root node, in pixels. */
const expectPlace = (page: Page, title: string, expected: [number, number]) =>
  expect
    .poll(() =>
      node(page, title).evaluate((item: HTMLElement) => {
        const { offsetLeft, offsetTop } = document.querySelector('.tavrin-mindmap-view-v2__root') as HTMLElement;
        return [item.offsetLeft - offsetLeft, item.offsetTop - offsetTop];
      }),
    )
    .toEqual(expected);

/** Moves the mouse to a node that may still be moving. Does not scroll the map, unlike `hover`. */
async function pointAt(item: Locator) {
  await expect(async () => {
    const before = (await item.boundingBox())!;
    await item.page().mouse.move(before.x + 60, before.y + 10);
    await item.evaluate(() => new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve))));
    expect(await item.boundingBox()).toEqual(before);
    expect(await item.evaluate((element) => element.matches(':hover'))).toBe(true);
  }).toPass({ timeout: 30_000 });
}

/** Keeps the mouse button pressed. */
async function drag(page: Page, item: Locator, to: Locator | [number, number]) {
  await pointAt(item);
  const from = (await item.boundingBox())!;
  const { x, y } = Array.isArray(to) ? { x: from.x + to[0], y: from.y + to[1] } : (await to.boundingBox())!;
  await page.mouse.down();
  await page.mouse.move(x + 60, y + 10, { steps: 5 });
}

async function pressButton(item: Locator, name: string) {
  await pointAt(item);
  const button = item.getByRole('button', { name });
  const { x, y } = (await button.boundingBox())!;
  // slowly, because a hand must not lose the buttons on its way to them
  await item.page().mouse.move(x + 10, y + 10, { steps: 30 });
  await button.click();
}

async function typeTitle(page: Page, title: string) {
  await expect(map(page).locator(':read-write')).toBeFocused();
  await page.keyboard.type(`${title}\n`);
  await expect(node(page, title)).toBeFocused();
}

async function openMap(page: Page, service: { url: string }, { shown = 'Cases- Floor- Loans Model- Rooms', url = service.url } = {}) {
  const user = await signUp(service);
  const list = await makeList(user, { name: 'Exhibition plan' });
  const { uuid } = await makeField(user, list, 'Subtasks', 'Subentries');
  const addBranch = async (title: string, childTitles: string[], connected = true) => {
    const parent = await makeEntry(user, list, title, { [`${uuid}_connected`]: connected });
    const children = [];
    for (const child of childTitles) children.push((await makeEntry(user, list, child)).uuid);
    await ask(user, 'PUT', `lists/${list.id}/entries/${parent.uuid}`, { [`${uuid}_references`]: children });
  };
  await addBranch('Rooms', ['Floor', 'Cases']);
  await addBranch('Loans', ['Model']);
  await addBranch('Piano', ['Stool'], false);
  const path = await makeView(user, list, listViewModi.MINDMAP_V2, 'Map');
  await openAs(page, user, url + path);
  await expectNodes(page, shown);
  const getSettings = async () =>
    (await ask(user, 'GET', `users/me/lists/${list.id}/views`)).find(({ name }: { name: string }) => name === 'Map').settings;
  return { user, list, path, getSettings };
}

test.use({ viewport: { width: 2400, height: 1000 } });

test('adds, folds and moves nodes by keyboard, also offline, and a second user sees the same map', { tag: '@offline' }, async ({
  page,
  browser,
  service,
}) => {
  const network = await startNetwork(service.url);
  const { user, list, path } = await openMap(page, service, { url: network.url });
  await expectPlace(page, 'Rooms', [-400, -100]);
  await expectPlace(page, 'Model', [800, 0]);
  await expectAccessible(page);
  const member = await signUp(service);
  await shareList(user, list, member);
  const other = await browser.newPage({ viewport: { width: 2400, height: 1000 } });
  await openAs(other, member, service.url + path);
  await expectNodes(other, 'Cases- Floor- Loans Model- Rooms');

  await goOffline(page, network);
  await page.keyboard.press('ArrowRight');
  await expect(node(page, 'Loans')).toBeFocused();
  await page.keyboard.press('Control+ArrowLeft');
  await expectNodes(page, 'Cases- Floor- Loans Rooms');
  await page.keyboard.press('Tab');
  // Keys that are pressed before the new node is there go into its title.
  // The blank after Enter adds a sibling.
  await page.keyboard.type('R&D <b>\n Tide clock\n');
  await expect(node(page, 'Tide clock')).toBeFocused();
  await page.keyboard.press('Alt+ArrowUp');
  await page.keyboard.press('Alt+ArrowLeft');
  await expectPlace(page, 'Tide clock', [780, -120]);
  await page.emulateMedia({ reducedMotion: 'reduce' });
  await page.getByRole('button', { name: 'Back to the centre' }).click();
  await expectNodes(page, 'Cases- Floor- Loans Model- R&D <b>- Rooms Tide clock-');
  await drag(page, node(page, 'Rooms'), node(page, 'Loans'));
  await page.mouse.up();
  await expectPlace(page, 'Rooms', [800, 300]);
  // until then, the drop is shown but not stored
  await expect(node(page, 'Rooms')).not.toHaveClass(/--dragging/);

  await page.reload();
  await expectPlace(page, 'Rooms', [800, 300]);
  await expectNodes(page, 'Cases-- Floor-- Loans Model- R&D <b>- Rooms- Tide clock-');
  await expectNodes(other, 'Cases- Floor- Loans Model- Rooms');
  network.mend();
  await expectPlace(other, 'Tide clock', [780, -120]);
  await expectPlace(other, 'Rooms', [800, 300]);
  await expectNodes(other, 'Cases-- Floor-- Loans Model- R&D <b>- Rooms- Tide clock-');
  await other.close();

  await page.getByRole('button', { name: 'Export as image' }).click();
  const download = page.waitForEvent('download');
  await page.getByRole('link', { name: 'Download' }).click();
  expect((await download).suggestedFilename()).toBe('Exhibition plan.png');
  const png = readFileSync(await (await download).path());
  expect([png.readUInt32BE(16), png.readUInt32BE(20)]).toEqual([3000, 1100]);
  await expectAccessible(page);
  network.close();
});

test('a new node keeps the place that it gets offline on another parent', { tag: '@offline' }, async ({ page, service }) => {
  const network = await startNetwork(service.url);
  await openMap(page, service, { url: network.url });
  await page.emulateMedia({ reducedMotion: 'reduce' });
  await goOffline(page, network);
  await pressButton(root(page), 'Add a branch');
  await typeTitle(page, 'Texts');
  await drag(page, node(page, 'Texts'), node(page, 'Loans'));
  await page.mouse.up();
  await expectPlace(page, 'Texts', [800, 200]);
  network.mend();
  await expect
    .poll(() => page.evaluate("angular.element(document.documentElement).injector().get('TavrinStore').isQueueEmpty()"))
    .toBe(true);
  await page.reload();
  await expectPlace(page, 'Texts', [800, 200]);
  network.close();
});

test('moves, re-parents, recolours and zooms nodes by mouse, and keeps the layout after a reload', async ({ page, service }) => {
  const { getSettings } = await openMap(page, service);
  await page.emulateMedia({ reducedMotion: 'reduce' });
  await drag(page, node(page, 'Rooms'), [700, -200]);
  await expectPlace(page, 'Floor', [700, -400]);
  await page.keyboard.press('Escape');
  await page.mouse.up();
  await expectPlace(page, 'Floor', [-800, -200]);
  await drag(page, node(page, 'Floor'), node(page, 'Rooms'));
  await page.mouse.up();
  await expectPlace(page, 'Floor', [-800, -200]);

  await drag(page, node(page, 'Rooms'), [700, -100]);
  await page.mouse.up();
  await drag(page, node(page, 'Model'), root(page));
  await expect(root(page)).toHaveClass(/dropzone--over/);
  await page.mouse.up();
  await expectNodes(page, 'Cases- Floor- Loans Model Rooms');

  await drag(page, node(page, 'Rooms'), node(page, 'Loans'));
  await page.mouse.up();
  await expectNodes(page, 'Cases-- Floor-- Loans Model Rooms-');
  await page.keyboard.press('Control+z');
  await expectNodes(page, 'Cases- Floor- Loans Model Rooms');
  await expectPlace(page, 'Rooms', [300, -200]);

  await pressButton(root(page), 'Add a branch');
  await typeTitle(page, 'Texts');
  await pressButton(node(page, 'Texts'), 'Edit title');
  await expect(page.locator('tavrin-badge-edit-shadow :read-write')).toBeFocused();
  await page.keyboard.press('Control+A');
  await page.keyboard.type('Labels\n');
  await expectNodes(page, 'Cases- Floor- Labels Loans Model Rooms');

  await node(page, 'Loans').locator('path').dispatchEvent('click', { clientX: 1200, clientY: 500 });
  await topDialog(page).locator('[style*="background"]').nth(4).click();
  await page.getByRole('button', { name: 'Zoom out' }).click();
  await page.keyboard.press('Control+-');
  await expect.poll(async () => (await getSettings()).zoomFactor).toBe(0.8);
  // the title is as high as its card, which cuts the rest
  await expect(node(page, 'Loans').locator('.tavrin-badge-content')).toHaveCSS('height', /^27/);
  const color = await node(page, 'Loans').locator('path').getAttribute('stroke');
  await page.reload();
  await expectPlace(page, 'Floor', [560, -240]);
  await expect(node(page, 'Loans').locator('path')).toHaveAttribute('stroke', color ?? 'none');

  await drag(page, page.getByRole('img', { name: 'Overview of the map' }), [-80, 60]);
  await expect(root(page)).not.toBeInViewport();
  await page.keyboard.press('Escape');
  await page.mouse.up();
  await expect(root(page)).toBeInViewport();
});

test('removes branches from the map and drags them back, and a filter expands only the paths to its matches', { tag: '@offline' }, async ({
  page,
  service,
}) => {
  const network = await startNetwork(service.url);
  await openMap(page, service, { url: network.url });
  await expect(unconnected(page)).toHaveText(['Piano', 'Stool']);
  await goOffline(page, network);
  await pressButton(node(page, 'Rooms'), 'Remove from the map');
  await page.getByRole('button', { name: 'Remove branch' }).click();
  await expectNodes(page, 'Loans Model-');
  await expect(unconnected(page)).toHaveText(['Rooms', 'Floor', 'Cases', 'Piano', 'Stool']);
  await expect(page.locator('.tavrin-ui-dialog-window--alert')).toHaveCount(0);
  await drag(page, unconnected(page).getByText('Rooms'), root(page));
  await expect(page.locator('.gu-mirror')).toContainText('Rooms');
  await page.mouse.up();
  await expectNodes(page, 'Cases- Floor- Loans Model- Rooms');
  network.mend();

  await panel(page).getByRole('searchbox').fill('sto');
  await expect(unconnected(page)).toHaveText(['Stool']);
  await drag(page, unconnected(page), root(page));
  await page.mouse.up();
  await expect(panel(page).getByText('Nothing found')).toBeVisible();
  await panel(page).getByRole('searchbox').fill('');
  await panel(page).locator('.tavrin-ui-dynamic-input').click();
  await page.keyboard.type('Bench\n');
  await expect(unconnected(page)).toHaveCount(2);
  await drag(page, unconnected(page).getByText('Piano'), node(page, 'Loans'));
  await page.mouse.up();
  await expectNodes(page, 'Cases- Floor- Loans Model- Piano- Rooms Stool');

  await page.getByRole('button', { name: 'Collapse all' }).click();
  await expectNodes(page, 'Loans Rooms Stool');
  await page.locator('tavrin-list-filter-toggle').getByRole('button').click();
  const text = page.locator('tavrin-filter-terms input').first();
  await text.fill('Floor');
  await expectNodes(page, 'Cases- Floor- Loans Rooms Stool');
  await expect(map(page).locator('.tavrin-mindmap-view-v2__node--does-not-match-filter')).toHaveCount(4);
  await text.fill('');
  await expectNodes(page, 'Cases- Floor- Loans Model- Piano- Rooms Stool');
  network.close();
});

test('a large map renders its cards when they come into view, and a filter finds an entry that was never rendered', async ({
  page,
  service,
}) => {
  const user = await signUp(service);
  const list = await makeList(user, { name: 'Archive' });
  const field = await makeField(user, list, 'Contents', 'Subentries');
  const boxes = Array.from({ length: 300 }, (_, index) => ({
    uuid: crypto.randomUUID(),
    sortOrder: 'highest',
    [list.titleKey]: `Box ${index + 1}`,
    [`${field.uuid}_connected`]: true,
  }));
  await ask(user, 'POST', `lists/${list.id}/entries-bulk`, boxes);
  const path = await makeView(user, list, listViewModi.MINDMAP_V2, 'Map');
  await openAs(page, user, service.url + path);
  await expect(node(page, 'Box 4').first()).toBeInViewport();
  await expect(node(page, 'Box 299')).toHaveCount(0);

  await node(page, 'Box 4')
    .first()
    .click({ position: { x: 60, y: 10 } });
  const title = details(page).getByRole('heading').first();
  await expect(title).toHaveText('Box 4');
  await details(page).getByRole('link', { name: 'Next entry' }).click();
  await expect(title).toHaveText('Box 5');
  await page.keyboard.press('Escape');

  const scrollTo = (top: number) =>
    page.locator('.tavrin-mindmap-view-v2__scroller').evaluate((scroller, top) => scroller.scrollTo({ top }), top);
  await scrollTo(0);
  await expect(node(page, 'Box 299')).toBeInViewport();
  await page.locator('tavrin-list-filter-toggle').getByRole('button').click();
  await page.locator('tavrin-filter-terms input').first().fill('Box 298');
  await expect(node(page, 'Box 299')).toHaveClass(/does-not-match-filter/);
  await scrollTo(100_000);
  await expect(node(page, 'Box 298')).toBeInViewport();
  await expect(node(page, 'Box 298')).not.toHaveClass(/does-not-match-filter/);
});

test('a click opens the details of a node, and the arrow keys show those of other nodes', async ({ page, service }) => {
  await openMap(page, service);
  await node(page, 'Loans').click({ position: { x: 60, y: 10 } });
  await expect(details(page).getByRole('heading').first()).toHaveText('Loans');
  await page.keyboard.press('ArrowLeft');
  await expect(details(page).getByRole('heading').first()).toHaveText('Rooms');
  await expect(node(page, 'Rooms')).toHaveAttribute('aria-selected', 'true');
});

test.describe('on a phone', () => {
  test.use(phone);

  test('a new node can be named immediately', async ({ page, service }) => {
    await openMap(page, service, { shown: 'Loans Rooms' });
    await root(page).getByRole('button', { name: 'Add a branch' }).tap();
    await expect(page.locator('.tavrin-badge-heading:focus')).toBeVisible();
    await page.keyboard.type('Guards');
    await page.keyboard.press('Enter');
    await expect(node(page, 'Guards')).toBeVisible();
  });

  test('the dialog closes while one of its rows is dragged onto the root', async ({ page, service }) => {
    await openMap(page, service, { shown: 'Loans Rooms' });
    await page.getByRole('button', { name: 'Unconnected' }).tap();
    await unconnected(page).getByText('Piano').tap({ trial: true });
    const row = (await unconnected(page).getByText('Piano').boundingBox())!;
    const devTools = await page.context().newCDPSession(page);
    const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', y?: number) =>
      devTools.send('Input.dispatchTouchEvent', { type, touchPoints: y ? [{ x: 195, y }] : [] });

    await touch('touchStart', row.y + 8);
    await expect(page.locator('body')).toHaveClass(/unconnected-entries-drag-and-drop-in-progress/);
    for (const y of [row.y - 30, 90]) await touch('touchMove', y);
    // Keep moving, as a finger does, because the dialog closes after a delay and the map may still scroll.
    let shift = 0;
    await expect(async () => {
      const { y } = (await root(page).boundingBox())!;
      await touch('touchMove', y + 14 + (shift++ % 3));
      await expect(root(page)).toHaveClass(/dropzone--over/, { timeout: 500 });
    }).toPass();
    await touch('touchEnd');
    await expect(panel(page)).toHaveCount(0);
    await expectNodes(page, 'Loans Piano Rooms');
  });
});

test('nodes are added through a form if the list only accepts entries through one', async ({ page, service }) => {
  const ada = await signUp(service, 'Ada');
  const list = await makeList(ada, { titles: ['Garden'] });
  await makeField(ada, list, 'Steps', 'Subentries');
  const controls = [control('textInput', 'What is it?', await primaryField(ada, list))];
  const { uuid } = await makeForm(ada, list, { pages: [{ key: 'idea', title: 'New idea', controls }] });
  await ask(ada, 'PUT', `lists/${list.id}`, { settings: { createEntriesUsingFormViewUUID: uuid } });
  await openAs(page, ada, await makeView(ada, list, listViewModi.MINDMAP_V2, 'Ideas'));

  await expectNodes(page, 'Garden');
  await expect(panel(page).getByRole('searchbox')).toBeVisible();
  await expect(panel(page).locator('.tavrin-add-item-control')).toHaveCount(0);
  for (const [parent, button, title] of [
    [node(page, 'Garden'), 'Add a subentry', 'Pond'],
    [root(page), 'Add a branch', 'House'],
  ] as const) {
    await pressButton(parent, button);
    await expect(topDialog(page).getByRole('textbox')).toBeFocused();
    await page.keyboard.type(title);
    await topDialog(page).getByRole('button', { name: 'Submit' }).click();
    await expect(node(page, title)).toBeVisible();
  }
  await expectNodes(page, 'Garden House Pond-');
});
