import { pick } from 'lodash-es';
import type { List } from '../../src/shared/records';
import { renamedSince } from '../access/renamedPeople';
import { type Grant, grantOf } from '../access/rights';
import { activitiesAfter } from '../activity/activityPages';
import { pausesSince } from '../db/database';
import { lists, workspaces } from '../db/tables';
import { toEntries, visibleOf } from '../entries/responses';
import { changedEntries, type StoredEntry } from '../entries/store';
import { caller } from '../http/caller';
import { amount, boolean, fields, integer, listOf, optional, orNull, stamp } from '../http/parameters';
import { route } from '../http/route';
import { elements, visibleElements } from '../lists/elements';
import { entriesAfter, entriesAndPathsAfter, lostEntriesAfter, newestDeletion } from '../synchronization/entriesAfter';
import { listStamps, workspaceStamps } from '../synchronization/resourceStamps';
import { userStamps } from '../synchronization/userStamps';

const watermark = optional(orNull(fields({ id: integer, updated_at: stamp })));
const MAXIMAL_PAGE = 5000;

/** Returns the timestamps of the records that the caller may still see, by id. For the client, a missing record is gone. */
function stampsOf<Thing extends { id: number }, Stamps>(
  resource: 'list' | 'workspace',
  things: readonly Thing[],
  stamps: (thing: Thing, grant: Grant) => Stamps,
) {
  const found = things.flatMap((thing) => {
    const grant = grantOf(caller().holder, resource, thing.id);
    return grant ? [[thing.id, stamps(thing, grant)]] : [];
  });
  return Object.fromEntries(found);
}

/** Returns what was created, changed and removed since then. */
function deltaOf<Thing extends { created_at: string; updated_at: string; deprecated_at: string | null }>(
  things: readonly Thing[],
  since: string,
) {
  const live = things.filter(({ deprecated_at }) => !deprecated_at);
  return {
    created: live.filter(({ created_at }) => created_at >= since),
    updated: live.filter(({ created_at }) => created_at < since),
    deprecated: things.filter(({ deprecated_at }) => deprecated_at),
  };
}

/** Entries that the caller can no longer see after a change are reported as removed, without their values. */
function changedFor({ id: listId }: List, changed: readonly StoredEntry[]) {
  const shown = visibleOf(listId, changed);
  const isShown = new Set(shown.map(({ id }) => id));
  const lost = changed.filter(({ id }) => !isShown.has(id));
  return [
    ...toEntries(listId, shown),
    ...lost.map(({ id, uuid, created_at, updated_at }) => ({ id, uuid, listId, created_at, updated_at, deprecated_at: updated_at })),
  ];
}

export default [
  route('GET /api/v1/users/me/resources-updated-at', 'user', { handle: () => userStamps(caller().holder) }),
  route('GET /api/v1/users/me/renamed-people', 'user', {
    query: { since: optional(stamp) },
    handle: ({ user, query }) => renamedSince(user.id, query.since ?? ''),
  }),
  route('GET /api/v1/users/me/server-pauses', 'user', { query: { since: stamp }, handle: ({ query }) => pausesSince(query.since) }),

  route('POST /api/v1/multiple-lists/updated-at', 'user', {
    body: { listIds: listOf(integer) },
    handle: ({ body }) => stampsOf('list', lists.where({ id: body.listIds, deprecated_at: null }), listStamps),
  }),
  route('GET /api/v1/lists/:listAllId/updated-at', 'list: getList', { handle: ({ list, grant }) => listStamps(list, grant) }),
  route('POST /api/v1/multiple-workspaces/updated-at', 'user', {
    body: { workspaceIds: listOf(integer) },
    handle: ({ body }) => stampsOf('workspace', workspaces.where({ id: body.workspaceIds, deprecated_at: null }), workspaceStamps),
  }),

  route('POST /api/v1/lists/:listAllId/entries/sync', 'list: getListEntries', {
    body: { watermark, limit: optional(amount), excludeDeprecatedBefore: optional(orNull(stamp)), takesNewPaths: optional(boolean) },
    handle({ list, grant, body: { watermark, limit = MAXIMAL_PAGE, excludeDeprecatedBefore, takesNewPaths } }) {
      const size = Math.min(Math.max(limit, 1), MAXIMAL_PAGE);
      const withPaths = takesNewPaths && entriesAndPathsAfter(list, grant, watermark, size);
      const page = withPaths || entriesAfter(list, watermark, size, excludeDeprecatedBefore ?? undefined);
      return { ...page, deletedListEntries: newestDeletion(list, grant) };
    },
  }),
  route('POST /api/v1/lists/:listAllId/deleted-entries/sync', 'list: getListEntries', {
    body: { watermark, excludeDeletedBefore: optional(orNull(stamp)) },
    handle: ({ list, grant, body }) => lostEntriesAfter(list, grant, body.watermark, body.excludeDeletedBefore ?? undefined),
  }),

  route('GET /api/v1/lists/:listId/recently-changed-resources', 'list: getList', {
    query: { fromDate: stamp },
    handle({ list, grant, query: { fromDate } }) {
      const mayRead = grant.permissions.includes('getListEntries');
      const changed = mayRead ? changedEntries(list.id, { id: 0, updated_at: fromDate }, MAXIMAL_PAGE + 1) : [];
      const changedActivities = grant.permissions.includes('getListActivities')
        ? activitiesAfter({ listId: list.id }, { watermark: { id: 0, updated_at: fromDate }, limit: MAXIMAL_PAGE + 1 }).activities
        : [];
      const changedElements = grant.permissions.includes('getListElements')
        ? visibleElements(list.id, { withRemoved: true }).filter(({ id }) => (elements.get(id)?.updated_at ?? '') >= fromDate)
        : [];
      const gone = ['id', 'uuid', 'listId', 'created_at', 'updated_at', 'deprecated_at'] as const;
      return {
        // null makes the pages offer to load everything again
        listEntriesDelta: changed.length <= MAXIMAL_PAGE ? deltaOf(changedFor(list, changed), fromDate) : null,
        listElementsDelta: deltaOf(
          // visitors may have come after a field was removed
          changedElements.map((element) => (grant.isPublic && element.deprecated_at ? pick(element, gone) : element)),
          fromDate,
        ),
        listActivitiesDelta: changedActivities && changedActivities.length <= MAXIMAL_PAGE ? deltaOf(changedActivities, fromDate) : null,
      };
    },
  }),
];
