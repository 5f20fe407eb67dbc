import { angular } from './angular';
import './promises';
// Tests may find elements by their text. The client cannot, because its jQuery build only supports the browser's selectors.
import 'jquery/src/selector.js';
import type { Injectables, Injector } from './injectables';
import { type ModuleName, piecesOf } from './modules';

interface Options {
  /** The modules that the test needs. Defaults to all. */
  modules?: ModuleName[];
  /** Mocks for services that are not tested, by name. */
  provide?: { [Name in keyof Injectables]?: any };
}

/**
 * Creates an injector for page tests. It contains everything that the test's imports have registered, so import the files under test.
 * Configuration and run blocks do not run.
 */
export function testInjector({ modules = ['kelbro'], provide = {} }: Options = {}): Injector {
  const doubles = ($provide: angular.auto.IProvideService) => {
    $provide.value('$rootElement', angular.element(document.body));
    // registered as constants, which take precedence over the real services
    for (const [name, value] of Object.entries(provide)) $provide.constant(name, value);
  };
  // in the client, these dialogs would be loaded in the same chunk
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

/** Waits until the browser has painted the page. */
export const nextFrame = () => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));

/** Waits for a number of timer turns, so that promises and digests can finish however slow the machine is. */
export async function settle(turns = 25) {
  for (let turn = 0; turn < turns; turn++) await new Promise((resolve) => setTimeout(resolve));
}

/** Sends a root-scope event with only the arguments that the test cares about. */
export const sendEvent = ($rootScope: angular.IScope, name: string, ...values: unknown[]) => $rootScope.$broadcast(name, ...values);
