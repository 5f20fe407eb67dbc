import { createRequire } from 'node:module';
import { join } from 'node:path';
import { buildAutomationTriggerEntryExpression } from '../../../src/shared/automations/expressions';
import { buildCreatedEntryTrigger, buildDeprecateEntryAction } from '../../../src/shared/automations/steps';
import { entryValueKey } from '../../../src/shared/utils/entries/entryValue';
import { password, request, signUp, type TestService, type TestUser } from '../../../tests/fixtures/service';
import { ask, makeList, meet, uuid } from '../../testing';

/** Part of every text that members of the list may read. */
export const SHARED = 'markshared';
/** Part of every text that only the owner may read. */
export const PRIVATE = 'markprivate';
/** Part of a withheld entry, and of a withheld field of the shared one. */
export const WITHHELD = 'markwithheld';
/** When the withheld entry is due. */
export const WITHHELD_DAY = '2091-02-03';

export async function upload({ url }: TestService, headers: Record<string, string>, method: string, path: string, name = 'picture.png') {
  const body = new FormData();
  const bytes = Buffer.from('iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==', 'base64');
  body.set('file', new File([bytes], name, { type: 'image/png' }));
  const response = await fetch(url + path, { method, body, headers });
  return { status: response.status, body: await response.json().catch(() => null) };
}

/** A token with which an OAuth client acts for the user. */
export async function authorizeClient(service: TestService, user: TestUser): Promise<string> {
  const redirect_uri = 'https://client.example/back';
  const { clientId, clientSecret } = await ask(user, 'POST', 'oauth/clients', {
    clientName: 'Client',
    redirectUri: redirect_uri,
    isPublic: false,
  });
  const query = new URLSearchParams({ client_id: clientId, redirect_uri, response_type: 'code' });
  const { headers } = await fetch(`${service.url}/api/v1/oauth/authorize?${query}`, { redirect: 'manual' });
  const { redirectUri } = await ask(user, 'POST', 'oauth/authorize', { requestKey: headers.get('location')!.split('=')[1] });
  const code = new URL(redirectUri).searchParams.get('code');
  const exchange = { grant_type: 'authorization_code', client_id: clientId, client_secret: clientSecret, code, redirect_uri };
  return (await request(service.url, 'POST', '/api/v1/oauth/token', exchange)).body.access_token;
}

/** Creates an owner with one resource of each kind, and the users who try to access them. */
export async function makeWorld(service: TestService) {
  const owner = await signUp(service, SHARED);
  const [stranger, listReader, groupReader, restricted] = await Promise.all(
    ['Sam', 'Lea', 'Gus', 'Rob'].map((name) => signUp(service, name)),
  );
  const post = (path: string, body: unknown = {}) => ask(owner, 'POST', path, body);
  const me = await ask(owner, 'GET', 'users/me');
  const organization = `organizations/${me.organizationId}`;

  const workspace = await post('workspaces', { name: SHARED });
  const place = { workspaceId: workspace.id };
  const secret = await post(`workspaces/${workspace.id}/lists`, { name: PRIVATE });
  await ask(owner, 'PUT', `lists/${secret.id}/visibility`, { visibility: 0 });
  await post(`users/me/lists/${secret.id}/activities`, { message: PRIVATE });
  const categories = { Due: 4, Labels: 6, Papers: 15, Tree: 18, Waits: 19 };
  const elements = Object.entries(categories).map(([name, elementcategory]) => ({ name, elementcategory, description: SHARED }));
  elements.push({ name: 'Note', elementcategory: 1, description: '' });
  const list = await makeList(
    owner,
    [...elements, { name: 'Link', elementcategory: 16, elementData: { childListUUID: secret.uuid } }],
    place,
  );
  await ask(owner, 'PUT', list.path, { name: SHARED });
  await ask(owner, 'PUT', `${list.path}/visibility`, { visibility: 1 });
  const { Due, Note, Papers, Waits } = list.byName;
  const [file] = (
    await upload(
      service,
      { authorization: `Bearer ${owner.token}` },
      'POST',
      `/api/v1/${list.path}/elements/${Papers.id}/files`,
      `${SHARED}.png`,
    )
  ).body;
  const hidden = await post(`lists/${secret.id}/entries`, { checklists: [{ uuid: uuid(), name: PRIVATE, items: [] }] });
  const entry = await list.add(SHARED, {
    [entryValueKey(Due, 'date')]: '2090-01-01',
    [entryValueKey(Papers, 'files')]: [file.id],
    [entryValueKey(Note, 'text')]: WITHHELD,
    [entryValueKey(list.byName.Link, 'references')]: [hidden.uuid],
  });
  const repeat = ({ id }: { id: number }) =>
    post(`${list.path}/elements/${Due.id}/entries/${id}/recurrence/rules`, { frequency: 'daily', interval: 1 });
  const rule = await repeat(entry);
  const withheld = await list.add(`Hush ${WITHHELD}`, { [entryValueKey(Due, 'date')]: WITHHELD_DAY });
  await repeat(withheld);
  await post(`users/me/${list.path}/entries/${withheld.id}/activities`, { message: WITHHELD });
  const comment = await post(`users/me/${list.path}/entries/${entry.id}/activities`, { message: SHARED });
  const view = await post(`users/me/${list.path}/views`, { name: SHARED, type: 0 });
  const ownView = await post(`users/me/${list.path}/views`, { name: PRIVATE, type: 0 });
  await ask(owner, 'PUT', `${list.path}/views/${ownView.id}`, { isPublic: false });
  const filter = await post(`users/me/${list.path}/filters`, { name: SHARED, isPublic: true, filterTree: {} });
  await post(`users/me/${list.path}/filters`, { name: PRIVATE, filterTree: {} });
  const tag = await post('users/me/tags', { name: PRIVATE, colorHex: '#000000' });
  const reminder = { uuid: uuid(), listId: list.id, entryId: entry.id, alarmDate: '2090-01-01T00:00:00Z' };
  await post('users/me/reminders', { reminders: [reminder] });
  const webhook = await post('webhooks', { provider: 'own', listId: list.id, triggerType: 1, url: `https://example.com/${PRIVATE}` });
  const { automation } = await post(`${organization}/automations`, {
    name: PRIVATE,
    active: false,
    trigger: buildCreatedEntryTrigger({ listId: list.id }),
    actions: [buildDeprecateEntryAction({ entryIdentifiers: buildAutomationTriggerEntryExpression() })],
  });
  await post('oauth/clients', { clientName: PRIVATE, redirectUri: 'https://example.com/', isPublic: false });
  const [client] = await ask(owner, 'GET', 'users/me/oauth/clients');
  await post('users/me/emails', { email: `${PRIVATE}@example.com`, password });

  const { access } = await post(`${list.path}/accesses`, { provider: 'PASSWORD', providerData: { name: SHARED, password } });
  const { access: ofReader } = await post(`${list.path}/accesses`, { userUUID: await meet(owner, listReader), roleId: 'readOnlyListUser' });
  const term = { elementId: list.byName.Title.id, modus: 'contains', negated: true, text: 'Hush' };
  const { access: ofRestricted } = await post(`${list.path}/accesses`, {
    userUUID: await meet(owner, restricted),
    roleId: 'listUser',
    elementRestrictions: { mode: 'DENY_LIST', elementIds: [Note.id] },
    entryRestrictions: { filter: { AND: { TERMS: [term] } } },
  });
  await meet(owner, groupReader);
  await post(`${organization}/accesses`, { userId: groupReader.id, roleId: 'organizationEditor' });
  const { group } = await post(`${organization}/groups`, { name: SHARED });
  await post(`${organization}/groups/${group.id}/users`, { userId: groupReader.id });
  await ask(owner, 'PUT', `${organization}/accesses/${(await ask(owner, 'GET', `${organization}/accesses`)).accesses.at(-1).id}`, {
    roleId: 'organizationEditor',
  });
  await post(`workspaces/${workspace.id}/accesses`, { groupUUID: group.uuid, roleId: 'readOnlyWorkspaceUser' });

  /** Keyed by the name of the parameter, in lower case and without "Id" or "AllId". */
  const ids: Record<string, unknown> = {
    ...{ list: list.id, sourcelist: list.id, workspace: workspace.id, sourceworkspace: workspace.id, organization: me.organizationId },
    ...{ user: owner.id, assignedtouser: owner.id, email: me.emails[0].id, group: group.id, subgroup: group.id, access: access.id },
    ...{ entry: entry.id, occurrence: entry.id, element: Due.id, dateelement: Due.id, dependencyelement: Waits.id, file: file.id },
    ...{ view: view.id, filter: filter.id, activity: comment.id, rule: rule.id, tag: tag.id, webhook: webhook.id, client: client.id },
    ...{ uuid: reminder.uuid, provider: 'google', apptype: 'fendra', targetapptype: 'fendra', bulkaction: 'set' },
    automationuuid: automation.uuid,
  };
  /** Keyed by the name of the key in a body or a query. */
  const values: Record<string, unknown> = {
    ...{ listId: list.id, listIds: [list.id], workspaceId: workspace.id, workspaceIds: [workspace.id], organizationId: me.organizationId },
    ...{ userId: owner.id, entryId: entry.id, elementId: Due.id, dateElementId: Due.id, viewId: view.id, fileIds: [file.id] },
    ...{ fileId: file.shortId, listEntryUuids: [entry.uuid], uuids: [entry.uuid], query: 'mark' },
  };
  const belongs = (table: string, id: number, row: Record<string, unknown>) =>
    (table === 'users' && id === owner.id) ||
    (table === 'organizations' && id === me.organizationId) ||
    [row.userId, row.created_by].includes(owner.id) ||
    [list.id, secret.id].includes(row.listId) ||
    row.workspaceId === workspace.id ||
    row.organizationId === me.organizationId;
  const people = { owner, stranger, listReader, groupReader, restricted };
  return {
    ...people,
    list,
    workspace,
    organization,
    accesses: { password: access, ofReader, ofRestricted },
    withheld,
    ids,
    values,
    belongs,
  };
}

/** Returns a function that names the tables in which records that `belongs` picks have changed since its last call. */
export function watchRecords({ folder }: TestService, belongs: (table: string, id: number, row: Record<string, unknown>) => boolean) {
  const { DatabaseSync } = createRequire(import.meta.url)('@photostructure/sqlite') as typeof import('@photostructure/sqlite');
  const database = new DatabaseSync(join(folder, 'tavrin.db'), { readOnly: true });
  const tables = database.prepare("SELECT name FROM sqlite_master WHERE type = 'table' AND sql LIKE '%data TEXT%'").all();
  const read = ({ name }: { name: string }) =>
    JSON.stringify(
      database
        .prepare(`SELECT id, data FROM "${name}"`)
        .all()
        .filter(({ id, data }) => belongs(name, id, JSON.parse(data))),
    );
  const version = () => database.prepare('SELECT max(stamp) AS stamp FROM clock').get().stamp;
  let seen = { version: version(), rows: tables.map(read) };
  return {
    changedTables(): string[] {
      if (version() === seen.version) return [];
      const before = seen.rows;
      seen = { version: version(), rows: tables.map(read) };
      return tables.filter((_, index) => seen.rows[index] !== before[index]).map(({ name }) => name);
    },
    close: () => database.close(),
  };
}
