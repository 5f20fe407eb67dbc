import type { ElementCategory, ElementCategoryName, ListElement, ListEntry, Uuid } from '../../records';
import { isLive } from '../views/listData';

/** A search over many lists: the words as they are compared. */
interface SearchWords {
  lowerQuery: string;
  /** A word that is typed twice counts twice. */
  lowerQueryWords: readonly string[];
}

export function toSearchWords(query: string): SearchWords {
  const lowerQuery = query.trim().toLowerCase();
  return { lowerQuery, lowerQueryWords: lowerQuery.split(/\s+/).filter(Boolean) };
}

const EQUAL = 50;
const CONTAINS_ALL = 10;
const TITLE_WEIGHT = 100;
/** For results in the list that the user is looking at. */
const PREFERRED_LIST_WEIGHT = 10;

/** How well a text fits: the whole query before single words. */
function getScoreForText({ lowerQuery, lowerQueryWords, text }: SearchWords & { text: string | null | undefined }): number {
  if (!text) return 0;
  const lowerText = text.toLowerCase();
  if (lowerText === lowerQuery) return EQUAL;
  if (lowerQueryWords.length > 1 && lowerText.includes(lowerQuery)) return CONTAINS_ALL;
  return lowerQueryWords.filter((word) => lowerText.includes(word)).length;
}

/** The texts that count besides the title: the suffix of the value, and for records the keys of their texts. */
const scoredValues: Partial<Record<ElementCategoryName, [suffix: string, keys?: string[]]>> = {
  // without the markup, which nobody looks for
  Textfield: ['searchText'],
  Link: ['link'],
  Categories: ['categories_sort', ['name']],
  References: ['references_sort', ['displayString']],
  Persons: ['persons_sort', ['username', 'displayname']],
  Files: ['filesData', ['fileName']],
  Number: ['number'],
  Formula: ['value'],
};

/** The title decides; only where it does not fit at all the other fields are looked at. */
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
  for (const { uuid, isPrimary, elementcategory } of elements) {
    const [suffix, keys] = (!isPrimary && scoredValues[elementcategoriesById[elementcategory]?.name]) || [];
    if (!suffix) continue;
    const value = entry[`${uuid}_${suffix}`];
    if (!keys) score += scoreOf(value);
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

/** Entries that the server does not have yet come last. */
const byAge = ({ entry: one }: Hit, { entry: other }: Hit) => (one.id ?? Number.MAX_VALUE) - (other.id ?? Number.MAX_VALUE);

/** The entries of one list that fit, in the order in which they were made: the stored one differs from place to place. */
export function findHits(
  { entries, elements, elementcategoriesById, isPreferred }: ListToSearch,
  { searchInArchive, excluded, ...words }: SearchWords & { searchInArchive: boolean; excluded: ReadonlySet<Uuid> },
): Hit[] {
  const weight = isPreferred ? PREFERRED_LIST_WEIGHT : 1;
  return entries
    .filter((entry) => isLive(entry) !== searchInArchive && !excluded.has(entry.uuid))
    .map((entry) => ({ entry, score: weight * getScoreForEntry({ ...words, entry, elements, elementcategoriesById }) }))
    .filter(({ score }) => score > 0)
    .sort(byAge);
}

/** One page, best first; equal ones stay in the order in which they were found. */
export function getPageOfHits(hits: readonly Hit[], { skip, limit }: { skip: number; limit: number }) {
  const best = [...hits].sort((one, other) => other.score - one.score);
  return { listEntries: best.slice(skip, skip + limit).map(({ entry }) => entry), thereAreMoreResults: hits.length > skip + limit };
}
