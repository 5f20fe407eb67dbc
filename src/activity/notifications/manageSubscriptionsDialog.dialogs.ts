/*
 * Provides a dialog in which users see their subscriptions and can end them one by one. The
 * controller loads the subscriptions once and turns each into a row, which brings its own texts
 * and functions for its kind. Ending one only adds its id to a list of hidden ids, from which the
 * visible rows are computed, so a row can come back if the subscription turns out to persist.
 */
import { upperFirst } from 'lodash-es';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { labelled } from '../../binding/utils/labelled';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { SubscriptionDetails } from '../../shared/records';

const controller = inject(
  ['$scope', '$translate', 'CollectionService', 'SubscriptionService', 'TavrinBadgeDisplay', 'TavrinConfirmService'],
  ($scope, $translate, CollectionService, SubscriptionService, TavrinBadgeDisplay, TavrinConfirmService) => {
    const subscriptions$ = ObservableValue<SubscriptionDetails[]>([]);
    const hiddenIds$ = ObservableValue<number[]>([]);
    const state$ = ObservableValue<'loading' | 'loaded' | 'failed'>('loading');
    // The subscriptions are set before the state, so whoever reacts to "loaded" already finds the
    // rows.
    SubscriptionService.getSubscriptionsForMe().then(
      (subscriptions) => {
        subscriptions$.setValue(subscriptions);
        state$.setValue('loaded');
      },
      () => state$.setValue('failed'),
    );

    /** Returns the texts and functions for a subscription to a saved filter, an entry or a list. */
    function describeKind({ listId, filterId, listEntryId, list, filter, listEntry }: SubscriptionDetails) {
      // The order of the checks matters: subscriptions to filters and entries carry a `listId` as
      // well, so the list can only be the last case.
      if (filterId) {
        return {
          subTitle: labelled($translate.instant('FILTER'), filter?.name ?? filterId),
          questionId: 'FILTER_UNSUBSCRIBE_DROPDOWN.TEXT',
          unsubscribe: () => SubscriptionService.unsubscribeMeFromFilter(listId, filterId),
          isFollowed: () => SubscriptionService.isUserSubscribedToFilter(listId, filterId),
        };
      }
      if (listEntryId) {
        const title = listEntry
          ? TavrinBadgeDisplay.getPrimaryDisplayString({ list, listEntry })
          : CollectionService.getDisplayString({ list, listEntry: { id: listEntryId, displayString: '' }, escapeHtmlAndAngular: false });
        return {
          subTitle: labelled(upperFirst($translate.instant('LIST_ENTRIES.DEFAULT_ENTRY_NAME_SINGULAR')), title),
          questionId: 'LIST_ENTRY_UNSUBSCRIBE_DROPDOWN.TEXT',
          unsubscribe: () => SubscriptionService.unsubscribeMeFromEntry(listId, listEntryId),
          isFollowed: () => SubscriptionService.isUserSubscribedToEntry(listId, listEntryId),
        };
      }
      return {
        subTitle: list ? '' : $translate.instant('USER_TAGS_VIEW.LISTS.ACCESS_DENIED'),
        questionId: 'LIST_UNSUBSCRIBE_DROPDOWN.TEXT',
        unsubscribe: () => SubscriptionService.unsubscribeMeFromList(listId),
        isFollowed: () => SubscriptionService.isUserSubscribedToList(listId),
      };
    }

    // If the list itself is missing, its translated label and id serve as the name, such as "List
    // 12".
    const toRow = (subscription: SubscriptionDetails) => ({
      ...describeKind(subscription),
      id: subscription.id,
      list: subscription.list ?? { id: subscription.listId, name: `${$translate.instant('LIST')} ${subscription.listId}` },
    });

    expose($scope, {
      state$,
      rows$: computed($scope, [subscriptions$, hiddenIds$], (subscriptions, hiddenIds) =>
        subscriptions.filter(({ id }) => !hiddenIds.includes(id)).map(toRow),
      ),
      async unsubscribe(row: ReturnType<typeof toRow>) {
        const question = {
          title: $translate.instant('LIST_UNSUBSCRIBE_DROPDOWN.HEADING'),
          text: $translate.instant(row.questionId),
          okButtonText: $translate.instant('BUTTONS.UNSUBSCRIBE'),
        };
        if (!(await ignoreCancel(TavrinConfirmService.confirmDelete(question)))) return;
        // The row disappears before the request is sent, so the user does not have to wait for the
        // answer.
        hiddenIds$.setValue([...hiddenIds$.getValue(), row.id]);
        // this also resolves after a failure, which the service shows as a toast
        await row.unsubscribe();
        // Asking again is the only way to notice a failure here. The hidden ids are read afresh
        // after the wait, so rows that were hidden in the meantime stay hidden.
        if (await row.isFollowed()) hiddenIds$.setValue(hiddenIds$.getValue().filter((id) => id !== row.id));
      },
    });
  },
);

lazyModule('tavrin.dialogs').factory(
  'ManageSubscriptionsDialog',
  inject(
    ['$translate', 'TavrinUiDialogService'],
    ($translate, TavrinUiDialogService) => () =>
      TavrinUiDialogService.createDialog({
        title: $translate.instant('MANAGE_SUBSCRIPTIONS'),
        templateUrl: '/lazy-modules/tavrin.dialogs/manage-subscriptions-dialog',
        isForm: false,
        controller,
      }),
  ),
);
