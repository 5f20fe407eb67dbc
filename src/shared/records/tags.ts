import type { Stamp, Uuid } from './scalars';

export interface UserTag {
  id: number;
  uuid: Uuid;
  name: string;
  colorHex: string;
  /** 1 to n. */
  sortOrder: number;
  /** Exactly one per user, from the start; cannot be deleted. */
  isPrimary: boolean;
  deprecated_at: Stamp | null;
}

/** One record per user and entry, also when tagIds is empty. */
export interface TagAssignment {
  id: number;
  uuid: Uuid;
  userId: number;
  listId: number;
  listEntryId: number;
  tagIds: number[];
}
