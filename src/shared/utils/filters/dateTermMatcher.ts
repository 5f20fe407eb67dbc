import { dateTimeFilterModi } from '../../constants/filters';
import { internalDateFormat, startOfTheWeekValues } from '../../constants/formats';
import type { Moment } from '../../dateTime';
import type { CurrentUser, DateFilterModus, FilterTerm, ListElement } from '../../records';
import { buildDateRange } from '../dates/dateRanges';
import { getLastMoment } from '../dates/dates';
import { getUniversalMoment } from '../dates/universalMoment';
import { entryValueKey } from '../entries/entryValue';

type Values = Readonly<Record<string, unknown>>;
type InstantTest = (date: string) => boolean;

const isStamp = (date: unknown) => typeof date === 'string' && date.length === 24 && date[4] === '-' && date[23] === 'Z';
const isDay = (date: unknown) => typeof date === 'string' && date.length === 10 && date[4] === '-' && date[7] === '-';
const toStamp = (seconds: number) => new Date(seconds * 1000).toISOString();

/**
 * Compares stored dates with a limit in whole seconds. Timestamps and days are compared as texts, because this runs for every entry.
 * Only other formats are parsed.
 */
function makeBoundTest(bound: Moment, side: 'notBefore' | 'notAfter', timezone?: string | null): InstantTest {
  const seconds = bound.unix();
  const makeDate = getUniversalMoment(timezone);
  const day = bound.clone().startOf('day');

  if (side === 'notAfter') {
    const [nextStamp, lastDay] = [toStamp(seconds + 1), day.format(internalDateFormat)];
    return (date) => {
      if (isStamp(date)) return date < nextStamp;
      return isDay(date) ? date <= lastDay : makeDate(date).unix() <= seconds;
    };
  }
  if (day.unix() < seconds) day.add(1, 'day');
  const [firstStamp, firstDay] = [toStamp(seconds), day.format(internalDateFormat)];
  return (date) => {
    if (isStamp(date)) return date >= firstStamp;
    return isDay(date) ? date >= firstDay : makeDate(date).unix() >= seconds;
  };
}

/** Returns a function that checks whether a date lasts until the limit or longer. One that ends at that very moment does not. */
function makeEndTest(element: Pick<ListElement, 'uuid'>, bound: Moment, isNotBefore: InstantTest, timezone?: string | null) {
  const [endKey, durationKey, hasTimeKey] = (['endDate', 'duration', 'hasTime'] as const).map((part) => entryValueKey(element, part));
  const boundStamp = toStamp(bound.unix());
  return (entry: Values, start: string): boolean => {
    const duration = entry[durationKey] as string | null | undefined;
    if (!duration) {
      const end = (entry[endKey] as string | null) || start;
      return isNotBefore(end) && !(end === boundStamp && start < end && entry[hasTimeKey]);
    }
    // computing the end takes a thousand times as long as a comparison
    if (/^[1-9]/.test(duration) && isNotBefore(start)) return true;
    const last = getLastMoment({ listEntry: entry, listElement: element, timezone });
    return last.isValid() && isNotBefore(last.toISOString());
  };
}

/**
 * Returns a function that checks whether the date of an entry overlaps the range of the filter. `element` is the field, if its dates
 * can have an end.
 */
export function makeDateTest({
  term,
  valueKey,
  element,
  currentUser,
}: {
  term: FilterTerm;
  valueKey: string;
  element: Pick<ListElement, 'uuid'> | null;
  currentUser: Pick<CurrentUser, 'timezone' | 'settings'> | null;
}): (entry: Values) => boolean {
  const { EVERYTIME, EMPTY, FILLED } = dateTimeFilterModi;
  const modus: DateFilterModus = term.dateType ?? EVERYTIME;
  if (modus === EVERYTIME) return () => true;
  if (modus === EMPTY) return (entry) => !entry[valueKey];
  if (modus === FILLED) return (entry) => Boolean(entry[valueKey]);

  const timezone = currentUser?.timezone;
  const startOfTheWeek = Object.values(startOfTheWeekValues).find(({ id }) => id === currentUser?.settings?.startOfTheWeek);
  const range = buildDateRange({ timezone, startOfTheWeek, dateFilterType: modus, dateFrom: term.dateFrom, dateTo: term.dateTo });
  const from = range?.from?.isValid() ? range.from : null;
  const to = range?.to?.isValid() ? range.to : null;
  if ((!from && !to) || (from && to && from.isAfter(to))) return () => false;

  const isNotAfter = to && makeBoundTest(to, 'notAfter', timezone);
  const isNotBefore = from && makeBoundTest(from, 'notBefore', timezone);
  const endsInTime =
    isNotBefore && (element ? makeEndTest(element, from, isNotBefore, timezone) : (_: Values, start: string) => isNotBefore(start));
  return (entry) => {
    const start = entry[valueKey] as string | null | undefined;
    if (!start) return false;
    return (!isNotAfter || isNotAfter(start)) && (!endsInTime || endsInTime(entry, start));
  };
}
