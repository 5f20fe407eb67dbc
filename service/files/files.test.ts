import { afterAll, beforeAll, expect, it } from 'vitest';
import { CODES } from '../../src/shared/records';
import { password, request, signUp, type TestService, type TestUser } from '../../tests/fixtures/service';
import { ask, codeOf, makeList, makeVisitor, meet, publish, startWith, type TestList, uuid } from '../testing';

let service: TestService;
let ada: TestUser;
let eve: TestUser;
beforeAll(async () => {
  [service, ada, eve] = await startWith('Ada', 'Eve');
});
afterAll(() => service.close());

async function upload(
  user: { token?: string },
  path: string,
  { name = 'plan.txt', type = 'text/plain', text = 'The plan', id = uuid(), count = 1 } = {},
) {
  const form = new FormData();
  form.append('uuid', id);
  for (let index = 0; index < count; index++) form.append('file', new File([text], name, { type }));
  const headers = user.token ? { authorization: `Bearer ${user.token}` } : undefined;
  const response = await fetch(`${service.url}/api/v1/${path}`, { method: 'POST', body: form, headers });
  return { status: response.status, body: await response.json() };
}
const drawing = { name: 'a.svg', type: 'image/svg+xml', text: '<svg xmlns="http://www.w3.org/2000/svg" width="4" height="4"/>' };
const filesField = (list: TestList) => `${list.path}/elements/${list.byName.Files.uuid}`;
const makeFilesList = () => makeList(ada, [{ name: 'Files', elementcategory: 15 }]);

it('adds, renames, copies, finds and removes files of entries', async () => {
  const list = await makeFilesList();
  const key = `${list.byName.Files.uuid}_files`;
  const [entry, other] = [await list.add('One'), await list.add('Two')];
  const id = uuid();
  const { body: changed } = await upload(ada, `${filesField(list)}/entries/${entry.uuid}/files`, { id });
  expect(changed[`${list.byName.Files.uuid}_filesData`]).toMatchObject([
    { uuid: id, fileName: 'plan.txt', size: 8, elementId: list.byName.Files.id },
  ]);
  expect((await upload(ada, `${filesField(list)}/entries/${entry.uuid}/files`, { id })).body.error.code).toBe('C14');
  const [fileId] = changed[key];
  expect((await upload(ada, `${filesField(list)}/entries/${entry.uuid}/files`, { count: 2 })).status).toBe(400);

  const before = (await ask(ada, 'GET', `${list.path}/updated-at`)).listEntries;
  await ask(ada, 'POST', `${filesField(list)}/files/${fileId}`, { updateParams: { fileName: 'new.txt' } });
  expect((await ask(ada, 'GET', `${list.path}/updated-at`)).listEntries > before).toBe(true);
  const copied = await ask(ada, 'POST', `${list.path}/entries/${other.uuid}/elements/${list.byName.Files.id}/files/copy`, {
    fileIds: [fileId],
  });
  expect([copied[key].length, copied[key][0] === fileId]).toEqual([1, false]);
  const linked = { fileUrl: 'https://example.com/a.pdf', fileName: 'a.pdf', size: 5, provider: 'dropbox' };
  const [link] = await ask(ada, 'POST', `${filesField(list)}/fileLinks`, { files: [linked] });
  await ask(ada, 'PUT', `${list.path}/entries/${other.uuid}`, { [key]: [...copied[key], link.id] });

  const find = (body: object) => ask(ada, 'POST', 'users/me/files', { listIds: [list.id], ...body });
  const found = await find({ orderBy: [{ column: 'fileName', direction: 'desc' }], limit: 2 });
  expect([found.total, found.files.map(({ fileName }: any) => fileName)]).toEqual([3, ['new.txt', 'new.txt']]);
  expect((await find({ searchQuery: 'A.PDF' })).files).toMatchObject([linked]);

  await ask(ada, 'DELETE', `${list.path}/listentries/${other.uuid}/elements/${list.byName.Files.id}/files/${link.id}`);
  await ask(ada, 'DELETE', `files/${fileId}`);
  const { One, Two } = await list.byTitle();
  expect([One[key], Two[key]]).toEqual([[], copied[key]]);
});

it('removes a deleted file from its comments, and deletes comments that are then empty', async () => {
  const list = await makeList(ada);
  const { body: file } = await upload(ada, `${list.path}/files`);
  const { body: other } = await upload(ada, `${list.path}/files`, { name: 'other.txt' });
  const attach = (message: string, ...fileIds: number[]) =>
    ask(ada, 'POST', `users/me/${list.path}/activities`, {
      uuid: uuid(),
      message,
      enrichments: fileIds.map((fileId) => ({ type: 'File', fileId })),
    });
  for (const [message, ...fileIds] of [
    ['Both', file.id, other.id],
    ['', file.id],
    ['', other.id],
  ] as const)
    await attach(message, ...fileIds);
  const { activities: stamp } = await ask(ada, 'GET', `${list.path}/updated-at`);
  await ask(ada, 'DELETE', `files/${file.id}`);
  const { activities } = await ask(ada, 'GET', `${list.path}/activities?filter=1`);
  const left = activities.map((said: any) => [
    said.message,
    said.enrichments.map(({ fileId }: any) => fileId),
    said.deprecated_at !== null,
  ]);
  expect(left).toEqual([
    ['', [other.id], false],
    [null, [], true],
    ['Both', [other.id], false],
  ]);
  // clients reload the data that has changed since
  expect((await ask(ada, 'GET', `${list.path}/updated-at`)).activities > stamp).toBe(true);
});

it('sends files only to users who can see their entry, and prevents scripts in them from running', async () => {
  const list = await makeFilesList();
  const entry = await list.add('Secret');
  const key = `${list.byName.Files.uuid}_files`;
  const page = { name: '../../<b>"x\r\n.html', type: 'text/html', text: '<script>alert(1)</script>' };
  const { body } = await upload(ada, `${filesField(list)}/entries/${entry.uuid}/files`, page);
  const [id] = body[key];
  const read = (headers: Record<string, string> = {}) => fetch(`${service.url}/api/v1/files/${id}`, { headers });
  const response = await read({ cookie: `access_token=${ada.token}` });
  expect([response.status, await response.text(), response.headers.get('x-content-type-options')]).toEqual([200, page.text, 'nosniff']);
  expect(response.headers.get('content-security-policy')).toContain('sandbox');

  const filter = { AND: { TERMS: [{ elementId: list.byName.Title.id, modus: 'contains', text: 'open' }] } };
  const userUUID = await meet(ada, eve);
  expect((await read({ authorization: `Bearer ${eve.token}` })).status).toBe(404);
  await ask(ada, 'POST', `${list.path}/accesses`, { userUUID, roleId: 'listUser', entryRestrictions: { filter } });
  const paths = [
    `files/${id}`,
    `files/${id}/model`,
    `files/${id}/thumbnail`,
    `${list.path}/files/${id}`,
    `${list.path}/files/${id}/convert`,
  ];
  const codes = await Promise.all(paths.map((path) => codeOf(eve, 'GET', path)));
  expect(codes).toEqual(paths.map(() => 'C2'));
  expect((await ask(eve, 'POST', 'users/me/files', { listIds: [list.id] })).files).toEqual([]);
  expect(await codeOf(eve, 'DELETE', `files/${id}`)).toBe('C2');

  const own = await makeList(eve, [{ name: 'Files', elementcategory: 15 }]);
  const target = await own.add('Mine');
  expect(
    await codeOf(eve, 'POST', `${own.path}/entries/${target.uuid}/elements/${own.byName.Files.id}/files/copy`, { fileIds: [id] }),
  ).toBe('A7');
  expect((await upload(eve, `${filesField(own)}/fileLinks`)).status).toBe(400);
  const script = { fileUrl: 'javascript:alert(1)', fileName: 'x', provider: 'link' };
  expect(await codeOf(eve, 'POST', `${filesField(own)}/fileLinks`, { files: [script] })).toBe('C21');
  expect((await request(service.url, 'GET', `/api/v1/files/${id}/model`)).body.error.code).toBe('C2');
});

it('former members cannot access the files of a list, and visitors can only add their own', async () => {
  const list = await makeFilesList();
  const key = `${list.byName.Files.uuid}_files`;
  const userUUID = await meet(ada, eve);
  const { access } = await ask(ada, 'POST', `${list.path}/accesses`, { userUUID, roleId: 'listUser' });
  const [{ id }] = (await upload(eve, `${filesField(list)}/files`)).body;
  expect(await codeOf(eve, 'GET', `files/${id}`)).toBeUndefined();
  await ask(ada, 'DELETE', `${list.path}/accesses/${access.id}`);
  expect([await codeOf(eve, 'GET', `files/${id}`), await codeOf(eve, 'DELETE', `files/${id}`)]).toEqual(['C2', 'C2']);

  const visitor = makeVisitor(service);
  await publish(ada, list, 'writeOnlyListUser', visitor);
  const [sent] = (await upload({}, `${filesField(list).replace(list.path, `lists/${list.shortId}`)}/files`)).body;
  const submit = (files: number[]) => visitor.request('POST', `/api/v1/${list.path}/entries`, { [list.title]: 'Form', [key]: files });
  expect((await submit([sent.id, id])).body[`${key}Data`]).toMatchObject([{ uuid: sent.uuid }]);
  expect((await submit([sent.id])).body[key]).toEqual([]);
  expect((await visitor.request('GET', `/api/v1/files/${sent.id}`)).status).toBe(404);
  const countForVisitors = async () => (await visitor.request('POST', '/api/v1/users/me/files', { listIds: [list.id] })).body.total;
  expect(await countForVisitors()).toBe(0);
  await ask(ada, 'PUT', `${list.path}/publish`, { roleId: 'readOnlyListUser' });
  expect(await countForVisitors()).toBe(1);

  await ask(ada, 'PUT', `${list.path}/publish`, { roleId: 'listUser' });
  const entry = await list.add('Sign-up');
  const { body } = await upload({}, `${filesField(list).replace(list.path, `lists/${list.shortId}`)}/entries/${entry.uuid}/files`);
  const copied = await visitor.request('POST', `/api/v1/${list.path}/entries/${entry.uuid}/elements/${list.byName.Files.id}/files/copy`, {
    fileIds: body[key],
  });
  expect([body[key].length, copied.body[key].length]).toEqual([1, 2]);
});

it('files of removed fields and comments, and of comments on the workspace, are not open to visitors and guests', async () => {
  const list = await makeFilesList();
  const workspace = `workspaces/${list.workspaceId}`;
  await ask(ada, 'POST', `${list.path}/accesses`, { userUUID: await meet(ada, eve), roleId: 'listUser' });
  const key = `${list.byName.Files.uuid}_files`;
  const comment = async (place: string) => {
    const { body: file } = await upload(ada, `${place}/files`);
    const enrichments = [{ type: 'File', fileId: file.id }];
    return { file, ...(await ask(ada, 'POST', `users/me/${place}/activities`, { uuid: uuid(), message: '', enrichments })) };
  };
  const { id: ofWorkspace } = (await comment(workspace)).file;
  const { body: picture } = await upload(ada, `${workspace}/image`, drawing);
  const ofList = await comment(list.path);
  const [{ id: ofField }] = (await upload(ada, `${filesField(list)}/files`)).body;
  await list.add('Plan', { [key]: [ofField] });
  const readers = async (id: number) => {
    const answers = await Promise.all([ada, eve].map((user) => codeOf(user, 'GET', `files/${id}`)));
    return ['Ada', 'Eve'].filter((_, index) => !answers[index]);
  };

  expect(await readers(ofWorkspace)).toEqual(['Ada']);
  expect(await readers(picture.imageId)).toEqual(['Ada', 'Eve']);
  expect(await readers(ofList.file.id)).toEqual(['Ada', 'Eve']);
  await ask(ada, 'DELETE', `${list.path}/activities/${ofList.id}`);
  expect(await readers(ofList.file.id)).toEqual([]);

  expect(await readers(ofField)).toEqual(['Ada', 'Eve']);
  await ask(ada, 'DELETE', filesField(list));
  expect(await readers(ofField)).toEqual(['Ada']);
  await ask(ada, 'PUT', `${filesField(list)}/restore`);
  expect(await readers(ofField)).toEqual(['Ada', 'Eve']);
  await ask(ada, 'DELETE', filesField(list));
  await ask(ada, 'DELETE', `${list.path}/deprecated-elements/${list.byName.Files.uuid}`);
  expect(await readers(ofField)).toEqual([]);
});

it('deletes the files of permanently deleted entries and of their comments, except for those that something else shows', async () => {
  const list = await makeFilesList();
  const other = await makeFilesList();
  const [key, otherKey] = [list, other].map(({ byName }) => `${byName.Files.uuid}_files`);
  const filter = { AND: { TERMS: [{ elementId: list.byName.Title.id, modus: 'contains', text: 'open' }] } };
  await ask(ada, 'POST', `${list.path}/accesses`, { userUUID: await meet(ada, eve), roleId: 'listUser', entryRestrictions: { filter } });
  const [unused, linked, named, shown, shared] = await Promise.all(
    [1, 2, 3, 4, 5].map(async () => (await upload(ada, `${filesField(list)}/files`)).body[0]),
  );
  const [attached, quoted] = await Promise.all([1, 2].map(async () => (await upload(ada, `${list.path}/files`)).body));
  const { coverImageId } = (await upload(ada, `${list.path}/cover`, drawing)).body;
  const url = (id: string | number) => `http://localhost/api/v1/${list.path}/files/${id}`;
  const entry = await list.add(`Hidden ${url(unused.id)}`, { [key]: [unused, linked, named, shown, shared].map(({ id }) => id) });
  await ask(ada, 'POST', `users/me/${list.path}/entries/${entry.id}/activities`, {
    message: 'All',
    enrichments: [attached.id, quoted.id, coverImageId].map((fileId) => ({ type: 'File', fileId })),
  });
  await list.add(`Refers to ${url(linked.id)}, ${url(named.uuid)} and ${url(quoted.shortId)}`);
  await ask(ada, 'PUT', other.path, { description: `<img src="${url(shown.shortId)}">` });
  await other.add('Has the same file', { [otherKey]: [shared.id] });
  await ask(ada, 'POST', `${list.path}/entries/copy/filter`, { listEntryUuids: [entry.uuid] });
  const copy = (await list.all()).find(({ id, displayString }: any) => id !== entry.id && displayString.startsWith('Hidden'));

  await ask(ada, 'DELETE', `${list.path}/entries/${entry.id}`);
  await ask(ada, 'DELETE', `${list.path}/deprecated-entries/${entry.id}`);
  const areThere = (ids: number[]) => Promise.all(ids.map(async (id) => !(await codeOf(ada, 'GET', `files/${id}`))));
  const ids = [unused, attached, linked, named, shown, shared, quoted].map(({ id }) => id);
  expect(await areThere([...ids, coverImageId])).toEqual([false, false, true, true, true, true, true, true]);
  expect(await areThere(copy[key])).toEqual([true, true, true, true, true]);
  expect((await ask(eve, 'POST', 'users/me/files', { listIds: [list.id] })).files).toEqual([]);

  await ask(ada, 'DELETE', `${list.path}/entries/${copy.id}`);
  await ask(ada, 'POST', `${list.path}/deprecated-entries/delete/filter`, { listEntryUuids: [], shouldDeleteAll: true });
  expect(await areThere(copy[key])).toEqual([false, false, false, false, false]);
});

const urlIn = (list: TestList, { shortId }: { shortId: string | number }) => `/api/v1/${list.path}/files/${shortId}`;
const uploadPictures = (list: TestList, count: number) =>
  Promise.all(Array.from({ length: count }, async () => (await upload(ada, `${filesField(list)}/files`, drawing)).body[0]));
const statusesOf = (user: TestUser, urls: string[]) => Promise.all(urls.map(async (url) => (await user.request('GET', url)).status));

it('shows the pictures in texts to everybody who sees the text, also after their field was deleted', async () => {
  const list = await makeFilesList();
  const filter = { AND: { TERMS: [{ elementId: list.byName.Title.id, modus: 'contains', text: 'open' }] } };
  await ask(ada, 'POST', `${list.path}/accesses`, { userUUID: await meet(ada, eve), roleId: 'listUser', entryRestrictions: { filter } });
  const pictures = await uploadPictures(list, 4);
  const [seen, hidden, described, unused] = pictures;
  await list.add('Plan', { [`${list.byName.Files.uuid}_files`]: pictures.map(({ id }) => id) });
  const shown = await list.add(`open ${urlIn(list, seen)}`);
  await list.add(`closed ${urlIn(list, hidden)}`);
  await list.add(`open ${urlIn(list, { shortId: hidden.id })}, a number that somebody has guessed`);
  await ask(ada, 'PUT', list.path, { description: `<img src="${urlIn(list, described)}">` });
  const urls = [seen, hidden, described, unused].map((file) => urlIn(list, file));
  const read = async () => [await statusesOf(ada, urls), await statusesOf(eve, urls)];

  const before = [
    [200, 200, 200, 200],
    [200, 404, 200, 404],
  ];
  expect(await read()).toEqual(before);
  await ask(ada, 'DELETE', filesField(list));
  expect(await read()).toEqual(before);
  await ask(ada, 'DELETE', `${list.path}/deprecated-elements/${list.byName.Files.uuid}`);
  expect(await read()).toEqual([
    [200, 200, 200, 404],
    [200, 404, 200, 404],
  ]);
  expect((await ask(ada, 'POST', 'users/me/files', { listIds: [list.id] })).files).toEqual([]);
  await ask(ada, 'DELETE', `${list.path}/entries/${shown.id}`);
  await ask(ada, 'DELETE', `${list.path}/deprecated-entries/${shown.id}`);
  expect(await statusesOf(ada, urls)).toEqual([404, 200, 200, 404]);
});

it('pictures that are copied to another list are open to its people, and stay when their own list is deleted', async () => {
  const [list, other] = [await makeFilesList(), await makeList(ada)];
  await ask(ada, 'POST', `${other.path}/accesses`, { userUUID: await meet(ada, eve), roleId: 'listUser' });
  const pictures = await uploadPictures(list, 7);
  const [pasted, moved, described, inWiki, inForm, ofWorkspace, dropped] = pictures.map((file) => urlIn(list, file));
  const entry = await other.add(`Pasted ${pasted} ${dropped}`);
  await ask(ada, 'PUT', `${other.path}/entries/${entry.id}`, { [other.title]: `Pasted ${pasted}` });
  const plan = await list.add(`Moved ${moved}`);
  await ask(ada, 'PUT', `${list.path}/moveToList/${other.id}`, { listEntryUuids: [plan.uuid], deprecateSourceEntries: true });
  await ask(ada, 'PUT', other.path, { description: described });
  const makeView = (type: number, settings: object) => ask(ada, 'POST', `users/me/${other.path}/views`, { type, settings });
  await makeView(CODES.viewTypes.WIKI, { startPage: inWiki });
  await makeView(CODES.viewTypes.FORM, { pages: [{ text: inForm }] });
  await ask(ada, 'PUT', `workspaces/${other.workspaceId}`, { description: ofWorkspace });
  const urls = [pasted, moved, described, inWiki, inForm, dropped];
  expect(await statusesOf(eve, urls)).toEqual([200, 200, 200, 200, 200, 200]);
  await ask(ada, 'POST', `clone/list/${other.id}/workspace/${other.workspaceId}`, { cloneEntries: true });

  await ask(ada, 'DELETE', list.path);
  await ask(ada, 'DELETE', `deprecated-${list.path}`);
  expect(await statusesOf(eve, urls)).toEqual([200, 200, 200, 200, 200, 404]);
  expect(await statusesOf(ada, [ofWorkspace])).toEqual([200]);
  const visitor = makeVisitor(service);
  await publish(ada, other, 'writeOnlyListUser', visitor);
  expect(await statusesOf(visitor, urls)).toEqual([404, 404, 200, 404, 200, 404]);
  // a copy of the list shows them too
  await ask(ada, 'DELETE', other.path);
  await ask(ada, 'DELETE', `deprecated-${other.path}`);
  expect(await statusesOf(ada, urls)).toEqual([200, 200, 200, 200, 200, 404]);
});

it('nobody can open a file by writing its address, also if others change the text or its list is deleted', async () => {
  const [list, own] = [await makeFilesList(), await makeList(eve)];
  const [file] = await uploadPictures(list, 1);
  const urls = [urlIn(list, file), urlIn(list, { shortId: file.id }), `/api/v1/files/${file.shortId}`];
  const entry = await own.add(urls.join(' '));
  await ask(eve, 'PUT', own.path, { description: urls.join(' ') });
  await ask(eve, 'POST', `${own.path}/accesses`, { userUUID: await meet(eve, ada), roleId: 'listAdmin' });
  await ask(ada, 'PUT', `${own.path}/entries/${entry.id}`, { [own.title]: `${urls.join(' ')} and more` });
  await ask(ada, 'PUT', own.path, { name: 'Renamed' });
  await ask(ada, 'POST', `${own.path}/entries/copy/filter`, { listEntryUuids: [entry.uuid] });
  expect(await statusesOf(eve, urls)).toEqual([404, 404, 404]);
  await ask(ada, 'DELETE', list.path);
  await ask(ada, 'DELETE', `deprecated-${list.path}`);
  expect(await statusesOf(eve, urls)).toEqual([404, 404, 404]);
});

it('opens a file for a comment to guests and visitors only with the comment', async () => {
  const list = await makeList(ada);
  const filter = { AND: { TERMS: [{ elementId: list.byName.Title.id, modus: 'contains', text: 'open' }] } };
  await ask(ada, 'POST', `${list.path}/accesses`, { userUUID: await meet(ada, eve), roleId: 'listUser', entryRestrictions: { filter } });
  const visitor = makeVisitor(service);
  await publish(ada, list, 'listUser', visitor);
  const { body: ofList } = await upload(ada, `${list.path}/files`);
  const { body: ofComment } = await upload(ada, `${list.path}/files?isForComment=true`);
  const readers = async (id: number) => {
    const read = async (user: TestUser) => [
      (await user.request('GET', `/api/v1/files/${id}`)).status,
      (await ask(user, 'POST', 'users/me/files', { listIds: [list.id] })).files.some((file: any) => file.id === id),
    ];
    return Promise.all([ada, eve, visitor].map(read));
  };
  expect(await readers(ofList.id)).toEqual([
    [200, true],
    [200, true],
    [200, true],
  ]);
  expect(await readers(ofComment.id)).toEqual([
    [200, false],
    [404, false],
    [404, false],
  ]);
  const enrichments = [{ type: 'File', fileId: ofComment.id }];
  await ask(ada, 'POST', `users/me/${list.path}/activities`, { message: 'See', enrichments });
  expect(await readers(ofComment.id)).toEqual([
    [200, true],
    [200, true],
    [404, false],
  ]);

  // people with the password of a list comment without an account
  const given = { provider: 'PASSWORD', roleId: 'listUser', providerData: { name: 'Guests', password: 'open-1843' } };
  const { access } = await ask(ada, 'POST', `${list.path}/accesses`, given);
  const { token } = (await visitor.request('PUT', `/api/v1/auth/accesses/${access.id}/password`, { password: 'open-1843' })).body;
  const { body: ofGuest } = await upload({ token }, `${list.path}/files?isForComment=true`);
  const send = (fileId: number) =>
    request(
      service.url,
      'POST',
      `/api/v1/users/me/${list.path}/activities`,
      { message: 'Hi', enrichments: [{ type: 'File', fileId }] },
      { authorization: `Bearer ${token}` },
    );
  const sent = await send(ofGuest.id);
  expect([sent.status, sent.body.enrichments[0].file.fileName]).toEqual([200, 'plan.txt']);
});

it('keeps the files of a duplicated field when the original is deleted', async () => {
  const list = await makeFilesList();
  const { body } = await upload(ada, `${filesField(list)}/files`);
  const entry = await list.add('One', { [`${list.byName.Files.uuid}_files`]: [body[0].id] });
  const copy = uuid();
  await ask(ada, 'POST', `${filesField(list)}/copy`, { newElementParams: { uuid: copy }, copyEntryValues: true });
  await ask(ada, 'DELETE', filesField(list));
  await ask(ada, 'DELETE', `${list.path}/deprecated-elements/${list.byName.Files.uuid}`);
  const [file] = (await ask(ada, 'GET', `${list.path}/entries/${entry.id}`))[`${copy}_filesData`];
  expect(await ask(ada, 'GET', `files/${file.id}`)).toBe('The plan');
});

it('creates a background from a picture, which its owner keeps', async () => {
  const { body: owner } = await upload(ada, 'users/me/image', drawing);
  const picture = owner.imageLink.split('/').at(-1);
  const list = await makeList(eve);
  const background = await ask(eve, 'POST', `backgrounds/${list.path}`, { fileId: picture });
  expect(await codeOf(ada, 'GET', `files/${picture}`)).toBeUndefined();

  await ask(eve, 'PUT', `${list.path}/background`, { backgroundId: background.id });
  const visitor = makeVisitor(service);
  const read = () => visitor.request('GET', `/api/v1/files/${background.fileId}`);
  expect((await read()).status).toBe(404);
  await publish(eve, list, 'writeOnlyListUser', visitor);
  expect((await read()).body).toBe(drawing.text);
});

it('deletes the former picture of a list when it gets another one', async () => {
  const list = await makeList(ada);
  const pictures = [];
  for (let count = 0; count < 2; count++) pictures.push((await upload(ada, `${list.path}/cover`, drawing)).body.coverImageId);
  expect(
    await statusesOf(
      ada,
      pictures.map((id) => `/api/v1/files/${id}`),
    ),
  ).toEqual([404, 200]);
  expect((await ask(ada, 'POST', 'users/me/files', { listIds: [list.id] })).files).toEqual([]);
});

it('an organization keeps its picture when the account that uploaded it is deleted', async () => {
  const admin = await signUp(service, 'Gone');
  const { organizationId } = await ask(admin, 'GET', 'users/me');
  const { imageId } = (await upload(admin, `organizations/${organizationId}/image`, drawing)).body;
  const [own] = (await upload(admin, 'files', drawing)).body;
  await ask(admin, 'DELETE', 'users/me', { password });
  expect((await ada.request('GET', `/api/v1/files/${imageId}`)).body).toBe(drawing.text);
  expect(await codeOf(ada, 'GET', `files/${own.id}/model`)).toBe('C2');
});
