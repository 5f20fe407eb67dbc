/*
 * Turns the text of a repeat expression into named parts and turns a collection into a list of
 * items with ids. Parsing comes first, because the tracking function needs the item name, the key
 * name and the optional id expression. An id comes from that expression, from the key of a record,
 * or from the identity of the value. The duplicate check then works on the finished list and
 * compares nothing but ids.
 */
import { isArrayLike, isPlainObject } from 'lodash-es';
import { uniqueId } from '../utils/uniqueId';

/** The parts of `_item_ in _collection_ as _alias_ track by _expression_`. */
export interface RepeatExpression {
  item: string;
  key?: string;
  collection: string;
  alias?: string;
  trackBy?: string;
}

/**
 * The groups are lazy, so the collection ends at the first `as` or `track by` that lets the rest
 * match. `row in rows as shown track by row.id` gives `row`, `rows`, `shown` and `row.id`.
 */
const repeatPattern = /^\s*([\s\S]+?)\s+in\s+([\s\S]+?)(?:\s+as\s+([\s\S]+?))?(?:\s+track\s+by\s+([\s\S]+?))?\s*$/;
/**
 * `row` fills the first group. `(id, row)` leaves it empty and fills the other two with `id` and
 * `row`.
 */
const itemPattern = /^(?:([\w$]+)|\(\s*([\w$]+)\s*,\s*([\w$]+)\s*\))$/;
const identifier = /^[$a-z_][$\w]*$/i;
const reservedNames = new Set('null undefined this true false $locals index$ first$ middle$ last$ even$ odd$ parent$ root$ id$'.split(' '));

/**
 * Always throws, so the code after a call can rely on the match.
 */
function refuse(message: string, text: string): never {
  console.error(message, text);
  throw new Error('tavRepeat Error');
}

export function parseRepeatExpression(text: string): RepeatExpression {
  const [isRepeat, itemTerm, collection, alias, trackBy] = repeatPattern.exec(text) ?? [];
  if (!isRepeat) refuse("Expected expression in form of '_item_ in _collection_[ track by _id_]' but got '{0}'.", text);

  const [isItem, plainItem, key, keyedItem] = itemPattern.exec(itemTerm) ?? [];
  if (!isItem) {
    refuse("'_item_' in '_item_ in _collection_' should be an identifier or '(_key_, _value_)' expression, but got '{0}'.", itemTerm);
  }
  if (alias && (!identifier.test(alias) || reservedNames.has(alias))) {
    refuse("alias '{0}' is invalid --- must be a valid identifier which is not a reserved name.", alias);
  }
  return { item: plainItem ?? keyedItem, key, collection, alias, trackBy };
}

/** An item of the collection, with a key that identifies it in later renders. */
export interface TrackedItem {
  id: string;
  key: string | number;
  value: unknown;
}

const identities = new WeakMap<object, string>();

/** Objects store their identity in a property, so that a changed copy still belongs to the same row. */
function identityOf(value: unknown): string {
  const kind = typeof value;
  // The type is part of the identity, so 1 and '1' stay different rows, as `number:1` and
  // `string:1`. Equal primitives share one identity and count as duplicates.
  if (value === null || (typeof value !== 'object' && typeof value !== 'function')) return `${kind}:${value}`;
  const record = value as { $$hashKey?: string };
  const known = record.$$hashKey ?? identities.get(value);
  if (known) return known;
  const identity = uniqueId(`${kind}:`);
  // Assigning a property to a frozen object would throw here, so its identity goes into the weak
  // map, which does not keep the object alive.
  if (Object.isExtensible(value)) record.$$hashKey = identity;
  else identities.set(value, identity);
  return identity;
}

const isList = (collection: unknown): collection is ArrayLike<unknown> =>
  Array.isArray(collection) || (isArrayLike(collection) && !isPlainObject(collection));

/** Returns a function that lists the items of a collection with their identities. */
export function makeTracking(
  { item, key: keyName, trackBy }: RepeatExpression,
  $parse: angular.IParseService,
  { skipsDollarKeys }: { skipsDollarKeys: boolean },
) {
  const readId = trackBy ? $parse(trackBy) : undefined;
  // One object serves all items and is overwritten for each, so an id must be read before the next
  // item is handled.
  const locals: Record<string, unknown> = { $id: identityOf };

  return function track(scope: angular.IScope, collection: unknown): TrackedItem[] {
    const isRecord = !isList(collection);

    const trackOne = (key: string | number, value: unknown, index: number): TrackedItem => {
      if (!readId) return { id: isRecord ? String(key) : identityOf(value), key, value };
      locals[item] = value;
      if (keyName) locals[keyName] = key;
      locals.index$ = index;
      return { id: String(readId(scope, locals)), key, value };
    };

    if (!isRecord) return Array.from(collection, (value, index) => trackOne(index, value, index));
    // The index counts after filtering: with `a`, `$b` and `c`, `c` gets 1. A null collection
    // gives no items.
    return Object.entries(collection ?? {})
      .filter(([key]) => !(skipsDollarKeys && key.startsWith('$')))
      .map(([key, value], index) => trackOne(key, value, index));
  };
}

/** Returns the first item with the same identity as an earlier one. */
export function findDuplicate(items: TrackedItem[]): TrackedItem | undefined {
  const seen = new Set<string>();
  // The size on the left is read before the id is added, so equal sizes mean that the id was
  // already there.
  return items.find(({ id }) => seen.size === seen.add(id).size);
}
