import { expect, it } from 'vitest';
import { sortByReading } from './formulaValues';

it('sorts formulas after those that they read, also in a chain through hundreds of lists', () => {
  const reads: Record<string, string[]> = { total: ['net', 'tax'], tax: ['net', 'rate'], net: ['net'], rate: [] };
  expect([...sortByReading(['total', 'rate'], (name) => reads[name])]).toEqual(['net', 'rate', 'tax', 'total']);
  const last = 200_000;
  expect([...sortByReading([last], (index) => (index ? [index - 1] : []))].at(-1)).toBe(last);
});
