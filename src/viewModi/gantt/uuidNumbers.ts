import type { Uuid } from '../../shared/records';

const pattern = /^([\da-f]{8})-([\da-f]{4})-([\da-f]{4})-([\da-f]{4})-([\da-f]{4})([\da-f]{8})$/;
const readWord = (text: string) => Number.parseInt(text, 16) | 0;
const digitsOfBytes = Array.from({ length: 256 }, (_, byte) => byte.toString(16).padStart(2, '0'));
const writeHalf = (half: number) => digitsOfBytes[(half >>> 8) & 255] + digitsOfBytes[half & 255];

function parse(uuid: Uuid): readonly number[] | undefined {
  const [, first, second, third, fourth, fifth, sixth] = pattern.exec(uuid) ?? [];
  return first === undefined ? undefined : [readWord(first), readWord(second + third), readWord(fourth + fifth), readWord(sixth)];
}

/** Numbers uuids from 0. Each takes 16 bytes and one place in a hash table, an eighth of what a map of strings needs. */
export function makeUuidNumbers() {
  let words = new Int32Array(4 * 256);
  /** The hash table. Stores each number plus 1 in the first free place from its hash on. */
  let places = new Int32Array(512);
  let count = 0;
  /** Uuids that do not have the usual format. */
  const unusual = new Map<Uuid, number>();
  const unusualTexts = new Map<number, Uuid>();

  /** Returns the place that has the number, or the free one where it belongs. */
  function findPlace([first, second, third, fourth]: readonly number[] | Int32Array): number {
    let place = Math.imul(first ^ fourth, 0x9e3779b1) >>> 0;
    for (; ; place += 1) {
      place %= places.length;
      const start = 4 * (places[place] - 1);
      if (start < 0) return place;
      if (words[start] === first && words[start + 1] === second && words[start + 2] === third && words[start + 3] === fourth) return place;
    }
  }

  function grow() {
    const former = words;
    words = new Int32Array(2 * former.length);
    words.set(former);
    places = new Int32Array(2 * places.length);
    for (let number = 0; number < count; number += 1) {
      if (!unusualTexts.has(number)) places[findPlace(words.subarray(4 * number, 4 * number + 4))] = number + 1;
    }
  }

  return {
    /** The number of uuids. */
    count: () => count,
    /** Returns -1 for an unknown uuid. */
    find(uuid: Uuid): number {
      const parsed = parse(uuid);
      return parsed ? places[findPlace(parsed)] - 1 : (unusual.get(uuid) ?? -1);
    },
    findOrAdd(uuid: Uuid): number {
      const parsed = parse(uuid);
      const known = parsed ? places[findPlace(parsed)] - 1 : (unusual.get(uuid) ?? -1);
      if (known >= 0) return known;
      if (4 * count === words.length) grow();
      const number = count;
      count += 1;
      if (parsed) {
        places[findPlace(parsed)] = number + 1;
        words.set(parsed, 4 * number);
      } else {
        unusual.set(uuid, number);
        unusualTexts.set(number, uuid);
      }
      return number;
    },
    toUuid(number: number): Uuid {
      const text = unusualTexts.get(number);
      if (text !== undefined) return text;
      const at = 4 * number;
      const [first, second, third, fourth] = [words[at], words[at + 1], words[at + 2], words[at + 3]];
      const start = `${writeHalf(first >>> 16)}${writeHalf(first)}-${writeHalf(second >>> 16)}-${writeHalf(second)}`;
      return `${start}-${writeHalf(third >>> 16)}-${writeHalf(third)}${writeHalf(fourth >>> 16)}${writeHalf(fourth)}`;
    },
  };
}
