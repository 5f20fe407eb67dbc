import type { Stamp, Uuid } from './scalars';

export interface UserTag {
  id: number;
  uuid: Uuid;
  name: string;
  colorHex: string;
  /** Starts at 1. */
  sortOrder: number;
  /** Every user has exactly one primary tag, which cannot be deleted. */
  isPrimary: boolean;
  deprecated_at: Stamp | null;
}

/** There is one record per user and entry. It remains if tagIds becomes empty. */
export interface TagAssignment {
  id: number;
  uuid: Uuid;
  userId: number;
  listId: number;
  listEntryId: number;
  tagIds: number[];
}
