/*
 * Builds, runs, edits and deletes automations through their dialogs, and compares the results with
 * entries, comments and runs on the service. An automation is put together in nested dialogs: a
 * trigger first, then actions, each confirmed on its own before the whole is created or saved. The
 * helpers therefore work on the dialog on top and wait until a dialog has opened or closed before
 * the next step. Other tests cover unsaved text, changes made elsewhere at the same time, and an
 * automation that stops after repeated errors.
 */
import type { Locator, Page } from '@playwright/test';
import { expectAccessible } from '../fixtures/accessibility';
import { boardCard, boardCell, makeBoard } from '../fixtures/board';
import { choose, clickAndWait, openDialogs, row, topDialog } from '../fixtures/dialogs';
import { expect, test } from '../fixtures/journey';
import { makeEntry, makeField, makeList } from '../fixtures/lists';
import { lostText, openAs } from '../fixtures/screens';
import { ask, signUp, type TestUser } from '../fixtures/service';

/**
 * Only a string is matched exactly; a pattern decides for itself. The last match is taken if there
 * are several.
 */
const button = (place: Locator, name: string | RegExp) => place.getByRole('button', { name, exact: true }).last();
const value = (page: Page, name: string) => topDialog(page).getByRole('group', { name, exact: true });

/**
 * The number tells how the open dialogs change with the click: 1 where one opens, -1 where one
 * closes.
 */
const submit = (page: Page, name: string) => clickAndWait(button(topDialog(page), name), -1);

/** Selects the type in the menu, which the dialog of the step then replaces. */
async function addStep(page: Page, opener: string, type: string, title: string) {
  // The button differs by the kind of step: an action is confirmed with Add, a trigger with Done.
  // Waiting for it makes sure that the dialog of the step has replaced the menu. The click on the
  // type does not count dialogs, as their number stays the same.
  await clickAndWait(row(page, opener), 1);
  await row(page, type).click();
  await expect(topDialog(page).getByRole('button', { name: title === 'Action' ? 'Add' : 'Done', exact: true })).toBeVisible();
}
const addTrigger = (page: Page, type: string) => addStep(page, 'None', type, 'Trigger');
const addAction = (page: Page, type: string) => addStep(page, 'Add an action', type, 'Action');

async function setField(page: Page, name: string) {
  // The row says "a field" for the first value and "another field" after that, and the pattern
  // accepts both. The group that is returned has the inputs for this field only.
  await choose(row(page, /Set (a|another) field/), name);
  return value(page, name);
}

const organizationOf = async (user: TestUser) => `organizations/${(await ask(user, 'GET', 'users/me')).organizationId}`;

// Triples the time limit of each test here, as they go through many dialogs.
test.beforeEach(() => test.slow());

test('builds an automation with every kind of value, runs it, and lists it with its run', async ({ page, service }) => {
  const ada = await signUp(service, 'Ada');
  // The markup in the name has to appear as plain text wherever the list is named.
  const loans = await makeList(ada, { name: 'Loans & <b>gifts</b>' });
  const arrives = await makeField(ada, loans, 'Arrives', 'Date');
  const plan = await makeList(ada, { name: 'Plan' });
  const labels = ['Building', 'Transport'].map((name) => ({ uuid: crypto.randomUUID(), name, colorHex: '#3a6ea5' }));
  const fields = {
    area: await makeField(ada, plan, 'Area', 'Categories', { predefinedCategories: labels, multiple: true }),
    owner: await makeField(ada, plan, 'Owner', 'Persons'),
    due: await makeField(ada, plan, 'Due', 'Date'),
    opening: await makeField(ada, plan, 'Opening', 'Date'),
    cost: await makeField(ada, plan, 'Cost', 'Number'),
    insured: await makeField(ada, plan, 'Insured', 'Checkbox'),
    page: await makeField(ada, plan, 'Page', 'Link'),
    loan: await makeField(ada, plan, 'Loan', 'References', { childListUUID: (await ask(ada, 'GET', `lists/${loans.id}`)).uuid }),
    waits: await makeField(ada, plan, 'Waits for', 'Dependencies'),
  };
  // Made before the automation exists, so it does not start it. It serves as the target of the
  // dependency, and is the entry to leave out when the new one is looked up.
  const lightTest = await makeEntry(ada, plan, 'Light test');
  await openAs(page, ada, loans.path);

  await page.getByRole('button', { name: 'Automations' }).click();
  await expect(topDialog(page).getByText('No automations yet.')).toBeVisible();
  await clickAndWait(row(page, 'New automation'), 1);
  await topDialog(page).getByRole('textbox', { name: 'Name' }).fill('Book the van');
  // Actions can use data of the trigger, and none can be added before there is one.
  await expect(row(page, 'Add an action')).toBeDisabled();
  await addTrigger(page, 'An entry is created');
  // The dialog was opened from this list, so the trigger has it filled in already.
  await expect(row(page, /^\s*List/)).toContainText('Loans & <b>gifts</b>');
  await expectAccessible(page);
  await submit(page, 'Done');
  await expect(row(page, 'An entry is created')).toContainText('In Loans & <b>gifts</b>');

  await addAction(page, 'Create an entry');
  await choose(row(page, /^\s*List/), 'Plan');
  const title = await setField(page, 'Title');
  // The two spaces are intended. Four steps to the left put the cursor between them, in front of "
  // now", and the title of the trigger is inserted there. With " by van" typed after it, the text
  // becomes "Collect", the title, "by van now".
  await title.getByRole('textbox').pressSequentially('Collect  now');
  for (let step = 0; step < 4; step++) await page.keyboard.press('ArrowLeft');
  await clickAndWait(button(title, 'Insert data'), 1);
  await expect(row(page, 'Time of the trigger')).toBeVisible();
  await expectAccessible(page);
  await clickAndWait(row(page, 'Title'), -1);
  // Typed without another click, so this also checks that the cursor is back in the text, right
  // behind the inserted title.
  await page.keyboard.type(' by van');
  await expect(title.getByRole('textbox')).toHaveText(/^Collect \s*Title\s* by van now$/);

  await clickAndWait(button(await setField(page, 'Area'), 'Choose'), 1);
  await row(page, 'Transport').click();
  await submit(page, 'Done');
  await choose(button(await setField(page, 'Owner'), 'Add a person'), 'Ada');
  const due = await setField(page, 'Due');
  // With weeks and Arrives chosen below, this means two weeks before that date: 2031-03-20 becomes
  // 2031-03-06.
  await due.getByRole('textbox', { name: 'moved by' }).fill('-2');
  await choose(button(due, 'days'), 'weeks');
  await choose(button(due, 'Time of the trigger'), 'Arrives');
  const opening = await setField(page, 'Opening');
  await choose(button(opening, 'From a step'), 'Fixed');
  await clickAndWait(button(opening, 'No date'), 1);
  // Picks the 15th of the month that the calendar shows. The check of the new entry accepts the
  // 14th to the 16th of any month.
  await topDialog(page).getByText('15', { exact: true }).first().click();
  await submit(page, 'Done');
  await (await setField(page, 'Insured')).getByRole('switch').click();
  await (await setField(page, 'Page')).getByRole('textbox').pressSequentially('https://example.com/');
  await choose(button(await setField(page, 'Loan'), 'None'), 'The entry of the trigger');
  const waits = await setField(page, 'Waits for');
  await choose(button(waits, 'Add a dependency'), 'Light test');
  await clickAndWait(button(waits, 'Details of the dependency'), 1);
  await topDialog(page).getByRole('spinbutton').fill('2');
  // A lead is stored as a negative lag, so 2 becomes "-2 day" in the new entry.
  await choose(button(topDialog(page), 'Later by (lag)'), 'Earlier by (lead)');
  await expectAccessible(page);
  await submit(page, 'Done');
  await (await setField(page, 'Cost')).getByRole('textbox').fill('180.5');
  await expectAccessible(page);
  await submit(page, 'Add');

  await addAction(page, 'Write a comment');
  await clickAndWait(row(page, 'The entry of the trigger'), 1);
  // The comment goes to the entry of the trigger unless told otherwise. This picks the entry that
  // the first action creates, and the same dialog then shows what that step offers before the last
  // click closes it.
  await row(page, 'Create an entry').click();
  await clickAndWait(row(page, 'The entry of an earlier action'), -1);
  await topDialog(page).getByRole('textbox', { name: 'Comment' }).pressSequentially('Booked.\nIt arrives on ');
  await choose(button(topDialog(page), 'Insert data'), 'Arrives');
  // A click on the inserted date opens its own menu. The copy made there is removed again by a
  // single Backspace, so the comment ends up with the date once, followed by ", early".
  await clickAndWait(topDialog(page).getByRole('textbox', { name: 'Comment' }).getByText('Arrives', { exact: true }), 1);
  await clickAndWait(row(page, 'Duplicate'), -1);
  await expect(topDialog(page).getByText('Arrives', { exact: true })).toHaveCount(2);
  await page.keyboard.press('Backspace');
  await page.keyboard.type(', early');
  await button(topDialog(page), 'Insert data').focus();
  // Escape is pressed again until the question appears, each time with up to 5 seconds to wait for
  // it and 30 seconds in all.
  await expect(async () => {
    await page.keyboard.press('Escape');
    await expect(page.getByRole('alertdialog')).toContainText('Save your changes?', { timeout: 5000 });
  }).toPass({ timeout: 30_000 });
  // Escape at the question only closes the question. The step and its text have to remain, as the
  // next click adds them.
  await page.keyboard.press('Escape');
  await expect(page.getByRole('alertdialog')).toHaveCount(0);
  await submit(page, 'Add');
  await expectAccessible(page);
  await submit(page, 'Create');
  await expect(row(page, 'Book the van')).toContainText('An entry is created, Create an entry, Write a comment');

  const loan = await makeEntry(ada, loans, 'Fog horn', { [`${arrives.uuid}_date`]: '2031-03-20' });
  const getEntries = () => ask(ada, 'POST', `lists/${plan.id}/entries/filter`, { filter: null });
  await expect.poll(getEntries).toHaveLength(2);
  // The list now has two entries, and the one that is not the light test was made by the
  // automation.
  const task = (await getEntries()).find(({ uuid }: { uuid: string }) => uuid !== lightTest.uuid);
  expect(task).toMatchObject({
    displayString: 'Collect Fog horn by van now',
    [`${fields.area.uuid}_categories_sort`]: [{ name: 'Transport' }],
    [`${fields.owner.uuid}_persons`]: [ada.id],
    [`${fields.due.uuid}_date`]: '2031-03-06',
    [`${fields.opening.uuid}_date`]: expect.stringMatching(/^\d{4}-\d\d-1[456]/),
    [`${fields.cost.uuid}_number`]: 180.5,
    [`${fields.insured.uuid}_checked`]: true,
    [`${fields.page.uuid}_link`]: 'https://example.com/',
    [`${fields.loan.uuid}_references`]: [loan.uuid],
    [`${fields.waits.uuid}_tags`]: { [lightTest.uuid]: { type: 'sf', lag: '-2 day' } },
  });
  const { activities } = await ask(ada, 'GET', `lists/${plan.id}/entries/${task.id}/activities`);
  // The inserted date is written out as a formatted date within the text, and the line break is
  // kept.
  expect(activities[0].message).toBe('Booked.\nIt arrives on 03/20/2031, early');

  await clickAndWait(row(page, 'Book the van'), 1);
  await clickAndWait(row(page, 'Runs'), 1);
  await row(page, 'The automation ran successfully').click();
  // One for the trigger and one for each of the two actions.
  await expect(topDialog(page).getByText('Done', { exact: true })).toHaveCount(3);
  await expectAccessible(page);

  await page.goto(plan.path);
  await page.getByText('Collect Fog horn by van now').click();
  await expect(page.getByText('It arrives on')).toBeVisible();
  // The activity of an entry that an automation made leads to that automation, even from another
  // list than the one it belongs to.
  await page.getByText('created this entry').click();
  await row(page, 'Automation settings').click();
  await expect(topDialog(page).getByRole('textbox', { name: 'Name' })).toHaveValue('Book the van');
});

test('the message of an automation survives Escape and a reload', async ({ page, service }) => {
  const ada = await signUp(service, 'Ada');
  const loans = await makeList(ada, { name: 'Loans' });
  const message = () => topDialog(page).getByRole('textbox', { name: 'Comment' });
  // Control+End moves the cursor behind the existing text, so the new text is appended wherever
  // the click landed.
  async function write(text: string) {
    await message().click();
    await page.keyboard.press('Control+End');
    await page.keyboard.type(text);
  }
  async function openAutomation() {
    await page.getByRole('button', { name: 'Automations' }).click();
    // The row has to be there first, as the list may still be loading when its dialog opens.
    await expect(row(page, 'Greet')).toBeVisible();
    await clickAndWait(row(page, 'Greet'), 1);
  }
  await openAs(page, ada, loans.path);
  await page.getByRole('button', { name: 'Automations' }).click();
  await expect(topDialog(page).getByText('No automations yet.')).toBeVisible();
  await clickAndWait(row(page, 'New automation'), 1);
  await topDialog(page).getByRole('textbox', { name: 'Name' }).fill('Greet');
  await addTrigger(page, 'An entry is created');
  await submit(page, 'Done');
  await addAction(page, 'Write a comment');
  await write('Dear all');
  await submit(page, 'Add');
  await submit(page, 'Create');

  await clickAndWait(row(page, 'Greet'), 1);
  await clickAndWait(row(page, 'Write a comment'), 1);
  await write(', welcome');
  // This saves the step into the dialog of the automation, not yet on the service. That is why
  // Escape asks next, and why ", welcome" must still be there when the step is opened again.
  await submit(page, 'Save');
  await page.keyboard.press('Escape');
  await expect(page.getByRole('alertdialog')).toContainText('Save your changes?');
  await page.keyboard.press('Escape');
  await expect(page.getByRole('alertdialog')).toHaveCount(0);

  await clickAndWait(row(page, 'Write a comment'), 1);
  await write(' to the harbour');
  // The text is kept in the browser shortly after typing. A reload before that would lose it, and
  // the test would fail for the wrong reason.
  await expect.poll(() => page.evaluate(() => JSON.stringify(localStorage))).toContain('to the harbour');
  // The browser can ask whether to leave a page with changes. Accepting this lets the reload go
  // on, and the handler has to exist before it starts.
  page.on('dialog', (dialog) => void dialog.accept());
  await page.reload();
  await openAutomation();
  await clickAndWait(row(page, 'Write a comment'), 1);
  // The text has the part saved only in the dialog, ", welcome", as well as the part that was
  // never saved at all.
  await expect(message()).toHaveText('Dear all, welcome to the harbour');
  await submit(page, 'Save');
  // The first click saves the step, the second the automation. Only then may the text kept in the
  // browser be deleted.
  await submit(page, 'Save');
  expect(await page.evaluate(() => JSON.stringify(localStorage))).not.toContain('harbour');
  await page.reload();
  await openAutomation();
  await clickAndWait(row(page, 'Write a comment'), 1);
  // The browser has no copy any more, so the text now comes from the service.
  await expect(message()).toHaveText('Dear all, welcome to the harbour');
});

test('a message that a colleague changes or deletes meanwhile keeps the lines of both, or can be copied', async ({ page, service }) => {
  const ada = await signUp(service, 'Ada');
  const list = await makeList(ada, { name: 'Loans' });
  const path = `${await organizationOf(ada)}/automations`;
  const message = (text: string) => ({ type: 'template', values: [{ type: 'constant', value: text }] });
  // The fixed uuid makes both requests describe the same action, so the second one counts as a
  // change of its text and not as a new step.
  const toActions = (text: string) => [
    {
      uuid: 'a2c1b1f5-3f0e-4d53-9a8e-0a4b1a1b6c11',
      type: 'create-entry-comment-action',
      inputs: { entryIdentifiers: { type: 'automation-trigger-entry' }, message: message(text) },
    },
  ];
  const trigger = { type: 'created-entry-trigger', inputs: { listId: { type: 'constant', value: list.id } } };
  const { automation } = await ask(ada, 'POST', path, { name: 'Greet', trigger, actions: toActions('one\ntwo') });
  const own = `${path}/${automation.uuid}`;
  // A locator is evaluated at each use, so it can be defined before the page is open and then
  // always means the dialog on top.
  const input = topDialog(page).getByRole('textbox', { name: 'Comment' });
  await openAs(page, ada, list.path);
  await page.getByRole('button', { name: 'Automations' }).click();
  await expect(row(page, 'Greet')).toBeVisible();
  await clickAndWait(row(page, 'Greet'), 1);
  await clickAndWait(row(page, 'Write a comment'), 1);
  await input.click();
  await page.keyboard.press('Control+End');
  await page.keyboard.type(' by Ada');
  // Plays the part of the colleague. Starting from "one" and "two", this request changes both
  // lines, while the text in the dialog changes only the second.
  await ask(ada, 'PUT', own, { name: 'Welcome', actions: toActions('ONE\ntwo by Ben') });
  // The new name in the dialog behind shows that the change has arrived, so the save that follows
  // really meets two versions.
  await expect(page.getByRole('dialog', { name: 'Automation', exact: true }).getByRole('textbox', { name: 'Name' })).toHaveValue('Welcome');
  await submit(page, 'Save');
  await expect(page.locator('.tavrin-ui-toast')).toContainText('The text has both versions');
  await clickAndWait(row(page, 'Write a comment'), 1);
  // The first line was changed on one side only and is taken from there. The second was changed on
  // both, so both versions are kept, the colleague's first. The inner text is compared because
  // lines in separate elements would otherwise run together.
  await expect(input).toHaveText('ONE\ntwo by Ben\ntwo by Ada', { useInnerText: true });

  await input.click();
  await page.keyboard.press('Control+End');
  await page.keyboard.type(' again');
  await expect.poll(() => page.evaluate(() => JSON.stringify(localStorage))).toContain('Ada again');
  await ask(ada, 'DELETE', own);
  // There is nothing left to save the text to, so it is offered for copying, in the form it had
  // last.
  await expect(lostText(page, 'two by Ada again')).toHaveCount(1);
  await expect(topDialog(page).getByText('No automations yet.')).toBeVisible();
  // and not the text as it was before as well, which the dialog of the automation has
  expect((await lostText(page, 'two by Ada').allInnerTexts()).join().match(/by Ada/g)).toHaveLength(1);
});

test('a board column starts an automation that archives the cards moved there', async ({ page, service }) => {
  const ada = await signUp(service, 'Ada');
  const board = await makeBoard(ada, { Posters: { stage: 'To do' }, Labels: { stage: 'Done' } });
  await openAs(page, ada, board.path);
  await boardCell(page, 'Done').getByTitle('Column', { exact: true }).click();
  await clickAndWait(row(page, 'Create an automation'), 1);
  await topDialog(page).getByRole('textbox', { name: 'Name' }).fill('Clear away');
  // The column supplies the trigger: its list and a filter for its stage are already filled in.
  await expect(row(page, 'An entry comes to match a filter')).toContainText(/In Exhibition plan, to “.*Done.*”/);

  await clickAndWait(row(page, 'An entry comes to match a filter'), 1);
  await clickAndWait(row(page, 'Before the change'), 1);
  // Adds a condition on the entry as it was before the change. Posters fits it, because its title
  // has "Post" in it.
  await topDialog(page).getByRole('textbox').first().pressSequentially('Post');
  await clickAndWait(topDialog(page).getByTitle('Close'), -1);
  await expect(row(page, 'Before the change')).toContainText('Post');
  await submit(page, 'Done');

  // A click outside closes a step without changes, and asks before it discards changes.
  const comment = page.getByRole('textbox', { name: 'Comment' });
  // dialogs ignore clicks outside just after they have opened
  const clickOutsideUntil = (check: () => Promise<void>) => expect(() => page.mouse.click(5, 500).then(check)).toPass({ timeout: 30_000 });
  await addAction(page, 'Write a comment');
  // Each try waits only 2 seconds, which leaves room for several clicks within the 30 seconds.
  await clickOutsideUntil(() => expect(comment).toHaveCount(0, { timeout: 2000 }));
  await addAction(page, 'Write a comment');
  // With text in it, the step may no longer close by itself, and the click outside has to bring up
  // the question instead.
  await comment.pressSequentially('Gone');
  const discard = page.getByRole('alertdialog').getByRole('button', { name: 'Discard' });
  await clickOutsideUntil(() => expect(discard).toBeVisible({ timeout: 2000 }));
  await discard.click();
  await expect(comment).toHaveCount(0);

  await addAction(page, 'Archive an entry');
  await submit(page, 'Add');
  await button(topDialog(page), 'Create').click();
  // Coming from the board, no dialog may be left at the end, so the test looks for none at all and
  // not for one less.
  await expect(openDialogs(page)).toHaveCount(0);

  await board.update(ada, 'Posters', { stage: 'Done' });
  await expect(boardCard(page, 'Posters')).toBeHidden();
  // Labels was in this column from the start. It never came to match the filter, so it has to
  // stay.
  await expect(boardCard(page, 'Labels')).toBeVisible();
});

test('an automation that keeps failing shows the reason and stops, and can be reset, changed and deleted', async ({ page, service }) => {
  const ada = await signUp(service, 'Ada');
  const list = await makeList(ada, { name: 'Stock', titles: ['Postcards', 'Reorder'] });
  const stock = await makeField(ada, list, 'Left', 'Number');
  const path = `${await organizationOf(ada)}/automations`;
  await page.setViewportSize({ width: 1280, height: 800 });
  await openAs(page, ada, '/organization');
  await row(page, 'Automations').click();
  await clickAndWait(row(page, 'New automation'), 1);
  await topDialog(page).getByRole('textbox', { name: 'Name' }).fill('Reorder postcards');
  await addTrigger(page, 'An entry is changed');
  // Opened from the organization, the trigger has no list yet and cannot be confirmed until one is
  // chosen.
  await expect(button(topDialog(page), 'Done')).toBeDisabled();
  await choose(row(page, /^\s*List/), 'Stock');
  await expect(row(page, 'Watch all fields')).toContainText('Title, Left');
  await clickAndWait(row(page, 'Watch all fields'), 1);
  // Watching this field alone also keeps the automation from starting itself, as its action
  // changes a title in the same list.
  await row(page, 'Left').click();
  await submit(page, 'Done');
  await expect(row(page, 'Watch 1 field')).toBeVisible();
  await submit(page, 'Done');

  await addAction(page, 'Change an entry');
  // The action always changes the entry Reorder, whichever entry started the automation.
  await choose(button(topDialog(page), 'From a step'), 'Fixed');
  await choose(row(page, /^\s*List/), 'Stock');
  await choose(row(page, /^\s*Entry/), 'Reorder');
  const title = await setField(page, 'Title');
  // In a narrow window the data is offered in two levels, first the step and then its fields. The
  // test goes in, back and in again, and then returns to the wide window.
  await page.setViewportSize({ width: 600, height: 800 });
  await clickAndWait(button(title, 'Insert data'), 1);
  await row(page, 'An entry is changed').click();
  await expect(row(page, 'Left')).toBeVisible();
  await button(topDialog(page), 'Back').click();
  await row(page, 'An entry is changed').click();
  await clickAndWait(row(page, 'Left'), -1);
  await page.keyboard.type(' left');
  await submit(page, 'Add');
  await page.setViewportSize({ width: 1280, height: 800 });

  // Only the first request is aborted. The dialog has to stay open with all its input, so that the
  // second click on Create succeeds.
  await page.route('**/automations', (route) => route.abort(), { times: 1 });
  await button(topDialog(page), 'Create').click();
  await expect(page.getByText('The automation could not be created')).toBeVisible();
  await submit(page, 'Create');

  // Relies on the entries coming back in the order in which the titles were given.
  const [postcards, reorder] = await ask(ada, 'POST', `lists/${list.id}/entries/filter`, { filter: null });
  const setStock = (left: number) => ask(ada, 'PUT', `lists/${list.id}/entries/${postcards.id}`, { [`${stock.uuid}_number`]: left });
  const getAutomation = async () => (await ask(ada, 'GET', path)).automations[0];
  // One successful run comes first, which shows that the later errors are due to the archived
  // entry and not to the way the automation was built.
  await setStock(40);
  await expect
    .poll(async () => (await ask(ada, 'GET', `lists/${list.id}/entries/${reorder.id}`)).displayString)
    .toMatch(/^40(\.00)? left$/);
  // The entry is archived by this, so from now on each run of the action fails.
  await ask(ada, 'DELETE', `lists/${list.id}/entries/${reorder.id}`);
  // Every number differs from the one before, so each request is a real change. There are 13 of
  // them but the count ends at 11: the automation has been switched off by then, and the last two
  // start no run.
  for (let left = 13; left > 0; left--) await setStock(left);
  await expect.poll(getAutomation).toMatchObject({ consecutiveErrorCount: 11 });

  await page.goto('/organization');
  await row(page, 'Automations').click();
  await expect(row(page, 'Reorder postcards')).toContainText('Off');
  await row(page, 'All runs').click();
  await expect(topDialog(page).getByText('The automation failed')).toHaveCount(11);
  await expectAccessible(page);
  await row(page, 'The automation failed').click();
  await expect(row(page, 'The entry is archived and cannot be changed.')).toContainText('Failed');
  await button(topDialog(page), 'Back').click();
  // Waits until the details are gone, as the second Back could otherwise still hit the page that
  // is closing.
  await expect(topDialog(page).getByText('The entry is archived')).toHaveCount(0);
  await button(topDialog(page), 'Back').click();
  // each run also shows the name of its automation
  await expect(topDialog(page).getByText('The automation failed')).toHaveCount(0);

  await clickAndWait(row(page, 'Reorder postcards'), 1);
  // It cannot simply be switched on again; the errors have to be reset first.
  await expect(row(page, 'Switched on')).toBeDisabled();
  await expectAccessible(page);
  await button(topDialog(page), 'Reset errors').click();
  await expect(row(page, 'Switched on')).toBeEnabled();
  // The reset takes effect at once. It still holds although the dialog is left with Cancel, as the
  // row then says On.
  await submit(page, 'Cancel');
  await expect(row(page, 'Reorder postcards')).toContainText('On');

  await clickAndWait(row(page, 'Reorder postcards'), 1);
  await choose(button(topDialog(page), 'Options of: Change an entry'), 'Duplicate');
  const [request] = await Promise.all([page.waitForRequest((sent) => sent.method() === 'PUT'), submit(page, 'Save')]);
  // Only what has changed is sent, so the name and the trigger are absent. The two actions are the
  // original and its copy.
  expect(request.postDataJSON()).toEqual({ actions: [expect.anything(), expect.anything()] });

  await clickAndWait(row(page, 'Reorder postcards'), 1);
  await clickAndWait(row(page, 'Delete this automation'), 1);
  await button(topDialog(page), 'Delete').click();
  await expect(page.getByText('No automations yet.')).toBeVisible();
});
