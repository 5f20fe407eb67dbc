import type { List } from '../../src/shared/records';
import type { ListData } from '../../src/shared/utils/views/listData';
import { accesses, emails, groups, lists, organizations, restrictions, users, workspaces } from '../db/tables';
import { files } from '../files/files';
import { caller } from '../http/caller';
import { elements, elementsOf, isOfCategory, options } from '../lists/elements';
import { makeCachedOrders } from './cachedOrders';
import type { Rows } from './rows';
import { getEntry, versionOf, versionOfAll, writtenSince } from './store';
import { tagAssignments } from './tags';

/** The rows of a list as one caller sees it, with the cached results computed from them. */
interface CachedRows {
  state: string;
  version: number;
  minute: number;
  rows: Rows;
  orders: ReturnType<typeof makeCachedOrders>;
  cache: Map<string, unknown>;
}

/** A row takes about 150 bytes, including its places in the results and the values that queries have read. */
const MOST_ROWS = 500_000;
const MINUTE = 60_000;
/** Tables that rows depend on besides the entries, including those that decide who may see them. */
const tables = [accesses, elements, emails, files, groups, lists, options, organizations, restrictions, tagAssignments, users, workspaces];

const cached = new Map<string, CachedRows>();

/** Updates the rows after writes to their entries. Returns false if they have to be rebuilt. */
function catchUp(listId: number, { version, rows, orders }: CachedRows): boolean {
  const written = writtenSince(listId, version);
  for (const id of written ?? []) orders.move(rows.replace(id, getEntry(id)));
  return written !== null;
}

/**
 * Rebuilds the rows only after a change, since a view requests pages, counts and sums of the same list in a row. After a write to an
 * entry, only its own row is rebuilt, if no other row can show it or depend on it.
 */
export function cacheRows(list: List, isRestricted: boolean, makeRows: () => Rows): Pick<ListData, 'listEntries' | 'cache' | 'sortLive'> {
  const { holder, appType, user, timezone } = caller();
  const key = [list.id, holder.userId, holder.accessId, holder.ip, appType].join();
  const version = versionOf(list.id);
  // Filters such as "today" depend on the time as well.
  const minute = Math.floor(Date.now() / MINUTE);
  const has = (...categories: Parameters<typeof isOfCategory>) => elementsOf(list.id).some(isOfCategory(...categories));
  const standAlone = !isRestricted && !has('References', 'Subentries', 'Dependencies');
  const ofOthers = standAlone ? [] : [has('References') ? `${versionOfAll()} ${holder.linkedListIds}` : version, minute];
  // visitors can name any time zone, so the latest one replaces the others
  const state = [...tables.map((table) => table.version()), ...ofOthers, user ? '' : timezone].join();

  let rows = cached.get(key);
  // if rebuilding throws, nothing stays cached
  cached.delete(key);
  if (rows?.state !== state || !catchUp(list.id, rows)) {
    const made = makeRows();
    rows = { state, version, minute, rows: made, orders: makeCachedOrders(made), cache: new Map() };
  } else if (rows.version !== version || rows.minute !== minute) {
    Object.assign(rows, { version, minute, cache: new Map() });
  }
  cached.set(key, rows);

  let count = 0;
  // Count lists without entries too, since they also take some memory.
  for (const [otherKey, { rows: others }] of [...cached].reverse()) {
    count += others.listEntries.length + 100;
    if (count > MOST_ROWS && otherKey !== key) cached.delete(otherKey);
  }
  return { listEntries: rows.rows.listEntries, cache: rows.cache, ...(standAlone && { sortLive: rows.orders.sortLive }) };
}
