/** Groups the entries of many lists, and builds trees of groups. Used by both chart views and by the chart widget. */
import { memoize, orderBy as sortByValue } from 'lodash-es';
import type { VirtualElement } from '../../collection/contracts';
import { type Moment, moment } from '../../shared/dateTime';
import type { List, ListEntry, Organization, User, Workspace } from '../../shared/records';
import { sumUp } from '../../shared/utils/sums';

export const NO_VALUE_KEY = '_NO_VALUE_KEY_';
export const UNASSIGNED_USER_ID = -1;

export interface ChartCategory {
  key: string;
  name: string;
  colorHex?: string;
}

/** Something to group or measure by: a virtual element, or the entry's list, its organization or the count. */
export interface ChartElement {
  key: string;
  name: string;
  kind: 'list' | 'organization' | 'count' | 'categories' | 'date' | 'persons' | 'number';
  iconClassNames: string;
  categories?: readonly ChartCategory[];
  virtualElement?: VirtualElement;
}

/** An entry with its values stored under the keys of virtual elements. */
export type VirtualEntry = Pick<ListEntry, 'uuid' | 'listId'> & {
  [key: `${string}_persons`]: readonly number[] | null | undefined;
  [key: `${string}_number`]: number | null | undefined;
  [key: `${string}_date` | `${string}_endDate`]: string | null | undefined;
  [key: `${string}_categories`]: readonly (string | null)[] | undefined;
};

export const dateGroups = {
  UNSCHEDULED: { translateId: 'CALENDAR_VIEW.ENTRIES_PANEL.MODI.UNDATED', colorHex: '#222', sortOrder: 1 },
  OVERDUE: { translateId: 'OVERDUE', colorHex: '#e63b35', sortOrder: 2 },
  DUE_THIS_WEEK: { translateId: 'DUE_THIS_WEEK', colorHex: '#007aff', sortOrder: 3 },
  FUTURE: { translateId: 'FUTURE', colorHex: '#34b107', sortOrder: 4 },
} as const;
export type DateGroupKey = keyof typeof dateGroups;

export type ChartUser = Pick<User, 'id'> & Partial<User>;

export interface ChartTotals {
  /** The count or the workload, depending on the chart's settings. */
  aggregation: number;
  countAggregation: number;
  workloadAggregation: number;
  aggregationDisplayString: string;
  /** The selected number as text. The subtitle contains the other one. */
  titleForSunburst: string;
  subtitleForSunburst: string;
}

export interface ChartGroup extends ChartTotals {
  key: string | number;
  element: ChartElement;
  name: string;
  entries: VirtualEntry[];
  /** At most one of the following five is set. */
  user?: ChartUser;
  category?: ChartCategory;
  list?: Pick<List, 'name'> & Partial<List>;
  dateGroup?: (typeof dateGroups)[DateGroupKey];
  organization?: Pick<Organization, 'name'>;
  subgroups: ChartGroup[];
}

type ById<Value> = Readonly<Record<number, Value | undefined>>;
export type Translate = (id: string, values?: object) => string;

export interface GroupingContext {
  translate: Translate;
  formatHours(hours: number): string;
  /** The start of the day on which the view was opened. */
  today: Moment;
  aggregateBy: ChartElement;
  workloadElement: ChartElement | undefined;
  /** Counts an entry in the group of each of its categories, and not only in that of the first. */
  countsEveryCategory?: boolean;
  usersById: ById<ChartUser>;
  /** Called with the id of a person who is not in `usersById`. */
  loadUser(id: number): void;
  listsById: ById<List>;
  workspacesById: ById<Pick<Workspace, 'organizationId'>>;
  organizationsById: ById<Pick<Organization, 'name'>>;
}

export const getEndOfThisWeek = (today: Moment) => today.clone().add(6, 'days').endOf('day');

/** An entry counts where it begins, but one that has begun before today is only overdue if it has ended. */
export function getDateGroupKey(date: string | null | undefined, endDate: string | null | undefined, today: Moment): DateGroupKey {
  if (!date) return 'UNSCHEDULED';
  if (moment(date).isAfter(getEndOfThisWeek(today))) return 'FUTURE';
  return [date, endDate ?? date].every((each) => moment(each).isBefore(today)) ? 'OVERDUE' : 'DUE_THIS_WEEK';
}

/** Sorts categories as in their field, dates from none to the future, and everything else by id. "No value" comes first. */
export function orderByForBars({ key, element, category, user, dateGroup }: ChartGroup): number {
  if (category) return element.categories?.indexOf(category) ?? -1;
  return user?.id ?? dateGroup?.sortOrder ?? (key === NO_VALUE_KEY ? -1 : Number(key));
}

export interface GroupOrder {
  orderBy: (group: ChartGroup) => number;
  direction: 'asc' | 'desc';
}
export const largestFirst: GroupOrder = { orderBy: ({ aggregation }) => aggregation, direction: 'desc' };
export const naturalOrder: GroupOrder = { orderBy: orderByForBars, direction: 'asc' };

export const isSameGroup = (one: ChartGroup, other: ChartGroup | undefined) =>
  one.key === other?.key && one.element.key === other.element.key;

export function makeGrouping(context: GroupingContext) {
  const {
    translate,
    formatHours,
    today,
    aggregateBy,
    workloadElement,
    countsEveryCategory,
    usersById,
    loadUser,
    listsById,
    workspacesById,
    organizationsById,
  } = context;
  const isCounting = aggregateBy.kind === 'count';
  const getDateKey = memoize(
    (date: string | null | undefined, endDate: string | null | undefined) => getDateGroupKey(date, endDate, today),
    (...dates) => dates.join(),
  );
  const getCountText = memoize((count: number) => translate('ENTRIES_COUNT', { count, entryType: 'task' }));
  const notFound = { name: translate('ERRORS.NOT_FOUND.NAME') };
  const unassignedName = translate('WIKI_VIEW.UNASSIGNED');
  const unassigned = { id: UNASSIGNED_USER_ID, fullname: unassignedName, username: unassignedName.toLowerCase(), initials: '-' };

  function sumUpField(entries: readonly VirtualEntry[], element: ChartElement | undefined) {
    if (!element) return 0;
    const valueKey = `${element.key}_number` as const;
    return sumUp(entries.map((entry) => Number(entry[valueKey]) || 0));
  }

  function getTotals(entries: readonly VirtualEntry[]): ChartTotals {
    const workloadAggregation = sumUpField(entries, isCounting ? workloadElement : aggregateBy);
    const [countText, workloadText] = [getCountText(entries.length), formatHours(workloadAggregation)];
    return {
      aggregation: isCounting ? entries.length : workloadAggregation,
      countAggregation: entries.length,
      workloadAggregation,
      aggregationDisplayString: `${workloadText} (${countText})`,
      titleForSunburst: isCounting ? countText : workloadText,
      subtitleForSunburst: isCounting ? workloadText : countText,
    };
  }

  /**
   * Groups the entries by key. Ties are later broken by the order of keys in this record: integers ascending, then the others as
   * inserted.
   */
  function distribute(entries: readonly VirtualEntry[], { key, kind }: ChartElement) {
    const byKey: Record<string, VirtualEntry[]> = Object.create(null);
    const add = (groupKey: string | number, entry: VirtualEntry) => {
      byKey[groupKey] ??= [];
      byKey[groupKey].push(entry);
    };
    const [personsKey, categoriesKey] = [`${key}_persons`, `${key}_categories`] as const;
    const numberKey = `${aggregateBy.key}_number` as const;

    /** Adds a copy to the group of each value, with only that value and an equal share of the workload. */
    function addForEachValue(entry: VirtualEntry, valuesKey: typeof personsKey | typeof categoriesKey) {
      const values = entry[valuesKey] ?? [];
      if (values.length <= 1) return add(values[0] ?? NO_VALUE_KEY, entry);
      const share = isCounting ? {} : { [numberKey]: (Number(entry[numberKey]) || 0) / values.length };
      for (const value of values) add(value ?? NO_VALUE_KEY, { ...entry, [valuesKey]: [value], ...share });
    }
    function getOrganizationKey({ listId }: VirtualEntry) {
      const organizationId = workspacesById[listsById[listId]?.workspaceId ?? -1]?.organizationId;
      return organizationId && organizationsById[organizationId] ? organizationId : NO_VALUE_KEY;
    }

    const adders: Partial<Record<ChartElement['kind'], (entry: VirtualEntry) => void>> = {
      list: (entry) => add(entry.listId, entry),
      organization: (entry) => add(getOrganizationKey(entry), entry),
      categories: (entry) =>
        countsEveryCategory ? addForEachValue(entry, categoriesKey) : add(entry[categoriesKey]?.[0] ?? NO_VALUE_KEY, entry),
      date: (entry) => add(getDateKey(entry[`${key}_date`], entry[`${key}_endDate`]), entry),
      persons: (entry) => addForEachValue(entry, personsKey),
    };
    const addEntry = adders[kind];
    if (!addEntry) throw new Error('Group by not supported');
    for (const entry of entries) addEntry(entry);
    return byKey;
  }

  function describe(element: ChartElement, key: string): Pick<ChartGroup, 'key' | 'name'> & Partial<ChartGroup> {
    if (element.kind === 'categories') {
      const category = element.categories?.find((candidate) => candidate.key === key) ?? {
        key: NO_VALUE_KEY,
        name: translate('NO_VALUE_FOR_ELEMENT', { element: element.name }),
        colorHex: '#222',
      };
      return { key, name: category.name, category };
    }
    if (element.kind === 'date') {
      const dateGroup = dateGroups[key as DateGroupKey];
      return { key, name: translate(dateGroup.translateId), dateGroup };
    }
    const id = Number(key);
    const groupKey = key === NO_VALUE_KEY ? key : id;
    if (element.kind === 'persons') {
      if (key !== NO_VALUE_KEY && !usersById[id]) loadUser(id);
      const user: ChartUser = usersById[id] ?? unassigned;
      return { key: groupKey, name: user.fullname || user.displayname || '', user };
    }
    const resource = (element.kind === 'list' ? listsById : organizationsById)[id] ?? notFound;
    return { key: groupKey, name: resource.name, [element.kind]: resource };
  }

  function getGroups(entries: readonly VirtualEntry[], groupBy: ChartElement, { orderBy, direction } = largestFirst): ChartGroup[] {
    const groups = Object.entries(distribute(entries, groupBy)).map(([key, members]) => ({
      ...describe(groupBy, key),
      ...getTotals(members),
      element: groupBy,
      entries: members,
      subgroups: [],
    }));
    return sortByValue(groups, orderBy, direction);
  }

  /** Entries below a person's group contain only that person's share of the workload. */
  function getGroupsWithSubgroups(entries: readonly VirtualEntry[], levels: readonly ChartElement[], order = largestFirst): ChartGroup[] {
    if (levels.length === 0) return [];
    return getGroups(entries, levels[0], order).map((group) => ({
      ...group,
      subgroups: getGroupsWithSubgroups(group.entries, levels.slice(1), order),
    }));
  }

  return { getTotals, getGroups, getGroupsWithSubgroups };
}
export type Grouping = ReturnType<typeof makeGrouping>;
