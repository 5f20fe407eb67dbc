/*
 * Checks that the listener array of a scope shrinks after removals, without disturbing an event
 * that is being sent.
 */
import { expect, test } from 'vitest';
import { testInjector } from '../framework/testing';
import './testing/all';

test('removed listeners leave no empty slots, and removing one while it is called does not skip others', async () => {
  const scope = testInjector().get('$rootScope').$new();
  const heard: string[] = [];
  const removeFirst = scope.$on('ping', () => {
    heard.push('first');
    removeFirst();
  });
  const removeSecond = scope.$on('ping', () => heard.push('second'));
  scope.$on('ping', () => heard.push('third'));
  scope.$emit('ping');
  // The array is compacted in a microtask, so each removal needs one turn before the next step.
  await Promise.resolve();
  removeSecond();
  await Promise.resolve();

  expect((scope as unknown as { $$listeners: { ping: unknown[] } }).$$listeners.ping).toHaveLength(1);
  scope.$emit('ping');
  expect(heard).toEqual(['first', 'second', 'third', 'third']);
});
