/*
 * Answers for the signed-in user as a whole: the user's record, activities gathered across lists
 * and workspaces, the enrichments in them, and some personal settings and views. The user's record
 * comes from the stored state first and is refreshed in the background. The activity feed has a
 * server path and an offline path, and the latter brings lists and workspaces into memory before
 * it filters, sorts and pages. The functions share the tools passed to the factory, and so the
 * same in-memory database and queue of changes. Several smaller requests go straight to the
 * server.
 */
import { orderBy, pick } from 'lodash-es';
import { activityTypes } from '../../shared/constants/activities';
import { TavrinErrorCodes } from '../../shared/errorCodes';
import type { Activity, ActivityCreatedIn, CurrentUser, Enrichment, View } from '../../shared/records';
import { getValidationForActivityLoader } from '../../shared/utils/activityLoaderParameters';
import { type ParametersFor, typed, type ValidatedParameters, validateParameters } from '../../shared/utils/validateParameters';
import type { Loaders, LoaderTools } from '../types';
import { makeLuceneSearchComments } from './commentSearch';
import { makeLoadLatestActivities, passesFilter } from './latestActivities';
import { makeLoaderRules } from './loaderRules';

const { TYPE, CREATED_IN } = activityTypes;

/**
 * Compares instants instead of text, so UTC offsets are respected: 2024-01-01T01:00+02:00 is older
 * than 2024-01-01T00:00Z, although its text sorts after it. The input array is left unchanged.
 */
const newestFirst = <Item extends { created_at: string }>(items: Item[]) =>
  orderBy(items, ({ created_at }) => Date.parse(created_at), 'desc');

export const feedParameters = {
  ...getValidationForActivityLoader(),
  query: { type: ['string', 'null', 'undefined'] },
  created_in: { ...typed<readonly ActivityCreatedIn[] | null>('array', 'null'), default: null },
  listIds: { ...typed<readonly number[] | null>('array', 'null'), default: null },
  abortKey: { type: ['string', 'null'], default: null },
} as const;
type FeedParameters = ValidatedParameters<typeof feedParameters>;

/**
 * workspaceId wins if both ids are given, and listEntryUUID has an effect only together with
 * listId.
 */
export interface EnrichmentsOf {
  workspaceId?: number;
  listId?: number;
  listEntryUUID?: string;
  enrichmentTypes?: readonly unknown[];
}

/** Loads the signed-in user, and the activities of all lists and workspaces. */
export default (tools: LoaderTools): Loaders => {
  const { tavrinFetch, inMemoryDb, optimisticState, resourceHandlers, tavrinIndexedDB } = tools;
  const rules = makeLoaderRules(tools);
  const loadLatestActivities = makeLoadLatestActivities(tools);
  const luceneSearchComments = makeLuceneSearchComments(tools);

  /**
   * Returns the stored user, and notifies the pages when the server has sent the current one. Both include changes that are
   * still queued: a setting must not jump back when the page is reloaded.
   */
  async function loadCurrentUser(): Promise<CurrentUser> {
    // The request starts before the stored user is looked up, so one and the same request serves
    // both the background refresh and the case without a stored user.
    const refreshed = rules.askAndStore<CurrentUser>(
      () => tavrinFetch.get('auth/currentuser'),
      (user) => inMemoryDb.update('CURRENT_USER', {}, user),
    );
    // only awaited below if no user is stored
    refreshed.catch(() => {});
    // A function and not a value, because the state has to be read again after the server has
    // answered.
    const show = (): CurrentUser | null => rules.peek('CURRENT_USER') ?? null;
    // A failed initial load counts as having no stored user, so the function goes on to wait for
    // the server.
    const held = await optimisticState.initialLoad.then(show).catch(() => null);
    if (held) {
      // Publishes what the state holds now and not the bare response, which may lack queued
      // changes. A response that was not stored is not announced.
      const publish = ({ isStored }: Awaited<typeof refreshed>) =>
        isStored && resourceHandlers.CURRENT_USER.publish({ identifiers: {}, publishType: 'CHANGED', resource: show() });
      refreshed.then(publish).catch(() => {}); // without a connection, the stored user remains
      return held;
    }
    // With nothing to show yet, a failed request is passed on to the caller here.
    const { response, isStored } = await refreshed;
    // a user who has signed out in the meantime must not appear signed in again
    if (!isStored) throw TavrinErrorCodes.NOT_FOUND;
    return show() ?? response;
  }

  /** Reads the stored activities into memory, one list or workspace at a time, so that a newer request can interrupt this. */
  async function readAllActivities({ listIds }: FeedParameters, checkpoint: () => void): Promise<Activity[]> {
    // The active synchronizations are read from the database below, so its initial load has to be
    // finished first.
    await inMemoryDb.initialLoad;
    // Kept for a comparison by identity: if the same object is still there after loading, nothing
    // needs to be announced.
    const before = inMemoryDb.getData();
    // Object keys are strings, but listIds contains numbers, and includes would not find 7 in a
    // list of "7".
    const idsOf = (records: object) => Object.keys(records).map(Number);
    // Null selects every active list, because the optional call yields undefined and falls back to
    // true. An empty array selects none, because includes then returns false.
    const lists = idsOf(inMemoryDb.getActiveListSynchronizations()).filter((listId) => listIds?.includes(listId) ?? true);
    const workspaces = idsOf(inMemoryDb.getActiveWorkspaceSynchronizations());
    for (const listId of lists) {
      // Stands before each load, because a load that has begun is awaited to its end.
      checkpoint();
      await inMemoryDb.ensureListStateIsLoaded({ listId, triggerChange: false, withEntries: false });
    }
    for (const workspaceId of workspaces) {
      checkpoint();
      await inMemoryDb.ensureWorkspaceStateIsLoaded({ workspaceId, triggerChange: false });
    }
    // The last chance to stop before the pages are notified and the activities are collected,
    // which runs without a pause.
    checkpoint();
    // notify once at the end; until then, the queued changes are based on the previous state
    if (inMemoryDb.getData() !== before) inMemoryDb.triggerChange();
    return [
      ...lists.flatMap((listId) => Object.values<Activity>(rules.peek('ACTIVITIES', { listId }) ?? {})),
      ...workspaces.flatMap((workspaceId) => Object.values<Activity>(rules.peek('ACTIVITIES_PER_WORKSPACE', { workspaceId }) ?? {})),
    ];
  }

  // Filters, sorts and only then cuts the page, so that skip and limit count matching activities
  // and the total covers all pages.
  const loadActivitiesFromOfflineStorage = (params: FeedParameters) =>
    rules.abortable({ name: 'loadActivitiesFromOfflineStorage', abortKey: params.abortKey }, async (checkpoint) => {
      const { filter, skip, limit, created_in } = params;
      // Splits the query into lower-case words: "  Call  Ann " becomes "call" and "ann". A null or
      // blank query gives no words, and so no restriction.
      const words = (params.query ?? '').toLowerCase().split(/\s+/).filter(Boolean);
      // A null or empty created_in allows all three places. Otherwise only those of the three that
      // were asked for remain.
      const shown: readonly unknown[] = [CREATED_IN.WORKSPACE, CREATED_IN.LIST, CREATED_IN.LIST_ENTRY].filter(
        (place) => !created_in?.length || created_in.includes(place),
      );
      // Text is searched in comments only. Every word must occur, in any order and also inside
      // longer words: "call ann" finds "Anna will call". A comment without a message does not
      // match.
      const isFound = ({ type, message }: Activity) =>
        !words.length || (type === TYPE.COMMENT && words.every((word) => message?.toLowerCase().includes(word)));

      const all = await readAllActivities(params, checkpoint);
      const matching = newestFirst(
        all.filter((activity) => shown.includes(activity.created_in) && passesFilter(activity, filter) && isFound(activity)),
      );
      // With 45 matches and a limit of 20, skip 20 returns the 21st to the 40th and reports more,
      // because 45 > 40. Skip 40 returns the last five and reports no more.
      return {
        activities: matching.slice(skip, skip + limit),
        thereAreMoreResults: matching.length > skip + limit,
        total: matching.length,
      };
    });

  async function loadActivities(given?: ParametersFor<typeof feedParameters>) {
    const params = validateParameters(given, feedParameters);
    const offline = () => loadActivitiesFromOfflineStorage(params);
    if (params.loadFromCache) return rules.cacheOnly(offline);
    const query = pick(params, ['filter', 'skip', 'limit', 'created_in']);
    return rules.serverThenCache({ offline, server: () => tavrinFetch.get('users/me/activities', { query }) });
  }

  // Works on stored activities without asking the feed's server route. With neither id, there are
  // no activities and the result is empty.
  async function loadActivityEnrichments({ workspaceId, listId, listEntryUUID, enrichmentTypes }: EnrichmentsOf = {}) {
    let activities: Activity[] = [];
    if (workspaceId) {
      await inMemoryDb.ensureWorkspaceStateIsLoaded({ workspaceId });
      activities = Object.values(rules.peek('ACTIVITIES_PER_WORKSPACE', { workspaceId }) ?? {});
    } else if (listId) {
      await inMemoryDb.ensureListStateIsLoaded({ listId, withEntries: false });
      activities = Object.values<Activity>(rules.peek('ACTIVITIES', { listId }) ?? {}).filter(
        (activity) => !listEntryUUID || activity.listEntryUUID === listEntryUUID,
      );
    }
    const enrichments: Enrichment[] = activities.flatMap((activity) => activity.enrichments ?? []);
    // Without enrichmentTypes nothing is returned, because the optional call yields undefined. The
    // first test drops empty items before their type is read.
    return newestFirst(enrichments.filter((enrichment) => enrichment && enrichmentTypes?.includes(enrichment.type)));
  }

  return {
    CURRENT_USER: {
      load: loadCurrentUser,
      loadActivities: (_identifiers, params) => loadActivities(params),
      loadActivityEnrichments: (_identifiers, params) => loadActivityEnrichments(params),
      loadLatestActivities: (_identifiers, params) => loadLatestActivities(params),
      luceneSearchComments: (_identifiers, params) => luceneSearchComments(params),
      async loadAllListViews(_identifiers, { viewType } = {}) {
        const views = await tavrinIndexedDB.getAll<View>(tavrinIndexedDB.OBJECT_STORES.VIEWS);
        // Without a viewType, each view is compared with its own type and therefore stays.
        return views.filter(({ type }) => type === (viewType ?? type));
      },
      loadMatchingAccesses: (_identifiers, { userId }) =>
        tavrinFetch.get(tavrinFetch.buildUrl('users/me/matching-accesses/:userAllId', { userAllId: userId })),
      loadNewsletterStatus: () => tavrinFetch.get('users/me/newsletterStatus'),
      loadUserCalendarView: () => tavrinFetch.get('users/me/calendar/preferred'),
      loadUserTagsView: () => tavrinFetch.get('users/me/views/tags/preferred'),
      loadUserAssignmentsView: () => tavrinFetch.get('users/me/views/user-assignments/preferred'),
    },
  };
};
