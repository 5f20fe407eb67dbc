/*
 * Checks the entry table against plain calculations on complete entries. Generated trees are put
 * into a table in random order, and its order, collapsed ancestors and hulls are compared with
 * results found by searching the full list, also after all records are dropped. Further tests
 * follow links while their entries arrive, change and leave, and make sure that a late response
 * does not replace a newer record. Entries are bare objects whose keys join the uuid of a field
 * and the name of a column, such as `date_date`.
 */
import { max, min, range, shuffle } from 'lodash-es';
import { v4 as createUuid } from 'uuid';
import { expect, test } from 'vitest';
import { moment } from '../../shared/dateTime';
import type { ListElement, ListEntry, Uuid } from '../../shared/records';
import { toDay } from '../timeAxis/days';
import { makeEntryTable } from './entryTable';

const field = (uuid: string) => ({ uuid }) as ListElement;
const fields = { tree: field('tree'), date: field('date'), dependencies: field('links') };
const makeTable = () => makeEntryTable(fields);
type Values = Record<string, unknown> & { uuid: Uuid };
const toEntries = (values: readonly Values[]) => values as unknown as ListEntry[];
/**
 * Padding makes the order of the strings match that of the numbers, which `compare` needs for
 * sorting. Counting starts at 1 because the table treats a segment of 0 as missing.
 */
const segment = (index: number) => String(index + 1).padStart(6, '0');
const dayOf = (date: unknown) => toDay(moment(date as string));

/** Makes a tree of three levels: each top entry has up to four children, and each of those has one. */
function makeTree(count: number): Values[] {
  const entries: Values[] = [];
  const add = (parent: Values | undefined, index: number): Values => {
    // Steps of 7 within 28 days give four different dates: the 1st, 8th, 15th and 22nd.
    const day = `2026-03-${String(1 + ((entries.length * 7) % 28)).padStart(2, '0')}`;
    const entry = {
      uuid: createUuid(),
      tree_path: [parent?.tree_path, segment(index)].filter(Boolean).join('.'),
      tree_parents: parent ? [...(parent.tree_parents as Uuid[]), parent.uuid] : [],
      date_date: entries.length % 3 ? day : null,
    };
    entries.push(entry);
    return entry;
  };
  for (const index of range(count)) {
    const top = add(undefined, index);
    // The top entry with index 4 gets four children with one child each, so it adds nine entries
    // in all.
    for (const below of range(index % 5)) add(add(top, below), 0);
  }
  return entries;
}

test('rows, collapsed branches and hulls match those of complete entries after any additions, moves and removals', () => {
  const table = makeTable();
  let entries = makeTree(60);
  // Children often come before their parents here. The 60 top entries make 300 in all, more than
  // the 256 slots that a table starts with, so its arrays have to grow too.
  table.put(toEntries(shuffle(entries)));

  function compare() {
    const inOrder = [...entries].sort((one, other) => (String(one.tree_path) < String(other.tree_path) ? -1 : 1));
    expect([...table.getSlots()].map(table.getUuid)).toEqual(inOrder.map(({ uuid }) => uuid));
    const collapsed = new Set(inOrder.filter((_, index) => index % 4 === 1).map(({ uuid }) => uuid));
    const visibleAncestors = table.findVisibleAncestors(collapsed);
    for (const entry of entries) {
      const slot = table.find(entry.uuid);
      const parents = entry.tree_parents as Uuid[];
      // `tree_parents` runs from the top down, so the first collapsed parent found is the
      // outermost one.
      expect(table.getUuid(visibleAncestors[slot])).toBe(parents.find((uuid) => collapsed.has(uuid)) ?? entry.uuid);
      const below = entries.filter(({ tree_parents, date_date }) => date_date && (tree_parents as Uuid[]).includes(entry.uuid));
      const days = below.map(({ date_date }) => dayOf(date_date));
      expect(table.dates.getHullOfDescendants(slot)).toEqual(days.length > 0 ? { start: min(days), end: max(days) } : undefined);
    }
  }
  compare();
  // Without any records, the same results must come from the stored numbers alone.
  table.keepRecords(new Set());
  compare();

  const [first, second, ...others] = entries;
  const isLeaf = ({ uuid }: Values) => !entries.some(({ tree_parents }) => (tree_parents as Uuid[]).includes(uuid));
  const leaf = others.findLast(isLeaf) ?? second;
  table.remove(leaf.uuid);
  // The first entry had no date and stood at the top. It now has one and sorts after all other top
  // entries, so both its order and its span must be replaced.
  const moved = { ...first, tree_path: segment(500), date_date: '2026-05-01' };
  table.put(toEntries([moved]));
  entries = [moved, second, ...others].filter((entry) => entry !== leaf);
  compare();
  expect(table.getSize()).toBe(entries.length);
});

test('dependencies follow their entries, and remain when the record of the other end is removed', () => {
  const table = makeTable();
  // The plan gets an identifier that is not shaped like a uuid, which the table must return
  // unchanged.
  const [plan, build, paint] = makeTree(3).map((entry, index) => ({ ...entry, uuid: index === 0 ? 'IMPORTED' : entry.uuid }));
  const listLinks = () => {
    const found: string[] = [];
    table.visitLinks((source, target) =>
      found.push(`${table.getUuid(source)} ${table.getTag(source, target).lag} ${table.getUuid(target)}`),
    );
    return found;
  };
  const after = (entry: Values, ...uuids: Uuid[]) => ({ ...entry, links_references: uuids });
  table.put(toEntries([{ ...after(build, plan.uuid), links_tags: { [plan.uuid]: { lag: '2 days' } } }, after(paint, build.uuid)]));
  // The link from build to plan is stored already, but stays out of the list until the plan itself
  // is present.
  expect(listLinks()).toEqual([`${paint.uuid} 0 day ${build.uuid}`]);
  table.put(toEntries([plan]));
  expect(listLinks()).toContain(`${build.uuid} 2 days IMPORTED`);
  // Putting build again replaces its link and drops the tag with the lag. The two entries now
  // depend on each other.
  table.put(toEntries([after(build, paint.uuid)]));
  expect(listLinks().sort()).toEqual([`${paint.uuid} 0 day ${build.uuid}`, `${build.uuid} 0 day ${paint.uuid}`].sort());
  table.put(toEntries([after(build, plan.uuid)]));
  const dependsOn = (source: Values, target: Values) => table.dependsOn(table.find(source.uuid), table.find(target.uuid));
  // Paint reaches the plan through build. An entry does not count as depending on itself.
  expect([dependsOn(paint, plan), dependsOn(plan, paint), dependsOn(plan, plan)]).toEqual([true, false, false]);
  table.remove(paint.uuid);
  expect(listLinks()).toEqual([`${build.uuid} 0 day IMPORTED`]);
});

test('an older response does not replace a record that came with a change', () => {
  const table = makeTable();
  const [entry] = toEntries(makeTree(1));
  table.put([entry]);
  table.keepRecords(new Set());
  expect(table.isWhole()).toBe(false);
  // A copy with equal values is a different object, so `toBe` can tell which of the two records
  // the table holds.
  const newer = { ...entry };
  table.put([newer]);
  expect(table.addRecords([entry])).toBe(0);
  expect(table.getRecord(table.find(entry.uuid))).toBe(newer);
});
