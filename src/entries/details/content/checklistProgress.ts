import type { Checklist } from '../../../shared/records';

type Items = readonly Pick<Checklist['items'][number], 'checked'>[];

/** Returns the percentage of checked items, as a whole number. 0 without items. */
export function getPercentageOfItems(items: Items): number {
  const checked = items.filter((item) => item.checked).length;
  return items.length ? Math.round((checked / items.length) * 100) : 0;
}
