import type { IncomingHttpHeaders, IncomingMessage, ServerResponse } from 'node:http';
import { unescape as decodeLeniently } from 'node:querystring';
import type { Duplex } from 'node:stream';
import { pick } from 'lodash-es';
import type { Holder } from './access/rights';
import { identify } from './auth/identify';
import { rememberVisit } from './auth/lastSeen';
import { openDatabase } from './db/database';
import { explainStartError } from './db/dataFolder';
import { steps } from './db/migrations/steps';
import { readList } from './entries/store';
import { runStep } from './events';
import { readBody } from './http/body';
import { type Caller, ListNotRead, runForCaller } from './http/caller';
import { indexPage } from './http/clientFiles';
import { compress } from './http/compression';
import { errorBody, failure, toFailure } from './http/errors';
import { handleOnce } from './http/idempotency';
import { parseJson, toJsonBytes } from './http/json';
import { limitRequests } from './http/limits';
import { isOwnHost } from './http/ownHost';
import { record } from './http/parameters';
import { Reply } from './http/replies';
import { admit, type Given, type Match, makeRouter, type Route, runRoute } from './http/route';
import { makeSockets } from './http/sockets';
import { makeTestSwitches } from './http/testSwitches';
import { seedDocumentation } from './lists/documentation';
import { stringifyFor } from './lists/linkSecrets';
import './timezones';

interface Family {
  default: readonly Route[];
  /** Creates the records that the server offers from its first start on. Runs at every start. */
  seed?: () => void;
  /** Runs scheduled work, every second, also without a request. */
  due?: () => void;
}

// every file in the folder is a family of routes
const families = Object.values(import.meta.glob('./routes/*.ts', { eager: true }) as Record<string, Family>);
export const routes = families.flatMap((family) => family.default);

export interface ServiceOptions {
  /** The folder of the database. */
  folder: string;
  /** Returns the server's own URL, for links in mails that no request causes, such as those of reminders. */
  origin: () => string;
  /** A file of the client, or null. */
  clientFile?: (path: string, requestHeaders: IncomingHttpHeaders) => Reply | null;
  /** The client's index page, with `TAVRIN_NONCE` where its nonce belongs. */
  indexHtml?: (path: string) => string | Promise<string>;
  /** Lets tests disturb the server: see `testSwitches.ts`. */
  withTestSwitches?: boolean;
}

const visitor: Caller = {
  user: null,
  session: null,
  token: null,
  holder: { userId: null },
  sparkId: null,
  captcha: { key: '', solution: '' },
  appType: 'fendra',
  language: 'en',
  ip: '',
  origin: '',
};

/** Limits how many long lists a request may wait for, since it restarts for each one. Further lists are read at once. */
const MAXIMAL_WAITS = 30;

/** The request handlers without an HTTP server. The caller passes on the requests and upgrades of its own. */
export function makeService({ folder, origin, clientFile, indexHtml, withTestSwitches = false }: ServiceOptions) {
  const { result: database } = runForCaller(visitor, () => openDatabase(folder, steps));
  const sockets = makeSockets((work) => database.transaction(work));
  const switches = makeTestSwitches(sockets);
  const findRoute = makeRouter(withTestSwitches ? [...routes, ...switches.routes] : routes);
  runForCaller(visitor, () =>
    database.transaction(() => {
      for (const family of families) family.seed?.();
      // only the client links to it
      if (indexHtml) seedDocumentation();
    }),
  );

  /** Who has sent a request, for the messages about errors. */
  const userIds = new WeakMap<IncomingMessage, number>();

  const clock = setInterval(() => {
    for (const { due } of families) {
      if (!due) continue;
      try {
        const { pushes } = database.transaction(() => runForCaller({ ...visitor, origin: origin(), isSystem: true }, due));
        sockets.deliver(pushes, visitor);
      } catch (error) {
        console.error('What has fallen due could not be done.', error);
      }
    }
  }, 1000);
  clock.unref();

  /** Runs a request. All its changes are stored before anybody is notified. */
  function run(request: IncomingMessage, response: ServerResponse, match: Match, given: Given, canWaitFor: (listId: number) => boolean) {
    const { caller, result, pushes } = database.transaction(() => {
      const caller = identify(request, match.route);
      if (caller.user) userIds.set(request, caller.user.id);
      limitRequests(caller.user ? `user ${caller.user.id}` : caller.ip, response);
      const key = match.route.method === 'GET' ? undefined : request.headers['idempotency-key']?.toString();
      const methodAndPath = `${request.method} ${request.url?.split('?')[0]}`;
      const undone = request.headers['tavrin-undone']?.toString();
      const handle = () => handleOnce(key, methodAndPath, given.body, () => runStep(key, undone, () => runRoute(match, given, findRoute)));
      const isSystem = request.headers['tavrin-part'] !== undefined;
      return { caller, ...runForCaller({ ...caller, isSystem, step: key, undone }, handle, canWaitFor) };
    });
    sockets.deliver(pushes, caller);
    return database.transaction(() => {
      // not in the first transaction: after a write, a request can no longer wait until a long list is read
      if (caller.user) rememberVisit(caller.user.id);
      return toReply(result, caller.holder);
    });
  }

  async function runWhenRead(request: IncomingMessage, response: ServerResponse, match: Match, given: Given): Promise<Reply> {
    const read = new Set<number>();
    const canWaitFor = (listId: number) => read.size < MAXIMAL_WAITS && !read.has(listId);
    for (;;) {
      try {
        return run(request, response, match, given, canWaitFor);
      } catch (error) {
        if (!(error instanceof ListNotRead)) throw error;
        await readList(error.listId, database.transaction);
        read.add(error.listId);
      }
    }
  }

  /** Called before a long body is read. Visitors who may upload files for a form count as known. */
  const isKnown = (request: IncomingMessage, { route, params }: Match) =>
    database.transaction(() => {
      const caller = identify(request, route);
      runForCaller(caller, () => admit(route, params));
      return caller.user !== null || caller.session !== null || route.access !== 'public';
    });

  async function respond(request: IncomingMessage, response: ServerResponse, url: URL): Promise<Reply> {
    const method = request.method === 'HEAD' ? 'GET' : (request.method ?? 'GET');
    const match = url.pathname === '/' ? null : findRoute(method, url.pathname);
    if (match) {
      const { takesForms } = match.route;
      const { body, file } = await readBody(request, { takesForms, isKnown: () => isKnown(request, match) });
      const given = {
        query: queryOf(url),
        unchangedSince: request.headers['tavrin-unchanged-since'],
        isFollowed: request.headers['tavrin-followed'],
        listUuid: request.headers['tavrin-list-uuid'],
        file,
        ...withFormerValues(request, body),
      };
      return runWhenRead(request, response, match, given);
    }

    const file = method === 'GET' && clientFile?.(url.pathname, request.headers);
    if (file) return file;
    // requests for a template or an image must not get an HTML page
    const isNavigation = request.headers.accept?.includes('text/html') && !url.pathname.startsWith('/api/');
    const wantsPage = method === 'GET' && (isNavigation || url.pathname === '/');
    if (wantsPage && indexHtml) return indexPage(await indexHtml(url.pathname), url.pathname, request.headers.host ?? '');
    throw failure('NOT_FOUND', 'There is no such address.');
  }

  return {
    async handle(request: IncomingMessage, response: ServerResponse) {
      try {
        const href = `http://localhost${request.url}`;
        if (!URL.canParse(href)) throw failure('BAD_REQUEST', 'The address cannot be read.');
        const url = new URL(href);
        if (!isOwnHost(request.headers.host ?? '')) throw failure('FORBIDDEN', 'This service answers under names of this machine alone.');
        const disturbance = await switches.before(request.method ?? 'GET', url.pathname);
        const reply = await respond(request, response, url);
        await disturbance?.after(request);
        send(response, await compress(reply, request.headers));
      } catch (error) {
        // do not log requests that the client has aborted
        if (!toFailure(error) && request.complete) {
          const userId = userIds.get(request);
          const sender = userId ? ` of user ${userId}` : '';
          // a full disk fails every request at the same place
          const reason = explainStartError(error, folder) ? String(error) : error;
          console.error(`${request.method} ${request.url?.split('?')[0]}${sender}:`, reason);
        }
        const body = errorBody(error);
        if (response.headersSent) response.destroy();
        else send(response, new Reply(JSON.stringify(body), { 'content-type': 'application/json' }, body.error.statusCode));
      }
    },
    upgrade(request: IncomingMessage, socket: Duplex, head: Buffer) {
      sockets.upgrade(request, socket, head);
    },
    close() {
      clearInterval(clock);
      sockets.close();
      database.close();
    },
  };
}
export type Service = ReturnType<typeof makeService>;

/**
 * Returns the body, and the values that the client saw when it made the change. They are sent as JSON in a header, or together with the
 * body if they are too long for that.
 */
function withFormerValues({ headers }: IncomingMessage, body: unknown): Pick<Given, 'body' | 'formerValues'> {
  const text = headers['tavrin-former-values'];
  if (!text) return { body };
  if (text === 'body') return pick(record(body, 'body'), ['body', 'formerValues']);
  const malformed = () => failure('BAD_REQUEST', 'The header "tavrin-former-values" cannot be read.');
  return { body, formerValues: parseJson(decodeLeniently(String(text)), malformed) };
}

/** Converts repeated keys to arrays. */
function queryOf({ searchParams }: URL) {
  const keys = [...new Set(searchParams.keys())];
  return Object.fromEntries(
    keys.map((key) => {
      const values = searchParams.getAll(key);
      return [key, values.length > 1 ? values : values[0]];
    }),
  );
}

function serialize(value: unknown, holder: Holder): Uint8Array {
  try {
    return toJsonBytes(value, (part) => stringifyFor(holder, part));
  } catch (error) {
    throw error instanceof RangeError ? failure('BAD_REQUEST', 'The response would be too long. Ask for fewer records.') : error;
  }
}

function toReply(outcome: unknown, holder: Holder): Reply {
  if (outcome instanceof Reply) return outcome;
  if (outcome === undefined) return new Reply(null, {}, 204);
  return new Reply(serialize(outcome, holder), { 'content-type': 'application/json' }, 200, true);
}

function send(response: ServerResponse, reply: Reply) {
  if (response.destroyed) return;
  response.writeHead(reply.status, { 'cache-control': 'no-store', ...reply.headers });
  response.end(reply.body);
}
