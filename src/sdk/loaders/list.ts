/*
 * Serves single lists and workspaces and their activities, from local data where possible and
 * otherwise from the server. Records are looked up in memory before the server is asked. For
 * activities, the loader validates the parameters and gives offlineOrServerThenCache one way to
 * answer offline and one through the server. The offline way repeats the selection, sorting and
 * paging on local data, so changes to the query parameters concern both ways.
 */
import { orderBy } from 'lodash-es';
import { activityTypes } from '../../shared/constants/activities';
import type { Activity, ActivityCreatedIn, ActivityPage, FilterTree, WorkspaceWithLists } from '../../shared/records';
import { getValidationForActivityLoader } from '../../shared/utils/activityLoaderParameters';
import { typed, validateParameters } from '../../shared/utils/validateParameters';
import type { Held, Loaders, LoaderTools } from '../types';
import { makeActivityTest, sortActivities, toActivityPage } from './activityPages';
import { makeLoaderRules } from './loaderRules';

const { CREATED_IN } = activityTypes;
/**
 * The wider type lets `includes` accept any value, since the check below gets input that is not
 * validated yet.
 */
const places: readonly unknown[] = Object.values(CREATED_IN);

export const activityParameters = {
  ...getValidationForActivityLoader(),
  query: { type: ['string', 'undefined'] },
  /** If missing, activities from all sources are returned. */
  created_in: {
    ...typed<readonly ActivityCreatedIn[] | null>('array', 'null'),
    default: null,
    // Rejects the whole array if one place is unknown. Null and an empty array pass, and both mean
    // that all places are wanted.
    customCheck: (value: unknown[] | null) => !value || value.every((place) => places.includes(place)),
  },
  includeParentActivities: { type: 'boolean', default: false },
} as const;

export const exportParameters = {
  filter: typed<FilterTree | null | undefined>('object', 'null', 'undefined'),
  includeDeprecatedEntries: { type: ['boolean', 'undefined'] },
} as const;

/** Loads a single list or workspace, and its activities. */
export default (tools: LoaderTools): Loaders => {
  const { inMemoryDb, optimisticState, resourceHandlers, tavrinFetch } = tools;
  const rules = makeLoaderRules(tools);

  // `listAllId` comes last, so that an entry in `ids` can't replace the list of the request.
  const urlIn = (listId: number, path: string, ids: object = {}) =>
    tavrinFetch.buildUrl(`lists/:listAllId/${path}`, { ...ids, listAllId: listId });
  const urlInWorkspace = (workspaceId: number, path = '') =>
    tavrinFetch.buildUrl(`workspaces/:workspaceAllId${path}`, { workspaceAllId: workspaceId });

  /** Returns the record without the changes that are still queued. */
  async function loadRecord<Name extends 'LIST' | 'WORKSPACE'>(
    kind: Name,
    id: number,
    askServer: () => Promise<Held<Name>>,
  ): Promise<Held<Name>> {
    // An error while loading or reading the memory is treated like a missing record: both lead to
    // the server. An error from the server itself reaches the caller, since that call is outside
    // the try block.
    try {
      await inMemoryDb.initialLoad;
      const held = resourceHandlers[kind].get(inMemoryDb.getData(), { id });
      if (held) return held;
    } catch {
      // the server may also have it
    }
    return askServer();
  }

  // Picks only the parameters listed here, so `loadFromCache` and `query` are not sent. False
  // becomes undefined for `includeParentActivities`, so the flag has a value only when it is set.
  const toQuery = ({ filter, skip, limit, created_in, includeParentActivities }: Record<string, unknown>) => ({
    query: { filter, skip, limit, created_in, includeParentActivities: includeParentActivities || undefined },
  });

  return {
    LIST: {
      load: ({ id }) => loadRecord('LIST', id, () => tavrinFetch.get(tavrinFetch.buildUrl('lists/:listAllId', { listAllId: id }))),
      loadStatistics: ({ id }) => tavrinFetch.get(urlIn(id, 'statistics')),
      loadFormulaBuildingBlocks: ({ id }) => tavrinFetch.get(urlIn(id, 'formulaBuildingBlocks')),
      loadCriticalPaths: ({ id }, { dependencyElementAllId, dateElementAllId }) =>
        tavrinFetch.get(
          urlIn(id, 'dependencies/:dependencyElementAllId/dates/:dateElementAllId/critical-paths', {
            dependencyElementAllId,
            dateElementAllId,
          }),
        ),
      async loadExportedListFiles({ id }, params) {
        // The parameters are validated before the request, so an error thrown there prevents it
        // and rejects the promise.
        return tavrinFetch.post(urlIn(id, 'export-files'), validateParameters(params, exportParameters));
      },

      async loadActivities({ id: listId }, params) {
        const question = validateParameters(params, activityParameters);
        const { created_in, loadFromCache } = question;
        const activitiesFilter = question.filter;
        // Null, a missing value and an empty array all ask for every place.
        const isAsked = (place: ActivityCreatedIn) => !created_in?.length || created_in.includes(place);
        return rules.offlineOrServerThenCache<ActivityPage>(
          { loadFromCache, isAvailableOffline: () => inMemoryDb.areListActivitiesAvailableOffline({ listId, activitiesFilter }) },
          {
            async offline() {
              const wanted = [CREATED_IN.LIST, CREATED_IN.LIST_ENTRY].filter(isAsked);
              // If only activities of workspaces are asked for, a list has none to offer. The
              // empty page is returned without reading the list.
              if (!wanted.length) return toActivityPage([], question);
              const activities: Activity[] = Object.values(await rules.readFromList('ACTIVITIES', { listId }));
              const matches = makeActivityTest(question);
              // An activity has to belong to this very list, come from a wanted place and pass the
              // test built from the question. Paging comes after this, because `skip` and `limit`
              // refer to the matches.
              const found = activities.filter(
                (activity) => activity.listId === listId && wanted.includes(activity.created_in as never) && matches(activity),
              );
              return toActivityPage(sortActivities(found), question);
            },
            // Hands the activities that arrive to optimisticState, with `publishChanges` off.
            server: () =>
              rules.askAndKeep<ActivityPage>(
                () => tavrinFetch.get(urlIn(listId, 'activities'), toQuery(question)),
                ({ activities }) => optimisticState.onListActivitiesArrived({ listId, listActivities: activities, publishChanges: false }),
              ),
          },
        );
      },
    },

    WORKSPACE: {
      load: ({ id }) => loadRecord('WORKSPACE', id, () => tavrinFetch.get(urlInWorkspace(id))),

      async loadActivities({ id: workspaceId }, params) {
        const question = validateParameters(params, activityParameters);
        const { created_in, loadFromCache } = question;
        const activitiesFilter = question.filter;
        const isAsked = (place: ActivityCreatedIn) => !created_in?.length || created_in.includes(place);

        // Reads the activities of the workspace itself. `peek` is used without waiting, so the
        // state has to be loaded before it.
        async function readOwn(): Promise<Activity[]> {
          if (!isAsked(CREATED_IN.WORKSPACE)) return [];
          await inMemoryDb.ensureWorkspaceStateIsLoaded({ workspaceId });
          return Object.values(rules.peek('ACTIVITIES_PER_WORKSPACE', { workspaceId }) ?? {});
        }
        // Reads the activities of the lists in the workspace. They are stored per list, so they
        // have to be collected from each one.
        async function readOfLists(): Promise<Activity[]> {
          const wanted = [CREATED_IN.LIST, CREATED_IN.LIST_ENTRY].filter(isAsked);
          const workspace: WorkspaceWithLists | undefined = rules.peek('WORKSPACE', { id: workspaceId });
          // If no activities of lists are wanted, no list is loaded and the result is empty. The
          // same holds if the workspace isn't found.
          const listIds = wanted.length ? (workspace?.lists ?? []).map(({ id }) => id) : [];
          // Leaves out the entries, since only the activities are needed and a workspace may have
          // many lists.
          await optimisticState.ensureStatesAreLoaded({ listIds, withEntries: false });
          const activities = listIds.flatMap((listId) => Object.values<Activity>(rules.peek('ACTIVITIES', { listId }) ?? {}));
          // With both places wanted, the activities are taken as they are. If only one is, for
          // example CREATED_IN.LIST, those from other places are removed.
          return wanted.length === 2 ? activities : activities.filter((activity) => wanted.includes(activity.created_in as never));
        }

        return rules.offlineOrServerThenCache<ActivityPage>(
          {
            loadFromCache,
            isAvailableOffline: () => inMemoryDb.areWorkspaceActivitiesAvailableOffline({ workspaceId, activitiesFilter }),
          },
          {
            async offline() {
              // Both sources are combined before filtering and sorting, so that a page can mix
              // activities of the workspace and of its lists.
              const found = [...(await readOwn()), ...(await readOfLists())].filter(makeActivityTest(question));
              // sort copies by the time at which they were copied here
              return toActivityPage(orderBy(found, 'created_at', 'desc'), question);
            },
            // Returns the answer directly, without askAndKeep, so this loader passes nothing on to
            // optimisticState, unlike the one for lists.
            server: () => tavrinFetch.get(urlInWorkspace(workspaceId, '/activities'), toQuery(question)),
          },
        );
      },
    },
  };
};
