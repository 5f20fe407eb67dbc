import type { ListEntry, Uuid } from '../../records';

/** New paths in a tree where nothing else of the entries has changed. Each also holds for all that stands below the entry. */
export interface Renumbering {
  keys: { path: string; parents: string };
  paths: Readonly<Record<Uuid, string>>;
  updated_at: string;
}

interface Renumbered {
  changed?: ListEntry[] | null;
  renumbered?: Renumbering;
}

/** Undefined when the entry keeps its path. */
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

/** The same entry when it keeps its path. */
export function renumber(entry: ListEntry, renumbering: Renumbering): ListEntry {
  const path = findPath(entry, renumbering);
  return path === undefined ? entry : { ...entry, [renumbering.keys.path]: path, updated_at: renumbering.updated_at };
}

/** For whoever holds a whole tree, of which copies would take longer than all else. Cards are told by themselves. */
export function renumberInPlace(entries: Iterable<ListEntry>, renumbering: Renumbering): void {
  const { keys, updated_at } = renumbering;
  for (const entry of entries as Iterable<Record<string, unknown>>) {
    const path = findPath(entry, renumbering);
    if (path === undefined) continue;
    entry[keys.path] = path;
    entry.updated_at = updated_at;
  }
}

/** The changes with those of the held entries among the changed ones that have only got a new path. */
export function withRenumbered<Changes extends Renumbered>(changes: Changes, held: Iterable<ListEntry>): Changes {
  const { renumbered } = changes;
  if (!renumbered) return changes;
  const changed = [...held].flatMap((entry) => {
    const current = renumber(entry, renumbered);
    return current === entry ? [] : current;
  });
  return { ...changes, changed: [...(changes.changed ?? []), ...changed], renumbered: undefined };
}
