import { debounce, isEqual, isPlainObject, throttle } from 'lodash-es';
import { inject } from '../framework/injectables';
import { module } from '../framework/modules';
import { produceState } from '../shared/produceState';
import { ChangeCallbackMixin } from '../shared/utils/changeCallback';
import type {
  ObservableValue as Observable,
  ObservableValueFactory,
  ObservableValueOptions,
  ReadOnlyObservableValue,
  Unsubscribe,
} from './contracts';

type Observer = (value: any, lastValue: any) => void;
type Several =
  readonly (ReadOnlyObservableValue<any> | null | undefined)[] | Record<string, ReadOnlyObservableValue<any> | null | undefined>;

const members = ['onChange', 'getValue', 'setValue', 'modify', 'readOnly', 'stream'];
/** Equal values of this kind are the same value. */
export const isSimple = (value: unknown) => value === null || (typeof value !== 'object' && typeof value !== 'function');

function readOnlyView<Value>({ getValue, onChange, stream }: Observable<Value>): Observable<Value> {
  const refuse = () => console.error('This observable is read only');
  const view: Observable<Value> = { getValue, onChange, stream, setValue: refuse, modify: refuse, readOnly: () => view };
  return view;
}

function makeObservable<Value>(initial: any, { normalize, distinctUntilChanged }: ObservableValueOptions<Value> = {}): Observable<Value> {
  if (ObservableValue.isObservable(initial)) return initial;

  const { onChange, triggerChange } = ChangeCallbackMixin<{ value: Value; lastValue: Value }>();
  let current: Value = normalize ? normalize(initial) : initial;

  // the very same list or record counts as changed: its owner may have changed it in place
  const isUnchanged = (value: Value) => (distinctUntilChanged ? isEqual(value, current) : isSimple(value) && value === current);

  const observable: Observable<Value> = {
    getValue: () => current,

    setValue(incoming) {
      const value = normalize ? normalize(incoming) : incoming;
      if (isUnchanged(value)) return;
      const lastValue = current;
      current = value;
      triggerChange({ value, lastValue });
    },

    modify(recipe) {
      const value = produceState(current, recipe) as Value;
      if (distinctUntilChanged ? !isEqual(value, current) : value !== current) observable.setValue(value);
    },

    onChange: (observer) => onChange(({ value, lastValue }) => observer(value, lastValue)),

    stream(observer) {
      observer(current, undefined);
      return observable.onChange(observer);
    },

    readOnly: () => readOnlyView(observable),
  };
  return observable;
}

/** The current values of several observables, as the arguments that their common observer gets. */
function currentValues(observables: Several): unknown[] {
  if (Array.isArray(observables)) return observables.map((observable) => observable?.getValue());
  return [Object.fromEntries(Object.entries(observables).map(([name, observable]) => [name, observable?.getValue()]))];
}

function followSeveral(observables: Several, observer: (...values: any[]) => void): Unsubscribe {
  const tell = () => observer(...currentValues(observables));
  const ends = Object.values(observables).map((observable) => observable?.onChange(tell));
  return () => {
    for (const end of ends) {
      try {
        end?.();
      } catch {
        // one that cannot be ended must not keep the others
      }
    }
  };
}

function followOnce(test: (value: unknown) => boolean) {
  return (observable: ReadOnlyObservableValue<any>, ...rest: ((value: any) => any)[]): Unsubscribe => {
    const observer = rest.pop()!;
    const passes = (value: unknown) => test(rest[0] ? rest[0](value) : value);
    if (passes(observable.getValue())) {
      observer(observable.getValue());
      return () => {};
    }
    let isTold = false;
    const end = observable.onChange((value) => {
      // a pass that is under way still calls those that have ended
      if (isTold || !passes(value)) return;
      isTold = true;
      end();
      observer(value);
    });
    return end;
  };
}

/** A copy of the observable that delivers to each observer through a timer of its own. */
const delayed =
  (delay: (observer: Observer) => Observer) =>
  <Value>(observable: ReadOnlyObservableValue<Value>): Observable<Value> => {
    const source = observable as Observable<Value>;
    const onChange = (observer: Observer) => {
      let ended = false;
      const end = source.onChange(delay((value, lastValue) => !ended && observer(value, lastValue)));
      return () => {
        ended = true;
        end();
      };
    };
    return {
      ...source,
      onChange,
      stream(observer) {
        observer(source.getValue(), undefined);
        return onChange(observer);
      },
    };
  };

export const ObservableValue = Object.assign((value?: any) => makeObservable(value), {
  withOptions: makeObservable,
  normalized: (value: any, normalize: (value: any) => any) => makeObservable(value, { normalize }),

  fromPromise(promise: PromiseLike<any>, defaultValue: any) {
    const observable = makeObservable(defaultValue);
    promise.then(observable.setValue, () => {});
    return observable;
  },

  isObservable: (candidate: any) => candidate != null && members.every((member) => candidate[member] != null),

  onChange: followSeveral,

  stream(observables: Several, observer: (...values: any[]) => void) {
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
    delayed((observer) => debounce(observer, milliseconds))(observable),
  throttle: <Value>(observable: ReadOnlyObservableValue<Value>, milliseconds: number) =>
    delayed((observer) => throttle(observer, milliseconds))(observable),
}) as ObservableValueFactory;

module('tavgular').factory(
  'ObservableValue',
  inject([], () => ObservableValue),
);
