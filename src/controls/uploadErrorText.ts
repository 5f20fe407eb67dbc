import type { TranslateService } from '../framework/translate';
import { TavrinErrorCodes } from '../shared/errorCodes';
import { describeError } from '../shared/utils/errorOf';

interface UploadError {
  code?: string;
  descriptionTranslateId?: string;
  description?: string;
  message?: string;
}

/** Returns why an upload is still in the queue. Empty while it is running. */
export function getUploadErrorText($translate: TranslateService, error: UploadError | null | undefined): string {
  if (!error) return '';
  if (error.code === TavrinErrorCodes.NOT_AVAILABLE_OFFLINE.code) return $translate.instant('CONTROLS.FILES.WILL_BE_UPLOADED_WHEN_ONLINE');
  if (error.descriptionTranslateId) return $translate.instant(error.descriptionTranslateId);
  return describeError(error) ?? $translate.instant('ERRORS.UNKNOWN_ERROR.DESCRIPTION');
}
