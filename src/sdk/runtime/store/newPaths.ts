import type { ListEntry, NewPaths, Uuid } from '../../../shared/records';
import { isOutdated } from '../../isOutdated';

/** JSON texts, oldest first. Reading and writing texts is much faster than records with 10,000 keys. */
export type StoredNewPaths = readonly string[];

const MOST_TEXTS = 8;

/** Merges the changes, with only the latest path of each entry, so that they never grow beyond the size of the tree. */
function join(all: readonly NewPaths[]): NewPaths[] {
  const known = new Map<NewPaths['key'], Set<Uuid>>();
  const latest = all.toReversed().flatMap(({ key, updated_at, paths }) => {
    const newer = known.get(key) ?? new Set();
    known.set(key, newer);
    const rest = Object.entries(paths).filter(([uuid]) => !newer.has(uuid));
    for (const [uuid] of rest) newer.add(uuid);
    return rest.length > 0 ? { key, updated_at, paths: Object.fromEntries(rest) } : [];
  });
  return latest.reverse();
}

export function addNewPaths(stored: StoredNewPaths | null, added: NewPaths): StoredNewPaths {
  const texts = [...(stored ?? []), JSON.stringify(added)];
  return texts.length > MOST_TEXTS ? join(texts.map((text) => JSON.parse(text))).map((paths) => JSON.stringify(paths)) : texts;
}

/** Changes the entries in place, so they must not be used elsewhere. */
export function applyNewPaths<Entries extends readonly ListEntry[]>(entries: Entries, stored: StoredNewPaths | null): Entries {
  for (const text of stored ?? []) {
    const { key, updated_at, paths }: NewPaths = JSON.parse(text);
    for (const entry of entries) {
      const path = paths[entry.uuid];
      // entries that were stored later already have this path or a newer one
      if (path !== undefined && isOutdated(entry, { updated_at })) Object.assign(entry, { [key]: path, updated_at });
    }
  }
  return entries;
}
