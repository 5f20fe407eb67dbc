/*
 * Feeds written dates and times to the readers and compares what they return with the stored form:
 * plain days, or ISO timestamps if there is a time. The tables go from complete dates with a given
 * order, through guessing that order, to typed input that depends on today and on the value it
 * replaces, and end with times alone. Expected timestamps without a zone in the text are built
 * from local parts, so they hold in any time zone. Cases about near dates first freeze the clock
 * with `setToday`, because missing years and centuries are derived from the current time.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { moment } from '../../dateTime';
import { type DateOrder, findDateOrder, findFirstMeant, readDateInput, readTimeInput, readTypedDate, readWrittenDate } from './readDates';

/** March 2026 in the time zone of the device. */
const at = (day: number, hour: number, minute: number) => new Date(2026, 2, day, hour, minute).toISOString();

// A dash after a time is ambiguous: "T10:00-05:30" is an offset and gives 15:30 UTC, but after a
// space "10:00-11:30" is a range. In "11:00 - 1pm", sharing the "pm" would start at 23:00, after
// the end at 13:00, so the start stays at 11:00. "04.03." is rejected because no `since` is passed
// from which a year could follow.
test.each<[string, DateOrder, object | undefined]>([
  ['03/04/2026', 'month', { date: '2026-03-04', endDate: null, hasTime: false }],
  ['3.4.26', 'day', { date: '2026-04-03' }],
  ['2026/3/4', 'day', { date: '2026-03-04' }],
  ['03/04/2026', 'year', undefined],
  ['13/04/2026', 'month', undefined],
  ['30/02/2026', 'day', undefined],
  ['03/04-2026', 'day', undefined],
  ['04.03.2026, 14:30', 'day', { date: at(4, 14, 30), hasTime: true }],
  ['03/04/2026 12:05\u202Fam', 'month', { date: at(4, 0, 5), hasTime: true }],
  ['03/04/2026 13:05 pm', 'month', undefined],
  ['03/04/2026 25:00', 'month', undefined],
  ['2026-03-04T10:00:00.000Z', 'day', { date: '2026-03-04T10:00:00.000Z', hasTime: true }],
  ['2026-03-04 10:00:00 +05:30', 'day', { date: '2026-03-04T04:30:00.000Z', hasTime: true }],
  ['04.03.2026 - 06.03.2026', 'day', { date: '2026-03-04', endDate: '2026-03-06', hasTime: false }],
  ['03/05/2026 2:30 PM - 4:00 PM', 'month', { date: at(5, 14, 30), endDate: at(5, 16, 0) }],
  ['2026-03-04T10:00-05:30', 'day', { date: '2026-03-04T15:30:00.000Z', endDate: null }],
  ['2026-03-04 10:00-11:30', 'day', { date: at(4, 10, 0), endDate: at(4, 11, 30) }],
  ['04.03.2026 19:00 - 01:00', 'day', { date: at(4, 19, 0), endDate: at(5, 1, 0) }],
  ['03/05/2026 2:00-4:30 pm', 'month', { date: at(5, 14, 0), endDate: at(5, 16, 30) }],
  ['03/05/2026 11:00 - 1pm', 'month', { date: at(5, 11, 0), endDate: at(5, 13, 0) }],
  ['04.03.2026 10:00 - 06.03.2026', 'day', undefined],
  ['04.03.', 'day', undefined],
  ['Room 5', 'day', undefined],
  ['', 'day', undefined],
])('the date %j with the %s first', (text, order, expected) => {
  const date = readWrittenDate(text, { order });
  if (expected) expect(date).toMatchObject(expected);
  else expect(date).toBeUndefined();
});

// Dates valid in one order outvote the user's format: 13/03/2026 adds 1 for the day, 05/13/2026
// subtracts 1. At a balance of 0, dots or a format starting with "D" mean day first. 2026-03-13
// casts no vote.
test.each<[string[], string | null, DateOrder]>([
  [['05/03/2026', '01/02/2026'], null, 'month'],
  [['05/03/2026', '01/02/2026'], 'DD.MM.YYYY', 'day'],
  [['05/03/2026', '13/03/2026', 'soon'], 'MM/DD/YYYY', 'day'],
  [['05/03/2026 - 05/13/2026'], 'DD/MM/YYYY', 'month'],
  [['05.03.2026'], 'MM/DD/YYYY', 'day'],
  [['2026-03-13'], 'MM/DD/YYYY', 'month'],
])('a column of dates like %j has one order', (texts, dateFormat, order) => expect(findDateOrder(texts, dateFormat)).toBe(order));

const [german, american, british, japanese] = ['DD.MM.YYYY', 'MM/DD/YYYY', 'DD/MM/YYYY', 'YYYY/MM/DD'];
/**
 * Without a zone, the text is parsed as local time, so noon is on the given day on any device. The
 * real clock returns even if an assertion fails.
 */
function setToday(day: string) {
  vi.useFakeTimers({ now: new Date(`${day}T12:00`) });
  onTestFinished(() => void vi.useRealTimers());
}

// The earliest day meant on 2026-12-31 is 2026-09-30, three months before, so 29.9. falls in 2027
// but 1.10 in 2026. On 2027-01-05 it is 2026-12-01, and from March on it is never before 1
// January. 29.2. fails because neither 2026 nor 2027 is a leap year. With 2046 as the latest year,
// 46 is 2046 and 55 is 1955.
test.each([
  ['2026-12-31', '12.3.', german, '2027-03-12'],
  ['2026-12-31', '29.9.', german, '2027-09-29'],
  ['2026-12-31', '1.10', german, '2026-10-01'],
  ['2027-01-05', '28.12.', german, '2026-12-28'],
  ['2027-01-05', '4/3', american, '2027-04-03'],
  ['2027-01-05', '4/5', british, '2027-05-04'],
  ['2027-01-05', '25/12', american, '2026-12-25'],
  ['2027-01-05', '２８．１２．', german, '2026-12-28'],
  ['2027-01-05', '29.2.', german, undefined],
  ['2027-01-05', '8-16', german, undefined],
  ['2027-01-05', '14:00', german, undefined],
  ['2027-01-04', '1.12.', german, '2026-12-01'],
  ['2027-01-04', '30.10.', german, '2027-10-30'],
  ['2027-03-01', '28.12.', german, '2027-12-28'],
  ['2027-05-10', '3.2.', german, '2028-02-03'],
  ['2027-01-04', '27/01/15', japanese, '2027-01-15'],
  ['2027-01-04', '２７-1-5', japanese, '2027-01-05'],
  ['2027-01-04', '27.01.15', japanese, '2015-01-27'],
  ['2027-01-04', '12/24/2027', japanese, '2027-12-24'],
  ['2026-12-31', '24.12.55', german, '1955-12-24'],
  ['2026-12-31', '3.1.46', german, '2046-01-03'],
])('on %s, the date %s (%s) is near, and a year of two digits at most 20 years ahead', (today, text, format, expected) => {
  setToday(today);
  expect(readDateInput(text, format)?.date).toBe(expected);
});

test.each([
  ['28.12. - 3.1.', '2026-12-28', '2027-01-03'],
  ['28.12.-3.1.2029', '2028-12-28', '2029-01-03'],
  ['3.1.2027 - 28.12.2026', undefined, undefined],
])('the range %s ends after its start', (text, date, endDate) => {
  setToday('2026-12-31');
  expect(readDateInput(text, german) ?? {}).toMatchObject(date ? { date, endDate } : {});
  // Counted from the given value, the earliest day is 2027-11-12, hence 2028. Counted from today,
  // it would be 2027-02-15.
  expect(readDateInput('15.2.', german, findFirstMeant('2028-02-12'))?.date).toBe('2028-02-15');
});

/**
 * Shows timestamps on the device's clock, and leaves days and null as they are.
 */
const local = (text: string | null) => (text?.includes('T') ? moment(text).format('YYYY-MM-DD HH:mm') : text);
const appointment = { date: new Date(2027, 0, 5, 14).toISOString(), endDate: new Date(2027, 0, 5, 15, 30).toISOString(), hasTime: true };
const evening = { date: new Date(2027, 2, 27, 19).toISOString(), endDate: new Date(2027, 2, 28, 1).toISOString(), hasTime: true };
const trip = { date: '2027-01-05', endDate: '2027-01-07', hasTime: false };
const wholeDay = { date: '2027-01-05', endDate: '2027-01-05', hasTime: false };

// The search for the year starts three months before the old value, not before today: from
// 2027-01-05 that is 2026-10-05, so 30.10. lands in 2026. An end that coincides with the new start
// becomes null, as for `wholeDay`. "930" and "9h" are too vague here, though `readTimeInput`
// accepts them.
test.each([
  ['12.1.', appointment, '2027-01-12 14:00', '2027-01-12 15:30'],
  ['30.12.', evening, '2026-12-30 19:00', '2026-12-31 01:00'],
  ['12.1.', trip, '2027-01-12', '2027-01-14'],
  ['12.1.', wholeDay, '2027-01-12', null],
  ['30.10.', appointment, '2026-10-30 14:00', '2026-10-30 15:30'],
  ['9.30 Uhr', appointment, '2027-01-05 09:30', '2027-01-05 11:00'],
  ['2:30p', appointment, '2027-01-05 14:30', '2027-01-05 16:00'],
  ['2pm', wholeDay, '2027-01-05 14:00', null],
  ['12.1. 10:00', appointment, '2027-01-12 10:00', '2027-01-12 11:30'],
  ['10:00-11:00', appointment, '2027-01-05 10:00', '2027-01-05 11:00'],
  ['12.1. 22:00-01:00', wholeDay, '2027-01-12 22:00', '2027-01-13 01:00'],
  ['6.1. - 8.1.', appointment, '2027-01-06 14:00', '2027-01-08 15:30'],
  ['12.1. 22:00-01:00', { date: null }, '2027-01-12 22:00', '2027-01-13 01:00'],
  ['14:00', { date: null }, undefined, undefined],
  ['930', appointment, undefined, undefined],
  ['9h', appointment, undefined, undefined],
  ['14,30', appointment, undefined, undefined],
  ['Raum 5', appointment, undefined, undefined],
])('%s typed over %j changes only what it names', (text, value, date, endDate) => {
  setToday('2027-01-04');
  const typed = readTypedDate(text, german, value);
  expect(typed && [local(typed.date), local(typed.endDate)]).toEqual(date && [date, endDate]);
});

test('a duration stays if a text names no end', () => {
  const value = { ...trip, endDate: null, duration: '3 day' };
  expect(readTypedDate('12.1.2027', german, value)).toMatchObject({ date: '2027-01-12', duration: '3 day' });
  // A typed end must clear the duration, because `getEndDate` prefers a duration to an end.
  expect(readTypedDate('12.1.2027 - 13.1.2027', german, value)).toMatchObject({ endDate: '2027-01-13', duration: null });
});

// The hour takes as few digits as possible, so "930" is 9:30, while "1745" needs two. "970" fails
// because 70 is no minute. Separators such as "h", "Uhr" or a space become a colon before the
// pattern is applied.
test.each([
  ['9', '09:00'],
  ['230', '02:30'],
  ['930', '09:30'],
  ['1745', '17:45'],
  ['230pm', '14:30'],
  ['2:30 pm', '14:30'],
  ['12 a.m.', '00:00'],
  ['9:30', '09:30'],
  ['9.30 Uhr', '09:30'],
  ['13:00:00', '13:00'],
  ['14h30', '14:30'],
  ['14 h 30', '14:30'],
  ['14 Uhr 30', '14:30'],
  ['14時30分', '14:30'],
  ['9h', '09:00'],
  ['14,30', '14:30'],
  ['14 30', '14:30'],
  ['2p', '14:00'],
  ['2:30p', '14:30'],
  ['１３：０５', '13:05'],
  ['Raum 5', undefined],
  ['5 Uhr früh', undefined],
  ['13 pm', undefined],
  ['25:00', undefined],
  ['970', undefined],
])('the time %s is %s', (text, expected) => expect(readTimeInput(text)?.format('HH:mm')).toBe(expected));
