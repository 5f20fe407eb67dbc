import { angular } from './angular';
import type { Injector } from './injectables';
import { registerFromNowOn } from './modules';

/**
 * The client is loaded in two parts. Folders with `index.ts` contain the code for the first screen, and are loaded with the page.
 * Folders with `later.ts` belong to the second part, which is loaded when the first screen is visible, or immediately if the URL
 * needs it. States, dialogs and lazy modules wait for the second part. Files of the first part must not inject its services when they
 * are created, except those in an `early.ts` (`earlyServices.ts`).
 */
const name = 'tavrin.secondPart';

/** Null when everything is loaded. This is always the case in tests, which import what they need. */
let loadFiles: (() => Promise<unknown>) | null = null;
let loading: angular.IPromise<void> | null = null;
let resolveArrival = () => {};
let arrival = Promise.resolve();

/** Called once, when all files of the first part have been registered. */
export function expectSecondPart(load: () => Promise<unknown>) {
  registerFromNowOn(angular.module(name, []));
  loadFiles = load;
  arrival = new Promise((resolve) => {
    resolveArrival = resolve;
  });
}

/** Resolves after the second part has loaded. Use it for low-priority downloads. */
export const afterSecondPart = () => arrival;

type Provider = { $get: angular.Injectable<(...values: never[]) => Record<string, unknown>> };
const listeners: [providerName: string, listener: (provider: Provider) => void][] = [];

/** Calls back when the second part has registered its services, with the provider of this name. */
export const onSecondPart = (providerName: string, listener: (provider: Provider) => void) => void listeners.push([providerName, listener]);

/** Providers are only available in configuration blocks, and services only after them. */
function activate($injector: Injector) {
  const calls: (() => void)[] = [];
  angular.module(name).config([
    '$injector',
    (providers: angular.auto.IInjectorService) => {
      for (const [providerName, listener] of listeners) calls.push(() => listener(providers.get<Provider>(providerName)));
    },
  ]);
  // runs before the other run blocks of the second part, which need the real services
  const connect = angular.module(`${name}.earlyServices`, []).run(() => {
    for (const call of calls) call();
  });
  $injector.loadNewModules([connect.name, name]);
}

/** Loads the second part if necessary. Returns null if it is already loaded. */
export function secondPart($injector: Injector): angular.IPromise<void> | null {
  if (!loadFiles) return null;
  loading ??= $injector
    .get('$q')
    .when(loadFiles())
    .then(
      () => {
        activate($injector);
        loadFiles = null;
        resolveArrival();
      },
      (error) => {
        loading = null;
        throw error;
      },
    );
  return loading;
}
