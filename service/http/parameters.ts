import type { Json } from '../../src/shared/records';
import { failure } from './errors';
import { parseJson } from './json';

/**
 * Validates request parameters. A check returns the typed value, or throws an error that names the parameter. Queries are text, so
 * numbers and booleans may arrive as text.
 */
export type Check<Value> = ((value: unknown, name: string) => Value) & { isOptional?: true };
export type Fields = Record<string, Check<unknown>>;
type OptionalKey<F extends Fields> = { [Key in keyof F]: F[Key] extends { isOptional: true } ? Key : never }[keyof F];
export type Values<F extends Fields> = { [Key in Exclude<keyof F, OptionalKey<F>>]: ReturnType<F[Key]> } & {
  [Key in OptionalKey<F>]?: ReturnType<F[Key]>;
};

const wrong = (name: string, wanted: string) => failure('API_VALIDATION_FAILED', `"${name}" must be ${wanted}.`);

const matching =
  (pattern: RegExp, wanted: string): Check<string> =>
  (value, name) => {
    if (typeof value !== 'string' || !pattern.test(value)) throw wrong(name, wanted);
    return value;
  };

export const text: Check<string> = (value, name) => {
  if (typeof value !== 'string') throw wrong(name, 'a text');
  return value;
};

/** A non-empty text. Surrounding whitespace is removed. */
export const filledText: Check<string> = (value, name) => {
  const trimmed = text(value, name).trim();
  if (!trimmed) throw wrong(name, 'a text that is not empty');
  return trimmed;
};

export const number: Check<number> = (value, name) => {
  const result = typeof value === 'string' && value.trim() ? Number(value) : value;
  if (typeof result !== 'number' || !Number.isFinite(result)) throw wrong(name, 'a number');
  return result;
};

/** Adding 1 to a much larger number does not change it. */
const MAXIMAL_PLACE = 1e15;

/** A place in an order, before and after which others can still be put. */
export const place: Check<number> = (value, name) => {
  const result = number(value, name);
  if (Math.abs(result) > MAXIMAL_PLACE) throw wrong(name, `a number up to ${MAXIMAL_PLACE}`);
  return result;
};

/** An id, a count or a position: a whole number that can be represented exactly. */
export const integer: Check<number> = (value, name) => {
  const result = number(value, name);
  if (!Number.isSafeInteger(result)) throw wrong(name, 'a whole number');
  return result;
};

/** How many records to return or to skip. */
export const amount: Check<number> = (value, name) => {
  const result = integer(value, name);
  if (result < 0) throw wrong(name, 'a whole number from 0 on');
  return result;
};

export const boolean: Check<boolean> = (value, name) => {
  if (value !== true && value !== false && value !== 'true' && value !== 'false') throw wrong(name, 'true or false');
  return value === true || value === 'true';
};

export const uuid = matching(/^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i, 'a uuid');

/** The key of an entry's value: the uuid of a field, and the name of one part of its value. */
export const valueKey = matching(/^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}_\w+$/i, 'the key of a value');

export const day: Check<string> = (value, name) => {
  const date = new Date(typeof value === 'string' && value.length === 10 ? `${value}T00:00:00Z` : Number.NaN);
  // Converting the date back rejects February 31, which `Date` would turn into a day in March.
  if (Number.isNaN(date.getTime()) || date.toISOString().slice(0, 10) !== value) throw wrong(name, 'a day such as 2024-03-05');
  return value;
};

export const stamp: Check<string> = (value, name) => {
  const time = typeof value === 'string' ? Date.parse(value) : Number.NaN;
  // Timestamps are compared as text, which works only for years with four digits.
  const iso = Number.isNaN(time) ? '' : new Date(time).toISOString();
  if (!/^\d{4}-/.test(iso)) throw wrong(name, 'a time such as 2024-03-05T08:00:00.000Z');
  return iso;
};

export const dayOrStamp: Check<string> = (value, name) => {
  if (typeof value === 'string' && value.length === 10) return day(value, name);
  if (typeof value !== 'string' || Number.isNaN(Date.parse(value)))
    throw wrong(name, 'a day such as 2024-03-05, or a time such as 2024-03-05T08:00:00.000Z');
  return stamp(value, name);
};

/** An id, short id or uuid. */
export const allId: Check<string | number> = (value, name) => {
  if (typeof value !== 'string' && typeof value !== 'number') throw wrong(name, 'an id, short id or uuid');
  return value;
};

/** Anything that JSON can hold. */
export const json: Check<Json> = (value) => value as Json;

/** An object with arbitrary keys. */
export const record: Check<Record<string, unknown>> = (value, name) => {
  if (typeof value !== 'object' || value === null || Array.isArray(value)) throw wrong(name, 'an object');
  return value as Record<string, unknown>;
};

/** An object whose values all pass the check. */
export const recordOf =
  <Value>(check: Check<Value>): Check<Record<string, Value>> =>
  (value, name) =>
    Object.fromEntries(Object.entries(record(value, name)).map(([key, member]) => [key, check(member, `${name}.${key}`)]));

export const oneOf =
  <const Value extends string | number>(...values: readonly Value[]): Check<Value> =>
  (value, name) => {
    const result = values.find((known) => known === value || String(known) === value);
    if (result === undefined) throw wrong(name, `one of ${values.join(', ')}`);
    return result;
  };

/** Accepts a single value as an array of one, since queries cannot distinguish them. */
export const listOf =
  <Value>(check: Check<Value>, most = Number.POSITIVE_INFINITY): Check<Value[]> =>
  (value, name) => {
    const items = Array.isArray(value) ? value : [value];
    if (items.length > most) throw wrong(name, `a list of ${most} items at most`);
    return items.map((item, index) => check(item, `${name}[${index}]`));
  };

/** For query parameters, where everything is text: values other than plain ones are sent as JSON. A repeated key gives an array. */
export const inJson =
  <Value>(check: Check<Value>): Check<Value> =>
  (value, name) => {
    const read = (item: unknown): unknown => (typeof item === 'string' ? parseJson(item, () => wrong(name, 'JSON')) : item);
    return check(Array.isArray(value) ? value.flatMap(read) : read(value), name);
  };

export const orNull =
  <Value>(check: Check<Value>): Check<Value | null> =>
  (value, name) =>
    value === null ? null : check(value, name);

export const optional = <Value>(check: Check<Value>) =>
  Object.assign((value: unknown, name: string) => check(value, name), { isOptional: true as const });

/** For values that may be missing or null. */
export const nullable = <Value>(check: Check<Value>) => optional(orNull(check));

/**
 * Limits names on every route, since they are repeated in many responses, such as an author's in every entry. A `name` can be long: when
 * a text field is converted, its texts become names of labels.
 */
const maximalLengths = new Map([
  ['name', 10_000],
  ...['fullname', 'username', 'initials', 'itemName', 'itemNamePlural', 'clientName', 'fileName', 'email', 'emailOrUsername'].map(
    (key) => [key, 1000] as const,
  ),
  ['imageLink', 10_000],
  ['description', 1_000_000],
]);

/** Validates the given properties of an object and drops all others, so that clients cannot set anything else. */
export const fields =
  <F extends Fields>(checks: F): Check<Values<F>> =>
  (value, name) => {
    const given = record(value ?? {}, name);
    const result: Record<string, unknown> = {};
    for (const [key, check] of Object.entries(checks)) {
      const member = Object.hasOwn(given, key) ? given[key] : undefined;
      const most = typeof member === 'string' && maximalLengths.get(key);
      if (most && member.length > most) throw wrong(key, `a text of ${most} characters at most`);
      if (member !== undefined) result[key] = check(member, key);
      else if (!check.isOptional) throw failure('MISSING_PARAMETERS', `"${key}" is missing.`);
    }
    return result as Values<F>;
  };

/**
 * An object that clients store, of which the server reads the given properties, also in the requests of others. They are validated, and all
 * others are kept as they are.
 */
export const recordWith =
  <F extends Fields>(checks: F): Check<Record<string, unknown> & Values<F>> =>
  (value, name) => ({ ...record(value, name), ...fields(checks)(value, name) });
