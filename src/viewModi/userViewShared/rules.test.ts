/*
 * Checks the pure rules behind several user views: the days of the agenda, the colours and counts
 * of calendars, the order and people of the board, and the counting of grantees. The functions get
 * plain values and small fake translators, so no AngularJS injector or store is needed.
 */
import { expect, it } from 'vitest';
import { categoryColors } from '../../shared/constants/lists';
import { moment } from '../../shared/dateTime';
import type { ListEntry } from '../../shared/records';
import { getAgendaRange, getDayGroup } from '../userAgenda/agendaDays';
import { getCountText, getLeastUsedColor } from '../userCalendar/calendarSources';
import { getSortOrderBetween, getVisibleColumns, replacePerson, toSecondaryGroups } from '../userKanban/boardRules';
import { getNextOrder } from './listGroups';
import { countGrantees } from './taskViews';

// A task is overdue if its end lies before the range. One that spans today is put under today, one
// that ended earlier within the range under its last day, and a future one under its start. The
// last column counts days from the start of the range: without `fromToday`, Monday the 10th is 1
// and Wednesday the 12th is 3.
it.each([
  [true, '2025-03-11', '', 'OVERDUE', -1],
  [true, '2025-03-12T08:00', '', 'DATE_AND_TIME.TODAY, 12.03.', 0],
  [true, '2025-03-13', '', 'DATE_AND_TIME.TOMORROW, 13.03.', 1],
  [true, '2025-03-18T23:00', '', 'Tuesday, 18.03.', 6],
  [true, '2025-03-01', '2025-03-11', 'OVERDUE', -1],
  [true, '2025-03-01', '2025-03-12', 'DATE_AND_TIME.TODAY, 12.03.', 0],
  [true, '2025-03-13', '2025-04-01', 'DATE_AND_TIME.TOMORROW, 13.03.', 1],
  [false, '2025-03-11', '', 'Tuesday, 11.03.', 2],
  [false, '2025-03-08', '', 'OVERDUE', -1],
  [false, '2025-03-01', '2025-03-10', 'Monday, 10.03.', 1],
  [false, '2025-03-01', '2025-04-01', 'DATE_AND_TIME.TODAY, 12.03.', 3],
])('the agenda of a Wednesday noon (from today: %s) puts %s to %s under "%s"', (fromToday, start, end, title, sortOrder) => {
  const now = moment('2025-03-12T12:00');
  // The fake translator returns the id itself, which is why the expected titles contain
  // translation ids.
  const context = { range: getAgendaRange(fromToday, now), now, dateFormat: 'DD.MM.', translate: (id: string) => id };
  expect(getDayGroup(moment(start), moment(end || start), context)).toEqual({ id: title, title, sortOrder });
});

it('getNextOrder reverses the order only for the current field', () => {
  const ascending = getNextOrder(null, 'date');
  const descending = getNextOrder(ascending, 'date');
  expect([descending, getNextOrder(descending, 'date'), getNextOrder(ascending, 'title')].map(({ direction }) => direction)).toEqual([
    'desc',
    'asc',
    'asc',
  ]);
});

it('countGrantees counts each user and group once, and no public link', () => {
  expect(countGrantees([{ userId: 1 }, { userId: 1 }, { groupId: 1 }, {}])).toBe(2);
});

it('a new calendar gets the least used colour, and the count includes hidden calendars separately', () => {
  const [first, second] = categoryColors.map(({ colorHex }) => colorHex);
  const allOnce = Object.fromEntries(categoryColors.map(({ colorHex }) => [colorHex, 1]));
  // With no counts, the first colour wins. Once it is used, the unused second one does, and if all
  // are used equally, it is the first again.
  expect([undefined, { [first]: 1 }, allOnce].map(getLeastUsedColor)).toEqual([first, second, first]);
  const count = (calendars: { visible?: boolean }[]) => getCountText(calendars, (_id, values) => Object.values(values).join());
  // A calendar without `visible` counts as visible, so one hidden calendar out of three gives
  // "2/3".
  expect([count([]), count([{}, { visible: true }, { visible: false }])]).toEqual(['0,0', '3,2/3']);
});

it('the board sorts a dropped card between its neighbours, even if their sort orders are strings', () => {
  const at = (sortOrder: string) => ({ sortOrder }) as unknown as ListEntry;
  const places = [
    [at('10'), at('11')],
    [at('7'), undefined],
    [undefined, at('3')],
    [undefined, undefined],
  ];
  // Between two cards the mean is taken, (10 + 11) / 2 = 10.5. At the end it is 7 + 1 = 8, at the
  // start 3 - 1 = 2, and in an empty column 1.
  expect(places.map(([previous, next]) => getSortOrderBetween(previous, next))).toEqual([10.5, 8, 2, 1]);
});

it.each([
  ['to a third person', [1, 2], 1, [3], [3, 2]],
  ['to the other person', [1, 2], 1, [2], [2]],
  ['to "Unassigned"', [1, 2], 1, [], [2]],
  ['from "Unassigned"', [], Number.NaN, [3], [3]],
  ['after somebody else has replaced the person', [2], 1, [3], [2, 3]],
])('a card moved %s keeps the other people', (_move, userIds, former, target, result) => {
  // The new person takes the place of the former one, as in [1, 2] to [3, 2]. If the former one is
  // no longer there, the new one is appended, as in [2] to [2, 3].
  expect(replacePerson(userIds, former, target)).toEqual(result);
});

it('the board shows sorted columns first, and orders secondary groups and their entries', () => {
  const columns = ['a', 'b', 'c', 'd'].map((key) => ({ key, name: key }));
  // Column b is hidden and stays so although it is among the sorted ones. Column d comes first,
  // and the rest keep their order.
  expect(getVisibleColumns(columns, ['b'], ['d', 'b']).map(({ key }) => key)).toEqual(['d', 'a', 'c']);

  const entries = [
    ['x', '10'],
    ['y', '1'],
    ['x', '9'],
  ].map(([uuid, sortOrder]) => ({ uuid, sortOrder }) as unknown as ListEntry);
  const groups = toSecondaryGroups(entries, ({ uuid }) => ({ key: uuid, title: uuid, sortOrder: uuid === 'y' ? -2 : 0 }));
  // Group y comes first because -2 is less than 0. Within x, 9 precedes 10, which a comparison as
  // strings would reverse.
  expect(groups.map(({ key, listEntries }) => `${key} ${listEntries.map(({ sortOrder }) => sortOrder)}`)).toEqual(['y 1', 'x 9,10']);
});
