import type { TextId } from '../shared/textIds';

/**
 * Accepts existing ids, templates that can become one, and ids that are computed elsewhere. For anything else it is the type of all ids,
 * which the compiler then names in its error.
 */
type Known<Id extends string> = string extends Id ? Id : Id extends TextId ? Id : [Extract<TextId, Id>] extends [never] ? TextId : Id;

/** The part of angular-translate's API that the client uses, because the library has no type definitions. */
export interface TranslateService {
  /** Waits until the translations are loaded. */
  <Id extends string>(id: Known<Id>, values?: object): angular.IPromise<string>;
  /** Returns the text immediately, or the id if there is none. */
  instant<Id extends string>(id: Known<Id>, values?: object, interpolationId?: string, language?: string): string;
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
