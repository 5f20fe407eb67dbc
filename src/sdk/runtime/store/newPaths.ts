import { isEmpty, omitBy } from 'lodash-es';
import type { ListEntry, NewPaths } from '../../../shared/records';
import { isOutdated } from '../../isOutdated';

/** The latest path of each entry alone, oldest first: they never grow beyond the tree. */
export const mergeNewPaths = (held: readonly NewPaths[] | null, added: NewPaths): NewPaths[] => [
  ...(held ?? []).flatMap((older) => {
    const paths = older.key === added.key ? omitBy(older.paths, (_path, uuid) => uuid in added.paths) : older.paths;
    return isEmpty(paths) ? [] : { ...older, paths };
  }),
  added,
];

/** Changes the entries in place, which nobody else holds. */
export function applyNewPaths<Entries extends readonly ListEntry[]>(entries: Entries, stored: readonly NewPaths[] | null): Entries {
  for (const { key, updated_at, paths } of stored ?? []) {
    for (const entry of entries) {
      const path = paths[entry.uuid];
      // what was stored since then has the path that it got with these, or a later one
      if (path !== undefined && isOutdated(entry, { updated_at })) Object.assign(entry, { [key]: path, updated_at });
    }
  }
  return entries;
}
