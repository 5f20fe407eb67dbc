/*
 * Turns values into display texts: shortened or marked text, file sizes, and dates in the user's
 * own formats. Filters that need no service go through `pure`, which wraps a plain function as an
 * injectable. The date filters send their input through `read`, so a missing or invalid date ends
 * as an empty string. They ask for the user's settings while formatting instead of keeping them,
 * so changed settings apply the next time a filter runs.
 */
import { escapeRegExp, upperFirst } from 'lodash-es';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { type Moment, type MomentInput, moment } from '../../shared/dateTime';
import { TavrinSharedUtils } from '../../shared/utils';

const nearDays: Record<number, string> = {
  [-1]: 'DATE_AND_TIME.YESTERDAY',
  0: 'DATE_AND_TIME.TODAY',
  1: 'DATE_AND_TIME.TOMORROW',
};

/** Nothing for a missing or invalid date. The date library would read a missing one as now. */
function read(date: MomentInput): Moment | null {
  if (date === undefined || date === null || date === '') return null;
  const parsed = moment(date);
  return parsed.isValid() ? parsed : null;
}

/**
 * Both sides are cut to midnight, so calendar days count and not spans of 24 hours: 23:00
 * yesterday, seen at 01:00 today, gives -1. The clone is needed because `startOf` changes a moment
 * in place.
 */
const daysFromToday = (date: Moment) => date.clone().startOf('day').diff(moment().startOf('day'), 'days');

/** People mentioned in a text stand out. What is put into the page afterwards is HTML: the text is made safe first. */
function highlightMentions(text: string | null | undefined, { htmlIsAlreadyEscaped = false } = {}): string {
  // Only a literal `true` skips the escaping. The capturing group in the split below keeps the
  // tags and puts them at odd indexes: `a<b>c` becomes `a`, `<b>`, `c`.
  const html = htmlIsAlreadyEscaped === true ? (text ?? '') : TavrinSharedUtils.escapeHtml(text ?? '');
  const mention = TavrinSharedUtils.getMentionUsernameRegex();
  // a tag stays whole, also when its address holds a name
  return html
    .split(/(<[^>]*>)/)
    .map((part, index) => (index % 2 ? part : part.replace(mention, '<b>$&</b>')))
    .join('');
}

/**
 * `fooBar_baz` becomes `Foo Bar Baz`. Empty pieces, as from a leading underscore, are dropped.
 */
const startCase = (text: string | null | undefined): string =>
  (text ?? '')
    .replace(/(\p{Ll})(\p{Lu})/gu, '$1 $2')
    .split(/[\s_-]+/)
    .filter(Boolean)
    .map(upperFirst)
    .join(' ');

const pure = (filter: (...values: any[]) => unknown) => inject([], () => filter);

module('kelbro.utils')
  .filter('shorten', pure(TavrinSharedUtils.shorten))
  .filter('highlightMentions', pure(highlightMentions))
  .filter('escapeRegExp', pure(escapeRegExp))
  .filter('subentriesPath', pure(TavrinSharedUtils.formatSubentryPath))
  .filter('startCase', pure(startCase))
  .filter('filesize', pure(TavrinSharedUtils.getReadableFileSize))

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

  /** Days near today in words. */
  .filter(
    'dateLocaleHumanized',
    inject(['$translate', 'AuthenticationService'], ($translate, { getUserSettings }) => (date: MomentInput, isTimeShown?: boolean) => {
      const parsed = read(date);
      if (!parsed) return '';
      const { dateFormat, timeFormat } = getUserSettings();
      const day = () => {
        // `diff` counts full days from now and drops the fraction, so 6 days and 23 hours ahead
        // still gets words, and 7 full days the plain date.
        if (Math.abs(parsed.diff(moment(), 'days')) > 6) return parsed.format(dateFormat);
        const textId = nearDays[daysFromToday(parsed)];
        return textId ? $translate.instant(textId) : parsed.clone().startOf('day').from(moment().startOf('day'));
      };
      return isTimeShown === false ? day() : `${day()} ${parsed.format(timeFormat)}`;
    }),
  )

  /** How long ago or ahead. */
  .filter(
    'dateLocaleDurationHumanized',
    inject(['$translate', 'AuthenticationService'], ($translate, { getUserSettings }) => (date: MomentInput, isTimeShown?: boolean) => {
      const parsed = read(date);
      if (!parsed) return '';
      const days = daysFromToday(parsed);
      // Today with a time is left to `fromNow`, which tells the hours or minutes. The clock time
      // is therefore not appended for today below.
      const textId = days === 0 && isTimeShown ? undefined : nearDays[days];
      const text = textId ? $translate.instant(textId) : parsed.fromNow();
      return days === 0 || isTimeShown === false ? text : `${text} ${parsed.format(getUserSettings().timeFormat)}`;
    }),
  );
