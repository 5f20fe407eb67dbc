/*
 * Finds entries that sit below others in the same list, by way of its elements of the category
 * 'Subentries'. One function asks with a small query whether there are any, the other walks down
 * level by level from given entries. Both first look up the tree elements, of which a list may
 * have several or none.
 */
import type { Injector } from '../framework/injectables';
import type { List, ListElement, ListEntry, Uuid } from '../shared/records';
import { getElementCategoryName } from '../shared/utils/elementCategoryName';
import { getEntryValue } from '../shared/utils/entries/entryValue';

async function loadTrees($injector: Injector, { id: listId }: Pick<List, 'id'>): Promise<ListElement[]> {
  const TavrinStore = $injector.get('TavrinStore');
  const elements = await TavrinStore.elements({ listId }).load();
  return elements.filter((element) => getElementCategoryName(element, TavrinStore.getEcMap()) === 'Subentries');
}

/** Whether any entry of the list is below another one. */
export async function hasSubentries($injector: Injector, list: Pick<List, 'id'>): Promise<boolean> {
  const trees = await loadTrees($injector, list);
  const filter = { OR: { TERMS: trees.map(({ id }) => ({ elementId: id, lower: 1 })) } };
  // Without a tree element no entries are requested, and otherwise a single hit is enough for the
  // answer.
  return trees.length > 0 && (await $injector.get('TavrinStore').entries({ listId: list.id }).load({ filter, limit: 1 })).length > 0;
}

/**
 * Loads the subentries of the given entries, without archived ones and without the given entries themselves. They would be archived
 * if only the given entries left the list.
 */
export async function loadEntriesBelow($injector: Injector, list: Pick<List, 'id'>, given: readonly ListEntry[]): Promise<ListEntry[]> {
  const TavrinStore = $injector.get('TavrinStore');
  const ofList = { listId: list.id };
  const trees = await loadTrees($injector, list);
  // Holds the given entries and each uuid requested so far, so nothing is loaded twice and a cycle
  // of references cannot keep the loop going. If A is given and refers to B and C, and B refers to
  // C and A, the first round loads B and C and the second finds nothing new.
  const seen = new Set<Uuid>(given.map(({ uuid }) => uuid));
  const below: ListEntry[] = [];
  for (let level = given; level.length > 0; ) {
    const children = level.flatMap((entry) => trees.flatMap((tree) => getEntryValue(entry, tree, 'references') ?? []));
    const uuids = [...new Set(children)].filter((uuid) => !seen.has(uuid));
    for (const uuid of uuids) seen.add(uuid);
    const loaded = uuids.length ? await TavrinStore.entries(ofList).loadViaUUID({ uuids }) : [];
    // An archived entry is neither returned nor followed, so entries reachable only through it are
    // left out too.
    level = loaded.filter(({ deprecated_at }) => !deprecated_at);
    below.push(...level);
  }
  return below;
}
