import type { CategorySortOrder } from '../../src/shared/records';
import { table } from '../db/database';

type StoredOrder = CategorySortOrder & { id: number };

/** The order that users have given to the columns and sections of boards, with one record for each field. */
export const boardOrders = table<StoredOrder>('boardOrders', { columns: ['listId', 'elementId'], dated: ['listId'] });

export const toSortOrder = ({ listId, elementId, sortedCategoryIds }: StoredOrder): CategorySortOrder => ({
  listId,
  elementId,
  sortedCategoryIds,
});

export const sortOrdersOf = (listId: number): CategorySortOrder[] => boardOrders.where({ listId }).map(toSortOrder);
