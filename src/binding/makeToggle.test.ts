import { expect, test } from 'vitest';
import { testInjector } from '../framework/testing';
import { makeToggle } from './makeToggle';
import { ObservableValue } from './observableValue';

const scope = testInjector({ modules: [] }).get('$rootScope').$new();
const settle = () => new Promise((resolve) => setTimeout(resolve));

test('the second click on a switch reverts the first, even while that is being saved', async () => {
  const stored$ = ObservableValue<boolean | undefined>(undefined);
  const saved: boolean[] = [];
  const { isOn$, toggle } = makeToggle(scope, stored$, async (isOn) => {
    saved.push(isOn);
    await settle();
    if (saved.length === 3) throw new Error('refused');
    stored$.setValue(isOn);
  });
  await toggle();
  stored$.setValue(false);
  const both = [toggle(), toggle()];
  expect(isOn$.getValue()).toBe(false);
  await Promise.all(both);
  expect([saved, isOn$.getValue()]).toEqual([[true, false], false]);
  await toggle();
  expect([saved.length, isOn$.getValue()]).toEqual([3, false]);
});
