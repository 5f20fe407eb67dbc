/*
 * Drives the bar chart, pie chart, board, resource plan and dashboard of the project edition in a
 * real browser and compares what they show with known totals. Two users, Ada and Grace, share a
 * small set of tasks worth 37.5h, and nearly every expected number follows from that set. Data is
 * usually created by direct requests first, then the page is opened and operated by clicks.
 * Requests by the other user in the middle of a test show whether an open page follows live. Steps
 * within a test build on each other, so adding or reordering one changes the numbers after it.
 */
import { readFile } from 'node:fs/promises';
import type { Locator, Page } from '@playwright/test';
import { CODES } from '../../src/shared/records';
import type { TavrinStore } from '../../src/shell/contracts';
import { expectAccessible } from '../fixtures/accessibility';
import { meet } from '../fixtures/api';
import { front, topDialog } from '../fixtures/dialogs';
import { openEdition, urlOf } from '../fixtures/editions';
import { expect, test } from '../fixtures/journey';
import { goOffline, startNetwork } from '../fixtures/network';
import { dayOf, makeProject, makeProjects } from '../fixtures/projects';
import { lostText } from '../fixtures/screens';
import { ask, signUp, type TestService } from '../fixtures/service';

/**
 * Playwright ignores exact when the name is a regular expression, so patterns need their own
 * anchors. A string has to match the whole accessible name, including its case.
 */
const button = (within: Page | Locator, name: string | RegExp) => within.getByRole('button', { name, exact: true });
const panel = (page: Page) => page.locator('.tavrin-side-panel');
/**
 * Limited to the side panel because the board uses the same heading class for its own cards.
 */
const cards = (page: Page) => panel(page).locator('.tavrin-badge-heading');
/**
 * The text filter matches any part of a row and ignores case, so several rows can qualify; the
 * last one is taken.
 */
const row = (page: Page, text: string) => front(page).locator('.tavrin-ui-list__row').filter({ hasText: text }).last();

async function choose(page: Page, toggle: Locator, option: string) {
  await toggle.click();
  await topDialog(page).getByText(option, { exact: true }).click();
  // Waits until the dropdown has left the page. Otherwise a second choice made right away could
  // look for its option in the list that is still closing.
  await expect(page.locator('.tavrin-ui-dialog-window--dropdown')).toHaveCount(0);
}

async function download(page: Page, trigger: Locator) {
  // The wait for the download starts before the click, as the event could otherwise fire before
  // anyone listens.
  const [file] = await Promise.all([page.waitForEvent('download'), trigger.click()]);
  // The path becomes available once the download has finished. The split leaves a byte order mark
  // in the first line, and a line break at the end of the file would add an empty last line.
  return { name: file.suggestedFilename(), lines: (await readFile(await file.path(), 'utf8')).split('\r\n') };
}

/**
 * Moves the handle by x and y pixels, measured from its centre. The box is read after hovering,
 * because hovering may scroll the handle into view and so change its position. The eight steps
 * send intermediate mouse moves, as a real drag does, instead of one jump.
 */
async function drag(page: Page, handle: Locator, x: number, y: number) {
  await handle.hover();
  const box = (await handle.boundingBox())!;
  await page.mouse.down();
  await page.mouse.move(box.x + box.width / 2 + x, box.y + box.height / 2 + y, { steps: 8 });
  await page.mouse.up();
}

/**
 * Creates the users and their tasks, then opens the given path as Ada. It needs just the url of
 * the service, so a simulated network can take the place of the real one; the requests of both
 * users then go through that network too.
 */
async function start(page: Page, service: { url: string }, path: string, options?: Parameters<typeof makeProjects>[2]) {
  const [ada, grace] = [await signUp(service, 'Ada'), await signUp(service, 'Grace')];
  const projects = await makeProjects(ada, grace, options);
  // Ada may only add entries to this list. It must not be counted, and must not cause errors.
  const letterbox = await makeProject(grace, 'Letterbox');
  // The 100 hours make a leak obvious: a chart that counted this task would show 137.5h instead of
  // 37.5h.
  await letterbox.addTask('Secret', { hours: 100 });
  await ask(grace, 'POST', `lists/${letterbox.id}/accesses`, {
    uuid: crypto.randomUUID(),
    userUUID: await meet(grace, ada),
    roleId: 'writeOnlyListUser',
  });
  const url = await openEdition(page, service, ada, 'corvano', path);
  return { ada, grace, url, ...projects };
}

// The browser gets the time zone of the test process. Days computed here and days shown on the
// page would otherwise differ around midnight.
test.use({ viewport: { width: 1440, height: 1000 }, timezoneId: Intl.DateTimeFormat().resolvedOptions().timeZone });

test('installs the project edition in the switcher and opens its screens by clicks', async ({ page, service }) => {
  const user = await signUp(service);
  await openEdition(page, service, user, 'fendra');
  await button(page, 'Apps').click();
  // Starts listening before the click that opens the new tab. The promise is awaited after the
  // click, since awaiting it here would block forever.
  const opened = page.context().waitForEvent('page');
  await page.getByText('Corvano').first().click();
  const corvano = await opened;
  await button(corvano, 'Start').click();
  await expect(corvano).toHaveURL(`${urlOf(service, 'corvano')}/`);

  // This user has no tasks, so the two charts are recognised by their placeholders and not by bars
  // or segments.
  const screens = {
    Dashboard: '.tavrin-widget',
    Board: '.tavrin-generic-kanban',
    'Bar chart': '.tavrin-grouped-chart .tavrin-ui-content-placeholder',
    'Pie chart': '.tavrin-sunburst .tavrin-ui-content-placeholder',
    'Resource planning': '.tavrin-resource-planning__rows .tavrin-workload__row',
  };
  for (const [name, selector] of Object.entries(screens)) {
    await corvano.locator('.tavrin-navigation-sidebar').getByRole('link', { name, exact: true }).click();
    await expect(corvano.locator(selector).first()).toBeVisible();
  }
});

test('the bar chart and its CSV file have the correct totals, also offline and after a change by another user', {
  tag: '@offline',
}, async ({ page, service }) => {
  const network = await startNetwork(service.url);
  const { grace, harbour } = await start(page, network, '/bar-chart');
  const rows = page.locator('.tavrin-grouped-chart-group');
  await expect(page.locator('.tavrin-grouped-chart__total h2')).toHaveText('All tasks 37.5h (5 tasks)');
  // A shared task counts in full for each of its people. The rows add up to 53.5h and 6 tasks,
  // against a total of 37.5h and 5 tasks, because the 16h of "Lay the stones" appear under both
  // Ada and Grace.
  await expect(rows).toHaveText([/Ada.*31h \(3 tasks\)/s, /Grace.*20h \(2 tasks\)/s, /Not assigned\s*2.5h \(1 task\)/]);

  // Workload divides a task among its people. The 16h become 8h each, so Ada drops from 31h to 23h
  // and Grace from 20h to 12h, and the rows now add up to 37.5h.
  await choose(page, button(page, /^Size/), 'Workload');
  await expect(rows).toHaveText([/23h \(3 tasks\)/, /12h \(2 tasks\)/, /2.5h/]);
  await button(page, /^Expand or collapse Grace/).click();
  // Expanding Grace inserts her stages below her row, and their 8h and 4h make up her 12h.
  await expect(rows).toHaveText([/Ada/, /Grace/, /To do\s*8h/, /Done\s*4h/, /Not assigned/]);

  await page
    .locator('.tavrin-grouped-chart__row')
    .first()
    .getByRole('button', { name: /^To do/ })
    .click();
  await expect(cards(page)).toHaveText(['Lay the stones', 'Build shelves']);
  await expectAccessible(page);
  // Taking the stage out of the selection leaves the person selected, so the panel grows from
  // Ada's two open tasks to all three of hers.
  await button(page, 'Remove To do from the selection').click();
  await expect(cards(page)).toHaveCount(3);
  await button(page, 'Not assigned').press('Enter');
  await expect(cards(page)).toHaveText(['Write the catalogue']);

  await choose(page, button(page, /^level 3/i), 'People');
  await choose(page, button(page, /^level 2/i), 'Tags');
  const file = await download(page, button(page, 'Export'));
  expect(file.name).toBe('Export.csv');
  // The replacement cuts whatever follows the first names up to the next comma. In the expected
  // rows, Ada's 23h are 14 + 9 + 0 across the stages, and also 15 + 8 across the tags. The row for
  // everybody has 5 entries although the people add up to 6, since the shared task counts once
  // there. The apostrophe before the tag that starts with an equals sign keeps a spreadsheet from
  // reading it as a formula.
  expect(file.lines.map((line) => line.replace(/^(Ada|Grace)[^,]*/, '$1'))).toEqual([
    '\uFEFFPeople,Tags,entries,Workload,To do entries,In progress entries,Done entries,To do Workload,In progress Workload,Done Workload',
    'Everybody,,5,37.5,3,1,1,24.5,9,4',
    'Ada,,3,23,2,1,0,14,9,0',
    ',No Tags,2,15,1,1,0,6,9,0',
    ',Stone,1,8,1,0,0,8,0,0',
    'Grace,,2,12,1,0,1,8,0,4',
    ',Stone,1,8,1,0,0,8,0,0',
    `,"'=Paper <b>",1,4,0,0,1,0,0,4`,
    'Not assigned,,1,2.5,1,0,0,2.5,0,0',
    ',No Tags,1,2.5,1,0,0,2.5,0,0',
  ]);

  await ask(grace, 'POST', `lists/${harbour.id}/entries`, { uuid: crypto.randomUUID(), sortOrder: 'highest', [harbour.titleKey]: 'Sweep' });
  await expect(page.locator('.tavrin-grouped-chart__total h2')).toContainText('(6 tasks)');
  await harbour.addTask('Sort', { tags: ['Stone', '=Paper <b>'] });
  await button(page, /^Expand or collapse Not assigned/).click();
  // One button belongs to Grace, who is still expanded, and the other to the tasks without an
  // assignee.
  await expect(button(page, 'Stone')).toHaveCount(2);
  await button(page, 'Stone').last().click();
  await expect(cards(page)).toHaveText(['Sort']);
  // Carries the same two tags as "Sort" in the opposite order. The total has to reach 8 (5 + Sweep
  // + Sort + Sweep up) before the panel is checked, so that the unchanged list isn't just a late
  // update.
  await harbour.addTask('Sweep up', { tags: ['=Paper <b>', 'Stone'] });
  await expect(page.locator('.tavrin-grouped-chart__total h2')).toContainText('(8 tasks)');
  await expect(cards(page)).toHaveText(['Sort']);
  // The chosen levels survive a reload, while the selection and its panel don't.
  await page.reload();
  await expect(button(page, /^level 2/i)).toContainText('Tags');
  await expect(panel(page)).toHaveCount(0);

  await goOffline(page, network);
  // Reloading while offline proves that the page and its data come from the browser's own storage,
  // including the tasks that were added live.
  await page.reload();
  await expect(page.locator('.tavrin-grouped-chart__total h2')).toContainText('(8 tasks)');
  await button(page, 'Filter').click();
  await topDialog(page).locator('input').first().fill('stones');
  // The shared task shows its full 16h in the total, as the total counts it once and not per
  // person.
  await expect(page.locator('.tavrin-grouped-chart__total h2')).toHaveText('All tasks 16h (1 task)');

  await page.keyboard.press('Escape');
  // The filter has to be gone before the link in the sidebar is clicked, as an open dropdown could
  // catch that click.
  await expect(page.locator('.tavrin-ui-dialog-window--dropdown')).toHaveCount(0);
  await page.locator('.tavrin-navigation-sidebar').getByRole('link', { name: 'Pie chart', exact: true }).click();
  await expect(page.getByText('Not available offline')).toBeVisible();
  network.close();
});

test('charts and boards follow a list that is not available offline', async ({ page, service }) => {
  const { grace, harbour, url } = await start(page, service, '/bar-chart');
  const total = page.locator('.tavrin-grouped-chart__total h2');
  await expect(total).toContainText('(5 tasks)');
  // Runs inside the browser, so it can use its argument and the window, but no variables of this
  // test.
  const stopKeeping = async (listId: number) => {
    const { tavrin } = window as unknown as { tavrin: TavrinStore };
    await tavrin.deactivateListSynchronization({ listId });
    return tavrin.isListAvailableOffline({ listId });
  };
  // Each attempt repeats the deactivation as well as the check, until the list is reported as not
  // available offline.
  await expect.poll(() => page.evaluate(stopKeeping, harbour.id)).toBe(false);
  const add = (title: string) =>
    ask(grace, 'POST', `lists/${harbour.id}/entries`, { uuid: crypto.randomUUID(), sortOrder: 'highest', [harbour.titleKey]: title });
  await add('Sweep');
  await expect(total).toContainText('(6 tasks)');

  // Loads the page anew, so the board has to get the list's tasks without an offline copy: the
  // original 5 and "Sweep".
  await page.goto(`${url}/board`);
  const cardsOfBoard = page.locator('.tavrin-generic-kanban .tavrin-badge-heading');
  await expect(cardsOfBoard).toHaveCount(6);
  const { id } = await add('Tidy up');
  await expect(cardsOfBoard.filter({ hasText: 'Tidy up' })).toBeVisible();
  await ask(grace, 'DELETE', `lists/${harbour.id}/entries/${id}`);
  // The new card was visible before the deletion, so this checks a step back from 7 to 6 and not a
  // count that never changed.
  await expect(cardsOfBoard).toHaveCount(6);
});

test('the pie chart drills down through its levels and its segments', async ({ page, service }) => {
  const { ada, harbour, library } = await start(page, service, '/pie-chart');
  const center = page.locator('.tavrin-sunburst-chart text');
  const levels = page.locator('.tavrin-sunburst-levels__level');
  await expect(center).toHaveText(['5 tasks', '37.5h']);
  await button(levels.nth(0), /^Grace/).click();
  // The centre shows the full hours of the selected tasks, 16h + 4h, and not Grace's share of 12h.
  await expect(center).toHaveText(['2 tasks', '20h']);
  await button(levels.nth(1), /^Stone/).click();
  await button(page, 'Show tasks').click();
  await expect(cards(page)).toHaveText(['Lay the stones']);
  await expectAccessible(page);

  // Ada's segment is the first half of the inner ring.
  const svg = page.locator('.tavrin-sunburst-chart svg');
  const { width, height } = (await svg.boundingBox())!;
  // The point lies straight to the right of the centre, a quarter turn from the top. In an svg of
  // 400 by 300 it is at x = 200 + 90 and y = 150. Measuring with the smaller side keeps it on the
  // ring if the svg is wider than high.
  await svg.click({ position: { x: width / 2 + Math.min(width, height) * 0.3, y: height / 2 } });
  await expect(center).toHaveText(['3 tasks', '31h']);
  await expect(cards(page)).toHaveCount(3);

  await button(page, 'Remove level 2').click();
  await choose(page, button(page, 'Add a level'), 'List');
  // The added level is third, below People and Stage. The distance is the gap between the third
  // and the first level plus 15 pixels, so the grip is dropped slightly above its counterpart in
  // the first level.
  await drag(
    page,
    levels.nth(2).locator('.tavrin-sunburst-levels__grip'),
    0,
    (await levels.nth(0).boundingBox())!.y - (await levels.nth(2).boundingBox())!.y - 15,
  );
  await expect(levels.locator('tavrin-chart-option')).toHaveText([/List/, /People/, /Stage/]);
  // nobody reloads the page as quickly after a drop
  await expect.poll(async () => (await ask(ada, 'GET', 'users/me/views'))[0].settings.groupByElementKeys[0]).toBe('listId');
  await page.reload();
  const lists = levels.nth(0).locator('.tavrin-sunburst-levels__group');
  await expect(lists).toHaveText([/Harbour wall\s*3/, /Library\s*2/]);

  // the library has no tags, so a filter on one also leaves out its live changes
  await button(page, 'Filter').click();
  for (const text of ['Add a condition', 'Tags', 'Stone']) await topDialog(page).getByText(text, { exact: true }).click();
  // An array of texts also fixes the number of elements, so this fails if the library is still
  // listed with its 2 tasks.
  await expect(lists).toHaveText([/Harbour wall\s*1/]);
  // Added before the matching task, so that a wrongly accepted change has time to show up as a
  // second list in the check below.
  await library.addTask('Dust the shelves');
  await harbour.addTask('Polish the stones', { tags: ['Stone'] });
  await expect(lists).toHaveText([/Harbour wall\s*2/]);
});

test('the resource plan distributes hours over days and people, accepts new work, and exports it', async ({ page, service }) => {
  const { ada, grace, library } = await start(page, service, '/resource-planning');
  const people = page.locator('.tavrin-resource-planning__rows .tavrin-time-axis__fixed');
  const cell = (userId: number, day: string) => page.locator(`[select-user-on-click="${userId}"][select-date-on-click="${day}"]`);
  // Ada's 17h are 9h for "Survey the bed" and her 8h share of "Lay the stones". The separate 6h
  // are "Build shelves", which later doesn't appear in the exported periods either.
  await expect(people).toHaveText([/Not assigned2.5h$/, /Ada.*17h6h$/s, /Grace.*12h$/s]);

  await button(page, /^Show later work: Ada/).click();
  // A person's 8h share of "Lay the stones" is spread over two days, which gives 4h a day.
  await expect(cell(ada.id, dayOf(0))).toHaveText('1 task (4h)');
  await expect(cell(grace.id, dayOf(1))).toHaveText('1 task (4h)');
  await cell(grace.id, dayOf(1)).click();
  await expect(cards(page)).toHaveText(['Lay the stones']);
  await panel(page).locator('.tavrin-ui-dynamic-input').fill('Mix the mortar');
  await page.keyboard.press('Enter');
  // The typed task takes over the person and the day of the selected cell and counts as 1h, so 4h
  // become 5h.
  await expect(cell(grace.id, dayOf(1))).toHaveText('2 tasks (5h)');
  await expectAccessible(page);

  await button(page, /^Show earlier work: Ada/).click();
  await expect(cell(ada.id, dayOf(-26))).toHaveText('1 task (9h (+1h))');

  // At the end of the canvas, the time range moves on while the same days stay visible.
  const scroller = page.locator('.tavrin-resource-planning__scroller');
  // The browser limits scrollLeft to the largest possible value, so reading it back gives the real
  // end position and not the scroll width.
  const end = await scroller.evaluate((element) => {
    element.scrollLeft = element.scrollWidth;
    return element.scrollLeft;
  });
  await expect.poll(() => scroller.evaluate(({ scrollLeft }) => scrollLeft)).toBeLessThan(end - 1000);
  await choose(page, button(page, 'Days'), 'Weeks');
  await button(page, /^Show earlier work: Ada/).click();
  await ask(ada, 'PUT', 'users/me/settings', { startOfTheWeek: 'sunday' });
  // A week's cell carries the date of its first day. The task is on day -26, and day -29 is the
  // Sunday before it, whereas a week that starts on Monday would begin on day -28.
  await expect(cell(ada.id, dayOf(-29))).toContainText('1 task');

  await button(page, 'Export').click();
  await row(page, 'Create the table').click();
  const file = await download(page, row(page, 'Download'));
  expect(file.name).toMatch(/^\d{4}-\d\d-\d\d--\d{4}-\d\d-\d\d\.csv$/);
  // Accepts a comma or a semicolon as the separator. The header is one column for the names and 25
  // for the periods.
  const [header, ...lines] = file.lines.map((line) => line.split(/[,;]/));
  expect([header[0], header.length]).toEqual(['Members', 26]);
  // Leaves out the names and the empty periods. The rows are the unassigned work, Ada and Grace;
  // Grace's 9h are her 8h share plus the 1h task added above.
  expect(lines.map((cells) => cells.slice(1).filter(Boolean))).toEqual([['2.5h'], ['9h', '8h'], ['4h', '9h']]);
  await expectAccessible(page);
  await row(page, 'Period').click();
  await expect(page.getByRole('dialog', { name: 'Date' })).toBeVisible();
  await button(page.getByRole('dialog', { name: 'Date' }), 'Done').click();
  await expect(page.getByRole('dialog', { name: 'Date' })).toHaveCount(0);
  await button(page.getByRole('dialog', { name: 'Export as CSV' }), 'Close').click();

  await button(page, '2 of 2 people').click();
  await row(page, 'Users').click();
  await row(page, 'Grace').click();
  await button(page, 'Back').click();
  await expect(row(page, 'Users')).toContainText('Grace');
  await expectAccessible(page);
  await button(page, 'Done').click();
  // There were three rows, including the one for unassigned work. Choosing Grace in the list took
  // her row away, so Ada's is the last one from here on.
  await expect(people).toHaveCount(2);
  await page.reload();
  await expect(people).toHaveCount(2);
  await expect(button(page, 'Weeks')).toBeVisible();

  // live changes pass the filter too
  await button(page, 'Filter').click();
  await topDialog(page).locator('input').first().fill('stones');
  await expect(people.last()).toHaveText(/Ada.*8h$/s);
  // Doesn't match the filter, unlike the next task. If it were let through, Ada would end at 12h
  // instead of 8h + 1h.
  await library.addTask('Dust the shelves', { people: [ada], hours: 3, days: [1] });
  await library.addTask('Polish the stones', { people: [ada], hours: 1, days: [1] });
  await expect(people.last()).toHaveText(/Ada.*9h$/s);
});

/**
 * Creates a dashboard named "Progress" in the workspace that holds the tasks. The returned
 * function finds a widget by its title, so a renamed widget has to be looked up by its new title.
 */
async function openDashboard(page: Page, service: TestService) {
  const data = await start(page, service, '/', { isOneWorkspace: true });
  await page.goto(`${data.url}/w/${(await ask(data.ada, 'GET', `workspaces/${data.harbour.workspaceId}`)).shortId}`);
  await page.locator('tavrin-empty-dashboard').getByRole('button').click();
  await page.getByLabel('Name', { exact: true }).fill('Progress');
  await page.keyboard.press('Enter');
  return { ...data, widget: (name: string) => page.getByRole('region', { name, exact: true }) };
}

test('a printed dashboard is complete, light, and has no navigation', async ({ page, service }) => {
  // The window is lower than the dashboard, so a printout limited to the visible part would be cut
  // off.
  await page.setViewportSize({ width: 1440, height: 500 });
  await page.emulateMedia({ colorScheme: 'dark' });
  const { widget } = await openDashboard(page, service);
  await expect(widget('Month overview')).toBeVisible();
  await page.emulateMedia({ media: 'print' });
  await expect(page.getByRole('navigation', { name: 'Main navigation' })).toBeHidden();
  await expect(page.locator('body')).toHaveCSS('color-scheme', /normal|light/);
  const last = (await widget('Month overview').boundingBox())!;
  // The scroll height is a whole number while the box may have fractions, so a lower edge at 900.6
  // is compared as 900.
  expect(await page.evaluate(() => document.documentElement.scrollHeight)).toBeGreaterThanOrEqual(Math.floor(last.y + last.height));
});

test("a workspace's dashboard shows figures with their entries, and has a chat", async ({ page, service }) => {
  const { widget } = await openDashboard(page, service);
  const legend = widget('Tasks by status').locator('.tavrin-chart__legend button');
  await expect(legend).toHaveText([/Done\s*1\s*20 %/, /Open\s*3\s*60 %/, /Overdue\s*1\s*20 %/]);
  // These add up to 6 for 5 tasks, as the shared task counts for both of its people.
  await expect(widget('Task status by assignee').locator('.tavrin-chart__total')).toHaveText(['3', '2', '1']);
  await widget('Chat').locator('.tavrin-ui-dynamic-input').fill('Four weeks left');
  await page.keyboard.press('Enter');
  await expect(widget('Chat').locator('tavrin-chat-content')).toContainText('Four weeks left');
  await expect(widget('Month overview').locator('[aria-current="date"]')).toHaveText(String(new Date().getDate()));
  await expectAccessible(page);

  await legend.nth(1).click();
  await expect(cards(page)).toHaveText(['Lay the stones', 'Build shelves', 'Write the catalogue']);
  await legend.nth(2).click();
  await expect(cards(page)).toHaveText(['Survey the bed']);
  await expectAccessible(page);
  await widget('Task status by assignee')
    .getByRole('button', { name: /^Grace.*Done/ })
    .click();
  await expect(cards(page)).toHaveText(['Get the permit']);
  await row(page, 'Add a task').click();
  await page.locator('.tavrin-global-add-entry-dialog').getByLabel('Title').fill('Pay the fee');
  await page.keyboard.press('Enter');
  // The new task is listed because it takes over the selection: it is Grace's and already done.
  // The legend below therefore counts a second finished task.
  await expect(cards(page)).toHaveCount(2);
  await expect(legend.first()).toContainText('2');
  await button(panel(page), 'Show all lists').click();
  await button(panel(page), 'Show everything').click();
  // The 5 original tasks and "Pay the fee".
  await expect(cards(page)).toHaveCount(6);
  await cards(page).first().click();
  await page.goBack();
  await widget('Month overview').locator('[aria-current="date"]').click();
  await expect(panel(page)).toContainText('No tasks to show');
  await button(panel(page), 'Close').click();
});

test('a dashboard that stays open follows the day', async ({ page, service }) => {
  const { widget } = await openDashboard(page, service);
  const overdue = widget('Tasks by status').locator('.tavrin-chart__legend button').nth(2);
  await expect(overdue).toHaveText(/Overdue\s*1\s/);
  const later = new Date();
  // Month and day are set in one call, because a day that doesn't exist in the target month would
  // roll over. From 31 December, adding two months alone would end in March; with the 15th it
  // stays in February.
  later.setMonth(later.getMonth() + 2, 15);
  // Fixes the date but leaves timers running, so the page can notice the new day by itself. That
  // takes a while, hence the longer timeout below.
  await page.clock.setFixedTime(later);
  // One of the five tasks is done, so at most four can be overdue.
  await expect(overdue).toHaveText(/Overdue\s*[2-4]\s/, { timeout: 20_000 });
  await expect(widget('Month overview').locator('[aria-current="date"]')).toHaveText('15');
});

test('a dashboard keeps the positions of its widgets, and shows each change to other users', async ({ page, service }) => {
  const { ada, grace, harbour, widget } = await openDashboard(page, service);
  // Describes each widget as its title, first column, top, width in columns and height, read from
  // its style properties, such as "Status 5 0px 4 450px".
  const places = () =>
    page
      .locator('section.tavrin-widget')
      .evaluateAll((widgets) =>
        widgets.map(({ ariaLabel, style }) =>
          [ariaLabel, ...['offset-columns', 'top', 'columns', 'height'].map((name) => style.getPropertyValue(`--${name}`))].join(' '),
        ),
      );
  await button(page, 'Options of Chat').click();
  await row(page, 'Remove').click();
  // The dashboard is twelve columns wide, so distances to the side are given in multiples of this
  // width.
  const column = (await page.locator('.tavrin-widgets').boundingBox())!.width / 12;
  await drag(page, widget('Month overview').locator('h2'), 9 * column, -450);
  // Three columns wider and 90 pixels lower turns 6 columns by 390px into 9 by 300px. The arrow
  // key then moves the widget one column to the left.
  await drag(page, widget('Task status by list').locator('.tavrin-widget__resize-handle'), 3 * column, -90);
  await button(page, /^Move Task status by list/).press('ArrowLeft');
  await button(page, 'Options of Tasks by status').click();
  await row(page, 'Edit').click();
  await page.getByLabel('Title', { exact: true }).fill('Status');
  await page.keyboard.press('Enter');
  // scrolls to the new widget for 0.2 s
  await button(page, 'Add a widget').click();
  // the dialog of the other widget may still be fading out
  await topDialog(page).getByLabel('Title', { exact: true }).fill('<i>Hours</i>');
  await choose(page, row(page, 'Size'), 'Workload');
  await choose(page, row(page, 'Split by'), 'Tags');
  await expectAccessible(page);
  await button(page, 'Done').click();
  await expect(widget('<i>Hours</i>').locator('.tavrin-chart__total')).toHaveText(['23', '12', '2.5']);
  // one of these entries is in a list without tags
  await widget('<i>Hours</i>')
    .getByRole('button', { name: /^Ada.*No Tags/ })
    .click();
  await expect(cards(page)).toHaveText(['Survey the bed', 'Build shelves']);
  await button(panel(page), 'Close').click();

  // The first three widgets fill the row exactly (5 + 4 + 3 columns). The new one starts at 750px,
  // right below the list widget that begins at 450px and is 300px high.
  const expected = [
    'Task status by assignee 0 0px 5 450px',
    'Status 5 0px 4 450px',
    'Month overview 9 0px 3 390px',
    'Task status by list 2 450px 9 300px',
    '<i>Hours</i> 0 750px 6 390px',
  ];
  await expect.poll(places).toEqual(expected);
  await page.reload();
  await expect.poll(places).toEqual(expected);

  await page.locator('tavrin-view-settings-dropdown button').click();
  await row(page, 'Lock positions').click();
  await expect(page.locator('.tavrin-widget__grip')).toHaveCount(0);
  await button(page, 'Done').click();

  await page
    .locator('tavrin-workspace-view-tabs')
    .getByRole('button', { name: /dashboard/i })
    .click();
  await page
    .getByRole('dialog', { name: /dashboard/i })
    .getByRole('textbox')
    .fill('Second');
  await page.keyboard.press('Enter');
  // A new dashboard has its own chat, although the chat was removed from the first one. Switching
  // back then shows that the first layout is untouched.
  await expect(widget('Chat')).toBeVisible();
  await page.locator('tavrin-workspace-view-tabs').getByText('Progress').click();
  await expect.poll(places).toEqual(expected);

  const access = { uuid: crypto.randomUUID(), userUUID: await meet(ada, grace), roleId: 'commentOnlyWorkspaceUser' };
  await ask(ada, 'POST', `workspaces/${harbour.workspaceId}/accesses`, access);
  const { pathname, search } = new URL(page.url());
  // A separate context has its own cookies and storage, so Grace can be signed in next to Ada.
  const other = await (await page.context().browser()!.newContext()).newPage();
  await openEdition(other, service, grace, 'corvano', pathname + search);
  // Has to come before the next check, which would also pass on a page that hasn't loaded its
  // widgets yet.
  await expect(other.locator('.tavrin-chart__sum')).toBeVisible();
  await expect(button(other, /^(Add a widget|Options of|Move ).*/)).toHaveCount(0);

  await button(page, 'Options of Status').click();
  await row(page, 'Edit').click();
  await page.getByLabel('Title', { exact: true }).fill('For everybody');
  await page.keyboard.press('Enter');
  await expect(other.getByRole('region', { name: 'For everybody' })).toBeVisible();
  await other.context().close();
});

test('the title of a widget can be copied if a colleague has removed the widget or the dashboard', async ({ page, service }) => {
  const { ada, harbour, url } = await start(page, service, '/');
  const views = `workspaces/${harbour.workspaceId}/views`;
  const uuid = crypto.randomUUID();
  await ask(ada, 'POST', views, { uuid, name: 'Progress', type: CODES.viewTypes.USER_WIDGETS });
  await page.goto(`${url}/w/${(await ask(ada, 'GET', `workspaces/${harbour.workspaceId}`)).shortId}`);
  // The order matters: the dashboard must still exist while its widgets are removed, so its
  // deletion comes last.
  const ways = {
    widget: () => ask(ada, 'PUT', `${views}/${uuid}`, { settings: { widgets: [] } }),
    dashboard: () => ask(ada, 'DELETE', `${views}/${uuid}`),
  };
  for (const [removed, remove] of Object.entries(ways)) {
    if (removed === 'widget') {
      await button(page, 'Options of Chat').click();
      await row(page, 'Edit').click();
    } else await button(page, 'Add a widget').last().click();
    await page.getByLabel('Title', { exact: true }).fill(`Typed in the ${removed}`);
    await remove();
    // The rescued text names what was lost: the widget being edited, or the dashboard when the
    // widget was still to be added.
    await expect(lostText(page, `Typed in the ${removed}`)).toContainText(removed === 'widget' ? 'Chat' : 'Progress');
    await expect(page.getByLabel('Title', { exact: true })).toHaveCount(0);
  }
});

test('the title of a widget can be copied if the user may only read the dashboard from now on', async ({ page, service }) => {
  const [ada, grace] = [await signUp(service, 'Ada'), await signUp(service, 'Grace')];
  const { harbour } = await makeProjects(ada, grace);
  const path = `workspaces/${harbour.workspaceId}`;
  const member = { uuid: crypto.randomUUID(), userUUID: await meet(ada, grace), roleId: 'workspaceAdmin' };
  const { access } = await ask(ada, 'POST', `${path}/accesses`, member);
  await ask(ada, 'POST', `${path}/views`, { uuid: crypto.randomUUID(), name: 'Progress', type: CODES.viewTypes.USER_WIDGETS });
  await openEdition(page, service, grace, 'corvano', `/w/${(await ask(ada, 'GET', path)).shortId}`);
  await button(page, 'Options of Chat').click();
  await row(page, 'Edit').click();
  await page.getByLabel('Title', { exact: true }).fill('Typed by Grace');
  // Takes the right to edit away while Grace has a typed but unsaved title. The dialog must close,
  // and her text must still be offered exactly once.
  await ask(ada, 'PUT', `${path}/accesses/${access.id}`, { roleId: 'readOnlyWorkspaceUser' });
  await expect(lostText(page, 'Typed by Grace')).toHaveCount(1);
  await expect(page.getByLabel('Title', { exact: true })).toHaveCount(0);
});

test('merges the changes of two users to a new dashboard, one of them offline', { tag: '@offline' }, async ({ page, browser, service }) => {
  const network = await startNetwork(service.url);
  // Both users sign up with the service directly. Only Ada's page is opened through the simulated
  // network, so Grace stays online when that connection is cut.
  const [ada, grace] = [await signUp(service, 'Ada'), await signUp(service, 'Grace')];
  const { harbour } = await makeProjects(ada, grace);
  const { id, shortId } = await ask(ada, 'GET', `workspaces/${harbour.workspaceId}`);
  const access = { uuid: crypto.randomUUID(), userUUID: await meet(ada, grace), roleId: 'workspaceAdmin' };
  await ask(ada, 'POST', `workspaces/${id}/accesses`, access);
  await ask(ada, 'POST', `workspaces/${id}/views`, { uuid: crypto.randomUUID(), name: 'Progress', type: CODES.viewTypes.USER_WIDGETS });
  const other = await (await browser.newContext({ viewport: { width: 1440, height: 1000 } })).newPage();
  await openEdition(page, network, ada, 'corvano', `/w/${shortId}`);
  await openEdition(other, service, grace, 'corvano', `/w/${shortId}`);
  // Ada's dashboard has to be loaded before the connection is cut, since she edits it offline.
  await expect(button(page, 'Options of Chat')).toBeVisible();
  await goOffline(page, network);
  await button(page, 'Options of Chat').click();
  await row(page, 'Remove').click();
  await button(other, 'Add a widget').click();
  await other.getByLabel('Title', { exact: true }).fill('Hours');
  await button(other, 'Done').click();
  // Makes sure that Grace's widget is in place before Ada reconnects, so that Ada's removal meets
  // a dashboard that has changed in the meantime.
  await expect(button(other, 'Options of Hours')).toBeVisible();
  network.mend();
  for (const screen of [page, other]) {
    // Sorted because this test is about which widgets remain and not about their order. Both
    // screens must end without the chat and with "Hours"; if one user's version simply replaced
    // the other's, one of the two changes would be missing.
    const titles = () => screen.locator('section.tavrin-widget').evaluateAll((all) => all.map(({ ariaLabel }) => ariaLabel).sort());
    const expected = ['Hours', 'Month overview', 'Task status by assignee', 'Task status by list', 'Tasks by status'];
    await expect.poll(titles, { timeout: 60_000 }).toEqual(expected);
  }
  await other.context().close();
  network.close();
});
