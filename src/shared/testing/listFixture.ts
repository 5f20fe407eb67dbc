import { ELEMENT_CATEGORIES, type ElementCategory, type ElementCategoryName, type ListElement, type ListEntry } from '../records';

/** Returns a different uuid for each number. */
export const makeUuid = (index: number): string => `00000000-0000-4000-8000-${String(index).padStart(12, '0')}`;

export const categoryOf = (name: ElementCategoryName): ElementCategory =>
  ELEMENT_CATEGORIES.find((category) => category.name === name) as ElementCategory;

/** Creates a field of the given category, with the id of the category. */
export const makeElement = (name: ElementCategoryName, changes: Partial<ListElement> = {}): ListElement =>
  ({
    id: categoryOf(name).id,
    uuid: makeUuid(categoryOf(name).id),
    shortId: `element${categoryOf(name).id}`,
    listId: 1,
    name,
    elementcategory: categoryOf(name).id,
    isPrimary: name === 'Textfield',
    businessData: {},
    elementData: {},
    resourceTags: [],
    deprecated_at: null,
    ...changes,
  }) as ListElement;

export const oneElementOfEachType: ListElement[] = ELEMENT_CATEGORIES.map(({ name }) => makeElement(name));

/** Creates an entry. Short keys such as "Textfield_text" are replaced by the real ones, and keys without a category are columns. */
export function makeEntry(id: number, values: Record<string, unknown> = {}): ListEntry {
  const entry: Record<string, unknown> = { id, uuid: makeUuid(1000 + id), listId: 1, sortOrder: id, deprecated_at: null };
  for (const [key, value] of Object.entries(values)) {
    const [, name, suffix] = /^([A-Z][a-z]+)_(\w+)$/.exec(key) ?? [];
    entry[name ? `${makeUuid(categoryOf(name as ElementCategoryName).id)}_${suffix}` : key] = value;
  }
  return entry as unknown as ListEntry;
}
