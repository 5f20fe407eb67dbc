/*
 * Checks that a stored position of 0 counts as present, although a missing key also reads as 0,
 * and that removal works.
 */
import { expect, test } from 'vitest';
import { testInjector } from '../framework/testing';
import './chatScroll';

test('ChatScrollPositionCache stores a position per key', () => {
  const { has, get, set, unset } = testInjector({ modules: ['tavrin.apps'] }).get('ChatScrollPositionCache');
  expect([has('a'), get('a')]).toEqual([false, 0]);
  set('a', 0);
  expect([has('a'), get('a')]).toEqual([true, 0]);
  unset('a');
  expect(has('a')).toBe(false);
});
