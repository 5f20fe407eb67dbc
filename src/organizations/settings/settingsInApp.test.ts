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
