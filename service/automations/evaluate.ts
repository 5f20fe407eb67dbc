/** Evaluates the expressions of a running automation. */
import { intersection, mapValues, union } from 'lodash-es';
import '../../src/shared/dateLocales';
import {
  asExpression,
  type DateOffset,
  getConstantArray,
  getConstantExpressionValue,
  getDependenciesValue,
  getElementValues,
  getEntryReferenceArrayValues,
  getTemplateValues,
  isValidExpression,
  offsetUnits,
  toTemplateExpression,
  expressionTypes as types,
} from '../../src/shared/automations/expressions';
import { decimalFormats } from '../../src/shared/constants/formats';
import { moment } from '../../src/shared/dateTime';
import {
  type AutomationExpression,
  CODES,
  type ElementCategoryName,
  type List,
  type PredefinedCategory,
  type Stamp,
  type Uuid,
} from '../../src/shared/records';
import { getDateDisplayString, isDayDate } from '../../src/shared/utils/dates/dates';
import { getUniversalMoment } from '../../src/shared/utils/dates/universalMoment';
import { getEntryValue } from '../../src/shared/utils/entries/entryValue';
import { getFormattedNumberText } from '../../src/shared/utils/numbers';
import { toPlainLines } from '../../src/shared/utils/texts/htmlToLines';
import { userIdsOf } from '../access/accesses';
import { visibleOf } from '../entries/responses';
import { getEntry, getEntryByUuid, type StoredEntry } from '../entries/store';
import { withoutEmptied } from '../entries/values';
import { writtenMoved } from '../entries/writtenDates';
import { caller } from '../http/caller';
import { categoryOf } from '../lists/elements';
import { type OpenList, openList, stepFailure } from './places';

/** Limits all texts of a run together. Each action can repeat the text of the one before it many times, and requests wait during a run. */
const MAXIMAL_TEXT_LENGTH = 100_000;

export interface Run {
  triggerEntryId: number;
  triggeredAt: Stamp;
  /** The entries of the actions that have been completed. */
  entryIds: Map<Uuid, number>;
  /** The entries that the current action has read, since many placeholders can name a long one. */
  read: Map<number, StoredEntry | undefined>;
  textLength: number;
  /** Whether the current action has nothing to do, because it only assigns people who have left. */
  isIdle?: boolean;
}

const unreadable = () => stepFailure('ERRORS.AUTOMATION_VALUE_UNREADABLE');
const constantText = (expression: unknown) => {
  const value = getConstantExpressionValue(expression);
  return typeof value === 'string' ? value : undefined;
};

function readEntry(id: number, { read }: Run): StoredEntry | undefined {
  if (!read.has(id)) read.set(id, getEntry(id));
  return read.get(id);
}

function findEntry(expression: unknown, run: Run): StoredEntry | undefined {
  if (asExpression(expression, types.AUTOMATION_TRIGGER_ENTRY)) return readEntry(run.triggerEntryId, run);
  const ofAction = asExpression(expression, types.AUTOMATION_ACTION_ENTRY);
  if (ofAction) {
    const id = run.entryIds.get(constantText(ofAction.actionUUID) ?? '');
    if (!id) throw stepFailure('ERRORS.AUTOMATION_LATER_ACTION');
    return readEntry(id, run);
  }
  const fixed = asExpression(expression, types.ENTRY_IDENTIFIERS);
  if (!fixed) throw unreadable();
  const entry = getEntryByUuid(constantText(fixed.uuid)?.toLowerCase() ?? '');
  return entry?.listId === getConstantExpressionValue(fixed.listId) ? entry : undefined;
}

/** The entry as it is now, with the changes of earlier actions. */
export function evaluateEntry(expression: unknown, run: Run): StoredEntry {
  const entry = findEntry(expression, run);
  if (entry) openList(entry.listId, 'getListEntries');
  if (!entry || visibleOf(entry.listId, [entry]).length === 0) throw stepFailure('ERRORS.AUTOMATION_ENTRY_GONE');
  return entry;
}

function evaluateField(expression: unknown, categoryName: ElementCategoryName, run: Run) {
  const field = asExpression(expression, types.ENTRY_ELEMENT_VALUE);
  if (!field) throw unreadable();
  const entry = evaluateEntry(field.entryIdentifiers, run);
  const element = openList(entry.listId, 'getListEntries').elements.find(({ uuid }) => uuid === constantText(field.elementUUID));
  if (!element || categoryOf(element).name !== categoryName) throw stepFailure('ERRORS.AUTOMATION_PLACEHOLDER_FIELD_GONE');
  return { entry, element };
}

interface DateValue {
  date: string | null;
  endDate: string | null;
  hasTime: boolean;
  duration: string | null;
}

/** Calculates in the owner's time zone, so that the time of day survives a change to daylight saving time. */
function moveDate(date: string | null, { amount, unit }: DateOffset): string | null {
  if (!date) return null;
  const isDay: boolean = isDayDate(date);
  const moved = getUniversalMoment(isDay ? null : caller().user?.timezone)(date).add(amount, unit);
  if (!moved.isValid()) throw unreadable();
  return writtenMoved(moved, !isDay, date);
}

function evaluateDate(expression: unknown, run: Run): DateValue {
  const moved = asExpression(expression, types.ADD_DURATION_TO_DATE_ELEMENT_VALUE);
  if (moved) {
    const offset = getConstantExpressionValue<DateOffset>(moved.duration);
    if (!offset || !Number.isInteger(offset.amount) || !offsetUnits.includes(offset.unit)) throw unreadable();
    const value = evaluateDate(moved.value, run);
    return { ...value, date: moveDate(value.date, offset), endDate: moveDate(value.endDate, offset) };
  }
  const own = asExpression(expression, types.DATE_ELEMENT_VALUE);
  if (own) {
    return {
      date: asExpression(own.date, types.AUTOMATION_TRIGGER_TIMESTAMP) ? run.triggeredAt : (constantText(own.date) ?? null),
      endDate: constantText(own.endDate) ?? null,
      hasTime: Boolean(getConstantExpressionValue(own.hasTime)),
      duration: constantText(own.duration) ?? null,
    };
  }
  const { entry, element } = evaluateField(expression, 'Date', run);
  const part = (name: 'date' | 'endDate' | 'duration') => getEntryValue(entry, element, name) ?? null;
  return {
    date: part('date'),
    endDate: part('endDate'),
    duration: part('duration'),
    hasTime: getEntryValue(entry, element, 'hasTime') === true,
  };
}

function formatDate(expression: AutomationExpression, run: Run): string {
  const { date, ...rest } = evaluateDate(expression.value, run);
  const timezone = constantText(expression.timezone);
  const text = getDateDisplayString({
    startDate: date,
    ...rest,
    timezone: timezone && moment.tz.zone(timezone) ? timezone : null,
    locale: moment.locales().find((locale) => locale === constantText(expression.locale)),
    userSettings: { dateFormat: constantText(expression.dateFormat), timeFormat: constantText(expression.timeFormat) },
  });
  return text ?? '';
}

function evaluatePiece(piece: unknown, run: Run): string {
  if (!isValidExpression(piece)) throw unreadable();
  switch (piece.type) {
    case types.CONSTANT:
      return String(piece.value ?? '');
    case types.FORMAT_TEXTFIELD_ELEMENT_VALUE: {
      const { entry, element } = evaluateField(piece.value, 'Textfield', run);
      return toPlainLines(getEntryValue(entry, element, 'text') ?? '', getEntryValue(entry, element, 'textType'));
    }
    case types.FORMAT_NUMBER_ELEMENT_VALUE: {
      const { entry, element } = evaluateField(piece.value, 'Number', run);
      const decimalFormat = Number(getConstantExpressionValue(piece.decimalFormat)) || decimalFormats.DECIMAL_POINT;
      const { language } = caller().user?.settings ?? {};
      return getFormattedNumberText({ number: getEntryValue(entry, element, 'number'), decimalFormat, listElement: element, language });
    }
    case types.FORMAT_DATE_ELEMENT_VALUE:
      return formatDate(piece, run);
    default:
      throw unreadable();
  }
}

/** `quote` changes the values of placeholders, but not what the automation's owner has typed. */
export function evaluateText(template: unknown, run: Run, quote = (value: string, _before: string) => value): string {
  let text = '';
  for (const piece of getTemplateValues(toTemplateExpression(template))) {
    const value = evaluatePiece(piece, run);
    text += asExpression(piece, types.CONSTANT) ? value : quote(value, text);
    run.textLength += value.length;
    if (run.textLength > MAXIMAL_TEXT_LENGTH) throw stepFailure('ERRORS.AUTOMATION_TEXT_TOO_LONG');
  }
  return text;
}

type Evaluate = (value: AutomationExpression, run: Run) => object;

const typed =
  (type: AutomationExpression['type'], evaluate: Evaluate): Evaluate =>
  (value, run) => {
    if (value.type !== type) throw unreadable();
    return evaluate(value, run);
  };

/** The parts of a field's value, by category. They are validated like those of any request when the entry is written. */
const evaluators: Partial<Record<ElementCategoryName, Evaluate>> = {
  // Plain, so that the text of a placeholder is never read as the markup which the field held before.
  Textfield: typed(types.TEXTFIELD_ELEMENT_VALUE, ({ text }, run) => ({ text: evaluateText(text, run), textType: CODES.textTypes.PLAIN })),
  Number: typed(types.NUMBER_ELEMENT_VALUE, ({ number }) => ({ number: getConstantExpressionValue(number) })),
  Link: typed(types.LINK_ELEMENT_VALUE, ({ link }, run) => ({ link: evaluateText(link, run) })),
  Date: evaluateDate,
  Checkbox: typed(types.CHECKBOX_ELEMENT_VALUE, ({ checked }) => ({ checked: Boolean(getConstantExpressionValue(checked)) })),
  Categories: typed(types.CATEGORIES_ELEMENT_VALUE, ({ categories }) => ({ categories: getConstantArray(categories) })),
  Persons: typed(types.PERSONS_ELEMENT_VALUE, ({ persons }) => ({ persons: getConstantArray(persons) })),
  References: typed(types.REFERENCES_ELEMENT_VALUE, ({ references }, run) => ({
    references: getEntryReferenceArrayValues(references)?.map((entry) => evaluateEntry(entry, run).uuid) ?? getConstantArray(references),
  })),
  Dependencies: typed(types.DEPENDENCIES_ELEMENT_VALUE, getDependenciesValue),
};

/**
 * Leaves out people who have left the list, because they could not open the entry, unless they are assigned already. A field in which nobody
 * else is to be assigned keeps its value.
 */
function withoutLostPersons({ id: listId }: List, values: Record<string, unknown>, before: Readonly<Record<string, unknown>> = {}) {
  const members = userIdsOf({ listId });
  const remaining = mapValues(values, (value, key) =>
    key.endsWith('_persons') ? intersection(value as number[], union(members, before[key] as number[])) : value,
  );
  return withoutEmptied(remaining, values);
}

/** The values that an action writes, by their keys in an entry. There are none if it only assigns people who have left. */
export function evaluatePrototype(
  entryPrototype: unknown,
  { list, elements }: OpenList,
  run: Run,
  /** The entry that it changes. */
  before?: StoredEntry,
): Record<string, unknown> {
  const pairs = getElementValues(entryPrototype).flatMap((elementValue) => {
    const element = elements.find(({ uuid }) => uuid === constantText(elementValue?.elementUUID));
    if (!element) throw stepFailure('ERRORS.AUTOMATION_FIELD_GONE');
    const evaluate = evaluators[categoryOf(element).name];
    if (!evaluate || !isValidExpression(elementValue.value)) throw unreadable();
    const parts: { categories?: unknown[] } = evaluate(elementValue.value, run);
    const isRemoved = ({ id, deprecated_at }: PredefinedCategory) => Boolean(deprecated_at) && parts.categories?.includes(id);
    if (element.elementData.predefinedCategories?.some(isRemoved)) throw stepFailure('ERRORS.AUTOMATION_LABEL_GONE');
    return Object.entries(parts).map(([part, value]) => [`${element.uuid}_${part}`, value]);
  });
  return withoutLostPersons(list, Object.fromEntries(pairs), before);
}
