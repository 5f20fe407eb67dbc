import { startAttempt } from '../binding/failureToast';
import { inject } from '../framework/injectables';
import { module } from '../framework/modules';
import type { TavrinShareService } from './contracts';

module('tavrin.share').factory(
  'TavrinShareService',
  inject(
    ['$translate', '$injector', 'TavrinMobileService', 'ToastService', 'globals', 'utils'],
    ($translate, $injector, TavrinMobileService, ToastService, { isMobileApp }, utils): TavrinShareService => ({
      shareLink({ link, text }) {
        if (isMobileApp && TavrinMobileService.isShareAvailable()) return TavrinMobileService.share({ url: link, subject: text });
        const tellFailure = startAttempt($injector, { textId: 'COPY_LINK_TO_CLIPBOARD_FAILED' });
        return utils.copyToClipboard(link).then(
          () => {
            const message = $translate.instant('COPY_LINK_TO_CLIPBOARD_SUCCESS');
            ToastService.create({ type: ToastService.SUCCESS, message, timeout: 2500 });
          },
          () => tellFailure(),
        );
      },
    }),
  ),
);
