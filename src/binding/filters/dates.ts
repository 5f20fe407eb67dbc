import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { type Moment, type MomentInput, moment } from '../../shared/dateTime';
import { readDate } from '../../shared/utils/dates/universalMoment';

const nearDays: Record<number, string> = {
  [-1]: 'DATE_AND_TIME.YESTERDAY',
  0: 'DATE_AND_TIME.TODAY',
  1: 'DATE_AND_TIME.TOMORROW',
};

/** Returns null for a missing or invalid date, because moment would interpret undefined as now. */
function read(date: MomentInput): Moment | null {
  if (date === undefined || date === null || date === '') return null;
  const parsed = readDate(date);
  return parsed.isValid() ? parsed : null;
}

const distances = new Map<string, string>();
/** Formats a distance such as "in 3 days". Results are cached, because lists contain the same ones repeatedly and moment is slow. */
function describeDistance(days: number): string {
  const key = `${moment.locale()} ${days}`;
  const known = distances.get(key) ?? moment.duration(days, 'days').humanize(true);
  distances.set(key, known);
  return known;
}

const daysFromToday = (date: Moment) => date.clone().startOf('day').diff(moment().startOf('day'), 'days');

module('kelbro.utils')
  .filter(
    'timeLocale',
    inject(
      ['AuthenticationService'],
      ({ getUserSettings }) =>
        (date: MomentInput) =>
          read(date)?.format(getUserSettings().timeFormat) ?? '',
    ),
  )
  .filter(
    'dateLocale',
    inject(['AuthenticationService'], ({ getUserSettings }) => (date: MomentInput, isTimeShown?: boolean) => {
      const { dateFormat, timeFormat } = getUserSettings();
      return read(date)?.format(isTimeShown === false ? dateFormat : `${dateFormat} ${timeFormat}`) ?? '';
    }),
  )

  /** Formats days near today with words, such as "Tomorrow". */
  .filter(
    'dateLocaleHumanized',
    inject(['$translate', 'AuthenticationService'], ($translate, { getUserSettings }) => (date: MomentInput, isTimeShown?: boolean) => {
      const parsed = read(date);
      if (!parsed) return '';
      const { dateFormat, timeFormat } = getUserSettings();
      const day = () => {
        if (Math.abs(parsed.diff(moment(), 'days')) > 6) return parsed.format(dateFormat);
        const days = daysFromToday(parsed);
        return days in nearDays ? $translate.instant(nearDays[days]) : describeDistance(days);
      };
      return isTimeShown === false ? day() : `${day()} ${parsed.format(timeFormat)}`;
    }),
  )

  /** Formats how long ago a date was, or how far in the future it is. */
  .filter(
    'dateLocaleDurationHumanized',
    inject(['$translate', 'AuthenticationService'], ($translate, { getUserSettings }) => (date: MomentInput, isTimeShown?: boolean) => {
      const parsed = read(date);
      if (!parsed) return '';
      const days = daysFromToday(parsed);
      const textId = days === 0 && isTimeShown ? undefined : nearDays[days];
      const text = textId ? $translate.instant(textId) : parsed.fromNow();
      return days === 0 || isTimeShown === false ? text : `${text} ${parsed.format(getUserSettings().timeFormat)}`;
    }),
  );
