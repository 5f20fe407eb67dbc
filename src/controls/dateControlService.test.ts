import { expect, test } from 'vitest';
import { moment } from '../shared/dateTime';
import './dateControlService';
import { controlInjector, makeField } from './testing/controlKit';

const service = controlInjector().get('DateControlService');

test.each([
  ['1 day', '1 DATE_AND_TIME.DURATION_UNITS.DAY'],
  ['2 days', '2 DATE_AND_TIME.DURATION_UNITS.DAYS'],
  ['0 minute', '0 DATE_AND_TIME.DURATION_UNITS.MINUTES'],
  ['-1 week', '-1 DATE_AND_TIME.DURATION_UNITS.WEEKS'],
  ['3 quarters', '3 quarter'],
  ['', ''],
  ['day', ''],
  [null, ''],
])('the duration %j is shown as %j', (duration, shown) => {
  expect(service.getDurationDisplayString(duration)).toBe(shown);
});

test.each([
  ['-2 hours', 'REMIND_ME_LATER', 2, 'HOURS'],
  ['1 day', 'REMIND_ME_IN_ADVANCE', 1, 'DAY'],
  ['--1 day', 'REMIND_ME_IN_ADVANCE', 1, 'DAY'],
])('the reminder %j', (offset, id, number, unit) => {
  const values = JSON.stringify({ number, unit: `DATE_AND_TIME.DURATION_UNITS.${unit}` });
  expect(service.getReminderDisplayString({ offset })).toBe(`REMINDERS.FORMATED.${id} ${values}`);
  expect(service.getReminderDisplayString({ offset: 'soon' })).toBe('Invalid reminder duration');
});

test('reminders are described by their date and state', () => {
  const [past, now] = ['2024-05-01T10:00:00.000Z', moment('2024-06-01')];
  const shown = JSON.stringify({ day: '01.05.2024', time: moment(past).format('HH:mm') });
  expect(service.getReminderTooltip({ alarmDate: past })).toBe(`REMINDERS.FORMATED.ALARM_DATE ${shown}`);
  expect(service.getReminderTooltip({ alarmDate: past, isPostponement: true })).toBe(`REMINDERS.FORMATED.POSTPONED ${shown}`);
  expect(service.getReminderTooltip({})).toBe('REMINDERS.FORMATED.IGNORED');
  const classesOf = (reminder: object) => service.getReminderClassNames({ reminder, now });
  expect(classesOf({ alarmDate: past, checked_at: past })).toEqual(['tavrin-reminder--checked']);
  expect(classesOf({ alarmDate: past })).toEqual(['tavrin-reminder--overdue']);
  expect(classesOf({ alarmDate: '2024-07-01' })).toEqual([]);
});

test('dates are highlighted by the status of the task, if the field is set to do so', () => {
  const entry = { 'field-date_date': '2024-05-01' } as never;
  const classesOf = (highlightOverdue: boolean, now: string) =>
    service.getDateControlClassNames({
      entry,
      element: makeField('Date', { elementData: { highlightOverdue } as never }),
      now: moment(now),
    });
  expect(classesOf(false, '2024-06-01')).toEqual([]);
  expect(classesOf(true, '2024-06-01')).toEqual(['tavrin-date--overdue']);
  expect(classesOf(true, '2024-05-01T13:00')).toEqual(['tavrin-date--due-today']);
});

test('the result of the date dialog is converted to the values of an entry', () => {
  const convert = (result: object) =>
    service.convertDateEditDialogResultToEntryUpdates({ result: result as never, listElementUUID: 'x' as never });
  const cleared = { date: null, endDate: null, hasTime: null, duration: null, reminder: null };
  expect(convert(cleared)).toEqual({ x_date: null, x_endDate: null, x_hasTime: null, x_duration: null });

  const date = moment('2024-05-01T00:30');
  expect(convert({ date, hasTime: false })).toEqual({ x_date: '2024-05-01', x_hasTime: false });
  expect(convert({ date, hasTime: true })).toEqual({ x_date: date.toISOString(), x_hasTime: true });
});

test('entered dates are rounded down to the day or minute; text that is not an ISO date is unchanged', () => {
  expect(service.formatDate('01.05.2024', 'date')).toBe('01.05.2024');
  expect(service.formatDate('', 'date')).toBe('');
  expect(service.formatDate(null, 'date')).toBeNull();
  expect(moment(service.formatDate('2024-05-01T13:14:15', 'date')).format()).toBe(moment('2024-05-01').format());
  expect(service.formatDate(new Date(2024, 4, 1, 13, 14, 15), 'time').format('HH:mm:ss')).toBe('13:14:00');
  expect(service.getFormat('other' as never)).toBe('DD.MM.YYYY HH:mm');
});
