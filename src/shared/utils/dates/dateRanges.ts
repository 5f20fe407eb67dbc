import { dateTimeFilterModi } from '../../constants/filters';
import { startOfTheWeekValues } from '../../constants/formats';
import type { Moment, MomentInput } from '../../dateTime';
import type { DateFilterModus } from '../../records';
import { isDayDate } from './dates';
import { getUniversalMoment } from './universalMoment';

/** Null means that the range is open on that side. */
export interface DateRange {
  from: Moment | null;
  to: Moment | null;
}

type StartOfTheWeek = (typeof startOfTheWeekValues)[keyof typeof startOfTheWeekValues];

interface DateFilter {
  dateFilterType: DateFilterModus;
  timezone?: string | null;
  startOfTheWeek?: StartOfTheWeek;
  dateFrom?: MomentInput;
  dateTo?: MomentInput;
}

type Unit = 'day' | 'week' | 'month' | 'year';

const relative: Partial<Record<DateFilterModus, [unit: Unit, distance: number]>> = {
  [dateTimeFilterModi.YESTERDAY]: ['day', -1],
  [dateTimeFilterModi.TODAY]: ['day', 0],
  [dateTimeFilterModi.TOMORROW]: ['day', 1],
  [dateTimeFilterModi.LAST_WEEK]: ['week', -1],
  [dateTimeFilterModi.THIS_WEEK]: ['week', 0],
  [dateTimeFilterModi.NEXT_WEEK]: ['week', 1],
  [dateTimeFilterModi.LAST_MONTH]: ['month', -1],
  [dateTimeFilterModi.THIS_MONTH]: ['month', 0],
  [dateTimeFilterModi.NEXT_MONTH]: ['month', 1],
  [dateTimeFilterModi.LAST_YEAR]: ['year', -1],
  [dateTimeFilterModi.THIS_YEAR]: ['year', 0],
  [dateTimeFilterModi.NEXT_YEAR]: ['year', 1],
};

/** Returns the range that a date filter currently selects, or null if the filter is unknown. */
export function buildDateRange({
  dateFilterType,
  timezone,
  startOfTheWeek = startOfTheWeekValues.MONDAY,
  dateFrom,
  dateTo,
}: DateFilter): DateRange | null {
  const { EVERYTIME, EMPTY, FILLED, CUSTOM, OVERDUE, UPCOMING } = dateTimeFilterModi;
  if (dateFilterType === EVERYTIME || dateFilterType === EMPTY || dateFilterType === FILLED) return { from: null, to: null };

  const makeDate = getUniversalMoment(timezone);
  const now = makeDate();
  if (dateFilterType === CUSTOM) {
    const to = dateTo ? makeDate(dateTo) : null;
    // periods are stored as days, of which the last one is included; earlier ones and those of API clients can have timestamps
    return { from: dateFrom ? makeDate(dateFrom) : null, to: isDayDate(dateTo) && to ? to.endOf('day') : to };
  }
  if (dateFilterType === OVERDUE) return { from: null, to: now.subtract(1, 'day').endOf('day') };
  if (dateFilterType === UPCOMING) return { from: now.endOf('day'), to: null };

  const [unit, distance] = relative[dateFilterType] ?? [];
  if (!unit || distance === undefined) {
    console.error('Unsupported date filter type', dateFilterType);
    return null;
  }
  // start at the beginning of the current unit, so that the range contains whole months
  const from = unit === 'week' ? startOfWeek(now, startOfTheWeek) : now.startOf(unit);
  from.add(distance, unit);
  return { from, to: from.clone().add(1, unit).subtract(1, 'day').endOf('day') };
}

export function startOfWeek(now: Moment, { isoWeekday }: StartOfTheWeek = startOfTheWeekValues.MONDAY): Moment {
  return now.subtract((7 - isoWeekday + now.isoWeekday()) % 7, 'days').startOf('day');
}
