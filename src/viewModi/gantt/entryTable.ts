/**
 * Stores the entries of a tree. A few numbers for each entry are enough to draw rows, bars, hulls and arrows. Complete records are
 * kept for all entries or, in a long list, only for those in and near the view.
 */
import { isEqual } from 'lodash-es';
import type { DependencyTag, ListElement, ListEntry, Uuid } from '../../shared/records';
import { getDefaultDependencyTag } from '../../shared/utils/dates/dates';
import { getEntryValue } from '../../shared/utils/entries/entryValue';
import { isTaskDone, type TaskData } from '../../shared/utils/entries/tasks';
import { getTimeSpan, memoizePerDate, type TimeSpan } from '../timeAxis/days';
import { joinTimeSpans } from './geometry';
import { makeUuidNumbers } from './uuidNumbers';

export interface TableFields {
  tree?: ListElement;
  date?: ListElement;
  secondaryDate?: ListElement;
  dependencies?: ListElement;
  taskData?: TaskData | null;
}

/** The index of a uuid in the table. Uuids that only occur in other entries have one too. */
export type Slot = number;

/** The columns of `numbers`. The value 0 means none. */
const [PARENT, SEGMENT, SPAN, SECONDARY_SPAN, ID, FLAGS, WIDTH] = [0, 1, 2, 3, 4, 5, 6];
/**
 * Bits that are added up in the `FLAGS` column: a present entry with links and nothing else has 1
 * + 16 = 17.
 */
const [IS_PRESENT, IS_MILESTONE, IS_DONE, HAS_CHILDREN, HAS_LINKS] = [1, 2, 4, 8, 16];
/** Sorts entries without a path after all others. */
const LAST_SEGMENT = 0x7fffffff;

/**
 * `getTag` returns this same object for all links without a tag of their own, so callers must not
 * change it.
 */
const defaultTag = getDefaultDependencyTag();
const readSpansOf = (element: ListElement | undefined) => element && memoizePerDate(getTimeSpan)(element);

/**
 * Gives equal time spans the same number, so that an entry can store its span as one integer.
 * Number 0 is reserved for no span. The first span, say days 10 to 12, gets the key "10:12" and
 * number 1. Numbers stay valid for as long as the table exists.
 */
function makeSpanNumbers() {
  const spans: (TimeSpan | undefined)[] = [undefined];
  const numbers = new Map<string, number>();
  return {
    spans,
    toNumber(span: TimeSpan | undefined): number {
      if (!span) return 0;
      const key = `${span.start}:${span.end}`;
      const known = numbers.get(key);
      if (known) return known;
      numbers.set(key, spans.length);
      return spans.push(span) - 1;
    },
  };
}

export type EntryTable = ReturnType<typeof makeEntryTable>;

/**
 * Slots are stable: once a uuid has one, it keeps it, even after its entry is removed. Whether an
 * entry belongs to the table is decided by `IS_PRESENT` alone.
 */
export function makeEntryTable(fields: TableFields) {
  const uuids = makeUuidNumbers();
  const { spans, toNumber } = makeSpanNumbers();
  const records = new Map<Slot, ListEntry>();
  let numbers = new Int32Array(256 * WIDTH);
  let sortOrders = new Float64Array(256);
  // Counts the present entries, not the slots, which also exist for missing parents and for
  // targets of links.
  let size = 0;
  /** Pairs of slots: an entry, and the entry that it depends on. */
  let links = new Int32Array(0);
  /** The tags of links that differ from the default, by pair. */
  const tags = new Map<string, DependencyTag>();
  // Cached result of `getTreeOrder`. Whatever changes the place or presence of an entry must set
  // it to undefined.
  let treeOrder: { slots: Int32Array; positions: Int32Array } | undefined;

  const read = (slot: Slot, column: number) => numbers[slot * WIDTH + column];
  // Accepts -1 for an unknown uuid, so results of a search can be passed in unchecked.
  const has = (slot: Slot, flag: number) => slot >= 0 && (read(slot, FLAGS) & flag) !== 0;
  // The column holds the slot plus 1, since 0 means none. A stored 5 is slot 4, and a stored 0
  // gives -1.
  const parentOf = (slot: Slot): Slot => read(slot, PARENT) - 1;

  function findOrAdd(uuid: Uuid): Slot {
    const slot = uuids.findOrAdd(uuid);
    if (slot < sortOrders.length) return slot;
    // Slot 256 doubles the room to 512 slots. The added part is zero, which means no parent, no
    // span and not present. Both arrays are replaced, so no reference to them may be kept across a
    // call of `findOrAdd`.
    const [formerNumbers, formerOrders] = [numbers, sortOrders];
    numbers = new Int32Array(2 * formerNumbers.length);
    numbers.set(formerNumbers);
    sortOrders = new Float64Array(2 * formerOrders.length);
    sortOrders.set(formerOrders);
    return slot;
  }

  function setPlace(slot: Slot, parents: readonly Uuid[], segments: readonly string[]) {
    const above = parents.at(-1);
    const parent = above === undefined ? -1 : findOrAdd(above);
    // An empty or unreadable segment becomes 0 or NaN, and both fall back to the last place.
    const segment = Number(segments.at(-1)) || LAST_SEGMENT;
    // A change that leaves the entry where it was, such as a new date, keeps the cached order.
    if (parentOf(slot) !== parent || read(slot, SEGMENT) !== segment) treeOrder = undefined;
    numbers[slot * WIDTH + PARENT] = parent + 1;
    numbers[slot * WIDTH + SEGMENT] = segment;
    // The entry gets its place even if its parent is missing or not loaded yet.
    if (parent >= 0 && !has(parent, IS_PRESENT)) setPlace(parent, parents.slice(0, -1), segments.slice(0, -1));
  }

  const toTagKey = (source: Slot, target: Slot) => `${source}:${target}`;
  // Removes the links that start at these entries, and their tags. Links that point to them stay.
  // It finds the sources by `HAS_LINKS`, so it must run before their flags are overwritten.
  function dropLinks(entries: readonly Pick<ListEntry, 'uuid'>[]) {
    const sources = new Set(entries.map(({ uuid }) => uuids.find(uuid)).filter((slot) => has(slot, HAS_LINKS)));
    if (sources.size === 0) return;
    const kept: Slot[] = [];
    for (let index = 0; index < links.length; index += 2) {
      const [source, target] = [links[index], links[index + 1]];
      if (sources.has(source)) tags.delete(toTagKey(source, target));
      else kept.push(source, target);
    }
    links = Int32Array.from(kept);
  }

  /** Adds the links of entries outside the tree, since a cycle may run through them. */
  function putLinksOfOthers(entries: readonly ListEntry[]) {
    dropLinks(entries);
    const newLinks: Slot[] = [];
    for (const entry of entries) {
      const slot = findOrAdd(entry.uuid);
      if (has(slot, IS_PRESENT)) continue;
      for (const uuid of getEntryValue(entry, fields.dependencies, 'references') ?? []) newLinks.push(slot, findOrAdd(uuid));
      // Without `IS_PRESENT`, the entry gets no row and `find` does not return it, but `dropLinks`
      // can still replace its links when it is loaded again.
      numbers[slot * WIDTH + FLAGS] = HAS_LINKS;
    }
    if (newLinks.length > 0) links = Int32Array.from([...links, ...newLinks]);
  }

  // Adds entries or replaces those with the same uuid. Parents and targets of links may arrive
  // later or not at all, since they get a slot as soon as they are mentioned.
  function put(entries: readonly ListEntry[]) {
    const { tree, date, secondaryDate, dependencies, taskData } = fields;
    const [readSpan, readSecondarySpan] = [readSpansOf(date), readSpansOf(secondaryDate)];
    // Takes out the former links first. Otherwise they would remain beside the new ones.
    dropLinks(entries);
    const newLinks: Slot[] = [];
    for (const entry of entries) {
      const slot = findOrAdd(entry.uuid);
      setPlace(slot, getEntryValue(entry, tree, 'parents') ?? [], (getEntryValue(entry, tree, 'path') ?? '').split('.'));
      // This still reads the former flags, so an entry that is put again is not counted twice.
      if (!has(slot, IS_PRESENT)) {
        size += 1;
        treeOrder = undefined;
      }
      const targets = getEntryValue(entry, dependencies, 'references') ?? [];
      for (const uuid of targets) {
        const target = findOrAdd(uuid);
        newLinks.push(slot, target);
        const tag = { ...defaultTag, ...getEntryValue(entry, dependencies, 'tags')?.[uuid] };
        // Tags equal to the default are not stored. `getTag` fills them in.
        if (!isEqual(tag, defaultTag)) tags.set(toTagKey(slot, target), tag);
      }
      const start = slot * WIDTH;
      numbers[start + SPAN] = toNumber(readSpan?.(entry));
      numbers[start + SECONDARY_SPAN] = toNumber(readSecondarySpan?.(entry));
      numbers[start + ID] = entry.id ?? 0;
      // All flags are written anew, so a milestone or done state that no longer applies
      // disappears.
      numbers[start + FLAGS] =
        IS_PRESENT |
        (getEntryValue(entry, dependencies, 'milestone') === true ? IS_MILESTONE : 0) |
        (taskData && isTaskDone(entry, taskData) ? IS_DONE : 0) |
        (getEntryValue(entry, tree, 'references')?.length ? HAS_CHILDREN : 0) |
        (targets.length > 0 ? HAS_LINKS : 0);
      sortOrders[slot] = Number(getEntryValue(entry, tree, 'sortOrder')) || 0;
      records.set(slot, entry);
    }
    // The array is copied once for the whole batch rather than once for each entry.
    if (newLinks.length > 0) links = Int32Array.from([...links, ...newLinks]);
  }

  function remove(uuid: Uuid) {
    const slot = uuids.find(uuid);
    if (!has(slot, IS_PRESENT)) return;
    dropLinks([{ uuid }]);
    // Parent and segment stay in place, so entries below the removed one keep their position in
    // the tree.
    numbers[slot * WIDTH + FLAGS] = 0;
    records.delete(slot);
    size -= 1;
    treeOrder = undefined;
  }

  /** Sorts parents before their children. An entry that is not present gets the position of its parent. */
  function getTreeOrder() {
    if (treeOrder) return treeOrder;
    const count = uuids.count();
    // Indexed by the stored parent number: index 0 lists the top entries, and index 5 the children
    // of slot 4.
    const firstChild = new Int32Array(count + 1).fill(-1);
    const nextSibling = new Int32Array(count).fill(-1);
    // Packs segment and slot into one number, so that a plain numeric sort will do. With 100
    // uuids, slot 42 in segment 3 becomes 342, and 342 % 100 gives the slot back. Equal segments
    // are sorted by slot.
    const inOrder = Float64Array.from({ length: count }, (_, slot) => read(slot, SEGMENT) * count + slot).sort();
    // Each slot is inserted at the head of its list, so going backwards leaves the lists in
    // ascending order.
    for (let index = count - 1; index >= 0; index -= 1) {
      const slot = inOrder[index] % count;
      const parent = read(slot, PARENT);
      nextSibling[slot] = firstChild[parent];
      firstChild[parent] = slot;
    }
    const [slots, positions] = [new Int32Array(size), new Int32Array(count).fill(-1)];
    let position = 0;
    // Walks the tree depth first without recursion: down to the first child if there is one,
    // otherwise on to the next sibling.
    for (let slot = firstChild[0]; slot >= 0; ) {
      if (has(slot, IS_PRESENT)) {
        slots[position] = slot;
        positions[slot] = position;
        position += 1;
      } else if (parentOf(slot) >= 0) positions[slot] = positions[parentOf(slot)];
      if (firstChild[slot + 1] >= 0) {
        slot = firstChild[slot + 1];
        continue;
      }
      // Climbs until an ancestor has a next sibling. Above the top, `parentOf` returns -1, which
      // ends the walk.
      while (slot >= 0 && nextSibling[slot] < 0) slot = parentOf(slot);
      if (slot >= 0) slot = nextSibling[slot];
    }
    // Entries whose parents do not lead up to the top are not reached, so there may be fewer rows
    // than `size`.
    treeOrder = { slots: slots.subarray(0, position), positions };
    return treeOrder;
  }

  /** Calls `visit` for each entry below this one. */
  function visitDescendants(slot: Slot, visit: (descendant: Slot) => void) {
    if (!has(slot, IS_PRESENT)) return;
    const { slots, positions } = getTreeOrder();
    // Descendants directly follow their ancestor in tree order, so the loop can stop at the first
    // entry whose parent comes before `slot`. From position 5, an entry with its parent at 6 is
    // visited, and one with its parent at 2 ends the loop. An absent parent has the position of
    // its own parent, so entries below it still count.
    for (let position = positions[slot] + 1; position < slots.length; position += 1) {
      const parent = parentOf(slots[position]);
      if (parent < 0 || positions[parent] < positions[slot]) return;
      visit(slots[position]);
    }
  }

  function makeSpanReader(column: number) {
    // A removed entry keeps its old span number, so its presence has to be checked first.
    const getOwn = (slot: Slot): TimeSpan | undefined => (has(slot, IS_PRESENT) ? spans[read(slot, column)] : undefined);
    /** Returns the time span that covers all entries below this one. */
    function getHullOfDescendants(slot: Slot): TimeSpan | undefined {
      let [start, end] = [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY];
      visitDescendants(slot, (descendant) => {
        const span = spans[read(descendant, column)];
        if (span && span.start < start) start = span.start;
        if (span && span.end > end) end = span.end;
      });
      // Without a dated descendant, start is still infinite and greater than end, which gives
      // undefined.
      return start <= end ? { start, end } : undefined;
    }
    return { getOwn, getHullOfDescendants, getHull: (slot: Slot) => joinTimeSpans(getOwn(slot), getHullOfDescendants(slot)) };
  }

  return {
    put,
    remove,
    getSize: () => size,
    /** Returns -1 if the entry is not present. */
    find(uuid: Uuid | null | undefined): Slot {
      const slot = uuid ? uuids.find(uuid) : -1;
      return has(slot, IS_PRESENT) ? slot : -1;
    },
    // Falls back to the uuid rebuilt from its slot when the record has been dropped.
    getUuid: (slot: Slot): Uuid => records.get(slot)?.uuid ?? uuids.toUuid(slot),
    getId: (slot: Slot) => read(slot, ID),

    getRecord: (slot: Slot) => records.get(slot),
    // Records are kept for present entries only, so equal counts mean that none is missing.
    isWhole: () => records.size === size,
    /** Skips records that have been replaced by a newer one meanwhile. */
    addRecords(entries: readonly ListEntry[]): number {
      const former = records.size;
      for (const entry of entries) {
        const slot = uuids.find(entry.uuid);
        if (has(slot, IS_PRESENT) && !records.has(slot)) records.set(slot, entry);
      }
      return records.size - former;
    },
    // Drops records but no numbers, so rows, bars and links stay as they are. `addRecords` can
    // fill the gaps later.
    keepRecords(kept: ReadonlySet<Slot>) {
      for (const slot of records.keys()) if (!kept.has(slot)) records.delete(slot);
    },

    // This is the cached array itself, so callers must not change it.
    getSlots: () => getTreeOrder().slots,
    /** Returns for each slot its outermost collapsed ancestor, or the slot itself. */
    findVisibleAncestors(collapsed: ReadonlySet<Uuid>): Int32Array {
      const isCollapsed = new Uint8Array(uuids.count());
      for (const uuid of collapsed) {
        const slot = uuids.find(uuid);
        if (slot >= 0) isCollapsed[slot] = 1;
      }
      const visible = Int32Array.from(isCollapsed, (_, slot) => slot);
      // In tree order a parent is settled before its children. If a contains b, b contains c, and
      // both a and b are collapsed, b gets a first and c then takes a over from b.
      for (const slot of getTreeOrder().slots) {
        const parent = parentOf(slot);
        if (parent >= 0 && (visible[parent] !== parent || isCollapsed[parent])) visible[slot] = visible[parent];
      }
      return visible;
    },
    // Taken from the references in the entry itself, so it can be true while no child is in the
    // table.
    hasChildren: (slot: Slot) => has(slot, HAS_CHILDREN),
    countDoneChildren(slot: Slot): number {
      let count = 0;
      visitDescendants(slot, (descendant) => {
        // The visit covers all levels below, so deeper entries are left out by comparing the
        // parent.
        if (parentOf(descendant) === slot && has(descendant, IS_DONE)) count += 1;
      });
      return count;
    },
    // Returns 0 for an empty table, and also when all sort orders are negative.
    findHighestSortOrder(): number {
      let highest = 0;
      for (const slot of getTreeOrder().slots) highest = Math.max(highest, sortOrders[slot]);
      return highest;
    },

    dates: makeSpanReader(SPAN),
    secondaryDates: makeSpanReader(SECONDARY_SPAN),
    findMilestones: (): Slot[] => [...getTreeOrder().slots.filter((slot) => has(slot, IS_MILESTONE))],
    visitLinks(visit: (source: Slot, target: Slot) => void) {
      for (let index = 0; index < links.length; index += 2) {
        // A link with an absent end is skipped but stays stored, and shows up once that end is
        // put.
        if (has(links[index], IS_PRESENT) && has(links[index + 1], IS_PRESENT)) visit(links[index], links[index + 1]);
      }
    },
    putLinksOfOthers,
    /** Returns entries outside the tree on which others depend. */
    findTargetsOutside(): Uuid[] {
      // Targets are at the odd indexes. An entry passed to `putLinksOfOthers` is still not present
      // and is returned again, so a caller that repeats this must remember what it has requested.
      const targets = new Set(links.filter((slot, index) => index % 2 === 1 && !has(slot, IS_PRESENT)));
      return [...targets].map(uuids.toUuid);
    },
    /** Returns whether the source depends on the target, directly or through other entries. */
    dependsOn(source: Slot, target: Slot): boolean {
      const targets = new Map<Slot, Slot[]>();
      for (let index = 0; index < links.length; index += 2) {
        const known = targets.get(links[index]);
        if (known) known.push(links[index + 1]);
        else targets.set(links[index], [links[index + 1]]);
      }
      const seen = new Set([source]);
      // A loop over a set also reaches members added on the way, so this follows links to any
      // depth. As a set holds each slot once, cycles come to an end.
      for (const slot of seen) for (const next of targets.get(slot) ?? []) seen.add(next);
      return source !== target && seen.has(target);
    },
    // While there are no tags at all, this skips building a key.
    getTag: (source: Slot, target: Slot): DependencyTag => (tags.size > 0 ? tags.get(toTagKey(source, target)) : undefined) ?? defaultTag,
  };
}
