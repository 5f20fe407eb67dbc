import { sortBy } from 'lodash-es';
import { v4 as createUuid } from 'uuid';
import type { Uuid } from '../../../shared/records';
import { revertErrors } from '../../../shared/sdkConstants';
import type { ActionObject, NewAction, UndoAction } from '../../types';
import type { ActionQueue } from './actionQueue';
import { belongsToTransaction, type Transactions } from './transactions';

interface Registration {
  action: ActionObject;
  undoAction: (UndoAction & { uuid: Uuid }) | null;
}

/** The pages remember a thousand each. */
const LONGEST_MEMORY = 10_000;

interface Dependencies {
  queue: ActionQueue;
  transactions: Pick<Transactions, 'isTransactionInProgress'>;
  /** Takes the action back, and answers who waits for it with the error. */
  takeBack(uuid: Uuid, error: unknown): Promise<void>;
  dispatch(action: NewAction): Promise<unknown>;
  /** An action that was dispatched before: its payload is in the form that the queue keeps. */
  dispatchAgain(action: NewAction): Promise<unknown>;
  dispatchMulitipleInTransaction(actions: NewAction[]): Promise<unknown>;
}

/** Undo and redo alike: both take back what a uuid stands for, and name what takes it back in turn. */
export function makeUndo({ queue, transactions, takeBack, dispatch, dispatchAgain, dispatchMulitipleInTransaction }: Dependencies) {
  const registrations = new Map<Uuid, Registration>();
  /** What an undo took out of the queue, until a redo brings it back. */
  const dropped = new Map<Uuid, { all: ActionObject[]; remaining: ActionObject[] }>();

  async function takeOutOfQueue(action: ActionObject) {
    const { transactionId, committed, uuid } = action;
    const meant = transactionId && committed ? queue.getQueue().filter((other) => belongsToTransaction(other, transactionId)) : [action];
    if (meant.some((other) => queue.isActionRunning(other.uuid))) throw new Error(revertErrors.isRunning);
    for (const other of [...meant].reverse()) await takeBack(other.uuid, new Error('Action was dropped via undo.'));
    dropped.set(uuid, { all: meant, remaining: meant });
    return { removeFromSourceStack: meant.map((other) => other.uuid), addToTargetStack: [uuid] };
  }

  async function bringBack(uuid: Uuid, { all, remaining }: { all: ActionObject[]; remaining: ActionObject[] }) {
    for (const [index, held] of remaining.entries()) {
      const { action, identifiers, payload, failSilently, manualErrorHandling, waitForServerResponse, priority, committed } = held;
      const again: NewAction = { uuid: held.uuid, action, identifiers, payload, failSilently, manualErrorHandling, priority };
      if (waitForServerResponse !== undefined) again.waitForServerResponse = waitForServerResponse;
      for (const key of ['transactionId', 'dependentOnTransactionId'] as const) {
        const id = held[key];
        // without its transaction it goes out on its own
        if (id && (committed || transactions.isTransactionInProgress(id))) Object.assign(again, { [key]: id, committed });
      }
      await dispatchAgain(again);
      // a redo that fails half-way must not bring the first ones back twice
      dropped.set(uuid, { all, remaining: remaining.slice(index + 1) });
    }
    dropped.delete(uuid);
    return { removeFromSourceStack: all.map((action) => action.uuid), addToTargetStack: [uuid] };
  }

  const undoOf = ({ undoAction }: Registration) => {
    if (!undoAction) throw new Error(revertErrors.hasNoUndo);
    return undoAction;
  };

  async function undoTransaction(registration: Registration) {
    const { transactionId } = registration.action;
    const members = sortBy(
      [...registrations.values()].filter(({ action }) => action.transactionId === transactionId && !dropped.has(action.uuid)),
      ({ action }) => -action.timestamp.getTime(),
    );
    const undoActions = members.map(undoOf);
    await dispatchMulitipleInTransaction(undoActions);
    return { removeFromSourceStack: members.map(({ action }) => action.uuid), addToTargetStack: [undoOf(registration).uuid] };
  }

  return {
    register({ action, undoAction }: { action: ActionObject; undoAction: UndoAction | null }) {
      const { uuid } = action;
      registrations.delete(uuid);
      registrations.set(uuid, { action, undoAction: undoAction && { ...undoAction, uuid: undoAction.uuid ?? createUuid() } });
      if (registrations.size > LONGEST_MEMORY) registrations.delete(registrations.keys().next().value as Uuid);
    },
    /** For actions that never reach the service: undoing them would write old values over what others saved meanwhile. */
    unregister: (uuid: Uuid) => registrations.delete(uuid),

    async revert({ uuid }: { uuid: Uuid }): Promise<{ removeFromSourceStack: Uuid[]; addToTargetStack: Uuid[] }> {
      const registration = registrations.get(uuid);
      if (!registration) throw new Error(revertErrors.isUnknown);
      if (queue.isActionRunning(uuid)) throw new Error(revertErrors.isRunning);

      // before the queue, which holds the first ones again after a redo that failed half-way
      const taken = dropped.get(uuid);
      if (taken) return bringBack(uuid, taken);
      const queued = queue.find(uuid);
      if (queued) return takeOutOfQueue(queued);
      if (registration.action.transactionId) return undoTransaction(registration);
      const undoAction = undoOf(registration);
      await dispatch(undoAction);
      return { removeFromSourceStack: [uuid], addToTargetStack: [undoAction.uuid] };
    },
  };
}
