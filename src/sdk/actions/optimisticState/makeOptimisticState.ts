import { groupBy, isEmpty } from 'lodash-es';
import { v4 as createUuid } from 'uuid';
import { TavrinErrorCodes } from '../../../shared/errorCodes';
import type { Uuid } from '../../../shared/records';
import { validateParameters } from '../../../shared/utils/validateParameters';
import type { ActionObject, Identifiers, NewAction, OptimisticState, OptimisticStateTools, ResourceUpdate } from '../../types';
import { toQueuedPayload } from '../actionHandler';
import { makeOptimisticStateResourceHandlers } from '../optimisticStateResourceHandlers';
import { makeActionQueue } from './actionQueue';
import { makeFlush } from './flush';
import { makeOptimisticData } from './optimisticData';
import { makeQueuePersistence } from './queuePersistence';
import { consolidateResourceUpdates, publishResourceUpdates, revertResourceUpdates } from './resourceUpdates';
import { printable } from './secrets';
import { makeTransactions } from './transactions';
import { makeUndo } from './undo';

const optionalText = { type: ['string', 'undefined'] } as const;
const optionalFlag = { type: ['boolean', 'undefined'] } as const;
const flag = { type: 'boolean', default: false } as const;
const requestDescription = {
  action: { type: 'string' },
  identifiers: { type: 'object' },
  // a time that is sent alone is a text once it has been in the queue
  payload: { type: ['object', 'string', 'undefined'] },
  uuid: optionalText,
  failSilently: flag,
  manualErrorHandling: flag,
  waitForServerResponse: optionalFlag,
  priority: { type: 'number', default: 0 },
  transactionId: optionalText,
  dependentOnTransactionId: optionalText,
  captcha: { type: ['object', 'null'], default: null },
  committed: optionalFlag,
  error: { type: ['object', 'null'], default: null },
  formerValues: { type: ['object', 'undefined'] },
} as const;

/** The one way in which the client changes data: shown at once, kept until the service has it, and taken back if it refuses. */
export function makeOptimisticState(tools: OptimisticStateTools): OptimisticState {
  const { actionHandlers, resourceHandlers, inMemoryDb, connectionChecker, tavrinFetch } = tools;

  function getHandlers(name: string) {
    const actionHandler = Object.hasOwn(actionHandlers, name) ? actionHandlers[name] : undefined;
    if (!actionHandler) throw new Error(`Unkown action: ${name}`);
    const resourceHandler = resourceHandlers[actionHandler.resource];
    if (!resourceHandler) throw new Error(`Unkown resource: ${actionHandler.resource}`);
    return { actionHandler, resourceHandler };
  }
  const getActionHandler = (name: string) => getHandlers(name).actionHandler;

  async function ensureRequiredStateIsLoadedForAction({ identifiers, payload }: Pick<ActionObject, 'identifiers' | 'payload'>) {
    const { listId, workspaceId } = identifiers;
    const targetListId = payload?.targetListId;
    await Promise.all([
      inMemoryDb.initialLoad,
      listId && inMemoryDb.ensureListStateIsLoaded({ listId }),
      workspaceId && inMemoryDb.ensureWorkspaceStateIsLoaded({ workspaceId }),
      targetListId && inMemoryDb.ensureListStateIsLoaded({ listId: targetListId }),
    ]);
  }

  /* ------------------------------------------------ the queue and what it shows */

  const persistence = makeQueuePersistence(tools);
  const queue = makeActionQueue({ persistence, loadStateFor: ensureRequiredStateIsLoadedForAction });
  const optimisticData = makeOptimisticData({ inMemoryDb, getQueue: queue.getShownQueue, getHandlers });
  // the first subscriber: whoever hears of a change later finds it in the data
  inMemoryDb.onChange(optimisticData.update);
  queue.onChange(optimisticData.update);
  optimisticData.update();

  const mergeHandlers = makeOptimisticStateResourceHandlers({
    inMemoryDb,
    resourceHandlers,
    getOptimisticData: optimisticData.getData,
    isResourceAffectedByOptimisticUpdates: optimisticData.isResourceAffectedByOptimisticUpdates,
  });

  const publish = (updates: readonly ResourceUpdate[]) => publishResourceUpdates(optimisticData.getData(), updates, resourceHandlers);

  async function takeBack(uuid: Uuid, error: unknown) {
    const { before, after } = revertResourceUpdates(optimisticData.getUpdates(uuid));
    publish(before);
    await queue.dropAction(uuid);
    publish(after);
    queue.reject(uuid, error);
  }
  async function dropAndRevert(uuid: Uuid, error: unknown) {
    await takeBack(uuid, error);
    undo.unregister(uuid);
  }

  const flushInTheBackground = () => flush.tryToFlushQueueInTheBackground();
  const transactions = makeTransactions({
    queue,
    mergeHandlers,
    inMemoryDb,
    resourceHandlers,
    tavrinFetch,
    getData: optimisticData.getData,
    getActionHandler,
    dropAndRevert,
    flushInTheBackground,
  });
  const flush = makeFlush({
    queue,
    optimisticData,
    inMemoryDb,
    resourceHandlers,
    connectionChecker,
    getActionHandler,
    dropAndRevert,
    saveTransaction: transactions.saveTransaction,
  });

  /* ------------------------------------------------------------- the dispatch */

  function assertTransactionIsInProgress({ transactionId, dependentOnTransactionId, committed }: NewAction) {
    const id = transactionId ?? dependentOnTransactionId;
    if (id && committed !== true && !transactions.isTransactionInProgress(id)) throw new Error(`Transaction ${id} not in progress.`);
  }

  function prepareUndo(action: ActionObject) {
    try {
      const undoAction = getActionHandler(action.action).getUndoAction(optimisticData.getData(), action.identifiers, action.payload);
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
      // what is not held here is written whole
      return {};
    }
  }

  const isShownAtOnce = ({ availableOffline, waitForServerResponse }: ActionObject) => availableOffline && waitForServerResponse !== true;

  async function append(action: ActionObject): Promise<ActionObject> {
    const { isOptimisticUpdatePossible } = getActionHandler(action.action);
    let appended = action;
    let isPrepared = false;
    // the pages are told before the store has the change: that takes several times as long as everything else
    const preview = {
      show() {
        optimisticData.update();
        if (isShownAtOnce(appended)) publish(consolidateResourceUpdates(optimisticData.getUpdates(action.uuid)));
      },
      takeBack(withdraw: () => void) {
        const { before, after } = revertResourceUpdates(isShownAtOnce(appended) ? optimisticData.getUpdates(action.uuid) : []);
        publish(before);
        withdraw();
        optimisticData.update();
        publish(after);
      },
    };
    const add = (held: ActionObject[]) => {
      // its transaction may have ended while the action waited for its data
      assertTransactionIsInProgress(action);
      // in the queue's turn, so that the data shows every earlier change
      prepareUndo(action);
      isPrepared = true;
      const availableOffline = isOptimisticUpdatePossible(optimisticData.getData(), action.identifiers, action.payload);
      appended = { ...action, ...findFormerValues(action), availableOffline };
      return [...held, appended];
    };
    await queue.modifyAndShow(add, preview).catch((error) => {
      if (isPrepared) undo.unregister(action.uuid);
      throw error;
    });
    return appended;
  }

  async function enqueue(request: NewAction, { wasDispatchedBefore = false } = {}): Promise<any> {
    const given = validateParameters(request, requestDescription) as NewAction;
    const { actionHandler } = getHandlers(given.action);
    const { identifierValidation, payloadValidation, optimisticServerResponse } = actionHandler;
    const identifiers: Identifiers = validateParameters(given.identifiers, identifierValidation as any);
    const payload = payloadValidation && !wasDispatchedBefore ? validateParameters(given.payload, payloadValidation as any) : given.payload;
    assertTransactionIsInProgress(given);

    const action = {
      ...given,
      uuid: given.uuid ?? createUuid(),
      identifiers,
      payload: toQueuedPayload(payload),
      timestamp: new Date(),
      retryCount: 0,
      attemptCount: 0,
      resource: actionHandler.resource,
    } as ActionObject;
    await ensureRequiredStateIsLoadedForAction(action);
    const appended = await append(action);
    const { uuid, waitForServerResponse, transactionId } = appended;

    if (isShownAtOnce(appended)) {
      flushInTheBackground();
      return optimisticServerResponse(optimisticData.getData(), identifiers, action.payload);
    }
    if (waitForServerResponse === false || transactionId) {
      flushInTheBackground();
      if (waitForServerResponse === false) return null;
      throw new Error('Waiting for the server response is not supported within a transaction.');
    }
    const answer = queue.waitForActionResponse(uuid);
    flushInTheBackground();
    return answer;
  }
  /** The changes that are on their way into the queue. */
  const arriving = new Set<Uuid>();

  async function dispatch(action: NewAction): Promise<any> {
    const { uuid } = action;
    if (uuid) arriving.add(uuid);
    try {
      return await enqueue(action);
    } finally {
      if (uuid) arriving.delete(uuid);
    }
  }

  async function dispatchMulitipleInTransaction(actions: NewAction[]) {
    const { transactionId } = transactions.beginTransaction();
    try {
      // nobody waits for single members
      for (const action of actions) await dispatch({ ...action, transactionId, waitForServerResponse: false });
    } catch (error) {
      await transactions.rollbackTransaction({ transactionId });
      throw error;
    }
    return transactions.commitTransaction({ transactionId });
  }

  async function takeLeftChanges({ userId, actions }: { userId: number | null; actions: NewAction[] }): Promise<boolean> {
    await Promise.all([inMemoryDb.initialLoad, queue.initialLoad]);
    if ((inMemoryDb.getData().currentUser?.id ?? null) !== userId) return false;
    const candidates = actions.filter(({ uuid }) => uuid && !arriving.has(uuid));
    await persistence.withUnknown(
      candidates.map(({ uuid }) => uuid as Uuid),
      async (unknown) => {
        // another page may have handed them over meanwhile
        const isLost = ({ uuid }: NewAction) => uuid && unknown.has(uuid) && !arriving.has(uuid) && !queue.find(uuid);
        const lost = candidates.filter(isLost);
        for (const group of Object.values(groupBy(lost, ({ uuid, transactionId }) => transactionId ?? uuid))) {
          try {
            if (group[0].transactionId) await dispatchMulitipleInTransaction(group);
            // its page is gone: nobody waits for what the service says
            else await dispatch({ ...group[0], waitForServerResponse: false });
          } catch (error) {
            console.error('A change of a page that was left is lost.', group.map(printable), error);
          }
        }
      },
    );
    return true;
  }

  const undo = makeUndo({
    queue,
    transactions,
    takeBack,
    dispatch,
    dispatchAgain: (action) => enqueue(action, { wasDispatchedBefore: true }),
    dispatchMulitipleInTransaction,
  });

  /* --------------------------------------------------------- failed actions */

  function findQueued(uuid: Uuid): ActionObject {
    const action = queue.find(uuid);
    if (!action) throw new Error('This action is not in the queue.');
    return action;
  }

  const isActionAvailableOffline = ({ action, identifiers, payload }: ActionObject): boolean =>
    getActionHandler(action).isOptimisticUpdatePossible(optimisticData.getData(), identifiers, payload) &&
    (!identifiers.listId || inMemoryDb.isListAvailableOffline({ listId: identifiers.listId }));

  const getActionErrorDetails: OptimisticState['getActionErrorDetails'] = async ({ uuid }) => {
    const action = findQueued(uuid);
    const { identifiers, payload, error } = action;
    if (!error) throw new Error('This action does not have an error attached to it.');
    const { code, message, description } = error.code ? error : { ...TavrinErrorCodes.UNKNOWN_ERROR, message: undefined };
    const details = {
      translateId: 'ERRORS.UNKNOWN_ERROR.NAME',
      code: code as string,
      serverSideErrorMessage: message || description,
      actionIsAvailableOffline: isActionAvailableOffline(action),
    };
    try {
      const { getErrorMessage } = getActionHandler(action.action);
      return { ...details, ...getErrorMessage(optimisticData.getData(), identifiers, payload, error, inMemoryDb.getData()) };
    } catch {
      // the message is about data that is gone
      return details;
    }
  };

  async function retryAction({ uuid }: { uuid: Uuid }) {
    // what fails is kept on the action, where the user sees it
    await queue.modifyAction(uuid, { error: null, attemptCount: 0 }).then(flushInTheBackground, () => {});
  }

  async function dropAction({ uuid }: { uuid: Uuid }) {
    const action = findQueued(uuid);
    const { transactionId, committed } = action;
    const meant =
      transactionId && committed
        ? queue.getQueue().filter((other) => [other.transactionId, other.dependentOnTransactionId].includes(transactionId))
        : [action];
    const error = action.error ?? new Error('dropFailedAction: Unexpected lack of error for action.');
    for (const other of [...meant].reverse()) await dropAndRevert(other.uuid, error);
    flushInTheBackground();
  }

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
      if (onLine && !wasOnline) takeOverChanges();
      wasOnline = onLine;
    });
    flushInTheBackground();
  }
  start();

  const { isListAvailableOffline, getActiveListSynchronizations, isWorkspaceAvailableOffline, getActiveWorkspaceSynchronizations } =
    inMemoryDb;
  const { ensureListStateIsLoaded, ensureWorkspaceStateIsLoaded, ensureStatesAreLoaded } = inMemoryDb;
  return {
    // a start that has failed can be followed by another
    get initialLoad() {
      return Promise.all([inMemoryDb.initialLoad, queue.initialLoad]);
    },
    isQueueEmpty: queue.isQueueEmpty,
    isActionQueuedFor: queue.isActionQueuedFor,
    getActionErrorDetails,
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
    retryAction,
    dropAction,
    beginTransaction: transactions.beginTransaction,
    commitTransaction: transactions.commitTransaction,
    rollbackTransaction: transactions.rollbackTransaction,
    ...mergeHandlers,
  };
}
