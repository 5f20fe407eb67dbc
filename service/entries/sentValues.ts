import { castArray, difference, isEmpty, isEqual, uniq } from 'lodash-es';
import type { DependencyTag, List } from '../../src/shared/records';
import { splitDurationString } from '../../src/shared/utils/dates/durations';
import { getUniversalMoment } from '../../src/shared/utils/dates/universalMoment';
import { entryValueKey } from '../../src/shared/utils/entries/entryValue';
import type { Grant } from '../access/rights';
import { caller } from '../http/caller';
import { failure } from '../http/errors';
import { number } from '../http/parameters';
import { allElementsOf } from '../lists/elements';
import { checkValues } from './values';

type Values = Record<string, unknown>;

/** The properties of an entry that requests can set, besides its values. */
const settableColumns = new Set(['uuid', 'created_at', 'sortOrder', 'checklists']);
const settableLater = new Set(['sortOrder', 'checklists']);
const durationUnits = new Set(['millisecond', 'second', 'minute', 'hour', 'day', 'week', 'month', 'quarter', 'year']);

const isDuration = (value: unknown) => {
  const [, unit = ''] = splitDurationString(String(value)) ?? [];
  return durationUnits.has(unit) && /^\s*-?\s*\d+\s*[a-z]+\s*$/i.test(String(value));
};

interface Sent {
  list: List;
  grant: Grant;
  given: Readonly<Values>;
  /** The entry that is changed. */
  before?: Readonly<Values>;
  /** Returns the changed or new entry as the caller reads it. */
  read: () => Readonly<Values>;
}

const refuse = (message: string) => failure('API_VALIDATION_FAILED', message);

/** Returns the keys that no value is stored for. Scripts also send whole entries that they have read, with what the server computes. */
function findUnknownKeys({ given, before, read }: Sent, taken: Readonly<Values>): string[] {
  const columns = before ? settableLater : settableColumns;
  const keys = Object.keys(given).filter((key) => given[key] !== undefined && !(key in taken) && !columns.has(key));
  const current = keys.length ? read() : {};
  const isWhole = before ? given.id === current.id : given.id !== undefined;
  return keys.filter((key) => !Object.hasOwn(current, key) || !(isWhole || isEqual(given[key], current[key])));
}

/** Returns the first item of a list that its field does not take. */
function findDropped({ list, grant, given, before }: Sent, key: string, taken: unknown): unknown {
  const items = uniq(castArray(given[key]));
  if (!Array.isArray(taken) || taken.length >= items.length) return undefined;
  return items.find((item) => isEmpty(checkValues(list, grant, { [key]: [item] }, before)[key]));
}

function isMisread(key: string, value: unknown, taken: unknown): boolean {
  if (key.endsWith('_tags')) return Object.values((value ?? {}) as Record<string, DependencyTag>).some(({ lag }) => !isDuration(lag));
  if (typeof value !== 'string' || value === '') return false;
  return taken === null || (key.endsWith('_duration') && !isDuration(value));
}

/** Whether the field is set up for one item or for whole numbers, and the value is none. Items that the entry already had may stay. */
function isAgainstSettings({ list, before = {} }: Sent, key: string, taken: unknown): boolean {
  const elementData = allElementsOf(list.id).find(({ uuid }) => key.startsWith(`${uuid}_`))?.elementData;
  if (Array.isArray(taken))
    return elementData?.multiple === false && taken.length > 1 && difference(taken, castArray(before[key])).length > 0;
  return typeof taken === 'number' && elementData?.format?.name === 'integer' && !Number.isInteger(taken);
}

function demandClearDates({ list, before = {} }: Sent, taken: Readonly<Values>): void {
  const makeDate = getUniversalMoment(caller().user?.timezone);
  for (const element of allElementsOf(list.id)) {
    const keys = (['date', 'endDate', 'duration', 'hasTime'] as const).map((part) => entryValueKey(element, part));
    if (!keys.some((key) => key in taken && !isEqual(taken[key], before[key]))) continue;
    const [start, end, duration, hasTime] = keys.map((key) => (key in taken ? taken[key] : before[key]) as string | null | undefined);
    const isTimed = hasTime ?? element.businessData.hasTime;
    const timed = isTimed ? undefined : keys.slice(0, 2).find((key) => taken[key] !== before[key] && String(taken[key] ?? '').length > 10);
    // clients show the day of such a time, which depends on the time zone
    if (timed) throw refuse(`"${timed}" has a time, for which "${keys[3]}" must be true. Otherwise send a day such as 2024-03-05.`);
    if (start && end && makeDate(end).isBefore(makeDate(start), hasTime ? 'millisecond' : 'day'))
      throw refuse(`"${keys[1]}" must not be before "${keys[0]}".`);
    if (duration?.startsWith('-')) throw refuse(`"${keys[2]}" must not be negative.`);
  }
}

/**
 * Refuses what `checkValues` has dropped or emptied if an API key or an OAuth client has sent it, since a script takes the response for
 * success. Our own clients send changes that were made offline: a label or a person may be gone by then, and the rest has to be saved.
 */
export function demandTaken(sent: Sent, taken: Readonly<Values>): void {
  if (!caller().holder.isDelegated) return;
  const unknown = findUnknownKeys(sent, taken);
  if (unknown.length) throw refuse(`There is no value that can be set under ${unknown.map((key) => `"${key}"`).join(', ')}.`);
  const { given, before } = sent;
  // only a new entry can be placed first or last by name
  if (before && given.sortOrder !== undefined) number(given.sortOrder, 'sortOrder');
  for (const key of Object.keys(taken)) {
    const value = given[key];
    if (value == null || (before && isEqual(value, before[key]))) continue;
    const dropped = findDropped(sent, key, taken[key]);
    if (dropped !== undefined) throw refuse(`"${key}" cannot contain ${JSON.stringify(dropped)}.`);
    if (isMisread(key, value, taken[key]) || isAgainstSettings(sent, key, taken[key]))
      throw refuse(`"${key}" cannot be ${JSON.stringify(value)}.`);
  }
  demandClearDates(sent, taken);
}
