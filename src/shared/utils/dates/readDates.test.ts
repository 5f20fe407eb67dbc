import { expect, onTestFinished, test, vi } from 'vitest';
import { type DateOrder, findDateOrder, readDateInput, readWrittenDate } from './readDates';

/** March 2026 in the time zone of the device. */
const at = (day: number, hour: number, minute: number) => new Date(2026, 2, day, hour, minute).toISOString();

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
  ['04.03.2026 10:00 - 06.03.2026', 'day', undefined],
  ['Room 5', 'day', undefined],
  ['', 'day', undefined],
])('the date %j with the %s first', (text, order, expected) => {
  const date = readWrittenDate(text, { order });
  if (expected) expect(date).toMatchObject(expected);
  else expect(date).toBeUndefined();
});

test.each<[string[], string | null, DateOrder]>([
  [['05/03/2026', '01/02/2026'], null, 'month'],
  [['05/03/2026', '01/02/2026'], 'DD.MM.YYYY', 'day'],
  [['05/03/2026', '13/03/2026', 'soon'], 'MM/DD/YYYY', 'day'],
  [['05/03/2026 - 05/13/2026'], 'DD/MM/YYYY', 'month'],
  [['05.03.2026'], 'MM/DD/YYYY', 'day'],
  [['2026-03-13'], 'MM/DD/YYYY', 'month'],
])('a column of dates like %j has one order', (texts, dateFormat, order) => expect(findDateOrder(texts, dateFormat)).toBe(order));

test.each([
  ['3.4.', 'DD.MM.YYYY', '2026-04-03'],
  ['15.1', 'DD.MM.YYYY', '2027-01-15'],
  ['15.3.', 'DD.MM.YYYY', '2026-03-15'],
  ['4/3', 'MM/DD/YYYY', '2026-04-03'],
  ['4/5', 'DD/MM/YYYY', '2026-05-04'],
  ['25/12', 'MM/DD/YYYY', '2026-12-25'],
  ['31.2.', 'DD.MM.YYYY', undefined],
  ['8-16', 'DD.MM.YYYY', undefined],
  ['28.12. - 3.1.', 'DD.MM.YYYY', undefined],
  ['3.1.20', 'DD.MM.YYYY', '2020-01-03'],
])('in December, the typed date %s (%s) is in this year, or in the next if it was long ago', (text, format, expected) => {
  vi.useFakeTimers({ now: new Date(2026, 11, 20) });
  onTestFinished(() => void vi.useRealTimers());
  expect(readDateInput(text, format)?.date).toBe(expected);
});
