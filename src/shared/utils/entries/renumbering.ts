import type { ListEntry, Uuid } from '../../records';

/** New paths of entries in which nothing else has changed. They also determine the paths of all descendants. */
export interface Renumbering {
  keys: { path: string; parents: string };
  paths: Readonly<Record<Uuid, string>>;
  updated_at: string;
}

interface Renumbered {
  changed?: ListEntry[] | null;
  renumbered?: Renumbering;
}

/** Returns undefined if the path stays the same. */
function findPath(entry: Readonly<Record<string, unknown>>, { keys, paths }: Renumbering): string | undefined {
  const own = paths[entry.uuid as Uuid];
  if (own !== undefined) return own;
  const parents = (entry[keys.parents] ?? []) as readonly Uuid[];
  for (let depth = parents.length - 1; depth >= 0; depth -= 1) {
    const above = paths[parents[depth]];
    // all segments have the same length
    if (above !== undefined) return above + ((entry[keys.path] ?? '') as string).slice(above.length);
  }
  return undefined;
}

/** Returns the same entry if its path has not changed. */
export function renumber(entry: ListEntry, renumbering: Renumbering): ListEntry {
  const path = findPath(entry, renumbering);
  return path === undefined ? entry : { ...entry, [renumbering.keys.path]: path, updated_at: renumbering.updated_at };
}

/** Changes the entries in place, because copying a whole tree would take too long. Notify the cards separately. */
export function renumberInPlace(entries: Iterable<ListEntry>, renumbering: Renumbering): void {
  const { keys, updated_at } = renumbering;
  for (const entry of entries as Iterable<Record<string, unknown>>) {
    const path = findPath(entry, renumbering);
    if (path === undefined) continue;
    entry[keys.path] = path;
    entry.updated_at = updated_at;
  }
}

/** Adds the loaded entries that only have a new path to the changed ones. */
export function withRenumbered<Changes extends Renumbered>(changes: Changes, held: Iterable<ListEntry>): Changes {
  const { renumbered } = changes;
  if (!renumbered) return changes;
  const changed = [...held].flatMap((entry) => {
    const current = renumber(entry, renumbered);
    return current === entry ? [] : current;
  });
  return { ...changes, changed: [...(changes.changed ?? []), ...changed], renumbered: undefined };
}
