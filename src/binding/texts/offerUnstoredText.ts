import type { Injector } from '../../framework/injectables';
import { isQuotaExceededError } from '../../shared/utils/isQuotaExceededError';
import { offerLostText } from '../offerLostText';

/**
 * Call this when a change fails whose editor has closed. While there is no connection, a change that does not fit into the browser's storage
 * is discarded. The user can then copy the text.
 */
export function offerUnstoredText($injector: Injector, error: unknown, text: string) {
  if (text && isQuotaExceededError(error)) offerLostText($injector, $injector.get('$translate').instant('TEXT_NOT_STORED'), text);
}
