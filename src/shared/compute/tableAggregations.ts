/*
 * Computes the figures of a list's fields twice, over the entries found without a filter and over
 * those that match it, and relates the second set to the first in percent. A reducer visits the
 * fields, chooses by category between numeric figures and counts of empty or filled values, and
 * writes into one object per run. The field's uuid plus a suffix forms the key by which the
 * percentages pair both runs.
 */
import { isEmpty, keyBy, round } from 'lodash-es';
import { tableViewAggregations, tableViewNumberAggregations } from '../constants/aggregations';
import type { ElementCategory, FilterTree, ListElement, ListEntry, TableAggregations } from '../records';
import { isFilterEmpty } from '../utils/filterTrees';
import { getPrimaryColumn } from '../workerUtils/sorting';
import { type EntryScope, findMatches } from './filterAndPage';
import type { ListData } from './listData';

/** By uuid of the field. Null: no figure; absent: the usual one of its type. */
type AggregationSettings = Readonly<Record<string, string | null | undefined>>;

type Figures = Record<string, number>;

const { SUM, AVG, MIN, MAX } = tableViewNumberAggregations;
const { EMPTY, NOT_EMPTY } = tableViewAggregations;

/** In one pass without copies, since a list may be long. Undefined when there is nothing to choose from. */
function aggregateNumbers(id: string, listEntries: readonly ListEntry[], column: keyof ListEntry): number | undefined {
  let sum = 0;
  let lowest: number | undefined;
  let highest: number | undefined;
  for (const entry of listEntries) {
    const value: unknown = entry[column];
    // Text counts by its leading number: "12 kg" gives 12. Null, undefined and text without one
    // give NaN and are skipped below.
    const number = typeof value === 'number' ? value : Number.parseFloat(value as string);
    if (Number.isNaN(number)) continue;
    sum += number;
    // Starting from undefined rather than 0 keeps all-positive and all-negative columns right, and
    // a column without numbers yields no minimum or maximum.
    if (lowest === undefined || number < lowest) lowest = number;
    if (highest === undefined || number > highest) highest = number;
  }

  switch (id) {
    case SUM.id:
      return sum;
    case AVG.id:
      return listEntries.length > 0 ? sum / listEntries.length : 0;
    case MIN.id:
      return lowest;
    case MAX.id:
      return highest;
    default:
      console.warn('Unknown number aggregation:', id);
      return 0;
  }
}

/** Numbers and booleans are values. */
const isValueEmpty = (value: unknown) => value === undefined || value === '' || (typeof value === 'object' && isEmpty(value));

function aggregateValues(id: string, listEntries: readonly ListEntry[], column: keyof ListEntry): number {
  if (id !== EMPTY.id && id !== NOT_EMPTY.id) {
    console.warn('Unknown aggregation:', id);
    return 0;
  }
  let emptyCount = 0;
  // Null counts as empty too, since its `typeof` is 'object' and `isEmpty(null)` is true.
  for (const entry of listEntries) if (isValueEmpty(entry[column])) emptyCount += 1;
  return id === EMPTY.id ? emptyCount : listEntries.length - emptyCount;
}

/** Adds the figure of one field to the figures; for use over all fields of a list. */
function makeAggregationReducerModusTable({
  elementcategories,
  listEntries,
  aggregate,
}: {
  elementcategories: readonly ElementCategory[];
  listEntries: readonly ListEntry[];
  aggregate: AggregationSettings;
}): (figures: Figures, listElement: ListElement) => Figures {
  const categoriesById = keyBy(elementcategories, 'id');
  return (figures, listElement) => {
    const setting = aggregate[listElement.uuid];
    // Null must be told from undefined here, because `??` below would replace either with the
    // default aggregation.
    if (setting === null) return figures;

    const elementcategory = categoriesById[listElement.elementcategory];
    const column = getPrimaryColumn({ listElement, elementcategory }) as keyof ListEntry;
    const isNumber = elementcategory.name === 'Number' || elementcategory.name === 'Formula';
    const figure = isNumber
      ? aggregateNumbers(setting ?? SUM.id, listEntries, column)
      : aggregateValues(setting ?? NOT_EMPTY.id, listEntries, column);
    // Undefined comes only from a minimum or maximum without numbers; the key is then left out.
    if (figure !== undefined) figures[`${listElement.uuid}${isNumber ? '_number_agg' : '_agg'}`] = figure;
    return figures;
  };
}

function getPercentages(before: Figures, after: Figures): Figures {
  const percentages: Figures = {};
  for (const [key, value] of Object.entries(before)) {
    // A figure of 0 gives 100, which avoids dividing by zero. A key missing afterwards counts as
    // 0. With 3 before and 1 after, the result is 33.33.
    percentages[key] = value === 0 ? 100 : round(((after[key] ?? 0) / value) * 100, 2);
  }
  return percentages;
}

/** The figures below a table's columns: over all entries, over those that match, and the share of these. */
export function buildTableAggregations({
  filter = null,
  aggregate = {},
  ...data
}: ListData & EntryScope & { filter?: FilterTree | null; aggregate?: AggregationSettings }): TableAggregations {
  const { elementcategories } = data;
  // The reducer changes its accumulator, so each run needs a new object; a shared one would let
  // the second run overwrite the first.
  const compute = (listEntries: readonly ListEntry[]) =>
    Object.values(data.listElementsByUuid).reduce(
      makeAggregationReducerModusTable({ elementcategories, listEntries, aggregate }),
      {} as Figures,
    );

  const considered = findMatches(data, null);
  const matching = findMatches(data, filter);
  const aggregateBefore = compute(considered);
  // With an empty filter both names refer to the same object, which saves a second pass; changing
  // one would change the other.
  const aggregateAfter = isFilterEmpty(filter) ? aggregateBefore : compute(matching);
  return {
    aggregateBefore,
    aggregateAfter,
    aggregatePercent: getPercentages(aggregateBefore, aggregateAfter),
    total: considered.length,
    filteredTotal: matching.length,
  };
}
