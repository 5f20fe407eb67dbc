/*
 * Checks the Dependencies fields of an entry whose targets differ from before. It throws if the
 * entry can be reached from its own targets, and otherwise removes tags that belong to no current
 * target.
 */
import { isEqual, pick } from 'lodash-es';
import type { ListElement, Uuid, ValuesByKey } from '../../src/shared/records';
import { entryValueKey, getEntryValue } from '../../src/shared/utils/entries/entryValue';
import { describedFailure } from '../http/errors';
import { elementsOf, isOfCategory } from '../lists/elements';
import { entriesOf, type StoredEntry, writeEntry } from './store';

const targetsOf = (entry: Readonly<ValuesByKey> | undefined, element: ListElement): Uuid[] =>
  getEntryValue(entry, element, 'references') ?? [];

/** Whether an entry depends on itself, directly or through others. */
function isInCircle(entry: StoredEntry, element: ListElement): boolean {
  const byUuid = new Map([...entriesOf(entry.listId).values()].map((candidate) => [candidate.uuid, candidate]));
  // Starts with the targets and not the entry itself, so finding the entry in the set proves a
  // circle.
  const seen = new Set(targetsOf(entry, element));
  // A Set also visits members added during the loop, so this follows indirect targets. If A needs
  // B, B needs C and C needs A, the set grows from B to C to A. Known uuids are not added again,
  // so the loop ends.
  for (const uuid of seen) for (const target of targetsOf(byUuid.get(uuid), element)) seen.add(target);
  return seen.has(entry.uuid);
}

/** Rejects circular dependencies, and removes the tags of deleted dependencies. */
export function adjustDependencies(after: StoredEntry, before?: StoredEntry): void {
  for (const element of elementsOf(after.listId).filter(isOfCategory('Dependencies'))) {
    const targets = targetsOf(after, element);
    if (isEqual(targets, targetsOf(before, element))) continue;
    if (isInCircle(after, element)) throw describedFailure('DEPENDENCIES_CYCLE', 'ERRORS.ENTRY_DEPENDS_ON_ITSELF');
    const key = entryValueKey(element, 'tags');
    const tags = pick(after[key] ?? {}, targets);
    if (!isEqual(tags, after[key] ?? {})) writeEntry(after.id, { [key]: tags });
  }
}
