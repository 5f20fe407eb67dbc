/** A language of the user interface. */
export interface Language {
  /** The name of the translation folder. */
  readonly key: string;
  /** The name of the language in the language itself. */
  readonly name: string;
  /** Locale of the date library. */
  readonly momentKey: string;
}

const table = {
  en: { key: 'en', name: 'English', momentKey: 'en' },
  de: { key: 'de', name: 'Deutsch', momentKey: 'de' },
  es: { key: 'es', name: 'Español', momentKey: 'es' },
  fr: { key: 'fr', name: 'Français', momentKey: 'fr' },
  it: { key: 'it', name: 'Italiano', momentKey: 'it' },
  pt: { key: 'pt', name: 'Português', momentKey: 'pt' },
  ru: { key: 'ru', name: 'Русский', momentKey: 'ru' },
  ja: { key: 'ja', name: '日本語', momentKey: 'ja' },
  ko: { key: 'ko', name: '한국어', momentKey: 'ko' },
  zh: { key: 'zh', name: '中文', momentKey: 'zh-cn' },
} satisfies Record<string, Language>;

/** Unknown keys return English. */
export const languages: Readonly<Record<string, Language>> & typeof table = table;
