import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { runBlock } from '../../framework/runBlocks';
import type { AppConfig, AppConfigProvider } from '../contracts';
import { type Getter, makeDefaultGetters } from './contextGetters';
import { makeDefaultFlags } from './flags';

/** Holds three tables that an edition can change only while the client is being configured. */
function makeProvider(): AppConfigProvider & { $get: angular.Injectable<(...values: any[]) => AppConfig> } {
  const flags = new Map<string, unknown>(Object.entries(makeDefaultFlags()));
  const getters = new Map<string, Getter | null>(Object.entries(makeDefaultGetters()));
  const transforms = new Map<string, Getter>();

  return {
    set: (key, value) => {
      flags.set(key, value);
    },
    assign(values) {
      for (const [key, value] of Object.entries(values)) flags.set(key, value);
    },
    setInContext: (key, getter) => {
      getters.set(key, getter);
    },
    transformComponent: (name, transform) => {
      transforms.set(name, transform);
    },

    $get: inject(['$injector'], ($injector): AppConfig => {
      const run = (getter: Getter, context: unknown): any => $injector.invoke(getter as any, undefined, { context });
      return {
        get: (key) => flags.get(key) as any,
        getInContext(key, context) {
          const getter = getters.get(key);
          return getter ? run(getter, context) : null;
        },
        getComponent(name, context) {
          const transform = transforms.get(name);
          return transform ? run(transform, context) : name;
        },
      };
    }),
  };
}

(module('tavrin.apps') as unknown as angular.IModule).provider('appConfig', makeProvider as any);

/** Makes the configuration available in templates. Every scope, including isolated ones, inherits from this record. */
runBlock(
  'tavrin.apps',
  'appConfigOnScope',
  inject(['$rootScope', 'appConfig'], ($rootScope, appConfig) => {
    Object.getPrototypeOf($rootScope).appConfig = appConfig;
  }),
);
