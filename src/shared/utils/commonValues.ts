import { keysIn, pickBy } from 'lodash-es';

type Values = Record<string, unknown>;

const isEmptyList = (value: unknown) => Array.isArray(value) && value.length === 0;
const isSame = (one: unknown, other: unknown) => one === other || (isEmptyList(one) && isEmptyList(other));

/**
 * For a view that keeps many records of one kind, which differ in a few of their values. The others stand once, in a record from
 * which all inherit: one with 40 keys then takes a third of the memory. Reading finds every value as before, but a copy
 * (`{ ...record }`, or a message to the worker) has only a record's own ones.
 */
export function inheritCommonValues<Item extends object>(items: readonly Item[]): Item[] {
  // What two ordinary records share. If the others lack some of it, they hold a little more.
  const [one, other] = [items[items.length >> 1], items[(items.length >> 1) - 1]] as (Values | undefined)[];
  const common = pickBy(other && one, (value, key) => value !== undefined && isSame(value, other?.[key]));
  const commonKeys = Object.keys(common);
  /** By the keys of a record's own values. A copy of a parsed object takes less memory than one that gets its keys one by one. */
  const blanks = new Map<string, Values>();

  return items.map((item) => {
    const values = item as Values;
    const ownKeys = keysIn(values).filter((key) => !isSame(values[key], common[key]));
    ownKeys.push(...commonKeys.filter((key) => !(key in values)));
    const shape = ownKeys.join();
    let blank = blanks.get(shape);
    if (!blank) {
      blank = JSON.parse(JSON.stringify(Object.fromEntries(ownKeys.map((key) => [key, null])))) as Values;
      blanks.set(shape, blank);
    }
    const record = { ...blank };
    for (const key of ownKeys) record[key] = values[key];
    return Object.setPrototypeOf(record, common);
  });
}
