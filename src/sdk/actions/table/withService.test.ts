import { keyBy } from 'lodash-es';
import { v4 as createUuid } from 'uuid';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { signUp, startService, type TestService, type TestUser } from '../../../../tests/fixtures/service';
import { CODES } from '../../../shared/records';
import type { ActionName } from '../../../shared/sdkConstants';
import { startSdk, type TestSdk } from '../../testing';

const picture = Buffer.from('iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==', 'base64');

let service: TestService;
let user: TestUser;
let sdk: TestSdk;

beforeAll(async () => {
  for (const method of ['info', 'debug', 'warn'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  service = await startService();
  user = await signUp(service);
  sdk = startSdk({ url: service.url });
  await sdk.command('loginViaToken', { token: user.token });
  await sdk.command('requestSocketRoom', `tavrin_room_user_${user.id}`);
});
afterAll(async () => {
  sdk.close();
  await service.close();
  vi.restoreAllMocks();
});

async function ask(path: string) {
  const { status, body } = await user.request('GET', `/api/v1/${path}`);
  if (status >= 400) throw new Error(`${path}: ${JSON.stringify(body)}`);
  return body;
}

/** What whoever reads anew gets from the service, without what was removed. */
const read = async (listId: number, workspaceId: number) => ({
  workspaces: byId(await ask('users/me/workspacesWithLists')),
  user: await ask('users/me'),
  elements: byId(await ask(`lists/${listId}/elements`)),
  views: byId(await ask(`users/me/lists/${listId}/views`)),
  filters: byId(await ask(`users/me/lists/${listId}/filters`)),
  workspaceViews: byId(await ask(`workspaces/${workspaceId}/views`)),
  userViews: byId(await ask('users/me/views')),
});
/** The same of what the pages see. */
function show(listId: number, workspaceId: number) {
  const data = sdk.components.optimisticState.getData();
  return {
    workspaces: byId(data.workspacesWithLists),
    user: data.currentUser,
    elements: byId(data.elementsPerList[listId]),
    views: byId(data.viewsPerList[listId]),
    filters: byId(data.filtersPerList[listId]),
    workspaceViews: byId(data.viewsPerWorkspace[workspaceId]),
    userViews: byId(data.userViews),
  };
}
const byId = (records: any) =>
  keyBy(
    Object.values(records ?? {}).filter(({ deprecated_at }: any) => !deprecated_at),
    'id',
  );

it('shows after every change what the service holds', async () => {
  const { inMemoryDb } = sdk.components;
  let [listId, workspaceId] = [0, 0];
  const change = async (action: ActionName, identifiers: object = {}, payload?: unknown): Promise<any> => {
    const answer = await sdk.dispatch({ action, identifiers, payload, waitForServerResponse: true }).catch((error) => {
      throw new Error(`${action}: ${error.message}`);
    });
    // of some the pages hear by a push
    if (listId)
      await vi.waitFor(async () =>
        expect({ action, ...show(listId, workspaceId) }).toEqual({ action, ...(await read(listId, workspaceId)) }),
      );
    return answer;
  };
  await inMemoryDb.update('WORKSPACES_WITH_LISTS', {}, await ask('users/me/workspacesWithLists'));

  const garden = await change('CREATE_WORKSPACE', {}, { name: 'Garden' });
  const kitchen = await change('CREATE_WORKSPACE', {}, { name: 'Kitchen' });
  const plants = await change('CREATE_LIST', {}, { name: 'Plants', workspaceId: garden.id });
  const ofList = { listId: plants.id };
  const elements: any[] = await ask(`lists/${plants.id}/elements`);
  await inMemoryDb.update('LIST_ELEMENTS', ofList, elements);
  await inMemoryDb.update('VIEWS', ofList, await ask(`users/me/lists/${plants.id}/views`));
  await inMemoryDb.update('USER_VIEWS', {}, await ask('users/me/views'));
  await inMemoryDb.update('ELEMENTCATEGORIES', {}, await ask('elementcategories'));
  await inMemoryDb.update('CURRENT_USER', {}, await ask('users/me'));
  [listId, workspaceId] = [plants.id, garden.id];

  // lists and workspaces
  const one = { id: plants.id };
  const tools = await change(
    'CREATE_LIST_WITH_ELEMENTS',
    { workspaceId },
    { list: { name: 'Tools' }, elements: [{ uuid: createUuid(), name: 'Title', elementcategory: 1 }] },
  );
  await change('UPDATE_LIST', one, { name: 'Trees', settings: { a: 1 } });
  await change('UPDATE_LIST', one, { settings: { b: null } });
  await change('UPDATE_LIST_VISIBILITY', one, { visibility: 0 });
  await change('UPDATE_LIST_BACKGROUND', one, { backgroundId: null });
  await change('PUBLISH_LIST', one, {});
  await change('UNPUBLISH_LIST', one, {});
  await change('REORDER_LISTS_OF_WORKSPACE', { id: workspaceId }, { toSortId: tools.id, beforeAnchorId: -1 });
  await change('MOVE_LIST_TO_WORKSPACE', {}, { listId: tools.id, workspaceId: kitchen.id });
  await change('TRANSFER_LIST_RESOURCE_TAGS_OWNERSHIP', one, { targetAppType: 'pemmo' });
  await change('DEPRECATE_LIST', { id: tools.id });
  await change('RESTORE_LIST', { id: tools.id });
  await change('DEPRECATE_LIST', { id: tools.id });
  await change('DELETE_LIST', { id: tools.id });
  await change('UPDATE_WORKSPACE', { id: workspaceId }, { name: 'Park', settings: { a: 1 } });
  await change('DEPRECATE_WORKSPACE', { id: kitchen.id }, {});
  await change('RESTORE_WORKSPACE', { id: kitchen.id });

  // fields
  const [first, colour, copy] = [
    elements.find(({ isPrimary }) => isPrimary),
    { ...ofList, uuid: createUuid() },
    { ...ofList, uuid: createUuid() },
  ];
  const made = await change('CREATE_LIST_ELEMENT', colour, { name: 'Colour', elementcategory: 6 });
  await change('UPDATE_LIST_ELEMENT', colour, {
    name: 'Color',
    elementData: { ...made.elementData, predefinedCategories: [{ name: 'Red', uuid: createUuid() }] },
  });
  await change('COPY_LIST_ELEMENT', copy, { uuidOfElementToCopy: first.uuid, newElementParams: { uuid: copy.uuid, name: 'Latin' } });
  await change('SET_LIST_ELEMENT_AS_PRIMARY', ofList, { uuid: copy.uuid });
  await change('SORT_LIST_ELEMENT', ofList, { toSortId: made.id, beforeAnchorId: -1 });
  await change(
    'MIGRATE_LIST_ELEMENT',
    { ...ofList, uuid: first.uuid },
    { newElementPrototype: { name: 'Number', elementcategory: 2 }, migrationParameters: {} },
  );
  await change('DEPRECATE_LIST_ELEMENT', colour);
  await change('RESTORE_LIST_ELEMENT', colour, {});
  await change('DEPRECATE_LIST_ELEMENT', colour);
  await change('DELETE_LIST_ELEMENT', colour);

  // views and filters
  const { TABLE, KANBAN, MINDMAP, USER_CALENDAR, USER_TODAY } = CODES.viewTypes;
  for (const [kind, owner, type] of [
    ['LIST_VIEW', ofList, KANBAN],
    ['WORKSPACE_VIEW', { workspaceId }, TABLE],
    ['USER_VIEW', {}, USER_CALENDAR],
  ] as const) {
    const [view, other] = [
      { ...owner, uuid: createUuid() },
      { ...owner, uuid: createUuid() },
    ];
    await change(`CREATE_${kind}`, view, { name: 'One', type });
    await change(`CREATE_${kind}`, other, { name: 'Two', type: kind === 'USER_VIEW' ? USER_TODAY : type });
    await change(`UPDATE_${kind}`, view, { name: 'First', settings: { a: 1 } });
    await change(`REORDER_${kind}`, owner, { toSortUuid: other.uuid, beforeAnchorUuid: null });
    await change(`DEPRECATE_${kind}`, view);
    if (kind === 'LIST_VIEW') await change('COPY_LIST_VIEW', other, { name: 'Three' });
  }
  const [mindMap, document] = [
    { ...ofList, uuid: createUuid() },
    { ...ofList, uuid: createUuid() },
  ];
  const { id } = await change('CREATE_LIST_ELEMENT', document, { name: 'Map', elementcategory: 7 });
  await change('UPDATE_MINDMAP', document, { mindmapData: { root: 1 } });
  await change('CREATE_LIST_VIEW', mindMap, { name: 'Map', type: MINDMAP });
  await change('UPDATE_LIST_VIEW', mindMap, { settings: { selectedHierarchyListElementId: id } });
  await change('MIGRATE_MINDMAP_VIEW', mindMap);

  const filter = { ...ofList, uuid: createUuid() };
  await change('CREATE_LIST_FILTER', filter, { name: 'All', isPublic: false, filterTree: { AND: [] } });
  await change('UPDATE_LIST_FILTER', filter, { name: 'Everything' });
  await change('DEPRECATE_LIST_FILTER', filter);

  // the user
  await change('UPDATE_CURRENT_USER', {}, { fullname: 'Ada Lovelace' });
  await change('UPDATE_USER_SETTINGS', {}, { language: 'de' });
  await change('UPDATE_CURRENT_USER_BACKGROUND', {}, { backgroundId: null, dark: true });
  await change('RESET_ONBOARDING');
  await change('ACCEPT_TERMS', {}, new Date());
  await change('ACCEPT_PRIVACY_POLICY', {}, { privacy_policy_accepted_at: new Date() });
  await change('INSTALL_APP', {}, { appType: 'pemmo' });
  const { emails } = await change('CREATE_EMAIL', {}, { email: 'ada@example.org', password: 'engine1843' });
  await change('DEPRECATE_EMAIL', {}, { emailId: emails.find(({ isPrimary }: any) => !isPrimary).id });
  await change('CHANGE_API_KEY');

  // pictures
  const upload = () => ({ file: new File([picture], 'ada.png', { type: 'image/png' }), uuid: createUuid() });
  await change('UPLOAD_PROFILE_IMAGE', {}, upload());
  await change('UPLOAD_CURRENT_USER_COVER_IMAGE', {}, upload());
  await change('DELETE_CURRENT_USER_COVER_IMAGE');
  for (const [kind, identifiers] of [
    ['LIST', one],
    ['WORKSPACE', { id: workspaceId }],
  ] as const) {
    await change(`UPLOAD_${kind}_IMAGE`, identifiers, upload());
    await change(`UPLOAD_${kind}_COVER_IMAGE`, identifiers, upload());
    await change(`DELETE_${kind}_IMAGE`, identifiers);
    await change(`DELETE_${kind}_COVER_IMAGE`, identifiers);
  }
});
