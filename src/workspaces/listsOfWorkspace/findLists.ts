import type { List } from '../../shared/records';

/** Returns the lists whose name or description contains the words, in the same order. */
export function findLists<Found extends Pick<List, 'name' | 'description'>>(lists: readonly Found[], query: string): readonly Found[] {
  const wanted = query.toLowerCase();
  return wanted ? lists.filter(({ name, description }) => [name, description].some((text) => text?.toLowerCase().includes(wanted))) : lists;
}
