import { compact, differenceBy, isEmpty, noop, pick } from 'lodash-es';
import { TavrinErrorCodes } from '../../../shared/errorCodes';
import type { Activity, ListEntry } from '../../../shared/records';
import { ChangeCallbackMixin } from '../../../shared/utils/changeCallback';
import { isQuotaExceededError } from '../../../shared/utils/isQuotaExceededError';
import { sizeOfObjectInBytes } from '../../../shared/utils/sizeOfObjectInBytes';
import { flag, validateParameters } from '../../../shared/utils/validateParameters';
import { wait } from '../../../shared/utils/wait';
import { isOutdated, keepNewer } from '../../isOutdated';
import type {
  ActionObject,
  HeldKind,
  Identifiers,
  InMemoryDb,
  OfflineStore,
  ResourceHandler,
  ResourceHandlers,
  SdkEvent,
  StateTree,
  StorageHandler,
  StorageHandlers,
  TavrinFetch,
  UpdateOptions,
} from '../../types';
import { prepareEntries, putPreparedEntries } from './entryIndex';
import { makeFreshTree } from './freshTree';
import { integer, makeOfflineAvailability } from './offlineAvailability';
import { makeStateHistory } from './stateHistory';
import { changeTree } from './workingCopy';

/** The version of the data in the offline store. Raise it when the format changes: the store is then emptied at the next start. */
export const SCHEMA_VERSION = 31;

/** Data that a user cannot get back from the server: unsent changes and the sign-in. */
/** The changes of a queue, or the access token. */
type Kept = KeptChange[] | string;
type KeptChange = Pick<ActionObject, 'uuid'> & { keptFor?: number };

const KEPT_KEYS = ['tavrin-offline-storage-queue', 'access-token', 'tavrin-ended-changes'];

/** Read at every start, in this order. */
const START: HeldKind[] = [
  'USERS',
  'GROUPS',
  'ACCESS_TOKEN',
  'USER_RESOURCES_SYNC_TIMESTAMPS',
  'ACCESSES',
  'ELEMENTCATEGORIES',
  'WORKSPACES_WITH_LISTS',
  'USER_VIEWS',
  'CURRENT_USER',
  'LIST_SYNCHRONIZATIONS',
  'WORKSPACE_SYNCHRONIZATIONS',
  'BACKGROUNDS',
  'ORGANIZATIONS',
  'USER_TAGS',
  'USER_TAG_ASSIGNMENTS',
  'MINIMAL_NEW_NOTIFICATIONS',
];
/** Read when the list is first needed. Its entries are read apart from these. */
const OF_LIST: HeldKind[] = [
  'LIST_ELEMENTS',
  'VIEWS',
  'ACTIVITIES',
  'LAST_USED_VIEW_UUID_PER_LIST',
  'CATEGORY_SORT_ORDERS_PER_LIST',
  'ACCESSES_PER_LIST',
  'LIST_FILTERS',
  'RECURRENCE_RULES',
];
const OF_WORKSPACE: HeldKind[] = [
  'ACCESSES_PER_WORKSPACE',
  'ACTIVITIES_PER_WORKSPACE',
  'WORKSPACE_VIEWS',
  'LAST_USED_VIEW_UUID_PER_WORKSPACE',
];

/** Up to so many entries are read about as fast as the server sends a page. */
const FEW_ENTRIES = 2000;

/** The longest time in ms that user activity can delay the next part of a read that nobody waits for. */
const LONGEST_PAUSE = 2000;
const BETWEEN_LOOKS = 50;

/** Stored for every list, also for those that are not available offline. */
const ALWAYS_STORED = ['LAST_USED_VIEW_UUID_PER_LIST', 'USER_TAG_ASSIGNMENTS'];

/** No screen can be drawn without these. They are the same for all users, and requested at every start. */
const SERVICE_LISTS = { ELEMENTCATEGORIES: 'elementcategories', BACKGROUNDS: 'backgrounds' } as const;
type ServiceList = keyof typeof SERVICE_LISTS;
const serviceLists = Object.keys(SERVICE_LISTS) as ServiceList[];

/** How long a start with data of another version waits for the server before it goes on with them. */
const PATIENCE = 5000;

/** Tabs that start together must not empty the store between another's reading of the kept values and their return. */
async function alone<Result>(task: () => Promise<Result>): Promise<Result> {
  let hasStarted = false;
  const start = () => {
    hasStarted = true;
    return task();
  };
  try {
    return await (globalThis.navigator?.locks ? navigator.locks.request('tavrin-offline-storage-reset', start) : start());
  } catch (error) {
    if (hasStarted) throw error;
    // A frame that is denied storage is denied locks too. It runs from memory, which it shares with nobody.
    return task();
  }
}

const loadingParameters = {
  listId: integer,
  triggerChange: flag(true),
  withEntries: flag(true),
  otherAnswer: { type: ['object', 'undefined'] },
} as const;

interface Dependencies {
  resourceHandlers: ResourceHandlers;
  storageHandlers: StorageHandlers;
  tavrinIndexedDB: OfflineStore;
  tavrinFetch: Pick<TavrinFetch, 'get'>;
  /** Tells every page. */
  emitEvent(event: SdkEvent): void;
  isUserActive?(): boolean;
}

/**
 * The data that the server has confirmed, as one immutable tree, mirrored in the offline store. A change is in the tree at once;
 * if the store then rejects it, only that change is reverted.
 */
export function makeInMemoryDb({
  resourceHandlers,
  storageHandlers,
  tavrinIndexedDB: store,
  tavrinFetch,
  emitEvent,
  isUserActive = () => false,
}: Dependencies): InMemoryDb {
  const history = makeStateHistory(makeFreshTree());
  const getData = history.getTree;
  const { onChange, triggerChange } = ChangeCallbackMixin();
  const availability = makeOfflineAvailability(getData);

  const handlerOf = (kind: HeldKind): ResourceHandler => resourceHandlers[kind];
  const storageOf = (kind: HeldKind) => storageHandlers[kind] as StorageHandler;

  /* ------------------------------------------------------------ the start */

  /** Completed and pending requests. A failed one is removed, so that the next caller tries again. */
  const answers: Partial<Record<ServiceList, Promise<unknown[]>>> = {};

  function ask(kind: ServiceList): Promise<unknown[]> {
    const known = answers[kind];
    if (known) return known;
    const answer: Promise<unknown[]> = tavrinFetch.get(SERVICE_LISTS[kind]);
    answers[kind] = answer;
    answer.catch(() => {
      if (answers[kind] === answer) delete answers[kind];
    });
    return answer;
  }

  /** The store for the next start. The tree keeps what this start has found. */
  const storeAnswer = async (kind: ServiceList) => {
    try {
      const answer = await answers[kind];
      if (answer) await storageOf(kind).save({}, answer);
    } catch {
      // the next start asks again
    }
  };

  const readKept = () => Promise.all(KEPT_KEYS.map((key) => store.keyValueStore.getItem<Kept>(key)));
  /** After a sign-out: the changes that wait for the next sign-in of their user. */
  async function readLeftChanges() {
    const [queue] = await readKept();
    return [(Array.isArray(queue) ? queue : []).filter(({ keptFor }) => keptFor !== undefined)];
  }

  /** Recreates the store, with the values for `KEPT_KEYS`. */
  async function resetStorage(kept: (Kept | null)[] = []) {
    if (store.isSupported === false) return;
    await store.clear();
    await storageOf('DB_VERSION').save({}, SCHEMA_VERSION);
    // by now another tab may have stored its sign-in or changes of its own
    const merge = (held: Kept | null, former: Kept | null) =>
      Array.isArray(held) ? [...differenceBy(former as KeptChange[], held, 'uuid'), ...held] : (held ?? former);
    await Promise.all(
      KEPT_KEYS.map((key, index) =>
        isEmpty(kept[index]) ? undefined : store.keyValueStore.modifyItem<Kept>(key, (held) => merge(held, kept[index])),
      ),
    );
  }

  async function checkSchemaVersion() {
    const version = await storageOf('DB_VERSION').load({});
    if (version === SCHEMA_VERSION || store.isSupported === false) return;
    // what is deleted comes back from the server only: without a connection the old data serves until a later start
    const canReplace =
      version === null ||
      (await Promise.race([
        ask('ELEMENTCATEGORIES').then(Boolean, () => false),
        new Promise<false>((resolve) => setTimeout(resolve, PATIENCE, false)),
      ]));
    if (canReplace) await resetStorage(await readKept());
  }

  /** Returns the stored tree. `getMissing` provides the lists of the server that are not stored. */
  async function loadInitialState(getMissing: (kind: ServiceList) => Promise<unknown[] | null | undefined>): Promise<StateTree> {
    const values = await Promise.all(
      START.map(async (kind) => {
        const stored = await storageOf(kind).load({});
        return kind in SERVICE_LISTS && isEmpty(stored) ? getMissing(kind as ServiceList) : stored;
      }),
    );
    return changeTree(makeFreshTree(), (data) => {
      for (const [index, kind] of START.entries()) handlerOf(kind).set(data, {}, values[index]);
    });
  }

  let loading: Promise<void> | undefined;

  async function start() {
    for (const kind of serviceLists) void ask(kind);
    const requestErrors = new Set<unknown>();
    const getMissing = (kind: ServiceList) =>
      ask(kind).catch((error) => {
        requestErrors.add(error);
        throw error;
      });

    await store.initialLoad;
    let tree: StateTree;
    try {
      await alone(checkSchemaVersion);
      tree = await loadInitialState(getMissing);
    } catch (error) {
      console.error('Loading initial state failed.', error);
      try {
        // a new store does not cure a failed request
        if (!requestErrors.has(error)) await alone(async () => resetStorage(await readKept().catch(() => [])));
        tree = await loadInitialState(getMissing);
      } catch {
        console.error('Second attempt to load initial state failed.', error);
        // the server may respond the next time
        if (requestErrors.has(error)) loading = undefined;
        throw error;
      }
    }
    history.replace(tree);
    triggerChange();
  }

  /** Resolves once the state is loaded. If the server did not respond, the next caller tries again. */
  function load(): Promise<void> {
    if (loading) return loading;
    loading = start();
    loading.then(
      () => serviceLists.map(storeAnswer),
      () => {}, // whoever waits for the start is told
    );
    return loading;
  }
  void load();

  /* ---------------------------------------------------------- the changes */

  let writes: Promise<unknown> = Promise.resolve();
  /** One after the other, also behind a failed one: an older value must not reach the store after a newer one. */
  function inOrder(write: () => Promise<unknown>): Promise<unknown> {
    const writing = writes.then(write);
    writes = writing.catch(() => {});
    return writing;
  }

  /** Resolves when no `clear` is running. */
  let clearing: Promise<unknown> = Promise.resolve();
  let isClearing = false;

  let timesCleared = 0;

  const owners = ['listId', 'workspaceId', 'organizationId'] as const;
  type Owner = (typeof owners)[number] | 'entriesOfList';
  const nameOf = (owner: Owner, id: unknown) => `${owner} ${id}`;

  interface Reading {
    /** Whether it is in the tree now, with what was written meanwhile. */
    result: Promise<boolean>;
    end: Promise<void>;
    /** Writes to what is being read, in their order. Absent once it has been read. */
    waiting?: (() => void)[];
    /** The uuids of the entries that were written without waiting. */
    writtenMeanwhile?: Set<string>;
  }
  /** Reads from the store, made on demand. Never removed after they succeed: anything stored later is in the tree already. */
  const readings = new Map<string, Reading>();

  /** Callers that wait for the entries of a list, or of all lists. */
  const needs = new Set<{ listId?: number }>();

  async function whileNeeded<Result>(need: { listId?: number }, work: Promise<Result>): Promise<Result> {
    needs.add(need);
    return work.finally(() => needs.delete(need));
  }

  /** Reading a long list takes seconds of the processor and the disk, which the user would feel with every key. */
  async function giveWayToUser(listId: number) {
    const latest = Date.now() + LONGEST_PAUSE;
    const isNeeded = () =>
      readings.get(nameOf('entriesOfList', listId))?.waiting?.length ||
      [...needs].some((need) => need.listId === undefined || need.listId === listId);
    while (isUserActive() && !isNeeded() && Date.now() < latest) await wait(BETWEEN_LOOKS);
  }

  // the `clear` of the moment of the call: one that is called later ends later
  const whenReady = () => Promise.all([load(), clearing]);

  /** Keeps a read that is in progress from overwriting newly written values with older ones from the store. */
  async function writeWhenReady<Result>(
    { kind, targets, mayRemove }: { kind: HeldKind; targets: readonly Identifiers[]; mayRemove: boolean },
    write: () => Promise<Result>,
  ): Promise<Result> {
    await whenReady();
    const [identifiers] = targets;
    const isOfEntries = kind === 'LIST_ENTRY' || kind === 'LIST_ENTRIES';
    const names = isOfEntries ? [nameOf('entriesOfList', identifiers?.listId)] : owners.map((owner) => nameOf(owner, identifiers?.[owner]));
    const { waiting, writtenMeanwhile } = names.map((name) => readings.get(name)).find((reading) => reading?.waiting) ?? {};
    if (!waiting) return write();
    if (kind !== 'LIST_ENTRY' || mayRemove || waiting.length) return new Promise((resolve) => waiting.push(() => resolve(write())));
    // Reading entries can take seconds, in which the user works with a page from the server.
    for (const { uuid } of targets) if (uuid) writtenMeanwhile?.add(uuid);
    return write();
  }

  const shouldBePersisted = (kind: HeldKind, identifiers: Identifiers | undefined, forcePersist: boolean): boolean =>
    store.isSupported !== false &&
    Boolean(storageHandlers[kind]) &&
    (forcePersist ||
      identifiers?.listId == null ||
      ALWAYS_STORED.includes(kind) ||
      availability.isListAvailableOffline({ listId: identifiers.listId }));

  function reportWriteError(error: unknown, ...details: unknown[]) {
    console.error('Could not update offline storage', ...details, error);
    if (isQuotaExceededError(error)) emitEvent({ name: 'workerError', error: { type: 'QUOTA_EXCEEDED' } });
  }

  const modifyAny = (
    kind: HeldKind,
    identifiers: Identifiers,
    change: (held: unknown) => unknown,
    givenOptions?: UpdateOptions,
    mayRemove = true,
  ) => {
    const options = validateParameters(givenOptions, {
      forcePersist: flag(false),
      triggerChange: flag(true),
      evenIfNotStored: flag(false),
    });

    return writeWhenReady({ kind, targets: [identifiers], mayRemove }, async () => {
      const value = change(handlerOf(kind).get(getData(), identifiers));
      if (value === undefined) return getData();
      if (options.forcePersist && store.isSupported === false) return store.rejectWithIndexedDBNotSupportedError();

      const isPersisted = shouldBePersisted(kind, identifiers, options.forcePersist);
      const step = history.change((data) => handlerOf(kind).set(data, identifiers, value), { isOpen: isPersisted });
      if (options.triggerChange) triggerChange();
      if (!isPersisted) return getData();

      try {
        await inOrder(() => storageOf(kind).save(identifiers, value));
      } catch (error) {
        // without the value, which may be the access token
        reportWriteError(error, kind, identifiers, options);
        if (options.evenIfNotStored) {
          history.settle(step);
          return getData();
        }
        history.takeBack(step);
        if (options.triggerChange) triggerChange();
        throw error;
      }
      history.settle(step);
      return getData();
    });
  };

  const modify = modifyAny as InMemoryDb['modify'];

  const updateAny = (kind: HeldKind, identifiers: Identifiers, value: unknown, options?: UpdateOptions) =>
    modifyAny(
      kind,
      identifiers,
      (held) => {
        if (value !== undefined) return keepNewer(value, held);
        console.error('inMemoryDb.update: value cannot be undefined. Use null to remove a resource instead.');
        throw TavrinErrorCodes.BAD_REQUEST;
      },
      options,
      value === null,
    );

  const update: InMemoryDb['update'] = updateAny;

  async function updateMultiple(...[updates, givenOptions]: Parameters<InMemoryDb['updateMultiple']>) {
    const options = validateParameters(givenOptions, { triggerChange: flag(true) });
    const results: StateTree[] = [];
    for (const [index, { resource, identifiers, value, options: own }] of updates.entries()) {
      const isLast = index === updates.length - 1;
      results.push(await updateAny(resource, identifiers, value, { ...own, triggerChange: isLast && options.triggerChange }));
    }
    return results;
  }

  const updateMultipleOf: InMemoryDb['updateMultipleOf'] = async (params) => {
    const {
      resource: kind,
      values: arrived,
      getIdentifiers,
      forcePersist = false,
      triggerChange: isAnnounced = true,
      remove = false,
    } = params;
    if (!arrived.length) return null;
    const handler = handlerOf(kind);
    const identifiersOf =
      getIdentifiers ?? ((value: (typeof arrived)[number]): Identifiers => pick(value, Object.keys(handler.identifierValidation)));
    return writeWhenReady({ kind, targets: arrived.map(identifiersOf), mayRemove: remove }, async () => {
      const values = remove ? arrived : arrived.map((value) => keepNewer(value, handler.get(getData(), identifiersOf(value))));
      if (forcePersist && store.isSupported === false) return store.rejectWithIndexedDBNotSupportedError();

      const isPersisted = shouldBePersisted(kind, identifiersOf(values[0]), forcePersist);
      const step = history.change(
        (data) => {
          for (const value of values) handler.set(data, identifiersOf(value), remove ? null : value);
        },
        { isOpen: isPersisted },
      );
      if (isAnnounced) triggerChange();
      params.onHeld?.();
      if (!isPersisted) return null;

      try {
        const { saveMultiple } = storageOf(kind);
        if (!saveMultiple) throw new Error(`Several resources of the kind ${kind} cannot be stored at once.`);
        await inOrder(() => saveMultiple({ values, getIdentifiers: identifiersOf, remove }));
      } catch (error) {
        reportWriteError(error, kind, identifiersOf(values[0]));
        if (params.evenIfNotStored) {
          history.settle(step);
          return null;
        }
        history.takeBack(step);
        if (isAnnounced) triggerChange();
        throw error;
      }
      history.settle(step);
      return null;
    });
  };

  const confirmEntries: InMemoryDb['confirmEntries'] = async ({ values, forcePersist = false, evenIfNotStored = false }) => {
    const { LIST_ENTRY } = resourceHandlers;
    await writeWhenReady({ kind: 'LIST_ENTRY', targets: values, mayRemove: false }, async () => {
      const held = values.map(({ listId, uuid, updated_at }) => {
        const entry = LIST_ENTRY.get(getData(), { listId, uuid });
        // In place: nothing is computed from it, and a new state would copy the list.
        if (entry && !isOutdated({ updated_at }, entry)) entry.updated_at = updated_at;
        return entry;
      });
      if (forcePersist && store.isSupported === false) return store.rejectWithIndexedDBNotSupportedError();
      if (!shouldBePersisted('LIST_ENTRY', values[0], forcePersist)) return undefined;
      try {
        await inOrder(() => storageOf('LIST_ENTRY').saveMultiple!({ values: compact(held), getIdentifiers: (entry) => entry }));
      } catch (error) {
        reportWriteError(error, 'LIST_ENTRY', values[0].listId);
        if (!evenIfNotStored) throw error;
      }
      return undefined;
    });
  };

  const renumberEntries: InMemoryDb['renumberEntries'] = ({ listId, newPaths, onBeforeChange }) =>
    writeWhenReady({ kind: 'LIST_ENTRIES', targets: [{ listId }], mayRemove: false }, async () => {
      const { LIST_ENTRY } = resourceHandlers;
      const { key, updated_at, paths } = newPaths;
      const moved: ListEntry[] = [];
      for (const [uuid, path] of Object.entries(paths)) {
        const entry = LIST_ENTRY.get(getData(), { listId, uuid });
        if (!entry || isOutdated({ updated_at }, entry)) continue;
        // In place: nothing is computed from it, and a new state would copy the list.
        if (entry[key] === path) entry.updated_at = updated_at;
        else moved.push({ ...entry, [key]: path, updated_at });
      }
      if (moved.length) {
        onBeforeChange();
        history.change((data) => {
          for (const entry of moved) LIST_ENTRY.set(data, { listId, uuid: entry.uuid }, entry);
        });
        triggerChange();
      }
      if (shouldBePersisted('LIST_ENTRIES', { listId }, false)) {
        await inOrder(() => storageOf('LIST_ENTRIES').saveNewPaths!({ listId }, newPaths)).catch((error) => {
          reportWriteError(error, 'LIST_ENTRIES', { listId });
          throw error;
        });
      }
      return moved.map(({ uuid }) => uuid);
    });

  const clear: InMemoryDb['clear'] = (params) => {
    const { stayLoggedIn } = validateParameters(params, { stayLoggedIn: flag(false) });

    const getMissing = (kind: ServiceList) =>
      ask(kind).catch((error) => {
        const held: unknown[] = resourceHandlers[kind].get(getData(), {}) ?? [];
        if (isEmpty(held)) throw error;
        answers[kind] = Promise.resolve(held);
        return held;
      });

    const run = async () => {
      await Promise.allSettled([load(), clearing]);
      await whileNeeded({}, Promise.all([...readings.values()].map(({ end }) => end)));
      // what is written later would outlive the deletion
      await writes;
      const accessToken = getData().accessToken ?? null;
      await alone(async () => resetStorage(await (stayLoggedIn ? readKept() : readLeftChanges())));
      const fresh = await loadInitialState(getMissing);
      await Promise.all(serviceLists.map(storeAnswer));
      if (stayLoggedIn && store.isSupported !== false) storageOf('ACCESS_TOKEN').save({}, accessToken).catch(reportWriteError);
      timesCleared++;
      // there is a state now, also after a start that has failed
      loading = Promise.resolve();
      history.replace(stayLoggedIn ? changeTree(fresh, (data) => resourceHandlers.ACCESS_TOKEN.set(data, {}, accessToken)) : fresh);
      triggerChange();
    };

    isClearing = true;
    const cleared = run();
    const ended = cleared
      .catch(() => {})
      .then(() => {
        if (clearing === ended) isClearing = false;
      });
    clearing = ended;
    return cleared;
  };

  /* --------------------------------------------- what is read when needed */

  /** Reads once. If the read failed or its result was not wanted, the next caller reads again. */
  function once(owner: Owner, id: number, read: () => Promise<boolean>): Promise<unknown> {
    const name = nameOf(owner, id);
    const known = readings.get(name);
    if (known) return known.result;
    const waiting: (() => void)[] = [];
    function finish(isRead: boolean) {
      if (!isRead) readings.delete(name);
      delete reading.waiting;
      for (const write of waiting) write();
      return isRead;
    }
    const result = read().then(finish, (error) => {
      // The next one who needs it tries again.
      finish(false);
      throw error;
    });
    const reading: Reading = { result, end: result.then(noop, noop), waiting, writtenMeanwhile: new Set() };
    readings.set(name, reading);
    return result;
  }

  async function loadIntoTree(kinds: HeldKind[], identifiers: Identifiers, isWanted = (_values: unknown[]) => true): Promise<boolean> {
    const clearings = timesCleared;
    await writes;
    const listId = kinds.includes('LIST_ENTRIES') ? identifiers.listId : undefined;
    const options = listId === undefined ? undefined : { pause: () => giveWayToUser(listId) };
    const values = await Promise.all(kinds.map((kind) => storageOf(kind).load(identifiers, options)));
    const entries = await prepareEntries((values[kinds.indexOf('LIST_ENTRIES')] ?? []) as ListEntry[]);
    if (clearings !== timesCleared || !isWanted(values)) return false;
    // where the browser has no store, the tree is all there is
    const isOnlyHere = (kind: HeldKind) => store.isSupported === false && handlerOf(kind).get(getData(), identifiers) != null;
    const missing = kinds.map((kind, index) => ({ kind, value: values[index] })).filter(({ kind }) => !isOnlyHere(kind));
    const { LIST_ENTRY } = resourceHandlers;
    const { writtenMeanwhile = [] } = readings.get(nameOf('entriesOfList', listId)) ?? {};
    history.change((data) => {
      const newer = [...writtenMeanwhile].flatMap((uuid) => (listId && LIST_ENTRY.get(data, { listId, uuid })) || []);
      for (const { kind, value } of missing) {
        if (kind === 'LIST_ENTRIES' && listId) putPreparedEntries(data, listId, entries);
        else handlerOf(kind).set(data, identifiers, value);
      }
      for (const entry of newer) {
        const target = { listId: entry.listId, uuid: entry.uuid };
        LIST_ENTRY.set(data, target, keepNewer(entry, LIST_ENTRY.get(data, target)));
      }
    });
    return true;
  }

  async function announcing(isAnnounced: boolean, load: () => Promise<unknown>) {
    const former = getData();
    await load();
    if (isAnnounced && getData() !== former) triggerChange();
  }

  /** All that is stored of a list that is not kept, and read each time: another tab may have changed it. */
  async function readLastUsedView(listId: number) {
    const kind = 'LAST_USED_VIEW_UUID_PER_LIST';
    const getHeld = () => resourceHandlers[kind].get(getData(), { listId });
    const former = getHeld();
    const stored = await storageOf(kind).load({ listId });
    // nearly always: a change of the user, which waits for this, need not wait for the writes that are under way as well
    if (stored === null || stored === former) return;
    // a view that was opened during the reading is newer
    await loadIntoTree([kind], { listId }, ([uuid]) => uuid !== null && getHeld() === former);
  }

  const ensureListStateIsLoaded: InMemoryDb['ensureListStateIsLoaded'] = async (params) => {
    const { listId, triggerChange: isAnnounced, withEntries, otherAnswer } = validateParameters(params, loadingParameters);
    await whenReady();
    if (!availability.isListAvailableOffline({ listId })) return announcing(isAnnounced, () => readLastUsedView(listId));
    const isWanted = () => Boolean(resourceHandlers.LIST.get(getData(), { id: listId }));
    const load = (owner: Owner, kinds: HeldKind[]) =>
      announcing(isAnnounced, () => once(owner, listId, () => loadIntoTree(kinds, { listId }, isWanted)));
    const need = { listId };
    otherAnswer?.then(() => needs.delete(need), noop);
    await Promise.all([load('listId', OF_LIST), withEntries && whileNeeded(need, load('entriesOfList', ['LIST_ENTRIES']))]);
  };

  function isRead(owner: Owner, id: number): boolean {
    const reading = readings.get(nameOf(owner, id));
    return reading !== undefined && !reading.waiting;
  }
  const areEntriesLoaded = ({ listId }: { listId: number }) => isRead('entriesOfList', listId);

  /** Every page asks, and while the entries are being read, counting them takes its time. */
  const longLists = new Set<number>();

  const entryLoading: Pick<
    InMemoryDb,
    'areEntriesLoaded' | 'isListStateLoaded' | 'areEntriesSlowToLoad' | 'ensureEntryIsLoaded' | 'markEntriesAsLoaded'
  > = {
    areEntriesLoaded,
    isListStateLoaded: ({ listId }) =>
      !isClearing && availability.isListAvailableOffline({ listId }) && isRead('listId', listId) && areEntriesLoaded({ listId }),
    async ensureEntryIsLoaded(identifiers) {
      await whenReady();
      const { LIST_ENTRY } = resourceHandlers;
      const isHeld = () => Boolean(LIST_ENTRY.get(getData(), identifiers));
      if (isHeld() || areEntriesLoaded(identifiers)) return;
      const clearings = timesCleared;
      let stored: ListEntry | null;
      let before: typeof writes;
      do {
        before = writes;
        await writes;
        stored = (await storageOf('LIST_ENTRY').load(identifiers)) as ListEntry | null;
        // it may have been removed meanwhile
      } while (before !== writes);
      if (!stored || isHeld() || clearings !== timesCleared) return;
      history.change((data) => LIST_ENTRY.set(data, identifiers, stored));
      triggerChange();
    },
    async areEntriesSlowToLoad({ listIds }) {
      const unread = listIds.filter((listId) => !areEntriesLoaded({ listId }));
      if (unread.some((listId) => longLists.has(listId))) return true;
      // One after the other: a count walks over the records, and the first lists may be enough.
      let count = 0;
      for (const listId of unread) {
        const found = await store.countFor(store.OBJECT_STORES.LIST_ENTRIES, listId, FEW_ENTRIES + 1 - count);
        if (found > FEW_ENTRIES) longLists.add(listId);
        count += found;
        if (count > FEW_ENTRIES) return true;
      }
      return false;
    },
    markEntriesAsLoaded({ listId }) {
      const name = nameOf('entriesOfList', listId);
      if (!readings.has(name)) readings.set(name, { result: Promise.resolve(true), end: Promise.resolve() });
    },
  };

  const ensureWorkspaceStateIsLoaded: InMemoryDb['ensureWorkspaceStateIsLoaded'] = async (params) => {
    const { workspaceId, triggerChange: isAnnounced } = validateParameters(params, {
      workspaceId: integer,
      triggerChange: flag(true),
    });
    await whenReady();
    await announcing(isAnnounced, () => once('workspaceId', workspaceId, () => loadIntoTree(OF_WORKSPACE, { workspaceId })));
  };

  const ensureOrganizationStateIsLoaded: InMemoryDb['ensureOrganizationStateIsLoaded'] = async (params) => {
    const { organizationId } = validateParameters(params, { organizationId: { type: 'number' } });
    await whenReady();
    await once('organizationId', organizationId, async () => {
      const isRead = await loadIntoTree(['ACCESSES_PER_ORGANIZATION'], { organizationId });
      triggerChange();
      return isRead;
    });
  };

  async function ensureStatesAreLoaded({ listIds, workspaceIds, withEntries }: Parameters<InMemoryDb['ensureStatesAreLoaded']>[0]) {
    if (isEmpty(listIds) && isEmpty(workspaceIds)) return;
    await announcing(true, () =>
      Promise.all([
        ...(listIds ?? []).map((listId) => ensureListStateIsLoaded({ listId, triggerChange: false, withEntries })),
        ...(workspaceIds ?? []).map((workspaceId) => ensureWorkspaceStateIsLoaded({ workspaceId, triggerChange: false })),
      ]),
    );
  }

  return {
    get initialLoad() {
      return load();
    },
    onChange,
    triggerChange: () => triggerChange(),
    getData,
    isIndexedDBSupported: () => store.isSupported,
    update,
    modify,
    updateMultiple,
    updateMultipleOf,
    confirmEntries,
    renumberEntries,
    derive: (change) => void history.change(change),
    clear,
    ...availability,
    ...entryLoading,
    ensureListStateIsLoaded,
    ensureWorkspaceStateIsLoaded,
    ensureOrganizationStateIsLoaded,
    ensureStatesAreLoaded,

    async loadAllActivities() {
      const { ACTIVITIES, ACTIVITIES_PER_WORKSPACE } = store.OBJECT_STORES;
      return (await Promise.all([store.getAll<Activity>(ACTIVITIES), store.getAll<Activity>(ACTIVITIES_PER_WORKSPACE)])).flat();
    },

    async getSizeOfStorageInBytes() {
      const estimate = await globalThis.navigator?.storage?.estimate?.().catch(() => null);
      return estimate?.usage ?? sizeOfObjectInBytes(getData());
    },
  };
}
