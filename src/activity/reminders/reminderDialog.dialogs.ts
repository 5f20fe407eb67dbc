/*
 * Builds the dialog for one reminder, which is either absolute, with its own date and time, or
 * bound to a date field by an offset. The presence of an element id decides between the two
 * throughout. The pickers or the offset control write into a shared draft, and watches derive from
 * it whether submitting is possible. Saving and deleting both end in the close handler, which
 * sends one store action and settles the dialog with its outcome.
 */
import { isEmpty } from 'lodash-es';
import { v4 as createUuid } from 'uuid';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { type Moment, moment } from '../../shared/dateTime';
import type { ListElement } from '../../shared/records';
import { splitDurationString } from '../../shared/utils/dates/durations';
import { getEntryValue } from '../../shared/utils/entries/entryValue';
import { validateParameters } from '../../shared/utils/validateParameters';
import type { ActionParams } from '../../shell/contracts';
import type { CloseRequest } from '../../ui/contracts';
import type { ReminderModalParameters } from '../contracts';
import { defaultOffset, isMode } from './reminderModes';

const headers = { add: 'REMINDERS.REMINDER_MODAL.ADD_PERSONAL_REMINDER', change: 'REMINDERS.REMINDER_MODAL.CHANGE_PERSONAL_REMINDER' };

/** Returns null if one of the pickers has no valid value. */
function combine({ date, time }: { date: Moment | null; time: Moment | null }): Moment | null {
  // A null picker value becomes an invalid moment, which leads to null below. Both values are
  // copied first, since set changes a moment in place and would otherwise alter the draft. A day
  // of 5 March with a time of 14:35:20 gives 5 March 14:35:00.000.
  const [day, clock] = [moment(date), moment(time)];
  return day.isValid() && clock.isValid() ? day.set({ hour: clock.hours(), minute: clock.minutes(), second: 0, millisecond: 0 }) : null;
}

const makeController = ({ listElement, listEntry, listId, reminder, initialDateForAbsoluteReminder }: ReminderModalParameters) =>
  inject(
    ['$dialog', '$scope', '$translate', 'DateControlService', 'ReminderTemplateService', 'TavrinStore'],
    ($dialog, $scope, $translate, DateControlService, ReminderTemplateService, TavrinStore) => {
      const elementId = listElement?.id;
      // The uuid of a new reminder is chosen once, when the dialog is set up, and not again in
      // buildAction.
      const model = TavrinStore.reminder({ uuid: reminder?.uuid ?? createUuid() });
      // A stored alarm wins over the suggested date, and without either the reminder starts a day
      // from now. Rounding up may pass the hour: 10:58 becomes minutes(60), which moment carries
      // over to 11:00.
      const start = moment(reminder?.alarmDate ?? initialDateForAbsoluteReminder ?? moment().add(1, 'day'));
      // the time picker has steps of five minutes
      if (!reminder) start.minutes(Math.ceil(start.minutes() / 5) * 5);
      // The time is a clone because moments are mutable, and a change to one picker's value must
      // not move the other's.
      const draft = { offset: (reminder?.offset ?? defaultOffset) as string | null, date: start, time: start.clone() };

      function getAlarm(): Moment | null {
        // An absolute alarm is the picked moment itself, while a field's alarm is counted back
        // from the field's date. With 10 March 09:00 and "1 day" it is 9 March 09:00; a negative
        // offset moves it after the date. Without a date or a readable offset there is no alarm.
        if (!elementId) return combine(draft);
        const date = getEntryValue(listEntry, listElement as ListElement, 'date');
        const pair = splitDurationString(draft.offset);
        return date && pair ? moment(date).subtract(pair[0], pair[1] as 'day') : null;
      }
      /** The pickers ignore seconds, which snoozed reminders have. */
      const isUnchanged = () =>
        Boolean(reminder) &&
        (elementId ? reminder?.offset === draft.offset : Boolean(combine(draft)?.isSame(reminder?.alarmDate, 'minute')));
      // The comparison with false matters: without an alarm the result is undefined, which must
      // not count as past.
      const isInPast = () => getAlarm()?.isAfter() === false;

      const isBusy$ = ObservableValue(false);
      const isValid$ = ObservableValue(true);
      /**
       * Whether the reminder is in the past, so that the server would refuse it. Existing ones that are already due may stay
       * unchanged.
       */
      const isRefused$ = ObservableValue(false);
      // The draft is a plain object, so its changes are found by watching it in digests. The same
      // goes for the passing of time, which can turn an acceptable alarm into a refused one while
      // the dialog is open.
      $scope.$watch(() => Boolean(elementId ? draft.offset : combine(draft)), isValid$.setValue);
      $scope.$watch(() => isInPast() && !isUnchanged(), isRefused$.setValue);

      function buildAction(): ActionParams {
        const ofEntry = { listId, entryId: listEntry.id };
        const { offset } = draft;
        if (elementId) return reminder ? model.update({ reminder: { offset } }) : model.create({ ...ofEntry, elementId, offset });
        const alarm = combine(draft);
        const alarmDate = alarm?.toISOString();
        if (!reminder) return model.create({ ...ofEntry, alarmDate });
        // when a done or snoozed reminder is moved to the future, it becomes pending again
        return model.update({ reminder: { alarmDate, ...(alarm?.isAfter() && { isPostponement: false, checked_at: null }) } });
      }

      let isDeleting = false;
      // Returning without calling resolve or reject leaves the request to close unanswered.
      // Deletion skips the checks of the draft, since an invalid or past value must not prevent
      // it.
      $dialog.setCloseHandler(async ({ isSubmit, resolve, reject }: CloseRequest) => {
        if (!isSubmit) return reject();
        if (!isDeleting && (!isValid$.getValue() || isRefused$.getValue())) return;
        // An unchanged absolute reminder that lies in the future is still sent, because the update
        // also resets its done and postponed state. The other unchanged ones resolve without a
        // request.
        if (!isDeleting && isUnchanged() && (elementId || isInPast())) return resolve(reminder);
        isBusy$.setValue(true);
        // the store reports failures
        await TavrinStore.dispatch(isDeleting ? model.deprecate() : buildAction()).then(resolve, () => reject());
      });

      // Yields null for an absolute reminder, a field without a default, or an offset whose unit
      // isn't known, and the note is then left out.
      function describeDefault() {
        const pair = elementId && splitDurationString(ReminderTemplateService.getReminderTemplate({ listId, elementId })?.offset);
        const unit = pair && Object.values(DateControlService.DURATION_UNITS).find(({ value }) => value === pair[1]);
        if (!unit) return null;
        const offset = `${pair[0]} ${$translate.instant(unit.translateIds[pair[0] > 1 ? 'plural' : 'singular'])}`;
        return $translate.instant('REMINDERS.REMINDER_MODAL.DEFAULT_IS_SET', { offset });
      }

      function describePostponement() {
        if (!reminder?.isPostponement) return null;
        if (!reminder.alarmDate) return $translate.instant('REMINDERS.REMINDER_MODAL.POSTPONED_IGNORED');
        return $translate.instant('REMINDERS.REMINDER_MODAL.POSTPONED_TO', {
          date: moment(reminder.alarmDate).format(DateControlService.getFormat('full')),
        });
      }

      // the picker changes values before its minimum, but opening a past reminder must not change it
      const minDate = moment.min(moment(), start).clone().startOf('day');
      // minDate is cloned before startOf, because moment.min returns one of its arguments and the
      // draft's own date would otherwise jump to midnight. The draft is exposed as the same object
      // that the watches and the close handler read.
      expose($scope, {
        draft,
        minDate,
        isAbsolute: !elementId,
        isStored: Boolean(reminder),
        notes: [describePostponement(), describeDefault()].filter(Boolean),
        isBusy$,
        isRefused$,
        submitDisabled$: computed($scope, [isBusy$, isValid$, isRefused$], (isBusy, isValid, isRefused) => isBusy || !isValid || isRefused),
        deleteReminder() {
          if (isBusy$.getValue()) return;
          // Must be set before submitting, as the close handler reads it to choose between
          // deleting and saving.
          isDeleting = true;
          $dialog.submit();
        },
      });
    },
  );

/** Adds, changes or deletes a reminder of an entry. */
lazyModule('tavrin.dialogs').factory(
  'ReminderDialog',
  inject(['$translate', 'TavrinUiDialogService', 'tavrinLazyLoad'], ($translate, TavrinUiDialogService, tavrinLazyLoad) => (parameters) => {
    const { mode, listEntry, listId, listElement, reminder } = parameters;
    validateParameters(
      { mode, listEntry, listId },
      { mode: { customCheck: isMode }, listEntry: { type: 'object' }, listId: { type: 'number' } },
    );
    // Checked before the dialog is created. In "add" mode a reminder that was passed along is
    // replaced by null below, so it can't turn the action into an update.
    if (mode === 'change' && isEmpty(reminder)) throw new Error('Reminder to edit required');
    const isAbsolute = !listElement?.id;
    return TavrinUiDialogService.createDialog({
      listId,
      title: $translate.instant(headers[mode]),
      templateUrl: '/templates/notifications/reminder-modal',
      dialogClassNames: ['tavrin-reminder-modal', ...(isAbsolute ? ['tavrin-ui-dialog--small'] : [])],
      isForm: true,
      resolve: { picker: isAbsolute && tavrinLazyLoad.load('tavrin.controls.dateTimePicker') },
      controller: makeController({ ...parameters, reminder: mode === 'change' ? reminder : null }),
    });
  }),
);
