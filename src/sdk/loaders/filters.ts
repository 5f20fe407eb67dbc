/*
 * Loads the saved filters of a list, either all that are in use or a single one by its UUID. The
 * whole set goes through the shared offline-first rule, while the single filter tries the stored
 * state itself and then turns to the server. Responses are written to the in-memory database.
 */
import { sortBy } from 'lodash-es';
import type { ListFilter } from '../../shared/records';
import type { Loaders, LoaderTools } from '../types';
import { makeLoaderRules } from './loaderRules';

/** Loads the saved filters of a list. */
export default (tools: LoaderTools): Loaders => {
  const { inMemoryDb, optimisticState, tavrinFetch } = tools;
  const rules = makeLoaderRules(tools);

  return {
    LIST_FILTERS: {
      load: ({ listId }) =>
        rules.offlineFirst<ListFilter[]>(
          { listId },
          {
            async offline() {
              const filters = Object.values<ListFilter>(await rules.readFromList('LIST_FILTERS', { listId }));
              // Sorted by name, and by id where names are equal, so that the order stays the same
              // between calls.
              return sortBy(
                filters.filter(({ deprecated_at }) => !deprecated_at),
                ['name', 'id'],
              );
            },
            server: () =>
              rules.askAndKeep<ListFilter[]>(
                () => tavrinFetch.get(tavrinFetch.buildUrl('users/me/lists/:listAllId/filters', { listAllId: listId })),
                (filters) => inMemoryDb.update('LIST_FILTERS', { listId }, filters),
              ),
          },
        ),
    },

    LIST_FILTER: {
      /** Includes removed filters, because views may still refer to them. */
      async load({ listId, uuid }) {
        try {
          await optimisticState.initialLoad;
          // The await is needed: without it, a rejected read would leave the function directly and
          // skip the catch, and the server would not be asked.
          if (inMemoryDb.isListAvailableOffline({ listId })) return await rules.readFromList('LIST_FILTER', { listId, uuid });
        } catch {
          // the server may have it
        }
        // Reached if the list is not available offline or reading failed. The filter is stored
        // under the UUID from the response.
        return rules.askAndKeep<ListFilter>(
          () => tavrinFetch.get(tavrinFetch.buildUrl('lists/:listAllId/filters/:filterAllId', { listAllId: listId, filterAllId: uuid })),
          (filter) => inMemoryDb.update('LIST_FILTER', { listId, uuid: filter.uuid }, filter),
        );
      },
    },
  };
};
