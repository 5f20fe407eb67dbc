import { difference, isEqual, isMatch, maxBy, sortBy } from 'lodash-es';
import type { Uuid } from '../../../shared/records';
import { ChangeCallbackMixin } from '../../../shared/utils/changeCallback';
import { wait } from '../../../shared/utils/wait';
import type { ActionObject, Identifiers } from '../../types';
import { isHeldByOpenTransaction } from '../actionHandler';
import type { QueuePersistence } from './queuePersistence';

type Queue = ActionObject[];

interface ChangeOptions {
  /** Tell the subscribers; true by default. */
  triggerChange?: boolean;
  /** For what has happened already: it holds for this SDK even when the store refuses it. */
  evenIfNotStored?: boolean;
}

/** A change of the queue that the user has made. */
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
  /** Loads what an action changes, so that it can be shown. */
  loadStateFor(action: ActionObject): Promise<unknown>;
  isOnline(): boolean;
  /** The store has refused a change of the user. */
  reportRefusal(error: unknown): void;
  /** Called when changes were taken over into the queue, and nothing is about to send them. */
  onTakenOver(): void;
}

/** How soon the store is tried again after it has refused a write. */
const STORE_RETRY_DELAY = 2000;
const LEAVING_PAUSES = [100, 500, 1000, 2000];

/** One names the record that the other names, or the list that holds it. */
const overlap = (one: ActionObject, other: ActionObject) =>
  isEqual(one.identifiers, {}) || isEqual(other.identifiers, {}) || 'id' in one.identifiers
    ? one.resource === other.resource && isEqual(one.identifiers, other.identifiers)
    : isMatch(one.identifiers, other.identifiers) || isMatch(other.identifiers, one.identifiers);

/**
 * The changes that the server has not confirmed, oldest first. The list and its actions are never changed in place.
 * Changes of the queue run one after the other, and each takes effect once it is stored.
 */
export function makeActionQueue({ persistence, loadStateFor, isOnline, reportRefusal, onTakenOver }: Dependencies) {
  let queue: Queue = [];
  /** Appended and shown, but not stored yet. */
  let arriving: Queue = [];
  let timesCleared = 0;
  /** Actions that the store rejected but that are sent all the same, each with the callers that wait until it is safe. */
  const unstored = new Map<Uuid, Waiter[]>();
  const { onChange, triggerChange } = ChangeCallbackMixin<Queue>();
  // The pages take what they see in the queue as kept. They see an unstored action once the user has to decide on it.
  const announce = () =>
    triggerChange(unstored.size && !queue.some(({ error }) => error) ? queue.filter(({ uuid }) => !unstored.has(uuid)) : queue);

  /* --------------------------------------------------------------- the store */

  let wasRead = false;

  let isRetryDue = false;

  /** The store is behind the memory, or was not read: that must not last until the next change. */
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
      // the action is sent all the same
      loadStateFor(action).catch((error) => console.error('The state for a stored change could not be loaded.', action.action, error)),
    );
    await Promise.all(loaded);
    // The store holds the actions SDK by SDK, not in the order in which the user made them.
    if (stored.length) queue = sortBy([...stored, ...queue], 'timestamp');
  }

  // what an SDK writes leaves unread actions alone, so it can work before they are read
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
    // what is asked for later must not overtake this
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
      // A large upload that does not fit must not keep the other changes out of the store.
      retryStoreLater();
      await persistence.write(changed.filter(({ uuid }) => !unstored.has(uuid)));
    }
  }

  /** With a connection, a change that the store has refused is sent all the same. */
  function keepInMemory(changed: Queue) {
    const isNew = (action: ActionObject) => !isHeldByOpenTransaction(action) && !persistence.has(action.uuid) && !unstored.has(action.uuid);
    for (const { uuid } of changed.filter(isNew)) unstored.set(uuid, []);
    retryStoreLater();
  }

  function modifyQueue(modify: (queue: Queue) => Queue, options: ChangeOptions = {}): Promise<void> {
    return inTurn(async () => {
      if (!wasRead) await tryToRead();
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
      // The pages have to see what is stored by now: a sign-out asks about it.
      if (options.triggerChange !== false || unstored.size < formerlyUnstored) announce();
    });
  }

  async function storeTogether(group: UserChange[]) {
    if (!wasRead) await tryToRead();
    const changed = group.reduce((held, { modify }) => modify(held), queue);
    try {
      await store(changed);
    } catch (error) {
      reportRefusal(error);
      if (group.length > 1) {
        // One of them may be too large for the store.
        for (const change of group) await storeTogether([change]);
        return;
      }
      if (!isOnline()) return group[0].reject(error);
      keepInMemory(changed);
    }
    queue = changed;
    if (arriving.length) arriving = difference(arriving, changed);
    announce();
    for (const change of group) change.resolve();
  }

  /**
   * A change that the user has made. All that wait for the store at one time are a single write: hundreds of pasted lines take
   * as long as one. It fails when it can neither be stored nor sent.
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

  /** Takes over the changes that tabs with their own SDK have left in the store since the start. */
  const takeOver = () =>
    inTurn(async () => {
      const before = queue;
      await tryToRead();
      if (queue !== before) announce();
    });

  const find = (uuid: Uuid) => queue.find((action) => action.uuid === uuid);

  /* ----------------------------------------- who waits for the service's answer */

  const waiters = new Map<Uuid, Waiter>();
  /** The actions that are being saved or taken back. */
  const running = new Map<Uuid, ActionObject>();

  function settle(uuid: Uuid, how: (waiter: Waiter) => void) {
    const waiter = waiters.get(uuid);
    waiters.delete(uuid);
    // Must come before the waiter is called, because the caller may undo the action at once.
    running.delete(uuid);
    if (waiter) how(waiter);
    endUnstored(uuid, how);
  }
  const reject = (uuid: Uuid, error: unknown) => settle(uuid, (waiter) => waiter.reject(error));

  /** Once the queue is cleared nobody has the actions any more, so a store that refuses a write gets some more chances. */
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
    /** `getShownQueue` has the action at once, without waiting for earlier writes. After a refusal the caller calls `withdraw`. */
    append(action: ActionObject): Promise<void> {
      arriving = [...arriving, action];
      return accept((held) => [...held, action]);
    },
    /**
     * For a new action. The timestamps give the order of the queue after a restart and among the SDKs of several tabs, also when
     * the clock of the device was set back.
     */
    getNextTimestamp(): Date {
      const newest = maxBy([queue.at(-1), arriving.at(-1), ...persistence.getActionsOfOthers()], 'timestamp')?.timestamp;
      const now = new Date();
      return newest && newest > now ? new Date(newest.getTime() + 1) : now;
    },
    withdraw(action: ActionObject) {
      arriving = difference(arriving, [action]);
    },
    takeOver,
    getQueue: () => queue,
    /** The queue as the user sees it, including changes that are still being stored. These are not sent until they are stored. */
    getShownQueue: () => (arriving.length ? [...queue, ...arriving] : queue),
    find,
    isQueueEmpty: () => queue.length === 0,
    isActionQueuedFor: (resource: string, identifiers: Identifiers) =>
      queue.some((action) => action.resource === resource && isEqual(action.identifiers, identifiers)),
    /** Ends when the changes that were asked for until now have taken effect. */
    whenSettled: () => lastChange,
    isStored: persistence.has,
    /** Nothing when the store has the action. Otherwise it ends when the store or the server has it, and fails when it is dropped. */
    whenSafe(uuid: Uuid): Promise<unknown> | undefined {
      const waiting = unstored.get(uuid);
      return waiting && new Promise((resolve, rejectWaiter) => waiting.push({ resolve, reject: rejectWaiter }));
    },
    /** An older change of one of the same records that the SDK of another tab has still to send. */
    findEarlierOfOtherTab(request: readonly ActionObject[]): ActionObject | undefined {
      const [{ timestamp, priority }] = request;
      const isSentFirst = (other: ActionObject) =>
        other.timestamp < timestamp && other.priority >= priority && !(other.error && other.manualErrorHandling);
      const earlier = persistence.getActionsOfOthers().filter(isSentFirst);
      if (!earlier.some((other) => request.some((action) => overlap(action, other)))) return undefined;
      // A failed one holds up all that are behind it.
      return earlier.find(({ error }) => error) ?? earlier[0];
    },

    modifyAction: (uuid: Uuid, changes: Partial<ActionObject>, options?: ChangeOptions) =>
      modifyQueue((held) => held.map((action) => (action.uuid === uuid ? { ...action, ...changes } : action)), options),
    /** Only removes the action: nothing is reverted, and its callers are not notified. */
    dropAction: (uuid: Uuid, options?: ChangeOptions) => modifyQueue((held) => held.filter((action) => action.uuid !== uuid), options),

    /** With `keptFor`, the actions come back when that user signs in again. */
    async clear({ keptFor }: { keptFor?: number } = {}) {
      if (keptFor !== undefined) {
        inTurn(() => leaveFor(keptFor, queue)).catch((error) =>
          console.error('The changes could not be kept for the next sign-in.', error),
        );
      }
      let cleared: Queue = [];
      const change = modifyQueue((held) => {
        cleared = held;
        timesCleared++;
        return [];
      });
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
      // callers that wait get the error; a dispatch that has failed by then does not wait
      response.catch(() => {});
      return response;
    },
    fulfil: (uuid: Uuid, value: unknown) => settle(uuid, (waiter) => waiter.resolve(value)),
    reject,

    /** Keeps anything else from sending or reverting the actions while the task runs. */
    async whileRunning<Result>(actions: readonly ActionObject[], task: () => Promise<Result>): Promise<Result> {
      const claimed = actions.filter(({ uuid }) => !running.has(uuid));
      for (const action of claimed) running.set(action.uuid, action);
      try {
        return await task();
      } finally {
        for (const { uuid } of claimed) running.delete(uuid);
      }
    },
    isActionRunning: (uuid: Uuid) => running.has(uuid),
    isAnyRunningWithPriority: (priority: number) => [...running.values()].some((action) => action.priority >= priority),
  };
}

export type ActionQueue = ReturnType<typeof makeActionQueue>;
