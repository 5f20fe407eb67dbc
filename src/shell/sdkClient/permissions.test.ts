/*
 * Tests the permission checks of the current user against a double of the SDK, whose answers to
 * load requests are set by each test. A table runs every query through both hasPermissions and
 * checkPermissions. The later tests drive hasPermissionsStream with resourceChanged events and
 * wait with settle before they look at what the observer heard.
 */
import { expect, test, vi } from 'vitest';
import { TavrinErrorCodes } from '../../shared/errorCodes';
import type { PermissionQuery } from '../contracts';
import { makeClient, settle } from './testing/sdkDouble';

const access = (resourceType: string, resourceId: number, roleId: string) => ({ resourceType, resourceId, roleId });
/**
 * Lists 2, 3 and 4 have no entry, so their rows depend on the workspace or on public access. An
 * organization and a list share the id 5, so a check that ignored the type could confuse their
 * rights.
 */
const accesses = [
  access('LIST', 1, 'readOnlyListUser'),
  access('WORKSPACE', 9, 'workspaceOwner'),
  access('ORGANIZATION', 5, 'organizationUser'),
  access('LIST', 5, 'listOwner'),
  { ...access('LIST', 6, 'listUser'), elementRestrictions: { mode: 'DENY_LIST', elementIds: [1] } },
];
const mayWrite: PermissionQuery['permissions'] = ['updateListEntries'];
/**
 * The role on list 1 grants only the first of these, which separates the default operator from
 * "or".
 */
const mayReadAndWrite: PermissionQuery['permissions'] = ['getListEntries', 'updateListEntries'];

function makeStore(own: unknown = accesses) {
  const client = makeClient();
  // List 3 is public with the role of an owner and list 4 fails to load. Other lists are not
  // public.
  client.sdk.respondTo('load', ({ resource, identifiers }) => {
    if (resource === 'ACCESSES') return own;
    if (resource === 'LIST' && identifiers.id === 3) return { publicAccess: { roleId: 'listOwner' } };
    if (resource === 'LIST' && identifiers.id === 4) throw { code: 'offline' };
    return { publicAccess: null };
  });
  return client;
}

// An empty list of permissions behaves like every and some on an empty array: true by default,
// false under "or".
test.each<[string, PermissionQuery, boolean]>([
  ['the access to the list wins over that to its workspace', { listId: 1, workspaceId: 9, permissions: mayWrite }, false],
  ['without an own access the workspace decides', { listId: 2, workspaceId: 9, permissions: mayWrite }, true],
  ['a published list is open to everybody', { listId: 3, workspaceId: null, permissions: mayWrite }, true],
  ['a list that cannot be loaded is closed', { listId: 4, workspaceId: null, permissions: mayWrite }, false],
  ['the organization alone counts where it is asked for', { organizationId: 5, permissions: mayWrite }, false],
  ['all permissions are needed', { listId: 1, workspaceId: null, permissions: mayReadAndWrite }, false],
  ['or one of them', { listId: 1, workspaceId: null, permissions: mayReadAndWrite, operator: 'or' }, true],
  ['negated, no access is a yes', { listId: 2, workspaceId: null, permissions: mayWrite, negated: true }, true],
  ['a part of the list is enough', { listId: 6, workspaceId: null, permissions: mayWrite }, true],
  ['unless all of it is needed', { listId: 6, workspaceId: null, permissions: mayWrite, seesAll: true }, false],
  ['nothing asked is granted', { listId: 1, workspaceId: null, permissions: [] }, true],
  ['but not under "or"', { listId: 1, workspaceId: null, permissions: [], operator: 'or' }, false],
])('%s', async (_, query, expected) => {
  const { store } = makeStore();
  expect(await store.currentUser().hasPermissions(query)).toBe(expected);
  const check = store.currentUser().checkPermissions(query);
  // A granted check resolves without a value, so callers must rely on the rejection and not on a
  // result.
  if (expected) expect(await check).toBeUndefined();
  else await expect(check).rejects.toBe(TavrinErrorCodes.MISSING_PERMISSIONS);
});

test('invalid parameters fail immediately, and a missing access is not found', async () => {
  const { store } = makeStore();
  // The call is wrapped and not awaited, because the error must be thrown before there is a
  // promise.
  expect(() => store.currentUser().hasPermissions({ listId: 1 } as never)).toThrow('permissions is required');
  await expect(store.access({ listId: 2 }).load()).rejects.toBe(TavrinErrorCodes.NOT_FOUND);
  expect(await store.access({ listId: 1 }).load()).toEqual(accesses[0]);
});

test('a stream emits the first result and then only changes', async () => {
  let own: unknown[] = [];
  const { sdk, store } = makeClient();
  sdk.respondTo('load', ({ resource }) => (resource === 'ACCESSES' ? own : { publicAccess: null }));
  const heard = vi.fn();
  const end = store.currentUser().hasPermissionsStream({ listId: 1, workspaceId: null, permissions: mayWrite }).subscribe(heard);
  const changeAccesses = async (next: unknown[]) => {
    // Set before the event, because the event makes the stream load again and the responder reads
    // this variable.
    own = next;
    sdk.emit({ name: 'resourceChanged', resource: 'ACCESSES', identifiers: {}, changes: {} });
    await settle();
  };

  await settle();
  await changeAccesses([access('LIST', 1, 'listOwner')]);
  // The access to list 2 does not alter the answer for list 1, so the second true is not passed
  // on.
  await changeAccesses([access('LIST', 1, 'listOwner'), access('LIST', 2, 'listOwner')]);
  expect(heard.mock.calls).toEqual([[false], [true]]);

  end();
  // Removing the accesses would change the answer to false, so a subscription that was still
  // active would be called a third time.
  await changeAccesses([]);
  expect(heard).toHaveBeenCalledTimes(2);
});

test('a stream follows a list that is moved to another workspace', async () => {
  const { sdk, store } = makeStore();
  const heard = vi.fn();
  store.currentUser().hasPermissionsStream({ listId: 2, workspaceId: 9, permissions: mayWrite }).subscribe(heard);
  await settle();
  // List 2 has no access of its own, so its workspace decides: there is none for 8, which gives
  // false, and ownership of 9 gives true again.
  for (const workspaceId of [8, 9]) {
    sdk.emit({ name: 'resourceChanged', resource: 'LIST', identifiers: { id: 2 }, changes: { changed: { id: 2, workspaceId } } });
    await settle();
  }
  expect(heard.mock.calls).toEqual([[true], [false], [true]]);
});

test('ignores a response that arrives after the end or after a later one', async () => {
  const answers: ((own: unknown[]) => void)[] = [];
  const { sdk, store } = makeClient();
  // Keeps every request open until the test resolves it, so that answers can arrive in any order.
  sdk.respondTo('load', () => new Promise((resolve) => answers.push(resolve)));
  const ask = (organizationId: number) => {
    const heard = vi.fn();
    return {
      heard,
      end: store
        .currentUser()
        .hasPermissionsStream({ organizationId, permissions: ['getOrganizationDetails'] })
        .subscribe(heard),
    };
  };
  const left = ask(5);
  left.end();
  const stays = ask(5);
  await settle();
  sdk.emit({ name: 'resourceChanged', resource: 'ACCESSES', identifiers: {}, changes: {} });
  await settle();
  // The first request precedes the event and the second follows it. The stream that ended at once
  // adds no third.
  expect(answers).toHaveLength(2);
  answers[1]([]);
  await settle();
  // The older request is answered last, with an owner's access. If it were still used, the
  // observer would hear true after false.
  answers[0]([access('ORGANIZATION', 5, 'organizationOwner')]);
  await settle();
  expect(left.heard).not.toHaveBeenCalled();
  expect(stays.heard.mock.calls).toEqual([[false]]);
});
