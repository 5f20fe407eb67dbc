/*
 * Once a user is signed in, requests socket rooms for that user and synchronizes the user's
 * resources again. Unless the offline setting is off, it then waits for the initial
 * synchronization to settle and follows the live cache of workspaces. What the cache delivers
 * passes through synchronize to ensureSynchronizations, which registers the lists and workspaces
 * to keep, and the first pass also starts the background synchronization. Making the page visible
 * after a longer pause fetches what was missed.
 */
import { isEmpty, keyBy, noop } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import { inject } from '../../framework/injectables';
import { runBlock } from '../../framework/runBlocks';
import { TavrinControlsShared } from '../../shared/constants';
import type { WorkspaceWithLists } from '../../shared/records';

const { accessTypes, roles } = TavrinControlsShared;
const pauseBetweenCatchUps = 5 * 60 * 1000;

/** Makes the user's lists and workspaces available offline. */
runBlock(
  'tavrin.apps',
  'offlineFirst',
  inject(
    ['$injector', 'appConfig', 'AuthenticationService', 'TavrinGlobalEventService', 'TavrinStore'],
    ($injector, appConfig, AuthenticationService, { documentIsVisible$ }, TavrinStore) => {
      // Just an explicit false turns this off, so a missing setting counts as on.
      const isOfflineFirst = appConfig.get('offlineFirst') !== false;

      ObservableValue.when(AuthenticationService.currentUser$, (user) => {
        const rooms = isOfflineFirst ? ['user', 'userlistentries', 'useractivities'] : ['user'];
        for (const room of rooms) TavrinStore.requestSocketRoom(`tavrin_room_${room}_${user!.id}`).catch(noop);
        // there was no push about what has changed between the first synchronization and now
        AuthenticationService.whenInitialUserResourceSyncDone.then(() => TavrinStore.syncAllUserResources()).catch(noop);
      });
      if (!isOfflineFirst) return;

      // Both the list and the workspace selections depend on the user's accesses, so these are
      // loaded first. A rejection here reaches the catch in synchronize.
      async function ensureSynchronizations(allWorkspaces: readonly WorkspaceWithLists[]) {
        const accesses = await TavrinStore.accesses().load();
        const accessTo = (type: unknown) =>
          keyBy(
            accesses.filter(({ resourceType }) => resourceType === type),
            'resourceId',
          );
        const workspaceAccesses = accessTo(accessTypes.WORKSPACE);
        const listAccesses = accessTo(accessTypes.LIST);

        // users with access to single lists cannot see the rest of the workspace
        const workspaces = allWorkspaces.filter(({ id }) => workspaceAccesses[id]);
        // Lists come from allWorkspaces, not from the filtered workspaces, so that a list shared
        // on its own is kept too. A list without an access of its own also passes, because
        // undefined differs from the write-only role.
        const lists = allWorkspaces
          .flatMap((workspace) => workspace.lists)
          .filter(({ id, isBuilding }) => !isBuilding && listAccesses[id]?.roleId !== roles.writeOnlyListUser.id);
        if (workspaces.length === 0 && lists.length === 0) return;

        // Items with empty options are left out: {} for list 7 and { a: 1 } for list 8 give { 8: {
        // a: 1 } }. The ids of both lists are still passed in listIds.
        const optionsById = <Item extends { id: number }>(items: readonly Item[], getOptions: (item: Item) => object) =>
          Object.fromEntries(items.map((item) => [item.id, getOptions(item)] as const).filter(([, options]) => !isEmpty(options)));
        await TavrinStore.ensureSynchronizations({
          listIds: lists.map(({ id }) => id),
          syncOptionsByListId: optionsById(lists, (list) => appConfig.get('getSyncOptionsForList')({ list })),
          workspaceIds: workspaces.map(({ id }) => id),
          syncOptionsByWorkspaceId: optionsById(workspaces, (workspace) => appConfig.get('getSyncOptionsForWorkspace')({ workspace })),
        });
      }

      let hasStarted = false;
      function synchronize(workspaces: readonly WorkspaceWithLists[]) {
        void ensureSynchronizations(workspaces)
          .catch((error) => console.error('Could not choose what is kept offline:', error))
          .then(() => {
            // The workspaces can arrive many times, but the background synchronization is started
            // once. As the catch comes before this step, it starts even when the selection failed.
            if (hasStarted) return;
            hasStarted = true;
            TavrinStore.startBackgroundSynchronization().catch(noop);
          });
      }

      function followWorkspaces() {
        $injector.get('WorkspacesAndListsLiveCache').workspaces$.stream(synchronize);
        // The initial synchronization has just settled, so the pause counts from here. Returning
        // to the page after 4 minutes does nothing, after 6 minutes it catches up and the pause
        // begins again.
        let lastCatchUp = Date.now();
        documentIsVisible$.onChange((isVisible) => {
          if (!isVisible || Date.now() - lastCatchUp <= pauseBetweenCatchUps) return;
          lastCatchUp = Date.now();
          TavrinStore.syncAllUserResources().catch(noop);
          TavrinStore.triggerBackgroundSynchronization().catch(noop);
        });
      }
      // Passed for both outcomes, so that a failed initial synchronization, for example without a
      // network, does not prevent offline use.
      AuthenticationService.whenInitialUserResourceSyncDone.then(followWorkspaces, followWorkspaces);
    },
  ),
);
