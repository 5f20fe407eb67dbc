import { TavrinErrorCodes } from '../../shared/errorCodes';
import type { ListEntry } from '../../shared/records';
import { errorOf } from '../../shared/utils/errorOf';
import { shorten } from '../../shared/utils/text';
import type { WorkerError } from '../types';

const reasons: unknown[] = [TavrinErrorCodes.NOT_FOUND.code, TavrinErrorCodes.API_VALIDATION_FAILED.code];

/**
 * Warns if the entry or its new position no longer exists, or if that position is now below the entry itself. Asking the user would only
 * delay later changes.
 */
export const warnOfDroppedMove = (entry: Partial<ListEntry> | null | undefined, error: unknown): WorkerError | null =>
  entry && reasons.includes(errorOf(error)?.code) ? { type: 'MOVE_WAS_DROPPED', displayString: shorten(entry.displayString, 100) } : null;
