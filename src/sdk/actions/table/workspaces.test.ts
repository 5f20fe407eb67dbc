import { expect, it } from 'vitest';
import type { StateTree } from '../../types';
import { type Case, tryAction, tryCases, waits } from '../testing';

const list = (id: number, sortOrder: number): any => ({ id, sortOrder, workspaceId: 2, name: 'n'.repeat(60) });
const [one, two]: any[] = [
  { id: 1, name: 'One', lists: [] },
  { id: 2, name: 'Two', settings: { a: 0, b: 2 }, lists: [list(5, 3), list(6, 4)] },
];
const before = { workspacesWithLists: [one, two] };
const { lists: _lists, ...withoutLists } = two;
const ofTwo = { id: 2 };

/** Lists the workspaces in the order of the tree, with their lists. */
const describeState = ({ workspacesWithLists = [] }: StateTree) =>
  workspacesWithLists
    .map(({ name, lists, created_by }) => `${name}[${lists.map(({ id, sortOrder }) => `${id}@${sortOrder}`)}]${created_by ?? ''}`)
    .join(' ');
const [same, changed] = ['One[] Two[5@3,6@4]', 'WORKSPACE {"id":2} changed: 2'];

// biome-ignore format: a table
const cases: Case[] = [
  ['REORDER_LISTS_OF_WORKSPACE', ofTwo, before, { toSortId: 6, beforeAnchorId: -1 }, [list(6, 1), list(5, 2)],
    'put workspaces/2/lists/sort {"toSortId":6,"beforeAnchorId":-1}', 'Two[6@1,5@2] One[]', changed, 'Two[6@1,5@2] One[]', changed],
  ['CREATE_WORKSPACE', {}, before, { name: 'New', organizationId: 4, resourceTags: [] }, { id: 3, name: 'New', lists: [] },
    'post workspaces {"name":"New","organizationId":4,"resourceTags":[],"uuid":"uuid-of-action"}', waits, '', `New[] ${same}`, 'WORKSPACE {"id":3} added: 3'],
  ['UPDATE_WORKSPACE', ofTwo, before, { name: 'New' }, { ...withoutLists, name: 'New' },
    'put workspaces/2 {"name":"New"}', 'One[] New[5@3,6@4]', changed, 'New[5@3,6@4] One[]', changed],
  ['DEPRECATE_WORKSPACE', ofTwo, before, {}, { ...withoutLists, deprecated_at: '2024-01-01T00:00:00.000Z' },
    'delete workspaces/2 {}', waits, '', 'One[]', 'WORKSPACE {"id":2} removed: 2'],
  // the copy has no lists
  ['CLONE_WORKSPACE', ofTwo, before, {}, { id: 3, name: 'Copy' },
    'post clone/workspace/2 {"uuid":"uuid-of-action"}', waits, '', `Copy[] ${same}`, 'WORKSPACE {"id":3} added: 3'],
  ['RESTORE_WORKSPACE', { id: 3 }, before, undefined, { id: 3, name: 'Back', lists: [] },
    'put workspaces/3/restore', waits, '', `Back[] ${same}`, 'WORKSPACE {"id":3} added: 3'],
  ['TRANSFER_WORKSPACE_OWNERSHIP', ofTwo, before, { userId: 7 }, { ...withoutLists, created_by: 7 },
    'put workspaces/2/owner/7', 'Two[5@3,6@4]7 One[]', changed, 'Two[5@3,6@4]7 One[]', changed],
  ['TRANSFER_WORKSPACE_TO_ORGANIZATION', ofTwo, before, { organizationId: 4 }, { ...withoutLists, organizationId: 4 },
    'put workspaces/2/organizations/4', waits, '', 'Two[5@3,6@4] One[]', changed],
  // somebody else has archived it
  ['TRANSFER_WORKSPACE_TO_ORGANIZATION', ofTwo, before, { organizationId: 4 }, { ...withoutLists, deprecated_at: '2024-01-01T00:00:00.000Z' },
    'put workspaces/2/organizations/4', waits, '', 'One[]', 'WORKSPACE {"id":2} removed: 2'],
];
tryCases(cases, describeState);

it('merges changed settings into the others, and restores them', async () => {
  const { shown, requests, undo } = await tryAction('UPDATE_WORKSPACE', {
    identifiers: ofTwo,
    before,
    payload: { settings: { a: 1 }, iconColor: 'red' },
  });
  expect(shown.workspacesWithLists?.[1].settings).toEqual({ a: 1, b: 2 });
  expect(requests[0].body.settings).toEqual({ a: 1 });
  expect(undo?.payload).toEqual({ settings: { a: 0 } });
  await expect(tryAction('UPDATE_WORKSPACE', { identifiers: ofTwo, before, payload: { settings: null } })).rejects.toThrow('settings');
});

it('numbers the lists even if none has moved; the error message contains the list that was not moved', async () => {
  const move = (toSortId: number) =>
    tryAction('REORDER_LISTS_OF_WORKSPACE', { identifiers: ofTwo, before, payload: { toSortId, beforeAnchorId: 6 } });
  expect(describeState((await move(9)).shown)).toBe('Two[5@1,6@2] One[]');
  expect((await move(5)).message).toEqual({ message: `Reordering the collection ${'n'.repeat(47)}… did not work as expected.` });
});

it('removing undoes restoring', async () => {
  const { undo } = await tryAction('RESTORE_WORKSPACE', { identifiers: { id: 3 }, before });
  expect(undo).toEqual({ action: 'DEPRECATE_WORKSPACE', identifiers: { id: 3 }, payload: {} });
});
