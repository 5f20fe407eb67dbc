/** Proposes the type of a CSV column. A column is a number or a date only if every cell is one, so that no value is lost. */
import { uniq } from 'lodash-es';
import { dateFormats, decimalFormats, timeFormats } from '../../src/shared/constants/formats';
import type { ElementData, UserSettings } from '../../src/shared/records';
import { unescapeFormula } from '../../src/shared/utils/csvFormulas';
import { getUniversalMoment } from '../../src/shared/utils/dates/universalMoment';

/** The values of one field, by suffix. */
type Values = Record<string, string | number | boolean | null>;

export interface ColumnType {
  category: 'Textfield' | 'Number' | 'Date';
  elementData: Pick<ElementData, 'currencyFormat' | 'format'>;
  /** Returns undefined for a cell that is not of this type. */
  read(cell: string): Values | undefined;
}

export interface Reader {
  settings: Pick<UserSettings, 'dateFormat' | 'decimalFormat'>;
  timezone?: string | null;
}

export const textColumn: ColumnType = {
  category: 'Textfield',
  elementData: {},
  read: (cell) => ({ text: unescapeFormula(cell), textType: 'plain' }),
};

/** Numbers with leading zeros, or with too many digits to be stored exactly, are codes and stay text. */
const numberStyles = [
  { pattern: /^-?(?:0|[1-9]\d{0,14}|[1-9]\d{0,2}(?:,\d{3}){1,4})(?:\.\d{1,15})?$/, group: ',' },
  { pattern: /^-?(?:0|[1-9]\d{0,14}|[1-9]\d{0,2}(?:\.\d{3}){1,4})(?:,\d{1,15})?$/, group: '.' },
];

function numberColumns(firstCell: string, { settings }: Reader): ColumnType[] {
  const symbol = /[$€£¥]/.exec(firstCell)?.[0];
  const styles = Number(settings.decimalFormat) === decimalFormats.DECIMAL_COMMA ? numberStyles.toReversed() : numberStyles;
  return styles.map(({ pattern, group }) => ({
    category: 'Number',
    elementData: symbol ? { format: { name: 'currency' }, currencyFormat: { symbol, decimal_digits: 2 } } : {},
    read(cell) {
      const digits = (symbol ? cell.replace(symbol, '') : cell).trim();
      return pattern.test(digits) ? { number: Number(digits.replaceAll(group, '').replace(',', '.')) } : undefined;
    },
  }));
}

const MAXIMAL_DATE_LENGTH = 64;

/** All dates of a column use the same order of day and month. The user's own order is tried first. */
function dateColumns({ settings, timezone }: Reader): ColumnType[] {
  const inZone = getUniversalMoment(timezone);
  const days = uniq([settings.dateFormat ?? dateFormats.MDY_SLASH, 'YYYY-MM-DD', ...Object.values(dateFormats)]);
  return days.map((day) => {
    const withTime = [...Object.values(timeFormats).map((time) => `${day} ${time}`), `${day}THH:mm:ssZ`, `${day}THH:mm:ss.SSSZ`];
    function readDate(text: string) {
      const hasTime = text.length > day.length;
      const date = inZone(text, hasTime ? withTime : day, true);
      return date.isValid() ? { hasTime, value: hasTime ? date.toISOString() : date.format('YYYY-MM-DD') } : undefined;
    }
    return {
      category: 'Date',
      elementData: {},
      read(cell) {
        if (cell.length > MAXIMAL_DATE_LENGTH) return undefined;
        const [startText, endText, ...rest] = cell.trim().split(' - ');
        const start = readDate(startText);
        if (!start || rest.length) return undefined;
        // an end on the same day is written without a date
        const end = endText ? (readDate(endText) ?? readDate(`${startText.slice(0, day.length)} ${endText}`)) : null;
        if (end === undefined || (end && end.hasTime !== start.hasTime)) return undefined;
        return { date: start.value, endDate: end?.value ?? null, hasTime: start.hasTime };
      },
    };
  });
}

export function proposeType(cells: readonly (string | undefined)[], reader: Reader): ColumnType {
  const filled = uniq(cells).filter((cell): cell is string => Boolean(cell?.trim()));
  if (!filled.length) return textColumn;
  return [...numberColumns(filled[0], reader), ...dateColumns(reader)].find(({ read }) => filled.every(read)) ?? textColumn;
}
