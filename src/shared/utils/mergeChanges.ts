import { isEqual, isPlainObject, mapValues, union } from 'lodash-es';

type Values = Readonly<Record<string, unknown>>;

const isRecord = (value: unknown): value is Values => isPlainObject(value);
const keyOf = (item: unknown) => (isRecord(item) ? (item.uuid ?? item.id ?? item.text ?? JSON.stringify(item)) : item);
const byKey = (items: readonly unknown[]) => new Map(items.map((item) => [keyOf(item), item]));

/**
 * What comes out when two people change a value without knowing of each other: what each has added, taken away or corrected in
 * a list or record holds. Where both have changed the very same thing, `mine` does.
 */
export function mergeChanges(former: unknown, mine: unknown, theirs: unknown): unknown {
  if (isEqual(former, theirs)) return mine;
  if (isEqual(former, mine)) return theirs;
  if (Array.isArray(mine) && Array.isArray(theirs)) return mergeLists(Array.isArray(former) ? former : [], mine, theirs);
  if (isRecord(mine) && isRecord(theirs)) {
    const before = isRecord(former) ? former : {};
    const merged = union(Object.keys(mine), Object.keys(theirs)).map((key) => [key, mergeChanges(before[key], mine[key], theirs[key])]);
    return Object.fromEntries(merged.filter(([, value]) => value !== undefined));
  }
  return mine;
}

function mergeLists(former: readonly unknown[], mine: readonly unknown[], theirs: readonly unknown[]): unknown[] {
  const [before, own, others] = [byKey(former), byKey(mine), byKey(theirs)];
  const kept = mine.flatMap((item) => {
    const key = keyOf(item);
    if (others.has(key)) return [mergeChanges(before.get(key), item, others.get(key))];
    // they took away what I have left as it was
    return before.has(key) && isEqual(before.get(key), item) ? [] : [item];
  });
  return [...kept, ...theirs.filter((item) => !before.has(keyOf(item)) && !own.has(keyOf(item)))];
}

/** The values of a request. Those whose former content the sender names are merged with what is stored, not written whole. */
export const keepChangesOfOthers = <Given extends object>(stored: object, given: Given, formerValues: Values): Given =>
  mapValues(given, (value, key) =>
    Object.hasOwn(formerValues, key) ? mergeChanges(formerValues[key], value, (stored as Values)[key] ?? null) : value,
  ) as Given;

/** Settings that hold things of their own, which different people may change at the same time. */
const collections = new Set(['widgets', 'nodePositions', 'branchColors']);

/** Like `mergeChanges`, but each other setting is one value: a filter or an order that is mixed from two is what nobody chose. */
export function mergeSettings<Settings extends object>(former: unknown, mine: Settings, theirs: Settings): Settings {
  if (!isRecord(former)) return mine;
  const [own, others] = [mine as Values, theirs as Values];
  const merge = (key: string) => {
    if (collections.has(key)) return mergeChanges(former[key], own[key], others[key]);
    return isEqual(former[key], own[key]) ? others[key] : own[key];
  };
  const merged = union(Object.keys(own), Object.keys(others)).map((key) => [key, merge(key)]);
  return Object.fromEntries(merged.filter(([, value]) => value !== undefined));
}
