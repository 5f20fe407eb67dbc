import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { ask, meet, password, signUp } from '../../../tests/fixtures/api';
import { startApp } from '../../../tests/fixtures/app';
import { makeField, makeList } from '../../../tests/fixtures/lists';
import { ignoreCancel } from '../../binding/ignoreCancel';

const app = await startApp();

test.each([
  { field: 'Name', typed: 'Wreck Divers' },
  { field: 'Description', typed: 'Surveys of wrecks' },
  { field: '', typed: '' },
])(
  'the settings close when the user loses the role that may see them, and say why or offer what was typed: $field',
  async ({ field, typed }) => {
    for (const toast of app.get('ToastService').toasts$.getValue()) toast.dismiss();
    const grace = await signUp(app.server, 'Grace');
    const { organizationId } = await ask(grace, 'GET', 'users/me');
    await meet(grace, app.user);
    const path = `organizations/${organizationId}/accesses`;
    const { access } = await ask(grace, 'POST', path, { uuid: crypto.randomUUID(), userId: app.user.id, roleId: 'organizationAdmin' });
    await app.open('/');
    void ignoreCancel(app.get('TavrinOrganizationService').openOrganizationSettingsDialog({ organizationId }));
    const dialog = page.getByRole('dialog', { name: 'Organization' });
    await expect.element(dialog.getByText('Audit log')).toBeVisible();
    if (typed) await dialog.getByRole('textbox', { name: field }).fill(typed);

    await ask(grace, 'PUT', `${path}/${access.id}`, { roleId: 'organizationUser' });
    const toasts = page.getByRole('log');
    await expect.element(toasts.getByText(typed || 'You no longer have access')).toBeVisible();
    await expect.element(dialog).not.toBeInTheDocument();
    if (typed) await expect.element(toasts.getByText('You no longer have access')).not.toBeInTheDocument();
  },
);

test('the name of a new group is offered when the user is removed from the organization, and nothing else is reported', async () => {
  const grace = await signUp(app.server, 'Grace');
  const { organizationId } = await ask(grace, 'GET', 'users/me');
  await meet(grace, app.user);
  const path = `organizations/${organizationId}`;
  await ask(grace, 'PUT', `${path}/permissions`, { allowManualProvisioning: true });
  const member = { uuid: crypto.randomUUID(), userId: app.user.id, roleId: 'organizationAdmin' };
  const { access } = await ask(grace, 'POST', `${path}/accesses`, member);
  await app.open('/');
  void ignoreCancel(app.get('TavrinOrganizationService').openOrganizationSettingsDialog({ organizationId }));
  const dialog = page.getByRole('dialog', { name: 'Organization' });
  await dialog.getByText('Groups').click();
  await dialog.getByText('New group').click();
  await page.getByRole('dialog', { name: 'New group' }).getByRole('textbox').fill('Night watch');

  await ask(grace, 'DELETE', `${path}/accesses/${access.id}`);
  await expect.element(page.getByRole('log').getByText('Night watch')).toBeVisible();
  await expect.element(dialog).not.toBeInTheDocument();
  await expect.element(page.getByRole('log')).not.toHaveTextContent('could not be loaded');
});

test('a setting that could not be saved is reported, and keeps its value', async () => {
  const { organizationId } = await ask(app.user, 'GET', 'users/me');
  const organizations = app.get('TavrinOrganizationService');
  const sent = vi.spyOn(organizations, 'updatePermissions').mockRejectedValueOnce({ description: 'Not now.' });
  void ignoreCancel(organizations.openOrganizationSettingsDialog({ organizationId }));
  const dialog = page.getByRole('dialog', { name: 'Organization' });
  await dialog.getByText('Permissions').click();
  const option = dialog.getByRole('switch', { name: 'Users may delete their accounts' });
  await option.click();
  await expect.element(page.getByRole('alert').getByText('Not now.')).toBeVisible();
  expect(sent).toHaveBeenCalledOnce();
  await expect.element(option).toHaveAttribute('aria-checked', 'true');

  const exception = new TypeError('broken');
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {});
  sent.mockRejectedValueOnce(exception);
  option.element().closest<HTMLElement>('[ng-click]')!.click();
  await expect.poll(() => logged.mock.calls).toContainEqual([exception]);
  logged.mockRestore();
  await dialog.getByRole('button', { name: 'Close' }).first().click();
  await expect.element(dialog).not.toBeInTheDocument();
});

test('an administrator chooses an owner for a list that has none since an account was deleted', async () => {
  const { organizationId } = await ask(app.user, 'GET', 'users/me');
  const [zoe, gus] = [await signUp(app.server, 'Zoe'), await signUp(app.server, 'Gus')];
  await meet(app.user, zoe);
  await ask(app.user, 'POST', `organizations/${organizationId}/members`, { userId: zoe.id });
  const { id: workspaceId } = await ask(zoe, 'POST', 'workspaces', { name: 'Old pier', organizationId });
  const list = await makeList(zoe, { name: 'Salaries', workspaceId });
  await ask(zoe, 'PUT', `lists/${list.id}/visibility`, { visibility: 0 });
  // who does not see everything does not inherit it
  const { id } = await makeField(zoe, list, 'Salary', 'Number');
  const elementRestrictions = { mode: 'DENY_LIST', elementIds: [id] };
  await ask(zoe, 'POST', `lists/${list.id}/accesses`, { userUUID: await meet(zoe, gus), roleId: 'listUser', elementRestrictions });
  await ask(zoe, 'DELETE', 'users/me', { password });

  void ignoreCancel(app.get('TavrinOrganizationService').openOrganizationSettingsDialog({ organizationId }));
  const dialog = page.getByRole('dialog', { name: 'Organization' });
  for (const text of ['Resources', 'Old pier', 'Salaries', 'Transfer ownership']) await dialog.getByText(text).last().click();
  const { fullname } = await ask(app.user, 'GET', 'users/me');
  await page.getByRole('dialog', { name: 'Transfer ownership' }).getByText(fullname).click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();
  await expect.poll(() => ask(app.user, 'GET', `lists/${list.id}`)).toMatchObject({ created_by: app.user.id });
});

test('the owner of a private account gets only those lists of a removed guest that they saw completely, and the question names them', async () => {
  const { organizationId } = await ask(app.user, 'GET', 'users/me');
  const rita = await signUp(app.server, 'Rita');
  const userUUID = await meet(app.user, rita);
  const { id: workspaceId } = await ask(app.user, 'POST', 'workspaces', { name: 'Kitchen', organizationId });
  await ask(app.user, 'POST', `workspaces/${workspaceId}/accesses`, { userUUID, roleId: 'workspaceAdmin' });
  const make = async (name: string, visibility: number) => {
    const list = await makeList(rita, { name, workspaceId });
    await ask(rita, 'PUT', `lists/${list.id}/visibility`, { visibility });
    return list;
  };
  const [diary, menu, party] = [await make('Diary', 0), await make('Menu', 1), await make('Party', 1)];
  const { id } = await makeField(rita, menu, 'Price', 'Number');
  const elementRestrictions = { mode: 'DENY_LIST', elementIds: [id] };
  await ask(rita, 'POST', `lists/${menu.id}/accesses`, { userUUID: await meet(rita, app.user), roleId: 'listUser', elementRestrictions });

  void ignoreCancel(app.get('TavrinOrganizationService').openOrganizationSettingsDialog({ organizationId }));
  const dialog = page.getByRole('dialog', { name: 'Organization' });
  for (const text of ['Members', 'Rita']) await dialog.getByText(text).last().click();
  const button = '[title="Remove from workspaces and lists"]';
  const row = dialog.getByText('Rita').element().closest(`:has(${button})`)!;
  row.querySelector<HTMLElement>(button)!.click();
  const question = page.getByRole('alertdialog');
  await expect.element(question).toHaveTextContent('becomes the owner of Party.');
  await question.getByRole('button', { name: 'Remove' }).click();
  const ownerOf = async (list: { id: number }) => (await ask(rita, 'GET', `lists/${list.id}`).catch(() => null))?.created_by;
  await expect.poll(async () => [await ownerOf(diary), await ownerOf(menu), await ownerOf(party)]).toEqual([rita.id, rita.id, undefined]);
  expect(await ask(app.user, 'GET', `lists/${party.id}`)).toMatchObject({ created_by: app.user.id });
});
