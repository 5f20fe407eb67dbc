import { escapeRegExp, sortBy } from 'lodash-es';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { request, startService, type TestService, type TestUser } from '../../../tests/fixtures/service';
import { fields } from '../../http/parameters';
import type { Route } from '../../http/route';
import { routes } from '../../service';
import { ask, makeList } from '../../testing';
import { allowed, bodies } from './allowed';
import { makeInput } from './input';
import { authorizeClient, makeWorld, PRIVATE, SHARED, upload, WITHHELD, WITHHELD_DAY, watchRecords } from './world';

const HELP = `A route lets somebody through who has no right to the owner's data.
  If that is a mistake: name the right in route(), or call demand() or findReachable() in the handler.
  If it is meant: add the route, as it is written below, to service/access/routeWalk/allowed.ts ("succeeds" or "changes").
  If it "has no valid input": add a body under "bodies" in that file.`;

let service: TestService;
let world: Awaited<ReturnType<typeof makeWorld>>;
let records: ReturnType<typeof watchRecords>;
beforeAll(async () => {
  service = await startService();
  world = await makeWorld(service);
  records = watchRecords(service, world.belongs);
});
afterAll(() => {
  records.close();
  return service.close();
});

const nameOf = ({ method, path }: Route) => `${method} ${path.replace('/api/v1/', '').replace(/:\w+/g, ':')}`;
const isAmong = (route: Route, patterns: readonly string[]) =>
  patterns.some((pattern) => new RegExp(`^${escapeRegExp(pattern).replaceAll('\\*', '.*')}$`).test(nameOf(route)));

/** Unknown parameters get the id 1, because the first record of most tables belongs to the owner. */
const fill = ({ path }: Route, ids: Record<string, unknown>) =>
  path.replace(/:(\w+)/g, (_, name: string) => String(ids[name.replace(/(All)?Id$/, '').toLowerCase()] ?? 1));

async function send(route: Route, token: string | null, path: string) {
  const { query, body, method } = route;
  const given = makeInput(fields(query), Object.keys(query), world.values) as object;
  const search = new URLSearchParams(Object.entries(given).map(([key, value]) => [key, String(value)]));
  const isCheck = typeof body === 'function';
  const content =
    method === 'GET'
      ? undefined
      : (bodies[nameOf(route)] ?? makeInput(isCheck ? body : fields(body), isCheck ? [] : Object.keys(body), world.values));
  const response = await fetch(`${service.url}${path}?${search}`, {
    method,
    redirect: 'manual',
    headers: token ? { authorization: `Bearer ${token}` } : {},
    body: JSON.stringify(content),
  });
  const text = await response.text();
  if (!text.includes('\\"file\\" is missing')) return { status: response.status, text };
  const uploaded = await upload(service, token, method, path);
  return { status: uploaded.status, text: JSON.stringify(uploaded.body) };
}

/** Call routes that delete records, transfer the caller's own list or sign out last, because they would affect the requests after them. */
const inOrder = sortBy(routes, [
  ({ path }) => path.includes('logout'),
  ({ path }) => path.includes('/owner/'),
  ({ method, path }) => method === 'DELETE' || path.includes('/delete/'),
]);

/**
 * Calls every route with the owner's ids, and again with a combination of the caller's own list and workspace and the owner's other
 * ids.
 */
async function walk(user: TestUser | null, token: string | null, who: keyof typeof allowed, hiddenMarks: string[]): Promise<string[]> {
  const own = user && (await makeList(user));
  const ownIds = own && { list: own.id, workspace: own.workspaceId, targetlist: own.id, targetworkspace: own.workspaceId };
  const theirs = { ...world.ids, targetlist: world.ids.list, targetworkspace: world.ids.workspace };
  const problems = new Set<string>();
  for (const route of inOrder) {
    const report = (problem: string) => problems.add(`${nameOf(route)}: ${problem}`);
    for (const [index, path] of [...new Set([fill(route, theirs), fill(route, { ...theirs, ...ownIds })])].entries()) {
      const response = await send(route, token, path).catch((error) => void report(`has no valid input (${error.message})`));
      if (!response) continue;
      const { status, text } = response;
      if (status >= 500) report(`fails with ${status}`);
      if (status < 400 && index === 0 && !isAmong(route, allowed[who].succeeds)) report(`returns ${status}`);
      // the page with e-mails intentionally shows those of all users on this machine
      if (route.path !== '/mails' && hiddenMarks.some((mark) => text.includes(mark))) report("shows the owner's data");
      const changed = records.changedTables();
      if (changed.length && !isAmong(route, allowed[who].changes)) report(`changes the owner's ${changed.join(', ')}`);
    }
  }
  return [...problems];
}

it("the route walk reaches the owner's records, and finds the marked texts in them", async () => {
  const reads = routes.filter((route) => isAmong(route, ['GET lists/:*', 'POST lists/:/entries/filter*']));
  const responses = await Promise.all(reads.map((route) => send(route, world.owner.token, fill(route, world.ids))));
  expect(responses.filter(({ status }) => status === 200).length).toBeGreaterThan(reads.length * 0.7);
  for (const mark of [SHARED, PRIVATE]) expect(responses.some(({ text }) => text.includes(mark))).toBe(true);
  await request(service.url, 'POST', `/api/v1/lists/${world.ids.list}/entries`, {}, { authorization: `Bearer ${world.owner.token}` });
  expect(records.changedTables()).toContain('entries');
});

const walks: [string, () => Promise<string[]>][] = [
  ['a visitor', () => walk(null, null, 'visitor', [SHARED, PRIVATE])],
  ['a stranger', () => walk(world.stranger, world.stranger.token, 'stranger', [SHARED, PRIVATE])],
  ['a read-only member of a list', () => walk(world.listReader, world.listReader.token, 'readOnlyInList', [PRIVATE])],
  [
    'an OAuth client of a user who reads a workspace through a group',
    async () => walk(world.groupReader, await authorizeClient(service, world.groupReader), 'readOnlyInWorkspace', [PRIVATE]),
  ],
  [
    'a visitor of a form',
    async () => {
      const path = `lists/${world.ids.list}`;
      await ask(world.owner, 'PUT', `${path}/publish`, { roleId: 'writeOnlyListUser' });
      records.changedTables();
      const problems = await walk(null, null, 'visitorOfForm', [PRIVATE, WITHHELD, WITHHELD_DAY]);
      await ask(world.owner, 'PUT', `${path}/unpublish`);
      records.changedTables();
      return problems;
    },
  ],
  // changes data that the other users read
  [
    'a restricted member of a list',
    async () => {
      const problems = await walk(world.restricted, world.restricted.token, 'restrictedInList', [PRIVATE, WITHHELD, WITHHELD_DAY]);
      const { id, displayString, comment_count } = world.withheld;
      const entry = await ask(world.owner, 'GET', `lists/${world.ids.list}/entries/${id}`);
      expect(entry).toMatchObject({ displayString, comment_count: comment_count + 1, deprecated_at: null });
      return problems;
    },
  ],
];

it.each(walks)('no route gives %s more access than allowed.ts lists', { timeout: 180_000 }, async (_who, run) => {
  const problems = await run();
  expect(problems.length, [HELP, '', ...problems, ''].join('\n')).toBe(0);
});
