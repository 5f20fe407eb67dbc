import { CODES } from '../records';

/** `modus` of a filter term. */
export const filterTermModi = CODES.filterTermModi;

/** The operators that join the terms of a filter. They can be found by their key or by `serverName`. */
export const filterOperators = {
  AND: { serverName: 'AND', translateId: 'FILTER_OPERATORS.AND' },
  OR: { serverName: 'OR', translateId: 'FILTER_OPERATORS.OR' },
} as const;
export type FilterOperatorName = keyof typeof filterOperators;

/** `dateType` of a filter term on a date. */
export const dateTimeFilterModi = CODES.dateTimeFilterModi;

/** `elementId` of a text term that searches all fields. */
export const allElementsFilterId = CODES.allElementsFilterId;

/** The number of digits per level in a hierarchy value or subentry path. */
export const baseLengthOfHierarchyValue = CODES.baseLengthOfHierarchyValue;
