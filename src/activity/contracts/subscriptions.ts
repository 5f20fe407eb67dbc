/*
 * Declares how the current user's subscriptions to lists, entries and filters are queried and
 * changed, and registers the service for injection. No method takes a user id. An entry or filter
 * is addressed together with the id of its list.
 */
import type { Unsubscribe } from '../../binding/contracts';
import type { ListEntry, SubscriptionDetails } from '../../shared/records';
import type { DialogHandle } from '../../ui/contracts';

/** The current user's subscriptions. Failures are shown as toasts. */
export interface SubscriptionService {
  isUserSubscribedToList(listId: number): angular.IPromise<boolean>;
  subscribeMeToList(listId: number): angular.IPromise<void>;
  unsubscribeMeFromList(listId: number): angular.IPromise<void>;
  isUserSubscribedToEntry(listId: number, entryId: number): angular.IPromise<boolean>;
  subscribeMeToEntry(listId: number, entryId: number): angular.IPromise<void>;
  unsubscribeMeFromEntry(listId: number, entryId: number): angular.IPromise<void>;
  isUserSubscribedToFilter(listId: number, filterId: number): angular.IPromise<boolean>;
  subscribeMeToFilter(listId: number, filterId: number): angular.IPromise<void>;
  unsubscribeMeFromFilter(listId: number, filterId: number): angular.IPromise<void>;
  /** Returns all subscriptions of the user. */
  getSubscriptionsForMe(): PromiseLike<SubscriptionDetails[]>;
  /**
   * Returns no promise, unlike `subscribeMeToList` and `unsubscribeMeFromList`, so there is
   * nothing to wait for.
   */
  setUserIsSubscribedToList(parameters: { listId: number; isSubscribed: boolean; triggerChange?: boolean }): void;
  /**
   * The callback gets no argument, so a listener has to query again whatever state it shows.
   */
  onChange(callback: () => void): Unsubscribe;
  triggerChange(): void;
  UnsubscribeFromEntryDialog(parameters: { entry: ListEntry }): DialogHandle;
}

declare module '../../framework/injectables' {
  interface Injectables {
    SubscriptionService: SubscriptionService;
  }
}
