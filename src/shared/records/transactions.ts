import type { TextType } from './codes';
import type { ListEntry } from './entries';
import type { Json } from './scalars';
import type { CurrentUser } from './users';
import type { List } from './workspacesAndLists';

/** One member of a transaction: the name of the action, what it works on, its payload. */
export interface TransactionMember {
  action: string;
  identifiers: Record<string, unknown>;
  payload?: unknown;
  /** The values before the change, for fields that the payload writes as a whole list. Later changes by others are kept. */
  formerValues?: Record<string, unknown>;
  /** The `updated_at` that the record must still have, or nothing is changed. */
  unchangedSince?: string;
}

/** Must hold every entry and list that the members made or changed. */
export interface TransactionResponse {
  /** By list id; null: read that list again. */
  entriesPerList?: Record<number, ListEntry[] | null>;
  lists?: List[];
  currentUser?: CurrentUser;
}

export interface ReleaseNote {
  id: number;
  text: string;
  textType: TextType;
  /** Comes back in the user's settings as releaseNotesWatermark. */
  watermark: Json;
}
