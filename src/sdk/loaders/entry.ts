/*
 * Loads a single entry, and pages of the activities that belong to it. The entry is read from its
 * list's state or asked from the server by its UUID. Its activities are picked from those stored
 * for the whole list, or requested for this entry and then handed to the optimistic state under
 * the list.
 */
import type { Activity, ActivityPage } from '../../shared/records';
import { getValidationForActivityLoader } from '../../shared/utils/activityLoaderParameters';
import { typed, validateParameters } from '../../shared/utils/validateParameters';
import type { Loaders, LoaderTools } from '../types';
import { makeActivityTest, sortActivities, toActivityPage } from './activityPages';
import { makeLoaderRules } from './loaderRules';
import { makeEntriesUtils } from './query/entriesUtils';

/**
 * Values that may be undefined have no default here, so leaving them out stays distinguishable
 * from an empty text or array.
 */
export const activityParameters = {
  ...getValidationForActivityLoader(),
  query: { type: ['string', 'undefined'] },
  listElementIds: typed<readonly number[] | undefined>('array', 'undefined'),
  includeParentActivities: { type: ['boolean', 'undefined'] },
} as const;

/** Loads one entry and its activities. */
export default (tools: LoaderTools): Loaders => {
  const { inMemoryDb, optimisticState, tavrinFetch } = tools;
  const rules = makeLoaderRules(tools);
  const { loadEntryFromServerUsingAllId } = makeEntriesUtils(tools);

  return {
    LIST_ENTRY: {
      load: ({ listId, uuid }, params) =>
        rules.offlineFirst(
          { listId, loadFromCache: params?.loadFromCache, entriesOf: [listId] },
          {
            offline: () => rules.readFromList('LIST_ENTRY', { listId, uuid }),
            server: () => loadEntryFromServerUsingAllId(listId, uuid),
          },
        ),

      async loadActivities({ listId, uuid }, params) {
        // The rest object keeps filter, skip, limit and includeParentActivities together, because
        // the offline path passes it on whole when it builds the page.
        const { loadFromCache, query, listElementIds, ...page } = validateParameters(params, activityParameters);
        const { filter, skip, limit, includeParentActivities } = page;
        // Depends on the filter as well as the list, so activities may be available offline for
        // one filter and not for another.
        const isAvailableOffline = () => inMemoryDb.areListActivitiesAvailableOffline({ listId, activitiesFilter: filter });
        return rules.offlineOrServerThenCache<ActivityPage>(
          { loadFromCache, isAvailableOffline },
          {
            // The state stores activities per list, so those of other entries have to be removed
            // here. The complete sorted set is then handed over together with skip and limit.
            async offline() {
              const activities: Activity[] = Object.values(await rules.readFromList('ACTIVITIES', { listId }));
              const matches = makeActivityTest({ filter, query, isOfEntry: true });
              const ofEntry = activities.filter(
                (activity) => activity.listId === listId && activity.listEntryUUID === uuid && matches(activity),
              );
              return toActivityPage(sortActivities(ofEntry), page);
            },
            server() {
              const path = tavrinFetch.buildUrl('lists/:listAllId/entries/:entryAllId/activities', { listAllId: listId, entryAllId: uuid });
              // The caller receives the page itself, while only its activities go into the state.
              // They are filed under the list, which is where the offline path looks for them.
              return rules.askAndKeep<ActivityPage>(
                () => tavrinFetch.get(path, { query: { filter, skip, limit, listElementIds, includeParentActivities } }),
                ({ activities }) => optimisticState.onListActivitiesArrived({ listId, listActivities: activities, publishChanges: false }),
              );
            },
          },
        );
      },
    },
  };
};
