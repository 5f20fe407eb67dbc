import { mapValues, upperFirst } from 'lodash-es';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { configBlock } from '../../framework/runBlocks';
import { type Language, languages as table } from '../../shared/constants/languages';
import { compileMessage } from '../../shared/messageFormat';
import { escapeMarkup } from '../../shared/utils/html';

const languages: Readonly<Record<string, Language>> = table;
const english = table.en.key;
const translateInContextLanguage = { key: 'lol', name: 'Translate in context' };

const mayHoldTags = /<[a-z!/?]/i;

/** Determines how the `translate` directive, which produces HTML, handles its values. Filters and attributes produce plain text. */
const strategies = { textValues: 'textValues', htmlValues: 'htmlValues' } as const;

const escapeValue = (value: unknown) => (typeof value === 'string' ? escapeMarkup(value) : value);

module('tavrin.localization')
  .constant('translateInContextLanguage', translateInContextLanguage)

  .factory(
    'TavrinTranslationsLoader',
    inject(
      ['$http', '$q'],
      ($http, $q) =>
        ({ prefix, key, suffix, $http: options }) =>
          $http.get<Record<string, string>>(prefix + key + suffix, options).then(
            ({ data }) => data,
            // a language without translations falls back to English
            (response) => (response.status === 404 && key !== english ? {} : $q.reject(key)),
          ),
    ),
  )

  /** Texts in message format: "{count, plural, one {# day} other {# days}}". */
  .factory(
    'TavrinMessageInterpolation',
    inject(['$sanitize'], ($sanitize) => {
      let language: string = english;
      const formats = new Map<string, ReturnType<typeof compileMessage>>();

      function format(text: string, values?: Record<string, unknown>) {
        // most texts contain no placeholders
        if (!/[{}']/.test(text)) return text;
        let compiled = formats.get(text);
        if (!compiled) {
          compiled = compileMessage(text, language);
          formats.set(text, compiled);
        }
        return compiled(values);
      }

      /** Lists call their entries "job" or "entry", which is also right within a sentence. At its beginning it needs a capital letter. */
      function beginWithCapital(result: string, { entryName, entryNamePlural }: Record<string, unknown> = {}) {
        const isName = (name: unknown) => typeof name === 'string' && name !== '' && name === name.toLowerCase() && result.startsWith(name);
        return isName(entryName) || isName(entryNamePlural) ? upperFirst(result) : result;
      }

      return {
        setLocale(key) {
          language = key === translateInContextLanguage.key ? english : key;
          formats.clear();
        },
        getInterpolationIdentifier: () => 'messageformat',
        useSanitizeValueStrategy() {},
        interpolate(text, values, _context, strategy, id) {
          if (typeof text !== 'string') return text;
          let result: string;
          try {
            result = beginWithCapital(format(text, strategy === strategies.textValues ? mapValues(values, escapeValue) : values), values);
          } catch (error) {
            // a missing value must not affect the rest of the screen
            console.error(`The text "${id}" could not be filled in:`, error);
            result = text;
          }
          return strategy && mayHoldTags.test(result) ? $sanitize(result) : result;
        },
      };
    }),
  )

  /**
   * Extends the library's directive with the same name. Values are escaped, because they may be entered by users. With
   * `translate-values-are-html`, they are already HTML, and are only sanitized.
   */
  .directive(
    'translate',
    inject([], () => ({
      restrict: 'AE',
      link: {
        pre(scope, _element, attributes) {
          Object.assign(scope, {
            sanitizeStrategy: 'translateValuesAreHtml' in attributes ? strategies.htmlValues : strategies.textValues,
          });
        },
      },
    })),
  )

  .factory(
    'getSelectedLanguage',
    inject(['$translate'], ($translate) => () => {
      const key = $translate.use() || $translate.preferredLanguage() || $translate.proposedLanguage() || english;
      return languages[$translate.negotiateLocale(key) ?? english];
    }),
  );

configBlock(
  'tavrin.localization',
  'translations',
  inject(['$translateProvider', 'globals'], ($translateProvider, { isMobileApp }) => {
    // maps all regional variants to the available language: "de-AT", "pt-BR", "zh-Hans-CN"
    const regions = Object.values(languages).map(({ key }) => [`${key}-*`, key]);
    const toKey = (locale: string) => Object.values(languages).find(({ key }) => key === locale.toLowerCase().split(/[-_]/)[0])?.key;
    $translateProvider
      .useLoaderCache(true)
      .useLoader(isMobileApp ? 'TavrinMobileTranslationsLoader' : 'TavrinTranslationsLoader', {
        prefix: '/localization/locale-',
        suffix: '.json',
      })
      .useInterpolation('TavrinMessageInterpolation')
      // the interpolation sanitizes texts itself, because only it knows which ones are displayed as HTML
      .useSanitizeValueStrategy(null)
      .registerAvailableLanguageKeys(
        [...Object.values(languages).map(({ key }) => key), translateInContextLanguage.key],
        // the last item applies to all other languages
        { ...Object.fromEntries(regions), '*': english },
      )
      .fallbackLanguage(english)
      // the first of the browser's preferred languages that is available
      .determinePreferredLanguage(() => navigator.languages.flatMap((locale) => toKey(locale) ?? [])[0] ?? english);
  }),
);
