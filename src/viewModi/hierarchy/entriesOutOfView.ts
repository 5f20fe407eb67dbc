import { chunk, keyBy } from 'lodash-es';
import type { ListEntry, Uuid } from '../../shared/records';
import { entryValueKey } from '../../shared/utils/entries/entryValue';
import { makeValueSharing } from '../../shared/utils/entries/shareValues';
import type { TreeField } from '../entryData/tree';
import { isAbridged } from './packedEntries';
import type { TreeRows } from './treeRows';

/** Views of longer lists keep complete records only for the first entries and for those that have been in view. */
export const MAX_WHOLE_ENTRIES = 1000;
export const FIRST_WHOLE_ENTRIES = 500;
/** Entries within this distance from the view are completed. */
const NEAR = 100;
/** Each request also loads the entries up to this distance, so that scrolling needs fewer requests. */
const AROUND = 200;

interface Options {
  load(uuids: Uuid[]): PromiseLike<ListEntry[]>;
  getField(): TreeField;
}

/** Loads the missing values of abridged entries. Changes the records in place, since several lists share them. */
export function makeCompletion({ load, getField }: Options) {
  const awaited = new WeakSet<ListEntry>();

  async function complete(entries: readonly ListEntry[]): Promise<ListEntry[]> {
    const completed: ListEntry[] = [];
    const shareValues = makeValueSharing();
    for (const part of chunk(entries.filter(isAbridged), MAX_WHOLE_ENTRIES)) {
      const byUuid = keyBy(part, 'uuid');
      const pathKey = entryValueKey(getField(), 'path');
      for (const whole of shareValues(await load(Object.keys(byUuid)))) {
        const entry = byUuid[whole.uuid];
        // New paths are reported separately, and may have arrived before this response.
        completed.push(Object.assign(entry, whole, { [pathKey]: entry[pathKey], isAbridged: undefined }));
      }
    }
    return completed;
  }

  return {
    complete,
    /** Completes the entries around the visible rows, `first` to `last`. Resolves with the entries that have changed. */
    async completeAround(rows: TreeRows, first: number, last: number): Promise<ListEntry[]> {
      const findWithin = (distance: number) =>
        rows.between(first - distance, last + 1 + distance).filter((entry) => isAbridged(entry) && !awaited.has(entry));
      if (findWithin(NEAR).length === 0) return [];
      // After a jump, load the entries in view first.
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
