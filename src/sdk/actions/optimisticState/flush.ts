import { isEqual, maxBy } from 'lodash-es';
import { TavrinErrorCodes } from '../../../shared/errorCodes';
import type { Uuid } from '../../../shared/records';
import { serializeError } from '../../runtime/ports';
import type { ActionHandler, ActionObject, ConnectionReport, OptimisticStateTools } from '../../types';
import { isHeldByOpenTransaction } from '../actionHandler';
import type { ActionQueue } from './actionQueue';
import { completeIdentifiers } from './mergeIdentifiers';
import type { OptimisticData } from './optimisticData';
import { consolidateResourceUpdates, publishResourceUpdates } from './resourceUpdates';
import { assertHasItsPassword, printable } from './secrets';

const { NOT_AVAILABLE_OFFLINE, RESOURCE_ALREADY_EXISTS, UNKNOWN_ERROR } = TavrinErrorCodes;

const errorCodesForWhichAutomaticRetryMakesNoSense = [
  TavrinErrorCodes.API_LIMIT_EXCEEDED,
  TavrinErrorCodes.LIST_ELEMENT_DESCRIPTION_TOO_LONG,
  RESOURCE_ALREADY_EXISTS,
  TavrinErrorCodes.DEPENDENCIES_CYCLE,
].map(({ code }) => code);

interface Dependencies extends Pick<OptimisticStateTools, 'inMemoryDb' | 'resourceHandlers' | 'connectionChecker'> {
  queue: ActionQueue;
  optimisticData: OptimisticData;
  getActionHandler(actionName: string): ActionHandler;
  dropAndRevert(uuid: Uuid, error: unknown): Promise<void>;
  /** Sends all members of a transaction together. */
  saveTransaction(transactionId: string): Promise<unknown>;
}

const isNil = (value: unknown) => value === null || value === undefined;

/** The members of a transaction share the attempts and the error of the first one. */
const carrierOf = (action: ActionObject, queue: readonly ActionObject[]): ActionObject =>
  (action.transactionId && queue.find(({ transactionId }) => transactionId === action.transactionId)) || action;

/** Keeps the error on the action, where the user finds it and decides. */
export async function keepError(queue: ActionQueue, action: ActionObject, error: unknown): Promise<void> {
  const errorToSave = serializeError(error);
  await queue.modifyAction(action.uuid, { error: errorToSave }).catch((modifyActionError) => {
    console.error('Could not save error for action', { errorToSave, modifyActionError, action: printable(action) });
  });
}

/** The count may be raised without being stored: the request is worth more. */
export const increaseAttemptCounter = (queue: ActionQueue, { uuid }: ActionObject) =>
  queue.modifyAction(uuid, { attemptCount: (queue.find(uuid)?.attemptCount ?? 0) + 1 }, { triggerChange: false, evenIfNotStored: true });

/** Takes the queued actions to the service: by priority, those of one priority one after the other. */
export function makeFlush(dependencies: Dependencies) {
  const { queue, optimisticData, inMemoryDb, resourceHandlers, connectionChecker, getActionHandler, dropAndRevert, saveTransaction } =
    dependencies;

  /** What is shown stays as long as the queue has it: an answer that arrives later than a sign-out must not come back. */
  const makeClearedTest = () => {
    const before = queue.getTimesCleared();
    return () => queue.getTimesCleared() !== before;
  };

  /** A lost connection shows first in a failed request, and only later in the checker's own checks. */
  async function isOnlineAfter(error: any): Promise<boolean> {
    if (error?.code || !connectionChecker.isOnline()) return connectionChecker.isOnline();
    const { onLine } = await new Promise<ConnectionReport>((resolve) => {
      const end = connectionChecker.onConnectionChanged((report) => {
        end();
        resolve(report);
      });
      connectionChecker.checkConnection();
    });
    return onLine;
  }

  async function mergeAnswer(action: ActionObject, answer: any, wasCleared: () => boolean) {
    const actionHandler = getActionHandler(action.action);
    const kind = resourceHandlers[actionHandler.resource];
    const { uuid, payload } = queue.find(action.uuid) ?? action;
    // the service has the change: whatever fails from here on, it must not be sent again
    if (isNil(answer) && !actionHandler.updateInMemoryDbIfValueIsNil) {
      await queue.dropAction(uuid, { evenIfNotStored: true });
      return;
    }

    const identifiers = completeIdentifiers(action.identifiers, answer, kind);
    let displayed: unknown;
    try {
      displayed = kind.get(optimisticData.getData(), identifiers);
    } catch (error) {
      console.error('Could not get currently displayed resource', error);
    }
    await queue.dropAction(uuid, { evenIfNotStored: true, triggerChange: false });
    try {
      if (wasCleared()) return;
      await actionHandler.updateInMemoryDb({ inMemoryDb, identifiers, payload, resource: answer });
    } catch (error) {
      console.error('A saved change could not be merged.', printable(action), error);
      return;
    } finally {
      queue.announce();
    }

    const { resource, publishType, publishesAsShown } = actionHandler;
    // what is removed for good looks as before
    if (isNil(answer) || (isEqual(answer, displayed) && publishType !== 'REMOVED')) return;
    // of a copy the action names the original
    const answered = completeIdentifiers({}, answer, kind);
    const isAffected = optimisticData.isResourceAffectedByOptimisticUpdates({ resource, identifiers: { ...identifiers, ...answered } });
    if (isAffected && !publishesAsShown) return;
    try {
      const data = optimisticData.getData();
      actionHandler.publishServerResponseAndReturnResource({ data, identifiers, publishType, serverResponse: answer });
    } catch (error) {
      console.error('The answer to a change could not be published.', printable(action), error);
    }
  }

  async function updatePayload(uuid: Uuid, payload: any) {
    await queue.modifyAction(uuid, { payload });
    publishResourceUpdates(optimisticData.getData(), consolidateResourceUpdates(optimisticData.getUpdates(uuid)), resourceHandlers);
  }

  /** The record that an earlier attempt has made, when a push has brought it meanwhile. */
  function findCreated({ action, identifiers }: ActionObject): unknown {
    const { createsIdentifiedResource, resource } = getActionHandler(action);
    try {
      return createsIdentifiedResource ? resourceHandlers[resource].get(inMemoryDb.getData(), identifiers) : null;
    } catch {
      // incomplete identifiers name nothing
      return null;
    }
  }

  /** Answers what the service did, also after one more try. */
  async function attempt(action: ActionObject): Promise<any> {
    const { uuid } = action;
    const actionHandler = getActionHandler(action.action);
    if (actionHandler.isActionObsolete({ actionObject: action, queue: queue.getQueue() })) {
      await queue.dropAction(uuid);
      return null;
    }

    const wasCleared = makeClearedTest();
    let answer: any;
    try {
      assertHasItsPassword(action);
      await increaseAttemptCounter(queue, action);
      const keepPayload = (payload: unknown) => updatePayload(uuid, payload);
      answer = await actionHandler.save(optimisticData.getData(), action.identifiers, action.payload, keepPayload, action);
    } catch (error: any) {
      return wasCleared() ? null : recover(action, error);
    }
    if (wasCleared()) return null;
    await mergeAnswer(action, answer, wasCleared);
    return answer;
  }

  async function recover(action: ActionObject, error: any): Promise<any> {
    const { uuid } = action;
    if (error?.code === RESOURCE_ALREADY_EXISTS.code) {
      const created = findCreated(action);
      if (!isNil(created)) {
        await queue.dropAction(uuid, { evenIfNotStored: true });
        return created;
      }
    }

    let reported = error ?? UNKNOWN_ERROR;
    if (!(await isOnlineAfter(error))) {
      if (action.availableOffline) {
        // it waits for the connection, however often that goes: such an attempt is none, and the user is not asked
        await queue.modifyAction(uuid, { attemptCount: 0 }, { triggerChange: false, evenIfNotStored: true });
        throw reported;
      }
      reported = NOT_AVAILABLE_OFFLINE;
    }
    const makesSense = !errorCodesForWhichAutomaticRetryMakesNoSense.includes(error?.code);
    if (!action.manualErrorHandling && (action.retryCount ?? 0) < 1 && makesSense) {
      await queue.modifyAction(uuid, { retryCount: (action.retryCount ?? 0) + 1 }, { evenIfNotStored: true });
      const held = queue.find(uuid);
      if (held) return attempt(held);
    }
    if (action.failSilently) await dropAndRevert(uuid, reported);
    else if (queue.find(uuid)) await keepError(queue, action, reported);
    throw reported;
  }

  async function saveAction(action: ActionObject): Promise<any> {
    queue.addToRunning(action);
    let answer: any;
    try {
      answer = await attempt(action);
    } finally {
      queue.removeFromRunning(action.uuid);
    }
    queue.fulfil(action.uuid, answer);
    return answer;
  }

  async function tryToFlushQueue(): Promise<void> {
    for (;;) {
      const all = queue.getQueue();
      const isOffline = !connectionChecker.isOnline();
      const candidates = all.filter((action) => {
        const { error, manualErrorHandling } = carrierOf(action, all);
        return !(isOffline && action.availableOffline) && !(error && manualErrorHandling) && !isHeldByOpenTransaction(action);
      });
      // the first of equal ones
      const next = maxBy(candidates, 'priority');
      if (!next) return;
      // whoever saves the running one goes on afterwards
      if (queue.isActionRunning(next.uuid) || queue.isAnyRunningWithPriority(next.priority)) return;

      const carrier = carrierOf(next, all);
      if (carrier.error) throw carrier.error;
      if (carrier.attemptCount > 1) {
        const error = new Error('Too many attempts without manual retry.');
        if (carrier.failSilently) await dropAndRevert(carrier.uuid, error);
        else await queue.modifyAction(carrier.uuid, { error: serializeError(error) });
        return;
      }
      await (next.transactionId ? saveTransaction(next.transactionId) : saveAction(next));
    }
  }

  return {
    tryToFlushQueue,
    tryToFlushQueueInTheBackground() {
      // what fails is kept on its action
      tryToFlushQueue().catch(() => {});
    },

    /** What failed for want of a connection gets another chance. */
    async clearOfflineErrors() {
      if (queue.isQueueEmpty()) return;
      await queue.modifyQueue((held) =>
        held.map((action) => (action.error?.code === NOT_AVAILABLE_OFFLINE.code ? { ...action, error: null, attemptCount: 0 } : action)),
      );
    },
  };
}
