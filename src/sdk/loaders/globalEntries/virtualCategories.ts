/*
 * Offers categories from several lists as one set, in which categories with equal names become
 * one. The parameters name one category field for each list. The loader opens those lists, gathers
 * their categories by name, merges each group into one record and sorts the records.
 */
import { keyBy, orderBy, sortBy } from 'lodash-es';
import type { ListElement, PredefinedCategory, ResourceTag } from '../../../shared/records';
import { findByResourceTag } from '../../../shared/utils/entries/tasks';
import { typed, validateParameters } from '../../../shared/utils/validateParameters';
import type { Loader, LoaderTools } from '../../types';
import { makeOverviewReader } from './overviews';

/** A category field of a list, identified by its id or by a tag. */
interface CategorySource {
  listId: number;
  categoryElementId?: number;
  categoryElementResourceTag?: Partial<ResourceTag>;
}

export const parameters = { sources: typed<readonly CategorySource[]>('array') } as const;

/**
 * The id takes precedence if a source has both. A source with neither makes the whole request
 * fail, but only once its list has been opened.
 */
function findField(elements: ListElement[], { categoryElementId, categoryElementResourceTag }: CategorySource): ListElement | undefined {
  if (categoryElementId) return elements.find(({ id }) => id === categoryElementId);
  if (categoryElementResourceTag) return findByResourceTag(elements, categoryElementResourceTag);
  throw new Error('Either categoryElementId or categoryElementResourceTag should be set');
}

export default (tools: LoaderTools): Pick<Loader<'GLOBAL_ENTRIES'>, 'loadVirtualCategories'> => {
  const { readLists, openLists } = makeOverviewReader(tools);

  return {
    /** Merges the categories of several lists by their names. The last one determines the colour and icon. */
    async loadVirtualCategories(_identifiers, params) {
      // keyBy keeps the last source for each list id, so a list can contribute only one field.
      const sources = keyBy(validateParameters(params, parameters).sources, 'listId');
      // A source whose list is not among the lists that were read is ignored without an error.
      const held = await openLists((await readLists()).filter(({ id }) => sources[id]));

      const byName = new Map<string, PredefinedCategory[]>();
      for (const { list, listElements } of held) {
        // A list without the field, or a field without categories, contributes nothing.
        for (const category of findField(listElements, sources[list.id])?.elementData?.predefinedCategories ?? []) {
          // Names must match exactly, so "Open" and "open" stay separate.
          byName.set(category.name, [...(byName.get(category.name) ?? []), category]);
        }
      }
      const merged = [...byName].map(([name, categories]) => {
        // The category with the highest sort order provides the properties. If "Open" has sort
        // order 2 in one list and 5 in another, the merged category takes the colour, the tags and
        // the 5 from the second.
        const [{ colorHex, sortOrder, resourceTags }] = orderBy(categories, 'sortOrder', 'desc');
        return { key: name, listIds: categories.map(({ listId }) => listId), name, colorHex, sortOrder, resourceTags };
      });
      return sortBy(merged, 'sortOrder');
    },
  };
};
