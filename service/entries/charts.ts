/*
 * Groups the live, filtered entries of a list by one field and works out a figure per series for
 * each group. Date fields are grouped by the start of an interval in the caller's timezone, option
 * and person fields by record id. Entries pass the live check and the filter before they are
 * grouped, and the groups are sorted before the series are evaluated. An axis field of another
 * type is rejected before any grouping starts.
 */
import { sortBy } from 'lodash-es';
import { startOfTheWeekValues } from '../../src/shared/constants/formats';
import type { Stamp } from '../../src/shared/records';
import { CODES, type FilterTree, type GraphData, type List, type ListElement, type ListEntry } from '../../src/shared/records';
import { startOfWeek } from '../../src/shared/utils/dates/dateRanges';
import { getUniversalMoment } from '../../src/shared/utils/dates/universalMoment';
import { getPrimaryColumn } from '../../src/shared/utils/entries/sorting';
import { sumUp } from '../../src/shared/utils/sums';
import { filterEntries, isLive } from '../../src/shared/utils/views/listData';
import { caller } from '../http/caller';
import { failure, found } from '../http/errors';
import { categoryOf, isOfCategory } from '../lists/elements';
import { listRowsOf } from './responses';

export interface ChartAxis {
  elementId: number;
  /**
   * Null or absent means `day`. Has an effect only when the axis is a date field.
   */
  aggregateInterval?: 'day' | 'week' | 'month' | 'year' | null;
}
export interface ChartSeries {
  elementId: number | 'COUNT';
  /**
   * Null, absent and unknown modes all end up as a sum.
   */
  aggregateModus?: string | null;
  /** Key of the value in a point. */
  identifier: string;
}

interface Group {
  /**
   * Start of the interval as an ISO string for dates, the record id for options and people, and
   * null for entries that have none of these.
   */
  key: string | number | null;
  name: string;
  /** Position of an option in its field. */
  place: number;
}

/** The value of a field, or a column. */
const valueIn = (entry: ListEntry, key: string): unknown => Reflect.get(entry, key);

const { SUM, AVG, MIN, MAX } = CODES.aggregateModi;
const aggregations: Record<string, (numbers: number[]) => number> = {
  [SUM]: sumUp,
  // Without the length check, an empty group would give 0 / 0, which is NaN.
  [AVG]: (numbers) => (numbers.length ? sumUp(numbers) / numbers.length : 0),
  // Starts from the first number, since starting from 0 would turn the minimum of 3 and 5 into 0.
  // No numbers give 0.
  [MIN]: (numbers) => numbers.reduce((best, number) => Math.min(best, number), numbers[0] ?? 0),
  [MAX]: (numbers) => numbers.reduce((best, number) => Math.max(best, number), numbers[0] ?? 0),
};

/** Points of a chart: entries of the same day, week, month or year, with the same option or the same person. */
export function chartData(list: List, filter: FilterTree | null | undefined, axis: ChartAxis, series: readonly ChartSeries[]): GraphData {
  const data = listRowsOf(list);
  const elements = Object.values(data.listElementsByUuid);
  const columnOf = (element: ListElement) => getPrimaryColumn({ listElement: element, elementcategory: categoryOf(element) });
  const find = (elementId: number) => found(elements.find(({ id }) => id === elementId));
  const element = find(axis.elementId);
  const column = columnOf(element);
  const isDate = isOfCategory('Date', 'Created_at', 'Updated_at')(element);
  if (!isDate && !isOfCategory('Categories', 'Persons')(element))
    throw failure('API_VALIDATION_FAILED', 'A chart cannot stand on this type of field.');

  const { timezone, settings } = caller().user ?? {};
  const makeDate = getUniversalMoment(timezone);
  const weekStart = Object.values(startOfTheWeekValues).find(({ id }) => id === settings?.startOfTheWeek);
  const interval = axis.aggregateInterval ?? 'day';
  // Stays empty for a field without predefined options, so its groups share place 0 and are
  // ordered by name alone.
  const places = new Map(element.elementData.predefinedCategories?.map(({ id }, place) => [id, place]));
  /** Options and people are told apart by id, since two of them can have the same name. */
  function groupsOf(entry: ListEntry): Group[] {
    if (isDate) {
      const date = valueIn(entry, column) as Stamp | null | undefined;
      // Entries without a date belong to no group, but they still count in `total` and
      // `filteredTotal`.
      if (!date) return [];
      const day = makeDate(date);
      // With `month`, 5 March and 20 March both yield the start of 1 March in the user's timezone,
      // and so the same key.
      const start = (interval === 'week' ? startOfWeek(day, weekStart) : day.startOf(interval)).toISOString();
      return [{ key: start, name: start, place: 0 }];
    }
    const records = (valueIn(entry, `${column}_sort`) ?? []) as { id: number; name?: string; displayname?: string }[];
    // Place -1 sorts this group before the options, whose places start at 0.
    if (records.length === 0) return [{ key: null, name: '', place: -1 }];
    // An entry with two options joins both groups, so the counts of the groups can add up to more
    // than `filteredTotal`.
    return records.map(({ id, name, displayname }) => ({ key: id, name: name ?? displayname ?? '', place: places.get(id) ?? 0 }));
  }

  const live = data.listEntries.filter(isLive);
  const matching = filterEntries(data, live, filter ?? null);
  const groups = new Map<Group['key'], Group & { entries: ListEntry[] }>();
  for (const entry of matching) {
    for (const group of groupsOf(entry)) {
      // `push` returns the new length, which is at least 1, so the condition holds only while the
      // key has no group yet.
      if (!groups.get(group.key)?.entries.push(entry)) groups.set(group.key, { ...group, entries: [entry] });
    }
  }

  const valueOf = (entries: readonly ListEntry[], { elementId, aggregateModus }: ChartSeries) => {
    if (elementId === 'COUNT') return entries.length;
    const key = columnOf(find(elementId));
    // Missing values become NaN and are dropped, so they don't weigh on an average: 4, null and 8
    // give 6, not 4.
    const numbers = entries.map((entry) => Number.parseFloat(String(valueIn(entry, key)))).filter((number) => !Number.isNaN(number));
    return (aggregations[aggregateModus ?? SUM] ?? sumUp)(numbers);
  };
  // Dates all have place 0 and ISO names, so sorting by name puts them in time order. The first
  // and last of them serve as minimum and maximum below.
  const sorted = sortBy([...groups.values()], 'place', ({ name }) => name.toLowerCase());
  const dates = isDate ? sorted.map(({ name }) => name) : [];
  return {
    list,
    total: live.length,
    filteredTotal: matching.length,
    graphData: sorted.map(({ name, entries }) => ({
      ...(isDate ? { date: name } : { groupName: name }),
      ...Object.fromEntries(series.map((one) => [one.identifier, valueOf(entries, one)])),
    })),
    minAndMaxValues: { min: dates[0] ?? null, max: dates.at(-1) ?? null },
  };
}
