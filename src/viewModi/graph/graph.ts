/*
 * Defines the options of a graph and resolves stored settings against the current fields of a
 * list. readSelection is the link between both: it takes short ids and option names, and returns
 * the fields, series and option objects that the view and the chart work with.
 */
import { aggegrateModi, graphIntervals } from '../../shared/constants/aggregations';
import { categoryColors } from '../../shared/constants/lists';
import type { ElementCategory, ListElement } from '../../shared/records';
import { getElementCategoryName } from '../../shared/utils/elementCategoryName';

export const INTERVALS = [
  { name: 'days', displayName: 'Days', value: graphIntervals.DAYS },
  { name: 'weeks', displayName: 'Weeks', value: graphIntervals.WEEKS },
  { name: 'months', displayName: 'Months', value: graphIntervals.MONTHS },
  { name: 'years', displayName: 'Years', value: graphIntervals.YEARS },
];
/**
 * The first aggregation is the default, also for newly added series. Settings store the names, so
 * renaming one loses the stored choice.
 */
export const AGGREGATIONS = [
  { name: 'sum', displayName: 'Sum', icon: 'tvi tvi-sum', value: aggegrateModi.SUM },
  { name: 'avg', displayName: 'Average', icon: 'tvi tvi-average', value: aggegrateModi.AVG },
  { name: 'min', displayName: 'Minimum', icon: 'tvi tvi-min', value: aggegrateModi.MIN },
  { name: 'max', displayName: 'Maximum', icon: 'tvi tvi-max', value: aggegrateModi.MAX },
];
export const CHART_TYPES = [
  { name: 'LineChart', displayName: 'Lines', icon: 'fa fa-line-chart' },
  { name: 'AreaChart', displayName: 'Areas', icon: 'fa fa-area-chart' },
  { name: 'ColumnChart', displayName: 'Columns', icon: 'fa fa-bar-chart' },
];

/** Refers to fields by their short ids, and to options by their names. */
export interface GraphViewSettings {
  x?: string;
  y?: string[];
  /** The aggregation of each series, by position. */
  aggregations?: string[];
  interval?: string;
  type?: string;
}

export interface GraphSeries {
  name: string;
  identifier: string;
  color: string;
  /** Both are undefined for the count. */
  listElement?: ListElement;
  aggregation?: (typeof AGGREGATIONS)[number];
}

/**
 * The suffix keeps this identifier apart from those in readSelection, which end in a number.
 */
export const countOption: GraphSeries = { name: 'Count', identifier: 'tavrin-graph-element-count', color: '#0bb7ff' };

const dateCategories = ['Date', 'Created_at', 'Updated_at'];

export type GraphSelection = ReturnType<typeof readSelection>;

/** Returns the fields and options that the settings select, and defaults for missing settings. */
export function readSelection(settings: GraphViewSettings, listElements: ListElement[], ecMap: Readonly<Record<number, ElementCategory>>) {
  const isOf = (names: string[]) => (element: ListElement) => names.includes(getElementCategoryName(element, ecMap));
  // Reversed so that the default below is the last suitable field of the list. Filtering has made
  // a new array, so the order of listElements isn't touched.
  const xCandidates = listElements.filter(isOf([...dateCategories, 'Categories', 'Persons'])).reverse();
  const yCandidates = listElements.filter(isOf(['Number', 'Formula']));
  // A default is chosen only if no field is stored. If the stored field no longer exists, x stays
  // undefined and the user has to select another one.
  const x: ListElement | undefined = settings.x
    ? xCandidates.find(({ shortId }) => shortId === settings.x)
    : (xCandidates.find(({ elementcategory }) => !ecMap[elementcategory].isStatic) ?? xCandidates[0]);
  // An empty stored list stays empty and gets no default. Aggregations are looked up by the stored
  // position before missing fields are dropped: with fields a and b and aggregations "sum" and
  // "max", b keeps "max" even if a has been deleted. Identifiers and colours are assigned
  // afterwards, so b then gets index 0, and an identifier is valid only within one selection.
  const y = (settings.y ?? yCandidates.slice(0, 1).map(({ shortId }) => shortId))
    .flatMap((shortId, position) => {
      const listElement = yCandidates.find((candidate) => candidate.shortId === shortId);
      const aggregation = AGGREGATIONS.find(({ name }) => name === settings.aggregations?.[position]) ?? AGGREGATIONS[0];
      return listElement ? [{ name: listElement.name, listElement, aggregation }] : [];
    })
    .map((series, index) => ({
      ...series,
      identifier: `tavrin-graph-element-${index}`,
      color: categoryColors[index % categoryColors.length].colorHex,
    }));
  return {
    xCandidates,
    yCandidates,
    x,
    y,
    isDateAxis: Boolean(x && isOf(dateCategories)(x)),
    interval: INTERVALS.find(({ name }) => name === settings.interval) ?? INTERVALS[0],
    type: CHART_TYPES.find(({ name }) => name === settings.type) ?? CHART_TYPES[2],
  };
}
