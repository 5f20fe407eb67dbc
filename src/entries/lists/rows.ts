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

/** `skipped` entries stand before the first one. Its group has begun among them, so its title is not shown again. */
export function buildRows(groups: readonly EntryGroupDescription[], skipped = 0): EntryRow[] {
  const rows: EntryRow[] = [];
  for (const { id: groupId, title = null, listEntries = [] } of groups) {
    const hasTitle = title !== null && (skipped === 0 || rows.length > 0);
    if (hasTitle) rows.push({ key: groupId, type: 'title', title, groupId, index: skipped + rows.length });
    for (const listEntry of listEntries) {
      rows.push({ key: listEntry.uuid, type: 'listEntry', listEntry, groupId, index: skipped + rows.length });
    }
  }
  return rows;
}

interface Range {
  /** Both ends belong to it. */
  first: number;
  last: number;
}

/** The browser scrolls ahead of the script: so many rows always stand ready on both sides. */
const rowsBeside = 8;
/** Rows come in batches, since the browser paints all rows again whenever one is added. */
const batchSize = 10;

/**
 * Which rows stand in the page: those in view and a few around them. With `keepsRendered` none goes, as a row that is being
 * dragged must stay.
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
/** So many rows before an end of what is loaded the next page is requested: it is there when the user arrives. */
const rowsAhead = 150;
/** Farther than this, the entries on the way are left out. */
const longestCatchUp = 1500;

/** What must be loaded for the rows in view: more entries behind the loaded ones, a new range in their place, or nothing. */
export function planLoading(visible: Range, loaded: Range, rowCount: number): { limit: number; skip?: number } | undefined {
  const missing = Math.min(visible.last + rowsAhead, rowCount - 1) - loaded.last;
  const isAbove = loaded.first > Math.max(0, visible.first - rowsAhead / 3);
  if (isAbove || missing > longestCatchUp) {
    const skip = Math.max(0, visible.first - rowsAhead);
    return { skip, limit: visible.last + rowsAhead + 50 - skip };
  }
  return missing > 0 ? { limit: Math.ceil(missing / pageSize) * pageSize } : undefined;
}
