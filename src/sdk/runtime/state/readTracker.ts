import { noop } from 'lodash-es';
import type { HeldKind, Identifiers } from '../../types';

const owners = ['listId', 'workspaceId', 'organizationId'] as const;
/** Data that is read together: that of a list, workspace or organization, or the entries of a list, which take longer. */
type ReadTarget = (typeof owners)[number] | 'entriesOfList';
const nameOf = (target: ReadTarget, id: unknown) => `${target} ${id}`;

export interface Reading {
  /** Writes to the same data, in their order. They wait for the read. */
  waiting: (() => void)[];
  /** The uuids of entries that were written during the read. */
  writtenMeanwhile: Set<string>;
}
interface TrackedReading {
  /** Whether the data is now in the tree, including entries that were written during the read. */
  result: Promise<boolean>;
  end: Promise<void>;
  /** Undefined after the read has ended. */
  current?: Reading;
}

/** Reads everything from the store at most once, and keeps such a read from overwriting newly written values with older ones. */
export function makeReadTracker() {
  /** Successful reads are never removed, because later writes also update the tree. */
  const readings = new Map<string, TrackedReading>();

  return {
    /** If the read failed or its result was not wanted, the next caller reads again. */
    readOnce(target: ReadTarget, id: number, read: (reading: Reading) => Promise<boolean>): Promise<unknown> {
      const name = nameOf(target, id);
      const known = readings.get(name);
      if (known) return known.result;
      const current: Reading = { waiting: [], writtenMeanwhile: new Set() };
      function finish(isRead: boolean) {
        if (!isRead) readings.delete(name);
        delete tracked.current;
        for (const write of current.waiting) write();
        return isRead;
      }
      const result = read(current).then(finish, (error) => {
        // the next caller tries again
        finish(false);
        throw error;
      });
      const tracked: TrackedReading = { result, end: result.then(noop, noop), current };
      readings.set(name, tracked);
      return result;
    },

    isRead(target: ReadTarget, id: number): boolean {
      const reading = readings.get(nameOf(target, id));
      return reading !== undefined && !reading.current;
    },

    /** Marks data as read that has reached the tree in another way. */
    markAsRead(target: ReadTarget, id: number) {
      const name = nameOf(target, id);
      if (!readings.has(name)) readings.set(name, { result: Promise.resolve(true), end: Promise.resolve() });
    },

    whenAllHaveEnded: () => Promise.all([...readings.values()].map(({ end }) => end)),

    /**
     * Runs the write immediately, or after the current read of its targets. All targets belong to the same list, workspace or
     * organization.
     */
    async write<Result>(
      { kind, targets, mayRemove }: { kind: HeldKind; targets: readonly Identifiers[]; mayRemove: boolean },
      write: () => Promise<Result>,
    ): Promise<Result> {
      const [identifiers] = targets;
      const isOfEntries = kind === 'LIST_ENTRY' || kind === 'LIST_ENTRIES';
      const names = isOfEntries
        ? [nameOf('entriesOfList', identifiers?.listId)]
        : owners.map((owner) => nameOf(owner, identifiers?.[owner]));
      const current = names.map((name) => readings.get(name)?.current).find(Boolean);
      if (!current) return write();
      const { waiting, writtenMeanwhile } = current;
      if (kind !== 'LIST_ENTRY' || mayRemove || waiting.length) return new Promise((resolve) => waiting.push(() => resolve(write())));
      // Reading all entries can take seconds, and the user can already edit those of a page from the server.
      for (const { uuid } of targets) if (uuid) writtenMeanwhile.add(uuid);
      return write();
    },
  };
}
export type ReadTracker = ReturnType<typeof makeReadTracker>;
