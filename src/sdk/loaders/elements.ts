/*
 * Supplies the fields of a list, single fields and the types of fields. Types come from the stored
 * state alone, while a list's fields can be read offline or asked from the server and then handed
 * to the optimistic state. A single field is picked from the result of the list's loader, so both
 * follow the same path.
 */
import { isEqual, sortBy } from 'lodash-es';
import { TavrinErrorCodes } from '../../shared/errorCodes';
import type { ElementCategory, ListElement } from '../../shared/records';
import type { Loaders, LoaderTools } from '../types';
import { makeLoaderRules } from './loaderRules';

/** Loads the fields of lists, and the types of fields. */
export default (tools: LoaderTools): Loaders => {
  const { inMemoryDb, loaders, optimisticState, resourceHandlers, tavrinFetch } = tools;
  const rules = makeLoaderRules(tools);

  // Asks again until the stored fields are the same before and after the request. If three fields
  // were held before and four after, the response is dropped, and the next round compares with
  // four. With nothing held before, the first response counts. A failed request ends the loop.
  async function ask(listId: number): Promise<ListElement[]> {
    const getHeld = () => resourceHandlers.LIST_ELEMENTS.get(inMemoryDb.getData(), { listId });
    for (;;) {
      const before = getHeld();
      const response = await tavrinFetch.get<ListElement[]>(tavrinFetch.buildUrl('/lists/:listAllId/elements', { listAllId: listId }));
      // A field that was added in the meantime may be missing in the response, and would disappear from every page. The stored fields may
      // also have been replaced by an equal response to another page.
      if (!before || isEqual(getHeld(), before)) return response;
    }
  }

  return {
    ELEMENTCATEGORIES: {
      // Adds translation keys to copies, so the stored records stay as they are. The name "Files"
      // gives ELEMENTCATEGORIES.FILES.
      load: () =>
        rules.cacheOnly(() =>
          rules.read('ELEMENTCATEGORIES').map((elementcategory: ElementCategory) => ({
            ...elementcategory,
            translateId: `ELEMENTCATEGORIES.${elementcategory.name.toUpperCase()}`,
            explanationTranslateId: `ELEMENTCATEGORIES_EXPLANATIONS.${elementcategory.name.toUpperCase()}`,
          })),
        ),
    },

    LIST_ELEMENTS: {
      load: ({ listId }) =>
        rules.offlineFirst(
          { listId, atOnce: true },
          {
            // Removed fields stay in the stored state, so they are left out here. loadDeprecated
            // asks the server for them.
            async offline() {
              const elements: Record<string, ListElement> = await rules.readFromList('LIST_ELEMENTS', { listId });
              return sortBy(
                Object.values(elements).filter(({ deprecated_at }) => !deprecated_at),
                'sortOrder',
              );
            },
            server: () =>
              rules.askAndKeep<ListElement[]>(
                () => ask(listId),
                (listElements) => optimisticState.onListElementsArrived({ listId, listElements, publishChanges: false }),
              ),
          },
        ),
      loadDeprecated: ({ listId }) => tavrinFetch.get(tavrinFetch.buildUrl('/lists/:listAllId/deprecated-elements', { listAllId: listId })),
    },

    LIST_ELEMENT: {
      async load({ listId, uuid }) {
        // A field that the list's loader leaves out, such as a removed one when reading offline,
        // is reported as not found.
        const elements: ListElement[] = await loaders.LIST_ELEMENTS.load({ listId });
        const element = elements.find((candidate) => candidate.uuid === uuid);
        if (!element) throw TavrinErrorCodes.NOT_FOUND;
        return element;
      },
    },
  };
};
