/*
 * Tests how attributes of a component become its bindings, from the parsing of expressions to the
 * updates of scopes. A probe component declares one binding for each of several kinds and stores
 * the result in a shared variable. Drawing the probe fills that variable, and the test then
 * compares it with the values on the parent scope. The later tests call the injected services
 * directly on scopes of their own.
 */
import { expect, test, vi } from 'vitest';
import { inject } from '../framework/injectables';
import { module } from '../framework/modules';
import { draw, testInjector } from '../framework/testing';
import './bindings';
import type { ObservableValue as Observable, ReadOnlyObservableValue } from './contracts';
import './expressions';
import { parseExpression } from './expressions';
import { ObservableValue } from './observableValue';
import './scheduler';

interface Bindings {
  list$: ReadOnlyObservableValue<number[]>;
  owned$: ReadOnlyObservableValue<string>;
  sum$: ReadOnlyObservableValue<number>;
  shown$: ReadOnlyObservableValue<boolean>;
  open: boolean;
  once: number;
  onDone: (locals: object) => void;
  text: string;
  missing$?: ReadOnlyObservableValue<unknown>;
}
/**
 * Set by the probe's controller, so it is valid only after the probe has been drawn, and it holds
 * the bindings of the latest one.
 */
let bindings: Bindings;
module('tavgular').component('bindingProbe', {
  controller: inject(['$scope', '$attrs', 'tavgularComponentBindings'], ($scope, $attrs, tavgularComponentBindings) => {
    // An instruction without a name reads the attribute called like the binding without its dollar
    // sign: list$ comes from "list", and onDone from "on-done". Only text names another attribute,
    // "named".
    bindings = tavgularComponentBindings<Bindings>($scope, $attrs, {
      list$: '<',
      owned$: '=',
      sum$: '$',
      shown$: '!$',
      open: '!',
      once: '*',
      onDone: '&',
      text: '@named',
      missing$: '?$',
    });
  }),
});

const injector = testInjector({ modules: ['tavgular'] });

test('finds the names of observables in expressions and replaces them by their values', () => {
  // An observable that occurs twice, like a$, is listed once but replaced in both places. A path
  // such as logic.top$ counts as one name.
  const cases: [expression: string | undefined, names: string[], rewritten: string][] = [
    ['isHidden$ === false', ['isHidden$'], 'isHidden$.getValue() === false'],
    ['row$.key', ['row$'], 'row$.getValue().key'],
    ['logic.top$ + 1', ['logic.top$'], 'logic.top$.getValue() + 1'],
    ['a$ ? a$ : b', ['a$'], 'a$.getValue() ? a$.getValue() : b'],
    [undefined, [], ''],
  ];
  for (const [expression, observableVariableNames, rewritten] of cases) {
    expect(parseExpression(expression)).toEqual({ observableVariableNames, expression: rewritten });
  }
});

test('components evaluate their attributes on the parent scope, according to the type of binding', () => {
  const list$ = ObservableValue([1]);
  const owned$ = ObservableValue('a');
  const a$ = ObservableValue(1);
  const onDone = vi.fn();
  // Keeps the expected error out of the output and records it for the assertion below.
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {});
  const page = draw(
    injector,
    '<binding-probe list="list$" owned="owned$" sum="a$ + plain" shown="a$ > 1" open once="plain" on-done="onDone(args)" named="t"></binding-probe>',
    { list$, owned$, a$, plain: 10, onDone },
  );
  // The optional missing$ has no attribute, so it does not even appear as a key.
  expect(Object.keys(bindings).sort()).toEqual(['list$', 'onDone', 'once', 'open', 'owned$', 'shown$', 'sum$', 'text']);
  expect([bindings.open, bindings.once, bindings.text]).toEqual([true, 10, 't']);
  // With '=' the component gets the very same observable, not a copy.
  expect(bindings.owned$).toBe(owned$);
  // The type forbids this call, hence the cast. The read-only wrapper logs an error and leaves the
  // parent's list as it was.
  (bindings.list$ as Observable<number[]>).setValue([]);
  expect(list$.getValue()).toEqual([1]);
  expect(logged).toHaveBeenCalledWith('This observable is read only');

  // With a$ at 1 and plain at 10 the sum is 11, and 1 > 1 is false. With a$ at 2 they become 12
  // and true.
  expect([bindings.sum$.getValue(), bindings.shown$.getValue()]).toEqual([11, false]);
  a$.setValue(2);
  expect([bindings.sum$.getValue(), bindings.shown$.getValue()]).toEqual([12, true]);
  bindings.onDone({ args: 'local' });
  expect(onDone).toHaveBeenCalledWith('local');

  page.release();
  a$.setValue(3);
  // The binding no longer follows a$ after the release, otherwise the sum would be 3 + 10 = 13.
  expect(bindings.sum$.getValue()).toBe(12);
  logged.mockRestore();
});

test('uses a value that a controller sets after linking', () => {
  const scope = injector.get('$rootScope').$new() as any;
  const late$ = injector.get('ObservableValueFromTavgularExpression')({ scope, expression: 'late' });
  // The name does not exist yet when the observable is created, so the digest has to pick up the
  // value.
  scope.late = 'here';
  scope.$digest();
  expect(late$.getValue()).toBe('here');
});

test('logs the name of a missing observable, and evaluates the rest', () => {
  const scope = injector.get('$rootScope').$new() as any;
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {});
  Object.assign(scope, { plain$: 1, text: 'rest' });
  const value$ = injector.get('ObservableValueFromTavgularExpression')({ scope, expression: '[none$, plain$, text]' });
  // Both names that end with a dollar sign yield undefined, even plain$ with its value 1, while
  // the ordinary variable is still read.
  expect(value$.getValue()).toEqual([undefined, undefined, 'rest']);
  expect(logged.mock.calls).toEqual([
    ['Observable not found: none$'],
    ['Variable ended with a dollar sign but was not an observable: plain$'],
  ]);
  logged.mockRestore();
});

test('updates use their scheduler and never affect a destroyed scope', async () => {
  const { apply } = injector.get('tavgularUtils');
  const $rootScope = injector.get('$rootScope');
  const scope = $rootScope.$new();
  const applied: string[] = [];
  for (const scheduleFn of ['instant', 'requestAnimationFrame', 'requestIdleCallback', 'applyAsync', 'evalAsync']) {
    apply(scope, () => applied.push(scheduleFn), { scheduleFn });
  }
  apply(scope, () => applied.push('none'));
  // Only 'instant' runs within the call. The other four schedulers and the call without one come
  // later, which makes six in total.
  expect(applied).toEqual(['instant']);
  await vi.waitFor(() => expect(applied).toHaveLength(6));

  apply(scope, () => applied.push('too late'));
  // The update is already scheduled when its scope is destroyed, and the digest must not run it
  // any more.
  scope.$destroy();
  $rootScope.$digest();
  expect(applied).toHaveLength(6);
});
