/*
 * Keeps the user's choice of organization and offers workspaces, lists and recent lists reduced to
 * it. The persisted choice is first checked against the selectable organizations, which gives the
 * chosen id; that id filters the workspaces, and the lists and shared lists follow from them. The
 * selected id is wider: it also falls back to the only selectable organization, and it drives the
 * permissions and the settings dialog. When the feature is off, both ids stay null, so nothing is
 * filtered and no permission is granted.
 */
import { keyBy, sortBy } from 'lodash-es';
import { computed } from '../binding/screen';
import { inject } from '../framework/injectables';
import { module } from '../framework/modules';
import type { Organization, WorkspaceWithLists } from '../shared/records';
import type { ById, WorkspaceOrSharedLists } from '../workspaces/contracts';

/** Returns the workspaces of the organization, or all of them if it is null. */
const narrow = (workspaces: readonly WorkspaceWithLists[], organizationId: number | null) =>
  organizationId === null ? [...workspaces] : workspaces.filter((workspace) => workspace.organizationId === organizationId);

/** Reduces the workspaces of the navigation, and the lists shared from elsewhere, to the given workspaces. */
const narrowSharedLists = (workspaces: readonly WorkspaceOrSharedLists[], workspacesById: ById<WorkspaceWithLists>) =>
  workspaces.flatMap((workspace): WorkspaceOrSharedLists[] => {
    // An ordinary workspace is kept or dropped as a whole. The entry for shared lists has no
    // organization to compare, so its lists are checked one by one through their own workspace.
    if (!workspace.isSharedListsWorkspace) return workspacesById[workspace.id] ? [workspace] : [];
    const lists = workspace.lists.filter(({ workspaceId }) => workspacesById[workspaceId]);
    // An entry left without lists disappears. Otherwise a copy carries the reduced lists, so the
    // object from the cache keeps all of its own.
    return lists.length ? [{ ...workspace, lists }] : [];
  });

module('tavrin.organizations').factory(
  'SelectedOrganizationService',
  inject(
    [
      '$rootScope',
      '$translate',
      'appConfig',
      'TavrinOrganizationService',
      'TavrinRecentListsService',
      'TavrinStore',
      'WorkspacesAndListsLiveCache',
      'tavrinLazyLoad',
    ],
    (
      $rootScope,
      $translate,
      appConfig,
      TavrinOrganizationService,
      TavrinRecentListsService,
      TavrinStore,
      WorkspacesAndListsLiveCache,
      tavrinLazyLoad,
    ) => {
      const { organizationsById$, primaryOrganizationId$ } = TavrinOrganizationService;
      // Read once, and any value other than true leaves the feature off.
      const isEnabled = appConfig.get('SelectedOrganizationService.isEnabled') === true;

      /** The user's choice. It only applies if the organization can still be selected. */
      const storedChoice$ = $rootScope.PersistedObservableValue<number | null>({ key: 'tavrin-selected-organization', value: null });

      const selectableOrganizations$ = computed(
        $rootScope,
        [WorkspacesAndListsLiveCache.workspaces$, organizationsById$, primaryOrganizationId$],
        (workspaces, organizationsById, ownId): Organization[] => {
          // An organization is selectable if it is known and is either the user's own or owns one
          // of the workspaces. With own id 8, workspaces in 8, 3 and 5, and 3, 5, 8 and 9 known, 9
          // drops out.
          const ids = new Set([ownId, ...workspaces.map(({ organizationId }) => organizationId)]);
          const selectable = Object.values(organizationsById).filter(({ id }) => ids.has(id));
          // False sorts before true, so the user's own organization comes first and the others
          // follow by id: 8, 3, 5.
          return sortBy(selectable, [({ id }) => id !== ownId, 'id']);
        },
      );

      /** Null shows the workspaces of all organizations. */
      const chosenOrganizationId$ = computed($rootScope, [storedChoice$, selectableOrganizations$], (storedChoice, organizations) =>
        isEnabled && organizations.some(({ id }) => id === storedChoice) ? storedChoice : null,
      );
      // Kept apart from the chosen id because a sole organization counts as selected without
      // filtering. Workspaces whose organization is not known yet therefore stay visible.
      const selectedOrganizationId$ = computed($rootScope, [chosenOrganizationId$, selectableOrganizations$], (chosenId, organizations) => {
        const onlyId = isEnabled && organizations.length === 1 ? organizations[0].id : null;
        return chosenId ?? onlyId;
      });
      const selectedOrganization$ = computed($rootScope, [organizationsById$, selectedOrganizationId$], (organizationsById, id) =>
        id === null ? null : (organizationsById[id] ?? null),
      );

      const workspaces$ = computed($rootScope, [WorkspacesAndListsLiveCache.workspaces$, chosenOrganizationId$], narrow);
      const workspacesById$ = computed($rootScope, [workspaces$], (workspaces): ById<WorkspaceWithLists> => keyBy(workspaces, 'id'));

      function setSelectedOrganizationId(organizationId: number | null | undefined) {
        if (!isEnabled) return;
        if (organizationId == null) storedChoice$.setValue(null);
        else if (organizationsById$.getValue()[organizationId]) storedChoice$.setValue(organizationId);
      }

      return {
        isEnabled: () => isEnabled,
        selectableOrganizations$,
        selectedOrganizationId$,
        selectedOrganization$,
        isLoading$: computed(
          $rootScope,
          [WorkspacesAndListsLiveCache.isLoading$, TavrinOrganizationService.isLoading$],
          (cacheIsLoading, organizationsAreLoading) => cacheIsLoading || organizationsAreLoading,
        ),
        workspaces$,
        workspacesById$,
        lists$: computed($rootScope, [workspaces$], (workspaces) => workspaces.flatMap(({ lists }) => lists)),
        workspacesWithSharedLists$: computed(
          $rootScope,
          [WorkspacesAndListsLiveCache.workspacesWithSharedLists$, workspacesById$],
          narrowSharedLists,
        ),
        recentLists$: computed($rootScope, [TavrinRecentListsService.recentLists$, workspacesById$], (lists, workspacesById) =>
          lists.filter(({ workspaceId }) => workspacesById[workspaceId]),
        ),

        setSelectedOrganizationId,

        setSelectedOrganizationIdIfNeeded(organizationId) {
          // the stored choice also counts while the organizations are still loading
          if (organizationId != null && storedChoice$.getValue() !== organizationId) setSelectedOrganizationId(null);
        },

        // The chosen id is read after the workspaces have arrived, so a choice made during loading
        // is respected.
        getWorkspacesWithLists: async () =>
          narrow(await WorkspacesAndListsLiveCache.getWorkspacesWithLists(), chosenOrganizationId$.getValue()),
        getWorkspacesWithPermissions: (parameters) =>
          narrow(WorkspacesAndListsLiveCache.getWorkspacesWithPermissions(parameters), chosenOrganizationId$.getValue()),
        getWorkspacesInWhichWeCanCreateLists: () =>
          narrow(WorkspacesAndListsLiveCache.getWorkspacesInWhichWeCanCreateLists(), chosenOrganizationId$.getValue()),

        // A missing or zero number of users is shown as 1, and without an organization the text is
        // empty.
        getOrganizationInfos: (organization) =>
          organization ? $translate.instant('USER_COUNT', { users: organization.volumeDetails?.userIds?.length || 1 }) : '',

        // Returns a setup function that feeds the given observable and hands back its own cleanup.
        // The value is true only after a positive answer for the currently selected organization.
        setupOrganizationPermissions: (query) => (isPermitted$) => {
          isPermitted$.setValue(false);
          if (!isEnabled) return () => {};

          let unsubscribe: (() => void) | undefined;
          const endFollowing = selectedOrganizationId$.stream((organizationId) => {
            // The old stream has to end first, or a late answer for the previous organization
            // could overwrite the new state. The value then stays false until the new stream
            // answers, and without a selection none is opened.
            unsubscribe?.();
            unsubscribe = undefined;
            isPermitted$.setValue(false);
            if (organizationId === null) return;
            unsubscribe = TavrinStore.currentUser()
              .hasPermissionsStream({ ...query, organizationId })
              .subscribe(isPermitted$.setValue);
          });
          // Both levels have to end: following the selection, and the permission stream opened for
          // the last selected organization.
          return () => {
            endFollowing();
            unsubscribe?.();
          };
        },

        // The dialog is tied to the organization selected at the time of the call. The default
        // parameter allows a call without arguments.
        getOrganizationSettingsDialog({ initialTab } = {}) {
          const organization = selectedOrganization$.getValue();
          if (!organization) return null;
          const makeDialog = tavrinLazyLoad.makeDialog('tavrin.organization.settings', 'OrganizationSettingsDialog');
          return makeDialog({ organizationId: organization.id, initialTab });
        },
      };
    },
  ),
);
