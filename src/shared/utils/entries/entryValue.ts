/**
 * Entries store each part of a field's value under the key `<element uuid>_<part>`. These functions read and write them with the
 * correct types.
 */
import type { ValueOfPart, ValuePart } from '../../records';
import { textPlaceIn } from '../texts/textPlace';

export type { ValueOfPart, ValuePart };

interface Element {
  uuid: string;
}

export const entryValueKey = <Part extends ValuePart>(element: Element, part: Part) => `${element.uuid}_${part}` as const;

/** Names the text of an entry's field, for `TextDrafts`. */
export const entryTextPlace = (entry: Parameters<typeof textPlaceIn>[0], element: Element) =>
  textPlaceIn(entry, entryValueKey(element, 'text'));

/** Caches the keys. A newly built string must be hashed for every lookup, which would dominate loops over thousands of entries. */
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

/** Returns undefined if the entry, the field or the value is missing. */
export function getEntryValue<Part extends ValuePart>(
  entry: object | null | undefined,
  element: Element | null | undefined,
  part: Part,
): ValueOfPart<Part> | undefined {
  return element ? (entry as Record<string, ValueOfPart<Part>> | null | undefined)?.[getCachedKey(element, part)] : undefined;
}

/** Returns the keys and values for an entry or an update: `toEntryValues(element, { text: 'Milk' })`. */
export function toEntryValues(
  element: Element,
  parts: { [Part in ValuePart]?: ValueOfPart<Part> },
): Record<`${string}_${string}`, unknown> {
  return Object.fromEntries(Object.entries(parts).map(([part, value]) => [`${element.uuid}_${part}`, value]));
}
