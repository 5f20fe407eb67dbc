/*
 * Stores the short ids of recently used lists in the user settings, latest first, and turns them
 * into the cached list records. `setMostRecentList` writes nothing but the settings;
 * `recentLists$` follows when these or the cached lists change.
 */
import { keyBy } from 'lodash-es';
import { computed } from '../binding/screen';
import { inject } from '../framework/injectables';
import { module } from '../framework/modules';
import type { UserSettings } from '../shared/records';

const MAX_RECENT_LISTS = 10;

module('kelbro.list').factory(
  'TavrinRecentListsService',
  inject(
    ['$q', '$rootScope', 'AuthenticationService', 'WorkspacesAndListsLiveCache'],
    ($q, $rootScope, AuthenticationService, WorkspacesAndListsLiveCache) => {
      // Both the settings and the array in them may be absent, which counts as no recent lists.
      const shortIdsOf = (settings: UserSettings) => (settings?.recentListShortIds ?? []) as string[];

      return {
        recentLists$: computed($rootScope, [AuthenticationService.userSettings$, WorkspacesAndListsLiveCache.lists$], (settings, lists) => {
          const listsByShortId = keyBy(lists, 'shortId');
          // The order comes from the settings. An id without a cached list yields an empty array,
          // which `flatMap` drops: ids a, b, c with only c and a cached give a, c.
          return shortIdsOf(settings).flatMap((shortId) => listsByShortId[shortId] ?? []);
        }),

        getMinNumberOfLists: () => 6,

        setMostRecentList({ list }) {
          const shortIds = shortIdsOf(AuthenticationService.getUserSettings());
          // Nothing would change, so no request is sent, but callers still get a promise.
          if (shortIds[0] === list.shortId) return $q.resolve();
          // Taking the id out before putting it first keeps it unique: b in a, b, c gives b, a, c.
          // An eleventh list pushes out the last one.
          const others = shortIds.filter((shortId) => shortId !== list.shortId);
          return AuthenticationService.updateUserSettings({
            recentListShortIds: [list.shortId, ...others].slice(0, MAX_RECENT_LISTS),
          });
        },
      };
    },
  ),
);
