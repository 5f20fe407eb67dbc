/*
 * These tests drive the SDK against a running service and check that the state shown to the pages
 * agrees with what the server returns. An action goes out through the SDK, while the expected data
 * is fetched by plain requests that bypass it. Both sides are reduced to records keyed by id and
 * compared, with retries where a push may still be on its way. The tests share one service, and
 * the first two also share one user and one SDK, so setup has to finish before they run. Within a
 * test the steps build on each other: ids from earlier responses feed later actions.
 */
import { keyBy } from 'lodash-es';
import { v4 as createUuid } from 'uuid';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { signUp, startService, type TestService, type TestUser } from '../../../../tests/fixtures/service';
import { CODES } from '../../../shared/records';
import type { ActionName } from '../../../shared/sdkConstants';
import { startSdk, type TestSdk } from '../../testing';

/**
 * Content of every file uploaded below. The files are declared as image/png, and the attachment
 * check near the end of the second test expects that type back.
 */
const picture = Buffer.from('iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==', 'base64');

/**
 * The last test uses this service too, but brings its own user and SDK.
 */
let service: TestService;
let user: TestUser;
let sdk: TestSdk;

// The order matters: signing up needs the service's address, and both the login and the room name
// need the user that signing up returns.
beforeAll(async () => {
  // console.error is left alone, so errors still show up in the test output.
  for (const method of ['info', 'debug', 'warn'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  service = await startService();
  user = await signUp(service);
  sdk = startSdk({ url: service.url });
  await sdk.command('loginViaToken', { token: user.token });
  await sdk.command('requestSocketRoom', `tavrin_room_user_${user.id}`);
});
// The client is closed before the server it is connected to.
afterAll(async () => {
  sdk.close();
  await service.close();
  vi.restoreAllMocks();
});

/**
 * Throwing on a status of 400 or more keeps an error body from being compared as if it were data.
 * Inside vi.waitFor the throw counts as a failed try and leads to another one.
 */
async function ask(path: string) {
  const { status, body } = await user.request('GET', `/api/v1/${path}`);
  if (status >= 400) throw new Error(`${path}: ${JSON.stringify(body)}`);
  return body;
}

/** Reads the data from the server as a new client would, without removed records. */
const read = async (listId: number, workspaceId: number) => ({
  workspaces: byId(await ask('users/me/workspacesWithLists')),
  user: await ask('users/me'),
  elements: byId(await ask(`lists/${listId}/elements`)),
  views: byId(await ask(`users/me/lists/${listId}/views`)),
  filters: byId(await ask(`users/me/lists/${listId}/filters`)),
  workspaceViews: byId(await ask(`workspaces/${workspaceId}/views`)),
  userViews: byId(await ask('users/me/views')),
});
/** Returns the same data as the pages see it. */
function show(listId: number, workspaceId: number) {
  // Fetched anew on every call, because the comparison calls this function again on each retry.
  const data = sdk.components.optimisticState.getData();
  // The keys have to match those of read, since the two objects are compared as a whole. A
  // collection added to one must be added to the other.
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
/**
 * Accepts an array, an object of records or nothing at all, and drops records with a
 * deprecated_at. For example, [{ id: 7 }, { id: 8, deprecated_at: '2024-01-01' }] becomes { 7: {
 * id: 7 } }, and undefined becomes {}. Keying by id makes the comparison independent of the order
 * in which each side holds its records.
 */
const byId = (records: any) =>
  keyBy(
    Object.values(records ?? {}).filter(({ deprecated_at }: any) => !deprecated_at),
    'id',
  );

it('the local state equals the state on the server after every change', async () => {
  const { inMemoryDb } = sdk.components;
  // Zero means that nothing is loaded yet. As long as listId is 0, change skips the comparison.
  let [listId, workspaceId] = [0, 0];
  // Dispatches the action, waits for the server's answer and then retries until local and server
  // state are equal. Both compared objects carry the action's name, so a failing diff tells which
  // step broke. The response is returned because later steps need its ids.
  const change = async (action: ActionName, identifiers: object = {}, payload?: unknown): Promise<any> => {
    const response = await sdk.dispatch({ action, identifiers, payload, waitForServerResponse: true }).catch((error) => {
      throw new Error(`${action}: ${error.message}`);
    });
    // for some actions, the pages are notified by a push
    if (listId)
      await vi.waitFor(async () =>
        expect({ action, ...show(listId, workspaceId) }).toEqual({ action, ...(await read(listId, workspaceId)) }),
      );
    return response;
  };
  // The local store needs the workspaces before the first dispatch, as the following actions
  // create workspaces and a list inside one of them.
  await inMemoryDb.update('WORKSPACES_WITH_LISTS', {}, await ask('users/me/workspacesWithLists'));

  const garden = await change('CREATE_WORKSPACE', {}, { name: 'Garden' });
  const kitchen = await change('CREATE_WORKSPACE', {}, { name: 'Kitchen' });
  const plants = await change('CREATE_LIST', {}, { name: 'Plants', workspaceId: garden.id });
  const ofList = { listId: plants.id };
  // Kept in a variable as well, because the primary field is looked up in it further down.
  const elements: any[] = await ask(`lists/${plants.id}/elements`);
  await inMemoryDb.update('LIST_ELEMENTS', ofList, elements);
  await inMemoryDb.update('VIEWS', ofList, await ask(`users/me/lists/${plants.id}/views`));
  await inMemoryDb.update('USER_VIEWS', {}, await ask('users/me/views'));
  await inMemoryDb.update('ELEMENTCATEGORIES', {}, await ask('elementcategories'));
  await inMemoryDb.update('CURRENT_USER', {}, await ask('users/me'));
  // From here on change compares. This has to come after the collections above are loaded, or the
  // local side would lack records that the server returns.
  [listId, workspaceId] = [plants.id, garden.id];

  // lists and workspaces
  const one = { id: plants.id };
  // A second list that can be reordered, moved and deleted, while Plants stays in place as the
  // list whose contents are compared.
  const tools = await change(
    'CREATE_LIST_WITH_ELEMENTS',
    { workspaceId },
    { list: { name: 'Tools' }, elements: [{ uuid: createUuid(), name: 'Title', elementcategory: 1 }] },
  );
  await change('UPDATE_LIST', one, { name: 'Trees', settings: { a: 1 } });
  // This names another settings key than the call before, so the comparison covers both what
  // becomes of a when only b is sent and how a null value is kept.
  await change('UPDATE_LIST', one, { settings: { b: null } });
  await change('UPDATE_LIST_VISIBILITY', one, { visibility: 0 });
  await change('UPDATE_LIST_BACKGROUND', one, { backgroundId: null });
  await change('PUBLISH_LIST', one, {});
  await change('UNPUBLISH_LIST', one, {});
  // Tools must still be in this workspace here, so the reordering comes before the move to
  // Kitchen.
  await change('REORDER_LISTS_OF_WORKSPACE', { id: workspaceId }, { toSortId: tools.id, beforeAnchorId: -1 });
  await change('MOVE_LIST_TO_WORKSPACE', {}, { listId: tools.id, workspaceId: kitchen.id });
  await change('TRANSFER_LIST_RESOURCE_TAGS_OWNERSHIP', one, { targetAppType: 'pemmo' });
  await change('DEPRECATE_LIST', { id: tools.id });
  await change('RESTORE_LIST', { id: tools.id });
  // Deprecated a second time, because the restore has just made the list active again and the
  // deletion is meant to start from a deprecated one.
  await change('DEPRECATE_LIST', { id: tools.id });
  await change('DELETE_LIST', { id: tools.id });
  await change('UPDATE_WORKSPACE', { id: workspaceId }, { name: 'Park', settings: { a: 1 } });
  // Deprecation makes the workspace vanish from both sides of the comparison, since byId drops it.
  // The restore has to bring it back on both.
  await change('DEPRECATE_WORKSPACE', { id: kitchen.id }, {});
  await change('RESTORE_WORKSPACE', { id: kitchen.id });

  // fields
  const [first, colour, copy] = [
    elements.find(({ isPrimary }) => isPrimary),
    { ...ofList, uuid: createUuid() },
    { ...ofList, uuid: createUuid() },
  ];
  // The response supplies the id for sorting and the elementData that the next update extends.
  const made = await change('CREATE_LIST_ELEMENT', colour, { name: 'Colour', elementcategory: 6 });
  // The existing elementData is spread first, so the update sends it along with the new category
  // instead of the category alone.
  await change('UPDATE_LIST_ELEMENT', colour, {
    name: 'Color',
    elementData: { ...made.elementData, predefinedCategories: [{ name: 'Red', uuid: createUuid() }] },
  });
  await change('COPY_LIST_ELEMENT', copy, { uuidOfElementToCopy: first.uuid, newElementParams: { uuid: copy.uuid, name: 'Latin' } });
  // The copy takes over as primary field, so first is no longer the primary one when it is
  // migrated below.
  await change('SET_LIST_ELEMENT_AS_PRIMARY', ofList, { uuid: copy.uuid });
  // Sorting identifies the field by its id, whereas the other field actions here go by uuid.
  await change('SORT_LIST_ELEMENT', ofList, { toSortId: made.id, beforeAnchorId: -1 });
  await change(
    'MIGRATE_LIST_ELEMENT',
    { ...ofList, uuid: first.uuid },
    { newElementPrototype: { name: 'Number', elementcategory: 2 }, migrationParameters: {} },
  );
  await change('DEPRECATE_LIST_ELEMENT', colour);
  await change('RESTORE_LIST_ELEMENT', colour, {});
  // The same sequence as for the list: the field is deprecated again after the restore and only
  // then deleted.
  await change('DEPRECATE_LIST_ELEMENT', colour);
  await change('DELETE_LIST_ELEMENT', colour);

  // views and filters
  const { TABLE, KANBAN, MINDMAP, USER_CALENDAR, USER_TODAY } = CODES.viewTypes;
  // Runs the same steps for three kinds of view, with action names built from the kind: LIST_VIEW
  // gives CREATE_LIST_VIEW, UPDATE_LIST_VIEW and so on. The const assertion keeps the kinds as
  // literal types, so the built names can be checked against ActionName.
  for (const [kind, owner, type] of [
    ['LIST_VIEW', ofList, KANBAN],
    ['WORKSPACE_VIEW', { workspaceId }, TABLE],
    ['USER_VIEW', {}, USER_CALENDAR],
  ] as const) {
    // The owner's identifiers are part of each view's own: a listId, a workspaceId, or nothing for
    // a view of the user.
    const [view, other] = [
      { ...owner, uuid: createUuid() },
      { ...owner, uuid: createUuid() },
    ];
    await change(`CREATE_${kind}`, view, { name: 'One', type });
    await change(`CREATE_${kind}`, other, { name: 'Two', type: kind === 'USER_VIEW' ? USER_TODAY : type });
    await change(`UPDATE_${kind}`, view, { name: 'First', settings: { a: 1 } });
    await change(`REORDER_${kind}`, owner, { toSortUuid: other.uuid, beforeAnchorUuid: null });
    await change(`DEPRECATE_${kind}`, view);
    // By now view is deprecated, so the copy is made with other, which is still present.
    if (kind === 'LIST_VIEW') await change('COPY_LIST_VIEW', other, { name: 'Three' });
  }
  const [mindMap, document] = [
    { ...ofList, uuid: createUuid() },
    { ...ofList, uuid: createUuid() },
  ];
  // The id is needed because the view's settings refer to the field by id, not by uuid.
  const { id } = await change('CREATE_LIST_ELEMENT', document, { name: 'Map', elementcategory: 7 });
  await change('UPDATE_MINDMAP', document, { mindmapData: { root: 1 } });
  await change('CREATE_LIST_VIEW', mindMap, { name: 'Map', type: MINDMAP });
  // The view is linked to the field holding the mind map data before the migration, so the
  // migration starts with both in place.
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
  // Without further arguments, identifiers default to an empty object and the payload stays
  // undefined.
  await change('RESET_ONBOARDING');
  await change('ACCEPT_TERMS', {}, new Date());
  await change('ACCEPT_PRIVACY_POLICY', {}, { privacy_policy_accepted_at: new Date() });
  await change('INSTALL_APP', {}, { appType: 'pemmo' });
  const { emails } = await change('CREATE_EMAIL', {}, { email: 'ada@example.org', password: 'engine1843' });
  // The response lists the primary address too, so the new one is found by not being primary.
  await change('DEPRECATE_EMAIL', {}, { emailId: emails.find(({ isPrimary }: any) => !isPrimary).id });
  await change('CHANGE_API_KEY');

  // pictures
  const upload = () => ({ file: new File([picture], 'ada.png', { type: 'image/png' }), uuid: createUuid() });
  // Each call of upload makes a new File and a new uuid, so no two uploads share an identifier.
  await change('UPLOAD_PROFILE_IMAGE', {}, upload());
  await change('UPLOAD_CURRENT_USER_COVER_IMAGE', {}, upload());
  await change('DELETE_CURRENT_USER_COVER_IMAGE');
  // Both pictures are uploaded before either is deleted. Each deletion is therefore compared while
  // the other picture's data is, or has been, part of the same record.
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

// Covers data that involves other users or belongs to entries, in a workspace and list of its own.
// Actions whose result is outside the compared collections go through dispatch and are checked by
// their response or by a separate read.
it('shows users, accesses, comments and recurrences as they are stored on the server', async () => {
  const { inMemoryDb, optimisticState } = sdk.components;
  const eve = await signUp(service, 'Eve');
  const { emails } = (await eve.request('GET', '/api/v1/users/me')).body;
  // The accesses below need Eve's uuid, which is found by searching for her address. Encoding is
  // needed because an address contains characters such as @ that are reserved in a URL.
  const [{ uuid: eveUuid }] = (await ask(`users?query=${encodeURIComponent(emails[0].email)}`)).users;
  const { organizationId } = await ask('users/me');
  const dispatch = async (action: ActionName, identifiers: object = {}, payload?: unknown): Promise<any> =>
    sdk.dispatch({ action, identifiers, payload, waitForServerResponse: true }).catch((error) => {
      throw new Error(`${action}: ${error.message}`);
    });
  const { id: workspaceId } = await dispatch('CREATE_WORKSPACE', {}, { name: 'Shared' });
  const { id: listId } = await dispatch('CREATE_LIST', {}, { name: 'Plans', workspaceId });
  const [ofList, ofWorkspace, ofOrganization] = [{ listId }, { workspaceId }, { organizationId }];

  // The server's side of the comparison, read anew on each retry. The group of all users is left
  // out here and in shown, so it cannot cause a difference.
  const stored = async () => ({
    ofList: byId((await ask(`lists/${listId}/accesses`)).accesses),
    ofWorkspace: byId((await ask(`workspaces/${workspaceId}/accesses`)).accesses),
    ofOrganization: byId((await ask(`organizations/${organizationId}/accesses`)).accesses),
    groups: byId((await ask(`organizations/${organizationId}/resources`)).groups.filter(({ isAllUsers }: any) => !isAllUsers)),
    comments: byId((await ask(`lists/${listId}/activities?filter=1`)).activities),
    rules: byId(await ask(`lists/${listId}/recurrence/rules`)),
    tags: byId((await ask('users/me/tags-and-assignments')).tags),
  });
  const shown = () => {
    const data = optimisticState.getData();
    // The local activities are narrowed to comments by their type, while the server does its
    // narrowing through the query parameter.
    const comments = Object.values(data.activitiesPerList[listId] ?? {}).filter(({ type }: any) => type === CODES.activityTypes.COMMENT);
    return {
      ofList: byId(data.accessesPerList[listId]),
      ofWorkspace: byId(data.accessesPerWorkspace[workspaceId]),
      ofOrganization: byId(data.accessesPerOrganization[organizationId]),
      groups: byId(data.groups?.filter(({ isAllUsers }: any) => !isAllUsers)),
      comments: byId(comments),
      rules: byId(data.recurrenceRulesPerList[listId]),
      tags: byId(data.userTags),
    };
  };
  // Unlike in the first test, this compares after every call, so the collections have to be loaded
  // before its first use.
  const change = async (action: ActionName, identifiers: object = {}, payload?: unknown): Promise<any> => {
    const response = await dispatch(action, identifiers, payload);
    await vi.waitFor(async () => expect({ action, ...shown() }).toEqual({ action, ...(await stored()) }));
    return response;
  };
  await inMemoryDb.update('LIST_ELEMENTS', ofList, await ask(`lists/${listId}/elements`));
  await inMemoryDb.update('ACCESSES_PER_LIST', ofList, (await ask(`lists/${listId}/accesses`)).accesses);
  await inMemoryDb.update('ACCESSES_PER_WORKSPACE', ofWorkspace, (await ask(`workspaces/${workspaceId}/accesses`)).accesses);
  await inMemoryDb.update('ACCESSES_PER_ORGANIZATION', ofOrganization, (await ask(`organizations/${organizationId}/accesses`)).accesses);
  // An empty array is enough: no group has been created yet, and the group of all users is
  // filtered out of the comparison.
  await inMemoryDb.update('GROUPS', {}, []);
  await inMemoryDb.update('USER_TAGS', {}, (await ask('users/me/tags-and-assignments')).tags);

  // rights
  const [access, other, role] = [createUuid(), createUuid(), createUuid()];
  // The uuid is chosen here rather than taken from a response, so the update and the deletion can
  // name the same access.
  await change('CREATE_LIST_ACCESS', ofList, { uuid: access, userUUID: eveUuid, roleId: 'listUser' });
  await change('UPDATE_LIST_ACCESS', ofList, { uuid: access, roleId: 'readOnlyListUser' });
  await change('DELETE_LIST_ACCESS', ofList, { uuid: access });
  // No role is sent, so the comparison checks that both sides settle on the same one.
  await change('CREATE_WORKSPACE_ACCESS', ofWorkspace, { uuid: other, userUUID: eveUuid });
  await change('UPDATE_WORKSPACE_ACCESS', ofWorkspace, { uuid: other, roleId: 'workspaceUser' });
  await change('DELETE_WORKSPACE_ACCESS', ofWorkspace, { uuid: other });

  // the organization
  await change('UPDATE_ORGANIZATION', { id: organizationId }, { name: 'Harbour' });
  // Sent with dispatch so that no comparison runs until the accesses have been reloaded below.
  await dispatch('CREATE_ORGANIZATION_ACCESS', ofOrganization, { uuid: role, userId: eve.id, roleId: 'organizationUser' });
  // The group of all users exists once there is a second member, and has a role as well.
  await inMemoryDb.update('ACCESSES_PER_ORGANIZATION', ofOrganization, (await ask(`organizations/${organizationId}/accesses`)).accesses);
  await change('UPDATE_ORGANIZATION_ACCESS', ofOrganization, { uuid: role, roleId: 'organizationAdmin' });
  const { id: groupId } = (await change('CREATE_GROUP', ofOrganization, { name: 'Crew' })).group;
  // The second group exists to be put into the first one as a subgroup.
  const { id: subgroupId } = (await change('CREATE_GROUP', ofOrganization, { name: 'Deck' })).group;
  const one = { id: groupId, organizationId };
  await change('UPDATE_GROUP', one, { name: 'The crew' });
  await change('ADD_GROUP_USER', one, { userId: eve.id });
  await change('ADD_GROUP_SUBGROUP', one, { subgroupId });
  await change('REMOVE_GROUP_SUBGROUP', one, { subgroupId });
  await change('REMOVE_GROUP_USER', one, { userId: eve.id });

  // comments
  const comment = { ...ofList, uuid: createUuid() };
  const created_at = new Date().toISOString();
  await change('CREATE_LIST_COMMENT', comment, { message: 'Hello', created_at });
  await change('UPDATE_LIST_COMMENT', comment, { message: 'Hello there' });
  const copy = { ...ofList, uuid: createUuid() };
  await change('COPY_LIST_COMMENT_FROM_ACTIVITY', copy, { sourceActivityIdentifiers: comment });
  // Only the copy is deprecated. The original comment is still needed for the conversion into an
  // entry.
  await change('DEPRECATE_LIST_COMMENT', copy);
  // The entry made from the comment is used by the reminder, file and tag steps that follow.
  const { entry } = await change('CONVERT_COMMENT_TO_ENTRY', { ...ofList, uuid: createUuid() }, { activityIdentifiers: comment });
  await change(
    'CREATE_LIST_ENTRY_COMMENT',
    { ...ofList, listEntryUuid: entry.uuid, uuid: createUuid() },
    { message: 'About it', created_at },
  );

  // recurrence rules
  const day = await dispatch('CREATE_LIST_ELEMENT', { ...ofList, uuid: createUuid() }, { name: 'Day', elementcategory: 4 });
  // An entry holds a date under the field's uuid plus a suffix, so a field with uuid u is written
  // as u_date.
  await dispatch('UPDATE_LIST_ENTRY', { ...ofList, uuid: entry.uuid }, { [`${day.uuid}_date`]: '2999-03-05' });
  const reminder = { uuid: createUuid() };
  const made = await dispatch('CREATE_REMINDER', reminder, { listId, entryId: entry.id, elementId: day.id, offset: '1 day' });
  // The title is the comment's edited text, carried over by the conversion. The date is the
  // entry's own and is not shifted by the offset: with '1 day' it is still 2999-03-05.
  expect(made).toMatchObject({ ...reminder, title: 'Hello there', date: '2999-03-05' });
  // Reminders are not among the compared collections, so the response itself is checked.
  expect((await dispatch('UPDATE_REMINDER', reminder, { reminder: { offset: '2 day' } })).offset).toBe('2 day');
  await dispatch('DEPRECATE_REMINDER', reminder);
  const rule = { type: 'auto', frequency: 'weekly', interval: 1, dateTimeStart: null, timezone: 'UTC' };
  const { id } = await change('CREATE_RECURRENCE_RULE', ofList, { elementId: day.id, entryId: entry.id, rule });
  await change('DEPRECATE_RECURRENCE_RULE', { ...ofList, id }, { deprecateEntries: false });

  // files
  const field = { ...ofList, uuid: createUuid() };
  await dispatch('CREATE_LIST_ELEMENT', field, { name: 'Files', elementcategory: 15 });
  const inEntry = { ...ofList, uuid: entry.uuid };
  /** In this test, files lose their names on the way to the SDK. In a browser they do not. */
  const changeFiles = async (action: ActionName, payload: object, count: number): Promise<any[]> => {
    // There is no retry after this, so the local entry must already be up to date when the
    // dispatch resolves.
    await dispatch(action, inEntry, payload);
    // Reduces each file to a pair of id and name, which leaves differences in other file
    // properties out of the comparison.
    const shown = (held: any) => held[`${field.uuid}_filesData`].map(({ id, fileName }: any) => [id, fileName]);
    const present = shown(optimisticState.getData().entriesPerList[listId][entry.uuid]);
    // The count catches what equality alone would miss: if both sides had lost the file, two empty
    // lists would be equal, but 0 is not 1. The pairs are compared in order.
    expect([action, present, present.length]).toEqual([action, shown(await ask(`lists/${listId}/entries/${entry.uuid}`)), count]);
    return present;
  };
  const file = () => new File([picture], 'plan.png', { type: 'image/png' });
  // The result is a list of pairs such as [[id, name]], so the nested pattern picks the id of the
  // first file.
  const [[fileId]] = await changeFiles('UPLOAD_FILE_FOR_LIST_ENTRY', { uuid: createUuid(), file: file(), elementUUID: field.uuid }, 1);
  const updateParams = { fileName: 'map.png' };
  expect(await changeFiles('UPDATE_LIST_ENTRY_FILE', { elementUuid: field.uuid, fileId, updateParams }, 1)).toEqual([[fileId, 'map.png']]);
  // This upload belongs to the field and not yet to an entry. Its response is what the next step
  // adds to the entry, raising the count from 1 to 2.
  const second = await dispatch('UPLOAD_FILE_FOR_ELEMENT', ofList, { file: file(), elementUUID: field.uuid, uuid: createUuid() });
  await changeFiles('ADD_FILES_TO_LIST_ENTRY', { elementUuid: field.uuid, files: [second] }, 2);
  await changeFiles('DEPRECATE_LIST_ENTRY_FILE', { elementUuid: field.uuid, fileId }, 1);
  const attached = { uuid: createUuid(), type: 'File', created_at, fileBlob: file(), fileUUID: createUuid() };
  const said = { ...ofList, uuid: createUuid() };
  // The message is empty, so the comment consists of its attachment. The change call compares the
  // stored comments as well, while this checks the file in the response.
  expect((await change('CREATE_LIST_COMMENT', said, { message: '', created_at, enrichments: [attached] })).enrichments).toMatchObject([
    { type: 'File', file: { mimetype: 'image/png' } },
  ]);

  // tags
  const tag = await change('CREATE_USER_TAG', {}, { name: 'Soon', colorHex: '#123456' });
  await change('ASSIGN_USER_TAG', {}, { listId, listEntryId: entry.id, tagId: tag.id });
  await change('REMOVE_USER_TAG', {}, { listId, listEntryId: entry.id, tagId: tag.id });
  await change('REMOVE_ALL_USER_TAGS_FROM_LIST', {}, { listId });
  // Takes a list of tags. Spreading the created tag keeps its id and colour, so only the name
  // differs.
  await change('UPDATE_USER_TAGS', {}, [{ ...tag, name: 'Later' }]);
});

// Bob has his own session, so ending it leaves the shared user and SDK untouched.
it('is notified when the session is ended on another device', async () => {
  const bob = await signUp(service, 'Bob');
  const idle = startSdk({ url: service.url });
  await idle.command('loginViaToken', { token: bob.token });
  await idle.command('requestSocketRoom', `tavrin_room_user_${bob.id}`);
  // the first change arrives once the SDK has joined the room
  await vi.waitUntil(async () => {
    // Sent again on every try, because a push that goes out before the room is joined would not
    // arrive.
    await bob.request('PUT', '/api/v1/users/me/changeTimezone', { timezone: 'Europe/Berlin' });
    return idle.components.inMemoryDb.getData().currentUser?.timezone === 'Europe/Berlin';
  });
  // Must follow the wait above, which proves that pushes reach this SDK. Otherwise the notice
  // could be sent before anyone listens.
  await bob.request('POST', '/api/v1/auth/logout-other-devices', {});
  // This wait is the actual check: the test passes once an event with this name as its first
  // argument arrives, and times out if none does.
  await idle.event(({ args }) => args?.[0] === 'tavrin-access-token-refused');
  idle.close();
});
