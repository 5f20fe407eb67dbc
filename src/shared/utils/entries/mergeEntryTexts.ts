import { omit } from 'lodash-es';
import { textTypes } from '../../constants/texts';
import type { TextType } from '../../records';
import { type MergedTexts, mergeTexts, type TextValue } from '../texts/mergeTexts';
import { keepChangesOfOthers } from './mergeChanges';
import { getPageReferences, renamePageReferences } from './noteReferences';

type Values = Readonly<Record<string, unknown>>;

/** A text and its type are separate values of an entry. */
const textIn = (values: Values, key: string, otherwise: unknown = textTypes.PLAIN): TextValue => ({
  text: String(values[key] ?? ''),
  textType: (values[`${key}Type`] ?? otherwise) as TextType,
});

/** Includes the descriptions of lists and workspaces, which are merged in the same way. */
export const isTextKey = (key: string) => key.endsWith('_text') || key === 'description';
const isText = (values: Values, key: string) => isTextKey(key) && (values[key] === null || typeof values[key] === 'string');

/** If one version only renames the pages that a text refers to, returns the other version with the new names. */
function renameIn(former: TextValue, renamed: TextValue, other: TextValue): TextValue | null {
  const [before, after, others] = [former, renamed, other].map(({ text }) => getPageReferences(text).map(({ title }) => title));
  const titles = new Map(before.map((title, index) => [title, after[index]]));
  const getNewTitle = (title: string) => titles.get(title);
  const isRenaming = before.length === after.length && renamePageReferences(former.text, getNewTitle) === renamed.text;
  // a page to which the other version no longer refers may have been replaced there
  const isKept = before.every((title) => title === titles.get(title) || others.includes(title));
  return isRenaming && isKept ? { ...other, text: renamePageReferences(other.text, getNewTitle) } : null;
}

/** A renamed page changes the texts that refer to it, although nobody has written there. */
function mergeReferringTexts(former: TextValue, mine: TextValue, theirs: TextValue): MergedTexts {
  const merged = mergeTexts(former, mine, theirs);
  const text = merged.conflicts.length > 0 && (renameIn(former, mine, theirs) ?? renameIn(former, theirs, mine));
  return text ? { conflicts: [], withMine: text, withTheirs: text, withBoth: text } : merged;
}

/**
 * Merges the values of a request with those of the stored entry, for all fields whose former values the sender includes. Of a paragraph
 * that both have changed, the text then has both versions, one below the other.
 */
export function mergeEntryValues<Given extends Values>(stored: Values, given: Given, formerValues: Values) {
  const keys = Object.keys(formerValues).filter((key) => key in given && isText(given, key) && isText(formerValues, key));
  const texts: Record<string, unknown> = {};
  const keysOfBoth: string[] = [];
  for (const key of keys) {
    const theirs = textIn(stored, key);
    const mine = textIn(given, key, theirs.textType);
    const { conflicts, withBoth } = mergeReferringTexts(textIn(formerValues, key, mine.textType), mine, theirs);
    if (conflicts.some((conflict) => conflict.mine && conflict.theirs)) keysOfBoth.push(key, `${key}Type`);
    texts[key] = withBoth.text;
    texts[`${key}Type`] = withBoth.textType;
  }
  const others = omit(formerValues, Object.keys(texts));
  return { values: { ...keepChangesOfOthers(stored, given, others), ...texts }, keysOfBoth };
}

/**
 * Reverts changes of texts without what others have changed since, also in the same paragraph. Returns the values of those texts in
 * which something can be reverted.
 */
export function revertTexts(written: Values, undone: Values, present: Values, keys: readonly string[]): Record<string, unknown> {
  const reverted: Record<string, unknown> = {};
  for (const key of keys) {
    if (!isText(undone, key) || typeof written[key] !== 'string') continue;
    const theirs = textIn(present, key);
    const { withTheirs } = mergeReferringTexts(textIn(written, key, theirs.textType), textIn(undone, key, theirs.textType), theirs);
    if (withTheirs.text === theirs.text) continue;
    reverted[key] = withTheirs.text;
    if (`${key}Type` in undone) reverted[`${key}Type`] = withTheirs.textType;
  }
  return reverted;
}
