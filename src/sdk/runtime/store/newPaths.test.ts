/*
 * Adds twenty changes in turn and applies them to stored entries, to check that merging old
 * changes loses no entry's latest path.
 */
import { expect, test } from 'vitest';
import type { ListEntry, NewPaths } from '../../../shared/records';
import { addNewPaths, applyNewPaths } from './newPaths';

const at = (minute: number) => new Date(Date.UTC(2026, 0, 1, 0, minute)).toISOString();
const make = (minute: number, paths: NewPaths['paths']): NewPaths => ({ key: 'tree_path', updated_at: at(minute), paths });

test('stored entries get the latest paths, regardless of how often they have moved, and keep newer ones', () => {
  let stored: ReturnType<typeof addNewPaths> | null = null;
  for (let minute = 1; minute <= 20; minute += 1) {
    stored = addNewPaths(
      stored,
      make(minute, { a: `${minute}`, ...(minute % 7 === 0 && { b: `${minute}` }), ...(minute === 1 && { c: '1' }) }),
    );
  }
  // The ninth and the fifteenth change each exceed the limit of 8 texts and are merged into three,
  // one each for a, b and c. Five more changes then bring the total to 8.
  expect(stored!.length).toBeLessThan(10);
  const entries = ['a', 'b', 'c', 'd'].map((uuid) => ({ uuid, tree_path: 'old', updated_at: at(0) }) as unknown as ListEntry);
  // Stored at minute 30, after the last change at minute 20, so it must keep its own path.
  const newer = { uuid: 'a', tree_path: 'newer', updated_at: at(30) } as unknown as ListEntry;
  expect(applyNewPaths([...entries, newer], stored)).toEqual([
    { uuid: 'a', tree_path: '20', updated_at: at(20) },
    { uuid: 'b', tree_path: '14', updated_at: at(14) },
    { uuid: 'c', tree_path: '1', updated_at: at(1) },
    { uuid: 'd', tree_path: 'old', updated_at: at(0) },
    newer,
  ]);
});
