import { isEqual } from 'lodash-es';
import type { ListEntry, Uuid } from '../../shared/records';
import type { Renumbering } from '../../shared/utils/renumbering';

type Values = Readonly<Record<string, unknown>>;

/** Of fewer the pages are told each whole entry. */
const MANY = 100;
const PATH = '_path';

/** The key of the path where nothing else differs, and none where nothing differs at all. Null: there is more. */
function findNewPath(entry: Values, held: Values): string | undefined | null {
  const keys = Object.keys(entry);
  if (keys.length !== Object.keys(held).length) return null;
  let found: string | undefined;
  for (const key of keys) {
    if (key === 'updated_at' || entry[key] === held[key] || isEqual(entry[key], held[key])) continue;
    if (found || !key.endsWith(PATH)) return null;
    found = key;
  }
  return found;
}

/**
 * A new first entry of a tree changes the paths of all others, and the server then sends them all. Takes those out of the
 * changed entries of a list in which nothing else is new, by the key of their path; by '' where the state had it already.
 */
export function takeRenumbered(changed: ListEntry[], getHeld: (uuid: Uuid) => ListEntry | undefined) {
  const renumbered = new Map<string, Set<Uuid>>();
  const others: ListEntry[] = [];
  for (const entry of changed) {
    const key = findNewPath(entry as unknown as Values, (getHeld(entry.uuid) ?? {}) as unknown as Values);
    if (key === null) others.push(entry);
    else renumbered.set(key ?? '', (renumbered.get(key ?? '') ?? new Set()).add(entry.uuid));
  }
  return changed.length - others.length > MANY ? { renumbered, others } : { renumbered: new Map<never, never>(), others: changed };
}

/** What a page that holds the tree has to hear of the entries. */
export function toRenumbering(entries: readonly ListEntry[], pathKey: string): Renumbering {
  const pathOf = (entry: ListEntry) => (entry as unknown as Record<string, string>)[pathKey];
  return {
    keys: { path: pathKey, parents: pathKey.replace(PATH, '_parents') },
    paths: pathKey ? Object.fromEntries(entries.map((entry) => [entry.uuid, pathOf(entry)])) : {},
    updated_at: entries[0].updated_at,
  };
}
