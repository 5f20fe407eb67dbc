/** The part of angular-translate's API that the client uses, because the library has no type definitions. */
export interface TranslateService {
  /** Waits until the translations are loaded. */
  (id: string, values?: object): angular.IPromise<string>;
  /** Returns the text immediately, or the id if there is none. */
  instant(id: string, values?: object, interpolationId?: string, language?: string): string;
  use(): string;
  use(language: string): angular.IPromise<string>;
  preferredLanguage(): string;
  proposedLanguage(): string | undefined;
  refresh(language?: string): angular.IPromise<void>;
  onReady(callback?: () => void): angular.IPromise<void>;
  isReady(): boolean;
  resolveClientLocale(): string;
  getAvailableLanguageKeys(): string[];
  /** Returns the available language for a key. */
  negotiateLocale(language: string): string | undefined;
}

export interface TranslateProvider {
  translations(language: string, texts: object): TranslateProvider;
  preferredLanguage(language: string): TranslateProvider;
  fallbackLanguage(language: string | string[]): TranslateProvider;
  registerAvailableLanguageKeys(languages: string[], aliases?: Record<string, string>): TranslateProvider;
  determinePreferredLanguage(choose?: () => string): TranslateProvider;
  useLoader(name: string, options?: object): TranslateProvider;
  /** Whether each file is only requested once. */
  useLoaderCache(cache: boolean): TranslateProvider;
  useStaticFilesLoader(options: { prefix: string; suffix: string }): TranslateProvider;
  useInterpolation(name: string): TranslateProvider;
  useSanitizeValueStrategy(strategy: string | null | ((value: unknown, mode: string, context?: string) => unknown)): TranslateProvider;
  useMissingTranslationHandler(name: string): TranslateProvider;
  useLocalStorage(): TranslateProvider;
  useStorage(name: string): TranslateProvider;
  uniformLanguageTag(standard: string): TranslateProvider;
  keepContent(keep: boolean): TranslateProvider;
}
