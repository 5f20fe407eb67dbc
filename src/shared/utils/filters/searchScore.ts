import type { ElementCategory, ElementCategoryName, ListElement, ListEntry, UserSettings, Uuid } from '../../records';
import { getElementCategoryName } from '../elementCategoryName';
import { foldText } from '../foldText';
import { toSearchedDigits, toSearchedTexts } from '../numbers';
import { isInArchive, isLive } from '../views/listData';

/** The words of a search, prepared for comparisons. */
interface SearchWords {
  lowerQuery: string;
  /** A word that occurs twice counts twice. */
  lowerQueryWords: readonly string[];
  /** Those of the words that can be in a number. */
  searchedDigits: readonly string[];
  /** Of the user who searches, since numbers are found as they are shown. */
  settings?: UserSettings;
}

export function toSearchWords(query: string, settings?: UserSettings): SearchWords {
  const lowerQuery = foldText(query.trim());
  const lowerQueryWords = lowerQuery.split(/\s+/).filter(Boolean);
  const searchedDigits = lowerQueryWords.filter((word) => /\d/.test(word)).map(toSearchedDigits);
  return { lowerQuery, lowerQueryWords, searchedDigits, settings };
}

const EQUAL = 50;
const CONTAINS_ALL = 10;
const TITLE_WEIGHT = 100;
/** The weight of results in the current list. */
const PREFERRED_LIST_WEIGHT = 10;

/** Returns how well a text matches. The whole query counts more than single words. */
function getScoreForText({ lowerQuery, lowerQueryWords, text }: SearchWords & { text: string | null | undefined }): number {
  if (!text) return 0;
  const lowerText = foldText(text);
  if (lowerText === lowerQuery) return EQUAL;
  if (lowerQueryWords.length > 1 && lowerText.includes(lowerQuery)) return CONTAINS_ALL;
  return lowerQueryWords.filter((word) => lowerText.includes(word)).length;
}

/** The texts that are searched besides the title: the suffix of the value and, for records, the keys of their texts. */
const scoredValues: Partial<Record<ElementCategoryName, [suffix: string, keys?: string[]]>> = {
  // without markup, because nobody searches for it
  Textfield: ['searchText'],
  Link: ['link'],
  Categories: ['categories_sort', ['name']],
  References: ['references_sort', ['displayString']],
  Persons: ['persons_sort', ['username', 'displayname']],
  Files: ['filesData', ['fileName']],
  Number: ['number'],
  Formula: ['value'],
};

/** The title determines the score. The other fields are only searched if it does not match at all. */
export function getScoreForEntry({
  entry,
  elements,
  elementcategoriesById,
  ...words
}: SearchWords & {
  entry: ListEntry;
  elements: readonly ListElement[];
  elementcategoriesById: Readonly<Record<number, ElementCategory>>;
}): number {
  const scoreOf = (text: unknown) => getScoreForText({ ...words, text: text === null || text === undefined ? '' : String(text) });
  const titleScore = scoreOf(entry.displayString) * TITLE_WEIGHT;
  if (titleScore > 0) return titleScore;

  let score = 0;
  for (const element of elements) {
    const [suffix, keys] = (!element.isPrimary && scoredValues[getElementCategoryName(element, elementcategoriesById)]) || [];
    if (!suffix) continue;
    const value = entry[`${element.uuid}_${suffix}`];
    if (typeof value === 'number') {
      score += Math.max(...toSearchedTexts(value, words.searchedDigits, element, words.settings).map(scoreOf));
    } else if (!keys) score += scoreOf(value);
    else for (const record of (value ?? []) as Record<string, unknown>[]) for (const key of keys) score += scoreOf(record?.[key]);
  }
  return score;
}

interface ListToSearch {
  entries: readonly ListEntry[];
  elements: readonly ListElement[];
  elementcategoriesById: Readonly<Record<number, ElementCategory>>;
  isPreferred: boolean;
}

interface Hit {
  entry: ListEntry;
  score: number;
}

/** Entries without an id from the server come last. */
const byAge = ({ entry: one }: Hit, { entry: other }: Hit) => (one.id ?? Number.MAX_VALUE) - (other.id ?? Number.MAX_VALUE);

/** Returns the matching entries of one list, oldest first. The stored order differs between client and server. */
export function findHits(
  { entries, elements, elementcategoriesById, isPreferred }: ListToSearch,
  { searchInArchive, excluded, ...words }: SearchWords & { searchInArchive: boolean; excluded: ReadonlySet<Uuid> },
): Hit[] {
  const weight = isPreferred ? PREFERRED_LIST_WEIGHT : 1;
  return entries
    .filter((entry) => (searchInArchive ? isInArchive(entry) : isLive(entry)) && !excluded.has(entry.uuid))
    .map((entry) => ({ entry, score: weight * getScoreForEntry({ ...words, entry, elements, elementcategoriesById }) }))
    .filter(({ score }) => score > 0)
    .sort(byAge);
}

/** Returns one page of the results, sorted by relevance. Equal results keep their order. */
export function getPageOfHits(hits: readonly Hit[], { skip, limit }: { skip: number; limit: number }) {
  const best = [...hits].sort((one, other) => other.score - one.score);
  return { listEntries: best.slice(skip, skip + limit).map(({ entry }) => entry), thereAreMoreResults: hits.length > skip + limit };
}
