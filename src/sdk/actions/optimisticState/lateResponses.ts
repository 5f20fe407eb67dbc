import { pick } from 'lodash-es';
import type { Stamp } from '../../../shared/records';
import type { HeldKind, Identifiers, InMemoryDb, ListSynchronization, ResourceHandler, ResourceHandlers, UpdateOptions } from '../../types';

interface ListRecord {
  listId: number;
  uuid: string;
  updated_at?: Stamp;
}

/** The timestamp up to which the offline copy of a list is complete, by kind. */
const downloadedUntil: Partial<Record<HeldKind, (copy: ListSynchronization) => Stamp | undefined>> = {
  LIST_ENTRY: (copy) => copy.nextWatermark?.updated_at,
  LIST_ELEMENT: (copy) => copy.nextElementWatermark,
  VIEW: (copy) => copy.nextViewWatermark,
  LIST_FILTER: (copy) => copy.nextFilterWatermark,
  RECURRENCE_RULE: (copy) => copy.nextRecurrenceRuleWatermark,
};

/** The collections that a response can contain completely, with the kind of their members. */
const memberKinds: Partial<Record<HeldKind, 'LIST_ELEMENT' | 'VIEW'>> = { LIST_ELEMENTS: 'LIST_ELEMENT', VIEWS: 'VIEW' };

/**
 * Filters the response to a change before it is written to the state. The state itself keeps records that are newer than those in the
 * response (`keepNewer`). In addition, a late response must neither restore records that were removed in the meantime, nor remove new
 * ones.
 */
export function withoutOvertakenRecords(
  inMemoryDb: InMemoryDb,
  resourceHandlers: ResourceHandlers,
  always: Pick<UpdateOptions, 'onHeld'> = {},
): InMemoryDb {
  function isGone(kind: HeldKind, record: ListRecord): boolean {
    // a response can contain entries of a list that is not loaded from the store yet
    if (kind === 'LIST_ENTRY' && !inMemoryDb.areEntriesLoaded({ listId: record.listId })) return false;
    const copy = inMemoryDb.getListSynchronization({ listId: record.listId });
    const until = copy?.wasSynchronizedAtLeastOnce && downloadedUntil[kind]?.(copy);
    if (!until || !(Date.parse(String(record.updated_at)) < Date.parse(until))) return false;
    const handler: ResourceHandler = resourceHandlers[kind];
    const identifiers: Identifiers = pick(record, Object.keys(handler.identifierValidation));
    return !handler.get(inMemoryDb.getData(), identifiers);
  }

  const updateMultipleOf: InMemoryDb['updateMultipleOf'] = async (update) => {
    const { resource, values, remove } = update;
    const isChecked = !remove && downloadedUntil[resource];
    const present = isChecked ? values.filter((record) => !isGone(resource, record as object as ListRecord)) : values;
    return inMemoryDb.updateMultipleOf({ ...update, ...always, values: present, evenIfNotStored: true });
  };

  const update: InMemoryDb['update'] = async (kind, identifiers, value, options) => {
    const memberKind = memberKinds[kind];
    if (value && memberKind) await updateMultipleOf({ resource: memberKind, values: Object.values(value as object), ...options });
    else if (!value || !downloadedUntil[kind] || !isGone(kind, value as object as ListRecord)) {
      await inMemoryDb.update(kind, identifiers, value, { ...options, ...always, evenIfNotStored: true });
    }
    return inMemoryDb.getData();
  };

  const modify: InMemoryDb['modify'] = (kind, identifiers, change, options) =>
    inMemoryDb.modify(kind, identifiers, change, { ...options, ...always });

  return Object.assign(Object.create(inMemoryDb), { update, updateMultipleOf, modify });
}
