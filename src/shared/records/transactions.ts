import type { ListEntry, TextsOfBoth } from './entries';
import type { Uuid } from './scalars';
import type { CurrentUser } from './users';
import type { List } from './workspacesAndLists';

/** An action of a transaction: its name, identifiers and payload. */
export interface TransactionMember {
  action: string;
  identifiers: Record<string, unknown>;
  payload?: unknown;
  /** The values before the change, for fields that the payload replaces as a whole. The server then keeps changes by others. */
  formerValues?: Record<string, unknown>;
  /** The server refuses the change if the record's `updated_at` has another value. */
  unchangedSince?: string;
  /** The server refuses the change if the list that it names by number has another uuid. */
  listUuid?: Uuid;
  /** Identifies a change that can be undone without the others. */
  uuid?: string;
}

/** Must contain all entries and lists that the transaction has created or changed. */
export interface TransactionResponse {
  /** Keyed by list id. Null means that the client must reload the list. */
  entriesPerList?: Record<number, ListEntry[] | null>;
  lists?: List[];
  currentUser?: CurrentUser;
  /** See `EntryChange`. */
  textsOfBoth?: TextsOfBoth;
  withheldUuids?: Uuid[];
}
