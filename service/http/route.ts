import type { List, Stamp, Workspace } from '../../src/shared/records';
import type { Permission } from '../../src/shared/roles';
import { demand, type Grant, grantOf } from '../access/rights';
import { now } from '../db/database';
import { lists, organizations, type StoredOrganization, type StoredUser, workspaces } from '../db/tables';
import { caller, isOAuthClient } from './caller';
import { failure, found } from './errors';
import { type Check, type Fields, fields, record, type Values } from './parameters';

type Method = 'GET' | 'POST' | 'PUT' | 'DELETE';
/** Who may call a route: everybody, signed-in users, operators, or users with a right to the resource in the URL. */
export type Access = 'public' | 'user' | 'admin' | `${'list' | 'workspace' | 'organization'}: ${Permission}`;

type ParameterOf<Endpoint extends string> = Endpoint extends `${string}/:${infer Name}/${infer Rest}`
  ? Name | ParameterOf<`/${Rest}`>
  : Endpoint extends `${string}/:${infer Name}`
    ? Name
    : never;

export interface Upload {
  uuid?: string;
  name: string;
  type: string;
  bytes: Uint8Array;
}

type Body = Fields | Check<unknown>;
type BodyOf<B extends Body> = B extends Check<infer Value> ? Value : B extends Fields ? Values<B> : never;

/** The arguments of a route handler. */
export interface Call<Endpoint extends string, A extends Access, Q extends Fields, B extends Body> {
  params: Record<ParameterOf<Endpoint>, string>;
  query: Values<Q>;
  body: BodyOf<B>;
  /** The user who sent the request; null for a visitor. */
  user: A extends 'user' | 'admin' ? StoredUser : StoredUser | null;
  /** The caller's rights to the list, workspace or organization in the URL, including restrictions. */
  grant: Grant;
  list: A extends `list: ${string}` ? List : never;
  workspace: A extends `workspace: ${string}` ? Omit<Workspace, 'lists'> : never;
  organization: A extends `organization: ${string}` ? StoredOrganization : never;
  /** The values that the caller saw before the change, for bodies that replace whole arrays: see `mergeChanges`. */
  formerValues: Readonly<Record<string, unknown>>;
  /** Refuses a change that the caller has sent for an older version of the record. */
  demandUnchanged(record: { updated_at: Stamp }): void;
  /** The file that came as form data. */
  file: Upload;
  /** Needed only by the route that runs other routes. */
  findRoute: Router;
}

export interface Route {
  method: Method;
  path: string;
  access: Access;
  query: Fields;
  body: Body;
  /** Accepts the browser's cookie as authentication, for files and pages that the browser loads by itself. */
  cookie: boolean;
  /** Accepts form-encoded bodies too. Any site can send these without a preflight request. */
  takesForms: boolean;
  /** Users whom the route also serves without the right. */
  alsoFor: Exception;
  handle: (call: never) => unknown;
}

type Exception = (user: StoredUser, params: Record<string, string>) => boolean;

/**
 * Declares a route. The handler runs in one transaction and returns the response: a value as JSON, nothing (204), or a `Reply`.
 * It is called only if the caller has the right and the parameters are valid.
 */
export function route<const Endpoint extends `${Method} /${string}`, const A extends Access, Q extends Fields = {}, B extends Body = {}>(
  endpoint: Endpoint,
  access: A,
  {
    query,
    body,
    cookie = false,
    takesForms = false,
    alsoFor = () => false,
    handle,
  }: {
    query?: Q;
    body?: B;
    cookie?: boolean;
    takesForms?: boolean;
    alsoFor?: Exception;
    handle: (call: Call<Endpoint, A, Q, B>) => unknown;
  },
): Route {
  const [method, path] = endpoint.split(' ') as [Method, string];
  return { method, path, access, query: query ?? {}, body: body ?? {}, cookie, takesForms, alsoFor, handle };
}

const isParameter = (segment: string) => segment.startsWith(':');
const segmentsOf = (path: string) => path.split('/').filter(Boolean);

export interface Match {
  route: Route;
  params: Record<string, string>;
}

/** Finds the route for a URL. Fixed segments come before parameters, in whatever order the routes are declared. */
export function makeRouter(routes: readonly Route[]) {
  const byShape = new Map<string, { route: Route; segments: string[] }[]>();
  const shapeOf = (method: string, segments: string[]) => `${method} ${segments.length}`;
  const rank = (segments: string[]) => segments.map((segment) => (isParameter(segment) ? '1' : '0')).join('');

  const endpoints = new Set<string>();
  for (const route of routes) {
    const segments = segmentsOf(route.path);
    const endpoint = `${route.method} /${segments.map((segment) => (isParameter(segment) ? ':' : segment)).join('/')}`;
    if (endpoints.has(endpoint)) throw new Error(`The route "${route.method} ${route.path}" is declared twice.`);
    endpoints.add(endpoint);
    const shape = shapeOf(route.method, segments);
    const group = [...(byShape.get(shape) ?? []), { route, segments }];
    byShape.set(
      shape,
      group.sort((one, other) => rank(one.segments).localeCompare(rank(other.segments))),
    );
  }

  return (method: string, path: string): Match | null => {
    const given = segmentsOf(path);
    for (const { route, segments } of byShape.get(shapeOf(method, given)) ?? []) {
      if (!segments.every((segment, index) => isParameter(segment) || segment === given[index])) continue;
      const params = segments.flatMap((segment, index) => (isParameter(segment) ? [[segment.slice(1), decode(given[index])]] : []));
      return { route, params: Object.fromEntries(params) };
    }
    return null;
  };
}
export type Router = ReturnType<typeof makeRouter>;

function decode(segment: string) {
  try {
    return decodeURIComponent(segment);
  } catch {
    throw failure('BAD_REQUEST', 'The address is not encoded correctly.');
  }
}

const nothing: Grant = { roleId: null, permissions: [] };

const tablesOf = { list: lists, workspace: workspaces, organization: organizations };

/** The URL names a list by the short id of its link. */
function nameLink(listId: number): void {
  const { holder } = caller();
  if (!grantOf(holder, 'list', listId)) holder.linkedListIds = [...(holder.linkedListIds ?? []), listId];
}

/** Checks an access such as `list: updateList`, and loads the resource for the handler. Throws if the caller lacks the right. */
export function admit({ access, alsoFor }: Route, params: Record<string, string>) {
  const { user } = caller();
  if (access === 'public') {
    const linked = params.listAllId ? lists.first({ shortId: params.listAllId }) : undefined;
    if (linked) nameLink(linked.id);
    return {};
  }
  if (access === 'user' || access === 'admin') {
    if (!user) throw failure('UNAUTHENTICATED');
    // an operator who agrees to an OAuth client does not hand it the console
    if (access === 'admin' && (!user.isSuperAdmin || isOAuthClient())) throw failure('MISSING_PERMISSIONS');
    return {};
  }
  const [resource, permission] = access.split(': ') as ['list' | 'workspace' | 'organization', Permission];
  const [, id] = Object.entries(params).find(([name]) => new RegExp(`^(source)?${resource}(All)?Id$`, 'i').test(name))!;
  const thing = found(tablesOf[resource].find(id));
  if (resource === 'list' && (thing as List).shortId === id) nameLink(thing.id);
  const isException = user !== null && alsoFor(user, params);
  return {
    [resource]: thing,
    grant: isException ? (grantOf(caller().holder, resource, thing.id) ?? nothing) : demand(permission, resource, thing.id),
  };
}

/** The data sent with a request, or with a member of a transaction. */
export interface Given {
  query?: unknown;
  body?: unknown;
  formerValues?: unknown;
  /** The `updated_at` of the record that the caller saw. */
  unchangedSince?: unknown;
  /** Whether the sender has more changes of the same entry. */
  isFollowed?: unknown;
  /** The uuid of the list that the URL names by number. After a backup was restored, another list can have this number. */
  listUuid?: unknown;
  file?: Upload;
}

/**
 * Refuses misspelt parameters of API keys and OAuth clients: a script takes the response for success, and without its filter, a request
 * archives all entries. Scripts also send back records that they have read, so keys of the response are accepted, and those of the URL.
 */
function demandKnownKeys(known: Fields, given: unknown, { params, result, name }: { params: object; result: unknown; name: string }) {
  const keys = Object.keys(known);
  const accepted = [known, params, Object(Array.isArray(result) ? result[0] : result)];
  const unknown = keys.length && Object.keys(given ?? {}).find((key) => !accepted.some((one) => Object.hasOwn(one, key)));
  if (unknown) throw failure('API_VALIDATION_FAILED', `"${unknown}" is unknown in the ${name}. It may have: ${keys.join(', ')}.`);
}

/** Runs a route for the caller, in the same way for a request and for a member of a transaction. */
export function runRoute({ route, params }: Match, given: Given, findRoute: Router): unknown {
  const admitted = admit(route, params);
  if (given.listUuid && 'list' in admitted && (admitted.list as List).uuid !== given.listUuid) throw failure('NOT_FOUND');
  // checked above, as the route declares it
  const handle = route.handle as (call: object) => unknown;
  const result = handle({
    params,
    query: fields(route.query)(given.query, 'query'),
    body: (typeof route.body === 'function' ? route.body : fields(route.body))(given.body, 'body'),
    user: caller().user,
    formerValues: record(given.formerValues ?? {}, 'formerValues'),
    demandUnchanged({ updated_at }: { updated_at: Stamp }) {
      // Earlier members of the same transaction may have changed it.
      const isUnchanged = given.unchangedSince === undefined || [given.unchangedSince, now()].includes(updated_at);
      if (!isUnchanged) throw failure('NOT_ELIGIBLE', 'Somebody has changed this meanwhile.');
    },
    get file() {
      if (!given.file) throw failure('MISSING_PARAMETERS', '"file" is missing.');
      return given.file;
    },
    findRoute,
    ...admitted,
  });
  const { isWithheld, withheldUuids } = Object(result);
  if (given.isFollowed && (isWithheld || withheldUuids))
    throw failure('NOT_ELIGIBLE', 'The sender could not make the changes that follow.');
  if (caller().holder.isDelegated) {
    demandKnownKeys(route.query, given.query, { params, result, name: 'query' });
    if (typeof route.body !== 'function') demandKnownKeys(route.body, given.body, { params, result, name: 'body' });
  }
  return result;
}
