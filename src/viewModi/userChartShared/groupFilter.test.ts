import { afterEach, expect, test, vi } from 'vitest';
import { moment } from '../../shared/dateTime';
import { ELEMENT_CATEGORIES } from '../../shared/records';
import { makeElement, makeEntry } from '../../shared/testing/listFixture';
import { filterListEntries } from '../../shared/utils/filterEntries';
import { getVirtualTermsForGroup } from './groupFilter';
import { type ChartElement, type ChartGroup, dateGroups, getDateGroupKey } from './grouping';

afterEach(() => void vi.useRealTimers());

test('the filter of a date group finds an entry of several days in the group that counts it, and nowhere else', () => {
  vi.useFakeTimers({ now: new Date(2026, 9, 14, 15) });
  const today = moment().startOf('day');
  const field = makeElement('Date');
  const due = { key: 'due', kind: 'date' } as ChartElement;
  const spans: [string | null, string?][] = [
    [null],
    ['2026-10-13'],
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
    expect(found, `${date} to ${endDate}`).toEqual([getDateGroupKey(date, today)]);
  }
});
