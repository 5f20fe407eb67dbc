import type { List, ListEntry } from '../../shared/records';
import type { WorkerError } from '../types';

/** Warns if the undo has left entries where they are, because they were changed since. They are in the response, and not archived. */
export function warnOfKeptEntries(list: List | null | undefined, entries: readonly (ListEntry | null | undefined)[]): WorkerError | null {
  const count = entries.filter((entry) => entry && !entry.deprecated_at).length;
  return count ? { type: 'USED_ENTRIES_WERE_KEPT', displayString: list?.name, count } : null;
}
