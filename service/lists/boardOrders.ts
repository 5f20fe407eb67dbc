import type { CategorySortOrder } from '../../src/shared/records';
import { table } from '../db/database';

type StoredOrder = CategorySortOrder & { id: number };

/** In which order users have put the columns and sections of boards: one record for each field. */
export const boardOrders = table<StoredOrder>('boardOrders', { columns: ['listId', 'elementId'], dated: ['listId'] });

export const toSortOrder = ({ listId, elementId, sortedCategoryIds }: StoredOrder): CategorySortOrder => ({
  listId,
  elementId,
  sortedCategoryIds,
});

export const sortOrdersOf = (listId: number): CategorySortOrder[] => boardOrders.where({ listId }).map(toSortOrder);
