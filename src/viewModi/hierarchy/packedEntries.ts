import type { ElementCategory, ElementCategoryName, ListElement, ListEntry, Uuid } from '../../shared/records';
import { getElementCategoryName } from '../../shared/utils/elementCategoryName';
import { entryValueKey, type ValuePart } from '../../shared/utils/entries/entryValue';
import type { Renumbering } from '../../shared/utils/entries/renumbering';
import type { TreeField } from '../entryData/tree';

const ownKeys = ['id', 'uuid', 'listId', 'shortId', 'displayString'];
/** A separate flag marks abridged entries, since no key is in all complete records: entries created offline lack what the server adds. */
type Abridged = { isAbridged?: boolean };
export const isAbridged = (entry: ListEntry) => Boolean((entry as Abridged).isAbridged);

const partsOnCards: { [Name in ElementCategoryName]?: readonly ValuePart[] } = {
  Categories: ['categories'],
  Persons: ['persons', 'persons_sort'],
};

/** Identifies a packed entry by the number of its page and its index there. */
export type Packed = number;
const PAGE_BITS = 11;
export const MOST_PER_PAGE = 2 ** PAGE_BITS;

const uuidPattern = /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/;
const pathPattern = /^(?:(.+)\.)?(\d{6})$/;
const SEGMENT_LENGTH = 6;
const isPlace = (value: unknown) => value === null || value === undefined || typeof value === 'number';

/** A group of siblings, whose paths differ only in the last segment. */
interface Family {
  parents: readonly Uuid[];
  pathOfParent: string;
}

interface Page {
  /** Four words for each uuid. */
  words: Uint32Array;
  ids: Float64Array;
  /** NaN means that the entry has none. */
  sortOrders: Float64Array;
  families: Uint32Array;
  segments: Uint32Array;
  kinds: Uint32Array;
  /** The end of each entry's texts. They start where those of the previous entry end. */
  ends: Uint32Array;
  texts: Uint8Array;
}

const toHex = (word: number) => word.toString(16).padStart(8, '0');
function toWords(uuid: Uuid): number[] {
  const hex = uuid.replaceAll('-', '');
  return [0, 8, 16, 24].map((start) => Number.parseInt(hex.slice(start, start + 8), 16));
}
/** Uses all words, since some kinds of uuids differ only in a few bits at the beginning or in the middle. */
const toHash = (words: ArrayLike<number>, start = 0) => words[start] ^ words[start + 1] ^ words[start + 2] ^ words[start + 3];

/** Gives each key a number, and keeps one value for it. */
function makeIndex<Key, Value>(make: (key: Key) => Value) {
  const values: Value[] = [];
  const indices = new Map<Key, number>();
  return {
    values,
    indexOf(key: Key) {
      let index = indices.get(key);
      if (index === undefined) {
        index = values.push(make(key)) - 1;
        indices.set(key, index);
      }
      return index;
    },
  };
}

/**
 * Stores the entries of a long tree that have not been in view yet. Each takes about 100 bytes in typed arrays, a fraction of what a
 * record takes. That covers the entry's place in the tree, and what its card needs before the complete record is loaded: to open,
 * rename or complete the entry, and to add a category or a person to the existing ones.
 */
export class PackedEntries {
  private readonly pages: Page[] = [];
  /** The records of entries that have been requested. They are kept because cards show them. */
  private readonly held = new Map<Packed, ListEntry>();
  private readonly families: Family[] = [];
  private readonly familyIndices = new Map<string, number>();
  /** Equal lists must be the same object, as `makeValueSharing` ensures. */
  private readonly values = makeIndex((value: unknown) => value);
  /** Combinations of shared values, keyed by the numbers of the values. */
  private readonly kinds = makeIndex((numbers: string): Readonly<Record<string, unknown>> => {
    const values = numbers.split(',').map((number) => this.values.values[Number(number)]);
    return Object.fromEntries(this.sharedKeys.map((key, place) => [key, values[place]]));
  });
  private readonly keys: Record<'path' | 'parents' | 'sortOrder' | 'children' | 'title', string>;
  /** The keys whose values many entries share. */
  private readonly sharedKeys: readonly string[];
  private readonly blank: Readonly<Partial<ListEntry>>;

  constructor(field: TreeField, listElements: readonly ListElement[], ecMap: Readonly<Record<number, ElementCategory>>) {
    const primary = listElements.find(({ isPrimary }) => isPrimary) ?? { uuid: '' };
    this.keys = {
      path: entryValueKey(field, 'path'),
      parents: entryValueKey(field, 'parents'),
      sortOrder: entryValueKey(field, 'sortOrder'),
      children: entryValueKey(field, 'references'),
      title: entryValueKey(primary, 'text'),
    };
    const onCards = listElements.flatMap((element) =>
      (partsOnCards[getElementCategoryName(element, ecMap)] ?? []).map((part) => entryValueKey(element, part)),
    );
    this.sharedKeys = ['listId', entryValueKey(field, 'connected'), entryValueKey(primary, 'textType'), ...onCards];
    // Copying a parsed object takes a fifth of the memory of an object that gets more than 15 keys one by one.
    const allKeys = ['isAbridged', ...ownKeys, ...Object.values(this.keys), ...this.sharedKeys];
    this.blank = JSON.parse(JSON.stringify(Object.fromEntries(allKeys.map((key) => [key, null]))));
  }

  /** Returns entries that do not fit into the columns unchanged. */
  pack(entries: readonly ListEntry[]): (ListEntry | Packed)[] {
    const { keys, sharedKeys } = this;
    const fitting = entries.filter((entry) => {
      const values = entry as Record<string, unknown>;
      const hasPlace = pathPattern.test(String(values[keys.path])) && isPlace(values[keys.sortOrder]);
      return hasPlace && typeof entry.id === 'number' && uuidPattern.test(entry.uuid);
    });
    const count = fitting.length;
    const page: Page = {
      words: new Uint32Array(count * 4),
      ids: new Float64Array(count),
      sortOrders: new Float64Array(count),
      families: new Uint32Array(count),
      segments: new Uint32Array(count),
      kinds: new Uint32Array(count),
      ends: new Uint32Array(count),
      texts: new Uint8Array(),
    };
    const encoder = new TextEncoder();
    const texts: Uint8Array[] = [];
    let end = 0;
    for (const [index, entry] of fitting.entries()) {
      const values = entry as Record<string, unknown>;
      page.words.set(toWords(entry.uuid), index * 4);
      page.ids[index] = entry.id;
      page.sortOrders[index] = (values[keys.sortOrder] as number | null) ?? Number.NaN;
      this.place(page, index, String(values[keys.path]), (values[keys.parents] as Uuid[] | null) ?? []);
      page.kinds[index] = this.kinds.indexOf(sharedKeys.map((key) => this.values.indexOf(values[key])).join());
      const title = values[keys.title];
      // one child is enough to know that there are any
      const ownTexts = [
        entry.shortId,
        entry.displayString,
        title === entry.displayString ? 0 : title,
        (values[keys.children] as Uuid[] | null)?.[0],
      ];
      const bytes = encoder.encode(JSON.stringify(ownTexts));
      texts.push(bytes);
      end += bytes.length;
      page.ends[index] = end;
    }
    page.texts = new Uint8Array(end);
    for (const [index, bytes] of texts.entries()) page.texts.set(bytes, page.ends[index] - bytes.length);

    const first = (this.pages.push(page) - 1) << PAGE_BITS;
    const places = new Map(fitting.map((entry, index) => [entry, first + index]));
    return entries.map((entry) => places.get(entry) ?? entry);
  }

  private place(page: Page, index: number, path: string, parents: readonly Uuid[]) {
    const [, pathOfParent = '', segment] = pathPattern.exec(path)!;
    const name = `${parents.at(-1)} ${pathOfParent}`;
    let family = this.familyIndices.get(name);
    // the path of the entry may have changed since
    if (family === undefined || this.families[family].pathOfParent !== pathOfParent) {
      family = this.families.push({ parents, pathOfParent }) - 1;
      this.familyIndices.set(name, family);
    }
    page.families[index] = family;
    page.segments[index] = Number(segment);
  }

  private find(packed: Packed) {
    return { page: this.pages[packed >> PAGE_BITS], index: packed & (MOST_PER_PAGE - 1) };
  }

  uuidOf(packed: Packed): Uuid {
    const { page, index } = this.find(packed);
    const { words } = page;
    const [second, third] = [toHex(words[index * 4 + 1]), toHex(words[index * 4 + 2])];
    const [start, end] = [toHex(words[index * 4]), toHex(words[index * 4 + 3])];
    return `${start}-${second.slice(0, 4)}-${second.slice(4)}-${third.slice(0, 4)}-${third.slice(4)}${end}`;
  }

  idOf(packed: Packed): number {
    const { page, index } = this.find(packed);
    return page.ids[index];
  }

  familyOf(packed: Packed): Family {
    const { page, index } = this.find(packed);
    return this.families[page.families[index]];
  }

  /** Returns the values that the entry shares with others: its categories and people. */
  kindOf(packed: Packed): Readonly<Record<string, unknown>> {
    const { page, index } = this.find(packed);
    return this.kinds.values[page.kinds[index]];
  }

  pathOf(packed: Packed): string {
    const { page, index } = this.find(packed);
    const { pathOfParent } = this.families[page.families[index]];
    const segment = String(page.segments[index]).padStart(SEGMENT_LENGTH, '0');
    return pathOfParent ? `${pathOfParent}.${segment}` : segment;
  }

  sortOrderOf(packed: Packed): number {
    const { page, index } = this.find(packed);
    return page.sortOrders[index] || 0;
  }

  /** Compares siblings by their order. Returns undefined for other entries. */
  compareSiblings(one: Packed, other: Packed): number | undefined {
    const [first, second] = [this.find(one), this.find(other)];
    if (first.page.families[first.index] !== second.page.families[second.index]) return undefined;
    return first.page.segments[first.index] - second.page.segments[second.index];
  }

  heldRecord = (packed: Packed): ListEntry | undefined => this.held.get(packed);
  forget = (packed: Packed): void => void this.held.delete(packed);

  /** Returns the record of the entry, which is the same object from now on and can be completed. */
  recordOf(packed: Packed): ListEntry {
    const entry = this.held.get(packed) ?? this.makeRecord(packed);
    this.held.set(packed, entry);
    return entry;
  }

  /** Makes a temporary record, which is not kept. */
  makeRecord(packed: Packed): ListEntry {
    const { page, index } = this.find(packed);
    const { keys } = this;
    const bytes = page.texts.subarray(index === 0 ? 0 : page.ends[index - 1], page.ends[index]);
    const [shortId, displayString, title, firstChild] = JSON.parse(new TextDecoder().decode(bytes));
    const sortOrder = page.sortOrders[index];
    return Object.assign({ ...this.blank }, this.kindOf(packed), {
      isAbridged: true,
      id: page.ids[index],
      uuid: this.uuidOf(packed),
      shortId,
      displayString,
      [keys.title]: title === 0 ? displayString : title,
      [keys.path]: this.pathOf(packed),
      [keys.parents]: this.familyOf(packed).parents,
      [keys.sortOrder]: Number.isNaN(sortOrder) ? null : sortOrder,
      [keys.children]: firstChild ? [firstChild] : [],
    }) as ListEntry;
  }

  /** Makes a function that returns which of the uuids a packed entry has, without creating the uuids of all others. */
  makeFinder(uuids: Iterable<Uuid>): (packed: Packed) => Uuid | undefined {
    const byHash = new Map<number, Uuid[]>();
    for (const uuid of uuids) {
      const hash = toHash(toWords(uuid));
      byHash.set(hash, [...(byHash.get(hash) ?? []), uuid]);
    }
    return (packed) => {
      const { page, index } = this.find(packed);
      const candidates = byHash.get(toHash(page.words, index * 4));
      return candidates?.[candidates.indexOf(this.uuidOf(packed))];
    };
  }

  /** Follows the rules of `renumberInPlace`. */
  renumber({ keys, paths }: Renumbering): void {
    if (keys.path !== this.keys.path) return;
    for (const family of this.families) {
      const above = family.parents.findLast((uuid) => paths[uuid] !== undefined);
      if (above !== undefined) family.pathOfParent = paths[above] + family.pathOfParent.slice(paths[above].length);
    }
    const find = this.makeFinder(Object.keys(paths));
    for (const [number, page] of this.pages.entries()) {
      for (let index = 0; index < page.ids.length; index += 1) {
        const uuid = find((number << PAGE_BITS) + index);
        if (uuid === undefined) continue;
        const { parents, pathOfParent } = this.families[page.families[index]];
        const path = paths[uuid];
        if (path.slice(0, -SEGMENT_LENGTH) === (pathOfParent && `${pathOfParent}.`))
          page.segments[index] = Number(path.slice(-SEGMENT_LENGTH));
        else this.place(page, index, path, parents);
      }
    }
  }
}
