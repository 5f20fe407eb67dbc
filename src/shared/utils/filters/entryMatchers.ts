import { groupBy, isEmpty, keyBy, partition } from 'lodash-es';
import { allElementsFilterId, baseLengthOfHierarchyValue, filterTermModi } from '../../constants/filters';
import { TavrinErrorCodes } from '../../errorCodes';
import type {
  CurrentUser,
  ElementCategory,
  ElementCategoryName,
  FilterNode,
  FilterTerm,
  FilterTermModus,
  FilterTree,
  ListElement,
  ListEntry,
  TagAssignment,
  UserSettings,
  Uuid,
} from '../../records';
import { getElementCategoryName } from '../elementCategoryName';
import { entryValueKey, getEntryValue } from '../entries/entryValue';
import { subentryPathToDepth } from '../entries/subentryPaths';
import { toSearchedDigits, toSearchedTexts } from '../numbers';
import { makeDateTest } from './dateTermMatcher';
import { getFilterKeyForTerm } from './filterTrees';
import { makeModusTest } from './matchesInModus';

/**
 * Checks a single entry. Filters run over all entries of a list, so the filter is compiled once, and everything that does not depend
 * on the entry is computed in advance.
 */
export type EntryTest = (entry: ListEntry) => boolean;

/** If the result is undefined, the term does not match, even if it is negated. */
type TermTest = (entry: Values) => boolean | undefined;
type Values = Readonly<Record<string, unknown>>;

export interface FilterContext {
  listElementsByUuid: Readonly<Record<string, ListElement>>;
  elementcategories: readonly ElementCategory[];
  currentUser: Pick<CurrentUser, 'id' | 'timezone' | 'settings'> | null;
  userTagAssignments?: readonly TagAssignment[] | null;
}

export const getPrimaryKey = ({ businessDataDefinition }: Pick<ElementCategory, 'businessDataDefinition'>): string | undefined =>
  Object.keys(businessDataDefinition ?? {}).find((key) => businessDataDefinition[key].primary);

/* ------------------------------------------------------------------ search */

/** The value that a search reads from each type of field: its suffix and, for records, the keys of their texts. */
const searchedValues: Partial<Record<ElementCategoryName, [suffix: string, keys?: string[]]>> = {
  Textfield: ['text'],
  Number: ['number'],
  Formula: ['value'],
  Link: ['link'],
  Categories: ['categories_sort', ['name']],
  References: ['references_sort', ['displayString']],
  Persons: ['persons_sort', ['username', 'displayname', 'initials']],
  Files: ['filesData', ['fileName']],
};

/** Finds numbers as they are shown, "€ 1,868.40", and in other ways in which users write them. */
function makeNumberSearchTest(query: string, modus: FilterTermModus, element: ListElement, settings?: UserSettings) {
  const number = query
    .replace(element.elementData?.currencyFormat?.symbol ?? '', '')
    .replace(/\s/g, ' ')
    .trim();
  const digits = [toSearchedDigits(number)];
  const matches = makeModusTest({ query: number, modusServerName: modus, primaryType: 'text' });
  return (value: unknown) => (typeof value === 'number' ? toSearchedTexts(value, digits, element, settings) : ['']).some(matches);
}

/** Returns a function that checks whether any field contains the query. */
export function makeSearchTest(
  query: unknown,
  modus: FilterTermModus,
  { listElementsByUuid, elementcategories, currentUser }: Pick<FilterContext, 'listElementsByUuid' | 'elementcategories' | 'currentUser'>,
): EntryTest {
  const categoriesById = keyBy(elementcategories, 'id');
  const matchesText = makeModusTest({ query, modusServerName: modus, primaryType: 'text' });
  const hasDigit = typeof query === 'string' && /\d/.test(query);
  const tests = Object.values(listElementsByUuid).map((element): ((entry: Values) => boolean) => {
    const [suffix, keys] = searchedValues[getElementCategoryName(element, categoriesById)] ?? [];
    if (!suffix) {
      const doesNothingMatch = matchesText('');
      return () => doesNothingMatch;
    }
    const valueKey = `${element.uuid}_${suffix}`;
    if (hasDigit && (suffix === 'number' || suffix === 'value')) {
      const matches = makeNumberSearchTest(query, modus, element, currentUser?.settings);
      return (entry) => matches(entry[valueKey]);
    }
    if (!keys) return (entry) => matchesText(String(entry[valueKey] ?? ''));
    return (entry) => {
      const records = (entry[valueKey] ?? []) as Values[];
      return records.some((record) => keys.some((key) => typeof record?.[key] === 'string' && matchesText(record[key])));
    };
  });
  return (entry) => tests.some((test) => test(entry));
}

/* ------------------------------------------------------------------- terms */

function makeSubentriesTest(term: FilterTerm, element: ListElement): TermTest {
  const [connectedKey, pathKey, parentsKey] = (['connected', 'path', 'parents'] as const).map((part) => entryValueKey(element, part));
  const { connected, ancestorUuid, includeAncestor, path } = term;
  const lower = Number.isFinite(term.lower) ? (term.lower as number) : Number.NEGATIVE_INFINITY;
  const upper = Number.isFinite(term.upper) ? (term.upper as number) : Number.POSITIVE_INFINITY;
  const isPathRight = path && makeModusTest({ query: path, primaryType: 'text', modusServerName: modusOf(term), treatNilAsZero: false });

  return (entry) => {
    if (typeof connected === 'boolean' && entry[connectedKey] !== connected) return false;
    const depth = subentryPathToDepth(entry[pathKey] as string | null | undefined);
    if (depth < lower || depth > upper) return false;
    if (typeof ancestorUuid === 'string') {
      return (
        (includeAncestor === true && entry.uuid === ancestorUuid) ||
        Boolean((entry[parentsKey] as Uuid[] | null | undefined)?.includes(ancestorUuid))
      );
    }
    return isPathRight ? isPathRight(entry[pathKey]) : true;
  };
}

function makeFilesTest(term: FilterTerm, element: ListElement): TermTest {
  if (modusOf(term) === filterTermModi.EMPTY) return (entry) => isEmpty(getEntryValue(entry, element, 'files'));
  const matches = makeModusTest({ query: term.text, primaryType: 'text', modusServerName: modusOf(term) });
  return (entry) => matches((getEntryValue(entry, element, 'filesData') ?? []).map(({ fileName }) => fileName).join(' '));
}

/** Filters by level. The root has level 0. */
function makeHierarchyTest(term: FilterTerm, valueKey: string): TermTest {
  const modus = modusOf(term);
  if (modus === filterTermModi.EMPTY) return (entry) => !entry[valueKey];

  const level = Number.parseInt(term.level as string, 10);
  if (Number.isNaN(level)) {
    return () => {
      throw new Error('Hierarchy Filter: level is required.', { cause: TavrinErrorCodes.API_VALIDATION_FAILED });
    };
  }
  const length = baseLengthOfHierarchyValue * (level + 1) + Math.max(0, level);
  const matches = makeModusTest({ query: length, primaryType: 'float', modusServerName: modus, treatNilAsZero: false });
  return (entry) => matches((entry[valueKey] as string | null | undefined)?.length ?? 0);
}

const modusOf = (term: FilterTerm): FilterTermModus => term.modus || filterTermModi.EQUALS;

/** One end of a range. A missing one is open. */
const makeBoundTest = (bound: FilterTerm['numberFrom'], modusServerName: FilterTermModus) =>
  bound === undefined || bound === null || bound === ''
    ? () => true
    : makeModusTest({ query: bound, primaryType: 'float', modusServerName });

function makeElementTest(
  term: FilterTerm,
  element: ListElement,
  elementcategory: ElementCategory,
  currentUser: FilterContext['currentUser'],
): TermTest {
  const { name, isStatic } = elementcategory;
  if (name === 'Subentries') return makeSubentriesTest(term, element);
  if (name === 'Files') return makeFilesTest(term, element);

  const modus = modusOf(term);
  const primaryKey = getPrimaryKey(elementcategory);
  const valueKey = isStatic ? name.toLowerCase() : `${element.uuid}_${primaryKey}`;
  const query = term[getFilterKeyForTerm({ term, elementcategory })];

  switch (name) {
    case 'Number':
    case 'Formula': {
      const primaryType = elementcategory.businessDataDefinition[primaryKey as string]?.type;
      if (modus === filterTermModi.IN_RANGE) {
        const isAbove = makeBoundTest(term.numberFrom, filterTermModi.GREATER_OR_EQUAL);
        const isBelow = makeBoundTest(term.numberTo, filterTermModi.LESS_OR_EQUAL);
        return (entry) => isAbove(entry[valueKey]) && isBelow(entry[valueKey]);
      }
      const matches = makeModusTest({ query: Number.parseFloat(query as string), primaryType, modusServerName: modus });
      return (entry) => matches(entry[valueKey]);
    }
    case 'Date':
    case 'Created_at':
    case 'Updated_at':
      return makeDateTest({ term, valueKey, element: isStatic ? null : element, currentUser });
    case 'Deprecated_at': {
      if (Number.isFinite(term.dateType)) return makeDateTest({ term, valueKey, element: null, currentUser });
      const matches = makeModusTest({ query, primaryType: 'datetime', modusServerName: modus });
      return (entry) => matches(entry[valueKey]);
    }
    case 'Hierarchy':
      return makeHierarchyTest(term, valueKey);
    case 'Checkbox':
      if (query === 'selected') return (entry) => (entry[valueKey] as boolean | null) ?? undefined;
      return (entry) => entry[valueKey] !== true;
    case 'Created_by':
    case 'Updated_by':
    case 'Deprecated_by': {
      const matches = makeModusTest({ query, primaryType: 'array', modusServerName: modus });
      return (entry) => matches([entry[valueKey]]);
    }
    default: {
      const primaryType = elementcategory.businessDataDefinition[primaryKey as string]?.type ?? 'text';
      const isAboutUser = name === 'Persons' && modus === filterTermModi.CONTAINS_CURRENT_USER;
      if (isAboutUser && !currentUser) return () => false;
      const matches = isAboutUser
        ? makeModusTest({ query: [currentUser?.id], primaryType, modusServerName: filterTermModi.CONTAINS })
        : makeModusTest({ query, primaryType, modusServerName: modus });
      // These are two separate functions, because JavaScript engines optimize code that always reads the same key, and texts and lists are
      // often filtered together.
      if (primaryType === 'array') return (entry) => matches(entry[valueKey]);
      return (entry) => matches(entry[valueKey]);
    }
  }
}

function makeUserTagsTest(term: FilterTerm, assignments: FilterContext['userTagAssignments']): TermTest {
  if (!assignments) {
    return () => {
      throw new Error('TavrinSharedWorkerUtils.filterListEntries: userTagAssignments are required if the filter contains a userTags term.');
    };
  }
  const assignmentsByEntryId = groupBy(assignments, 'listEntryId');
  const matches = makeModusTest({ query: term.tagIds, primaryType: 'array', modusServerName: modusOf(term) });
  return ({ id, listId }) => {
    const assignment = assignmentsByEntryId[id as number]?.find((candidate) => candidate.listId === listId && candidate.listEntryId === id);
    return matches(assignment?.tagIds ?? []);
  };
}

/* -------------------------------------------------------------------- tree */

const quickNames = new Set<ElementCategoryName | undefined>(['Number', 'Formula', 'Checkbox', 'Categories', 'Persons']);

/** Compiles a whole tree, or a node with the operator that joins its members. */
export function makeFilterTest(filter: FilterTree | FilterNode, context: FilterContext): EntryTest {
  const elementsById = keyBy(context.listElementsByUuid, 'id');
  const categoriesById = keyBy(context.elementcategories, 'id');

  const getElementcategory = ({ elementId }: FilterTerm): ElementCategory | undefined =>
    categoriesById[elementsById[elementId as number]?.elementcategory];

  /** Moves fast terms to the front. They exclude most entries, which saves the text search. The order is kept if a term may throw. */
  function putQuickOnesFirst(terms: FilterTerm[]): FilterTerm[] {
    const mayFail = (term: FilterTerm) => term.type === 'userTags' || getElementcategory(term)?.name === 'Hierarchy';
    return terms.some(mayFail) ? terms : partition(terms, (term) => quickNames.has(getElementcategory(term)?.name)).flat();
  }

  function makeTermTest(term: FilterTerm): TermTest {
    if (term.type === 'userTags') return makeUserTagsTest(term, context.userTagAssignments);
    if (term.elementId === allElementsFilterId) return makeSearchTest(term.text, modusOf(term), context) as TermTest;
    const elementcategory = getElementcategory(term);
    if (!elementcategory) return () => undefined;
    return makeElementTest(term, elementsById[term.elementId as number], elementcategory, context.currentUser);
  }

  function makeTest(term: FilterTerm): EntryTest {
    const test = makeTermTest(term);
    return term.negated ? (entry) => test(entry) === false : (test as EntryTest);
  }

  function makeNodeTests(node: FilterNode): EntryTest[] {
    return Object.entries(node).flatMap(([key, value]): EntryTest | EntryTest[] => {
      if (key === 'TERMS') return putQuickOnesFirst((value ?? []) as FilterTerm[]).map(makeTest);
      if (key === 'AND' || key === 'OR') return join(key, makeNodeTests((value ?? {}) as FilterNode));
      console.warn('Unexpected key:', key);
      return [];
    });
  }

  // terms without an operator are joined with OR
  return filter.AND ? join('AND', makeNodeTests(filter.AND)) : join('OR', makeNodeTests(filter.OR ?? (filter as FilterNode)));
}

function join(operator: 'AND' | 'OR', tests: EntryTest[]): EntryTest {
  if (tests.length === 0) return () => operator === 'AND';
  return tests.reduceRight((others, test) =>
    operator === 'AND' ? (entry) => test(entry) && others(entry) : (entry) => test(entry) || others(entry),
  );
}
