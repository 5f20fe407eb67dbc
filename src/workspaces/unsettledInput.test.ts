/*
 * Checks that `editableText` and `makeToggle` keep what the user entered last while earlier input
 * is still being saved or is refused. Each test passes its own save function and an observable
 * with the stored value, so it decides in which order responses and stored changes arrive.
 */
import { expect, test, vi } from 'vitest';
import { makeToggle } from '../binding/makeToggle';
import { ObservableValue } from '../binding/observableValue';
import { editableText } from '../binding/texts/editableText';
import { testInjector } from '../framework/testing';

const scope = testInjector({ modules: [] }).get('$rootScope').$new();
/**
 * A timer callback runs after the pending promise reactions, so those of a settled save are done
 * after this.
 */
const settle = () => new Promise((resolve) => setTimeout(resolve));

test('neither a late response nor another user replaces text typed since', async () => {
  const list$ = ObservableValue({ name: 'A' });
  // A save stays pending until the test calls its resolver here, so two can be under way at once.
  const answers: (() => void)[] = [];
  const save = vi.fn((_name: string) => new Promise<void>((resolve) => answers.push(resolve)));
  const { text$, commit } = editableText(scope, list$, ({ name }) => name, save);
  for (const name of ['B', 'C']) {
    text$.setValue(name);
    commit();
  }
  // Typed but not committed, while B and C are both still being saved. Neither their responses nor
  // the stored values B and C may replace it.
  text$.setValue('C and mo');
  list$.setValue({ name: 'B' });
  answers[0]();
  await settle();
  list$.setValue({ name: 'C' });
  answers[1]();
  await settle();
  expect(text$.getValue()).toBe('C and mo');
  commit();
  expect(save.mock.calls).toEqual([['B'], ['C'], ['C and mo']]);
  // The last text is committed, so a change by someone else is shown, even though the third save
  // has not been answered. The uncommitted text below stays in the same situation.
  list$.setValue({ name: 'By Bob' });
  expect(text$.getValue()).toBe('By Bob');
  text$.setValue('By Bob and me');
  list$.setValue({ name: 'By Eve' });
  expect(text$.getValue()).toBe('By Bob and me');
});

test('a discarded text is replaced by the stored one, but not what was typed since', async () => {
  const save = vi.fn((_name: string) => Promise.reject(new Error('discarded')));
  const { text$, commit } = editableText(scope, ObservableValue({ name: 'A' }), ({ name }) => name, save);
  text$.setValue('B');
  commit();
  await settle();
  expect(text$.getValue()).toBe('A');
  text$.setValue('C');
  commit();
  // Typed between the commit of C and its rejection, so the rejection must not bring back A.
  text$.setValue('C and more');
  await settle();
  expect(text$.getValue()).toBe('C and more');
  commit();
  expect(save.mock.calls).toEqual([['B'], ['C'], ['C and more']]);
});

test('the second click on a switch reverts the first, even while that is being saved', async () => {
  const stored$ = ObservableValue<boolean | undefined>(undefined);
  const saved: boolean[] = [];
  const { isOn$, toggle } = makeToggle(scope, stored$, async (isOn) => {
    saved.push(isOn);
    await settle();
    if (saved.length === 3) throw new Error('refused');
    stored$.setValue(isOn);
  });
  // The stored value is still unknown, so this click saves nothing: `saved` later contains just
  // the two clicks that follow.
  await toggle();
  stored$.setValue(false);
  // The first click turns the switch on and the second turns it off at once, before either save
  // has ended. Both are then saved in order.
  const both = [toggle(), toggle()];
  expect(isOn$.getValue()).toBe(false);
  await Promise.all(both);
  expect([saved, isOn$.getValue()]).toEqual([[true, false], false]);
  // The third save throws. The switch returns to the stored `false`, and the promise of `toggle`
  // still resolves.
  await toggle();
  expect([saved.length, isOn$.getValue()]).toEqual([3, false]);
});
