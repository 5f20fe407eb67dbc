/*
 * Takes one early service from its default answers to the real service, whose loading is set off
 * by the call to `save`. Calls made earlier are held and replayed on arrival.
 */
import { expect, test, vi } from 'vitest';
import { ObservableValue } from '../binding/observableValue';
import { type EarlyServices, registerEarlyServices } from './earlyServices';
import { inject } from './injectables';
import { module } from './modules';
import { expectSecondPart } from './secondPart';
import { testInjector } from './testing';

const real = {
  init: vi.fn(),
  getCount: () => 3,
  count$: ObservableValue(3),
  onChange: vi.fn(() => stopListening),
  save: (value: string) => `saved ${value}`,
};
const stopListening = vi.fn();

// any valid name works, because the test registers its own service
const name = 'NotificationService';

test('an early service replaces the real one until the second part is loaded', async () => {
  registerEarlyServices({ [name]: () => ({ getCount: () => 0, count$: ObservableValue(0) }) } as EarlyServices);
  expectSecondPart(async () =>
    module('kelbro').factory(
      name,
      inject([], () => real as never),
    ),
  );
  const service = testInjector({ modules: ['tavrin.early'] }).get(name) as unknown as Omit<typeof real, 'onChange'> & {
    onChange(callback: () => void): () => void;
  };
  // Both are taken before the real service arrives, so the later checks cover references that
  // callers keep.
  const { getCount, count$ } = service;
  const [listener, gone] = [vi.fn(), vi.fn()];
  service.init();
  const stop = service.onChange(listener);
  // Unsubscribing at once deletes the waiting entry, so the real `onChange` is called for
  // `listener` alone.
  service.onChange(gone)();
  expect([getCount(), count$.getValue(), real.init.mock.calls]).toEqual([0, 0, []]);

  expect(await service.save('it')).toBe('saved it');
  real.count$.setValue(4);
  expect([getCount(), count$.getValue()]).toEqual([3, 4]);
  // The mocked `onChange` never calls back; the single `listener` call is the extra one made on
  // arrival for names ending in `Change`.
  expect([real.init, real.onChange, listener, gone].map(({ mock }) => mock.calls.length)).toEqual([1, 1, 1, 0]);
  stop();
  expect(stopListening).toHaveBeenCalledOnce();
});
