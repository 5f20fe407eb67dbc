/*
 * Applies one language to everything that depends on it: texts, date formats, number formats, the
 * data store and the lang attribute of the page. Each switch goes through selectLanguage, which
 * checks the key, starts loading texts and date locales, and adjusts dates and informs listeners
 * once both have settled. The service makes a first choice when it is created, and isReady hands
 * out the promise for it. The run block waits for that promise before it follows the user's
 * settings, and also takes a language from the URL after each state change.
 */
import { noop } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { runBlock } from '../../framework/runBlocks';
import { startOfTheWeekValues } from '../../shared/constants/formats';
import { type Language, languages as table } from '../../shared/constants/languages';
import { getDateLibrary, onDateLibraryLoaded } from '../../shared/dateLibrary';
import type { UserSettings } from '../../shared/records';
import { ChangeCallbackMixin } from '../../shared/utils/changeCallback';
import { setLanguageOfNumbers } from '../../shared/utils/numbers';
import type { Language as ShownLanguage } from '../contracts';
import { serviceSettings } from '../serviceSettings';

/**
 * The wider type allows a lookup with any string. Such a lookup can miss, so its result has to be
 * checked.
 */
const languages: Readonly<Record<string, Language>> = table;

const { hosts, toolUrl, project } = serviceSettings.inContextTranslation;
const isTranslatedInContext = hosts.includes(location.hostname);

/** The tool reads the name of the project as soon as it runs. */
function loadTranslationTool() {
  const declaration = Object.assign(document.createElement('script'), {
    textContent: `window.tavrinTranslationProject = ${JSON.stringify(project)};`,
  });
  const tool = Object.assign(document.createElement('script'), { src: toolUrl });
  // The order matters: an inline script runs as soon as it is inserted, while one with a src must
  // be fetched first. The name is therefore set before the tool starts.
  document.head.append(declaration, tool);
}

module('tavrin.localization').factory(
  'TavrinLanguageService',
  inject(
    ['$q', '$translate', 'AuthenticationService', 'getSelectedLanguage', 'translateInContextLanguage', 'TavrinStore'],
    ($q, $translate, AuthenticationService, getSelectedLanguage, translateInContextLanguage, TavrinStore) => {
      const { onChange, triggerChange } = ChangeCallbackMixin<ShownLanguage>();
      // Stays at its initial value until followDates has found a loaded locale for the first time.
      const dateLocale$ = ObservableValue.withOptions('', { distinctUntilChanged: true });

      function followDates({ momentKey }: Language) {
        const moment = getDateLibrary();
        // the locales may still be loading, and call this function again afterwards
        if (!moment?.locales().includes(momentKey)) return;
        const week = Object.values(startOfTheWeekValues).find(({ id }) => id === AuthenticationService.getUserSettings().startOfTheWeek);
        // A setting that matches none of the known days counts as Monday.
        const { isoWeekday } = week ?? startOfTheWeekValues.MONDAY;
        // ISO numbers Sunday as 7, but moment expects 0: 7 % 7 = 0, while Monday stays 1 and
        // Saturday 6.
        const dow = isoWeekday % 7;
        // If weeks start on Monday, they are numbered according to ISO 8601. Otherwise, the first week contains January 1.
        const doy = dow === 1 ? 4 : dow + 6;
        moment.locale(momentKey);
        // Changes only these entries of the locale. The text for invalid dates is read at this
        // moment, so the translations have to be in use already.
        moment.updateLocale(momentKey, {
          week: { dow, doy },
          invalidDate: $translate.instant('DATE_AND_TIME.INVALID_DATE'),
        });
        // Contains the first day of the week too, so that observers are also notified if only that
        // changes, as from "de 1" to "de 0". It is set last, when moment already formats in the
        // new way.
        dateLocale$.setValue(`${momentKey} ${dow}`);
      }

      function followSelectedLanguage() {
        const language = languages[getSelectedLanguage()?.key ?? ''];
        if (language) followDates(language);
      }
      // Covers the case that the date library arrives after a language was selected, when
      // followDates had to return early.
      onDateLibraryLoaded(followSelectedLanguage);

      function selectLanguage(key: string): angular.IPromise<ShownLanguage> {
        if (key === translateInContextLanguage.key && isTranslatedInContext) loadTranslationTool();
        // Regional variants become the available language, as "de-AT" becomes "de". Unknown keys
        // match the "*" alias, and result in English.
        const language = languages[$translate.negotiateLocale(key) ?? table.en.key];
        if (!language) return $q.reject(new Error(`"${key}" isn't a valid language key`));

        // without the locale, dates are in English, but the language can still be used
        const loadingLocales = language === table.en ? null : import('../../shared/dateLocales').catch(console.error);
        // Nobody waits for this: if the store fails, the error is logged and the switch goes on.
        TavrinStore.setLanguage(language.key).catch((error) => console.error('The data SDK did not take the language:', error));
        document.documentElement.lang = key;
        setLanguageOfNumbers(language.key);
        // A failed import of the locales was already turned into a logged message, so of these two
        // only missing translations can make the switch fail.
        return $q.all([$translate.use(language.key), $q.when(loadingLocales)]).then(() => {
          // Must come after $translate.use, because getSelectedLanguage asks $translate which
          // language is in use.
          followSelectedLanguage();
          return triggerChange(language);
        });
      }

      /** Also resolves after an error, because screens and error dialogs wait for it. */
      const whenReady = $q
        .all([$translate.onReady(), AuthenticationService.requestCurrentUser().catch(() => null)])
        .then(([, user]) =>
          selectLanguage(
            user?.settings?.language || $translate.use() || $translate.proposedLanguage() || $translate.preferredLanguage() || table.en.key,
          ),
        )
        .catch((error) => console.error('Could not select the language:', error))
        .then((): true => true);

      return {
        availableLanguages: [...Object.values(languages), ...(isTranslatedInContext ? [translateInContextLanguage] : [])],
        getSelectedLanguage,
        selectLanguage,
        onChange,
        isReady: () => whenReady,
        dateLocale$: dateLocale$.readOnly(),
        isReady$: ObservableValue.fromPromise(whenReady, false as boolean).readOnly(),
      };
    },
  ),
);

/** Keeps the language in sync with the user's settings and the URL. */
runBlock(
  'tavrin.localization',
  'language',
  inject(
    ['$location', '$rootScope', 'AuthenticationService', 'TavrinLanguageService', 'translateInContextLanguage'],
    ($location, $rootScope, AuthenticationService, TavrinLanguageService, translateInContextLanguage) => {
      // prevents the browser from offering a translation, because the page is already in the user's language
      setTimeout(() => document.documentElement.setAttribute('translate', 'no'));

      // Waiting keeps the settings from starting a second selection while the first is still
      // running.
      void TavrinLanguageService.isReady().then(() => {
        let followed: UserSettings | undefined;
        AuthenticationService.userSettings$.stream((settings) => {
          // Other settings change as well, and must not cause the language to be selected again.
          const hasChanged = settings.language !== followed?.language || settings.startOfTheWeek !== followed?.startOfTheWeek;
          if (followed && !hasChanged) return;
          followed = settings;
          // Without a language in the settings, the current one is selected again. That is enough
          // to apply a new start of the week, since followDates reads it from the settings.
          const key = settings.language || TavrinLanguageService.getSelectedLanguage()?.key;
          if (key) TavrinLanguageService.selectLanguage(key).catch(noop);
        });
      });

      $rootScope.$on('$stateChangeSuccess', () => {
        const key = $location.search().lang;
        // AngularJS returns true for "?lang" without a value, and an array if the parameter is
        // repeated.
        if (!key || typeof key !== 'string') return;
        // Removes the parameter so that it is not applied again at the next state change, and
        // replaces the history entry so that the back button does not return to it.
        $location.search('lang', null).replace();
        const isForTranslators = key === translateInContextLanguage.key;
        // Signed-in users get the language through their settings, which the subscription above
        // follows. Other visitors get it directly, and so does the key for translators on a host
        // without the tool, which must not end up in the settings.
        if (AuthenticationService.currentUser && !(isForTranslators && !isTranslatedInContext)) {
          AuthenticationService.updateUserSettings({ language: key }).catch(noop);
        } else {
          TavrinLanguageService.selectLanguage(key).catch(noop);
        }
      });
    },
  ),
);
