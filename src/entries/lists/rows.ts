import { sortBy } from 'lodash-es';
import type { ListEntry } from '../../shared/records';

/** What a host says of the group of an entry, or of a whole group. */
export interface EntryGroupDescription {
  id: unknown;
  /** Null: no row with a title. */
  title?: string | null;
  sortOrder?: number;
  listEntries?: readonly ListEntry[];
}

/** Entries that stand together. */
export type EntryGroup = EntryGroupDescription & { sortOrder: number; listEntries: ListEntry[] };

export interface EntryRow {
  /** The entry's uuid, or the id of the group. */
  key: unknown;
  type: 'title' | 'listEntry';
  title?: string | null;
  listEntry?: ListEntry;
  groupId: unknown;
  index: number;
}

/** Numbered groups come first where the order leaves a choice. */
const numberOf = ({ id }: EntryGroup) => (Number.isInteger(id) && (id as number) >= 0 ? (id as number) : Number.POSITIVE_INFINITY);

/** In the order of their `sortOrder`, else in that of their first entries. */
export function groupEntries(
  listEntries: readonly ListEntry[],
  describe: (listEntry: ListEntry) => EntryGroupDescription | undefined,
): EntryGroup[] {
  const groups = new Map<unknown, EntryGroup>();
  for (const listEntry of listEntries) {
    const description = describe(listEntry);
    if (!description) continue;
    let group = groups.get(description.id);
    if (!group) {
      group = { title: null, sortOrder: groups.size, ...description, listEntries: [] };
      groups.set(description.id, group);
    }
    group.listEntries.push(listEntry);
  }
  return sortBy([...groups.values()], ['sortOrder', numberOf]);
}

export function buildRows(groups: readonly EntryGroupDescription[]): EntryRow[] {
  const rows: EntryRow[] = [];
  for (const { id: groupId, title = null, listEntries = [] } of groups) {
    if (title !== null) rows.push({ key: groupId, type: 'title', title, groupId, index: rows.length });
    for (const listEntry of listEntries) rows.push({ key: listEntry.uuid, type: 'listEntry', listEntry, groupId, index: rows.length });
  }
  return rows;
}

interface Range {
  /** Both ends belong to it. */
  first: number;
  last: number;
}

const rowsBeside = 25;
const maximalRows = 1000;

/**
 * Which rows stand in the page. Those that the user has passed stay, so that the way back costs nothing; whoever jumps
 * elsewhere gets only what is there.
 */
export function findRenderedRows(visible: Range, rendered: Range | undefined, rowCount: number): Range {
  const needed = { first: Math.max(0, visible.first - rowsBeside), last: Math.min(rowCount - 1, visible.last + rowsBeside) };
  if (!rendered || needed.first > rendered.last + 1 || needed.last < rendered.first - 1) return needed;
  const first = Math.min(needed.first, rendered.first);
  const last = Math.min(rowCount - 1, Math.max(needed.last, rendered.last));
  if (last - first < maximalRows) return { first, last };
  // what is farthest away goes
  return needed.first - first > last - needed.last
    ? { first: Math.min(needed.first, last - maximalRows + 1), last }
    : { first, last: Math.max(needed.last, first + maximalRows - 1) };
}
