import type { Checklist } from '../../../shared/records';
import { getPercentageDone } from '../../../shared/utils/entries/tasks';

type Items = readonly Pick<Checklist['items'][number], 'checked'>[];

/** Returns the percentage of checked items, as a whole number. 0 without items. */
export function getPercentageOfItems(items: Items): number {
  return getPercentageDone(items.filter((item) => item.checked).length, items.length);
}
