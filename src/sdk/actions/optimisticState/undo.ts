import { compact, isEmpty, mapValues, pick, uniq } from 'lodash-es';
import { v4 as createUuid } from 'uuid';
import type { EntryChange, Uuid } from '../../../shared/records';
import { revertErrors } from '../../../shared/sdkConstants';
import { wait } from '../../../shared/utils/wait';
import type { ActionObject, NewAction, OwnValues, UndoAction } from '../../types';
import { payloadValues } from '../actionHandler';
import type { ActionQueue } from './actionQueue';
import type { OvertakenCheck } from './overtaken';
import { goesWith, type Transactions } from './transactions';

interface Registration {
  action: ActionObject;
  /** The changes that revert the action, in the order in which they are sent. */
  changes: Change[] | null;
}

interface Change {
  request: NewAction & { uuid: Uuid };
  /** Available once the server has responded. */
  own?: OwnValues;
}

interface Reverted {
  removeFromSourceStack: Uuid[];
  addToTargetStack: Uuid[];
  /** Set if nothing was shown before the server had responded. */
  hasWaited?: boolean;
}

/** Each page remembers up to a thousand changes. */
const LONGEST_MEMORY = 10_000;
/** The time in ms that an undo waits for the response to the change. */
const PATIENCE = 10_000;

interface Dependencies {
  queue: ActionQueue;
  transactions: Pick<Transactions, 'isTransactionInProgress'>;
  overtaken: OvertakenCheck;
  /** Whether the change is shown before the server has responded. */
  isShownAtOnce(action: NewAction): boolean;
  /** Called after an undo that has kept newer values of other users. */
  warnOfKeptValues(): void;
  /** Removes the actions from the queue in one step, and rejects their callers with the error. */
  takeBack(actions: ActionObject[], error: unknown): Promise<void>;
  dispatch(action: NewAction): Promise<unknown>;
  /** Dispatches an action again. Its payload already has the form that the queue uses. */
  dispatchAgain(action: NewAction): Promise<unknown>;
  /** Commits what `dispatchMembers` dispatches, or rolls it back. */
  inTransaction(dispatchMembers: (transactionId: string) => Promise<void>): Promise<unknown>;
}

/** Returns the action as the page dispatched it. */
function asRequested(held: ActionObject): NewAction {
  const { uuid, action, identifiers, payload, failSilently, manualErrorHandling, priority } = held;
  const optional = pick(held, 'waitForServerResponse', 'formerValues', 'ownValues', 'isUndo', 'undone', 'isPart', 'needsNoUndo');
  return { uuid, action, identifiers, payload, failSilently, manualErrorHandling, priority, ...optional };
}

/** If the server has kept both versions of a paragraph, the undo restores the one of the other user instead of the former text. */
function withTextsOfBoth({ request, own }: Change, response: unknown): Change {
  const { uuid, id = '' } = request.identifiers;
  const texts = (response as Partial<EntryChange> | null)?.textsOfBoth?.[uuid ?? id];
  const payload = payloadValues(request);
  const before = pick(texts?.before, Object.keys(payload));
  if (!texts || isEmpty(before)) return { request, own };
  const saved = pick(texts.saved, Object.keys(before));
  const formerValues = mapValues(request.formerValues, (value, key) => saved[key] ?? value);
  return {
    request: { ...request, payload: { ...payload, ...before }, ...(request.formerValues && { formerValues }) },
    own: { saved: own?.saved ?? {}, written: { ...own?.written, ...saved } },
  };
}

/** Handles undo and redo in the same way: both revert the change with a uuid, and return the uuid of the change that reverts it in turn. */
export function makeUndo(dependencies: Dependencies) {
  const { queue, transactions, overtaken, isShownAtOnce, warnOfKeptValues, takeBack, dispatch, dispatchAgain, inTransaction } =
    dependencies;
  /** In the order in which the actions were queued. */
  const registrations = new Map<Uuid, Registration>();
  /** Actions that an undo removed from the queue, kept for a redo. */
  const dropped = new Map<Uuid, ActionObject[]>();

  async function takeOutOfQueue(uuid: Uuid, actions: ActionObject[]): Promise<Reverted> {
    await takeBack(actions, new Error('Action was dropped via undo.'));
    dropped.set(uuid, actions);
    return { removeFromSourceStack: actions.map((action) => action.uuid), addToTargetStack: [uuid] };
  }

  function bringBackOne(action: ActionObject) {
    const { transactionId, dependentOnTransactionId } = action;
    const isOpen = transactions.isTransactionInProgress(transactionId ?? dependentOnTransactionId ?? '');
    // Without its transaction, it is sent on its own.
    const membership = transactionId ? { transactionId } : { dependentOnTransactionId };
    return dispatchAgain({ ...asRequested(action), ...(isOpen && membership) });
  }

  /** Dispatches the actions as a new transaction, so that none is sent before all of them are queued. */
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

  /** Returns the queued actions that leave the queue with this one, once none of them is being sent. */
  async function findIdle(uuid: Uuid): Promise<ActionObject[]> {
    for (const until = Date.now() + PATIENCE; ; ) {
      const queued = queue.find(uuid);
      const together = queued ? goesWith(queued, queue.getQueue()) : [];
      const busy = uniq([uuid, ...together.map((other) => other.uuid)]).filter(queue.isBeingSent);
      if (busy.length === 0) return together;
      const rest = until - Date.now();
      if (rest <= 0) throw new Error(revertErrors.isRunning);
      await Promise.race([queue.whenIdle(busy), wait(rest)]);
    }
  }

  const changesOf = ({ changes }: Registration) => {
    if (!changes) throw new Error(revertErrors.hasNoUndo);
    return changes;
  };

  /** Returns the requests that revert the action without overwriting later changes by others. */
  async function findFreeRequests(registration: Registration): Promise<Change['request'][]> {
    const requests = await Promise.all(
      changesOf(registration).map(({ request, own = overtaken.findOwnValues(request, registration.action) }) =>
        overtaken.withoutOvertaken(request, own),
      ),
    );
    const undone = registration.action.transactionId ?? registration.action.uuid;
    return compact(requests).map((request) => ({ ...request, undone }));
  }

  const dispatchTogether = (requests: NewAction[]) =>
    inTransaction(async (id) => {
      for (const request of requests) await dispatch({ ...request, transactionId: id, waitForServerResponse: false });
    });

  async function undoSaved(registration: Registration): Promise<Reverted> {
    const { transactionId } = registration.action;
    const isMember = ({ action }: Registration) => action.transactionId === transactionId && !dropped.has(action.uuid);
    const newestFirst = transactionId ? [...registrations.values()].filter(isMember).reverse() : [registration];
    const all = newestFirst.flatMap(changesOf);
    const isUndo = !registration.action.isUndo;
    const free = (await Promise.all(newestFirst.map(findFreeRequests))).flat().map((request) => ({ ...request, isUndo }));
    if (free.length === 0) throw new Error(revertErrors.isOvertaken);
    const isTransaction = all.length > 1 || Boolean(transactionId);
    const hasWaited = !isTransaction && (Boolean(free[0].waitForServerResponse) || !isShownAtOnce(free[0]));
    // who waits for the server is told of a refusal, for example because the record was deleted for good
    await (isTransaction ? dispatchTogether(free) : dispatch({ ...free[0], ...(hasWaited && { failSilently: true }) }));
    const whole = new Set(all.map(({ request }) => request.payload));
    if (free.length < all.length || free.some(({ payload }) => !whole.has(payload))) warnOfKeptValues();
    const ofThis = changesOf(registration).map(({ request }) => request.uuid);
    const { uuid } = free.find((request) => ofThis.includes(request.uuid)) ?? free[0];
    return { removeFromSourceStack: newestFirst.map(({ action }) => action.uuid), addToTargetStack: [uuid], hasWaited };
  }

  return {
    register({ action, undoAction }: { action: ActionObject; undoAction: UndoAction | null }) {
      const { uuid } = action;
      const { followUps = [], ...first } = undoAction ?? {};
      const changes =
        undoAction && [first as NewAction, ...followUps].map((change) => ({ request: { ...change, uuid: change.uuid ?? createUuid() } }));
      registrations.delete(uuid);
      registrations.set(uuid, { action, changes: action.needsNoUndo ? [] : changes });
      if (registrations.size > LONGEST_MEMORY) registrations.delete(registrations.keys().next().value as Uuid);
    },
    noteResponse(uuid: Uuid, response: unknown, isRepeated: boolean) {
      const registration = registrations.get(uuid);
      if (!registration) return;
      const { action, changes } = registration;
      try {
        for (const change of changes ?? []) {
          const own = overtaken.findOwnValues(change.request, action, response, { isRepeated });
          const { request } = change;
          Object.assign(change, withTextsOfBoth({ request, own }, response));
          // the user may have undone the change before its response arrived
          if (change.request === request || !queue.find(request.uuid)) continue;
          const { payload } = change.request;
          void queue.modifyAction(request.uuid, { payload, ownValues: change.own }, { evenIfNotStored: true });
        }
      } catch (error) {
        // the change itself has been saved
        console.error('Response not kept for an undo.', error);
      }
    },
    /** The server would refuse to change an entry that the user cannot see. */
    noteWithheld(uuid: Uuid) {
      const registration = registrations.get(uuid);
      if (registration) registration.changes = null;
    },
    /**
     * Returns the actions of a request that still have to be sent, without values that others changed while an undo waited for the
     * server.
     */
    async withoutNewerValues(members: ActionObject[]): Promise<ActionObject[]> {
      // the first member has the status of all
      const wasRefused = members[0].status === 'refused';
      const free = await Promise.all(
        members.map((member) => (member.ownValues ? overtaken.withoutOvertakenMeanwhile(member, member.ownValues, wasRefused) : member)),
      );
      if (free.every((member, index) => member === members[index])) return members;
      warnOfKeptValues();
      for (const [index, member] of members.entries()) {
        const [registration, rest] = [registrations.get(member.uuid), free[index]];
        if (!rest || rest === member || !registration) continue;
        const [first] = registration.changes ?? [];
        if (first) first.request = { ...first.request, payload: pick(payloadValues(first.request), Object.keys(payloadValues(rest))) };
      }
      return compact(free);
    },
    /** For actions that are left out of their transaction. The undo or redo of the other members must not revert them. */
    noteLeftOut(uuid: Uuid) {
      const registration = registrations.get(uuid);
      if (registration) registration.changes = [];
    },
    /** For actions that never reach the server: undoing them would write old values over what others saved meanwhile. */
    unregister: (uuid: Uuid) => registrations.delete(uuid),

    async revert({ uuid }: { uuid: Uuid }): Promise<Reverted> {
      const taken = dropped.get(uuid);
      if (taken) return bringBack(uuid, taken);
      const registration = registrations.get(uuid);
      if (!registration) throw new Error(revertErrors.isUnknown);

      const together = await findIdle(uuid);
      // After a lost response, the server may have saved the change. It then stays in the queue, followed by the change that reverts it.
      if (together.length && !together.some(({ status }) => status === 'inDoubt')) return takeOutOfQueue(uuid, together);
      return undoSaved(registration);
    },
  };
}
