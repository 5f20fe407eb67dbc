import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { startSdk, type TestSdk } from '../testing';
import type { SocketMessage } from '../types';

const workspace = { id: 4, name: 'Engines', lists: [{ id: 5, workspaceId: 4 }] };
const [oil, coal] = [
  { id: 1, uuid: 'oil', sortOrder: '1', name: 'Oil' },
  { id: 2, uuid: 'coal', sortOrder: '2', name: 'Coal' },
];
let sdk: TestSdk;
let asked: string[];

beforeEach(async () => {
  for (const method of ['info', 'debug', 'warn', 'error'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  asked = [];
  sdk = startSdk({
    fetch: async (url) => {
      const path = new URL(String(url)).pathname;
      if (path !== '/alive') asked.push(path.replace('/api/v1/', ''));
      return Response.json([{ id: 1 }]);
    },
  });
  const { inMemoryDb } = sdk.components;
  await inMemoryDb.update('WORKSPACES_WITH_LISTS', {}, [workspace]);
  await inMemoryDb.update('USER_TAGS', {}, [coal]);
  sdk.events.length = 0;
  asked.length = 0;
});
afterEach(() => {
  sdk.close();
  vi.restoreAllMocks();
});

/**
 * Returns the events that the pages receive for a message, except for connection reports. Waits until there are at least `atLeast`
 * events.
 */
async function hear(message: SocketMessage, atLeast = 0) {
  const heard = () => sdk.events.filter(({ name }) => name !== 'onlineStatusChanged');
  sdk.push(message);
  await vi.waitUntil(() => heard().length >= atLeast, { timeout: 5000, interval: 5 });
  await new Promise((resolve) => setTimeout(resolve, 20));
  const events = heard();
  sdk.events.length = 0;
  return events;
}

const sync = (modelName: string, rest = {}): SocketMessage => ({ messagetype: 'sync', modelName, action: 'update', ...rest });
const push = (modelName: string, action: string, data: unknown, rest = {}): SocketMessage => ({
  messagetype: 'push',
  modelName,
  action,
  data,
  ...rest,
});
const legacy = (...args: unknown[]) => [{ name: 'legacyEvent', args }];
const broadcast = (modelName: string, rest: object): SocketMessage => ({ messagetype: 'broadcast', modelName, data: 'hi', ...rest });

test.each<[string, SocketMessage, object[]]>([
  ['entries of a list that is not kept', sync('entries', { listIdentifier: 5 }), legacy('tavrin-entries-might-be-outdated', { listId: 5 })],
  [
    'fields and saved filters of such a list',
    sync('elements', { listIdentifier: 5 }),
    [...legacy('tavrin-elements-might-be-outdated', { listId: 5 }), { resource: 'LIST_FILTERS', identifiers: { listId: 5 } }],
  ],
  ['activities of a list', sync('activities', { listIdentifier: 5 }), legacy('tavrin-activities-might-be-outdated', { listId: 5 })],
  ['of a workspace', sync('activities', { workspaceIdentifier: 4 }), legacy('tavrin-activities-might-be-outdated', { workspaceId: 4 })],
  [
    'an organization',
    sync('organization', { organizationId: 3 }),
    [...legacy('tavrin-organization-changed', 3), { resource: 'ACCESSES_PER_ORGANIZATION', identifiers: { organizationId: 3 } }],
  ],
  ['webhooks', sync('webhooks', { listIdentifier: 5 }), legacy('tavrin-webhooks-might-be-outdated', { listId: 5 })],
  ['automations', sync('automations', { organizationId: 3 }), legacy('tavrin-automations-might-be-outdated', { organizationId: 3 })],
  [
    'what an organization holds',
    sync('organization-resources', { organizationId: 3 }),
    legacy('tavrin-organization-resources-might-be-outdated', { organizationId: 3 }),
  ],
  ['an organization without id', sync('organization'), []],
  [
    'a new rule',
    push('recurrence-rule', 'create', { id: 1 }, { user: { id: 2 } }),
    legacy('tavrin-recurrence-rule-added', { id: 1 }, { id: 2 }),
  ],
  [
    'a workspace taken away',
    push('workspace', 'delete', workspace),
    [{ resource: 'WORKSPACE', identifiers: { id: 4 }, changes: { removed: workspace } }],
  ],
  [
    'an archived workspace with another owner',
    push('workspace', 'update', { ...workspace, deprecated_at: '2026-01-01T00:00:00.000Z' }),
    [{ resource: 'WORKSPACE', identifiers: { id: 4 }, changes: { removed: { id: 4 } } }],
  ],
  ['a tag', push('tags', 'create', oil), [{ resource: 'USER_TAGS', userTags: [oil, coal] }]],
  ['an alarm', push('reminders', 'activate', { uuid: 'r' }), [{ resource: 'REMINDERS', changes: { activated: [{ uuid: 'r' }] } }]],
  ['notifications of another edition', push('notifications', 'create', [{ id: 1, appType: 'murmo' }]), []],
  [
    'a word to an entry',
    broadcast('entry', { listId: 5, listEntryUuid: 'e' }),
    [{ name: 'broadcastMessage', resource: 'LIST_ENTRY', identifiers: { listId: 5, uuid: 'e' }, message: 'hi' }],
  ],
  ['a word to a list', broadcast('list', { listId: 5 }), [{ resource: 'LIST', identifiers: { id: 5 }, message: 'hi' }]],
  [
    'an error',
    { messagetype: 'error', data: { name: 'Full', description: 'No room' } },
    [{ name: 'workerError', error: { type: 'SOCKET_ERROR', name: 'Full', message: 'No room' } }],
  ],
  ['something unknown', push('entries', 'create', {}), []],
])('%s', async (_, message, expected) => {
  const heard = await hear(message, expected.length);
  expect(heard).toMatchObject(expected);
  expect(heard).toHaveLength(expected.length);
  expect(asked).toEqual([]);
});

test('reloads accesses with the notifications and reminders that depend on them, if the user is signed in', async () => {
  await hear(sync('accesses'));
  expect(asked).toEqual([]);
  await sdk.components.inMemoryDb.update('CURRENT_USER', {}, { id: 1 });
  const reminders = expect.objectContaining({ resource: 'REMINDERS', changes: { reloadNeeded: true } });
  expect(await hear(sync('accesses'), 2)).toContainEqual(reminders);
  expect(asked).toEqual(expect.arrayContaining(['users/me/sync-accesses', 'users/me/new-notifications-in-minimal-format']));
  asked.length = 0;
  await hear(push('notifications', 'update', null));
  expect(asked).toContain('users/me/new-notifications-in-minimal-format');
});

test('a deleted workspace is removed from the state', async () => {
  await hear(push('workspace', 'delete', workspace));
  expect(sdk.components.inMemoryDb.getData().workspacesWithLists).toEqual([]);
});

test('the pages know a new workspace before a list that moves there', async () => {
  const list = { id: 5, workspaceId: 4 };
  // while the first change is being stored, the others wait and are then stored together
  for (const message of [push('lists', 'update', { ...list, name: 'Oil' }), push('workspace', 'create', { id: 6, lists: [] })]) {
    sdk.push(message);
    await new Promise(setImmediate);
  }
  const events = await hear(push('lists', 'update', { ...list, workspaceId: 6 }), 3);
  expect(events.map(({ resource }: any) => resource)).toEqual(['WORKSPACE', 'LIST', 'LIST']);
});
