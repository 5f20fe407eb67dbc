import { isEqual, orderBy } from 'lodash-es';
import { baseLengthOfHierarchyValue } from '../constants/filters';
import type { ListElement, ListEntry, Uuid } from '../records';

/** What became of an entry whose place in the tree was computed again. */
export type SubentryPublishType = 'ADDED' | 'CHANGED' | 'REMOVED';

type Values = Record<string, any>;

const toSegment = (index: number) => String(index + 1).padStart(baseLengthOfHierarchyValue, '0');
const connectedRanks = new Map<unknown, number>([
  [true, 1],
  [false, 2],
]);

/**
 * Computes the tree keys of all entries again from their lists of children: path, ancestors, order. Entries change in
 * place, each change is reported; without `markListEntryAsUpdated` nothing changes. Removal passes down the tree, and
 * a removed entry below one that is there comes back.
 */
export function evaluateSubentryPathsForElement<Entry extends Partial<ListEntry>>({
  listElement: { uuid },
  listEntriesByUuid,
  markListEntryAsUpdated,
  topLevelOrderWasAffected,
}: {
  listElement: Pick<ListElement, 'uuid'>;
  listEntriesByUuid: Record<Uuid, Entry>;
  markListEntryAsUpdated?: (listEntry: Entry, publishType: SubentryPublishType) => void;
  topLevelOrderWasAffected: boolean;
}): Record<Uuid, Entry> {
  const keys = {
    children: `${uuid}_references`,
    parents: `${uuid}_parents`,
    path: `${uuid}_path`,
    connected: `${uuid}_connected`,
    sortOrder: `${uuid}_sortOrder`,
  };
  const entries: Values[] = Object.values(listEntriesByUuid);
  const childrenOf = (entry: Values): Uuid[] => entry[keys.children] ?? [];
  const visited = new Set<Values>();

  function placeBelow(parent: Values, entry: Values, segment: string): [Values, SubentryPublishType] {
    const place = {
      [keys.path]: `${parent[keys.path]}.${segment}`,
      [keys.connected]: parent[keys.connected],
      [keys.sortOrder]: null,
      [keys.parents]: [...(parent[keys.parents] ?? []), parent.uuid],
    };
    if (parent.deprecated_at) return [{ ...place, deprecated_at: entry.deprecated_at || parent.deprecated_at }, 'REMOVED'];
    return entry.deprecated_at ? [{ ...place, deprecated_at: null }, 'ADDED'] : [place, 'CHANGED'];
  }

  function placeAtTop(entry: Values, index: number): [Values, SubentryPublishType] {
    if (!topLevelOrderWasAffected) return [{}, 'CHANGED'];
    const sortOrder = entry[keys.sortOrder] ?? entry.id ?? 1_000_000 + index;
    return [{ [keys.path]: toSegment(index), [keys.parents]: [], [keys.sortOrder]: sortOrder }, 'CHANGED'];
  }

  function visit(entry: Values, index: number, parent?: Values): void {
    if (visited.has(entry)) throw new Error('Cyclic hierarchy detected');
    visited.add(entry);

    const [place, publishType] = parent ? placeBelow(parent, entry, toSegment(index)) : placeAtTop(entry, index);
    if (markListEntryAsUpdated && Object.keys(place).some((key) => !isEqual(place[key], entry[key]))) {
      Object.assign(entry, place);
      markListEntryAsUpdated(entry as Entry, publishType);
    }
    childrenOf(entry).forEach((childUuid, childIndex) => {
      const child = listEntriesByUuid[childUuid];
      if (child) visit(child, childIndex, entry);
    });
  }

  const allChildren = new Set(entries.flatMap(childrenOf));
  const topLevel = orderBy(
    entries.filter((entry) => !allChildren.has(entry.uuid)),
    [(entry) => connectedRanks.get(entry[keys.connected]) ?? 0, keys.sortOrder, 'id'],
  );
  topLevel.forEach((entry, index) => {
    visit(entry, index);
  });
  return listEntriesByUuid;
}
