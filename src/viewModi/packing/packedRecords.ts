import { chunk, omit, zipObject } from 'lodash-es';
import { makeValueSharing } from '../../shared/utils/entries/shareValues';
import { type Filled, keepWhileUsed, whenAtRest } from './restingMemory';

type Values = Record<string, unknown>;
type Row = unknown[];

/** With fewer records of the same shape, packing would take more memory than it saves. */
const FEWEST = 50;
/** The number of records that are packed and unpacked together, which takes a few milliseconds. */
const PAGE_SIZE = 200;
/** Waits until the screen is drawn. */
const PACKING_DELAY = 300;

/** Returns whether JSON would lose the value. */
const isLost = (value: unknown) => value === undefined || (typeof value === 'number' && !Number.isFinite(value));

/**
 * Writes a list of all distinct values, inner ones before the outer ones that refer to them by index: `[2,3]` is a list, and
 * `[[1],2,3]` is an object whose keys are value 1. The last value is the list of rows.
 */
function toBytes(rows: readonly Row[]): Uint8Array {
  const places = new Map<string, number>();
  function write(value: unknown): string {
    if (typeof value !== 'object' || !value) return JSON.stringify(value);
    if (Array.isArray(value)) return `[${value.map(toPlace).join()}]`;
    const present = Object.entries(value).filter(([, inner]) => inner !== undefined);
    return `[${[`[${toPlace(present.map(([key]) => key))}]`, ...present.map(([, inner]) => toPlace(inner))].join()}]`;
  }
  function toPlace(value: unknown): number {
    const text = write(value);
    const place = places.get(text) ?? places.size;
    places.set(text, place);
    return place;
  }
  toPlace(rows);
  return new TextEncoder().encode(`[${[...places.keys()].join()}]`);
}

function toRows(bytes: Uint8Array): Row[] {
  const values: unknown[] = [];
  const read = (place: number) => values[place];
  for (const written of JSON.parse(new TextDecoder().decode(bytes))) {
    if (!Array.isArray(written)) values.push(written);
    else if (Array.isArray(written[0])) values.push(zipObject(read(written[0][0]) as string[], written.slice(1).map(read)));
    else values.push(written.map(read));
  }
  return values.at(-1) as Row[];
}

/** Stores the values in which the records differ: as rows while they are being read, otherwise as bytes. */
class Page implements Filled {
  wasUsed = true;
  private bytes?: Uint8Array;

  constructor(private rows?: readonly Row[]) {
    keepWhileUsed(this);
  }
  getRow(index: number): Row {
    this.wasUsed = true;
    if (!this.rows) {
      this.rows = toRows(this.bytes!);
      keepWhileUsed(this);
    }
    return this.rows[index];
  }
  setValue(index: number, column: number, value: unknown) {
    this.getRow(index)[column] = value;
    this.bytes = undefined;
  }
  release() {
    this.bytes ??= toBytes(this.rows!);
    this.rows = undefined;
  }
}

const page = Symbol('page');
const index = Symbol('index');
interface Placed {
  [page]: Page;
  [index]: number;
}

const makeColumn = (column: number): PropertyDescriptor => ({
  enumerable: true,
  configurable: true,
  get(this: Placed) {
    return this[page].getRow(this[index])[column];
  },
  set(this: Placed, value: unknown) {
    this[page].setValue(this[index], column, value);
  },
});
const makeCommon = (key: string, value: unknown): PropertyDescriptor => ({
  enumerable: true,
  configurable: true,
  get: () => value,
  set(newValue: unknown) {
    Object.defineProperty(this, key, { value: newValue, enumerable: true, configurable: true, writable: true });
  },
});
/** Makes a constructor for each shape. The browser then stores the getters once for all its records, which keeps these small. */
function makeConstructor(properties: PropertyDescriptorMap) {
  const PackedRecord: Function = function (this: object, itsPage: Page, itsIndex: number) {
    Object.defineProperty(this, page, { value: itsPage });
    Object.defineProperty(this, index, { value: itsIndex });
    Object.defineProperties(this, properties);
  };
  PackedRecord.prototype = Object.prototype;
  return PackedRecord as new (
    itsPage: Page,
    itsIndex: number,
  ) => object;
}

/** A class, because the minifier would inline a function into its only caller, where the getters would keep all records in memory. */
class Shape {
  readonly PackedRecord: ReturnType<typeof makeConstructor>;

  constructor(keys: readonly string[], ownKeys: readonly string[], common: Values) {
    const properties = keys.map((key) => [key, key in common ? makeCommon(key, common[key]) : makeColumn(ownKeys.indexOf(key))]);
    this.PackedRecord = makeConstructor(Object.fromEntries(properties));
  }
}

/** Returns whether the value changes when an entry is moved in a tree, which often changes all entries. */
const isChangedByPlace = (key: string) => key === 'updated_at' || key.endsWith('_path');

export const isPacked = (record: object) => page in record;

/** Expects records with the same keys in the same order. */
async function* packAlike(records: readonly Values[]): AsyncGenerator<[Values, object]> {
  const [first] = records;
  const keys = Object.keys(first);
  const ownKeys = keys.filter((key) => isChangedByPlace(key) || records.some((record) => record[key] !== first[key]));
  const { PackedRecord } = new Shape(keys, ownKeys, omit(first, ownKeys));
  for (const part of chunk(records, PAGE_SIZE)) {
    await whenAtRest();
    const itsPage = new Page(part.map((record) => ownKeys.map((key) => record[key])));
    for (const [itsIndex, record] of part.entries()) yield [record, new PackedRecord(itsPage, itsIndex)];
  }
}

/**
 * Packs complete records for views that keep many of them, most of them out of view. Each result equals its record, but stores its
 * values as bytes while nothing reads them. All keys are own properties, so that a copy (`{ ...record }`, or a message to the worker)
 * is complete. Lists and objects in a record are created anew each time it is unpacked, so they must not be changed in place.
 */
export async function packRecords<Item extends object>(items: readonly Item[]): Promise<ReadonlyMap<Item, Item>> {
  const shareValues = makeValueSharing();
  const packed = new Map<Item, Item>();
  const byShape = new Map<string, Item[]>();
  for (const part of chunk(items, PAGE_SIZE)) {
    await whenAtRest();
    for (const item of shareValues(part)) {
      if (Object.values(item).some(isLost)) continue;
      const shape = Object.keys(item).join();
      const alike = byShape.get(shape);
      if (alike) alike.push(item);
      else byShape.set(shape, [item]);
    }
  }
  for (const alike of byShape.values()) {
    if (alike.length < FEWEST) continue;
    for await (const [item, record] of packAlike(alike as Values[])) packed.set(item as Item, record as Item);
  }
  return packed;
}

interface Packing<Item> {
  /** With fewer unpacked records than this, nothing is packed. */
  fewest: number;
  getRecords(): Iterable<Item>;
  /** Replaces those records that are still in use by the packed ones. */
  replace(packed: ReadonlyMap<Item, Item>): void;
}

/** Packs the records of a view in idle time. Call `pack` after each change. It continues until too few unpacked records are left. */
export function makePacker<Item extends object>({ fewest, getRecords, replace }: Packing<Item>) {
  let isPacking = false;
  let hasEnded = false;

  async function packOthers(): Promise<boolean> {
    await whenAtRest(PACKING_DELAY);
    if (hasEnded) return false;
    const unpacked = [...getRecords()].filter((record) => !isPacked(record));
    if (unpacked.length < fewest) return false;
    const packed = await packRecords(unpacked);
    if (hasEnded || packed.size === 0) return false;
    replace(packed);
    return true;
  }
  async function pack() {
    if (isPacking) return;
    isPacking = true;
    try {
      while (await packOthers());
    } catch (error) {
      console.warn('The records stay unpacked until the next change.', error);
    }
    isPacking = false;
  }
  return {
    pack: () => void pack(),
    end() {
      hasEnded = true;
    },
  };
}
