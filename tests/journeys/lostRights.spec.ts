import type { Page } from '@playwright/test';
import { viewTypes } from '../../src/shared/constants/views';
import { expectAccessible } from '../fixtures/accessibility';
import { clickAndWait, front, openDialogs, row, topDialog } from '../fixtures/dialogs';
import { makeForm } from '../fixtures/forms';
import { expect, test } from '../fixtures/journey';
import { makeField, makeList, makeView, shareList, type TestList } from '../fixtures/lists';
import { details, field, lostTexts, openAs, titles } from '../fixtures/screens';
import { ask, meet, signUp, type TestService, type TestUser } from '../fixtures/service';

const button = (page: Page, name: string) => front(page).getByRole('button', { name, exact: true }).filter({ visible: true }).last();
const textbox = (page: Page, name: string) => topDialog(page).getByRole('textbox', { name, exact: true });
/** What is typed can be copied, and nothing else is reported. */
async function expectOffer(page: Page, text: string) {
  await expect(lostTexts(page)).toContainText(text);
  await expect(lostTexts(page).getByText('Copy')).toBeVisible();
  await expect(page.getByRole('alertdialog')).toHaveCount(0);
}

interface Place {
  /** Makes what the dialog is about. Returns the URL path of its page. */
  make?(ada: TestUser, list: TestList, ben: TestUser): Promise<string>;
  /** Opens the dialog and returns the text field. */
  open(page: Page): Promise<ReturnType<typeof textbox>>;
  /** Deletes what the dialog is about. */
  remove?(ada: TestUser, list: TestList): Promise<unknown>;
}

type Named = { id: number; uuid: string; name: string; shortId: string };
const findNamed = async (ada: TestUser, path: string, name: string) =>
  ((await ask(ada, 'GET', path)) as Named[]).find((candidate) => candidate.name === name) as Named;
const findStage = (ada: TestUser, list: TestList) => findNamed(ada, `lists/${list.id}/elements`, 'Stage');
const removeStage = async (ada: TestUser, list: TestList) =>
  ask(ada, 'DELETE', `lists/${list.id}/elements/${(await findStage(ada, list)).id}`);

async function makeFilter(user: TestUser, list: TestList, isPublic: boolean) {
  const { id } = await ask(user, 'POST', `users/me/lists/${list.id}/filters`, { name: 'Old', isPublic, filterTree: {} });
  return makeView(user, list, viewTypes.LIST, 'Old', { filterId: id });
}

async function openListSettings(page: Page) {
  await button(page, 'List settings').click();
  return topDialog(page);
}

const places: Record<string, Place> = {
  'a field': {
    async open(page) {
      await titles(page).first().click();
      await field(page, 'Stage').getByText('Stage').first().click();
      return textbox(page, 'Name');
    },
  },
  'the menu of a field': {
    make: (ada, list) => makeView(ada, list, viewTypes.TABLE, 'Table'),
    async open(page) {
      await page.getByTitle('Stage', { exact: true }).first().hover();
      await page.getByTitle('Options for Stage').click();
      return topDialog(page).getByRole('textbox').first();
    },
    remove: removeStage,
  },
  'a field, from its menu': {
    make: (ada, list) => makeView(ada, list, viewTypes.TABLE, 'Table'),
    async open(page) {
      await page.getByTitle('Stage', { exact: true }).first().hover();
      await page.getByTitle('Options for Stage').click();
      await row(page, 'Field settings').click();
      return textbox(page, 'Description');
    },
    remove: removeStage,
  },
  'the menu of a column': {
    async make(ada, list) {
      return makeView(ada, list, viewTypes.KANBAN, 'Board', { sortByX: (await findStage(ada, list)).shortId });
    },
    async open(page) {
      await button(page, 'Column').click();
      return textbox(page, 'Name');
    },
    async remove(ada, list) {
      const { id, elementData } = (await findStage(ada, list)) as Named & { elementData: { predefinedCategories: object[] } };
      const [label] = elementData.predefinedCategories;
      const predefinedCategories = [{ ...label, deprecated_at: new Date().toISOString() }];
      await ask(ada, 'PUT', `lists/${list.id}/elements/${id}`, { elementData: { predefinedCategories } });
    },
  },
  'a view': {
    make: (ada, list) => makeView(ada, list, viewTypes.TABLE, 'Table'),
    async open(page) {
      await button(page, 'View options').click();
      return topDialog(page).getByRole('textbox').first();
    },
    remove: async (ada, list) =>
      ask(ada, 'DELETE', `lists/${list.id}/views/${(await findNamed(ada, `users/me/lists/${list.id}/views`, 'Table')).uuid}`),
  },
  'a saved filter': {
    make: (ada, list) => makeFilter(ada, list, true),
    async open(page) {
      await page.locator('tavrin-list-filter-toggle').getByRole('button').first().click();
      await button(page, 'Edit').click();
      return textbox(page, 'Name');
    },
    remove: async (ada, list) =>
      ask(ada, 'DELETE', `lists/${list.id}/filters/${(await findNamed(ada, `users/me/lists/${list.id}/filters`, 'Old')).id}`),
  },
  'a question of a form': {
    make: async (ada, list) => (await makeForm(ada, list)).path,
    async open(page) {
      await button(page, 'Add a question or a text').click();
      await topDialog(page).getByText('Number', { exact: true }).click();
      return page.getByRole('dialog', { name: 'Number' }).getByRole('textbox', { name: 'Title' });
    },
  },
  'a label that is not added yet': {
    make: async (ada, list) => (await makeForm(ada, list)).path,
    async open(page) {
      await button(page, 'Add a question or a text').click();
      await topDialog(page).getByText('Labels', { exact: true }).click();
      return textbox(page, 'Add a label');
    },
  },
  'the description of a list': {
    open: async (page) => (await openListSettings(page)).getByRole('textbox', { name: 'Description' }),
  },
  'the name of a list': { open: async (page) => (await openListSettings(page)).locator('.tavrin-hub__name') },
};

/** Ben opens a dialog about Ada's list, and types into it. */
async function typeAsBen(page: Page, service: TestService, { make, open }: Place, typed = ' of the harbour') {
  const [ada, ben] = [await signUp(service, 'Ada'), await signUp(service, 'Ben')];
  const list = await makeList(ada, { titles: ['Boiler'] });
  const predefinedCategories = [{ uuid: crypto.randomUUID(), name: 'Done', colorHex: '#3a6ea5' }];
  await makeField(ada, list, 'Stage', 'Categories', { predefinedCategories });
  const access = await shareList(ada, list, ben);
  await openAs(page, ben, (await make?.(ada, list, ben)) ?? list.path);
  await (await open(page)).click();
  await page.keyboard.press('End');
  await page.keyboard.type(typed);
  return { ada, list, access };
}

for (const [name, place] of Object.entries(places).filter(([, { remove }]) => remove))
  test(`${name}: what is typed can be copied if a colleague deletes it`, async ({ page, service }) => {
    const { ada, list } = await typeAsBen(page, service, place);
    await place.remove?.(ada, list);
    await expectOffer(page, 'of the harbour');
    await expect(page.locator('.tavrin-ui-toast')).toHaveCount(1);
    // the button of the filter also has a menu without a saved filter
    if (name !== 'a saved filter') await expect(openDialogs(page)).toHaveCount(0);
  });

for (const [name, place] of Object.entries(places))
  test(`${name}: what is typed can be copied if the right to save it ends`, async ({ page, service }) => {
    const { ada, list, access } = await typeAsBen(page, service, place);
    await ask(ada, 'PUT', `lists/${list.id}/accesses/${access.uuid}`, { roleId: 'readOnlyListUser' });
    await expectOffer(page, 'of the harbour');
    if (name === 'a field') {
      await expectAccessible(page);
      await button(page, 'Cancel').click();
      await expect(details(page)).toBeVisible();
    }
  });

test('automations and workspaces: what is typed can be copied if the right to save it ends', async ({ page, service }) => {
  const [ada, ben] = [await signUp(service, 'Ada'), await signUp(service, 'Ben')];
  const list = await makeList(ada, { titles: ['Boiler'] });
  const { organizationId } = await ask(ada, 'GET', 'users/me');
  await meet(ada, ben);
  const role = { uuid: crypto.randomUUID(), userId: (await ask(ben, 'GET', 'users/me')).id, roleId: 'organizationAdmin' };
  await ask(ada, 'POST', `organizations/${organizationId}/accesses`, role);
  const member = { uuid: crypto.randomUUID(), userUUID: await meet(ada, ben), roleId: 'workspaceAdmin' };
  const { access } = await ask(ada, 'POST', `workspaces/${list.workspaceId}/accesses`, member);
  const setRole = (roleId: string) => ask(ada, 'PUT', `organizations/${organizationId}/accesses/${role.uuid}`, { roleId });
  const dismiss = async () => {
    await lostTexts(page).getByText('Discard').click();
    await expect(page.locator('.tavrin-ui-toast')).toHaveCount(0);
  };
  await openAs(page, ben, list.path);

  await button(page, 'Automations').click();
  await clickAndWait(row(page, 'New automation'), 1);
  await textbox(page, 'Name').pressSequentially('Book the van');
  await setRole('organizationUser');
  await expectOffer(page, 'Book the van');
  await dismiss();

  await page.getByTitle('Lists of this workspace').click();
  await topDialog(page).getByTitle('Workspace settings').click();
  // the page beside the name opens last, and takes the focus
  await expect(row(page, 'Export as JSON')).toBeVisible();
  await textbox(page, 'Name').pressSequentially('Harbour');
  await ask(ada, 'PUT', `workspaces/${list.workspaceId}/accesses/${access.id}`, { roleId: 'readOnlyWorkspaceUser' });
  await expectOffer(page, 'Harbour');
  await dismiss();

  await ask(ada, 'PUT', `workspaces/${list.workspaceId}/accesses/${access.id}`, { roleId: 'workspaceAdmin' });
  await textbox(page, 'Description').pressSequentially('Boats and cranes');
  await ask(ada, 'PUT', `workspaces/${list.workspaceId}/accesses/${access.id}`, { roleId: 'readOnlyWorkspaceUser' });
  await expectOffer(page, 'Boats and cranes');
  await dismiss();

  await ask(ada, 'PUT', `workspaces/${list.workspaceId}/accesses/${access.id}`, { roleId: 'workspaceAdmin' });
  await textbox(page, 'Description').pressSequentially('Nets and ropes');
  await ask(ada, 'DELETE', `workspaces/${list.workspaceId}`, {});
  await expect(lostTexts(page).getByText('Nets and ropes')).toHaveCount(1);
  await expect(openDialogs(page)).toHaveCount(0);
  await expect(page.getByRole('alertdialog')).toHaveCount(0);
});

test('a new list: its name can be copied if the right to create lists ends', async ({ page, service }) => {
  const [ada, ben] = [await signUp(service, 'Ada'), await signUp(service, 'Ben')];
  const { workspaceId } = await makeList(ada);
  const member = { uuid: crypto.randomUUID(), userUUID: await meet(ada, ben), roleId: 'workspaceAdmin' };
  const { access } = await ask(ada, 'POST', `workspaces/${workspaceId}/accesses`, member);
  await openAs(page, ben, '/');
  await button(page, 'New list').click();
  await topDialog(page).getByText('Start with an empty list').click();
  await textbox(page, 'Name').fill('Harbour');
  await ask(ada, 'PUT', `workspaces/${workspaceId}/accesses/${access.id}`, { roleId: 'readOnlyWorkspaceUser' });
  await expectOffer(page, 'Harbour');
  await expect(openDialogs(page)).toHaveCount(0);
});

test('the description of a list: what is typed can be copied if the list is no longer shared', async ({ page, service }) => {
  const [ada, ben] = [await signUp(service, 'Ada'), await signUp(service, 'Ben')];
  const list = await makeList(ada);
  const access = await shareList(ada, list, ben);
  await openAs(page, ben, list.path);
  await (await openListSettings(page)).getByRole('textbox', { name: 'Description' }).pressSequentially('Boats and cranes');
  await ask(ada, 'DELETE', `lists/${list.id}/accesses/${access.uuid}`);
  await expect(lostTexts(page)).toContainText('Boats and cranes');
  await expect(openDialogs(page)).toHaveCount(0);
  // a refused change would be reported shortly after
  await page.waitForTimeout(2000);
  await expect(page.getByRole('alertdialog')).toHaveCount(0);
});

test('the menu of a column: what is typed can be copied if the list is no longer shared', async ({ page, service }) => {
  const { ada, list, access } = await typeAsBen(page, service, places['the menu of a column']);
  await ask(ada, 'DELETE', `lists/${list.id}/accesses/${access.uuid}`);
  await expect(lostTexts(page)).toContainText('Done of the harbour');
  await expect(openDialogs(page)).toHaveCount(0);
});

test('a question of a form: all that is typed can be copied if the list is archived', async ({ page, service }) => {
  const { ada, list } = await typeAsBen(page, service, places['a question of a form']);
  await textbox(page, 'Description').pressSequentially('In metres');
  await ask(ada, 'DELETE', `lists/${list.id}`, {});
  await expect(lostTexts(page)).toContainText('Number of the harbour');
  await expect(lostTexts(page)).toContainText('In metres');
  await expect(openDialogs(page)).toHaveCount(0);
});

test('a saved filter: a name that was not changed is not offered if the list is no longer shared', async ({ page, service }) => {
  const { ada, list, access } = await typeAsBen(page, service, places['a saved filter'], '');
  await ask(ada, 'DELETE', `lists/${list.id}/accesses/${access.uuid}`);
  await expect(page.getByText('you no longer have access')).toBeVisible();
  await expect(lostTexts(page)).toHaveCount(0);
  await expect(openDialogs(page)).toHaveCount(0);
});

test('a private filter: what is typed can be copied if the list is no longer shared', async ({ page, service }) => {
  const make: Place['make'] = (_ada, list, ben) => makeFilter(ben, list, false);
  const { ada, list, access } = await typeAsBen(page, service, { ...places['a saved filter'], make });
  await ask(ada, 'DELETE', `lists/${list.id}/accesses/${access.uuid}`);
  await expect(lostTexts(page)).toContainText('Old of the harbour');
  await expect(openDialogs(page)).toHaveCount(0);
});

test('what a viewer cannot save closes when the right ends, and the rest stays open', async ({ page, service }) => {
  const { ada, list, access } = await typeAsBen(page, service, {
    async open(page) {
      await titles(page).first().click();
      await details(page).getByText('Add a field').click();
      return textbox(page, 'Name');
    },
  });
  const setRole = (roleId: string) => ask(ada, 'PUT', `lists/${list.id}/accesses/${access.uuid}`, { roleId });
  await setRole('readOnlyListUser');
  await expectOffer(page, 'of the harbour');
  await expect(page.getByRole('dialog', { name: 'New field' })).toHaveCount(0);

  await setRole('listAdmin');
  await field(page, 'Stage').getByText('No label').click();
  const labels = details(page).getByPlaceholder('Find or create');
  await expect(labels).toBeVisible();
  await setRole('readOnlyListUser');
  await expect(field(page, 'Stage').getByText('No label')).toBeVisible();

  await setRole('listAdmin');
  await openListSettings(page);
  await row(page, 'Members').click();
  await row(page, 'Add somebody to the list').click();
  const search = topDialog(page).getByPlaceholder('Name or e-mail address');
  await expect(search).toBeVisible();
  await setRole('readOnlyListUser');
  await expect(search).toHaveCount(0);
  await expect(topDialog(page).getByText('Viewer')).toBeVisible();
});
