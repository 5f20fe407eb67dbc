/*
 * Prepares the content of the PDF table: loads paged data completely, chooses and orders the
 * fields, and writes checklists as text.
 */
import { sortBy } from 'lodash-es';
import type { Checklist, ListElement } from '../../../shared/records';
import type { ListPdfOptions } from '../../contracts';

export const pageSize = 500;

/** Requests page after page until `loadPage` returns no further one. */
export async function loadAllPages<Item>(
  loadPage: (page: { skip: number; limit: number }) => PromiseLike<{ items: Item[]; hasMore: boolean }>,
) {
  const all: Item[] = [];
  // Advances by the page size and not by the number of items received, since a loader may filter
  // its page. Pages load one after another, which keeps their order.
  for (let skip = 0; ; skip += pageSize) {
    const { items, hasMore } = await loadPage({ skip, limit: pageSize });
    all.push(...items);
    if (!hasMore) return all;
  }
}

/** Returns the ordered fields first, followed by the others in the order of the list. */
export function getShownElements<Element extends Pick<ListElement, 'uuid' | 'sortOrder'>>(
  elements: readonly Element[],
  { elementOrder = [], hiddenElements = [] }: Pick<ListPdfOptions, 'elementOrder' | 'hiddenElements'>,
) {
  // Ordered fields get their index, the others a key from the length of the order upwards. This
  // relies on sort orders not being negative.
  return sortBy(
    elements.filter(({ uuid }) => !hiddenElements.includes(uuid)),
    ({ uuid, sortOrder }) => (elementOrder.includes(uuid) ? elementOrder.indexOf(uuid) : elementOrder.length + sortOrder),
  );
}

export const getChecklistsText = (checklists: readonly Pick<Checklist, 'name' | 'items'>[] | null | undefined) =>
  (checklists ?? [])
    .flatMap(({ name, items }) => [name, ...items.map(({ checked, text }) => `[${checked ? 'x' : ' '}] ${text}`)])
    .join('\n');
