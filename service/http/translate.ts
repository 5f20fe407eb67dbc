import { memoize } from 'lodash-es';
import type mailTexts from '../../localization/en/mails.json';
import type refusals from '../../localization/en/refusals.json';
import { languages } from '../../src/shared/constants/languages';
import { compileMessage } from '../../src/shared/messageFormat';
import type { TextId } from '../../src/shared/textIds';
import { caller } from './caller';

/** Not parsed until a user needs the language. */
const files = import.meta.glob<string>('../../localization/*/*.json', { eager: true, query: '?raw', import: 'default' });

export const textsIn = memoize((language: string): Partial<Record<string, string>> => {
  const paths = Object.keys(files).filter((path) => path.includes(`/${language}/`));
  return Object.assign({}, ...paths.map((path) => JSON.parse(files[path])));
});

/** The language of the user, or else that of the browser. For mails to other users, call `seenBy`. */
export function callersLanguage(): string {
  const { user, language } = caller();
  const known = languages[(user?.settings.language ?? language).slice(0, 2).toLowerCase()] ?? languages.en;
  return known.key;
}

/** Translates a text into the caller's language. */
export function translate(id: TextId | keyof typeof mailTexts | keyof typeof refusals, values: Record<string, unknown> = {}): string {
  const own = callersLanguage();
  const language = id in textsIn(own) ? own : languages.en.key;
  const text = textsIn(language)[id] ?? id;
  // a text can stand for another one
  if (text.startsWith('@:')) return translate(text.slice(2) as TextId, values);
  try {
    return compileMessage(text, language)(values);
  } catch (error) {
    // a missing value must not keep the user's change from being saved
    console.error(`The text "${id}" could not be filled in:`, error);
    return text;
  }
}
