import { inject } from '../../framework/injectables';
import { runBlock } from '../../framework/runBlocks';

/** If a page has subscribed to all lists and workspaces of the user, it also subscribes to new ones. */
runBlock(
  'tavrin.sdk',
  'socketRooms',
  inject(['$injector', '$rootScope', 'TavrinStore'], ($injector, $rootScope, TavrinStore) => {
    /** Joins the second room if the page has joined the first one, which belongs to the user. */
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
