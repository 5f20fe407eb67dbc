/*
 * Registers the directive that shows and edits the date value of an entry, together with its
 * reminder and the field's reminder template. The field and entry observables feed computed text
 * and class names, while reminders and templates are read again whenever their services report a
 * change. Editing takes two steps that belong together: `getDateEditDialog` remembers the entry
 * and fills the dialog, and `setDateEditResult` writes to that remembered entry, the date first
 * and the reminder after it. Reminder changes pass through one helper that keeps a flag raised
 * while they run.
 */
import { isEmpty } from 'lodash-es';
import type { ReminderOnPage } from '../../activity/contracts';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { type Moment, moment } from '../../shared/dateTime';
import type { ListElement, ReminderTemplate } from '../../shared/records';
import type { ActionParams } from '../../shell/contracts';
import type { DateEditParameters, DateEditResult } from '../contracts';
import { type ControlLabel, controlDirective } from './valueControl';

interface Bindings extends ControlLabel {
  /**
   * While the fields of the list are still undefined, `taskData$` is null, and the class names are
   * computed with that null.
   */
  listElements$: ReadOnlyObservableValue<readonly ListElement[] | undefined>;
  /** Further options for the dialog. */
  getDefaultDateEditDialogParams?: () => Partial<DateEditParameters>;
  showClearButton: boolean;
}

/** A single clock for all dates on the page. */
const now$ = ObservableValue(moment());
// Class names that depend on the time lag behind it by about ten seconds at most. The timer
// belongs to the module and not to a control, so it starts once and goes on when a control is
// removed.
setInterval(() => now$.setValue(moment()), 10_000);

lazyModule('tavrin.controls.values').directive(
  'kelbroUiDate',
  inject(
    [
      '$translate',
      'connectValueControl',
      'DateControlService',
      'ReminderService',
      'ReminderTemplateService',
      'tavrinLazyLoad',
      'TavrinStore',
      'utils',
    ],
    ($translate, connectValueControl, DateControlService, ReminderService, ReminderTemplateService, tavrinLazyLoad, TavrinStore, utils) =>
      controlDirective('/lazy-modules/tavrin.controls.values/date', (place) => {
        const control = connectValueControl<Bindings>(
          place,
          {},
          {
            listElements$: '$',
            getDefaultDateEditDialogParams: '?&',
            showElementName: '!*',
            showElementIcon: '!*',
            showClearButton: '!*',
          },
        );
        const { list$, listElement$, listElements$, listEntry$, getStored, save } = control;

        const taskData$ = computed(control, [list$, listElements$], (list, listElements) =>
          list && listElements ? utils.getTaskData({ list, listElements, elementcategories: Object.values(TavrinStore.getEcMap()) }) : null,
        );
        // The callback takes no arguments because `getStored` looks up the value itself. The two
        // observables are listed so that a change of field or entry computes the result again. The
        // comparison is with null exactly, as in `classNames$`.
        const hasNoValue$ = computed(control, [listElement$, listEntry$], () => getStored('date') === null);

        /** Returns the value in the format of `DateControlService`. Values without the flag `hasTime` have no time. */
        const readValue = () => ({
          startDate: getStored('date'),
          endDate: getStored('endDate'),
          duration: getStored('duration') as string | null,
          hasTime: getStored('hasTime') === true,
        });

        /* --------------------------------------------------------- reminders */

        const reminder$ = control.setupObservableValue<ReminderOnPage | null>((current$) => {
          // The field and entry are looked up at each call, so a change reported later is read for
          // what is shown then. If there are several reminders, the first is used; if there are
          // none, the value becomes null rather than undefined.
          const read = () => {
            const { id, listId } = listEntry$.getValue();
            const [first] = ReminderService.getReminders({ elementId: listElement$.getValue().id, listId, entryIds: [id] });
            current$.setValue(first ?? null);
          };
          read();
          return ReminderService.onChange(read);
        });
        const reminderTemplate$ = control.setupObservableValue<ReminderTemplate | undefined>((current$) => {
          const read = () => {
            const { id: elementId, listId } = listElement$.getValue();
            const template = ReminderTemplateService.getReminderTemplate({ listId, elementId });
            // Skips the update when there was no template and there still is none. A template that
            // disappears does get through, because the current value is then set and has to be
            // cleared.
            if (template || current$.getValue()) current$.setValue(template);
          };
          read();
          return ReminderTemplateService.onChange(read);
        });
        const updatingReminder$ = ObservableValue<boolean>(false);
        // This flag is also a lock: `deprecateReminder` does nothing while it is raised, so a
        // second click sends no second action.
        const deletingReminder$ = ObservableValue<boolean>(false);

        /** Shows the reminder as pending until the change has been saved. The store reports failures. */
        function dispatchReminder(action: ActionParams, isRunning$: typeof updatingReminder$) {
          // The flag is lowered in `finally`, so a rejected dispatch cannot leave the reminder
          // pending. Because `catch` comes before it, the returned promise fulfils even then, and
          // callers can await or ignore it without handling errors.
          isRunning$.setValue(true);
          return TavrinStore.dispatch(action)
            .catch(() => {})
            .finally(() => isRunning$.setValue(false));
        }

        /** The details may show another entry by the time the dialog closes. */
        let entryOfDialog = listEntry$.getValue();

        expose(control, {
          taskData$,
          now$: now$.readOnly(),
          hasNoValue$,
          reminder$,
          reminderTemplate$,
          updatingReminder$,
          deletingReminder$,

          text$: computed(
            control,
            [listElement$, listEntry$],
            () => DateControlService.getDisplayString(readValue()) ?? $translate.instant('CONTROLS.DATE.DATE_PLACEHOLDER'),
          ),
          classNames$: computed(control, [listEntry$, listElement$, now$, taskData$], (entry, element, now, taskData) =>
            getStored('date') === null
              ? ['tavrin-control-empty-message']
              : DateControlService.getDateControlClassNames({ entry, element, now, taskData }),
          ),

          // Must run before `setDateEditResult`, which takes its entry from here. Calling it again
          // moves the target to the entry shown at that time.
          getDateEditDialog() {
            entryOfDialog = listEntry$.getValue();
            const { listId } = entryOfDialog;
            const { startDate, endDate, duration, hasTime } = readValue();
            const { name, businessData } = listElement$.getValue();
            // Only a real boolean counts as the field's default; anything else becomes null. The
            // default matters just for an empty date: with `businessData.hasTime` true and no
            // start date the dialog gets true, but a stored date without a time still gets false.
            const defaultHasTime = typeof businessData?.hasTime === 'boolean' ? businessData.hasTime : null;
            const makeDialog = tavrinLazyLoad.makeDialog('tavrin.dialogs', 'DateEditDialog');
            // The parameters from the binding are spread first, so they can add options but cannot
            // replace the title, dates, duration or reminder set below them.
            const dialog = makeDialog({
              ...control.getDefaultDateEditDialogParams?.(),
              title: name,
              date: startDate ? moment(startDate) : null,
              endDate: endDate ? moment(endDate) : null,
              hasTime: startDate ? hasTime : defaultHasTime,
              duration,
              reminder: reminder$.getValue() as DateEditParameters['reminder'],
            });
            // end the edit with its dialog, so that the next click or Escape applies to something else
            const endEdit = () => void control.$emit('tavrin-entry-arrow-navigation-set-selected-to-read');
            // Wraps `open` and leaves the rest of the handle as it is. A `listId` in the caller's
            // options wins, because they are spread last. `finally` ends the edit whether the
            // promise fulfils or rejects, and hands the outcome on to the caller.
            return dialog.then((handle) => ({ ...handle, open: (options) => handle.open({ listId, ...options }).finally(endEdit) }));
          },

          async setDateEditResult(result: DateEditResult) {
            const { uuid: listElementUUID, id: elementId } = listElement$.getValue();
            const { id: entryId, listId, uuid } = entryOfDialog;
            const updates = DateControlService.convertDateEditDialogResultToEntryUpdates({ result, listElementUUID });
            // Without updates nothing is dispatched, but the reminder is still dealt with below.
            // Otherwise the date is saved first, and if that dispatch rejects, the method stops
            // here and the reminder stays untouched.
            if (!isEmpty(updates)) await TavrinStore.dispatch(TavrinStore.entry({ listId, uuid }).update(updates));
            // when the date is removed, the reminder is kept for the next date
            if (!result.date) return;
            // The service compares nothing on its own accord here: it receives both the old and
            // the new reminder, and a result without an action means that there is nothing to
            // dispatch.
            const action = ReminderService.buildActionForReminderUpdate({
              oldReminder: reminder$.getValue(),
              updatedReminder: result.reminder,
              listId,
              elementId,
              entryId,
            });
            if (action) await dispatchReminder(action, updatingReminder$);
          },
          // Resets the four parts together, so that no end date, duration or time flag stays
          // behind without a start date. No reminder action is sent.
          clearDate: () => save({ date: null, endDate: null, hasTime: false, duration: null }),

          // Returns null instead of a dialog when the entry has no reminder.
          getReminderDialog() {
            const reminder = reminder$.getValue();
            const { listId } = listEntry$.getValue();
            return (
              reminder &&
              ReminderService.ReminderModal({
                mode: 'change',
                reminder,
                listElement: listElement$.getValue(),
                listEntry: listEntry$.getValue(),
                listId,
              })
            );
          },
          deprecateReminder() {
            const reminder = reminder$.getValue();
            if (!reminder || deletingReminder$.getValue()) return;
            void dispatchReminder(TavrinStore.reminder({ uuid: reminder.uuid }).deprecate(), deletingReminder$);
          },
          editReminderTemplate() {
            const reminderTemplate = reminderTemplate$.getValue();
            const listElement = listElement$.getValue();
            if (!reminderTemplate) return;
            return ignoreCancel(
              ReminderTemplateService.openReminderTemplateModal({
                mode: 'change',
                listElement,
                listId: listElement.listId,
                reminderTemplate,
              }),
            );
          },

          // These helpers accept null or undefined because the observables hold that when there is
          // no reminder or template. They then return an empty string or list, so the template
          // needs no checks of its own.
          getReminderText: (reminder: ReminderOnPage | null) => (reminder ? DateControlService.getReminderDisplayString(reminder) : ''),
          getReminderTooltip: (reminder: ReminderOnPage | null) => (reminder ? DateControlService.getReminderTooltip(reminder) : ''),
          // The time comes in as an argument instead of being read from `now$`, so the caller
          // decides which moment the class names refer to.
          getReminderClassNames: (reminder: ReminderOnPage | null, now: Moment) =>
            reminder ? DateControlService.getReminderClassNames({ reminder, now }) : [],
          getReminderDate: (reminder: ReminderOnPage | null) =>
            reminder?.alarmDate ? DateControlService.getDisplayString({ startDate: reminder.alarmDate, hasTime: true }) : '',
          getReminderTemplateText: (template: ReminderTemplate | undefined) =>
            template ? DateControlService.getReminderTemplateString(template) : '',
        });
      }),
  ),
);
