/*
 * Runs the grouping and the functions that turn its groups into rows, table cells and arcs on the
 * same three entries. `groupingBy` creates a grouping with fixed lookups for the chosen measure,
 * and the expected numbers follow from `entries`. The array `asked` is shared and never emptied,
 * so the first test needs to run before the others that group by people.
 */
import { expect, test } from 'vitest';
import { moment } from '../../shared/dateTime';
import type { List } from '../../shared/records';
import { buildBarChartTable } from '../userGroupedBarChart/csvTable';
import { getGroupColors, getVisibleRows } from '../userGroupedBarChart/rows';
import { colorByLevel, findArcsOnPath, getOptionsForGroupBy, layOutSunburst } from '../userGroupedPieChart/sunburst';
import { allCollapsed, allExpanded, togglePathCollapsed } from './collapseState';
import { formulaStart } from './csvFormulas';
import {
  type ChartElement,
  type ChartGroup,
  getDateGroupKey,
  makeGrouping,
  NO_VALUE_KEY,
  naturalOrder,
  type VirtualEntry,
} from './grouping';

const element = (key: string, kind: ChartElement['kind'], more?: object): ChartElement => ({
  key,
  kind,
  name: key,
  iconClassNames: '',
  ...more,
});
const stage = element('stage', 'categories', { categories: ['a', 'b'].map((key) => ({ key, name: key.toUpperCase() })) });
const [people, hours, count] = [element('people', 'persons'), element('hours', 'number'), element('count', 'count')];
const entry = (listId: number, people_persons: number[], hours_number: number | null, stage_categories: (string | null)[]) =>
  ({ uuid: crypto.randomUUID(), listId, people_persons, hours_number, stage_categories }) as VirtualEntry;
/**
 * The first entry has nobody and two categories, the second has three people for one hour, and the
 * third has no hours and begins with an unknown category. Changing one of them alters expected
 * values in several tests.
 */
const entries = [entry(1, [], 1234.5, ['b', 'a']), entry(1, [7, 3, 99], 1, ['a']), entry(2, [7], null, [null, 'a'])];

const asked: number[] = [];
const groupingBy = (aggregateBy: ChartElement, options?: object) =>
  makeGrouping({
    ...options,
    // Other texts come back as their ids, which is why ids appear as names in the expectations.
    translate: (id, values) => (id === 'ENTRIES_COUNT' ? `${(values as { count: number }).count} tasks` : id),
    formatHours: (hours) => `${Number(hours.toFixed(2))}h`,
    today: moment(),
    aggregateBy,
    workloadElement: hours,
    // Person 99 and organization 6 are missing from the lookups below, so the tests also cover
    // unknown people and organizations.
    loadUser: (id) => asked.push(id),
    usersById: { 3: { id: 3, fullname: 'Ada' }, 7: { id: 7, fullname: 'Grace' } },
    listsById: { 1: { name: 'One', workspaceId: 10 } as List, 2: { name: 'Two', workspaceId: 20 } as List },
    workspacesById: { 10: { organizationId: 5 }, 20: { organizationId: 6 } },
    organizationsById: { 5: { name: 'Guild' } },
  });
const keysOf = (groups: ChartGroup[]) => groups.map(({ key }) => key);

test('people share the workload of an entry, but each counts as one entry; ties are sorted by id, then by appearance', () => {
  // Grace is in two entries and comes first. The others have one each, so 3 stands before 99, and
  // the group without a person is last. When entries are counted, the hours in the text are not
  // divided: all three people of the second entry show the full 1h.
  const counted = groupingBy(count).getGroups(entries, people);
  expect(counted.map(({ key, name, aggregationDisplayString }) => [key, name, aggregationDisplayString])).toEqual([
    [7, 'Grace', '1h (2 tasks)'],
    [3, 'Ada', '1h (1 tasks)'],
    [99, 'WIKI_VIEW.UNASSIGNED', '1h (1 tasks)'],
    [NO_VALUE_KEY, 'WIKI_VIEW.UNASSIGNED', '1234.5h (1 tasks)'],
  ]);
  // of somebody who is in no list any more, the name still has to be loaded
  expect(asked).toEqual([99]);
  // When hours are the measure, the single hour is divided by three people, which gives 0.33h for
  // stage 'a'. Grace's other entry has no hours and an unknown category, hence 0h.
  const shared = groupingBy(hours).getGroupsWithSubgroups(entries, [people, stage]);
  expect(shared.find(({ key }) => key === 7)?.subgroups.map(({ titleForSunburst }) => titleForSunburst)).toEqual(['0.33h', '0h']);
});

test('an entry counts only in its first category by default, unknown organizations form one group, and numbers cannot be grouped by', () => {
  const { getGroups } = groupingBy(count);
  // Each stage has one entry, so the order of appearance decides. With `naturalOrder` below, the
  // group without a value comes first, followed by the categories in the order of the field.
  expect(keysOf(getGroups(entries, stage))).toEqual(['b', 'a', NO_VALUE_KEY]);
  expect(keysOf(getGroups(entries, stage, naturalOrder))).toEqual([NO_VALUE_KEY, 'a', 'b']);
  // List 1 leads through workspace 10 to organization 5. List 2 leads to organization 6, which is
  // not in the lookups.
  expect(getGroups(entries, element('organizationId', 'organization')).map(({ name }) => name)).toEqual(['Guild', 'ERRORS.NOT_FOUND.NAME']);
  expect(() => getGroups(entries, hours)).toThrow('Group by not supported');
  // The hours of an entry are now divided among its categories: 1234.5 / 2 = 617.25 for both 'a'
  // and 'b', and 'a' gets 1 more from the second entry.
  const inEach = groupingBy(hours, { countsEveryCategory: true }).getGroups(entries, stage);
  expect(inEach.map(({ key, titleForSunburst }) => [key, titleForSunburst])).toEqual([
    ['a', '618.25h'],
    ['b', '617.25h'],
    [NO_VALUE_KEY, '0h'],
  ]);
});

// The end decides whether something is overdue, so an entry that began on 1 October and ends on 30
// October is not. The seven days include today, so 20 October belongs to them until its last
// minute and 21 October does not.
test.each([
  [null, null, 'UNSCHEDULED'],
  ['2026-10-13', null, 'OVERDUE'],
  ['2026-10-01', '2026-10-13', 'OVERDUE'],
  ['2026-10-01', '2026-10-30', 'DUE_THIS_WEEK'],
  ['2026-10-14', null, 'DUE_THIS_WEEK'],
  ['2026-10-20T23:59:00', null, 'DUE_THIS_WEEK'],
  ['2026-10-21', null, 'FUTURE'],
])('seen from Wednesday 14 October, %s to %s is %s', (date, endDate, key) => {
  expect(getDateGroupKey(date, endDate, moment('2026-10-14'))).toBe(key);
});

test('bars are coloured by position, and rows with the same name are collapsed separately', () => {
  const grouping = groupingBy(count);
  const groups = grouping.getGroups(entries, stage, naturalOrder);
  // The colours are spread evenly between two ends. The second is the middle of the others, for
  // example (90 + 252) / 2 = 171 for red. A single group gets the first colour.
  expect([...getGroupColors(groups).values()]).toEqual(['rgb(90, 120, 240)', 'rgb(171, 146, 211)', 'rgb(252, 171, 182)']);
  expect([...getGroupColors(groups.slice(0, 1)).values()]).toEqual(['rgb(90, 120, 240)']);

  const tree = grouping.getGroupsWithSubgroups(entries, [people, stage, element('listId', 'list')]);
  expect(getVisibleRows(tree, allCollapsed)).toHaveLength(4);
  // Only the row 'a' below person 7 is collapsed. It stays visible while its list disappears, and
  // the rows 'a' of persons 3 and 99 keep theirs, because the state belongs to the whole path.
  const paths = getVisibleRows(tree, togglePathCollapsed(allExpanded, [7, 'a'])).map(({ path }) => path.join('/'));
  expect(paths.filter((path) => path.includes('/a'))).toEqual(['7/a', '3/a', '3/a/1', '99/a', '99/a/1']);
});

test('the CSV table uses the decimal format of the user, and only escapes formulas', () => {
  const { getGroups, getGroupsWithSubgroups, getTotals } = groupingBy(count);
  const build = (virtualEntries: VirtualEntry[]) =>
    buildBarChartTable(
      {
        getGroups: (parameters) => getGroups(parameters.entries, stage),
        groupsWithSubgroups: getGroupsWithSubgroups(virtualEntries, [people, stage]),
        virtualEntries,
        dataForAllEntries: getTotals(virtualEntries),
        selectedGroupByOptions: [people, stage],
      },
      () => 'x',
      'de-DE',
    );
  expect(build([]).data).toEqual([['x', '', '0', '0']]);
  // The totals are 3 entries and 1234.5 + 1 = 1235.5 hours. Pairs of count and hours follow for
  // each stage: 1 and 1 for 'a', 1 and 1234.5 for 'b', 1 and 0 without a stage.
  expect(build(entries).data[0]).toEqual(['x', '', '3', '1235,5', '1', '1', '1', '1234,5', '1', '0']);
  // Negative numbers pass with separators and with the `h` of hours. A lone minus passes too,
  // because the pattern requires another character after it.
  expect(['=1+1', '-2+3', '@a', '-1.234,5', '-2.5h', '-'].filter((cell) => formulaStart.test(cell))).toEqual(['=1+1', '-2+3', '@a']);
});

test('the sunburst has rings of equal area, starts with the largest group, and omits arcs that are too small to see', () => {
  const tree = (aggregateBy: ChartElement, levels: ChartElement[], members = entries) =>
    colorByLevel(groupingBy(aggregateBy).getGroupsWithSubgroups(members, levels, naturalOrder), levels);
  const lists = element('listId', 'list');
  // List 2 has three of the four entries, so its arc comes first and covers three quarters of the
  // circle, which is 1.5π.
  const [larger, smaller] = layOutSunburst(tree(count, [lists], [entries[0], entries[2], entries[2], entries[2]]));
  expect([larger.groups[0].name, larger.angles, smaller.angles[1]]).toEqual(['Two', [0, 1.5 * Math.PI], 2 * Math.PI]);
  // 300 / √2 is 212.13, so the area inside this radius equals that of a ring from there to 300.
  // The expected outer radius is 1 less.
  expect(larger.radii.map((radius) => radius.toFixed(2))).toEqual(['212.13', '299.00']);
  // List 2 has no hours, so its arc would have no width and is left out. If the total is 0, as in
  // the next line, no arcs remain.
  expect(layOutSunburst(tree(hours, [lists]))).toHaveLength(1);
  expect(layOutSunburst(tree(hours, [lists], [entries[2]]))).toEqual([]);

  const groups = tree(count, [stage, lists]);
  // The lightness runs from 40% to 80% over the three groups of the first level. The next level
  // has the hue 220 and starts at 40% again.
  expect(groups.map(({ colorHex }) => colorHex)).toEqual(['hsl(200 80% 40%)', 'hsl(200 80% 60%)', 'hsl(200 80% 80%)']);
  // a selection made before the entries changed still finds its groups
  const [, stale] = tree(count, [stage, lists]);
  // `stale` comes from a second tree, so it is a different object with the same key. The lookup
  // would fail if it compared objects instead of keys.
  expect(getOptionsForGroupBy(groups, [stale], 1).map(({ colorHex }) => colorHex)).toEqual(['hsl(220 80% 40%)']);
  // There are only two levels, so nothing can be offered at index 2.
  expect(getOptionsForGroupBy(groups, [stale], 2)).toEqual([]);
  // The keys of arcs are paths in JSON, in which the list id 1 stays a number without quotes.
  expect(findArcsOnPath(layOutSunburst(groups), [stale, stale.subgroups[0]]).map(({ key }) => key)).toEqual(['["a"]', '["a",1]']);
});
