import { inject } from '../framework/injectables';
import { module } from '../framework/modules';
import type { KeyValueStorage, ObservableValueFactory, ScopeObservables, Unsubscribe } from './contracts';

interface Services {
  ObservableValue: ObservableValueFactory;
  $q: angular.IQService;
  LocalStorageService: KeyValueStorage;
}

/** The initial value of a persisted observable. Only the member `value` of the stored record counts. */
function readPersisted(storage: Pick<KeyValueStorage, 'getItem'>, key: string, defaultValue: unknown) {
  try {
    const stored = JSON.parse(storage.getItem(key) as string);
    return stored ? stored.value : defaultValue;
  } catch (error) {
    console.error(`Could not parse persisted value for ${key}.`, error);
    return defaultValue;
  }
}

function makeScopeObservables(services: Services): ScopeObservables {
  const endWith = (scope: angular.IScope, end: Unsubscribe) => scope.$on('$destroy', end);

  return {
    ComputedObservableValue(this: angular.IScope, dependencies: any, compute: (...values: any[]) => any, options?: any) {
      const { ObservableValue } = services;
      const computed$ = ObservableValue.withOptions<any>(undefined, options);
      endWith(
        this,
        ObservableValue.stream(dependencies, (...values: any[]) => computed$.setValue(compute(...values))),
      );
      return computed$.readOnly();
    },

    AsyncComputedObservableValue(
      this: angular.IScope,
      dependencies: any,
      compute: (...values: any[]) => any,
      defaultValue?: any,
      options?: any,
    ) {
      const { ObservableValue, $q } = services;
      const computed$ = ObservableValue.withOptions<any>(defaultValue, options);
      let started = 0;
      let applied = 0;
      endWith(
        this,
        ObservableValue.stream(dependencies, (...values: any[]) => {
          started += 1;
          const run = started;
          $q.when(compute(...values)).then(
            (value) => {
              // a result that a newer one has overtaken is out of date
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

    setupObservableValue(this: angular.IScope, setup: any) {
      const observable$ = services.ObservableValue<any>();
      const ends: Unsubscribe[] = [setup(observable$)].flat().filter(Boolean);
      endWith(this, () => {
        for (const end of ends) end();
      });
      return observable$.readOnly();
    },

    PersistedObservableValue(this: angular.IScope, { key, value, storage = services.LocalStorageService }: any) {
      const persisted$ = services.ObservableValue.withOptions(readPersisted(storage, key, value), { distinctUntilChanged: true });
      endWith(
        this,
        persisted$.onChange((changed) => storage.setItem(key, JSON.stringify({ value: changed }))),
      );
      return persisted$;
    },
  } as ScopeObservables;
}

// on the type of all scopes, isolated ones and the root scope included
module('tavgular').decorator(
  '$rootScope',
  inject(['$delegate' as '$rootScope', '$injector'], ($rootScope, $injector) => {
    // asked for when they are needed: some of these services need the root scope
    const services: Services = {
      get ObservableValue() {
        return $injector.get('ObservableValue');
      },
      get $q() {
        return $injector.get('$q');
      },
      get LocalStorageService() {
        return $injector.get('LocalStorageService');
      },
    };
    Object.assign(Object.getPrototypeOf($rootScope), makeScopeObservables(services));
    return $rootScope;
  }),
);
