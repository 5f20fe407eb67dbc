import { inject } from '../framework/injectables';
import { module } from '../framework/modules';
import { taskStatus } from '../shared/constants/lists';
import { type Moment, type MomentInput, moment } from '../shared/dateTime';
import type { ListEntry } from '../shared/records';
import { getDateDisplayString, getDateFormat, getEndDate, isAllDay } from '../shared/utils/dates/dates';
import { getPartOfDurationString, splitDurationString } from '../shared/utils/dates/durations';
import { toISODateString } from '../shared/utils/entries/entryDefaults';
import { getTaskStatusForEntry } from '../shared/utils/entries/tasks';
import type { DateControlService, DateFormat, DurationUnit, DurationUnitRecord } from './contracts';

const unit = (value: DurationUnit): DurationUnitRecord => ({
  value,
  translateIds: {
    singular: `DATE_AND_TIME.DURATION_UNITS.${value.toUpperCase()}`,
    plural: `DATE_AND_TIME.DURATION_UNITS.${value.toUpperCase()}S`,
  },
});

const DURATION_UNITS: DateControlService['DURATION_UNITS'] = {
  MINUTE: unit('minute'),
  HOUR: unit('hour'),
  DAY: unit('day'),
  WEEK: unit('week'),
  MONTH: unit('month'),
  YEAR: unit('year'),
};

const statusClassNames: Partial<Record<number | string, string>> = {
  [taskStatus.dueToday.id]: 'tavrin-date--due-today',
  [taskStatus.overdue.id]: 'tavrin-date--overdue',
  [taskStatus.completed.id]: 'tavrin-date--completed',
  [taskStatus.upcoming.id]: 'tavrin-date--upcoming',
};

module('kelbro.ui.controls').factory(
  'DateControlService',
  inject(['$translate', 'AuthenticationService'], ($translate, AuthenticationService): DateControlService => {
    const getUserSettings = () => AuthenticationService.getUserSettings();
    const getFormat: DateControlService['getFormat'] = (type) => getDateFormat(type, getUserSettings());

    /** Units that users cannot select, such as a quarter, are not translated. */
    function translateUnit(name: string, amount: number): string {
      const known = Object.values(DURATION_UNITS).find(({ value }) => value === name);
      return known ? $translate.instant(amount === 1 ? known.translateIds.singular : known.translateIds.plural) : name;
    }

    const buildDurationString: DateControlService['buildDurationString'] = (number, name) => `${number} ${name}`.trim();

    /** Describes a reminder's offset from the date. Negative offsets are after the date. */
    function describeOffset(offset: string | null | undefined, inAdvanceId: string, laterId: string): string | null {
      const pair = splitDurationString(offset);
      if (!pair) return null;
      const number = Math.abs(pair[0]);
      return $translate.instant(pair[0] < 0 ? laterId : inAdvanceId, { number, unit: translateUnit(pair[1], number) });
    }

    function formatDate(value: Moment | Date, type: DateFormat): Moment;
    function formatDate(value: MomentInput, type: DateFormat): MomentInput;
    function formatDate(value: MomentInput, type: DateFormat): MomentInput {
      let date: Moment;
      if (value instanceof Date) date = moment(value);
      else if (typeof value === 'string') date = moment(value, moment.ISO_8601, true);
      else if (moment.isMoment(value)) date = value;
      else return value || null;
      if (typeof value === 'string' && !date.isValid()) return value;

      if (type === 'date') return date.clone().startOf('day');
      return type === 'time' ? date.clone().startOf('minute') : date;
    }

    return {
      DURATION_UNITS,
      isAllDay,
      getEndDate,
      getPartOfDurationString,
      getFormat,
      buildDurationString,

      getDisplayString: (value) => getDateDisplayString({ startDate: null, ...value, userSettings: getUserSettings() }),

      getDurationDisplayString(duration) {
        const pair = splitDurationString(duration);
        return pair ? buildDurationString(pair[0], translateUnit(pair[1], pair[0])) : '';
      },

      getReminderDisplayString: ({ offset }) =>
        describeOffset(offset, 'REMINDERS.FORMATED.REMIND_ME_IN_ADVANCE', 'REMINDERS.FORMATED.REMIND_ME_LATER') ??
        'Invalid reminder duration',

      getReminderTemplateString: ({ offset }) =>
        describeOffset(offset, 'REMINDERS.FORMATED.REMINDER_TEMPLATE_IN_ADVANCE', 'REMINDERS.FORMATED.REMINDER_TEMPLATE_LATER') ??
        'Invalid reminder template duration',

      getReminderTooltip({ alarmDate, isPostponement }) {
        const alarm = moment(alarmDate ?? null);
        if (!alarm.isValid()) return $translate.instant('REMINDERS.FORMATED.IGNORED');
        return $translate.instant(isPostponement ? 'REMINDERS.FORMATED.POSTPONED' : 'REMINDERS.FORMATED.ALARM_DATE', {
          day: alarm.format(getFormat('date')),
          time: alarm.format(getFormat('time')),
        });
      },

      formatDate,

      getDateControlClassNames({ entry, element, now = moment(), taskData }) {
        if (element.elementData?.highlightOverdue !== true) return [];
        const className = statusClassNames[getTaskStatusForEntry({ entry, dateElement: element, taskData, now }).id];
        return className ? [className] : [];
      },

      getReminderClassNames({ reminder, now = moment() }) {
        if (!reminder) return [];
        if (reminder.checked_at) return ['tavrin-reminder--checked'];
        const isOverdue = reminder.isPostponement || (reminder.alarmDate && moment(reminder.alarmDate).isBefore(now));
        return isOverdue ? ['tavrin-reminder--overdue'] : [];
      },

      convertDateEditDialogResultToEntryUpdates({ result, listElementUUID }) {
        const updates: Record<string, unknown> = {};
        if (result.isDateKept) return {};
        for (const field of ['date', 'endDate'] as const) {
          if (!(field in result)) continue;
          const date = result[field];
          updates[`${listElementUUID}_${field}`] = date ? toISODateString({ date, hasTime: result.hasTime }) : null;
        }
        for (const field of ['hasTime', 'duration'] as const) {
          if (field in result) updates[`${listElementUUID}_${field}`] = result[field];
        }
        return updates as Partial<ListEntry>;
      },
    };
  }),
);
