import type { EntryColumns, Stamp, Uuid } from '../../src/shared/records';
import { caller } from '../caller';
import { type New, now, table } from '../database';
import { elementsOf } from '../elements';
import { failure, found } from '../errors';
import { syncEntries } from '../pushes';

/**
 * Entries as they are stored: columns, and values under `<element uuid>_<suffix>`. What depends on other records, such as
 * the names of persons, is worked out when an entry is answered.
 */
export type StoredEntry = Omit<EntryColumns, 'created_by_displayname' | 'updated_by_displayname'> & { [valueKey: string]: any };

const entries = table<StoredEntry>('entries', {
  columns: ['uuid', 'shortId', 'listId', 'sortOrder', 'updated_at', 'deprecated_at'],
  indexes: [
    ['listId', 'updated_at'],
    ['listId', 'sortOrder'],
  ],
});

/** What is left of entries that were deleted for good: clients that hold them have to hear of it. */
export const deletedEntries = table<{ id: number; uuid: Uuid; listId: number; entryId: number; updated_at: Stamp }>('deletedEntries', {
  columns: ['listId', 'updated_at'],
  indexes: [['listId', 'updated_at']],
});

/* Whole lists are read again and again, by many clients: they are kept as long as nobody else writes to the table. */
const MAXIMAL_KEPT_LISTS = 50;
let kept = new Map<number, Map<number, StoredEntry>>();
let keptFor = -1;

function keepInStep(before: number, change: () => void) {
  if (before !== keptFor) return;
  change();
  keptFor = entries.version();
}

/** All entries of a list by id, removed ones included. Nobody may change them in place. */
export function entriesOf(listId: number): ReadonlyMap<number, StoredEntry> {
  if (keptFor !== entries.version()) kept = new Map();
  keptFor = entries.version();
  const known = kept.get(listId) ?? new Map(entries.where({ listId }).map((entry) => [entry.id, entry]));
  kept.delete(listId);
  kept.set(listId, known);
  if (kept.size > MAXIMAL_KEPT_LISTS) kept.delete(kept.keys().next().value!);
  return known;
}

export const getEntry = (id: number) => entries.get(id);
export const getEntryByUuid = (uuid: Uuid) => entries.first({ uuid });
export const entriesByUuid = (uuids: readonly Uuid[]) => entries.where({ uuid: uuids });

/** The entry of that id, uuid or short id; removed ones too. */
export function findEntry(listId: number, allId: string | number): StoredEntry {
  const entry = found(entries.find(allId));
  if (entry.listId !== listId) throw failure('NOT_FOUND');
  return entry;
}

/** The entries that changed after the watermark, oldest change first. */
export const changedEntries = (listId: number, { id, updated_at }: { id: number; updated_at: Stamp }, limit: number) =>
  entries.select('"listId" = ? AND ("updated_at", id) > (?, ?) ORDER BY "updated_at", id LIMIT ?', listId, updated_at, id, limit);

export const newestEntryStamp = (listId: number) => entries.value<Stamp | null>('max("updated_at")', '"listId" = ?', listId);
export const countStoredEntries = (listId: number) => entries.value<number>('count(*)', '"listId" = ? AND "deprecated_at" IS NULL', listId);

/** The entries that this request made or changed so far, as they are now. */
export const touchedEntries = () => entries.touched();

/** The first or last place that is taken in a list, removed entries included. */
export const outermostPlace = (listId: number, end: 'highest' | 'lowest'): number | undefined =>
  entries.select(`"listId" = ? AND "sortOrder" <> 0 ORDER BY "sortOrder" ${end === 'highest' ? 'DESC' : 'ASC'} LIMIT 1`, listId)[0]
    ?.sortOrder;

const plainText = (text: string, type: unknown) =>
  type === 'html'
    ? text
        .replace(/<[^>]*>/g, ' ')
        .replace(/&nbsp;/g, ' ')
        .replace(/&lt;/g, '<')
        .replace(/&gt;/g, '>')
        .replace(/&amp;/g, '&')
        .replace(/\s+/g, ' ')
        .trim()
    : text;

/** The text without markup, for searches and titles. */
export const searchTextOf = (entry: Readonly<Record<string, any>>, uuid: Uuid): string | null => {
  const text = entry[`${uuid}_text`];
  return typeof text === 'string' ? plainText(text, entry[`${uuid}_textType`]) : null;
};

function titleOf(entry: Readonly<Record<string, any>>, listId: number): string {
  const title = elementsOf(listId).find(({ isPrimary }) => isPrimary);
  return (title && searchTextOf(entry, title.uuid)) ?? '';
}

export function insertEntry(values: New<StoredEntry>): StoredEntry {
  const version = entries.version();
  const entry = entries.insert({ ...values, displayString: titleOf(values, values.listId) });
  keepInStep(version, () => (kept.get(entry.listId) as Map<number, StoredEntry> | undefined)?.set(entry.id, entry));
  syncEntries(entry.listId);
  return entry;
}

/** Stores changed values. Without any the entry only gets a new stamp, since something that it shows has changed. */
export function writeEntry(id: number, changes: Readonly<Record<string, unknown>> = {}): StoredEntry {
  const version = entries.version();
  const before = found(entries.get(id));
  const displayString = titleOf({ ...before, ...changes }, before.listId);
  const entry = entries.update(id, { ...changes, displayString });
  keepInStep(version, () => kept.get(entry.listId)?.set(id, entry));
  syncEntries(entry.listId);
  return entry;
}

/** Who changed it is written down for changes that a user asked for, not for what follows from them. */
export const writtenBy = () => ({ updated_by: caller().user?.id ?? null });

export function deleteEntry({ id, uuid, listId }: StoredEntry): void {
  const version = entries.version();
  entries.remove(id);
  keepInStep(version, () => kept.get(listId)?.delete(id));
  deletedEntries.insert({ uuid, listId, entryId: id, updated_at: now() });
  syncEntries(listId);
}
