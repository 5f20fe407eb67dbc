import { afterAll, beforeAll, expect, it } from 'vitest';
import { CODES, type FormSettings, type View } from '../../src/shared/records';
import { confirmEmail, password, signUp, type TestService, type TestUser } from '../../tests/fixtures/service';
import { ask, makeList, meet, startWith, type TestList } from '../testing';

const { LIST_MEMBERS, LIST_AND_WORKSPACE_MEMBERS } = CODES.listVisibilityTypes;

let service: TestService;
let ada: TestUser;
let list: TestList;
let form: string;
let home: string;
let workspace: string;
beforeAll(async () => {
  [service, ada] = await startWith('Ada');
  list = await makeList(ada, [{ name: 'Salary', elementcategory: 2 }]);
  await ask(ada, 'PUT', `${list.path}/visibility`, { visibility: LIST_AND_WORKSPACE_MEMBERS });
  form = `${list.path}/views/${(await ask(ada, 'POST', `users/me/${list.path}/views`, { type: CODES.viewTypes.FORM })).id}`;
  home = `organizations/${(await ask(ada, 'GET', 'users/me')).organizationId}`;
  workspace = `workspaces/${list.workspaceId}`;
});
afterAll(() => service.close());

/** Gives access to the list, without the salary by default, and returns the path of the access. */
async function share(holder: object, given?: object): Promise<string> {
  const limits = { elementRestrictions: { mode: 'DENY_LIST', elementIds: [list.byName.Salary.id] } };
  const { access } = await ask(ada, 'POST', `${list.path}/accesses`, { ...holder, roleId: 'listUser', ...(given ?? limits) });
  return `${list.path}/accesses/${access.id}`;
}
const shareWorkspace = async (userUUID: string): Promise<string> =>
  `${workspace}/accesses/${(await ask(ada, 'POST', `${workspace}/accesses`, { userUUID, roleId: 'workspaceUser' })).access.id}`;

async function shareWithGroupOf({ id: userId }: TestUser): Promise<string> {
  await ask(ada, 'POST', `${home}/members`, { userId });
  const { group } = await ask(ada, 'POST', `${home}/groups`, { name: 'Interviewers' });
  await ask(ada, 'POST', `${home}/groups/${group.id}/users`, { userId });
  await share({ groupUUID: group.uuid });
  return `${home}/groups/${group.id}`;
}

/** Leaves a member of the workspace from whom the salary is hidden, as a group that is gone has done. */
async function limitInWorkspace(eve: TestUser, userUUID: string) {
  await shareWorkspace(userUUID);
  await ask(ada, 'DELETE', await shareWithGroupOf(eve));
}

type Ending = (eve: TestUser, userUUID: string) => Promise<unknown>;
const ends: Record<string, Ending> = {
  'was removed': async (_, userUUID) => ask(ada, 'DELETE', await share({ userUUID })),
  'has left': async (eve, userUUID) => ask(eve, 'DELETE', await share({ userUUID })),
  async 'was removed from the workspace and the list'(_, userUUID) {
    const around = await shareWorkspace(userUUID);
    await share({ userUUID });
    await ask(ada, 'DELETE', `${around}?alsoFromLists=${list.id}`);
  },
  'was taken from the group': async (eve) => ask(ada, 'DELETE', `${await shareWithGroupOf(eve)}/users/${eve.id}`),
  'was in a group that was deleted': async (eve) => ask(ada, 'DELETE', await shareWithGroupOf(eve)),
  async 'was removed from the organization'(eve) {
    await shareWithGroupOf(eve);
    await ask(ada, 'DELETE', `${home}/members/${eve.id}`);
  },
  async 'has deleted the account'(eve) {
    await shareWithGroupOf(eve);
    await ask(eve, 'DELETE', 'users/me', { password });
  },
  async 'is in a workspace whose members lost the list'(eve, userUUID) {
    await limitInWorkspace(eve, userUUID);
    for (const visibility of [LIST_MEMBERS, LIST_AND_WORKSPACE_MEMBERS]) await ask(ada, 'PUT', `${list.path}/visibility`, { visibility });
  },
  async 'is in a workspace that the list has left'(eve, userUUID) {
    await limitInWorkspace(eve, userUUID);
    const { id } = await ask(ada, 'POST', 'workspaces', { name: 'Other' });
    for (const target of [id, list.workspaceId]) await ask(ada, 'PUT', `${list.path}/move/${target}`, {});
  },
  async 'has given up the e-mail address'(eve, userUUID) {
    await share({ userUUID });
    const email = `eve.${eve.id}@example.com`;
    await ask(eve, 'POST', 'users/me/emails', { email, password });
    await confirmEmail(service, email, eve);
    const [former, next] = (await ask(eve, 'GET', 'users/me')).emails;
    await ask(eve, 'PUT', `emails/${next.id}/setToPrimary`, { password });
    await ask(eve, 'DELETE', `emails/${former.id}`);
  },
};
const others: Record<string, Ending> = {
  'was removed, but saw everything': async (_, userUUID) => ask(ada, 'DELETE', await share({ userUUID }, {})),
  async 'was removed, but is still in the workspace'(_, userUUID) {
    await shareWorkspace(userUUID);
    await ask(ada, 'DELETE', await share({ userUUID }));
  },
};

it.each([
  ...Object.entries(ends).map(([name, end]) => [name, 'no longer gets', end, []] as const),
  ...Object.entries(others).map(([name, end]) => [name, 'still gets', end, ['eve']] as const),
])('a recipient of a form who %s %s its answers', async (_name, _gets, end, expected) => {
  const eve = await signUp(service, 'Eve');
  const { email } = await ask(eve, 'GET', 'users/me');
  // some forms were stored before addresses were checked
  const stored = [{ toString: 1 }, 'desk@example.com'];
  await ask(ada, 'PUT', form, { settings: { confirmationEmail: [...stored, email.toUpperCase()] } });
  await end(eve, await meet(ada, eve));
  const view = (await ask(ada, 'GET', `users/me/${list.path}/views`)).find(({ id }: { id: number }) => form.endsWith(`/${id}`));
  expect(view.settings.confirmationEmail).toEqual([...stored, ...expected.map(() => email.toUpperCase())]);
});

it('a recipient who was invited with limits still gets the answers after a member has confirmed the address', async () => {
  const eve = await signUp(service, 'Eve');
  const email = `eve.${eve.id}@example.com`;
  const { uuid } = await ask(ada, 'POST', `${workspace}/invites`, { email, name: 'Eve' });
  await share({ userUUID: uuid });
  await share({ userUUID: await meet(ada, eve) }, {});
  await ask(ada, 'PUT', form, { settings: { confirmationEmail: [email] } });
  await ask(eve, 'POST', 'users/me/emails', { email, password });
  await confirmEmail(service, email, eve);
  const views = await ask(ada, 'GET', `users/me/${list.path}/views`);
  expect(views.find(({ id }: { id: number }) => form.endsWith(`/${id}`)).settings.confirmationEmail).toEqual([email]);
});

it('the copy of a list mails no answers to those from whom the original hides something', async () => {
  const eve = await signUp(service, 'Eve');
  await share({ userUUID: await meet(ada, eve) });
  const { email } = await ask(eve, 'GET', 'users/me');
  await ask(ada, 'PUT', form, { settings: { confirmationEmail: [email, 'desk@example.com'] } });
  const copy = await ask(ada, 'POST', `clone/list/${list.id}/workspace/${list.workspaceId}`, {});
  const views = await ask(ada, 'GET', `users/me/lists/${copy.id}/views`);
  expect(views.map(({ settings }: View) => (settings as FormSettings).confirmationEmail)).toContainEqual(['desk@example.com']);
});
