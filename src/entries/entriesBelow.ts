import type { Injector } from '../framework/injectables';
import type { List, ListEntry, Uuid } from '../shared/records';
import { getElementCategoryName } from '../shared/utils/elementCategoryName';
import { getEntryValue } from '../shared/utils/entries/entryValue';

/**
 * Loads the subentries of the given entries, without archived ones and without the given entries themselves. They would be archived
 * if only the given entries left the list.
 */
export async function loadEntriesBelow($injector: Injector, list: Pick<List, 'id'>, given: readonly ListEntry[]): Promise<ListEntry[]> {
  const TavrinStore = $injector.get('TavrinStore');
  const ofList = { listId: list.id };
  const ecMap = TavrinStore.getEcMap();
  const elements = await TavrinStore.elements(ofList).load();
  const trees = elements.filter((element) => getElementCategoryName(element, ecMap) === 'Subentries');
  const seen = new Set<Uuid>(given.map(({ uuid }) => uuid));
  const below: ListEntry[] = [];
  for (let level = given; level.length > 0; ) {
    const children = level.flatMap((entry) => trees.flatMap((tree) => getEntryValue(entry, tree, 'references') ?? []));
    const uuids = [...new Set(children)].filter((uuid) => !seen.has(uuid));
    for (const uuid of uuids) seen.add(uuid);
    const loaded = uuids.length ? await TavrinStore.entries(ofList).loadViaUUID({ uuids }) : [];
    level = loaded.filter(({ deprecated_at }) => !deprecated_at);
    below.push(...level);
  }
  return below;
}
