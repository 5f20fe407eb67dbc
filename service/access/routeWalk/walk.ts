import { escapeRegExp, sortBy } from 'lodash-es';
import type { TestService, TestUser } from '../../../tests/fixtures/service';
import { fields } from '../../http/parameters';
import type { Route } from '../../http/route';
import { routes } from '../../service';
import { makeList } from '../../testing';
import { allowed, bodies } from './allowed';
import { makeInput } from './input';
import { type makeWorld, upload, type watchRecords } from './world';

export const HELP = `A route lets somebody through who has no right to the owner's data.
  If that is a mistake: name the right in route(), or call demand() or findReachable() in the handler.
  If it is meant: add the route, as it is written below, to service/access/routeWalk/allowed.ts ("succeeds" or "changes").
  If it "has no valid input": add a body under "bodies" in that file.`;

type Headers = Record<string, string>;
export const bearer = (token: string): Headers => ({ authorization: `Bearer ${token}` });

const nameOf = ({ method, path }: Route) => `${method} ${path.replace('/api/v1/', '').replace(/:\w+/g, ':')}`;
export const isAmong = (route: Route, patterns: readonly string[]) =>
  patterns.some((pattern) => new RegExp(`^${escapeRegExp(pattern).replaceAll('\\*', '.*')}$`).test(nameOf(route)));

/** Unknown parameters get the id 1, because the first record of most tables belongs to the owner. */
export const fill = ({ path }: Route, ids: Record<string, unknown>) =>
  path.replace(/:(\w+)/g, (_, name: string) => String(ids[name.replace(/(All)?Id$/, '').toLowerCase()] ?? 1));

/** Call routes that delete records, transfer the caller's own list or sign out last, because they would affect the requests after them. */
const inOrder = sortBy(routes, [
  ({ path }) => path.includes('logout'),
  ({ path }) => path.includes('/owner/'),
  ({ method, path }) => method === 'DELETE' || path.includes('/delete/'),
]);

export function makeWalk(service: TestService, world: Awaited<ReturnType<typeof makeWorld>>, records: ReturnType<typeof watchRecords>) {
  async function send(route: Route, headers: Headers, path: string) {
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
      headers,
      body: JSON.stringify(content),
    });
    const text = await response.text();
    if (!text.includes('\\"file\\" is missing')) return { status: response.status, text };
    const uploaded = await upload(service, headers, method, path);
    return { status: uploaded.status, text: JSON.stringify(uploaded.body) };
  }

  /**
   * Calls every route with the owner's ids, and again with a combination of the caller's own list and workspace and the owner's other
   * ids.
   */
  async function walk(user: TestUser | null, headers: Headers, who: keyof typeof allowed, hiddenMarks: string[]): Promise<string[]> {
    const own = user && (await makeList(user));
    const ownIds = own && { list: own.id, workspace: own.workspaceId, targetlist: own.id, targetworkspace: own.workspaceId };
    const theirs = { ...world.ids, targetlist: world.ids.list, targetworkspace: world.ids.workspace };
    const problems = new Set<string>();
    for (const route of inOrder) {
      const report = (problem: string) => problems.add(`${nameOf(route)}: ${problem}`);
      for (const [index, path] of [...new Set([fill(route, theirs), fill(route, { ...theirs, ...ownIds })])].entries()) {
        const response = await send(route, headers, path).catch((error) => void report(`has no valid input (${error.message})`));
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

  return { send, walk };
}
