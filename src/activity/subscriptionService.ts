/*
 * Answers whether the current user follows a list, a filter or an entry, and changes it. Questions
 * go through `read`, which asks the server once it finds nothing in `known`; clicks go through
 * `change`, which stores the outcome and informs the listeners. Push messages and the complete
 * list of subscriptions fill the same cache through `remember`. A change of user empties it.
 */
import { startAttempt } from '../binding/failureToast';
import { expose } from '../binding/screen';
import { inject } from '../framework/injectables';
import { module } from '../framework/modules';
import type { ListEntry, Subscription } from '../shared/records';
import { ChangeCallbackMixin } from '../shared/utils/changeCallback';
import type { SubscriptionService } from './contracts';
import { onUserChange } from './onUserChange';

/** Whether the user has subscribed, by the key of the resource. */
type Known = Map<string, boolean>;

/** Manages the current user's subscriptions, and caches all responses. */
module('tavrin.subscriptions').factory(
  'SubscriptionService',
  inject(
    ['$injector', '$q', '$rootScope', 'AuthenticationService', 'SubscriptionModelService', 'TavrinUiDialogService'],
    ($injector, $q, $rootScope, AuthenticationService, SubscriptionModelService, TavrinUiDialogService): SubscriptionService => {
      // A missing key means that the answer is unknown and must be requested, while false is a
      // known answer.
      const known: Known = new Map();
      const { onChange, triggerChange } = ChangeCallbackMixin();
      // The leading word keeps filter 5 and entry 5 of list 1 apart, as `filter 1 5` and `entry 1
      // 5`.
      const keyOf = {
        list: (listId: number) => `list ${listId}`,
        filter: (listId: number, filterId: number) => `filter ${listId} ${filterId}`,
        entry: (listId: number, entryId: number) => `entry ${listId} ${entryId}`,
      };

      // If loading fails, the error goes to the caller and nothing is stored, so the next question
      // asks the server again.
      async function read(key: string, load: () => PromiseLike<unknown>): Promise<boolean> {
        const cached = known.get(key);
        if (cached !== undefined) return cached;
        const isFollowing = Boolean(await load());
        // the user may have clicked meanwhile
        if (!known.has(key)) known.set(key, isFollowing);
        return known.get(key)!;
      }

      // The promise is fulfilled even if the request fails: the failure is shown to the user, the
      // cache keeps its value and no change is announced.
      async function change(key: string, send: () => PromiseLike<unknown>, isFollowing: boolean) {
        const title = $injector.get('$translate').instant(isFollowing ? 'BUTTONS.SUBSCRIBE' : 'BUTTONS.UNSUBSCRIBE');
        const tellFailure = startAttempt($injector, { title, action: 'subscription' });
        try {
          const response = await send();
          // Subscribing counts only if the server returns something. After unsubscribing the value
          // is false whatever the response is.
          known.set(key, isFollowing && Boolean(response));
        } catch (error) {
          tellFailure(error);
          return;
        }
        triggerChange();
      }

      /** Subscriptions to a filter or an entry contain the id of its list as well. */
      function remember({ listId, filterId, listEntryId }: Subscription, isFollowing = true) {
        // The list comes last because its id is set in all three cases: `listId` 1 with
        // `listEntryId` 5 is stored as `entry 1 5`, not as `list 1`.
        if (filterId) known.set(keyOf.filter(listId, filterId), isFollowing);
        else if (listEntryId) known.set(keyOf.entry(listId, listEntryId), isFollowing);
        else known.set(keyOf.list(listId), isFollowing);
      }

      $rootScope.$on('socket::push::subscriptions', (_event, message?: { action?: string; data?: Subscription | Subscription[] }) => {
        if (message?.action !== 'create' && message?.action !== 'delete') return;
        // Accepts one subscription, several or none, and informs the listeners once per message.
        for (const subscription of [message.data ?? []].flat()) remember(subscription, message.action === 'create');
        triggerChange();
      });

      // The keys do not contain the user, so the answers of one must not outlast the change to
      // another.
      onUserChange(AuthenticationService, () => known.clear());

      const model = SubscriptionModelService;
      const service: SubscriptionService = {
        onChange,
        triggerChange,
        // The option is renamed here because its name would hide the function `triggerChange`.
        setUserIsSubscribedToList({ listId, isSubscribed, triggerChange: notifies = true }) {
          if (!listId) throw new Error('SubscriptionService::setUserIsSubscribedToList: listId is required');
          // Compared with undefined, since false is a valid value.
          if (isSubscribed === undefined) throw new Error('SubscriptionService::setUserIsSubscribedToList: isSubscribed is required');
          known.set(keyOf.list(listId), isSubscribed);
          if (notifies) triggerChange();
        },

        isUserSubscribedToList(listId) {
          if (AuthenticationService.isGuest()) return $q.resolve(false);
          // `$q.when` turns the native promise into one of AngularJS, so that its handlers run
          // within a digest. A failure reads as not subscribed here, while the questions about
          // filters and entries pass it on.
          return $q.when(read(keyOf.list(listId), () => model.getListSubscriptionForMe(listId))).catch(() => false);
        },
        subscribeMeToList: (listId) => $q.when(change(keyOf.list(listId), () => model.createListSubscriptionForMe(listId), true)),
        unsubscribeMeFromList: (listId) => $q.when(change(keyOf.list(listId), () => model.deleteListSubscriptionForMe(listId), false)),

        isUserSubscribedToFilter(listId, filterId) {
          if (AuthenticationService.isGuest()) return $q.resolve(false);
          return $q.when(read(keyOf.filter(listId, filterId), () => model.getFilterSubscriptionForMe(listId, filterId)));
        },
        subscribeMeToFilter: (listId, filterId) =>
          $q.when(change(keyOf.filter(listId, filterId), () => model.createFilterSubscriptionForMe(listId, filterId), true)),
        unsubscribeMeFromFilter: (listId, filterId) =>
          $q.when(change(keyOf.filter(listId, filterId), () => model.deleteFilterSubscriptionForMe(listId, filterId), false)),

        isUserSubscribedToEntry(listId, entryId) {
          // An entry without an id cannot have a subscription, so no request is made.
          if (AuthenticationService.isGuest() || !entryId) return $q.resolve(false);
          return $q.when(read(keyOf.entry(listId, entryId), () => model.getEntrySubscriptionForMe(listId, entryId)));
        },
        subscribeMeToEntry: (listId, entryId) =>
          $q.when(change(keyOf.entry(listId, entryId), () => model.createEntrySubscriptionForMe(listId, entryId), true)),
        unsubscribeMeFromEntry: (listId, entryId) =>
          $q.when(change(keyOf.entry(listId, entryId), () => model.deleteEntrySubscriptionForMe(listId, entryId), false)),

        async getSubscriptionsForMe() {
          const subscriptions = await model.getSubscriptionsForMe();
          // Stores just the subscriptions that exist. The others stay unknown and are still
          // requested when somebody asks.
          for (const subscription of subscriptions) remember(subscription);
          triggerChange();
          return subscriptions;
        },

        UnsubscribeFromEntryDialog: ({ entry }: { entry: ListEntry }) =>
          TavrinUiDialogService.createDialog({
            title: $injector.get('$translate').instant('LIST_UNSUBSCRIBE_DROPDOWN.HEADING'),
            templateUrl: '/templates/entries/tavrin-list-entry-unsubscribe-dialog',
            isForm: false,
            controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
              expose($scope, {
                unsubscribe() {
                  // The dialog closes without waiting for the response; `change` reports a failure
                  // by itself.
                  void service.unsubscribeMeFromEntry(entry.listId, entry.id);
                  $dialog.submit();
                },
              });
            }),
          }),
      };
      return service;
    },
  ),
);
