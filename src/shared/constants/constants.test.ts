/*
 * Checks rules between the shared tables that their types don't enforce, such as unique numbers
 * and matching tags, and tries the number patterns on sample texts.
 */
import { expect, test } from 'vitest';
import { apps } from '../editions';
import { TavrinControlsShared } from './index';

test('every type of view has a unique number, and the subsets use the same ones', () => {
  const { viewTypes, listViewModi, userViewModi } = TavrinControlsShared;
  // A duplicate, a gap or a number outside 0 to 26 fails. The comparator is needed because the
  // default sort compares as text and puts 10 before 2.
  expect(Object.values(viewTypes).sort((a, b) => a - b)).toEqual(Array.from({ length: 27 }, (_, id) => id));
  expect({ ...listViewModi, ...userViewModi }).toEqual(viewTypes);
});

test('the interfaces of an edition use only tags of that edition', () => {
  for (const edition of Object.values(apps)) {
    const tags = new Set(Object.values(edition.resourceTags).flatMap((group) => Object.values(group)));
    // Picks the quoted strings that are values or array items; keys are left out because a colon
    // follows them. The quotes stay in the match until `JSON.parse` removes them.
    const named = JSON.stringify(Object.values(edition.interfaces)).match(/(?<=[:[,])"[^"]+"(?=[\],}])/g) ?? [];
    // Without this, the loop below would pass unnoticed if the pattern found nothing.
    expect(named.length).toBeGreaterThan(2);
    for (const tag of named) expect(tags, `${edition.type}: ${tag}`).toContain(JSON.parse(tag));
  }
});

test('a palette has one colour for each state of a task', () => {
  const { categoryColors } = TavrinControlsShared;
  for (const flag of ['taskAddonTodoColor', 'taskAddonInProgressColor', 'taskAddonDoneColor'] as const) {
    expect(categoryColors.filter((color) => color[flag])).toHaveLength(1);
  }
});

test('recognizes numbers in either format', () => {
  const { POINT, COMMA } = TavrinControlsShared.decimalPatterns;
  const cases: [string, boolean, boolean][] = [
    ['1234', true, true],
    ['-1,234.5', true, false],
    ['1.234,5', false, true],
    ['1,234', true, true],
    ['1.5', true, false],
    ['.5', true, false],
    ['1 234,50', false, true],
    ["1'234.50", true, false],
    ['1\u202F234', true, true],
    ['1 23', false, false],
    ['1 234.567', true, false],
    ['12\n345', false, false],
    ['12,34.5', false, false],
    ['twelve', false, false],
    ['', false, false],
    ['-', false, false],
  ];
  // The text is part of the comparison so that a failure shows which case it was.
  for (const [text, point, comma] of cases) expect([text, POINT.test(text), COMMA.test(text)]).toEqual([text, point, comma]);
});
