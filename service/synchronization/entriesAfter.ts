import { groupBy, partition, sortBy } from 'lodash-es';
import type { List, NewPaths, Stamp, Uuid, Watermark } from '../../src/shared/records';
import { entryValueKey } from '../../src/shared/utils/entries/entryValue';
import type { Grant } from '../access/rights';
import { isWithheld, toEntries, visibleOf } from '../entries/responses';
import { changedEntries, deletedEntries, findCached, isOnlyRenumbered, newestEntryStamp, type StoredEntry } from '../entries/store';
import { treesOf } from '../entries/trees';
import { isVisible } from '../lists/elements';

const start: Watermark = { id: 0, updated_at: '' };
const markOf = ({ id, updated_at }: Watermark): Watermark => ({ id, updated_at });

/**
 * Returns the entries that changed after a watermark, oldest change first. The next watermark also passes those that are left out,
 * so that it always reaches the list's timestamp.
 */
export function entriesAfter(list: List, watermark: Watermark | null | undefined, limit: number, excludeDeprecatedBefore?: Stamp) {
  const found: StoredEntry[] = [];
  let mark = watermark ?? start;
  for (;;) {
    const page = changedEntries(list.id, mark, limit - found.length);
    const wanted = page.filter(
      // `deprecated_at` is the client's time, which lies long before the request when an entry was removed offline.
      ({ deprecated_at, updated_at }) => !deprecated_at || !excludeDeprecatedBefore || updated_at >= excludeDeprecatedBefore,
    );
    found.push(...visibleOf(list.id, wanted));
    if (page.length) mark = markOf(page.at(-1)!);
    if (!page.length || found.length >= limit) break;
  }
  return { listEntries: toEntries(list.id, found), nextWatermark: mark === start ? null : mark };
}

/** Fewer entries are sent in the usual way. */
const MANY = 100;

/**
 * Returns all changes after a watermark, for clients that can receive new paths separately. A new first entry of a tree changes the path
 * of all others, and sending 10,000 whole entries would take 25 MB. Returns undefined if `entriesAfter` is good enough.
 */
export function entriesAndPathsAfter(list: List, grant: Grant, watermark: Watermark | null | undefined, limit: number) {
  const [tree, further] = treesOf(list.id);
  const kept = findCached(list.id);
  if (!watermark || !kept || !tree || further || isWithheld(grant) || !isVisible(tree, grant)) return undefined;
  const isAfter = (one: Watermark, other: Watermark) =>
    one.updated_at > other.updated_at || (one.updated_at === other.updated_at && one.id > other.id);
  const changed = [...kept.values()].filter((entry) => isAfter(entry, watermark));
  const [renumbered, others] = partition(changed, (entry) => isOnlyRenumbered(entry, watermark));
  if (renumbered.length < MANY || others.length >= limit) return undefined;
  const key = entryValueKey(tree, 'path');
  const newPaths: NewPaths[] = Object.entries(groupBy(renumbered, 'updated_at')).map(([updated_at, entries]) => ({
    key,
    updated_at,
    paths: Object.fromEntries(entries.map((entry) => [entry.uuid, entry[key] ?? ''])),
  }));
  const last = changed.reduce<Watermark>((latest, entry) => (isAfter(entry, latest) ? entry : latest), watermark);
  return { listEntries: toEntries(list.id, sortBy(others, ['updated_at', 'id'])), newPaths, nextWatermark: markOf(last) };
}

/** Returns when the latest entry was lost: permanently deleted or, for users who see a part of the list, changed so that it is hidden. */
export function newestDeletion(list: List, grant: Grant): Stamp | null {
  const deletion = deletedEntries.value<Stamp | null>('max("updated_at")', '"listId" = ?', list.id);
  const change = isWithheld(grant) ? newestEntryStamp(list.id) : null;
  return [deletion ?? '', change ?? ''].sort().at(-1) || null;
}

/** All entries that were lost after a watermark. */
export function lostEntriesAfter(list: List, grant: Grant, watermark: Watermark | null | undefined, excludeDeletedBefore = '') {
  const after = watermark?.updated_at ?? '';
  const deleted = deletedEntries.select('"listId" = ? AND "updated_at" > ? ORDER BY "updated_at", id', list.id, after);
  const changed = isWithheld(grant) ? changedEntries(list.id, { id: Number.MAX_SAFE_INTEGER, updated_at: after }, -1) : [];
  const seen = new Set(changed.length ? visibleOf(list.id, changed).map(({ id }) => id) : []);
  const uuids: Uuid[] = [
    ...deleted.filter(({ updated_at }) => updated_at >= excludeDeletedBefore).map(({ uuid }) => uuid),
    ...changed.filter(({ id }) => !seen.has(id)).map(({ uuid }) => uuid),
  ];
  const newest = [deleted.at(-1), changed.at(-1)]
    .flatMap((row) => row ?? [])
    .sort((one, other) => (one.updated_at < other.updated_at ? 1 : -1))[0];
  return { listEntries: uuids.map((uuid) => ({ uuid })), nextWatermark: newest ? markOf(newest) : (watermark ?? null) };
}
