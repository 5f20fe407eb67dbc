import { TavrinErrorCodes } from '../../../shared/errorCodes';
import type { Uuid } from '../../../shared/records';
import { passwordWasNotKept, waitsForOtherTab } from '../../../shared/sdkConstants';
import type {
  ActionErrorDetails,
  ActionHandler,
  ActionObject,
  DropOutcome,
  OptimisticState,
  OptimisticStateTools,
  ResourceHandler,
} from '../../types';
import type { SerializedError } from '../../types/messages';
import { findNamedRecord } from '../actionHandler';
import { newTextsIn } from '../warnings';
import type { ActionQueue } from './actionQueue';
import type { Flush } from './flush';
import type { OptimisticData } from './optimisticData';
import { goesWith } from './transactions';

interface Dependencies extends Pick<OptimisticStateTools, 'inMemoryDb' | 'resourceHandlers'> {
  queue: ActionQueue;
  flush: Flush;
  optimisticData: OptimisticData;
  getActionHandler(name: string): ActionHandler;
  discard(actions: readonly ActionObject[], error: unknown): Promise<void>;
  flushInTheBackground(): void;
}

/** Explains actions that the server has refused, and retries or discards them. */
export function makeFailedActions({
  queue,
  flush,
  optimisticData,
  inMemoryDb,
  resourceHandlers,
  getActionHandler,
  discard,
  flushInTheBackground,
}: Dependencies): Pick<OptimisticState, 'getActionErrorDetails' | 'retryAction' | 'dropAction'> {
  function findQueued(uuid: Uuid): ActionObject {
    const action = queue.find(uuid);
    if (!action) throw new Error('This action is not in the queue.');
    return action;
  }

  const isActionAvailableOffline = ({ action, identifiers, payload }: ActionObject): boolean =>
    getActionHandler(action).isOptimisticUpdatePossible(optimisticData.getData(), identifiers, payload) &&
    (!identifiers.listId || inMemoryDb.isListAvailableOffline({ listId: identifiers.listId }));

  /** Some payloads repeat texts of their record, for example the name of a field that could not be deleted. */
  function findTypedText({ action, identifiers, payload, formerValues, isUndo }: ActionObject): string {
    if (isUndo) return '';
    const { resource } = getActionHandler(action);
    const handler: ResourceHandler = resourceHandlers[resource];
    // a new entry may have the same title as another one
    const stored = resource === 'LIST_ENTRIES' ? null : findNamedRecord(handler, inMemoryDb.getData(), identifiers);
    return newTextsIn(payload, formerValues, stored);
  }

  const getActionErrorDetails: OptimisticState['getActionErrorDetails'] = async ({ uuid }) => {
    const action = findQueued(uuid);
    const { identifiers, payload, error } = action;
    if (!error) throw new Error('This action does not have an error attached to it.');
    if (error.code === waitsForOtherTab.code || error.code === passwordWasNotKept.code) {
      return { translateId: `STORE.ERROR_MESSAGES.${error.code}`, code: error.code, actionIsAvailableOffline: true };
    }
    const { code, message, description, descriptionId, descriptionValues }: SerializedError = error.code
      ? error
      : TavrinErrorCodes.UNKNOWN_ERROR;
    const details: ActionErrorDetails = {
      translateId: 'ERRORS.UNKNOWN_ERROR.NAME',
      code: code as string,
      // the message is for developers
      serverSideErrorMessage: description || message,
      descriptionId,
      descriptionValues,
      actionIsAvailableOffline: isActionAvailableOffline(action),
    };
    // a transaction is discarded as a whole
    const typedText = goesWith(action, queue.getQueue())
      .flatMap((member) => findTypedText(member) || [])
      .join('\n');
    if (typedText) details.typedText = typedText;
    try {
      const { getErrorMessage } = getActionHandler(action.action);
      return { ...details, ...getErrorMessage(optimisticData.getData(), identifiers, payload, error, inMemoryDb.getData()) };
    } catch {
      // the data that the message refers to no longer exists
      return details;
    }
  };

  async function retryAction({ uuid }: { uuid: Uuid }) {
    queue.cancelLeaving(uuid);
    await queue.modifyAction(uuid, { error: null, attemptCount: 0 }, { evenIfNotStored: true });
    flushInTheBackground();
  }

  /**
   * After a lost response, the server may have saved the change. The user is then notified, instead of seeing the change disappear
   * and return.
   */
  async function dropAction({ uuid }: { uuid: Uuid }): Promise<DropOutcome> {
    const action = findQueued(uuid);
    const together = goesWith(action, queue.getQueue());
    const error = action.error ?? new Error('dropFailedAction: Unexpected lack of error for action.');
    // The page of a lost list may be discarding it already, and then tells the user if it was saved.
    if (queue.getWorkOn(uuid) === 'leaving') return 'notSaved';
    const isBeingSent = queue.isBeingSent(uuid);
    const dropped = queue.whileAtWork(together, 'leaving', async () => {
      const outcome = isBeingSent ? 'unknown' : await flush.resolveDoubt(action);
      if (outcome === 'saved') return outcome;
      // the server's answer can take long, and "Try again" cancels the removal
      if (!isBeingSent && queue.getWorkOn(uuid) !== 'leaving') return 'notSaved';
      await discard(together, error);
      return outcome;
    });
    return dropped.finally(flushInTheBackground);
  }

  return { getActionErrorDetails, retryAction, dropAction };
}
