import type { ReadOnlyObservableValue, Unsubscribe } from '../../binding/contracts';

export interface Language {
  /** Names the translation file. */
  key: string;
  name: string;
  /** A further key that means this language. */
  alias?: string;
  [detail: string]: unknown;
}

/** The language in force. */
export interface TavrinLanguageService {
  readonly availableLanguages: readonly Language[];
  getSelectedLanguage(): Language | undefined;
  selectLanguage(key: string): angular.IPromise<Language | undefined>;
  onChange(callback: (language: Language) => void): Unsubscribe;
  /** Resolves once the first language was selected, or could not be. */
  isReady(): angular.IPromise<true>;
  readonly isReady$: ReadOnlyObservableValue<boolean>;
}

declare module '../../framework/injectables' {
  interface Injectables {
    TavrinLanguageService: TavrinLanguageService;
    getSelectedLanguage: () => Language | undefined;
    /** Reads translation tables from the phone app's package. */
    TavrinMobileTranslationsLoader: (options: { prefix: string; key: string; suffix: string }) => angular.IPromise<Record<string, string>>;
    /** The pseudo-language that lets translators work on the page itself. */
    translateInContextLanguage: Language;
    /** Turns any HTML into HTML that is safe to show. */
    $sanitize: (html: unknown) => string;
  }
}
