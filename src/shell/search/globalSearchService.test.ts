/*
 * Calls handleShortcut twice and reads the open state and the number of focus events after each
 * call: true and 0, then true and 1, so a second press keeps the search open instead of toggling
 * it.
 */
import { expect, test, vi } from 'vitest';
import '../../binding/testing/all';
import { testInjector } from '../../framework/testing';
import './globalSearchService';

test('the shortcut opens the search once, and then focuses its field', () => {
  const injector = testInjector({ modules: ['tavgular', 'tavrin.globalSearch'] });
  const { handleShortcut, isDialogOpen$, FOCUS_INPUT_EVENT } = injector.get('GlobalSearchService');
  const focus = vi.fn();
  injector.get('$rootScope').$on(FOCUS_INPUT_EVENT, focus);
  handleShortcut();
  expect([isDialogOpen$.getValue(), focus.mock.calls.length]).toEqual([true, 0]);
  handleShortcut();
  expect([isDialogOpen$.getValue(), focus.mock.calls.length]).toEqual([true, 1]);
});
