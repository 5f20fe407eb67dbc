/** From a group of a chart back to the entries behind it. */
import { dateTimeFilterModi, filterTermModi } from '../../shared/constants/filters';
import type { Moment } from '../../shared/dateTime';
import type { FilterTerm } from '../../shared/records';
import { type ChartGroup, type DateGroupKey, getEndOfThisWeek, NO_VALUE_KEY } from './grouping';

const { EQUALS, CONTAINS } = filterTermModi;

export const makeDateTerm = (elementKey: string, dateType: FilterTerm['dateType'], from?: Moment, to?: Moment): FilterTerm => ({
  elementKey,
  modus: null,
  negated: false,
  dateType,
  ...(from && { dateFrom: from.toISOString() }),
  ...(to && { dateTo: to.toISOString() }),
});

/** The term over virtual elements that a group's entries match. Lists and organizations have none: they choose sources. */
export function getVirtualTermForGroup({ key, element }: ChartGroup, today: Moment): FilterTerm | null {
  const term = { elementKey: element.key, negated: false };
  const values = key === NO_VALUE_KEY ? [] : [key as number];
  if (element.kind === 'categories') return { ...term, modus: EQUALS, filterCategories: values };
  if (element.kind === 'persons') return { ...term, modus: values.length > 0 ? CONTAINS : EQUALS, filterPersons: values };
  if (element.kind !== 'date') return null;

  const { EMPTY, OVERDUE, CUSTOM } = dateTimeFilterModi;
  return {
    UNSCHEDULED: makeDateTerm(element.key, EMPTY),
    OVERDUE: makeDateTerm(element.key, OVERDUE),
    DUE_THIS_WEEK: makeDateTerm(element.key, CUSTOM, today, getEndOfThisWeek(today)),
    FUTURE: makeDateTerm(element.key, CUSTOM, today.clone().add(7, 'days')),
  }[key as DateGroupKey];
}

/** Such a group also holds all entries of the lists that lack the field. */
export const isGroupWithoutValue = ({ key, dateGroup }: ChartGroup) => key === NO_VALUE_KEY || (dateGroup && key === 'UNSCHEDULED');
