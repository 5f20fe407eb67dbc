/** Helpers that connect a controller's state to its template. Everything is cleaned up when the scope is destroyed. */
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

/** Templates observe names that end in `$`, and read all others once. So the name must match the type of the value. */
type Exposed<Values> = {
  [Name in keyof Values]: Name extends keyof angular.IScope & `$${string}`
    ? 'AngularJS owns this name'
    : Name extends `${string}$`
      ? ReadOnlyObservableValue<unknown> | null | undefined
      : unknown;
};

/** Adds values to the scope for the template. `npm run check` compares them with the names in the template. */
export function expose<Values extends object>(scope: angular.IScope, values: Values & Exposed<Values>): Values {
  Object.assign(scope, values);
  return values;
}

/** Creates an observable that is computed immediately, and again on every change of a dependency. */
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
  // does not use `stream`, which needs three more functions, because a card has fifteen computed values
  onScopeEnd(scope, ...followEach(dependencies, update).filter((end) => end !== undefined));
  return computed$.readOnly();
}

/** A resource model of the data SDK, such as `TavrinStore.list({ id })`. */
interface Resource<Change> {
  subscribe(callback: (change: Change) => unknown, options?: { catchUp?: boolean }): Unsubscribe;
}

/** Keeps a value that is already loaded up to date. `pick` selects the value from a change that contains more. */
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

/** Follows an object that announces its own changes, such as a view. `read` returns the current value. */
export function followChanges<Value>(
  scope: angular.IScope,
  source: { onChange(callback: () => void): Unsubscribe },
  read: () => Value,
  options?: ObservableValueOptions<Value>,
): ReadOnlyObservableValue<Value> {
  const value$ = ObservableValue.withOptions(read(), options);
  onScopeEnd(
    scope,
    source.onChange(() => value$.setValue(read())),
  );
  return value$.readOnly();
}

interface LoadedResource<Value> {
  /** Undefined until the first load has succeeded. If a later load fails, the last value is kept. */
  value$: ReadOnlyObservableValue<Value | undefined>;
  /** Whether the latest load has failed. If so, show a message with a button that calls `reload`. */
  hasFailed$: ReadOnlyObservableValue<boolean>;
  reload(): void;
}

/** Loads a value, and reloads it whenever the resource changes. Outdated responses are ignored. */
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
      // native promises resolve outside of the digest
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
