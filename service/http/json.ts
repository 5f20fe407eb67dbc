import { constants } from 'node:buffer';
import { isPlainObject, omitBy, pickBy } from 'lodash-es';
import { failure } from './errors';

/** Much deeper than anything that clients send, but shallow enough for the stack and the database's JSON parser. */
const MAXIMAL_DEPTH = 200;

function isTooDeep(text: string): boolean {
  let depth = 0;
  let isInString = false;
  for (let index = 0; index < text.length; index++) {
    const character = text[index];
    if (character === '"') isInString = !isInString;
    else if (isInString) index += character === '\\' ? 1 : 0;
    else if (character === '}' || character === ']') depth--;
    else if ((character === '{' || character === '[') && ++depth > MAXIMAL_DEPTH) return true;
  }
  return false;
}

/** Parses JSON from a request. `malformed` creates the error for invalid JSON. */
export function parseJson(text: string, malformed: () => Error): unknown {
  if (isTooDeep(text)) throw failure('BAD_REQUEST', `JSON may be nested ${MAXIMAL_DEPTH} levels deep at most.`);
  try {
    return JSON.parse(text);
  } catch {
    throw malformed();
  }
}

/** Longer strings are allocated separately by the system, which takes longer than the rest of the response. */
const LONGEST_TEXT = 64 * 1024;
/** The number of array items that are serialized at once. */
const SLICE = 16;
const isLong = (value: unknown): value is unknown[] => Array.isArray(value) && value.length > SLICE;

/** Cached JSON of records that are sent repeatedly, null until it is needed. */
const keptTexts = new WeakMap<object, string | null>();
/** Caches the JSON of a record. Do not change the record afterwards, and do not send it to receivers who may see different parts of it. */
export const keepText = (record: object): void => void keptTexts.set(record, null);

/** Returns the bytes of `stringify(value)`, assembled from short texts. Long arrays are moved to the end of their record. */
export function toJsonBytes(value: unknown, stringify: (part: unknown) => string): Uint8Array {
  const parts: Buffer[] = [];
  let length = 0;
  let text = '';
  function write(more: string, isLast = false) {
    text += more;
    if (text.length < LONGEST_TEXT && !isLast) return;
    const part = Buffer.from(text);
    length += part.length;
    if (length > constants.MAX_STRING_LENGTH) throw new RangeError('No client can read such a long text.');
    parts.push(part);
    text = '';
  }
  function writeRecord(record: object): string {
    const text = keptTexts.get(record) ?? stringify(record);
    keptTexts.set(record, text);
    return text;
  }
  const areKept = (items: readonly unknown[]): items is object[] => items.every((item) => keptTexts.has(item as object));
  function writeList(items: readonly unknown[]) {
    write('[');
    for (let start = 0; start < items.length; start += SLICE) {
      const part = items.slice(start, start + SLICE);
      const slice = areKept(part) ? part.map(writeRecord).join() : stringify(part).slice(1, -1);
      write(start ? `,${slice}` : slice);
    }
    write(']');
  }

  if (isLong(value)) writeList(value);
  else if (isPlainObject(value) && Object.values(value as object).some(isLong)) {
    const others = stringify(omitBy(value as object, isLong)).slice(0, -1);
    write(others);
    for (const [index, [key, list]] of Object.entries(pickBy(value as Record<string, unknown>, isLong)).entries()) {
      write(`${index || others.length > 1 ? ',' : ''}${JSON.stringify(key)}:`);
      writeList(list);
    }
    write('}');
  } else write(stringify(value));
  write('', true);
  return Buffer.concat(parts);
}
