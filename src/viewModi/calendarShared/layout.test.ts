/*
 * Checks the pure layout calculations of the calendar screens with small numbers: columns for
 * overlapping events, rows for bars that span days, the geometry of the time grid and the preview
 * of a stretched event. Most cases build events around the week of Monday, 2 March 2026, in which
 * New York changes its clocks on the Sunday. Expected positions are pixels or indexes, so a column
 * width of 100 makes the day readable from the x value.
 */
import { describe, expect, test } from 'vitest';
import { moment } from '../../shared/dateTime';
import { toDayNumber } from './days';
import { transformMultiDayEvents, transformSingleDayEvents } from './eventLayout';
import { getEdgePreview, type MonthDrag } from './month/monthGestures';
import { inTimeZone, makeEvent } from './testing/fixtures';
import { countRowsInViewport, getColumns, getHourLabel, layOutTimeGrid } from './timeGrid/geometry';
import { layOutWeek } from './weekLayout';

inTimeZone('America/New_York');
const monday = toDayNumber(moment('2026-03-02'));

// Events are given as start-end and expected as start@column/number of columns. In the second case
// 645-690 gets column 2, although the event in column 1 has ended at 630, and this widens the
// group to three columns.
test.each([
  ['a freed column is used again', '540-600 570-630 615-660', '540@0/2 570@1/2 615@0/2'],
  ['only the last layer is consulted', '540-600 570-630 615-660 645-690', '540@0/3 570@1/3 645@2/3 615@0/3'],
  ['a layer can start in a later column', '540-720 550-600 610-640', '540@0/2 550@1/2 610@1/2'],
  ['touching events share a column', '600-660 540-600', '540@0/1 600@0/1'],
  ['groups have their own widths', '540-600 550-600 630-660', '540@0/2 550@1/2 630@0/1'],
])('transformSingleDayEvents: %s', (_name, given, expected) => {
  // The slices rely on start values of exactly three digits.
  const events = given.split(' ').map((text) => ({ startY: Number(text.slice(0, 3)), endY: Number(text.slice(4)) }));
  const placed = transformSingleDayEvents(events);
  // Turns a width back into a column count, so 50 percent reads as 2. Rounding absorbs the
  // fraction of a third.
  expect(
    placed.map(({ startY, columnIndex, widthPercentage }) => `${startY}@${columnIndex}/${Math.round(100 / widthPercentage)}`).join(' '),
  ).toBe(expected);
});

test('transformMultiDayEvents stacks the longest first and fills gaps', () => {
  const spans = { D: [0, 100], C: [300, 400], B: [200, 400], A: [0, 300] };
  const placed = transformMultiDayEvents(Object.entries(spans).map(([name, [startX, endX]]) => ({ name, startX, endX })));
  // A (300 long) takes row 0 and B (200) overlaps it, so B goes to row 1. D fits in row 1 before B
  // starts at 200, and C fits in row 0 because A ends at 300: touching edges do not collide.
  expect(placed.map(({ name, rowIndex }) => name + rowIndex)).toEqual(['A0', 'B1', 'D1', 'C0']);
});

describe('layOutWeek', () => {
  test('packs bars so that those sharing a day never share a row, and cuts them at the week', () => {
    const spans = [
      ['02-28', '03-04'],
      ['03-04', '03-06'],
      ['03-05', '03-10'],
      ['03-20', '03-22'],
    ];
    const { bars, maxRowPerDayIndex } = layOutWeek(
      spans.map(([from, to]) => makeEvent({ date: `2026-${from}`, endDate: `2026-${to}` })),
      monday,
    );
    // The first bar starts on 28 February, two days before Monday, hence -2. The third would end
    // at index 8 and is cut to 6. The event of 20 March yields no bar, and the array must match in
    // length.
    expect(bars).toMatchObject([
      { rowIndex: 0, originalStartDayIndex: -2, startDayIndex: 0, startsInCurrentWeek: false, endsInCurrentWeek: true },
      { rowIndex: 1 },
      { rowIndex: 0, endDayIndex: 6, endsInCurrentWeek: false },
    ]);
    // These are row counts, not row indexes: Wednesday to Friday need two rows, the other days
    // one.
    expect(maxRowPerDayIndex).toEqual([1, 1, 2, 2, 2, 1, 1]);
  });

  test('orders the events of a day by time, also one that ends at midnight', () => {
    const [late, early, night] = [
      ['17:00', '08T18:00'],
      ['09:00', '08T17:00'],
      ['22:00', '09T00:00'],
    ].map(([from, to]) => makeEvent({ date: `2026-03-08T${from}`, endDate: `2026-03-${to}`, hasTime: true }));
    const layout = layOutWeek([late, early, night], monday);
    // Index 6 is Sunday, 8 March. The event ending at 0:00 on the 9th still belongs to this day
    // alone and so does not become a bar.
    expect(layout.singleDayEvents[6]).toEqual([early, late, night]);
    expect(layout.bars).toEqual([]);
  });
});

describe('the time grid', () => {
  // At 1000 pixels the width is 1000 / 7 rounded down to a 64th of a pixel, so seven columns take
  // 999.90625 and still fit.
  test.each([
    [900, false, 6, 150],
    [1000, false, 7, 142.84375],
    [100, false, 1, 100],
    [1000, true, 1, 1000],
  ])('%i pixels (day mode: %s) show %i columns of %i', (width, dayMode, numberOfColumns, columnWidth) => {
    expect(getColumns(width, dayMode)).toEqual({ numberOfColumns, columnWidth });
  });

  // One minute is one pixel high. On 8 March, 1:00 to 10:00 spans 540 pixels although only eight
  // hours pass.
  test.each([
    ['a short event is 30 high', '03T10:00', '03T10:10', { startX: 100, startY: 600, endY: 630 }],
    ['wall-clock time counts on the day of a clock change', '08T01:00', '08T10:00', { startX: 600, startY: 60, endY: 600 }],
    ['an end at midnight stays in the hours', '03T22:00', '04T00:00', { isMultiDayEvent: false, endY: 1440 }],
    ['an event past midnight goes to the all-day area', '03T23:00', '04T01:00', { isMultiDayEvent: true, startX: 100, endX: 300 }],
  ])('%s', (_name, from, to, slot) => {
    const layout = layOutTimeGrid([makeEvent({ date: `2026-03-${from}`, endDate: `2026-03-${to}`, hasTime: true })], monday, 100);
    expect([...layout.singleDayEvents, ...layout.multiDayEvents]).toMatchObject([slot]);
  });

  test('only the visible days determine the number of all-day rows', () => {
    const { multiDayEvents } = layOutTimeGrid([makeEvent({ date: '2026-03-03' }), makeEvent({ date: '2026-03-03' })], monday, 100);
    const rowsAt = (currentIndex: number) => countRowsInViewport(multiDayEvents, { columnWidth: 100, currentIndex, numberOfColumns: 1 });
    // Both events lie on day 1, which needs two rows; the empty days beside it still get one.
    expect([0, 1, 2].map(rowsAt)).toEqual([1, 2, 1]);
  });

  test('hour labels follow the time format', () => {
    expect([1, 12, 13].flatMap((hour) => [getHourLabel(hour, 'HH:mm'), getHourLabel(hour, 'h:mm A')]).join()).toBe(
      '01:00,1 AM,12:00,12 PM,13:00,1 PM',
    );
  });
});

test('getEdgePreview draws a bar in every week row that a stretched event would cover', () => {
  const drag = {
    dragMode: 'expandRight',
    originDays: { start: 2, end: 3 },
    currentDays: { start: 2, end: 8 },
    contentX: 160,
    originEventTopPosition: 60,
  };
  // Day 8 is the second day of week 1. Row 0 is filled from day 2 to its right end at 700, and row
  // 1 from 0 to the pointer at 160. Only row 0 held the event at first, so only it keeps the top
  // of 60.
  expect([0, 1, 2].map((weekIndex) => getEdgePreview(drag as MonthDrag, weekIndex, 100))).toEqual([
    { left: 200, width: 500, top: 60, height: 30 },
    { left: 0, width: 160, top: 30, height: 30 },
    null,
  ]);
});
