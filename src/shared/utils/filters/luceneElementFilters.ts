import { isEmpty, uniqBy } from 'lodash-es';
import { apps } from '../../editions';
import type { AppType, ElementCategory, ElementCategoryName, ListElement, ListEntry } from '../../records';
import { getElementCategoryName } from '../elementCategoryName';
import { type LuceneFilter, type LuceneOperator, makeLuceneUtils, type QueryTreeNode } from './luceneUtils';

const luceneUtils = makeLuceneUtils();
const { LUCENE_IMPLICIT_KEYWORD, LUCENE_OPERATORS, getLuceneStringFilter, getLuceneNumberFilter } = luceneUtils;

/** The value that a query compares in each type of field, and how it is compared. Other types of fields never match. */
const LUCENE_FILTER_BY_ELEMENTCATEGORY: Readonly<
  Partial<Record<ElementCategoryName, { suffix: string; getFilter: (leaf: QueryTreeNode) => LuceneFilter }>>
> = {
  Textfield: { suffix: '_searchText', getFilter: getLuceneStringFilter },
  Link: { suffix: '_link', getFilter: getLuceneStringFilter },
  Checkbox: { suffix: '_checked', getFilter: luceneUtils.getLuceneBooleanFilter },
  Number: { suffix: '_number', getFilter: getLuceneNumberFilter },
  Formula: { suffix: '_value', getFilter: getLuceneNumberFilter },
  Date: { suffix: '_date', getFilter: luceneUtils.getLuceneDateFilter },
};

interface ElementFilterOptions {
  query: QueryTreeNode | null | undefined;
  /** The fields of one list. */
  elementsByUUID: Readonly<Record<string, ListElement>>;
  elementcategoriesById: Readonly<Record<string, ElementCategory>>;
  /** The current edition. Its tags are the names of the fields. */
  appType: AppType;
}

type EntryFilter = (entry: ListEntry) => boolean;

/** Finds a field by its tag, not by the name that users see. */
function makeElementFinder({ elementsByUUID, appType }: ElementFilterOptions): (field: string) => ListElement | undefined {
  const elements = Object.values(elementsByUUID);
  const tags: Readonly<Record<string, string>> = apps[appType].resourceTags.listElements ?? {};
  const known = new Map<string, ListElement | undefined>();

  function find(field: string): ListElement | undefined {
    if (field === LUCENE_IMPLICIT_KEYWORD) return elements.find(({ isPrimary }) => isPrimary);
    if (!Object.hasOwn(tags, field)) return undefined;
    return elements.find(({ resourceTags }) => resourceTags?.some((tag) => tag.appType === appType && tag.tag === tags[field]));
  }
  return (field) => {
    if (!known.has(field)) known.set(field, find(field));
    return known.get(field);
  };
}

/** Converts a tree with the functions in `makers`. Errors are thrown immediately, even in branches that are never evaluated. */
function compile<Result>(
  options: ElementFilterOptions,
  makers: { empty: Result; leaf(filter: EntryFilter): Result; join(operator: LuceneOperator, left: Result, right: Result): Result },
): Result {
  const findElement = makeElementFinder(options);

  function compileLeaf(leaf: QueryTreeNode): EntryFilter {
    if (!leaf.field) throw new Error('Invalid query expression');
    const element = findElement(leaf.field);
    if (!element) {
      console.warn('Did not find any element for field: ', leaf.field);
      return () => false;
    }
    const name = getElementCategoryName(element, options.elementcategoriesById);
    const category = LUCENE_FILTER_BY_ELEMENTCATEGORY[name];
    if (!category) {
      console.warn('Unsupported elementcategory: ', name);
      return () => false;
    }
    const valueKey = `${element.uuid}${category.suffix}` as keyof ListEntry;
    const matches = category.getFilter(leaf);
    return (entry) => matches(entry[valueKey]);
  }

  function compileNode(node: QueryTreeNode | null | undefined): Result {
    if (!node || isEmpty(node)) return makers.empty;
    if (node.operator) {
      if (!Object.hasOwn(LUCENE_OPERATORS, node.operator)) throw new Error(`Invalid operator: ${node.operator}`);
      return makers.join(LUCENE_OPERATORS[node.operator], compileNode(node.left), compileNode(node.right));
    }
    return node.left ? compileNode(node.left) : makers.leaf(compileLeaf(node));
  }
  return compileNode(options.query);
}

/** Returns a function that checks whether an entry matches the query. */
export const makeLuceneFilterForElements = (options: ElementFilterOptions): EntryFilter =>
  compile<EntryFilter>(options, {
    empty: () => true,
    leaf: (filter) => filter,
    join:
      ({ compare, earlyReturn }, left, right) =>
      (entry) => {
        const isLeftTrue = left(entry);
        return isLeftTrue || !earlyReturn ? compare(isLeftTrue, right(entry)) : false;
      },
  });

/**
 * Returns the entries of a page (an entry with its subentries) that match the query together. Each condition can match another entry.
 * Returns an empty array if the page does not match.
 */
export const makeLuceneMultiFilterForElements = (options: ElementFilterOptions): ((entries: ListEntry[]) => ListEntry[]) =>
  compile<(entries: ListEntry[]) => ListEntry[]>(options, {
    empty: (entries) => entries,
    leaf: (filter) => (entries) => entries.filter(filter),
    join:
      ({ compare, earlyReturn }, left, right) =>
      (entries) => {
        const fromLeft = left(entries);
        if (fromLeft.length === 0 && earlyReturn) return [];
        const fromRight = right(entries);
        return compare(fromLeft.length > 0, fromRight.length > 0) ? uniqBy([...fromLeft, ...fromRight], 'uuid') : [];
      },
  });
