/*
 * Checks that a followed right asks the store once for each place, stays false until an answer
 * comes, and stops asking when its scope or its place ends. The fake store records each question
 * with the observable that waits for its answer, so a test plays the server by calling `setValue`
 * on it. Questions are read by index, in the order in which they were asked.
 */
import { expect, test } from 'vitest';
import type { List } from '../shared/records';
import type { PermissionQuery } from '../shell/contracts';
import type { ObservableValue as Observable } from './contracts';
import { followMissingRight, followRight } from './followRight';
import { ObservableValue } from './observableValue';

type Answer = Pick<Observable<boolean>, 'setValue'>;

/** A store whose answers the test gives, and a scope that it can end. */
function start() {
  // Ended questions stay in the array, so that a test can still read `isOver` of an earlier one.
  const asked: { query: PermissionQuery; answer: Answer; isOver: boolean }[] = [];
  const currentUser = () => ({
    setupObservablePermissions: (query: PermissionQuery) => (answer: Answer) => {
      const question = { query, answer, isOver: false };
      asked.push(question);
      return () => {
        question.isOver = true;
      };
    },
  });
  const ends: (() => void)[] = [];
  // The event name is ignored: `end` runs whatever was registered with `$on`.
  const scope = { $on: (_event: string, end: () => void) => ends.push(end) } as unknown as angular.IScope;
  return { asked, scope, store: { currentUser } as never, end: () => ends.forEach((end) => void end()) };
}

const errands = { id: 1, workspaceId: 9, name: 'Errands' } as List;

test('a right in a list is asked for with its workspace, is missing until it is known, and ends with the scope', () => {
  const { asked, scope, store, end } = start();
  const may$ = followRight(scope, store, errands, 'updateListEntries', 'updateListElements');
  const mayNot$ = followMissingRight(scope, store, { workspaceId: 9 }, 'getWorkspace');
  expect(asked.map(({ query }) => query)).toEqual([
    { listId: 1, workspaceId: 9, permissions: ['updateListEntries', 'updateListElements'], negated: false },
    { workspaceId: 9, permissions: ['getWorkspace'], negated: true },
  ]);
  // Both are false although only the second query is negated, because an unknown right counts
  // neither as present nor as missing.
  expect([may$.getValue(), mayNot$.getValue()]).toEqual([false, false]);
  asked[0].answer.setValue(true);
  expect(may$.getValue()).toBe(true);
  // somebody takes the right while the screen is open
  asked[0].answer.setValue(false);
  expect(may$.getValue()).toBe(false);
  end();
  expect(asked.map(({ isOver }) => isOver)).toEqual([true, true]);
});

test('a right follows the current list, and nobody has one where there is none', () => {
  const { asked, scope, store } = start();
  const list$ = ObservableValue<List | null>(null);
  const may$ = followRight(scope, store, list$, 'updateList');
  expect(asked).toEqual([]);
  list$.setValue(errands);
  asked[0].answer.setValue(true);
  // Only the name differs, and the query holds just the id and the workspace, so the first
  // question goes on and its answer stays true.
  list$.setValue({ ...errands, name: 'Shopping' });
  expect([asked.length, may$.getValue()]).toEqual([1, true]);
  // A new id ends the question about list 1 and resets the value, so that its right does not show
  // for list 2.
  list$.setValue({ ...errands, id: 2 });
  expect([asked[0].isOver, asked[1].query.listId, may$.getValue()]).toEqual([true, 2, false]);
  asked[1].answer.setValue(true);
  list$.setValue(null);
  expect([asked[1].isOver, may$.getValue()]).toEqual([true, false]);
});
