/*
 * Checks the models of the store against a double of the SDK, which records requests, gives
 * prepared responses and emits events. Tests of subscriptions prepare a response, subscribe, emit
 * a change, let pending work settle and compare what the callbacks have heard. Where the order of
 * response and event matters, the response is held back until the test releases it. The two tests
 * of sorting call their helpers directly and need no client.
 */
import { expect, test, vi } from 'vitest';
import { TavrinErrorCodes } from '../../shared/errorCodes';
import { sortGroups } from './models/people';
import { applyChanges, bySortOrder } from './models/viewStream';
import { makeClient, settle } from './testing/sdkDouble';

const uuid = expect.stringMatching(/^[\da-f-]{36}$/);
const stamp = expect.stringMatching(/^\d{4}-\d\d-\d\dT[\d:.]+Z$/);

test('creating a change sends nothing', () => {
  const { sdk, store } = makeClient();
  // Creating the client may already have sent requests, so the count is compared with this one
  // instead of zero.
  const before = sdk.requests.length;

  expect(store.entries({ listId: 5 }).create([{ uuid: 'mine' }, {}])).toEqual({
    action: 'CREATE_LIST_ENTRIES_BULK',
    identifiers: { listId: 5 },
    payload: {
      entries: [
        { uuid: 'mine', created_at: stamp, updated_at: stamp },
        { uuid, created_at: stamp, updated_at: stamp },
      ],
    },
  });
  const entry = store.entry({ listId: 5, uuid: 'x' });
  // A timestamp that the caller gives is kept and not replaced by the current time.
  expect(entry.update({ displayString: 'new', updated_at: 'then' }).payload).toEqual({ displayString: 'new', updated_at: 'then' });
  expect(entry.deprecate().payload).toEqual({ deprecated_at: stamp });
  expect(entry.restore()).toEqual({ action: 'RESTORE_LIST_ENTRY', identifiers: { listId: 5, uuid: 'x' }, payload: {} });

  // The uuid matcher accepts any generated ID. The payload is therefore compared with the ID from
  // the identifiers, which shows that both are the same.
  const copy = store.element({ listId: 5, uuid: 'old' }).copy();
  expect(copy).toEqual({
    action: 'COPY_LIST_ELEMENT',
    identifiers: { listId: 5, uuid },
    payload: { newElementParams: { uuid: copy.identifiers.uuid }, uuidOfElementToCopy: 'old' },
  });
  // The workspace of the model wins over the one in the payload, so 9 becomes 4.
  expect(store.workspace({ id: 4 }).createList({ name: 'Plans', workspaceId: 9 })).toEqual({
    action: 'CREATE_LIST',
    identifiers: {},
    payload: { name: 'Plans', workspaceId: 4 },
  });
  expect(sdk.requests).toHaveLength(before);
});

test('a change of the fields reloads and returns all of them', async () => {
  const { sdk, store } = makeClient();
  let elements = [{ uuid: 'a' }];
  // The function reads the variable at the time of each request, so assigning new elements below
  // changes the next response.
  sdk.respondTo('load', () => elements);
  await store.elements({ listId: 5 }).load();
  const heard = vi.fn();
  store.elements({ listId: 5 }).subscribe(heard);

  elements = [{ uuid: 'a' }, { uuid: 'b' }];
  // The event only mentions b. That the subscriber also gets a shows that all elements were loaded
  // again.
  const changes = { added: [{ uuid: 'b' }] };
  sdk.emit({ name: 'resourceChanged', resource: 'LIST_ELEMENTS', identifiers: { listId: 5 }, changes });
  await settle();
  expect(heard).toHaveBeenCalledExactlyOnceWith({ ...changes, elements, elementsMap: { a: elements[0], b: elements[1] } });
});

test('a subscriber can receive changes that were made between loading and subscribing', async () => {
  const { sdk, store } = makeClient();
  sdk.respondTo('load', () => ({ uuid: 'x', title: 'loaded' }));
  const entry = store.entry({ listId: 5, uuid: 'x' });
  const change = (title: string) => {
    const changes = { changed: [{ listId: 5, uuid: 'x', title }] };
    sdk.emit({ name: 'resourceChanged', resource: 'LIST_ENTRIES', identifiers: { listId: 5 }, changes });
  };
  // Only late and overtaken may be called. The first and the last subscription end at once, and
  // plain does not ask to catch up.
  const [unchanged, plain, late, overtaken, ended] = Array.from({ length: 5 }, () => vi.fn());
  entry.subscribe(unchanged, { catchUp: true })();
  // At this moment nobody is subscribed.
  change('missed');
  entry.subscribe(plain)();
  entry.subscribe(late, { catchUp: true });
  await settle();
  // The title is that of the prepared response and not 'missed', so the value comes from a load
  // and not from the earlier event.
  expect(late.mock.calls).toEqual([[{ uuid: 'x', title: 'loaded' }]]);

  // From here on, the response waits until the returned function is called, which lets the event
  // overtake it.
  const response = sdk.hold();
  entry.subscribe(overtaken, { catchUp: true });
  entry.subscribe(ended, { catchUp: true })();
  change('newer');
  await settle();
  response();
  await settle();
  // There is exactly one call, since the held response has the older title and must not follow the
  // newer one.
  expect(overtaken.mock.calls).toEqual([[expect.objectContaining({ title: 'newer' })]]);
  for (const callback of [unchanged, plain, ended]) expect(callback).not.toHaveBeenCalled();
});

test('views keep their order after changes', () => {
  const view = (id: string, sortOrder: number, more = {}) => ({ uuid: id, sortOrder, ...more }) as any;
  const views = [view('a', 1), view('b', 2), view('c', 3)];
  // View a is removed, b drops out because it is deprecated, c moves to 0 and d comes in at 1.5,
  // which leaves c before d.
  const changes = { added: [view('d', 1.5)], changed: [view('c', 0), view('b', 2, { deprecated_at: 'now' })], removed: [view('a', 1)] };
  expect(applyChanges(views, changes, bySortOrder).map((one) => one.uuid)).toEqual(['c', 'd']);
});

test('a stream of views that changes before it has loaded emits both states, and nothing after it has ended', async () => {
  const { sdk, store } = makeClient();
  sdk.respondTo('load', () => [{ uuid: 'loaded', sortOrder: 1 }]);
  const heard: string[][] = [];
  const response = sdk.hold();
  const end = store.listViews({ listId: 5 }).stream((views) => heard.push(views.map((one) => one.uuid)));
  const endedEarly = vi.fn();
  store.userViews().stream(endedEarly)();
  const changes = { added: [{ uuid: 'new', sortOrder: 1 }] };
  sdk.emit({ name: 'resourceChanged', resource: 'VIEWS', identifiers: { listId: 5 }, changes });
  await settle();
  response();
  await settle();
  end();
  // The event arrives while nothing has loaded and gives the first state. The response then
  // replaces it, and the new view is gone because the prepared response does not contain it.
  expect(heard).toEqual([['new'], ['loaded']]);
  expect(endedEarly).not.toHaveBeenCalled();
});

test('the token is available for requests, and removed after signing out', async () => {
  const { sdk, store } = makeClient();
  const report = async (token: string | null) => {
    sdk.emit({ name: 'resourceChanged', resource: 'ACCESS_TOKEN', identifiers: {}, token });
    await settle();
    return store.accessToken().getAuthorizationHeader();
  };
  // Without a token there is no header at all, not one with an empty value.
  expect(store.accessToken().getAuthorizationHeader()).toEqual({});
  await settle();
  expect(await report('abc')).toEqual({ authorization: 'Bearer abc' });
  expect(await report(null)).toEqual({});
});

test('groups are sorted: the group of all users first, then by role, name and id', () => {
  const group = (id: number, name: string, roleId?: string, isAllUsers = false) => ({ id, name, roleId, isAllUsers }) as any;
  const groups = [
    group(1, 'none'),
    group(2, 'beta', 'organizationAdmin'),
    group(4, 'Alpha', 'organizationAdmin'),
    group(3, 'alpha', 'organizationAdmin'),
    group(5, 'owners', 'organizationOwner'),
    group(6, 'all', 'organizationUser', true),
  ];
  // Group 6 leads because of its flag, and the owner role puts 5 next. The names of 3 and 4 differ
  // only in case, so the ID decides between them, and both come before beta. Group 1 has no role
  // and ends up last.
  expect(sortGroups(groups).map(({ id }) => id)).toEqual([6, 5, 3, 4, 2, 1]);
});

test('groups of an organization contain the role of their access; a burst of changes loads them once', async () => {
  const { sdk, store } = makeClient();
  sdk.respondTo('load', ({ resource }) =>
    resource === 'GROUPS'
      ? [
          { id: 1, name: 'a', roleId: 'organizationOwner', userIds: [7], subgroupIds: [] },
          { id: 2, name: 'b', userIds: [] },
        ]
      : [
          { groupId: 1, organizationId: 5, roleId: 'organizationUser' },
          { userId: 7, organizationId: 5, roleId: 'organizationOwner' },
        ],
  );
  const groups = store.organizationGroups({ organizationId: 5 });
  // The length of the array is compared too, so group 2, which has no access to the organization,
  // must be missing. Group 1 shows the role of its access and not its own role of an owner.
  expect(await groups.load()).toMatchObject([{ id: 1, roleId: 'organizationUser' }]);

  const heard = vi.fn();
  const end = groups.subscribe(heard);
  // This emits twenty events for two resources, which must lead to a single call.
  for (let change = 0; change < 10; change++) {
    sdk.emit({ name: 'resourceChanged', resource: 'GROUPS', identifiers: {}, changes: {} });
    sdk.emit({ name: 'resourceChanged', resource: 'ACCESSES_PER_ORGANIZATION', identifiers: { organizationId: 5 }, accesses: [] });
  }
  await vi.waitFor(() => expect(heard).toHaveBeenCalled());
  // The wait above ends with the first call. This gives a surplus one the time to show up.
  await settle();
  expect(heard).toHaveBeenCalledOnce();
  end();

  await expect(store.organizationGroup({ id: 2, organizationId: 5 }).load()).rejects.toBe(TavrinErrorCodes.NOT_FOUND);
});

test('searches members of a list by name, and those of the workspace only for users who may see them', async () => {
  const { sdk, store } = makeClient();
  // Twelve users are more than the default limit of ten. Only user 3 matches 'grace', by the
  // username and regardless of case.
  const users = Array.from({ length: 12 }, (_, id) => ({ id, fullname: `Ada ${id}`, username: id === 3 ? 'GRACE' : 'x' }));
  sdk.respondTo('load', ({ resource }) => (resource === 'LIST' ? { id: 5, workspaceId: 9 } : []));
  sdk.respondTo('resolveUsers', () => users);
  const members = store.listUsers({ listId: 5 });

  // An empty query matches everyone. The total counts all matches, while the users are cut to the
  // limit.
  expect(await members.search({ query: '' })).toEqual({ total: 12, users: users.slice(0, 10) });
  expect(await members.search({ query: 'grace', limit: 1 })).toEqual({ total: 1, users: [users[3]] });
  expect(sdk.sent('resolveUsers')[0].params).toEqual({ includeWorkspaceUsers: false });
  // A missing query is an error, unlike an empty one.
  await expect(members.search({} as never)).rejects.toThrow('query is required');
});
