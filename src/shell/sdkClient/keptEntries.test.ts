/*
 * Checks the running total of kept entries with a minimal toast list in place of the real service.
 */
import { expect, test } from 'vitest';
import { ObservableValue } from '../../binding/observableValue';
import { makeKeptEntriesCounter } from './keptEntries';

test('adds up kept entries while the message is shown, and counts one that a redo and another undo have met again only once', () => {
  const toasts$ = ObservableValue<any[]>([]);
  const count = makeKeptEntriesCounter({ toasts$ } as any);
  const undo = (listName: string, uuids: any[]) => {
    const { uniqueKey, total } = count(listName, uuids);
    toasts$.setValue([{ uniqueKey, dismiss() {} }]);
    return total;
  };
  // The third undo meets a again, so only d is new and the total goes from 3 to 4.
  expect([undo('Fair', ['a']), undo('Fair', ['b', 'c']), undo('Fair', ['a', 'd'])]).toEqual([1, 3, 4]);
  expect(undo('Autumn', ['a'])).toBe(1);
  // The toast for Autumn has replaced the one for Fair, so Fair starts again.
  expect(undo('Fair', ['a'])).toBe(1);
});
