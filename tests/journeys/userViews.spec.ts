/*
 * Walks through the views that gather entries from many lists: Today, Agenda, Done, All, Board,
 * and the add-ons for assignments, the calendar, files and favourites. Tasks are created through
 * the service with due days relative to today, and the tests compare the rows on the screen from
 * top to bottom. Many changes come from another user, tab or device while a view is open, so the
 * retrying assertions also show that it updates by itself. Within a test, each changed day, stage
 * or person affects the rows expected further down.
 */
import type { Locator, Page } from '@playwright/test';
import { expectAccessible } from '../fixtures/accessibility';
import { topDialog } from '../fixtures/dialogs';
import { openEdition } from '../fixtures/editions';
import { expect, test } from '../fixtures/journey';
import { makeEntry, makeField, makeList, makeView, shareList } from '../fixtures/lists';
import { startNetwork } from '../fixtures/network';
import { addLine, details, field, phone, signIn, titles } from '../fixtures/screens';
import { ask, signUp, type TestUser } from '../fixtures/service';
import { dayFromToday, makeTaskList } from '../fixtures/taskLists';

/**
 * The same name can occur in the page and in something opened later, so this takes the last
 * visible match. With a regular expression, exact has no effect, and the pattern itself has to be
 * strict enough.
 */
const button = (page: Page | Locator, name: string | RegExp) =>
  page.getByRole('button', { name, exact: true }).filter({ visible: true }).last();
/** The titles of groups and cards, from top to bottom. */
const rows = (within: Page | Locator) =>
  within.locator('.tavrin-grouped-list-entries__group-title, .tavrin-grouped-list-entries .tavrin-badge-heading');

/**
 * Waits for the heading, so that the assertions that follow do not read the rows of the view that
 * was open before.
 */
async function openView(page: Page, name: string) {
  await page.getByRole('navigation', { name: 'Main navigation' }).getByRole('link', { name, exact: true }).click();
  await expect(page.getByRole('heading', { level: 1 })).toContainText(name);
}

async function filterByTitle(page: Page, text: string) {
  await button(page, 'Filter').click();
  await page.locator('tavrin-filter-terms input').first().fill(text);
}

/**
 * Drags with real mouse events, grabbing the item 60 pixels from its right edge and 8 above its
 * bottom. The offset counts from the top left corner of the target. Both boxes are measured before
 * the button goes down, because the layout can shift during a drag. With a target at 400, 100 and
 * an offset of 150, 200, the mouse first goes to 550, 312 and then up to 550, 300, so several
 * moves take place close to the drop point.
 */
async function drag(page: Page, item: Locator, target: Locator, offset: { x: number; y: number }) {
  const [from, to] = [(await item.boundingBox())!, (await target.boundingBox())!];
  await page.mouse.move(from.x + from.width - 60, from.y + from.height - 8);
  await page.mouse.down();
  await page.mouse.move(to.x + offset.x, to.y + offset.y + 12, { steps: 12 });
  await page.mouse.move(to.x + offset.x, to.y + offset.y, { steps: 4 });
  await page.mouse.up();
}

/** Creates a shared list, a private one, and one without due dates. */
async function makeTasks(mara: TestUser, jon: TestUser, appType: 'pemmo' | 'corvano') {
  // The due value counts days from today, so 0 is today, -1 yesterday and 1 tomorrow. Water the
  // roses is the one task that has an assignee.
  const garden = await makeTaskList(mara, appType, 'Garden', {
    'Water the roses': { due: 0, assignees: [mara.id], stage: 'To do' },
    'Mow the lawn': { due: -1, stage: 'To do' },
    'Plant tulips': { due: 1, stage: 'To do' },
    'Buy seeds': { due: -2, stage: 'Done' },
  });
  await shareList(mara, garden, jon);
  // The last argument names the fields that the list goes without. Office has none for people,
  // which matters for the filter by assignee and for moving its tasks between people on the board.
  const office = await makeTaskList(
    mara,
    appType,
    'Office',
    { 'Pay the rent': { due: 0, stage: 'To do' }, 'File taxes': { due: 30, stage: 'To do' } },
    ['assignments'],
  );
  const ideas = await makeTaskList(mara, appType, 'Ideas', { 'Learn Welsh': { stage: 'To do' }, 'Read Homer': { stage: 'Done' } }, [
    'dueDate',
  ]);
  return { garden, office, ideas };
}

test('installs Pemmo from the switcher, and its views show the right tasks and update live', async ({ page: general, service }) => {
  const [mara, jon] = [await signUp(service, 'Mara'), await signUp(service, 'Jon')];
  const { garden, office } = await makeTasks(mara, jon, 'pemmo');
  await openEdition(general, service, mara, 'fendra');
  await button(general, 'Apps').click();
  // The wait starts before the click, or the new page could open before anything listens for it.
  const opened = general.context().waitForEvent('page');
  await general.getByRole('link', { name: /^Pemmo/ }).click();
  const page = await opened;
  const errors: string[] = [];
  page.on('pageerror', (error) => errors.push(error.message));
  await button(page, 'Start').click();
  await expect(page.locator('body')).toHaveClass(/tavrin-is-on-homescreen/);

  await openView(page, 'Today');
  // Mow the lawn was due yesterday and is still open, so Today includes it. Buy seeds is overdue
  // as well but done, and Plant tulips is due tomorrow, so both stay out.
  await expect(rows(page)).toHaveText(['Garden', 'Water the roses', 'Mow the lawn', 'Office', 'Pay the rent']);
  await expectAccessible(page);
  // Two changes arrive from outside while Today is open: File taxes moves from 30 days ahead to
  // today, and Jon takes over Mow the lawn, which therefore disappears under the filter below.
  await office.update('File taxes', { due: 0 });
  await garden.update('Mow the lawn', { assignees: [jon.id] }, jon);
  await button(page, 'Assigned to me').click();
  // The tasks of Office pass the filter although the list has no field for people. It is Mara's
  // private list.
  await expect(rows(page)).toHaveText(['Garden', 'Water the roses', 'Office', 'Pay the rent', 'File taxes']);
  await addLine(page).click();
  await page.keyboard.type('Rake leaves\n');
  await page.locator('.tavrin-badge', { hasText: 'File taxes' }).getByRole('checkbox').click();
  // The new task lands in Garden and stays visible under the filter for Mara's own tasks. Ticking
  // File taxes completes it, so it leaves the view.
  await expect(rows(page)).toHaveText(['Garden', 'Rake leaves', 'Water the roses', 'Office', 'Pay the rent']);

  await openView(page, 'Agenda');
  // Mow the lawn is back, so the filter set in Today does not apply here. The three loose patterns
  // stand for Water the roses, Pay the rent and Rake leaves, whose order is left open until the
  // view is sorted by title.
  await expect(rows(page)).toHaveText(['Overdue', 'Mow the lawn', /^\s*Today, /, /./, /./, /./, /^\s*Tomorrow, /, 'Plant tulips']);
  await button(page, /^Order by/).click();
  await button(topDialog(page), 'Title').click();
  // Titles are sorted within each day and not across days, which is why Plant tulips comes last,
  // after Water the roses.
  await expect(titles(page)).toHaveText(['Mow the lawn', 'Pay the rent', 'Rake leaves', 'Water the roses', 'Plant tulips']);
  await expectAccessible(page);

  await openView(page, 'Done');
  await expect(rows(page)).toHaveText(['Garden', 'Buy seeds', 'Office', 'File taxes', 'Ideas', 'Read Homer']);
  await garden.update('Buy seeds', { stage: 'To do' }, jon);
  await expect(titles(page)).toHaveText(['File taxes', 'Read Homer']);

  await openView(page, 'All');
  // makeTasks creates eight tasks, and Rake leaves is the ninth. This view contains open and
  // finished tasks alike.
  await expect(titles(page)).toHaveCount(9);
  await filterByTitle(page, 'the');
  await expect(titles(page)).toHaveText(['Water the roses', 'Mow the lawn', 'Pay the rent']);
  await expectAccessible(page);
  await page.keyboard.press('Escape');
  await button(page, 'View options').click();
  await expectAccessible(page);
  const download = page.waitForEvent('download');
  await button(page, 'Export as PDF').click();
  expect((await download).suggestedFilename()).toBe('All.pdf');
  await button(page, /^Included lists/).click();
  await button(page, /^Exceptions/).click();
  await button(topDialog(page), /^Lists/).click();
  await topDialog(page).getByText('Office').click();
  await expectAccessible(page);
  await button(topDialog(page), 'Back').click();
  // One of four lists is now an exception, which leaves the three of four that the next panel
  // reports.
  await expect(button(topDialog(page), /^Lists/)).toContainText('1/4');
  await button(topDialog(page), 'Back').click();
  await expect(page.getByText('3 of 4 lists included')).toBeVisible();
  await expectAccessible(page);
  await button(page, 'Save').click();
  // The filter for "the" is still in effect. Pay the rent matches it too, but is gone together
  // with Office. The same two titles after the reload show that both settings were stored.
  await expect(titles(page)).toHaveText(['Water the roses', 'Mow the lawn']);
  await page.reload();
  await expect(titles(page)).toHaveText(['Water the roses', 'Mow the lawn']);

  await button(page, 'Name and description').click();
  // The name contains markup on purpose. If the heading rendered it as HTML, its text would be
  // just Chores and the comparison below would fail.
  await page.getByLabel('Name', { exact: true }).fill('<b>Chores</b>');
  await expectAccessible(page);
  await button(page, 'Save').click();
  await expect(page.getByRole('heading', { level: 1 })).toHaveText('<b>Chores</b>');
  await button(page, 'Name and description').click();
  await button(page, 'Delete').click();
  await expect(page.locator('body')).toHaveClass(/tavrin-is-on-homescreen/);
  // Errors were collected from the moment the page opened, so an exception that went unnoticed in
  // any of the steps above fails the test here.
  expect(errors).toEqual([]);
});

test('Today and Agenda that stay open overnight show the next day', async ({ page, service }) => {
  const mara = await signUp(service, 'Mara');
  await makeTaskList(mara, 'pemmo', 'Garden', {
    'Water the roses': { due: 0, stage: 'To do' },
    'Plant tulips': { due: 1, stage: 'To do' },
  });
  await openEdition(page, service, mara, 'pemmo');
  // Reads the clock of the page and not that of the test, so a second call starts from the day
  // already reached and moves on by one more. With setFixedTime the timers keep running, so the
  // app can notice the new date by itself.
  const goToNextDay = async () => page.clock.setFixedTime((await page.evaluate(() => Date.now())) + 24 * 60 * 60 * 1000);
  await openView(page, 'Today');
  await expect(rows(page)).toHaveText(['Garden', 'Water the roses']);
  await goToNextDay();
  // Nothing tells the page that the day has changed, so the longer timeout gives it time to find
  // out. Plant tulips is now due, and Water the roses stays as overdue.
  await expect(rows(page)).toHaveText(['Garden', 'Water the roses', 'Plant tulips'], { timeout: 20_000 });

  await openView(page, 'Agenda');
  await expect(rows(page)).toHaveText(['Overdue', 'Water the roses', /^\s*Today, /, 'Plant tulips']);
  await goToNextDay();
  // Two days have passed, so both tasks are overdue and there is no group for today any more.
  await expect(rows(page)).toHaveText(['Overdue', 'Water the roses', 'Plant tulips'], { timeout: 20_000 });
  // the group "Today" does not show the date
  for (const title of ['Water the roses', 'Plant tulips'])
    await expect(page.locator('.tavrin-badge', { hasText: title }).locator('.tavrin-badge-control-date')).toBeVisible();
});

test('the agenda shows coming repetitions among the tasks of their day', async ({ page, service }) => {
  const [mara, jon] = [await signUp(service, 'Mara'), await signUp(service, 'Jon')];
  const garden = await makeTaskList(mara, 'pemmo', 'Garden', {
    'Water the roses': { due: 0, stage: 'To do', assignees: [mara.id] },
    'Buy seeds': { due: 2, stage: 'To do', assignees: [jon.id] },
  });
  await shareList(mara, garden, jon);
  const [{ id: fieldId }, { id }] = [garden.field('dueDate'), garden.entries['Water the roses']];
  // An interval of 2 with a daily frequency means every other day, so the task due today comes
  // again in 2, 4 and 6 days.
  const rule = { type: 'auto', frequency: 'daily', interval: 2, timezone: Intl.DateTimeFormat().resolvedOptions().timeZone };
  await openEdition(page, service, mara, 'pemmo');
  await openView(page, 'Agenda');
  await expect(titles(page)).toHaveText(['Water the roses', 'Buy seeds']);
  await ask(jon, 'POST', `lists/${garden.id}/elements/${fieldId}/entries/${id}/recurrence/rules`, rule);
  // The second group holds two cards, because Buy seeds is due in two days as well, and the
  // patterns leave their order open. The text "day, " fits the end of any English weekday.
  const days = [/^\s*Today, /, /./, /day, /, /./, /./, /day, /, /./, /day, /, /./];
  await expect(rows(page)).toHaveText(days);
  await expect(titles(page).filter({ hasText: 'Water the roses' })).toHaveCount(4);
  const coming = page.locator('.tavrin-badge-virtual-occurrence');
  // Of the four cards, one is the task itself and three are coming repetitions. The repetitions
  // have no checkbox.
  await expect(coming).toHaveCount(3);
  await expect(coming.getByRole('checkbox')).toHaveCount(0);
  const due = (part: string) => `${garden.field('dueDate').uuid}_${part}`;
  // The text has no time zone, so it is read as local time and then converted to UTC. The hour
  // needs two digits to give a valid ISO time, as 14 and 15 do.
  const at = (hour: number) => new Date(`${dayFromToday(2)}T${hour}:00`).toISOString();
  const appointment = { [due('date')]: at(14), [due('endDate')]: at(15), [due('hasTime')]: true };
  await ask(jon, 'PUT', `lists/${garden.id}/entries/${garden.entries['Buy seeds'].id}`, appointment);
  // the group already names the day
  await expect(page.locator('.tavrin-badge-control-date')).toHaveText('2:00 PM - 3:00 PM');

  // Jon now has both tasks, so nothing is left for Mara. Repetitions follow the assignee of their
  // task and disappear with it. The second click on the button turns the filter off again.
  await garden.update('Water the roses', { assignees: [jon.id] }, jon);
  await button(page, 'Assigned to me').click();
  await expect(titles(page)).toHaveCount(0);
  await button(page, 'Assigned to me').click();
  await filterByTitle(page, 'roses');
  await expect(titles(page)).toHaveText(Array(4).fill('Water the roses'));
  await page.keyboard.press('Escape');

  await coming.first().click();
  await button(topDialog(page), 'Create').click();
  await expect(details(page).getByRole('heading', { name: 'Water the roses' })).toBeVisible();
  // Creating a repetition turns it into a real task: the coming ones drop from 3 to 2, while the
  // total stays at 4. Buy seeds is not counted, because the filter for roses is still in effect.
  await expect(coming).toHaveCount(2);
  await expect(titles(page)).toHaveCount(4);
});

test('Today remembers the list for new tasks', async ({ page, service }) => {
  const mara = await signUp(service, 'Mara');
  for (const name of ['Garden', 'Kitchen']) await makeTaskList(mara, 'pemmo', name, {});
  await openEdition(page, service, mara, 'pemmo', '/today');
  const chosen = page.locator('.tavrin-add-item-control__list');
  // Garden was created first and is the list offered before anything has been chosen.
  await expect(chosen).toContainText('Garden');
  await chosen.click();
  await topDialog(page).getByText('Kitchen', { exact: true }).last().click();
  await expect(chosen).toContainText('Kitchen');
  await page.getByRole('link', { name: 'Agenda' }).first().click();
  // The choice made in Today does not carry over to the Agenda, and going back shows that Today
  // has kept its own.
  await expect(chosen).toContainText('Garden');
  await page.getByRole('link', { name: 'Today' }).first().click();
  await expect(chosen).toContainText('Kitchen');
});

test('the buttons of a hovered task cover none of its values', async ({ page, service }) => {
  const ada = await signUp(service, 'Ada');
  await makeTaskList(ada, 'pemmo', 'Garden', { 'Mow the lawn': { due: -1 } });
  await openEdition(page, service, ada, 'pemmo');
  await openView(page, 'Today');
  const card = page.locator('.tavrin-badge');
  await card.hover();
  // The buttons have to be visible before they are measured, or there would be no box to compare.
  await expect(card.getByTitle('Favourites')).toBeVisible();
  const [date, buttons] = [card.locator('.tavrin-badge-control-date'), card.locator('.tavrin-badge-hover-buttons')];
  const { x, width } = (await date.boundingBox())!;
  // The right edge of the date must not pass the left edge of the buttons. A date at 200 with a
  // width of 60 ends at 260, so the buttons may start at 260 or further right.
  expect(x + width).toBeLessThanOrEqual((await buttons.boundingBox())!.x);
});

test('the task details keep a single checklist, add tags and a reminder, and accept a pasted file', async ({ page, service }) => {
  const mara = await signUp(service, 'Mara');
  const garden = await makeTaskList(mara, 'pemmo', 'Garden', { 'Water the roses': { due: 0 } });
  await makeField(mara, garden, 'Litres', 'Number');
  await openEdition(page, service, mara, 'pemmo', '/today');
  await titles(page).click();
  await expect(details(page).locator('.tavrin-entry-details__field .tavrin-one-line-ellipsis:first-of-type').first()).toHaveText(
    'Due date',
  );
  await expect(field(page, 'Litres')).toBeVisible();
  await details(page).locator('tavrin-entry-details-dialog-new-checklist-item-input').click();
  await page.keyboard.type('Fill the can\nFind the hose\n');
  for (const name of ['Fill the can', 'Find the hose']) await details(page).getByRole('checkbox', { name }).click();
  // For arrays, toMatchObject also compares the length, so a second checklist, or an item saved
  // twice, would fail here.
  await expect
    .poll(async () => (await garden.load('Water the roses')).checklists)
    .toMatchObject([
      {
        name: 'Checklist',
        items: [
          { text: 'Fill the can', checked: true },
          { text: 'Find the hose', checked: true },
        ],
      },
    ]);
  await expectAccessible(page);

  // The focus is put into a number field on purpose. The file is pasted there and still has to end
  // up under Files, exactly once.
  await field(page, 'Litres').locator('.tavrin-control').click();
  await page.evaluate(() => {
    const clipboardData = new DataTransfer();
    clipboardData.items.add(new File(['weekly'], 'plan.txt', { type: 'text/plain' }));
    document.activeElement?.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
  });
  await expect(field(page, 'Files').getByText('plan.txt')).toHaveCount(1);
  await page.keyboard.press('Enter');

  await button(page, 'Add a reminder').click();
  // Going to the next month makes sure that the 15th lies ahead, whatever day the test runs on.
  await topDialog(page).getByTitle('Next month').click();
  await topDialog(page).getByText('15', { exact: true }).click();
  await button(topDialog(page), 'Save').click();
  await expect(button(page, 'Add a reminder')).toHaveCount(0);
  await button(page, 'Add tags').click();
  await expect(field(page, 'Tags')).toBeVisible();
  // Adding the field also has to move the focus into its input, because the tag is typed below
  // without another click.
  await expect(page.locator('input:focus')).toBeVisible();
  await expectAccessible(page);
  await page.keyboard.type('urgent\n');
  await expect(field(page, 'Tags').getByRole('button', { name: 'urgent' })).toBeVisible();
  await page.keyboard.press('Escape');
  await expect(field(page, 'Tags').locator('.tavrin-control-category-read')).toContainText('urgent');
});

test('the board moves tasks of several lists between stages and people', async ({ page, service }) => {
  const [mara, jon, ida] = [await signUp(service, 'Mara'), await signUp(service, 'Jon'), await signUp(service, 'Ida')];
  const { garden, office } = await makeTasks(mara, jon, 'corvano');
  await shareList(mara, garden, ida);
  await openEdition(page, service, mara, 'corvano');
  await openView(page, 'Board');
  const columns = page.locator('.tavrin-generic-kanban__name');
  const column = (name: string) => page.locator('.tavrin-generic-kanban').getByRole('region', { name });
  const card = (title: string) => page.locator('.tavrin-generic-kanban .tavrin-badge', { hasText: title });
  await expect(columns).toHaveText(['No Stage', 'To do', 'In progress', 'Done']);
  // Three tasks come from Garden, two from Office, and Learn Welsh from Ideas. Buy seeds and Read
  // Homer are in Done.
  await expect(rows(column('To do'))).toHaveCount(6);
  await expect(card('Pay the rent')).toContainText('Office');
  await expectAccessible(page);

  await drag(page, card('Pay the rent'), column('In progress'), { x: 150, y: 200 });
  await expect(rows(column('In progress'))).toHaveText(['Pay the rent']);
  await expect(rows(column('To do'))).toHaveCount(5);
  // The card moves on the screen at once, so the stage is also read back from the service to see
  // that the move was saved.
  await expect
    .poll(async () => (await office.load('Pay the rent'))[`${office.field('stage').uuid}_categories_sort`])
    .toMatchObject([{ name: 'In progress' }]);
  await garden.update('Plant tulips', { stage: 'Done' }, jon);
  // Plant tulips, which Jon has just finished, joins Buy seeds and Read Homer.
  await expect(rows(column('Done'))).toHaveCount(3);

  await columns.first().click();
  await button(page, 'Hide').click();
  await expect(columns).toHaveCount(3);
  await drag(page, column('Done').locator('.tavrin-generic-kanban__header'), column('To do'), { x: 20, y: 20 });
  // The copy that follows the mouse has to be gone before the headings are read.
  await page.waitForFunction(() => !document.querySelector('.gu-mirror'));
  await expect(columns).toHaveText(['Done', 'To do', 'In progress']);

  await button(page, 'Sections').click();
  await button(topDialog(page), 'People').click();
  // Water the roses is the one task in this column that has an assignee, and its section comes
  // below the tasks without one.
  await expect(rows(column('To do')).last()).toHaveText('Water the roses');
  await expectAccessible(page);
  // this list has no field for people
  await drag(page, card('File taxes'), card('Water the roses'), { x: 100, y: 6 });
  await expect(page.getByText('The project "Office" has no field for "People".')).toBeVisible();
  // The rejected move must leave the section as it was, without File taxes below Water the roses.
  await expect(rows(column('To do')).last()).toHaveText('Water the roses');

  await button(page, /^Group by/).click();
  await button(topDialog(page), 'People').click();
  await expect(columns).toHaveCount(3);
  await garden.update('Water the roses', { assignees: [mara.id, ida.id] }, jon);
  await expect(rows(column('Ida'))).toHaveText(['Water the roses']);
  // A task with two assignees has a card in both of their columns, so first() is needed to pick
  // one. It is the one in Mara's column, so the drop replaces Mara with Jon and leaves Ida in
  // place.
  await drag(page, card('Water the roses').first(), column('Jon'), { x: 150, y: 200 });
  await expect(rows(column('Jon'))).toHaveText(['Water the roses']);
  await expect(rows(column('Mara'))).toHaveCount(0);
  const assignees = async () => (await garden.load('Water the roses'))[`${garden.field('assignments').uuid}_persons`];
  await expect.poll(assignees).toEqual([jon.id, ida.id]);

  // The second tab belongs to the same context and is signed in as Mara too. When the view is
  // deleted in one tab, both have to leave it.
  const otherTab = await page.context().newPage();
  await otherTab.goto(page.url());
  await expect(otherTab.getByRole('heading', { level: 1 })).toHaveText('Board');
  await button(page, 'View options').click();
  await button(page.getByRole('dialog', { name: 'Board' }), 'Delete').click();
  await button(page.getByRole('alertdialog', { name: 'Delete the view' }), 'Delete').click();
  for (const tab of [page, otherTab]) await expect(tab.locator('body')).toHaveClass(/tavrin-is-on-homescreen/);
});

test('the add-ons open assignments, favourites, files and the calendar of all lists', async ({ page, service }) => {
  const [mara, jon] = [await signUp(service, 'Mara'), await signUp(service, 'Jon')];
  const [fair, talks, notes] = [
    await makeList(mara, { name: 'Fair' }),
    await makeList(mara, { name: 'Talks' }),
    await makeList(mara, { name: 'Notes', titles: ['Call Ada'] }),
  ];
  await shareList(mara, fair, jon);
  const [owner, day] = [await makeField(mara, fair, 'Owner', 'Persons'), await makeField(mara, fair, 'Day', 'Date')];
  // The first field, Sent, is created but not kept in a variable. It gives Talks two date fields,
  // so the calendar has to ask which one to use.
  const [, held] = [await makeField(mara, talks, 'Sent', 'Date'), await makeField(mara, talks, 'Held', 'Date')];
  const ownedBy = ({ id }: TestUser) => ({ [`${owner.uuid}_persons`]: [id], [`${day.uuid}_date`]: dayFromToday(0) });
  await makeEntry(mara, fair, 'Book the hall', ownedBy(mara));
  await makeEntry(mara, fair, 'Print posters', ownedBy(jon));
  await makeEntry(mara, talks, 'Opening words', { [`${held.uuid}_date`]: dayFromToday(0) });
  // An empty object switches an add-on on with its default settings. Further down, null removes
  // the one for files again.
  await ask(mara, 'PUT', 'users/me/settings', { assignmentsViewSettings: {}, userCalendarSettings: {}, userFilesSettings: {} });
  await signIn(page, mara);

  await openView(page, 'My entries');
  await expect(rows(page)).toHaveText(['Fair', 'Book the hall']);
  await expectAccessible(page);
  await button(page.locator('.tavrin-user-view-notice'), 'Close').click();
  await page.getByTitle('Choose a person').click();
  await topDialog(page).getByText('Jon', { exact: true }).click();
  await page.keyboard.press('Escape');
  // The chosen person becomes part of the address of the page.
  await expect(page).toHaveURL(new RegExp(`assignedToUserId=${jon.id}`));
  await makeEntry(jon, fair, 'Hire chairs', ownedBy(jon));
  await expect(titles(page)).toHaveText(['Print posters', 'Hire chairs']);

  await openView(page, 'My calendar');
  // the panel with the calendars is docked by default
  const sources = page.getByRole('region', { name: 'Calendars' });
  await button(page, 'Add a list').click();
  await button(page, 'Fair').click();
  await button(page, 'Add a list').click();
  await button(page, 'Talks').click();
  // Talks needs this extra choice between Sent and Held, while Fair, with its single date field,
  // was added by one click.
  await button(page, 'Held').click();
  await button(page, 'Add an iCal feed').click();
  await page.getByLabel('Name', { exact: true }).fill(' Town ');
  await page.getByLabel('URL of the feed').fill('https://calendars.example.com/town.ics');
  await page.keyboard.press('Enter');
  await expect(sources).toContainText('3 calendars');
  const events = page.locator('.tavrin-calendar-view .tavrin-badge-heading');
  await page.getByText('Harbour market').click();
  await expect(topDialog(page)).toContainText('Harbour market');
  await expectAccessible(page);
  await page.keyboard.press('Escape');
  // The pattern picks out the entries created by this test, two by Mara's requests for Fair, one
  // by Jon's, and one in Talks, so other events do not disturb the count.
  await expect(events.filter({ hasText: /hall|posters|chairs|words/ })).toHaveCount(4);
  await expectAccessible(page);
  await page.getByTitle('Choose a person').click();
  await button(topDialog(page), /Me$/).click();
  // Opening words disappears as well, because Talks has no field for people and the entry
  // therefore belongs to nobody.
  await expect(events.filter({ hasText: /hall|posters|chairs|words/ })).toHaveText(['Book the hall']);
  await makeEntry(jon, fair, 'Sweep the hall', ownedBy(mara));
  await expect(events.filter({ hasText: 'hall' })).toHaveCount(2);
  await page.getByTitle('Hide this calendar').first().click();
  // Both entries with "hall" are in Fair, so hiding that calendar removes them together.
  await expect(events.filter({ hasText: 'hall' })).toHaveCount(0);
  await page.getByTitle('Show its entries').first().click();
  await expect(page.getByRole('tab', { name: 'Without a date' })).toBeVisible();
  await expectAccessible(page);
  await page.reload();
  // One of the three calendars was hidden before the reload, so 2/3 shows that this choice is
  // remembered.
  await expect(sources).toContainText('2/3 calendars');

  await openView(page, 'My files');
  await expect(page.getByText('No files found')).toBeInViewport();
  for (const name of ['Talks', 'Notes']) {
    await button(page, 'Upload files').click();
    await page
      .locator('.tavrin-ui-files-select__file-row input')
      .setInputFiles({ name: `of ${name}.txt`, mimeType: 'text/plain', buffer: Buffer.from(name) });
    await topDialog(page).getByText(name, { exact: true }).last().click();
    await expect(page.locator('tavrin-generic-files-view').getByText(`of ${name}`)).toBeVisible();
  }
  await button(page, 'Not grouped').click();
  await button(topDialog(page), 'List').click();
  // The s flag lets the dots match line breaks too. The pattern thereby checks the order: each
  // list is followed by its own file.
  await expect(page.locator('tavrin-generic-files-view')).toContainText(/Talks.*of Talks.*Notes.*of Notes/s);
  await expectAccessible(page);
  await expect(page.getByText('The files could not be loaded.')).toHaveCount(0);
  // Removes the add-on for files while its view is open, so the page has to leave the view by
  // itself.
  await ask(mara, 'PUT', 'users/me/settings', { userFilesSettings: null, userTagsSettings: {} });
  await expect(page.locator('body')).toHaveClass(/tavrin-is-on-homescreen/);

  await page.goto(notes.path);
  await page.locator('.tavrin-badge').hover();
  await button(page.locator('.tavrin-badge'), 'Favourites').click();
  await openView(page, 'Favourites');
  await expect(rows(page)).toHaveText(['Notes', 'Call Ada']);
  await expectAccessible(page);
  await addLine(page).click();
  await page.keyboard.type('Call Grace\n');
  // An entry added in this view is a favourite from the start, without a click on its button.
  await expect(page.locator('.tavrin-badge', { hasText: 'Call Grace' }).locator('.tvi-favorites').first()).toBeVisible();
  const first = page.locator('.tavrin-badge', { hasText: 'Call Ada' });
  await first.hover();
  await button(first, 'Favourites').click();
  await expect(titles(page)).toHaveText(['Call Grace']);
});

test('files and views over many lists show changes that the user makes on another device', async ({ page, browser, service }) => {
  const mara = await signUp(service, 'Mara');
  await makeList(mara, { name: 'Talks' });
  await ask(mara, 'PUT', 'users/me/settings', { userFilesSettings: {} });
  const other = await (await browser.newContext({ baseURL: service.url })).newPage();
  // Both devices have the empty view open before the upload, so the file has to appear on the
  // first one without a reload.
  for (const device of [page, other]) {
    await signIn(device, mara);
    await openView(device, 'My files');
    await expect(device.getByText('No files found')).toBeVisible();
  }
  await button(other, 'Upload files').click();
  await other
    .locator('.tavrin-ui-files-select__file-row input')
    .setInputFiles({ name: 'plan.txt', mimeType: 'text/plain', buffer: Buffer.from('Plan') });
  await topDialog(other).getByText('Talks', { exact: true }).last().click();
  await expect(page.locator('.tavrin-file-tile__name')).toHaveText('plan.txt');

  await button(other, 'Name and description').click();
  await button(topDialog(other), 'Delete').click();
  await expect(page.locator('body')).toHaveClass(/tavrin-is-on-homescreen/);
  await other.context().close();
});

test('a user who only has Pemmo sees the onboarding of the general edition on its host', async ({ page, service }) => {
  // This test is about the onboarding, so the user must not skip it as others do by default.
  const mara = await signUp(service, 'Mara', { skipsFirstRun: false });
  await ask(mara, 'POST', 'users/me/app-instances', { appType: 'pemmo' });
  await page.goto(`/login?token=${mara.token}`);
  await expect(page.getByLabel('List name')).toBeVisible();
  // The onboarding is not finished above, so opening the start page again has to lead back to it
  // and not to an endless loading screen.
  await page.goto('/');
  await expect(page.getByLabel('List name')).toBeVisible();
  await expect(page.locator('#tavrin-loading-screen')).toHaveCount(0);
});

test('Today works offline, and the menu of a column lists the other views that use its field', { tag: '@offline' }, async ({
  page,
  service,
}) => {
  const mara = await signUp(service, 'Mara');
  const garden = await makeTaskList(mara, 'pemmo', 'Garden', { 'Water the roses': { due: 0 }, 'Plant tulips': { due: 1 } });
  const table = await makeView(mara, garden, 0, 'Everything');
  // This view takes its start from the due date, and that makes it appear in the menu of the Due
  // date column.
  await makeView(mara, garden, 2, 'By day', { start: garden.field('dueDate').shortId });
  const network = await startNetwork(service.url);
  // The network is passed in place of the service, so that all requests of the page run through
  // the connection that is cut later.
  await openEdition(page, network, mara, 'pemmo', table);
  await page.getByRole('columnheader', { name: 'Due date' }).hover();
  await page.getByTitle('Options for Due date').click();
  await page.locator('tavrin-element-dependent-views').getByText('By day').click();
  await expect(page.locator('.tavrin-calendar-view')).toBeVisible();

  // Both views are opened once while online, before the connection is cut.
  await openView(page, 'Today');
  await expect(titles(page)).toHaveText(['Water the roses']);
  await openView(page, 'Agenda');
  await expect(titles(page)).toHaveCount(2);
  network.cut();
  await addLine(page).click();
  await page.keyboard.type('Rake leaves\n');
  await expect(titles(page)).toHaveCount(3);
  await openView(page, 'Today');
  // The task was added offline in the Agenda and shows up in Today as well, so it was given today
  // as its due day.
  await expect(titles(page)).toHaveText(['Rake leaves', 'Water the roses']);
  network.close();
});

test.describe('on a phone', () => {
  test.use(phone);

  test('a task that is tapped right after closing it opens again', async ({ page, service }) => {
    const mara = await signUp(service, 'Mara');
    await makeTaskList(mara, 'pemmo', 'Garden', { 'Water the roses': { due: 0 } });
    await openEdition(page, service, mara, 'pemmo', '/today');
    await titles(page).tap();
    const close = topDialog(page).getByRole('button', { name: 'Close' }).first();
    // Measures the title while the details are still open, so that no time is lost between closing
    // them and the next tap.
    const { x, y } = (await titles(page).boundingBox())!;
    await close.tap();
    // Taps at bare coordinates, 9 pixels inside the title. A tap on the locator would first wait
    // until the element is stable and uncovered, and so miss the moment right after closing that
    // this test is about.
    await page.touchscreen.tap(x + 9, y + 9);
    await expect(page).toHaveURL(/\/i\//);
    await expect(close).toBeVisible();
  });
});
