/*
 * Shows overdue reminders as toasts, five at most when loading, and sums up the rest in one
 * aggregate toast. Reminders arrive through `activate`, either announced by the store or fetched
 * by `loadMore`, and leave through `takeOut`. `activeReminders` holds what was handled already,
 * while `toasts` holds what is open now; the free places follow from the second and the search for
 * new ones from the first. `follow` and a periodic `showMissed` correct both against the full list
 * of the page. `init` has to run once to connect all this to the store, the timer and the user.
 */
import { reject, sortBy, unionBy, upperFirst } from 'lodash-es';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { notificationTriggers, notificationUiTypes } from '../../shared/constants/activities';
import type { Reminder, Uuid } from '../../shared/records';
import { describeDueDate, hasDateChanged } from '../../shared/utils/dates/dates';
import type { Toast } from '../../ui/contracts';
import type { ReminderToastService } from '../contracts';
import { isClickUsed } from '../isClickUsed';
import { isChannelOn } from '../notifications/rules';
import { onUserChange } from '../onUserChange';

/**
 * Compared with the number of open toasts, not with the number of active reminders.
 */
const reminderLimit = 5;
const refreshInterval = 10_000;

const snoozeOptions = [
  { prefix: '8 ', translateId: 'DATE_AND_TIME.DURATION_UNITS.MINUTES', timeToPostpone: '8 minutes' },
  { prefix: '1 ', translateId: 'DATE_AND_TIME.DURATION_UNITS.HOUR', timeToPostpone: '1 hour' },
  { prefix: '1 ', translateId: 'DATE_AND_TIME.DURATION_UNITS.DAY', timeToPostpone: '1 day' },
  { prefix: '', translateId: 'REMINDERS.IGNORE', timeToPostpone: 'forever' },
];

/**
 * The date of the entry goes before that of the alarm. The result fits both the creation and the
 * update of a toast, so a warning can turn into an error while it is open.
 */
function describeTime({ date, alarmDate }: Reminder) {
  const { text, isOverdue } = describeDueDate(date ?? alarmDate);
  return { message: upperFirst(text), type: isOverdue ? ('error' as const) : ('warning' as const) };
}

module('tavrin.reminders').factory(
  'ReminderToastService',
  inject(
    [
      '$translate',
      'AuthenticationService',
      'ReminderService',
      'TavrinLanguageService',
      'TavrinStore',
      'TavrinUrlService',
      'ToastService',
      'globals',
    ],
    (
      $translate,
      AuthenticationService,
      ReminderService,
      { dateLocale$ },
      TavrinStore,
      TavrinUrlService,
      ToastService,
      globals,
    ): ReminderToastService => {
      /** All reminders that were loaded for toasts, including those whose toast was closed or is not shown in this edition. */
      let activeReminders: Reminder[] = [];
      // The open toasts by reminder. `onClose` removes them, so the size tells how many places are
      // taken.
      const toasts = new Map<Uuid, Toast>();
      // Exists as long as the aggregate toast is open; its `onClose` clears it.
      let aggregate: { toast: Toast; count: number } | undefined;
      let thereAreMoreResults = false;
      let isLoading = false;
      // Grows with each reset, so that a load that began earlier can tell that its response is
      // outdated.
      let resetId = 0;
      /** Whether reminders may be missing that were due while the server could not be reached. */
      let lacksServer = false;
      // Alarms up to this time were dealt with by `showMissed`. Such ISO strings in UTC have a
      // fixed length, so comparing them as text orders them by time.
      let noticedUntil = new Date().toISOString();

      // Reads the settings on each call, so a change applies to the next toast without a restart.
      const wantsToasts = () =>
        isChannelOn(AuthenticationService.getUserSettings(), notificationTriggers.REMINDERS.id, notificationUiTypes.TOAST.id);
      const showsToast = ({ appTypes }: Reminder) => appTypes.includes(globals.appType) && wantsToasts();
      const isActive = ({ uuid }: Reminder) => activeReminders.some((active) => active.uuid === uuid);

      /** Does not change the number of further reminders, which `follow` counts. */
      function takeOut({ uuid }: Reminder) {
        // Assigns a new array instead of changing the old one, so callers of `getReminders` keep
        // the list they got. The toast leaves `toasts` through its own `onClose`.
        activeReminders = reject(activeReminders, { uuid });
        toasts.get(uuid)?.dismiss();
      }

      // Forgets everything of the current user. `isLoading` is cleared although a request may be
      // pending, since otherwise the load for the next user would return at once; `resetId` makes
      // the old request drop its result.
      function reset() {
        resetId += 1;
        isLoading = false;
        activeReminders = [];
        // The spread copies the toasts first, because closing them deletes from the map.
        for (const toast of [...toasts.values(), aggregate?.toast]) toast?.dismiss();
      }

      function renderReminder(reminder: Reminder) {
        const { uuid, listShortId, listEntryShortId } = reminder;
        // A reminder whose toast was closed is no longer in `toasts`, so it can be shown again
        // when its alarm goes off once more.
        if (toasts.has(uuid) || !showsToast(reminder)) return;
        // Uses `toast`, which is declared further down, so it must not run before `create` has
        // returned.
        const refresh = () => toast.update(describeTime(reminder));
        const timer = setInterval(refresh, refreshInterval);
        // after the start, the first reminders may be here before the user's language
        const stop = dateLocale$.onChange(refresh);
        // Also removes the reminder from `activeReminders`, which closing the toast alone does not
        // do.
        const done = () => takeOut(reminder);
        const toast = ToastService.create({
          ...describeTime(reminder),
          title: reminder.title || $translate.instant('LIST_ENTRIES.UNTITLED_ENTRY'),
          uniqueKey: `reminder_${uuid}`,
          waitsForTyping: true,
          onClick: (event) => isClickUsed(event) || TavrinUrlService.goToEntryState({ listShortId, entryAllId: listEntryShortId }),
          showOkayButton: true,
          okayButtonTitle: $translate.instant('REMINDERS.MARK_AS_DONE'),
          onOkayButtonClicked(event) {
            event.preventDefault();
            // The toast goes whether the request succeeds or fails, unlike with snoozing below.
            ReminderService.markReminderAsDone(reminder).then(done, done);
          },
          customDropdown: {
            title: $translate.instant('REMINDERS.SLEEP'),
            iconClass: 'tvi tvi-time',
            options: snoozeOptions.map(({ prefix, translateId, timeToPostpone }) => ({
              text: prefix + $translate.instant(translateId),
              onClick(event) {
                event.preventDefault();
                // the store reports the failure, and the toast stays
                ReminderService.postponeReminder(uuid, { timeToPostpone }).then(done, () => {});
              },
            })),
          },
          // Runs however the toast is closed. The reminder stays active, so that `loadMore` does
          // not bring back what the user has dismissed.
          onClose() {
            clearInterval(timer);
            stop();
            toasts.delete(uuid);
          },
        });
        toasts.set(uuid, toast);
      }

      // Adds to the waiting number or replaces it. With 2 waiting, a given 1 makes 3, or 1 if
      // `replacesCount` is set.
      function renderReminderAggregation(given: number, replacesCount = false) {
        const count = replacesCount ? given : given + (aggregate?.count ?? 0);
        // Closing clears `aggregate`, so the next count starts from 0.
        if (count < 1) return aggregate?.toast.dismiss();
        if (!wantsToasts()) return;
        const message = $translate.instant(count > 1 ? 'REMINDERS.THERE_ARE_MORE_REMINDERS' : 'REMINDERS.THERE_IS_ONE_MORE_REMINDER', {
          count,
        });
        aggregate?.toast.update({ message });
        // Keeps an open toast, whose message was just updated, and creates one only if there is
        // none.
        aggregate = { count, toast: aggregate?.toast ?? createAggregateToast(message) };
      }

      const createAggregateToast = (message: string) =>
        ToastService.create({
          message,
          title: $translate.instant('REMINDERS.REMINDER'),
          uniqueKey: 'reminder_aggregation',
          waitsForTyping: true,
          renderOnTop: true,
          onClick: false,
          showOkayButton: true,
          okayButtonTitle: $translate.instant('REMINDERS.MARK_ALL_AS_DONE'),
          onOkayButtonClicked: () =>
            ToastService.createSpinner(ReminderService.markAllRemindersAsDone(), {
              title: $translate.instant('REMINDERS.CHECKING_REMINDERS'),
            }).then(
              reset,
              // the toasts stay, so that the user can try again
              () => {},
            ),
          showReloadButton: true,
          reloadButtonTitle: $translate.instant('LOAD_MORE'),
          onReloadButtonClicked: loadMore,
          onClose() {
            aggregate = undefined;
          },
        });

      /** Returns the overdue reminders, the oldest first. */
      function findOverdue(reminders: readonly Reminder[]) {
        // One moment for the whole list, in the same text format as the alarm dates.
        const now = new Date().toISOString();
        return sortBy(
          reminders.filter(({ alarmDate, checked_at }) => alarmDate && alarmDate <= now && !checked_at),
          'alarmDate',
        );
      }
      // What is overdue but was not handled yet, which is the number the aggregate toast stands
      // for.
      const findWaiting = (reminders: readonly Reminder[]) => reject(findOverdue(reminders), isActive);

      // Without a free place a new reminder is only counted. It must not become active then, or
      // `loadMore` would take it for handled and never show it. One that gets no toast in this
      // edition becomes active regardless of the limit, as it takes no place.
      function activate(reminder: Reminder) {
        if (!isActive(reminder) && showsToast(reminder) && toasts.size >= reminderLimit) return renderReminderAggregation(1);
        activeReminders = unionBy(activeReminders, [reminder], 'uuid');
        renderReminder(reminder);
      }

      /** Handles reminders that were completed, snoozed or deleted elsewhere, possibly all at once or with their entries. */
      function follow(reminders: readonly Reminder[]) {
        // Fails for a reminder that is gone, checked or has another alarm date; these lose their
        // toast.
        const isAsItWas = ({ uuid, alarmDate }: Reminder) =>
          reminders.some((other) => other.uuid === uuid && !other.checked_at && !hasDateChanged(other.alarmDate, alarmDate));
        for (const reminder of reject(activeReminders, isAsItWas)) takeOut(reminder);
        // Corrects an open aggregate toast but does not open one.
        if (aggregate) renderReminderAggregation(findWaiting(reminders).length, true);
      }

      /** The server announces alarms only to devices that are connected. This shows those that go off in the meantime. */
      async function showMissed() {
        // Taken before loading, so that an alarm that goes off during the request is still newer
        // than `noticedUntil` in the next round.
        const now = new Date().toISOString();
        // A function, because it is asked again after loading to see what is left.
        const findMissed = () => findWaiting(ReminderService.getReminders()).filter(({ alarmDate }) => alarmDate! > noticedUntil);
        if (findMissed().length > 0 && wantsToasts()) {
          await loadMore();
          const waiting = findMissed().length;
          // try again if loading has failed
          if (waiting > 0 && toasts.size < reminderLimit) return;
          // No place is free, so all waiting reminders are counted, not just the missed ones.
          if (waiting > 0) renderReminderAggregation(findWaiting(ReminderService.getReminders()).length, true);
        }
        noticedUntil = now;
      }

      /** The page has all reminders with their titles, but only the server knows which ones were completed elsewhere just now. */
      async function loadOverdue(limit: number) {
        // Set before the request and cleared after the response, so it stays set if the device is
        // offline or the request fails. The next connection then loads again.
        lacksServer = true;
        if (TavrinStore.isOnline()) {
          const response = await ReminderService.getOverdueReminders({ skip: 0, limit });
          lacksServer = false;
          return response;
        }
        const overdue = findOverdue(ReminderService.getReminders());
        // With 7 overdue reminders and a limit of 5, the last 2 are reported as remaining.
        return { reminders: overdue.slice(0, limit), remainingReminderCount: Math.max(0, overdue.length - limit) };
      }

      async function loadMore() {
        // A second call during a load would request the same reminders, so it returns what is
        // there.
        if (isLoading || toasts.size >= reminderLimit) return activeReminders;
        const requestId = resetId;
        isLoading = true;
        try {
          let found: Reminder[];
          let rest: number;
          do {
            const places = reminderLimit - toasts.size;
            // load from the start: the loaded reminders may be anywhere among the overdue ones, so skipping their number would
            // leave out others
            const limit = activeReminders.length + places;
            const { reminders, remainingReminderCount } = await loadOverdue(limit);
            // Leaves `isLoading` alone, because `reset` has cleared it and a newer load may have
            // set it since.
            if (requestId !== resetId) return activeReminders;
            // Cut to the free places, so `activate` shows these reminders and does not add to the
            // count, which is set after the loop.
            found = reject(reminders, isActive).slice(0, places);
            for (const reminder of found) activate(reminder);
            // The loaded and the remaining ones make up all overdue reminders. With 7 of them, 5
            // loaded and now active, 2 are left.
            rest = reminders.length + remainingReminderCount - activeReminders.length;
            // some are not shown in this edition, so more can be loaded in their place
          } while (found.length > 0 && rest > 0 && toasts.size < reminderLimit && wantsToasts());
          thereAreMoreResults = rest > 0;
          renderReminderAggregation(rest, true);
        } catch (error) {
          // The toasts and the waiting number stay as they were, and the next call can try again.
          console.warn('The overdue reminders could not be loaded.', error);
        }
        isLoading = false;
        return activeReminders;
      }

      return {
        init() {
          TavrinStore.reminders().subscribe(({ activated, changed, removed }) => {
            for (const reminder of activated ?? []) activate(reminder);
            // A changed reminder loses its toast too, since it may have been completed or moved.
            // It comes back when the store announces its alarm.
            for (const reminder of [...(removed ?? []), ...(changed ?? [])]) takeOut(reminder);
          });
          ReminderService.onChange((change) => change && follow(change.newReminders));
          // Runs as long as the page does, also without a user, so `init` must not be called
          // twice.
          setInterval(() => void showMissed(), refreshInterval);
          // Loads only if the last attempt did not reach the server.
          TavrinStore.onConnectionChanged(({ onLine }) => void (onLine && lacksServer && loadMore()));
          // The old toasts have to go first, because they would take places from those of the next
          // user.
          onUserChange(AuthenticationService, (userId) => {
            reset();
            if (userId) void loadMore();
          });
        },
        getReminders: () => activeReminders,
        areThereMoreResults: () => thereAreMoreResults,
        async deleteReminder(reminder, toast) {
          // If this fails, the error reaches the caller and the reminder stays active with its
          // toast.
          await TavrinStore.dispatch(TavrinStore.reminder({ uuid: reminder.uuid }).deprecate());
          takeOut(reminder);
          toast?.dismiss();
        },
        loadMore,
        renderReminder,
        renderReminderAggregation,
      };
    },
  ),
);
