/*
 * Checks the shortening with plain pieces and exact lengths, and then the component with real
 * comparisons in the DOM.
 */
import { expect, test, vi } from 'vitest';
import { ObservableValue } from '../../../binding/observableValue';
import { draw, kitInjector } from '../../testing/kit';
import './later';
import { type DiffPiece, makeSnippets } from './snippets';

test('shortens long parts in the middle, and long differences at the end', () => {
  const lengths = (...pieces: DiffPiece[]) => makeSnippets(pieces, true).map(({ text }) => text.length);
  // Unchanged text may have 50 + 3 characters. With 54 it becomes 25 + 7 + 25 = 57, where 7 is the
  // marker with its two spaces.
  expect(lengths([0, 'x'.repeat(53)], [0, 'x'.repeat(54)])).toEqual([53, 57]);
  // Changed text has the limit 100, so 104 characters become 50 + 7 + 50 = 107.
  expect(lengths([1, 'x'.repeat(103)], [-1, 'x'.repeat(104)])).toEqual([103, 107]);
  // Ten pieces of 101 characters make 1010, which is more than 1000, so the eleventh snippet is
  // the marker and the rest is dropped.
  const many = makeSnippets(Array(20).fill([1, 'x'.repeat(101)]), true);
  expect([many.length, many.at(-1)]).toEqual([11, { text: ' [...]', added: false, removed: false }]);
});

test('highlights added and removed text', async () => {
  const { element, scope, release } = draw(
    kitInjector(),
    '<div><tavrin-ui-text-diff text-before="before$" text-after="after$"></tavrin-ui-text-diff></div>',
    { before$: ObservableValue('the old ship'), after$: ObservableValue('the old ship') },
  );
  const marked = (kind: string) => element.find(`.tavrin-ui-text-diff__snippet--${kind}`).text();
  await vi.waitFor(() => expect(element.text()).toBe('the old ship'));
  // Equal texts give a single unchanged piece.
  expect(element.find('span')).toHaveLength(1);
  scope.after$.setValue('the new ship');
  await vi.waitFor(() => expect([marked('removed'), marked('added')]).toEqual(['old', 'new']));
  release();
});
