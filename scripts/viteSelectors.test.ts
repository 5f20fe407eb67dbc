import { expect, test } from 'vitest';
import { spreadSelector } from './viteSelectors';

test.each<[selector: string, expected: string[]]>([
  ['.card :is(.title, .value)', ['.card .title', '.card .value']],
  ['.card > :is(th, td):first-child', ['.card > th:first-child', '.card > td:first-child']],
  [':is(.button, .link)[disabled]', ['.button[disabled]', '.link[disabled]']],
  [':is(.light, .dark) :is(.a, [href="a, b"])::before', [':is(.light, .dark) .a::before', ':is(.light, .dark) [href="a, b"]::before']],
])('%s is one selector for each choice', (selector, expected) => {
  expect(spreadSelector(selector)).toEqual(expected);
});

test.each([
  '.card .title',
  // the version with lower specificity would lose against rules that it overrides now
  '.card :is(a, .link)',
  '.card :is(.a, .b:not(.c))',
  // the card can be between the two elements
  '.card :is(.list .title, .grid .title)',
  '.card:is(.a, .b)',
])('does not change %s', (selector) => {
  expect(spreadSelector(selector)).toEqual([selector]);
});
