/*
 * Answers a user's requests about notifications and about what they follow: whole lists, single
 * entries or saved filters. Each target is written as the same triple of listId, filterId and
 * listEntryId, so that looking up, following and unfollowing name it identically. Looking up and
 * following demand the right to read the list and then resolve the entry or filter for the caller.
 * Unfollowing demands only a signed-in user and resolves ids without those checks.
 */
import type { Notification, SubscriptionDetails } from '../../src/shared/records';
import { grantOf } from '../access/rights';
import { markNotifications, shownNotifications, toMinimalNotification, toNotification } from '../activity/notifications';
import { findSubscription, follow, subscriptionsOf, unfollow } from '../activity/subscriptions';
import { lists, type StoredUser } from '../db/tables';
import { findReachable, findReadable, toEntries, visibleOf } from '../entries/responses';
import { getEntry } from '../entries/store';
import { caller } from '../http/caller';
import { failure, found } from '../http/errors';
import { amount, boolean, fields, integer, optional } from '../http/parameters';
import { route } from '../http/route';
import { filters } from '../lists/filters';

/**
 * The unused ids are null and not left out. For example, ofEntry(7, 42) gives listId 7, filterId
 * null and listEntryId 42.
 */
const ofList = (listId: number) => ({ listId, filterId: null, listEntryId: null });
const ofEntry = (listId: number, listEntryId: number) => ({ listId, filterId: null, listEntryId });
const ofFilter = (listId: number, filterId: number) => ({ listId, filterId, listEntryId: null });

/** Finds a saved filter that the caller may see. */
function filterIdOf(listId: number, allId: string): number {
  const filter = found(filters.find(allId));
  // The filter must belong to the list in the path. A filter of another list, a removed one and
  // somebody else's private one all end in the same NOT_FOUND, so the answer does not tell them
  // apart.
  const isThere = filter.listId === listId && !filter.deprecated_at && (filter.isPublic || filter.userId === caller().user?.id);
  if (!isThere) throw failure('NOT_FOUND');
  return filter.id;
}

/**
 * Routes that demand a right on a list can run with no user, so those that store a subscription
 * pass through here first.
 */
const signedIn = (user: StoredUser | null): number => {
  if (!user) throw failure('UNAUTHENTICATED');
  return user.id;
};

/** Each change of an entry is compared with all filters that somebody follows. */
const MAXIMAL_FILTERS = 50;

function followFilter(userId: number, listId: number, filterId: number) {
  // The limit counts per user and per list, and subscriptions to the list itself or to entries do
  // not count. With 49 filters held one more is accepted, with 50 the call fails.
  const held = subscriptionsOf(userId).filter((subscription) => subscription.listId === listId && subscription.filterId);
  if (held.length >= MAXIMAL_FILTERS) throw failure('API_LIMIT_EXCEEDED');
  return follow(userId, ofFilter(listId, filterId));
}

/** Finds a list to unfollow, even if it was removed or the caller can no longer see it. */
const listIdOf = (allId: string) => found(lists.find(allId)).id;

export default [
  route('GET /api/v1/users/me/new-notifications-in-minimal-format', 'user', {
    // Here toNotification serves only as a test: stored notifications for which it gives nothing
    // are dropped, and the stored form goes on to the next step.
    handle: ({ user }) => shownNotifications(user.id, { isNew: true }).filter(toNotification).map(toMinimalNotification),
  }),
  route('GET /api/v1/users/me/notifications', 'user', {
    query: { listId: optional(integer), isRead: optional(boolean), skip: optional(amount), limit: optional(amount) },
    handle({ user, query: { skip = 0, limit = 25, ...where } }) {
      const shown: Notification[] = [];
      for (const stored of shownNotifications(user.id, where)) {
        // Collects one more than the page needs, then stops converting. With skip 0 and limit 25
        // the 26th is still added, and from then on the comparison is false. Since only converted
        // notifications are counted, hidden ones take no place on a page.
        const notification = shown.length <= skip + limit && toNotification(stored);
        if (notification) shown.push(notification);
      }
      // The extra notification is cut off and only proves that more exist: with skip 25 and limit
      // 25, 51 were collected and 25 are returned.
      return { notifications: shown.slice(skip, skip + limit), thereAreMoreResults: shown.length > skip + limit };
    },
  }),
  route('PUT /api/v1/users/me/notifications', 'user', {
    body: {
      update: fields({ isNew: boolean, isRead: boolean }),
      where: fields({
        notificationId: optional(integer),
        workspaceId: optional(integer),
        listId: optional(integer),
        listEntryId: optional(integer),
        activityType: optional(integer),
      }),
    },
    handle: ({ user, body }) => markNotifications(user.id, body.where, body.update),
  }),

  route('GET /api/v1/users/me/subscriptions', 'user', {
    handle: ({ user }) =>
      subscriptionsOf(user.id).map((subscription): SubscriptionDetails => {
        const { listId, filterId, listEntryId } = subscription;
        const list = lists.get(listId);
        // A subscription can outlast the list or the caller's access to it. It is then returned
        // with its bare ids, without any data of the list.
        if (!list || list.deprecated_at || !grantOf(caller().holder, 'list', listId)) return subscription;
        const filter = filters.get(filterId);
        const entry = listEntryId ? getEntry(listEntryId) : undefined;
        // Both functions work on arrays, so the entry travels as an array of one. If visibleOf
        // leaves it out, listEntry is undefined and the answer omits it.
        const [listEntry] = entry ? toEntries(listId, visibleOf(listId, [entry])) : [];
        return { ...subscription, list, ...(filter ? { filter: { name: filter.name } } : {}), ...(listEntry ? { listEntry } : {}) };
      }),
  }),

  route('GET /api/v1/users/me/subscriptions/lists/:listAllId', 'list: getList', {
    handle: ({ user, list }) => (user ? findSubscription(user.id, ofList(list.id)) : null),
  }),
  route('POST /api/v1/users/me/subscriptions/lists/:listAllId', 'list: getList', {
    handle: ({ user, list }) => follow(signedIn(user), ofList(list.id)),
  }),
  route('DELETE /api/v1/users/me/subscriptions/lists/:listAllId', 'user', {
    handle: ({ user, params }) => unfollow(user.id, ofList(listIdOf(params.listAllId))),
  }),

  route('GET /api/v1/users/me/subscriptions/lists/:listAllId/entries/:entryAllId', 'list: getList', {
    handle: ({ user, list, grant, params }) =>
      user ? findSubscription(user.id, ofEntry(list.id, findReadable(list, grant, params.entryAllId).id)) : null,
  }),
  route('POST /api/v1/users/me/subscriptions/lists/:listAllId/entries/:entryAllId', 'list: getList', {
    handle: ({ user, list, grant, params }) => follow(signedIn(user), ofEntry(list.id, findReachable(list, grant, params.entryAllId).id)),
  }),
  route('DELETE /api/v1/users/me/subscriptions/lists/:listAllId/entries/:entryAllId', 'user', {
    handle({ user, params }) {
      const listId = listIdOf(params.listAllId);
      // Searches what the user holds instead of resolving the entry by the caller's rights, so an
      // entry that is out of reach can still be unfollowed.
      const held = subscriptionsOf(user.id).filter((subscription) => subscription.listId === listId && subscription.listEntryId);
      const isMeant = (id: number) => {
        // If the entry is gone, uuid and shortId are undefined and only the numeric id can match.
        // It is compared as text because path parameters are strings.
        const { uuid, shortId } = getEntry(id) ?? {};
        return [String(id), uuid, shortId].includes(params.entryAllId);
      };
      for (const { listEntryId } of held) if (isMeant(listEntryId!)) unfollow(user.id, ofEntry(listId, listEntryId!));
    },
  }),

  route('GET /api/v1/users/me/subscriptions/lists/:listAllId/filter/:filterAllId', 'list: getList', {
    handle: ({ user, list, params }) =>
      user ? findSubscription(user.id, ofFilter(list.id, filterIdOf(list.id, params.filterAllId))) : null,
  }),
  route('POST /api/v1/users/me/subscriptions/lists/:listAllId/filter/:filterAllId', 'list: getList', {
    // Arguments are evaluated from left to right, so a caller who is not signed in fails before
    // the filter is looked up.
    handle: ({ user, list, params }) => followFilter(signedIn(user), list.id, filterIdOf(list.id, params.filterAllId)),
  }),
  route('DELETE /api/v1/users/me/subscriptions/lists/:listAllId/filter/:filterAllId', 'user', {
    // Does without filterIdOf, whose checks would keep users from unfollowing a filter that was
    // removed or made private.
    handle: ({ user, params }) => unfollow(user.id, ofFilter(listIdOf(params.listAllId), found(filters.find(params.filterAllId)).id)),
  }),
];
