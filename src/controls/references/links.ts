/** The rules of links between entries: order, nesting and cycles. */
import type { ListElement, ListEntry, Uuid } from '../../shared/records';
import { getEntryValue } from '../../shared/utils/entries/entryValue';

type Field = Pick<ListElement, 'uuid'>;

export const referencesOf = (entry: object | undefined, field: Field): Uuid[] => getEntryValue(entry, field, 'references') ?? [];
export const parentsOf = (entry: object | undefined, field: Field): Uuid[] => getEntryValue(entry, field, 'parents') ?? [];

/** The stored references with the shown ones in a new order. Those that are not shown keep their places. */
export function reorderShown(stored: readonly Uuid[], shown: readonly Uuid[]): Uuid[] {
  const next = shown.filter((uuid) => stored.includes(uuid));
  const isShown = new Set(next);
  return stored.map((uuid) => (isShown.has(uuid) ? (next.shift() as Uuid) : uuid));
}

/** A subentry moves by one write to its new parent: the data SDK takes it from the old one. */
export interface NewChildren {
  parent: ListEntry;
  references: Uuid[];
}

/** One level up, right after the former parent. Nothing for a direct child of `root`. */
export function outdent(entry: ListEntry, root: ListEntry, descendants: readonly ListEntry[], field: Field): NewChildren | undefined {
  const former = descendants.find(({ uuid }) => uuid === parentsOf(entry, field).at(-1));
  const parent = former && [root, ...descendants].find(({ uuid }) => uuid === parentsOf(former, field).at(-1));
  if (!former || !parent) return undefined;
  return { parent, references: referencesOf(parent, field).flatMap((uuid) => (uuid === former.uuid ? [uuid, entry.uuid] : uuid)) };
}

/** The last child of the entry before it at the same depth, also in another branch. Nothing for the first one of a depth. */
export function indent(entry: ListEntry, descendants: readonly ListEntry[], field: Field): NewChildren | undefined {
  const depth = parentsOf(entry, field).length;
  const level = descendants.filter((other) => parentsOf(other, field).length === depth);
  const parent = level[level.findIndex(({ uuid }) => uuid === entry.uuid) - 1];
  return parent && { parent, references: [...referencesOf(parent, field), entry.uuid] };
}

/** Whether one entry depends on another, directly or through others. */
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
