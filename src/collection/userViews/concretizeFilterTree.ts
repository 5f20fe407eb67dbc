import type { FilterNode, FilterTerm, FilterTree } from '../../shared/records';
import { isFilterEmpty } from '../../shared/utils/filters/filterTrees';

type Operator = 'AND' | 'OR';

/** The field of one list that a virtual field represents. */
interface ConcreteField {
  elementId: number;
  /** Only for Categories fields. Returns one id per key, or null if the list does not have that category. */
  mapCategoryKeys?: (keys: string[]) => (number | null)[];
}

/** A term or node that no entry of the list can match. If it applies to the whole filter, the list is excluded with this error message. */
class Unmatchable {
  constructor(readonly message: string) {}
}

/**
 * Converts a term for one list. If the list lacks a category of the term:
 *
 * | node | term                                  | result                                  |
 * | ---- | ------------------------------------- | --------------------------------------- |
 * | AND  | not EQUALS                            | always true: removed                    |
 * | OR   | EQUALS, or CONTAINS with no key found | never true: removed                     |
 * | any  | CONTAINS with some keys found         | compares with the categories found      |
 * | any  | anything else                         | throws, so that the list is excluded    |
 */
function concretizeTerm(
  { elementKey, ...term }: FilterTerm,
  operator: Operator,
  listId: number,
  findField: (elementKey: unknown) => ConcreteField | undefined,
): FilterTerm | Unmatchable | null {
  const field = findField(elementKey);
  if (!field) {
    throw new Error(`No concrete element found for at least one virtual elements in list (listId: ${listId}, elementKey: ${elementKey})`);
  }
  const { elementId, mapCategoryKeys } = field;
  if (!mapCategoryKeys) return { ...term, elementId };

  const keys = (term.filterCategories ?? []).map(String);
  const mapped = mapCategoryKeys(keys);
  const found = mapped.filter((id) => id !== null);
  if (found.length === keys.length) return { ...term, elementId, filterCategories: found };

  const message = `No concrete value for at least one virtual category in list (listId: ${listId}, ${keys.join()}, ${mapped.join()}).`;
  const { modus, negated } = term;
  if (operator === 'AND' && modus === 'equals' && negated === true) return null;
  if (operator === 'OR' && negated === false && (modus === 'equals' || (modus === 'contains' && found.length === 0))) {
    return new Unmatchable(message);
  }
  if (modus !== 'contains' || found.length === 0) throw new Error(message);
  return { ...term, elementId, filterCategories: found };
}

/** Converts a tree over virtual fields to the filter tree of one list. Throws if the list does not support the filter. */
export function concretizeFilterTree(
  virtualTree: FilterTree | null | undefined,
  listId: number,
  findField: (elementKey: unknown) => ConcreteField | undefined,
): FilterTree {
  if (!virtualTree || isFilterEmpty(virtualTree)) return {};

  function concretizeNode(node: FilterNode, operator: Operator): FilterNode | Unmatchable {
    const result: FilterNode = {};
    let dropped: Unmatchable | undefined;
    const keep = <Part>(part: Part | Unmatchable | null): Part[] => {
      if (!(part instanceof Unmatchable)) return part ? [part] : [];
      if (operator === 'AND') throw new Error(part.message);
      dropped = part;
      return [];
    };
    if (node.TERMS) result.TERMS = node.TERMS.flatMap((term) => keep<FilterTerm>(concretizeTerm(term, operator, listId, findField)));
    for (const key of ['AND', 'OR'] as const) {
      const [nested] = node[key] ? keep<FilterNode>(concretizeNode(node[key], key)) : [];
      if (nested) result[key] = nested;
    }
    // An empty node would match every entry, although its removed terms matched none.
    return dropped && !result.TERMS?.length && !result.AND && !result.OR ? dropped : result;
  }

  return concretizeNode(virtualTree, 'AND') as FilterTree;
}
