import { TavrinErrorCodes } from '../../shared/errorCodes';
import type { Held, HeldKind, IdentifiersOf, LoaderTools } from '../types';
import { askAndStore } from './askAndStore';

/** The two ways to load data. The rule determines which one is called first, and whether the other one is tried after an error. */
interface Ways<Result> {
  offline(): Result | Promise<Result>;
  server(): Result | Promise<Result>;
}

/** Determines whether the data is available offline: pass the list or the workspace, or a function that checks it. */
interface Place {
  listId?: number;
  workspaceId?: number;
  /** Replaces the two properties above, for example for activities, which can be missing in a list that is available offline. */
  isAvailableOffline?(): boolean;
  /** Reads the current state, even if it is incomplete. */
  loadFromCache?: boolean;
  /** Does not wait for the initial load, before which nothing is available offline. */
  atOnce?: boolean;
  /** The lists whose entries the offline way reads. While a long one is still being loaded from the store, the server is asked too. */
  entriesOf?: number[];
  /** Set if queued changes of values do not affect the server's response, or if `server` applies them itself. */
  allowsQueuedValues?: boolean;
  /** The time in ms that the server has to respond before the entries are read as well. */
  headStart?: number;
}

/** The kinds that have a list id in their identifiers. */
type OfList = { [Name in HeldKind]: IdentifiersOf<Name> extends { listId: number } ? Name : never }[HeldKind];
type OfWorkspace = { [Name in HeldKind]: IdentifiersOf<Name> extends { workspaceId: number } ? Name : never }[HeldKind];
/** The identifiers can be omitted for kinds with a single value. */
type Naming<Name extends HeldKind> =
  object extends IdentifiersOf<Name> ? [identifiers?: IdentifiersOf<Name>] : [identifiers: IdentifiersOf<Name>];

type Tools = Pick<LoaderTools, 'inMemoryDb' | 'optimisticState' | 'resourceHandlers' | 'connectionChecker' | 'AbortRequestService'>;

/**
 * How a loader chooses between the local data and the server. A loader checks its parameters, then follows one rule:
 *
 *     const rules = makeLoaderRules(tools);
 *
 *     load: ({ listId }) =>
 *       rules.offlineFirst({ listId }, {
 *         offline: () => rules.readFromList('LIST_FILTERS', { listId }),
 *         server: () => tavrinFetch.get(tavrinFetch.buildUrl('users/me/lists/:listAllId/filters', { listAllId: listId })),
 *       }),
 *
 * | rule                      | first                                  | when that fails |
 * |---------------------------|----------------------------------------|-----------------|
 * | `offlineFirst`            | offline when available, else server    | the other one   |
 * | `offlineWhenAvailable`    | offline when available, else server    | it fails        |
 * | `offlineOrServerThenCache`| offline when available, else server    | after the server: offline |
 * | `cacheThenServer`         | offline                                | server          |
 * | `serverThenCache`         | server                                 | offline         |
 * | `cacheOnly`               | offline                                | it fails        |
 * | `byConnection`            | server when online, else offline       | it fails        |
 *
 * Data that only the server has is requested with `tavrinFetch` directly.
 */
export function makeLoaderRules({ inMemoryDb, optimisticState, resourceHandlers, connectionChecker, AbortRequestService }: Tools) {
  let hasStarted = false;
  optimisticState.initialLoad.then(
    () => {
      hasStarted = true;
    },
    () => {}, // errors of the initial load are reported to those who wait for it
  );

  const isAvailable = ({ listId, workspaceId, isAvailableOffline, loadFromCache }: Place): boolean => {
    if (loadFromCache) return true;
    if (isAvailableOffline) return isAvailableOffline();
    if (listId !== undefined) return inMemoryDb.isListAvailableOffline({ listId });
    return inMemoryDb.isWorkspaceAvailableOffline({ workspaceId: workspaceId as number });
  };

  /** Waits for the initial load, because only then is it known what is available offline. */
  const decide = async (place: Place): Promise<boolean> => {
    if (!place.atOnce) await optimisticState.initialLoad;
    return isAvailable(place);
  };

  const orElse = async <Result>(first: () => Result | Promise<Result>, second: () => Result | Promise<Result>): Promise<Result> => {
    try {
      return await first();
    } catch (error) {
      // the request was aborted, so nobody waits for the response
      if (AbortRequestService.isAbortError(error)) throw error;
      return second();
    }
  };

  const whenQueue = (isComplete: () => boolean) =>
    new Promise<void>((resolve) => {
      if (isComplete()) return resolve();
      const end = optimisticState.onQueueChange(() => {
        if (!isComplete()) return;
        end();
        resolve();
      });
    });

  async function readOffline<Result>(
    { entriesOf = [], loadFromCache, allowsQueuedValues, headStart = 0 }: Place,
    { offline, server }: Ways<Result>,
  ): Promise<Result> {
    const unread = entriesOf.filter((listId) => !inMemoryDb.areEntriesLoaded({ listId }));
    if (!unread.length || loadFromCache || !connectionChecker.isOnline()) return offline();
    if (!(await inMemoryDb.areEntriesSlowToLoad({ listIds: unread }))) return offline();

    // The server does not know the changes in the queue. They are sent within moments, while loading the entries takes seconds.
    const isComplete = () => optimisticState.isQueueEmpty() || Boolean(allowsQueuedValues && optimisticState.changesOnlyValues());
    let isRead = false;
    let hasResponse = false;
    async function ask(): Promise<Result> {
      let response: Result;
      do {
        await whenQueue(isComplete);
        if (isRead) throw new Error('The entries have been read meanwhile.');
        response = await server();
      } while (!isComplete());
      hasResponse = true;
      return response;
    }
    const asked = ask();
    if (headStart) {
      const isOver = new Promise<undefined>((resolve) => setTimeout(resolve, headStart));
      const response = await Promise.race([asked.catch(() => undefined), isOver]);
      if (response !== undefined) return response;
    }
    async function read(): Promise<Result> {
      // an error is thrown by the offline way below
      await Promise.allSettled(unread.map((listId) => inMemoryDb.ensureListStateIsLoaded({ listId, otherResponse: asked })));
      isRead = true;
      // the server has already responded, and computing the same again would delay the next requests
      return hasResponse ? asked : offline();
    }
    const reading = read();
    return Promise.any([asked, reading]).catch(() => reading);
  }

  const present = <Value>(value: Value | null | undefined): Value => {
    if (value === null || value === undefined) throw TavrinErrorCodes.NOT_FOUND;
    return value;
  };

  /** Returns the data as the user sees it, including changes that are still queued. Undefined if it is not loaded. */
  const peek = <Name extends HeldKind>(resource: Name, ...[identifiers]: Naming<Name>): Held<Name> | undefined =>
    resourceHandlers[resource].get(optimisticState.getData(), identifiers ?? ({} as IdentifiersOf<Name>));

  return {
    async offlineFirst<Result>(place: Place, { offline, server }: Ways<Result>): Promise<Result> {
      return (await decide(place)) ? orElse(() => readOffline(place, { offline, server }), server) : orElse(server, offline);
    },

    async offlineWhenAvailable<Result>(place: Place, { offline, server }: Ways<Result>): Promise<Result> {
      if (await decide(place)) return readOffline(place, { offline, server });
      if (hasStarted) return server();
      // The SDK was still starting. Without a connection, the list may turn out to be available offline.
      try {
        return await server();
      } catch (error) {
        await optimisticState.initialLoad;
        if (isAvailable(place)) return offline();
        throw error;
      }
    },

    async offlineOrServerThenCache<Result>(place: Place, { offline, server }: Ways<Result>): Promise<Result> {
      return (await decide(place)) ? offline() : orElse(server, offline);
    },

    async cacheThenServer<Result>({ offline, server }: Ways<Result>): Promise<Result> {
      await optimisticState.initialLoad;
      return orElse(offline, server);
    },

    async serverThenCache<Result>({ offline, server }: Ways<Result>): Promise<Result> {
      await optimisticState.initialLoad;
      return orElse(server, offline);
    },

    async cacheOnly<Result>(offline: () => Result | Promise<Result>): Promise<Result> {
      await optimisticState.initialLoad;
      return offline();
    },

    async byConnection<Result>({ offline, server, loadFromCache }: Ways<Result> & { loadFromCache?: boolean }): Promise<Result> {
      await optimisticState.initialLoad;
      return loadFromCache || !connectionChecker.isOnline() ? offline() : server();
    },

    askAndStore: <Result>(ask: () => Promise<Result>, store: (response: Result) => Promise<unknown>) => askAndStore(inMemoryDb, ask, store),
    /** For responses that can be used before they are stored. Callers do not wait for the store, which reports its own errors. */
    async askAndKeep<Result>(ask: () => Promise<Result>, keep: (response: Result) => Promise<unknown>): Promise<Result> {
      const { response } = await askAndStore(inMemoryDb, ask, async (arrived) => {
        keep(arrived).catch(() => {});
      });
      return response;
    },

    peek,
    /** Throws "not found" if there is no value. */
    read: <Name extends HeldKind>(resource: Name, ...naming: Naming<Name>) => present(peek(resource, ...naming)),
    /** Does the same for data of a list, and first loads it from the store if necessary. */
    async readFromList<Name extends OfList>(resource: Name, identifiers: IdentifiersOf<Name>) {
      const withEntries = resource === 'LIST_ENTRY' || resource === 'LIST_ENTRIES';
      await inMemoryDb.ensureListStateIsLoaded({ listId: identifiers.listId, withEntries });
      return present(resourceHandlers[resource].get(optimisticState.getData(), identifiers));
    },
    async readFromWorkspace<Name extends OfWorkspace>(resource: Name, identifiers: IdentifiersOf<Name>) {
      await inMemoryDb.ensureWorkspaceStateIsLoaded({ workspaceId: identifiers.workspaceId });
      return present(resourceHandlers[resource].get(optimisticState.getData(), identifiers));
    },

    /**
     * Runs work that is aborted by a newer request with the same key. Call `checkpoint` before each step, for example before each
     * list. Without a key, it is never aborted.
     */
    async abortable<Result>(
      request: { name: string; abortKey?: string | null },
      work: (checkpoint: () => void) => Result | Promise<Result>,
    ): Promise<Result> {
      const { wasAborted, getAbortError, end } = AbortRequestService.start(request);
      try {
        return await work(() => {
          if (wasAborted()) throw getAbortError();
        });
      } finally {
        end();
      }
    },
  };
}
