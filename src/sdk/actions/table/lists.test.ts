import { isEqual, omitBy } from 'lodash-es';
import { expect, it } from 'vitest';
import type { StateTree } from '../../types';
import { type Case, tryAction, tryCases, waits } from '../testing';

const list = (id: number, workspaceId: number, sortOrder: number, further = {}): any => ({
  id,
  workspaceId,
  sortOrder,
  name: `List ${id}`,
  ...further,
});
const held = [list(1, 1, 1, { settings: { a: 0, b: 2 }, visibility: 1 }), list(2, 1, 4), list(3, 2, 2), list(4, 2, 7)];
const workspace = (id: number, lists = held): any => ({
  id,
  name: `Workspace ${id}`,
  lists: lists.filter(({ workspaceId }) => workspaceId === id),
});
const before: any = {
  workspacesWithLists: [workspace(1), workspace(2), workspace(3)],
  backgrounds: [{ id: 5 }],
  activitiesPerList: { 1: { x: { uuid: 'x', workspaceId: 1 } } },
};
const [one, removed] = [{ id: 1 }, { deprecated_at: '2024-01-01T00:00:00.000Z' }];

/** Returns the lists of each workspace with their changed values. */
const describeState = ({ workspacesWithLists = [] }: StateTree) =>
  workspacesWithLists
    .map(({ lists }) =>
      lists
        .map((now: any) => {
          const original = held.find(({ id }) => id === now.id) ?? {};
          const changes = omitBy(
            now,
            (value, key) => ['id', 'updated_at', 'workspaceId', 'sortOrder'].includes(key) || isEqual(value, original[key]),
          );
          return `${now.id}${Object.keys(changes).length ? JSON.stringify(changes) : ''}`;
        })
        .join(' '),
    )
    .join(' | ');
const same = '1 2 | 3 4 | ';
const answered = (further: object) => ({ ...held[0], ...further });
const changedOne = 'LIST {"id":1} changed: 1';

// biome-ignore format: a table
const cases: Case[] = [
  ['UPDATE_LIST', one, before, { name: 'x', settings: { a: 1 }, mark: 1 }, answered({ name: 'x' }),
    'put lists/1 {"name":"x","settings":{"a":1}}', '1{"name":"x","settings":{"a":1,"b":2},"mark":1} 2 | 3 4 | ', changedOne, '1{"name":"x"} 2 | 3 4 | ', changedOne],
  ['UPDATE_LIST_VISIBILITY', one, before, { visibility: 0 }, answered({ visibility: 0 }),
    'put lists/1/visibility {"visibility":0}', '1{"visibility":0} 2 | 3 4 | ', changedOne, '1{"visibility":0} 2 | 3 4 | ', ''],
  ['UPDATE_LIST_BACKGROUND', one, before, { backgroundId: 5 }, answered({ backgroundId: 5 }),
    'put lists/1/background {"backgroundId":5}', '1{"backgroundId":5} 2 | 3 4 | ', changedOne, '1{"backgroundId":5} 2 | 3 4 | ', ''],
  ['PUBLISH_LIST', one, before, {}, answered({ isPublic: true }),
    'put lists/1/publish {}', '1{"isPublic":true,"publicAccess":{"provider":"PUBLIC","roleId":"readOnlyListUser"}} 2 | 3 4 | ', changedOne, '1{"isPublic":true} 2 | 3 4 | ', changedOne],
  ['UNPUBLISH_LIST', one, before, {}, answered({ isPublic: false }),
    'put lists/1/unpublish {}', '1{"isPublic":false,"publicAccess":null} 2 | 3 4 | ', changedOne, '1{"isPublic":false} 2 | 3 4 | ', changedOne],
  // the target workspace is published first, and pushes contain the new position
  ['MOVE_LIST_TO_WORKSPACE', {}, before, { listId: 1, workspaceId: 2, beforeAnchorId: 3 }, answered({ workspaceId: 2 }),
    'put lists/1/move/2 {"beforeAnchorId":3}', '3 1 4 | 2 | ', 'WORKSPACE {"id":2} changed: 2, WORKSPACE {"id":1} changed: 1, WORKSPACE {"id":3} changed: 3', same, ''],
  ['DEPRECATE_LIST', one, before, undefined, answered(removed),
    'delete lists/1', waits, '', '2 | 3 4 | ', 'LIST {"id":1} removed: 1'],
  ['RESTORE_LIST', { id: 9 }, before, undefined, list(9, 3, 1),
    'put deprecated-lists/9/restore', waits, '', '1 2 | 3 4 | 9{"name":"List 9"}', 'LIST {"id":9} added: 9'],
  ['DELETE_LIST', one, before, undefined, answered(removed),
    'delete deprecated-lists/1', waits, '', '2 | 3 4 | ', 'LIST {"id":1} removed: 1'],
  ['CLONE_LIST', one, before, { workspaceId: 3, name: 'List 9' }, list(9, 3, 1),
    'post clone/list/1/workspace/3 {"uuid":"uuid-of-action","name":"List 9"}', waits, '', '1 2 | 3 4 | 9{"name":"List 9"}', 'LIST {"id":9} added: 9'],
  ['TRANSFER_LIST_RESOURCE_TAGS_OWNERSHIP', one, before, { targetAppType: 'pemmo' }, answered({ resourceTags: [] }),
    'put lists/1/apps/pemmo/owner', waits, '', '1{"resourceTags":[]} 2 | 3 4 | ', changedOne],
  ['TRANSFER_LIST_OWNERSHIP', one, before, { userId: 7 }, answered({ created_by: 7 }),
    'put lists/1/owner/7', '1{"created_by":7} 2 | 3 4 | ', changedOne, '1{"created_by":7} 2 | 3 4 | ', changedOne],
  ['CREATE_LIST', {}, before, { workspaceId: 3, name: 'List 9', settings: {} }, list(9, 3, 1),
    'post workspaces/3/lists {"name":"List 9","settings":{},"uuid":"uuid-of-action"}', waits, '', '1 2 | 3 4 | 9{"name":"List 9"}', 'LIST {"id":9} added: 9'],
  ['CREATE_LIST_WITH_ELEMENTS', { workspaceId: 3 }, before, { list: { name: 'List 9' }, elements: [] }, list(9, 3, 1),
    'post workspaces/3/lists-with-elements {"list":{"name":"List 9","uuid":"uuid-of-action"},"elements":[]}', waits, '', '1 2 | 3 4 | 9{"name":"List 9"}', 'LIST {"id":9} added: 9'],
];
tryCases(cases, describeState);

it.each([
  [
    'last',
    2,
    undefined,
    [
      [[2, 4]],
      [
        [3, 2],
        [4, 7],
        [1, 8],
      ],
      [],
    ],
  ],
  [
    'first',
    2,
    -1,
    [
      [[2, 4]],
      [
        [1, 1],
        [3, 2],
        [4, 3],
      ],
      [],
    ],
  ],
  [
    'into an empty workspace',
    3,
    undefined,
    [
      [[2, 4]],
      [
        [3, 2],
        [4, 7],
      ],
      [[1, 1]],
    ],
  ],
  [
    'within its own workspace',
    1,
    2,
    [
      [
        [2, 1],
        [1, 2],
      ],
      [
        [3, 2],
        [4, 7],
      ],
      [],
    ],
  ],
])('moves a list: %s', async (_case, workspaceId, beforeAnchorId, places) => {
  const { shown } = await tryAction('MOVE_LIST_TO_WORKSPACE', { before, payload: { listId: 1, workspaceId, beforeAnchorId } });
  expect(
    shown.workspacesWithLists?.toSorted((a, b) => a.id - b.id).map(({ lists }) => lists.map(({ id, sortOrder }) => [id, sortOrder])),
  ).toEqual(places);
  expect(shown.activitiesPerList[1].x).toMatchObject({ workspaceId });
  expect(before.activitiesPerList[1].x.workspaceId).toBe(1);
});

it('keeps properties that are not part of the change', async () => {
  const { shown } = await tryAction('UPDATE_LIST', { identifiers: one, before, payload: { name: undefined, itemName: 'Plant' } });
  expect(shown.workspacesWithLists?.[0].lists[0]).toMatchObject({ name: 'List 1', itemName: 'Plant' });
});

it('sends changes that cannot be shown in advance', async () => {
  const unknown = await tryAction('UPDATE_LIST_BACKGROUND', { identifiers: one, before, payload: { backgroundId: 6 } });
  expect([unknown.isPossible, unknown.requests.length]).toEqual([false, 1]);
  const gone = await tryAction('MOVE_LIST_TO_WORKSPACE', { before, payload: { listId: 8, workspaceId: 2 } });
  expect([gone.shown, gone.requests.length]).toEqual([{ ...gone.shown, ...before }, 1]);
});

it('can be undone', async () => {
  const undoOf = async (name: any, payload = {}) => (await tryAction(name, { identifiers: one, before, payload })).undo;
  expect(await undoOf('UPDATE_LIST', { name: 'x', settings: { a: 1 }, itemName: 'y' })).toEqual({
    action: 'UPDATE_LIST',
    identifiers: one,
    payload: { name: 'List 1', settings: { a: 0 } },
  });
  expect((await undoOf('UPDATE_LIST_VISIBILITY', { visibility: 0 }))?.payload).toEqual({ visibility: 1 });
  const opposites = ['PUBLISH_LIST', 'UNPUBLISH_LIST', 'DEPRECATE_LIST', 'RESTORE_LIST'];
  expect(await Promise.all(opposites.map((name) => undoOf(name)))).toMatchObject(
    ['UNPUBLISH_LIST', 'PUBLISH_LIST', 'RESTORE_LIST', 'DEPRECATE_LIST'].map((action) => ({ action, identifiers: one, payload: {} })),
  );
  // visitors of a form that is published again cannot read the answers
  const publicAccess = { provider: 'PUBLIC', roleId: 'writeOnlyListUser' };
  const published = { ...before, workspacesWithLists: [{ id: 1, lists: [{ ...held[0], isPublic: true, publicAccess }] }] };
  const { undo } = await tryAction('UNPUBLISH_LIST', { identifiers: one, before: published, payload: {} });
  expect(undo?.payload).toEqual({ roleId: 'writeOnlyListUser' });
});

it.each([
  ['UPDATE_LIST', { name: 'x', iconClassNames: 'y' }, /RENAMING_FAILED$/],
  ['UPDATE_LIST', { iconClassNames: 'y', defaultViewModus: 0 }, /UPDATE_ICON_FAILED$/],
  ['UPDATE_LIST', { defaultViewModus: 0 }, /VIEW_MODUS_FAILED$/],
  ['UPDATE_LIST', { settings: {} }, /UPDATING_FAILED$/],
  ['UPDATE_LIST_VISIBILITY', { visibility: 0 }, /MAKE_PRIVATE_FAILED$/],
  ['UPDATE_LIST_VISIBILITY', { visibility: 1 }, /MAKE_PUBLIC_FAILED$/],
] as const)('uses a specific error message: %s %j', async (name, payload, expected) => {
  expect((await tryAction(name, { identifiers: one, before, payload })).message?.translateId).toMatch(expected);
});
