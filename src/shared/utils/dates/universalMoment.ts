import { type Moment, type MomentInput, moment } from '../../dateTime';
import { host } from '../../host';

/** Accepts the same parameters as moment. */
type DateTimeConstructor = (input?: MomentInput, format?: string | string[], strict?: boolean) => Moment;

const dayPattern = /^(\d{4})-(\d{2})-(\d{2})$/;

/** Splits a day into its parts. Moment takes six times as long to recognize the format, and views read thousands of days. */
function splitDay(input?: MomentInput): MomentInput {
  const day = typeof input === 'string' ? dayPattern.exec(input) : null;
  return day ? [Number(day[1]), Number(day[2]) - 1, Number(day[3])] : input;
}

/** The same as `moment`, but faster. */
export const readDate = (input?: MomentInput): Moment => moment(splitDay(input));

/**
 * Returns the constructor for dates that users see. The page and the data SDK always use the time zone of the device. The server uses
 * that of the user, or else that of a visitor's device. Null stands for UTC.
 */
export function getUniversalMoment(timezone: string | null | undefined = host.visitorsTimezone): DateTimeConstructor {
  if (host.weAreOnTheClient) return (input, ...format) => (format.length > 0 ? moment(input, ...format) : readDate(input));
  const makeDate = timezone
    ? (...values: unknown[]) => (moment.tz as (...values: unknown[]) => Moment)(...values, timezone)
    : (moment.utc as DateTimeConstructor);
  return (input, ...format) => (format.length > 0 ? makeDate(input, ...format) : makeDate(splitDay(input)));
}
