/*
 * Loads the comments on one entry page by page and keeps them current through root scope events.
 * Loaded and announced activities both go through take, which removes duplicates and sorts, so
 * their order of arrival does not matter. The component shares disabled$ with the chat input and
 * releases it after the first load.
 */
import { sortBy } from 'lodash-es';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { activityTypes } from '../../shared/constants/activities';
import type { Activity, User } from '../../shared/records';
import type { ChatInput } from '../contracts';

const pageSize = 100;

/** The comments on an entry, the oldest first, kept current. */
module('tavrin.apps').component('tavrinChatContent', {
  templateUrl: '/templates/shared/chat/tavrin-chat-content',
  controller: inject(
    ['$attrs', '$rootScope', '$scope', 'AuthenticationService', 'ObservableValue', 'TavrinStore', 'tavgularComponentBindings'],
    ($attrs, $rootScope, $scope, AuthenticationService, ObservableValue, TavrinStore, tavgularComponentBindings) => {
      const bindings = tavgularComponentBindings($scope, $attrs, {
        chatInputLogic: '*',
        onActivitiesAdded: '&',
        onInitialLoadComplete: '&',
      } as const);
      const { listEntry$, disabled$ } = bindings.chatInputLogic as ChatInput;
      // Read once, so the entry must be set before this component is created; a later change of
      // listEntry$ is not followed.
      const { listId, uuid: listEntryUUID } = listEntry$.getValue()!;
      const activities$ = ObservableValue<Activity[]>([]);
      const thereAreMoreResults$ = ObservableValue(false);
      const isLoaded$ = ObservableValue(false);
      const usersById$ = ObservableValue<Record<number, User>>({});

      // The events concern activities anywhere, so they are narrowed to comments on this very
      // entry.
      const isHere = (activity: Activity) =>
        activity.type === activityTypes.TYPE.COMMENT && activity.listId === listId && activity.listEntryUUID === listEntryUUID;

      function take(incoming: readonly Activity[]) {
        // A later item replaces an earlier one with the same uuid. With A and B present, an
        // incoming changed B and a new C give A, the changed B and C.
        const byUuid = new Map([...activities$.getValue(), ...incoming].map((activity) => [activity.uuid, activity]));
        activities$.setValue(sortBy([...byUuid.values()], ['created_at', 'id']));
      }

      async function loadMore() {
        // Skip counts all activities held, including deprecated ones. Those are hidden only in
        // comments$ below; if they were dropped from activities$, skip would be too small and the
        // next page would overlap.
        const { activities, thereAreMoreResults } = await TavrinStore.entry({ listId, uuid: listEntryUUID }).loadActivities({
          skip: activities$.getValue().length,
          limit: pageSize,
          filter: activityTypes.FILTER.COMMENTS,
        });
        take(activities);
        thereAreMoreResults$.setValue(thereAreMoreResults);
      }
      // After a failure isLoaded$ stays false, but the input is enabled and the parent notified
      // all the same.
      loadMore()
        .then(() => isLoaded$.setValue(true))
        // without them new ones can be written all the same
        .catch((error) => console.info(error))
        .finally(() => {
          disabled$.setValue(false);
          bindings.onInitialLoadComplete();
        });
      TavrinStore.users()
        .load()
        .then((users) => usersById$.setValue(Object.fromEntries(users.map((user) => [user.id, user]))))
        .catch(() => {}); // comments carry the names of their authors

      // Additions and changes are taken in alike, but the parent hears of additions alone.
      for (const kind of ['added', 'changed'] as const) {
        const follow = $rootScope.$on(`tavrin-activities-${kind}`, (_event, activities?: Activity[]) => {
          const incoming = (activities ?? []).filter(isHere);
          if (incoming.length === 0) return;
          take(incoming);
          if (kind === 'added') bindings.onActivitiesAdded({ activities: incoming });
        });
        onScopeEnd($scope, follow);
      }
      onScopeEnd(
        $scope,
        $rootScope.$on('tavrin-activities-removed', (_event, removed: readonly Activity[] = []) => {
          // No check for the entry is needed here, since uuids that are not held match nothing.
          const uuids = new Set(removed.map(({ uuid }) => uuid));
          activities$.setValue(activities$.getValue().filter(({ uuid }) => !uuids.has(uuid)));
        }),
      );

      expose($scope, {
        comments$: computed($scope, [activities$], (activities) => activities.filter(({ deprecated_at }) => !deprecated_at)),
        isLoaded$,
        thereAreMoreResults$,
        loadMore,
        usersById$,
        // Until the users are loaded, or if that fails, the current user can still be resolved
        // from the authentication service; for others the result is undefined, and getUserName
        // falls back on the names in the activity.
        getUser: ({ userId }: Activity, usersById: Record<number, User>) =>
          usersById[userId!] ?? (userId === AuthenticationService.getCurrentUserId() ? AuthenticationService.currentUser : undefined),
        // Uses the or operator rather than a null check so that an empty name also leads to the
        // next source.
        getUserName: ({ userFullname, userDisplayname }: Activity, user?: User) =>
          user?.fullname || userFullname || userDisplayname || AuthenticationService.getFullname(null),
      });
    },
  ),
});
