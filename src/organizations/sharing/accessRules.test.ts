/*
 * Checks the access rules as pure functions: offered roles, merging, removal, changed values,
 * expiry and the embed snippet. The tables and fixtures concentrate on boundary cases, such as
 * equal ids of different kinds or missing values, and the time is passed in rather than read from
 * the clock.
 */
import { expect, test } from 'vitest';
import type { Access } from '../../shared/records';
import {
  buildIFrameSnippet,
  canRemove,
  diffAccess,
  getExpirationState,
  holderKindOf,
  listRolesFor,
  mergeMemberAccesses,
} from './accessRules';

/**
 * The cast hides missing fields, so a test has to supply each field its rule depends on. The role
 * is `listUser` unless overridden.
 */
const access = (values: Partial<Access>) => ({ roleId: 'listUser', ...values }) as Access;

// The comparison covers order as well as content, so a changed `sortOrder` can fail these rows
// too.
test.each<[Partial<Access>, string]>([
  [{ userId: 1 }, 'listOwner listAdmin listUser listContributor commentOnlyListUser readOnlyListUser'],
  [{ groupId: 1 }, 'listAdmin listUser listContributor commentOnlyListUser readOnlyListUser'],
  [{ provider: 'PUBLIC' }, 'listUser listContributor writeOnlyListUser readOnlyListUser'],
  [{ provider: 'PASSWORD' }, 'listUser listContributor readOnlyListUser'],
])('the access %o is offered its own roles', (values, expected) => {
  expect(listRolesFor[holderKindOf(access(values))].map(({ id }) => id)).toEqual(expected.split(' '));
});

test("mergeMemberAccesses prefers the list's access, and tells a user from a group with the same id", () => {
  // User 5 appears in both lists and the first wins. The public access has no user or group id and
  // is dropped. Group 5 survives because its key is `group--5`, not `user--5`.
  const own = [access({ listId: 1, userId: 5 }), access({ listId: 1, provider: 'PUBLIC' })];
  const inherited = [access({ workspaceId: 2, userId: 5 }), access({ workspaceId: 2, groupId: 5 })];
  expect(mergeMemberAccesses(own, inherited)).toEqual([own[0], inherited[1]]);
});

// The fourth row guards against comparing two missing ids: a group has no `userId`, which would
// equal an undefined current user.
test.each<[Partial<Access>, number | undefined, boolean, boolean]>([
  [{ userId: 1, roleId: 'listOwner' }, 1, true, false],
  [{ userId: 1 }, 1, false, true],
  [{ userId: 2 }, 1, false, false],
  [{ groupId: 1 }, undefined, false, false],
  [{ groupId: 1 }, 1, true, true],
])('canRemove %o as user %s with the right %s is %s', (values, userId, hasRight, expected) => {
  expect(canRemove(access(values), userId, hasRight)).toBe(expected);
});

test('diffAccess returns only changed values, and null for a removed restriction', () => {
  // The first comparison treats a missing restriction and null as equal. In the second, the
  // omitted filter counts as removed.
  const stored = access({ entryRestrictions: { filter: { AND: { TERMS: [{ elementId: 1 }] } } } });
  expect(diffAccess(stored, { ...structuredClone(stored), elementRestrictions: null })).toEqual({});
  expect(diffAccess(stored, { roleId: 'listAdmin' })).toEqual({ roleId: 'listAdmin', entryRestrictions: null });
});

test('getExpirationState warns during the last day', () => {
  // The ends lie one minute before `now`, then 23 and 25 hours after it, on either side of the
  // 24-hour limit.
  const now = Date.parse('2024-05-17T12:00:00Z');
  const ends = [null, '2024-05-17T11:59:00Z', '2024-05-18T11:00:00Z', '2024-05-18T13:00:00Z'];
  expect(ends.map((end) => getExpirationState(end, now))).toEqual(['never', 'expired', 'soon', 'later']);
});

test('buildIFrameSnippet keeps "&" and escapes everything that could end the attribute', () => {
  const snippet = buildIFrameSnippet('https://public.example/c/a"><b?v=1&hide=filters');
  // Three parts mean that the quoted link occurs exactly twice, in the frame and in its fallback
  // link.
  expect(snippet.split('"https://public.example/c/a%22%3E%3Cb?v=1&hide=filters"')).toHaveLength(3);
});
