/*
 * Draws three tabs bound to observable values, changes the selection by click, by arrow key and
 * from code, and checks along the way where the glider lies, which tab is marked and how often
 * onTabSelected was called.
 */
import { expect, test, vi } from 'vitest';
import { ObservableValue } from '../../../binding/observableValue';
import { draw, kitInjector } from '../../testing/kit';
import './later';

test('the highlight moves to the selected tab, also if code has selected it', async () => {
  const injector = kitInjector();
  const all = [
    { id: 'a', name: 'Lists' },
    { id: 'b', name: 'People' },
    { id: 'c', name: 'Apps', off: true },
  ];
  const values = { tabs$: ObservableValue(all), tab$: ObservableValue<any>(all[0]), onTabSelected: vi.fn() };
  const { element, digest, release } = draw(
    injector,
    `<div><tavrin-ui-tabs tabs="tabs$" selected-tab="tab$" on-tab-selected="onTabSelected(tab)" get-key-for-tab="tab.id"
      get-title-for-tab="tab.name" is-tab-disabled="tab.off"></tavrin-ui-tabs></div>`,
    values,
  );
  const tabs = () => element.find('.tavrin-ui-tab').toArray();
  const glider = element.find('.tavrin-ui-tabs__glider')[0];
  // The glider gets its size from whole-number offsets while these rectangles can have fractions,
  // hence the tolerance of one pixel.
  const isUnder = (tab: HTMLElement) => {
    const [one, other] = [glider.getBoundingClientRect(), tab.getBoundingClientRect()];
    return Math.abs(one.left - other.left) < 1 && Math.abs(one.width - other.width) < 1;
  };
  await expect.poll(() => isUnder(tabs()[0])).toBe(true);
  expect(tabs().map((tab) => tab.matches('.tavrin-ui-tab--selected'))).toEqual([true, false, false]);

  // The first tab is already selected and the third is disabled, so neither click may report a
  // selection.
  tabs()[0].click();
  tabs()[2].click();
  expect(values.onTabSelected).not.toHaveBeenCalled();
  tabs()[0].dispatchEvent(new KeyboardEvent('keydown', { key: 'ArrowRight', bubbles: true }));
  expect(values.onTabSelected.mock.calls).toEqual([[all[1]]]);
  await expect.poll(() => isUnder(tabs()[1])).toBe(true);

  // The selected key stays b and only the tab's width changes, so the glider has to follow without
  // a new selection.
  values.tabs$.setValue([all[0], { id: 'b', name: 'People with a long name' }]);
  digest();
  await expect.poll(() => isUnder(tabs()[1])).toBe(true);
  // No tab has the key z, so the glider hides at once. A value set from code does not call
  // onTabSelected, whose count stays at one.
  values.tab$.setValue({ id: 'z' });
  expect(glider.style.visibility).toBe('hidden');
  expect(tabs().some((tab) => tab.matches('.tavrin-ui-tab--selected'))).toBe(false);
  expect(values.onTabSelected).toHaveBeenCalledOnce();
  release();
});
