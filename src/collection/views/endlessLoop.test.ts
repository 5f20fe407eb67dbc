/*
 * Checks the guard against endless loops with simulated time: the limit is shared by guards with
 * the same key, refused calls do not run the operation, and a long enough pause lifts the block.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { testInjector } from '../../framework/testing';
import './endlessLoop';

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test('a burst of calls ends with a pause, and guards with the same name count together', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const guard = testInjector({ modules: ['kelbro.utils'] }).get('EndlessLoopPrevention');
  const [first, second] = [guard({ key: 'reload', max: 5 }), guard({ key: 'reload', max: 5 })];
  const run = vi.fn(() => 'done');
  const refused = async (result: unknown) => {
    // The expectation is attached before time moves on, so the rejection already has a handler
    // when it settles.
    const refusal = expect(result).rejects.toThrow('EndlessLoopPrevention: Max calls exceeded.');
    // let the promises settle
    await vi.advanceTimersByTimeAsync(1);
    await refusal;
  };

  expect([first(run), first(run), first(run), second(run), second(run)]).toEqual(Array(5).fill('done'));
  await refused(first(run));
  // 900 ms is shorter than the default timeout of 1000, so the block still holds.
  vi.advanceTimersByTime(900);
  await refused(second(run));
  await refused(first(run));
  vi.advanceTimersByTime(900);
  await refused(second(run));
  vi.advanceTimersByTime(1000);
  expect(first(run)).toBe('done');
  // Six runs are the five allowed calls and the one after the pause; the four refused calls each
  // warn once.
  expect([run.mock.calls.length, warn.mock.calls.length]).toEqual([6, 4]);
});
