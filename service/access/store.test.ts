import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { makeOperator, signUp, type TestService, type TestUser } from '../../tests/fixtures/service';
import { ask, codeOf, makeList, meet, startWith, type TestList } from '../testing';

let service: TestService;
let ada: TestUser;
let home: string;
beforeAll(async () => {
  [service, ada] = await startWith('Ada');
  home = `organizations/${(await ask(ada, 'GET', 'users/me')).organizationId}`;
});
afterAll(() => service.close());

async function join(name: string) {
  const user = await signUp(service, name);
  const userUUID = await meet(ada, user);
  await ask(ada, 'POST', `${home}/members`, { userId: user.id });
  return { user, userUUID };
}
const makeGroup = async (name: string, ...members: TestUser[]) => {
  const { group } = await ask(ada, 'POST', `${home}/groups`, { name });
  for (const { id } of members) await ask(ada, 'POST', `${home}/groups/${group.id}/users`, { userId: id });
  return { groupUUID: group.uuid, path: `${home}/groups/${group.id}` };
};
const groupOfAll = async () => {
  const { groups } = await ask(ada, 'GET', `${home}/resources`);
  return { groupUUID: groups.find(({ isAllUsers }: any) => isAllUsers).uuid };
};

async function makePay() {
  const list = await makeList(ada, [
    { name: 'Salary', elementcategory: 2 },
    { name: 'Phone', elementcategory: 1 },
  ]);
  await ask(ada, 'PUT', `${list.path}/visibility`, { visibility: 1 });
  await list.add('Carl');
  return list;
}
const withoutSalary = (list: TestList) => ({ elementRestrictions: { mode: 'DENY_LIST', elementIds: [list.byName.Salary.id] } });
const give = (path: string, access: object) => ask(ada, 'POST', `${path}/accesses`, access);

/** Whether the user may do each of these, as in "opens, writes". */
async function rightsIn(list: TestList, user: TestUser): Promise<string> {
  if (await codeOf(user, 'GET', list.path)) return 'nothing';
  const text = JSON.stringify(await ask(user, 'GET', `${list.path}/elements`));
  const entries = await ask(user, 'POST', `${list.path}/entries/filter`, { filter: null }).catch(() => []);
  const rights = {
    opens: true,
    'sees entries': entries.length > 0,
    'sees the salary': text.includes('Salary'),
    writes: !(await codeOf(user, 'POST', `${list.path}/entries`, {})),
  };
  return Object.entries(rights)
    .flatMap(([right, has]) => (has ? right : []))
    .join(', ');
}

type Ending = (eve: TestUser, group: string) => Promise<unknown>;
const endings: Record<string, Ending> = {
  'was taken from the group': (eve, group) => ask(ada, 'DELETE', `${group}/users/${eve.id}`),
  'left the organization': (eve) => ask(eve, 'DELETE', `${home}/members/${eve.id}`),
  'was in a group that was deleted': (_, group) => ask(ada, 'DELETE', group),
};

describe.each(Object.entries(endings))('who %s', (name, end) => {
  const all = 'opens, sees entries, sees the salary, writes';
  const isMember = name === 'was taken from the group';
  it.each([
    ['a field', 'opens, sees entries, writes', (list: TestList) => ({ roleId: 'readOnlyListUser', ...withoutSalary(list) })],
    ['nothing', all, () => ({ roleId: 'readOnlyListUser' })],
  ])(`${isMember ? 'sees' : 'does not see'} what the group hid: %s`, async (_hidden, less, accessTo) => {
    const { user: eve, userUUID } = await join('Eve');
    const [list, group] = [await makePay(), await makeGroup('Interns', eve)];
    await give(`workspaces/${list.workspaceId}`, { userUUID, roleId: 'workspaceUser' });
    expect(await rightsIn(list, eve)).toBe(all);
    await give(list.path, { groupUUID: group.groupUUID, ...accessTo(list) });
    expect(await rightsIn(list, eve)).toBe(less);
    await end(eve, group.path);
    expect(await rightsIn(list, eve)).toBe(isMember ? all : less);
  });
});

it('a list shows what the rule says, whoever gets, changes or loses an access or joins or leaves a group', async () => {
  const people = await Promise.all(['Ben', 'Cleo', 'Dan'].map(join));
  const list = await makeList(ada, [
    { name: 'Salary', elementcategory: 2 },
    { name: 'Phone', elementcategory: 1 },
  ]);
  await ask(ada, 'PUT', `${list.path}/visibility`, { visibility: 1 });
  const groups = await Promise.all(['Interns', 'Staff', 'Office'].map((name) => makeGroup(name)));
  const holders = [...people.map(({ userUUID }) => ({ userUUID })), ...groups.map(({ groupUUID }) => ({ groupUUID })), await groupOfAll()];
  const ALL = holders.length - 1;
  /** The role of each holder from 0 to 2, and what is hidden from them. */
  type Given = { id: number; role: number; hidden: string[] };
  const inList = new Map<number, Given>();
  const inWorkspace = new Map<number, Given>();
  const members = new Set<string>();

  function expected(person: number): string {
    const show = (role: number, hidden: string[]) => `${role} ${['Salary', 'Phone'].filter((name) => !hidden.includes(name))}`;
    const own = inList.get(person);
    if (own) return show(own.role, own.hidden);
    const some = groups.flatMap((_, index) => (members.has(`${person} ${index}`) ? people.length + index : []));
    const [ofSome, ofAll] = [some.flatMap((holder) => inList.get(holder) ?? []), inList.get(ALL)];
    const around = inWorkspace.get(person)
      ? [inWorkspace.get(person)!]
      : [...some, ALL].flatMap((holder) => (inList.has(holder) ? [] : (inWorkspace.get(holder) ?? [])));
    const held = [...ofSome, ...around, ...(ofAll ? [ofAll] : [])];
    if (!held.length) return 'nothing';
    const role = Math.max(...held.map((each) => each.role));
    if (role === 2 || ofSome.some(({ hidden }) => !hidden.length)) return show(role, []);
    return show(role, [...ofSome.flatMap(({ hidden }) => hidden), ...(around.length ? [] : (ofAll?.hidden ?? []))]);
  }
  async function actual({ user }: { user: TestUser }): Promise<string> {
    const { permissions } = await ask(user, 'GET', `${list.path}/collapsedListPermission`).catch(() => ({ permissions: null }));
    if (!permissions) return 'nothing';
    const role = ['createListEntries', 'createListAccesses'].filter((permission) => permissions.includes(permission)).length;
    const names = (await ask(user, 'GET', `${list.path}/elements`)).map(({ name }: any) => name);
    return `${role} ${['Salary', 'Phone'].filter((name) => names.includes(name))}`;
  }

  let seed = 7;
  const pick = (count: number) => {
    seed = (seed * 48271) % 2147483647;
    return seed % count;
  };
  const steps: string[] = [];
  for (let step = 0; step < 150; step++) {
    const [kind, holder] = [pick(4), pick(holders.length)];
    if (kind === 0) {
      const [person, group] = [pick(people.length), pick(groups.length)];
      const [key, { path }, { id }] = [`${person} ${group}`, groups[group], people[person].user];
      if (members.delete(key)) await ask(ada, 'DELETE', `${path}/users/${id}`);
      else {
        members.add(key);
        await ask(ada, 'POST', `${path}/users`, { userId: id });
      }
      steps.push(`member ${key}`);
    } else {
      const isOfList = kind > 1;
      const [given, path] = isOfList ? [inList, list.path] : [inWorkspace, `workspaces/${list.workspaceId}`];
      const former = given.get(holder);
      const role = pick(8) ? pick(2) : 2;
      const hidden = isOfList && role < 2 ? ['Salary', 'Phone'].filter(() => pick(3) === 0) : [];
      const roleId = [
        ['readOnlyWorkspaceUser', 'workspaceUser', 'workspaceAdmin'],
        ['readOnlyListUser', 'listUser', 'listAdmin'],
      ][Number(isOfList)][role];
      const elementRestrictions = hidden.length ? { mode: 'DENY_LIST', elementIds: hidden.map((name) => list.byName[name].id) } : null;
      const access = { roleId, ...(isOfList && { elementRestrictions }) };
      if (!former) given.set(holder, { role, hidden, id: (await give(path, { ...holders[holder], ...access })).access.id });
      else if (pick(2)) {
        await ask(ada, 'PUT', `${path}/accesses/${former.id}`, access);
        given.set(holder, { ...former, role, hidden });
      } else {
        await ask(ada, 'DELETE', `${path}/accesses/${former.id}`);
        given.delete(holder);
      }
      steps.push(`${isOfList ? 'list' : 'workspace'} ${holder} ${given.has(holder) ? `${role} without ${hidden}` : 'none'}`);
    }
    expect([await Promise.all(people.map(actual)), steps]).toEqual([people.map((_, person) => expected(person)), steps]);
  }
});

it('clients and the members of a list learn what somebody may do there by a group and the workspace', async () => {
  const { user: eve, userUUID } = await join('Eve');
  const [list, group] = [await makePay(), await makeGroup('Interns', eve)];
  await give(`workspaces/${list.workspaceId}`, { userUUID, roleId: 'workspaceContributor' });
  const { access } = await give(list.path, { groupUUID: group.groupUUID, roleId: 'readOnlyListUser' });
  const readRoles = async () => {
    const own = (await ask(eve, 'GET', 'users/me/sync-accesses')).find(({ listId }: any) => listId === list.id);
    const { narrowed } = await ask(ada, 'GET', `${list.path}/accesses`);
    return [own.roleId, narrowed.map(({ userId, roleId }: any) => [userId, roleId])];
  };
  expect(await readRoles()).toEqual(['listContributor', []]);
  await ask(ada, 'PUT', `${list.path}/accesses/${access.id}`, { roleId: 'listAdmin' });
  expect(await readRoles()).toEqual(['listAdmin', [[eve.id, 'listAdmin']]]);
});

it('what a group hid shows again once somebody who manages the list gives an access there, and takes it', async () => {
  const { user: eve, userUUID } = await join('Eve');
  const [list, group] = [await makePay(), await makeGroup('Interns', eve)];
  await give(list.path, { groupUUID: group.groupUUID, roleId: 'listUser', ...withoutSalary(list) });
  // the order makes no difference
  await ask(ada, 'DELETE', group.path);
  // those who manage the list are told, also of people whom only a group lets in
  const readNarrowed = async () => (await ask(ada, 'GET', `${list.path}/accesses`)).narrowed;
  const narrowed = [{ userId: eve.id, roleId: 'listUser', ...withoutSalary(list) }];
  await give(`workspaces/${list.workspaceId}`, { ...(await groupOfAll()), roleId: 'workspaceUser' });
  expect(await readNarrowed()).toMatchObject(narrowed);
  await give(`workspaces/${list.workspaceId}`, { userUUID, roleId: 'workspaceAdmin' });
  expect(await rightsIn(list, eve)).toBe('opens, sees entries, writes');
  // the client takes the rights in the list from an access to it
  const [own] = (await ask(eve, 'GET', 'users/me/sync-accesses')).filter(({ listId }: any) => listId === list.id);
  expect(own).toMatchObject({ resourceType: 'LIST', resourceId: list.id, roleId: 'listUser', isLimiting: true, ...withoutSalary(list) });
  expect(await codeOf(eve, 'POST', `${list.path}/elements`, [{ name: 'Note', elementcategory: 1 }])).toBe('A7');

  expect(await readNarrowed()).toMatchObject(narrowed);

  const { access } = await give(list.path, { userUUID, roleId: 'readOnlyListUser' });
  expect(await rightsIn(list, eve)).toBe('opens, sees entries, sees the salary');
  expect(await readNarrowed()).toEqual([]);
  await ask(ada, 'DELETE', `${list.path}/accesses/${access.id}`);
  expect(await rightsIn(list, eve)).toBe('opens, sees entries, sees the salary, writes');
});

it('a field that is made from another one is hidden from the same people, also after older changes of their accesses', async () => {
  const [{ user: eve, userUUID }, { user: ivy }, { user: zoe }] = [await join('Eve'), await join('Ivy'), await join('Zoe')];
  const list = await makeList(ada, [
    { name: 'Salary', elementcategory: 2 },
    { name: 'Phone', elementcategory: 1 },
    { name: 'Twice', elementcategory: 17, elementData: { formula: 'Salary * 2' } },
  ]);
  await ask(ada, 'PUT', `${list.path}/visibility`, { visibility: 1 });
  await give(`workspaces/${list.workspaceId}`, { ...(await groupOfAll()), roleId: 'workspaceUser' });
  const [phones, ended] = [await makeGroup('Phones', ivy), await makeGroup('Ended', zoe)];
  const { access } = await give(list.path, { userUUID, roleId: 'listUser', ...withoutSalary(list) });
  const onlyPhone = { mode: 'ALLOW_LIST', elementIds: [list.byName.Phone.id] };
  await give(list.path, { groupUUID: phones.groupUUID, roleId: 'listUser', elementRestrictions: onlyPhone });
  await give(list.path, { groupUUID: ended.groupUUID, roleId: 'listUser', ...withoutSalary(list) });
  await ask(ada, 'DELETE', ended.path);

  const copy = (source: string, name: string) =>
    ask(ada, 'POST', `${list.path}/elements/${list.byName[source].id}/copy`, { newElementParams: { name }, copyEntryValues: true });
  const convert = (source: string, name: string, elementcategory: number) =>
    ask(ada, 'PUT', `${list.path}/elements/${list.byName[source].id}/migrate`, { newElementPrototype: { name, elementcategory } });
  await copy('Salary', 'Secret copy');
  await convert('Salary', 'Secret text', 1);
  await convert('Twice', 'Secret number', 2);
  await copy('Phone', 'Shown copy');
  await convert('Phone', 'Shown number', 2);
  const namesFor = async (user: TestUser) =>
    (await ask(user, 'GET', `${list.path}/elements`)).flatMap(({ name }: any) => (/Secret|Shown/.test(name) ? name : []));
  expect(await namesFor(ada)).toHaveLength(5);
  for (const user of [eve, ivy, zoe]) expect(await namesFor(user)).toEqual(['Shown copy', 'Shown number']);

  // a dialog that was open before hides the phone
  const { elementRestrictions } = withoutSalary(list);
  const chosen = { ...elementRestrictions, elementIds: [...elementRestrictions.elementIds, list.byName.Phone.id] };
  const former = encodeURIComponent(JSON.stringify({ elementRestrictions }));
  await ask(ada, 'PUT', `${list.path}/accesses/${access.id}`, { elementRestrictions: chosen }, { 'tavrin-former-values': former });
  expect(await namesFor(eve)).toEqual(['Shown copy', 'Shown number']);
});

it('a copied reference is also hidden in the other list from those who do not see the original there', async () => {
  const { user: eve, userUUID } = await join('Eve');
  const [people, cases] = [await makeList(ada), await makeList(ada)];
  await ask(ada, 'PUT', cases.path, { name: 'Cases' });
  const link = { name: 'Employee', elementcategory: 16, elementData: { childListUUID: people.uuid } };
  const [{ id }] = await ask(ada, 'POST', `${cases.path}/elements`, [link]);
  const mirrorsFor = async (user: TestUser) =>
    (await ask(user, 'GET', `${people.path}/elements`)).flatMap((field: any) => (field.name === 'Cases' ? field.id : []));
  const elementRestrictions = { mode: 'DENY_LIST', elementIds: await mirrorsFor(ada) };
  await give(people.path, { userUUID, roleId: 'listUser', elementRestrictions });
  await ask(ada, 'POST', `${cases.path}/elements/${id}/copy`, { copyEntryValues: true });
  expect([(await mirrorsFor(ada)).length, await mirrorsFor(eve)]).toEqual([2, []]);
});

it('an access with the limits that the members dialog shows hides the same, also formulas over a field that one of two groups hides', async () => {
  const { user: eve, userUUID } = await join('Eve');
  const list = await makePay();
  const { Salary, Title } = list.byName;
  const formula = { name: 'Salary a year', elementcategory: 17, elementData: { formula: 'Salary * 12' } };
  const [{ id }] = await ask(ada, 'POST', `${list.path}/elements`, [formula]);
  const allowed = { elementRestrictions: { mode: 'ALLOW_LIST', elementIds: [Title.id, Salary.id, id] } };
  for (const hidden of [withoutSalary(list), allowed])
    await give(list.path, { groupUUID: (await makeGroup('Interns', eve)).groupUUID, roleId: 'listUser', ...hidden });
  await give(`workspaces/${list.workspaceId}`, { userUUID, roleId: 'workspaceUser' });
  expect(await rightsIn(list, eve)).toBe('opens, sees entries, writes');
  const { narrowed } = await ask(ada, 'GET', `${list.path}/accesses`);
  const { roleId, elementRestrictions } = narrowed.find(({ userId }: any) => userId === eve.id);
  await give(list.path, { userUUID, roleId, elementRestrictions });
  expect(await rightsIn(list, eve)).toBe('opens, sees entries, writes');
});

it('members learn that entries are hidden from them, but not by which filter, whatever hides these', async () => {
  const { user: eve, userUUID } = await join('Eve');
  const [list, interns] = [await makePay(), await makeGroup('Interns', eve)];
  const filter = { AND: { TERMS: [{ elementId: list.byName.Title.id, modus: 'contains', text: 'Carl' }] } };
  await give(list.path, { groupUUID: interns.groupUUID, roleId: 'listUser', entryRestrictions: { filter } });
  await ask(ada, 'DELETE', interns.path);
  const filtersFor = async (user: TestUser) =>
    (await ask(user, 'GET', `${list.path}/accesses`)).narrowed.map(({ entryRestrictions }: any) => entryRestrictions.filter);
  for (const holder of [await groupOfAll(), { userUUID }]) {
    await give(`workspaces/${list.workspaceId}`, { ...holder, roleId: 'workspaceUser' });
    expect([await filtersFor(ada), await filtersFor(eve)]).toEqual([[filter], [{}]]);
  }
});

it.each(['leaves', 'is removed from'])('who %s all workspaces and lists does not see what was hidden', async (how) => {
  const { user: eve, userUUID } = await join('Eve');
  const list = await makePay();
  const workspace = `workspaces/${list.workspaceId}`;
  await give(workspace, { ...(await groupOfAll()), roleId: 'workspaceUser' });
  await give(workspace, { userUUID, roleId: 'workspaceAdmin' });
  await give(list.path, { userUUID, roleId: 'listUser', ...withoutSalary(list) });
  const closed = await makePay();
  await give(closed.path, { userUUID, roleId: 'listUser', ...withoutSalary(closed) });
  await ask(how === 'leaves' ? eve : ada, 'DELETE', `${home}/users/${eve.id}/accesses`);
  expect(await rightsIn(list, eve)).not.toContain('salary');
  expect(await rightsIn(closed, eve)).toBe('nothing');
  if (how === 'leaves') return;
  // no access is left over that would outlast the group
  await ask(ada, 'DELETE', `${home}/members/${eve.id}`);
  expect(await rightsIn(list, eve)).toBe('nothing');
});

it('who is removed from a workspace and its lists does not see what was hidden there if a group still gives the workspace', async () => {
  const { user: eve, userUUID } = await join('Eve');
  const [list, { groupUUID }] = [await makePay(), await makeGroup('Staff', eve)];
  const workspace = `workspaces/${list.workspaceId}`;
  await give(workspace, { groupUUID, roleId: 'workspaceUser' });
  const { access } = await give(workspace, { userUUID, roleId: 'workspaceAdmin' });
  await give(list.path, { userUUID, roleId: 'readOnlyListUser', ...withoutSalary(list) });
  const { kept } = await ask(ada, 'GET', `${workspace}/accesses?keptBy=${eve.id}`);
  expect(kept).toMatchObject({ roleId: 'workspaceUser', accesses: [{ listId: list.id }] });
  await ask(ada, 'DELETE', `${workspace}/accesses/${access.id}?alsoFromLists=${list.id}`);
  expect(await rightsIn(list, eve)).toBe('opens, sees entries, writes');
  expect((await ask(ada, 'GET', `${list.path}/accesses`)).accesses).toMatchObject([{ userId: ada.id }]);
});

it('who is removed from everything also loses what is archived, but not what they own', async () => {
  const { user: eve, userUUID } = await join('Eve');
  const [owned, old, pay] = [await makePay(), await makePay(), await makePay()];
  await ask(ada, 'PUT', `${owned.path}/owner/${eve.id}`);
  await ask(ada, 'PUT', owned.path, { name: 'Plans' });
  for (const { path, workspaceId } of [old, pay]) {
    await give(path, { userUUID, roleId: 'listUser' });
    await give(`workspaces/${workspaceId}`, { userUUID, roleId: 'workspaceUser' });
  }
  await ask(ada, 'DELETE', `workspaces/${old.workspaceId}`);
  await ask(ada, 'DELETE', pay.path);
  // also if it is only one workspace
  const { kept } = await ask(ada, 'GET', `workspaces/${pay.workspaceId}/accesses?keptBy=${eve.id}`);
  expect(kept.accesses).toMatchObject([{ listId: pay.id, listName: 'Things' }]);

  expect(await ask(ada, 'DELETE', `${home}/users/${eve.id}/accesses`)).toEqual({ fullname: 'Eve', owned: ['Plans'] });
  const held = (await ask(eve, 'GET', 'users/me/accesses')).filter(({ userId, organizationId }: any) => userId && !organizationId);
  expect(held).toMatchObject([{ listId: owned.id, roleId: 'listOwner' }]);
});

it('what a former member owns passes to the owner of the organization when an administrator removes them, but not when they leave', async () => {
  const admin = await signUp(service, 'Adam');
  await meet(ada, admin);
  await ask(ada, 'POST', `${home}/accesses`, { userId: admin.id, roleId: 'organizationAdmin' });
  const ownerAfter = async (removeBy: (eve: TestUser) => TestUser, isManaged = false) => {
    const [{ user: eve }, list] = [await join('Eve'), await makePay()];
    if (isManaged) await admin.request('PUT', `/api/internal/admin/transfer/${home}/users/${eve.id}`);
    for (const path of [list.path, `workspaces/${list.workspaceId}`]) await ask(ada, 'PUT', `${path}/owner/${eve.id}`);
    await ask(ada, 'DELETE', `${home}/members/${eve.id}`);
    await ask(removeBy(eve), 'DELETE', `${home}/users/${eve.id}/accesses`);
    const owners = [list.path, `workspaces/${list.workspaceId}`].map(async (path) => (await ask(ada, 'GET', path)).created_by === eve.id);
    return [await Promise.all(owners), await rightsIn(list, eve)];
  };
  expect(await ownerAfter(() => admin)).toEqual([[false, false], 'nothing']);
  const all = 'opens, sees entries, sees the salary, writes';
  expect(await ownerAfter((eve) => eve)).toEqual([[true, true], all]);
  // without a role, the holder of a managed account still works in the organization
  await makeOperator(admin);
  expect(await ownerAfter(() => admin, true)).toEqual([[true, true], all]);
});

it('the owner of the organization gets no mail for each list that passes to them', async () => {
  const [admin, { user: eve, userUUID }, { workspaceId }] = [await signUp(service, 'Adam'), await join('Eve'), await makePay()];
  await meet(ada, admin);
  await ask(ada, 'POST', `${home}/accesses`, { userId: admin.id, roleId: 'organizationAdmin' });
  await give(`workspaces/${workspaceId}`, { userUUID, roleId: 'workspaceAdmin' });
  const list = await makeList(eve, [], { workspaceId });
  await ask(eve, 'PUT', `${list.path}/visibility`, { visibility: 1 });
  const { email } = await ask(ada, 'GET', 'users/me');
  const readMails = async () => (await ada.request('GET', `/mails?to=${encodeURIComponent(email)}`)).body;
  const before = await readMails();
  for (const path of [`members/${eve.id}`, `users/${eve.id}/accesses`]) await ask(admin, 'DELETE', `${home}/${path}`);
  expect((await ask(ada, 'GET', list.path)).created_by).toBe(ada.id);
  expect(await readMails()).toBe(before);
});

describe('an administrator of the workspace from whom a field is hidden', () => {
  let eve: TestUser;
  let list: TestList;
  let workspace: string;
  beforeAll(async () => {
    const joined = await join('Eve');
    eve = joined.user;
    list = await makePay();
    workspace = `workspaces/${list.workspaceId}`;
    await give(workspace, { userUUID: joined.userUUID, roleId: 'workspaceAdmin' });
    await give(list.path, { userUUID: joined.userUUID, roleId: 'listUser', ...withoutSalary(list) });
  });

  it('hides it from everybody whom she adds, but not from those who see it already', async () => {
    const [{ user: mal, userUUID }, { user: max }, { user: old, userUUID: ofOld }] = [
      await join('Mal'),
      await join('Max'),
      await join('Old'),
    ];
    const [news, staff] = [await makeGroup('News', max, old), await makeGroup('Staff', old)];
    await give(workspace, { groupUUID: staff.groupUUID, roleId: 'readOnlyWorkspaceUser' });
    await meet(eve, mal);
    await meet(eve, old);
    await ask(eve, 'POST', `${workspace}/accesses`, { userUUID, roleId: 'workspaceAdmin' });
    await ask(eve, 'POST', `${workspace}/accesses`, { groupUUID: news.groupUUID, roleId: 'workspaceUser' });
    for (const user of [mal, max]) expect(await rightsIn(list, user)).toBe('opens, sees entries, writes');
    expect(await rightsIn(list, old)).toBe('opens, sees entries, sees the salary, writes');
    await ask(eve, 'POST', `${workspace}/accesses`, { userUUID: ofOld, roleId: 'workspaceUser' });
    expect(await rightsIn(list, old)).toBe('opens, sees entries, sees the salary, writes');

    const email = 'second@example.com';
    await ask(eve, 'POST', `${workspace}/invites`, { email, name: 'Second' });
    const second = await signUp(service, 'Second', { email });
    expect(await rightsIn(list, second)).toBe('opens, sees entries, writes');
  });

  it('hides it from members of a group after its end, although another one still gives them the workspace', async () => {
    const [{ user: ivo }, { user: kim, userUUID }, jan] = [await join('Ivo'), await join('Kim'), await join('Jan')];
    await give(workspace, { userUUID, roleId: 'workspaceAdmin' });
    await give(list.path, { userUUID, roleId: 'listUser', elementRestrictions: { mode: 'DENY_LIST', elementIds: [list.byName.Phone.id] } });
    const [first, second] = [await makeGroup('First', ivo, jan.user), await makeGroup('Second', ivo)];
    await ask(eve, 'POST', `${workspace}/accesses`, { groupUUID: first.groupUUID, roleId: 'workspaceUser' });
    await ask(kim, 'POST', `${workspace}/accesses`, { groupUUID: second.groupUUID, roleId: 'workspaceUser' });
    await ask(ada, 'DELETE', first.path);
    expect(await rightsIn(list, ivo)).toBe('opens, sees entries, writes');
    await give(workspace, { userUUID: jan.userUUID, roleId: 'workspaceUser' });
    expect(await rightsIn(list, jan.user)).toBe('opens, sees entries, sees the salary, writes');
  });

  it('hides it also from those from whom something else was hidden before', async () => {
    const { user: ida, userUUID } = await join('Ida');
    await give(list.path, { userUUID, roleId: 'writeOnlyListUser' });
    await ask(ada, 'DELETE', `${home}/users/${ida.id}/accesses`);
    await meet(eve, ida);
    await ask(eve, 'POST', `${workspace}/accesses`, { userUUID, roleId: 'workspaceUser' });
    expect(await rightsIn(list, ida)).toBe('opens, writes');
  });

  it('hides nothing else from those who could only add entries before, also if they had the workspace once', async () => {
    const [{ user: uma, userUUID }, { groupUUID }] = [await join('Uma'), await groupOfAll()];
    await meet(eve, uma);
    const addUma = () => ask(eve, 'POST', `${workspace}/accesses`, { userUUID, roleId: 'workspaceUser' });
    const { access } = await addUma();
    await ask(eve, 'DELETE', `${workspace}/accesses/${access.id}`);
    const { access: ofAll } = await give(list.path, { groupUUID, roleId: 'writeOnlyListUser' });
    expect(await rightsIn(list, uma)).not.toContain('sees entries');
    await addUma();
    expect(await rightsIn(list, uma)).toBe('opens, sees entries, writes');
    await ask(ada, 'DELETE', `${list.path}/accesses/${ofAll.id}`);
  });

  it('shows it to nobody by making them administrators of the workspace, also through a group', async () => {
    const [{ user: ira, userUUID }, { user: ian, userUUID: ofIan }] = [await join('Ira'), await join('Ian')];
    const [interns, admins] = [await makeGroup('Interns', ira, ian), await makeGroup('Admins', ian)];
    await give(list.path, { groupUUID: interns.groupUUID, roleId: 'listUser', ...withoutSalary(list) });
    await give(workspace, { groupUUID: admins.groupUUID, roleId: 'workspaceAdmin' });
    const [{ access }, { access: second }] = [
      await give(workspace, { userUUID, roleId: 'workspaceUser' }),
      await give(workspace, { userUUID: ofIan, roleId: 'workspaceUser' }),
    ];
    await ask(eve, 'PUT', `${workspace}/accesses/${access.id}`, { roleId: 'workspaceAdmin' });
    await ask(eve, 'DELETE', `${workspace}/accesses/${second.id}`);
    for (const user of [ira, ian]) expect(await rightsIn(list, user)).toBe('opens, sees entries, writes');
  });

  it('sees it as the next owner, but no list that is not shared with her', async () => {
    const own = await makeList(ada, [], { workspaceId: list.workspaceId });
    await ask(ada, 'PUT', `${own.path}/visibility`, { visibility: 0 });
    await ask(ada, 'PUT', `${workspace}/owner/${eve.id}`);
    expect(await rightsIn(list, eve)).toBe('opens, sees entries, sees the salary, writes');
    expect(await rightsIn(own, eve)).toBe('nothing');
    const { organizationId } = await ask(eve, 'GET', 'users/me');
    expect(await codeOf(eve, 'PUT', `${workspace}/organizations/${organizationId}`)).toBe('E3');
  });
});

it('a workspace goes into the organization of its next owner, also if something was hidden from them', async () => {
  const [olga, list] = [await signUp(service, 'Olga'), await makePay()];
  const workspace = `workspaces/${list.workspaceId}`;
  const userUUID = await meet(ada, olga);
  await give(workspace, { userUUID, roleId: 'workspaceUser' });
  await give(list.path, { userUUID, roleId: 'listUser', ...withoutSalary(list) });
  await ask(ada, 'PUT', `${workspace}/owner/${olga.id}`);
  const { organizationId } = await ask(olga, 'GET', 'users/me');
  expect((await ask(olga, 'GET', workspace)).organizationId).toBe(organizationId);
  expect(await rightsIn(list, olga)).toBe('opens, sees entries, sees the salary, writes');
});

it('a list is copied for everybody again once nothing is hidden from those who can open it', async () => {
  const intern = await join('Intern');
  const { groupUUID } = await makeGroup('Interns', intern.user);
  const list = await makePay();
  const access = await ask(ada, 'POST', `${list.path}/accesses`, { groupUUID, roleId: 'readOnlyListUser', ...withoutSalary(list) });
  const copy = async () => (await ask(ada, 'POST', `clone/list/${list.id}/workspace/${list.workspaceId}`, {})).visibility;
  expect(await copy()).toBe(0);
  await ask(ada, 'DELETE', `${home}/members/${intern.user.id}`);
  await ask(ada, 'DELETE', `${list.path}/accesses/${access.access.id}`);
  expect(await copy()).toBe(1);
});
