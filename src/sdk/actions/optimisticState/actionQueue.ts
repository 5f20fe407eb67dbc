import { differenceBy, isEqual, isMatch, maxBy, sortBy } from 'lodash-es';
import type { Uuid } from '../../../shared/records';
import { ChangeCallbackMixin } from '../../../shared/utils/changeCallback';
import { wait } from '../../../shared/utils/wait';
import type { ActionObject, Identifiers, WorkStatus } from '../../types';
import { isHeldByOpenTransaction } from '../actionHandler';
import type { QueuePersistence } from './queuePersistence';

type Queue = ActionObject[];

interface ChangeOptions {
  /** Notify the subscribers. True by default. */
  triggerChange?: boolean;
  /** Apply the change even if the store rejects it, because it describes something that has already happened. */
  evenIfNotStored?: boolean;
  /** Actions that the change removes because the server has saved them. Call `finishMerging` once their responses are merged. */
  merging?: Queue;
  /** Leave the actions of ended SDKs in the store, if they could not be read yet. */
  withoutReading?: boolean;
}

/** What this SDK is doing with an action. */
interface Work {
  action: ActionObject;
  status: WorkStatus;
  /** Resolves when the work has ended. */
  ended: Promise<void>;
  end(): void;
}

/** Whether an action must be neither sent nor reverted now. */
const isBeingSent = (work: Work | undefined): boolean => Boolean(work && work.status !== 'arriving');

/** A change of the queue that was made by the user. */
interface UserChange {
  modify(queue: Queue): Queue;
  resolve(): void;
  reject(error: unknown): void;
}

interface Waiter {
  resolve(value: unknown): void;
  reject(error: unknown): void;
}

interface Dependencies {
  persistence: QueuePersistence;
  /** Loads the data that an action changes, so that the result can be shown. */
  loadStateFor(action: ActionObject): Promise<unknown>;
  isOnline(): boolean;
  /** Called when the store has rejected a change of the user, with the actions that are lost because they cannot be sent either. */
  reportRefusal(error: unknown, lost: Queue): void;
  /** Called after actions of other tabs were taken over, if nothing is about to send them. */
  onTakenOver(): void;
}

/** The delay in ms after which a rejected write to the store is repeated. */
const STORE_RETRY_DELAY = 2000;
const LEAVING_PAUSES = [100, 500, 1000, 2000];

/** Whether one action changes a record that the other one also changes or contains. */
const overlap = (one: ActionObject, other: ActionObject) =>
  isEqual(one.identifiers, {}) || isEqual(other.identifiers, {}) || 'id' in one.identifiers
    ? one.resource === other.resource && isEqual(one.identifiers, other.identifiers)
    : isMatch(one.identifiers, other.identifiers) || isMatch(other.identifiers, one.identifiers);

/**
 * The changes that the server has not confirmed, oldest first. The queue and its actions are immutable. Its changes run one after the
 * other, and each takes effect once it is stored.
 */
export function makeActionQueue({ persistence, loadStateFor, isOnline, reportRefusal, onTakenOver }: Dependencies) {
  let queue: Queue = [];
  /** The actions that this SDK is working on, in the order in which it began. */
  const atWork = new Map<Uuid, Work>();
  let timesCleared = 0;
  /** Actions that the store has rejected but that are sent anyway. Each has the callers that wait until it is safe. */
  const unstored = new Map<Uuid, Waiter[]>();
  const { onChange, triggerChange } = ChangeCallbackMixin<Queue>();

  function begin(action: ActionObject, status: WorkStatus): Work {
    let end = () => {};
    const ended = new Promise<void>((resolve) => {
      end = resolve;
    });
    const work = { action, status, ended, end };
    atWork.set(action.uuid, work);
    return work;
  }
  function end(work: Work | undefined) {
    // an undone action can return with the same uuid
    if (work && atWork.get(work.action.uuid) === work) atWork.delete(work.action.uuid);
    work?.end();
  }
  function note(uuid: Uuid, changes: Partial<Work>) {
    const work = atWork.get(uuid);
    if (work) Object.assign(work, changes);
  }
  const actionsWith = (...statuses: WorkStatus[]): Queue =>
    [...atWork.values()].flatMap(({ action, status }) => (statuses.includes(status) ? action : []));

  // Pages assume that everything in the queue is stored. So they see an unstored action only when the user has to decide on it.
  function announce() {
    const held = [...actionsWith('merging', 'merged'), ...queue];
    triggerChange(unstored.size && !queue.some(({ error }) => error) ? held.filter(({ uuid }) => !unstored.has(uuid)) : held);
  }

  /* --------------------------------------------------------------- the store */

  let wasRead = false;

  let isRetryDue = false;

  /** The store is outdated or was not read. Retry without waiting for the next change. */
  function retryStoreLater() {
    if (isRetryDue) return;
    isRetryDue = true;
    setTimeout(async () => {
      isRetryDue = false;
      await modifyQueue((held) => held, { evenIfNotStored: true });
      onTakenOver();
    }, STORE_RETRY_DELAY);
  }

  async function read() {
    const stored = await persistence.takeOver();
    wasRead = true;
    const loaded = stored.map((action) =>
      // the action is sent anyway
      loadStateFor(action).catch((error) => console.error('The state for a stored change could not be loaded.', action.action, error)),
    );
    await Promise.all(loaded);
    // the store orders the actions by SDK, not by the time at which the user made them
    if (stored.length) queue = sortBy([...stored, ...queue], 'timestamp');
  }

  // each SDK only writes its own actions, so it can work before the others are read
  const tryToRead = () =>
    read().catch((error) => {
      console.error('The stored changes could not be read.', error);
      wasRead = false;
      retryStoreLater();
    });

  const initialLoad = tryToRead().then(() => {
    announce();
  });

  let lastChange: Promise<unknown> = initialLoad;
  let openGroup: UserChange[] | null = null;

  function inTurn<Result>(task: () => Promise<Result>): Promise<Result> {
    // later changes must not overtake this one
    openGroup = null;
    const turn = lastChange.then(task);
    lastChange = turn.catch(() => {});
    return turn;
  }

  function endUnstored(uuid: Uuid, how: (waiter: Waiter) => void) {
    unstored.get(uuid)?.forEach(how);
    unstored.delete(uuid);
  }

  async function store(changed: Queue): Promise<void> {
    try {
      await persistence.write(changed);
      for (const { uuid } of unstored.size ? changed : []) endUnstored(uuid, (waiter) => waiter.resolve(null));
    } catch (error) {
      if (!unstored.size) throw error;
      // a large upload that does not fit must not prevent other changes from being stored
      retryStoreLater();
      await persistence.write(changed.filter(({ uuid }) => !unstored.has(uuid)));
    }
  }

  /** While online, a change that the store has rejected is sent anyway. */
  function keepInMemory(changed: Queue) {
    const isNew = (action: ActionObject) => !isHeldByOpenTransaction(action) && !persistence.has(action.uuid) && !unstored.has(action.uuid);
    for (const { uuid } of changed.filter(isNew)) unstored.set(uuid, []);
    retryStoreLater();
  }

  function modifyQueue(modify: (queue: Queue) => Queue, options: ChangeOptions = {}): Promise<void> {
    return inTurn(async () => {
      if (!wasRead && !options.withoutReading) await tryToRead();
      const changed = modify(queue);
      const formerlyUnstored = unstored.size;
      try {
        await store(changed);
      } catch (error) {
        if (!options.evenIfNotStored) throw error;
        console.error('The queue could not be stored.', error);
        retryStoreLater();
      }
      queue = changed;
      for (const action of options.merging ?? []) note(action.uuid, { action, status: 'merging' });
      // Pages must know which changes are stored, because a sign-out asks about the others.
      if (options.triggerChange !== false || unstored.size < formerlyUnstored) announce();
    });
  }

  function endArrival(uuid: Uuid) {
    const work = atWork.get(uuid);
    if (work?.status === 'arriving') end(work);
  }

  async function storeTogether(group: UserChange[]) {
    if (!wasRead) await tryToRead();
    const changed = group.reduce((held, { modify }) => modify(held), queue);
    try {
      await store(changed);
    } catch (error) {
      const isLost = group.length === 1 && !isOnline();
      reportRefusal(error, isLost ? differenceBy(changed, queue, 'uuid') : []);
      if (group.length > 1) {
        // store them one by one, because one of them may be too large
        for (const change of group) await storeTogether([change]);
        return;
      }
      if (isLost) return group[0].reject(error);
      keepInMemory(changed);
    }
    queue = changed;
    if (actionsWith('arriving').length) for (const { uuid } of changed) endArrival(uuid);
    announce();
    for (const change of group) change.resolve();
  }

  /**
   * Adds a change of the user. All changes that wait for the store are written at once, so that hundreds of pasted lines take as long
   * as one. Rejects if the change can be neither stored nor sent.
   */
  function accept(modify: (queue: Queue) => Queue): Promise<void> {
    return new Promise((resolve, reject) => {
      const change = { modify, resolve, reject };
      if (openGroup) return void openGroup.push(change);
      const group = [change];
      void inTurn(() => {
        if (openGroup === group) openGroup = null;
        return storeTogether(group);
      });
      openGroup = group;
    });
  }

  /** Takes over the actions that closed tabs with their own SDK have left in the store. */
  const takeOver = () =>
    inTurn(async () => {
      const before = queue;
      await tryToRead();
      if (queue !== before) announce();
    });

  const find = (uuid: Uuid) => queue.find((action) => action.uuid === uuid);

  /* ----------------------------------------- callers that wait for the response */

  const waiters = new Map<Uuid, Waiter>();

  function settle(uuid: Uuid, how: (waiter: Waiter) => void) {
    const waiter = waiters.get(uuid);
    waiters.delete(uuid);
    // Must come before the waiter is called, because the caller may undo the action at once.
    end(atWork.get(uuid));
    if (waiter) how(waiter);
    endUnstored(uuid, how);
  }
  const reject = (uuid: Uuid, error: unknown) => settle(uuid, (waiter) => waiter.reject(error));

  /** After the queue is cleared, only the store has the actions, so a rejected write is repeated a few times. */
  async function leaveFor(userId: number, actions: Queue) {
    for (const pause of [...LEAVING_PAUSES, null]) {
      try {
        return await persistence.leaveFor(userId, actions);
      } catch (error) {
        if (pause === null) throw error;
        await wait(pause);
      }
    }
  }

  return {
    initialLoad,
    onChange,
    announce,
    modifyQueue,
    accept,
    /**
     * `getShownQueue` contains the action immediately, without waiting for earlier writes. If the store rejects it, the caller calls
     * `withdraw`.
     */
    append(action: ActionObject): Promise<void> {
      begin(action, 'arriving');
      return accept((held) => [...held, action]);
    },
    /**
     * Returns the timestamp for a new action. Timestamps determine the order after a restart and between the SDKs of several tabs, so
     * they increase even if the device's clock was set back.
     */
    getNextTimestamp(): Date {
      const newest = maxBy([queue.at(-1), actionsWith('arriving').at(-1), ...persistence.getActionsOfOthers()], 'timestamp')?.timestamp;
      const now = new Date();
      return newest && newest > now ? new Date(newest.getTime() + 1) : now;
    },
    withdraw: ({ uuid }: ActionObject) => endArrival(uuid),
    takeOver,
    getQueue: () => queue,
    /** The queue as the user sees it, including changes that are still being stored. These are not sent until they are stored. */
    getShownQueue: () => [...actionsWith('merging'), ...queue, ...actionsWith('arriving')],
    /** Stops showing saved actions on top of the state, because it contains their results from now on. */
    noteMerged(uuids: Iterable<Uuid>) {
      for (const uuid of uuids) note(uuid, { status: 'merged' });
    },
    finishMerging(uuids: ReadonlySet<Uuid>) {
      for (const uuid of uuids) end(atWork.get(uuid));
      announce();
    },
    find,
    isQueueEmpty: () => queue.length === 0 && actionsWith('merging', 'merged').length === 0,
    isActionQueuedFor: (resource: string, identifiers: Identifiers) =>
      [...actionsWith('merging', 'merged'), ...queue].some(
        (action) => action.resource === resource && isEqual(action.identifiers, identifiers),
      ),
    /** Resolves when all changes requested so far have taken effect. */
    whenSettled: () => lastChange,
    isStored: persistence.has,
    /**
     * Returns undefined if the action is already stored. Otherwise the promise resolves when the store or the server has it, and
     * rejects when it is dropped.
     */
    whenSafe(uuid: Uuid): Promise<unknown> | undefined {
      const waiting = unstored.get(uuid);
      return waiting && new Promise((resolve, rejectWaiter) => waiting.push({ resolve, reject: rejectWaiter }));
    },
    /** Finds an older change of one of the same records that the SDK of another tab still has to send. */
    findEarlierOfOtherTab(request: readonly ActionObject[]): ActionObject | undefined {
      const [{ timestamp, priority }] = request;
      const isSentFirst = (other: ActionObject) =>
        other.timestamp < timestamp && other.priority >= priority && !(other.error && other.manualErrorHandling);
      const earlier = persistence.getActionsOfOthers().filter(isSentFirst);
      if (!earlier.some((other) => request.some((action) => overlap(action, other)))) return undefined;
      // a failed action blocks all later ones
      return earlier.find(({ error }) => error) ?? earlier[0];
    },

    modifyAction: (uuid: Uuid, changes: Partial<ActionObject>, options?: ChangeOptions) =>
      modifyQueue((held) => held.map((action) => (action.uuid === uuid ? { ...action, ...changes } : action)), options),
    /** Only removes the action. Nothing is reverted, and its callers are not notified. */
    dropAction: (uuid: Uuid, options?: ChangeOptions) => modifyQueue((held) => held.filter((action) => action.uuid !== uuid), options),

    /** With `keptFor`, the actions come back when that user signs in again. */
    async clear({ keptFor }: { keptFor?: number } = {}) {
      if (keptFor !== undefined) {
        inTurn(() => leaveFor(keptFor, queue)).catch((error) =>
          console.error('The changes could not be kept for the next sign-in.', error),
        );
      }
      let cleared: Queue = [];
      const clearAll = (held: Queue) => {
        cleared = held;
        for (const { uuid } of actionsWith('merging', 'merged')) end(atWork.get(uuid));
        timesCleared++;
        return [];
      };
      // what was kept just now must not be read and removed
      const change = modifyQueue(clearAll, { withoutReading: keptFor !== undefined });
      await change.catch((error) => {
        timesCleared--;
        throw error;
      });
      for (const { uuid } of cleared) reject(uuid, new Error('The queue was cleared.'));
      return cleared;
    },
    /** Lets callers detect that the queue was cleared: anything saved before that belongs to a user who has signed out. */
    getTimesCleared: () => timesCleared,

    waitForActionResponse(uuid: Uuid): Promise<unknown> {
      const response = new Promise((resolve, rejectResponse) => waiters.set(uuid, { resolve, reject: rejectResponse }));
      // Callers that wait receive the error. A dispatch that has already failed does not wait.
      response.catch(() => {});
      return response;
    },
    fulfil: (uuid: Uuid, value: unknown) => settle(uuid, (waiter) => waiter.resolve(value)),
    reject,

    /** Prevents these actions from being sent or reverted while the task runs. */
    async whileAtWork<Result>(actions: readonly ActionObject[], status: WorkStatus, task: () => Promise<Result>): Promise<Result> {
      const begun = actions.filter(({ uuid }) => !atWork.has(uuid)).map((action) => begin(action, status));
      try {
        return await task();
      } finally {
        begun.forEach(end);
      }
    },
    /** The user wants to keep an action that was about to leave. */
    cancelLeaving(uuid: Uuid) {
      if (atWork.get(uuid)?.status === 'leaving') note(uuid, { status: 'sending' });
    },
    getWorkOn: (uuid: Uuid): WorkStatus | undefined => atWork.get(uuid)?.status,
    isBeingSent: (uuid: Uuid) => isBeingSent(atWork.get(uuid)),
    isAnySentWithPriority: (priority: number) => [...atWork.values()].some((work) => isBeingSent(work) && work.action.priority >= priority),
    /** Resolves when this SDK has finished its present work on the actions. */
    whenIdle: (uuids: readonly Uuid[]) => Promise.all(uuids.map((uuid) => atWork.get(uuid)?.ended)),
  };
}

export type ActionQueue = ReturnType<typeof makeActionQueue>;
