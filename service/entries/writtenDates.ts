import { type Moment, moment } from '../../src/shared/dateTime';
import { getUniversalMoment } from '../../src/shared/utils/dates/universalMoment';
import { caller } from '../http/caller';

/** Formats a date as entries store it: as a day if the field has no time. */
export const written = (date: Moment, hasTime: boolean): string => (hasTime ? date.toISOString() : date.format('YYYY-MM-DD'));

/**
 * The same for a date that was moved from `former`. Entries have no dates after the year 9999. People write its last day for an open end, so
 * that stays where it is.
 */
export function writtenMoved(date: Moment, hasTime: boolean, former: string): string {
  const isTooLate = Math.max(date.year(), moment.utc(date).year()) > 9999;
  return isTooLate ? former : written(date, hasTime);
}

/** Clients also send a day as a timestamp. Converts it to the day in the user's time zone. */
export const toDay = <Value>(value: Value): Value | string =>
  typeof value === 'string' && value.length > 10 ? written(getUniversalMoment(caller().user?.timezone)(value), false) : value;
