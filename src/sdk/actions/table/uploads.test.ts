import { expect, it } from 'vitest';
import type { ActionName } from '../../../shared/sdkConstants';
import type { StateTree } from '../../types';
import { type Case, type SentRequest, tryAction, tryCases, waits } from '../testing';

const file = new File(['x'], 'a.png');
const record = { id: 9, uuid: 'f', fileName: 'a.png' };
const list: any = { id: 1, workspaceId: 2, sortOrder: 1 };
const before: any = {
  currentUser: { id: 7 },
  organizations: { organizations: [{ id: 3 }], myOrganizationId: 3 },
  workspacesWithLists: [{ id: 2, lists: [list, { ...list, id: 5, sortOrder: 2 }] }],
};
const describeState = ({ currentUser, organizations, workspacesWithLists = [] }: StateTree) =>
  JSON.stringify([currentUser, organizations?.organizations[0], workspacesWithLists[0]], (key, value) =>
    key === 'sortOrder' || key === 'workspaceId' ? undefined : value,
  );
const state = (user = '', organization = '', workspace = '', ofList = '') =>
  `[{"id":7${user}},{"id":3${organization}},{"id":2${workspace && `,${workspace}`},"lists":[{"id":1${ofList}},{"id":5}]}]`;
const same = state();
const upload = (url: string) => `post ${url} {"file":{}}`;
const [image, cover] = [',"imageId":9', ',"coverImageId":9'];
const [ofUser, ofOrganization, ofWorkspace, ofList] = [
  'CURRENT_USER {} user: 7',
  'ORGANIZATION {"id":3} changed: 3',
  'WORKSPACE {"id":2} changed: 2',
  'LIST {"id":1} changed: 1',
];

// biome-ignore format: a table
const cases: Case[] = [
  ['UPLOAD_PROFILE_IMAGE', {}, before, { file }, { id: 7, imageId: 9 }, upload('users/me/image'), waits, '', state(image), ofUser],
  // a file that is uploaded for later use is only returned to the caller
  ['UPLOAD_USER_FILE', {}, before, { file }, [record], upload('files'), waits, '', same, ''],
  ['UPLOAD_LIST_FILE', { listId: 1 }, before, { file }, record, upload('lists/1/files'), waits, '', same, ''],
  ['UPLOAD_FILE_FOR_ELEMENT', { listId: 1 }, before, { file, elementUUID: 'e' }, [record], upload('lists/1/elements/e/files'), waits, '', same, ''],
  ['UPLOAD_ORGANIZATION_IMAGE', { id: 3 }, before, { file }, { id: 3, imageId: 9 }, upload('organizations/3/image'), waits, '', state('', image), ofOrganization],
  ['UPLOAD_WORKSPACE_IMAGE', { id: 2 }, before, { file }, { id: 2, imageId: 9 }, upload('workspaces/2/image'), waits, '', state('', '', image.slice(1)), ofWorkspace],
  ['UPLOAD_LIST_IMAGE', { id: 1 }, before, { file }, { ...list, imageId: 9 }, upload('lists/1/image'), waits, '', state('', '', '', image), ofList],
  ['DELETE_ORGANIZATION_IMAGE', { id: 3 }, before, undefined, { id: 3, imageId: 9 }, 'delete organizations/3/image', waits, '', state('', image), ofOrganization],
  ['DELETE_WORKSPACE_IMAGE', { id: 2 }, before, undefined, { id: 2, imageId: 9 }, 'delete workspaces/2/image', waits, '', state('', '', image.slice(1)), ofWorkspace],
  ['DELETE_LIST_IMAGE', { id: 1 }, before, undefined, { ...list, imageId: 9 }, 'delete lists/1/image', waits, '', state('', '', '', image), ofList],
  ['UPLOAD_CURRENT_USER_COVER_IMAGE', {}, before, { file }, { id: 7, coverImageId: 9 }, upload('users/me/cover'), waits, '', state(cover), ofUser],
  ['UPLOAD_ORGANIZATION_COVER_IMAGE', { id: 3 }, before, { file }, { id: 3, coverImageId: 9 }, upload('organizations/3/cover'), waits, '', state('', cover), ofOrganization],
  ['UPLOAD_WORKSPACE_COVER_IMAGE', { id: 2 }, before, { file }, { id: 2, coverImageId: 9 }, upload('workspaces/2/cover'), waits, '', state('', '', cover.slice(1)), ofWorkspace],
  ['UPLOAD_LIST_COVER_IMAGE', { id: 1 }, before, { file }, { ...list, coverImageId: 9 }, upload('lists/1/cover'), waits, '', state('', '', '', cover), ofList],
  ['DELETE_CURRENT_USER_COVER_IMAGE', {}, before, undefined, { id: 7, coverImageId: 9 }, 'delete users/me/cover', waits, '', state(cover), ofUser],
  ['DELETE_ORGANIZATION_COVER_IMAGE', { id: 3 }, before, undefined, { id: 3, coverImageId: 9 }, 'delete organizations/3/cover', waits, '', state('', cover), ofOrganization],
  ['DELETE_WORKSPACE_COVER_IMAGE', { id: 2 }, before, undefined, { id: 2, coverImageId: 9 }, 'delete workspaces/2/cover', waits, '', state('', '', cover.slice(1)), ofWorkspace],
  ['DELETE_LIST_COVER_IMAGE', { id: 1 }, before, undefined, { ...list, coverImageId: 9 }, 'delete lists/1/cover', waits, '', state('', '', '', cover), ofList],
];
tryCases(cases, describeState);

it.each<[ActionName, object, object, unknown]>([
  ['UPLOAD_USER_FILE', {}, {}, record],
  ['UPLOAD_FILE_FOR_ELEMENT', { listId: 1 }, { elementUUID: 'e' }, record],
  // the file's record must not replace that of the list or the user
  ['UPLOAD_LIST_IMAGE', { id: 1 }, {}, null],
  ['UPLOAD_PROFILE_IMAGE', {}, {}, null],
])('%s succeeds if the server already has the file', async (name, identifiers, further, expected) => {
  const respond = ({ method }: SentRequest) => {
    if (method === 'get') return record;
    throw { code: 'C14' };
  };
  const payload = { file, uuid: 'f', ...further };
  const { saved, merged, requests } = await tryAction(name, { identifiers, before, payload, response: respond });
  expect(saved).toEqual(expected);
  expect(describeState(merged)).toBe(same);
  expect(Object.keys(requests[0].body)).toEqual(['uuid', 'file']);
  expect((await tryAction(name, { identifiers, payload: { ...payload, uuid: undefined }, response: respond })).error.code).toBe('C14');
});

it('the error message contains the name of the file', async () => {
  const { message } = await tryAction('UPLOAD_LIST_IMAGE', { identifiers: { id: 1 }, payload: { file } });
  expect(message).toMatchObject({ translateValues: { file: 'a.png' } });
  await expect(tryAction('UPLOAD_LIST_IMAGE', { identifiers: { id: 1 }, payload: {} })).rejects.toThrow('file is required');
});
