import { compact, partition } from 'lodash-es';
import type { ListEntry, Uuid } from '../../../shared/records';
import type { GeneralHandler, Identifiers, PublishType, ResourceHandler, ResourceHandlers, ResourceUpdate, StateTree } from '../../types';
import { toRenumbering } from '../renumberedEntries';

/** Returns the same text for the same resource, regardless of the order of its identifiers. */
const nameOf = ({ resource, identifiers }: { resource: string; identifiers: Identifiers }) =>
  `${resource} ${JSON.stringify(Object.entries(identifiers).sort(([one], [other]) => (one < other ? -1 : 1)))}`;

/** Drops "changed" updates of resources that are also added or removed. */
export function consolidateResourceUpdates(updates: readonly ResourceUpdate[]): ResourceUpdate[] {
  const others = updates.filter(({ publishType }) => publishType !== 'CHANGED');
  if (!others.length || others.length === updates.length) return [...updates];
  const names = new Set(others.map(nameOf));
  return updates.filter((update) => update.publishType !== 'CHANGED' || !names.has(nameOf(update)));
}

/** Every edit uses this, almost always with a single update. `groupBy` of lodash would be slower. */
function inGroups<Item, Key>(items: Iterable<Item>, keyOf: (item: Item) => Key): Map<Key, Item[]> {
  const groups = new Map<Key, Item[]>();
  for (const item of items) {
    const key = keyOf(item);
    const group = groups.get(key);
    if (group) group.push(item);
    else groups.set(key, [item]);
  }
  return groups;
}

function publishEntries(
  data: StateTree,
  updates: ResourceUpdate[],
  publishType: PublishType,
  { LIST_ENTRY, LIST_ENTRIES }: { LIST_ENTRY: GeneralHandler<'LIST_ENTRY'> } & Pick<ResourceHandlers, 'LIST_ENTRIES'>,
) {
  const entries = new Map<Uuid, ListEntry>();
  for (const update of updates) {
    const entry = LIST_ENTRY.get(data, update.identifiers);
    if (entry) entries.set(entry.uuid, entry);
    else console.warn('publishResourceUpdates: ListEntry was not in cache', update);
  }
  for (const [listId, resource] of inGroups(entries.values(), (entry) => entry.listId)) {
    LIST_ENTRIES.publish({ identifiers: { listId }, publishType, resource });
  }
}

/** Publishes one event per tree. It contains each entry once, even if several changes have renumbered it. */
function publishRenumbered(data: StateTree, updates: readonly ResourceUpdate[], LIST_ENTRIES: GeneralHandler<'LIST_ENTRIES'>) {
  const renumberings = compact(updates.map(({ identifiers, renumbered }) => renumbered && { ...renumbered, identifiers }));
  for (const ofTree of inGroups(renumberings, ({ keys }) => keys.path).values()) {
    const [{ identifiers, keys }] = ofTree;
    const entries: Readonly<Record<Uuid, ListEntry>> = LIST_ENTRIES.get(data, identifiers) ?? {};
    // skip entries that were removed again
    const read = (uuids: Iterable<Uuid>): ListEntry[] => [...new Set(uuids)].flatMap((uuid) => entries[uuid] ?? []);
    const resource = read(ofTree.flatMap(({ uuids }) => [...uuids]));
    const highest = read(ofTree.flatMap((update) => update.highest));
    if (highest.length === 0) continue;
    LIST_ENTRIES.publish({ identifiers, publishType: 'CHANGED', resource, renumbered: toRenumbering(highest, keys.path) });
  }
}

/** Notifies the pages of the updated resources. Entries are published together, with one event per list. */
export function publishResourceUpdates(data: StateTree, updates: readonly ResourceUpdate[], resourceHandlers: ResourceHandlers) {
  try {
    // publish these first, so that the pages can position new entries among them
    publishRenumbered(data, updates, resourceHandlers.LIST_ENTRIES);
    const others = updates.filter(({ renumbered }) => !renumbered);
    for (const [kind, ofKind] of inGroups(others, ({ resource }) => resource)) {
      for (const [publishType, ofType] of inGroups(ofKind, (update) => update.publishType)) {
        if (kind === 'LIST_ENTRY') {
          publishEntries(data, ofType, publishType, resourceHandlers);
          continue;
        }
        const handler: ResourceHandler = resourceHandlers[kind];
        for (const { identifiers } of ofType) {
          const resource = handler.get(data, identifiers);
          // permanently deleted: the pages are notified when the response arrives
          if (publishType === 'REMOVED' && resource === undefined) continue;
          handler.publish({ identifiers, publishType, resource });
        }
      }
    }
  } catch (error) {
    console.error('Could not publish resource updates.', error, updates);
  }
}

/** The events that notify the pages that a change was reverted. Deletions are only published after the server has confirmed them. */
const counterparts: Partial<Record<PublishType, PublishType>> = { ADDED: 'REMOVED', CHANGED: 'CHANGED', REMOVED: 'ADDED' };

/** Returns the updates to publish after a change was reverted. `before` has to be published while the tree still contains the data. */
export function revertResourceUpdates(updates: readonly ResourceUpdate[]): Record<'before' | 'after', ResourceUpdate[]> {
  const reverted = consolidateResourceUpdates(updates).flatMap((update) => {
    const publishType = counterparts[update.publishType];
    return publishType ? [{ ...update, publishType }] : [];
  });
  const [before, after] = partition(reverted, { publishType: 'REMOVED' });
  return { before, after };
}
