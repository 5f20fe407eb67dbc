import type { List, ListEntry } from '../../src/shared/records';
import { accesses, emails, groups, lists, organizations, users, workspaces } from '../db/tables';
import { files } from '../files/files';
import { caller } from '../http/caller';
import { elements, elementsOf, isOfCategory, options } from '../lists/elements';
import { versionOf, versionOfAll } from './store';
import { tagAssignments } from './tags';

/** The rows of a list as one caller sees it, with the results that were computed from them. */
interface KeptRows {
  state: string;
  listEntries: readonly ListEntry[];
  cache: Map<string, unknown>;
}

/** A row takes about 150 bytes, with its places in the results and the values that queries have read. */
const MOST_ROWS = 500_000;
const MINUTE = 60_000;
/** What rows read besides the entries, and what decides who sees them. */
const tables = [accesses, elements, emails, files, groups, lists, options, organizations, tagAssignments, users, workspaces];

const kept = new Map<string, KeptRows>();

/** Differs as soon as a row may read differently. Filters such as "today" depend on the time as well. */
function stateOf({ id }: List): string {
  const readsOtherLists = elementsOf(id).some(isOfCategory('References'));
  const ofEntries = readsOtherLists ? versionOfAll() : versionOf(id);
  return [ofEntries, ...tables.map((table) => table.version()), Math.floor(Date.now() / MINUTE)].join();
}

/** Makes the rows anew only once something has changed: a view asks for pages, counts and sums of the same list in a row. */
export function keepRows(list: List, makeRows: () => readonly ListEntry[]): Omit<KeptRows, 'state'> {
  const { holder, appType } = caller();
  const key = [list.id, holder.userId, holder.accessId, holder.ip, appType].join();
  const state = stateOf(list);
  const known = kept.get(key);
  const rows = known?.state === state ? known : { state, listEntries: makeRows(), cache: new Map<string, unknown>() };
  kept.delete(key);
  kept.set(key, rows);

  let count = 0;
  // A list without entries takes some room as well.
  for (const [otherKey, { listEntries }] of [...kept].reverse()) {
    count += listEntries.length + 100;
    if (count > MOST_ROWS && otherKey !== key) kept.delete(otherKey);
  }
  return rows;
}
