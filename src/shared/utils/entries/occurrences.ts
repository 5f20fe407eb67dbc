import type { ListEntry } from '../../records';

type Entry = Pick<ListEntry, 'occurrence'>;

/** Whether this is a coming occurrence of a recurring entry that is not stored as an entry yet. */
export const isVirtualOccurrence = ({ occurrence }: Partial<Entry>): boolean => Boolean(occurrence && !occurrence.id);

export const getOccurrenceKey = ({ occurrence }: Partial<Entry>): string => `${occurrence?.ruleId}-${occurrence?.sequence}`;

/** A virtual occurrence has the UUID of the entry that it repeats, so the UUID alone does not identify a record. */
export const getEntryKey = (entry: Pick<ListEntry, 'uuid' | 'occurrence'>): string =>
  isVirtualOccurrence(entry) ? getOccurrenceKey(entry) : entry.uuid;
