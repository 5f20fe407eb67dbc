import { sortBy } from 'lodash-es';
import { expect, it } from 'vitest';
import type { StateTree } from '../../types';
import { type Case, tryAction, tryCases, waits } from '../testing';

const view = (uuid: string, sortOrder: number, further = {}): any => ({ uuid, sortOrder, name: uuid, settings: { old: 1 }, ...further });
const [a, b, c] = [view('a', 0), view('b', 1), view('c', 1)];
const all = { a, b, c };
const filter = (further = {}): any => ({ uuid: 'f', listId: 1, name: 'f', ...further });

const inWords = (views: any) =>
  sortBy(Object.entries(views ?? {}), '1.sortOrder')
    .map(([uuid, { name, deprecated_at }]: any) => `${uuid === name ? name : `${uuid}:${name}`}${deprecated_at ? '-' : ''}`)
    .join(' ');
const describeState = (data: StateTree) =>
  [data.viewsPerList[1], data.viewsPerWorkspace[2], data.userViews, data.filtersPerList[1]].map(inWords).find(Boolean) ?? '';

const removed = '2024-01-01T00:00:00.000Z';
const list = { viewsPerList: { 1: all } };
const workspace = { viewsPerWorkspace: { 2: all } };
const user = { userViews: all };
const filters = { filtersPerList: { 1: { f: filter() } } };
const [ofList, ofWorkspace] = [{ listId: 1 }, { workspaceId: 2 }];
const toFront = { toSortUuid: 'c', beforeAnchorUuid: null };
const sorted = [view('c', 0), view('a', 1), view('b', 2)];

// biome-ignore format: a table
const cases: Case[] = [
  ['CREATE_LIST_VIEW', { ...ofList, uuid: 'd' }, list, { name: 'd', type: 3 }, view('d', 3),
    'post users/me/lists/1/views {"name":"d","type":3,"uuid":"d"}', waits, '', 'a b c d', 'VIEWS {"listId":1} added: d'],
  ['COPY_LIST_VIEW', { ...ofList, uuid: 'a' }, list, { name: 'd' }, view('d', 3, ofList),
    'post lists/1/views/a/copy {"name":"d","uuid":"uuid-of-action"}', waits, '', 'a b c d', 'VIEWS {"listId":1} added: d'],
  ['MIGRATE_MINDMAP_VIEW', { ...ofList, uuid: 'a' }, list, undefined, { mindmapView: view('d', 3), subentriesElement: { uuid: 'e', listId: 1 } },
    'post lists/1/bravinet/a/migrate', waits, '', 'a b c d', 'VIEWS {"listId":1} added: d, LIST_ELEMENTS {"listId":1} added: e'],
  ['UPDATE_LIST_VIEW', { ...ofList, uuid: 'a' }, list, { name: 'x' }, view('a', 0, { name: 'y' }),
    'put lists/1/views/a {"name":"x"}', 'a:x b c', 'VIEWS {"listId":1} changed: a', 'a:y b c', 'VIEWS {"listId":1} changed: a'],
  ['REORDER_LIST_VIEW', ofList, list, toFront, sorted,
    'put lists/1/views/sort {"toSortAllId":"c","beforeAnchorAllId":null}', 'c a b', 'VIEWS {"listId":1} changed: c a b', 'c a b', 'VIEWS {"listId":1} changed: c a b'],
  ['DEPRECATE_LIST_VIEW', { ...ofList, uuid: 'a' }, list, undefined, view('a', 0, { deprecated_at: removed }),
    'delete lists/1/views/a', 'a- b c', 'VIEWS {"listId":1} removed: a', 'a- b c', 'VIEWS {"listId":1} removed: a'],

  ['CREATE_WORKSPACE_VIEW', { ...ofWorkspace, uuid: 'd' }, workspace, { name: 'd', type: 3 }, view('d', 3),
    'post workspaces/2/views {"name":"d","type":3,"uuid":"d"}', waits, '', 'a b c d', 'WORKSPACE_VIEWS {"workspaceId":2} added: d'],
  ['UPDATE_WORKSPACE_VIEW', { ...ofWorkspace, uuid: 'a' }, workspace, { name: 'x' }, view('a', 0, { name: 'y' }),
    'put workspaces/2/views/a {"name":"x"}', 'a:x b c', 'WORKSPACE_VIEWS {"workspaceId":2} changed: a', 'a:y b c', 'WORKSPACE_VIEWS {"workspaceId":2} changed: a'],
  ['REORDER_WORKSPACE_VIEW', ofWorkspace, workspace, toFront, sorted,
    'put workspaces/2/views/sort {"toSortAllId":"c","beforeAnchorAllId":null}', 'c a b', 'WORKSPACE_VIEWS {"workspaceId":2} changed: c a b', 'c a b', 'WORKSPACE_VIEWS {"workspaceId":2} changed: c a b'],
  ['DEPRECATE_WORKSPACE_VIEW', { ...ofWorkspace, uuid: 'a' }, workspace, undefined, view('a', 0, { deprecated_at: removed }),
    'delete workspaces/2/views/a', 'a- b c', 'WORKSPACE_VIEWS {"workspaceId":2} removed: a', 'a- b c', 'WORKSPACE_VIEWS {"workspaceId":2} removed: a'],

  ['CREATE_USER_VIEW', { uuid: 'd' }, user, { type: 7 }, view('d', 3),
    'post users/me/views {"type":7,"uuid":"d"}', waits, '', 'a b c d', 'USER_VIEWS {} added: d'],
  ['UPDATE_USER_VIEW', { uuid: 'a' }, user, { name: 'x' }, view('a', 0, { name: 'y' }),
    'put users/me/views/a/ {"name":"x"}', 'a:x b c', 'USER_VIEWS {} changed: a', 'a:y b c', 'USER_VIEWS {} changed: a'],
  ['REORDER_USER_VIEW', {}, user, toFront, sorted,
    'put users/me/views/sort {"toSortAllId":"c","beforeAnchorAllId":null}', 'c a b', 'USER_VIEWS {} changed: c a b', 'c a b', 'USER_VIEWS {} changed: c a b'],
  ['DEPRECATE_USER_VIEW', { uuid: 'a' }, user, undefined, view('a', 0, { deprecated_at: removed }),
    'delete users/me/views/a/ {}', 'a- b c', 'USER_VIEWS {} removed: a', 'a- b c', 'USER_VIEWS {} removed: a'],

  ['CREATE_LIST_FILTER', { ...ofList, uuid: 'g' }, filters, { name: 'g' }, filter({ uuid: 'g', name: 'g' }),
    'post users/me/lists/1/filters {"name":"g","uuid":"g"}', waits, '', 'f g', 'LIST_FILTERS {"listId":1} added: g'],
  ['UPDATE_LIST_FILTER', { ...ofList, uuid: 'f' }, filters, { name: 'x' }, filter({ name: 'x' }),
    'put lists/1/filters/f {"name":"x"}', 'f:x', 'LIST_FILTERS {"listId":1} changed: f', 'f:x', ''],
  ['DEPRECATE_LIST_FILTER', { ...ofList, uuid: 'f' }, filters, undefined, filter({ deprecated_at: removed }),
    'delete lists/1/filters/f', waits, '', 'f-', 'LIST_FILTERS {"listId":1} removed: f'],
];
tryCases(cases, describeState);

it.each([
  ['first when the anchor is gone', { toSortUuid: 'b', beforeAnchorUuid: 'gone' }, 'b a c'],
  ['first when it is its own anchor', { toSortUuid: 'b', beforeAnchorUuid: 'b' }, 'b a c'],
  ['behind the anchor', { toSortUuid: 'a', beforeAnchorUuid: 'c' }, 'b c a'],
  ['nowhere, but numbered', { toSortUuid: 'gone', beforeAnchorUuid: 'a' }, 'a b c'],
])('moves a view: %s', async (_case, payload, order) => {
  const { shown } = await tryAction('REORDER_LIST_VIEW', { identifiers: ofList, before: list, payload });
  expect(describeState(shown)).toBe(order);
  expect(Object.values(shown.viewsPerList[1]).map(({ sortOrder }) => sortOrder)).toEqual([0, 1, 2]);
});

it('waits for the server if the view is not loaded', async () => {
  for (const payload of [toFront, { toSortUuid: 'a', beforeAnchorUuid: 'c' }]) {
    const before = { userViews: { a, b } };
    expect((await tryAction('REORDER_USER_VIEW', { before, payload })).isPossible).toBe(false);
  }
  const { isPossible, undo } = await tryAction('UPDATE_LIST_VIEW', { identifiers: { ...ofList, uuid: 'a' }, payload: { name: 'x' } });
  expect([isPossible, undo]).toEqual([false, null]);
});

it('can be undone', async () => {
  const change = await tryAction('UPDATE_USER_VIEW', {
    identifiers: { uuid: 'a' },
    before: user,
    payload: { settings: { new: 1 }, isPublic: true },
  });
  expect(change.shown.userViews.a.settings).toEqual({ new: 1 });
  expect(change.undo).toEqual({ action: 'UPDATE_USER_VIEW', identifiers: { uuid: 'a' }, payload: { settings: { old: 1 } } });

  const undoOfMove = async (toSortUuid: string) =>
    (await tryAction('REORDER_WORKSPACE_VIEW', {
      identifiers: ofWorkspace,
      before: workspace,
      payload: { toSortUuid, beforeAnchorUuid: 'b' },
    })) as any;
  expect((await undoOfMove('c')).undo.payload).toEqual({ toSortUuid: 'c', beforeAnchorUuid: 'b' });
  expect((await undoOfMove('a')).undo.payload).toEqual({ toSortUuid: 'a', beforeAnchorUuid: null });
});

it('the error message contains the name of the workspace view that could not be removed', async () => {
  const { message } = await tryAction('DEPRECATE_WORKSPACE_VIEW', { identifiers: { ...ofWorkspace, uuid: 'a' }, before: workspace });
  expect(message).toMatchObject({ translateValues: { name: 'a' } });
});

it('sends a new name even if the settings are changed later', async () => {
  const { handler } = await tryAction('UPDATE_USER_VIEW', { identifiers: { uuid: 'a' }, payload: {} });
  const update = (uuid: string, payload: object): any => ({ uuid, identifiers: { uuid: 'a' }, payload });
  const [named, set, namedAgain] = [update('1', { name: 'x' }), update('2', { settings: {} }), update('3', { name: 'y' })];
  expect(handler.isActionObsolete({ actionObject: named, queue: [named, set] })).toBe(false);
  expect(handler.isActionObsolete({ actionObject: named, queue: [named, set, namedAgain] })).toBe(true);
});
