import { inject } from '../../framework/injectables';
import { runBlock } from '../../framework/runBlocks';

/** A page that follows all lists and workspaces of its user follows new ones too. */
runBlock(
  'tavrin.sdk',
  'socketRooms',
  inject(['$injector', '$rootScope', 'TavrinStore'], ($injector, $rootScope, TavrinStore) => {
    /** Joins the second room when the page is in the first, which is the user's. */
    const joinWith = (userRoom: string, room: string) => {
      const userId = $injector.get('AuthenticationService').getCurrentUserId();
      if (!userId) return;
      TavrinStore.isSocketRoomActive(`tavrin_room_${userRoom}_${userId}`)
        .then((isActive) => (isActive ? TavrinStore.requestSocketRoom(room) : undefined))
        .catch((error) => console.error(`Could not join the room "${room}":`, error));
    };

    $rootScope.$on('tavrin-list-added', (_event, added) => {
      const list = added?.list;
      if (!list?.id || list.isBuilding) return;
      joinWith('userlistentries', `tavrin_room_list_${list.id}_listentries`);
      joinWith('useractivities', `tavrin_room_list_${list.id}_activities`);
    });
    $rootScope.$on('tavrin-workspace-added', (_event, workspace) => {
      if (workspace) joinWith('useractivities', `tavrin_room_workspace_${workspace.id}_activities`);
    });
  }),
);
