/*
 * Holds the settings in which one edition of the client differs from another, in three tables:
 * plain values, getters that need a context, and replacements for components. An edition fills
 * them through the provider during configuration, before `$get` builds the service that the rest
 * of the client reads. The service has no setters, and it reads the same tables through the
 * closure.
 */
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { runBlock } from '../../framework/runBlocks';
import type { AppConfig, AppConfigProvider, ComponentTransform, Getter } from '../contracts';
import { makeDefaultGetters } from './contextGetters';
import { makeDefaultFlags } from './flags';

/** Contains three tables that an edition can only change while the client is being configured. */
function makeProvider(): AppConfigProvider & { $get: Getter<AppConfig> } {
  const flags = makeDefaultFlags();
  const getters = makeDefaultGetters();
  const transforms = new Map<string, ComponentTransform>();

  // The keys of all three tables are flat strings. A dot in a key such as
  // `EntryDetailsDialog.collapsed` has no meaning here, so reading `EntryDetailsDialog` does not
  // return a group of flags.
  return {
    set: (key, value) => {
      flags[key] = value;
    },
    assign(values) {
      Object.assign(flags, values);
    },
    setInContext: (key, getter) => {
      Object.assign(getters, { [key]: getter });
    },
    transformComponent: (name, transform) => {
      transforms.set(name, transform);
    },

    $get: inject(['$injector'], ($injector): AppConfig => {
      // The getter can inject services as well as the local `context`. It runs again on each call
      // and nothing is cached, so it sees the current state of its services.
      const run = <Result>(getter: Getter<Result>, context: unknown): Result => $injector.invoke(getter, undefined, { context });
      return {
        get: (key) => flags[key],
        // A key without a getter and a key whose getter is null both give null, so callers can
        // treat null as "this edition has none".
        getInContext(key, ...[context]) {
          const getter = getters[key];
          return getter ? run(getter, context) : null;
        },
        // Without a transform the name comes back unchanged. A transform may also return null to
        // hide the component, or a promise, so callers have to handle all three.
        getComponent(name, context) {
          const transform = transforms.get(name);
          return transform ? run(transform, context) : name;
        },
      };
    }),
  };
}

module('tavrin.apps').provider('appConfig', makeProvider);

/** Makes the configuration available in templates. Every scope, including isolated ones, inherits from this record. */
runBlock(
  'tavrin.apps',
  'appConfigOnScope',
  inject(['$rootScope', 'appConfig'], ($rootScope, appConfig) => {
    Object.getPrototypeOf($rootScope).appConfig = appConfig;
  }),
);
