import { type Moment, type MomentInput, moment } from '../dateTime';
import { host } from '../host';

/** Makes a date-time from what the date library's own constructor takes. */
export type DateTimeConstructor = (input?: MomentInput, format?: string | string[], strict?: boolean) => Moment;

/**
 * The constructor for dates that a user sees. Page and data SDK compute in the time of the device, whatever the zone;
 * a service process in the user's zone, or in UTC when none is given.
 */
export function getUniversalMoment(timezone?: string | null): DateTimeConstructor {
  if (host.weAreOnTheClient) return moment as DateTimeConstructor;
  if (timezone) return (...values: unknown[]) => (moment.tz as (...values: unknown[]) => Moment)(...values, timezone);
  return moment.utc as DateTimeConstructor;
}
