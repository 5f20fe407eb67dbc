/*
 * Shows the entries of one person, who is either chosen or, by default, the current user. The
 * resulting assignedToUserId$ drives the rest: the filter term of the entry list, the loading of
 * what that person can access, and the recently used lists. The accesses limit the workspaces and
 * lists that are offered for new entries, not the entries that are shown. The chosen person is
 * also reflected in the URL.
 */
import '/templates/viewModi/userAssignments/user-assignments-view.html';
import { computed, expose, loadResource } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { filterTermModi } from '../../shared/constants/filters';
import type { ViewSettings } from '../../workspaces/contracts';
import { makeOnboarding, rememberRecentLists, showInUrl } from '../userViewShared/addonViews';
import type { EntryListConfig } from '../userViewShared/entryList';
import { distinct, holdUserEntriesRoom, loadOnce, setUpUserView } from '../userViewShared/userViewFrame';

interface UserAssignmentsViewSettings extends ViewSettings {
  /**
   * Maps a user's id to the ids of the lists last used for that person.
   */
  recentListIdsPerUserMap?: Record<number, number[]>;
}

/** Shows the entries of all lists that are assigned to one person. */
lazyModule('tavrin.viewModi.userAssignments').controller(
  'UserAssignmentsViewController',
  inject(
    ['$injector', '$scope', 'AuthenticationService', 'TavrinStore', 'tavrinAssignedToUserId$', 'initialView'],
    ($injector, $scope, { currentUser$ }, TavrinStore, chosenUserId$, view) => {
      const screen = { $injector, $scope };
      const frame = setUpUserView<UserAssignmentsViewSettings>({ ...screen, view: view! });
      holdUserEntriesRoom(screen);
      showInUrl(screen, 'assignedToUserId', chosenUserId$);
      // An empty choice means the current user. While that user is not yet known either, the value
      // is undefined despite the type.
      const assignedToUserId$ = computed($scope, [chosenUserId$, currentUser$], (id, me) => (id || me?.id) as number, distinct);

      // Entries can only be assigned to people who can see the list. Null stands for the user's own view.
      const { value$: sharedWithUser$ } = loadResource($scope, { subscribe: (reload) => assignedToUserId$.onChange(reload) }, async () => {
        const userId = assignedToUserId$.getValue();
        // One's own view needs no request, since the workspaces of the frame are already those
        // that the current user can see.
        return userId === currentUser$.getValue()?.id ? null : TavrinStore.currentUser().loadMatchingAccesses({ userId });
      });
      // A workspace shared as a whole stays as it is, others are reduced to their shared lists,
      // and those left without lists are dropped. If list 5 of a workspace with lists 5 and 6 is
      // shared, just list 5 is offered. The reduced workspace is a copy, so the frame's own object
      // stays unchanged. Without a result for shared, nothing is reduced.
      const offeredWorkspaces$ = computed($scope, [frame.workspaces$, sharedWithUser$], (workspaces, shared) =>
        workspaces
          .map((workspace) =>
            !shared || shared.workspaceIds.includes(workspace.id)
              ? workspace
              : { ...workspace, lists: workspace.lists.filter(({ id }) => shared.listIds.includes(id)) },
          )
          .filter(({ lists }) => lists.length > 0),
      );

      const getRecentListIdsPerUser = () => frame.getSettings().recentListIdsPerUserMap ?? {};
      // Both functions read the person's id when they are called, so the lists are kept under
      // whoever is chosen at that moment. The spread preserves the lists remembered for other
      // people, because the map is saved as a whole.
      const recentLists = rememberRecentLists(
        screen,
        () => getRecentListIdsPerUser()[assignedToUserId$.getValue()],
        (listIds) =>
          frame.saveSettings({ recentListIdsPerUserMap: { ...getRecentListIdsPerUser(), [assignedToUserId$.getValue()]: listIds } }),
      );

      const entryList: EntryListConfig = {
        frame,
        getTerms({ listElements, filterBuilder }) {
          // Uses the first Persons field of the list, so an assignment in a second such field does
          // not count here.
          const persons = listElements.find((element) => frame.getCategoryName(element) === 'Persons');
          // Null tells a list without a Persons field apart from an empty array of terms, which
          // would mean no restriction.
          return persons
            ? [filterBuilder.term({ elementId: persons.id, modus: filterTermModi.CONTAINS, value: [assignedToUserId$.getValue()] })]
            : null;
        },
        hasEditionTerms: true,
        dependencies: [assignedToUserId$],
        addItemControlConfig$: computed($scope, [offeredWorkspaces$], (workspaces) => ({ ...recentLists, workspaces })),
        placeholder: ['USER_ASSIGNMENTS_VIEW.NO_ENTRIES_YET'],
      };

      // The collaborators are loaded once and do not depend on the chosen person.
      const suggestedUsers$ = loadOnce($scope, () => TavrinStore.users().loadAllCollaborators());
      expose($scope, {
        filterLogic: frame.filterLogic,
        virtualElements$: frame.virtualElements$,
        entryList,
        suggestedUsers$,
        onboarding: makeOnboarding(screen, 'userAssignmentsInfoDismissed'),
      });
    },
  ),
);
