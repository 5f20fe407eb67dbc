import { isEmpty, keyBy, map, round } from 'lodash-es';
import { tableViewAggregations, tableViewNumberAggregations } from '../../constants/aggregations';
import type { FilterTree, ListEntry, TableAggregations } from '../../records';
import { getPrimaryColumn } from '../entries/sorting';
import { type EntryScope, findMatches } from '../filters/filterAndPage';
import { isFilterEmpty } from '../filters/filterTrees';
import { makeSum } from '../sums';
import type { ListData } from './listData';

/** Keyed by the uuid of the field. Null means no aggregation. If missing, the default of its type is used. */
export type AggregationSettings = Readonly<Record<string, string | null | undefined>>;

type Figures = Record<string, number>;

interface Numbers {
  total: number;
  lowest: number | undefined;
  highest: number | undefined;
}

/** An aggregation that users can select, but that is missing here, does not compile. */
const numberFigures: Record<keyof typeof tableViewNumberAggregations, (numbers: Numbers, entryCount: number) => number | undefined> = {
  SUM: ({ total }) => total,
  AVG: ({ total }, entryCount) => (entryCount > 0 ? total / entryCount : 0),
  MIN: ({ lowest }) => lowest,
  MAX: ({ highest }) => highest,
};
const countFigures: Record<keyof typeof tableViewAggregations, (emptyCount: number, entryCount: number) => number> = {
  EMPTY: (emptyCount) => emptyCount,
  NOT_EMPTY: (emptyCount, entryCount) => entryCount - emptyCount,
};

/** Finds an aggregation by its id. A field that was converted can still have one of its former type, and gets the default then. */
const keyOf = <Key extends string>(aggregations: Record<Key, { id: string }>, id: string | undefined, byDefault: Key): Key =>
  (Object.keys(aggregations) as Key[]).find((key) => aggregations[key].id === id) ?? byDefault;

/** Aggregates the values of a field, entry by entry. */
interface Aggregation {
  key: string;
  column: string;
  add(value: unknown): void;
  /** Returns undefined if there are no values. */
  getFigure(entryCount: number): number | undefined;
}

function aggregateNumbers(id: string | undefined): Pick<Aggregation, 'add' | 'getFigure'> {
  const getFigure = numberFigures[keyOf(tableViewNumberAggregations, id, 'SUM')];
  const sum = makeSum();
  let lowest: number | undefined;
  let highest: number | undefined;
  return {
    add(value) {
      if (value === undefined || value === null) return;
      const number = typeof value === 'number' ? value : Number.parseFloat(value as string);
      if (Number.isNaN(number)) return;
      sum.add(number);
      if (lowest === undefined || number < lowest) lowest = number;
      if (highest === undefined || number > highest) highest = number;
    },
    getFigure: (entryCount) => getFigure({ total: sum.getTotal(), lowest, highest }, entryCount),
  };
}

/** A checkbox that was unticked is as empty as one that nobody has touched. Numbers are never empty. */
function isValueEmpty(value: unknown): boolean {
  if (value === undefined || value === null || value === '' || value === false) return true;
  return typeof value === 'object' && (Array.isArray(value) ? value.length === 0 : isEmpty(value));
}

function aggregateValues(id: string | undefined): Pick<Aggregation, 'add' | 'getFigure'> {
  const getFigure = countFigures[keyOf(tableViewAggregations, id, 'NOT_EMPTY')];
  let emptyCount = 0;
  return {
    add(value) {
      if (isValueEmpty(value)) emptyCount += 1;
    },
    getFigure: (entryCount) => getFigure(emptyCount, entryCount),
  };
}

function makeAggregations({ elementcategories, listElementsByUuid }: ListData, aggregate: AggregationSettings): Aggregation[] {
  const categoriesById = keyBy(elementcategories, 'id');
  return Object.values(listElementsByUuid).flatMap((listElement) => {
    const setting = aggregate[listElement.uuid];
    if (setting === null) return [];
    const elementcategory = categoriesById[listElement.elementcategory];
    const isNumber = elementcategory.name === 'Number' || elementcategory.name === 'Formula';
    return {
      key: `${listElement.uuid}${isNumber ? '_number_agg' : '_agg'}`,
      column: getPrimaryColumn({ listElement, elementcategory }),
      ...(isNumber ? aggregateNumbers(setting) : aggregateValues(setting)),
    };
  });
}

/**
 * Aggregates all fields in a single pass. A long list does not fit into the processor's cache, so one pass per field would take
 * several times as long.
 */
function computeFigures(data: ListData, listEntries: readonly ListEntry[], aggregate: AggregationSettings): Figures {
  const aggregations = makeAggregations(data, aggregate);
  for (const entry of listEntries) {
    for (const aggregation of aggregations) aggregation.add(entry[aggregation.column as keyof ListEntry]);
  }
  const figures: Figures = {};
  for (const { key, getFigure } of aggregations) {
    const figure = getFigure(listEntries.length);
    if (figure !== undefined) figures[key] = figure;
  }
  return figures;
}

function getPercentages(before: Figures, after: Figures): Figures {
  const percentages: Figures = {};
  for (const [key, value] of Object.entries(before)) {
    percentages[key] = value === 0 ? 100 : round(((after[key] ?? 0) / value) * 100, 2);
  }
  return percentages;
}

/** Computes the aggregations in the footer of a table: for all entries, for the matching ones, and the ratio of both. */
export function buildTableAggregations({
  filter = null,
  aggregate = {},
  ...data
}: ListData & EntryScope & { filter?: FilterTree | null; aggregate?: AggregationSettings }): TableAggregations {
  const considered = findMatches(data, null);
  const matching = findMatches(data, filter);
  const aggregateBefore = computeFigures(data, considered, aggregate);
  const aggregateAfter = isFilterEmpty(filter) ? aggregateBefore : computeFigures(data, matching, aggregate);
  return {
    aggregateBefore,
    aggregateAfter,
    aggregatePercent: getPercentages(aggregateBefore, aggregateAfter),
    total: considered.length,
    filteredTotal: matching.length,
    ...(data.onlyDeprecated && {
      archivedUuids: map(matching, 'uuid'),
      movedUuids: map(
        matching.filter(({ isMoved }) => isMoved),
        'uuid',
      ),
    }),
  };
}
