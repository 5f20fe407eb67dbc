import { logger } from '../logger';

interface TypesByName {
  number: number;
  NaN: number;
  string: string;
  /** Any object, array, date or function. */
  object: object;
  array: readonly unknown[];
  function: (...values: never[]) => unknown;
  boolean: boolean;
  date: Date;
  undefined: undefined;
  null: null;
  any: unknown;
}
type ParameterTypeName = keyof TypesByName;

/** Describes how a parameter is validated. Descriptions are normalized in place, so they can be shared but not frozen. */
export interface ParameterDescription {
  /** A single name is case-insensitive. */
  type?: ParameterTypeName | readonly ParameterTypeName[];
  /** Used if the value is missing. */
  default?: unknown;
  /** The value is invalid only if this returns false, not another falsy value. */
  customCheck?(value: unknown): unknown;
}
export type ParameterDescriptions = Record<string, ParameterDescription>;

/** An optional boolean. */
export const flag = (byDefault: boolean) => ({ type: 'boolean', default: byDefault }) as const;

declare const valueType: unique symbol;
interface Typed<Value> {
  type: readonly ParameterTypeName[];
  /** Exists only for TypeScript. */
  readonly [valueType]: Value;
}
type NamesFor<Value> = Value extends unknown
  ? { [Name in ParameterTypeName]: Value extends TypesByName[Name] ? Name : never }[ParameterTypeName]
  : never;

/** Says which records, lists or functions a parameter takes: `typed<FilterTree | null>('object', 'null')`. Only their kind is checked. */
export function typed<Value>(...type: NamesFor<Value>[]): Typed<Value> {
  const description: Omit<Typed<Value>, typeof valueType> = { type };
  return description as Typed<Value>;
}

type NamesIn<Description> = Description extends { type: infer Type } ? (Type extends readonly unknown[] ? Type[number] : Type) : 'any';
type TypeOf<Description> = Description extends Typed<infer Value> ? Value : TypesByName[NamesIn<Description> & ParameterTypeName];

type IsOptional<Description> =
  Description extends Typed<infer Value>
    ? undefined extends Value
      ? true
      : false
    : 'undefined' extends NamesIn<Description>
      ? true
      : false;
type HasDefault<Description> = Description extends { default: unknown } ? true : false;

/** The type of the parameters that callers pass. */
export type ParametersFor<Descriptions> = string extends keyof Descriptions
  ? object
  : {
      [Name in keyof Descriptions as true extends HasDefault<Descriptions[Name]> | IsOptional<Descriptions[Name]> ? never : Name]: TypeOf<
        Descriptions[Name]
      >;
    } & { -readonly [Name in keyof Descriptions]?: TypeOf<Descriptions[Name]> };
/** If all parameters are optional, the object is optional too. */
type GivenParameters<Descriptions> =
  object extends ParametersFor<Descriptions> ? ParametersFor<Descriptions> | undefined : ParametersFor<Descriptions>;

/** The type of the validated parameters, with defaults filled in. */
export type ValidatedParameters<Descriptions> = {
  [Name in keyof Descriptions as HasDefault<Descriptions[Name]> extends true
    ? Name
    : IsOptional<Descriptions[Name]> extends true
      ? never
      : Name]: TypeOf<Descriptions[Name]>;
} & { [Name in keyof Descriptions]?: TypeOf<Descriptions[Name]> };

/** The caller's own types hold, since they say more than a description. Defaults are filled in. */
type Validated<Given, Descriptions> = unknown extends Given
  ? ValidatedParameters<Descriptions>
  : NonNullable<Given> & {
      [Name in keyof Descriptions as HasDefault<Descriptions[Name]> extends true ? Name : never]: Name extends keyof NonNullable<Given>
        ? Exclude<NonNullable<Given>[Name], undefined>
        : TypeOf<Descriptions[Name]>;
    };

const isObject = (value: unknown): value is object => (typeof value === 'object' && value !== null) || typeof value === 'function';

const tests: Record<string, ((value: unknown) => boolean) | undefined> & Record<ParameterTypeName, (value: unknown) => boolean> = {
  number: (value) => Number.isFinite(value),
  NaN: (value) => Number.isNaN(value),
  string: (value) => typeof value === 'string',
  object: isObject,
  array: Array.isArray,
  function: (value) => typeof value === 'function',
  boolean: (value) => typeof value === 'boolean',
  date: (value) => value instanceof Date,
  undefined: (value) => value === undefined,
  null: (value) => value === null,
  any: () => true,
};

const secrets = new Set(['password', 'token', 'accessToken']);
const isPlain = (value: unknown) => Array.isArray(value) || [Object.prototype, null].includes(Object.getPrototypeOf(value));

/** Returns the value for an error message or the log, without secrets, even in nested objects. */
function shown(name: string, value: unknown, seen = new Map<object, unknown>()): unknown {
  if (typeof value === 'string') return secrets.has(name) ? 'Password cleared out by validateParameters' : value;
  if (!isObject(value)) return value;
  if (name === 'req') return 'request object (logging prevented by validateParameters)';
  if (!isPlain(value)) return value;
  if (seen.has(value)) return seen.get(value);
  const copy = Array.isArray(value) ? [] : {};
  seen.set(value, copy);
  for (const [key, member] of Object.entries(value)) Object.assign(copy, { [key]: shown(Array.isArray(value) ? name : key, member, seen) });
  return copy;
}

function asText(name: string, value: unknown): string {
  const text = shown(name, value);
  return tests.object(text) && !Array.isArray(text) && !tests.date(text) ? '[object Object]' : String(text);
}

function findTypeProblem(name: string, value: unknown, types: readonly string[]): string | undefined {
  let problem: string | undefined;
  for (const type of types) {
    const passes: ((value: unknown) => boolean) | undefined = tests[type];
    if (passes?.(value)) return undefined;
    if (passes) continue;
    problem = `Unsupported type: ${type}`;
    break;
  }
  logger.error('error validating', name, 'with value:', shown(name, value));
  return problem ?? `${name} is not of type ${types.join(' or ')}. Got value: ${asText(name, value)} of type ${typeof value}`;
}

const makeError = (message: string) => new Error(`TavrinSharedUtils.validateParameters: ${message}`);

/**
 * Validates the parameters of a function and adds defaults. If any are invalid, throws one error that lists all problems. Returns the
 * caller's object unless a default was added. This runs on almost every call, often once per entry, so valid parameters are neither
 * copied nor logged.
 */
export function validateParameters<const Descriptions extends ParameterDescriptions, Given extends GivenParameters<Descriptions>>(
  parameters: Given,
  descriptions: Descriptions,
): Validated<Given, Descriptions> {
  if (!tests.object(descriptions)) throw makeError('paramDescriptions is required');

  const given = (parameters || {}) as Record<string, unknown>;
  let result = given;
  let problems: string[] | undefined;

  for (const key in given) {
    if (!descriptions[key] && key !== '$$hashKey' && Object.hasOwn(given, key)) {
      logger.warn('You passed an unexpected parameter:', key);
    }
  }

  for (const name in descriptions) {
    const description: ParameterDescription = descriptions[name];
    if (!description) {
      problems = [...(problems ?? []), `Invalid description of parameter. ${name}:${description}`];
      continue;
    }
    if (typeof description.type === 'string') description.type = [description.type.toLowerCase() as ParameterTypeName];
    const types = description.type as readonly string[] | undefined;

    let value = result[name];
    let problem: string | undefined;
    if (value === undefined) {
      if ('default' in description) {
        value = description.default;
        if (result === given) result = { ...given };
        result[name] = value;
      } else if (!types?.includes('undefined')) {
        problem = `${name} is required`;
      }
    }
    if (!problem && types) problem = findTypeProblem(name, value, types);
    if (!problem && description.customCheck && description.customCheck(value) === false) {
      problem = `${name} did not pass custom check. Got value: ${asText(name, value)}`;
    }
    if (problem) problems = [...(problems ?? []), problem];
  }

  if (problems) {
    logger.error('invalid parameters', shown('', result), 'validation: ', descriptions);
    throw makeError(problems.join(', '));
  }
  return result as Validated<Given, Descriptions>;
}
