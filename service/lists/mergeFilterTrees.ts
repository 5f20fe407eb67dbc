import { isEqual, union } from 'lodash-es';
import type { FilterNode, FilterTerm, FilterTree } from '../../src/shared/records';

/** Terms have no id, so the first term on a field in one version is the first one on this field in the others. */
function byPlace(terms: readonly FilterTerm[] = []) {
  const counts = new Map<unknown, number>();
  return new Map(
    terms.map((term) => {
      const field = term.elementId ?? term.type;
      counts.set(field, (counts.get(field) ?? 0) + 1);
      return [`${field} ${counts.get(field)}`, term];
    }),
  );
}

function partsOf({ AND, OR }: FilterTree) {
  const { TERMS, ...nested }: FilterNode = AND ?? OR ?? {};
  return { operator: OR && !AND ? 'OR' : 'AND', terms: byPlace(TERMS), nested };
}

/** Keeps the terms that either user has added, changed or removed. If both have changed the same one, `mine` wins. */
export function mergeFilterTrees(former: FilterTree, mine: FilterTree, theirs: FilterTree): FilterTree {
  const [before, own, others] = [former, mine, theirs].map(partsOf);
  const choose = <Value>(was: Value, is: Value, other: Value) => (isEqual(was, is) ? other : is);
  const terms = union([...others.terms.keys()], [...own.terms.keys()]).flatMap((place) => {
    const [was, is, other] = [before, own, others].map((version) => version.terms.get(place));
    const haveBothAdded = !was && is && other && !isEqual(is, other);
    return haveBothAdded ? [other, is] : (choose(was, is, other) ?? []);
  });
  const nested = choose(before.nested, own.nested, others.nested);
  return { [choose(before.operator, own.operator, others.operator)]: { ...nested, TERMS: terms } };
}
