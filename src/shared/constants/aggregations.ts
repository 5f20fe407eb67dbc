import { CODES } from '../records';
import type { TextId } from '../textIds';

/** An aggregation that can be selected in the footer of a table column. */
export interface TableAggregation {
  readonly id: string;
  readonly sortOrder: number;
  readonly translateId: TextId;
  readonly iconClass: string;
}

const { tableAggregations } = CODES;
const aggregation = (key: keyof typeof tableAggregations, sortOrder: number, icon: string): TableAggregation => ({
  id: tableAggregations[key],
  sortOrder,
  translateId: `TABLE_AGGREGATIONS.${key}`,
  iconClass: `tvi tvi-${icon}`,
});

/** The aggregations of charts. The name is misspelt, but is used everywhere. */
export const aggegrateModi = CODES.aggregateModi;

export const tableViewAggregations = {
  EMPTY: aggregation('EMPTY', 1, 'is-empty'),
  NOT_EMPTY: aggregation('NOT_EMPTY', 2, 'is-not-empty'),
};

export const tableViewNumberAggregations = {
  SUM: aggregation('SUM', 1, 'sum'),
  AVG: aggregation('AVG', 2, 'average'),
  MIN: aggregation('MIN', 3, 'is-less'),
  MAX: aggregation('MAX', 4, 'is-greater'),
};

/** The intervals by which charts group dates. */
export const graphIntervals = CODES.graphIntervals;
