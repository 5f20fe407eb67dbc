import { logger } from '../logger';

interface TypesByName {
  number: number;
  NaN: number;
  string: string;
  /** Any object, array, date or function. */
  object: any;
  array: any[];
  function: (...values: any[]) => any;
  boolean: boolean;
  date: Date;
  undefined: undefined;
  null: null;
  any: any;
}
type ParameterTypeName = keyof TypesByName;

/** Describes how a parameter is validated. Descriptions are normalized in place, so they can be shared but not frozen. */
export interface ParameterDescription {
  /** A single name is case-insensitive. */
  type?: ParameterTypeName | readonly ParameterTypeName[];
  /** Used if the value is missing. */
  default?: unknown;
  /** The value is invalid only if this returns false, not another falsy value. */
  customCheck?: (value: any) => unknown;
}
export type ParameterDescriptions = Record<string, ParameterDescription>;

/** An optional boolean. */
export const flag = (byDefault: boolean) => ({ type: 'boolean', default: byDefault }) as const;

type TypeOf<Description> = Description extends { type: infer Type }
  ? Type extends readonly ParameterTypeName[]
    ? TypesByName[Type[number]]
    : Type extends ParameterTypeName
      ? TypesByName[Type]
      : any
  : any;

type IsOptional<Description> = Description extends { type: infer Type }
  ? 'undefined' extends (Type extends readonly unknown[] ? Type[number] : Type)
    ? true
    : false
  : false;

type Present<Descriptions> = {
  [Name in keyof Descriptions as Descriptions[Name] extends { default: unknown }
    ? Name
    : IsOptional<Descriptions[Name]> extends true
      ? never
      : Name]: TypeOf<Descriptions[Name]>;
};
type Required<Descriptions> = {
  [Name in keyof Descriptions as Descriptions[Name] extends { default: unknown }
    ? never
    : IsOptional<Descriptions[Name]> extends true
      ? never
      : Name]: TypeOf<Descriptions[Name]>;
};

/** Arrays may be readonly, because they are not modified. */
type Given<Value> = unknown extends Value ? Value : Value extends unknown[] ? Readonly<Value> : Value;

/** The type of the parameters that callers pass. */
export type ParametersFor<Descriptions> = { [Name in keyof Required<Descriptions>]: Given<Required<Descriptions>[Name]> } & {
  -readonly [Name in keyof Descriptions]?: Given<TypeOf<Descriptions[Name]>>;
};
/** If all parameters are optional, the object is optional too. */
type GivenParameters<Descriptions> =
  object extends ParametersFor<Descriptions> ? ParametersFor<Descriptions> | undefined : ParametersFor<Descriptions>;
/** The type of the validated parameters, with defaults filled in. */
export type ValidatedParameters<Descriptions> = Present<Descriptions> & { [Name in keyof Descriptions]?: TypeOf<Descriptions[Name]> };

const tests: Record<string, ((value: unknown) => boolean) | undefined> & Record<ParameterTypeName, (value: unknown) => boolean> = {
  number: (value) => Number.isFinite(value),
  NaN: (value) => Number.isNaN(value),
  string: (value) => typeof value === 'string',
  object: (value) => (typeof value === 'object' && value !== null) || typeof value === 'function',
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
function shown(name: string, value: any, seen = new Map<object, unknown>()): unknown {
  if (typeof value === 'string') return secrets.has(name) ? 'Password cleared out by validateParameters' : value;
  if (!tests.object(value)) return value;
  if (name === 'req') return 'request object (logging prevented by validateParameters)';
  if (!isPlain(value)) return value;
  if (seen.has(value)) return seen.get(value);
  const copy: any = Array.isArray(value) ? [] : {};
  seen.set(value, copy);
  for (const key of Object.keys(value)) copy[key] = shown(Array.isArray(value) ? name : key, value[key], seen);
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
export function validateParameters<const Descriptions extends ParameterDescriptions>(
  parameters: GivenParameters<Descriptions>,
  descriptions: Descriptions,
): ValidatedParameters<Descriptions> {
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
  return result as ValidatedParameters<Descriptions>;
}
