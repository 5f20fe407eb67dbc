import { pick } from 'lodash-es';
import { afterAll, beforeAll, expect, it } from 'vitest';
import type { ApiDocumentationDefinition, ApiDocumentationField, ApiDocumentationRoute } from '../src/apiDocumentation/contracts';
import { apiDocumentationData, findType } from '../src/apiDocumentation/data/build';
import { codeSamples } from '../src/apiDocumentation/data/codeSamples';
import { ELEMENT_CATEGORIES } from '../src/shared/records';
import { request, type TestService, type TestUser } from '../tests/fixtures/service';
import { ask, consent, makeList, meet, startWith } from './testing';

let service: TestService;
let ada: TestUser;
let bob: TestUser;
let apiKey: string;
beforeAll(async () => {
  [service, ada, bob] = await startWith('Ada', 'Bob');
  apiKey = (await ask(ada, 'PUT', 'users/me/apikey')).api_key;
});
afterAll(() => service.close());

function fieldMismatches(fields: ApiDocumentationField[], value: unknown, path: string): string[] {
  if (typeof value !== 'object' || !value) return [`${path} is no object`];
  return fields.flatMap(({ key, value: definition, required, description }) => {
    const member = (value as Record<string, unknown>)[key];
    if (member === undefined) return required ? [`${path}.${key} is missing`] : [];
    if (member === null) return description?.includes('<code>null</code>') ? [] : [`${path}.${key} is null`];
    return mismatches(definition, member, `${path}.${key}`);
  });
}

/** Returns all differences between a value and its documented definition. */
function mismatches(definition: ApiDocumentationDefinition, value: unknown, path: string): string[] {
  if (definition.type === 'builtin') return typeof value === definition.content ? [] : [`${path} is no ${definition.content}`];
  if (definition.type === 'object') return fieldMismatches(definition.content, value, path);
  if (definition.type === 'array') {
    if (!Array.isArray(value)) return [`${path} is no array`];
    return value.flatMap((item, index) => mismatches(definition.content, item, `${path}[${index}]`));
  }
  const type = findType(apiDocumentationData, definition.content)!;
  if (type.type !== 'enum') return mismatches(type, value, path);
  return type.content.some((member) => member.value === String(value)) ? [] : [`${path}: ${value} is no ${type.title}`];
}

const categoryId = (name: string) => ELEMENT_CATEGORIES.find((category) => category.name === name)!.id;
const picture = Buffer.from('iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==', 'base64');
const redirectUri = 'https://app.example/back';

function send(method: string, path: string, body?: object) {
  const isJson = body && !(body instanceof FormData);
  return fetch(service.url + path, {
    method,
    redirect: 'manual',
    // the token endpoint opens a session, which an API key may not
    headers: { ...(!path.includes('/oauth/token') && { 'tavrin-api-key': apiKey }), ...(isJson && { 'content-type': 'application/json' }) },
    body: isJson ? JSON.stringify(body) : (body as FormData | undefined),
  });
}

function upload() {
  const form = new FormData();
  form.set('file', new File([picture], 'card.png', { type: 'image/png' }));
  return form;
}

/** Creates the resources for one call, and returns the values that the documentation's examples cannot contain. */
async function prepare({ id, href, request: documented }: ApiDocumentationRoute) {
  const list = await makeList(ada, [
    { name: 'Card', elementcategory: categoryId('Files') },
    { name: 'Due', elementcategory: categoryId('Date') },
  ]);
  const entry = await list.add('Mara');
  await ask(ada, 'PUT', `${list.path}/entries/${entry.id}`, { [list.title]: 'Mara Lindqvist' });
  if (/restore|deprecated-entries/.test(href)) await ask(ada, 'DELETE', `${list.path}/entries/${entry.id}`, {});
  const place = href.includes('/workspaces/') ? `workspaces/${list.workspaceId}` : list.path;
  const comment = await ask(ada, 'POST', `users/me/${place}/activities`, { message: 'Hello' });
  const [file] = await (await send('POST', `/api/v1/${list.path}/elements/${list.byName.Card.id}/files`, upload())).json();
  const background = await ask(ada, 'POST', `backgrounds/lists/${list.id}`, { fileId: file.shortId });
  const webhook = await ask(ada, 'POST', 'webhooks', { provider: 'example', listId: list.id, triggerType: 1, url: redirectUri });
  const client = await ask(ada, 'POST', 'oauth/clients', { clientName: 'App', redirectUri });

  const parameters: Record<string, unknown> = {
    ...{ workspaceAllId: list.workspaceId, workspaceId: list.workspaceId, userAllId: ada.id, client_id: client.clientId },
    ...{ listAllId: list.id, listId: list.id, listShortId: (await ask(ada, 'GET', list.path)).shortId, listUUID: list.uuid },
    ...{ entryAllId: entry.id, listEntryAllId: entry.uuid, elementAllId: list.byName.Card.id, fileAllId: file.id },
    ...{ activityAllId: comment.uuid, backgroundId: background.id, webhookId: webhook.id },
  };
  let body: object | undefined = documented.body ? upload() : (documented.data?.example as object | undefined);
  if (id === 'post-api-v1-webhooks') body = { ...body, listId: list.id };
  if (id.endsWith('entries-filter-list')) body = { ...body, sort: { elementId: list.byName.Title.id } };
  if (/entries(-entryallid)?$/.test(id) && body) body = { [list.title]: 'Mara' };
  if (href.endsWith('connections/calendar') && body) {
    const refreshToken = await consent(service, ada, '/api/v1/users/me/oauth/calendars/google');
    const real = { titleElementId: list.byName.Title.id, dateElementId: list.byName.Due.id, refreshToken };
    body = { ...body, ...pick(real, Object.keys(body)) };
  }
  if (id === 'post-api-v1-oauth-token') {
    const consentUrl = (await send('GET', `/api/v1/oauth/authorize?client_id=${client.clientId}`)).headers.get('location')!;
    const requestKey = new URL(consentUrl, service.url).searchParams.get('requestKey');
    const code = new URL((await ask(ada, 'POST', 'oauth/authorize', { requestKey })).redirectUri).searchParams.get('code');
    body = { ...body, code, client_id: client.clientId, client_secret: client.clientSecret };
  }
  if (/without-workspace|minimal-format/.test(id)) {
    const shared = await makeList(bob);
    await ask(bob, 'POST', `${shared.path}/accesses`, { userUUID: await meet(bob, ada), roleId: 'listUser' });
  }
  return { parameters, body };
}

const routes = apiDocumentationData.groups.flatMap((group) => group.routes);

it.each(routes)('the server behaves as documented in "$title"', async (route) => {
  const { parameters, body } = await prepare(route);
  const query = new URLSearchParams();
  let path = route.href;
  for (const { name, value, required } of route.parameters ?? []) {
    const given = String(parameters[name] ?? value);
    if (path.includes(`{${name}}`)) path = path.replace(`{${name}}`, given);
    else if (required || ['limit', 'skip', 'filter'].includes(name)) query.set(name, given);
  }
  const response = await send(route.request.method, `${path}?${query}`, body);
  const text = await response.text();
  const [{ statusCode, data }] = route.responses;
  expect(String(response.status), text).toBe(statusCode);
  if (!data) return;
  expect(text).not.toBe('[]');
  expect(mismatches(data, JSON.parse(text), 'response')).toEqual([]);
});

it('the requests on the overview pages work', async () => {
  const list = await makeList(ada, [
    { name: 'Group', elementcategory: categoryId('Categories'), elementData: { predefinedCategories: [{ name: 'Press' }] } },
  ]);
  const { Title, Group } = list.byName;
  const updatedAt = Object.values(list.byName).find(({ elementcategory }) => elementcategory === categoryId('Updated_at'));
  const [press] = Group.elementData.predefinedCategories;
  /** Replaces the ids and UUIDs of the sample. */
  const bodyOf = (sample: string, real: Record<string, string | number>) => {
    const text = sample.replace(/<[^>]+>/g, '');
    const json = text.slice(text.indexOf('{'));
    return JSON.parse(json.replace(/\b\w{8}(-\w{4}){3}-\w{12}|\b\d+\b(?=[,\s\]}])/g, (id) => String(real[id] ?? id)));
  };
  const [title, group] = Object.keys(bodyOf(codeSamples.createEntry, {})).map((key) => key.slice(0, 36));
  const values = bodyOf(codeSamples.createEntry, { [title]: Title.uuid, [group]: Group.uuid, 101: press.id });
  expect(await (await send('POST', `/api/v1/${list.path}/entries`, values)).json()).toMatchObject(values);
  const query = bodyOf(codeSamples.filterEntries, { 26: updatedAt.id, 32: Group.id });
  expect((await send('POST', `/api/v1/${list.path}/entries/filter/list`, query)).status).toBe(200);
});

it("the token endpoint accepts the client's credentials from HTTP Basic authentication", async () => {
  const { body } = await prepare(routes.find(({ id }) => id === 'post-api-v1-oauth-token')!);
  const { client_id, client_secret, ...rest } = body as Record<string, string>;
  const exchange = async (secret: string) =>
    (await request(service.url, 'POST', '/api/v1/oauth/token', rest, { authorization: `Basic ${btoa(`${client_id}:${secret}`)}` })).status;
  expect([await exchange('wrong'), await exchange(client_secret)]).toEqual([401, 200]);
});

it('errors have the documented body', async () => {
  const { data } = routes[0].responses.at(-1)!;
  expect(mismatches(data!, await (await send('GET', '/api/v1/lists/999999')).json(), 'response')).toEqual([]);
});
