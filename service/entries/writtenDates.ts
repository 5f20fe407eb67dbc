import { type Moment, moment } from '../../src/shared/dateTime';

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
