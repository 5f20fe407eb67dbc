/*
 * Checks that the changes found turn the former text into the present one, and that the caret
 * moves along with its line.
 */
import { expect, test } from 'vitest';
import { findTextChanges, moveCaret } from './textChanges';

// "|" is the caret
test.each([
  ['one\ntwo|', 'ONE!\ntwo|'],
  ['one\nt|wo', 'zero\none\nt|wo\nthree'],
  ['one|', 'one|\ntwo'],
  ['|one', 'zero\n|one'],
  ['one\n|', 'zero\none\n|'],
  ['on|e\ntwo', 'on|e!\ntwo'],
  ['one\ntw|o\nthree', 'one\n|three'],
  ['|', '|one'],
])('findTextChanges and moveCaret keep the caret in its line: %j, %j', (before, after) => {
  const [former, present] = [before, after].map((text) => text.replace('|', ''));
  const changes = findTextChanges(former, present);
  // Positions refer to the former text, so the last change is applied first; otherwise an earlier
  // replacement would shift the later ones.
  const changed = changes.reduceRight((text, { from, to, insert }) => text.slice(0, from) + insert + text.slice(to), former);
  expect([changed, moveCaret(changes, before.indexOf('|'))]).toEqual([present, after.indexOf('|')]);
});
