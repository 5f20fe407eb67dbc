import { type Moment, type MomentInput, moment } from '../dateTime';
import { host } from '../host';

/** Makes a date-time from what the date library's own constructor takes. */
type DateTimeConstructor = (input?: MomentInput, format?: string | string[], strict?: boolean) => Moment;

const dayPattern = /^(\d{4})-(\d{2})-(\d{2})$/;

/** As `moment` reads it, which takes six times as long to recognize a day. Views read thousands of days. */
export function readDate(input?: MomentInput): Moment {
  const day = typeof input === 'string' ? dayPattern.exec(input) : null;
  return day ? moment([Number(day[1]), Number(day[2]) - 1, Number(day[3])]) : moment(input);
}

/**
 * The constructor for dates that a user sees. Page and data SDK compute in the time of the device, whatever the zone;
 * a service process in the user's zone, or in UTC when none is given.
 */
export function getUniversalMoment(timezone?: string | null): DateTimeConstructor {
  if (host.weAreOnTheClient) return (input, ...format) => (format.length > 0 ? moment(input, ...format) : readDate(input));
  if (timezone) return (...values: unknown[]) => (moment.tz as (...values: unknown[]) => Moment)(...values, timezone);
  return moment.utc as DateTimeConstructor;
}
