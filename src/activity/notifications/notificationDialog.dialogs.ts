/*
 * Supplies the notification dialog, for one list or for the user, and the component for a single
 * row in it. A change of tab reloads the first page, further pages are appended on request, and
 * pushed notifications are merged in between. These three paths share one sorted array, so
 * reloadId and pushedMeanwhile decide which response still counts. The row delegates texts and
 * navigation to NotificationService and changes the read state through that service or the store.
 */
import { isMatch, orderBy, pick, unionBy } from 'lodash-es';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { followToday } from '../../binding/dates/today';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { minimalNewNotificationColumns } from '../../shared/constants/activities';
import type { Notification } from '../../shared/records';
import { isShownTo } from './rules';

interface Page {
  notifications: Notification[];
  thereAreMoreResults: boolean;
}

const readFilters = {
  ALL: { id: 'all', translateId: 'CALENDAR_VIEW.ENTRIES_PANEL.MODI.ALL' },
  UNREAD: { id: 'unread', translateId: 'NOTIFICATIONS.POPUP.STATE_UNREAD' },
};
const placeholders = {
  user: { all: 'NOTIFICATIONS.POPUP.NO_NOTIFICATIONS', unread: 'NOTIFICATIONS.POPUP.NO_UNREAD_NOTIFICATIONS' },
  list: { all: 'NOTIFICATIONS.POPUP.NO_LIST_NOTIFICATIONS', unread: 'NOTIFICATIONS.POPUP.NO_UNREAD_LIST_NOTIFICATIONS' },
};

const createdAt = ({ created_at }: Notification) => Date.parse(created_at);

/**
 * Binds the dialog to one list, or to no list if listId is undefined; that choice affects the
 * query, the placeholders and what marking all as read covers.
 */
const makeController = (listId: number | undefined) =>
  inject(
    ['$dialog', '$rootScope', '$scope', 'AuthenticationService', 'TavrinStore', 'appConfig', 'globals'],
    ($dialog, $rootScope, $scope, AuthenticationService, TavrinStore, appConfig, globals) => {
      const selectedReadFilter$ = ObservableValue(readFilters.ALL);
      const notifications$ = ObservableValue<Notification[]>([]);
      const thereAreMoreResults$ = ObservableValue(false);
      const state$ = ObservableValue<'loading' | 'loaded' | 'failed'>('loading');
      const isLoadingMore$ = ObservableValue(false);
      /** The time of the oldest loaded notification. Pushed notifications can be older, but do not count. */
      let oldestPagedTime = Number.POSITIVE_INFINITY;
      // Raised by each reload and when the scope ends. A request remembers the number it started
      // with, and a response that finds another number is dropped, so a slow answer for the
      // previous tab cannot replace the current one.
      let reloadId = 0;
      /** Notifications that were pushed during a reload, whose response may be older. */
      let pushedMeanwhile: Notification[] = [];

      const isUnreadTab = () => selectedReadFilter$.getValue().id === readFilters.UNREAD.id;
      // Serves both as the query for the store and as the pattern for isMatch in merge, so loaded
      // and pushed notifications obey the same conditions. For list 7 on the unread tab it is
      // listId 7 with isRead false; without a list on the other tab it is empty and matches
      // everything.
      const getFilter = () => ({ ...(listId && { listId }), ...(isUnreadTab() && { isRead: false }) });

      function merge(batch: Notification[]) {
        const [userId, filter] = [AuthenticationService.getCurrentUserId(), getFilter()];
        // The batch comes first because unionBy keeps the first item per uuid, so a newer copy
        // replaces the shown one. Filtering after the union also removes what no longer fits: a
        // notification pushed as read vanishes from the unread tab.
        const kept = unionBy(batch, notifications$.getValue(), 'uuid').filter(
          (notification) => isShownTo(notification, userId, globals.appType) && isMatch(notification, filter),
        );
        // Newest first; equal times are ordered by ascending id, which keeps the order stable
        // between merges.
        notifications$.setValue(orderBy(kept, [createdAt, 'id'], ['desc', 'asc']));
      }

      function takePage({ notifications, thereAreMoreResults }: Page) {
        // Moves the boundary back to the oldest item of the page. An empty page leaves it as it
        // was, since Math.min then gets the old value alone.
        oldestPagedTime = Math.min(oldestPagedTime, ...notifications.map(createdAt));
        thereAreMoreResults$.setValue(thereAreMoreResults);
      }

      async function reload() {
        const requestId = ++reloadId;
        pushedMeanwhile = [];
        state$.setValue('loading');
        try {
          const page: Page = await TavrinStore.getNotifications(getFilter());
          if (requestId !== reloadId) return;
          // The boundary of the previous tab must go before takePage, which can only lower it.
          oldestPagedTime = Number.POSITIVE_INFINITY;
          takePage(page);
          notifications$.setValue(page.notifications);
          // The line above replaced the whole array, including what was pushed while the request
          // ran, so those notifications are merged in again.
          if (pushedMeanwhile.length > 0) merge(pushedMeanwhile);
          state$.setValue('loaded');
        } catch (error) {
          console.warn('The notifications could not be loaded.', error);
          if (requestId !== reloadId) return;
          // keep only the notifications that match the selected tab
          merge([]);
          state$.setValue('failed');
        }
      }

      async function loadMore() {
        // A page requested during a reload would be computed from the old array, and two at once
        // would ask for the same skip.
        if (state$.getValue() === 'loading' || isLoadingMore$.getValue()) return;
        const requestId = reloadId;
        // Counts what the server has already paged out plus newer pushes, which shift its pages.
        // With 20 loaded, 2 newer pushed and 1 pushed that is older than the boundary, skip is 22;
        // counting the older one would skip a notification that was not loaded yet.
        const skip = notifications$.getValue().filter((notification) => createdAt(notification) >= oldestPagedTime).length;
        isLoadingMore$.setValue(true);
        try {
          const page: Page = await TavrinStore.getNotifications({ ...getFilter(), skip });
          if (requestId !== reloadId) return;
          takePage(page);
          merge(page.notifications);
        } catch (error) {
          console.warn('More notifications could not be loaded; the row stays for another try.', error);
        } finally {
          isLoadingMore$.setValue(false);
        }
      }

      onScopeEnd(
        $scope,
        selectedReadFilter$.stream(() => void reload()),
        $rootScope.$on('socket::push::notifications', (_event, { data }) => {
          if (!data?.length) return;
          // Later pushes go in front, so that of two copies with the same uuid the union in merge
          // keeps the later one.
          if (state$.getValue() === 'loading') pushedMeanwhile = [...data, ...pushedMeanwhile];
          merge(data);
        }),
        $rootScope.$on('tavrin-notifications-updated-at', (_event, timestamp) => {
          // Reloads if everything shown was last updated before the given time. One notification
          // at or after that time is enough to skip the reload, and so is an empty array, for
          // which every alone would return true.
          const shown = notifications$.getValue();
          if (timestamp && shown.length > 0 && shown.every(({ updated_at }) => Date.parse(updated_at) < Date.parse(timestamp)))
            void reload();
        }),
        () => reloadId++,
      );

      expose($scope, {
        isForList: Boolean(listId),
        readFilters: Object.values(readFilters),
        selectedReadFilter$,
        notifications$,
        thereAreMoreResults$,
        state$,
        isLoadingMore$,
        placeholderId$: computed($scope, [selectedReadFilter$, state$], (_filter, state) =>
          state === 'failed' ? 'NOTIFICATIONS.POPUP.LOAD_FAILED' : placeholders[listId ? 'list' : 'user'][isUnreadTab() ? 'unread' : 'all'],
        ),
        loadMore,
        // the store reports failures
        markAllAsRead: () =>
          TavrinStore.dispatch(TavrinStore.minimalNewNotifications().markAsRead({ where: listId ? { listId } : {} })).catch(() => {}),
        containerKey: $dialog.containerKey,
        // Looked up at the time of the call; without such an entry in the context nothing happens.
        NotificationSettingsDialog: () => appConfig.getInContext('NotificationSettingsDialog')?.(),
      });
    },
  );

lazyModule('tavrin.dialogs')
  .factory(
    'NotificationDialog',
    inject(
      ['$translate', 'TavrinUiDialogService'],
      ($translate, TavrinUiDialogService) =>
        ({ listId } = {}) =>
          TavrinUiDialogService.createDialog({
            title: $translate.instant('NOTIFICATIONS.POPUP.HEADER'),
            templateUrl: '/lazy-modules/tavrin.dialogs/tavrin-notification-dialog',
            dialogClassNames: ['tavrin-notification-dialog'],
            isForm: false,
            controller: makeController(listId),
          }),
    ),
  )
  .component('tavrinNotificationRow', {
    templateUrl: '/templates/notifications/tavrin-notification-row',
    controller: inject(
      ['$attrs', '$scope', 'NotificationService', 'TavrinStore', 'tavgularComponentBindings', 'tavrinIsOnMobile'],
      ($attrs, $scope, NotificationService, TavrinStore, tavgularComponentBindings, isOnMobile) => {
        const { notification$ } = tavgularComponentBindings<{ notification$: ReadOnlyObservableValue<Notification> }>($scope, $attrs, {
          notification$: '<',
        });
        const setNotificationToRead = () => NotificationService.markAsRead({ notificationId: notification$.getValue().id });

        expose($scope, {
          notification$,
          isOnMobile,
          getUserFromNotification: NotificationService.getNotificationUser,
          /** The text of a reminder says how long ago it was due. */
          today$: followToday($scope),
          getNotificationHtml: NotificationService.getNotificationHtml,
          setNotificationToRead,
          setNotificationToUnread() {
            // Reduces the notification to the columns of the minimal records. The flags stand
            // after the spread so that they override the picked values.
            const minimal = { ...pick(notification$.getValue(), minimalNewNotificationColumns), isNew: true, isRead: false };
            const action = TavrinStore.minimalNewNotifications().markAsNew({
              where: { notificationId: minimal.id },
              minimalNewNotifications: [minimal],
            });
            // the SDK reverts the change if it fails
            TavrinStore.dispatch(action, { failSilently: true }).catch(() => {});
          },
          openNotification() {
            // Not awaited, so that navigation does not wait for the server.
            void setNotificationToRead();
            NotificationService.openNotification(notification$.getValue());
          },
        });
      },
    ),
  });
