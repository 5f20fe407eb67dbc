import { noop } from 'lodash-es';
import { type Injectables, inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { describeError } from '../../shared/utils/errorOf';

module('tavrin.localization').factory(
  'reportLanguageChange',
  inject(
    ['$translate', 'TavrinLanguageService', 'TavrinStore', 'ToastService'],
    ($translate, TavrinLanguageService, TavrinStore, ToastService) => {
      // it is in the former language, or contradicts the next attempt
      let removeFormerMessage = () => {};
      let newestAttempt = 0;

      /** Resolves when the server has saved the language. Without a connection, the change is queued. */
      async function saveOrQueue(save: Parameters<Injectables['reportLanguageChange']>[1]) {
        if (!TavrinStore.isOnline()) return save();
        let stop = noop;
        const isLost = new Promise<true>((resolve) => {
          stop = TavrinStore.onConnectionChanged(({ onLine }) => onLine || resolve(true));
        });
        return Promise.race([save({ waitForServerResponse: true, failSilently: true }), isLost]).finally(stop);
      }

      return async (key, save) => {
        const attempt = ++newestAttempt;
        removeFormerMessage();
        try {
          if (!(await saveOrQueue(save)) || attempt !== newestAttempt) return;
        } catch (error) {
          // the user has selected another language since
          if (attempt !== newestAttempt) return;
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
