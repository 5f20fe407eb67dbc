import { readFile } from 'node:fs/promises';
import type { Page } from '@playwright/test';
import { viewTypes } from '../../src/shared/constants/views';
import { topDialog } from '../fixtures/dialogs';
import { expect, test } from '../fixtures/journey';
import { makeEntry, makeField, makeList, makeView, shareList } from '../fixtures/lists';
import { addLine, details, openAs, phone, signIn, titles, typeEntries } from '../fixtures/screens';
import { ask, meet, signUp, type TestUser } from '../fixtures/service';

/** Part of the name and value of every field that the member must not see. */
const withheld = /hush/i;

/** Creates a list with a visible and a hidden entry, and views based on hidden fields. */
async function shareWithRestrictions(owner: TestUser, member: TestUser) {
  const list = await makeList(owner);
  const labels = (name: string) => ({ predefinedCategories: [{ uuid: crypto.randomUUID(), name, colorHex: '#3a6ea5' }] });
  const stage = await makeField(owner, list, 'Stage', 'Categories', labels('Doing'));
  const when = await makeField(owner, list, 'When', 'Date');
  const { uuid: childListUUID } = await ask(owner, 'GET', `lists/${list.id}`);
  const related = await makeField(owner, list, 'Related', 'References', { childListUUID, multiple: true });
  await makeField(owner, list, 'Summary', 'Textfield');
  const note = await makeField(owner, list, 'Hush note', 'Textfield');
  const grade = await makeField(owner, list, 'Hush grade', 'Categories', labels('Hush label'));
  const review = await makeField(owner, list, 'Hush review', 'Date');
  const today = new Date().toISOString().slice(0, 10);
  const firstLabel = (field: object) => [Reflect.get(field, 'elementData').predefinedCategories[0].id];
  const values = {
    [`${stage.uuid}_categories`]: firstLabel(stage),
    [`${grade.uuid}_categories`]: firstLabel(grade),
    [`${when.uuid}_date`]: today,
    [`${review.uuid}_date`]: today,
    [`${note.uuid}_text`]: 'Hush money',
  };
  const secret = await makeEntry(owner, list, 'Hush day', values);
  const archived = await makeEntry(owner, list, 'Hush past', values);
  await ask(owner, 'DELETE', `lists/${list.id}/entries/${archived.uuid}`, {});
  const open = await makeEntry(owner, list, 'Open day', values);
  await ask(owner, 'PUT', `lists/${list.id}/entries/${open.uuid}`, { [`${related.uuid}_references`]: [secret.uuid] });
  const comment = (entry: { uuid: string }, message: string) =>
    ask(owner, 'POST', `users/me/lists/${list.id}/entries/${entry.uuid}/activities`, { uuid: crypto.randomUUID(), message });
  await comment(secret, 'Hush remark');
  await comment(open, 'Welcome');

  const elements: { id: number; isPrimary: boolean }[] = await ask(owner, 'GET', `lists/${list.id}/elements`);
  const isOpen = { elementId: elements.find(({ isPrimary }) => isPrimary)?.id, modus: 'contains', text: 'Open' };
  await ask(owner, 'POST', `lists/${list.id}/accesses`, {
    userUUID: await meet(owner, member),
    roleId: 'listUser',
    elementRestrictions: { mode: 'DENY_LIST', elementIds: [note.id, grade.id, review.id] },
    entryRestrictions: { filter: { AND: { TERMS: [isOpen] } } },
  });

  const views = [
    { name: 'Grid', element: 'tavrin-table-view', type: viewTypes.TABLE, settings: {} },
    { name: 'Grades', element: 'tavrin-kanban-view', type: viewTypes.KANBAN, settings: { sortByX: grade.shortId } },
    { name: 'Reviews', element: 'tavrin-calendar-view', type: viewTypes.CALENDAR, settings: { view: 'month', start: review.shortId } },
    { name: 'Pages', element: 'tavrin-wiki-view', type: viewTypes.WIKI, settings: { groupByElementShortId: grade.shortId } },
  ];
  for (const { name, type, settings } of views) await ask(owner, 'POST', `users/me/lists/${list.id}/views`, { name, type, settings });
  return { list, views };
}

const row = (page: Page, name: string | RegExp) => page.locator('.tavrin-hub').getByRole('button', { name });

test('a restricted member finds no hidden data in views, search, exports and activity', async ({ page, service }) => {
  const [ada, zoe] = [await signUp(service, 'Ada'), await signUp(service, 'Zoe')];
  const { list, views } = await shareWithRestrictions(ada, zoe);
  const expectNoLeak = async () => expect(await page.content()).not.toMatch(withheld);
  await signIn(page, zoe);
  await page.keyboard.press('Control+f');
  const search = page.getByRole('dialog', { name: 'Search' });
  await search.getByRole('searchbox').fill('day');
  await expect(search.getByText('Open day')).toBeVisible();
  await expectNoLeak();
  await search.getByRole('searchbox').fill('money');
  await expect(search.getByText('Nothing found')).toBeVisible();

  await page.goto(list.path);
  await page.getByText('Open day').click();
  await expect(details(page).getByText('Welcome')).toBeVisible();
  await expect(details(page).getByText('Unavailable entry')).toBeVisible();
  await expectNoLeak();
  await page.getByRole('region', { name: 'Open day' }).getByRole('button', { name: 'Close' }).click();

  for (const { name, element } of views) {
    await page.getByTitle(name, { exact: true }).first().click();
    await expect(page.locator(element).getByText('Open day').first()).toBeVisible();
    await expectNoLeak();
  }

  await page.getByRole('button', { name: 'List settings' }).click();
  for (const format of ['CSV', 'JSON']) {
    await row(page, `Export as ${format}`).click();
    await row(page, `Generate ${format}`).click();
    const download = page.waitForEvent('download');
    await row(page, /^Download$/).click();
    const exported = await readFile(await (await download).path(), 'utf8');
    expect(exported).toContain('Open day');
    expect(exported).not.toMatch(withheld);
    await row(page, /^Back$/).click();
  }
  await row(page, /^Activity$/)
    .first()
    .click();
  await expect(page.getByText('created the field Stage')).toBeVisible();
  await expectNoLeak();

  // The member's views use other fields instead. This change must not be saved for the owner.
  const stored = await ask(ada, 'GET', `users/me/lists/${list.id}/views`);
  expect(stored.slice(1)).toMatchObject(views.map(({ name, settings }) => ({ name, settings })));
});

test('a member whose rights change while typing loses nothing', async ({ page, service }) => {
  const [ada, zoe] = [await signUp(service, 'Ada'), await signUp(service, 'Zoe')];
  const list = await makeList(ada, { titles: ['Paint'] });
  const grade = await makeField(ada, list, 'Hush grade', 'Number');
  const { uuid } = await shareList(ada, list, zoe, 'listUser');
  await openAs(page, zoe, list.path);
  await page.getByText('Paint').click();
  await expect(details(page).getByText('Hush grade')).toBeVisible();
  await details(page).getByRole('heading').click();
  await page.keyboard.press('End');
  await page.keyboard.type(' the');
  const elementRestrictions = { mode: 'DENY_LIST', elementIds: [grade.id] };
  await ask(ada, 'PUT', `lists/${list.id}/accesses/${uuid}`, { elementRestrictions });
  await page.keyboard.type(' fence behind the house', { delay: 150 });
  await expect(details(page).getByText('Hush grade')).toBeHidden();
  await page.keyboard.press('Enter');
  await expect(details(page).getByRole('heading')).toHaveText('Paint the fence behind the house');
});

test('the line for new entries is only visible to members who may add entries', async ({ page, service }) => {
  const [ada, zoe] = [await signUp(service, 'Ada'), await signUp(service, 'Zoe')];
  const list = await makeList(ada, { titles: ['Milk'] });
  const uuid = crypto.randomUUID();
  const accesses = `workspaces/${list.workspaceId}/accesses`;
  await ask(ada, 'POST', accesses, { uuid, userUUID: await meet(ada, zoe) });
  await openAs(page, zoe, list.path);
  await expect(addLine(page)).toBeVisible();
  await ask(ada, 'PUT', `${accesses}/${uuid}`, { roleId: 'readOnlyWorkspaceUser' });
  await expect(addLine(page)).toBeHidden();
  await ask(ada, 'PUT', `${accesses}/${uuid}`, { roleId: 'workspaceUser' });
  await expect(addLine(page)).toBeVisible();
  await ask(ada, 'DELETE', `${accesses}/${uuid}`);
  await expect(page.getByText('Milk')).toHaveCount(0);
});

test('a restricted member is told that new and changed entries are hidden', async ({ page, service }) => {
  const [ada, zoe] = [await signUp(service, 'Ada'), await signUp(service, 'Zoe')];
  const { list } = await shareWithRestrictions(ada, zoe);
  await openAs(page, zoe, list.path);
  await expect(titles(page)).toHaveText(['Open day']);
  const toast = page.locator('.tavrin-ui-toasts-container');
  await addLine(page).fill('Open house');
  await page.keyboard.press('Enter');
  await expect(titles(page)).toHaveText(['Open house', 'Open day']);
  await addLine(page).fill('Closed night');
  await page.keyboard.press('Enter');
  await expect(toast).toContainText('“Closed night” was added, but your access to this list does not show it.');
  await expect(toast).not.toContainText('Open house');
  await expect(titles(page)).toHaveText(['Open house', 'Open day']);

  await titles(page).getByText('Open house').click();
  await details(page).getByText('Open house').first().click();
  await page.keyboard.press('Control+a');
  await page.keyboard.type('Private house');
  await page.keyboard.press('Enter');
  await expect(toast).toContainText('“Private house” was saved, but your access to this list no longer shows it.');
  await expect(titles(page)).toHaveText(['Open day']);

  await page.keyboard.press('Escape');
  await addLine(page).fill('Open night');
  await page.keyboard.press('Enter');
  await expect(titles(page)).toHaveText(['Open night', 'Open day']);
  await page.getByRole('button', { name: 'List settings' }).click();
  await page.getByRole('button', { name: 'Set a value in all shown entries' }).click();
  await page.getByRole('dialog', { name: 'Change a field' }).getByRole('textbox').fill('Closed');
  await page.getByRole('button', { name: 'Change', exact: true }).click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'Change' }).click();
  await expect(toast).toContainText('2 entries were saved, but your access to this list no longer shows them.');
});

test('a page that a restricted member adds to a wiki, and may not see, does not open the start page for writing', async ({
  page,
  service,
}) => {
  const [ada, zoe] = [await signUp(service, 'Ada'), await signUp(service, 'Zoe')];
  const { list } = await shareWithRestrictions(ada, zoe);
  await openAs(page, zoe, await makeView(ada, list, viewTypes.WIKI, 'Wiki'));
  await page.getByRole('button', { name: 'Add a page' }).click();
  await topDialog(page).getByRole('textbox').first().fill('Closed night');
  await page.keyboard.press('Enter');
  await expect(page.locator('.tavrin-ui-toasts-container')).toContainText('“Closed night” was added, but');
  await expect(page.getByText('This is the start page')).toBeVisible();
  await page.keyboard.type('Bring a torch');
  await expect(page.getByRole('button', { name: 'Save' })).toHaveCount(0);
});

test('a row that a restricted member adds to a table is created with its first value', async ({ page, service }) => {
  const [ada, zoe] = [await signUp(service, 'Ada'), await signUp(service, 'Zoe')];
  const { list } = await shareWithRestrictions(ada, zoe);
  const text = await makeField(ada, list, 'Text', 'Textfield');
  await ask(ada, 'PUT', `lists/${list.id}/elements/${text.id}`, { businessData: { textType: 'html' } });
  const readNew = async () => {
    const entries = await ask(ada, 'POST', `lists/${list.id}/entries/filter`, { filter: null });
    return entries.slice(2).map((entry: Record<string, unknown>) => entry[list.titleKey] ?? entry[`${text.uuid}_text`]);
  };
  await openAs(page, zoe, await makeView(ada, list, viewTypes.TABLE, 'Table'));
  await page.setViewportSize({ width: 2000, height: 900 });
  const addEntry = page.locator('.tavrin-collection-row--add-entry .tvi-add');
  await addEntry.click();
  await typeEntries(page, ['Open house', 'Garage', 'Open air', 'Attic']);
  await expect.poll(readNew).toEqual(['Open house', 'Garage', 'Open air', 'Attic']);

  // a row without a value is dropped
  await addEntry.click();
  await addEntry.click();
  await page.locator(`[role="gridcell"][list-element-uuid="${text.uuid}"]`).last().click();
  await expect(topDialog(page).getByRole('textbox')).toBeFocused();
  await page.keyboard.type('Cellar');
  await page.getByRole('gridcell', { name: 'Open day' }).click();
  await expect.poll(readNew).toEqual(['Open house', 'Garage', 'Open air', 'Attic', expect.stringContaining('Cellar')]);
});

test.describe('on a phone', () => {
  test.use(phone);
  test('a restricted member adds entries to a table by their title', async ({ page, service }) => {
    const [ada, zoe] = [await signUp(service, 'Ada'), await signUp(service, 'Zoe')];
    const { list } = await shareWithRestrictions(ada, zoe);
    await openAs(page, zoe, await makeView(ada, list, viewTypes.TABLE, 'Table'));
    for (const title of ['Open house', 'Garage']) {
      await page.locator('.tavrin-collection-row--add-entry').last().tap();
      await expect(topDialog(page).getByRole('textbox')).toBeFocused();
      await typeEntries(page, [title]);
      await expect(page.getByRole('dialog')).toHaveCount(0);
    }
    await expect(page.getByRole('gridcell', { name: 'Open house' })).toBeVisible();
    const entries = await ask(ada, 'POST', `lists/${list.id}/entries/filter`, { filter: null });
    expect(entries.slice(2).map((entry: Record<string, unknown>) => entry[list.titleKey])).toEqual(['Open house', 'Garage']);
  });
});

test('what a restricted member types does not go on in another entry when theirs leaves the entries that they see', async ({
  page,
  service,
}) => {
  const [ada, zoe] = [await signUp(service, 'Ada'), await signUp(service, 'Zoe')];
  const list = await makeList(ada);
  const { uuid: childListUUID } = await ask(ada, 'GET', `lists/${list.id}`);
  const tree = await makeField(ada, list, 'Steps', 'Subentries', { childListUUID });
  await makeField(ada, list, 'When', 'Date');
  await makeField(ada, list, 'After', 'Dependencies', { childListUUID });
  const hours = await makeField(ada, list, 'Hours', 'Number');
  const entryRestrictions = { filter: { AND: { TERMS: [{ elementId: hours.id, modus: 'greater_or_equal', numberFrom: 1 }] } } };
  await ask(ada, 'POST', `lists/${list.id}/accesses`, { userUUID: await meet(ada, zoe), roleId: 'listUser', entryRestrictions });
  for (const title of ['Dig', 'Plant', 'Water'])
    await makeEntry(zoe, list, title, { [`${hours.uuid}_number`]: 8, [`${tree.uuid}_connected`]: true });
  const stored = async () => {
    const entries = await ask(ada, 'POST', `lists/${list.id}/entries/filter`, { filter: null });
    return entries.map((entry: Record<string, unknown>) => `${entry[list.titleKey] ?? ''} ${entry[`${hours.uuid}_number`] ?? ''}`);
  };
  const row = (title: string) => page.getByRole('row').filter({ hasText: title });

  await openAs(page, zoe, await makeView(ada, list, viewTypes.TABLE, 'Table'));
  await page.getByRole('gridcell', { name: 'Water' }).click();
  await page.keyboard.press('Escape');
  await page.keyboard.press('ArrowDown');
  await page.keyboard.type('Prune\n');
  await expect(page.locator('.tavrin-ui-toasts-container')).toContainText(
    '“Prune” was added, but your access to this list does not show it',
  );
  await page.getByRole('gridcell', { name: 'Plant' }).click();
  await page.keyboard.type(' roses\n');
  await expect.poll(stored).toEqual(['Dig 8', 'Plant roses 8', 'Water 8', 'Prune ']);

  await page.goto(await makeView(ada, list, viewTypes.GANTT, 'Timeline'));
  await page.getByTitle('Visible columns').click();
  await page.getByRole('switch', { name: 'Hours' }).click();
  await page.keyboard.press('Escape');
  await row('Dig').getByText('8').click();
  await page.keyboard.type('0');
  await page.keyboard.press('Shift+Tab');
  await expect(row('Dig')).toHaveCount(0);
  await page.keyboard.type('Rake\n');
  await row('Water').getByText('8').click();
  await page.keyboard.type('5\n');
  await expect.poll(stored).toEqual(['Dig 0', 'Plant roses 8', 'Water 5', 'Prune ']);
});
