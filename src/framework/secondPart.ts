import { angular } from './angular';
import type { Injector } from './injectables';
import { registerFromNowOn } from './modules';

/**
 * The client comes in two parts. What the first screen needs starts with the page: its folder has `index.ts`. A folder with
 * `later.ts` in its place belongs to the second part, which follows as soon as that screen is there, and at once when the
 * address asks for another one.
 *
 * Nobody sees the seam: states, dialogs and lazy modules wait for the second part before they open. Files of the start must
 * not ask for its services when they are made, except those with a row in an `early.ts` (`earlyServices.ts`).
 */
const name = 'tavrin.secondPart';

/** Nothing once everything is there. So it is in tests: they import what they need. */
let loadFiles: (() => Promise<unknown>) | null = null;
let loading: angular.IPromise<void> | null = null;
let resolveArrival = () => {};
let arrival = Promise.resolve();

/** Called once, when all files of the start have registered what they have. */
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

/** Calls back when the second part has registered its services, with the provider that then has the name. */
export const onSecondPart = (providerName: string, listener: (provider: Provider) => void) => void listeners.push([providerName, listener]);

/** Providers can only be had in a configuration block, and services only after it. */
function activate($injector: Injector) {
  const calls: (() => void)[] = [];
  angular.module(name).config([
    '$injector',
    (providers: angular.auto.IInjectorService) => {
      for (const [providerName, listener] of listeners) calls.push(() => listener(providers.get<Provider>(providerName)));
    },
  ]);
  // before the second part's own run blocks, which expect the real services
  const connect = angular.module(`${name}.earlyServices`, []).run(() => {
    for (const call of calls) call();
  });
  $injector.loadNewModules([connect.name, name]);
}

/** Loads the second part when it is not there yet; null when there is nothing to wait for. */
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
