/*
 * Checks how accesses to groups and to single users become one effective access per user. The
 * first test follows nested groups, including circular ones and ids of unknown groups. The second
 * runs a table of accesses against the same users and groups and compares both the chosen access
 * and the order of the users.
 */
import { expect, test } from 'vitest';
import type { Access, OrganizationGroup, User } from '../../shared/records';
import { resolveUserIdsForGroups, resolveUsersForAccesses } from './accessesUtils';

const group = (id: number, userIds: number[], subgroupIds?: number[]) => ({ id, userIds, subgroupIds }) as OrganizationGroup;
/**
 * The ids are unsorted on purpose, so that the tests notice if the result is not sorted by id.
 */
const users = [5, 3, 1, 4, 2].map((id) => ({ id, fullname: `User ${id}` }) as User);
const own = (userId: number, roleId: string) => ({ userId, roleId }) as Access;
const ofGroup = (groupId: number, roleId: string) => ({ groupId, roleId }) as Access;

test('groups include the members of all nested groups, also with cycles', () => {
  const chain = [group(10, [1], [20]), group(20, [2, 1], [30, 404]), group(30, [3])];
  // Group 30 now contains itself and group 10, which closes the circle 10, 20, 30, 10.
  const circle = [...chain.slice(0, 2), group(30, [3], [10, 30])];
  // The members of subgroups come before those of the requested groups. For group 10, the order of
  // groups is 20, 30, 404, 10, which gives 2 and 1, then 3, nothing, and 1 again.
  const cases: [groupIds: number[], groups: OrganizationGroup[], expected: number[]][] = [
    [[], chain, []],
    [[10], chain, [2, 1, 3, 1]],
    [[30, 404], chain, [3]],
    [[10], circle, [2, 1, 3, 1]],
    [[30], circle, [1, 2, 1, 3]],
  ];
  for (const [groupIds, availableGroups, expected] of cases) {
    expect(resolveUserIdsForGroups({ groupIds, availableGroups }), `${groupIds}`).toEqual(expected);
  }
  const [first, ...others] = resolveUsersForAccesses({
    accesses: [ofGroup(30, 'listUser')],
    availableUsers: users,
    availableGroups: circle,
  });
  // Users 2 and 3 are reached through groups 10 and 20, but the access they get is that of group
  // 30, where the search began.
  expect([first, others.length]).toEqual([{ id: 1, fullname: 'User 1', access: ofGroup(30, 'listUser') }, 2]);
});

test('selects the effective one of several accesses', () => {
  // Users 1 and 3 are reached through both group 10 and group 30, user 2 only through group 10.
  const availableGroups = [group(10, [1, 2], [20]), group(20, [3]), group(30, [1, 3])];
  const cases: [what: string, accesses: Access[], expected: Record<number, Access>][] = [
    ['none', [], {}],
    ['nobody knows the user or the group', [own(99, 'listUser'), ofGroup(99, 'listUser'), { roleId: 'listUser' } as Access], {}],
    [
      'the own one, whatever groups may do',
      [own(1, 'readOnlyListUser'), ofGroup(30, 'listOwner')],
      { 1: own(1, 'readOnlyListUser'), 3: ofGroup(30, 'listOwner') },
    ],
    [
      // This role comes earlier in the list of roles, but has more rights.
      'the role with the most rights',
      [ofGroup(10, 'writeOnlyListUser'), ofGroup(30, 'readOnlyListUser')],
      { 1: ofGroup(30, 'readOnlyListUser'), 2: ofGroup(10, 'writeOnlyListUser'), 3: ofGroup(30, 'readOnlyListUser') },
    ],
    [
      'the group with the lower id, of equal ones',
      [ofGroup(30, 'listUser'), ofGroup(10, 'listUser')],
      { 1: ofGroup(10, 'listUser'), 2: ofGroup(10, 'listUser'), 3: ofGroup(10, 'listUser') },
    ],
    [
      'any role before an unknown one',
      [ofGroup(10, 'unknownRole'), ofGroup(30, 'listUser')],
      { 1: ofGroup(30, 'listUser'), 2: ofGroup(10, 'unknownRole'), 3: ofGroup(30, 'listUser') },
    ],
    ['the later one of the same person', [own(1, 'workspaceOwner'), own(1, 'listUser')], { 1: own(1, 'listUser') }],
  ];
  for (const [what, accesses, expected] of cases) {
    const found = resolveUsersForAccesses({ accesses, availableUsers: users, availableGroups });
    expect(Object.fromEntries(found.map(({ id, access }) => [id, access])), what).toEqual(expected);
    // Object.keys lists whole numbers in ascending order, so this checks the sorting. It also
    // finds users returned twice, whom Object.fromEntries would merge.
    expect(found.map(({ id }) => id)).toEqual(Object.keys(expected).map(Number));
  }
});
