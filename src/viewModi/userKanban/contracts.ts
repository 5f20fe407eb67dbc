import type { List, ListElement, ListEntry } from '../../shared/records';

export type GroupKey = string | number;

export interface Column {
  key: GroupKey;
  name: string;
  colorHex?: string;
  /** Belongs to somebody who has left, so that its entries can be moved away, but nobody can be assigned by adding others. */
  takesNoEntries?: boolean;
}

/** A group of entries within a column. */
export interface SecondaryGroup {
  key: GroupKey | null;
  /** Null for a group without a title row. */
  title: string | null;
  sortOrder: number;
  listEntries: ListEntry[];
}

export interface CardMove {
  sourceGroupKey: string;
  targetGroupKey: string;
  listEntry: ListEntry;
  previousListEntry?: ListEntry;
  nextListEntry?: ListEntry;
  list: List;
  listElements: ListElement[];
  secondarySourceGroupKey?: GroupKey;
  secondaryTargetGroupKey?: GroupKey;
}
