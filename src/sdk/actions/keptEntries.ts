import type { List, ListEntry } from '../../shared/records';
import type { WorkerError } from '../types';

/** Warns if the undo has left entries where they are, because they were changed since. They are in the response, and not archived. */
export function warnOfKeptEntries(list: List | null | undefined, entries: readonly (ListEntry | null | undefined)[]): WorkerError | null {
  const uuids = entries.flatMap((entry) => (entry && !entry.deprecated_at ? entry.uuid : []));
  return uuids.length ? { type: 'USED_ENTRIES_WERE_KEPT', displayString: list?.name, count: uuids.length, uuids } : null;
}
