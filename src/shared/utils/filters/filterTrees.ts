/*
 * Reads, combines and builds filter trees. A tree has an operator, AND or OR, as its top key; the
 * node below it holds a list of terms under TERMS and may hold further nodes under AND and OR.
 * Reading rests on one recursive walk that collects the terms, and a tree counts as empty when
 * that walk finds none. Combining uses this check first and then picks the flattest shape that
 * keeps the meaning. The builder validates its options, fills in defaults and returns plain
 * objects.
 */
import { cloneDeep, isEmpty, keyBy } from 'lodash-es';
import { allElementsFilterId, dateTimeFilterModi, type FilterOperatorName, filterOperators, filterTermModi } from '../../constants/filters';
import type {
  DateFilterModus,
  ElementCategory,
  FilterKey,
  FilterNode,
  FilterTerm,
  FilterTermModus,
  FilterTree,
  ListElement,
} from '../../records';
import { typed, validateParameters } from '../validateParameters';

type AnyTree = FilterTree | FilterNode | null | undefined;

/** Returns the operator at the top of the tree. */
const operatorOf = (tree: AnyTree) => Object.keys(tree ?? {})[0] as FilterOperatorName | undefined;
/**
 * As a type guard it lets callers index a node with the key after the check. Undefined, as for an
 * empty tree, gives false.
 */
const isOperator = (key: string | undefined): key is FilterOperatorName => key === 'AND' || key === 'OR';

/** Returns the key under which a term stores the value to compare with. */
export function getFilterKeyForTerm({
  term,
  elementcategory: { name, filterKeys },
}: {
  term: Pick<FilterTerm, 'modus'>;
  elementcategory: Pick<ElementCategory, 'name' | 'filterKeys'>;
}): FilterKey {
  // Number and Formula fields have two keys, one per bound. Other categories use their first key
  // whatever the mode.
  if (name !== 'Number' && name !== 'Formula') return filterKeys[0];
  return term.modus === filterTermModi.LESS_OR_EQUAL ? 'numberTo' : 'numberFrom';
}

/** Whether the mode of the term compares with a value, but the term has none. Such a term can be stored by editors of single terms. */
export function lacksFilterValue(term: FilterTerm, elementcategory: Pick<ElementCategory, 'name' | 'filterKeys'>): boolean {
  // For other categories the answer is always false, even if their term has no value.
  const hasTypedValue = ['Textfield', 'Number', 'Categories'].includes(elementcategory.name);
  if (!hasTypedValue || term.modus === filterTermModi.EMPTY) return false;
  const value = term[getFilterKeyForTerm({ term, elementcategory })];
  // Numbers need their own check because isEmpty of lodash returns true for every number. So 0
  // counts as a value and NaN as none, while an empty text, an empty array and undefined are
  // missing values.
  return typeof value === 'number' ? Number.isNaN(value) : isEmpty(value);
}

/** Returns all terms of a tree, depth first. */
export function getAllFilterTerms(tree: AnyTree, terms: FilterTerm[] = []): FilterTerm[] {
  // The recursion appends to the same array, so terms come out in key order: a nested node that
  // stands before TERMS contributes first.
  for (const [key, value] of Object.entries(tree ?? {})) {
    if (key === 'TERMS') terms.push(...(value ?? []));
    else if (isOperator(key)) getAllFilterTerms(value, terms);
    else console.warn('Unexpected key: ', key);
  }
  return terms;
}

const { CUSTOM, EMPTY, EVERYTIME, FILLED } = dateTimeFilterModi;
/**
 * These types match the same entries on any day. Undefined and null are included for terms without
 * a date type, and the set holds unknown so that both can be looked up.
 */
const fixedDateTypes = new Set<unknown>([undefined, null, CUSTOM, EMPTY, EVERYTIME, FILLED]);

/** Whether other entries match every day, as with "Today" or "Overdue". */
export const dependsOnDay = (terms: readonly Pick<FilterTerm, 'dateType'>[]): boolean =>
  terms.some(({ dateType }) => !fixedDateTypes.has(dateType));

/** Whether the tree has no terms, so that it matches everything. */
export const isFilterEmpty = (tree: AnyTree): boolean => getAllFilterTerms(tree).length === 0;

/**
 * An empty tree or an unknown top key falls back to AND.
 */
export const getFilterOperator = (tree: AnyTree): (typeof filterOperators)[FilterOperatorName] => {
  const operator = operatorOf(tree);
  return isOperator(operator) ? filterOperators[operator] : filterOperators.AND;
};

/** Whether the tree has nested nodes. */
export function isMultiLevelFilter(tree: AnyTree): boolean {
  const operator = operatorOf(tree);
  const node = operator && tree?.[operator];
  return Boolean(node && (node.AND || node.OR));
}

/** Combines both filters with AND. Returns null if both are empty. */
export function combineFilterTrees(one: AnyTree, other: AnyTree): FilterTree | null {
  // If one side is empty, the other is returned itself and not as a copy, so callers must not
  // change the result in place.
  const combined = isFilterEmpty(one) ? other : isFilterEmpty(other) ? one : join(one as FilterTree, other as FilterTree);
  // If both are empty, the first step yields the other tree, and this check turns it into null.
  return combined && !isFilterEmpty(combined) ? combined : null;
}

/**
 * Expects two trees that both have terms.
 */
function join(one: FilterTree, other: FilterTree): FilterTree {
  const [operator, otherOperator] = [operatorOf(one), operatorOf(other)];
  // The keys differ, so both trees fit side by side into one AND node and neither overwrites the
  // other.
  if (operator !== otherOperator) return { AND: { ...one, ...other } };

  // Two flat AND trees need no nesting: [a] and [b, c] become [a, b, c].
  if (operator === 'AND' && !isMultiLevelFilter(one) && !isMultiLevelFilter(other)) {
    return { AND: { TERMS: [...(one.AND?.TERMS ?? []), ...(other.AND?.TERMS ?? [])] } };
  }
  // A node is attached to this tree below, so it must be a copy, or the caller's filter would
  // change.
  const copy = cloneDeep(one);
  // Two OR trees must not share a node, since that would accept entries matching just one of them.
  // The first is wrapped in an AND.
  const result = operator === 'AND' ? copy : { AND: copy };
  let deepest: FilterNode = result.AND as FilterNode;
  // Follows the chain of AND nodes to the first free slot. Attaching higher up would replace an
  // existing node and lose its terms.
  while (deepest.AND) deepest = deepest.AND;
  // An AND tree gives its inner node, because the slot already says AND. An OR tree is attached
  // whole. Neither is cloned, so the result shares this part with the second tree.
  deepest.AND = operator === 'AND' ? other.AND : other;
  return result;
}

export interface FilterTreeBuilder {
  term(parameters: { elementId: number; modus?: FilterTermModus; negated?: boolean; value?: unknown }): FilterTerm;
  /** Creates a term that searches all fields. */
  allElementsTerm(parameters: { text: string; modus?: FilterTermModus; negated?: boolean }): FilterTerm;
  dateTerm(parameters: { elementId: number; dateType?: DateFilterModus; dateFrom?: string | Date; dateTo?: string | Date }): FilterTerm;
  subentryTerm(parameters: {
    elementId: number;
    lower?: number;
    upper?: number;
    connected?: boolean | null;
    ancestorUuid?: string | null;
    includeAncestor?: boolean | null;
    negated?: boolean;
  }): FilterTerm;
  /** Combines the terms and the base tree with the operator. */
  filterTree(parameters: { terms: FilterTerm[]; operator?: FilterOperatorName; baseTree?: FilterTree }): FilterTree;
}

const builderParameters = { listElements: { type: 'array' }, elementcategories: { type: 'array' } } as const;
/**
 * This and the next specifications are shared by several parameter sets, so a changed default
 * affects each method that uses them.
 */
const modus = { type: 'string', default: filterTermModi.CONTAINS } as const;
const negated = { type: 'boolean', default: false } as const;
const elementId = { type: 'number' } as const;
const dateBound = { type: ['string', 'date', 'undefined'] } as const;

const termParameters = { elementId, modus, negated, value: { type: ['any', 'undefined'] } } as const;
const allElementsParameters = { modus, negated, text: { type: 'string' } } as const;
const dateParameters = {
  elementId,
  dateType: { type: 'number', default: dateTimeFilterModi.EVERYTIME },
  dateFrom: dateBound,
  dateTo: dateBound,
} as const;
const subentryParameters = {
  elementId,
  lower: { type: ['number', 'undefined'] },
  upper: { type: ['number', 'undefined'] },
  connected: { type: ['boolean', 'null'], default: null },
  ancestorUuid: { type: ['string', 'null'], default: null },
  includeAncestor: { type: ['boolean', 'null'], default: null },
  negated,
} as const;
/**
 * The default operator is the name used as a key in trees, not the operator object.
 */
const treeParameters = {
  terms: { type: 'array' },
  operator: { type: 'string', default: filterOperators.AND.serverName },
  baseTree: { ...typed<FilterTree>('object'), default: {} },
} as const;

/** Returns functions that create terms and trees for the fields of a list. */
export function makeFilterTreeBuilder(parameters: {
  listElements: readonly Pick<ListElement, 'id' | 'elementcategory'>[];
  elementcategories: readonly ElementCategory[];
}): FilterTreeBuilder {
  const { listElements, elementcategories } = validateParameters(parameters, builderParameters);
  const elementsById = keyBy(listElements, 'id');
  const categoriesById = keyBy(elementcategories, 'id');

  return {
    term(termOptions) {
      const { value, ...term } = validateParameters(termOptions, termParameters);
      const element = elementsById[term.elementId as number];
      // Fails early with the id, because the key for the value depends on the category of the
      // field.
      if (!element) throw new Error(`There is no field ${term.elementId} to filter by.`);
      const key = getFilterKeyForTerm({ term, elementcategory: categoriesById[element.elementcategory] });
      // The key is computed: 5 with LESS_OR_EQUAL is stored as numberTo: 5, with other modes on a
      // number field as numberFrom: 5.
      return { elementId: term.elementId, modus: term.modus, negated: term.negated, [key]: value };
    },

    allElementsTerm(termOptions) {
      const valid = validateParameters(termOptions, allElementsParameters);
      return { elementId: allElementsFilterId, modus: valid.modus, negated: valid.negated, text: valid.text };
    },

    dateTerm(termOptions) {
      const valid = validateParameters(termOptions, dateParameters) as FilterTerm;
      // The mode of a date term lives in dateType, so modus stays null.
      return {
        elementId: valid.elementId,
        modus: null,
        negated: false,
        dateType: valid.dateType,
        dateFrom: valid.dateFrom,
        dateTo: valid.dateTo,
      };
    },

    subentryTerm(termOptions) {
      const valid = validateParameters(termOptions, subentryParameters);
      return {
        elementId: valid.elementId,
        modus: filterTermModi.EQUALS,
        lower: valid.lower,
        upper: valid.upper,
        connected: valid.connected,
        ancestorUuid: valid.ancestorUuid,
        includeAncestor: valid.includeAncestor,
        negated: valid.negated,
      };
    },

    filterTree(treeOptions) {
      const { terms, operator, baseTree } = validateParameters(treeOptions, treeParameters);
      // Drops a TERMS list at the top of the base tree. The spread below comes after the new terms
      // and would overwrite them with it.
      const { TERMS: _, ...base }: FilterNode = isFilterEmpty(baseTree) ? {} : baseTree;
      // With OR, terms [x] and a base of AND over [a], the result is an OR node with TERMS [x] and
      // the AND node beside it.
      return { [operator]: { TERMS: terms, ...base } };
    },
  };
}
