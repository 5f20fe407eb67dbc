import { TavrinErrorCodes } from '../../shared/errorCodes';
import type { ListEntry } from '../../shared/records';
import { errorOf } from '../../shared/utils/errorOf';
import { shorten } from '../../shared/utils/text';
import type { WorkerError } from '../types';

const { API_VALIDATION_FAILED, NOT_FOUND } = TavrinErrorCodes;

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
