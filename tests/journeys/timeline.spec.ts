import { randomUUID } from 'node:crypto';
import type { Locator, Page } from '@playwright/test';
import moment from 'moment-timezone';
import { listViewModi } from '../../src/shared/constants/views';
import { toEntryValues } from '../../src/shared/utils/entries/entryValue';
import type { TavrinStore } from '../../src/shell/contracts';
import { expectAccessible } from '../fixtures/accessibility';
import { pointOf } from '../fixtures/calendar';
import { makeFilledList } from '../fixtures/filledList';
import { expect, test } from '../fixtures/journey';
import { makeEntry, makeField, makeList } from '../fixtures/lists';
import { goOffline, startNetwork } from '../fixtures/network';
import { field, openAs, phone, tablet } from '../fixtures/screens';
import { ask, meet, signUp, type TestService } from '../fixtures/service';

test.use({ viewport: { width: 1600, height: 900 } });

/** The width at zoom 0.35, where the timeline shows weeks. */
const DAY_WIDTH = 50;
const inDays = (days: number, today = moment()) => today.clone().add(days, 'days').format('YYYY-MM-DD');
const dialogs = (page: Page) => page.locator('.tavrin-ui-dialog-window');

async function openTimeline(page: Page, service: TestService, { url = '', today = moment(), roleId = '' } = {}) {
  const ada = await signUp(service);
  const list = await makeList(ada);
  const { uuid: childListUUID } = await ask(ada, 'GET', `lists/${list.id}`);
  const tree = await makeField(ada, list, 'Steps', 'Subentries', { childListUUID });
  const due = await makeField(ada, list, 'When', 'Date');
  const planned = await makeField(ada, list, 'Planned', 'Date');
  const links = await makeField(ada, list, 'After', 'Dependencies', { childListUUID });
  const people = await makeField(ada, list, 'Who', 'Persons');
  const hours = await makeField(ada, list, 'Hours', 'Number');
  const { id: adaId } = await ask(ada, 'GET', 'users/me');
  let sortOrder = 0;
  const add = (title: string, start?: number, days = 1, values = {}) =>
    makeEntry(ada, list, title, {
      [`${tree.uuid}_connected`]: true,
      [`${tree.uuid}_sortOrder`]: ++sortOrder,
      ...(start !== undefined && { [`${due.uuid}_date`]: inDays(start, today), [`${due.uuid}_duration`]: `${days} days` }),
      ...values,
    });
  const plan = await add('Plan', -5, 3, {
    [`${people.uuid}_persons`]: [adaId],
    [`${hours.uuid}_number`]: 40,
    [`${planned.uuid}_date`]: inDays(-6, today),
    [`${planned.uuid}_duration`]: '3 days',
  });
  const build = await add('Build <b>it</b>', -1, 4, {
    [`${links.uuid}_references`]: [plan.uuid],
    [`${links.uuid}_tags`]: { [plan.uuid]: { type: 'sf', lag: '1 day', text: '' } },
  });
  const opening = await add('Opening', 1, 1, { [`${links.uuid}_milestone`]: true, [`${people.uuid}_persons`]: [adaId] });
  const paint = await add('Paint');
  await add('Return', -60);
  const loose = await makeEntry(ada, list, 'Loose end');
  const settings = { zoomFactor: 0.35, workloadElementShortId: hours.shortId };
  const view = { uuid: randomUUID(), type: listViewModi.GANTT, name: 'Timeline', isPublic: true, settings };
  const { shortId } = await ask(ada, 'POST', `users/me/lists/${list.id}/views`, view);
  const member = roleId ? await signUp(service) : undefined;
  if (member) await ask(ada, 'POST', `lists/${list.id}/accesses`, { uuid: randomUUID(), userUUID: await meet(ada, member), roleId });
  await openAs(page, member ?? ada, `${url}${list.path}?v=${shortId}`);
  await expect(page.getByRole('row')).toHaveCount(5);

  const read = async (uuid: string, key: string) => (await ask(ada, 'GET', `lists/${list.id}/entries/${uuid}`))[key];
  return {
    list,
    add,
    plan,
    build,
    opening,
    paint,
    loose,
    bar: ({ uuid }: { uuid: string }) => page.locator(`.tavrin-gantt-view__badge-container[list-entry-uuid="${uuid}"]`),
    row: (name: string) => page.getByRole('row').filter({ has: page.locator('.tavrin-gantt-view__title', { hasText: name }) }),
    start: ({ uuid }: { uuid: string }) => expect.poll(() => read(uuid, `${due.uuid}_date`)),
    needs: ({ uuid }: { uuid: string }) => expect.poll(() => read(uuid, `${links.uuid}_references`)),
    setNeeds: ({ uuid }: { uuid: string }, needed: { uuid: string }) =>
      ask(ada, 'PUT', `lists/${list.id}/entries/${uuid}`, toEntryValues(links, { references: [needed.uuid] })),
    setChildren: ({ uuid }: { uuid: string }, children: { uuid: string }[]) =>
      ask(ada, 'PUT', `lists/${list.id}/entries/${uuid}`, toEntryValues(tree, { references: children.map((child) => child.uuid) })),
    setHours: ({ uuid }: { uuid: string }, number: number) =>
      ask(ada, 'PUT', `lists/${list.id}/entries/${uuid}`, toEntryValues(hours, { number })),
    setDate: ({ uuid }: { uuid: string }, value: object) => ask(ada, 'PUT', `lists/${list.id}/entries/${uuid}`, toEntryValues(due, value)),
    duration: ({ uuid }: { uuid: string }) => expect.poll(() => read(uuid, `${due.uuid}_duration`)),
    children: ({ uuid }: { uuid: string }) => expect.poll(() => read(uuid, `${tree.uuid}_references`)),
  };
}

async function drag(page: Page, source: Locator, dx: number, dy = 0, beforeRelease?: () => Promise<void>) {
  await expect(page.locator('.tavrin-gantt-view__badge-container--dragged')).toHaveCount(0);
  const box = await source.boundingBox();
  if (!box) throw new Error('Nothing to drag.');
  const [x, y] = [box.x + box.width / 2, box.y + box.height / 2];
  await page.mouse.move(x, y);
  await page.mouse.down();
  await page.mouse.move(x + dx, y + dy, { steps: 6 });
  await beforeRelease?.();
  await page.mouse.up();
}

test('moves, resizes and links bars by dragging', async ({ page, service }) => {
  const { plan, build, opening, paint, bar, row, start, duration } = await openTimeline(page, service);
  const arrows = page.locator('.tavrin-gantt-view__stored-arrows > g');
  const brokenArrows = page.locator('.tavrin-gantt-view__arrow--invalid-timing');
  await expect(arrows).toHaveCount(1);
  await expect(page.locator('.tavrin-gantt-view__lag')).toHaveCount(1);

  await drag(page, bar(plan), DAY_WIDTH, 0, () => expect(brokenArrows).toHaveCount(1));
  await start(plan).toBe(inDays(-4));
  await page.keyboard.press('ControlOrMeta+z');
  await start(plan).toBe(inDays(-5));
  await drag(page, bar(plan), DAY_WIDTH, 0, () => page.keyboard.press('Escape'));
  await drag(page, bar(build).locator('.tavrin-gantt-view__badge-handle--right'), 10);
  await duration(build).toMatch(/^5 day/);
  await start(plan).toBe(inDays(-5));

  await drag(page, bar(opening), DAY_WIDTH);
  await page.getByRole('button', { name: 'Continue' }).click();
  await start(opening).toBe(inDays(2));
  await expect(dialogs(page)).toHaveCount(0);

  await drag(page, bar(opening).locator('.tavrin-gantt-view__add-dependency-handle'), 0, -34);
  await expect(arrows).toHaveCount(2);
  await expect(brokenArrows).toHaveCount(1);
  await page.getByRole('button', { name: 'Adjust dates' }).click();
  await page.getByRole('button', { name: 'Continue' }).click();
  await start(opening).toBe(inDays(4));
  await expect(brokenArrows).toHaveCount(0);
  await expect(dialogs(page)).toHaveCount(0);

  // Opening already depends on Build
  await drag(page, bar(build).locator('.tavrin-gantt-view__add-dependency-handle'), 3 * DAY_WIDTH, 34);
  await expect(page.getByText('These entries would wait for each other')).toBeVisible();
  await expect(arrows).toHaveCount(2);

  const [buildBox, paintBox] = [await bar(build).boundingBox(), await row('Paint').boundingBox()];
  await page.mouse.click((buildBox?.x ?? 0) + 20, (paintBox?.y ?? 0) + 17);
  await start(paint).toBe(inDays(-1));

  await page.getByRole('button', { name: 'Critical path' }).click();
  await expect(bar(build).locator('.tavrin-gantt-view__fill--critical')).toBeVisible();
  await page.getByRole('button', { name: 'Workload' }).click();
  await expect(page.locator('.tavrin-workload__cell--problematic').first()).toBeVisible();
  await expectAccessible(page);

  await arrows.first().locator('polygon').dispatchEvent('click');
  await expect(page.getByText('Remove the dependency')).toBeVisible();
  await expectAccessible(page);
  await page.getByText('Remove the dependency').click();
  await expect(arrows).toHaveCount(1);
  await page.reload();
  for (const name of ['Critical path', 'Workload'])
    await expect(page.getByRole('button', { name })).toHaveAttribute('aria-pressed', 'true');
});

test('adds, connects, nests, collapses and edits rows, at every scale', async ({ page, service }) => {
  const { plan, build, bar, row, children } = await openTimeline(page, service);

  await drag(page, row('Build').locator('.tvi-drag'), 30, 2);
  await children(plan).toEqual([build.uuid]);
  await row('Plan')
    .getByRole('button', { name: /Show or hide/ })
    .click();
  await expect(page.locator('.tavrin-gantt-view__hull')).toBeVisible();
  await expect(row('Build')).toHaveCount(0);
  await page.getByRole('button', { name: 'Expand all' }).click();
  await drag(page, row('Return').locator('.tvi-drag'), 0, -4 * 34 - 10);
  await expect(page.getByRole('row').first()).toContainText('Return');

  await page.locator('.tavrin-gantt-view__row--add-entry [contenteditable]').click();
  await page.keyboard.type('Sweep');
  await page.keyboard.press('Enter');
  await expect(page.getByRole('row').last()).toContainText('Sweep');

  await page.getByRole('button', { name: 'Unconnected' }).click();
  const card = page.locator('.tavrin-entries-panel').getByText('Loose end');
  await card.hover();
  await drag(page, card, -500, 200);
  await expect(page.getByRole('row').last()).toContainText('Loose end');
  await expect(card).toHaveCount(0);
  await page.keyboard.press('Escape');
  await expect(dialogs(page)).toHaveCount(0);

  await row('Opening').getByRole('checkbox', { name: 'Select' }).click();
  await page.keyboard.press('ArrowDown');
  await expect(row('Paint').locator(':focus')).toHaveCount(1);
  await page.keyboard.type('Paints');
  await page.keyboard.press('Enter');
  await expect(row('Paints')).toBeVisible();
  await expect(dialogs(page)).toHaveCount(0);

  const headers = page.locator('.tavrin-gantt-view__column-headers > div');
  await drag(page, headers.first().locator('.tavrin-gantt-view__resize-fixed-column-handle'), -50);
  await expect(headers.first()).toHaveCSS('width', '300px');
  await drag(page, headers.last().locator('.tavrin-gantt-view__column-menu'), -300);
  await expect(row('Plan').locator('.tavrin-gantt-view__column').first()).toHaveCSS('width', '100px');

  for (const scale of ['Days', 'Months', 'Quarters', 'Years', 'Weeks']) {
    await page.getByTitle('Scale').click();
    await dialogs(page).getByText(scale, { exact: true }).click();
    await expect(dialogs(page)).toHaveCount(0);
    await expect(bar(build)).toBeInViewport();
  }

  const scroller = page.locator('.tavrin-gantt-view__scroller');
  // one pixel of the bar is in view, which is as good as none
  await bar(plan).evaluate((element) => {
    const fixedColumns = document.querySelector('.tavrin-gantt-view__row .tavrin-time-axis__fixed')!.getBoundingClientRect();
    element.closest('.tavrin-gantt-view__scroller')!.scrollLeft += element.getBoundingClientRect().right - fixedColumns.right - 1;
  });
  await expect(row('Plan').getByRole('button', { name: 'Show Plan' })).toBeVisible();
  await scroller.evaluate((element) => element.scrollTo(0, 0));
  await expect.poll(() => scroller.evaluate((element) => element.scrollLeft)).toBeGreaterThan(1000);
  await row('Plan').getByRole('button', { name: 'Show Plan' }).click();
  await bar(plan).click();
  await expect(page).toHaveURL(new RegExp(plan.shortId));
});

test('a click on "Add an entry" reaches it although the new row of a colleague has just taken its place', async ({ page, service }) => {
  const { add } = await openTimeline(page, service, { roleId: 'listAdmin' });
  await page.evaluate(() => {
    const find = (part: string) => document.querySelector(`.tavrin-gantt-view__${part}`) as Element;
    const { x, y } = find('row--add-entry .tavrin-add-item-control').getBoundingClientRect();
    const observer = new MutationObserver(() => {
      const target = document.elementFromPoint(x + 20, y + 10);
      if (!target?.closest('[list-entry-uuid]')) return;
      observer.disconnect();
      for (const type of ['mousedown', 'click']) target.dispatchEvent(new MouseEvent(type, { bubbles: true, cancelable: true, detail: 1 }));
    });
    observer.observe(find('rows'), { childList: true, subtree: true });
  });
  await add('Late');
  await expect(page.getByRole('textbox', { name: 'Add an entry' })).toBeFocused();
});

test('a drag is cancelled and undone by keys while a cell is being edited, and the cursor stays in the last row after Enter', async ({
  page,
  service,
}) => {
  const { plan, build, bar, row, start } = await openTimeline(page, service);
  await page.getByTitle('Visible columns').click();
  await dialogs(page).getByRole('switch', { name: 'Hours' }).click();
  await page.keyboard.press('Escape');
  await expect(dialogs(page)).toHaveCount(0);
  const hours = row('Plan').locator('.tavrin-gantt-view__column').last();
  const edge = page.locator('.tavrin-gantt-view__resize-fixed-column-handle').last();

  await hours.click();
  await page.keyboard.type('12');
  // the user widens the column to see what they are typing
  await drag(page, edge, 50, 0, () => page.keyboard.press('Escape'));
  await expect(hours).toHaveCSS('width', '150px');
  await page.keyboard.type('3');
  await drag(page, bar(build), DAY_WIDTH, 0, () => page.keyboard.press('Escape'));
  await expect(hours).toHaveText(/^123/);
  await hours.click();
  await drag(page, bar(plan), DAY_WIDTH);
  await start(plan).toBe(inDays(-4));
  await page.keyboard.press('ControlOrMeta+z');
  await start(plan).toBe(inDays(-5));
  await start(build).toBe(inDays(-1));

  await hours.click();
  await page.keyboard.type('4');
  await bar(build).click();
  await expect(dialogs(page)).toHaveCount(1);
  await page.keyboard.press('Escape');
  await expect(dialogs(page)).toHaveCount(0);
  await page.keyboard.press('ArrowDown');
  await page.keyboard.type('7\n');
  // below the entry whose bar was clicked
  await expect(row('Opening').locator('.tavrin-gantt-view__column').last()).toHaveText(/^7/);

  await page.keyboard.type('8\n9\n');
  await page.keyboard.press('ArrowRight');
  await page.keyboard.type('6\n');
  await expect(row('Return').locator('.tavrin-gantt-view__column').last()).toHaveText(/^6/);
  await expect(row('Paint').locator('.tavrin-gantt-view__column').last()).toHaveText(/^8/);

  // sorted by hours, the entry in the last row moves up with Enter, and the cursor with it
  const shown = page.locator('.tavrin-gantt-view__title');
  await page.locator('.tavrin-gantt-view__column-headers').getByText('Hours').click();
  await expect(shown.last()).toHaveText(/Build/);
  await row('Build').locator('.tavrin-gantt-view__column').last().click();
  await page.keyboard.type('1\n');
  await expect(shown.first()).toHaveText(/Build/);
  await page.keyboard.press('ArrowRight');
  await page.keyboard.type('2\n');
  await expect(row('Build').locator('.tavrin-gantt-view__column').last()).toHaveText(/^2/);
});

test('beside the details, a bar rests on the last days that are shown, a text does not go on in a cell, and a number is saved', async ({
  page,
  service,
}) => {
  const { plan, build, bar, row, start } = await openTimeline(page, service);
  await row('Paint')
    .locator('.tavrin-gantt-view__column')
    .first()
    .click({ position: { x: 250, y: 15 } });
  await bar(plan).click();
  await page.getByRole('textbox', { name: 'Write a comment' }).click();
  const [timeline, { x, width }] = [await page.locator('.tavrin-gantt-view__scroller').boundingBox(), (await bar(plan).boundingBox())!];
  const days = Math.floor((timeline!.x + timeline!.width - 16 - x - width / 2) / DAY_WIDTH);
  // scrolling would begin within 100 ms
  await drag(page, bar(plan), days * DAY_WIDTH, 0, () => page.waitForTimeout(500));
  await start(plan).toBe(inDays(days - 5));
  await page.keyboard.type('Zebra');
  // the drag is still the latest change
  await page.keyboard.press('ControlOrMeta+z');
  await start(plan).toBe(inDays(-5));

  await field(page, 'Hours').locator('.tavrin-control').click();
  await page.keyboard.press('ControlOrMeta+a');
  await page.keyboard.type('12');
  await drag(page, bar(build), DAY_WIDTH);
  await start(build).toBe(inDays(0));
  await page.keyboard.press('ControlOrMeta+z');
  await start(build).toBe(inDays(-1));
  await expect(field(page, 'Hours')).toContainText('12');

  // so it is by a drag in an empty place, but not while the user makes room for the details
  await field(page, 'Hours').locator('.tavrin-control').click();
  await page.keyboard.press('ControlOrMeta+a');
  await page.keyboard.type('34');
  await drag(page, page.locator('.tavrin-draggable-edge:visible').last(), -20);
  await expect(field(page, 'Hours').getByRole('textbox')).toBeVisible();
  await drag(page, page.locator('.tavrin-gantt-view__scroller'), 20, 200);
  await expect(field(page, 'Hours').getByRole('textbox')).toHaveCount(0);
  await expect(field(page, 'Hours')).toContainText('34');
});

test('the workload includes entries below collapsed ones, and the sums no unconnected entry', async ({ page, service }) => {
  // the workload is shown by week, and an entry of some days could reach into the next one
  const { plan, build, loose, row, setChildren, setHours } = await openTimeline(page, service, { today: moment().isoWeekday(3) });
  await setHours(build, 4);
  await setHours(loose, 100);
  await setChildren(plan, [build]);
  await page.getByRole('button', { name: 'Workload' }).click();
  await page.getByTitle('Visible columns').click();
  await dialogs(page).getByRole('switch', { name: 'Hours' }).click();
  await page.keyboard.press('Escape');
  const unassigned = page.locator('.tavrin-workload__row').first();
  await expect(unassigned).toContainText('(4h)');
  await expect(page.locator('.tavrin-aggregation').last()).toHaveText(/^\s*44/);
  await row('Plan')
    .getByRole('button', { name: /Show or hide/ })
    .click();
  await expect(row('Build')).toHaveCount(0);
  await setHours(build, 5);
  await expect(unassigned).toContainText('(5h)');
});

test('a long task list loads in pages, renders few rows and shows the changes of other users', { tag: '@offline' }, async ({
  page,
  service,
}) => {
  const network = await startNetwork(service.url);
  const ada = await signUp(service);
  const filled = await makeFilledList(ada, 0);
  const list = { ...filled, titleKey: `${filled.fields.Title.uuid}_text` };
  const { uuid: childListUUID } = await ask(ada, 'GET', `lists/${list.id}`);
  const tree = await makeField(ada, list, 'Steps', 'Subentries', { childListUUID });
  await makeField(ada, list, 'After', 'Dependencies', { childListUUID });
  const entries = Array.from({ length: 620 }, (_, index) => ({
    uuid: randomUUID(),
    sortOrder: 'highest',
    [list.titleKey]: `Task ${index + 1}`,
    [`${tree.uuid}_connected`]: true,
    [`${filled.fields.Due.uuid}_date`]: inDays((index % 9) - 4),
    [`${filled.fields.Due.uuid}_duration`]: '2 days',
  }));
  await ask(ada, 'POST', `lists/${list.id}/entries-bulk`, entries);
  const view = await ask(ada, 'POST', `users/me/lists/${list.id}/views`, { uuid: randomUUID(), type: listViewModi.GANTT });
  await openAs(page, ada, `${network.url}${list.path}?v=${view.shortId}`);
  const rows = page.getByRole('row');

  await rows.first().locator('tavrin-ui-task-checkbox').click();
  await expect(page.locator('.tavrin-gantt-view__fill')).toHaveCount(1);
  await page.locator('.tavrin-gantt-view__scroller').evaluate((element) => element.scrollTo({ top: element.scrollHeight }));
  await expect(rows.last()).toContainText('Task 620');
  await expect(rows.last()).toBeInViewport();
  expect(await rows.count()).toBeLessThan(70);

  await ask(ada, 'PUT', `lists/${list.id}/entries/${entries[619].uuid}`, { [list.titleKey]: 'Renamed elsewhere' });
  await expect(page.locator('.tavrin-gantt-view__badge-container').last()).toContainText('Renamed elsewhere');

  // the page only keeps complete records of entries near the visible part
  const hasAllTitles = (key: string) => {
    const injector = (window as unknown as { angular: angular.IAngularStatic }).angular.element(document.documentElement).injector();
    const entries = injector.get<{ getVisibleEntries(): object[] }>('CollectionService').getVisibleEntries();
    return entries.length === 620 && entries.every((entry) => key in entry);
  };
  await expect.poll(() => page.evaluate(hasAllTitles, list.titleKey), { timeout: 30_000 }).toBe(false);
  // without an offline copy, the others are missing until the connection returns
  await page.evaluate((listId) => (window as unknown as { tavrin: TavrinStore }).tavrin.deactivateListSyncForList({ listId }), list.id);
  await goOffline(page, network);
  await page.locator('.tavrin-gantt-view__scroller').evaluate((element) => element.scrollTo({ top: element.scrollHeight / 2 }));
  const failure = page.getByText('The entries could not be loaded.');
  await expect(failure).toBeVisible();
  await expect(rows.nth(20)).not.toContainText('Task');
  network.mend();
  await expect(rows.nth(20)).toContainText('Task');
  await expect(failure).toHaveCount(0);

  // press keys before the record has loaded
  await page.evaluate(
    ([listId, fieldUuid, uuid]) => {
      const injector = (window as unknown as { angular: angular.IAngularStatic }).angular.element(document.documentElement).injector();
      const selection = injector.get<Record<string, (parameters: object) => void>>('CollectionServiceSelectedEntries');
      selection.replaceElementSelection({ listId, listElementUuids: [fieldUuid] });
      selection.replaceSelection({ listId, selectedUuids: [uuid] });
    },
    [list.id, filled.fields.Title.uuid, entries[619].uuid] as const,
  );
  await page.keyboard.press('ControlOrMeta+ArrowUp');
  await page.keyboard.type('Task 1!?');
  await page.keyboard.press('Enter');
  await expect(rows.first()).toContainText('Task 1!?');
  // the new order includes entries that are not loaded
  await page.locator('.tavrin-gantt-view__column-menu').first().click();
  await expect(rows.first()).toContainText('Renamed elsewhere');
  await expect(rows.nth(1)).toContainText('Task 1!?');
  network.close();
});

// the clocks change in the night after each of these days
for (const [timezoneId, saturday] of [
  ['America/New_York', '2026-03-07'],
  ['Europe/Berlin', '2026-10-24'],
]) {
  test.describe(timezoneId, () => {
    test.use({ timezoneId });

    test('dragging across a clock change keeps whole days and times of day', async ({ page, service }) => {
      const today = moment.tz(`${saturday} 12:00`, timezoneId);
      const at = (days: number, time: string) => moment.tz(`${inDays(days, today)} ${time}`, timezoneId).toISOString();
      await page.clock.setSystemTime(today.toDate());
      const { plan, build, opening, paint, bar, start, duration, needs, setDate } = await openTimeline(page, service, { today });

      await drag(page, bar(plan), 5 * DAY_WIDTH);
      await start(plan).toBe(inDays(0, today));
      await duration(plan).toMatch(/^3 day/);
      await drag(page, bar(build).locator('.tavrin-gantt-view__badge-handle--left'), 3 * DAY_WIDTH + 10);
      await start(build).toBe(inDays(2, today));
      await duration(build).toBeFalsy();

      await setDate(plan, { date: at(0, '23:30'), duration: '20 minute', hasTime: true });
      await expect(bar(plan)).toHaveCSS('width', `${DAY_WIDTH - 4}px`);
      await drag(page, bar(plan), 2 * DAY_WIDTH);
      await start(plan).toBe(at(2, '23:30'));
      await duration(plan).toMatch(/^20 minute/);

      // dropping a dependency on an undated entry also sets its date
      await drag(page, bar(opening).locator('.tavrin-gantt-view__add-dependency-handle'), -DAY_WIDTH, 34);
      await needs(opening).toEqual([paint.uuid]);
      await start(paint).toBe(inDays(-1, today));
    });
  });
}

test('the current day keeps its place on a page that stays open overnight', async ({ page, service }) => {
  const today = moment().hour(12);
  await page.clock.install({ time: today.toDate() });
  const { plan, bar } = await openTimeline(page, service, { today });
  const getLeft = async () => Math.round((await bar(plan).boundingBox())?.x ?? 0);
  const left = await getLeft();
  await page.clock.fastForward('24:00:00');
  await expect.poll(getLeft).toBe(left - DAY_WIDTH);
});

test('the background scrolls by dragging, and settings, columns, filter and dialogs work in the dark theme', async ({ page, service }) => {
  await page.emulateMedia({ colorScheme: 'dark' });
  const { plan, bar, row, start } = await openTimeline(page, service);
  const getLeft = async () => Math.round((await bar(plan).boundingBox())?.x ?? 0);
  const [left, rowBox] = [await getLeft(), await row('Return').boundingBox()];
  for (const round of [1, 2]) {
    await page.mouse.move(1200, (rowBox?.y ?? 0) + 17);
    await page.mouse.down();
    await page.mouse.move(1260, (rowBox?.y ?? 0) + 17, { steps: 3 });
    await page.mouse.up();
    await expect.poll(getLeft).toBe(left + 60 * round);
  }
  await start(plan).toBe(inDays(-5));
  await page.getByRole('button', { name: 'Workload' }).click();
  await page.getByRole('button', { name: 'Critical path' }).click();

  for (const name of ['Scale', 'Unconnected', 'Adjust dates', 'Visible columns']) {
    await page.locator('.tavrin-gantt-view').getByTitle(name, { exact: true }).click();
    await expect(dialogs(page)).toHaveCount(1);
    await expectAccessible(page);
    await page.keyboard.press('Escape');
    await expect(dialogs(page)).toHaveCount(0);
  }
  await page.locator('.tavrin-gantt-view__column-options').first().dispatchEvent('click');
  await expect(dialogs(page)).toHaveCount(1);
  await expectAccessible(page);
  await page.keyboard.press('Escape');
  await expect(dialogs(page)).toHaveCount(0);

  await page.getByRole('button', { name: 'Unconnected' }).click();
  await expect(dialogs(page).getByText('Loose end')).toBeVisible();
  await dialogs(page).getByRole('searchbox').fill('nothing like it');
  await expect(dialogs(page).getByText('Loose end')).toHaveCount(0);
  await dialogs(page).getByRole('searchbox').fill('loose');
  await expect(dialogs(page).getByText('Loose end')).toBeVisible();
  // dialogs ignore clicks outside in their first half second
  await expect(async () => {
    await page.getByRole('button', { name: 'Today' }).click();
    await expect(dialogs(page)).toHaveCount(0, { timeout: 2000 });
  }).toPass();

  await page.getByTitle('View options').click();
  await page.getByText('Second date').click();
  await dialogs(page).getByText('Planned').waitFor();
  await expectAccessible(page);
  await dialogs(page).getByText('Planned').click();
  await expect(page.locator('.tavrin-gantt-view__secondary-time-span')).toHaveCount(1);
  await expectAccessible(page);
  await page.keyboard.press('Escape');

  await page.locator('tavrin-list-filter-toggle').getByRole('button').first().click();
  await page.locator('tavrin-filter-terms input').first().fill('Build');
  await expect(page.getByRole('row')).toHaveCount(1);
  await expect(page.locator('.tavrin-gantt-view__stored-arrows > g')).toHaveCount(0);
  await page.keyboard.press('Escape');
  const line = page.getByRole('textbox', { name: 'Add an entry' });
  await line.fill('Sweep');
  await line.press('Enter');
  await expect(page.locator('.tavrin-ui-toast')).toContainText('“Sweep” was added, but the filter hides it.');
});

test('moves and links bars offline, sends the changes later, and refuses a cycle', { tag: '@offline' }, async ({ page, service }) => {
  const network = await startNetwork(service.url);
  const { list, plan, build, opening, bar, start, needs } = await openTimeline(page, service, { url: network.url });
  const arrows = page.locator('.tavrin-gantt-view__stored-arrows > g');
  const isAvailableOffline = async (listId: number) =>
    (window as unknown as { tavrin: TavrinStore }).tavrin.isListAvailableOffline({ listId });
  await expect.poll(() => page.evaluate(isAvailableOffline, list.id)).toBe(true);
  network.cut();
  await drag(page, bar(plan), -DAY_WIDTH);
  await drag(page, bar(opening).locator('.tavrin-gantt-view__add-dependency-handle'), 0, -34);
  await expect(arrows).toHaveCount(2);
  await drag(page, bar(build), DAY_WIDTH);
  await expect(page.locator('.tavrin-gantt-view__badge-container--dragged')).toHaveCount(0);
  network.mend();
  await start(plan).toBe(inDays(-6));
  await start(build).toBe(inDays(0));
  await needs(opening).toEqual([build.uuid]);

  await drag(page, bar(plan).locator('.tavrin-gantt-view__add-dependency-handle'), 0, 34);
  await expect(page.locator('.tavrin-ui-toast')).toContainText(/depend/i);
  await needs(plan).toEqual([]);
  network.close();
});

test('refuses a cycle through an unconnected entry, and undoes "Adjust dates" in a list without an offline copy', async ({
  page,
  service,
}) => {
  const { list, plan, build, opening, loose, bar, start, needs, setNeeds } = await openTimeline(page, service);
  await setNeeds(loose, opening);
  await setNeeds(build, loose);
  // the page has received the change once the old arrow is gone
  await expect(page.locator('.tavrin-gantt-view__stored-arrows > g')).toHaveCount(0);
  await drag(page, bar(opening).locator('.tavrin-gantt-view__add-dependency-handle'), -DAY_WIDTH, -34);
  await expect(page.locator('.tavrin-ui-toast')).toContainText('wait for each other');
  await needs(opening).toEqual([]);

  const isAvailableOffline = async (listId: number) =>
    (window as unknown as { tavrin: TavrinStore }).tavrin.isListAvailableOffline({ listId });
  await expect.poll(() => page.evaluate(isAvailableOffline, list.id)).toBe(true);
  await page.locator('.tvi-more2').first().click();
  await page.getByText('Available offline').click();
  await expect.poll(() => page.evaluate(isAvailableOffline, list.id)).toBe(false);
  await page.keyboard.press('Escape');
  await setNeeds(plan, opening);
  await page.getByRole('button', { name: 'Adjust dates' }).click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'Continue' }).click();
  await start(plan).toBe(inDays(2));
  await page.keyboard.press('Control+z');
  await start(plan).toBe(inDays(-5));
});

test('a read-only member can look and zoom, but cannot change anything', async ({ page, service }) => {
  const { plan, opening, bar, row } = await openTimeline(page, service, { roleId: 'readOnlyListUser' });
  // a bar of one day is too narrow for a whole picture
  await expect(bar(plan).locator('.tavrin-gantt-view__people')).toHaveCSS('width', '20px');
  await expect(bar(opening).locator('.tavrin-gantt-view__people')).toHaveCSS('width', '0px');
  const box = await bar(plan).boundingBox();
  await drag(page, bar(plan), 2 * DAY_WIDTH, 0, async () => expect(await bar(plan).boundingBox()).toEqual(box));
  await row('Plan').locator('.tavrin-gantt-view__column').last().click();
  await page.keyboard.press('F2');
  await page.getByRole('button', { name: 'Zoom in' }).click();
  await expect(page.getByRole('button', { name: 'Adjust dates' })).toHaveCount(0);
  await expectAccessible(page);
  await expect(dialogs(page)).toHaveCount(0);
});

test.describe('on a phone', () => {
  test.use(phone);

  test('an unconnected entry is dragged onto the timeline, which its panel covers', async ({ page, service }) => {
    const { loose, bar } = await openTimeline(page, service);
    const session = await page.context().newCDPSession(page);
    const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...touchPoints: { x: number; y: number }[]) =>
      session.send('Input.dispatchTouchEvent', { type, touchPoints });
    await page.getByRole('button', { name: 'Unconnected' }).tap();
    const card = dialogs(page).getByText('Loose end');
    await card.tap({ trial: true });
    const from = await pointOf(card);
    await touch('touchStart', from);
    await expect(page.locator('body')).toHaveClass(/tavrin-ui-dragging/);
    for (const y of [from.y - 30, 90, 400]) await touch('touchMove', { x: 195, y });
    await expect(page.locator('.tavrin-gantt-view-unconnected-entries--drop-target')).toHaveCount(1);
    await touch('touchEnd');
    await expect(dialogs(page)).toHaveCount(0);
    await expect(bar(loose)).toBeVisible();
  });
});

for (const [name, device] of Object.entries({ phone, tablet })) {
  test.describe(`on a ${name}`, () => {
    test.use(device);

    test('a swipe scrolls, and a long press moves a bar', async ({ page, service }) => {
      const { build, bar, start } = await openTimeline(page, service);
      const session = await page.context().newCDPSession(page);
      const scroller = page.locator('.tavrin-gantt-view__scroller');
      const scrollLeft = () => scroller.evaluate((element) => element.scrollLeft);
      async function swipe(distance: number, isHeld = false) {
        const from = await pointOf(bar(build), { x: 80 });
        await session.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [from] });
        if (isHeld) await expect(page.locator('.tavrin-gantt-view__badge-container--dragged')).toBeVisible();
        for (const x of [from.x + distance / 2, from.x + distance])
          await session.send('Input.dispatchTouchEvent', { type: 'touchMove', touchPoints: [{ ...from, x }] });
        await session.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
      }
      const before = await scrollLeft();
      const place = await pointOf(bar(build));
      // The timeline continues to scroll after a swipe, depending on its speed, and the bar moves with it.
      const rest = await scroller.evaluateHandle((element) => ({
        promise: new Promise((resolve) => element.addEventListener('scrollend', resolve, { once: true })),
      }));
      await swipe(-DAY_WIDTH);
      await rest.evaluate(({ promise }) => promise.then(() => {}));
      expect(await scrollLeft()).toBeGreaterThan(before);
      await scroller.evaluate((element, left) => element.scrollTo({ left, behavior: 'instant' }), before);
      await expect.poll(() => pointOf(bar(build))).toEqual(place);
      // the press is also recognized if the last tap was far away from the bar
      await page.touchscreen.tap(200, 700);
      await swipe(DAY_WIDTH, true);
      // the first swipe has not changed the date
      await start(build).toBe(inDays(0));
      await expectAccessible(page);
    });
  });
}
