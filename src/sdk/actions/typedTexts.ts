import { difference } from 'lodash-es';
import { TavrinErrorCodes } from '../../shared/errorCodes';
import type { Uuid } from '../../shared/records';
import { errorOf } from '../../shared/utils/errorOf';
import { textsIn } from '../../shared/utils/texts/textsIn';
import type { ActionDefinition, Identifiers, WorkerError } from '../types';

/** Returns the texts that a change adds to the former values. */
export const newTextsIn = (changed: unknown, ...former: readonly unknown[]): string =>
  difference(textsIn(changed), textsIn(former)).join('\n');

/**
 * Warns if the entry no longer exists, so that the change can never be saved. Asking the user would only delay later changes, but the text
 * can still be copied. A change without a text, such as an item that was ticked off, has nothing to offer.
 */
export const warnOfDeletedPlace = (error: unknown, text: string): WorkerError | null =>
  errorOf(error)?.code === TavrinErrorCodes.NOT_FOUND.code ? { type: 'PLACE_OF_TEXT_WAS_DELETED', text } : null;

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
