/*
 * Tests the observables that belong to a scope: computed, asynchronous, set up by a function, and
 * persisted. They change a source, settle a promise or fill `localStorage`, and then read the
 * value. Storage is cleared before each test, because persisted values would otherwise leak into
 * the next one.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { testInjector } from '../framework/testing';
import { ObservableValue } from './observableValue';
import './scopeObservables';
import { computed } from './screen';
import { makeStorage } from './storage';

const injector = testInjector({
  modules: ['tavgular'],
  provide: { LocalStorageService: makeStorage(() => localStorage, 'probe') },
});
const $rootScope = injector.get('$rootScope');
beforeEach(() => localStorage.clear());

test('computed observables are updated until their scope is destroyed', () => {
  const scope = $rootScope.$new(true);
  const a$ = ObservableValue(1);
  const b$ = ObservableValue(2);
  const sum$ = computed(scope, [a$, b$], (a, b) => a + b);
  // A dependency may be null, and its value is then undefined.
  const named$ = computed(scope, { a: a$, none: null }, ({ a, none }) => `${a} ${none}`);
  expect([sum$.getValue(), named$.getValue()]).toEqual([3, '1 undefined']);
  a$.setValue(5);
  expect([sum$.getValue(), named$.getValue()]).toEqual([7, '5 undefined']);
  scope.$destroy();
  b$.setValue(100);
  // Still 5 + 2, because the change to 100 came after the scope had ended.
  expect(sum$.getValue()).toBe(7);
});

test('an outdated asynchronous result is ignored; a failure keeps the value', async () => {
  const $q = injector.get('$q');
  const answers: angular.IDeferred<string>[] = [];
  const query$ = ObservableValue('first');
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {});
  const result$ = $rootScope.AsyncComputedObservableValue(
    [query$],
    () => {
      const deferred = $q.defer<string>();
      answers.push(deferred);
      return deferred.promise;
    },
    'default',
  );
  expect(result$.getValue()).toBe('default');
  // The first run started at creation, so with these two changes there are three open answers,
  // numbered 0 to 2.
  query$.setValue('second');
  query$.setValue('third');
  answers[1].resolve('second');
  // `$q` calls its callbacks during a digest, so nothing would arrive without this.
  $rootScope.$digest();
  answers[0].resolve('first');
  $rootScope.$digest();
  // Answer 1 came from run 2 and was applied, so the late answer of run 1 is dropped. Run 3 is
  // still open, which does not hold back run 2.
  expect(result$.getValue()).toBe('second');
  answers[2].reject(new Error('refused'));
  $rootScope.$digest();
  expect(result$.getValue()).toBe('second');
  expect(logged).toHaveBeenCalledOnce();
  logged.mockRestore();
});

test('runs the cleanup functions of an observable in order', () => {
  const scope = $rootScope.$new();
  const ended: string[] = [];
  const value$ = scope.setupObservableValue<string>((observable$) => {
    observable$.setValue('set');
    return [() => ended.push('first'), () => ended.push('second')];
  });
  expect(value$.getValue()).toBe('set');
  scope.$destroy();
  expect(ended).toEqual(['first', 'second']);
});

test('a persisted observable starts with the stored value and only writes changes', () => {
  const make = (key: string, value: unknown) => $rootScope.PersistedObservableValue({ key, value });
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {});
  // Three stored texts: one that cannot be parsed gives the default, an object without `value`
  // gives undefined, and a complete one gives its content.
  localStorage.setItem('broken', '{');
  localStorage.setItem('empty', '{}');
  localStorage.setItem('held', '{"value":[1]}');
  expect(make('broken', 'default').getValue()).toBe('default');
  expect(logged.mock.calls[0][0]).toBe('Could not parse persisted value for broken.');
  expect(make('empty', 'default').getValue()).toBe(undefined);
  expect(make('held', 'default').getValue()).toEqual([1]);

  const new$ = make('new', { columns: 2 });
  // An equal object is not a change, although it is a new one, so nothing may be written.
  new$.setValue({ columns: 2 });
  expect(localStorage.getItem('new')).toBe(null);
  new$.setValue({ columns: 3 });
  expect(localStorage.getItem('new')).toBe('{"value":{"columns":3}}');
  logged.mockRestore();
});

test('a storage that rejects all writes returns nothing and ignores new values', () => {
  const refused = makeStorage(() => {
    throw new Error('refused');
  }, 'probe');
  // Must not throw, so that callers work without a usable storage.
  refused.setItem('key', 1);
  expect(refused.getItem('key')).toBe(null);
});
