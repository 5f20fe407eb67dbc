/*
 * Checks when the offered texts cover an edit: every value must be found in them, whether as a
 * whole text or as changed table cells.
 */
import { expect, test } from 'vitest';
import { isGivenBack } from './givenBack';

const texts = ['Lemons\n and limes', 'Half a thought'];

test.each<[payload: object, isGivenBack: boolean]>([
  [{ a_text: 'Lemons and limes ', a_textType: 'plain', updated_at: '2026-01-01' }, true],
  [{ a_text: 'Lemons and limes', b_text: 'Half a thought' }, true],
  [{ a_text: 'Lemons and limes', b_text: 'Not shown' }, false],
  [{ a_text: 'a' }, false],
  [{ a_text: '' }, false],
  [{ a_text: 'Lemons and limes', b_number: 5 }, false],
  [{ a_text: 'Lemons and limes', a_textType: 'markdown' }, false],
])('an edit of a lost list: %j', (payload, expected) => expect(isGivenBack(payload, texts)).toBe(expected));

test.each([
  ['| Boat | Port |\n| --- | --- |\n| Half a thought | Kiel |', true],
  ['| Boat | Port |\n| --- | --- |\n| Half a thought | Bremen |', false],
])('an edit of a table in a lost list: %s', (text, expected) => {
  // Compared with this table, the first edit changes only "Elbe" to "Half a thought", which was
  // offered. The second also changes "Kiel" to "Bremen", which was not.
  const former = { a_text: '| Boat | Port |\n| --- | --- |\n| Elbe | Kiel |' };
  expect([isGivenBack({ a_text: text }, texts, former), isGivenBack({ a_text: text }, texts)]).toEqual([expected, false]);
});
