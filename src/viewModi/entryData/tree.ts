/** Functions that read the paths of entries in a tree. The SDK and the server compute the paths. */
import { clamp } from 'lodash-es';
import type { ListElement, ListEntry, Uuid } from '../../shared/records';
import { getEntryValue } from '../../shared/utils/entries/entryValue';
import { subentryPathToDepth } from '../../shared/utils/entries/subentryPaths';

export type TreeField = Pick<ListElement, 'uuid'>;

/** A target position: below the anchor's row, at this depth. */
export interface Place {
  beforeAnchorAllId: Uuid | null;
  targetDepth: number;
  connected: boolean;
}

export const INSET_PER_LEVEL = 25;

export const pathOf = (entry: ListEntry, field: TreeField) => getEntryValue(entry, field, 'path');
export const depthOf = (entry: ListEntry, field: TreeField) => subentryPathToDepth(pathOf(entry, field));
export const ancestorsOf = (entry: ListEntry, field: TreeField): readonly Uuid[] => getEntryValue(entry, field, 'parents') ?? [];
export const hasChildren = (entry: ListEntry, field: TreeField) => Boolean(getEntryValue(entry, field, 'references')?.length);
export const isConnected = (entry: ListEntry, field: TreeField) => Boolean(getEntryValue(entry, field, 'connected'));
export const sortOrderOf = (entry: ListEntry, field: TreeField) => Number(getEntryValue(entry, field, 'sortOrder') ?? 0);
export const indexOfUuid = (rows: readonly ListEntry[], uuid: Uuid | undefined) => rows.findIndex((row) => row.uuid === uuid);

export function sortByPath(entries: readonly ListEntry[], field: TreeField): ListEntry[] {
  return entries
    .map((entry) => ({ entry, path: pathOf(entry, field) ?? '' }))
    .sort((one, other) => {
      if (one.path !== other.path) return one.path < other.path ? -1 : 1;
      return sortOrderOf(one.entry, field) - sortOrderOf(other.entry, field) || one.entry.id - other.entry.id;
    })
    .map(({ entry }) => entry);
}

/** Returns the rows to collapse so that only the paths to the matches stay expanded. */
export function collapseAround(rows: readonly ListEntry[], matches: readonly ListEntry[], field: TreeField): Uuid[] {
  const open = new Set(matches.flatMap((match) => ancestorsOf(match, field)));
  return rows.map(({ uuid }) => uuid).filter((uuid) => !open.has(uuid));
}

/** Moves an entry in or out by some levels. The anchor is the row above it. Returns undefined if that is not possible. */
export function planDepthChange(anchor: ListEntry, entry: ListEntry, amount: number, field: TreeField): Place | undefined {
  const targetDepth = depthOf(entry, field) + amount;
  if (targetDepth < 0 || targetDepth > depthOf(anchor, field) + 1) return undefined;
  return { beforeAnchorAllId: anchor.uuid, targetDepth, connected: true };
}

/** Moves an entry among its siblings. The rows must contain them and their parent. Returns undefined if the entry does not move. */
export function planReorder(rows: readonly ListEntry[], entry: ListEntry, steps: number, field: TreeField): Place | undefined {
  const parentUuid = ancestorsOf(entry, field).at(-1);
  // The parent counts as the first candidate: it is the anchor of a first child.
  const candidates = rows.filter((row) => row.uuid === parentUuid || ancestorsOf(row, field).at(-1) === parentUuid);
  const index = indexOfUuid(candidates, entry.uuid);
  const target = clamp(index + steps, 0, candidates.length - 1);
  if (target === index || (target === 0 && parentUuid)) return undefined;
  const anchor: ListEntry | undefined = candidates[target < index ? target - 1 : target];
  return { beforeAnchorAllId: anchor?.uuid ?? null, targetDepth: depthOf(entry, field), connected: true };
}
