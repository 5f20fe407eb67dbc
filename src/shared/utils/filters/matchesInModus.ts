import { isEqual, toString as toText } from 'lodash-es';
import { filterTermModi } from '../../constants/filters';
import type { FilterTermModus } from '../../records';

interface ModusTestOptions {
  query: unknown;
  /** The type of the field: "array" compares items, "float" compares numbers, and all others compare texts. */
  primaryType?: string;
  modusServerName: FilterTermModus;
  /** Whether a missing number counts as 0 in a range. */
  treatNilAsZero?: boolean;
}

type ValueTest = (value: unknown) => boolean;

const always: ValueTest = () => true;
const never: ValueTest = () => false;

function foldCase(value: unknown): unknown {
  if (typeof value === 'string') return value.toLowerCase();
  return Array.isArray(value) ? value.map(foldCase) : value;
}

/** Converts a value to a lower-case text. Missing values become an empty text. */
const toFoldedText = (value: unknown): string => (typeof value === 'string' ? value : toText(value)).toLowerCase();

const isTextEmpty: ValueTest = (value) => value === undefined || value === null || toText(value) === '';

const toFoldedSet = (value: unknown) => new Set(Array.isArray(value) ? (foldCase(value) as unknown[]) : []);

function makeListTest(query: unknown, modus: FilterTermModus): ValueTest {
  const members = toFoldedSet(query);
  if (modus === filterTermModi.CONTAINS) {
    return (value) => {
      if (!Array.isArray(value)) return false;
      for (const member of value) if (members.has(typeof member === 'string' ? member.toLowerCase() : member)) return true;
      return false;
    };
  }
  return (value) => {
    const others = toFoldedSet(value);
    if (others.size !== members.size) return false;
    for (const member of others) if (!members.has(member)) return false;
    return true;
  };
}

function makeEqualityTest(query: unknown): ValueTest {
  const wanted = foldCase(query);
  if (typeof wanted === 'string') return (value) => typeof value === 'string' && value.toLowerCase() === wanted;
  if (typeof wanted !== 'object') return (value) => value === wanted;
  return (value) => isEqual(foldCase(value), wanted);
}

function makeContainsTest(query: unknown): ValueTest {
  const wanted = foldCase(query);
  const text = toFoldedText(query);
  return (value) => {
    if (typeof value === 'string') return value.toLowerCase().includes(text);
    return Array.isArray(value) && (foldCase(value) as unknown[]).includes(wanted);
  };
}

function makeRangeTest(query: unknown, isLowerBound: boolean, treatNilAsZero: boolean): ValueTest {
  const bound = Number.parseFloat(query as string);
  if (Number.isNaN(bound)) return never;

  const read = (value: unknown) => {
    const isNil = value === undefined || value === null;
    return isNil && !treatNilAsZero ? Number.NaN : Number.parseFloat(value as string) || 0;
  };
  return isLowerBound
    ? (value) => (typeof value === 'number' ? value : read(value)) >= bound
    : (value) => (typeof value === 'number' ? value : read(value)) <= bound;
}

/** Parses the query once, to compare it with many values. */
export function makeModusTest({ query, primaryType, modusServerName: modus, treatNilAsZero = true }: ModusTestOptions): ValueTest {
  const isList = primaryType === 'array';
  switch (modus) {
    case filterTermModi.EMPTY:
      return isTextEmpty;
    case filterTermModi.FILLED:
      return (value) => !isTextEmpty(value);
    case filterTermModi.EQUALS:
      return isList ? makeListTest(query, modus) : makeEqualityTest(query);
    case filterTermModi.CONTAINS:
      return isList ? makeListTest(query, modus) : makeContainsTest(query);
    case filterTermModi.STARTS_WITH:
    case filterTermModi.ENDS_WITH: {
      if (isList) return always;
      const text = toFoldedText(query);
      if (modus === filterTermModi.STARTS_WITH) return (value) => toFoldedText(value).startsWith(text);
      return (value) => toFoldedText(value).endsWith(text);
    }
    case filterTermModi.GREATER_OR_EQUAL:
    case filterTermModi.LESS_OR_EQUAL:
      return primaryType === 'float' ? makeRangeTest(query, modus === filterTermModi.GREATER_OR_EQUAL, treatNilAsZero) : always;
    default:
      return always;
  }
}

/**
 * How a value compares with the query of a filter term.
 *
 * |                     | list                     | text                 | number               |
 * | ------------------- | ------------------------ | -------------------- | -------------------- |
 * | equals              | the same members         | the same             | the same             |
 * | contains            | one member in common     | the query is in it   | never                |
 * | starts or ends with | always                   | as it says           | its numeral does     |
 * | at least, at most   | always                   | always               | as it says           |
 * | empty, filled       | without, with a member   | without, with a text | never, always        |
 */
export const matchesInModus = ({ value, ...options }: ModusTestOptions & { value: unknown }): boolean => makeModusTest(options)(value);
