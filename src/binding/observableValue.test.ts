import { expect, test, vi } from 'vitest';
import { ObservableValue } from './observableValue';

test('notifies only of changes', () => {
  const list = [1];
  const cases: [name: string, observable: any, set: unknown, isNotified: boolean][] = [
    ['the same text', ObservableValue('a'), 'a', false],
    ['the very same list, whose owner may have changed it', ObservableValue(list), list, true],
    ['an equal list, compared deeply', ObservableValue.withOptions([1], { distinctUntilChanged: true }), [1], false],
    ['an equal value after normalizing', ObservableValue.normalized('A', (text) => text.toLowerCase()), 'a', false],
    ['not a number', ObservableValue(Number.NaN), Number.NaN, true],
  ];
  for (const [name, observable, value, isNotified] of cases) {
    const observer = vi.fn();
    observable.onChange(observer);
    observable.setValue(value);
    expect(observer.mock.calls.length > 0, name).toBe(isNotified);
  }
});

test('if an observer changes the value, the others are notified of the nested change first', () => {
  const value$ = ObservableValue('Zero');
  const calls: string[] = [];
  value$.onChange((value, last) => {
    calls.push(`A(${value}, ${last})`);
    if (value === 'One') value$.setValue('Two');
  });
  value$.onChange((value, last) => calls.push(`B(${value}, ${last})`));
  value$.setValue('One');
  expect(calls).toEqual(['A(One, Zero)', 'A(Two, One)', 'B(Two, One)', 'B(One, Zero)']);
  expect(value$.getValue()).toBe('Two');
});

test('an observer that is added twice is called twice, and each unsubscription removes one of them, once', () => {
  const value$ = ObservableValue(0);
  const observer = vi.fn();
  const end = value$.onChange(observer);
  value$.onChange(observer);
  value$.setValue(1);
  expect(observer).toHaveBeenCalledTimes(2);
  end();
  end();
  value$.setValue(2);
  expect(observer).toHaveBeenCalledTimes(3);
});

test('modify keeps unchanged parts, and does not notify without a change', () => {
  const state$ = ObservableValue({ kept: { a: 1 }, changed: 1 });
  const observer = vi.fn();
  state$.onChange(observer);
  const before = state$.getValue();
  state$.modify(() => {});
  expect(observer).not.toHaveBeenCalled();
  state$.modify((draft) => {
    draft.changed = 2;
  });
  expect(state$.getValue()).toEqual({ kept: { a: 1 }, changed: 2 });
  expect(state$.getValue().kept).toBe(before.kept);
  expect(before.changed).toBe(1);
});

test('one observer for several observables', () => {
  const first$ = ObservableValue(1);
  const second$ = ObservableValue('a');
  const seen: unknown[] = [];
  const end = ObservableValue.stream([first$, null, second$], (...values) => seen.push(values));
  ObservableValue.onChange({ first$, second$ }, (values) => seen.push(values));
  second$.setValue('b');
  end();
  first$.setValue(2);
  expect(seen).toEqual([[1, undefined, 'a'], [1, undefined, 'b'], { first$: 1, second$: 'b' }, { first$: 2, second$: 'b' }]);
});

test('when() calls once, with the current value', () => {
  const user$ = ObservableValue<{ id: number } | null>(null);
  const observer = vi.fn(() => user$.setValue({ id: 3 }));
  ObservableValue.when(user$, (user) => (user?.id ?? 0) > 1, observer);
  user$.setValue({ id: 1 });
  expect(observer).not.toHaveBeenCalled();
  user$.setValue({ id: 2 });
  expect(observer.mock.calls).toEqual([[{ id: 2 }]]);

  // also if an observer changes the value while others are being notified
  const step$ = ObservableValue(0);
  const once = vi.fn();
  step$.onChange((step) => step === 1 && step$.setValue(2));
  ObservableValue.when(step$, once);
  step$.setValue(1);
  expect(once.mock.calls).toEqual([[2]]);
});

test('a read-only view is updated, but cannot be set', () => {
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {});
  const value$ = ObservableValue(1);
  const view$ = value$.readOnly();
  (view$ as typeof value$).setValue(2);
  expect(logged).toHaveBeenCalledWith('This observable is read only');
  value$.setValue(3);
  expect(view$.getValue()).toBe(3);
  expect(ObservableValue.isObservable(view$)).toBe(true);
  logged.mockRestore();
});

test('debounce notifies once after several changes, and never after unsubscribing', async () => {
  const value$ = ObservableValue(0);
  const observer = vi.fn();
  const ended = vi.fn();
  ObservableValue.debounce(value$, 5).onChange(observer);
  const end = ObservableValue.debounce(value$, 5).onChange(ended);
  for (const value of [1, 2, 3]) value$.setValue(value);
  end();
  await new Promise((resolve) => setTimeout(resolve, 30));
  expect(observer.mock.calls).toEqual([[3, 2]]);
  expect(ended).not.toHaveBeenCalled();
});
