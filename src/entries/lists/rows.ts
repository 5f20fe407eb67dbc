import { sortBy } from 'lodash-es';
import type { ListEntry, Uuid } from '../../shared/records';
import { getEntryKey, isVirtualOccurrence } from '../../shared/utils/entries/occurrences';

/** The host's description of a group of entries. */
export interface EntryGroupDescription {
  id: unknown;
  /** If null, the group has no title row. */
  title?: string | null;
  sortOrder?: number;
  listEntries?: readonly ListEntry[];
}

/** A group with its entries. */
export type EntryGroup = EntryGroupDescription & { sortOrder: number; listEntries: ListEntry[] };

export interface EntryRow {
  /** The entry's UUID (see `getEntryKey`), or the id of the group. */
  key: unknown;
  type: 'title' | 'listEntry';
  title?: string | null;
  listEntry?: ListEntry;
  /** The entry's UUID. Missing for titles, and for virtual occurrences, which cannot be selected or moved. */
  uuid?: Uuid;
  groupId: unknown;
  index: number;
  /** When somebody else's change has put the row in its present place, in milliseconds like `event.timeStamp`. */
  movedAt?: number;
}

/** Groups with a number as id come first if their order is otherwise equal. */
const numberOf = ({ id }: EntryGroup) => (Number.isInteger(id) && (id as number) >= 0 ? (id as number) : Number.POSITIVE_INFINITY);

/** Groups entries by `sortOrder`, or else in the order of their first entries. */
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

/**
 * Builds the rows of the groups. If entries before the first one were skipped, its group began among them, so its title is not
 * shown again.
 */
export function buildRows(groups: readonly EntryGroupDescription[], skipped = 0): EntryRow[] {
  const rows: EntryRow[] = [];
  for (const { id: groupId, title = null, listEntries = [] } of groups) {
    const hasTitle = title !== null && (skipped === 0 || rows.length > 0);
    if (hasTitle) rows.push({ key: groupId, type: 'title', title, groupId, index: skipped + rows.length });
    for (const listEntry of listEntries) {
      const uuid = isVirtualOccurrence(listEntry) ? undefined : listEntry.uuid;
      rows.push({ key: getEntryKey(listEntry), type: 'listEntry', listEntry, uuid, groupId, index: skipped + rows.length });
    }
  }
  return rows;
}

/** Notes which rows have another place than before. `time` is undefined if the user has moved them, or loaded more. */
export function noteMoves(rows: readonly EntryRow[], last: readonly EntryRow[], time: number | undefined) {
  const skipped = last[0]?.index ?? 0;
  for (const row of rows) {
    const former = last[row.index - skipped];
    row.movedAt = former?.key === row.key ? former.movedAt : time;
  }
}

interface Range {
  /** Both ends are included. */
  first: number;
  last: number;
}

/** Number of extra rows on both sides of the viewport, since the browser scrolls before scripts can draw. */
const rowsBeside = 8;
/** Rows are added in batches, because the browser repaints all rows whenever one is added. */
const batchSize = 10;

/**
 * Returns the range of rows to render: the visible ones and a few around them. With `keepsRendered` no row is removed, since a row
 * that is being dragged must stay.
 */
export function findRenderedRows(visible: Range, rendered: Range | undefined, rowCount: number, { keepsRendered = false } = {}): Range {
  const within = (first: number, last: number) => ({ first: Math.max(0, first), last: Math.min(rowCount - 1, last) });
  const needed = within(visible.first - rowsBeside, visible.last + rowsBeside);
  if (rendered && rendered.first <= needed.first && rendered.last >= needed.last) return within(rendered.first, rendered.last);

  const isGoingUp = rendered !== undefined && needed.first < rendered.first;
  const next = isGoingUp ? within(needed.first - batchSize, needed.last) : within(needed.first, needed.last + batchSize);
  return keepsRendered && rendered ? within(Math.min(next.first, rendered.first), Math.max(next.last, rendered.last)) : next;
}

export const pageSize = 250;
/** The next page is requested this many rows before the end of the loaded ones, so that it is there when the user reaches it. */
const rowsAhead = 150;
/** If the user jumps farther than this, the entries in between are not loaded. */
const longestCatchUp = 1500;

/** Returns what to load for the visible rows: more entries after the loaded ones, a new range that replaces them, or nothing. */
export function planLoading(visible: Range, loaded: Range, rowCount: number): { limit: number; skip?: number } | undefined {
  const missing = Math.min(visible.last + rowsAhead, rowCount - 1) - loaded.last;
  const isAbove = loaded.first > Math.max(0, visible.first - rowsAhead / 3);
  if (isAbove || missing > longestCatchUp) {
    const skip = Math.max(0, visible.first - rowsAhead);
    return { skip, limit: visible.last + rowsAhead + 50 - skip };
  }
  return missing > 0 ? { limit: Math.ceil(missing / pageSize) * pageSize } : undefined;
}
