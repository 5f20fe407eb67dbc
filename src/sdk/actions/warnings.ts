import { difference, omit } from 'lodash-es';
import { TavrinErrorCodes } from '../../shared/errorCodes';
import type { List, ListEntry, Uuid } from '../../shared/records';
import { errorOf } from '../../shared/utils/errorOf';
import { shorten } from '../../shared/utils/text';
import { textsIn } from '../../shared/utils/texts/textsIn';
import type { ActionDefinition, Identifiers, WorkerError } from '../types';
import { recordsIn } from './responses';

const { API_VALIDATION_FAILED, NOT_FOUND } = TavrinErrorCodes;

/** Returns the texts that a change adds to the former values. */
export const newTextsIn = (changed: unknown, ...former: readonly unknown[]): string =>
  difference(textsIn(changed), textsIn(former)).join('\n');

/**
 * Warns if the entry no longer exists, so that the change can never be saved. Asking the user would only delay later changes, but the text
 * can still be copied.
 */
export const warnOfDeletedPlace = (error: unknown, text: string): WorkerError | null =>
  errorOf(error)?.code === NOT_FOUND.code ? { type: 'PLACE_OF_TEXT_WAS_DELETED', text } : null;

/**
 * The same for changes that may have no text, such as an item that was ticked off. The entry may still exist for others, who do not learn that
 * it is done.
 */
export const warnOfLostChange = (error: unknown, text: string): WorkerError | null =>
  !text && errorOf(error)?.code === NOT_FOUND.code ? { type: 'ENTRY_OF_CHANGE_IS_GONE' } : warnOfDeletedPlace(error, text);

/**
 * The server accepts a change of a view, filter, list or workspace that somebody else has removed, so the user would not notice that the new
 * name is gone.
 */
export const warnsOfDeletedRecord: Pick<ActionDefinition<Identifiers, object>, 'getWarning'> = {
  getWarning(_data, _identifiers, payload, response, formerValues) {
    const { deprecated_at, uuid } = (response ?? {}) as { deprecated_at?: unknown; uuid?: Uuid };
    return deprecated_at ? { type: 'PLACE_OF_TEXT_WAS_DELETED', uuid, text: newTextsIn(payload, formerValues) } : null;
  },
};

/**
 * Somebody else has archived the entry, or anybody has moved it to another list, so the user can only find the text in the archive. Users
 * who have moved it on another device would look for the text in the other list.
 */
export function warnOfArchivedPlace(userId: number | undefined, entry: ListEntry | null | undefined, text: string): WorkerError | null {
  const isOwnRemoval = entry?.deprecated_by === userId && !entry?.isMoved;
  if (!text || !entry?.deprecated_at || isOwnRemoval) return null;
  if (entry.changedIn)
    return { type: 'TEXT_WAS_SAVED_WHERE_MOVED', displayString: shorten(entry.displayString, 100), moved: entry.changedIn };
  return { type: 'PLACE_OF_TEXT_WAS_ARCHIVED', uuid: entry.uuid, displayString: shorten(entry.displayString, 100), text };
}

/**
 * Somebody else has archived, converted or deleted a field since the user has typed into it, so the entry does not show the text. The server
 * leaves such fields out of its responses.
 */
export function warnOfMissingField(entry: ListEntry | null | undefined, values: object): WorkerError | null {
  const text = entry ? textsIn(omit(values, Object.keys(entry))).join('\n') : '';
  return text ? { type: 'PLACE_OF_TEXT_WAS_DELETED', displayString: shorten(entry?.displayString, 100), text } : null;
}

/**
 * Warns if the entry or its new position no longer exists, or if that position is now below the entry itself. Asking the user would only
 * delay later changes. After a synchronization, a deleted entry is missing here too.
 */
export function warnOfDroppedMove(entry: Partial<ListEntry> | null | undefined, error: unknown): WorkerError | null {
  const code = errorOf(error)?.code;
  if (!entry) return code === NOT_FOUND.code ? { type: 'MOVE_WAS_DROPPED' } : null;
  const isExpected = code === NOT_FOUND.code || code === API_VALIDATION_FAILED.code;
  return isExpected ? { type: 'MOVE_WAS_DROPPED', displayString: shorten(entry.displayString, 100) } : null;
}

/** Warns if the undo has left some of the entries where they are, because they were changed since. They are in the response, and not archived. */
export function warnOfKeptEntries(list: List | null | undefined, removed: readonly Uuid[], response: unknown): WorkerError | null {
  const wanted = new Set<unknown>(removed);
  const kept = recordsIn(response, list?.id).filter((record) => wanted.has(record?.uuid) && !record?.deprecated_at);
  return kept.length
    ? { type: 'USED_ENTRIES_WERE_KEPT', displayString: list?.name, uuids: kept.map((record) => record?.uuid as Uuid) }
    : null;
}
