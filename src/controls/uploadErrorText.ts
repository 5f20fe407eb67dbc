import { translateError } from '../binding/translateError';
import type { TranslateService } from '../framework/translate';
import { TavrinErrorCodes } from '../shared/errorCodes';
import { waitsForOtherTab } from '../shared/sdkConstants';
import { describeError } from '../shared/utils/errorOf';

/** Returns why an upload is still in the queue, whose errors are in English. Empty while it is running. */
export function getUploadErrorText($translate: TranslateService, error: { code?: string } | null | undefined): string {
  if (!error) return '';
  if (error.code === TavrinErrorCodes.NOT_AVAILABLE_OFFLINE.code) return $translate.instant('CONTROLS.FILES.WILL_BE_UPLOADED_WHEN_ONLINE');
  if (error.code === waitsForOtherTab.code) return $translate.instant(`STORE.ERROR_MESSAGES.${waitsForOtherTab.code}`);
  return describeError(translateError($translate, error)) ?? $translate.instant('ERRORS.UNKNOWN_ERROR.DESCRIPTION');
}
