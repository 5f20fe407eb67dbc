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
 * Removes the terms that all entries of a list match because the list lacks the field: terms that require an empty value. If such a
 * term is in an OR node, the whole node is removed.
 */
export function withoutMissingFields(tree: FilterTree, isMissing: (elementKey: unknown) => boolean): FilterTree {
  const matchesAll = (term: FilterTerm) => asksForNoValue(term) && isMissing(term.elementKey);

  /** Returns undefined if every entry matches. */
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
