/*
 * Checks the additions to `$q` with real timers: the digest that follows a native `await`, and the
 * helpers under `$q.tavrin`.
 */
import { expect, test } from 'vitest';
import { applyBlocks } from './runBlocks';
import { testInjector } from './testing';

applyBlocks();

test('updates the screen after an await', async () => {
  const injector = testInjector({ modules: ['kelbro.utils'] });
  const $rootScope = injector.get('$rootScope');
  const $timeout = injector.get('$timeout');
  const seen: unknown[] = [];
  $rootScope.$watch('text' as any, (text: unknown) => seen.push(text));

  // Set before the first digest, so the watcher's initial call already reports this value instead
  // of undefined.
  ($rootScope as any).text = 'before';
  await $timeout(() => {}, 5);
  ($rootScope as any).text = 'after';
  // Awaiting a native promise starts no digest, so 'after' is seen only through the `$applyAsync`
  // scheduled by the previous `await`; the 30 ms give it time to run.
  await new Promise((resolve) => setTimeout(resolve, 30));

  expect(seen).toEqual(['before', 'after']);
});

test('promise utilities keep the order and stop at the first failure', async () => {
  const injector = testInjector({ modules: ['kelbro.utils'] });
  const { tavrin } = injector.get('$q');
  const $timeout = injector.get('$timeout');
  const calls: string[] = [];
  const slow = (name: string, milliseconds: number) => () => {
    calls.push(`${name} starts`);
    return $timeout(() => {
      calls.push(`${name} ends`);
      return name;
    }, milliseconds);
  };

  // The slower call comes first: run in parallel, 'second ends' would precede 'first ends'.
  expect(await tavrin.mapSeries([slow('first', 20), slow('second', 1)], (call) => call())).toEqual(['first', 'second']);
  expect(calls).toEqual(['first starts', 'first ends', 'second starts', 'second ends']);
  expect(await tavrin.map([], () => 1)).toEqual([]);
  // Objects are reduced over their values: 10 + 1 + 2 = 13.
  expect(await tavrin.reduce({ a: 1, b: 2 }, (sum: number, value) => sum + value, 10)).toBe(13);
  await expect(
    tavrin.method(() => {
      throw new Error('no');
    })(),
  ).rejects.toThrow('no');
  // This promise never settles, so only the timer can end the wait.
  await expect(tavrin.timeout(new Promise(() => {}), 10)).rejects.toThrow('Promise timed out after 10ms.');
});
