import { pick } from 'lodash-es';
import { v4 as createUuid } from 'uuid';
import type { Uuid } from '../../../shared/records';
import { revertErrors } from '../../../shared/sdkConstants';
import type { ActionObject, NewAction, UndoAction } from '../../types';
import type { ActionQueue } from './actionQueue';
import { goesWith, type Transactions } from './transactions';

interface Registration {
  action: ActionObject;
  undoAction: (UndoAction & { uuid: Uuid }) | null;
  /** Once the server has it. */
  response?: unknown;
}

interface Reverted {
  removeFromSourceStack: Uuid[];
  addToTargetStack: Uuid[];
}

/** The pages remember a thousand each. */
const LONGEST_MEMORY = 10_000;

interface Dependencies {
  queue: ActionQueue;
  transactions: Pick<Transactions, 'isTransactionInProgress'>;
  isOvertaken(action: ActionObject, undoAction: UndoAction, response: unknown): boolean;
  /** Takes the actions out of the queue in one step, and answers who waits for them with the error. */
  takeBack(actions: ActionObject[], error: unknown): Promise<void>;
  dispatch(action: NewAction): Promise<unknown>;
  /** An action that was dispatched before: its payload is in the form that the queue keeps. */
  dispatchAgain(action: NewAction): Promise<unknown>;
  /** Commits what `dispatchMembers` dispatches, or rolls it back. */
  inTransaction(dispatchMembers: (transactionId: string) => Promise<void>): Promise<unknown>;
}

/** The action as the page asked for it. */
function asRequested(held: ActionObject): NewAction {
  const { uuid, action, identifiers, payload, failSilently, manualErrorHandling, priority } = held;
  const optional = pick(held, 'waitForServerResponse', 'formerValues');
  return { uuid, action, identifiers, payload, failSilently, manualErrorHandling, priority, ...optional };
}

/** Undo and redo alike: both take back what a uuid stands for, and name what takes it back in turn. */
export function makeUndo({ queue, transactions, isOvertaken, takeBack, dispatch, dispatchAgain, inTransaction }: Dependencies) {
  /** In the order in which the actions entered the queue. */
  const registrations = new Map<Uuid, Registration>();
  /** What an undo took out of the queue, until a redo brings it back. */
  const dropped = new Map<Uuid, ActionObject[]>();

  async function takeOutOfQueue(uuid: Uuid, actions: ActionObject[]): Promise<Reverted> {
    await takeBack(actions, new Error('Action was dropped via undo.'));
    dropped.set(uuid, actions);
    return { removeFromSourceStack: actions.map((action) => action.uuid), addToTargetStack: [uuid] };
  }

  function bringBackOne(action: ActionObject) {
    const { transactionId, dependentOnTransactionId } = action;
    const isOpen = transactions.isTransactionInProgress(transactionId ?? dependentOnTransactionId ?? '');
    // Without its transaction it goes out on its own.
    const membership = transactionId ? { transactionId } : { dependentOnTransactionId };
    return dispatchAgain({ ...asRequested(action), ...(isOpen && membership) });
  }

  /** As a new transaction, which holds every member back until the last one is queued. */
  const bringBackTransaction = (actions: ActionObject[]) =>
    inTransaction(async (id) => {
      for (const action of actions) {
        const membership = action.transactionId ? { transactionId: id } : { dependentOnTransactionId: id };
        await dispatchAgain({ ...asRequested(action), ...membership, waitForServerResponse: false });
      }
    });

  async function bringBack(uuid: Uuid, actions: ActionObject[]): Promise<Reverted> {
    const isTransaction = actions.some(({ transactionId, committed }) => transactionId && committed);
    await (isTransaction ? bringBackTransaction(actions) : bringBackOne(actions[0]));
    dropped.delete(uuid);
    return { removeFromSourceStack: actions.map((action) => action.uuid), addToTargetStack: [uuid] };
  }

  const undoOf = ({ undoAction }: Registration) => {
    if (!undoAction) throw new Error(revertErrors.hasNoUndo);
    return undoAction;
  };

  const dispatchTogether = (undoActions: UndoAction[]) =>
    inTransaction(async (id) => {
      for (const action of undoActions.flatMap(({ followUps = [], ...first }) => [first, ...followUps])) {
        await dispatch({ ...action, transactionId: id, waitForServerResponse: false });
      }
    });

  async function undoTransaction(registration: Registration): Promise<Reverted> {
    const { transactionId } = registration.action;
    const isMember = ({ action }: Registration) => action.transactionId === transactionId && !dropped.has(action.uuid);
    const newestFirst = [...registrations.values()].filter(isMember).reverse();
    await dispatchTogether(newestFirst.map(undoOf));
    return { removeFromSourceStack: newestFirst.map(({ action }) => action.uuid), addToTargetStack: [undoOf(registration).uuid] };
  }

  return {
    register({ action, undoAction }: { action: ActionObject; undoAction: UndoAction | null }) {
      const { uuid } = action;
      registrations.delete(uuid);
      registrations.set(uuid, { action, undoAction: undoAction && { ...undoAction, uuid: undoAction.uuid ?? createUuid() } });
      if (registrations.size > LONGEST_MEMORY) registrations.delete(registrations.keys().next().value as Uuid);
    },
    noteResponse(uuid: Uuid, response: unknown) {
      const registration = registrations.get(uuid);
      if (registration?.undoAction) registration.response = response;
    },
    /** For actions that never reach the server: undoing them would write old values over what others saved meanwhile. */
    unregister: (uuid: Uuid) => registrations.delete(uuid),

    async revert({ uuid }: { uuid: Uuid }): Promise<Reverted> {
      const taken = dropped.get(uuid);
      if (taken) return bringBack(uuid, taken);
      const registration = registrations.get(uuid);
      if (!registration) throw new Error(revertErrors.isUnknown);

      const queued = queue.find(uuid);
      const together = queued ? goesWith(queued, queue.getQueue()) : [];
      if (queue.isActionRunning(uuid) || together.some((other) => queue.isActionRunning(other.uuid))) {
        throw new Error(revertErrors.isRunning);
      }
      // After a lost response the server may have the change. It then stays in the queue, and its opposite follows it.
      if (queued && !together.some(({ mayBeSaved }) => mayBeSaved)) return takeOutOfQueue(uuid, together);
      if (registration.action.transactionId) return undoTransaction(registration);
      const undoAction = undoOf(registration);
      const { action, response } = registration;
      if (response && isOvertaken(action, undoAction, response)) throw new Error(revertErrors.isOvertaken);
      await (undoAction.followUps ? dispatchTogether([undoAction]) : dispatch(undoAction));
      return { removeFromSourceStack: [uuid], addToTargetStack: [undoAction.uuid] };
    },
  };
}
