import { expect, test } from 'vitest';
import { ObservableValue } from '../../binding/observableValue';
import { testInjector } from '../../framework/testing';
import { makeMemberSetter } from './pageHelpers';

test('the second of two quick changes includes the first, unless that was rejected', async () => {
  const scope = testInjector({ modules: [] }).get('$rootScope').$new();
  const stored$ = ObservableValue<Record<string, boolean>>({ list: true });
  const saved: object[] = [];
  const set = makeMemberSetter(scope, stored$, async (members) => {
    saved.push(members);
    if ('refused' in members) throw new Error('refused');
  });
  await Promise.allSettled([set('list', false), set('refused', true), set('user', true)]);
  expect(saved).toEqual([{ list: false }, { list: false, refused: true }, { list: false, user: true }]);
  stored$.setValue({ list: false, user: true });
  // a change by another user
  stored$.setValue({ list: true, user: true });
  await set('user', false);
  expect(saved.at(-1)).toEqual({ list: true, user: false });
});
