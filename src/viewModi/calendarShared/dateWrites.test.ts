/*
 * Checks which fields are written when an event is dragged in a day grid, from the entries panel
 * or in the time grid. Each table row starts from stored date parts, which `write` reads back from
 * an entry, passes to the drop function under test and turns into an update. The time grid tests
 * also replay a pointer path, because the result depends on the positions in between. Dates lie in
 * March 2026 in a zone with a clock change, so that local time and elapsed time can differ.
 */
import { mapKeys } from 'lodash-es';
import { describe, expect, test } from 'vitest';
import { moment } from '../../shared/dateTime';
import { type DateChanges, getDayDropChanges, getPanelDropChanges, readStoredDate, type ScheduledDate, toUpdate } from './dateWrites';
import { type DayDrag, dragToDay } from './dayDrag';
import { toDayNumber } from './days';
import { type DateParts, dateElement, inTimeZone, makeEntry, makeEvent } from './testing/fixtures';
import {
  DRAG_MODES,
  EVENT_TYPES,
  type GridPointer,
  getDropChanges,
  makeNewSlot,
  type TimeGridDragMode,
  updateOverlay,
} from './timeGrid/drag';
import { layOutTimeGrid, type Slot } from './timeGrid/geometry';

// the clocks go forward on Sunday, 8 March 2026
inTimeZone('America/New_York');
const day = (date: number) => `2026-03-${String(date).padStart(2, '0')}`;
/**
 * Formats with the local offset, so a time on 7 March ends in -05:00 and an afternoon on 8 March
 * in -04:00.
 */
const at = (date: number, time: string) => moment(`${day(date)} ${time}`).format();
const timed = (date: number, from: string, to: string) => ({ date: at(date, from), endDate: at(date, to), hasTime: true });

/**
 * Runs a stored value through a drop function and returns the update with the "when_" prefix
 * removed from its keys. Null means that the drop writes nothing.
 */
function write(value: DateParts, getChanges: (stored: ScheduledDate) => DateChanges | null) {
  const stored = readStoredDate(makeEntry(value), dateElement) as ScheduledDate;
  const changes = getChanges(stored);
  return changes && mapKeys(toUpdate(stored, changes, dateElement), (_value, key) => key.replace('when_', ''));
}

// The number is the distance in days. A key that is missing from the expected update stays
// unwritten, while null clears the field. Three days from the 6th end on the 8th, so stretching by
// 2 gives an end on the 10th. On 8 March 02:30 does not exist and becomes 03:30; the end then has
// to be 04:00 to keep the 30 minutes, as 03:00 would lie before the start.
test.each<[string, DateParts, 'move' | 'expandLeft' | 'expandRight', number, object]>([
  [
    'a move keeps the local time across the clock change',
    timed(7, '14:30', '15:30'),
    'move',
    1,
    { date: '2026-03-08T14:30:00-04:00', endDate: '2026-03-08T15:30:00-04:00' },
  ],
  [
    'a move into the skipped hour keeps the length',
    timed(7, '02:30', '03:00'),
    'move',
    1,
    { date: at(8, '03:30'), endDate: at(8, '04:00') },
  ],
  ['a move leaves a duration alone and a day a day', { date: day(6), duration: '3 day' }, 'move', 2, { date: day(8) }],
  ['stretching replaces a duration by an end', { date: day(6), duration: '3 day' }, 'expandRight', 2, { endDate: day(10), duration: null }],
  [
    'stretching ignores an end that a duration overrides',
    { date: day(6), endDate: day(20), duration: '1 day' },
    'expandRight',
    1,
    { endDate: day(7), duration: null },
  ],
  [
    'stretching a single day to the left keeps its last day',
    { date: day(6) },
    'expandLeft',
    -2,
    { date: day(4), endDate: day(6), duration: null },
  ],
  [
    'stretching a timed event keeps the time at which it ends',
    { date: at(5, '14:30'), duration: '1 hour', hasTime: true },
    'expandRight',
    2,
    { endDate: at(7, '15:30'), duration: null },
  ],
  [
    'stretching a moment to the left keeps its time',
    { date: at(5, '14:30'), hasTime: true },
    'expandLeft',
    -1,
    { date: at(4, '14:30'), endDate: at(5, '14:30'), duration: null },
  ],
  ['an open end stays', { date: day(5), endDate: '9999-12-31' }, 'move', 2, { date: day(7), endDate: '9999-12-31' }],
  [
    'an end before the start is cleared',
    { date: at(5, '14:30'), endDate: at(7, '10:00'), hasTime: true },
    'expandLeft',
    2,
    { date: at(7, '14:30'), endDate: null },
  ],
])('day grids: %s', (_name, value, dragMode, days, update) => {
  expect(write(value, (stored) => getDayDropChanges(stored, dragMode, days))).toEqual(update);
});

test('dragToDay does not let an edge pass the opposite one', () => {
  const days = { start: 2, end: 4 };
  const drag = { dragMode: 'expandRight', originDayIndex: 4, currentDayIndex: 4, originDays: days, currentDays: days } as DayDrag;
  // Index 3 shortens the days to 2 to 3. Index 1 would put the end before the start at 2, so that
  // step leaves the drag as it was.
  expect([3, 1].reduce(dragToDay, drag)).toMatchObject({ currentDayIndex: 3, currentDays: { start: 2, end: 3 } });
});

// The third column is the minute of the day at the drop, or undefined for a drop on the day
// itself; 607 is 10:07. An entry from the 3rd to the 5th that lands on the 8th moves by 5 days, so
// its end becomes the 10th, whereas an end on the 20th needs no change.
test.each<[string, DateParts, number | undefined, object]>([
  ['an undated entry gets a whole day', {}, undefined, { date: day(8), hasTime: false }],
  ['a dated entry keeps its time', { date: at(3, '14:30'), hasTime: true }, undefined, { date: at(8, '14:30') }],
  ['the hour area sets the time, unsnapped', {}, 607, { date: at(8, '10:07'), hasTime: true }],
  ['an end that stays after the start is untouched', { date: day(3), endDate: day(20) }, undefined, { date: day(8) }],
  ['an end that would lie before the start moves along', { date: day(3), endDate: day(5) }, undefined, { date: day(8), endDate: day(10) }],
  ['the old end of an undated entry is cleared', { endDate: day(5) }, undefined, { date: day(8), hasTime: false, endDate: null }],
])('entries panel: %s', (_name, value, minute, update) => {
  expect(write(value, (stored) => getPanelDropChanges(stored, moment(day(8)), minute))).toEqual(update);
});

describe('time grid', () => {
  const firstDate = moment(day(1));
  const columnWidth = 100;
  // One unit of y is one minute, so 600 means 10:00, and the column index counts from 1 March as
  // 0.
  const inHours = (date: number, y: number): GridPointer => ({ x: 0, y, dayIndex: date - 1, eventType: EVENT_TYPES.singleDay });
  // The negative y lies above the hours, in the all-day area.
  const allDay = (date: number): GridPointer => ({ ...inHours(date, -15), eventType: EVENT_TYPES.multiDay });
  const { move, expandUp, expandDown, expandLeft, expandRight, newEvent } = DRAG_MODES;

  // Feeds each pointer position after the origin to `updateOverlay` together with the previous
  // overlay. An invalid position can therefore fall back to the last valid one, which a single
  // call with the final position could not show.
  const follow = (dragMode: TimeGridDragMode, draggedEvent: Slot, [origin, ...path]: GridPointer[]) =>
    path.reduce((overlay, current) => updateOverlay(overlay, { dragMode, draggedEvent, origin, current }, columnWidth), draggedEvent);

  // In the first row the pointer goes from 600 to 645 and five columns to the right, so 10:07 on
  // the 3rd becomes 10:52 on the 8th, and the real length of 10 minutes is kept. For the bottom
  // edge, 630 is valid, but 600 would leave no length, so the end stays at 10:30.
  test.each<[string, DateParts, TimeGridDragMode, GridPointer[], object | null]>([
    [
      'a move keeps odd minutes and the real length',
      timed(3, '10:07', '10:17'),
      move,
      [inHours(3, 600), inHours(8, 645)],
      timed(8, '10:52', '11:02'),
    ],
    ['a move back to the start writes nothing', timed(3, '10:00', '11:00'), move, [inHours(3, 600), allDay(4), inHours(3, 600)], null],
    [
      'an all-day event gets an hour',
      { date: day(3), duration: '2 day' },
      move,
      [allDay(4), inHours(8, 840)],
      { ...timed(8, '14:00', '15:00'), duration: null },
    ],
    [
      'an all-day event without an end gets none',
      { date: day(3) },
      move,
      [allDay(3), inHours(8, 840)],
      { date: at(8, '14:00'), hasTime: true },
    ],
    [
      'a timed event becomes a day in the all-day area, which is the same day in every time zone',
      timed(3, '10:00', '11:00'),
      move,
      [inHours(3, 600), allDay(4)],
      { date: day(4), endDate: null, duration: null, hasTime: false },
    ],
    [
      'an event until midnight stays one day long there',
      { date: at(3, '22:00'), endDate: at(4, '00:00'), hasTime: true },
      move,
      [inHours(3, 1320), allDay(3)],
      { date: day(3), endDate: null, duration: null, hasTime: false },
    ],
    [
      'the bottom edge keeps its last valid position',
      timed(3, '10:00', '11:00'),
      expandDown,
      [inHours(3, 660), inHours(3, 630), inHours(3, 600)],
      { endDate: at(3, '10:30') },
    ],
    [
      'the bottom edge stops at midnight',
      timed(8, '01:00', '11:00'),
      expandDown,
      [inHours(8, 660), inHours(8, 1500)],
      { endDate: at(9, '00:00') },
    ],
    [
      'the top edge turns a duration into its real end',
      { date: at(3, '10:00'), duration: '10 minute', hasTime: true },
      expandUp,
      [inHours(3, 600), inHours(3, 540)],
      { date: at(3, '09:00'), endDate: at(3, '10:10'), duration: null },
    ],
    [
      'the right edge keeps the time of the end',
      { date: at(2, '09:00'), endDate: at(3, '17:00'), hasTime: true },
      expandRight,
      [allDay(3), allDay(9)],
      { endDate: at(9, '17:00') },
    ],
    [
      'the right edge moves an end at midnight',
      { date: at(2, '00:00'), endDate: at(4, '00:00'), hasTime: true },
      expandRight,
      [allDay(3), allDay(5)],
      { endDate: at(6, '00:00') },
    ],
    [
      'the left edge gives a single day an end',
      { date: day(4) },
      expandLeft,
      [allDay(4), allDay(2)],
      { date: day(2), endDate: day(4), duration: null },
    ],
  ])('%s', (_name, value, dragMode, path, update) => {
    const layout = layOutTimeGrid([makeEvent(value)], toDayNumber(firstDate), columnWidth);
    // The layout puts the event into one of two lists, depending on whether it belongs to the
    // hours or the all-day area, so the first of both together is the event of this row.
    const [draggedEvent] = [...layout.singleDayEvents, ...layout.multiDayEvents];
    // The drag itself knows only the first and the last position; what happened in between reaches
    // `getDropChanges` through the overlay.
    const drag = { dragMode, draggedEvent, origin: path[0], current: path[path.length - 1] };
    expect(
      write(value, (stored) => getDropChanges(stored, drag, follow(dragMode, draggedEvent, path), { firstDate, columnWidth })),
    ).toEqual(update);
  });

  // Drawing upwards to 480 makes the origin at 540 the end of the slot. A pointer at 555 lies
  // between two half hours, and the slot extends to 570.
  test.each([
    [630, 540, 630],
    [480, 480, 540],
    [555, 540, 570],
  ])('drawing from minute 540 to %i covers %i to %i', (y, startY, endY) => {
    const origin = inHours(3, 540);
    // The pointer ends in the column of the 4th, but the slot stays in the column where drawing
    // began: index 2 times a width of 100 gives 200.
    expect(follow(newEvent, makeNewSlot(origin, columnWidth), [origin, inHours(4, y)])).toMatchObject({ startY, endY, startX: 200 });
  });
});
