/*
 * Holds the current user's reminders in memory and tells listeners when they change. Store events,
 * removed fields, user changes and full loads all pass through apply, which compares, replaces and
 * notifies. Methods that change a reminder send an action to the store and leave the held list
 * alone; the list follows through the subscription. That subscription and the other listeners
 * exist only after init has been called.
 */
import { debounce, differenceBy, differenceWith, isEmpty, reject, unionBy } from 'lodash-es';
import { v4 as createUuid } from 'uuid';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import type { Reminder } from '../../shared/records';
import { ChangeCallbackMixin } from '../../shared/utils/changeCallback';
import { hasDateChanged } from '../../shared/utils/dates/dates';
import { normalizeDurationString } from '../../shared/utils/dates/durations';
import type { ReminderService } from '../contracts';
import { onUserChange } from '../onUserChange';
import { onFieldsGone } from './onFieldsGone';

const reloadWait = 1000;

/**
 * Differences in other properties don't count as a change, so a reminder that differs only in
 * those neither replaces the held one nor notifies listeners.
 */
const isUnchanged = (one: Reminder, other: Reminder) =>
  one.uuid === other.uuid &&
  one.offset === other.offset &&
  !hasDateChanged(one.alarmDate, other.alarmDate) &&
  !hasDateChanged(one.checked_at, other.checked_at);

module('tavrin.reminders').factory(
  'ReminderService',
  inject(
    ['$injector', '$rootScope', 'AuthenticationService', 'ReminderModelService', 'TavrinStore'],
    ($injector, $rootScope, AuthenticationService, ReminderModelService, TavrinStore) => {
      const { onChange, triggerChange } = ChangeCallbackMixin<{
        oldReminders: Reminder[];
        newReminders: Reminder[];
        changedReminders: Reminder[];
      }>();
      let reminders: Reminder[] = [];
      /** Incremented with every change, so that an older response is not applied. */
      let version = 0;

      function apply(newReminders: Reminder[]) {
        const oldReminders = reminders;
        // Comparing in both directions finds removed, added and altered reminders. An altered one
        // is listed twice, in its old and its new form: from A and B to a modified A and C, the
        // result is old A, B, new A, C.
        const changedReminders = [
          ...differenceWith(oldReminders, newReminders, isUnchanged),
          ...differenceWith(newReminders, oldReminders, isUnchanged),
        ];
        if (changedReminders.length === 0) return;
        version += 1;
        // Replaced before the listeners run, because they may call getReminders and must find the
        // new list.
        reminders = newReminders;
        triggerChange({ oldReminders, newReminders, changedReminders });
      }

      async function loadReminders(): Promise<Reminder[]> {
        // Both values are remembered to judge the response later. If the user has changed, it is
        // dropped. If the version went from 4 to 5 meanwhile, the response may predate that
        // change, so the reminders are requested again.
        const [requested, userId] = [version, AuthenticationService.getCurrentUserId()];
        const loaded: Reminder[] = await ReminderModelService.getRemindersForMe();
        if (userId !== AuthenticationService.getCurrentUserId()) return reminders;
        if (requested !== version) return loadReminders();
        apply(loaded);
        return reminders;
      }
      let hasFailed = false;
      async function load() {
        try {
          await loadReminders();
          hasFailed = false;
        } catch (error) {
          // Remembered so that a returning connection triggers a new attempt, which it doesn't
          // after a successful load.
          hasFailed = true;
          console.warn('The reminders could not be loaded.', error);
        }
      }
      // The first call loads at once. Calls that follow within the wait are merged into one more
      // load after they have stopped.
      const reloadSoon = debounce(load, reloadWait, { leading: true });

      const update = (uuid: string, payload: Parameters<ReturnType<typeof TavrinStore.reminder>['update']>[0]) =>
        TavrinStore.dispatch(TavrinStore.reminder({ uuid }).update(payload));

      const service: ReminderService = {
        onChange,
        loadReminders,
        getOverdueReminders: ReminderModelService.getOverdueReminders,
        markAllRemindersAsDone: ReminderModelService.markRemindersAsDoneForMe,

        init() {
          TavrinStore.reminders().subscribe(({ added, changed, removed }) => {
            // unionBy keeps the first occurrence of a uuid, so the incoming reminders must precede
            // the held ones to replace them. An event that names no reminders says nothing about
            // what changed, hence the full reload.
            if (added?.length || changed?.length) apply(unionBy(added ?? [], changed ?? [], reminders, 'uuid'));
            else if (removed?.length) apply(differenceBy(reminders, removed, 'uuid'));
            else void reloadSoon();
          });
          onFieldsGone({ $rootScope, TavrinStore }, (isGone) => apply(reject(reminders, isGone)));
          onUserChange(AuthenticationService, (userId) => {
            // Emptied before loading, so that the previous user's reminders aren't shown while the
            // request runs, or after a logout.
            apply([]);
            if (userId) void load();
          });
          TavrinStore.onConnectionChanged(({ onLine }) => void (onLine && hasFailed && load()));
        },

        getReminders({ listId, entryIds, elementId } = {}) {
          // The entry filter needs both values. With just one of them a warning is logged and the
          // entry isn't filtered at all, so reminders of other entries are returned too.
          const byEntry = listId !== undefined && entryIds !== undefined;
          if (!byEntry && (listId !== undefined || entryIds !== undefined)) console.warn('You need to specify both listId and entryIds');
          return reminders.filter(
            (reminder) =>
              (!byEntry || (reminder.listId === listId && entryIds.includes(reminder.entryId))) &&
              (elementId === undefined || reminder.elementId === elementId),
          );
        },

        buildActionForReminderUpdate({ oldReminder, updatedReminder, listId, elementId, entryId }) {
          // A missing reminder and a null offset count as the same, and null tells the caller that
          // there is nothing to send. Otherwise the action is only built here, and the caller has
          // to dispatch it.
          if ((oldReminder?.offset ?? null) === (updatedReminder?.offset ?? null)) return null;
          if (!oldReminder || isEmpty(oldReminder)) {
            const uuid = updatedReminder?.uuid ?? createUuid();
            return TavrinStore.reminder({ uuid }).create({ offset: updatedReminder?.offset, listId, elementId, entryId });
          }
          const model = TavrinStore.reminder({ uuid: oldReminder.uuid });
          // From "1 day" to no reminder gives a deletion; from "1 day" to "2 day" gives an update
          // of the same uuid.
          return updatedReminder && !isEmpty(updatedReminder) ? model.update({ reminder: updatedReminder }) : model.deprecate();
        },

        ReminderModal: (parameters) => $injector.get('tavrinLazyLoad').makeDialog('tavrin.dialogs', 'ReminderDialog')(parameters),

        postponeReminder(uuid, { timeToPostpone }) {
          const text = timeToPostpone.trim();
          // "forever" is not a duration; the server refuses any other text
          return update(uuid, { timeToPostpone: normalizeDurationString(text) || text });
        },
        // A time that is already set is kept, so marking a done reminder again doesn't move it.
        markReminderAsDone: ({ uuid, checked_at }) =>
          update(uuid, { reminder: { checked_at: checked_at ?? new Date().toISOString() }, buildAlarmDates: false }),
        markReminderAsNotDone: ({ uuid }) => update(uuid, { reminder: { checked_at: null }, buildAlarmDates: false }),
      };
      return service;
    },
  ),
);
