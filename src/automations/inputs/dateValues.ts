/** Functions for date values, which are either fixed, or come from an earlier step and can have an offset. */
import {
  asExpression,
  buildAddDurationToDateElementValueExpression,
  buildConstantExpression,
  type DateOffset,
  getConstantExpressionValue,
  isConstantExpession,
  expressionTypes as types,
} from '../../shared/automations/expressions';
import type { MomentInput } from '../../shared/dateTime';
import type { AutomationExpression } from '../../shared/records';
import { toISODateString } from '../../shared/utils/entries/entryDefaults';

/**
 * Gives the wrapper that adds a duration to a date, or nothing for other expressions. The offset
 * helpers below rely on this to tell whether there is an offset.
 */
const asMoved = (expression: unknown) => asExpression(expression, types.ADD_DURATION_TO_DATE_ELEMENT_VALUE);

export function isFixedDate(expression: unknown): boolean {
  const value = asExpression(expression, types.DATE_ELEMENT_VALUE);
  // A date value without a date counts as fixed, so a newly chosen fixed date that is still empty
  // is recognized as such.
  return Boolean(value && (value.date == null || isConstantExpession(value.date)));
}

/**
 * A part that is not stored is read as null, and `buildFixedDate` drops null parts again, so the
 * result can be passed back to it.
 */
export const readFixedDate = (expression: AutomationExpression | null | undefined) => ({
  date: getConstantExpressionValue<string>(expression?.date),
  endDate: getConstantExpressionValue<string>(expression?.endDate),
  hasTime: getConstantExpressionValue<boolean>(expression?.hasTime),
  duration: getConstantExpressionValue<string>(expression?.duration),
});

interface FixedDate {
  date?: MomentInput;
  endDate?: MomentInput;
  hasTime?: boolean | null;
  duration?: string | null;
}

/** Only includes the given parts. */
export function buildFixedDate({ date, endDate, hasTime, duration }: FixedDate): AutomationExpression {
  // Start and end share one `hasTime`, so both are stored as days or both as timestamps.
  const toText = (value: MomentInput) => (value ? toISODateString({ date: value, hasTime }) : null);
  // Compares with null instead of testing for truth, because `hasTime: false` has to be kept.
  const parts = Object.entries({ date: toText(date), endDate: toText(endDate), hasTime, duration }).filter(([, part]) => part != null);
  return { type: types.DATE_ELEMENT_VALUE, ...Object.fromEntries(parts.map(([key, part]) => [key, buildConstantExpression(part)])) };
}

/**
 * The result is partial, so callers bring their own fallback for a missing amount or unit.
 */
export const getOffset = (expression: unknown) => getConstantExpressionValue<Partial<DateOffset>>(asMoved(expression)?.duration);

/**
 * The fallback replaces the wrapper and not its `value`. A wrapper whose date is missing thus
 * gives undefined instead of itself.
 */
export const withoutOffset = (expression: unknown) => (asMoved(expression) ?? { value: expression }).value;

export function withOffset(expression: unknown, offset: DateOffset): unknown {
  // Unwrapping first keeps offsets from nesting: 3 days followed by -2 weeks leaves -2 weeks.
  const value = withoutOffset(expression);
  return offset.amount === 0 ? value : buildAddDurationToDateElementValueExpression({ value, duration: buildConstantExpression(offset) });
}

/** Replaces the date and keeps the offset. */
export function withDate(expression: unknown, value: AutomationExpression): AutomationExpression {
  const moved = asMoved(expression);
  return moved ? buildAddDurationToDateElementValueExpression({ value, duration: moved.duration }) : value;
}

/** Rounds down to an integer. Returns 0 for anything that is not a number. */
export function toWholeNumber(value: unknown): number {
  // Cuts toward zero, so -3.9 gives -3. A decimal comma is accepted: "2,5" is read as 2.5 and
  // gives 2.
  const number = Math.trunc(Number(String(value).replace(',', '.')));
  // The final `|| 0` also turns negative zero, as from "-0.5", into 0.
  return (Number.isFinite(number) && number) || 0;
}
