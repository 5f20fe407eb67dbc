/*
 * Tests when a card list loads its entries again, using a fake store and fake timers. `start`
 * returns the state behind that store, so a test can alter an entry and then announce the change
 * through `state.change`.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { angular } from '../../framework/angular';
import { testInjector } from '../../framework/testing';
import { makeCardList } from './cardList';

beforeEach(() => void vi.useFakeTimers());
// Empties the body so that a focused input cannot affect the next test.
afterEach(() => {
  vi.useRealTimers();
  document.body.replaceChildren();
});

/** Opens a panel with one entry, which takes 400 ms to load. */
function start() {
  const state = { displayString: 'Milk', change: () => {} };
  const entries = {
    count: async () => ({ total: 1, filteredTotal: 1 }),
    load: vi.fn(async () => {
      // The page is built before the wait, so a change made during the 400 ms is missing from this
      // answer.
      const page = [{ uuid: 'a', displayString: state.displayString }];
      await new Promise((resolve) => setTimeout(resolve, 400));
      return page;
    }),
    subscribe: (listener: () => void) => (state.change = listener),
  };
  const $injector = testInjector({
    provide: { TavrinStore: { entries: () => entries }, TavrinScrollableBadgesInterface: { events: { rerender: 'rerender' } } },
  });
  const { cards } = makeCardList({
    $injector,
    scope: $injector.get('$rootScope').$new(),
    element: angular.element(document.createElement('div')),
    list: { id: 1 } as never,
    getFilter: () => ({}),
    sources: [],
    getLoadOptions: () => ({ orderBy: [] }),
    isMember: () => true,
    isBehind: () => false,
  });
  return { state, entries, cards };
}

test('a panel shows changes that arrive while it is loading', async () => {
  const { state, cards } = start();
  // Halfway through the first load, which will still answer with 'Milk'. Since `change` passes no
  // data, 'Cream' can only come from another load.
  await vi.advanceTimersByTimeAsync(200);
  state.displayString = 'Cream';
  state.change();
  await vi.runAllTimersAsync();
  expect(cards.getListEntries()).toEqual([{ uuid: 'a', displayString: 'Cream' }]);
});

test('a panel with a wrong count loads again, but not while a title is being edited', async () => {
  const { entries, cards } = start();
  await vi.runAllTimersAsync();
  document.body.innerHTML = '<div tavrin-inline-edit><input></div>';
  const input = document.querySelector('input')!;
  // Focus inside the inline edit is what has to hold back the second load; once it is gone, the
  // load must follow within 3000 ms.
  input.focus();
  cards.onListEntriesTotalChanged(1);
  await vi.advanceTimersByTimeAsync(3000);
  expect(entries.load).toHaveBeenCalledOnce();
  input.blur();
  await vi.advanceTimersByTimeAsync(3000);
  expect(entries.load).toHaveBeenCalledTimes(2);
});
