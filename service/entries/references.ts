import { uniqBy } from 'lodash-es';
import type { ListElement, Uuid } from '../../src/shared/records';
import { elementsOf, elementsReferringTo, isOfCategory } from '../elements';
import { getEntryByUuid, referrersOf, type StoredEntry, writeEntry } from './store';

const uuidsOf = (entry: Readonly<Record<string, any>> | undefined, key: string): Uuid[] => entry?.[key] ?? [];

/** Takes an entry out of the fields that hold its references back, or puts it in. */
function changeMirror({ elementData }: ListElement, target: Uuid, change: (held: Uuid[]) => Uuid[]): void {
  const entry = elementData.mirrorElementUUID && getEntryByUuid(target);
  if (!entry || entry.listId !== elementData.childList?.id) return;
  const key = `${elementData.mirrorElementUUID}_references`;
  writeEntry(entry.id, { [key]: change(uuidsOf(entry, key)) });
}

/** Brings the other side of mirrored references in step with an entry that has changed. */
export function mirrorReferences(after: StoredEntry, before?: Readonly<Record<string, any>>): void {
  for (const element of elementsOf(after.listId).filter(isOfCategory('References'))) {
    const key = `${element.uuid}_references`;
    const [held, former] = [uuidsOf(after, key), uuidsOf(before, key)];
    for (const target of held) {
      if (!former.includes(target)) changeMirror(element, target, (uuids) => [...uuids.filter((uuid) => uuid !== after.uuid), after.uuid]);
    }
    for (const target of former) {
      if (!held.includes(target)) changeMirror(element, target, (uuids) => uuids.filter((uuid) => uuid !== after.uuid));
    }
  }
}

/** Empties the references of an entry, on both sides. */
export function clearReferences(entry: StoredEntry): StoredEntry {
  const keys = elementsOf(entry.listId)
    .filter(isOfCategory('References'))
    .map(({ uuid }) => `${uuid}_references`)
    .filter((key) => uuidsOf(entry, key).length);
  if (!keys.length) return entry;
  const cleared = writeEntry(entry.id, Object.fromEntries(keys.map((key) => [key, []])));
  mirrorReferences(cleared, entry);
  return cleared;
}

/** The entries that show the title of this one: its parents, and all that refer to it. */
export function entriesThatShow(entry: StoredEntry): StoredEntry[] {
  const own = elementsOf(entry.listId).filter(isOfCategory('Subentries', 'Dependencies'));
  const showing = [...own, ...elementsReferringTo(entry.listId)].flatMap((element) => referrersOf(entry, element));
  return uniqBy(showing, 'id').filter(({ id }) => id !== entry.id);
}

/** Gives the entries that show this one a new stamp, so that clients read its new title. */
export function refreshThoseThatShow(entry: StoredEntry): void {
  for (const { id } of entriesThatShow(entry)) writeEntry(id);
}
