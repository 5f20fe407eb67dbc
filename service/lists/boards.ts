/*
 * Gathers the data that boards of one list are computed from, and keeps the order that users give
 * to columns or sections. A stored order is pushed to clients at once and is part of the board
 * data from then on.
 */
import type { List } from '../../src/shared/records';
import type { BoardOptions } from '../../src/shared/utils/views/kanbanViewData';
import { toAccess } from '../access/accesses';
import { accesses } from '../db/tables';
import { listRowsOf } from '../entries/responses';
import { pushCategorySortOrder } from '../http/pushes';
import { boardOrders, sortOrdersOf, toSortOrder } from './boardOrders';

/** Returns the data that boards are computed from. */
export const boardDataOf = (list: List): Omit<BoardOptions, 'elementIdX'> => ({
  ...listRowsOf(list),
  list,
  categorySortOrders: sortOrdersOf(list.id),
  listAccesses: accesses.where({ listId: list.id }).map(toAccess),
  workspaceAccesses: accesses.where({ workspaceId: list.workspaceId }).map(toAccess),
});

/** Stores the order of the columns or sections that are based on a field. */
export function storeBoardOrder(listId: number, elementId: number, sortedCategoryIds: number[][]): number[][] {
  // Updating the known record keeps one for each pair of list and field; the new order replaces
  // the former one entirely.
  const known = boardOrders.first({ listId, elementId });
  const order = known ? boardOrders.update(known.id, { sortedCategoryIds }) : boardOrders.insert({ listId, elementId, sortedCategoryIds });
  pushCategorySortOrder(toSortOrder(order));
  return sortedCategoryIds;
}
