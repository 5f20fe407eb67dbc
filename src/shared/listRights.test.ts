import { describe, expect, it } from 'vitest';
import { findListRights, type HeldInList } from './listRights';
import type { RoleId } from './records';

const SALARY = 1;
const roleIds: Record<string, [inList: RoleId, inWorkspace: RoleId]> = {
  admin: ['listAdmin', 'workspaceAdmin'],
  editor: ['listUser', 'workspaceUser'],
  reader: ['readOnlyListUser', 'readOnlyWorkspaceUser'],
  sender: ['writeOnlyListUser', 'readOnlyWorkspaceUser'],
};
/** Everybody is in the group `all`, and "own" stands for an access that the person has without a group. */
const groups = ['all', 'interns', 'staff', 'hr'] as const;
type Group = (typeof groups)[number];
type Held = '' | `${'admin' | 'editor' | 'reader' | 'sender'}${'' | ' without salary'}`;
type Accesses = Partial<Record<Group | 'own', Held>>;

/** Returns what somebody has who is in these groups. In the workspace, "without salary" stands for a limit. */
function rightsOf(memberships: readonly Group[], ofList: Accesses, ofWorkspace: Accesses): string {
  const holderOf = (name: string) => (name === 'own' ? { userId: 1 } : { groupId: groups.indexOf(name as Group) + 1 });
  const held = (accesses: Accesses, index: 0 | 1) =>
    Object.entries(accesses)
      .filter(([name]) => name === 'own' || ['all', ...memberships].includes(name))
      .map(([name, text]) => {
        const hidesSalary = text.endsWith('salary') && { elementRestrictions: { mode: 'DENY_LIST' as const, elementIds: [SALARY] } };
        return { ...holderOf(name), roleId: roleIds[text.split(' ')[0]][index], ...hidesSalary };
      });
  const inWorkspace = held(ofWorkspace, 1);
  const rights = findListRights({
    ofList: held(ofList, 0),
    ofWorkspace: inWorkspace,
    limits: inWorkspace.filter((access) => 'elementRestrictions' in access),
    isGroupOfAll: (id) => id === 1,
  });
  const role = Object.keys(roleIds).find((name) => rights && roleIds[name].includes(rights.roleId));
  return role ? role + (rights!.elementRestrictions ? ' without salary' : '') : '';
}

describe.each<[ofList: Accesses, ofWorkspace: Accesses, Partial<Record<Group, Held>>]>([
  [{ interns: 'reader without salary' }, { all: 'editor' }, { interns: 'editor without salary', staff: 'editor' }],
  [{ interns: 'reader without salary', all: 'reader' }, {}, { interns: 'reader without salary', staff: 'reader' }],
  [{ all: 'reader without salary' }, { all: 'editor' }, { interns: 'reader without salary', hr: 'reader without salary' }],
  [{ all: 'reader without salary' }, { hr: 'editor' }, { hr: 'editor', staff: 'reader without salary' }],
  [{ staff: 'editor without salary', hr: 'editor' }, {}, { staff: 'editor without salary', hr: 'editor' }],
  [
    { all: 'reader without salary', interns: 'reader without salary' },
    { staff: 'admin' },
    { staff: 'admin', interns: 'reader without salary' },
  ],
])('%j in the list and %j in the workspace', (ofList, ofWorkspace, expected) => {
  it.each(Object.entries(expected))('%s: %s', (group, rights) => {
    expect(rightsOf([group as Group], ofList, ofWorkspace)).toBe(rights);
  });
});

it.each<[Group[], ofList: Accesses, ofWorkspace: Accesses, Held]>([
  // an access of one's own to the list counts alone
  [['staff'], { own: 'reader without salary', staff: 'admin' }, { own: 'editor' }, 'reader without salary'],
  // of several groups, one that shows everything counts for all, in any order
  [['staff', 'hr'], { staff: 'editor without salary', hr: 'reader' }, {}, 'editor'],
  [['staff', 'hr'], { hr: 'reader', staff: 'editor without salary' }, { all: 'editor' }, 'editor'],
  // a group hides, but takes no role
  [['interns'], { interns: 'reader' }, { own: 'editor' }, 'editor'],
  [['interns'], { interns: 'reader without salary' }, { own: 'editor' }, 'editor without salary'],
  [['interns'], { interns: 'reader without salary' }, { own: 'admin' }, 'admin'],
  [['interns'], { interns: 'reader without salary', all: 'admin' }, {}, 'admin'],
  // it replaces what the same group has in the workspace
  [['staff'], { staff: 'reader' }, { staff: 'editor' }, 'reader'],
  [['staff', 'hr'], { staff: 'reader' }, { staff: 'admin', hr: 'editor' }, 'editor'],
  // limits in the workspace
  [[], {}, { own: 'admin without salary' }, 'editor without salary'],
  [['staff'], { staff: 'reader' }, { own: 'editor without salary' }, 'editor'],
  [[], { all: 'reader' }, { own: 'editor without salary' }, 'editor without salary'],
  [['staff'], {}, { all: 'editor without salary', staff: 'reader' }, 'editor'],
  // who can only add entries
  [['interns'], { interns: 'sender without salary' }, { all: 'editor' }, 'editor'],
  [['interns'], { interns: 'sender without salary' }, {}, 'sender without salary'],
  [[], {}, {}, ''],
])('members of %j with %j in the list and %j in the workspace: %s', (memberships, ofList, ofWorkspace, rights) => {
  expect(rightsOf(memberships, ofList, ofWorkspace)).toBe(rights);
});

it('a limit of one’s own shows nothing that is hidden from the group in the workspace, or from everybody in the list', () => {
  const hides = (elementId: number) => ({ elementRestrictions: { mode: 'DENY_LIST' as const, elementIds: [elementId] } });
  const hiddenWith = (...limits: HeldInList['limits']) =>
    findListRights({
      ofList: [{ groupId: 1, roleId: 'readOnlyListUser', ...hides(3) }],
      ofWorkspace: [{ groupId: 2, roleId: 'workspaceUser' }],
      limits,
      isGroupOfAll: (id) => id === 1,
    })?.elementRestrictions?.elementIds;
  const own = { userId: 1, ...hides(1) };
  expect(hiddenWith(own, { groupId: 2, ...hides(2) })).toEqual([1, 2, 3]);
  expect(hiddenWith(own)).toEqual([1, 3]);
  expect(hiddenWith()).toBeUndefined();
});

it('adds up what several groups hide', () => {
  const filterBy = (text: string) => ({ filter: { AND: { TERMS: [{ elementId: 9, text }] } } });
  const find = (...ofList: Omit<HeldInList['ofList'][number], 'roleId'>[]) =>
    findListRights({
      ofList: ofList.map((access, index) => ({ ...access, roleId: 'listUser', groupId: index + 2 })),
      ofWorkspace: [],
      limits: [],
      isGroupOfAll: () => false,
    });
  const deny = (...elementIds: number[]) => ({ elementRestrictions: { mode: 'DENY_LIST' as const, elementIds } });
  const allow = (...elementIds: number[]) => ({ elementRestrictions: { mode: 'ALLOW_LIST' as const, elementIds } });
  expect(find(deny(1, 2), deny(2, 3))).toMatchObject(deny(1, 2, 3));
  expect(find(allow(1, 2, 4), allow(2, 4, 5), deny(4))).toMatchObject({
    elementRestrictions: { mode: 'ALLOW_LIST', elementIds: [2], deniedIds: [4] },
  });
  expect(find({ entryRestrictions: filterBy('a') }, deny(1), { entryRestrictions: filterBy('b') })).toMatchObject({
    ...deny(1),
    entryRestrictions: { filter: { AND: { TERMS: [{ text: 'a' }, { text: 'b' }] } } },
  });
});
