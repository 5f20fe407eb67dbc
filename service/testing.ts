import { intersection } from 'lodash-es';
import { WebSocket } from 'ws';
import { roles } from '../src/shared/roles';
import { entryValueKey } from '../src/shared/utils/entries/entryValue';
import { ask, request, signUp, startService, type TestService, type TestUser } from '../tests/fixtures/service';
// Loaded with the test file: compiling it inside a hook can exceed the hook's timeout while the test runner warms up.
import './service';

export { ask, meet } from '../tests/fixtures/service';

/** Helpers that tests of lists and entries share. */

export const uuid = () => crypto.randomUUID();

export const codeOf = async (user: TestUser, method: string, path: string, body?: unknown): Promise<string | undefined> =>
  (await user.request(method, `/api/v1/${path}`, body)).body?.error?.code;

/** The headers of an action that can be undone, or that undoes another one. */
export const asStep = (step: string, undone?: string) => ({ 'idempotency-key': step, ...(undone && { 'tavrin-undone': undone }) });

export interface TestList {
  id: number;
  uuid: string;
  shortId: string;
  created_at: string;
  workspaceId: number;
  /** "lists/5" */
  path: string;
  /** Fields by name. The title is called "Title". */
  byName: Record<string, any>;
  /** Key of the title in an entry. */
  title: string;
  add(text: string, values?: object): Promise<any>;
  /** Returns all entries, removed ones included. */
  all(): Promise<any[]>;
  /** Returns all live entries by title. */
  byTitle(): Promise<Record<string, any>>;
}

/** Creates a list in a new workspace, or in the given one. */
export async function makeList(
  user: TestUser,
  elements: object[] = [],
  { headers = {}, workspaceId }: { headers?: Record<string, string>; workspaceId?: number } = {},
): Promise<TestList> {
  const home = workspaceId ?? (await ask(user, 'POST', 'workspaces', { name: 'Work' }, headers)).id;
  const given = [{ name: 'Title', elementcategory: 1, uuid: uuid() }, ...elements];
  const list = await ask(user, 'POST', `workspaces/${home}/lists-with-elements`, { list: { name: 'Things' }, elements: given }, headers);
  const path = `lists/${list.id}`;
  const made: any[] = await ask(user, 'GET', `${path}/elements`);
  const byName = Object.fromEntries(made.map((element) => [element.name, element]));
  const title = entryValueKey(byName.Title, 'text');
  const all = () => ask(user, 'POST', `${path}/entries/filter`, { filter: null, limit: 10_000, allowDeprecated: true });
  return {
    ...list,
    path,
    byName,
    title,
    all,
    add: (text, values = {}) => ask(user, 'POST', `${path}/entries`, { uuid: uuid(), [title]: text, ...values }),
    byTitle: async () =>
      Object.fromEntries(((await all()) as any[]).filter((entry) => !entry.deprecated_at).map((entry) => [entry.displayString, entry])),
  };
}

/** Adds a file to the field "Files" of an entry. */
export async function addFile({ url }: TestService, { token }: TestUser, list: TestList, entry: { id: number }): Promise<any> {
  const { Files: field } = list.byName;
  const body = new FormData();
  body.append('file', new File(['A picture'], 'picture.txt', { type: 'text/plain' }));
  const path = `${url}/api/v1/${list.path}/elements/${field.id}/entries/${entry.id}/files`;
  const response = await fetch(path, { method: 'POST', body, headers: { authorization: `Bearer ${token}` } });
  return (await response.json())[`${field.uuid}_filesData`].at(-1);
}

/** Somebody without an account. */
export const makeVisitor = ({ url }: TestService): TestUser => ({ id: 0, token: '', request: (...given) => request(url, ...given) });

/** What the client sends to show published lists. */
export const linksTo = (...lists: Pick<TestList, 'shortId'>[]) => ({ 'tavrin-links': lists.map(({ shortId }) => shortId).join() });

/** Publishes a list. From now on, these people name its link in each request. */
export async function publish(owner: TestUser, list: TestList, roleId: string | undefined, ...readers: TestUser[]) {
  await ask(owner, 'PUT', `${list.path}/publish`, { roleId });
  for (const reader of readers) {
    const { request } = reader;
    reader.request = (method, path, body, headers) => {
      const links = [list.shortId, headers?.['tavrin-links']].filter(Boolean).join();
      return request(method, path, body, { ...headers, 'tavrin-links': links });
    };
  }
}

/** Returns the permissions that a user has in a list, and the names of the fields and entries that the user sees there. */
export async function rightsIn({ path }: { path: string }, user: TestUser): Promise<string[]> {
  const read = async (method: string, part: string, body?: object) => (await user.request(method, `/api/v1/${path}/${part}`, body)).body;
  const { permissions } = await read('GET', 'collapsedListPermission');
  if (!permissions) return [];
  const [elements, entries] = [await read('GET', 'elements'), await read('POST', 'entries/filter', { filter: null })];
  const names = [...elements, ...(entries.error ? [] : entries)].map(({ name, displayString }: any) => name ?? displayString);
  return [...intersection(roles.listOwner.permissions, permissions), ...names].sort();
}

/** Starts a server with some signed-in people, for a whole test file. */
export async function startWith<const Names extends readonly string[]>(
  ...names: Names
): Promise<[TestService, ...{ [Index in keyof Names]: TestUser }]> {
  const service = await startService();
  const people = await Promise.all(names.map((name) => signUp(service, name)));
  return [service, ...people] as never;
}

/** Returns the token that the button "Allow" on a stand-in's consent page sends. */
export async function consent({ url }: TestService, { token }: TestUser, path: string): Promise<string> {
  const page = await (await fetch(url + path, { headers: { cookie: `access_token=${token}` } })).text();
  return /<button[^>]* value="([^"]+)"/.exec(page)![1];
}

/** Opens a WebSocket connection that has joined rooms. */
export async function connect({ url }: TestService, token: string | null, rooms: string[], links: string[] = []) {
  const socket = new WebSocket(`${url.replace('http', 'ws')}/?appType=fendra`);
  const messages: any[] = [];
  const waiting: (() => void)[] = [];
  socket.on('message', (data) => {
    messages.push(JSON.parse(String(data)));
    for (const go of waiting.splice(0)) go();
  });
  const next = async () => {
    while (!messages.length) await new Promise<void>((resolve) => waiting.push(resolve));
    return messages.shift();
  };
  const { id } = await next();
  socket.send(JSON.stringify({ messagetype: 'rooms', action: 'join', rooms, accessToken: token, links }));
  return { id, messages, next, socket };
}

/**
 * Lets many clients change entries of one list at the same time: each its own entry, and all of them a few shared ones. Returns the
 * errors, of which there should be none, and the number of accepted changes.
 */
export async function editTogether(
  user: TestUser,
  list: TestList,
  { clients = 200, isOver }: { clients?: number; isOver: (changes: number) => boolean },
) {
  const shared = await Promise.all([list.add('Shared 1'), list.add('Shared 2')]);
  const accepted: { uuid: string; text: string; stamp: string }[] = [];
  const change = async (target: string, text: string) => {
    const entry = await ask(user, 'PUT', `${list.path}/entries/${target}`, { [list.title]: text });
    accepted.push({ uuid: target, text, stamp: entry.updated_at });
  };
  const client = async (index: number) => {
    const own = await list.add(`Client ${index}`);
    for (let count = 0; count === 0 || !isOver(accepted.length); count++) {
      await change(own.uuid, `${index}: ${count}`);
      await change(shared[index % shared.length].uuid, `${index} was here ${count}`);
    }
  };
  await Promise.all(Array.from({ length: clients }, (_, index) => client(index)));

  const stamps = new Set(accepted.map(({ stamp }) => stamp));
  const last = new Map<string, { text: string; stamp: string }>();
  for (const one of accepted) if ((last.get(one.uuid)?.stamp ?? '') <= one.stamp) last.set(one.uuid, one);
  const stored = new Map((await list.all()).map((entry) => [entry.uuid, entry]));
  const lost = [...last].filter(([id, { text, stamp }]) => stored.get(id)?.displayString !== text || stored.get(id)?.updated_at !== stamp);
  return { accepted: accepted.length, doubleStamps: accepted.length - stamps.size, lost: lost.length, entries: stored.size };
}
