import { isEqual } from 'lodash-es';
import type { Uuid } from '../../../shared/records';
import { ChangeCallbackMixin } from '../../../shared/utils/changeCallback';
import type { ActionObject, Identifiers } from '../../types';
import type { QueuePersistence } from './queuePersistence';

type Queue = ActionObject[];

interface ChangeOptions {
  /** Tell the subscribers; true by default. */
  triggerChange?: boolean;
  /** For what has happened already: it holds for this SDK even when the store refuses it. */
  evenIfNotStored?: boolean;
}

/** Shows a change while it is being stored, which takes longer than all the rest. */
interface Preview {
  /** `getShownQueue` has the change from here on. */
  show(): void;
  /** The store has refused the change. `withdraw` takes it out of `getShownQueue`. */
  takeBack(withdraw: () => void): void;
}

interface ShownChange {
  modify(queue: Queue): Queue;
  preview: Preview;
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
}

/**
 * The changes that the service has not confirmed, oldest first. The list and its actions are never changed in place.
 * Changes of the queue run one after the other, and each takes effect once it is stored.
 */
export function makeActionQueue({ persistence, loadStateFor }: Dependencies) {
  let queue: Queue = [];
  let beingStored: Queue | undefined;
  let timesCleared = 0;
  const { onChange, triggerChange } = ChangeCallbackMixin<Queue>();
  const announce = () => triggerChange(queue);

  /* --------------------------------------------------------------- the store */

  let wasRead = false;

  async function read() {
    const stored = await persistence.takeOver();
    wasRead = true;
    const loaded = stored.map((action) =>
      // the action is sent all the same
      loadStateFor(action).catch((error) => console.error('The state for a stored change could not be loaded.', action.action, error)),
    );
    await Promise.all(loaded);
    if (stored.length) queue = [...stored, ...queue];
  }

  // what an SDK writes leaves unread actions alone, so it can work before they are read
  const tryToRead = () => read().catch((error) => console.error('The stored changes could not be read.', error));

  const initialLoad = tryToRead().then(() => {
    announce();
  });

  let lastChange: Promise<unknown> = initialLoad;
  let openGroup: ShownChange[] | null = null;

  function inTurn<Result>(task: () => Promise<Result>): Promise<Result> {
    // what is asked for later must not overtake this
    openGroup = null;
    const turn = lastChange.then(task);
    lastChange = turn.catch(() => {});
    return turn;
  }

  function modifyQueue(modify: (queue: Queue) => Queue, options: ChangeOptions = {}): Promise<void> {
    return inTurn(async () => {
      if (!wasRead) await tryToRead();
      const changed = modify(queue);
      try {
        await persistence.write(changed);
      } catch (error) {
        if (!options.evenIfNotStored) throw error;
        console.error('The queue could not be stored.', error);
      }
      queue = changed;
      if (options.triggerChange !== false) announce();
    });
  }

  const showAs = (shown: Queue) => {
    beingStored = shown === queue ? undefined : shown;
  };

  async function storeTogether(group: ShownChange[]) {
    if (!wasRead) await tryToRead();
    const shown: { change: ShownChange; before: Queue }[] = [];
    let changed = queue;
    for (const change of group) {
      const before = changed;
      try {
        changed = change.modify(before);
        showAs(changed);
        change.preview.show();
        shown.push({ change, before });
      } catch (error) {
        changed = before;
        showAs(before);
        change.reject(error);
      }
    }
    if (!shown.length) return;
    try {
      await persistence.write(changed);
    } catch (error) {
      for (const { change, before } of [...shown].reverse()) {
        change.preview.takeBack(() => showAs(before));
      }
      if (shown.length === 1) return shown[0].change.reject(error);
      // one of them may be too large for the store
      for (const { change } of shown) await storeTogether([change]);
      return;
    }
    queue = changed;
    showAs(changed);
    announce();
    for (const { change } of shown) change.resolve();
  }

  /** The change is shown at once. All that wait for the store at one time are a single write: hundreds of pasted lines take as long as one. */
  function modifyAndShow(modify: (queue: Queue) => Queue, preview: Preview): Promise<void> {
    return new Promise((resolve, reject) => {
      const change = { modify, preview, resolve, reject };
      if (openGroup) return void openGroup.push(change);
      const group = [change];
      inTurn(() => {
        if (openGroup === group) openGroup = null;
        return storeTogether(group);
      });
      openGroup = group;
    });
  }

  /** What tabs with an SDK of their own have left behind since the start. */
  const takeOver = () =>
    inTurn(async () => {
      const before = queue;
      await tryToRead();
      if (queue !== before) announce();
    });

  const find = (uuid: Uuid) => queue.find((action) => action.uuid === uuid);

  /* ----------------------------------------- who waits for the service's answer */

  const waiters = new Map<Uuid, Waiter>();

  function settle(uuid: Uuid, how: (waiter: Waiter) => void) {
    const waiter = waiters.get(uuid);
    waiters.delete(uuid);
    if (waiter) how(waiter);
  }
  const reject = (uuid: Uuid, error: unknown) => settle(uuid, (waiter) => waiter.reject(error));

  /* --------------------------------------------------------- what is being saved */

  const running = new Map<Uuid, ActionObject>();

  return {
    initialLoad,
    onChange,
    announce,
    modifyQueue,
    modifyAndShow,
    takeOver,
    getQueue: () => queue,
    /** What the user sees: also the change that is being stored. Nothing of it is sent before it is kept. */
    getShownQueue: () => beingStored ?? queue,
    find,
    isQueueEmpty: () => queue.length === 0,
    isActionQueuedFor: (resource: string, identifiers: Identifiers) =>
      queue.some((action) => action.resource === resource && isEqual(action.identifiers, identifiers)),
    /** Ends when the changes that were asked for until now have taken effect. */
    whenSettled: () => lastChange,

    modifyAction: (uuid: Uuid, changes: Partial<ActionObject>, options?: ChangeOptions) =>
      modifyQueue((held) => held.map((action) => (action.uuid === uuid ? { ...action, ...changes } : action)), options),
    /** Only takes it out: nothing is reverted, and nobody is answered. */
    dropAction: (uuid: Uuid, options?: ChangeOptions) => modifyQueue((held) => held.filter((action) => action.uuid !== uuid), options),

    /** With `keptFor`, the actions come back when that user signs in again. */
    async clear({ keptFor }: { keptFor?: number } = {}) {
      if (keptFor !== undefined) {
        inTurn(() => persistence.leaveFor(keptFor, queue)).catch((error) =>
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
    /** What was saved before the queue was cleared belongs to a user who has left. */
    getTimesCleared: () => timesCleared,

    waitForActionResponse(uuid: Uuid): Promise<any> {
      const answer = new Promise((resolve, rejectAnswer) => waiters.set(uuid, { resolve, reject: rejectAnswer }));
      // whoever waits hears of it; a dispatch that has failed by then does not
      answer.catch(() => {});
      return answer;
    },
    fulfil: (uuid: Uuid, value: unknown) => settle(uuid, (waiter) => waiter.resolve(value)),
    reject,

    addToRunning: (action: ActionObject) => running.set(action.uuid, action),
    removeFromRunning: (uuid: Uuid) => running.delete(uuid),
    isActionRunning: (uuid: Uuid) => running.has(uuid),
    isAnyRunningWithPriority: (priority: number) => [...running.values()].some((action) => action.priority >= priority),
  };
}

export type ActionQueue = ReturnType<typeof makeActionQueue>;
