import { groupBy, isEmpty, mapValues, pickBy, uniq } from 'lodash-es';
import type { EntryColumns, ListElement, Occurrence, Stamp, Uuid, ValuesByKey } from '../../src/shared/records';
import { getEntryValue } from '../../src/shared/utils/entries/entryValue';
import { toPlainText } from '../../src/shared/utils/plainText';
import { type New, now, table } from '../db/database';
import { entryDeleted, entryWritten } from '../events';
import { caller } from '../http/caller';
import { failure, found } from '../http/errors';
import { syncEntries } from '../http/pushes';
import { elementsOf, isOfCategory } from '../lists/elements';
import { makeCachedLists } from './cachedLists';
import { aggregatedThrough, operandKeysOf, workOutFormulas } from './formulaValues';

/** The place of an entry in a series. */
export interface StoredOccurrence extends Occurrence {
  /** When its day begins. From then on, the coming occurrences look like this one. Missing for the first one, which always counts. */
  countsFrom?: Stamp;
  /** Somebody has changed it before its day. That is for this day only, so it never counts. */
  isException?: true;
}

/**
 * Entries as they are stored: columns, and values under `<element uuid>_<suffix>`. What depends on other records, such as
 * the names of persons, is computed when an entry is sent to a client.
 */
export type StoredEntry = Omit<EntryColumns, 'created_by_displayname' | 'updated_by_displayname' | 'occurrence'> & {
  occurrence: StoredOccurrence | null;
  /** The id of the entry in the other list, if this one was moved there. */
  movedTo?: number;
  /** The uuids of the fields there, by those of the fields here whose values they have received. */
  movedFields?: Readonly<Record<Uuid, Uuid>>;
} & ValuesByKey &
  Record<string, unknown>;

const entries = table<StoredEntry>('entries', {
  columns: ['uuid', 'shortId', 'listId', 'sortOrder', 'updated_at', 'deprecated_at', 'movedTo'],
  indexes: [
    ['listId', 'updated_at'],
    ['listId', 'sortOrder'],
  ],
  textsBy: 'listId',
});

/** Permanently deleted entries. Clients that hold a copy have to be told. */
export const deletedEntries = table<{ id: number; uuid: Uuid; listId: number; entryId: number; updated_at: Stamp }>('deletedEntries', {
  columns: ['listId', 'updated_at'],
  indexes: [['listId', 'updated_at']],
});

const cachedLists = makeCachedLists(entries);
const { keepInStep } = cachedLists;
export const { versionOf, writtenSince, entriesOf, findCached, readList } = cachedLists;
/** Changes with every write to any entry. */
export const versionOfAll = () => entries.version();

export const getEntry = (id: number | null | undefined) => entries.get(id);
export const getEntryByUuid = (uuid: Uuid) => entries.first({ uuid });
export const entriesByUuid = (uuids: readonly Uuid[]) => entries.where({ uuid: uuids });

/** Returns the entries of all lists that have one of these files in a field, or any file in a text. */
export const entriesWithFiles = (fileIds: readonly number[]) =>
  entries.select(
    `data LIKE '%/files/%' OR EXISTS (SELECT 1 FROM json_tree(data) WHERE path LIKE '%_files"' AND atom IN (SELECT value FROM json_each(?)))`,
    JSON.stringify(fileIds),
  );

/** Returns the entries with texts that name files, in one list or in all. */
export const entriesNamingFiles = (listId?: number) =>
  entries.select(`data LIKE '%/files/%' AND ${listId ? '"listId" = ?' : 'true'}`, ...(listId ? [listId] : []));

/** Finds the entry in another list that an archived one was moved to, also after several moves. */
export function findMoved(allId: string): StoredEntry | undefined {
  let entry = entries.find(allId);
  if (!entry?.isMoved) return undefined;
  while (entry?.isMoved) entry = getEntry(entry.movedTo);
  return entry;
}

/** Returns the entries in other lists, or earlier in this one, that lead to this one since it was moved. */
export const findLeftBehind = ({ id }: StoredEntry): StoredEntry[] =>
  entries.where({ movedTo: id }).flatMap((left) => [left, ...findLeftBehind(left)]);

/** Finds an entry by id, uuid or short id, removed ones included. */
export function findEntry(listId: number, allId: string | number): StoredEntry {
  const entry = found(entries.find(allId));
  if (entry.listId !== listId) throw failure('NOT_FOUND');
  return entry;
}

/** The entries that changed after the watermark, oldest change first. */
export const changedEntries = entries.changedAfter;

export const newestEntryStamp = entries.newestStamp;
/** When an update of the server has converted entries of this list, which keep their timestamps. */
export const entriesConvertedAt = (listId: number) => entries.changedAt('listId', listId);
export const countStoredEntries = (listId: number) => entries.value<number>('count(*)', '"listId" = ? AND "deprecated_at" IS NULL', listId);

/** Returns the entries that this request has created or changed so far, in their current state. */
export const touchedEntries = () => entries.touched();

/** Returns the first or last position in use in a list, removed entries included. */
export const outermostPlace = (listId: number, end: 'highest' | 'lowest'): number | undefined =>
  entries.select(`"listId" = ? ORDER BY "sortOrder" ${end === 'highest' ? 'DESC' : 'ASC'} LIMIT 1`, listId)[0]?.sortOrder;

export const isPlaceTaken = (listId: number, place: number, exceptId = 0): boolean =>
  entries.value<number>('count(*)', '"listId" = ? AND "sortOrder" = ? AND id <> ?', listId, place, exceptId) > 0;

/** Returns the next position in use after this one, removed entries included. */
export const nextPlace = (listId: number, place: number): number | undefined =>
  entries.value<number | null>('min("sortOrder")', '"listId" = ? AND "sortOrder" > ?', listId, place) ?? undefined;

/** Columns, and the values of fields. */
type Values = Readonly<ValuesByKey & Record<string, unknown>>;

/** The text without markup, for searches and titles. */
export const searchTextOf = (entry: Values, element: ListElement): string | null => {
  const text = getEntryValue(entry, element, 'text');
  return typeof text === 'string' ? toPlainText(text, getEntryValue(entry, element, 'textType')) : null;
};

function titleOf(entry: Values, listId: number): string {
  const title = elementsOf(listId).find(({ isPrimary }) => isPrimary);
  return (title && searchTextOf(entry, title)) ?? '';
}

/** Returns the entries that refer to any of these through a field. For a tree, those are their parents. All of `entries` are in one list. */
export function referrersOf(entries: readonly StoredEntry[], element: ListElement): readonly StoredEntry[] {
  const { mirrorElementUUID } = element.elementData;
  const named = (uuidsOf: (entry: StoredEntry) => readonly Uuid[] | null | undefined) =>
    entriesByUuid(uniq(entries.flatMap((entry) => uuidsOf(entry) ?? [])));
  if (isOfCategory('Subentries')(element)) return named((entry) => getEntryValue(entry, element, 'parents')?.slice(-1));
  // the mirrored field already has them
  if (mirrorElementUUID) return named((entry) => entry[`${mirrorElementUUID}_references`]);
  const wanted = new Set(entries.map(({ uuid }) => uuid));
  return [...entriesOf(element.listId).values()].filter((other) =>
    getEntryValue(other, element, 'references')?.some((uuid) => wanted.has(uuid)),
  );
}

/** Returns the results of an entry's formulas. */
export const workOut = (entry: Values, listId: number) =>
  workOutFormulas(listId, entry, (uuids) => entriesByUuid(uuids).filter(({ deprecated_at }) => !deprecated_at));

const currentOf = ({ id, listId }: StoredEntry): StoredEntry | undefined => findCached(listId)?.get(id) ?? getEntry(id);

const MAXIMAL_STEPS = 200;
let steps = 0;
/** The entries that `withTotalsAtEnd` has written since it last computed formulas, as they were before. */
let waiting: Map<number, StoredEntry> | undefined;

/** Recomputes the formulas of an entry, and stores only what has changed, since there can be hundreds of results. */
function refreshFormulas(given: StoredEntry): void {
  const { listId } = given;
  const before = currentOf(given);
  const results = before && workOut(before, listId);
  if (!results || isEmpty(results)) return;
  renumberedSince.delete(before.uuid);
  const version = entries.version();
  const [entry] = entries.updateValues(new Map([[before, results]]));
  keepInStep(version, [entry]);
  syncEntries(listId);
  announceWrite(entry, before);
}

/** Whether formulas of other entries may have another result since. */
function hasOtherNumbers(before: StoredEntry, after: StoredEntry): boolean {
  if (!aggregatedThrough(after.listId).length) return false;
  return before.deprecated_at !== after.deprecated_at || operandKeysOf(after.listId).some((key) => before[key] !== after[key]);
}

/** Recomputes formulas of other entries that read the numbers of this one. */
function refreshReferrers(before: StoredEntry, after: StoredEntry): void {
  if (steps >= MAXIMAL_STEPS || !hasOtherNumbers(before, after)) return;
  steps++;
  try {
    for (const element of aggregatedThrough(after.listId)) for (const other of referrersOf([after], element)) refreshFormulas(other);
  } finally {
    steps--;
  }
}

function announceWrite(entry: StoredEntry, before: StoredEntry): void {
  if (!waiting) refreshReferrers(before, entry);
  else if (!waiting.has(entry.id)) waiting.set(entry.id, before);
  entryWritten.emit(entry, before);
}

function computeWaiting(written: Map<number, StoredEntry>): void {
  let outdated = new Map(written);
  for (let step = 0; outdated.size && step < MAXIMAL_STEPS; step++) {
    // entries are often created after those that sum them up, and the next step finds the others
    const inOrder = [...outdated.values()];
    for (const entry of step % 2 ? inOrder : inOrder.reverse()) refreshFormulas(entry);
    const changed = [...written.values()].flatMap((before) => {
      const after = currentOf(before);
      return after && hasOtherNumbers(before, after) ? after : [];
    });
    written.clear();
    const referrers = Object.values(groupBy(changed, 'listId')).flatMap((ofList) =>
      aggregatedThrough(ofList[0].listId).flatMap((element) => referrersOf(ofList, element)),
    );
    outdated = new Map(referrers.map((entry) => [entry.id, entry]));
  }
}

/**
 * Runs a change of many entries, and computes formulas only when it is complete. Each write would otherwise sum up all entries again, and a sum
 * would miss what is written after it. Read the entries again afterwards.
 */
export function withTotalsAtEnd<Result>(change: () => Result): Result {
  if (waiting) return change();
  waiting = new Map();
  try {
    const result = change();
    computeWaiting(waiting);
    return result;
  } finally {
    waiting = undefined;
  }
}

/** Recomputes the formulas of all entries in a list. */
export function refreshFormulasOf(listId: number): void {
  withTotalsAtEnd(() => {
    for (const entry of entriesOf(listId).values()) if (!waiting!.has(entry.id)) waiting!.set(entry.id, entry);
  });
}

/** The entries that the latest request has created. No two requests have the same timestamp. */
let made = { at: '', listIdByUuid: new Map<Uuid, number>() };

export const isMadeByThisRequest = (listId: number, uuid: Uuid) => made.at === now() && made.listIdByUuid.get(uuid) === listId;

/** Announces entries that this request is about to create, so that others can already refer to them. */
export function announceEntries(listId: number, uuids: Iterable<Uuid>): void {
  if (made.at !== now()) made = { at: now(), listIdByUuid: new Map() };
  for (const uuid of uuids) made.listIdByUuid.set(uuid, listId);
}

export function insertEntry(given: New<StoredEntry> & Pick<StoredEntry, 'listId'>): StoredEntry {
  const values = given as StoredEntry;
  const version = entries.version();
  const { listId } = values;
  const entry = entries.insert({ ...values, ...workOut(values, listId), displayString: titleOf(values, listId) });
  keepInStep(version, [entry]);
  waiting?.set(entry.id, entry);
  announceEntries(listId, [entry.uuid]);
  syncEntries(listId);
  entryWritten.emit(entry);
  return entry;
}

/** Stores changed values. Without any, the entry only gets a new timestamp, since something that it shows has changed. */
export function writeEntry(id: number, changes: Readonly<Record<string, unknown>> = {}): StoredEntry {
  const before = found(entries.get(id));
  // the other entries of its recurrence are needed later, and a long list cannot be read in parts after the first write
  if (before.occurrence) entriesOf(before.listId);
  const version = entries.version();
  renumberedSince.delete(before.uuid);
  const values = { ...before, ...changes } as StoredEntry;
  const displayString = titleOf(values, before.listId);
  const results = waiting ? {} : workOut(values, before.listId);
  const entry = entries.update(id, { ...changes, ...results, displayString });
  keepInStep(version, [entry]);
  syncEntries(entry.listId);
  announceWrite(entry, before);
  return entry;
}

/** Records who changed an entry. Used for changes that a user requested, not for their side effects. */
export const writtenBy = () => ({ updated_by: caller().user?.id ?? null });

/** Since when only the path of an entry has changed. Kept in memory only: an entry that is missing here counts as changed. */
const renumberedSince = new Map<Uuid, Stamp>();
const MOST_RENUMBERED = 200_000;

/** Whether only the path has changed for a client that has all changes up to the watermark. */
export function isOnlyRenumbered({ id, uuid, deprecated_at }: StoredEntry, watermark: { id: number; updated_at: Stamp }): boolean {
  const since = renumberedSince.get(uuid);
  if (since === undefined || deprecated_at) return false;
  return since < watermark.updated_at || (since === watermark.updated_at && id <= watermark.id);
}

/** Stores new paths in a tree of one list. A new first entry changes the paths of all others, but nothing else depends on them. */
export function writePaths(key: `${Uuid}_path`, paths: ReadonlyMap<StoredEntry, string>): void {
  const version = entries.version();
  const written = entries.updateValues(new Map([...paths].map(([entry, path]) => [entry, { [key]: path }])));
  if (renumberedSince.size >= MOST_RENUMBERED) renumberedSince.clear();
  for (const { uuid, updated_at } of paths.keys()) if (!renumberedSince.has(uuid)) renumberedSince.set(uuid, updated_at);
  keepInStep(version, written);
  if (written.length) syncEntries(written[0].listId);
}

/** Entries that were moved to a deleted one lead to where that was moved. If it was not, they count as archived. */
function redirectMoved({ id, movedTo, movedFields = {} }: StoredEntry): void {
  for (const left of entries.where({ movedTo: id })) {
    const fields = pickBy(mapValues(left.movedFields, (field) => movedFields[field]));
    writeEntry(left.id, { movedTo, isMoved: movedTo !== undefined, movedFields: fields });
  }
}

/** Call this before the entries of a list are deleted with it. */
export function redirectMovedTo(listId: number): void {
  const ids = entries.select('"listId" = ? AND id IN (SELECT "movedTo" FROM "entries")', listId).map(({ id }) => id);
  for (const id of ids) redirectMoved(found(getEntry(id)));
}

export function deleteEntry(entry: StoredEntry): void {
  const { id, uuid, listId } = entry;
  redirectMoved(entry);
  const version = entries.version();
  entries.remove(id);
  keepInStep(version, [entry], (ofList) => ofList.delete(id));
  deletedEntries.insert({ uuid, listId, entryId: id, updated_at: now() });
  entryDeleted.emit(entry);
  syncEntries(listId);
}
