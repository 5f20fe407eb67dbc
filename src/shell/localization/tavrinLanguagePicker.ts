import { ObservableValue } from '../../binding/observableValue';
import { expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { describeError } from '../../shared/utils/errorOf';
import type { Language } from '../contracts';

module('tavrin.localization').component('tavrinLanguagePicker', {
  templateUrl: '/templates/localization/tavrin-language-picker',
  controller: inject(
    ['$scope', '$translate', 'AuthenticationService', 'tavrinLazyLoad', 'TavrinLanguageService', 'ToastService'],
    ($scope, $translate, AuthenticationService, tavrinLazyLoad, TavrinLanguageService, ToastService) => {
      const selectedLanguage$ = ObservableValue(TavrinLanguageService.getSelectedLanguage());
      onScopeEnd($scope, TavrinLanguageService.onChange(selectedLanguage$.setValue));
      const makeSelectDialog = tavrinLazyLoad.makeDialog('tavrin.dialogs', 'TavrinUiSelectDialog');

      const showFailure = (failure: unknown, uniqueKey?: string) =>
        ToastService.create({
          type: ToastService.ERROR,
          message: describeError(failure) ?? $translate.instant('PROFILE.SETTINGS.LANGUAGE.ERROR'),
          showOkayButton: true,
          uniqueKey,
        });

      expose($scope, {
        selectedLanguage$,

        LanguageDialog: () =>
          makeSelectDialog({
            options: TavrinLanguageService.availableLanguages,
            key: 'key',
            displayKey: 'name',
            titleTranslateId: 'PROFILE.SETTINGS.LANGUAGE.TITLE',
            initialOption: selectedLanguage$.getValue(),
          }),

        selectLanguage({ key }: Language) {
          if (AuthenticationService.isGuest()) {
            TavrinLanguageService.selectLanguage(key).catch((error) => showFailure(error));
            return;
          }
          // changing the setting also changes the language
          AuthenticationService.updateUserSettings({ language: key }).then(
            () =>
              ToastService.create({
                type: ToastService.SUCCESS,
                message: $translate.instant('PROFILE.SETTINGS.LANGUAGE.SUCCESS'),
                showReloadButton: true,
                showCustomButton: true,
                customButtonText: $translate.instant('PROFILE.SETTINGS.LANGUAGE.LATER'),
                onCustomButtonClicked: (_event, toast) => toast.dismiss(),
                uniqueKey: 'tavrin-profile-settings--language-change-success',
              }),
            (error) => showFailure(error, 'tavrin-profile-settings--language-change-failed'),
          );
        },
      });
    },
  ),
});
