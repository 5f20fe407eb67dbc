/** Builds the filter that finds the entries of a chart's group. */
import { uniqBy } from 'lodash-es';
import { dateTimeFilterModi, filterTermModi } from '../../shared/constants/filters';
import type { Moment } from '../../shared/dateTime';
import type { FilterTerm, FilterTree } from '../../shared/records';
import { toDayString } from '../../shared/utils/dates/dates';
import { type ChartGroup, type DateGroupKey, getEndOfThisWeek, NO_VALUE_KEY, type VirtualEntry } from './grouping';

const { EQUALS, CONTAINS } = filterTermModi;

/** The range consists of whole days. */
export const makeDateTerm = (elementKey: string, dateType: FilterTerm['dateType'], from?: Moment, to?: Moment): FilterTerm => ({
  elementKey,
  modus: null,
  negated: false,
  dateType,
  ...(from && { dateFrom: toDayString(from) }),
  ...(to && { dateTo: toDayString(to) }),
});

const not = (term: FilterTerm): FilterTerm => ({ ...term, negated: true });

/**
 * `ofCategory`: use CONTAINS if an entry counts in each of its categories. `ofNothing`: use EMPTY if the user can read and edit the
 * term.
 */
interface GroupModi {
  ofCategory: FilterTerm['modus'];
  ofNothing: FilterTerm['modus'];
}

/** Returns the filter terms for a group. Lists and organizations have none, because they select sources instead. */
export function getVirtualTermsForGroup(
  { key, element }: ChartGroup,
  today: Moment,
  { ofCategory, ofNothing }: GroupModi = { ofCategory: EQUALS, ofNothing: EQUALS },
): FilterTerm[] {
  const term = { elementKey: element.key, negated: false };
  const isNothing = key === NO_VALUE_KEY;
  const values = isNothing ? [] : [key as number];
  if (element.kind === 'categories') return [{ ...term, modus: isNothing ? ofNothing : ofCategory, filterCategories: values }];
  if (element.kind === 'persons') return [{ ...term, modus: isNothing ? ofNothing : CONTAINS, filterPersons: values }];
  if (element.kind !== 'date') return [];

  // An entry counts in one group, while a date filter matches all entries that extend into its range.
  const { EMPTY, OVERDUE, CUSTOM } = dateTimeFilterModi;
  const makeTerm = (dateType: FilterTerm['dateType'], from?: Moment, to?: Moment) => makeDateTerm(element.key, dateType, from, to);
  const endOfThisWeek = getEndOfThisWeek(today);
  return {
    UNSCHEDULED: [makeTerm(EMPTY)],
    OVERDUE: [makeTerm(OVERDUE), not(makeTerm(CUSTOM, today))],
    DUE_THIS_WEEK: [makeTerm(CUSTOM, today, endOfThisWeek)],
    FUTURE: [makeTerm(CUSTOM, today.clone().add(7, 'days')), not(makeTerm(CUSTOM, today, endOfThisWeek))],
  }[key as DateGroupKey];
}

/**
 * An entry with several categories counts in the group of its first one. Filters ignore the order, so this one lists each set of
 * categories that occurs in the group. It also finds entries with the same set in another order, see `isCountedIn`.
 */
export function getVirtualFilterForGroup(group: ChartGroup, entries: readonly VirtualEntry[], today: Moment): FilterTree {
  const { key, element } = group;
  const TERMS = getVirtualTermsForGroup(group, today);
  if (element.kind !== 'categories' || key === NO_VALUE_KEY) return { AND: { TERMS } };

  const several = entries.flatMap((entry) => {
    const keys = entry[`${element.key}_categories`] ?? [];
    return keys.length > 1 && keys[0] === key && keys.every((each) => each !== null) ? [keys.toSorted()] : [];
  });
  const sets = uniqBy(several, (keys) => JSON.stringify(keys));
  if (sets.length === 0) return { AND: { TERMS } };
  return { AND: { OR: { TERMS: [...TERMS, ...sets.map((filterCategories) => ({ ...TERMS[0], filterCategories }))] } } };
}

export const isCountedIn = ({ key, element }: ChartGroup, entry: VirtualEntry) =>
  element.kind !== 'categories' || (entry[`${element.key}_categories`]?.[0] ?? NO_VALUE_KEY) === key;

/** Such a group also contains all entries of lists that lack the field. */
export const isGroupWithoutValue = ({ key, dateGroup }: ChartGroup) => key === NO_VALUE_KEY || (dateGroup && key === 'UNSCHEDULED');
