import { expect, test, vi } from 'vitest';
import { ObservableValue } from '../binding/observableValue';
import { draw, kitInjector } from '../ui/testing/kit';
import '../ui/testing/allWidgets';
import { getMessageState } from './chat/chatMessageState.dialogs';
import './selectActivityFilter.dialogs';

test.each([
  ['waiting', {}],
  ['created', { id: 1, receivers: [] }],
  [
    'delivered',
    {
      id: 1,
      receivers: [
        { userId: 1, read_at: '2024' },
        { userId: 2, read_at: null },
      ],
    },
  ],
  [
    'read',
    {
      id: 1,
      receivers: [
        { userId: 1, read_at: null },
        { userId: 1, read_at: '2024' },
      ],
    },
  ],
])('a message is %s', (state, comment) => {
  expect(getMessageState(comment)).toBe(state);
});

test('the filter is shown if there is a choice, and follows the stored setting', () => {
  const values = { filters$: ObservableValue([0, 1]), filter$: ObservableValue(0), choose: vi.fn() };
  const page = draw(
    kitInjector({}, ['kelbro.activity']),
    '<div><tavrin-select-activity-filter filters="filters$" filter="filter$" on-filter-selected="choose(filter)"></tavrin-select-activity-filter></div>',
    values,
  );
  const tabs = () => page.element.find('[role=tab]');
  tabs().eq(1).trigger('click');
  expect(values.choose).toHaveBeenCalledExactlyOnceWith(1);
  values.filter$.setValue(1);
  expect(values.choose).toHaveBeenCalledOnce();
  values.filters$.setValue([0]);
  page.digest();
  expect(tabs()).toHaveLength(0);
  page.release();
});
