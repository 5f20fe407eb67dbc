/*
 * Drives followEntry with a model whose loads stay pending until the test resolves them by hand,
 * which fixes the order of change events and responses. Each call of load adds one resolver to
 * responses, so the length of that array counts the requests made.
 */
import { expect, test } from 'vitest';
import { draw, testInjector } from '../../framework/testing';
import type { ListEntry } from '../../shared/records';
import { followEntry } from './followEntry';

test('a response that was overtaken by a change does not restore the old values', async () => {
  const { scope, release } = draw(testInjector({ modules: [] }), '<p></p>');
  const entry = (displayString: string) => ({ displayString }) as ListEntry;
  const responses: ((entry: ListEntry) => void)[] = [];
  let notify = (_entry: ListEntry) => {};
  const model = {
    load: () => new Promise<ListEntry>((resolve) => responses.push(resolve)),
    subscribe(callback: typeof notify) {
      notify = callback;
      return () => {};
    },
  };
  const { listEntry$, reload } = followEntry(scope, model, entry('first'));
  void reload();
  notify(entry('second'));
  responses[0](entry('first'));
  await expect.poll(() => responses.length).toBe(2);
  expect(listEntry$.getValue()).toEqual(entry('second'));

  // requested again during the load: the first response may lack what the second request is for
  void reload();
  // This response is dropped too: the reload above found a load running, so it only marked the
  // data as outdated, and the loop goes round for a third request.
  responses[1](entry('second'));
  await expect.poll(() => responses.length).toBe(3);
  responses[2](entry('third'));
  await expect.poll(() => listEntry$.getValue()).toEqual(entry('third'));
  release();
});
