import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, it } from 'vitest';
import type { RoleId } from '../../src/shared/records';
import { type Database, openDatabase } from '../db/database';
import { accesses, elements, groups, lists, organizations, type StoredAccess, workspaces } from '../db/tables';
import { isBlocked } from './accesses';
import { grantOf, limitsHolder } from './rights';

const folder = mkdtempSync(join(tmpdir(), 'tavrin-rights-'));
const database: Database = openDatabase(folder);
afterAll(() => {
  database.close();
  rmSync(folder, { recursive: true });
});

const USER = 7;
const workspace = () => workspaces.insert({ name: 'Work' } as never).id;
const list = (workspaceId: number, values: object = {}) =>
  lists.insert({ workspaceId, visibility: 0, isPublic: false, ...values } as never).id;
const give = (roleId: RoleId, to: Partial<StoredAccess>) => accesses.insert({ roleId, ...to } as never).id;
const group = (userIds: number[], subgroupIds: number[] = []) => groups.insert({ userIds, subgroupIds } as never).id;
const published = { isPublic: true, publicAccess: { provider: 'PUBLIC', roleId: 'readOnlyListUser' } };
const linkedListIds: number[] = [];
function linkedList(workspaceId: number) {
  const listId = list(workspaceId, published);
  linkedListIds.push(listId);
  return listId;
}
const past = '2020-01-01T00:00:00.000Z';

type Prepared = { id: number; accessId?: number; userId?: number | null };
it.each<[string, RoleId | null, () => Prepared]>([
  ['nobody sees what was not shared', null, () => ({ id: list(workspace()) })],
  [
    'an own access comes before a stronger one of a group',
    'readOnlyListUser',
    () => {
      const id = list(workspace());
      give('listAdmin', { listId: id, groupId: group([USER]) });
      give('readOnlyListUser', { listId: id, userId: USER });
      return { id };
    },
  ],
  [
    'of several groups the role with the most rights counts, also through a subgroup',
    'listAdmin',
    () => {
      const id = list(workspace());
      give('listUser', { listId: id, groupId: group([USER]) });
      give('listAdmin', { listId: id, groupId: group([], [group([], [group([USER])])]) });
      return { id };
    },
  ],
  [
    'groups that hold each other in a circle give their rights once',
    'listUser',
    () => {
      const id = list(workspace());
      const inner = group([USER]);
      const outer = group([], [inner]);
      groups.update(inner, { subgroupIds: [outer] });
      give('listUser', { listId: id, groupId: outer });
      return { id };
    },
  ],
  [
    'members of the workspace see a list that is visible to them',
    'workspaceUser',
    () => {
      const workspaceId = workspace();
      give('workspaceUser', { workspaceId, userId: USER });
      return { id: list(workspaceId, { visibility: 1 }) };
    },
  ],
  [
    'but not one that is for its own members',
    null,
    () => {
      const workspaceId = workspace();
      give('workspaceOwner', { workspaceId, userId: USER });
      return { id: list(workspaceId) };
    },
  ],
  ['visitors see a public list whose link they name', 'readOnlyListUser', () => ({ id: linkedList(workspace()), userId: null })],
  [
    'who can open a list also sees the published ones to which its entries refer',
    'readOnlyListUser',
    () => {
      const [id, from] = [list(workspace(), published), list(workspace())];
      give('readOnlyListUser', { listId: from, userId: USER });
      elements.insert({ listId: from, elementcategory: 16, elementData: { childList: { id } } } as never);
      return { id };
    },
  ],
  ['and no other one, since ids can be guessed', null, () => ({ id: list(workspace(), published), userId: null })],
  [
    'a password opens its own list',
    'listContributor',
    () => {
      const id = list(workspace());
      return { id, userId: null, accessId: give('listContributor', { listId: id, provider: 'PASSWORD' }) };
    },
  ],
  [
    'a password takes nothing from members of a group',
    'listAdmin',
    () => {
      const id = list(workspace());
      give('listAdmin', { listId: id, groupId: group([USER]) });
      return { id, accessId: give('readOnlyListUser', { listId: id, provider: 'PASSWORD' }) };
    },
  ],
  [
    'a password that has ended opens nothing',
    null,
    () => {
      const id = list(workspace());
      const providerData = { name: 'Guests', expires_at: past };
      return { id, userId: null, accessId: give('listContributor', { listId: id, provider: 'PASSWORD', providerData }) };
    },
  ],
])('%s', (_, roleId, prepare) => {
  const grant = database.transaction(() => {
    const { id, userId = USER, accessId } = prepare();
    return grantOf({ userId, accessId, linkedListIds }, 'list', id);
  });
  expect(grant?.roleId ?? null).toBe(roleId);
});

const hidesSalary = { elementRestrictions: { mode: 'DENY_LIST' as const, elementIds: [1] } };
it.each([
  ['list', 'visitors'],
  ['list', 'holders of a password'],
  ['workspace', 'visitors'],
  ['workspace', 'holders of a password'],
])('an archived %s gives nothing to %s, until it is restored', (archived, who) => {
  const roleOf = (deprecated_at: string | null) =>
    database.transaction(() => {
      lists.update(listId, { deprecated_at: archived === 'list' ? deprecated_at : null });
      workspaces.update(workspaceId, { deprecated_at: archived === 'workspace' ? deprecated_at : null });
      return grantOf({ userId: null, accessId, linkedListIds }, 'list', listId)?.roleId;
    });
  const { workspaceId, listId, accessId } = database.transaction(() => {
    const workspaceId = workspace();
    const isPublic = who === 'visitors';
    const listId = isPublic ? linkedList(workspaceId) : list(workspaceId);
    return { workspaceId, listId, accessId: isPublic ? null : give('readOnlyListUser', { listId, provider: 'PASSWORD' }) };
  });
  expect([roleOf(past), roleOf(null)]).toEqual([undefined, 'readOnlyListUser']);
});

it.each<[string, boolean, Partial<StoredAccess>, RoleId | null, number?]>([
  ['hides a field that members of the workspace see', true, { roleId: 'listUser', ...hidesSalary }, 'workspaceUser'],
  ['only reads, while members of the workspace write', true, { roleId: 'readOnlyListUser' }, 'workspaceUser'],
  ['gives as much as the workspace', false, { roleId: 'listUser' }, 'workspaceUser'],
  ['gives more than the workspace', false, { roleId: 'listAdmin' }, 'readOnlyWorkspaceUser'],
  ['hides a field in a list that the workspace does not open', false, { roleId: 'listUser', ...hidesSalary }, 'workspaceUser', 0],
  ['is the only one', false, { roleId: 'listUser', ...hidesSalary }, null],
])('an own access that %s limits its holder: %s', (_, expected, own, roleOfGroup, visibility = 1) => {
  const isLimiting = database.transaction(() => {
    const workspaceId = workspace();
    if (roleOfGroup) give(roleOfGroup, { workspaceId, groupId: group([USER]) });
    const listId = list(workspaceId, { visibility });
    return limitsHolder(accesses.insert({ listId, userId: USER, ...own } as never));
  });
  expect(isLimiting).toBe(expected);
});

it('a rollback also discards cached rights', () => {
  const id = database.transaction(() => list(workspace()));
  const see = () => grantOf({ userId: USER }, 'list', id);
  expect(() =>
    database.transaction(() => {
      give('listAdmin', { listId: id, userId: USER });
      expect(see()).not.toBeNull();
      throw new Error('refused');
    }),
  ).toThrow('refused');
  expect(database.transaction(see)).toBeNull();
});

it.each([
  ['10.1.2.3', true],
  ['2001:db8::7', true],
  ['172.16.0.1', true],
  ['192.168.0.1', false],
  ['', false],
])('admits members only from the IP addresses of the organization: "%s"', (ip, isAdmitted) => {
  const { grant, isReasonShown } = database.transaction(() => {
    const ipAddressRestrictions = [{ addresses: ['10.0.0.0/8', '2001:db8::/32', '172.16.0.1/'] }];
    const organizationId = organizations.insert({ name: 'Work', settings: { ipAddressRestrictions } } as never).id;
    const workspaceId = workspaces.insert({ name: 'Work', organizationId } as never).id;
    const id = list(workspaceId);
    give('listUser', { listId: id, userId: USER });
    return { grant: grantOf({ userId: USER, ip }, 'list', id), isReasonShown: isBlocked({ userId: USER, ip }) };
  });
  expect([grant !== null, isReasonShown]).toEqual([isAdmitted, !isAdmitted]);
});
