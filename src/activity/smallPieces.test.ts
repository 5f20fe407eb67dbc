/*
 * Checks three small parts of the activity area: the state of a chat message, the tabs that choose
 * an activity filter, and the text of a row in the open notifications. The last two are drawn as
 * real components with stubbed services and read back from the page.
 */
import { expect, test, vi } from 'vitest';
import { ObservableValue } from '../binding/observableValue';
import { draw, kitInjector } from '../ui/testing/kit';
import '../ui/testing/allWidgets';
import { getMessageState } from './chat/chatMessageState.dialogs';
import './notifications/notificationDialog.dialogs';
import './selectActivityFilter.dialogs';

// One receiver who has not read keeps a message at delivered. In the last case both records belong
// to user 1, and one with a date is enough to make it read.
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
  // The stored setting changes from outside here, which must not be reported back as a choice, so
  // the count of calls stays at one.
  values.filter$.setValue(1);
  expect(values.choose).toHaveBeenCalledOnce();
  // A single filter leaves nothing to choose, so the tabs disappear.
  values.filters$.setValue([0]);
  page.digest();
  expect(tabs()).toHaveLength(0);
  page.release();
});

test('the text of a reminder follows midnight in the open notifications', () => {
  // Months count from 0, so this is 15 May, ten minutes before midnight.
  vi.useFakeTimers({ now: new Date(2024, 4, 15, 23, 50), toFake: ['Date', 'setInterval', 'clearInterval'] });
  const NotificationService = {
    // Uses `injector` before its declaration, which works because it is called only when the row
    // is drawn.
    getNotificationHtml: () => injector.get('$sce').trustAsHtml(`due ${new Date().getDate()}`),
    getNotificationUser: () => ({}),
  };
  const AuthenticationService = { getUserSettings: () => ({ dateFormat: 'DD.MM.YYYY', timeFormat: 'HH:mm' }) };
  const injector = kitInjector({ AuthenticationService, NotificationService, TavrinStore: {} }, ['tavrin.dialogs' as any]);
  const page = draw(injector, '<div><tavrin-notification-row notification="notification$"></tavrin-notification-row></div>', {
    notification$: ObservableValue({ id: 1, created_at: '2024-05-15' }),
  });
  const text = () => page.element.find('.tavrin-notification-row__text').text();
  expect(text()).toBe('due 15');
  // Moves the clock without running a timer. The text changes only when the ten seconds below have
  // let the interval fire.
  vi.setSystemTime(new Date(2024, 4, 16, 8));
  vi.advanceTimersByTime(10_000);
  expect(text()).toBe('due 16');
  page.release();
  vi.useRealTimers();
});
