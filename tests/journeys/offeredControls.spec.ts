import type { Locator, Page } from '@playwright/test';
import { viewTypes } from '../../src/shared/constants/views';
import type { AppType, ListRoleId, WorkspaceRoleId } from '../../src/shared/records';
import { type Permission, roles } from '../../src/shared/roles';
import { drag, pointOf } from '../fixtures/calendar';
import { clickAndWait, openDialogs, row, topDialog } from '../fixtures/dialogs';
import { inEdition, openEdition } from '../fixtures/editions';
import { expect, test } from '../fixtures/journey';
import { makeEntry, makeField, makeList, makeView } from '../fixtures/lists';
import { withoutSharedWorker } from '../fixtures/network';
import { addLine, details, signIn, titles } from '../fixtures/screens';
import { ask, meet, signUp, type TestService } from '../fixtures/service';

type Role = Exclude<ListRoleId, 'listOwner' | 'writeOnlyListUser'> | Exclude<WorkspaceRoleId, 'workspaceOwner'> | 'visitor';
const everybody: Role[] = [
  'visitor',
  'readOnlyListUser',
  'commentOnlyListUser',
  'listContributor',
  'listUser',
  'listAdmin',
  'readOnlyWorkspaceUser',
  'commentOnlyWorkspaceUser',
  'workspaceContributor',
  'workspaceUser',
  'workspaceAdmin',
];

/** A control that changes data. It must be visible exactly if the user has its permission. */
interface Control {
  name: string;
  right: Permission;
  find(page: Page): Locator;
  /** Uses the control and everything that it opens. If missing, only the visibility is checked. */
  press?(control: Locator, page: Page): Promise<unknown>;
}

interface Place {
  name: string;
  /** Does nothing if the user is not offered the way there. The controls are then missing too. */
  open(page: Page): Promise<unknown>;
  controls: Control[];
  /** Visitors see other content there. */
  isForMembers?: boolean;
}

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true }).filter({ visible: true });
const tab = (page: Page, name: string) => page.locator('.tavrin-list-view-tabs .tavrin-ui-tab').and(page.getByTitle(name, { exact: true }));
/** Open dialogs, without panels that are part of the page, such as the form of a view. */
const overlays = (page: Page) => openDialogs(page).and(page.locator(':not(.tavrin-ui-dialog-window--inline)'));
async function openIfOffered(control: Locator) {
  if (!(await control.isVisible())) return;
  await control.click();
  await expect(overlays(control.page())).toHaveCount(1);
}
const openView = (name: string, content: string) => async (page: Page) => {
  // clicking the tab of the current view would open its options
  if (!(await page.locator(content).isVisible())) await tab(page, name).click();
  await expect(page.locator(content)).toBeVisible();
};
const openOptionsOf = (name: string, content: string) => async (page: Page) => {
  await openView(name, content)(page);
  await openIfOffered(button(page, 'View options'));
};

/** Finds a row in a menu whose button is visible to everybody. */
const inMenu = (name: string | RegExp) => (page: Page) => row(page, name);
const addLineOf = (content: string) => (page: Page) => page.locator(content).locator('.tavrin-add-item-control').first();

const places: Place[] = [
  {
    name: 'list',
    open: (page) => expect(page.locator('tavrin-list-view')).toBeVisible(),
    controls: [
      {
        name: 'add an entry',
        right: 'createListEntries',
        find: addLine,
        async press(line, page) {
          await line.fill('Bread');
          await page.keyboard.press('Enter');
        },
      },
      {
        name: 'make it a task list',
        right: 'updateList',
        find: (page) => button(page, 'Turn this list into a task list'),
        async press(hint, page) {
          await clickAndWait(hint, 1);
          await clickAndWait(topDialog(page).getByRole('button', { name: 'Enable' }), -1);
        },
      },
      { name: 'add a view', right: 'createListViews', find: (page) => button(page, 'New view') },
    ],
  },
  {
    name: 'table',
    open: openView('Table', 'tavrin-table-view'),
    controls: [
      { name: 'add an entry', right: 'createListEntries', find: (page) => button(page, 'New entry') },
      { name: 'add a field', right: 'createListElements', find: (page) => button(page, 'Add a field') },
    ],
  },
  {
    name: 'menu of a field',
    async open(page) {
      await openView('Table', 'tavrin-table-view')(page);
      await page.getByTitle('Stage', { exact: true }).first().hover();
      await clickAndWait(page.getByTitle('Options for Stage'), 1);
    },
    controls: [
      { name: 'rename', right: 'updateListElements', find: (page) => topDialog(page).getByRole('textbox') },
      { name: 'archive', right: 'deprecateListElements', find: inMenu(/^Archive/) },
    ],
  },
  {
    name: 'calendar',
    open: openView('Calendar', 'tavrin-calendar-view'),
    controls: [{ name: 'add an entry', right: 'createListEntries', find: (page) => button(page, /^Add on /).first() }],
  },
  {
    name: 'timeline',
    open: openView('Timeline', 'tavrin-gantt-view'),
    controls: [{ name: 'add an entry', right: 'createListEntries', find: addLineOf('tavrin-gantt-view') }],
  },
  {
    name: 'hierarchy',
    open: openView('Hierarchy', 'tavrin-hierarchy-view'),
    controls: [{ name: 'add an entry', right: 'createListEntries', find: addLineOf('tavrin-hierarchy-view') }],
  },
  {
    name: 'mind map',
    open: openView('Map', 'tavrin-mindmap-view-v2'),
    controls: [{ name: 'add a branch', right: 'createListEntries', find: (page) => button(page, 'Add a branch') }],
  },
  {
    name: 'wiki',
    open: openView('Wiki', 'tavrin-wiki-view'),
    controls: [
      { name: 'add a page', right: 'createListEntries', find: (page) => button(page, 'Add a page') },
      { name: 'edit the start page', right: 'createListViews', find: (page) => button(page, 'Edit') },
    ],
  },
  {
    name: 'gallery',
    open: openView('Gallery', 'tavrin-badge-view'),
    controls: [{ name: 'add an entry', right: 'createListEntries', find: (page) => button(page, 'Add') }],
  },
  { name: 'chart', open: openView('Chart', 'tavrin-graph-view'), controls: [] },
  {
    name: 'board',
    open: openView('Board', 'tavrin-kanban-view'),
    controls: [
      { name: 'add an entry', right: 'createListEntries', find: addLineOf('tavrin-kanban-view') },
      { name: 'add a column', right: 'updateListElements', find: (page) => button(page, 'Add a column') },
    ],
  },
  {
    name: 'menu of a column',
    async open(page) {
      await openView('Board', 'tavrin-kanban-view')(page);
      await openIfOffered(button(page, 'Column').first());
    },
    controls: [{ name: 'archive its entries', right: 'deprecateListEntries', find: (page) => row(page, /^Archive/) }],
  },
  {
    name: 'options of a view',
    open: openOptionsOf('Board', 'tavrin-kanban-view'),
    controls: [
      {
        name: 'delete the view',
        right: 'deprecateListViews',
        find: (page) => row(page, 'Delete'),
        async press(control, page) {
          await clickAndWait(control, 1);
          await topDialog(page).getByRole('button', { name: 'Delete' }).click();
          await expect(tab(page, 'Board')).toHaveCount(0);
        },
      },
    ],
  },
  {
    name: 'files',
    open: openView('Files', 'tavrin-files-view'),
    controls: [
      {
        name: 'upload',
        right: 'createListFiles',
        find: (page) => button(page, 'Upload files'),
        async press(control, page) {
          await control.click();
          await page
            .locator('.tavrin-ui-files-select__file-row input')
            .setInputFiles({ name: 'plan.txt', mimeType: 'text/plain', buffer: Buffer.from('x') });
          await expect(page.locator('.tavrin-file-tile')).toHaveCount(1);
        },
      },
    ],
  },
  {
    name: 'options of a form',
    isForMembers: true,
    open: openOptionsOf('Form', 'tavrin-form-view'),
    controls: [
      {
        name: 'duplicate',
        right: 'createListViews',
        find: (page) => row(page, 'Duplicate the form'),
        async press(control, page) {
          await clickAndWait(control, 1);
          await topDialog(page).getByRole('button', { name: 'Duplicate' }).click();
          await expect(tab(page, 'Form (copy)')).toBeVisible();
        },
      },
    ],
  },
  {
    name: 'lists of the workspace',
    open: (page) => clickAndWait(page.getByTitle('Lists of this workspace'), 1),
    controls: [{ name: 'add a list', right: 'createListsInWorkspace', find: (page) => row(page, 'New list') }],
  },
  {
    name: 'workspace settings',
    async open(page) {
      await clickAndWait(page.getByTitle('Lists of this workspace'), 1);
      await settleRights(page);
      const settings = topDialog(page).getByTitle('Workspace settings');
      if (!(await settings.isVisible())) return;
      await clickAndWait(settings, 1);
      await row(page, 'Members').click();
    },
    controls: [
      { name: 'rename', right: 'updateWorkspace', find: (page) => topDialog(page).getByRole('textbox', { name: 'Name', exact: true }) },
      { name: 'add somebody', right: 'createWorkspaceAccesses', find: (page) => row(page, 'Add somebody to the workspace') },
    ],
  },
  {
    name: 'list settings',
    open: (page) => openIfOffered(button(page, 'List settings')),
    controls: [
      { name: 'rename', right: 'updateList', find: (page) => topDialog(page).locator('.tavrin-hub__name') },
      { name: 'add-ons', right: 'updateList', find: (page) => row(page, 'Add-ons') },
    ],
  },
  {
    name: 'menu of selected entries',
    isForMembers: true,
    async open(page) {
      await openView('List', 'tavrin-list-view')(page);
      await page.keyboard.press('ControlOrMeta+a');
      await clickAndWait(button(page, /^\d selected$/), 1);
    },
    controls: [
      { name: 'duplicate', right: 'createListEntries', find: inMenu('Duplicate') },
      { name: 'set a value', right: 'updateListEntries', find: inMenu('Set a value') },
      { name: 'archive', right: 'deprecateListEntries', find: inMenu('Archive entries') },
    ],
  },
  {
    name: 'details of an entry',
    async open(page) {
      await openView('List', 'tavrin-list-view')(page);
      await titles(page).filter({ hasText: 'Milk' }).click();
      await expect(details(page)).toBeVisible();
    },
    controls: [
      { name: 'add a field', right: 'createListElements', find: (page) => details(page).getByText('Add a field') },
      { name: 'add a checklist', right: 'updateListEntries', find: (page) => details(page).getByText('Add a checklist') },
      {
        name: 'comment',
        right: 'createListActivities',
        find: (page) => details(page).getByRole('textbox', { name: 'Write a comment' }),
        async press(line, page) {
          await line.click();
          await page.keyboard.type('Two litres');
          await page.keyboard.press('Enter');
          await expect(details(page).getByText('Two litres')).toBeVisible();
        },
      },
    ],
  },
  {
    name: 'menu of an entry',
    open: (page) => openIfOffered(details(page).getByRole('button', { name: 'More', exact: true })),
    controls: [
      { name: 'duplicate', right: 'createListEntries', find: inMenu('Duplicate') },
      { name: 'archive', right: 'deprecateListEntries', find: inMenu('Archive') },
    ],
  },
  {
    name: 'people of an entry',
    isForMembers: true,
    open: (page) => openIfOffered(details(page).getByText('Add a person')),
    controls: [{ name: 'add a member', right: 'createListAccesses', find: (page) => row(page, 'Add a member') }],
  },
];

const otherViews = {
  Table: viewTypes.TABLE,
  Calendar: viewTypes.CALENDAR,
  Timeline: viewTypes.GANTT,
  Hierarchy: viewTypes.HIERARCHY,
  Map: viewTypes.MINDMAP_V2,
  Wiki: viewTypes.WIKI,
  Gallery: viewTypes.BADGE,
  Chart: viewTypes.GRAPH,
  Files: viewTypes.FILES,
  Form: viewTypes.FORM,
};

async function makePlan(service: TestService, role: Role) {
  const ada = await signUp(service, 'Ada');
  const list = await makeList(ada, { name: 'Plan' });
  const labels = { predefinedCategories: ['To do', 'Done'].map((name) => ({ uuid: crypto.randomUUID(), name, colorHex: '#3a6ea5' })) };
  const stage = await makeField(ada, list, 'Stage', 'Categories', labels);
  const [{ id }] = Reflect.get(stage, 'elementData').predefinedCategories;
  await makeEntry(ada, list, 'Eggs');
  await makeEntry(ada, list, 'Milk', { [`${stage.uuid}_categories`]: [id] });
  for (const category of ['Date', 'Subentries', 'Dependencies', 'Textfield', 'Number', 'Persons'])
    await makeField(ada, list, category, category);
  await makeView(ada, list, viewTypes.KANBAN, 'Board', { sortByX: stage.shortId });
  for (const [name, type] of Object.entries(otherViews)) await makeView(ada, list, type, name);
  if (role === 'visitor') {
    await ask(ada, 'PUT', `lists/${list.id}/publish`, {});
    return { list, member: null };
  }
  const member = await signUp(service, 'Zoe');
  const place = roles[role].scope === 'list' ? `lists/${list.id}` : `workspaces/${list.workspaceId}`;
  await ask(ada, 'POST', `${place}/accesses`, { uuid: crypto.randomUUID(), userUUID: await meet(ada, member), roleId: role });
  await ask(member, 'PUT', 'users/me/settings', { taskAddonInfoDismissed: false });
  return { list, member };
}

/** Waits until the page has loaded all permissions. They are loaded in the order of the requests, so this one is the last. */
const settleRights = (page: Page) =>
  page.evaluate(async () => {
    const injector = (window as any).angular.element(document.documentElement).injector();
    await injector.get('TavrinStore').accesses().load();
    await new Promise((resolve) => setTimeout(resolve, 100));
  });

const closeDialogs = (page: Page) =>
  expect(async () => {
    if ((await overlays(page).count()) > 0) await page.keyboard.press('Escape');
    await expect(overlays(page)).toHaveCount(0, { timeout: 1000 });
  }).toPass();

// the table shows all columns
test.use({ contextOptions: { reducedMotion: 'reduce' }, viewport: { width: 1700, height: 900 } });

for (const role of everybody) {
  test(`a ${role} is offered exactly the permitted controls, and the server refuses none of their requests`, async ({ page, service }) => {
    const { list, member } = await makePlan(service, role);
    const granted: readonly Permission[] = role === 'visitor' ? [] : roles[role].permissions;
    const refused: string[] = [];
    page.on('response', (response) => {
      const method = response.request().method();
      if (response.status() === 403) refused.push(`${method} ${new URL(response.url()).pathname}`);
    });
    await withoutSharedWorker(page);
    if (member) {
      await signIn(page, member);
      // follow a link in the app, which is faster than starting it again
      await page.locator(`a[href^="${list.path}"]`).first().click();
    } else await page.goto(list.path);

    await expect(tab(page, 'Files')).toBeVisible();
    await settleRights(page);
    const order = () =>
      page.locator('.tavrin-list-view-tabs .tavrin-ui-tab').evaluateAll((tabs) => tabs.map((each) => (each as HTMLElement).title));
    const before = await order();
    await drag(page, await pointOf(tab(page, 'Files')), await pointOf(tab(page, 'Form'), { x: -5 }));
    await settleRights(page);
    expect.soft((await order()).join() !== before.join(), 'a tab can be moved').toBe(granted.includes('reorderListViews'));

    for (const { name: place, open, controls, isForMembers } of places) {
      if (isForMembers && !member) continue;
      await open(page);
      await settleRights(page);
      for (const { name, right, find, press } of controls) {
        const control = find(page);
        const isOffered = granted.includes(right);
        await expect.soft(control, `${place}: ${name}`).toBeVisible({ visible: isOffered });
        if (isOffered) await press?.(control, page);
      }
      await closeDialogs(page);
    }

    expect(refused).toEqual([]);
  });
}

/** Ways to add entries in the views over many lists. */
const placesOverLists: { edition: AppType; view: string; open?(page: Page): Promise<unknown>; find(page: Page): Locator }[] = [
  { edition: 'corvano', view: 'Board', find: (page) => button(page, 'Add').first() },
  { edition: 'corvano', view: 'Board', find: (page) => addLine(page).first() },
  {
    edition: 'corvano',
    view: 'Dashboard',
    open: (page) => button(page, /^Open 1/).click(),
    find: (page) => button(page, 'Add a task'),
  },
  { edition: 'pemmo', view: 'Today', find: addLine },
  { edition: 'pemmo', view: 'Agenda', find: (page) => addLine(page).first() },
];

for (const role of ['readOnlyWorkspaceUser', 'workspaceUser'] as const) {
  test(`a ${role} is offered to add entries in views over many lists only if there is a list for them`, async ({ page, service }) => {
    const isOffered = (roles[role].permissions as readonly Permission[]).includes('createListEntries');
    const [ada, zoe] = [await signUp(service, 'Ada'), await signUp(service, 'Zoe')];
    const userUUID = await meet(ada, zoe);
    for (const edition of ['corvano', 'pemmo'] as const) {
      const list = await makeList(inEdition(ada, edition), { name: 'Plan', titles: ['Milk'] });
      await ask(ada, 'POST', `workspaces/${list.workspaceId}/accesses`, { uuid: crypto.randomUUID(), userUUID, roleId: role });
    }
    // without the inbox that Zoe may always write in
    await ask(zoe, 'POST', 'users/me/app-instances', { appType: 'pemmo' });
    const workspaces: { id: number; created_by: number }[] = await ask(zoe, 'GET', 'users/me/workspacesWithLists');
    for (const { id, created_by } of workspaces) if (created_by === zoe.id) await ask(zoe, 'DELETE', `workspaces/${id}`);
    let shown = '';
    for (const { edition, view, open, find } of placesOverLists) {
      if (shown.split(' ')[0] !== edition) await openEdition(page, service, zoe, edition);
      if (shown !== `${edition} ${view}`) {
        await page.getByRole('navigation', { name: 'Main navigation' }).getByRole('link', { name: view, exact: true }).click();
        await expect(page.getByRole('heading', { level: 1 })).toContainText(view);
      }
      shown = `${edition} ${view}`;
      await open?.(page);
      await settleRights(page);
      await expect.soft(find(page), shown).toBeVisible({ visible: isOffered });
    }
  });
}
