import { CODES, type Currency, type NumberFormat } from '../records';
import type { TextId } from '../textIds';

/** The format in which days without a time are stored. */
export const internalDateFormat = 'YYYY-MM-DD';

export const dateFormats = {
  MDY_SLASH: 'MM/DD/YYYY',
  DMY_DOT: 'DD.MM.YYYY',
  DMY_SLASH: 'DD/MM/YYYY',
  YMD_SLASH: 'YYYY/MM/DD',
} as const;
export const timeFormats = { CLOCK_12: 'h:mm A', CLOCK_24: 'HH:mm' } as const;

/** Values of the user setting `decimalFormat`. */
export const decimalFormats = { DECIMAL_POINT: 1, DECIMAL_COMMA: 2 } as const;

/**
 * Match numbers as users type them. Blanks, apostrophes and the other separator are only allowed between groups of three digits, which
 * never follow a leading 0: "0.125" is a fraction in both formats. Spreadsheets use several kinds of blanks that do not break.
 */
export const decimalPatterns = {
  POINT: /^(?=.*\d)\s*(?!\s)[+-]?(?:[1-9]\d{0,2}(?:(?:,\d{3})+|(?:[ \u00A0\u2009\u202F'’]\d{3})+)|\d+)?(?:\.\d*)?\s*$/,
  COMMA: /^(?=.*\d)\s*(?!\s)[+-]?(?:[1-9]\d{0,2}(?:(?:\.\d{3})+|(?:[ \u00A0\u2009\u202F'’]\d{3})+)|\d+)?(?:,\d*)?\s*$/,
};

export const startOfTheWeekValues = {
  MONDAY: { id: 'monday', isoWeekday: 1, translateId: 'WEEKDAYS.MONDAY' },
  SATURDAY: { id: 'saturday', isoWeekday: 6, translateId: 'WEEKDAYS.SATURDAY' },
  SUNDAY: { id: 'sunday', isoWeekday: 7, translateId: 'WEEKDAYS.SUNDAY' },
} as const;

/** As the default of a date field, this stands for the day on which the entry is created. */
export const dateElementBusinessDataNow = CODES.dateElementBusinessDataNow;

/** A field stores the selected record without `translateId`. */
export const numberFormats: readonly (NumberFormat & { translateId: TextId })[] = [
  { name: 'decimal', translateId: 'NUMBER_FORMATS.DECIMAL' },
  { name: 'integer', translateId: 'NUMBER_FORMATS.INTEGER' },
  { name: 'currency', translateId: 'NUMBER_FORMATS.CURRENCY' },
];

const currency = (symbol: string, code: string, name: string, decimal_digits = 2) => ({ symbol, code, name, decimal_digits });

/** The first currency is the default. Symbols must be unique, because fields identify their currency by them. */
export const currencies: readonly (Currency & ReturnType<typeof currency>)[] = [
  currency('€', 'EUR', 'Euro'),
  currency('$', 'USD', 'US Dollar'),
  currency('£', 'GBP', 'British Pound'),
  currency('CHF', 'CHF', 'Swiss Franc'),
  currency('A$', 'AUD', 'Australian Dollar'),
  currency('R$', 'BRL', 'Brazilian Real'),
  currency('CA$', 'CAD', 'Canadian Dollar'),
  currency('CN¥', 'CNY', 'Chinese Yuan'),
  currency('Kč', 'CZK', 'Czech Koruna'),
  currency('Dkr', 'DKK', 'Danish Krone'),
  currency('HK$', 'HKD', 'Hong Kong Dollar'),
  currency('Ft', 'HUF', 'Hungarian Forint', 0),
  currency('₹', 'INR', 'Indian Rupee'),
  currency('₪', 'ILS', 'Israeli Shekel'),
  currency('¥', 'JPY', 'Japanese Yen', 0),
  currency('MX$', 'MXN', 'Mexican Peso'),
  currency('NZ$', 'NZD', 'New Zealand Dollar'),
  currency('Nkr', 'NOK', 'Norwegian Krone'),
  currency('zł', 'PLN', 'Polish Zloty'),
  currency('RON', 'RON', 'Romanian Leu'),
  currency('₽', 'RUB', 'Russian Ruble'),
  currency('S$', 'SGD', 'Singapore Dollar'),
  currency('R', 'ZAR', 'South African Rand'),
  currency('₩', 'KRW', 'South Korean Won', 0),
  currency('Skr', 'SEK', 'Swedish Krona'),
  currency('₺', 'TRY', 'Turkish Lira'),
  currency('₴', 'UAH', 'Ukrainian Hryvnia'),
];
