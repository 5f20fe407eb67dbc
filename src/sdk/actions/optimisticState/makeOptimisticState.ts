import { isEmpty, isEqual, pick } from 'lodash-es';
import { v4 as createUuid } from 'uuid';
import type { Uuid } from '../../../shared/records';
import { isQuotaExceededError } from '../../../shared/utils/isQuotaExceededError';
import { validateParameters } from '../../../shared/utils/validateParameters';
import type {
  ActionObject,
  GeneralHandler,
  Identifiers,
  NewAction,
  OptimisticState,
  OptimisticStateTools,
  ResourceUpdate,
  StateTree,
} from '../../types';
import { payloadValues, toQueuedPayload } from '../actionHandler';
import { makeOptimisticStateResourceHandlers } from '../optimisticStateResourceHandlers';
import { newTextsIn } from '../warnings';
import { makeActionQueue } from './actionQueue';
import { makeFailedActions } from './failedActions';
import { makeFlush } from './flush';
import { makeLeftChanges } from './leftChanges';
import { makeOptimisticData } from './optimisticData';
import { makeOvertakenCheck } from './overtaken';
import { makeQueuePersistence } from './queuePersistence';
import { consolidateResourceUpdates, publishResourceUpdates, revertResourceUpdates } from './resourceUpdates';
import { printable } from './secrets';
import { makeStateLoading } from './stateLoading';
import { goesWith, makeTransactions } from './transactions';
import { makeUndo } from './undo';

const optionalText = { type: ['string', 'undefined'] } as const;
const optionalFlag = { type: ['boolean', 'undefined'] } as const;
const flag = { type: 'boolean', default: false } as const;
const requestDescription = {
  action: { type: 'string' },
  identifiers: { type: 'object' },
  // a payload that is a single timestamp becomes a string in the queue
  payload: { type: ['object', 'string', 'undefined'] },
  uuid: optionalText,
  failSilently: flag,
  manualErrorHandling: flag,
  waitForServerResponse: { type: ['boolean', 'string', 'undefined'] },
  priority: { type: 'number', default: 0 },
  transactionId: optionalText,
  dependentOnTransactionId: optionalText,
  captcha: { type: ['object', 'null'], default: null },
  committed: optionalFlag,
  error: { type: ['object', 'null'], default: null },
  formerValues: { type: ['object', 'undefined'] },
  ownValues: { type: ['object', 'undefined'] },
  isUndo: optionalFlag,
  undone: optionalText,
  isPart: optionalFlag,
  needsNoUndo: optionalFlag,
} as const;

/** Whether an action only changes values, whose keys begin with the uuid of a field, and the timestamp. */
const changesOnlyValues = ({ action, payload }: ActionObject): boolean =>
  action === 'UPDATE_LIST_ENTRY' && Object.keys(payload ?? {}).every((key) => key === 'updated_at' || /^[\da-f-]{36}_/.test(key));

const createsEntriesOf = (listId: number) => (action: ActionObject) =>
  action.identifiers.listId === listId && /^(CREATE_(LIST_ENTR|SUBENTRY)|SUBMIT_LIST_ENTRY_FORM)/.test(action.action);

/**
 * Handles all changes of data by the client. They are shown immediately, queued until the server has confirmed them, and reverted if
 * it refuses them.
 */
export function makeOptimisticState(tools: OptimisticStateTools): OptimisticState {
  const { actionHandlers, resourceHandlers, inMemoryDb, connectionChecker, tavrinFetch, emitEvent } = tools;
  const LIST_ENTRY: GeneralHandler<'LIST_ENTRY'> = resourceHandlers.LIST_ENTRY;

  function getHandlers(name: string) {
    const actionHandler = Object.hasOwn(actionHandlers, name) ? actionHandlers[name] : undefined;
    if (!actionHandler) throw new Error(`Unknown action: ${name}`);
    const resourceHandler = resourceHandlers[actionHandler.resource];
    if (!resourceHandler) throw new Error(`Unknown resource: ${actionHandler.resource}`);
    return { actionHandler, resourceHandler };
  }
  const getActionHandler = (name: string) => getHandlers(name).actionHandler;

  const loadStateFor = makeStateLoading(tools);

  /* ------------------------------------------ the queue and the optimistic data */

  const persistence = makeQueuePersistence(tools);
  const flushInTheBackground = () => flush.tryToFlushQueueInTheBackground();
  const queue = makeActionQueue({
    persistence,
    loadStateFor,
    isOnline: connectionChecker.isOnline,
    onTakenOver: flushInTheBackground,
    reportRefusal(error, lost) {
      console.error('A change could not be stored.', error);
      const text = lost.map(({ payload, formerValues }) => newTextsIn(payload, formerValues)).join('\n');
      const type = isQuotaExceededError(error) ? 'QUOTA_EXCEEDED' : 'INDEXED_DB_INVALID_STATE';
      // the error is caused by a payload that cannot be copied, not by the store
      if ((error as Error)?.name !== 'DataCloneError') emitEvent({ name: 'workerError', error: { type, ...(text && { text }) } });
    },
  });
  const optimisticData = makeOptimisticData({ inMemoryDb, getQueue: queue.getShownQueue, getHandlers });
  // subscribe first, so that later observers read the updated data
  inMemoryDb.onChange(() => optimisticData.update());
  queue.onChange(() => optimisticData.update());
  optimisticData.update();

  const mergeHandlers = makeOptimisticStateResourceHandlers({
    inMemoryDb,
    resourceHandlers,
    getOptimisticData: optimisticData.getData,
    isResourceAffectedByOptimisticUpdates: optimisticData.isResourceAffectedByOptimisticUpdates,
  });

  const publish = (updates: readonly ResourceUpdate[]) => publishResourceUpdates(optimisticData.getData(), updates, resourceHandlers);

  /** Removes the actions in one step, during which none of them is sent. A transaction must not be sent with only some of its members. */
  async function takeBack(actions: readonly ActionObject[], error: unknown, { evenIfNotStored = false } = {}) {
    const uuids = new Set(actions.map(({ uuid }) => uuid));
    const updates = [...uuids].reverse().flatMap((uuid) => optimisticData.getShownUpdates(uuid));
    const { before, after } = revertResourceUpdates(updates);
    const formerData = optimisticData.getData();
    // Actions that remain in the store would be sent after a restart.
    const options = { evenIfNotStored: evenIfNotStored || ![...uuids].some(queue.isStored) };
    await queue
      .whileAtWork(actions, 'leaving', () => queue.modifyQueue((held) => held.filter(({ uuid }) => !uuids.has(uuid)), options))
      .finally(flushInTheBackground);
    publishResourceUpdates(formerData, before, resourceHandlers);
    const isStillShown = ({ resource, identifiers }: ResourceUpdate) =>
      !before.some((added) => added.resource === resource && isEqual(added.identifiers, identifiers));
    publish(after.filter(isStillShown));
    for (const uuid of uuids) queue.reject(uuid, error);
  }
  async function discard(actions: readonly ActionObject[], error: unknown) {
    await takeBack(actions, error, { evenIfNotStored: true });
    for (const { uuid } of actions) undo.unregister(uuid);
  }

  const transactions = makeTransactions({
    queue,
    mergeHandlers,
    inMemoryDb,
    resourceHandlers,
    tavrinFetch,
    optimisticData,
    getActionHandler,
    discard,
    flushInTheBackground,
  });
  const flush = makeFlush({
    queue,
    optimisticData,
    transactions,
    inMemoryDb,
    resourceHandlers,
    connectionChecker,
    tavrinFetch,
    getActionHandler,
    warn: (warning) => emitEvent({ name: 'workerError', error: warning }),
    discard: (action, error) => discard(goesWith(action, queue.getQueue()), error),
    onSaved: (...saved) => undo.noteResponse(...saved),
    onWithheld: (uuid) => undo.noteWithheld(uuid),
    withoutNewerValues: (members) => undo.withoutNewerValues(members),
    withVersion: (action) => overtaken.withVersion(action),
    async leaveOut(members, error) {
      await takeBack(members, error, { evenIfNotStored: true });
      for (const { uuid } of members) undo.noteLeftOut(uuid);
    },
  });

  /* ------------------------------------------------------------- the dispatch */

  function assertTransactionIsInProgress({ transactionId, dependentOnTransactionId, committed }: NewAction) {
    const id = transactionId ?? dependentOnTransactionId;
    if (id && committed !== true && !transactions.isTransactionInProgress(id)) throw new Error(`Transaction ${id} not in progress.`);
  }

  /** `before` is the data without the action. */
  function prepareUndo(action: ActionObject, before: StateTree) {
    try {
      const undoAction = getActionHandler(action.action).getUndoAction(before, action.identifiers, action.payload, action);
      undo.register({ action, undoAction });
    } catch (error) {
      console.error('Error when preparing undo', printable(action), error);
    }
  }

  function findFormerValues({ action, identifiers, payload, formerValues: given }: ActionObject): Pick<ActionObject, 'formerValues'> {
    if (given) return {};
    try {
      const formerValues = getActionHandler(action).getFormerValues(optimisticData.getData(), identifiers, payload);
      return isEmpty(formerValues) ? {} : { formerValues };
    } catch {
      // without the current value, the whole value is replaced
      return {};
    }
  }

  function findList({ identifiers, resource }: ActionObject, data: StateTree): Pick<ActionObject, 'list'> {
    const id = identifiers.listId ?? (resource === 'LIST' ? identifiers.id : undefined);
    const list = id === undefined ? undefined : resourceHandlers.LIST.get(data, { id: Number(id) });
    return list ? { list: pick(list, ['id', 'uuid']) } : {};
  }

  const isShownAtOnce = ({ availableOffline, waitForServerResponse }: ActionObject) => availableOffline && waitForServerResponse !== true;

  /** Notifies the pages before the change is stored, because storing takes several times as long as everything else. */
  async function append(given: ActionObject): Promise<ActionObject> {
    const { uuid, identifiers, payload } = given;
    // the transaction may have ended while the action waited for its data
    assertTransactionIsInProgress(given);
    const before = optimisticData.getData();
    const availableOffline = getActionHandler(given.action).isOptimisticUpdatePossible(before, identifiers, payload);
    const action = {
      ...given,
      ...findFormerValues(given),
      ...findList(given, before),
      availableOffline,
      timestamp: queue.getNextTimestamp(),
    };
    const getShownUpdates = () => (isShownAtOnce(action) ? optimisticData.getUpdates(uuid) : []);

    const stored = queue.append(action);
    const early = new Map<unknown, unknown>();
    optimisticData.update((working) => {
      // If the entry is placed before thousands of others, the pages can render it while their paths are computed.
      const placed = getShownUpdates().filter(({ isPlaced }) => isPlaced);
      for (const { identifiers: ids } of placed) early.set(ids.uuid, LIST_ENTRY.get(working, ids));
      publishResourceUpdates(working, placed, resourceHandlers);
    });
    publish(
      consolidateResourceUpdates(getShownUpdates()).flatMap((update) => {
        const { resource, identifiers: ids } = update;
        if (resource !== 'LIST_ENTRY' || !early.has(ids.uuid)) return update;
        return early.get(ids.uuid) === LIST_ENTRY.get(optimisticData.getData(), ids) ? [] : { ...update, publishType: 'CHANGED' as const };
      }),
    );
    prepareUndo(given, before);
    try {
      await stored;
    } catch (error) {
      const { before, after } = revertResourceUpdates(getShownUpdates());
      publish(before);
      queue.withdraw(action);
      optimisticData.update();
      publish(after);
      undo.unregister(uuid);
      throw error;
    }
    return action;
  }

  /** Resolves with the server's response, or with `shown` as soon as there is no connection. */
  async function waitWhileOnline(uuid: Uuid, shown: unknown): Promise<unknown> {
    let end = () => {};
    const whenOffline = new Promise<'offline'>((resolve) => {
      const check = () => connectionChecker.isOnline() || resolve('offline');
      end = connectionChecker.onConnectionChanged(check);
      check();
    });
    const response = queue.waitForActionResponse(uuid).then((saved) => ({ saved }));
    flushInTheBackground();
    const outcome = await Promise.race([response, whenOffline]).finally(end);
    if (outcome !== 'offline') return outcome.saved ?? shown;
    // the caller no longer learns of a refusal, so the user has to
    await queue.modifyAction(uuid, { failSilently: false, manualErrorHandling: false }, { evenIfNotStored: true });
    await queue.whenSafe(uuid);
    return shown;
  }

  async function enqueue(request: NewAction, { wasDispatchedBefore = false } = {}): Promise<unknown> {
    const given = validateParameters(request as NewAction & { payload?: object | string }, requestDescription);
    const { actionHandler } = getHandlers(given.action);
    const { identifierValidation, payloadValidation, optimisticServerResponse } = actionHandler;
    const identifiers: Identifiers = validateParameters(given.identifiers, identifierValidation);
    const payload = payloadValidation && !wasDispatchedBefore ? validateParameters(payloadValues(given), payloadValidation) : given.payload;
    assertTransactionIsInProgress(given);

    const action = {
      ...given,
      uuid: given.uuid ?? createUuid(),
      identifiers,
      payload: toQueuedPayload(payload),
      timestamp: new Date(),
      retryCount: 0,
      attemptCount: 0,
      status: 'stored',
      resource: actionHandler.resource,
    } as ActionObject;
    await Promise.all([queue.initialLoad, loadStateFor(action)]);
    const appended = await append(action);
    const { uuid, waitForServerResponse, transactionId } = appended;

    if (isShownAtOnce(appended) || waitForServerResponse === false) {
      const response = isShownAtOnce(appended) ? optimisticServerResponse(optimisticData.getData(), identifiers, action.payload) : null;
      if (waitForServerResponse === 'whileOnline') return waitWhileOnline(uuid, response);
      const safe = queue.whenSafe(uuid);
      flushInTheBackground();
      await safe;
      return response;
    }
    if (transactionId) throw new Error('Waiting for the server response is not supported within a transaction.');
    const result = queue.waitForActionResponse(uuid);
    flushInTheBackground();
    return result;
  }
  /** The changes that are being added to the queue. */
  const arriving = new Set<Uuid>();

  async function dispatch(action: NewAction): Promise<unknown> {
    const { uuid } = action;
    if (uuid) arriving.add(uuid);
    try {
      return await enqueue(action);
    } finally {
      if (uuid) arriving.delete(uuid);
    }
  }

  async function inTransaction(dispatchMembers: (transactionId: string) => Promise<void>, id?: string) {
    const { transactionId } = transactions.beginTransaction(id);
    try {
      await dispatchMembers(transactionId);
      return await transactions.commitTransaction({ transactionId });
    } catch (error) {
      if (transactions.isTransactionInProgress(transactionId)) await transactions.rollbackTransaction({ transactionId });
      throw error;
    }
  }

  const takeLeftChanges = makeLeftChanges({ inMemoryDb, queue, persistence, arriving, dispatch, inTransaction });

  const overtaken = makeOvertakenCheck({ ...tools, optimisticData, getActionHandler });
  const undo = makeUndo({
    queue,
    transactions,
    overtaken,
    isShownAtOnce: ({ action, identifiers, payload }) =>
      getActionHandler(action).isOptimisticUpdatePossible(optimisticData.getData(), identifiers, payload),
    warnOfKeptValues: () => emitEvent({ name: 'workerError', error: { type: 'NEWER_VALUES_WERE_KEPT' } }),
    takeBack,
    dispatch,
    dispatchAgain: (action) => enqueue(action, { wasDispatchedBefore: true }),
    inTransaction,
  });

  const failedActions = makeFailedActions({
    queue,
    flush,
    optimisticData,
    inMemoryDb,
    resourceHandlers,
    getActionHandler,
    discard,
    flushInTheBackground,
  });

  async function clearQueue(options?: { keptFor?: number }) {
    const cleared = await queue.clear(options);
    for (const { uuid } of cleared) undo.unregister(uuid);
  }

  /* --------------------------------------------------------------- the start */

  const takeOverChanges = () =>
    queue
      .takeOver()
      .then(flush.clearOfflineErrors)
      .then(flushInTheBackground, () => {});

  async function start() {
    await queue.initialLoad;
    if (connectionChecker.isOnline()) await flush.clearOfflineErrors().catch(() => {});
    let wasOnline = connectionChecker.isOnline();
    connectionChecker.onConnectionChanged(({ onLine }) => {
      if (onLine && !wasOnline) void takeOverChanges();
      // some changes may wait for another IP address
      else if (onLine) flushInTheBackground();
      wasOnline = onLine;
    });
    flushInTheBackground();
  }
  void start();

  const { isListAvailableOffline, getActiveListSynchronizations, isWorkspaceAvailableOffline, getActiveWorkspaceSynchronizations } =
    inMemoryDb;
  const { ensureListStateIsLoaded, ensureWorkspaceStateIsLoaded, ensureStatesAreLoaded } = inMemoryDb;
  return {
    // after a failed start, this can be a new promise
    get initialLoad() {
      return Promise.all([inMemoryDb.initialLoad, queue.initialLoad]);
    },
    isQueueEmpty: queue.isQueueEmpty,
    changesOnlyValues: () => queue.getShownQueue().every(changesOnlyValues),
    isSendingNewEntries(listId) {
      const shown = queue.getShownQueue();
      return shown.some(createsEntriesOf(listId)) && !shown.some(({ error }) => error);
    },
    isActionQueuedFor: queue.isActionQueuedFor,
    onQueueChange: queue.onChange,
    isListAvailableOffline,
    getActiveListSynchronizations,
    isWorkspaceAvailableOffline,
    getActiveWorkspaceSynchronizations,
    ensureListStateIsLoaded,
    ensureWorkspaceStateIsLoaded,
    ensureStatesAreLoaded,
    getData: optimisticData.getData,
    dispatch,
    clearQueue,
    takeOverChanges,
    takeLeftChanges,
    revertAction: undo.revert,
    ...failedActions,
    beginTransaction: () => transactions.beginTransaction(),
    commitTransaction: transactions.commitTransaction,
    rollbackTransaction: transactions.rollbackTransaction,
    ...mergeHandlers,
  };
}
