/*
 * Exercises the limit of five reminder toasts and the number of reminders waiting behind them,
 * with stubs in place of the store, the server and the toast display. `setUp` keeps the reminders
 * in `stored`, the open toasts in a map and the connection in a flag, and returns functions that
 * alter this state, some of which also notify the service. `shown` sums up the result as the
 * titles in the order of opening, followed by the waiting number. The service reads `stored` again
 * on its own, so the data has to be altered before a notification goes out.
 */
import { expect, test, vi } from 'vitest';
import { ObservableValue } from '../../binding/observableValue';
import { testInjector } from '../../framework/testing';
import type { Reminder } from '../../shared/records';
import { ChangeCallbackMixin } from '../../shared/utils/changeCallback';
import './reminderToastService';

interface OpenToast {
  title: string;
  message: string;
  uniqueKey: string;
  onClose(): void;
  update(values: object): void;
  dismiss(): void;
}

const dateLocale$ = ObservableValue('');

/** Shows the toasts of a user with `count` overdue reminders, of which R1 is the oldest. */
async function setUp(count: number, appTypeOf = (_number: number) => 'fendra') {
  // The minute of the alarm grows with the number, so R1 goes off at 10:11 and R7 at 10:17. From
  // 50 on the minute would be invalid, so callers with such numbers set their own date.
  const make = (number: number) =>
    ({ uuid: `R${number}`, title: `R${number}`, alarmDate: `2026-01-01T10:${10 + number}:00Z`, appTypes: [appTypeOf(number)] }) as Reminder;
  let stored = Array.from({ length: count }, (_, index) => make(index + 1));
  const changes = ChangeCallbackMixin<{ oldReminders: Reminder[]; newReminders: Reminder[]; changedReminders: Reminder[] }>();
  // Replaced by the callback of the service once `init` subscribes to the store.
  let notify = (_change: object) => {};
  const open = new Map<string, OpenToast>();
  let isOnline = true;
  const injector = testInjector({
    modules: ['tavrin.reminders'],
    provide: {
      globals: { appType: 'fendra' },
      $translate: { instant: (id: string, values?: { count: number }) => (values ? String(values.count) : id) },
      AuthenticationService: {
        currentUser$: ObservableValue({ id: 1 }),
        getUserSettings: () => ({ notificationSettings: { reminders: { toast: true } } }),
      },
      ReminderService: {
        onChange: changes.onChange,
        getReminders: () => stored,
        // Pages as the service expects it: with 7 stored reminders and a limit of 5 from the
        // start, 2 remain.
        getOverdueReminders: async ({ skip, limit }: { skip: number; limit: number }) => ({
          reminders: stored.slice(skip, skip + limit),
          remainingReminderCount: Math.max(0, stored.length - skip - limit),
        }),
      },
      TavrinLanguageService: { dateLocale$ },
      TavrinStore: {
        isOnline: () => isOnline,
        onConnectionChanged: () => () => {},
        reminders: () => ({
          subscribe: (callback: typeof notify) => {
            notify = callback;
          },
        }),
      },
      TavrinUrlService: {},
      ToastService: {
        create(options: Omit<OpenToast, 'update' | 'dismiss'>) {
          const toast: OpenToast = {
            ...options,
            // Writes into the object that `open` holds, so a test that kept the toast sees the new
            // message.
            update: (values: object) => Object.assign(toast, values),
            dismiss() {
              // The service frees the place of a toast in `onClose`, so leaving out that call
              // would keep the limit reached.
              open.delete(options.uniqueKey);
              options.onClose();
            },
          };
          open.set(options.uniqueKey, toast);
          return toast;
        },
      },
    } as never,
  });
  const service = injector.get('ReminderToastService');
  service.init();
  // The stubbed translation returns the count as text, so the message of this toast is the number
  // itself. Without the toast, nothing waits.
  const more = () => open.get('reminder_aggregation')?.message ?? '0';
  const titles = () => [...open.values()].flatMap(({ title, uniqueKey }) => (uniqueKey === 'reminder_aggregation' ? [] : [title]));
  // The first load is asynchronous. This waits for one toast, so tests that need the complete
  // first load poll for it themselves.
  await expect.poll(() => titles().length).toBeGreaterThan(0);
  return {
    service,
    open,
    shown: () => [...titles(), `${more()} more`],
    ring(number: number) {
      stored = [...stored, make(number)];
      notify({ activated: [make(number)] });
    },
    /** Moves a reminder that is not due yet. */
    postponeAnother: () => notify({ changed: [{ ...make(50), alarmDate: '2099-01-01T10:00:00Z' }] }),
    /** An alarm of which the server could not tell this device. */
    missAlarm() {
      // The stubbed `onConnectionChanged` does nothing, so the service notices the change when it
      // next asks `isOnline`.
      isOnline = false;
      stored = [...stored, { ...make(99), alarmDate: new Date().toISOString() }];
    },
    reconnect() {
      isOnline = true;
    },
    finish(...uuids: string[]) {
      // Collected first, because the next statement removes these reminders from `stored`.
      const changed = stored.filter(({ uuid }) => uuids.includes(uuid));
      stored = stored.filter(({ uuid }) => !uuids.includes(uuid));
      notify({ changed });
    },
    /** Moves a reminder that is not due yet. */
    moveLaterOne() {
      const later = { ...make(40), alarmDate: new Date(Date.now() + 86_400_000).toISOString() };
      changes.triggerChange({ oldReminders: stored, newReminders: [...stored, later], changedReminders: [later] });
      notify({ changed: [later] });
    },
    /** Completes all reminders at once in another tab. The page is only told to load them again. */
    finishAllElsewhere() {
      stored = [];
      changes.triggerChange({ oldReminders: [], newReminders: [], changedReminders: [] });
    },
  };
}

test('"Show more" skips no overdue reminder, even if others were completed or became due in the meantime', async () => {
  const { shown, ring, finish, service, finishAllElsewhere, postponeAnother } = await setUp(7);
  await expect.poll(shown).toEqual(['R1', 'R2', 'R3', 'R4', 'R5', '2 more']);
  postponeAnother();
  expect(shown().at(-1)).toBe('2 more');
  finish('R1', 'R2', 'R3');
  // Two toasts are left, so R8 gets a place at once and the waiting number still stands for R6 and
  // R7.
  ring(8);
  expect(shown()).toEqual(['R4', 'R5', 'R8', '2 more']);
  // Three active reminders and two free places give a limit of 5. That reaches R6 and R7, although
  // R8 is already shown and comes after them.
  await service.loadMore();
  expect(shown()).toEqual(['R4', 'R5', 'R8', 'R6', 'R7', '0 more']);
  ring(9);
  expect(shown().at(-1)).toBe('1 more');
  finishAllElsewhere();
  expect(shown()).toEqual(['0 more']);
});

test('a reminder of next week that is moved does not change the number of those that wait', async () => {
  const { shown, moveLaterOne } = await setUp(7);
  const before = shown();
  moveLaterOne();
  expect([before.at(-1), shown()]).toEqual(['2 more', before]);
});

test('reminders without an open toast do not count towards the limit', async () => {
  const { shown, open, ring } = await setUp(8, (number) => (number < 4 ? 'pemmo' : 'fendra'));
  // The first request returns R1 to R5, of which R4 and R5 get a toast. Three places are still
  // free, so a second one with a limit of 8 adds R6 to R8.
  await expect.poll(shown).toEqual(['R4', 'R5', 'R6', 'R7', 'R8', '0 more']);
  for (const toast of [...open.values()]) toast.dismiss();
  ring(9);
  expect(shown()).toEqual(['R9', '0 more']);
});

test('reminders that are due while the device is offline are shown, or counted if there is no room', async () => {
  // `Date` stays real, because `missAlarm` takes the current time and the service compares it with
  // its own clock.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  try {
    const { shown, missAlarm, reconnect } = await setUp(1);
    missAlarm();
    vi.advanceTimersByTime(10_000);
    await expect.poll(shown).toEqual(['R1', 'R99', '0 more']);
    reconnect();
    vi.advanceTimersByTime(10_000);
    expect(shown()).toEqual(['R1', 'R99', '0 more']);

    const crowded = await setUp(5);
    crowded.missAlarm();
    vi.advanceTimersByTime(10_000);
    // With five open toasts nothing is loaded, and R99 is counted instead.
    await expect.poll(crowded.shown).toEqual(['R1', 'R2', 'R3', 'R4', 'R5', '1 more']);
    vi.advanceTimersByTime(10_000);
    crowded.finish('R1');
    await crowded.service.loadMore();
    expect(crowded.shown()).toEqual(['R2', 'R3', 'R4', 'R5', 'R99', '0 more']);
  } finally {
    vi.useRealTimers();
  }
});

test('a reminder says its time anew when the language of dates has loaded', async () => {
  const { open } = await setUp(1);
  const toast = open.get('reminder_R1')!;
  const { message } = toast;
  // Overwritten by hand, so that the last check can tell a refreshed message from an untouched
  // one.
  toast.message = 'in the former language';
  dateLocale$.setValue('de 1');
  expect(toast.message).toBe(message);
});
