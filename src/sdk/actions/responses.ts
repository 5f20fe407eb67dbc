import type { List, Uuid } from '../../shared/records';
import type { Identifiers, WorkerError } from '../types';

type SomeRecord = Record<string, unknown> | null | undefined;
/** Responses that hold more than the changed record. */
interface SeveralRecords {
  entry?: SomeRecord;
  entries?: SomeRecord[] | null;
  entriesPerList?: Record<number, SomeRecord[] | undefined>;
}

/** Returns the records in the response to one change, or to a transaction. */
function recordsIn(response: unknown, listId = 0): readonly SomeRecord[] {
  const { entriesPerList, entry, entries } = (Array.isArray(response) ? { entries: response } : (response ?? {})) as SeveralRecords;
  return entriesPerList ? (entriesPerList[listId] ?? []) : [response as SomeRecord, entry, ...(entries ?? [])];
}

export const findRecord = <Held = Record<string, unknown>>(response: unknown, { listId, uuid, id }: Identifiers) =>
  recordsIn(response, listId).find((record) => (uuid ? record?.uuid === uuid : record?.id === id)) as Held | null | undefined;

/** Warns if the undo has left some of the entries where they are, because they were changed since. They are in the response, and not archived. */
export function warnOfKeptEntries(list: List | null | undefined, removed: readonly Uuid[], response: unknown): WorkerError | null {
  const wanted = new Set<unknown>(removed);
  const kept = recordsIn(response, list?.id).filter((record) => wanted.has(record?.uuid) && !record?.deprecated_at);
  return kept.length
    ? { type: 'USED_ENTRIES_WERE_KEPT', displayString: list?.name, uuids: kept.map((record) => record?.uuid as Uuid) }
    : null;
}
