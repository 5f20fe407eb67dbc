import { expect, test } from 'vitest';
import type { ListEntry } from '../../src/shared/records';
import { makeElement } from '../../src/shared/testing/listFixture';
import { makeDaysReader, makeSpanFinder } from './calendarDays';

const element = makeElement('Date');
const span = { dateFrom: '2024-03-10T12:00:00.000Z', dateTo: '2024-03-12T12:00:00.000Z' };

test.each([
  [{}, 0],
  [{ date: '2024-03-11' }, 1],
  [{ date: '2024-03-08' }, 0],
  [{ date: '2024-04-01' }, 0],
  [{ date: '2020-01-01', endDate: '2024-03-11' }, 2],
  [{ date: '2020-01-01', endDate: '2020-02-01' }, 0],
  [{ date: '2024-01-12', duration: '2 month' }, 2],
  [{ date: '2004-03-12', duration: '20 year' }, 2],
  [{ date: '2024-01-12', duration: '1 month' }, 0],
])('an entry with %j is on %i days of a period', (values, count) => {
  const entry = Object.fromEntries(Object.entries(values).map(([suffix, value]) => [`${element.uuid}_${suffix}`, value]));
  const found = makeSpanFinder(element, [entry as unknown as ListEntry])(span);
  expect(found.flatMap(makeDaysReader(element, span, null))).toHaveLength(count);
});
