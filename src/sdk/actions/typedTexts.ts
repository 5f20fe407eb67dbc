import { TavrinErrorCodes } from '../../shared/errorCodes';
import type { ListEntry, TransactionResponse } from '../../shared/records';
import { errorOf } from '../../shared/utils/errorOf';
import type { EntryIdentifiers, TavrinFetch, WorkerError } from '../types';

type Response = Partial<{ entry: ListEntry | null } & TransactionResponse> | null | undefined;

/** Finds the changed entry in the response to its own request, or to that of a transaction. */
export const findChanged = (response: unknown, { listId, uuid }: EntryIdentifiers): ListEntry | null | undefined =>
  (response as Response)?.entry ?? (response as Response)?.entriesPerList?.[listId]?.find((entry) => entry.uuid === uuid);

/**
 * Warns if the entry no longer exists, so that the change can never be saved. Asking the user would only delay later changes, but the text
 * can still be copied. If the whole list is gone, its page offers the text itself. A change without a text, such as an item that was ticked
 * off, has nothing to offer.
 */
export async function warnOfDeletedPlace(
  { get, buildUrl }: Pick<TavrinFetch, 'get' | 'buildUrl'>,
  listId: number,
  error: unknown,
  text: string,
): Promise<WorkerError | null> {
  if (errorOf(error)?.code !== TavrinErrorCodes.NOT_FOUND.code) return null;
  const warning: WorkerError = { type: 'PLACE_OF_TEXT_WAS_DELETED', text };
  if (!text) return warning;
  return get(buildUrl('lists/:listAllId', { listAllId: listId })).then(
    () => warning,
    () => null,
  );
}
