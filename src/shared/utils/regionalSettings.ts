import { dateFormats, decimalFormats, startOfTheWeekValues, timeFormats } from '../constants/formats';
import { languages } from '../constants/languages';
import type { UserSettings } from '../records';

/** From Unicode's CLDR, because not every browser provides it. In all other regions the week starts on Monday. */
const weekStarts = {
  sunday:
    'AG AS BD BR BS BT BW BZ CA CO DM DO ET GT GU HK HN ID IL IN JM JP KE KH KR LA MH MM MO MT MX MZ NI NP PA PE PH PK PR PT PY SA SG SV TH TT TW UM US VE VI WS YE ZA ZW',
  saturday: 'AF BH DJ DZ EG IQ IR JO KW LY OM QA SD SY',
};

function getWeekStart(locale: string): string {
  const region = new Intl.Locale(locale).maximize().region ?? 'US';
  if (weekStarts.sunday.includes(region)) return startOfTheWeekValues.SUNDAY.id;
  return weekStarts.saturday.includes(region) ? startOfTheWeekValues.SATURDAY.id : startOfTheWeekValues.MONDAY.id;
}

/** Returns the most similar of the available formats. */
function getDateFormat(locale: string): string {
  const options = { year: 'numeric', month: '2-digit', day: '2-digit', calendar: 'gregory' } as const;
  const parts = new Intl.DateTimeFormat(locale, options).formatToParts();
  const [first] = parts.filter(({ type }) => type === 'year' || type === 'month' || type === 'day');
  if (first.type === 'year') return dateFormats.YMD_SLASH;
  if (first.type === 'month') return dateFormats.MDY_SLASH;
  return parts.some(({ type, value }) => type === 'literal' && value.includes('.')) ? dateFormats.DMY_DOT : dateFormats.DMY_SLASH;
}

function getRegionalSettings(locale: string): UserSettings {
  const { hourCycle } = new Intl.DateTimeFormat(locale, { hour: 'numeric' }).resolvedOptions();
  const decimalSign = new Intl.NumberFormat(locale).formatToParts(1.5).find(({ type }) => type === 'decimal')?.value;
  return {
    dateFormat: getDateFormat(locale),
    timeFormat: hourCycle === 'h12' || hourCycle === 'h11' ? timeFormats.CLOCK_12 : timeFormats.CLOCK_24,
    startOfTheWeek: getWeekStart(locale),
    decimalFormat: decimalSign === '.' ? decimalFormats.DECIMAL_POINT : decimalFormats.DECIMAL_COMMA,
  };
}

const toLanguage = (locale: string) => locale.toLowerCase().split(/[-_]/)[0];

/**
 * Returns the default settings of a new user: language, and the date, time, week and number formats of their region. English is the
 * fallback for languages that we do not support. These users still get the formats of their own region.
 */
export function getLocalizedUserSettings(language: string, browserLocales: readonly string[]): UserSettings {
  const ofLanguage = browserLocales.find((locale) => toLanguage(locale) === language);
  const locale = ofLanguage ?? (language === languages.en.key ? browserLocales[0] : undefined) ?? language;
  try {
    return { language, ...getRegionalSettings(locale) };
  } catch {
    // some systems have invalid locale names, such as "en-US@posix"
    return { language, ...getRegionalSettings(language) };
  }
}
