/*
 * Checks that `TreeRows` stays equal to a plain tree while that tree is edited, and that a packed
 * entry still yields a usable record. The first test edits nested nodes, flattens them with
 * `toEntries`, reduces the difference to a reported change and compares the rows with the
 * flattened tree. Its steps build on each other, so their order matters. The second test follows a
 * single packed entry from its first access on.
 */
import { expect, test } from 'vitest';
import type { ListEntry, Uuid } from '../../shared/records';
import { ecMap } from '../../shared/testing/ecMap';
import { makeElement } from '../../shared/testing/listFixture';
import { makeValueSharing } from '../../shared/utils/entries/shareValues';
import { PackedEntries } from './packedEntries';
import { TreeRows } from './treeRows';

const field = { uuid: 'tree' };
const keys = { path: 'tree_path', parents: 'tree_parents' };
const title = makeElement('Textfield', { isPrimary: true });
const people = makeElement('Persons');

interface Node {
  id: number;
  uuid: Uuid;
  name: string;
  children: Node[];
}
let lastId = 0;
const makeNode = (name: string, children: Node[] = []): Node => ({ id: ++lastId, uuid: crypto.randomUUID(), name, children });

interface Entry {
  id: number;
  uuid: Uuid;
  displayString: string;
  tree_path: string;
  tree_parents: Uuid[];
  [key: string]: unknown;
}

/** Numbers the entries in their order, as the SDK does. */
function toEntries(siblings: readonly Node[], parents: readonly Uuid[] = [], above = ''): Entry[] {
  // Goes depth first, so a parent comes before its children and paths ascend. The first child of
  // the second entry gets `000002.000001`, and `tree_parents` runs from the top down to the
  // nearest parent.
  return siblings.flatMap(({ id, uuid, name, children }, index) => {
    const path = above + String(index + 1).padStart(6, '0');
    const entry = {
      id,
      uuid,
      shortId: `short${id}`,
      displayString: name,
      [`${title.uuid}_text`]: name,
      [`${people.uuid}_persons`]: [id % 3],
      note: 'Whole',
      tree_path: path,
      tree_parents: [...parents],
      tree_connected: true,
      tree_sortOrder: parents.length > 0 ? null : index,
      tree_references: children.map((child) => child.uuid),
    };
    return [entry, ...toEntries(children, [...parents, uuid], `${path}.`)];
  });
}
/**
 * Rows write new paths into the records they hold. Cloning keeps those writes out of the expected
 * entries.
 */
const copy = (entries: Entry[]) => structuredClone(entries) as unknown as ListEntry[];

/** Applies the change as the SDK reports it: entries with a new path only by that path, and those below them not at all. */
function applyReportedChange(rows: TreeRows, before: Entry[], after: Entry[]): TreeRows {
  // Entries are taken out of this map as they are found again, so what is left at the end was
  // deleted.
  const former = new Map(before.map((entry) => [entry.uuid, entry]));
  const paths: Record<Uuid, string> = {};
  const changed: Entry[] = [];
  for (const entry of after) {
    const held = former.get(entry.uuid);
    former.delete(entry.uuid);
    const isSame = held && JSON.stringify({ ...held, tree_path: '' }) === JSON.stringify({ ...entry, tree_path: '' });
    const above = entry.tree_parents.findLast((uuid) => paths[uuid]);
    // An entry follows if its nearest reported ancestor's new path, plus the rest of its own old
    // path, gives its new path. With `000002.000001` reported for the parent,
    // `000001.000001.000001` becomes `000002.000001.000001` and is left out.
    const follows = above && held && paths[above] + held.tree_path.slice(paths[above].length) === entry.tree_path;
    if (!isSame) changed.push(entry);
    else if (held.tree_path !== entry.tree_path && !follows) paths[entry.uuid] = entry.tree_path;
  }
  const gone = [...former.keys(), ...changed.map(({ uuid }) => uuid)];
  // New paths go first, because `changed` finds places by comparing paths. Changed entries count
  // as gone too, so that the old row is removed before the new one is inserted.
  return rows.renumbered({ keys, paths, updated_at: 'now' }).changed(gone, copy(changed));
}

test.each([0, 0.5, 1])('rows follow every change of their tree, with %d of the entries packed', (share) => {
  const makeBranch = (name: string) => makeNode(name, [makeNode(`${name}a`, [makeNode(`${name}aa`)]), makeNode(`${name}b`)]);
  const tree = Array.from({ length: 30 }, (_, index) => makeBranch(`${index}`));
  let entries = toEntries(tree);
  const packed = new PackedEntries(field, [title, people], ecMap);
  const shared = makeValueSharing()(copy(entries));
  // Multiplying by 7 scatters the packed entries: at a share of 0.5, indexes 0, 2 and 3 are
  // packed, but 1 and 4 are not.
  const isPacked = (_entry: ListEntry, index: number) => (index * 7) % 10 < share * 10;
  // At a share of 0.5 this list is out of tree order, so `TreeRows.of` has to sort it.
  const loaded = [...shared.filter((entry, index) => !isPacked(entry, index)), ...packed.pack(shared.filter(isPacked))];
  let rows = TreeRows.of(loaded, packed, field);

  // The first step changes nothing and so checks the initial order. Top-level entries carry their
  // index as sort order, so adding one at the front reports all 31 of them and makes `changed`
  // sort everything. Removing the one at index 10 reports 20, which are still inserted one by one.
  const steps: (() => unknown)[] = [
    () => {},
    () => tree.unshift(makeNode('new')),
    () => tree.splice(10, 1),
    () => tree[3].children.reverse(),
    () => tree[7].children.unshift(makeNode('new below')),
    () => tree[8].children.push(...tree.splice(4, 1)),
    () => tree.push(...tree[9].children.splice(0, 1)),
    () => {
      tree[12].name = 'renamed';
    },
    () => tree.splice(2, 0, ...tree.splice(20, 3)),
  ];
  for (const step of steps) {
    step();
    const next = toEntries(tree);
    rows = applyReportedChange(rows, entries, next);
    entries = next;
    const placesOf = (all: Entry[]) => all.map((entry) => [entry.uuid, entry.displayString, entry.tree_path, entry.tree_parents]);
    // `toEntries` makes only temporary records, so packed rows are still packed in the next step.
    expect(placesOf(rows.toEntries() as unknown as Entry[])).toEqual(placesOf(entries));
  }
  const collapsed = new Set([tree[1].uuid, tree[5].children[0].uuid]);
  const isHidden = (entry: Entry) => entry.tree_parents.some((uuid) => collapsed.has(uuid));
  expect(
    rows
      .withoutHidden(collapsed)
      .toEntries()
      .map(({ uuid }) => uuid),
  ).toEqual(entries.filter((entry) => !isHidden(entry)).map(({ uuid }) => uuid));
  expect(rows.indexOf(entries[50].uuid)).toBe(50);
  const longer = rows.inserted(40, copy(entries)[0]);
  // Rows are compared by position, so it does not matter that the inserted entry occurs twice. In
  // the last case the lengths fit, but the rows after the first difference do not.
  expect([longer.findAdded(rows), rows.findAdded(longer), rows.moved(3, 8).findAdded(rows.without(5))]).toEqual([40, undefined, undefined]);
  expect(rows.familyOf(tree[6].uuid).map(({ displayString }) => displayString)).toEqual(
    [tree[6], ...tree[6].children].map(({ name }) => name),
  );
});

test('a packed entry can be opened, renamed, completed and assigned before its other values are loaded', () => {
  const stage = makeElement('Categories');
  const entry: Entry = {
    id: 7,
    uuid: crypto.randomUUID(),
    listId: 3,
    shortId: 'one',
    displayString: 'Milk “ü”',
    tree_path: '000002.000001',
    tree_parents: [crypto.randomUUID()],
    tree_connected: true,
    tree_sortOrder: null,
    tree_references: [crypto.randomUUID()],
    [`${title.uuid}_text`]: '<b>Milk</b> “ü”',
    [`${title.uuid}_textType`]: 'html',
    [`${stage.uuid}_categories`]: [2],
    [`${people.uuid}_persons`]: [3],
    [`${people.uuid}_persons_sort`]: [{ id: 3, displayname: 'Ada' }],
  };
  const packed = new PackedEntries(field, [title, stage, people], ecMap);
  const rows = TreeRows.of(packed.pack(copy([{ ...entry, note: 'Whole' }])), packed, field);
  // Must come before `at`, which creates the record and keeps it.
  expect(rows.heldAt(0)).toBe(undefined);
  // `note` is missing here because it belongs to none of the packed elements.
  expect(rows.at(0)).toEqual({ ...entry, isAbridged: true });
  expect(rows.at(0)).toBe(rows.heldAt(0));
});
