/*
 * Checks that toJsonBytes writes JSON that parses to the same value as that of JSON.stringify, for
 * long and short arrays, with and without cached texts.
 */
import { expect, test } from 'vitest';
import { keepText, toJsonBytes } from './json';

test('writes long responses as the same JSON as JSON.stringify', () => {
  const numbers = Array.from({ length: 50 }, (_, index) => index);
  const entries = numbers.map((id) => ({ id, text: `"Käse" 🧀 ${id} `.repeat(200), gone: undefined }));
  const values = [
    { entries, numbers, short: [1, undefined], total: 50, gone: undefined },
    { numbers, entries },
    [...numbers, undefined, null, entries],
    entries,
    { total: 0 },
    [],
    {},
    null,
    'text',
  ];
  // Only the copies are marked for caching, so `entries` still takes the uncached path.
  const kept = entries.map((entry) => ({ ...entry }));
  kept.forEach(keepText);
  for (const value of [...values, { kept, total: 50 }, { kept: [...kept, null], entries }, kept]) {
    const text = Buffer.from(toJsonBytes(value, JSON.stringify)).toString();
    // Parsed values are compared, since long arrays move to the end of their record.
    expect(JSON.parse(text)).toEqual(JSON.parse(JSON.stringify(value)));
  }
});
