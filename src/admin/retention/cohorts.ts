/** Computes the values and texts of the retention page. */
import { upperFirst } from 'lodash-es';
import { moment } from '../../shared/dateTime';
import type { RetentionRow } from '../../shared/records';
import type { TextId } from '../../shared/textIds';

/**
 * `format` is the pattern with which moment parses the dates of the rows, such as `2024-W09` for
 * weeks. `as const` makes the units literal types, so the compiler knows that the switch in
 * `dateTexts` covers them.
 */
export const periodUnits = [
  { unit: 'day', format: 'YYYY-MM-DD', translateId: 'DATE_AND_TIME.DURATION_UNITS.DAYS' },
  { unit: 'week', format: 'GGGG-[W]WW', translateId: 'DATE_AND_TIME.DURATION_UNITS.WEEKS' },
  { unit: 'month', format: 'YYYY-MM', translateId: 'DATE_AND_TIME.DURATION_UNITS.MONTHS' },
  { unit: 'year', format: 'YYYY', translateId: 'DATE_AND_TIME.DURATION_UNITS.YEARS' },
] as const;
export type PeriodUnit = (typeof periodUnits)[number];

/** A response together with the unit for which it was requested. The unit on the page may have changed since. */
export interface Cohorts {
  /**
   * In each row, `values[0]` belongs to the registration period itself, and `values[n]` to the nth
   * period after it.
   */
  rows: RetentionRow[];
  unit: PeriodUnit;
  periodX: number;
}
type Translate = (id: TextId) => string;

/**
 * An empty cohort gives 0 / 0, which is NaN and becomes 0.
 */
const quotient = (a: number, b: number) => a / b || 0;
/**
 * Scales before rounding: 1 of 3 with precision 1 is 333.33, which is rounded to 333 and divided
 * by 10 to give 33.3.
 */
const percentage = (count: number, total: number, precision = 0) =>
  Math.round(quotient(100 * 10 ** precision * count, total)) / 10 ** precision;

export function formatPercentage(count: number, total: number, precision = 0): string {
  const value = percentage(count, total, precision);
  return `${value.toFixed(value === 100 ? 0 : precision)}%`;
}

/**
 * Share 0 has a lightness of 20% and share 1 of 80%, so a higher share means a lighter color.
 */
const lightnessOf = (share: number) => share * 60 + 20;
const heatColor = (share: number, opacity = 1) => `hsla(211, 100%, ${lightnessOf(share)}%, ${opacity})`;

export const getPeriodEnd = (date: string, type: 'start' | 'end', periods: number, { unit }: PeriodUnit) =>
  type === 'end' ? date : moment(date).add(periods, unit).format('YYYY-MM-DD');

function dateTexts(date: string, { unit, format }: PeriodUnit, translate: Translate) {
  const as = (pattern: string) => moment(date, format).format(pattern);
  switch (unit) {
    case 'day':
      return { title: as('dddd'), subTitle: as('DD.MM.YYYY'), caption: as('ddd'), full: as('ddd, DD.MM.YYYY') };
    case 'week': {
      const week = `${as('Wo')} ${upperFirst(translate('DATE_AND_TIME.DURATION_UNITS.WEEK'))}`;
      // `GGGG` is the year of the ISO week, not of the day. Week 1 of 2025 starts on 2024-12-30,
      // so `YYYY` would show 2024 for it.
      return { title: as('GGGG'), subTitle: week, caption: as('Wo'), full: `${week} ${as('GGGG')}` };
    }
    case 'month':
      return { title: as('YYYY'), subTitle: as('MMMM'), caption: as('MMM'), full: as('MMM YYYY') };
    case 'year':
      return { title: date, subTitle: '', caption: date, full: date };
  }
}

/**
 * Builds a row per cohort and a column per period since registration. Cohorts can differ in
 * length, so the headers follow the longest one.
 */
export function toMatrix({ rows, unit }: Cohorts, translate: Translate) {
  const unitName = translate(unit.translateId);
  const shares = rows.flatMap(({ total, values }) => values.slice(1).map(({ count }) => quotient(count, total)));
  // The first column is left out, since its share of 100% would stretch the range. Without any
  // shares, the start values 1 and 0 keep the range finite.
  const [min, max] = [Math.min(1, ...shares), Math.max(0, ...shares)];
  const headers = Array.from({ length: Math.max(0, ...rows.map(({ values }) => values.length)) }, (_, index) => {
    // Cohorts that have not reached the period are left out of both sums. Otherwise their totals
    // would lower the share.
    const reached = rows.filter(({ values }) => values[index]);
    const sum = (of: (row: RetentionRow) => number) => reached.reduce((total, row) => total + of(row), 0);
    return {
      title: `+${index} ${unitName}`,
      figure: formatPercentage(
        sum(({ values }) => values[index].count),
        sum(({ total }) => total),
      ),
    };
  });
  return {
    headers,
    rows: rows.map(({ date, total, values }) => {
      const { title, subTitle, full } = dateTexts(date, unit, translate);
      const cells = values.map(({ date, count }, index) => {
        // Inverted, so that the highest share gets 0 and the darkest color. With shares from 10%
        // to 45%, 45% gives 0 and lightness 20, and 10% gives 1 and lightness 80. If all shares
        // are equal, 0 / 0 becomes 0, so all are darkest.
        const heat = quotient(quotient(count, total) - max, min - max);
        return {
          date,
          figure: formatPercentage(count, total),
          caption: dateTexts(date, unit, translate).caption,
          background: index === 0 ? '#222' : heatColor(heat),
          // above this lightness, black text has better contrast
          isLight: index > 0 && lightnessOf(heat) > 46,
          explanation:
            index === 0
              ? `${count} users registered on ${full}`
              : `${percentage(count, total)}% of users that registered on ${full} were still active ${index} ${unitName} later.`,
        };
      });
      return { date, title, subTitle, cells };
    }),
  };
}

export interface Point {
  x: string;
  y: number;
  count: number;
}

const line = (label: string, share: number, data: Point[]) => ({
  label,
  data,
  fill: false,
  pointRadius: 5,
  pointHoverRadius: 10,
  borderColor: heatColor(share, 0.75),
  backgroundColor: heatColor(share, 0.5),
});

/** Returns one line per cohort, with the share of users who were active in each later period. */
export function toCurves({ rows, unit, periodX }: Cohorts, translate: Translate) {
  const labelOf = (index: number) => `${upperFirst(translate(unit.translateId))} ${index}`;
  return {
    labels: Array.from({ length: Math.max(periodX - 1, 0) }, (_, index) => labelOf(index + 1)),
    datasets: rows.map(({ date, total, values }, rowIndex) => {
      const points = values.slice(1).map(({ count }, index) => ({ x: labelOf(index + 1), y: percentage(count, total), count }));
      // With 3 cohorts the shares are 0, 1/3 and 2/3, so the lightness goes from 20% over 40% to
      // 60%.
      return line(dateTexts(date, unit, translate).full, rowIndex / rows.length, points);
    }),
  };
}

/** Returns one line per period after registration, with the number of active users on each date. */
export function toRegistrationLines({ rows, unit }: Cohorts, translate: Translate) {
  const datasets: ReturnType<typeof line>[] = [];
  for (const { values } of rows) {
    values.forEach(({ date, count }, index) => {
      // The first cohort that has this period creates the line and sets its shade from its own
      // length. Later cohorts only add points to it.
      datasets[index] ??= line(`${upperFirst(translate(unit.translateId))} ${index}`, index / values.length, []);
      datasets[index].data.push({ x: dateTexts(date, unit, translate).full, y: count, count });
    });
  }
  return { labels: [], datasets };
}
