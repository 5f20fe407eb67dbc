import { expect, test } from 'vitest';
import { testInjector } from '../framework/testing';
import { newestOnly } from './parts';

test('the failure of a request is ignored after a newer one, and after leaving the page', async () => {
  const scope = testInjector({ modules: [] }).get('$rootScope').$new();
  const shown: string[] = [];
  const show = newestOnly<string>(scope, (response) => shown.push(response));
  const fail = () => Promise.reject(new Error('failed'));
  await Promise.all([show(fail()), show(Promise.resolve('new'))]);
  expect(shown).toEqual(['new']);
  await expect(show(fail())).rejects.toThrow('failed');
  const late = show(fail());
  scope.$destroy();
  await late;
});
