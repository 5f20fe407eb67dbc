import { isEmpty, keyBy, maxBy } from 'lodash-es';
import type { ElementCategory, ElementCategoryName, ListElement, ListEntry, OrderTerm } from '../../records';
import { getUniversalMoment } from '../dates/universalMoment';
import { getPrimaryKey } from '../filters/entryMatchers';
import { type DoneCriterion, isTaskDone } from './tasks';

type Values = Readonly<Record<string, unknown>>;
type SortKey = string | number | boolean | null | undefined;

/** Contains a key and a direction for each valid order term. All directions except "desc" are ascending. */
export interface EntrySortingHandler {
  functions: ((entry: ListEntry) => SortKey)[];
  directions: string[];
}

interface SortingOptions {
  /** Defaults to the manual order. */
  orderBy?: readonly OrderTerm[] | OrderTerm | null;
  listElements: readonly ListElement[];
  elementcategories: readonly ElementCategory[];
  /** Needed for the column "taskIsDone". */
  taskData?: DoneCriterion | null;
  /** Needed for the column "sourceIndex". */
  sourceIndex?: number;
  /** The user's time zone, for days without a time. Only needed on the server, because devices use their own. */
  timezone?: string | null;
}

/* -------------------------------------------------------------------- keys */

/**
 * Converts dates to numbers. Days begin at midnight in the user's time zone. Timestamps are parsed by the browser, which is fast, and
 * days are cached, because they repeat.
 */
function makeDateReader(timezone?: string | null): (date: unknown) => number {
  const makeDate = getUniversalMoment(timezone);
  const known = new Map<unknown, number>();
  return (date) => {
    if (typeof date === 'string' && date.endsWith('Z')) return Date.parse(date);
    let time = known.get(date);
    if (time === undefined) {
      time = date ? makeDate(date as string).valueOf() : Number.NaN;
      known.set(date, time);
    }
    return time;
  };
}

/**
 * Combines a list of values into a single number or text. The largest number determines the order, and each further one counts a
 * hundredth.
 */
function mergeMembers(members: readonly unknown[]): SortKey {
  if (members.every((member) => typeof member === 'number')) {
    if (members.length === 1) return members[0];
    return [...members].sort((a, b) => b - a).reduce((sum, member, index) => sum + member / 100 ** index, 0);
  }
  return [...members].sort().join(',').toLowerCase();
}

function toSortKey(value: unknown): SortKey {
  if (typeof value === 'number') return value;
  if (typeof value === 'string') return value.toLowerCase();
  return Array.isArray(value) && value.length > 0 ? mergeMembers(value) : (value as SortKey);
}

const dateNames = new Set<ElementCategoryName>(['Date', 'Created_at', 'Updated_at']);
const listNames = new Set<ElementCategoryName>(['References', 'Subentries', 'Dependencies', 'Categories', 'Persons', 'Files']);
const displayNameColumns: Partial<Record<ElementCategoryName, string>> = {
  Created_by: 'created_by_displayname',
  Updated_by: 'updated_by_displayname',
};

/** Empty values come last in both directions. */
function makeElementKey(element: ListElement, category: ElementCategory, isDescending: boolean, timezone?: string | null) {
  const { name, isStatic, sortKey } = category;
  const column = isStatic ? (displayNameColumns[name] ?? sortKey) : `${element.uuid}_${sortKey}`;
  const defaultValue = isStatic ? undefined : element.businessData?.[sortKey];
  const lastNumber = isDescending ? Number.NEGATIVE_INFINITY : Number.POSITIVE_INFINITY;
  const lastText = isDescending ? '' : '\uffff';
  const read = (entry: Values) => {
    const value = entry[column];
    return value === undefined ? defaultValue : value;
  };

  if (name === 'Checkbox') return (entry: Values) => (read(entry) === true ? 1 : 0);
  if (name === 'Number' || name === 'Formula') return (entry: Values) => toSortKey(read(entry) ?? lastNumber);
  if (dateNames.has(name)) {
    const toTime = makeDateReader(timezone);
    return (entry: Values) => {
      const time = toTime((name === 'Created_at' && entry.origin_created_at) || read(entry));
      return Number.isNaN(time) ? lastNumber : time;
    };
  }
  if (!listNames.has(name)) {
    return (entry: Values) => {
      const value = read(entry);
      return value === undefined || value === null || value === '' ? lastText : toSortKey(value);
    };
  }

  const convert = makeListConversion(name, column, element);
  return (entry: Values) => {
    const value = read(entry);
    return isEmpty(value) ? lastNumber : toSortKey(convert(value, entry));
  };
}

function makeListConversion(name: ElementCategoryName, column: string, element: ListElement): (value: unknown, entry: Values) => unknown {
  if (name === 'Categories') {
    const positions = new Map(element.elementData?.predefinedCategories?.map(({ id }, index) => [id, index]));
    return (ids) => (ids as number[]).map((id) => positions.get(id) ?? -1);
  }
  if (name === 'References' || name === 'Dependencies') {
    return (_, entry) => ((entry[`${column}_sort`] ?? []) as Values[]).map(({ displayString }) => displayString).join(' ');
  }
  return (value) => value;
}

function makeColumnKey(column: string | undefined, { taskData, sourceIndex }: SortingOptions): (entry: Values) => SortKey {
  if (column === 'taskIsDone') {
    if (!taskData) {
      console.warn('Ordering by column "taskIsDone" requires taskData to be passed to getListEntrySortingHandler.');
      return () => false;
    }
    return (entry) => isTaskDone(entry, taskData);
  }
  if (column === 'sourceIndex') {
    if (sourceIndex === undefined) {
      console.error('Ordering by column "sourceIndex" requires sourceIndex to be passed to getListEntrySortingHandler.');
    }
    return () => sourceIndex;
  }
  if (column === 'sortOrder')
    return ({ sortOrder }) => (typeof sortOrder === 'string' ? Number.parseFloat(sortOrder) : (sortOrder as SortKey));
  return (entry) => toSortKey(entry[column as string]);
}

/** Returns the sort keys for the entries of one list. In the manual order, those with equal positions are sorted by uuid. */
export function getListEntrySortingHandler(options: SortingOptions): EntrySortingHandler {
  const { orderBy, listElements, elementcategories, timezone } = options;
  const records = Array.isArray(orderBy) ? orderBy : [orderBy || { column: 'sortOrder', direction: 'asc' }];
  const elementsById = keyBy(listElements, 'id');
  const elementsByShortId = keyBy(listElements, 'shortId');
  const categoriesById = keyBy(elementcategories, 'id');
  const handler: EntrySortingHandler = { functions: [], directions: [] };

  for (const record of records as OrderTerm[]) {
    const direction = (record.direction ?? '').toLowerCase();
    if (!Number.isFinite(record.elementId) && record.elementShortId === undefined) {
      handler.functions.push(makeColumnKey(record.column, options));
      // as compareInManualOrder
      if (record.column === 'sortOrder') {
        handler.functions.push(({ uuid }) => uuid);
        handler.directions.push(direction);
      }
    } else {
      const element = elementsById[record.elementId as number] ?? elementsByShortId[record.elementShortId as string];
      const category = element && categoriesById[element.elementcategory];
      if (!category) {
        console.warn('Field not found.', record);
        continue;
      }
      handler.functions.push(makeElementKey(element, category, direction === 'desc', timezone));
    }
    handler.directions.push(direction);
  }
  return handler;
}

/** Returns the sort keys for entries of several lists. Each list has its own order terms. */
export function getListEntrySortingHandlerForSources({
  sources,
  listElementsByListId,
  elementcategories,
  taskDataByListId,
  timezone,
}: {
  sources: readonly { listId: number; orderBy: readonly OrderTerm[] }[];
  listElementsByListId: Readonly<Record<number, readonly ListElement[]>>;
  elementcategories: readonly ElementCategory[];
  taskDataByListId?: Readonly<Record<number, DoneCriterion | null | undefined>> | null;
  timezone?: string | null;
}): EntrySortingHandler {
  const handlers = sources.map(({ listId, orderBy }, sourceIndex) =>
    getListEntrySortingHandler({
      orderBy,
      listElements: listElementsByListId[listId] ?? [],
      elementcategories,
      taskData: taskDataByListId?.[listId],
      sourceIndex,
      timezone,
    }),
  );
  const functionsByListId = new Map(sources.map(({ listId }, index) => [listId, handlers[index].functions]));

  const longest = maxBy(handlers, ({ functions }) => functions.length);
  return {
    functions: (longest?.functions ?? []).map((_, index) => (entry) => {
      const getKey = functionsByListId.get(entry.listId)?.[index];
      return getKey ? getKey(entry) : -1;
    }),
    directions: longest?.directions ?? [],
  };
}

/* ------------------------------------------------------------------- order */

/** Orders keys of different types. Without this, the position of an entry would depend on its neighbours. */
function getRank(key: unknown): number {
  if (key === undefined || key === null || Number.isNaN(key)) return 6;
  if (key === Number.POSITIVE_INFINITY) return 5;
  if (key === Number.NEGATIVE_INFINITY) return 0;
  return { boolean: 1, number: 2, string: 3 }[typeof key as string] ?? 4;
}

/** Compares in ascending order: false, true, numbers, texts by code units, missing values. */
export function compareSortKeys(one: SortKey, other: SortKey): number {
  if (one === other) return 0;
  if (typeof one === typeof other) {
    if (one! < other!) return -1;
    if (one! > other!) return 1;
  }
  return getRank(one) - getRank(other);
}

/** Compares two entries by all keys of the handler. */
export function compareEntries(one: ListEntry, other: ListEntry, { functions, directions }: EntrySortingHandler): number {
  for (const [index, getKey] of functions.entries()) {
    const difference = compareSortKeys(getKey(one), getKey(other));
    if (difference !== 0) return directions[index] === 'desc' ? -difference : difference;
  }
  return 0;
}

/** Returns the keys as numbers. Returns null if one is neither a number nor a boolean, or if there are both. */
function readNumbers<Entry extends ListEntry>(entries: readonly Entry[], getKey: EntrySortingHandler['functions'][number]) {
  const numbers = new Float64Array(entries.length);
  const type = entries.length && typeof getKey(entries[0]);
  if (type !== 'number' && type !== 'boolean') return null;
  for (let index = 0; index < numbers.length; index++) {
    const key = getKey(entries[index]);
    // convert false to 0 and true to 1
    numbers[index] = Number(key);
    if (typeof key !== type || Number.isNaN(key)) return null;
  }
  return numbers;
}

/**
 * Groups entries with the same key in linked lists, so that only the distinct keys are sorted, as plain numbers. This is much faster
 * than comparing entries.
 */
function sortByNumbers<Entry>(
  entries: readonly Entry[],
  keys: Float64Array,
  sign: number,
  compareEqual: ((one: number, other: number) => number) | null,
): Entry[] {
  const firstOfKey = new Map<number, number>();
  const next = new Int32Array(keys.length);
  for (let index = keys.length - 1; index >= 0; index--) {
    next[index] = firstOfKey.get(keys[index]) ?? -1;
    firstOfKey.set(keys[index], index);
  }
  const differentKeys = Float64Array.from(firstOfKey.keys()).sort();
  if (sign < 0) differentKeys.reverse();

  // allocate the full length, because a growing array is copied repeatedly
  const sorted = entries.slice();
  let count = 0;
  for (const key of differentKeys) {
    const first = firstOfKey.get(key) as number;
    if (!compareEqual || next[first] < 0) {
      for (let index = first; index >= 0; index = next[index]) sorted[count++] = entries[index];
      continue;
    }
    const equal: number[] = [];
    for (let index = first; index >= 0; index = next[index]) equal.push(index);
    for (const index of equal.sort(compareEqual)) sorted[count++] = entries[index];
  }
  return sorted;
}

function isInOrder(
  entries: readonly ListEntry[],
  { getKey, sign }: { getKey: EntrySortingHandler['functions'][number]; sign: number },
  { isDistinct = false } = {},
): boolean {
  let last = entries.length ? getKey(entries[0]) : undefined;
  for (let index = 1; index < entries.length; index++) {
    const key = getKey(entries[index]);
    if (key === last ? isDistinct : sign * compareSortKeys(last, key) > 0) return false;
    last = key;
  }
  return true;
}

/** Sorts the entries by the handler's keys, and keeps the order of equal ones. Returns the same array if it is already sorted. */
export function sortUnlessInOrder<Entry extends ListEntry>(
  entries: readonly Entry[],
  { functions, directions }: EntrySortingHandler,
): readonly Entry[] {
  const columns = functions.map((getKey, index) => {
    let keys: SortKey[] | undefined;
    return {
      getKey,
      /** computed when needed, because the later keys only matter for ties */
      getKeys: () => (keys ??= entries.map(getKey)),
      sign: directions[index] === 'desc' ? -1 : 1,
    };
  });
  // the other keys only matter for ties
  if (columns.length > 1 && isInOrder(entries, columns[0], { isDistinct: true })) return entries;
  // the sort is stable, so the last key can be skipped if the entries are already in its order
  for (let last = columns.at(-1); last && isInOrder(entries, last); last = columns.at(-1)) columns.pop();
  if (columns.length === 0) return entries;

  const [first, ...others] = columns;
  const compareOthers = (one: number, other: number) => {
    for (const { getKeys, sign } of others) {
      const keys = getKeys();
      const difference = compareSortKeys(keys[one], keys[other]);
      if (difference !== 0) return sign * difference;
    }
    return 0;
  };
  // The first key is usually a number, and almost always sufficient.
  const numbers = readNumbers(entries, first.getKey);
  if (numbers) return sortByNumbers(entries, numbers, first.sign, others.length > 0 ? compareOthers : null);
  const firstKeys = first.getKeys();
  const rows = entries.map((entry, index) => ({ entry, index, key: firstKeys[index] }));
  rows.sort((one, other) => first.sign * compareSortKeys(one.key, other.key) || compareOthers(one.index, other.index));
  return rows.map(({ entry }) => entry);
}

/** Like `sortUnlessInOrder`, but always returns a new array. */
export function sortListEntries<Entry extends ListEntry>(entries: readonly Entry[], handler: EntrySortingHandler): Entry[] {
  const sorted = sortUnlessInOrder(entries, handler);
  return sorted === entries ? entries.slice() : (sorted as Entry[]);
}

/** Entries without an id from the server come last. */
const idOf = ({ id }: ListEntry) => id ?? Number.MAX_SAFE_INTEGER;

/** Returns the index of an entry among sorted ones. Entries with equal keys are ordered by id. */
export function findPlaceInOrder<Entry extends ListEntry>(sorted: readonly Entry[], entry: Entry, handler: EntrySortingHandler): number {
  const isBefore = (other: Entry) => (compareEntries(other, entry, handler) || idOf(other) - idOf(entry)) <= 0;
  let [low, high] = [0, sorted.length];
  while (low < high) {
    const middle = (low + high) >> 1;
    if (isBefore(sorted[middle])) low = middle + 1;
    else high = middle;
  }
  return low;
}

/** Returns the key under which entries store the main value of a field. */
export function getPrimaryColumn({
  listElement,
  elementcategory,
}: {
  listElement: Pick<ListElement, 'uuid'>;
  elementcategory: ElementCategory;
}): string {
  if (elementcategory.isStatic) return elementcategory.sortKey;
  const primaryKey = getPrimaryKey(elementcategory);
  if (!primaryKey) throw new Error('Primary key not found');
  return `${listElement.uuid}_${primaryKey}`;
}
