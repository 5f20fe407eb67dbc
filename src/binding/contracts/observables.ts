/** Ends a subscription. Calling it again does nothing. */
export type Unsubscribe = () => void;

/** An observable value that its holder can subscribe to but not change. Names of observables end in `$`. */
export interface ReadOnlyObservableValue<Value> {
  getValue(): Value;
  /** Calls the observer on every later change. */
  onChange(observer: (value: Value, lastValue: Value | undefined) => void): Unsubscribe;
  /** Calls the observer immediately and on every later change. */
  stream(observer: (value: Value, lastValue: Value | undefined) => void): Unsubscribe;
  readOnly(): ReadOnlyObservableValue<Value>;
}

/** An observable value that holds the state of screens and services. Observers are notified synchronously. */
export interface ObservableValue<Value> extends ReadOnlyObservableValue<Value> {
  setValue(value: Value): void;
  /** Changes a copy of the value, or returns a new one. Observers are only notified if the result is different. */
  modify(recipe: (draft: Value) => unknown): void;
}

export interface ObservableValueOptions<Value> {
  /** Converts every value before it is stored. */
  normalize?: (value: Value) => Value;
  /** Compares values deeply, so that equal arrays and objects are not treated as changes. */
  distinctUntilChanged?: boolean;
}

export type Observables = readonly (ReadOnlyObservableValue<unknown> | null | undefined)[];
export type NamedObservables = Readonly<Record<string, ReadOnlyObservableValue<unknown> | null | undefined>>;
type ValueOf<Observable> = Observable extends ReadOnlyObservableValue<infer Value> ? Value : undefined;
export type ValuesOf<Several extends Observables> = { -readonly [Index in keyof Several]: ValueOf<Several[Index]> };
export type NamedValuesOf<Several extends NamedObservables> = { [Name in keyof Several]: ValueOf<Several[Name]> };

/** Subscribes to several observables at once. An array passes separate values, and a record passes one record with the same keys. */
interface FollowSeveral {
  <const Several extends Observables>(observables: Several, observer: (...values: ValuesOf<Several>) => void): Unsubscribe;
  <Several extends NamedObservables>(observables: Several, observer: (values: NamedValuesOf<Several>) => void): Unsubscribe;
}

/** Calls the observer once, as soon as the value satisfies the condition. */
interface FollowOnce {
  <Value>(observable: ReadOnlyObservableValue<Value>, observer: (value: Value) => void): Unsubscribe;
  <Value>(observable: ReadOnlyObservableValue<Value>, transform: (value: Value) => unknown, observer: (value: Value) => void): Unsubscribe;
}

export interface ObservableValueFactory {
  /** Creates an observable. If the value is already an observable, it is returned unchanged. */
  <Value>(value: ObservableValue<Value> | Value): ObservableValue<Value>;
  <Value = unknown>(): ObservableValue<Value | undefined>;
  withOptions<Value>(value: Value, options?: ObservableValueOptions<Value>): ObservableValue<Value>;
  normalized<Value, Input = Value>(value: Input, normalize: (value: Input) => Value): ObservableValue<Value>;
  /** Has the default value until the promise is fulfilled. A rejection is ignored. */
  fromPromise<Value, Default = undefined>(promise: PromiseLike<Value>, defaultValue?: Default): ObservableValue<Value | Default>;
  isObservable<Value>(candidate: Value | ReadOnlyObservableValue<Value>): candidate is ObservableValue<Value>;
  onChange: FollowSeveral;
  stream: FollowSeveral;
  when: FollowOnce;
  whenNot: FollowOnce;
  /** Returns a copy that notifies its observers after a series of changes has ended. */
  debounce<Value>(observable: ReadOnlyObservableValue<Value>, milliseconds: number): ObservableValue<Value>;
  /** Returns a copy that notifies its observers at most once per interval. */
  throttle<Value>(observable: ReadOnlyObservableValue<Value>, milliseconds: number): ObservableValue<Value>;
}

declare module '../../framework/injectables' {
  interface Injectables {
    ObservableValue: ObservableValueFactory;
  }
}
