import { type Moment, type MomentInput, moment } from '../../dateTime';
import { host } from '../../host';

/** Makes a date-time from what the date library's own constructor takes. */
type DateTimeConstructor = (input?: MomentInput, format?: string | string[], strict?: boolean) => Moment;

const dayPattern = /^(\d{4})-(\d{2})-(\d{2})$/;

/** The date library takes six times as long to recognize a day as to read its parts. Views and calendars read thousands of days. */
function splitDay(input?: MomentInput): MomentInput {
  const day = typeof input === 'string' ? dayPattern.exec(input) : null;
  return day ? [Number(day[1]), Number(day[2]) - 1, Number(day[3])] : input;
}

/** As `moment` reads it, but faster. */
export const readDate = (input?: MomentInput): Moment => moment(splitDay(input));

/**
 * The constructor for dates that a user sees. Page and data SDK compute in the time of the device, whatever the zone;
 * a service process in the user's zone, or in UTC when none is given.
 */
export function getUniversalMoment(timezone?: string | null): DateTimeConstructor {
  if (host.weAreOnTheClient) return (input, ...format) => (format.length > 0 ? moment(input, ...format) : readDate(input));
  const makeDate = timezone
    ? (...values: unknown[]) => (moment.tz as (...values: unknown[]) => Moment)(...values, timezone)
    : (moment.utc as DateTimeConstructor);
  return (input, ...format) => (format.length > 0 ? makeDate(input, ...format) : makeDate(splitDay(input)));
}
