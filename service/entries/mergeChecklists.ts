import { memoize } from 'lodash-es';
import type { Checklist, Uuid } from '../../src/shared/records';
import { mergeChanges } from '../../src/shared/utils/entries/mergeChanges';

type Item = Checklist['items'][number];

/** How many former items that are gone are compared with a new one. */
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
 * Returns the former index of each item, or -1 for a new one. Items have no id. New ones are added at the end, so items that replace as many
 * others before the end are the same with corrected texts. Otherwise the texts must be similar.
 */
function findOrigins(former: readonly string[], present: readonly string[]): number[] {
  const places = new Map<string, number[]>();
  for (const [line, text] of [...former.entries()].reverse()) {
    const lines = places.get(text);
    if (lines) lines.push(line);
    else places.set(text, [line]);
  }
  const origins = present.map((text) => places.get(text)?.pop() ?? -1);
  const found = new Set(origins);
  for (let end = 0; end < present.length; end++) {
    const start = end;
    while (origins[end] < 0) end++;
    const from = start ? origins[start - 1] + 1 : 0;
    let to = from;
    while (to < former.length && !found.has(to)) to++;
    const isReplaced = to - from === end - start && end < present.length;
    for (let line = start; isReplaced && line < end; line++) origins[line] = from + line - start;
  }
  const replaced = new Set(origins);
  const gone = [...former.keys()].filter((origin) => !replaced.has(origin));
  for (const [line, text] of present.entries()) {
    if (origins[line] >= 0) continue;
    const index = gone.slice(0, SEARCH_DEPTH).findIndex((origin) => isSimilar(former[origin], text));
    if (index >= 0) [origins[line]] = gone.splice(index, 1);
  }
  return origins;
}

/** Gives the items of the former version and of both users' ids, which are the same for the same item. */
function identify(versions: readonly (readonly Item[])[]) {
  const texts = versions.map((items) => items.map(({ text }) => text));
  const origins = texts.map((present) => findOrigins(texts[0], present));
  const textsByOrigin = texts.map((present, version) => new Map(origins[version].map((origin, line) => [origin, present[line]])));
  /** If both have corrected an item in different ways, or one has removed it, the corrected versions are kept like new items. */
  const isSame = (origin: number) => origin >= 0 && new Set(textsByOrigin.map((byOrigin) => byOrigin.get(origin))).size < 3;
  return versions.map((items, version) => {
    const counts = new Map<string, number>();
    return items.map((item, line) => {
      const origin = origins[version][line];
      if (isSame(origin)) return { id: origin, item };
      const count = counts.get(item.text) ?? 0;
      counts.set(item.text, count + 1);
      return { id: `${count}:${item.text}`, item };
    });
  });
}

/** Merges the changes of two users to the checklists of an entry. */
export function mergeChecklists(former: readonly Checklist[], mine: readonly Checklist[], theirs: readonly Checklist[]): Checklist[] {
  const versions = [former, mine, theirs];
  const itemsOf = memoize((uuid: Uuid) => identify(versions.map((lists) => lists.find((list) => list.uuid === uuid)?.items ?? [])));
  const [before, own, others] = versions.map((lists, version) => lists.map((list) => ({ ...list, items: itemsOf(list.uuid)[version] })));
  const merged = mergeChanges(before, own, others) as typeof own;
  return merged.map((list) => ({ ...list, items: list.items.map(({ item }) => item) }));
}
