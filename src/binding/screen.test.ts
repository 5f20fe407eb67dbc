/*
 * Tests the helpers that tie values to a scope, with an observable playing the part of a resource.
 * Promises are settled by hand, so that responses can arrive in the wrong order, fail or come too
 * late.
 */
import { describe, expect, it, vi } from 'vitest';
import { testInjector } from '../framework/testing';
import { reasonsToCloseDialog } from '../shared/constants/dialogs';
import { ignoreCancel } from './ignoreCancel';
import { ObservableValue } from './observableValue';
import { computed, followResource, loadResource } from './screen';

function setUp() {
  const source$ = ObservableValue({ name: 'first' });
  // Subscribing does not call back at once, so the first request in the tests below comes from
  // `loadResource` itself.
  return { scope: testInjector({ modules: [] }).get('$rootScope').$new(), source$, resource: { subscribe: source$.onChange } };
}

describe('screen helpers', () => {
  it('computed and followResource update until the scope is destroyed', () => {
    const { scope, source$, resource } = setUp();
    const name$ = followResource(scope, resource, 'first', ({ name }) => name);
    const length$ = computed(scope, [source$], ({ name }) => name.length);
    source$.setValue({ name: 'second' });
    scope.$destroy();
    source$.setValue({ name: 'too late' });
    expect([name$.getValue(), length$.getValue()]).toEqual(['second', 6]);
  });

  it('loadResource ignores outdated responses, and keeps its value when a request fails', async () => {
    const { scope, source$, resource } = setUp();
    vi.spyOn(console, 'warn').mockImplementation(() => {});
    const requests: { resolve(value: string): void; reject(error: Error): void }[] = [];
    const { value$, hasFailed$, reload } = loadResource(
      scope,
      resource,
      () => new Promise<string>((resolve, reject) => requests.push({ resolve, reject })),
    );
    // Waits one microtask, so that the handlers of the settled promise have run.
    const state = async () => {
      await Promise.resolve();
      return [value$.getValue(), hasFailed$.getValue()];
    };

    // Starts request 1 while request 0 is open. From then on only request 1 counts, whichever
    // answers first.
    source$.setValue({ name: 'changed' });
    requests[1].resolve('new');
    requests[0].resolve('old');
    expect(await state()).toEqual(['new', false]);

    reload();
    requests[2].reject(new Error('offline'));
    expect(await state()).toEqual(['new', true]);

    reload();
    // Ending the scope makes the open request outdated, so both the value and the failure of
    // request 2 stay.
    scope.$destroy();
    requests[3].resolve('too late');
    expect(await state()).toEqual(['new', true]);
  });

  it('ignoreCancel ignores only the reasons for closing a dialog', async () => {
    // Closing without a reason rejects with undefined, which also counts as a cancel.
    for (const reason of [reasonsToCloseDialog.escKeyPress, undefined]) expect(await ignoreCancel(Promise.reject(reason))).toBeUndefined();
    for (const failure of [new TypeError('bug'), { code: 'C2' }]) await expect(ignoreCancel(Promise.reject(failure))).rejects.toBe(failure);
  });
});
