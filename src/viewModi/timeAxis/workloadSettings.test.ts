/*
 * Checks through the real component that unreadable or empty input restores the earlier hours per
 * day, while readable numbers are saved as they are typed.
 */
import { expect, test } from 'vitest';
import '../../binding/testing/all';
import { ObservableValue } from '../../binding/observableValue';
import { controlInjector } from '../../controls/testing/controlKit';
import { draw } from '../../framework/testing';
import '../../ui/testing/allWidgets';

test('the hours a day stay as they were while the input holds no number', async () => {
  // Loads the folder's modules first, so that the injector can then add the one named below.
  await import('virtual:tavrin:folder:/src/viewModi/timeAxis');
  const injector = controlInjector();
  (injector as any).loadNewModules(['tavrin.viewModi.timeAxis']);
  const rules$ = ObservableValue({ maxWorkloadPerDayAndUser: 8 });
  const page = draw(injector, '<div><tavrin-workload-settings rules="rules$" on-change="save(changes)"></tavrin-workload-settings></div>', {
    rules$,
    save: (changes: { maxWorkloadPerDayAndUser: number }) => rules$.setValue(changes),
  });
  const input = page.element.find('.tavrin-workload__capacity')[0] as HTMLInputElement;
  // Simulates one change of the input and returns the saved hours together with the error state.
  const type = (text: string) => {
    input.value = text;
    input.dispatchEvent(new Event('input', { bubbles: true }));
    return [rules$.getValue().maxWorkloadPerDayAndUser, input.ariaInvalid];
  };
  // The four texts go through the same input in turn. After "1" has been saved, "1:30" must bring
  // back 8, the value before typing, and not 1. Empty input also gives 8, but is not marked as
  // invalid.
  expect(['1', '1:30', '', '7,5'].map(type)).toEqual([
    [1, 'false'],
    [8, 'true'],
    [8, 'false'],
    [7.5, 'false'],
  ]);
});
