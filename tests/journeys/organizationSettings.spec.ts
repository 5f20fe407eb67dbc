import { readFile } from 'node:fs/promises';
import type { Page } from '@playwright/test';
import { sampleCertificate } from '../../service/auth/sampleCertificate';
import { expectAccessible } from '../fixtures/accessibility';
import { row, topDialog } from '../fixtures/dialogs';
import { expect, test } from '../fixtures/journey';
import { makeList, shareList } from '../fixtures/lists';
import { goOffline, startNetwork } from '../fixtures/network';
import { lostText, openAs } from '../fixtures/screens';
import { ask, disturb, mailedLink, makeOperator, meet, password, signUp, type TestService } from '../fixtures/service';

const openPage = (page: Page, name: string) => page.locator('.tavrin-ui-dialog-toggle--parent-is-master', { hasText: name }).click();
const press = (page: Page, name: string) => topDialog(page).getByRole('button', { name, exact: true }).last().click();
const input = (page: Page, label: string) => topDialog(page).getByRole('textbox', { name: label, exact: true });

async function toggle(page: Page, name: string | RegExp, isOn: boolean) {
  await row(page, name).click();
  await expect(row(page, name)).toHaveAttribute('aria-checked', String(isOn));
}

async function openSettings(page: Page, service: TestService, { isMultiUser = true } = {}) {
  const ada = await signUp(service, 'Ada');
  const { organizationId } = await ask(ada, 'GET', 'users/me');
  const path = `organizations/${organizationId}`;
  if (isMultiUser) {
    await makeOperator(ada);
    await ada.request('PUT', `/api/internal/admin/${path}`, { showAsOrganization: true });
    await ask(ada, 'PUT', `${path}/permissions`, { allowManualProvisioning: true });
    await ask(ada, 'POST', `${path}/users`, { name: 'Bob <b>Bold</b>', email: `bob.${ada.id}@example.com` });
  }
  const list = await makeList(ada);
  await openAs(page, ada, '/organization');
  await expect(input(page, 'Name')).not.toHaveValue('');
  return { ada, path, list, details: () => ask(ada, 'GET', `${path}/details`) };
}

test.beforeEach(() => test.slow());

test('an administrator manages users, nested groups and resources', async ({ page, service }) => {
  const zoe = await signUp(service, 'Zoe');
  const { ada, path, list } = await openSettings(page, service);
  await input(page, 'Name').fill('Harbour Works');
  await page.keyboard.press('Enter');
  await expect(row(page, 'Harbour Works')).toBeVisible();
  await openPage(page, 'Users');
  await input(page, 'Search, or add somebody by e-mail address').fill('Zoe');
  await expect(page.getByText('To add somebody, enter the complete e-mail address')).toBeVisible();
  await input(page, 'Search, or add somebody by e-mail address').fill('nobody@example.com');
  await expect(page.getByText('No account has confirmed this e-mail address yet')).toBeVisible();
  // copied addresses often have a blank at the end
  await input(page, 'Search, or add somebody by e-mail address').fill(`${(await ask(zoe, 'GET', 'users/me')).email} `);
  await row(page, 'Zoe').click();
  await press(page, 'Add');
  await row(page, /Zoe\s*\w/).click();
  await row(page, 'Role').click();
  await row(page, /^\s*Admin/).click();
  await expect(row(page, 'Role')).toContainText('Admin');
  await expectAccessible(page);

  const { group: outer } = await ask(ada, 'POST', `${path}/groups`, { name: 'Product' });
  await ask(ada, 'POST', `workspaces/${list.workspaceId}/accesses`, { uuid: crypto.randomUUID(), groupUUID: outer.uuid });
  await openPage(page, 'Groups');
  await row(page, 'New group').click();
  await input(page, 'Name').fill('Design');
  await page.keyboard.press('Enter');
  await expect(row(page, 'Design')).toBeVisible();
  await row(page, 'Product').click();
  await row(page, 'Add a subgroup').click();
  await expect(row(page, 'Add a subgroup')).toHaveCount(0);
  await row(page, 'Design').click({ position: { x: 60, y: 10 } });
  await expect(row(page, 'Design').getByTitle('Remove')).toBeAttached();
  await press(page, 'Back');
  await row(page, /Design\s*No members/).click();
  await row(page, 'Add a user').click();
  await input(page, 'Search').fill('bold');
  await page.keyboard.press('Enter');
  await expect(row(page, 'Bob').getByTitle('Remove')).toBeAttached();
  await expect(row(page, 'Household')).toBeVisible();
  await input(page, 'Group name').fill('Drawing');
  await page.keyboard.press('Enter');
  await expect(topDialog(page).locator('header').getByText('Drawing')).toBeVisible();
  await row(page, 'Role').click();
  await row(page, /^\s*Admin/).click();
  await expect(row(page, 'Role')).toContainText('Admin');
  await row(page, 'Delete the group').click();
  await press(page, 'Delete');
  await expect(row(page, 'Product')).toContainText('No members');
  await row(page, 'Export groups').click();
  await expect(row(page, 'Group name')).toContainText('Household');

  await openPage(page, 'Resources');
  await expect(row(page, 'Household')).toContainText('Ada · 1 list · 1 member and 1 group');
  await row(page, 'Household').click();
  await row(page, 'Product').hover();
  await row(page, 'Product').getByTitle('Remove').click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'Remove' }).click();
  await expect(row(page, 'Product')).toBeHidden();
  await row(page, 'Errands').click();
  await expect(row(page, 'Errands')).toBeHidden();
  await row(page, 'Ada').hover();
  await row(page, 'Ada').getByRole('button').click();
  await row(page, 'Bob').click();
  await press(page, 'OK');
  await expect(row(page, 'Bob')).toContainText('Owner');
  await row(page, /Archive/).click();
  await press(page, 'Archive');
  await expect(row(page, 'Delete the workspace')).toBeVisible();
  await expect(row(page, 'Errands')).toBeHidden();

  await openPage(page, 'Users');
  await row(page, 'Bob').click();
  await input(page, 'Full name').fill('Bob Baker');
  await page.keyboard.press('Enter');
  await expect(row(page, 'Bob Baker')).toBeVisible();
  const getInvitation = async () => (await mailedLink(service, `bob.${ada.id}@example.com`, '/organization-invite/')).href;
  const firstInvitation = await getInvitation();
  await row(page, 'Send invitation').click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'Send invitation' }).click();
  await expect.poll(getInvitation).not.toBe(firstInvitation);
  await press(page, 'Install');
  await expect(page.getByText('is installed for this user')).toBeVisible();
  await press(page, 'Install');
  await expect(row(page, 'Remove this app')).toBeVisible();
  await row(page, 'Delete the account').click();
  await press(page, 'Delete');
  await expect(row(page, 'Export users')).toBeVisible();
  await expect(row(page, 'Bob')).toBeHidden();
  await openPage(page, 'Audit log');
  await expect(row(page, 'Bob <b>Bold</b>')).toBeVisible();

  await press(page, 'Close');
  await page.getByRole('navigation', { name: 'Main navigation' }).getByRole('button').last().click();
  await press(page, 'Members');
  await expect(row(page, 'Export users')).toBeVisible();
});

test('a list shows a former member as its owner, until somebody removes them and its ownership passes on', async ({ page, service }) => {
  const zoe = await signUp(service, 'Zoe');
  const { ada, path, list } = await openSettings(page, service);
  await meet(ada, zoe);
  await ask(ada, 'POST', `${path}/members`, { userId: zoe.id });
  await ask(ada, 'PUT', `lists/${list.id}/owner/${zoe.id}`);
  await ask(ada, 'DELETE', `${path}/members/${zoe.id}`);

  await openPage(page, 'Resources');
  await row(page, 'Household').click();
  await row(page, 'Errands').click();
  await expect(row(page, 'Zoe')).toContainText('Owner');
  await openPage(page, 'Users');
  // the page before has a row with this name as well
  await expect(row(page, 'Export users')).toBeVisible();
  await row(page, 'Zoe').click();
  await row(page, 'Remove from workspaces and lists').click();
  await expect(page.getByRole('alertdialog')).toContainText('Ada becomes the owner of Errands.');
  await press(page, 'Remove');
  await expect(row(page, 'Export users')).toBeVisible();
  await expect(row(page, 'Zoe')).toHaveCount(0);
  expect(await ask(ada, 'GET', `lists/${list.id}`)).toMatchObject({ created_by: ada.id });
});

test('what is typed about a group can be copied if a colleague deletes the group', async ({ page, service }) => {
  const { ada, path } = await openSettings(page, service);
  for (const label of ['Group name', 'Description']) {
    const { group } = await ask(ada, 'POST', `${path}/groups`, { name: `Team ${label}` });
    await openPage(page, 'Groups');
    await row(page, `Team ${label}`).click();
    await input(page, label).fill(`Typed as ${label}`);
    await ask(ada, 'DELETE', `${path}/groups/${group.id}`);
    await expect(lostText(page, `Typed as ${label}`)).toHaveCount(1);
    await expect(input(page, label)).toHaveCount(0);
    await expect(page.getByRole('alertdialog')).toHaveCount(0);
  }
});

test('shows what others have changed while there was no connection', { tag: '@offline' }, async ({ page, service }) => {
  const ada = await signUp(service, 'Ada');
  const { organizationId } = await ask(ada, 'GET', 'users/me');
  const path = `organizations/${organizationId}`;
  await makeOperator(ada);
  await ada.request('PUT', `/api/internal/admin/${path}`, { showAsOrganization: true });
  const { group } = await ask(ada, 'POST', `${path}/groups`, { name: 'Design' });
  const network = await startNetwork(service.url);
  await openAs(page, ada, `${network.url}/organization`);
  await openPage(page, 'Groups');
  await expect(row(page, 'Design')).toBeVisible();
  await goOffline(page, network);
  await ask(ada, 'PUT', `${path}/groups/${group.id}`, { name: 'Drawing' });
  network.mend();
  await expect(row(page, 'Drawing')).toBeVisible({ timeout: 40_000 });
  network.close();
});

test('imports and exports users, and the switches show the state on the server', async ({ page, service }) => {
  const { ada, path, details } = await openSettings(page, service);
  const chooseFile = (text: string) =>
    topDialog(page)
      .locator('input[type=file]')
      .setInputFiles({ name: 'people.csv', mimeType: 'text/csv', buffer: Buffer.from(text) });
  await openPage(page, 'Provisioning');
  await row(page, 'New user').click();
  await press(page, 'Create');
  await expect(topDialog(page).getByRole('alert')).toHaveCount(2);
  await input(page, 'Full name').fill('Cleo');
  await input(page, 'E-mail address').fill(`cleo.${ada.id}@example.com`);
  await press(page, 'Create');
  await row(page, 'SCIM provisioning is off').click();
  await toggle(page, /^\s*On\s*$/, true);
  await expect(input(page, 'Bearer Token')).toHaveValue((await details()).scimSecret);
  await press(page, 'Back');
  await row(page, 'Import users').click();
  await chooseFile('Full Name,Email\nKim,nothing');
  await expect(row(page, 'invalid e-mail addresses')).toBeVisible();
  await chooseFile(`Full Name,Email\n=Kim Lee, kim.${ada.id}@example.com\nBob,bob.${ada.id}@example.com`);
  await expect(page.getByText('2 users found')).toBeVisible();
  await expect(row(page, '=Kim Lee')).toBeVisible();
  await press(page, 'Import');
  await expect(page.getByText('1 user created')).toBeVisible();
  await expect(page.getByText('1 user was in the organization already')).toBeVisible();

  await openPage(page, 'Users');
  await expect(row(page, 'Kim Lee')).toBeVisible();
  await row(page, 'Export users').click();
  await expect(row(page, 'Primary Email')).toContainText('Cleo');
  const download = page.waitForEvent('download');
  await row(page, 'Download').click();
  expect(await readFile(await (await download).path(), 'utf8')).toContain(`"'=Kim Lee"`);

  await openPage(page, 'Permissions');
  await toggle(page, 'Hide activities in lists', true);
  await toggle(page, 'change their e-mail', false);
  await row(page, 'change their e-mail').click();
  await press(page, 'OK');
  await expect(row(page, 'change their e-mail')).toHaveAttribute('aria-checked', 'true');
  await expectAccessible(page);
  await openPage(page, 'Apps');
  await toggle(page, 'Quillory', false);
  expect((await details()).settings).toEqual({ hideActivitiesInMode: { list: true }, installableApps: { quillory: false } });

  await openPage(page, 'Sign-in and security');
  await row(page, 'other accounts').click();
  await toggle(page, /^\s*Google\s*$/, false);
  await press(page, 'Back');
  await row(page, 'IP restrictions').click();
  await input(page, 'IP address or range').fill('300.1.1.1');
  await page.keyboard.press('Enter');
  await expect(input(page, 'IP address or range')).toHaveValue('300.1.1.1');
  await input(page, 'IP address or range').fill(' 2001:DB8::1 ');
  await page.keyboard.press('Enter');
  await row(page, 'Save').click();
  await expect(page.getByText('This would lock you out')).toBeVisible();
  await press(page, 'OK');
  await row(page, 'my current').click();
  await expect(topDialog(page).getByTitle('Remove')).toHaveCount(2);
  await row(page, 'Save').click();
  await expect(row(page, 'Remove the IP restrictions')).toBeVisible();
  await row(page, 'Remove the IP restrictions').click();
  // each IP address also has a "Remove" button
  await page.getByRole('alertdialog').getByRole('button', { name: 'Remove' }).click();
  await expect(row(page, /IP restrictions\s*Off/)).toBeVisible();
  await row(page, 'Single sign-on').click();
  await topDialog(page).getByRole('switch', { name: 'On', exact: true }).click();
  await expect(topDialog(page).getByRole('alert')).toHaveCount(3);
  await input(page, 'Sign-in URL').fill('https://idp.example.com');
  await input(page, 'Entity ID').fill('idp');
  await input(page, 'Certificate').fill(sampleCertificate);
  await toggle(page, /^\s*On\s*$/, true);

  // its values can be changed while it is the only way to sign in
  await ask(ada, 'PUT', `${path}/permissions`, { canUsersLoginWithPassword: false });
  await expect(row(page, 'Save')).toHaveCount(0);
  await input(page, 'Entity ID').fill('idp-2');
  await row(page, 'Save').click();
  await expect(row(page, 'Save')).toHaveCount(0);
  expect(await details()).toMatchObject({ samlIsEnabled: true, samlEntityId: 'idp-2' });
  await row(page, /^\s*On\s*$/).click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'Switch off' }).click();
  await expect(topDialog(page).getByRole('alert')).toContainText('This would lock everybody out');
});

test('every page of the settings opens and is accessible', async ({ page, service }) => {
  await openSettings(page, service);
  // a page of the menu, then the rows to open from there
  const paths: [string, ...(string | RegExp)[]][] = [
    ['Users', 'Export users', 'Separator'],
    ['Groups', 'Export groups'],
    ['Resources', 'Household', 'Errands'],
    ['Apps'],
    ['Sign-in and security', 'other accounts'],
    ['Provisioning', 'SCIM provisioning'],
    ['Sign-in and security', 'Single sign-on'],
    ['Provisioning', 'Import users'],
    ['Sign-in and security', 'IP restrictions'],
    ['Audit log'],
    ['Automations'],
    ['Provisioning', 'New user'],
  ];
  const opened = new Set<string>();
  await expectAccessible(page);
  for (const [name, ...rows] of paths) {
    await openPage(page, name);
    await expect(topDialog(page).locator('header')).toContainText(name);
    if (!opened.has(name)) await expectAccessible(page);
    opened.add(name);
    for (const text of rows) {
      await row(page, text).click();
      await expect(topDialog(page).locator('header').getByText(name, { exact: true })).toHaveCount(0);
      await expectAccessible(page);
    }
    if (rows.includes('Separator')) await row(page, /Semicolon/).click();
  }
});

test('a guest becomes a member, gets access to a workspace through nested groups, and is removed again', async ({ page, service }) => {
  const zoe = await signUp(service, 'Zoe');
  const { ada, path, list } = await openSettings(page, service);
  const plans = await makeList(ada, { name: 'Plans' });
  const canReadPlans = async () => (await zoe.request('GET', `/api/v1/lists/${plans.id}`)).status === 200;
  const { group: outer } = await ask(ada, 'POST', `${path}/groups`, { name: 'Product' });
  await ask(ada, 'POST', `${path}/groups`, { name: 'Design' });
  await ask(ada, 'POST', `workspaces/${plans.workspaceId}/accesses`, { uuid: crypto.randomUUID(), groupUUID: outer.uuid });
  await shareList(ada, list, zoe);
  await page.goto('/organization');
  await openPage(page, 'Users');
  await row(page, 'Zoe').click();
  await expect(row(page, 'Add to the organization')).toBeVisible();
  await expect(row(page, 'Remove from the organization')).toHaveCount(0);
  await row(page, 'Add to the organization').click();
  await press(page, 'Add');
  await expect(row(page, 'Role')).toContainText('Member');
  await row(page, 'Add to a group').click();
  await expect(row(page, 'Design')).toBeVisible();
  await expectAccessible(page);
  await row(page, 'Design').click({ position: { x: 60, y: 10 } });
  await expect(row(page, 'Design').getByTitle('Remove')).toBeAttached();
  expect(await canReadPlans()).toBe(false);

  await openPage(page, 'Groups');
  await row(page, 'Product').click();
  await row(page, 'Add a subgroup').click();
  await row(page, 'Design').click({ position: { x: 60, y: 10 } });
  await expect.poll(canReadPlans).toBe(true);
  await expectAccessible(page);
  await row(page, 'Add a user').click();
  await expect(row(page, 'Bob')).toBeVisible();
  await expectAccessible(page);
  await row(page, 'Bob').click();

  await openPage(page, 'Users');
  await row(page, 'Zoe').click();
  await expect(row(page, 'Plans')).toBeVisible();
  await row(page, 'Take over the account').click();
  await press(page, 'Take over');
  await mailedLink(service, (await ask(zoe, 'GET', 'users/me')).email);
  await row(page, 'Remove from the organization').click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'Remove' }).click();
  await expect.poll(canReadPlans).toBe(false);
  await expect(row(page, 'Role')).not.toContainText('Member');
  await row(page, 'Remove from workspaces and lists').click();
  await press(page, 'Remove');
  await expect(row(page, 'Export users')).toBeVisible();
  await expect(row(page, 'Zoe')).toBeHidden();
});

test('the owner of a personal organization invites a user to a workspace', async ({ page, service }) => {
  const { ada, path, list } = await openSettings(page, service, { isMultiUser: false });
  const email = `new.person${ada.id}@example.com`;
  await openPage(page, 'Members');
  await row(page, 'Invite people').click();
  await topDialog(page).getByPlaceholder('name@example.com').first().fill(` ${email} `);
  await row(page, /Send/).click();
  await expect(row(page, 'Choose at least one')).toBeVisible();
  await row(page, /Lists\s*None/).click();
  await expect(row(page, 'Errands')).toBeVisible();
  await expectAccessible(page);
  await page.keyboard.press('Escape');
  await row(page, /Workspaces\s*None/).click();
  await row(page, 'Household').click();
  await expect(row(page, /Workspaces\s*Household/)).toBeVisible();
  await row(page, /Send/).click();
  await expect(row(page, email)).toBeVisible();
  await expectAccessible(page);
  const { accesses } = await ask(ada, 'GET', `${path}/resources`);
  expect(accesses.filter(({ userId }: { userId: number }) => userId !== ada.id)).toMatchObject([{ workspaceId: list.workspaceId }]);

  // nobody else could become the owner
  await openPage(page, 'Resources');
  await row(page, 'Household').click();
  await expect(row(page, 'Ada')).toContainText('Owner');
  await expect(row(page, 'Ada').getByTitle('Transfer ownership')).toHaveCount(0);
});

test('a user whose organization requires single sign-on signs in through its provider', async ({ page, service }) => {
  const ada = await signUp(service);
  const { organizationId, username } = await ask(ada, 'GET', 'users/me');
  const config = { samlIsEnabled: true, samlLoginUrl: 'https://idp.example', samlEntityId: 'idp', samlCertificate: sampleCertificate };
  await ask(ada, 'PUT', `organizations/${organizationId}/saml`, config);
  await ask(ada, 'PUT', `organizations/${organizationId}/permissions`, { canUsersLoginWithPassword: false });
  await page.goto('/login/sso');
  await page.getByRole('textbox').fill(username);
  await page.keyboard.press('Enter');
  await page.getByLabel('E-mail address or username').fill(username);
  await page.getByLabel('Password').fill(password);
  await page.getByRole('button', { name: 'Continue' }).click();
  await expect(page.getByRole('navigation', { name: 'Main navigation' })).toBeVisible();
});

test('a link to the settings opens them on a new device, although the rights of the user arrive after the sign-in', async ({
  page,
  service,
}) => {
  await disturb(service, [{ request: 'users/me/sync-accesses', kind: 'late', delay: 1000 }]);
  await openAs(page, await signUp(service), '/organization');
  await expect(row(page, 'Audit log')).toBeVisible();
});
