import type { List } from '../../shared/records';

/** The lists whose name or description holds the words, in their order. */
export function findLists<Found extends Pick<List, 'name' | 'description'>>(lists: readonly Found[], query: string): readonly Found[] {
  const wanted = query.toLowerCase();
  return wanted ? lists.filter(({ name, description }) => [name, description].some((text) => text?.toLowerCase().includes(wanted))) : lists;
}
