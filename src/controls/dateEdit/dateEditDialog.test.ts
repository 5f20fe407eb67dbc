import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { reasonsToCloseDialog } from '../../shared/constants/dialogs';
import { dateFormats, startOfTheWeekValues, timeFormats } from '../../shared/constants/formats';
import { type Moment, moment } from '../../shared/dateTime';
import '../../ui/dialogs';
import '../../ui/shortcuts';
import { dialogKit } from '../../ui/testing/dialogs';
import '../../ui/testing/allWidgets';
import type { DateEditParameters, DateEditResult } from '../contracts';
import '../dateControlService';
import './dateEditDialog.dialogs';

const userSettings = { dateFormat: dateFormats.DMY_DOT, timeFormat: timeFormats.CLOCK_24, startOfTheWeek: startOfTheWeekValues.MONDAY.id };
let kit: ReturnType<typeof dialogKit>;

function setUp(provide: object = {}) {
  kit = dialogKit({
    ...provide,
    AuthenticationService: { getUserSettings: () => userSettings, isRegistered: () => true },
    TavrinLanguageService: { getSelectedLanguage: () => ({ momentKey: 'en' }) },
    tavrinLazyLoad: {
      async load(name: string) {
        await import('virtual:tavrin:folder:/src/controls/dateTimePicker');
        (kit.injector as any).loadNewModules([name]);
      },
    },
  });
  (kit.injector as any).loadNewModules(['kelbro.ui.controls', 'tavrin.dialogs']);
}
beforeEach(() => setUp());

const { clickOutside, stateChange } = reasonsToCloseDialog;
const day = moment('2024-05-10T10:00');

/** Opens the dialog, and simulates the actions of users. */
async function open(parameters: Partial<DateEditParameters> = {}) {
  const dialog = kit.injector.get('DateEditDialog')({ title: 'Date', date: day, ...parameters });
  const outcome: { result?: DateEditResult; reason?: unknown } = {};
  dialog.open().then(
    (result) => Object.assign(outcome, { result }),
    (reason) => Object.assign(outcome, { reason }),
  );
  await vi.waitFor(() => {
    kit.digest();
    expect(kit.boxes().find('.tavrin-date-time-picker button').length).toBeGreaterThan(0);
  });
  const box = kit.boxes().last();
  const field = (name: string) => box.find(`[data-field=${name}]`)[0] as HTMLInputElement;
  return {
    field,
    offers: (label: string) => !box.find(`.tavrin-date-time-picker button:contains("${label}")`)[0].matches(':disabled'),
    click(row: string) {
      box.find(`.tavrin-ui-list__row:contains("${row}")`)[0].click();
      kit.digest();
    },
    type(name: string, text: string) {
      field(name).focus();
      field(name).value = text;
      field(name).dispatchEvent(new Event('input', { bubbles: true }));
      kit.digest();
    },
    pick(label: string) {
      box.find(`.tavrin-date-time-picker button:contains("${label}"), .tavrin-date-time-picker [aria-label="${label}"]`)[0].click();
      kit.digest();
    },
    /** Resolves to the result. Undefined if the dialog stays open. */
    async close(reason?: string) {
      if (reason) dialog.cancel(reason);
      else dialog.submit();
      await kit.settle();
      const closed = { ...outcome };
      if (!closed.result && !closed.reason) dialog.cancel('end of the test');
      await kit.closed();
      return closed;
    },
  };
}

const [withTime, end, duration] = ['DATE_EDIT_DIALOG.WITH_TIME', 'DATE_EDIT_DIALOG.END', 'DATE_EDIT_DIALOG.DURATION'];
const cleared = { date: null, hasTime: null, endDate: null, duration: null, reminder: null };

test('either an end date or a duration can be set, not both', async () => {
  const dialog = await open({ hasTime: false });
  dialog.click(end);
  expect(dialog.field('endDate').value).toBe('11.05.2024');
  dialog.click(duration);
  expect(dialog.field('duration')).toBeUndefined();

  dialog.click(end);
  dialog.click(duration);
  dialog.click(end);
  expect([dialog.field('endDate'), dialog.field('duration').value]).toEqual([undefined, '1']);
  dialog.type('duration', '3');
  const { result } = await dialog.close();
  expect([result?.date?.format(), result?.hasTime, result?.endDate, result?.duration]).toEqual([
    moment('2024-05-10').format(),
    false,
    null,
    '3 day',
  ]);
});

test.each([
  ['an appointment', true, '2027-01-12T14:00', '2027-01-12T15:00', ['05.01.2027', '16:30'], '2027-01-05T17:30'],
  ['a trip', false, '2027-01-12', '2027-01-15', ['05.01.2027'], '2027-01-08'],
  ['a night in which the clocks change', true, '2027-03-20T22:00', '2027-03-21T07:00', ['27.03.2027'], '2027-03-28T07:00'],
])('the end of %s moves along with the start', async (_, hasTime, from, to, [date, time], expected) => {
  const dialog = await open({ hasTime, date: moment(from), endDate: moment(to) });
  for (const text of ['0', '05.0', '05.01.2', date]) dialog.type('startDate', text);
  if (time) dialog.type('startTime', time);
  expect((await dialog.close()).result?.endDate?.format()).toBe(moment(expected).format());
});

test.each([
  ['a whole day that a calendar has stored with its end', false, '2027-01-06', '2027-01-06', 0],
  ['an appointment', true, '2027-01-06T14:00', '2027-01-06T15:00', 1],
  ['an evening until midnight', true, '2027-01-06T19:00', '2027-01-07T00:00', 1],
])('%s takes one day when it is moved without a time', async (_, hasTime, from, to, clicks) => {
  for (const moved of ['2027-01-13', '2026-12-27']) {
    const dialog = await open({ hasTime, date: moment(from), endDate: moment(to) });
    if (clicks) dialog.click(withTime);
    dialog.type('startDate', moment(moved).format(dateFormats.DMY_DOT));
    const { result } = await dialog.close();
    expect([result?.date?.format('YYYY-MM-DD'), result?.endDate]).toEqual([moved, null]);
  }
  const unchanged = await open({ hasTime, date: moment(from), endDate: moment(to) });
  for (let click = 0; click < 2 * clicks; click += 1) unchanged.click(withTime);
  // a colleague may have moved it in the meantime
  expect((await unchanged.close()).result?.isDateKept).toBe(true);
});

test('dates can be typed or selected, and an end before the start is moved or keeps the dialog open', async () => {
  const dialog = await open({ hasTime: null, endDate: moment('2024-05-12T09:30') });
  dialog.type('endDate', '01.05.2024');
  dialog.type('startDate', '1.6.2024');
  expect(dialog.field('endDate').value).toBe('01.06.2024');
  dialog.type('startTime', '9');
  dialog.type('endTime', '08:00');
  expect([dialog.field('startTime').value, dialog.field('endTime').getAttribute('aria-invalid')]).toEqual(['09:00', 'true']);
  dialog.pick('11');
  const { result } = await dialog.close();
  expect([result?.date?.format('LLL'), result?.endDate?.format('LLL')]).toEqual(['June 1, 2024 9:00 AM', 'June 1, 2024 11:00 AM']);

  const other = await open({ hasTime: true });
  other.pick('May 20, 2024');
  expect(other.field('startDate').value).toBe('20.05.2024');
  other.click(withTime);
  expect((await other.close()).result?.date?.format()).toBe(moment('2024-05-20').format());
});

test('a time is read in the format of either clock', async () => {
  const dialog = await open({ hasTime: true });
  for (const [typed, shown] of [
    ['2:30 pm', '14:30'],
    ['9.30', '09:30'],
    ['930', '09:30'],
    ['Raum 5', 'Raum 5'],
  ]) {
    dialog.type('startTime', typed);
    dialog.field('startDate').focus();
    expect(dialog.field('startTime').value).toBe(shown);
  }
  expect(await dialog.close()).toEqual({});

  // Enter saves without leaving the field
  const quick = await open({ hasTime: true });
  quick.type('startTime', '1745');
  expect((await quick.close()).result?.date?.format('HH:mm')).toBe('17:45');
});

test('a time that is added is a full hour until somebody chooses minutes', async () => {
  const pickHours = async (hasTime: boolean) => {
    const dialog = await open({ hasTime, date: moment('2024-05-10T09:30') });
    if (!hasTime) dialog.click(withTime);
    dialog.field('startTime').focus();
    kit.digest();
    dialog.pick('10');
    return (await dialog.close()).result?.date?.format('HH:mm');
  };
  expect([await pickHours(false), await pickHours(true)]).toEqual(['10:00', '10:30']);
});

test('a typed day before the minimum keeps the dialog open, and one without a year is after it', async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  const type = async (text: string) => {
    const dialog = await open({ hasTime: false, minDate: moment('2024-05-08') });
    dialog.type('startDate', text);
    const isToldWhy = kit.boxes().find('[translate="DATE_EDIT_DIALOG.START_TOO_EARLY"]').length > 0;
    return [isToldWhy, (await dialog.close()).result?.date?.format('YYYY-MM-DD')];
  };
  expect(await type('07.05.2024')).toEqual([true, undefined]);
  expect(await type('7.5.')).toEqual([false, '2025-05-07']);
});

test('without a year, a start is near the former one, and its end after it', async () => {
  const dialog = await open({ hasTime: false, endDate: moment('2024-05-12') });
  dialog.type('startDate', '28.12.');
  dialog.type('endDate', '3.1.');
  const { result } = await dialog.close();
  expect([result?.date, result?.endDate].map((date) => date?.format('YYYY-MM-DD'))).toEqual(['2024-12-28', '2025-01-03']);

  const former = await open({ hasTime: false, date: moment('2020-01-20'), endDate: moment('2020-01-21') });
  former.type('endDate', '3.2.');
  expect((await former.close()).result?.endDate?.format('YYYY-MM-DD')).toBe('2020-02-03');
});

test('a day without a year is read like a new date if there is none yet', async () => {
  vi.useFakeTimers({ now: new Date('2027-01-04T12:00'), toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  const type = async (text: string, date: Moment | null) => {
    const dialog = await open({ hasTime: false, date });
    dialog.type('startDate', text);
    return (await dialog.close()).result?.date?.format('YYYY-MM-DD');
  };
  expect(await type('30.10.', null)).toBe('2027-10-30');
  expect(await type('30.10.', moment('2027-01-04'))).toBe('2026-10-30');
});

test('a time can be typed after its date', async () => {
  const dialog = await open({ hasTime: false, endDate: moment('2024-05-12') });
  for (const text of ['03.04.2026', '03.04.2026 1', '03.04.2026 11:0', '03.04.2026 11:05']) dialog.type('startDate', text);
  expect(dialog.field('startTime').value).toBe('11:05');
  dialog.type('endDate', '4.4.2026 1:30 pm');
  const { result } = await dialog.close();
  expect([result?.date, result?.endDate].map((date) => date?.format('YYYY-MM-DD HH:mm'))).toEqual(['2026-04-03 11:05', '2026-04-04 13:30']);

  const onlyDay = await open({ hasTime: false, showHasTime: false });
  onlyDay.type('startDate', '03.04.2026 11:05');
  expect((await onlyDay.close()).result?.date?.format('YYYY-MM-DD HH:mm')).toBe('2026-04-03 00:00');
});

test('for the end, only times after the start are offered, and on later days all times', async () => {
  const tomorrow = moment().add(1, 'day');
  const at = (hour: number) => tomorrow.clone().set({ hour, minute: 0 });
  const dialog = await open({ date: at(10), endDate: at(12) });
  dialog.field('endTime').focus();
  kit.digest();
  expect([dialog.offers('08'), dialog.offers('11')]).toEqual([false, true]);
  // a typed time gets the current day
  dialog.type('endTime', '13:00');
  expect([dialog.offers('08'), dialog.offers('11')]).toEqual([false, true]);
  dialog.type('endDate', tomorrow.clone().add(1, 'day').format(dateFormats.DMY_DOT));
  dialog.field('endTime').focus();
  kit.digest();
  expect(dialog.offers('08')).toBe(true);
  await dialog.close();
});

test.each<[string, Partial<DateEditParameters>, [field: string, text: string] | null, string | undefined, object]>([
  ['a click outside without a change cancels', {}, null, clickOutside, { reason: clickOutside }],
  ['an empty date clears', {}, ['startDate', ''], undefined, { result: cleared }],
  ['a click outside after emptying it clears too', {}, ['startDate', ''], clickOutside, { result: cleared }],
  ['a click outside with something unreadable does nothing', {}, ['startDate', '5.'], clickOutside, {}],
  ['a duration of nothing is none', { duration: '2 weeks' }, ['duration', '0'], undefined, {}],
  ['cancelling keeps nothing', {}, ['startDate', '01.01.2024'], 'x', { reason: 'x' }],
])('%s', async (_, parameters, typed, reason, outcome) => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  const dialog = await open(parameters);
  if (typed) dialog.type(...typed);
  expect(await dialog.close(reason)).toEqual(outcome);
});

test('a date that was typed into the cell moves the end, and is kept by a click outside', async () => {
  const dialog = await open({ hasTime: false, endDate: moment('2024-05-12'), text: '1.6.2024' });
  expect(dialog.field('startDate').getAttribute('aria-invalid')).toBe('false');
  const { result } = await dialog.close(clickOutside);
  expect([result?.date, result?.endDate].map((date) => date?.format('YYYY-MM-DD'))).toEqual(['2024-06-01', '2024-06-03']);
});

const read = ({ result }: { result?: DateEditResult }) => [result?.date, result?.endDate].map((date) => date?.format('DD.MM. HH:mm'));

test.each<[string, [field: string, text: string] | undefined, string[]]>([
  ['9:30', undefined, ['10.05. 09:30', '10.05. 10:30']],
  // "9.3" is a day in March
  ['9.30 Uhr', undefined, ['10.05. 09:30', '10.05. 10:30']],
  ['24.12. 14:00 - 16:00', undefined, ['24.12. 14:00', '24.12. 16:00']],
  ['24.12. 14:00 - 16:00', ['endTime', '17:00'], ['24.12. 14:00', '24.12. 17:00']],
  ['12.5. - 13.5.', ['startTime', '9'], ['12.05. 09:00', '13.05. 10:00']],
])('what is more than a day, such as %s, can be typed into the first field, and then %j', async (text, further, expected) => {
  const dialog = await open({ endDate: moment('2024-05-10T11:00') });
  for (const end of text.split('').keys()) dialog.type('startDate', text.slice(0, end + 1));
  if (further) dialog.type(...further);
  expect(read(await dialog.close())).toEqual(expected);
});

test('what was typed into the first field is shown in all fields, and can be changed there', async () => {
  const dialog = await open();
  dialog.type('startDate', '24.12. 14:00 - 16:00');
  dialog.field('startTime').focus();
  kit.digest();
  dialog.type('endTime', '17:00');
  expect(['startDate', 'startTime', 'endDate'].map((name) => dialog.field(name).value)).toEqual(['24.12.2024', '14:00', '24.12.2024']);
  dialog.type('startDate', '9:30');
  expect(read(await dialog.close())).toEqual(['24.12. 09:30', '24.12. 12:30']);
});

test('a button stays in its place while it is clicked, although the first field has a range to read', async () => {
  const dialog = await open({ date: moment().add(1, 'year') });
  dialog.type('startDate', '24.12. 14:00 - 16:00');
  const row = kit.boxes().last().find('.tavrin-ui-list__row:contains("REMINDERS.REMINDER")')[0];
  const takesFocus = row.dispatchEvent(new MouseEvent('mousedown', { bubbles: true, cancelable: true }));
  if (takesFocus) dialog.field('startDate').blur();
  expect(dialog.field('endTime')).toBeUndefined();
  dialog.click('REMINDERS.REMINDER');
  const { result } = await dialog.close();
  expect([...read({ result }), result?.reminder]).toEqual(['24.12. 14:00', '24.12. 16:00', { offset: '1 day' }]);
});

test('Tab reads a time that was typed over a whole day, so that it leads to the field of the time', async () => {
  const dialog = await open({ hasTime: false });
  dialog.type('startDate', '9:15');
  dialog.field('startDate').dispatchEvent(new KeyboardEvent('keydown', { key: 'Tab', bubbles: true }));
  kit.digest();
  expect(['startDate', 'startTime'].map((name) => dialog.field(name)?.value)).toEqual(['10.05.2024', '09:15']);
  await dialog.close();
});

test('a typed range loses its times when the user turns them off', async () => {
  const dialog = await open();
  dialog.type('startDate', '24.12. 14:00 - 16:00');
  dialog.click(withTime);
  expect(read(await dialog.close())).toEqual(['24.12. 00:00', undefined]);
});

test.each([
  ['9:30', ['15.05. 09:30', '15.05. 10:30']],
  ['12.5. 14:00 - 16:00', ['15.05. 14:00', '15.05. 16:00']],
])('a day that is picked after typing %s keeps its times', async (text, expected) => {
  const dialog = await open({ endDate: moment('2024-05-10T11:00') });
  dialog.type('startDate', text);
  dialog.pick('15');
  expect(read(await dialog.close())).toEqual(expected);
});

test('a time alone is a date only if there is one, and where the user may add a time', async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  const type = async (parameters: Partial<DateEditParameters>, text: string) => {
    const dialog = await open({ hasTime: false, ...parameters });
    dialog.type('startDate', text);
    return read(await dialog.close())[0];
  };
  expect(await type({}, '9:30')).toBe('10.05. 09:30');
  expect(await type({ date: null }, '9:30')).toBeUndefined();
  expect(await type({ showHasTime: false }, '9:30')).toBeUndefined();
  expect(await type({ showEndDate: false }, '12.5. - 13.5.')).toBeUndefined();
});

test('a date that always has a time takes the time typed with its day, also for the end', async () => {
  const type = async (name: string, text: string) => {
    const dialog = await open({ date: null, endDate: name === 'endDate' ? moment().add(1, 'hour') : null, showHasTime: false });
    dialog.type(name, text);
    const { result } = await dialog.close(clickOutside);
    return [result?.date, result?.endDate].map((date) => date?.format('DD.MM.YYYY HH:mm'));
  };
  expect(await type('startDate', '24.12.2037 14:30')).toEqual(['24.12.2037 14:30', undefined]);
  expect(await type('startDate', '24.12.2037 14:30 - 16:00')).toEqual(['24.12.2037 14:30', '24.12.2037 16:00']);
  expect((await type('endDate', '24.12.2037 16:00'))[1]).toBe('24.12.2037 16:00');
  const dialog = await open({ showHasTime: false });
  dialog.type('startDate', '24.12.2037 - 26.12.2037');
  expect((await dialog.close()).result?.hasTime).toBe(true);
});

test('the cell keeps what cannot be read, with the time only if it belongs to a day', async () => {
  const onUnreadable = vi.fn();
  await (await open({ text: 'Raum 5', onUnreadable })).close(clickOutside);
  const dialog = await open({ onUnreadable });
  dialog.type('startDate', '24.12.2027');
  dialog.type('startTime', 'abends');
  await dialog.close();
  expect(onUnreadable.mock.calls).toEqual([['Raum 5'], ['24.12.2027 abends']]);
});

test('a click on another entry keeps the input, but leaving the page otherwise does not', async () => {
  const change = async (click: () => void) => {
    const dialog = await open({ hasTime: false });
    dialog.type('startDate', '1.6.2024');
    click();
    return dialog.close(stateChange);
  };
  expect((await change(() => document.body.click())).result?.date?.format()).toBe(moment('2024-06-01').format());
  expect(await change(() => {})).toEqual({ reason: stateChange });
});

test('"Today" sets the date that was focused last', async () => {
  const dialog = await open({
    date: moment().subtract(3, 'days').hour(10).minute(0),
    endDate: moment().add(3, 'days').hour(12).minute(15),
  });
  dialog.field('endTime').focus();
  kit.digest();
  dialog.click('DATE_FILTER_OPERATORS.TODAY');
  const { result } = await dialog.close();
  expect(result?.date?.isSame(moment().subtract(3, 'days'), 'day')).toBe(true);
  expect(result?.endDate?.format()).toBe(moment().startOf('day').hour(12).minute(15).format());
});

test('on a phone, the end is picked without opening the keyboard, which would cover the calendar', async () => {
  setUp({ tavrinIsOnMobile: true });
  const dialog = await open({ hasTime: false });
  const press = (name: string) => {
    // the browser focuses an input only if nothing prevents the press
    if (dialog.field(name).dispatchEvent(new MouseEvent('mousedown', { bubbles: true, cancelable: true }))) dialog.field(name).focus();
    kit.digest();
  };
  dialog.click('DATE_EDIT_DIALOG.END');
  await kit.settle();
  dialog.pick('20');
  press('startDate');
  dialog.pick('13');
  press('endDate');
  expect(document.activeElement).not.toBeInstanceOf(HTMLInputElement);
  press('endDate');
  expect(document.activeElement).toBe(dialog.field('endDate'));
  const { result } = await dialog.close();
  expect([result?.date, result?.endDate].map((date) => date?.format('YYYY-MM-DD'))).toEqual(['2024-05-13', '2024-05-23']);
});

test('on a phone, what is typed replaces a suggested day or time, while a given one can be corrected', async () => {
  setUp({ tavrinIsOnMobile: true });
  const selectByTap = async (name: string, date: Moment | null, hasTime = true) => {
    const dialog = await open({ date, hasTime });
    if (!hasTime) dialog.click(withTime);
    const field = dialog.field(name);
    field.focus();
    field.setSelectionRange(3, 3);
    field.click();
    const selected = field.value.slice(field.selectionStart!, field.selectionEnd!);
    await dialog.close(reasonsToCloseDialog.cancelButtonClicked);
    return selected;
  };
  expect([await selectByTap('startDate', null), await selectByTap('startDate', day)]).toEqual([
    moment().format(userSettings.dateFormat),
    '',
  ]);
  expect([await selectByTap('startTime', day, false), await selectByTap('startTime', day)]).toEqual([
    expect.stringMatching(/^\d\d:00$/),
    '',
  ]);
});

test('on a phone, a typed range is read when another field is pressed, so that a time picked there counts', async () => {
  setUp({ tavrinIsOnMobile: true });
  const dialog = await open();
  dialog.type('startDate', '24.12. 14:00 - 16:00');
  dialog.field('startTime').dispatchEvent(new MouseEvent('mousedown', { bubbles: true, cancelable: true }));
  kit.digest();
  dialog.pick('15');
  expect(read(await dialog.close())).toEqual(['24.12. 15:00', '24.12. 17:00']);
});

test('a reminder in the past is rejected before it is sent', async () => {
  const remind = async (days: number) => {
    const dialog = await open({ date: moment().add(days, 'days') });
    dialog.click('REMINDERS.REMINDER');
    return (await dialog.close()).result?.reminder;
  };
  expect([await remind(-1), await remind(3)]).toEqual([undefined, { offset: '1 day' }]);
});

test('a date can be moved to today although its reminder is then in the past', async () => {
  const dialog = await open({ date: moment().add(7, 'days'), reminder: { offset: '1 day' } });
  dialog.click('DATE_FILTER_OPERATORS.TODAY');
  const { result } = await dialog.close();
  expect([result?.date?.isSame(moment(), 'day'), result?.reminder]).toEqual([true, { offset: '1 day' }]);
});

test('an end date can be typed, also where its beginning reads as an earlier year', async () => {
  const dialog = await open({ hasTime: false, endDate: moment('2024-05-12') });
  for (const text of ['15.05.2', '15.05.20', '15.05.202', '15.05.2024']) {
    dialog.type('endDate', text);
    expect(dialog.field('endDate').value).toBe(text);
  }
  expect((await dialog.close()).result?.endDate?.format('YYYY-MM-DD')).toBe('2024-05-15');
});

test('only a complete end before the start is called too early', async () => {
  const dialog = await open({ hasTime: false, endDate: moment('2024-05-12') });
  const isCalledTooEarly = () => kit.boxes().find('[translate="DATE_EDIT_DIALOG.END_TOO_EARLY"]').length > 0;
  dialog.type('endDate', '15.');
  expect([dialog.field('endDate').getAttribute('aria-invalid'), isCalledTooEarly()]).toEqual(['true', false]);
  dialog.type('endDate', '01.05.2024');
  expect(isCalledTooEarly()).toBe(true);
  await dialog.close();
});

test('throws without a title', () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  expect(() => kit.injector.get('DateEditDialog')({ title: '' })).toThrow('title');
});
