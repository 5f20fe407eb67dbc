/** Helpers that connect a controller's state to its template. Everything made here is cleaned up with the scope. */
import type {
  NamedObservables,
  NamedValuesOf,
  Observables,
  ObservableValueOptions,
  ReadOnlyObservableValue,
  Unsubscribe,
  ValuesOf,
} from './contracts';
import { currentValues, followEach, ObservableValue } from './observableValue';
import { onScopeEnd } from './scopeEnd';

export { onScopeEnd };

/** Templates follow a name that ends in `$` and read every other one as it is, so a name must say which it is. */
type Exposed<Values> = {
  [Name in keyof Values]: Name extends keyof angular.IScope & `$${string}`
    ? 'AngularJS owns this name'
    : Name extends `${string}$`
      ? ReadOnlyObservableValue<unknown> | null | undefined
      : unknown;
};

/** Puts names on the scope for the template. `npm run check` compares them with the names that the template uses. */
export function expose<Values extends object>(scope: angular.IScope, values: Values & Exposed<Values>): Values {
  Object.assign(scope, values);
  return values;
}

/** An observable that is computed at once, and again on every change of a dependency. */
export function computed<const Dependencies extends Observables, Result>(
  scope: angular.IScope,
  dependencies: Dependencies,
  compute: (...values: ValuesOf<Dependencies>) => Result,
  options?: ObservableValueOptions<Result>,
): ReadOnlyObservableValue<Result>;
export function computed<Dependencies extends NamedObservables, Result>(
  scope: angular.IScope,
  dependencies: Dependencies,
  compute: (values: NamedValuesOf<Dependencies>) => Result,
  options?: ObservableValueOptions<Result>,
): ReadOnlyObservableValue<Result>;
export function computed(
  scope: angular.IScope,
  dependencies: Observables | NamedObservables,
  compute: (...values: never[]) => unknown,
  options?: ObservableValueOptions<unknown>,
) {
  const computed$ = ObservableValue.withOptions<unknown>(undefined, options);
  const update = () => computed$.setValue(compute(...(currentValues(dependencies) as never[])));
  update();
  // without `stream`, which needs three more functions: a card has fifteen computed values
  onScopeEnd(scope, ...followEach(dependencies, update).filter((end) => end !== undefined));
  return computed$.readOnly();
}

/** A resource model of the data SDK, such as `TavrinStore.list({ id })`. */
interface Resource<Change> {
  subscribe(callback: (change: Change) => unknown, options?: { catchUp?: boolean }): Unsubscribe;
}

/** Keeps a value that is already loaded up to date, also with what has changed since. `pick` takes the value out of a change that holds more than it. */
export function followResource<Value>(
  scope: angular.IScope,
  resource: Resource<Value>,
  initial: NoInfer<Value>,
): ReadOnlyObservableValue<Value>;
export function followResource<Change, Value>(
  scope: angular.IScope,
  resource: Resource<Change>,
  initial: NoInfer<Value>,
  pick: (change: Change) => Value,
): ReadOnlyObservableValue<Value>;
export function followResource(scope: angular.IScope, resource: Resource<unknown>, initial: unknown, pick = (change: unknown) => change) {
  const value$ = ObservableValue(initial);
  onScopeEnd(
    scope,
    resource.subscribe((change) => value$.setValue(pick(change)), { catchUp: true }),
  );
  return value$.readOnly();
}

interface LoadedResource<Value> {
  /** Undefined until the first load has succeeded. A later failure keeps the last value. */
  value$: ReadOnlyObservableValue<Value | undefined>;
  /** Whether the latest load failed. If so, show a message with a button that calls `reload`. */
  hasFailed$: ReadOnlyObservableValue<boolean>;
  reload(): void;
}

/** Loads a value, and loads it again whenever the resource changes. A response that a newer request has overtaken is dropped. */
export function loadResource<Value>(
  scope: angular.IScope,
  resource: { subscribe(callback: () => void): Unsubscribe },
  load: () => PromiseLike<Value>,
): LoadedResource<Value> {
  const value$ = ObservableValue<Value>();
  const hasFailed$ = ObservableValue(false);
  let latestRequest = 0;

  function reload() {
    const request = ++latestRequest;
    const settle = (apply: () => void) => {
      if (request !== latestRequest) return;
      apply();
      // a native promise settles outside the digest
      scope.$applyAsync();
    };
    load().then(
      (value) =>
        settle(() => {
          value$.setValue(value);
          hasFailed$.setValue(false);
        }),
      (error) =>
        settle(() => {
          console.warn('A resource could not be loaded.', error);
          hasFailed$.setValue(true);
        }),
    );
  }

  onScopeEnd(scope, resource.subscribe(reload), () => latestRequest++);
  reload();
  return { value$: value$.readOnly(), hasFailed$: hasFailed$.readOnly(), reload };
}
