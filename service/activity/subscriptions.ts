/*
 * Keeps track of what each user follows and works out whom a change concerns. A target is a triple
 * of list, filter and entry ids; the same triple is the condition for lookups, the data for
 * inserts and the condition for removals, so unused ids are spelled out as null. Changes go
 * through follow and unfollow, which write the table and then push to the user. followerIdsOf only
 * reads: it takes the rows of one list and tests each against the changed entry.
 */
import type { ListFilter, Subscription } from '../../src/shared/records';
import { grantOf } from '../access/rights';
import { table } from '../db/database';
import { lists, users } from '../db/tables';
import { isVisibleTo, matchingEntries } from '../entries/responses';
import { getEntry, type StoredEntry } from '../entries/store';
import { attempt, seenBy } from '../http/caller';
import { pushToUser } from '../http/pushes';
import { elementsOf, isVisible } from '../lists/elements';
import { filters } from '../lists/filters';

/** Users who follow a list, a saved filter or an entry. */
const subscriptions = table<Subscription & { userId: number }>('subscriptions', {
  columns: ['userId', 'listId', 'filterId', 'listEntryId'],
});

type Followed = Pick<Subscription, 'listId' | 'filterId' | 'listEntryId'>;

/**
 * Picks the fields by name because a type annotation alone would leave userId in the returned and
 * pushed objects.
 */
const toSubscription = ({ id, listId, filterId, listEntryId }: Subscription): Subscription => ({ id, listId, filterId, listEntryId });

export const findSubscription = (userId: number, followed: Followed): Subscription | null => {
  const found = subscriptions.first({ userId, ...followed });
  return found ? toSubscription(found) : null;
};

export const subscriptionsOf = (userId: number): Subscription[] => subscriptions.where({ userId }).map(toSubscription);

export function follow(userId: number, followed: Followed): Subscription {
  // Following twice returns the existing row, with neither a second insert nor a second push.
  const known = findSubscription(userId, followed);
  if (known) return known;
  const subscription = toSubscription(subscriptions.insert({ userId, ...followed }));
  pushToUser(userId, 'subscriptions', 'create', [subscription]);
  return subscription;
}

export function unfollow(userId: number, followed: Followed): void {
  // The rows are read before removal because the push needs their contents.
  const known = subscriptions.where({ userId, ...followed });
  for (const { id } of known) subscriptions.remove(id);
  if (known.length) pushToUser(userId, 'subscriptions', 'delete', known.map(toSubscription));
}

/** Lets the followers of an entry follow it in the list that it has moved to, as far as they can open it there. */
export function moveFollowers(entry: StoredEntry, moved: StoredEntry): void {
  const [former, followed] = [entry, moved].map(({ listId, id }) => ({ listId, filterId: null, listEntryId: id }));
  for (const { userId } of subscriptions.where(former)) {
    // Checked before unfollow, so a user who cannot see the moved entry keeps the former row.
    if (!isVisibleTo(userId, moved)) continue;
    unfollow(userId, former);
    follow(userId, followed);
  }
}

/** Returns the users who follow changes in a list, or to one of its entries. */
export function followerIdsOf(listId: number, listEntryId: number | null): Set<number> {
  const held = subscriptions.where({ listId });
  if (!held.length) return new Set();
  const entry = listEntryId ? getEntry(listEntryId) : undefined;
  const list = lists.get(listId);
  // filter as the follower: otherwise a filter would reveal withheld values
  const matches = (userId: number, filter?: ListFilter) => {
    const [user, grant] = [users.get(userId), grantOf({ userId }, 'list', listId)];
    // A change without an entry therefore never reaches followers of a filter.
    if (!filter || filter.deprecated_at || !entry || !list || !user || !grant) return false;
    const elements = elementsOf(listId).filter((element) => isVisible(element, grant));
    const isMatching = () => seenBy(user, () => matchingEntries(list, [entry], filter.filterTree, elements).length > 0);
    return attempt(`Filter ${filter.id} of user ${userId}`, isMatching) ?? false;
  };
  // The narrowest target decides: for a change to entry 7, a row for entry 8 fails, while a row
  // with only a list id passes.
  const isMeant = (subscription: Subscription & { userId: number }) => {
    if (subscription.listEntryId) return subscription.listEntryId === listEntryId;
    return subscription.filterId ? matches(subscription.userId, filters.get(subscription.filterId)) : true;
  };
  return new Set(held.filter(isMeant).map(({ userId }) => userId));
}
