import type { Identifiers } from '../types';

type SomeRecord = Record<string, unknown> | null | undefined;
/** Responses that hold more than the changed record. */
interface SeveralRecords {
  entry?: SomeRecord;
  entries?: SomeRecord[] | null;
  entriesPerList?: Record<number, SomeRecord[] | undefined>;
}

/** Returns the records in the response to one change, or to a transaction. */
export function recordsIn(response: unknown, listId = 0): readonly SomeRecord[] {
  const { entriesPerList, entry, entries } = (Array.isArray(response) ? { entries: response } : (response ?? {})) as SeveralRecords;
  return entriesPerList ? (entriesPerList[listId] ?? []) : [response as SomeRecord, entry, ...(entries ?? [])];
}

export const findRecord = <Held = Record<string, unknown>>(response: unknown, { listId, uuid, id }: Identifiers) =>
  recordsIn(response, listId).find((record) => (uuid ? record?.uuid === uuid : record?.id === id)) as Held | null | undefined;
