import { difference, omit, uniqBy } from 'lodash-es';
import type { ListElement, Uuid, ValuesByKey } from '../../src/shared/records';
import { entryValueKey, getEntryValue } from '../../src/shared/utils/entries/entryValue';
import { elementsOf, isOfCategory } from '../lists/elements';
import { elementsReferringTo } from '../lists/references';
import { getEntryByUuid, referrersOf, type StoredEntry, writeEntry } from './store';

const uuidsOf = (entry: Readonly<ValuesByKey> | undefined, key: `${string}_references`): Uuid[] => entry?.[key] ?? [];

/** Updates the mirrored field of a referenced entry, by adding or removing a reference. */
function changeMirror({ elementData }: ListElement, target: Uuid, change: (held: Uuid[]) => Uuid[]): void {
  const entry = elementData.mirrorElementUUID && getEntryByUuid(target);
  if (!entry || entry.listId !== elementData.childList?.id) return;
  const key = `${elementData.mirrorElementUUID}_references` as const;
  const held = uuidsOf(entry, key);
  const changed = change(held);
  if (changed !== held) writeEntry(entry.id, { [key]: changed });
}

/** Updates the other side of mirrored references after an entry has changed. */
export function mirrorReferences(after: StoredEntry, before?: Readonly<ValuesByKey>): void {
  for (const element of elementsOf(after.listId).filter(isOfCategory('References'))) {
    const key = entryValueKey(element, 'references');
    const [held, former] = [uuidsOf(after, key), uuidsOf(before, key)];
    for (const target of held) {
      if (!former.includes(target)) changeMirror(element, target, (uuids) => (uuids.includes(after.uuid) ? uuids : [...uuids, after.uuid]));
    }
    for (const target of former) {
      if (!held.includes(target)) changeMirror(element, target, (uuids) => uuids.filter((uuid) => uuid !== after.uuid));
    }
  }
}

/** Clears the references of an entry, on both sides. */
export function clearReferences(entry: StoredEntry): StoredEntry {
  const keys = elementsOf(entry.listId)
    .filter(isOfCategory('References'))
    .map((element) => entryValueKey(element, 'references'))
    .filter((key) => uuidsOf(entry, key).length);
  if (!keys.length) return entry;
  const cleared = writeEntry(entry.id, Object.fromEntries(keys.map((key) => [key, []])));
  mirrorReferences(cleared, entry);
  return cleared;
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
