/*
 * Shows the current language and lets the user choose another one in a dialog. The observable
 * follows the language service until the scope ends, so the picker also shows changes made
 * elsewhere. A choice goes through `reportLanguageChange`, which runs the callback given here and
 * shows the messages.
 */
import { ObservableValue } from '../../binding/observableValue';
import { expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import type { Language } from '../contracts';

module('tavrin.localization').component('tavrinLanguagePicker', {
  templateUrl: '/templates/localization/tavrin-language-picker',
  controller: inject(
    ['$scope', 'AuthenticationService', 'reportLanguageChange', 'tavrinLazyLoad', 'TavrinLanguageService'],
    ($scope, AuthenticationService, reportLanguageChange, tavrinLazyLoad, TavrinLanguageService) => {
      const selectedLanguage$ = ObservableValue(TavrinLanguageService.getSelectedLanguage());
      onScopeEnd($scope, TavrinLanguageService.onChange(selectedLanguage$.setValue));
      const makeSelectDialog = tavrinLazyLoad.makeDialog('tavrin.dialogs', 'TavrinUiSelectDialog');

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

        // The callback's result decides about the success message: true for a user, whose setting
        // was stored, and false for a visitor, whose language is just selected. `options` is
        // undefined when there is no connection.
        selectLanguage: ({ key }: Language) =>
          reportLanguageChange(key, async (options) => {
            const isUser = !AuthenticationService.isGuest();
            // changing the setting also changes the language
            await (isUser
              ? AuthenticationService.updateUserSettings({ language: key }, options)
              : TavrinLanguageService.selectLanguage(key));
            return isUser;
          }),
      });
    },
  ),
});
