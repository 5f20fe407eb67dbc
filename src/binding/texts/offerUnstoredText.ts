import type { Injector } from '../../framework/injectables';
import { isQuotaExceededError } from '../../shared/utils/isQuotaExceededError';
import { offerLostTexts } from './lostTexts';

/**
 * Call this when a change fails whose editor has closed. While there is no connection, a change that does not fit into the browser's storage
 * is discarded. The data SDK says that the storage is full, and here the user can copy the text.
 */
export function offerUnstoredText($injector: Injector, error: unknown, text: string) {
  if (isQuotaExceededError(error)) offerLostTexts($injector, '', text);
}
