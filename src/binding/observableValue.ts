import { debounce, isEqual, isPlainObject, throttle } from 'lodash-es';
import { inject } from '../framework/injectables';
import { module } from '../framework/modules';
import { produceState } from '../shared/produceState';
import type {
  ObservableValue as Observable,
  ObservableValueFactory,
  ObservableValueOptions,
  ReadOnlyObservableValue,
  Unsubscribe,
} from './contracts';

type Observer<Value> = (value: Value, lastValue: Value | undefined) => void;
type Several =
  readonly (ReadOnlyObservableValue<unknown> | null | undefined)[] | Record<string, ReadOnlyObservableValue<unknown> | null | undefined>;

const members = ['onChange', 'getValue', 'setValue', 'modify', 'readOnly', 'stream'];
/** Values of these types are the same if they are equal. */
export const isSimple = (value: unknown) => value === null || (typeof value !== 'object' && typeof value !== 'function');

/* A page with many cards has ten thousand observables. To save memory, only functions that are often passed on, such as
   `selected$.setValue`, are created for each of them. The others are shared methods. */
class Followable<Value> {
  constructor(
    readonly getValue: Observable<Value>['getValue'],
    readonly onChange: Observable<Value>['onChange'],
  ) {}
  stream(observer: Observer<Value>) {
    observer(this.getValue(), undefined);
    return this.onChange(observer);
  }
}

class ReadOnlyView<Value> extends Followable<Value> implements Observable<Value> {
  setValue() {
    console.error('This observable is read only');
  }
  modify() {
    this.setValue();
  }
  readOnly() {
    return this;
  }
}

class Cell<Value> extends Followable<Value> implements Observable<Value> {
  constructor(
    getValue: Observable<Value>['getValue'],
    onChange: Observable<Value>['onChange'],
    readonly setValue: Observable<Value>['setValue'],
  ) {
    super(getValue, onChange);
  }
  modify(recipe: (draft: Value) => unknown) {
    const current = this.getValue();
    const value = produceState(current, recipe as (draft: Value) => void) as Value;
    if (value !== current) this.setValue(value);
  }
  readOnly() {
    return new ReadOnlyView(this.getValue, this.onChange);
  }
}

const nobody: readonly never[] = [];

/** `options` has no default value, because browsers would then need more memory for each observable. */
function makeObservable<Value>(initial: Value | Observable<Value>, options?: ObservableValueOptions<Value>): Observable<Value> {
  if (ObservableValue.isObservable(initial)) return initial;

  let current: Value = options?.normalize ? options.normalize(initial) : initial;
  /** Replaced on every change, because observers may subscribe or unsubscribe while they are called. */
  let observers: readonly Observer<Value>[] = nobody;

  function onChange(observer: Observer<Value>): Unsubscribe {
    let subscribed: Observer<Value> | undefined = observer;
    observers = observers.concat(observer);
    return () => {
      if (!subscribed) return;
      observers = observers.toSpliced(observers.indexOf(subscribed), 1);
      subscribed = undefined;
    };
  }

  function setValue(incoming: Value) {
    const value = options?.normalize ? options.normalize(incoming) : incoming;
    // the same array or object counts as changed, because its owner may have changed it in place
    if (options?.distinctUntilChanged ? isEqual(value, current) : isSimple(value) && value === current) return;
    const lastValue = current;
    current = value;
    for (const observer of observers) {
      try {
        observer(value, lastValue);
      } catch (error) {
        // continue, so that the other observers are notified
        console.error(error);
      }
    }
  }

  return new Cell(() => current, onChange, setValue);
}

/** Returns the current values of several observables, in the form in which their common observer receives them. */
export function currentValues(observables: Several): unknown[] {
  if (Array.isArray(observables)) return observables.map((observable) => observable?.getValue());
  return [Object.fromEntries(Object.entries(observables).map(([name, observable]) => [name, observable?.getValue()]))];
}

export const followEach = (observables: Several, observer: () => void): (Unsubscribe | undefined)[] =>
  Object.values(observables).map((observable) => observable?.onChange(observer));

function followSeveral(observables: Several, observer: (...values: unknown[]) => void): Unsubscribe {
  const ends = followEach(observables, () => observer(...currentValues(observables)));
  return () => {
    for (const end of ends) {
      try {
        end?.();
      } catch {
        // continue, so that the other subscriptions end
      }
    }
  };
}

function followOnce(test: (value: unknown) => boolean) {
  return (observable: ReadOnlyObservableValue<unknown>, ...rest: ((value: unknown) => unknown)[]): Unsubscribe => {
    const observer = rest.pop()!;
    const passes = (value: unknown) => test(rest[0] ? rest[0](value) : value);
    if (passes(observable.getValue())) {
      observer(observable.getValue());
      return () => {};
    }
    let wasCalled = false;
    const end = observable.onChange((value) => {
      // an observer that has unsubscribed may still be called in the current pass
      if (wasCalled || !passes(value)) return;
      wasCalled = true;
      end();
      observer(value);
    });
    return end;
  };
}

/** Creates a copy that notifies each observer with its own timer. */
function delayed<Value>(observable: ReadOnlyObservableValue<Value>, delay: (observer: Observer<Value>) => Observer<Value>) {
  const onChange = (observer: Observer<Value>) => {
    let ended = false;
    const end = observable.onChange(delay((value, lastValue) => !ended && observer(value, lastValue)));
    return () => {
      ended = true;
      end();
    };
  };
  return new Cell(observable.getValue, onChange, (observable as Observable<Value>).setValue);
}

export const ObservableValue = Object.assign((value?: unknown) => makeObservable(value), {
  withOptions: makeObservable,
  normalized: (value: unknown, normalize: (value: unknown) => unknown) => makeObservable(value, { normalize }),

  fromPromise(promise: PromiseLike<unknown>, defaultValue: unknown) {
    const observable = makeObservable(defaultValue);
    promise.then(observable.setValue, () => {});
    return observable;
  },

  isObservable: <Value>(candidate: Value | ReadOnlyObservableValue<Value>): candidate is Observable<Value> =>
    candidate != null && members.every((member) => (candidate as Record<string, unknown>)[member] != null),

  onChange: followSeveral,

  stream(observables: Several, observer: (...values: unknown[]) => void) {
    if (!Array.isArray(observables) && !isPlainObject(observables)) {
      console.error('triggerChangeForMultipleObservables expects an array or an object as its first parameter. Got:', observables);
      return () => {};
    }
    observer(...currentValues(observables));
    return followSeveral(observables, observer);
  },

  when: followOnce(Boolean),
  whenNot: followOnce((value) => !value),
  debounce: <Value>(observable: ReadOnlyObservableValue<Value>, milliseconds: number) =>
    delayed(observable, (observer) => debounce(observer, milliseconds)),
  throttle: <Value>(observable: ReadOnlyObservableValue<Value>, milliseconds: number) =>
    delayed(observable, (observer) => throttle(observer, milliseconds)),
}) as ObservableValueFactory;

module('tavgular').factory(
  'ObservableValue',
  inject([], () => ObservableValue),
);
