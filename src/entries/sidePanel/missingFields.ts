import { dateTimeFilterModi, filterTermModi } from '../../shared/constants/filters';
import type { FilterNode, FilterTerm, FilterTree } from '../../shared/records';

const { EMPTY, EQUALS } = filterTermModi;

function asksForNoValue({ negated, modus, dateType, filterCategories, filterPersons }: FilterTerm): boolean {
  if (negated) return false;
  return (
    dateType === dateTimeFilterModi.EMPTY || modus === EMPTY || (modus === EQUALS && (filterCategories ?? filterPersons)?.length === 0)
  );
}

/**
 * The virtual filter without what every entry of a list matches because the list lacks the field: none of its entries has a value
 * there. That is the whole of an OR node with such a term.
 */
export function withoutMissingFields(tree: FilterTree, isMissing: (elementKey: unknown) => boolean): FilterTree {
  const matchesAll = (term: FilterTerm) => asksForNoValue(term) && isMissing(term.elementKey);

  /** Undefined when every entry matches. */
  function reduce(node: FilterNode, operator: 'AND' | 'OR'): FilterNode | undefined {
    const TERMS = node.TERMS?.filter((term) => !matchesAll(term)) ?? [];
    const result: FilterNode = { ...(TERMS.length > 0 && { TERMS }) };
    let hasDropped = TERMS.length < (node.TERMS?.length ?? 0);
    for (const key of ['AND', 'OR'] as const) {
      const nested = node[key] && reduce(node[key], key);
      if (nested) result[key] = nested;
      else hasDropped ||= Boolean(node[key]);
    }
    const isAlwaysTrue = operator === 'OR' ? hasDropped : Object.keys(result).length === 0;
    return isAlwaysTrue ? undefined : result;
  }
  return (reduce(tree, 'AND') ?? {}) as FilterTree;
}
