/*
 * Creates the services registered in the module `kelbro` and in the modules it requires, with a
 * double for the worker, and collects the failures so that one run reports them together.
 */
import { expect, test, vi } from 'vitest';
import { angular } from '../../framework/angular';
import { testInjector } from '../../framework/testing';
import '../router/testing/openUrl';
import { makeSdkDouble } from '../sdkClient/testing/sdkDouble';

/**
 * Walks the required modules depth first. A module required twice yields its names twice, which
 * the `Set` in the test absorbs.
 */
function* servicesOf(moduleName: string): Generator<string> {
  const { requires, _invokeQueue } = angular.module(moduleName) as any;
  for (const needed of requires) yield* servicesOf(needed);
  for (const [provider, , [name]] of _invokeQueue) if (provider === '$provide') yield name;
}

test('all services can be created, so none of them depends on itself', () => {
  vi.stubGlobal('Worker', makeSdkDouble().Worker);
  const injector = testInjector();
  const names = new Set(servicesOf('kelbro'));
  const failures: string[] = [];
  for (const name of names) {
    try {
      injector.get(name as '$q');
    } catch (error: any) {
      failures.push(`${name}: ${error.message.split('\n')[0]}`);
    }
  }
  vi.unstubAllGlobals();

  // An empty walk would produce no failures either, so the number of names is checked first.
  expect(names.size).toBeGreaterThan(150);
  expect(failures).toEqual([]);
});
