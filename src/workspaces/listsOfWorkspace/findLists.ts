import type { List } from '../../shared/records';
import { isFoundBy } from '../../shared/utils/foldText';

/** Returns the lists whose name or description contains the words, in the same order. */
export function findLists<Found extends Pick<List, 'name' | 'description'>>(lists: readonly Found[], query: string): readonly Found[] {
  return query ? lists.filter(({ name, description }) => [name, description].some((text) => isFoundBy(query, text))) : lists;
}
