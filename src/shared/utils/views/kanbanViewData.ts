import { castArray, sumBy, uniqBy } from 'lodash-es';
import { aggegrateModi } from '../../constants/aggregations';
import { listVisibilityTypes } from '../../constants/lists';
import { TavrinErrorCodes } from '../../errorCodes';
import type {
  Access,
  BoardCount,
  BoardData,
  BoardSum,
  BoardTotals,
  CategorySortOrder,
  FilterTree,
  List,
  ListElement,
  ListEntry,
  OrderTerm,
} from '../../records';
import { filterLongList } from '../arrays';
import { getPrimaryColumn } from '../entries/sorting';
import { isFilterEmpty } from '../filters/filterTrees';
import { sumUp } from '../sums';
import { findLiveMatches, type ListData, makeMatcher, manualOrder, remember, sortEntries } from './listData';

/** The ids of categories or users that all entries of a column or section have. [] means no value. */
type Combination = number[];

interface Group {
  combination: Combination;
  entries: ListEntry[];
}

/** The field by which the columns or the sections are divided. */
interface Axis {
  element: ListElement;
  valueKey: string;
}

interface Cell {
  /** The combinations of the cell, by the keys of their fields. */
  tags: Record<string, Combination>;
  entries: readonly ListEntry[];
  /** The entries that match the filter. */
  matches: readonly ListEntry[];
}

export interface BoardOptions extends ListData {
  list: Pick<List, 'visibility'>;
  /** The sort orders of all fields of the list. */
  categorySortOrders: readonly CategorySortOrder[];
  listAccesses: readonly Access[];
  workspaceAccesses: readonly Access[];
  filter?: FilterTree | null;
  elementIdX: number;
  elementIdY?: number | null;
  aggregateParams?: { elementId: number; aggregateModus: string } | null;
  orderBy?: readonly OrderTerm[] | OrderTerm | null;
  /** Applies to each cell. */
  skipPerCategory?: number;
  limitPerCategory?: number;
}

const sortIds = (ids: unknown): Combination => (Array.isArray(ids) ? [...ids].sort((a, b) => a - b) : []);
const toKey = (combination: Combination) => (combination.length > 0 ? combination.join('-') : '_');

function getAxis(elementId: number, data: ListData): Axis {
  const element = Object.values(data.listElementsByUuid).find(({ id }) => id === elementId);
  if (!element) throw TavrinErrorCodes.NOT_FOUND;
  const elementcategory = data.elementcategories.find(({ id }) => id === element.elementcategory);
  if (elementcategory?.name !== 'Categories' && elementcategory?.name !== 'Persons') throw TavrinErrorCodes.BAD_REQUEST;
  return { element, valueKey: getPrimaryColumn({ listElement: element, elementcategory }) };
}

/** Groups single ids first, in their order. Then come entries without a value or with several ids. */
function groupByValue(entries: readonly ListEntry[], { valueKey }: Axis): Group[] {
  const groups = new Map<string | number, Group>();
  for (const entry of entries) {
    const ids = entry[valueKey as keyof ListEntry];
    // Most entries have one id, which needs neither sorting nor joining.
    const key = Array.isArray(ids) && ids.length === 1 ? ids[0] : toKey(sortIds(ids));
    const group = groups.get(key);
    if (group) group.entries.push(entry);
    else groups.set(key, { combination: sortIds(ids), entries: [entry] });
  }
  const rank = ({ combination }: Group) => (combination.length === 1 ? combination[0] : Number.MAX_SAFE_INTEGER);
  return [...groups.values()].sort((one, other) => rank(one) - rank(other));
}

/**
 * Returns the order of the columns: first the stored order, then the remaining options, then other existing combinations. Entries
 * without a value come first, unless a user has moved that column.
 */
function getCombinationOrder({ element }: Axis, groups: Group[], options: BoardOptions): Combination[] {
  const stored = options.categorySortOrders.find(({ elementId }) => elementId === element.id)?.sortedCategoryIds ?? [];
  const ranks = new Map([['_', -1], ...stored.map((combination, index) => [toKey(sortIds(combination)), index] as const)]);
  const candidates = [...getChoices(element, options), ...groups.map(({ combination }) => combination)];
  const rank = (combination: Combination) => ranks.get(toKey(combination)) ?? stored.length;
  return uniqBy(candidates, toKey).sort((one, other) => rank(one) - rank(other));
}

function getChoices(element: ListElement, { elementcategories, list, listAccesses, workspaceAccesses }: BoardOptions): Combination[] {
  const category = elementcategories.find(({ id }) => id === element.elementcategory);
  if (category?.name === 'Categories') {
    return (element.elementData?.predefinedCategories ?? []).filter(({ deprecated_at }) => !deprecated_at).map(({ id }) => [id]);
  }
  const isOpenToWorkspace = list.visibility === listVisibilityTypes.LIST_AND_WORKSPACE_MEMBERS;
  return [...listAccesses, ...(isOpenToWorkspace ? workspaceAccesses : [])].flatMap(({ userId }) => (userId ? [[userId]] : []));
}

/** Returns a function that reads the value to sum up. Returns null if the board cannot show a sum. */
function getSummedValue({ aggregateParams, listElementsByUuid, elementcategories }: BoardOptions): ((entry: ListEntry) => number) | null {
  if (!aggregateParams) return null;
  const element = Object.values(listElementsByUuid).find(({ id }) => id === aggregateParams.elementId);
  const elementcategory = elementcategories.find(({ id }) => id === element?.elementcategory);
  if (!element || !elementcategory) {
    console.warn('Aggregation element not found.');
    return null;
  }
  if (elementcategory.name !== 'Number' && elementcategory.name !== 'Formula') {
    console.warn('Aggregation elementcategory not supported.');
    return null;
  }
  if (aggregateParams.aggregateModus !== aggegrateModi.SUM) {
    console.warn('Aggregation mode not supported.', aggregateParams.aggregateModus);
    return null;
  }
  const valueKey = getPrimaryColumn({ listElement: element, elementcategory }) as keyof ListEntry;
  return (entry) => Number.parseFloat(entry[valueKey] as string) || 0;
}

/**
 * Returns all data of a board: the first entries of each cell, counts and sums, and the order of columns and sections. Without
 * sections, each column is a single cell.
 */
export function buildKanbanViewData(options: BoardOptions): BoardData {
  const { filter, elementIdX, elementIdY, orderBy, skipPerCategory = 0, limitPerCategory = 100, ...data } = options;
  const axisX = getAxis(elementIdX, data);
  const axisY = elementIdY ? getAxis(elementIdY, data) : null;

  const order = orderBy ? castArray(orderBy as OrderTerm[]) : manualOrder;
  const all = remember(data, ['sorted', order], () => sortEntries(data, findLiveMatches(data), order));
  const columns = remember(data, ['columns', order, elementIdX], () => groupByValue(all, axisX));
  const sections = axisY ? groupByValue(all, axisY) : [];

  const isFiltered = Boolean(filter && !isFilterEmpty(filter));
  const matchesPerColumn = remember(data, ['matchesPerColumn', order, elementIdX, filter], () => {
    const isMatch = makeMatcher(data, filter);
    return columns.map(({ entries }) => (isFiltered ? filterLongList(entries, isMatch) : entries));
  });
  // The entries are only checked repeatedly if there are sections. Otherwise, creating the set takes longer than filtering.
  const matching =
    axisY && isFiltered ? remember(data, ['matchSet', order, elementIdX, filter], () => new Set(matchesPerColumn.flat())) : null;

  const makeCell = (tags: Cell['tags'], entries: readonly ListEntry[]): Cell => ({
    tags,
    entries,
    matches: matching ? entries.filter((entry) => matching.has(entry)) : entries,
  });
  const columnCells = columns.map(({ combination, entries }, index): Cell => {
    return { tags: { [axisX.valueKey]: combination }, entries, matches: matchesPerColumn[index] };
  });
  const sectionCells = axisY ? sections.map(({ combination, entries }) => makeCell({ [axisY.valueKey]: combination }, entries)) : [];
  const cells = axisY
    ? sectionCells.flatMap(({ tags, entries }) =>
        groupByValue(entries, axisX).map((column) => makeCell({ ...tags, [axisX.valueKey]: column.combination }, column.entries)),
      )
    : columnCells;

  const count = ({ tags, entries, matches }: Cell): BoardCount => ({ total: entries.length, filteredTotal: matches.length, ...tags });
  const getValue = getSummedValue(options);
  const sum = (sums: Cell[]): BoardSum[] =>
    getValue
      ? sums.map(({ tags, entries, matches }) => ({
          aggregation: sumUp(entries.map(getValue)),
          filteredAggregation: sumUp(matches.map(getValue)),
          ...tags,
        }))
      : [];

  return {
    kanbanData: cells.flatMap(({ matches }) => matches.slice(skipPerCategory, skipPerCategory + limitPerCategory)),
    elementX: axisX.element,
    elementY: axisY?.element ?? null,
    kanbanCountData: {
      total: all.length,
      filteredTotal: sumBy(matchesPerColumn, 'length'),
      totalPerCell: cells.map(count),
      totalPerColumn: columnCells.map(count),
      totalPerSection: sectionCells.map(count),
    },
    kanbanAggregationData: {
      aggregationsPerCell: sum(cells),
      aggregationsPerColumn: sum(columnCells),
      aggregationsPerSection: sum(sectionCells),
    },
    kanbanSortedCategoryIdsX: getCombinationOrder(axisX, columns, options),
    kanbanSortedCategoryIdsY: axisY ? getCombinationOrder(axisY, sections, options) : [],
  };
}

/** Returns only the counts and sums of a board. */
export function buildKanbanTotals(options: BoardOptions): BoardTotals {
  const { kanbanCountData, kanbanAggregationData } = buildKanbanViewData({ ...options, limitPerCategory: 0 });
  return { kanbanCountData, kanbanAggregationData };
}
