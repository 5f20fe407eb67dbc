/*
 * Checks with fake timers how the filter logic picks its first filter and when it saves changes.
 * The fake user view records what is stored and counts the saves.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { testInjector } from '../framework/testing';
import './userViewFilterLogic';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/**
 * A minimal filter that is not empty; the id only tells one from another.
 */
const tree = (id: number) => ({ AND: { TERMS: [{ elementId: id }] } }) as any;

test('the last of several filter changes is saved in the view, even if its screen is closed', () => {
  const stored: unknown[] = [];
  const save = vi.fn(async () => {});
  const userView: any = {
    getSettings: () => ({ filterTree: tree(1) }),
    extendSettings: ({ filterTree }: any) => stored.push(filterTree),
    save,
  };
  const make = testInjector({ modules: ['tavrin.viewModi'] }).get('UserViewFilterLogic');
  // A filter passed in wins over the stored one, here tree 2 over tree 1.
  expect(make({ userView, initialFilterTree: tree(2) }).virtualFilterTree$.getValue()).toEqual(tree(2));

  const logic = make({ userView, initialFilterTree: {} });
  expect([logic.virtualFilterTree$.getValue(), logic.filterIsEmpty$.getValue()]).toEqual([tree(1), false]);
  // Each pause of 200 ms is shorter than the quiet time of 500 ms, so every change restarts the
  // wait. In all 600 ms pass without a save.
  for (const id of [3, 4, 5]) {
    logic.virtualFilterTree$.setValue(tree(id));
    vi.advanceTimersByTime(200);
  }
  expect(save).not.toHaveBeenCalled();
  logic.clearFilter();
  expect(logic.filterIsEmpty$.getValue()).toBe(true);
  // Destroyed while the save of the cleared filter is still pending.
  logic.destroy();
  vi.advanceTimersByTime(1000);
  // Trees 3 to 5 were never stored, just the final empty filter, with a single save.
  expect([stored, save.mock.calls.length]).toEqual([[{}], 1]);
});
