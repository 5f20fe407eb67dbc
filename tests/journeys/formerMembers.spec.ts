/*
 * Checks through the browser what stays visible and editable after two people lose access to a
 * list that still holds their tasks. The setup function builds the project over the service and
 * returns a function that removes both accesses, so a test can add tasks or an automation while
 * they are still members and only then let them leave. The pages are opened as Ada, who remains.
 * Where a result has to be stored, the owners are read back from the service instead of being
 * judged by the screen.
 */
import type { Page } from '@playwright/test';
import {
  buildAutomationTriggerEntryExpression,
  buildConstantExpression,
  buildEntryPrototypeExpression,
  buildPersonsElementValueExpression,
} from '../../src/shared/automations/expressions';
import { buildCreatedEntryTrigger, buildUpdateEntryAction } from '../../src/shared/automations/steps';
import { CODES } from '../../src/shared/records';
import { boardCell } from '../fixtures/board';
import { drag, pointOf } from '../fixtures/calendar';
import { clickAndWait, front, row, topDialog } from '../fixtures/dialogs';
import { openEdition } from '../fixtures/editions';
import { expect, test } from '../fixtures/journey';
import { makeField, makeView, shareList, type TestField } from '../fixtures/lists';
import { makeProject } from '../fixtures/projects';
import { titles } from '../fixtures/screens';
import { ask, signUp, type TestService } from '../fixtures/service';

/**
 * Takes the last match, because several buttons in front can share a name and Playwright refuses
 * to click an ambiguous locator. The exact option matters only for strings; it is ignored for a
 * regular expression such as /^Group by/.
 */
const button = (page: Page, name: string | RegExp) => front(page).getByRole('button', { name, exact: true }).last();

/** Creates a project in which Grace and Linus had tasks before they left. */
async function makeAbandonedProject(service: TestService) {
  // The sign-ups run in parallel, but Promise.all keeps the input order, so the names still match
  // the destructured users.
  const [ada, grace, linus] = await Promise.all(['Ada', 'Grace', 'Linus'].map((name) => signUp(service, name)));
  const project = await makeProject(ada, 'Harbour wall');
  const accesses = [await shareList(ada, project, grace), await shareList(ada, project, linus)];
  // The resource planning checks depend on these numbers: 16 hours for Grace and 9 for Linus.
  await project.addTask('Lay the stones', { people: [grace], hours: 16, days: [0, 1] });
  await project.addTask('Survey the bed', { people: [linus], hours: 9 });
  await project.addTask('Get the permit', { people: [ada], hours: 4 });
  const fields: (TestField & { name: string })[] = await ask(ada, 'GET', `lists/${project.id}/elements`);
  // Entries store the people under a key built from the uuid of this field, while the board view
  // is given its shortId.
  const assignedTo = fields.find(({ name }) => name === 'Assigned to')!;
  // Asks the service anew on each call, so it can be polled. The result maps titles to user ids,
  // at first 'Lay the stones' to [grace.id]. Tasks with equal titles would overwrite each other,
  // so titles must be unique within a project.
  const readOwners = async () => {
    const entries = await ask(ada, 'POST', `lists/${project.id}/entries/filter`, { filter: null });
    return Object.fromEntries(entries.map((entry: any) => [entry.displayString, entry[`${assignedTo.uuid}_persons`]]));
  };
  // Deletes just the accesses of Grace and Linus, one after the other; their tasks are not
  // touched. A test that shares the list with somebody else has to remove that access itself.
  const leave = async () => {
    for (const { uuid } of accesses) await ask(ada, 'DELETE', `lists/${project.id}/accesses/${uuid}`);
  };
  return { ada, grace, linus, project, assignedTo, readOwners, leave };
}

test('the work of people who have left keeps their names in charts, plans and boards', async ({ page, service }) => {
  const { ada, project, assignedTo, leave } = await makeAbandonedProject(service);
  await leave();
  const url = await openEdition(page, service, ada, 'corvano', '/bar-chart');
  const groups = page.locator('.tavrin-grouped-chart-group');
  // Every task has an owner, so this group would appear only if the people who left were no longer
  // counted as owners.
  await expect(groups.filter({ hasText: 'Not assigned' })).toHaveCount(0);
  for (const name of ['Ada', 'Grace', 'Linus']) await expect(groups.filter({ hasText: name })).toContainText('(1 task)');
  await button(page, 'Filter').click();
  await button(page, 'Add a condition').click();
  await button(page, 'People').click();
  await button(page, 'Add a person').click();
  await row(page, 'Grace').click();
  await expect(groups.filter({ hasText: 'Grace' })).toBeVisible();
  await expect(groups.filter({ hasText: 'Ada' })).toHaveCount(0);
  await page.goto(`${url}/resource-planning`);
  const people = page.locator('.tavrin-resource-planning__rows .tavrin-time-axis__fixed');
  // An array demands exactly these rows in this order. The s flag lets the dot also match line
  // breaks between a name and its hours.
  await expect(people).toHaveText([/Not assigned/, /Ada/, /Grace.*16h/s, /Linus.*9h/s]);
  await clickAndWait(button(page, '3 of 3 people'), 1);
  await row(page, 'Users').click();
  // All three people are selected at first, so this click takes Linus out, which leaves 2 of 3.
  await row(page, 'Linus').click();
  await button(page, 'Back').click();
  await expect(row(page, 'Users')).toContainText('Linus');
  await clickAndWait(button(page, 'Done'), -1);
  await expect(people).toHaveText([/Not assigned/, /Ada/, /Grace/]);
  await expect(button(page, '2 of 3 people')).toBeVisible();

  const { viewTypes } = CODES;
  for (const name of ['Subentries', 'Dependencies']) await makeField(ada, project, name, name);
  const timeline = await makeView(ada, project, viewTypes.GANTT, 'Timeline', { showResourcePlanning: true });
  await page.goto(url + timeline);
  // Again exactly three rows, so Linus, deselected on the planning page, has to be missing from
  // the workload of the Gantt view too.
  await expect(page.locator('.tavrin-gantt-view .tavrin-workload__user')).toHaveText([/Not assigned/, /Ada/, /Grace/]);
  const board = await makeView(ada, project, viewTypes.KANBAN, 'Board', { sortByX: assignedTo.shortId });
  await page.goto(url + board);
  for (const name of ['Ada', 'Grace', 'Linus']) await expect(boardCell(page, name)).toBeVisible();
});

test('the board of all lists has a column for people who have left, as long as they have open tasks', async ({ page, service }) => {
  const { ada, grace, project, readOwners, leave } = await makeAbandonedProject(service);
  const zoe = await signUp(service, 'Zoe');
  const { uuid } = await shareList(ada, project, zoe);
  // The only task of Zoe is done. She leaves as well, but without open work she must not get a
  // column below.
  await project.addTask('Draw the plan', { people: [zoe], stage: 'Done' });
  // Has to be created before the two leave, as the server would not accept Grace afterwards. With
  // two owners, the task appears in both columns.
  await project.addTask('Order the stones', { people: [ada, grace] });
  await leave();
  await ask(ada, 'DELETE', `lists/${project.id}/accesses/${uuid}`);
  await openEdition(page, service, ada, 'corvano', '/board');
  await button(page, /^Group by/).click();
  await button(page, 'People').click();
  const board = page.locator('.tavrin-generic-kanban');
  await expect(board.locator('.tavrin-generic-kanban__name')).toHaveText(['Not assigned', 'Ada', 'Grace', 'Linus']);
  await expect(board.getByRole('region', { name: 'Grace' }).locator('.tavrin-badge-heading')).toHaveText([
    'Lay the stones',
    'Order the stones',
  ]);

  // The server does not assign people who have left. Only Grace would remain, and Ada would lose her task.
  const column = (name: string) => board.getByRole('region', { name });
  // Tasks can be added in the column of a member, but not in that of somebody who has left.
  await expect(column('Ada').locator('.tavrin-add-item-control')).toBeVisible();
  await expect(column('Linus').locator('.tavrin-add-item-control')).toHaveCount(0);
  await drag(page, await pointOf(column('Ada').getByText('Order the stones')), await pointOf(column('Linus'), { x: 80, y: 130 }));
  // A drop without effect leaves nothing to wait for. Once this later task shows up, the page has
  // handled a newer change, and the owners can be read without polling.
  await project.addTask('Mix the mortar', { people: [ada] });
  await expect(column('Ada').getByText('Mix the mortar')).toBeVisible();
  // Ignores the other tasks, but compares the array itself in full: both ids must still be there,
  // in this order.
  expect(await readOwners()).toMatchObject({ 'Order the stones': [ada.id, grace.id] });
});

test('tasks of somebody who has left can be filtered and handed over', async ({ page, service }) => {
  const { ada, linus, project, readOwners, leave } = await makeAbandonedProject(service);
  await leave();
  await openEdition(page, service, ada, 'corvano', project.path);
  await expect(titles(page)).toHaveCount(3);

  await button(page, '3 tasks').click();
  await button(page, 'Add a condition').click();
  await button(page, 'Assigned to').click();
  await button(page, 'Add a person').click();
  await expect(topDialog(page)).toContainText('No longer members');
  await row(page, 'Grace').click();
  await expect(titles(page)).toHaveText(['Lay the stones']);
  await page.keyboard.press('Escape');

  await page.getByRole('button', { name: 'List settings' }).click();
  // Only the filtered tasks are changed. The filter shows just 'Lay the stones', so the other two
  // must keep their owners.
  await button(page, 'Set a value in all shown tasks').click();
  const dialog = page.getByRole('dialog', { name: 'Change a field' });
  await dialog.getByRole('button', { name: /^Field/ }).click();
  await button(page, 'Assigned to').click();
  await dialog.getByRole('button', { name: /^Action/ }).click();
  await button(page, 'Replace').click();
  // The dialog has two such controls: the first takes the person to be replaced, the last the
  // replacement.
  await dialog.getByText('Add a person').first().click();
  await row(page, 'Grace').click();
  await dialog.getByText('Add a person').last().click();
  await expect(row(page, 'Ada')).toBeVisible();
  // People who have left can be searched for, but not newly assigned. Waiting for Ada first makes
  // sure that the choices are there before the absence of Linus is checked.
  await expect(topDialog(page)).not.toContainText('Linus');
  await row(page, 'Ada').click();
  await button(page, 'Change').click();
  // The confirmation has a button with the same name, so the search is limited to the alert
  // dialog.
  await page.getByRole('alertdialog').getByRole('button', { name: 'Change' }).click();
  // Compares all tasks, so it also proves that Linus keeps his task although he has left.
  await expect.poll(readOwners).toEqual({ 'Lay the stones': [ada.id], 'Survey the bed': [linus.id], 'Get the permit': [ada.id] });
});

test('an automation that assigns somebody who has left names them until somebody else is chosen', async ({ page, service }) => {
  const { ada, grace, project, assignedTo, readOwners, leave } = await makeAbandonedProject(service);
  const { organizationId } = await ask(ada, 'GET', 'users/me');
  // Created while Grace is still a member. Whenever an entry is created in this list, the action
  // writes [grace.id] into the field 'Assigned to' of that same entry.
  await ask(ada, 'POST', `organizations/${organizationId}/automations`, {
    name: 'Assign',
    trigger: buildCreatedEntryTrigger({ listId: project.id }),
    actions: [
      buildUpdateEntryAction({
        entryIdentifiers: buildAutomationTriggerEntryExpression(),
        entryPrototype: buildEntryPrototypeExpression([
          { elementUUID: buildConstantExpression(assignedTo.uuid), value: buildPersonsElementValueExpression([grace.id]) },
        ]),
      }),
    ],
  });
  await leave();
  await openEdition(page, service, ada, 'corvano', project.path);
  await page.getByRole('button', { name: 'Automations' }).click();
  await expect(row(page, 'Assign')).toBeVisible();
  await clickAndWait(row(page, 'Assign'), 1);
  await clickAndWait(row(page, 'Change an entry'), 1);
  const people = topDialog(page).getByRole('group', { name: 'Assigned to', exact: true });
  await expect(people).toContainText('Grace');
  // Choosing Ada has to replace Grace, not join her, which the next two checks on the group
  // confirm.
  await clickAndWait(people.getByRole('button', { name: 'Add a person' }), 1);
  await clickAndWait(row(page, 'Ada'), -1);
  await expect(people).toContainText('Ada');
  await expect(people).not.toContainText('Grace');
  // The action was opened from within the automation, so saving takes two clicks.
  await clickAndWait(button(page, 'Save'), -1);
  await clickAndWait(button(page, 'Save'), -1);
  // Added without people, so an owner can only come from the automation. It runs after the
  // creation, hence the polling.
  await project.addTask('Mix the mortar');
  await expect.poll(readOwners).toMatchObject({ 'Mix the mortar': [ada.id] });
});
