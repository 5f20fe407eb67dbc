/** Ends a subscription. Calling it again does nothing. */
export type Unsubscribe = () => void;

/** An observable value that its holder can subscribe to but not change. Names of observables end in `$`. */
export interface ReadOnlyObservableValue<Value> {
  getValue(): Value;
  /** Calls the observer on every later change. */
  onChange(observer: (value: Value, lastValue: Value | undefined) => void): Unsubscribe;
  /** Calls the observer at once and on every later change. */
  stream(observer: (value: Value, lastValue: Value | undefined) => void): Unsubscribe;
  readOnly(): ReadOnlyObservableValue<Value>;
}

/** An observable value that holds the state of screens and services. Observers are notified synchronously. */
export interface ObservableValue<Value> extends ReadOnlyObservableValue<Value> {
  setValue(value: Value): void;
  /** Changes a working copy, or returns a new value; says nothing when nothing changed. */
  modify(recipe: (draft: Value) => unknown): void;
}

export interface ObservableValueOptions<Value> {
  /** Applied to every value before it is stored. */
  normalize?: (value: Value) => Value;
  /** Compare deeply: an equal list or record is no change. */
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

/** Calls the observer once, as soon as the value passes. */
interface FollowOnce {
  <Value>(observable: ReadOnlyObservableValue<Value>, observer: (value: Value) => void): Unsubscribe;
  <Value>(observable: ReadOnlyObservableValue<Value>, transform: (value: Value) => unknown, observer: (value: Value) => void): Unsubscribe;
}

export interface ObservableValueFactory {
  /** A new observable; an observable given as the value is returned itself. */
  <Value>(value: ObservableValue<Value> | Value): ObservableValue<Value>;
  <Value = unknown>(): ObservableValue<Value | undefined>;
  withOptions<Value>(value: Value, options?: ObservableValueOptions<Value>): ObservableValue<Value>;
  normalized<Value, Input = Value>(value: Input, normalize: (value: Input) => Value): ObservableValue<Value>;
  /** Holds the default until the promise fulfils; a rejection is ignored. */
  fromPromise<Value, Default = undefined>(promise: PromiseLike<Value>, defaultValue?: Default): ObservableValue<Value | Default>;
  isObservable<Value>(candidate: Value | ReadOnlyObservableValue<Value>): candidate is ObservableValue<Value>;
  onChange: FollowSeveral;
  stream: FollowSeveral;
  when: FollowOnce;
  whenNot: FollowOnce;
  /** A copy whose observers are called once a burst of changes is over. */
  debounce<Value>(observable: ReadOnlyObservableValue<Value>, milliseconds: number): ObservableValue<Value>;
  /** A copy whose observers are called at most once in that time. */
  throttle<Value>(observable: ReadOnlyObservableValue<Value>, milliseconds: number): ObservableValue<Value>;
}

declare module '../../framework/injectables' {
  interface Injectables {
    ObservableValue: ObservableValueFactory;
  }
}
