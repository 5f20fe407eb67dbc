import { expect, test, vi } from 'vitest';
import { angular } from '../../framework/angular';
import { type EarlyServices, registerEarlyServices } from '../../framework/earlyServices';
import { applyBlocks } from '../../framework/runBlocks';
import { loadedTemplates } from '../../framework/templates';
import { testInjector } from '../../framework/testing';
import { makeSdkDouble } from '../sdkClient/testing/sdkDouble';

// loads the files of the first screen, but not the second part
import.meta.glob('/src/*/index.ts', { eager: true });
const early = import.meta.glob<EarlyServices>('/src/*/early.ts', { eager: true, import: 'default' });
for (const rows of Object.values(early)) registerEarlyServices(rows);

function* registrationsOf(moduleName: string): Generator<{ provider: string; method: string; name: string; made: any }> {
  const { requires, _invokeQueue } = angular.module(moduleName) as any;
  for (const needed of requires) yield* registrationsOf(needed);
  for (const [provider, method, [name, made]] of _invokeQueue) yield { provider, method, name, made };
}

test('services and elements of the first part can be created without the second part', () => {
  vi.stubGlobal('Worker', makeSdkDouble().Worker);
  const injector = testInjector({ provide: { $attrs: {}, $element: {}, $scope: {}, $transclude: {}, authenticatedUser: {} } as any });
  const failures = new Set<string>();
  const get = (name: string): any => {
    try {
      return injector.get(name as '$q');
    } catch (error: any) {
      failures.add(`${name}: ${error.message.split('\n')[0]}`);
      return null;
    }
  };
  const registrations = [...registrationsOf('kelbro')];
  for (const { provider, method, name, made } of registrations) {
    if (provider === '$provide') get(name);
    const isElement = method === 'directive' || method === 'component';
    const controllers = isElement ? (get(`${name}Directive`) ?? []).map(({ controller }: any) => controller) : [];
    if (provider === '$controllerProvider') controllers.push(made);
    for (const needed of controllers.filter(Array.isArray).flatMap((controller: any[]) => controller.slice(0, -1))) {
      if (!injector.has(needed)) failures.add(`${name}: its controller needs ${needed}`);
    }
  }
  vi.unstubAllGlobals();

  expect(registrations.length).toBeGreaterThan(200);
  expect([...failures]).toEqual([]);
});

test('states load no data with services of the second part before it is loaded', () => {
  applyBlocks(['config']);
  (angular.module('kelbro') as angular.IModule).config([
    '$locationProvider',
    ($location: angular.ILocationProvider) => void $location.html5Mode({ enabled: true, requireBase: false }),
  ]);
  const injector = testInjector();
  const states = injector.get('$state').get() as { name: string; resolve?: Record<string, any> }[];
  const ofTransitions = ['$transition$', '$state$', '$stateParams', '$resolve$'];

  const early = states.flatMap(({ name, resolve = {} }) => {
    const family = states.filter((state) => name === state.name || name.startsWith(`${state.name}.`));
    const loaded = new Set([...ofTransitions, ...family.flatMap((state) => Object.keys(state.resolve ?? {}))]);
    return Object.entries(resolve).flatMap(([value, make]) =>
      (make.slice(0, -1) as string[])
        .filter((needed) => !loaded.has(needed) && !injector.has(needed))
        .map((needed) => `${name}: ${value} needs ${needed}`),
    );
  });
  expect(states.length).toBeGreaterThan(60);
  expect(early).toEqual([]);
});

/** Only rendered on other screens or in dialogs, which wait for the second part. */
const ofOtherScreens = [
  'tavrinEmbedRenderer',
  'tavrinGenericAddActions',
  'tavrinListFilterToggle',
  'tavrinListUsersDialogToggle',
  'tavrinListViewSelectionToggle',
  'tavrinListViewTabs',
  'tavrinViewSettingsDropdown',
  'tavrinWorkspaceUsersDialogToggle',
  'tavrinWorkspaceViewTabs',
];

test('all components of the first screen are available from the start', async () => {
  const elementsOf = () =>
    [...registrationsOf('kelbro')].filter(({ method }) => method === 'directive' || method === 'component').map(({ name }) => name);
  const templates = Object.fromEntries(loadedTemplates);
  const start = new Set(elementsOf());
  await Promise.all(Object.values(import.meta.glob('/src/**/later.ts')).map((load) => load()));
  const later = elementsOf().filter((name) => !start.has(name) && !ofOtherScreens.includes(name));

  const tagOf = (name: string) => name.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`);
  const early = Object.entries(templates).flatMap(([file, text]) =>
    [...new Set(later)].filter((name) => new RegExp(`[\\s<]${tagOf(name)}[\\s>=]`).test(text)).map((name) => `${file}: ${name}`),
  );
  expect(later.length).toBeGreaterThan(50);
  expect(early).toEqual([]);
});
