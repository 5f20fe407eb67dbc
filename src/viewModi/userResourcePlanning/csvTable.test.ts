/*
 * Checks the export table for each unit with one task that crosses a weekend and the turn of the
 * year. The expected cells show how hours are gathered into whole periods, and the rows show the
 * sorting of people.
 */
import { expect, test } from 'vitest';
import { decimalFormats } from '../../shared/constants/formats';
import { moment } from '../../shared/dateTime';
import { toDay, type Unit } from '../timeAxis/days';
import { getWorkloadStatistics } from '../timeAxis/workload';
import { buildWorkloadTable } from './csvTable';

/**
 * With the weekend excluded, the 3 hours fall on Friday and Monday, which gives 1.5 for each side
 * of New Year.
 */
const rules = { excludeSaturdays: true, excludeSundays: true, maxWorkloadPerDayAndUser: 8 };
// from Friday to the Monday after New Year
const timeSpan = { start: toDay(moment('2023-12-29')), end: toDay(moment('2024-01-01')) };
const build = (unit: Unit, from: string, to: string, decimalFormat?: number) =>
  buildWorkloadTable({
    statistics: getWorkloadStatistics([{ uuid: 'a', timeSpan, hours: 3, userIds: [2], isDone: true }], unit, rules),
    users: [{ id: 2, displayname: 'Zoe' }, { id: 1, displayname: 'ada' }, { id: -1 }],
    unit,
    startDate: moment(from),
    endDate: moment(to),
    // This text also becomes the name of the person without a displayname, whose row is expected
    // first although "ada" precedes it alphabetically.
    translate: () => 'Text',
    decimalFormat,
  });

// The ranges start or end in mid-period on purpose: whole periods are still exported. In the last
// case the end precedes the start, which gives no columns.
test.each<[Unit, string, string, string[], string[]]>([
  ['day', '2023-12-31', '2024-01-01', ['31 Dec 2023', '01 Jan 2024'], ['', '1.5h']],
  ['week', '2024-01-05', '2024-01-08', ['31 Dec-06 Jan 2024', '07-13 Jan 2024'], ['1.5h', '']],
  ['month', '2024-01-15', '2024-03-10', ['01-31 Jan 2024', '01-29 Feb 2024', '01-31 Mar 2024'], ['1.5h', '', '']],
  ['quarter', '2023-11-01', '2024-01-01', ['2023/Q4', '2024/Q1'], ['1.5h', '1.5h']],
  ['year', '2023-11-01', '2023-11-01', ['2023'], ['1.5h']],
  ['month', '2024-02-15', '2024-01-15', [], []],
])('by %s from %s to %s', (unit, from, to, headers, cells) => {
  const { fields, data } = build(unit, from, to);
  // The first field is the heading of the name column.
  expect(fields.slice(1)).toEqual(headers);
  expect(data).toEqual([
    ['Text', ...cells.map(() => '')],
    ['ada', ...cells.map(() => '')],
    ['Zoe', ...cells],
  ]);
});

test('hours have the decimal separator of the user', () => {
  expect(build('year', '2023-11-01', '2023-11-01', decimalFormats.DECIMAL_COMMA).data[2]).toEqual(['Zoe', '1,5h']);
});
