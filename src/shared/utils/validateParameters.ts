import { logger } from '../logger';

interface TypesByName {
  number: number;
  NaN: number;
  string: string;
  /** Any record, list, date or function. */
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

/** How one parameter is checked. Descriptions are normalised where they stand: share them, but never freeze them. */
export interface ParameterDescription {
  /** A single name is read in lower case. */
  type?: ParameterTypeName | readonly ParameterTypeName[];
  /** Takes the place of an absent value. */
  default?: unknown;
  /** The value fails when this returns exactly false. */
  customCheck?: (value: any) => unknown;
}
export type ParameterDescriptions = Record<string, ParameterDescription>;

/** A switch that may be left out. */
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

/** Nothing changes a list that it is given. */
type Given<Value> = unknown extends Value ? Value : Value extends unknown[] ? Readonly<Value> : Value;

/** The type of the parameters that a caller passes for these descriptions. */
export type ParametersFor<Descriptions> = { [Name in keyof Required<Descriptions>]: Given<Required<Descriptions>[Name]> } & {
  -readonly [Name in keyof Descriptions]?: Given<TypeOf<Descriptions[Name]>>;
};
/** The record as a whole may be absent when each parameter may. */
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

/** The value as a message or a log line may show it: without secrets, also inside records. */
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
 * Checks the parameters of an operation and fills in defaults. Throws one error with all problems.
 * Returns the caller's own record unless a default was needed. It runs on nearly every call, often once per entry:
 * valid parameters cost no copy and no log line.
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
