import { expect, it } from 'vitest';
import { evaluateFormula, type Names, parseFormula } from './formulas';

const id = (index: number) => `0000000${index}-0000-4000-8000-000000000000`;
const fields: Record<string, string> = { Hours: id(1), 'Net price': id(2), Tasks: id(3), Effort: id(4), Größe: id(5) };
const find = (name: string) => {
  if (!fields[name]) throw new Error(`unknown ${name}`);
  return fields[name];
};
const names: Names = { field: find, reference: find, fieldOf: (_, name) => find(name) };
const source = {
  valueOf: (uuid: string) => ({ [id(1)]: 3, [id(2)]: 2.5 })[uuid] ?? null,
  valuesOf: () => [1, null, 5],
};

it.each([
  ['Hours * {Net price} + 1', 8.5],
  ['2 + 3 * -(4 - 1)', -7],
  ['1,5 * 2', 3],
  ['power(2,3) + max(1, Hours, 2)', 11],
  ['sum({Tasks:Effort}) + count({Tasks:Effort}) * 10 + avg({Tasks:Effort})', 29],
  ['Hours - Größe', 3],
  ['10 / 4 / 5', 0.5],
])('%s', (text, expected) => {
  expect(evaluateFormula(parseFormula(text, names).withIds, source)).toEqual({ value: expected, valueErrorMessage: null });
});

/** Binary fractions are not exact: without rounding, the first result would be 2.8e-17. */
it.each([
  ['0.3 - 0.1 - 0.2', 0],
  ['0.1 - 0.3 + 0.2', 0],
  ['-(0.1 - 0.1)', 0],
  ['12345.67 - 12345.62 - 0.05', 0],
  ['12345.67 - (12345.62 + 0.01)', 0.04],
  ['1000000.1 * 3 - 3000000.3', 0],
  ['0.1 * 3', 0.3],
  ['10 / 3', 3.33333333333333],
  ['1700000000001 - 1700000000000', 1],
  ['9007199254740991 - 0', 9007199254740991],
  ['12345678901234.56 - 0.01', 12345678901234.55],
])('%s is computed as on paper', (text, expected) => {
  expect(evaluateFormula(parseFormula(text, names).withIds, source).value).toBe(expected);
});

it('stores uuids instead of names', () => {
  expect(parseFormula('Sum( {Tasks:Effort} ) + {Net price}', names).withIds).toBe(`sum(${id(3)}:${id(4)}) + ${id(2)}`);
});

it('explains in the entry why there is no value', () => {
  const { withIds } = parseFormula('Hours / Größe', names);
  expect(evaluateFormula(withIds, source)).toEqual({ value: null, valueErrorMessage: expect.stringContaining('division by zero') });
});

it.each([
  ['1 + § 2', 'FORM2', "Character '§' is not allowed at position 5"],
  ['1 +', 'FORM2', 'incomplete'],
  ['(1 + 2', 'FORM2', 'incomplete'],
  ['sqrt(1, 2)', 'FORM2', 'position 10'],
  ['alert(1)', 'FORM3', 'alert'],
  ['1 / 0', 'FORM7', 'zero'],
  ['('.repeat(200), 'FORM2', 'position'],
])('rejects %s', (text, code, description) => {
  expect(() => parseFormula(text, names)).toThrow(
    expect.objectContaining({ record: expect.objectContaining({ code, description: expect.stringContaining(description) }) }),
  );
});
