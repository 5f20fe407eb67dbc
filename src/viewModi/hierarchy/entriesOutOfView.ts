import { chunk, keyBy } from 'lodash-es';
import type { ListEntry, Uuid } from '../../shared/records';
import { entryValueKey } from '../../shared/utils/entries/entryValue';
import { makeValueSharing } from '../../shared/utils/entries/shareValues';
import { isAbridged } from './packedEntries';
import type { TreeField } from './tree';
import type { TreeRows } from './treeRows';

/** Of longer lists a view keeps whole records only for what has been in view, and for the first entries. */
export const MAX_WHOLE_ENTRIES = 1000;
export const FIRST_WHOLE_ENTRIES = 500;
/** Entries so close to the view are completed. */
const NEAR = 100;
/** Together with these, so that scrolling asks for many at once. */
const AROUND = 200;

interface Options {
  load(uuids: Uuid[]): PromiseLike<ListEntry[]>;
  getField(): TreeField;
}

/** Gives abridged entries the rest of their values, in place, since several lists hold them. */
export function makeCompletion({ load, getField }: Options) {
  const awaited = new WeakSet<ListEntry>();

  async function complete(entries: readonly ListEntry[]): Promise<ListEntry[]> {
    const completed: ListEntry[] = [];
    const shareValues = makeValueSharing();
    for (const part of chunk(entries.filter(isAbridged), MAX_WHOLE_ENTRIES)) {
      const byUuid = keyBy(part, 'uuid');
      const pathKey = entryValueKey(getField(), 'path');
      for (const whole of shareValues(await load(Object.keys(byUuid)))) {
        const entry = byUuid[whole.uuid] as unknown as Record<string, unknown>;
        // A new path is told on its own, and may have overtaken this response.
        completed.push(Object.assign(entry, whole, { [pathKey]: entry[pathKey], isAbridged: undefined }));
      }
    }
    return completed;
  }

  return {
    complete,
    /** For the rows in view, from the first to the last. Resolves with those that have changed. */
    async completeAround(rows: TreeRows, first: number, last: number): Promise<ListEntry[]> {
      const findWithin = (distance: number) =>
        rows.between(first - distance, last + 1 + distance).filter((entry) => isAbridged(entry) && !awaited.has(entry));
      if (findWithin(NEAR).length === 0) return [];
      // After a jump those in view come first.
      const inView = findWithin(0);
      const entries = inView.length > 0 ? inView : findWithin(AROUND);
      for (const entry of entries) awaited.add(entry);
      try {
        return await complete(entries);
      } finally {
        for (const entry of entries) awaited.delete(entry);
      }
    },
  };
}
