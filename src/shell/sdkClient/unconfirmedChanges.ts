import { v4 as createUuid } from 'uuid';
import type { KeyValueStorage } from '../../binding/contracts';
import type { ListEntry, Uuid } from '../../shared/records';
import type { SentAction } from '../contracts';
import { secretNames } from './channel';

const prefix = 'tavrin-unanswered-';
/** The time in ms in which a hidden page receives its responses. */
const patience = 5000;

/** Changes that the user's next page passes to its data SDK. */
interface LeftChanges {
  userId: number | null;
  actions: SentAction[];
}

interface Options {
  storage: KeyValueStorage;
  getUserId: () => number | null;
  /** Resolves with true if the data SDK has accepted the changes. It ignores changes of other users. */
  handOver: (left: LeftChanges) => PromiseLike<boolean>;
}

/** Files, passwords and keys of other services must not be stored unencrypted in the browser. */
function mayBeWritten(value: unknown): boolean {
  if (value instanceof Blob) return false;
  if (typeof value !== 'object' || value === null) return true;
  return Object.entries(value).every(([key, inner]) => !secretNames.test(key) && mayBeWritten(inner));
}

/**
 * Saves the changes that the data SDK has not confirmed. The SDK's worker can end with its last page before it has stored them. So
 * they are written to the browser's storage when the user leaves the page, and the next page passes them to the SDK, which skips
 * those that it already has.
 */
export function makeUnconfirmedChanges({ storage, getUserId, handOver }: Options) {
  const ownKey = prefix + createUuid();
  const changes = new Map<string, { action: SentAction; userId: number | null }>();
  const committed = new Set<string>();
  let isBeingLeft = false;
  let isWritten = false;

  const groupOf = ({ uuid, transactionId, dependentOnTransactionId }: SentAction) => transactionId ?? dependentOnTransactionId ?? uuid;

  function write() {
    const userId = getUserId();
    // another user may have signed in in the meantime
    const all = [...changes.values()].filter((change) => change.userId === userId).map(({ action }) => action);
    // transactions are only stored completely
    const incomplete = new Set(all.filter(({ payload }) => !mayBeWritten(payload)).map(groupOf));
    const isWhole = (action: SentAction) => {
      const group = groupOf(action);
      return !incomplete.has(group) && (group === action.uuid || committed.has(group));
    };
    const actions = all.filter(isWhole);
    if (!actions.length) return;
    try {
      storage.setItem(ownKey, JSON.stringify({ userId, actions } satisfies LeftChanges));
      isWritten = true;
    } catch (error) {
      // the storage is full, but the worker may still store the changes
      console.error('Changes that are on their way could not be written down.', error);
    }
  }

  function forget(uuid: string) {
    changes.delete(uuid);
    if (changes.size || !isWritten) return;
    storage.removeItem(ownKey);
    isWritten = false;
  }

  function leave() {
    isBeingLeft = true;
    write();
  }
  function stay() {
    isBeingLeft = false;
  }
  window.addEventListener('pagehide', leave);
  window.addEventListener('pageshow', stay);
  // on phones, this may be the last event before the page is closed
  document.addEventListener('visibilitychange', () => (document.hidden ? leave() : stay()));

  async function handOverLeft() {
    for (const key of storage.getKeys()) {
      const text = key.startsWith(prefix) && key !== ownKey && storage.getItem(key);
      if (!text) continue;
      try {
        if (await handOver(JSON.parse(text))) storage.removeItem(key);
      } catch (error) {
        console.error('Changes of a page that was left could not be handed over.', error);
      }
    }
  }
  window.addEventListener('storage', ({ key, newValue }) => {
    if (key?.startsWith(prefix) && newValue) setTimeout(handOverLeft, patience);
  });

  return {
    add(action: SentAction) {
      changes.set(action.uuid, { action, userId: getUserId() });
      if (isBeingLeft) write();
    },
    /** The members and dependents of a transaction are only safe when it has ended. */
    onResponse(action: SentAction) {
      if (groupOf(action) === action.uuid) forget(action.uuid);
    },
    onCommit(transactionId: string) {
      committed.add(transactionId);
      if (isBeingLeft) write();
    },
    onTransactionEnd(transactionId: string) {
      committed.delete(transactionId);
      for (const { action } of [...changes.values()]) if (groupOf(action) === transactionId) forget(action.uuid);
    },
    handOverLeft,

    withOwnChanges(entry: ListEntry): ListEntry {
      const own = [...changes.values()].filter(
        ({ action }) => action.action === 'UPDATE_LIST_ENTRY' && (action.identifiers as { uuid?: Uuid }).uuid === entry.uuid,
      );
      return own.length > 0 ? Object.assign({ ...entry }, ...own.map(({ action }) => action.payload)) : entry;
    },
  };
}

export type UnconfirmedChanges = ReturnType<typeof makeUnconfirmedChanges>;
