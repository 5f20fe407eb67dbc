/*
 * Runs searches and filters over list entries, and pre-fills a new entry so that it fits the
 * active filter. Searching and filtering hand the matching to tests built elsewhere and only deal
 * with their edge cases here. Pre-filling goes the opposite way: it flattens the filter tree into
 * terms, finds the field of each term, derives a value that satisfies the term and stores it under
 * a key made of the field's uuid and its primary key. Terms are handled in tree order on one
 * shared copy, so earlier terms influence later ones.
 */
import { castArray, isEmpty, minBy } from 'lodash-es';
import { allElementsFilterId, dateTimeFilterModi, filterTermModi } from '../../constants/filters';
import type {
  DateFilterModus,
  ElementCategory,
  FilterKey,
  FilterTerm,
  FilterTermModus,
  FilterTree,
  ListElement,
  ListEntry,
} from '../../records';
import { getUniversalMoment } from '../dates/universalMoment';
import { getElementCategoryName } from '../elementCategoryName';
import { toISODateString } from '../entries/entryDefaults';
import { entryValueKey, getEntryValue } from '../entries/entryValue';
import { validateParameters } from '../validateParameters';
import { type FilterContext, getPrimaryKey, makeFilterTest, makeSearchTest } from './entryMatchers';
import { getAllFilterTerms, getFilterKeyForTerm, isFilterEmpty } from './filterTrees';

/** Whether any field of the entry matches the query. */
export function matchesSearchQuery(
  entry: ListEntry,
  query: string,
  modus: FilterTermModus,
  listElementsByUuid: Readonly<Record<string, ListElement>> | null | undefined,
  elementcategories: readonly ElementCategory[],
): boolean {
  // Without the field definitions nothing can be compared, so the entry counts as a match and
  // stays visible instead of the whole list appearing empty.
  if (!listElementsByUuid) {
    console.warn('Fields not cached.', entry.listId);
    return true;
  }
  return makeSearchTest(query, modus, { listElementsByUuid, elementcategories, currentUser: null })(entry);
}

const filterParameters = {
  listEntries: { type: 'array' },
  filter: { type: ['object', 'null'] },
  listElementsByUuid: { type: 'object' },
  elementcategories: { type: 'array' },
  currentUser: { type: ['object', 'null'] },
  userTagAssignments: { type: ['array', 'null'], default: null },
} as const;

/** Returns the matching entries in their order. Returns the same array if the filter is empty. */
export function filterListEntries<Entry extends ListEntry>(
  parameters: FilterContext & { listEntries: readonly Entry[]; filter: FilterTree | null },
): readonly Entry[] {
  // Whatever is left after taking out the entries and the filter is the context that the matchers
  // need.
  const { listEntries, filter, ...context } = validateParameters(parameters, filterParameters);
  // The null check also narrows the type for the call below, which isFilterEmpty cannot do because
  // it returns a plain boolean.
  if (!filter || isFilterEmpty(filter)) return listEntries;
  return listEntries.filter(makeFilterTest(filter, context));
}

/* ----------------------------------------------------------------- filling */

const fillableModi = new Set<FilterTermModus>([
  filterTermModi.EQUALS,
  filterTermModi.CONTAINS,
  filterTermModi.CONTAINS_CURRENT_USER,
  filterTermModi.GREATER_OR_EQUAL,
  filterTermModi.LESS_OR_EQUAL,
  filterTermModi.STARTS_WITH,
  filterTermModi.ENDS_WITH,
]);

/**
 * These modes describe dates relative to today, except CUSTOM, which brings its own bounds, and
 * FILLED, which accepts a date as such.
 */
const { TODAY, THIS_WEEK, THIS_MONTH, THIS_YEAR, FILLED, YESTERDAY, OVERDUE, TOMORROW, UPCOMING, CUSTOM } = dateTimeFilterModi;
const { LAST_WEEK, LAST_MONTH, LAST_YEAR, NEXT_WEEK, NEXT_MONTH, NEXT_YEAR } = dateTimeFilterModi;

/** The distance from today to a date that matches the filter. */
const distances = new Map<DateFilterModus, [amount: number, unit: 'day' | 'week' | 'month' | 'year']>([
  ...[TODAY, THIS_WEEK, THIS_MONTH, THIS_YEAR, FILLED].map((modus) => [modus, [0, 'day']] as [DateFilterModus, [number, 'day']]),
  [YESTERDAY, [-1, 'day']],
  [OVERDUE, [-1, 'day']],
  [TOMORROW, [1, 'day']],
  [UPCOMING, [1, 'day']],
  [LAST_WEEK, [-1, 'week']],
  [LAST_MONTH, [-1, 'month']],
  [LAST_YEAR, [-1, 'year']],
  [NEXT_WEEK, [1, 'week']],
  [NEXT_MONTH, [1, 'month']],
  [NEXT_YEAR, [1, 'year']],
]);

/**
 * The mode of a date term is stored under its filter key, not in modus. Modes without an entry in
 * the distances, such as EMPTY, give null, which the caller stores as an empty date.
 */
function getDateValueThatMatchesFilterTerm({ term, filterKey }: { term: FilterTerm; filterKey: FilterKey }): string | null {
  const makeDate = getUniversalMoment();
  const modus = term[filterKey] as DateFilterModus;
  // The start of the range is preferred, and the end serves only if there is no start: 3 June to 9
  // June gives 3 June. The last fallback turns a null bound into undefined.
  if (modus === CUSTOM) return makeDate(term.dateFrom ?? term.dateTo ?? undefined).toISOString();
  // One step of the unit is enough to land in the right period: LAST_WEEK on a Wednesday gives the
  // Wednesday before.
  const distance = distances.get(modus);
  return distance
    ? makeDate()
        .add(...distance)
        .toISOString()
    : null;
}

/** Returns a value that matches the term. Returns undefined if the term does not require a specific value. */
function getValueForTerm(term: FilterTerm, element: ListElement, elementcategory: ElementCategory, userId?: number): unknown {
  // Date terms are built with a null modus. The fallback to EQUALS lets them pass the check for
  // fillable modes below.
  const modus = term.modus || filterTermModi.EQUALS;
  // A negated term only rules values out, so there is nothing to derive from it. The exception is
  // "not empty" on a text field, which any text satisfies.
  if (term.negated) return modus === filterTermModi.EMPTY && elementcategory.name === 'Textfield' ? 'Not Empty' : undefined;
  if (!fillableModi.has(modus)) return undefined;

  const filterKey = getFilterKeyForTerm({ term, elementcategory });
  const value = term[filterKey];
  // The result is a boolean, so a term for unchecked boxes gives false and not undefined, and
  // false is stored.
  if (elementcategory.name === 'Checkbox') return value === 'selected';
  if (elementcategory.name === 'Date') return getDateValueThatMatchesFilterTerm({ term, filterKey });
  if (elementcategory.name === 'Persons' && modus === filterTermModi.CONTAINS_CURRENT_USER) {
    return Number.isFinite(userId) ? [userId] : undefined;
  }
  if (value === undefined || value === null) return undefined;
  // A field that allows one category gets only the first. For CONTAINS one element is enough too:
  // [7, 9] gives [7], while EQUALS on a field with multiple categories keeps both.
  const isSingle = elementcategory.name === 'Categories' && element.elementData?.multiple === false;
  const isOneEnough = Array.isArray(value) && modus === filterTermModi.CONTAINS;
  return isSingle || isOneEnough ? castArray(value).slice(0, 1) : value;
}

const fillParameters = {
  entry: { type: 'object' },
  filter: { type: 'object' },
  elementsById: { type: 'object' },
  elementcategoriesById: { type: 'object' },
  userId: { type: ['number', 'undefined'] },
} as const;

/** Returns a copy of a new entry, with values that match the filter in all empty fields. Numbers count as empty. */
export function tryToMatchEntryForFilter<Entry extends object>(parameters: {
  entry: Entry;
  filter: FilterTree;
  elementsById: Readonly<Record<string, ListElement>>;
  elementcategoriesById: Readonly<Record<string, ElementCategory>>;
  userId?: number;
}): Entry {
  const { entry, filter, elementsById, elementcategoriesById, userId } = validateParameters(parameters, fillParameters);
  // Only this shallow copy is written to. The caller's entry stays as it was.
  const filled: Record<string, unknown> = { ...(entry as object) };

  // Reads the copy at the time of the call, so a text field that an earlier term has filled is no
  // longer blank.
  const isBlankText = (element: ListElement) =>
    getElementCategoryName(element, elementcategoriesById) === 'Textfield' && isEmpty(getEntryValue(filled, element, 'text'));

  // The flattened terms no longer show their operators, so the terms of all OR branches are
  // applied, not just those of one branch.
  for (const term of getAllFilterTerms(filter)) {
    if (term.elementId === undefined || term.elementId === null) continue;
    // A search over all fields needs just one field with the text. The blank text field with the
    // lowest id takes it, and if none is blank, the term is skipped below.
    const element: ListElement | undefined =
      term.elementId === allElementsFilterId ? minBy(Object.values(elementsById).filter(isBlankText), 'id') : elementsById[term.elementId];
    const elementcategory: ElementCategory | undefined = element && elementcategoriesById[element.elementcategory];
    if (!element || !elementcategory || elementcategory.isStatic || elementcategory.name === 'Files') continue;

    const primaryKey = getPrimaryKey(elementcategory);
    const valueKey = `${element.uuid}_${primaryKey}`;
    // For text and arrays the first term wins. Lodash calls numbers and booleans empty, so there
    // the last term wins: "at least 5" followed by "at most 10" ends with 10.
    if (!primaryKey || !isEmpty(filled[valueKey])) continue;

    if (elementcategory.name === 'Subentries') {
      // Null means that the term does not care about the connection, so only true and false are
      // stored.
      if (typeof term.connected === 'boolean') filled[entryValueKey(element, 'connected')] = term.connected;
      continue;
    }
    const value = getValueForTerm(term, element, elementcategory, userId);
    if (value === undefined) continue;
    // A null date has nothing to convert and is stored as it is.
    const isDate = elementcategory.name === 'Date' && value !== null;
    // a day that is stored as a timestamp would be a different day in other time zones
    filled[valueKey] = isDate ? toISODateString({ date: value as string, hasTime: getEntryValue(filled, element, 'hasTime') }) : value;
  }
  return filled as Entry;
}
