import { expect, onTestFinished, test, vi } from 'vitest';
import { angular } from '../../framework/angular';
import { testInjector } from '../../framework/testing';
import { makeCardList } from './cardList';

test('a panel shows changes that arrive while it is loading', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  let displayString = 'Milk';
  let change = () => {};
  const entries = {
    count: async () => ({ total: 1, filteredTotal: 1 }),
    async load() {
      const page = [{ uuid: 'a', displayString }];
      await new Promise((resolve) => setTimeout(resolve, 400));
      return page;
    },
    subscribe: (listener: () => void) => (change = listener),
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
  await vi.advanceTimersByTimeAsync(200);
  displayString = 'Cream';
  change();
  await vi.runAllTimersAsync();
  expect(cards.getListEntries()).toEqual([{ uuid: 'a', displayString: 'Cream' }]);
});
