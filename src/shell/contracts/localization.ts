import type { ReadOnlyObservableValue, Unsubscribe } from '../../binding/contracts';
import type { Language as SharedLanguage } from '../../shared/constants/languages';
import type { DispatchOptions } from './sdkClient';

/** The pseudo-language for translators has no locale for dates. */
export type Language = Omit<SharedLanguage, 'momentKey'> & Partial<SharedLanguage>;

/** Manages the current language. */
export interface TavrinLanguageService {
  readonly availableLanguages: readonly Language[];
  getSelectedLanguage(): Language | undefined;
  selectLanguage(key: string): angular.IPromise<Language | undefined>;
  onChange(callback: (language: Language) => void): Unsubscribe;
  /** Resolves after the first language was loaded, or if that has failed. */
  isReady(): angular.IPromise<true>;
  readonly isReady$: ReadOnlyObservableValue<boolean>;
  /** Identifies the language and the first weekday that the date library uses. Follow it where a screen shows weeks. */
  readonly dateLocale$: ReadOnlyObservableValue<string>;
}

type TranslationsLoader = (options: {
  prefix: string;
  key: string;
  suffix: string;
  $http?: angular.IRequestShortcutConfig;
}) => angular.IPromise<Record<string, string>>;

/** The interface that the translation module requires of an interpolation service. */
interface Interpolation {
  setLocale(language: string): void;
  getInterpolationIdentifier(): string;
  useSanitizeValueStrategy(strategy: unknown): void;
  /** Only the `translate` directive passes a `strategy`. The result is then HTML, otherwise it is plain text. */
  interpolate(text: unknown, values?: Record<string, unknown>, context?: string, strategy?: unknown, id?: string): unknown;
}

declare module '../../framework/injectables' {
  interface Injectables {
    TavrinLanguageService: TavrinLanguageService;
    getSelectedLanguage: () => Language | undefined;
    /** Saves the language with this key, and tells the user whether it was changed. `save` resolves with whether a message is needed. */
    reportLanguageChange: (key: string, save: (options?: DispatchOptions) => PromiseLike<boolean>) => Promise<void>;
    /** Loads translations from the server. */
    TavrinTranslationsLoader: TranslationsLoader;
    /** Loads translations from the phone app's package. */
    TavrinMobileTranslationsLoader: TranslationsLoader;
    /** Inserts values into texts. */
    TavrinMessageInterpolation: Interpolation;
    /** The pseudo-language that lets translators work on the page itself. */
    translateInContextLanguage: Language;
    /** Returns sanitized HTML. */
    $sanitize: (html: unknown) => string;
  }
}
