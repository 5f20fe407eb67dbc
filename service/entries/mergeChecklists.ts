import type { Checklist } from '../../src/shared/records';
import { mergeChanges } from '../../src/shared/utils/entries/mergeChanges';
import { compareLines } from '../../src/shared/utils/texts/compareLines';

type Item = Checklist['items'][number];

/** How many new items are compared with a former one that is gone. */
const SEARCH_DEPTH = 10;

/** Whether a text may be a correction of the other one: it has most of its beginning and end, or two letters have changed places. */
function isSimilar(one: string, other: string): boolean {
  const length = Math.min(one.length, other.length);
  let start = 0;
  while (start < length && one[start] === other[start]) start++;
  let end = 0;
  while (end < length - start && one.at(-1 - end) === other.at(-1 - end)) end++;
  const isSwapped =
    one.length === other.length && start + end === length - 2 && one[start] === other[start + 1] && one[start + 1] === other[start];
  return isSwapped || start + end > length * 0.75;
}

/**
 * Returns the former index of each item, or -1 for a new one. Items have no id. New ones are added at the end, so an item that replaces
 * another one before the end is the same with a corrected text. At the end, the texts must be similar.
 */
function findOrigins(former: readonly string[], present: readonly string[]): number[] {
  const origins = present.map(() => -1);
  const [formerTexts, presentTexts] = [new Set(former), new Set(present)];
  const last = { from: former.length, to: former.length, start: present.length, end: present.length };
  let [at, shift] = [0, 0];
  for (const { from, to, start, end } of [...compareLines(former, present), last]) {
    for (; at < from; at++) origins[at + shift] = at;
    const isReplaced = to - from === end - start && end < present.length;
    for (let next = start; at < to; at++) {
      if (presentTexts.has(former[at])) continue;
      const candidates = isReplaced
        ? [start + at - from]
        : Array.from({ length: Math.min(end - next, SEARCH_DEPTH) }, (_, line) => next + line);
      const place = candidates.find((line) => !formerTexts.has(present[line]) && (isReplaced || isSimilar(former[at], present[line])));
      if (place === undefined) continue;
      origins[place] = at;
      next = place + 1;
    }
    shift = end - to;
  }

  const found = new Set(origins);
  const moved = new Map<string, number[]>();
  for (const [line, text] of former.entries()) {
    if (!found.has(line)) moved.set(text, [...(moved.get(text) ?? []), line]);
  }
  return origins.map((origin, line) => (origin < 0 ? (moved.get(present[line])?.shift() ?? -1) : origin));
}

/** Gives the items of all versions ids, which are the same for the same item. */
function identify(former: readonly Item[], mine: readonly Item[], theirs: readonly Item[]) {
  const [before, own, others] = [former, mine, theirs].map((items) => items.map(({ text }) => text));
  const [ownOrigins, othersOrigins] = [own, others].map((texts) => findOrigins(before, texts));
  const [ownTexts, othersTexts] = [
    new Map(ownOrigins.map((origin, line) => [origin, own[line]])),
    new Map(othersOrigins.map((origin, line) => [origin, others[line]])),
  ];
  /** If both have corrected an item in different ways, or one has removed it, the corrected versions are kept like new items. */
  const isSame = (origin: number) => origin >= 0 && new Set([before[origin], ownTexts.get(origin), othersTexts.get(origin)]).size < 3;
  const wrap = (items: readonly Item[], origins: Iterable<number>) => {
    const counts = new Map<string, number>();
    return Array.from(origins, (origin, line) => {
      const item = items[line];
      if (isSame(origin)) return { id: origin, item };
      const count = counts.get(item.text) ?? 0;
      counts.set(item.text, count + 1);
      return { id: `${count}:${item.text}`, item };
    });
  };
  return [wrap(former, before.keys()), wrap(mine, ownOrigins), wrap(theirs, othersOrigins)];
}

/** Merges the changes of two users to the checklists of an entry. */
export function mergeChecklists(former: readonly Checklist[], mine: readonly Checklist[], theirs: readonly Checklist[]): Checklist[] {
  const versions = [former, mine, theirs].map((lists) => new Map(lists.map((list) => [list.uuid, list])));
  const items = new Map(
    [...new Set(versions.flatMap((lists) => [...lists.keys()]))].map((uuid) => {
      const [before, own, others] = versions.map((lists) => lists.get(uuid)?.items ?? []);
      return [uuid, identify(before, own, others)];
    }),
  );
  const [before, own, others] = [former, mine, theirs].map((lists, version) =>
    lists.map((list) => ({ ...list, items: items.get(list.uuid)![version] })),
  );
  const merged = mergeChanges(before, own, others) as typeof own;
  return merged.map((list) => ({ ...list, items: list.items.map(({ item }) => item) }));
}
