/*
 * Keeps the two sides of a mirrored reference in step when an entry changes or disappears. For
 * each mirrored reference field, the entry's present references get its uuid and a fresh record of
 * it, and those it no longer has lose both. Referenced entries that are not found in the tree are
 * skipped, and the others are stored and marked as changed one by one.
 */
import { sortBy, without } from 'lodash-es';
import type { ListElement, Uuid } from '../../../shared/records';
import { entryValueKey } from '../../../shared/utils/entries/entryValue';
import type { MarkResourceAsUpdated, StateTree } from '../../types';
import type { FamilyTools } from '../actionHandler';
import { type DerivedKeys, type Entry, getMinimalEntryForReferencesSort, withValues } from './derivedKeys';
import type { StoredEntries } from './storedEntries';

/**
 * A reference field is held under two keys, the uuids and a record per referenced entry. Both must
 * change together.
 */
const keysOf = (uuid: Uuid) => ({ references: entryValueKey({ uuid }, 'references'), records: entryValueKey({ uuid }, 'references_sort') });

/** Returns the values of a reference field without one of its entries. */
export function withoutReference(entry: Entry, elementUuid: Uuid, uuid: Uuid): Entry {
  const { references, records } = keysOf(elementUuid);
  // Missing values count as empty, so both keys hold arrays afterwards, even if the entry had no
  // references.
  return withValues(entry, {
    [references]: without(entry[references] ?? [], uuid),
    [records]: (entry[records] ?? []).filter((record) => record.uuid !== uuid),
  });
}

/** Returns the list and field in which the referenced entries store the reference back. */
const mirrorOf = ({ elementData }: ListElement) => {
  const listId = elementData?.childList?.id;
  const elementUuid = elementData?.mirrorElementUUID;
  // Without both a target list and a target field, the reference goes one way and nothing is
  // mirrored.
  return listId && elementUuid ? { listId, elementUuid } : null;
};

/** Updates mirrored references: if an entry references another one, that one references it back. */
export function makeMirrorReferences({
  findEntry,
  _markListEntryAsUpdated,
  getCategoryOfElement,
}: FamilyTools & DerivedKeys & StoredEntries) {
  function removeEntryFromMirrorReferences({
    data,
    listEntryUuid,
    referenceElement,
    removedReferences,
    markResourceAsUpdated,
  }: {
    data: StateTree;
    listEntryUuid: Uuid;
    referenceElement: ListElement;
    removedReferences: readonly Uuid[];
    markResourceAsUpdated: MarkResourceAsUpdated;
  }): StateTree {
    const mirror = mirrorOf(referenceElement);
    if (!mirror) return data;
    for (const uuid of removedReferences) {
      const referenced = findEntry(data, mirror.listId, uuid);
      if (!referenced) continue;
      _markListEntryAsUpdated(data, withoutReference(referenced, mirror.elementUuid, listEntryUuid), 'CHANGED', markResourceAsUpdated);
    }
    return data;
  }

  function updateMirrorReferencesForEntry({
    data,
    listElements,
    oldListEntry,
    updatedListEntry,
    markResourceAsUpdated,
  }: {
    data: StateTree;
    listElements: readonly ListElement[];
    oldListEntry?: Entry;
    updatedListEntry: Entry;
    markResourceAsUpdated: MarkResourceAsUpdated;
  }): StateTree {
    for (const element of listElements) {
      const mirror = mirrorOf(element);
      if (!mirror || getCategoryOfElement(data, element).name !== 'References') continue;
      const record = getMinimalEntryForReferencesSort(updatedListEntry);
      // If the caller passes no old version, as for a new entry, this is empty and no reference is
      // removed.
      const former: Uuid[] = oldListEntry?.[entryValueKey(element, 'references')] ?? [];
      const present: Uuid[] = updatedListEntry[entryValueKey(element, 'references')] ?? [];
      const keys = keysOf(mirror.elementUuid);

      // Covers all present references and not just new ones, because the record of this entry may
      // be outdated in each of them.
      for (const uuid of present) {
        const referenced = findEntry(data, mirror.listId, uuid);
        if (!referenced) continue;
        // The set avoids a duplicate: a uuid that is already there keeps its position, and a new
        // one goes to the end.
        const references: Uuid[] = [...new Set<Uuid>([...(referenced[keys.references] ?? []), record.uuid])];
        const records = referenced[keys.records] ?? [];
        const isKnown = records.some((other) => other.uuid === record.uuid);
        // Replaces the known record, or appends a new one. Records then follow the order of the
        // uuids: with references [A, B] and records [B, A], adding C gives A, B, C in both.
        const renewed = isKnown ? records.map((other) => (other.uuid === record.uuid ? record : other)) : [...records, record];
        const changed = withValues(referenced, {
          [keys.references]: references,
          [keys.records]: sortBy(renewed, (other) => references.indexOf(other.uuid)),
        });
        _markListEntryAsUpdated(data, changed, 'CHANGED', markResourceAsUpdated);
      }
      // Only references that were dropped are cleaned up: going from [X, Y] to [Y, Z] removes this
      // entry from X, while Y and Z were handled above.
      removeEntryFromMirrorReferences({
        data,
        listEntryUuid: record.uuid,
        referenceElement: element,
        removedReferences: without(former, ...present),
        markResourceAsUpdated,
      });
    }
    return data;
  }

  return { updateMirrorReferencesForEntry, removeEntryFromMirrorReferences };
}

export type MirrorReferences = ReturnType<typeof makeMirrorReferences>;
