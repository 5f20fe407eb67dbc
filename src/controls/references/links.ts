/** Rules for links between entries: order, nesting and cycles. */
import type { ListElement, ListEntry, Uuid } from '../../shared/records';
import { getEntryValue } from '../../shared/utils/entries/entryValue';

type Field = Pick<ListElement, 'uuid'>;

export const referencesOf = (entry: object | undefined, field: Field): Uuid[] => getEntryValue(entry, field, 'references') ?? [];
export const parentsOf = (entry: object | undefined, field: Field): Uuid[] => getEntryValue(entry, field, 'parents') ?? [];

/** Returns the stored references with the visible ones in a new order. Hidden ones keep their places. */
export function reorderShown(stored: readonly Uuid[], shown: readonly Uuid[]): Uuid[] {
  const next = shown.filter((uuid) => stored.includes(uuid));
  const isShown = new Set(next);
  return stored.map((uuid) => (isShown.has(uuid) ? (next.shift() as Uuid) : uuid));
}

/** A subentry is moved by a single write to its new parent. The data SDK removes it from the old one. */
export interface NewChildren {
  parent: ListEntry;
  references: Uuid[];
}

/** Moves an entry up one level, directly after its former parent. Returns undefined for direct children of `root`. */
export function outdent(entry: ListEntry, root: ListEntry, descendants: readonly ListEntry[], field: Field): NewChildren | undefined {
  const former = descendants.find(({ uuid }) => uuid === parentsOf(entry, field).at(-1));
  const parent = former && [root, ...descendants].find(({ uuid }) => uuid === parentsOf(former, field).at(-1));
  if (!former || !parent) return undefined;
  return { parent, references: referencesOf(parent, field).flatMap((uuid) => (uuid === former.uuid ? [uuid, entry.uuid] : uuid)) };
}

/** Makes an entry the last child of the previous entry at the same depth, even in another branch. Returns undefined if there is none. */
export function indent(entry: ListEntry, descendants: readonly ListEntry[], field: Field): NewChildren | undefined {
  const depth = parentsOf(entry, field).length;
  const level = descendants.filter((other) => parentsOf(other, field).length === depth);
  const parent = level[level.findIndex(({ uuid }) => uuid === entry.uuid) - 1];
  return parent && { parent, references: [...referencesOf(parent, field), entry.uuid] };
}

/** Returns whether an entry depends on another one, directly or indirectly. */
export async function dependsOn(
  from: Uuid,
  to: Uuid,
  field: Field,
  load: (uuids: Uuid[]) => PromiseLike<readonly ListEntry[]>,
): Promise<boolean> {
  const seen = new Set([from]);
  let level = [from];
  while (level.length > 0 && !seen.has(to)) {
    const previous = (await load(level)).flatMap((entry) => referencesOf(entry, field));
    level = [...new Set(previous)].filter((uuid) => !seen.has(uuid));
    for (const uuid of level) seen.add(uuid);
  }
  return seen.has(to);
}
