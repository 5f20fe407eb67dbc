import { angular } from './angular';
import './promises';
// tests find elements by their text; the client may not, its jQuery build knows what browsers know
import 'jquery/src/selector.js';
import type { Injectables, Injector } from './injectables';
import { type ModuleName, piecesOf } from './modules';

interface Options {
  /** The start-up modules whose registrations the test needs; all of them by default. */
  modules?: ModuleName[];
  /** Doubles for services that the test does not mean, by name. */
  provide?: { [Name in keyof Injectables]?: any };
}

/**
 * An injector for page tests. It knows what the test's imports have registered: import the files under test for their
 * effect. Configuration and run blocks do not run.
 */
export function testInjector({ modules = ['kelbro'], provide = {} }: Options = {}): Injector {
  const doubles = ($provide: angular.auto.IProvideService) => {
    $provide.value('$rootElement', angular.element(document.body));
    // as constants: they also win over the application's own
    for (const [name, value] of Object.entries(provide)) $provide.constant(name, value);
  };
  // as in the client, where a chunk brings the dialogs that it needs
  const names = ['ng', ...modules, ...piecesOf('tavrin.dialogs')];
  return angular.injector([...names, ['$provide', doubles] as any], true) as unknown as Injector;
}

/** Compiles markup on a new scope and adds it to the page. `release` removes it. */
export function draw(injector: Injector, markup: string, values: object = {}) {
  const $rootScope = injector.get('$rootScope');
  const scope = Object.assign($rootScope.$new(), values) as angular.IScope & Record<string, any>;
  const element = injector.get('$compile')(markup)(scope);
  element.appendTo(document.body);
  $rootScope.$digest();
  return {
    scope,
    element,
    digest: () => $rootScope.$digest(),
    release() {
      scope.$destroy();
      element.remove();
    },
  };
}

/** The browser has drawn what the page says. */
export const nextFrame = () => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));

/** Waits for a number of timer turns, so that promises and digests can finish however slow the machine is. */
export async function settle(turns = 25) {
  for (let turn = 0; turn < turns; turn++) await new Promise((resolve) => setTimeout(resolve));
}

/** Sends a root-scope event with only the arguments that the test cares about. */
export const sendEvent = ($rootScope: angular.IScope, name: string, ...values: unknown[]) => $rootScope.$broadcast(name, ...values);
