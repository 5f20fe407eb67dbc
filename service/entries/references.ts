import { difference, omit, union, uniq, uniqBy } from 'lodash-es';
import type { ListElement, Uuid, ValuesByKey } from '../../src/shared/records';
import { entryValueKey, getEntryValue } from '../../src/shared/utils/entries/entryValue';
import { elements, elementsOf, isOfCategory } from '../lists/elements';
import { elementsReferringTo } from '../lists/references';
import { findLeftBehind, getEntryByUuid, referrersOf, type StoredEntry, writeEntry } from './store';

const uuidsOf = (entry: Readonly<ValuesByKey> | undefined, key: `${string}_references`): Uuid[] => entry?.[key] ?? [];

/** Updates the mirrored field of a referenced entry, by adding or removing a reference. */
function changeMirror({ elementData }: ListElement, target: Uuid, change: (held: Uuid[]) => Uuid[]): void {
  const entry = elementData.mirrorElementUUID && getEntryByUuid(target);
  if (!entry || entry.listId !== elementData.childList?.id) return;
  const key = `${elementData.mirrorElementUUID}_references` as const;
  const held = uuidsOf(entry, key);
  const changed = change(held);
  if (changed.length !== held.length) writeEntry(entry.id, { [key]: changed });
}

/**
 * Updates the other side of mirrored references after entries of a list have changed. Each referenced entry is written once, since thousands
 * can refer to the same one. `befores` are the former values in the same order, and missing for new entries.
 */
export function mirrorReferences(afters: readonly StoredEntry[], befores: readonly Readonly<ValuesByKey>[] = []): void {
  for (const element of afters.length ? elementsOf(afters[0].listId).filter(isOfCategory('References')) : []) {
    const key = entryValueKey(element, 'references');
    const [added, removed] = [new Map<Uuid, Uuid[]>(), new Map<Uuid, Uuid[]>()];
    for (const [index, after] of afters.entries()) {
      const [held, former] = [uuidsOf(after, key), uuidsOf(befores[index], key)];
      for (const target of difference(held, former)) added.set(target, [...(added.get(target) ?? []), after.uuid]);
      for (const target of difference(former, held)) removed.set(target, [...(removed.get(target) ?? []), after.uuid]);
    }
    for (const [target, uuids] of added) changeMirror(element, target, (held) => union(held, uuids));
    for (const [target, uuids] of removed) changeMirror(element, target, (held) => difference(held, uuids));
  }
}

/** Whether the entries of another list that refer to this one can refer to no second one. So its copies refer to none. */
export const isTakenByOne = ({ elementData: { mirrorElementUUID } }: ListElement) =>
  Boolean(mirrorElementUUID) && elements.first({ uuid: mirrorElementUUID, deprecated_at: null })?.elementData.multiple === false;

/** Clears the references of entries, on both sides: all, or those in these fields. */
export function clearReferences(entries: readonly StoredEntry[], fields?: Readonly<Record<Uuid, unknown>>): void {
  const keys = (entries.length ? elementsOf(entries[0].listId) : [])
    .filter((element) => isOfCategory('References')(element) && (!fields || element.uuid in fields))
    .map((element) => entryValueKey(element, 'references'));
  const held = entries.filter((entry) => keys.some((key) => uuidsOf(entry, key).length));
  const cleared = held.map(({ id }) => writeEntry(id, Object.fromEntries(keys.map((key) => [key, []]))));
  mirrorReferences(cleared, held);
}

/** Returns those of the entries, all of one list, to which fields of others refer. */
export function findReferredTo(entries: readonly StoredEntry[]): ReadonlySet<Uuid> {
  const elements = entries.length ? elementsReferringTo(entries[0].listId) : [];
  const uuidsIn = (element: ListElement) =>
    referrersOf(entries, element).flatMap((referrer) => uuidsOf(referrer, entryValueKey(element, 'references')));
  return new Set(elements.flatMap(uuidsIn));
}

/** Removes entries that are about to be deleted from the references and dependencies of all others. */
export function removeFromReferrers(entries: readonly StoredEntry[]): void {
  if (!entries.length) return;
  const [{ listId }] = entries;
  const uuids = entries.map(({ uuid }) => uuid);
  for (const element of [...elementsOf(listId).filter(isOfCategory('Dependencies')), ...elementsReferringTo(listId)]) {
    for (const referrer of uniqBy(referrersOf(entries, element), 'id')) {
      const tags = getEntryValue(referrer, element, 'tags');
      writeEntry(referrer.id, {
        [entryValueKey(element, 'references')]: difference(uuidsOf(referrer, entryValueKey(element, 'references')), uuids),
        ...(tags && { [entryValueKey(element, 'tags')]: omit(tags, uuids) }),
      });
    }
  }
}

/** Lets others refer to entries that are back in their former list, instead of to the archived ones that had stayed behind there. */
export function referToReturned(entries: readonly StoredEntry[]): void {
  const returned = new Map<Uuid, Uuid>();
  const left = entries.flatMap((entry) => {
    const here = findLeftBehind(entry).filter(({ listId }) => listId === entry.listId);
    for (const { uuid } of here) returned.set(uuid, entry.uuid);
    return here;
  });
  for (const element of left.length ? elementsReferringTo(left[0].listId) : []) {
    const key = entryValueKey(element, 'references');
    for (const referrer of referrersOf(left, element)) {
      const references = uniq(uuidsOf(referrer, key).map((uuid) => returned.get(uuid) ?? uuid));
      mirrorReferences([writeEntry(referrer.id, { [key]: references })], [referrer]);
    }
  }
}

/** Returns the entries that show the titles of the given ones: their parents, and all that refer to them. */
function entriesThatShow(entries: readonly StoredEntry[]): StoredEntry[] {
  const shown = new Set(entries.map(({ uuid }) => uuid));
  const [{ listId }] = entries;
  const linking = [...elementsOf(listId).filter(isOfCategory('Subentries', 'Dependencies')), ...elementsReferringTo(listId)];
  const showing = linking.flatMap((element) => referrersOf(entries, element));
  return uniqBy(showing, 'id').filter(({ uuid }) => !shown.has(uuid));
}

/** Gives the entries that show these a new timestamp, so that clients load the new titles. All of `entries` are in one list. */
export function refreshThoseThatShow(entries: readonly StoredEntry[]): void {
  if (entries.length) for (const { id } of entriesThatShow(entries)) writeEntry(id);
}
