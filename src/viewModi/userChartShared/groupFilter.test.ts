/*
 * Checks that the filter of a group finds just the entries that the chart counts in it. Both tests
 * build list entries, run them through `filterListEntries` and compare the result with the
 * grouping rule. The terms name a virtual field, so each test first redirects them to the field of
 * its fixture.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { moment } from '../../shared/dateTime';
import { ELEMENT_CATEGORIES } from '../../shared/records';
import { makeElement, makeEntry } from '../../shared/testing/listFixture';
import { filterListEntries } from '../../shared/utils/filters/filterEntries';
import { getVirtualFilterForGroup, getVirtualTermsForGroup, isCountedIn } from './groupFilter';
import { type ChartElement, type ChartGroup, dateGroups, getDateGroupKey, NO_VALUE_KEY, type VirtualEntry } from './grouping';

afterEach(() => void vi.useRealTimers());

test('the filter of a date group finds an entry of several days in the group that counts it, and nowhere else', () => {
  // Months start at 0, so this is Wednesday 14 October 2026. The term for overdue entries carries
  // no date, so the clock has to agree with the `today` that is passed along.
  vi.useFakeTimers({ now: new Date(2026, 9, 14, 15) });
  const today = moment().startOf('day');
  const field = makeElement('Date');
  const due = { key: 'due', kind: 'date' } as ChartElement;
  // The spans lie around the borders of the groups. The one from 12 to 14 October begins in the
  // past but reaches today, and the one from 20 to 22 October crosses the end of the seven days.
  const spans: [string | null, string?][] = [
    [null],
    ['2026-10-13'],
    ['2026-10-12', '2026-10-13'],
    ['2026-10-12', '2026-10-14'],
    ['2026-10-12', '2026-10-30'],
    ['2026-10-14'],
    ['2026-10-20', '2026-10-22'],
    ['2026-10-21'],
  ];
  for (const [date, endDate] of spans) {
    const listEntries = [makeEntry(1, { [`${field.uuid}_date`]: date, [`${field.uuid}_endDate`]: endDate ?? null })];
    const found = Object.keys(dateGroups).filter((key) => {
      const TERMS = getVirtualTermsForGroup({ key, element: due } as ChartGroup, today).map((term) => ({ ...term, elementId: field.id }));
      const context = { listElementsByUuid: { [field.uuid]: field }, elementcategories: ELEMENT_CATEGORIES, currentUser: null };
      return filterListEntries({ listEntries, filter: { AND: { TERMS } }, ...context }).length > 0;
    });
    // Comparing with an array of one key also fails if two groups find the entry, or none does.
    expect(found, `${date} to ${endDate}`).toEqual([getDateGroupKey(date, endDate, today)]);
  }
});

test('the filter of a category group finds the entries that the group counts, also those with several categories', () => {
  const field = makeElement('Categories');
  const element = { key: 'tags', kind: 'categories' } as ChartElement;
  const chosen = [[1], [1, 2], [2, 1], [3, 1], [2], [], [2, 4, 3]];
  // The index doubles as the id, which leads from a found entry back to `virtualEntries` and
  // `chosen`.
  const listEntries = chosen.map((categories, index) => makeEntry(index, { [`${field.uuid}_categories`]: categories }));
  const virtualEntries = chosen.map((keys) => ({ tags_categories: keys }) as unknown as VirtualEntry);
  const context = { listElementsByUuid: { [field.uuid]: field }, elementcategories: ELEMENT_CATEGORIES, currentUser: null };
  for (const key of [1, 2, 3, 4, NO_VALUE_KEY]) {
    const group = { key, element } as ChartGroup;
    const virtual = getVirtualFilterForGroup(group, virtualEntries, moment());
    // The terms can be nested at different depths, so the key is replaced in the JSON text.
    const filter = JSON.parse(JSON.stringify(virtual).replaceAll('"elementKey":"tags"', `"elementId":${field.id}`));
    // The filter alone finds too much: for key 1 it lists the set [1, 2], which also matches [2,
    // 1]. `isCountedIn` then removes that entry, because its first category is 2.
    const found = filterListEntries({ listEntries, filter, ...context })
      .filter(({ id }) => isCountedIn(group, virtualEntries[id]))
      .map(({ id }) => chosen[id]);
    // The default value assigns the entry without categories to `NO_VALUE_KEY`.
    expect(found, `${key}`).toEqual(chosen.filter(([first = NO_VALUE_KEY]) => first === key));
  }
});
