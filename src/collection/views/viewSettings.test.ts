/*
 * Checks the pure helper functions behind the view settings: the order of fields, the card
 * settings, the image positions and the choice of an aggregation. Views are replaced by small
 * objects with just the methods that the sorting needs.
 */
import { describe, expect, test } from 'vitest';
import type { ListElement } from '../../shared/records';
import type { ViewModel } from '../../workspaces/contracts';
import { findImagePositions, toSetting, toSliderValue } from './cardSettings';
import { listUserConfig, listUserConfigWithHidden } from './elementOrder';
import { findAggregation } from './tavrinAggregation';

describe('order of fields in a view', () => {
  // The fields c, a, b get the sortOrder 0, 1, 2 but the ids 99, 97, 98. Sorting by sortOrder
  // therefore gives cab and sorting by id gives abc, so the expected values can tell them apart.
  const elements = [...'cab'].map((uuid, sortOrder) => ({ uuid, sortOrder, id: uuid.charCodeAt(0) }) as ListElement);
  const makeView = (order: string | undefined, hidden: string) =>
    ({
      getElementOrder: () => order && [...order],
      getElementConfig: ({ uuid }: ListElement) => ({ isHidden: hidden.includes(uuid) }),
    }) as ViewModel;
  const names = (sorted: ListElement[]) => sorted.map(({ uuid }) => uuid).join('');

  // The last case shows that the visible fields are not simply the full list without the hidden
  // ones: acb without b would be ac, but ca is expected.
  test.each([
    { order: undefined, hidden: '', visible: 'abc', all: 'cab' },
    { order: 'ba', hidden: '', visible: 'bac', all: 'bac' },
    { order: 'ba', hidden: 'b', visible: 'ac', all: 'bac' },
    { order: 'xyza', hidden: 'b', visible: 'ca', all: 'acb' },
  ])('order $order with "$hidden" hidden', ({ order, hidden, visible, all }) => {
    expect(names(listUserConfig(makeView(order, hidden), elements))).toBe(visible);
    expect(names(listUserConfigWithHidden(makeView(order, hidden), elements))).toBe(all);
  });
});

// In the last case the setting 4 exceeds the 3 available fields, so the slider stops at 3. A
// slider at its end is stored as MAX.
test.each([
  ['MAX', 10, 10, 'MAX'],
  [4, 10, 4, 4],
  ['2', 10, 2, 2],
  [4, 3, 3, 'MAX'],
])('the card setting %s with %i fields puts the slider at %i and is stored as %s', (setting, available, slider, stored) => {
  expect(toSliderValue(setting, available)).toBe(slider);
  expect(toSetting(slider, available)).toBe(stored);
});

test('a view offers the image positions that it supports, in the default order', () => {
  expect(findImagePositions('right , none').map(({ value }) => value)).toEqual(['none', 'right']);
  expect(findImagePositions('')).toHaveLength(4);
});

test('an unknown aggregation falls back to the default, and null means none', () => {
  expect(findAggregation('gone', true)?.translateId).toBe('TABLE_AGGREGATIONS.SUM');
  expect(findAggregation(undefined, false)?.translateId).toBe('TABLE_AGGREGATIONS.NOT_EMPTY');
  expect(findAggregation(null, true)).toBeNull();
});
