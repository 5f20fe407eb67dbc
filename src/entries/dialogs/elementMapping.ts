import { countBy } from 'lodash-es';
import type { Injector } from '../../framework/injectables';
import type { ElementMapping, List, ListEntry, Uuid } from '../../shared/records';
import { getEntryValue } from '../../shared/utils/entries/entryValue';
import { isFilledIn, isTransferable, meanTheSame, pairFields } from '../../shared/utils/entries/pairFields';
import { errorOf } from '../../shared/utils/errorOf';

/** Returns which field of the target list receives the values of each field. Pairs the fields here if the server cannot be reached. */
export async function loadElementMapping($injector: Injector, list: List, targetList: List): Promise<ElementMapping> {
  const TavrinStore = $injector.get('TavrinStore');
  try {
    const lists = { sourceListAllId: list.uuid, targetListAllId: targetList.uuid };
    return await $injector.get('ListModelService').getListElementMapSuggestions(lists);
  } catch (error) {
    // errors without a code do not come from the server
    if (errorOf(error)?.code) throw error;
    const [sources, targets] = await Promise.all([list, targetList].map(({ id }) => TavrinStore.elements({ listId: id }).load()));
    const categories = TavrinStore.getEcMap();
    const suggestionsMap = pairFields(sources, targets, ({ elementcategory }) => categories[elementcategory]);
    return { suggestionsMap, confirmedElements: [], sourceListElements: sources, targetListElements: targets };
  }
}

/**
 * Returns the source fields whose values would go to a field of another name or be left out, unless the user has confirmed that before.
 * Only fields count in which one of the entries has a value; null stands for all entries of the list.
 */
export function findElementsInQuestion($injector: Injector, mapping: ElementMapping, entries: readonly ListEntry[] | null): Uuid[] {
  const categories = $injector.get('TavrinStore').getEcMap();
  const { suggestionsMap, confirmedElements, sourceListElements, targetListElements } = mapping;
  return sourceListElements
    .filter((source) => {
      const target = targetListElements.find(({ uuid }) => uuid === suggestionsMap[source.uuid]);
      const isCertain = confirmedElements.includes(source.uuid) || (target && meanTheSame(source, target));
      const category = categories[source.elementcategory];
      return !isCertain && isTransferable(category) && (!entries || isFilledIn(entries, source, category));
    })
    .map(({ uuid }) => uuid);
}

/** Counts the dependencies that the moved entries lose, because the other entry stays in its list. */
export function countLostDependencies($injector: Injector, mapping: ElementMapping, moved: readonly ListEntry[]): number {
  const categories = $injector.get('TavrinStore').getEcMap();
  const uuids = new Set(moved.map(({ uuid }) => uuid));
  const fields = mapping.sourceListElements.filter(
    ({ uuid, elementcategory }) => categories[elementcategory].name === 'Dependencies' && mapping.suggestionsMap[uuid],
  );
  const others = fields.flatMap((field) => moved.flatMap((entry) => getEntryValue(entry, field, 'references_sort') ?? []));
  return others.filter(({ uuid, deprecated_at }) => !deprecated_at && !uuids.has(uuid)).length;
}

/**
 * Whether subentries will stand beside the entries that they are below, because the target list has no field for them. For all entries of the
 * list, `moved` tells whether there are any subentries.
 */
export function willStandSideBySide($injector: Injector, mapping: ElementMapping, moved: readonly ListEntry[] | boolean): boolean {
  const categories = $injector.get('TavrinStore').getEcMap();
  const [trees, treesThere] = [mapping.sourceListElements, mapping.targetListElements].map((fields) =>
    fields.filter(({ elementcategory }) => categories[elementcategory].name === 'Subentries'),
  );
  if (typeof moved === 'boolean') return moved && !treesThere.length;
  const uuids = new Set(moved.map(({ uuid }) => uuid));
  const hasChild = (entry: ListEntry) => trees.some((tree) => getEntryValue(entry, tree, 'references')?.some((uuid) => uuids.has(uuid)));
  return !treesThere.length && moved.some(hasChild);
}

/** Returns the source fields that share their target with another one. */
export function findDoubleTargets(map: ElementMapping['suggestionsMap']): Uuid[] {
  const uses = countBy(Object.values(map));
  return Object.entries(map).flatMap(([source, target]) => (target && uses[target] > 1 ? source : []));
}
