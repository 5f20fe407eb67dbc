import { noop } from 'lodash-es';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { describeError } from '../../shared/utils/errorOf';

module('tavrin.localization').factory(
  'reportLanguageChange',
  inject(
    ['$translate', 'TavrinLanguageService', 'TavrinStore', 'ToastService'],
    ($translate, TavrinLanguageService, TavrinStore, ToastService) => {
      // it is in the former language, or contradicts the next attempt
      let removeFormerMessage = () => {};

      return async (key, save) => {
        removeFormerMessage();
        try {
          // without a connection, the change is queued, and reported as failed if the server refuses it later
          if (!(await save(TavrinStore.isOnline() ? { waitForServerResponse: true, failSilently: true } : undefined))) return;
        } catch (error) {
          removeFormerMessage = ToastService.create({
            type: ToastService.ERROR,
            message: describeError(error) ?? $translate.instant('PROFILE.SETTINGS.LANGUAGE.ERROR'),
            showOkayButton: true,
            uniqueKey: 'tavrin-profile-settings--language-change-failed',
          }).dismiss;
          return;
        }
        // the message is in the new language
        await TavrinLanguageService.selectLanguage(key).catch(noop);
        const toast = ToastService.create({
          type: ToastService.SUCCESS,
          message: $translate.instant('PROFILE.SETTINGS.LANGUAGE.SUCCESS'),
          showReloadButton: true,
          showCustomButton: true,
          customButtonText: $translate.instant('PROFILE.SETTINGS.LANGUAGE.LATER'),
          uniqueKey: 'tavrin-profile-settings--language-change-success',
        });
        // the former language returns if the server refuses the change later
        const stop = TavrinLanguageService.onChange((language) => language.key === key || removeFormerMessage());
        removeFormerMessage = () => {
          stop();
          toast.dismiss();
        };
      };
    },
  ),
);
