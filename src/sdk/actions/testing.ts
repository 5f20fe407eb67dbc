import { isEqual } from 'lodash-es';
import { expect, it } from 'vitest';
import { TavrinErrorCodes } from '../../shared/errorCodes';
import type { ActionName } from '../../shared/sdkConstants';
import { validateParameters } from '../../shared/utils/validateParameters';
import { makeFreshTree } from '../runtime/state/freshTree';
import { makeResources } from '../runtime/state/resourceHandlers';
import { changeTree } from '../runtime/state/workingCopy';
import { makeTavrinFetch } from '../runtime/tavrinFetch';
import { makeUrlUtils } from '../runtime/urlUtils';
import type {
  BuildConstants,
  HeldKind,
  Identifiers,
  InMemoryDb,
  ResourceChange,
  ResourceHandler,
  ResourceUpdate,
  StateTree,
  UndoAction,
} from '../types';
import { toQueuedPayload } from './actionHandler';
import { makeActionHandlers } from './makeActionHandlers';
import { completeIdentifiers } from './optimisticState/mergeIdentifiers';
import { consolidateResourceUpdates, publishResourceUpdates } from './optimisticState/resourceUpdates';

export interface SentRequest {
  method: string;
  /** Includes the query, but not "api/v1/". */
  url: string;
  /** For forms, an object with the fields. */
  body?: any;
  /** Whether the server excludes this client from the push that the request causes. */
  isSilent: boolean;
}

interface Trial {
  identifiers?: Identifiers;
  payload?: any;
  /** The SDK's state before the action. Missing keys have the values of an SDK without data. */
  before?: { [Key in keyof StateTree]?: any };
  /** The server's response, or a function that responds to each request. If it throws, the server refuses the request. */
  response?: any;
  globals?: Partial<BuildConstants>;
}

const origin = 'http://service';
/** The uuid of actions without a uuid. */
const uuidOfAction = 'uuid-of-action';

/**
 * Runs a single action from the dispatch to the merged response, without a queue:
 *
 *     const trial = await tryAction('ASSIGN_USER_TAG', { payload, before: { userTagAssignments }, response: assignment });
 *     expect(trial.shown.userTagAssignments).toEqual(…);
 *     expect(trial.requests).toEqual([{ method: 'post', url: 'users/me/…', isSilent: false }]);
 */
export async function tryAction(name: ActionName, { identifiers = {}, payload, before, response, globals }: Trial = {}) {
  const events: ResourceChange[] = [];
  const takeEvents = () => events.splice(0);
  const requests: SentRequest[] = [];
  let confirmed: StateTree = { ...makeFreshTree(), ...before };

  const resourceHandlers = makeResources({ emitResourceChanged: (event) => events.push(event) });
  const clientFor = (isSilent: boolean) =>
    makeTavrinFetch({
      urlUtils: makeUrlUtils(origin),
      apiPrefix: 'api/v1',
      clientVersion: '1',
      appType: 'fendra',
      async fetch(url, { method = 'get', body } = {}) {
        const request: SentRequest = { method: method.toLowerCase(), url: String(url).replace(`${origin}/api/v1/`, ''), isSilent };
        if (body !== undefined) request.body = body instanceof FormData ? Object.fromEntries(body) : JSON.parse(body as string);
        requests.push(request);
        try {
          const value = typeof response === 'function' ? await response(request) : response;
          return value === undefined ? new Response(null, { status: 204 }) : Response.json(structuredClone(value));
        } catch (error: any) {
          if (!error.code) throw error;
          return Response.json({ error }, { status: error.statusCode ?? 400 });
        }
      },
    });

  const handler = makeActionHandlers({
    globals: { appType: 'fendra', ...globals } as BuildConstants,
    resourceHandlers,
    tavrinFetch: clientFor(false),
    tavrinFetchPreventSockets: clientFor(true),
    connectionChecker: { isOnline: () => true },
  })[name];
  if (!handler) throw new Error(`No family has the action ${name}.`);

  const handlerOf = (kind: HeldKind): ResourceHandler => resourceHandlers[kind];
  const set = (kind: HeldKind, ids: Identifiers, value: any) => {
    confirmed = changeTree(confirmed, (data) => handlerOf(kind).set(data, ids, value));
    return confirmed;
  };
  const inMemoryDb = {
    getData: () => confirmed,
    update: async (kind, ids, value) => set(kind, ids, value),
    async modify(kind, ids, change) {
      const value = change(handlerOf(kind).get(confirmed, ids) as any);
      return value === undefined ? confirmed : set(kind, ids, value);
    },
    updateMultiple: async (updates) => updates.map(({ resource, identifiers: ids, value }) => set(resource, ids, value)),
    triggerChange() {},
    derive(change) {
      confirmed = changeTree(confirmed, change);
    },
    areEntriesLoaded: () => true,
    async updateMultipleOf({ resource, values, getIdentifiers, remove }) {
      const keys = Object.keys(resourceHandlers[resource].identifierValidation);
      const identifiersOf = getIdentifiers ?? ((value: any) => Object.fromEntries(keys.map((key) => [key, value[key]])));
      for (const value of values) set(resource, identifiersOf(value), remove ? null : value);
      return null;
    },
  } as Partial<InMemoryDb> as InMemoryDb;

  const ids = validateParameters(identifiers, handler.identifierValidation as any);
  const content = toQueuedPayload(handler.payloadValidation ? validateParameters(payload, handler.payloadValidation as any) : payload);
  let undo: UndoAction | null = null;
  let undoFailure: unknown;
  try {
    undo = handler.getUndoAction(confirmed, ids, content, {});
  } catch (reason) {
    undoFailure = reason;
  }

  const isPossible = handler.isOptimisticUpdatePossible(confirmed, ids, content);
  const updates: ResourceUpdate[] = [];
  let failure: unknown;
  const show = () =>
    isPossible
      ? changeTree(confirmed, (data) => {
          updates.length = 0;
          if (handler.resource !== 'LIST_ENTRIES') {
            updates.push({ resource: handler.resource, identifiers: ids, publishType: handler.publishType });
          }
          try {
            handler.optimistic?.(data, ids, content, (update) => updates.push(update), {});
          } catch (error) {
            failure = error;
          }
        })
      : confirmed;
  const shown = show();
  publishResourceUpdates(shown, consolidateResourceUpdates(updates), resourceHandlers);
  const atDispatch = {
    /** The actions that undo this one. */
    undo,
    /** The error, if the action cannot be undone. */
    undoFailure,
    /** Whether the change is shown before the server has confirmed it. */
    isPossible,
    /** The tree that the user sees after the dispatch. */
    shown,
    /** The error that the optimistic step threw. */
    failure,
    /** The updates that the optimistic step marked. */
    updates: [...updates],
    /** The events that the pages received for it. */
    events: takeEvents(),
    /** The immediate result of the dispatch. */
    response: (isPossible ? handler.optimisticServerResponse(shown, ids, content) : undefined) as any,
  };

  /** The payloads that a long request has stored for a repeated attempt. */
  const savedPayloads: any[] = [];
  let saved: any;
  let error: any;
  try {
    saved = await handler.save(shown, ids, content, async (newPayload) => savedPayloads.push(newPayload), { uuid: uuidOfAction });
    if (saved !== null && saved !== undefined) {
      const target = completeIdentifiers(ids, saved, resourceHandlers[handler.resource]);
      const displayed = handlerOf(handler.resource).get(shown, target);
      await handler.updateInMemoryDb({ inMemoryDb, identifiers: target, payload: content, resource: saved });
      const { publishType } = handler;
      if (!isEqual(displayed, saved) || publishType === 'REMOVED') {
        handler.publishServerResponseAndReturnResource({ data: confirmed, identifiers: target, publishType, serverResponse: saved });
      }
    }
  } catch (reason) {
    error = reason;
  }
  return {
    ...atDispatch,
    /** For tests of the other functions that the queue calls. */
    handler,
    requests,
    savedPayloads,
    /** The result of the save; `error` if it was rejected. */
    saved,
    error,
    /** The tree of the server's data after the merge. */
    merged: confirmed,
    /** The events that the pages received for the response. */
    mergeEvents: takeEvents(),
    /** The error message if the action failed. */
    message: handler.getErrorMessage(shown, ids, content, error ?? TavrinErrorCodes.UNKNOWN_ERROR, confirmed),
  };
}

const nameOf = (record: any) => record?.uuid ?? record?.id ?? record?.elementId;
/** Returns the names of a single record, or of all records in an array or map. */
const namesOf = (value: any): string =>
  nameOf(value) ??
  Object.values(value ?? {})
    .map(nameOf)
    .join(' ');

/** Formats an event in one line: 'VIEWS {"listId":1} changed: a b'. */
const lineOf = ({ resource, identifiers, changes, ...further }: ResourceChange): string => {
  const { user: _user, ...kinds } = changes ?? {};
  const values = Object.entries({ ...kinds, ...further }).map(([name, value]) => `${name}: ${namesOf(value)}`);
  return [resource, JSON.stringify(identifiers), ...values].join(' ');
};

/** Formats a request in one line: 'put lists/1 {"name":"New"}'. "silently" means that this client receives no push for it. */
const requestLineOf = ({ method, url, body, isSilent }: SentRequest): string =>
  [isSilent ? 'silently' : '', method, url, body === undefined ? '' : JSON.stringify(body)].filter(Boolean).join(' ');

/** A row in a table of actions, in chronological order. Requests and events are formatted in one line. */
export type Case = [
  name: ActionName,
  identifiers: Identifiers,
  before: NonNullable<Trial['before']>,
  payload: unknown,
  response: unknown,
  /** 'put lists/1 {"name":"New"}' */
  request: string,
  /** The optimistic tree, formatted with `describe`. Or `waits` if the change is only shown after the server's response. */
  shown: unknown,
  /** 'VIEWS {"listId":1} changed: a b' */
  events: string,
  merged: unknown,
  mergeEvents: string,
];
export const waits = 'waits for the service';

/** Creates a test for each row. `describe` returns the relevant part of the tree. */
export const tryCases = (cases: Case[], describe: (data: StateTree) => unknown) =>
  it.each(cases)('%s %j', async (name, identifiers, before, payload, response, request, shown, events, merged, mergeEvents) => {
    const trial = await tryAction(name, { identifiers, before, payload, response });
    expect(trial.failure).toBeUndefined();
    expect({
      request: trial.requests.map(requestLineOf).join(', '),
      shown: trial.isPossible ? describe(trial.shown) : waits,
      events: trial.events.map(lineOf).join(', '),
      merged: describe(trial.merged),
      mergeEvents: trial.mergeEvents.map(lineOf).join(', '),
    }).toEqual({ request, shown, events, merged, mergeEvents });
  });
