/*
 * Checks that renamed page links do not cause a conflict with another change of the same line,
 * neither when merging nor when reverting.
 */
import { expect, test } from 'vitest';
import { mergeEntryValues, revertTexts } from './mergeEntryTexts';

const key = 'field_text';
const former = 'See [[Harbour]] and #Salt';

// The fourth case keeps both lines because the other version no longer refers to Harbour, so the
// new name cannot be applied there. In the fifth, the missing "and" means that more than a link
// was changed.
test.each<[name: string, mine: string, theirs: string, merged: string, hasBoth: boolean]>([
  ['a page was renamed here', 'See [[Port]] and #Salt', `${former} soon`, 'See [[Port]] and #Salt soon', false],
  ['a page was renamed there', `${former} soon`, 'See [[Harbour]] and #[[Sea salt]]', 'See [[Harbour]] and #[[Sea salt]] soon', false],
  ['two pages were renamed', 'See [[Port]] and #Salt', 'See [[Harbour]] and #Sugar', 'See [[Port]] and #Sugar', false],
  ['the other version has another link', 'See [[Port]] and #Salt', 'See #Salt', 'See #Salt\nSee [[Port]] and #Salt', true],
  ['somebody has also written here', 'See [[Port]], #Salt', `${former} soon`, `${former} soon\nSee [[Port]], #Salt`, true],
])('mergeEntryValues keeps one version of a line in which only links differ: %s', (_name, mine, theirs, merged, hasBoth) => {
  const { values, keysOfBoth } = mergeEntryValues({ [key]: theirs }, { [key]: mine }, { [key]: former });
  expect([values[key], keysOfBoth.length > 0]).toEqual([merged, hasBoth]);
});

test('revertTexts renames a page in texts that others have changed since', () => {
  const present = { [key]: 'See [[Port]] and #Salt soon' };
  // The written text serves as the former version and the undone one as mine, so Port becomes
  // Harbour again while the later "soon" stays.
  expect(revertTexts({ [key]: 'See [[Port]] and #Salt' }, { [key]: former }, present, [key])).toEqual({ [key]: `${former} soon` });
});
