/*
 * Checks the grouping functions on small hand-made entries, without a store or a screen. The
 * helper group turns a record of field values into entries and groups them, and read shortens the
 * result to one string per group, so that an expectation shows headings, children and their order
 * at once.
 */
import { expect, test } from 'vitest';
import type { ListElement, ListEntry } from '../../shared/records';
import type { WikiGroup } from './contracts';
import { countGroups, filterGroups, findCandidates, groupEntries, keyByUuid, limitLinks } from './grouping';

const predefinedCategories = [
  { id: 3, name: 'Loans', sortOrder: 2 },
  { id: 5, name: 'Press', sortOrder: 1 },
];
/**
 * The field has the uuid "f", which is why the values of the entries below start with "f_".
 */
const listElement = { uuid: 'f', elementData: { predefinedCategories } } as ListElement;
/**
 * The uuid doubles as the title, so "Ant" or "1st" below is both.
 */
const texts = { getDisplayString: ({ uuid }: ListEntry) => uuid, noCategory: 'None', unassigned: 'Nobody' };
const users = [1, 2].map((id) => ({ id, displayname: `User ${id}` }));
/**
 * The references are out of order and include an entry that does not exist. The paths put A1
 * before A2, and "gone" is dropped.
 */
const tree = {
  B: { f_path: '2' },
  A: { f_path: '1', f_references: ['A2', 'A1', 'gone'] },
  A1: { f_path: '1.1' },
  A2: { f_path: '1.2' },
};

function group(categoryName: string, entries: Record<string, object>) {
  const listEntries = Object.entries(entries).map(([uuid, values]) => ({ uuid, ...values }) as ListEntry);
  return groupEntries({ listEntries, listElement, sortingHandler: { functions: [], directions: [] } }, categoryName, texts);
}
const read = (groups: WikiGroup[]) =>
  groups.map(({ groupName, children }) => `${groupName}: ${children.map(({ uuid }) => uuid).join(' ')}`);

// The groups of b and c both have the sort order 1 + 2 = 3 and keep their former order. The ID 9
// is unknown, so its group has no name and comes last.
test.each<[string, Record<string, object>, string[]]>([
  [
    'Categories',
    { a: { f_categories: [9] }, b: { f_categories: [5, 3] }, c: { f_categories: [3, 5] }, d: { f_categories: [3] }, e: {} },
    ['None: e', 'Loans: d', 'Press, Loans: b', 'Loans, Press: c', ': a'],
  ],
  [
    'Persons',
    { a: {}, b: { f_persons: [2, 1], f_persons_sort: users }, c: { f_persons: [2], f_persons_sort: users } },
    ['User 2: c', 'Nobody: a', 'User 2, User 1: b'],
  ],
  ['Textfield', { apple: {}, '😀 hi': {}, Ant: {}, '1st': {} }, ['1: 1st', 'A: Ant', 'A: apple', '😀: 😀 hi']],
  ['Subentries', tree, ['B: ', 'A: A1 A2']],
  ['Date', { a: {}, b: {} }, [': a b']],
])('entries are grouped by a field of the type %s', (categoryName, entries, expected) => {
  expect(read(group(categoryName, entries))).toEqual(expected);
});

test('a search finds pages at any depth, and shows them below their group', () => {
  // The page "deep" refers back to A, so the search would not end if it followed loops.
  const entries = { ...tree, A1: { f_path: '1.1', f_references: ['deep'] }, deep: { f_path: '1.1.1', f_references: ['A'] } };
  const byUuid = keyByUuid(Object.entries(entries).map(([uuid, values]) => ({ uuid, ...values }) as unknown as ListEntry));
  const groups = filterGroups(
    group('Subentries', entries),
    ({ uuid }) => ['deep', 'A2'].includes(uuid),
    (given) => findCandidates(given, listElement, byUuid),
  );
  expect(read(groups)).toEqual(['B: ', 'A: deep A2']);
  // B has no matching page and does not match itself, so one of two groups is left.
  expect(countGroups(groups)).toEqual({ total: 2, filtered: 1 });
});

test('if there are many links, the first ones and all up to the current page are shown', () => {
  const link = (uuid: string) => ({ uuid, title: uuid, href: '' });
  const groups = ['a', 'b', 'c'].map((id) => ({ id, title: id, link: link(id), children: [1, 2, 3].map((index) => link(id + index)) }));
  const show = (limit: number, current?: string) =>
    limitLinks(groups, limit, current).flatMap(({ id, children }) => [id, ...children.map(({ uuid }) => uuid)]);
  expect(show(2)).toEqual(['a', 'a1']);
  // The page b1 is the sixth link, which raises the limit from 2 to 6.
  expect(show(2, 'b1')).toEqual(['a', 'a1', 'a2', 'a3', 'b', 'b1']);
  // Three groups with three children each make 3 * 4 = 12 links, fewer than the limit.
  expect(show(100)).toHaveLength(12);
});

test('a filter keeps a group that matches itself or has a matching child', () => {
  const countMatches = (uuid: string) => countGroups(filterGroups(group('Subentries', tree), (entry) => entry.uuid === uuid));
  // B matches itself, A2 is a child of A, and "other" occurs nowhere.
  expect(['B', 'A2', 'other'].map((uuid) => countMatches(uuid).filtered)).toEqual([1, 1, 0]);
});
