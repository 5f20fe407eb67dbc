import { uniqBy } from 'lodash-es';
import type { CellValues, Combination } from './contracts';

export const toCombination = (identifiers: unknown): Combination =>
  Array.isArray(identifiers) ? identifiers.toSorted((a, b) => a - b) : [];

export const valuesToPath = (values: Combination | undefined) => (values?.length ? toCombination(values).join('-') : '-');

export const getCachePath = ({ valuesX, valuesY }: CellValues) => `${valuesToPath(valuesY)}/${valuesToPath(valuesX)}`;

export function indexOfCombination(order: readonly Combination[], values: Combination | undefined) {
  const path = valuesToPath(values);
  return order.findIndex((other) => valuesToPath(other) === path);
}

/** Shows the column or section of entries without a value only if it has entries, or if there is no other. */
export function filterSortOrder(order: readonly Combination[], hasEntriesWithoutValue: boolean): Combination[] {
  const combinations = uniqBy(order.map(toCombination), valuesToPath);
  return hasEntriesWithoutValue || combinations.length <= 1 ? combinations : combinations.filter(({ length }) => length > 0);
}

/** Adds the columns that a stored order leaves out, in the places where a new load would put them. */
export function completeSortOrder(stored: readonly Combination[], required: readonly Combination[]): Combination[] {
  const missing = required.filter((values) => indexOfCombination(stored, values) === -1);
  return [...missing.filter(({ length }) => length === 0), ...stored, ...missing.filter(({ length }) => length > 0)];
}

/** Returns the payload of the action that stores the position of the combination at that index. */
export const describePlace = (order: readonly Combination[], index: number) => ({
  beforeAnchorId: order[index - 1] ?? -1,
  toSortId: order[index],
});

/** Returns the cell that many columns and sections away, within the board. Null if that is the same cell. */
export function computeKanbanListChange(
  orders: { x: readonly Combination[]; y: readonly Combination[] },
  from: CellValues,
  by: { x: number; y: number },
): CellValues | null {
  const step = (order: readonly Combination[], values: Combination, amount: number) => {
    const index = indexOfCombination(order, values);
    return order[index === -1 ? 0 : Math.max(0, Math.min(order.length - 1, index + amount))] ?? values;
  };
  const to = { valuesX: step(orders.x, from.valuesX, by.x), valuesY: from.valuesY && step(orders.y, from.valuesY, by.y) };
  return getCachePath(to) === getCachePath(from) ? null : to;
}
