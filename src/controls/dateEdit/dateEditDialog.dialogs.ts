import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { isUsingKeyboard } from '../../binding/utils/focus';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { type Moment, moment } from '../../shared/dateTime';
import { splitDurationString } from '../../shared/utils/dates/durations';
import { findFirstMeant, readDateInput, readTimeInput, readTypedDate } from '../../shared/utils/dates/readDates';
import { typed, type ValidatedParameters, validateParameters } from '../../shared/utils/validateParameters';
import type { DateEditParameters, DateEditResult, DurationUnitRecord } from '../contracts';
import {
  type DateField,
  isEndValid,
  isWithoutEnd,
  limitEndPickers,
  makeDateTimeControl,
  moveEndWithStart,
  readDateTime,
} from './dateEditState';

const flag = { type: 'boolean', default: true } as const;
const date = {
  ...typed<Moment | null>('object', 'null'),
  default: null,
  customCheck: (value: unknown) => value === null || moment.isMoment(value),
};
const descriptions = {
  title: { type: 'string', customCheck: (title: string) => title !== '' },
  date,
  hasTime: { type: ['boolean', 'null'], default: true },
  showHasTime: { ...flag },
  endDate: date,
  showEndDate: { ...flag },
  duration: { type: ['string', 'null'], default: null },
  showDuration: { ...flag },
  reminder: { ...typed<DateEditParameters['reminder'] | null>('object', 'null'), default: null },
  showReminder: { ...flag },
  minDate: date,
  showClearDate: { ...flag },
  text: { type: ['string', 'undefined'] },
  onUnreadable: typed<DateEditParameters['onUnreadable']>('function', 'undefined'),
} as const;

const cleared: DateEditResult = { date: null, hasTime: null, endDate: null, duration: null, reminder: null };

const isSameResult = (one: DateEditResult, other: DateEditResult) => JSON.stringify(one) === JSON.stringify(other);
const isSameDate = (one: DateEditResult, other: DateEditResult) => isSameResult({ ...one, reminder: null }, { ...other, reminder: null });

type Parameters = ValidatedParameters<typeof descriptions>;

const makeController = (parameters: Parameters) =>
  inject(
    [
      '$dialog',
      '$element',
      '$scope',
      '$timeout',
      'AuthenticationService',
      'DateControlService',
      'tavrinIsOnMobile',
      'tavrinLazyLoad',
      '$translate',
    ],
    ($dialog, $element, $scope, $timeout, AuthenticationService, DateControlService, isOnMobile, tavrinLazyLoad, $translate) => {
      const { DURATION_UNITS, buildDurationString, getFormat } = DateControlService;
      const units = Object.values(DURATION_UNITS);

      /* ------------------------------------------------------------ state */

      const hasTime$ = ObservableValue<boolean>(parameters.hasTime ?? true);
      const givenStart = parameters.date?.isValid() ? parameters.date : null;
      // whole days get a full hour if the user adds a time, so that another hour is a full one too
      const givenTime = hasTime$.getValue() ? (givenStart ?? moment()) : moment().startOf('hour');
      const start = makeDateTimeControl(givenStart ?? moment(), givenTime);
      start.date.min = parameters.minDate;

      const isEndGiven = parameters.endDate?.isValid() && !isWithoutEnd(start.date.value, parameters.endDate, hasTime$.getValue());
      const givenEnd = isEndGiven ? parameters.endDate : null;
      const end = makeDateTimeControl(givenEnd ?? start.date.value, hasTime$.getValue() && givenEnd ? givenEnd : givenTime);
      const hasEnd$ = ObservableValue<boolean>(parameters.showEndDate && givenEnd !== null);

      const [number, unitName] = splitDurationString(parameters.duration) ?? [];
      const hasDuration$ = ObservableValue<boolean>(parameters.showDuration && Boolean(parameters.duration));
      const durationNumber$ = ObservableValue<string>(String(number || 1));
      const durationUnit$ = ObservableValue<DurationUnitRecord | undefined>(
        parameters.duration ? units.find(({ value }) => value === unitName) : DURATION_UNITS.DAY,
      );

      const canRemind = parameters.showReminder && AuthenticationService.isRegistered();
      const hasReminder$ = ObservableValue<boolean>(parameters.showReminder && Boolean(parameters.reminder));
      const reminder: { offset: string | null } = { offset: parameters.reminder?.offset ?? '1 day' };

      /** The field that was focused last. Its picker is open, and "Today" applies to its date. */
      const activeField$ = ObservableValue<DateField>(start.date);
      const invalidFields$ = ObservableValue<readonly DateField[]>([]);
      const setInvalid = (fields: readonly DateField[], isInvalid: boolean) =>
        invalidFields$.setValue([...invalidFields$.getValue().filter((field) => !fields.includes(field)), ...(isInvalid ? fields : [])]);

      /* -------------------------------------------------- texts and dates */

      const writeText = (field: DateField) => {
        field.text = field.value.format(getFormat(field.type));
      };
      for (const field of [start.date, start.time, end.date, end.time]) writeText(field);

      const hasTime = () => hasTime$.getValue();
      /** A question of a form can ask for a time without offering to leave it out. */
      const mayHaveTime = () => hasTime() || parameters.showHasTime;
      const readStart = () => readDateTime(start, hasTime());
      const readEnd = () => readDateTime(end, hasTime());

      function checkEnd() {
        setInvalid([end.date, end.time], hasEnd$.getValue() && !isEndValid(readStart(), readEnd(), hasTime()));
      }
      /** False while the end is incomplete, such as "15.". */
      const isEndTooEarly$ = computed($scope, [invalidFields$], (fields) => fields.includes(end.date) && readEnd().isValid());

      let lastStart = readDateTime(start, true);
      function onStartChanged() {
        const changed = readDateTime(start, true);
        // the user is still typing
        if (!changed.isValid()) return;
        const former = lastStart;
        lastStart = changed;
        if (!hasEnd$.getValue()) return;
        moveEndWithStart(end, former, changed, hasTime());
        writeText(end.date);
        if (hasTime()) writeText(end.time);
      }

      const isBeforeMinimum = () => Boolean(parameters.minDate && start.date.value?.isBefore(parameters.minDate, 'day'));
      const isStartTooEarly$ = computed($scope, [invalidFields$], (fields) => fields.includes(start.date) && isBeforeMinimum());

      function onChanged(field: DateField) {
        setInvalid([field], !field.value?.isValid() || (field === start.date && isBeforeMinimum()));
        if (field === start.date || field === start.time) onStartChanged();
        checkEnd();
        limitEndPickers(end, readStart(), hasTime());
      }
      limitEndPickers(end, readStart(), hasTime());

      /** The start that typing replaces. */
      let standing = givenStart;
      function findFirstDay(field: DateField): Moment {
        if (field === end.date && readStart().isValid()) return readStart();
        return moment.max([findFirstMeant(standing), ...(parameters.minDate ? [parameters.minDate] : [])]);
      }

      function readText(field: DateField) {
        if (field.type === 'time') {
          // the rest is read when the user has finished, since "1" can be the beginning of "17:00"
          field.value = moment(field.text, getFormat('time'), true);
          return;
        }
        const written = readDateInput(field.text, getFormat('date'), findFirstDay(field));
        field.value = written?.date && !written.endDate ? moment(written.date) : moment.invalid();
        if (!written?.hasTime || !mayHaveTime() || !field.value.isValid()) return;
        // the time was typed after the date, and belongs into the next field
        const { time } = field === end.date ? end : start;
        time.value = field.value.clone();
        writeText(time);
        hasTime$.setValue(true);
      }

      /** Whether a date was typed or picked. The dialog of an empty date shows the present day, which is no value by itself. */
      let isAnswered = false;
      /** The fields whose text is only a suggestion. */
      const suggested = new Set([start.date, start.time, end.date, end.time]);
      for (const [{ date, time }, given] of [[start, givenStart] as const, [end, givenEnd] as const]) {
        if (given) suggested.delete(date);
        if (given && hasTime()) suggested.delete(time);
      }
      function onTyped(field: DateField) {
        isAnswered = true;
        suggested.delete(field);
        readText(field);
        onChanged(field);
      }
      if (parameters.text) {
        start.date.text = parameters.text;
        onTyped(start.date);
      }

      function onPicked(field: DateField) {
        onChanged(field);
        if (!field.value?.isValid()) return;
        writeText(field);
        if (field === start.date) standing = field.value;
      }
      function fill({ date, time }: typeof start, stored: string, isTimed: boolean) {
        date.value = moment(stored);
        if (isTimed) time.value = date.value.clone();
        onPicked(date);
        writeText(time);
      }
      /** Reads what is more than a day, such as "9:30" or "24.12. 14:00 - 16:00", like a cell. */
      function readWhole() {
        // its beginning can be another day, such as "9.3" of "9.30 Uhr", to which the end has moved
        start.date.value = standing ?? moment.invalid();
        onStartChanged();
        const written = readTypedDate(start.date.text, getFormat('date'), {
          date: readStart().toISOString(),
          endDate: hasEnd$.getValue() ? readEnd().toISOString() : null,
          hasTime: hasTime(),
        });
        start.date.value = moment.invalid();
        if (!written?.date || (written.hasTime && !mayHaveTime()) || (written.endDate && !parameters.showEndDate)) return;
        const isTimed = written.hasTime === true;
        if (parameters.showHasTime) hasTime$.setValue(isTimed);
        hasEnd$.setValue(Boolean(written.endDate));
        if (written.endDate) hasDuration$.setValue(false);
        fill(start, written.date, isTimed);
        if (written.endDate) fill(end, written.endDate, isTimed);
      }
      /** Reads and formats the input when the user has finished, such as "9" as "09:00". */
      function normalize(field: DateField) {
        if (field === start.date && field.text && !field.value.isValid()) readWhole();
        const value = field.type === 'time' && readTimeInput(field.text);
        if (!value) return;
        field.value = value;
        onPicked(field);
      }
      /** A day that is picked keeps the time or end that was typed before. */
      function pick(field: DateField) {
        isAnswered = true;
        suggested.delete(field);
        const picked = field.value;
        if (field === start.date && invalidFields$.getValue().includes(field)) readWhole();
        field.value = picked;
        onPicked(field);
      }

      /* ------------------------------------------------------------- result */

      const isDurationNumberValid$ = computed($scope, [durationNumber$], (text) => /^\s*0*[1-9]\d*\s*$/.test(text));

      const buildResult = (): DateEditResult => ({
        date: readStart(),
        hasTime: hasTime(),
        endDate: hasEnd$.getValue() && !isWithoutEnd(readStart(), readEnd(), hasTime()) ? readEnd() : null,
        duration: hasDuration$.getValue()
          ? buildDurationString(Number(durationNumber$.getValue()), durationUnit$.getValue()?.value ?? '')
          : null,
        reminder: hasReminder$.getValue() ? { offset: reminder.offset as string } : null,
      });

      /**
       * Whether a new or changed reminder is in the past, so that the server would refuse it. A reminder that moves with its date is
       * always accepted.
       */
      function isReminderInPast(): boolean {
        const { date: start, reminder: chosen } = buildResult();
        const pair = splitDurationString(chosen?.offset);
        if (!start?.isValid() || !pair || chosen?.offset === parameters.reminder?.offset) return false;
        return (
          start
            .clone()
            .subtract(pair[0], pair[1] as 'day')
            .valueOf() <= Date.now()
        );
      }

      /** The reason may be below the edge of the dialog. */
      const showWhatIsInvalid = () =>
        $timeout(
          () => $element[0].querySelector('.tavrin-form-error-message, [aria-invalid="true"]')?.scrollIntoView({ block: 'center' }),
          0,
          false,
        );

      function isValid(): boolean {
        if (!readStart().isValid() || isBeforeMinimum()) return false;
        if (hasEnd$.getValue() && !isEndValid(readStart(), readEnd(), hasTime())) return false;
        if (hasDuration$.getValue() && !(isDurationNumberValid$.getValue() && durationUnit$.getValue())) return false;
        return !hasReminder$.getValue() || (Boolean(reminder.offset) && !isReminderInPast());
      }

      const initialResult = buildResult();
      let isClearRequested = false;

      // a click on another entry changes the page before it is reported as a click outside the dialog
      let isClickedOutside = false;
      const noteClick = ({ target }: MouseEvent) => {
        isClickedOutside = !(target as Element).closest?.('.tavrin-ui-dialog-window:not(.tavrin-ui-dialog-window--inline)');
      };
      window.addEventListener('click', noteClick, true);
      onScopeEnd($scope, () => window.removeEventListener('click', noteClick, true));

      $dialog.setCloseHandler(({ reasonToClose, isCancel, resolve, reject, rejectWithoutQuestion }) => {
        const { clickOutside, stateChange, toggleButtonDestroyed } = $dialog.reasonsToClose;
        const isChangeOfPage = reasonToClose === stateChange || reasonToClose === toggleButtonDestroyed;
        const isClickOutside = reasonToClose === clickOutside || (isChangeOfPage && isClickedOutside);
        if (isCancel && !isClickOutside) return reject(reasonToClose);

        const isCleared = isClearRequested || !start.date.text;
        isClearRequested = false;
        if (isCleared) return resolve(cleared);

        // Enter does not leave the field
        for (const field of [start.date, start.time, end.time]) if (!field.value?.isValid()) normalize(field);
        const result = buildResult();
        if (isClickOutside && !isAnswered && isSameResult(result, initialResult)) return reject(reasonToClose);
        const isDateKept = givenStart !== null && !parameters.text && isSameDate(result, initialResult);
        if (isValid()) return resolve(isDateKept ? { ...result, isDateKept } : result);
        if (parameters.onUnreadable && !readStart().isValid()) {
          const { date, time } = start;
          parameters.onUnreadable(date.value.isValid() ? `${date.text} ${time.text}` : date.text);
          return rejectWithoutQuestion();
        }
        console.log('The date is invalid: ', readStart());
        void showWhatIsInvalid();
      });

      /* ------------------------------------------------------------- screen */

      /** Selects the text, so that typing replaces it. */
      const focus = (name: string) =>
        void $timeout(() => $element.find(`[data-field="${name}"]`).trigger('focus').trigger('select'), 0, false);

      const dateTimePickerModuleIsLoading$ = ObservableValue<boolean>(true);
      void tavrinLazyLoad
        .load('tavrin.controls.dateTimePicker')
        .catch(() => {})
        // wait until the dialog has moved to its place
        .then(() => $timeout($dialog.mode === 'modal' && $dialog.containerKey ? 250 : 100))
        .then(() => dateTimePickerModuleIsLoading$.setValue(false));
      if (!isOnMobile) focus('startDate');
      function activate(field: DateField) {
        // Not when its field is left: a range adds fields, and would move a button away from the pointer during a click.
        if (field !== start.date) normalize(start.date);
        activeField$.setValue(field);
      }
      /** Opens the picker of a date or time. The keyboard of a phone would cover it, so there the text does not get the focus. */
      const openPicker = (name: string, field: DateField) => (isOnMobile ? activate(field) : focus(name));
      const openStartPicker = () => openPicker('startDate', start.date);

      const getUnitName = (unit: DurationUnitRecord | undefined, amount: string) =>
        unit ? $translate.instant(Number(amount) > 1 ? unit.translateIds.plural : unit.translateIds.singular) : '';

      expose($scope, {
        start,
        end,
        reminder,
        showHasTime: parameters.showHasTime,
        showEndDate: parameters.showEndDate,
        showDuration: parameters.showDuration,
        showReminder: canRemind,
        showClearDate: parameters.showClearDate,
        hasTime$,
        hasEnd$,
        hasDuration$,
        hasReminder$,
        activeField$,
        invalidFields$,
        isStartTooEarly$,
        earliestDay: parameters.minDate?.format(getFormat('date')),
        isEndTooEarly$,
        durationNumber$,
        durationUnit$,
        isDurationNumberValid$,
        dateTimePickerModuleIsLoading$,
        getUnitName,

        toggleHasTime() {
          const isAdded = !hasTime();
          // a time that is still to be read would come back
          if (!isAdded) normalize(start.date);
          hasTime$.setValue(isAdded);
          // a time that was unreadable must not stay hidden
          start.time.value = lastStart.clone();
          // without a time, an evening until midnight ends on its own day
          if (end.time.value?.format('HH:mm') === '00:00') end.date.value = end.date.value.clone().add(hasTime() ? 1 : -1, 'day');
          onPicked(start.time);
          if (hasTime()) openPicker('startTime', start.time);
          else openStartPicker();
        },

        onFocus: activate,
        /** On phones, the first tap on a date only opens its picker. The second one opens the keyboard. */
        onPressed(event: Event, field: DateField) {
          if (!isOnMobile || activeField$.getValue() === field) return;
          event.preventDefault();
          (document.activeElement as HTMLElement).blur();
          activate(field);
        },
        /** Selects a suggestion, such as the present day in an empty date, so that typing replaces it. */
        onTapped({ target }: { target: HTMLInputElement }, field: DateField) {
          if (isOnMobile && suggested.has(field) && target === document.activeElement) target.select();
        },
        onTyped,
        normalize,
        pick,

        toggleEnd() {
          if (hasDuration$.getValue()) return;
          hasEnd$.setValue(!hasEnd$.getValue());
          if (hasEnd$.getValue()) {
            end.date.value = lastStart.clone().add(1, hasTime() ? 'hour' : 'day');
            end.time.value = end.date.value.clone();
            writeText(end.date);
            writeText(end.time);
            limitEndPickers(end, readStart(), hasTime());
          }
          checkEnd();
          if (hasEnd$.getValue()) openPicker('endDate', end.date);
          else openStartPicker();
        },

        toggleDuration() {
          if (hasEnd$.getValue()) return;
          hasDuration$.setValue(!hasDuration$.getValue());
          if (hasDuration$.getValue()) durationNumber$.setValue('1');
          if (hasDuration$.getValue()) focus('duration');
          else openStartPicker();
        },
        getUnitDialog: () =>
          tavrinLazyLoad.makeDialog(
            'tavrin.dialogs',
            'TavrinUiSelectDialog',
          )({
            titleTranslateId: 'REMINDERS.OFFSET_CONTROL.UNIT_PLACEHOLDER',
            options: units,
            key: 'value',
            getTitleForOption: (unit: DurationUnitRecord) => getUnitName(unit, durationNumber$.getValue()),
            initialOption: durationUnit$.getValue(),
            nullable: false,
          }),
        selectUnit(unit: DurationUnitRecord | null) {
          const known = units.find(({ value }) => value === unit?.value);
          if (known) durationUnit$.setValue(known);
        },

        isReminderInPast,
        toggleReminder: () => hasReminder$.setValue(!hasReminder$.getValue()),

        goToToday() {
          const isEndActive = activeField$.getValue() === end.date || activeField$.getValue() === end.time;
          const side = isEndActive && hasEnd$.getValue() ? end : start;
          const today = moment().startOf('day');
          if (hasTime() && side.time.value?.isValid()) {
            side.time.value = today.clone().set({ hour: side.time.value.hour(), minute: side.time.value.minute() });
          }
          side.date.value = today;
          pick(side.date);
          // The next keys are for the field, as after a click, which does not move the focus.
          if (isUsingKeyboard()) $element.find('.tavrin-date-edit__field--active').trigger('focus');
        },
        clear() {
          isClearRequested = true;
          $dialog.submit();
        },
      });
    },
  );

lazyModule('tavrin.dialogs').factory(
  'SelectDayDialog',
  inject(['DateEditDialog'], (DateEditDialog) => ({ date, ...parameters }) => {
    const onlyDay = { hasTime: false, showHasTime: false, showEndDate: false, showDuration: false, showReminder: false };
    return DateEditDialog({ showClearDate: false, ...parameters, ...onlyDay, date: date ? moment(date) : null });
  }),
);

lazyModule('tavrin.dialogs').factory(
  'DateEditDialog',
  inject(
    ['TavrinUiDialogService'],
    (TavrinUiDialogService) => (parameters: DateEditParameters) =>
      TavrinUiDialogService.createDialog<DateEditResult>({
        title: parameters?.title,
        dialogClassNames: ['tavrin-ui-dialog--small'],
        templateUrl: '/lazy-modules/tavrin.dialogs/date-edit-dialog',
        controller: makeController(validateParameters(parameters, descriptions)),
        // Needed in dropdowns too: the dialog opens with the current day, and otherwise a click outside would discard it.
        isForm: true,
        submitOnEnter: true,
      }),
  ),
);
