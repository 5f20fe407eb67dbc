/*
 * Tests how `newestOnly` and `makeLoader` treat failures, using prepared promises and a scope from
 * the test injector, by recording which responses are shown and how `hasFailed$` changes.
 */
import { expect, test } from 'vitest';
import { testInjector } from '../framework/testing';
import { makeLoader, newestOnly } from './parts';

test('the failure of a request is ignored after a newer one, and after leaving the page', async () => {
  const scope = testInjector({ modules: [] }).get('$rootScope').$new();
  const shown: string[] = [];
  const show = newestOnly<string>(scope, (response) => shown.push(response));
  const fail = () => Promise.reject(new Error('failed'));
  // The second call starts before the first request has settled, so the first failure is outdated
  // and its promise resolves instead of rejecting.
  await Promise.all([show(fail()), show(Promise.resolve('new'))]);
  expect(shown).toEqual(['new']);
  await expect(show(fail())).rejects.toThrow('failed');
  const late = show(fail());
  // Ending the scope counts like a newer call, so `late` resolves although its request failed.
  scope.$destroy();
  await late;
});

test('the message about a failure stays while the page refreshes itself, and goes when the user tries again', async () => {
  const injector = testInjector({ modules: [] });
  const shown: number[] = [];
  let respond = () => Promise.reject<number>(new Error('failed'));
  const loader = makeLoader<number>(injector, injector.get('$rootScope').$new(), {
    request: () => respond(),
    apply: (count) => shown.push(count),
  });
  const changes: boolean[] = [];
  loader.hasFailed$.onChange((hasFailed) => changes.push(hasFailed));
  await loader.load();
  await loader.refresh();
  // `load` clears the flag before its request but `refresh` does not, so the second failure adds
  // no change.
  expect(changes).toEqual([true]);
  await loader.load();
  expect(changes).toEqual([true, false, true]);
  respond = () => Promise.resolve(3);
  await loader.refresh();
  expect([changes.at(-1), shown]).toEqual([false, [3]]);
});
