/** An entry stores each part of a field's value under `<element uuid>_<part>`. These functions are the typed way to those keys. */
import type { ValueOfPart, ValuePart } from '../../records';

export type { ValueOfPart, ValuePart };

interface Element {
  uuid: string;
}

export const entryValueKey = <Part extends ValuePart>(element: Element, part: Part) => `${element.uuid}_${part}` as const;

/** A key that is put together anew must be hashed for every lookup, which dominates loops over thousands of entries. */
const keysByUuid = new Map<string, Partial<Record<ValuePart, string>>>();
function getCachedKey(element: Element, part: ValuePart): string {
  let keys = keysByUuid.get(element.uuid);
  if (!keys) {
    keys = {};
    keysByUuid.set(element.uuid, keys);
  }
  keys[part] ??= entryValueKey(element, part);
  return keys[part];
}

/** Undefined when the entry has no such value, and without an entry or an element. */
export function getEntryValue<Part extends ValuePart>(
  entry: object | null | undefined,
  element: Element | null | undefined,
  part: Part,
): ValueOfPart<Part> | undefined {
  return element ? (entry as Record<string, ValueOfPart<Part>> | null | undefined)?.[getCachedKey(element, part)] : undefined;
}

/** The keys and values for an entry or an update: `toEntryValues(element, { text: 'Milk' })`. */
export function toEntryValues(
  element: Element,
  parts: { [Part in ValuePart]?: ValueOfPart<Part> },
): Record<`${string}_${string}`, unknown> {
  return Object.fromEntries(Object.entries(parts).map(([part, value]) => [`${element.uuid}_${part}`, value]));
}
