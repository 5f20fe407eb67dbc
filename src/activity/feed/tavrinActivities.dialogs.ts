/*
 * Keeps a paged feed of activities for one place, which is described by `chatInputLogic`, and
 * exposes it to the template. Pages come from the model of that place, or from the current user if
 * there is none, while events on `$rootScope` add, change or remove single activities in between.
 * Both routes end in `pages`, whose observables feed the sorted list and the failure text. A new
 * filter or another entry loads everything again, and so does a regained connection if the last
 * load was offline.
 */
import './activityRows.dialogs';
import { countBy, orderBy, throttle } from 'lodash-es';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, followChanges, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { activityModes, activityTypes } from '../../shared/constants/activities';
import type { Activity, ActivityFilter } from '../../shared/records';
import { makeActivityPages } from '../chat/activityPages';
import { followFailedComments } from '../chat/messageActions';
import { getPlaceModel, isComment, isInPlace, loadQueuedComments, matchesFilter } from '../chat/place';
import type { ChatInput } from '../contracts';

const pageSize = 25;

interface Bindings {
  filter$: ReadOnlyObservableValue<ActivityFilter>;
  chatInputLogic: ChatInput;
  dialogContainerKey?: string;
  showContentPlaceholder: boolean;
  hideActivityTimestamps$: ReadOnlyObservableValue<boolean>;
}

/** The activities of the user, a workspace, a list or an entry, newest first. Updates itself. */
lazyModule('tavrin.dialogs').component('tavrinActivities', {
  templateUrl: '/templates/activity/tavrin-activities',
  controller: inject(
    ['$attrs', '$injector', '$rootScope', '$scope', 'NotificationService', 'tavgularComponentBindings', 'TavrinStore'],
    ($attrs, $injector, $rootScope, $scope, NotificationService, tavgularComponentBindings, TavrinStore) => {
      const bindings = tavgularComponentBindings<Bindings>($scope, $attrs, {
        filter$: '$',
        chatInputLogic: '*',
        dialogContainerKey: '?*',
        showContentPlaceholder: '!',
        hideActivityTimestamps$: '$',
      });
      const place = bindings.chatInputLogic;
      const distinct = { distinctUntilChanged: true };
      const filter$ = computed($scope, [bindings.filter$], (filter) => filter ?? activityTypes.FILTER.NONE, distinct);

      // The filter is read at the time of each request, so later pages use the filter that is set
      // then.
      const pages = makeActivityPages((range) =>
        (getPlaceModel(TavrinStore, place) ?? TavrinStore.currentUser()).loadActivities({ ...range, filter: filter$.getValue() }),
      );
      // Events reach every feed that is open, so activities of other places or outside the filter
      // have to be dropped before they are merged.
      const merge = (activities: readonly Activity[]) =>
        pages.merge(activities.filter((activity) => matchesFilter(activity, filter$.getValue()) && isInPlace(activity, place)));
      const takeLive = (_event: unknown, activities?: readonly Activity[]) =>
        activities ? merge(activities) : void pages.refresh(pageSize);
      // The first event of a burst refreshes at once, and the others within five seconds lead to a
      // single further refresh at the end.
      const catchUp = throttle(() => void pages.refresh(pageSize), 5000);

      /** True if only stored activities were loaded. An empty result then does not mean that there are no activities. */
      const isReadOffline$ = ObservableValue(false);
      // Queued comments are merged after the stored or fetched pages have been loaded. The
      // connection is checked after loading too, so the flag describes the state at that point.
      async function reload() {
        await pages.reload(pageSize);
        isReadOffline$.setValue(!TavrinStore.isOnline());
        merge(await loadQueuedComments(TavrinStore, place));
      }

      // In a workspace the cached list decides, and the id in the event only counts if the list is
      // unknown. For example, an event with list 7 and workspace 2 concerns workspace 3 if the
      // cache has list 7 there.
      function isConcernedBy({ listId, workspaceId }: { listId?: number; workspaceId?: number }) {
        if (place.modus === activityModes.USER) return true;
        if (place.modus !== activityModes.WORKSPACE) return listId === place.list$.getValue()?.id;
        const list = $injector.get('WorkspacesAndListsLiveCache').listsById$.getValue()[listId ?? -1];
        return (list?.workspaceId ?? workspaceId) === place.workspace$.getValue()?.id;
      }

      // The key uses `uuid` because an entry that was created offline has no `id` yet. It
      // therefore stays the same when the `id` arrives.
      const getEntryKey = () => {
        const entry = place.listEntry$.getValue();
        return entry && `${entry.listId}/${entry.uuid}`;
      };
      let entryKey = getEntryKey();

      onScopeEnd(
        $scope,
        $rootScope.$on('tavrin-activities-added', takeLive),
        $rootScope.$on('tavrin-activities-changed', takeLive),
        $rootScope.$on('tavrin-activities-removed', (_event, removed) => pages.remove(removed ?? [])),
        $rootScope.$on('tavrin-activities-might-be-outdated', (_event, where) => isConcernedBy(where) && catchUp()),
        catchUp.cancel,
        TavrinStore.onConnectionChanged(({ onLine }) => {
          if (onLine && isReadOffline$.getValue()) void reload();
        }),
        filter$.stream(() => void reload()),
        place.listEntry$.onChange((entry) => {
          // A new version of the same entry does not reload the feed. Neither does a missing
          // entry, and since the old key is kept, returning to that entry does not reload it
          // either.
          if (!entry || getEntryKey() === entryKey) return;
          entryKey = getEntryKey();
          void reload();
        }),
      );

      if (place.modus === activityModes.USER) {
        let room: string | undefined;
        // Holds one room at most: the former one is released before the next is requested, and the
        // same user again changes nothing. Without a user id it only releases, which is how the
        // scope's end gives the room back.
        const holdRoomOf = (userId?: number) => {
          const next = userId ? `tavrin_room_useractivities_${userId}` : undefined;
          if (next === room) return;
          if (room) void TavrinStore.releaseSocketRoom(room);
          room = next;
          if (room) void TavrinStore.requestSocketRoom(room);
        };
        const { currentUser$ } = $injector.get('AuthenticationService');
        onScopeEnd(
          $scope,
          currentUser$.stream((user) => holdRoomOf(user?.id)),
          () => holdRoomOf(),
        );
      }

      // Three notifications with the activity ids 5, 5 and 9 give a count of 2 under 5 and 1 under
      // 9.
      const countNotifications = () => countBy(NotificationService.getNewNotifications({ isMuted: false }), 'activityId');
      const notificationCounts$ = followChanges($scope, NotificationService, countNotifications, distinct);

      expose($scope, {
        chatInputLogic: place,
        dialogContainerKey: bindings.dialogContainerKey,
        showContentPlaceholder: bindings.showContentPlaceholder,
        hideActivityTimestamps$: bindings.hideActivityTimestamps$,
        activities$: computed($scope, [pages.activities$], (activities) =>
          orderBy(activities, [({ created_at }) => new Date(created_at).getTime(), 'id'], ['desc', 'asc']),
        ),
        reloading$: pages.loading$,
        loadingMore$: pages.loadingMore$,
        failureTextId$: computed(
          $scope,
          [pages.loading$, pages.hasFailed$, isReadOffline$, pages.activities$, place.listEntry$],
          (isLoading, hasFailed, isReadOffline, activities, entry) => {
            // an entry that was created offline has no activities yet
            const isIncomplete = isReadOffline && activities.length === 0 && (!entry || Boolean(entry.id));
            // Nothing is reported during loading. An empty offline result counts as incomplete,
            // unless the feed belongs to an entry without an `id`.
            if (isLoading || !(hasFailed || isIncomplete)) return null;
            return isReadOffline ? 'ACTIVITIES.NOT_AVAILABLE_OFFLINE' : 'ACTIVITIES.LOAD_FAILED';
          },
        ),
        thereAreMoreResults$: pages.thereAreMoreResults$,
        notificationCounts$,
        failedActionsByActivity$: followFailedComments($injector, $scope, place),
        isComment,
        reload,
        loadMore: () => pages.loadMore(pageSize),
      });
    },
  ),
});
