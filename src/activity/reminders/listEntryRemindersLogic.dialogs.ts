/*
 * Feeds the view of one list entry with those of its reminders that have no elementId, and with
 * the actions on them. A sorted copy of what ReminderService holds is refreshed when the service
 * reports a change and when the entry stream emits. Checking and deleting go through whilePending,
 * whose lists of uuids the view passes back into the progress getters. The actions never edit the
 * reminder list themselves; it follows the service. The owner has to call destroy, otherwise the
 * one-second clock and both subscriptions live on.
 */
import { sortBy, without } from 'lodash-es';
import type { ObservableValue as Observable } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { moment } from '../../shared/dateTime';
import type { Reminder, Uuid } from '../../shared/records';
import type { ListEntryReminders } from '../contracts';

/** Runs only one request per reminder at a time, and marks the reminder as pending until it has ended. */
async function whilePending(pending$: Observable<Uuid[]>, { uuid }: Reminder, request: () => PromiseLike<unknown>) {
  // No await stands between this check and the addition, so two quick clicks can't both get
  // through.
  if (pending$.getValue().includes(uuid)) return;
  pending$.setValue([...pending$.getValue(), uuid]);
  // the store reports failures
  await request().then(undefined, () => {});
  // The list is read afresh, because requests for other reminders may have changed it during the
  // wait. A rejected request gets here too, so the reminder doesn't stay pending.
  pending$.setValue(without(pending$.getValue(), uuid));
}

lazyModule('tavrin.dialogs').factory(
  'ListEntryRemindersLogic',
  inject(
    ['DateControlService', 'ReminderService', 'TavrinStore'],
    (DateControlService, ReminderService, TavrinStore) =>
      ({ listEntry$, list$ }): ListEntryReminders => {
        const now$ = ObservableValue(moment());
        const absoluteReminders$ = ObservableValue.withOptions<Reminder[]>([], { distinctUntilChanged: true });
        const pendingUpdates$ = ObservableValue<Uuid[]>([]);
        const pendingDeletions$ = ObservableValue<Uuid[]>([]);

        function readReminders() {
          const ofEntry = ReminderService.getReminders({ listId: list$.getValue().id, entryIds: [listEntry$.getValue().id] });
          absoluteReminders$.setValue(
            sortBy(
              ofEntry.filter(({ elementId }) => !elementId),
              'alarmDate',
            ),
          );
        }
        const clock = setInterval(() => now$.setValue(moment()), 1000);
        // a new entry gets its id later
        const cleanUps = [ReminderService.onChange(readReminders), listEntry$.stream(readReminders), () => clearInterval(clock)];
        // Evaluated at each call, so a dialog gets the list and entry of that moment, including an
        // id that arrived late.
        const ofEntry = () => ({ listId: list$.getValue().id, listEntry: listEntry$.getValue() });

        return {
          now$: now$.readOnly(),
          absoluteReminders$: absoluteReminders$.readOnly(),
          reminderUuidsWithPendingUpdate$: pendingUpdates$.readOnly(),
          reminderUuidsWithPendingDeletion$: pendingDeletions$.readOnly(),
          getReminderClassNames: DateControlService.getReminderClassNames,
          getTitleForReminder: DateControlService.getReminderTooltip,
          isUpdateInProgress: ({ reminder, reminderUuidsWithPendingUpdate }) => reminderUuidsWithPendingUpdate.includes(reminder.uuid),
          isDeletionInProgress: ({ reminder, reminderUuidsWithPendingDeletion }) =>
            Boolean(reminder && reminderUuidsWithPendingDeletion.includes(reminder.uuid)),
          getCheckboxClassNames({ reminder, reminderUuidsWithPendingUpdate }) {
            if (reminderUuidsWithPendingUpdate.includes(reminder.uuid)) return 'tvi tvi-spinner fa-spin';
            return reminder.checked_at ? 'tvi tvi-box-sub-checked tavrin-color-secondary' : 'tvi tvi-box-sub';
          },

          // The entry and mode are spread last, so the caller's parameters can't replace them.
          CreateAbsoluteReminderDialog: (parameters) => ReminderService.ReminderModal({ ...parameters, ...ofEntry(), mode: 'add' }),
          EditAbsoluteReminderDialog: (reminder) => ReminderService.ReminderModal({ ...ofEntry(), mode: 'change', reminder }),

          toggleReminderChecked(event, reminder) {
            event.preventDefault();
            // The method is called without its service as receiver, which works because both are
            // arrow functions that don't use "this".
            const mark = reminder.checked_at ? ReminderService.markReminderAsNotDone : ReminderService.markReminderAsDone;
            return whilePending(pendingUpdates$, reminder, () => mark(reminder));
          },
          deleteReminder({ event, reminder }) {
            event?.preventDefault();
            return whilePending(pendingDeletions$, reminder, () =>
              TavrinStore.dispatch(TavrinStore.reminder({ uuid: reminder.uuid }).deprecate()),
            );
          },
          // splice(0) empties the array while handing out its content, so a second call finds
          // nothing to clean up.
          destroy() {
            for (const cleanUp of cleanUps.splice(0)) cleanUp();
          },
        };
      },
  ),
);
