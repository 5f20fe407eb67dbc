/*
 * Drives workspaces through the browser while preparing and checking their data over the service's
 * API. All tests but the template reload one sign up a user first, and those about workspaces
 * build lists, members or views with `ask` before the page opens. The page is then clicked through
 * the hub, the archive, the view tabs or the template gallery. Changes that must reach the server
 * are mostly read back inside `expect.poll`, since the page may show them before the request is
 * finished.
 */
import { readFile } from 'node:fs/promises';
import type { Page } from '@playwright/test';
import { expectAccessible } from '../fixtures/accessibility';
import { front, topDialog } from '../fixtures/dialogs';
import { inEdition, openEdition } from '../fixtures/editions';
import { expect, test } from '../fixtures/journey';
import { makeList, shareList } from '../fixtures/lists';
import { openAs, phone, signIn, titles } from '../fixtures/screens';
import { ask, meet, password, signUp } from '../fixtures/service';

const hub = (page: Page) => page.locator('.tavrin-hub');
/**
 * A string matches any part of the accessible name, ignoring case. Pass an anchored expression
 * where one label contains another, or the click fails on several matches.
 */
const row = (page: Page, name: string | RegExp) => hub(page).getByRole('button', { name });
/**
 * Searches the whole page, as the alert dialog is not looked up inside the hub. It returns the
 * promise of the click, so callers have to await it.
 */
const confirm = (page: Page, name: string) => page.getByRole('alertdialog').getByRole('button', { name }).click();
const listNames = (page: Page) => page.locator('a .tavrin-list-badge__name');

test('renames, exports, duplicates and deletes a workspace in its hub', async ({ page, service }) => {
  const mara = await signUp(service, 'Mara');
  const { workspaceId } = await makeList(mara, { titles: ['Milk'] });
  const archived = await ask(mara, 'POST', `workspaces/${workspaceId}/lists`, { name: 'Old chores' });
  // Deleting a list this way only archives it; the Archived tab below still shows it.
  await ask(mara, 'DELETE', `lists/${archived.id}`, {});
  await signIn(page, mara);
  await page.getByRole('button', { name: 'Household' }).click();
  await expect(row(page, 'Members 1 member')).toBeVisible();
  // Enter is never pressed in the description. Filling the name next moves the focus away, and the
  // poll below checks that both values were saved.
  await hub(page).getByLabel('Description').fill('Chores');
  await hub(page).getByRole('textbox', { name: 'Name' }).fill('Our home');
  await page.keyboard.press('Enter');
  await expect.poll(() => ask(mara, 'GET', `workspaces/${workspaceId}`)).toMatchObject({ name: 'Our home', description: 'Chores' });
  await expectAccessible(page);

  await row(page, 'Export as JSON').click();
  await row(page, 'Generate JSON').click();
  // The wait has to start before the click, or a quick download would be missed.
  const download = page.waitForEvent('download');
  await row(page, 'Download').click();
  // The file is named after the new name of the workspace, with the space replaced: 'Our home'
  // gives 'Our_home.json'.
  expect((await download).suggestedFilename()).toBe('Our_home.json');
  const exported = await readFile(await (await download).path(), 'utf8');
  // Parsing fails on invalid JSON; turning it back into text finds the item without depending on
  // the structure of the export.
  expect(JSON.stringify(JSON.parse(exported))).toContain('Milk');
  await expectAccessible(page);

  await row(page, 'Activity').click();
  await hub(page).getByRole('textbox', { name: 'Write a comment' }).fill('Welcome home');
  await page.keyboard.press('Enter');
  await expect(hub(page).locator('tavrin-activities').getByText('Welcome home')).toBeVisible();
  await expectAccessible(page);

  await row(page, /^Lists/).click();
  // the activities, which may still be visible, also contain the name of the list
  await expect(hub(page).getByRole('tab', { name: 'Archived' })).toBeVisible();
  await expect(hub(page).getByText('Errands')).toBeVisible();
  await expectAccessible(page);
  await hub(page).getByRole('tab', { name: 'Archived' }).click();
  await expect(hub(page).getByText('Old chores')).toBeVisible();
  await expectAccessible(page);
  // Anchored at both ends, because a plain 'Delete' would also match 'Delete this workspace'.
  await row(page, /^Delete$/).click();
  await confirm(page, 'Delete');
  await expect(hub(page).getByText('No archived lists')).toBeVisible();
  await row(page, 'Settings').click();
  await row(page, 'Duplicate').click();
  await confirm(page, 'Duplicate');
  // The new address is awaited before the test leaves the page, which could otherwise cut the
  // duplication short.
  await expect(page).toHaveURL(/\/w\//);

  await page.goto('/');
  // 'Errands' and its copy make two; 'Old chores' was deleted from the archive before the
  // duplication. Deleting one of the workspaces below leaves one.
  await expect(listNames(page)).toHaveCount(2);
  await page.getByRole('button', { name: 'Our home', exact: true }).first().click();
  await row(page, 'Delete this workspace').click();
  await confirm(page, 'Delete');
  await expect(hub(page)).toHaveCount(0);
  await expect(listNames(page)).toHaveCount(1);
});

test('viewers can only read the archive of a workspace, and guests of one list are not offered its members', async ({ page, service }) => {
  const [mara, zoe] = [await signUp(service, 'Mara'), await signUp(service, 'Zoe')];
  const list = await makeList(mara);
  const archived = await ask(mara, 'POST', `workspaces/${list.workspaceId}/lists`, { name: 'Old chores' });
  await ask(mara, 'DELETE', `lists/${archived.id}`, {});
  // `meet` yields the value that the service takes as the UUID of the other user, so it has to run
  // before the access is requested.
  const member = { uuid: crypto.randomUUID(), userUUID: await meet(mara, zoe), roleId: 'readOnlyWorkspaceUser' };
  const { access } = await ask(mara, 'POST', `workspaces/${list.workspaceId}/accesses`, member);
  const { shortId } = await ask(mara, 'GET', `workspaces/${list.workspaceId}`);
  await openAs(page, zoe, `/w/${shortId}`);
  // The locator is evaluated anew at each use, so it can first prove that the button is there and
  // later that it is gone.
  const members = front(page).getByTitle('Members', { exact: true });
  await expect(members).toBeVisible();
  await page.getByTitle('Workspace settings').click();
  await row(page, /^Lists/).click();
  await hub(page).getByRole('tab', { name: 'Archived' }).click();
  await expect(hub(page).getByText('Old chores')).toBeVisible();
  // Counting zero passes at once on a page that is still loading, so the archived list has to be
  // visible first.
  await expect(hub(page).getByTitle('Restore')).toHaveCount(0);

  // The list is shared before the membership ends, so Zoe keeps access to 'Errands' throughout.
  // Her page is not reloaded: the hub has to close and the members button to vanish by themselves.
  await shareList(mara, list, zoe, 'listUser');
  await ask(mara, 'DELETE', `workspaces/${list.workspaceId}/accesses/${access.id}`);
  await expect(hub(page)).toHaveCount(0);
  await expect(members).toHaveCount(0);
  await expect(listNames(page)).toHaveText(['Errands']);
});

test('transfers a workspace to another organization, and disconnects one of another edition', async ({ page, service }) => {
  const [mara, zoe] = [await signUp(service, 'Mara'), await signUp(service, 'Zoe')];
  const { workspaceId } = await makeList(mara);
  const { organizationId } = await ask(zoe, 'GET', 'users/me');
  await ask(zoe, 'PUT', `organizations/${organizationId}`, { name: 'Harbour Works' });
  await meet(zoe, mara);
  // As a member of both organizations' circles, Mara can be offered 'Harbour Works' as a target in
  // the dialog below.
  await ask(zoe, 'POST', `organizations/${organizationId}/members`, { userId: mara.id });
  const quay = await ask(inEdition(mara, 'pemmo'), 'POST', 'workspaces', { name: 'Quay' });
  // The workspace is created in another edition; this tag is what lists it in the app Mara signs
  // in to, and what disconnecting is about.
  const tag = { resourceType: 'WORKSPACE', workspaceId: quay.id, appType: 'fendra', tag: 'collection' };
  await ask(mara, 'POST', 'users/me/resource-tags', { resourceTags: [tag] });
  await signIn(page, mara);

  await page.getByRole('button', { name: 'Household' }).click();
  await row(page, 'Hand over to another organization').click();
  await page.getByRole('dialog', { name: 'Hand over' }).getByRole('button', { name: 'Harbour Works' }).click();
  await confirm(page, 'Hand over');
  await expect(row(page, 'Hand over to another organization')).toContainText('Harbour Works');
  // `organizationId` is the one read from Zoe's account, so a match proves that the workspace has
  // changed hands.
  await expect.poll(() => ask(mara, 'GET', `workspaces/${workspaceId}`)).toMatchObject({ organizationId });
  await page.goto('/');

  await page.getByRole('button', { name: 'Quay' }).click();
  await row(page, 'Disconnect from this app').click();
  await confirm(page, 'Disconnect');
  await expect(hub(page)).toHaveCount(0);
  await expect(page.getByRole('button', { name: 'Household' })).toBeVisible();
  // Disconnecting must not delete: the workspace can still be read and has no deprecation date.
  expect(await ask(mara, 'GET', `workspaces/${quay.id}`)).toMatchObject({ name: 'Quay', deprecated_at: null });
});

test('sharing and deleting a workspace names its lists in other editions, and each edition can bring it back', async ({
  page,
  service,
}) => {
  const mara = await signUp(service, 'Mara');
  const { workspaceId } = await makeList(inEdition(mara, 'pemmo'));
  // Without `inEdition` the list belongs to the default edition, shown as Fendra, while 'Errands'
  // belongs to the one opened below. Only 'Novel' may therefore be named as a list in other apps.
  await ask(mara, 'POST', `workspaces/${workspaceId}/lists`, { name: 'Novel' });
  await openEdition(page, service, mara, 'pemmo');
  await page.getByRole('button', { name: 'Household' }).click();
  await row(page, /^Members/).click();
  await expect(hub(page).getByText('in other apps: Novel (Fendra)')).toBeVisible();
  await expectAccessible(page);
  await row(page, 'Settings').click();
  await row(page, 'Delete this workspace').click();
  await expect(page.getByRole('alertdialog')).toContainText('Its lists in other apps go too: Novel (Fendra).');
  await confirm(page, 'Delete');
  await expect(page.getByRole('button', { name: 'Household' })).toHaveCount(0);

  // The button is picked by its position, so adding another one after it would break this step.
  await page.getByRole('navigation', { name: 'Main navigation' }).getByRole('button').last().click();
  await topDialog(page).getByText('Archive', { exact: true }).click();
  await topDialog(page).getByRole('tab', { name: 'Workspaces' }).click();
  await expectAccessible(page);
  await topDialog(page).getByRole('button', { name: 'Restore' }).click();
  await expect(page.getByRole('main').getByText('Errands')).toBeVisible();
  // Restoring in one edition has to bring back the list of the other one too.
  expect((await ask(mara, 'GET', `workspaces/${workspaceId}/lists`)).map(({ name }: { name: string }) => name)).toContain('Novel');

  await topDialog(page).getByText('Profile', { exact: true }).click();
  await topDialog(page).getByRole('button', { name: 'Settings' }).click();
  // Each click opens the place where the next name is found, so the order matters. The last one
  // only raises the warning, which is not confirmed.
  for (const name of ['Resources', 'Household', 'Delete the workspace']) await topDialog(page).getByText(name, { exact: true }).click();
  await expect(page.getByRole('alertdialog')).toContainText('Its lists in other apps go too: Novel (Fendra).');
});

test("the tabs of a workspace's views can be switched and reordered, and overflow into a menu", async ({ page, service }) => {
  const mara = await signUp(service, 'Mara');
  const workspace = await ask(inEdition(mara, 'corvano'), 'POST', 'workspaces', { name: 'Quay' });
  // Two short names come first, to stay visible for dragging; seven long ones follow to make the
  // tabs overflow. That makes nine.
  const names = ['First', 'Second', ...[3, 4, 5, 6, 7, 8, 9].map((number) => `Dashboard with a long name ${number}`)];
  // Created one after another, so that the views keep this order: `views[1]` is 'Second' and the
  // last is number 9.
  for (const name of names) {
    await ask(mara, 'POST', `workspaces/${workspace.id}/views`, { uuid: crypto.randomUUID(), name, type: 26, isPublic: true });
  }
  const views = await ask(mara, 'GET', `workspaces/${workspace.id}/views`);
  await openEdition(page, service, mara, 'corvano', `/w/${workspace.shortId}`);
  const tabs = page.locator('tavrin-workspace-view-tabs');
  await tabs.getByTitle('Second').click();
  await expect(page).toHaveURL(new RegExp(`/w/${workspace.shortId}\\?v=${views[1].shortId}`));

  // Measured before the button goes down, as the tabs may shift during the drag. `boundingBox`
  // gives null for an invisible tab.
  const first = (await tabs.getByTitle('First').boundingBox())!;
  await tabs.getByTitle('Second').hover();
  await page.mouse.down();
  // Drops near the left edge of 'First', so that 'Second' lands before it: a tab at 100, 50 gives
  // the target 104, 60. The steps send intermediate moves, as a real drag would.
  await page.mouse.move(first.x + 4, first.y + 10, { steps: 12 });
  await page.mouse.up();
  await expect.poll(async () => (await ask(mara, 'GET', `workspaces/${workspace.id}/views`))[0].name).toBe('Second');

  await tabs.getByTitle('More').click();
  await expectAccessible(page);
  await page.getByRole('dialog', { name: 'Views' }).getByText(names.at(-1)!).click();
  await expect(page).toHaveURL(new RegExp(`v=${views.at(-1).shortId}`));

  await tabs.getByTitle('New dashboard').click();
  await page.getByRole('dialog', { name: 'New dashboard' }).getByRole('textbox').fill('Numbers');
  await page.getByRole('dialog', { name: 'New dashboard' }).locator('.tavrin-button-primary').click();
  // The nine views from above plus the new one make ten.
  await expect.poll(() => ask(mara, 'GET', `workspaces/${workspace.id}/views`)).toHaveLength(names.length + 1);
  // Still the address of the last old view until the new dashboard takes over; the check retries
  // until then.
  await expect(page).not.toHaveURL(new RegExp(views.at(-1).shortId));
});

test('viewers of a workspace can neither create a dashboard nor write in its chat', async ({ page, service }) => {
  const [mara, zoe] = [await signUp(service, 'Mara'), await signUp(service, 'Zoe')];
  const { id, shortId } = await ask(inEdition(mara, 'corvano'), 'POST', 'workspaces', { name: 'Quay' });
  const member = { uuid: crypto.randomUUID(), userUUID: await meet(mara, zoe), roleId: 'readOnlyWorkspaceUser' };
  const { access } = await ask(mara, 'POST', `workspaces/${id}/accesses`, member);
  await openEdition(page, service, zoe, 'corvano', `/w/${shortId}`);
  // Waiting for this hint shows that the workspace has loaded, so the missing button below means
  // something.
  await expect(page.getByText('A dashboard shows what happens')).toBeVisible();
  await expect(page.getByText('New dashboard')).toHaveCount(0);

  await ask(mara, 'POST', `workspaces/${id}/views`, { uuid: crypto.randomUUID(), name: 'Numbers', type: 26, isPublic: true });
  const comment = page.getByRole('textbox', { name: 'Write a comment' });
  await expect(page.getByText('created the chat')).toBeVisible();
  await expect(comment).toHaveCount(0);
  // Changes the role of the existing access while Zoe's page stays open; the text box has to
  // appear without a reload.
  await ask(mara, 'PUT', `workspaces/${id}/accesses/${access.id}`, { roleId: 'commentOnlyWorkspaceUser' });
  await expect(comment).toBeVisible();
});

test('finds a template in the gallery and creates its lists in the selected workspace', async ({ page, service }) => {
  const mara = await signUp(service, 'Mara');
  await makeList(mara);
  await signIn(page, mara);
  await page.getByRole('button', { name: 'New list' }).click();
  await topDialog(page).getByRole('button', { name: 'Templates' }).click();
  await expect(page.getByText('Who does what by when')).toBeVisible();
  await expectAccessible(page);

  await page.getByText('Who does what by when').click();
  // The preview is a frame, whose content page locators do not reach.
  await expect(page.frameLocator('.tavrin-templates__preview').locator('.tavrin-badge-heading').first()).toBeVisible();
  await expectAccessible(page);
  await front(page).getByRole('button', { name: 'Back' }).click();
  // The end is anchored, so 'categories/12' passes while 'categories/12/34', the address of a
  // template, does not.
  await expect(page).toHaveURL(/categories\/\d+$/);

  await page.getByPlaceholder('Find a template').fill('CELEBRATION');
  const master = page.locator('.tavrin-ui-dialog__master');
  // Passing an array demands exactly one row, which also waits for the filter. 'Party' does not
  // contain the query, so the search covers more than the titles.
  await expect(master.locator('.tavrin-ui-list__row--selectable')).toHaveText(['Party']);
  await master.getByText('Party').click();
  await page.getByRole('button', { name: 'Use this template' }).click();
  // The template adds its two lists to the workspace that already holds 'Errands', in this order.
  await expect(listNames(page)).toHaveText(['Errands', 'Guests', 'Programme']);
});

test('shows the same template after a reload', async ({ page }) => {
  await page.goto('/templates');
  await page.getByText('Who does what by when').click();
  // Both the category and the template are in the address, which has to be reached before
  // reloading.
  await expect(page).toHaveURL(/categories\/\d+\/\d+$/);
  await page.reload();
  await front(page).getByRole('button', { name: 'At work' }).last().waitFor();
  await expect(page.getByRole('button', { name: 'Use this template' })).toBeVisible();
});

test.describe('on a phone', () => {
  // Applies to the whole group; `tap` throws in a context without touch support.
  test.use(phone);

  test('a template chosen before signing in is used afterwards', async ({ page, service }) => {
    // The account is created over the API only, so the browser stays signed out until the form is
    // filled in below.
    const { emails } = await ask(await signUp(service, 'Mara'), 'GET', 'users/me');
    await page.goto('/templates');
    await expect(page.getByRole('button', { name: 'At home' })).toBeVisible();
    await expectAccessible(page);
    await page.getByRole('button', { name: 'Packing list' }).tap();
    await expectAccessible(page);
    await page.getByRole('button', { name: 'Use this template' }).tap();
    await expect(page).toHaveURL(/\/register/);

    // This is a full page load, so the chosen template has to survive it to be used after signing
    // in.
    await page.goto('/login');
    await page.getByLabel('E-mail or user name').fill(emails[0].email);
    await page.getByLabel('Password', { exact: true }).fill(password);
    await page.keyboard.press('Enter');
    await expect(page).toHaveURL(/packing-list/);
    await expect(titles(page)).toHaveCount(3);
    await page.goBack();
    // the home screen is there twice during its animation
    await expect(page.getByText('My Workspace').last()).toBeVisible();
    // One match also shows that the template was used only once, and waits for the animation to
    // end.
    await expect(page.getByText('Packing list')).toHaveCount(1);
  });
});
