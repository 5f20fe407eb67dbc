import { afterEach, beforeEach, expect, expectTypeOf, test, vi } from 'vitest';
import { logger } from '../logger';
import { type ParametersFor, typed, validateParameters } from './validateParameters';

const prefix = 'TavrinSharedUtils.validateParameters: ';
let warn: ReturnType<typeof vi.spyOn>;
let error: ReturnType<typeof vi.spyOn>;
beforeEach(() => {
  warn = vi.spyOn(logger, 'warn').mockImplementation(() => {});
  error = vi.spyOn(logger, 'error').mockImplementation(() => {});
});
afterEach(() => vi.restoreAllMocks());

test('copies the parameters only to add default values', () => {
  // A key that is present but undefined counts as missing, so name gets its default. $$hashKey has
  // no description, yet must not cause a warning.
  const given = { id: 1, name: undefined, $$hashKey: 'x' };
  const nested = {};
  const result = validateParameters(given, {
    id: { type: 'number' },
    name: { type: 'string', default: 'new' },
    extra: { default: nested },
    free: { type: ['string', 'undefined'] },
  });
  expect(result).toEqual({ id: 1, name: 'new', $$hashKey: 'x', extra: {} });
  // The default itself ends up in the result, not a copy, so calls that share a description share
  // this object too.
  expect(result.extra).toBe(nested);
  expect('free' in result).toBe(false);
  expect(given.name).toBe(undefined);

  // Only undefined counts as missing, so 0 is kept. As no default is added, the caller's own
  // object comes back.
  const same = { id: 0 };
  expect(validateParameters(same, { id: { type: 'number' } })).toBe(same);
  expect(validateParameters(undefined, { id: { default: 7 } })).toEqual({ id: 7 });
  expect(warn).not.toHaveBeenCalled();
  expect(error).not.toHaveBeenCalled();

  // The cast hides the extra key from the compiler. At run time, it only causes a warning and
  // stays in the result.
  expect(validateParameters({ id: 1, other: 2 } as { id: number }, { id: {} })).toEqual({ id: 1, other: 2 });
  expect(warn.mock.calls).toEqual([['You passed an unexpected parameter:', 'other']]);
});

test('accepts values of the right type only', () => {
  // Each case holds a value, its type and the expected message without the prefix, or undefined if
  // the value passes. A single name is lowercased, so 'NaN' becomes the unknown 'nan', while names
  // in a list are taken as they are. A list is read from the left until a name matches or is
  // unknown: 'a' passes ['string', 'money'] but fails at 'money' before reaching a later 'string'.
  const cases: [unknown, any, string | undefined][] = [
    [Number.NaN, 'number', 'x is not of type number. Got value: NaN of type number'],
    [Number.POSITIVE_INFINITY, 'number', 'x is not of type number. Got value: Infinity of type number'],
    [Number.NaN, ['number', 'NaN'], undefined],
    [Number.NaN, 'NaN', 'Unsupported type: nan'],
    ['a', 'String', undefined],
    ['a', ['String'], 'Unsupported type: String'],
    ['a', ['string', 'money'], undefined],
    ['a', ['number', 'money', 'string'], 'Unsupported type: money'],
    [null, 'object', 'x is not of type object. Got value: null of type object'],
    [[1], 'object', undefined],
    [{}, 'array', 'x is not of type array. Got value: [object Object] of type object'],
    [[1, 2], ['string', 'number'], 'x is not of type string or number. Got value: 1,2 of type object'],
    [new Date(), 'date', undefined],
    [null, ['string', 'null'], undefined],
    [undefined, 'any', 'x is required'],
    [undefined, ['any', 'undefined'], undefined],
  ];
  for (const [x, type, problem] of cases) {
    const check = () => validateParameters({ x }, { x: { type } });
    if (problem === undefined) expect(check()).toEqual({ x });
    else expect(check).toThrow(new Error(prefix + problem));
  }
});

test('reports all problems in one error, in the order of the descriptions', () => {
  // Without a type, id is still required. Defaults are checked like passed values, so age fails
  // because 3 > 3 is false. The check of free returns undefined, which is not false and therefore
  // passes.
  const descriptions: any = {
    id: {},
    name: { type: 'string' },
    broken: null,
    age: { default: 3, customCheck: (age: number) => age > 3 },
    free: { type: ['undefined'], customCheck: () => undefined },
  };
  expect(() => validateParameters({ name: 5 }, descriptions)).toThrow(
    new Error(
      `${prefix}id is required, name is not of type string. Got value: 5 of type number, ` +
        'Invalid description of parameter. broken:null, age did not pass custom check. Got value: 3',
    ),
  );
  expect(() => validateParameters({}, null as any)).toThrow(new Error(`${prefix}paramDescriptions is required`));
});

test('the message and the log contain no secrets', () => {
  const given: any = { password: 'hunter2', token: 'hunter2', payload: { user: { accessToken: 'hunter2' } }, req: { body: 'hunter2' } };
  // The cycle proves that masking ends even if an object contains itself.
  given.payload.self = given.payload;
  let message = '';
  try {
    validateParameters(given, { password: { type: 'number' }, token: { customCheck: () => false }, payload: { type: 'array' }, req: {} });
  } catch (thrown) {
    message = String(thrown);
  }
  expect(message).toContain('Password cleared out by validateParameters');
  // Three calls are expected: one for each failed type test, password and payload, and one for the
  // whole object. The failed custom check of token logs nothing by itself.
  expect(error.mock.calls.length).toBeGreaterThan(2);
  // The masked copy is cyclic as well, and JSON.stringify would throw on it, so self is left out.
  const lines = [
    message,
    ...error.mock.calls.flat().map((value: any) => JSON.stringify(value, (key, inner) => (key === 'self' ? undefined : inner))),
  ];
  expect(lines.join()).not.toContain('hunter2');
  // Masking must work on a copy, since the caller still needs the real value.
  expect(given.password).toBe('hunter2');
});

test('callers get their own types back, and types derived from descriptions are those of typed()', () => {
  const given: { list: { id: number }; query?: string } = { list: { id: 1 } };
  const { list, query } = validateParameters(given, { list: { type: 'object' }, query: { type: 'string', default: '' } });
  expectTypeOf(list.id).toEqualTypeOf<number>();
  expectTypeOf(query).toEqualTypeOf<string>();
  // @ts-expect-error: would be refused at run time
  expect(() => validateParameters({ list: 5 }, { list: { type: 'object' } })).toThrow();
  // @ts-expect-error: the type of the value has to include null
  typed<Date>('object', 'null');

  // At run time only the kind is tested: a Date passes as 'object', and the members of ids are not
  // looked at. A missing filter is fine, but null matches neither of its names.
  const descriptions = { ids: typed<number[]>('array'), filter: typed<Date | undefined>('object', 'undefined') };
  expectTypeOf<ParametersFor<typeof descriptions>['ids']>().toEqualTypeOf<number[]>();
  expect(validateParameters({ ids: [1] }, descriptions)).toEqual({ ids: [1] });
  expect(() => validateParameters({ ids: [1], filter: null as never }, descriptions)).toThrow();
});
