/*
 * Finds the list entry and the field that a file record belongs to. The checks run from cheap to
 * costly: the ids in the record, the field definition, an entry the caller already has, and last a
 * filtered load of entries from the store.
 */
import type { Injector } from '../framework/injectables';
import type { FileRecord, ListElement, ListEntry } from '../shared/records';
import { getEntryValue } from '../shared/utils/entries/entryValue';
import { makeFilterTreeBuilder } from '../shared/utils/filters/filterTrees';

/** Returns the entry that holds the file, which may be the given one, and the field. Null for files of comments and of lists. */
export async function findOwner(
  $injector: Injector,
  { id, listId, elementId, fileName }: FileRecord,
  given?: ListEntry | null,
): Promise<{ entry: ListEntry; element: ListElement } | null> {
  if (!listId || !elementId) return null;
  const TavrinStore = $injector.get('TavrinStore');
  const listElements = await TavrinStore.elements({ listId }).load();
  const element = listElements.find((candidate) => candidate.id === elementId);
  if (!element) return null;
  const holdsFile = (entry: ListEntry) => getEntryValue(entry, element, 'files')?.includes(id);
  if (given && holdsFile(given)) return { entry: given, element };
  const builder = makeFilterTreeBuilder({ listElements, elementcategories: Object.values(TavrinStore.getEcMap()) });
  const filter = builder.filterTree({ terms: [builder.term({ elementId, value: fileName })] });
  // The filter asks for the file name, but names can repeat, so `holdsFile` picks the entry by
  // file id.
  const entry = (await TavrinStore.entries({ listId }).load({ filter })).find(holdsFile);
  return entry ? { entry, element } : null;
}
