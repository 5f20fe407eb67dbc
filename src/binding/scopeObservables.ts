/*
 * Adds methods to AngularJS scopes that create observables bound to the life of the scope they are
 * called on. The methods are built once and put on the prototype that scopes share, while the root
 * scope is being created. Each one registers its clean-up with `onScopeEnd`.
 */
import { inject } from '../framework/injectables';
import { module } from '../framework/modules';
import type {
  KeyValueStorage,
  ObservableValue as Observable,
  Observables,
  ObservableValueOptions,
  ScopeObservables,
  Unsubscribe,
} from './contracts';
import { definePlaceNames } from './directives/place';
import { ObservableValue } from './observableValue';
import { closeListenerHoles } from './scopeListeners';
import { onScopeEnd } from './screen';

interface Services {
  $q: angular.IQService;
  LocalStorageService: KeyValueStorage;
}

/** Returns the initial value of a persisted observable, which is stored in the property `value`. */
function readPersisted(storage: Pick<KeyValueStorage, 'getItem'>, key: string, defaultValue: unknown) {
  try {
    // A missing entry is null, which parses as null and leads to the default. The stored text "{}"
    // is an object without `value`, so it gives undefined and not the default.
    const stored = JSON.parse(storage.getItem(key) as string);
    return stored ? stored.value : defaultValue;
  } catch (error) {
    console.error(`Could not parse persisted value for ${key}.`, error);
    return defaultValue;
  }
}

function makeScopeObservables(services: Services): ScopeObservables {
  return {
    AsyncComputedObservableValue(
      this: angular.IScope,
      dependencies: Observables,
      compute: (...values: unknown[]) => unknown,
      defaultValue?: unknown,
      options?: ObservableValueOptions<unknown>,
    ) {
      const computed$ = ObservableValue.withOptions<unknown>(defaultValue, options);
      // `started` numbers the runs, and `applied` is the number of the newest run whose result was
      // used. If run 2 answers before run 1, `applied` is 2 and run 1 is ignored, but run 3 may
      // still follow.
      let started = 0;
      let applied = 0;
      onScopeEnd(
        this,
        ObservableValue.stream(dependencies, (...values: unknown[]) => {
          started += 1;
          const run = started;
          services.$q.when(compute(...values)).then(
            (value) => {
              // ignore outdated results
              if (run < applied) return;
              applied = run;
              computed$.setValue(value);
            },
            (error) => console.error(error),
          );
        }),
      );
      return computed$.readOnly();
    },

    setupObservableValue(this: angular.IScope, setup: (observable: Observable<unknown>) => Unsubscribe | readonly Unsubscribe[]) {
      const observable$ = ObservableValue<unknown>();
      // `setup` may return one function, a list of them or nothing, so the result is brought into
      // one flat list.
      const ends: Unsubscribe[] = [setup(observable$)].flat().filter(Boolean);
      onScopeEnd(this, () => {
        for (const end of ends) end();
      });
      return observable$.readOnly();
    },

    PersistedObservableValue(
      this: angular.IScope,
      { key, value, storage = services.LocalStorageService }: Parameters<ScopeObservables['PersistedObservableValue']>[0],
    ) {
      // The stored value is set before the listener is added, so reading it does not write it
      // back. Setting an equal value writes nothing either.
      const persisted$ = ObservableValue.withOptions(readPersisted(storage, key, value), { distinctUntilChanged: true });
      onScopeEnd(
        this,
        persisted$.onChange((changed) => storage.setItem(key, JSON.stringify({ value: changed }))),
      );
      return persisted$;
    },
  } as ScopeObservables;
}

// added to the prototype of all scopes, including isolated ones and the root scope
module('tavgular').decorator(
  '$rootScope',
  inject(['$delegate' as '$rootScope', '$injector'], ($rootScope, $injector) => {
    // injected when they are needed, because some of these services need the root scope
    const services: Services = {
      get $q() {
        return $injector.get('$q');
      },
      get LocalStorageService() {
        return $injector.get('LocalStorageService');
      },
    };
    const scopeType = Object.getPrototypeOf($rootScope);
    Object.assign(scopeType, makeScopeObservables(services));
    definePlaceNames(scopeType);
    // Done before the root scope is handed out, so that listeners added from then on use the new
    // `$on`.
    closeListenerHoles(scopeType);
    return $rootScope;
  }),
);
