/*
 * Holds the rules of the board as functions that leave their arguments unchanged. They order the
 * visible columns, compute the sort order of a card from its new neighbours, swap the persons of
 * an entry and split entries into sorted secondary groups.
 */
import { sortBy, uniq } from 'lodash-es';
import { listEntryReorderConfig } from '../../shared/constants/lists';
import type { ListEntry } from '../../shared/records';
import { compareInManualOrder } from '../../shared/utils/entries/manualOrder';
import type { Column, GroupKey, SecondaryGroup } from './contracts';

/** The column, or secondary group, for entries with an empty field. */
export const NO_VALUE_KEY = '_NO_VALUE_KEY_';

/** Columns that are missing in the stored order come last. */
export const getVisibleColumns = (columns: readonly Column[], hiddenKeys: readonly GroupKey[], sortedKeys: readonly GroupKey[]) =>
  sortBy(
    columns.filter(({ key }) => !hiddenKeys.includes(key)),
    ({ key }) => (sortedKeys.includes(key) ? sortedKeys.indexOf(key) : sortedKeys.length),
  );

type Placed = Pick<ListEntry, 'sortOrder'> | undefined;

/**
 * Takes the middle between two neighbours, so 10 and 20 give 15. With one neighbour, the result
 * lies one step beyond it, and with none it is defaultStart. Number() keeps the plus sign from
 * joining sort orders that arrive as text.
 */
export function getSortOrderBetween(previous: Placed, next: Placed): number {
  const { step, defaultStart } = listEntryReorderConfig;
  if (previous && next) return (Number(previous.sortOrder) + Number(next.sortOrder)) / 2;
  if (previous) return Number(previous.sortOrder) + step;
  return next ? Number(next.sortOrder) - step : defaultStart;
}

/** Replaces the person of the column that a card has left. The others stay assigned. */
export const replacePerson = (userIds: readonly number[], former: number, target: readonly number[]): number[] =>
  uniq(userIds.includes(former) ? userIds.flatMap((id) => (id === former ? target : id)) : [...userIds, ...target]);

export type GroupOfEntry = Pick<SecondaryGroup, 'key' | 'title'> & { sortOrder?: number };

export function toSecondaryGroups(listEntries: readonly ListEntry[], getGroup: (listEntry: ListEntry) => GroupOfEntry): SecondaryGroup[] {
  const groups = new Map<GroupKey | null, SecondaryGroup>();
  for (const listEntry of listEntries) {
    const found = getGroup(listEntry);
    // The first entry of a group settles its title and sort order. Without a sort order, the group
    // gets the number of groups found so far, so such groups keep the order in which they turn up:
    // 0, 1, 2.
    const group = groups.get(found.key) ?? { ...found, sortOrder: found.sortOrder ?? groups.size, listEntries: [] };
    group.listEntries.push(listEntry);
    groups.set(found.key, group);
  }
  return sortBy([...groups.values()], 'sortOrder').map((group) => ({
    ...group,
    listEntries: group.listEntries.toSorted(compareInManualOrder),
  }));
}
