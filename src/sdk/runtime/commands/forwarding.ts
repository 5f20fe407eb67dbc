/*
 * Exposes selected functions of the store, the optimistic state, the synchronization and the
 * socket service as commands, without adding any logic. Arguments and results pass straight
 * through.
 */
import { pick } from 'lodash-es';
import type { Commands, CommandTools } from '../../types';

/**
 * `pick` copies references once, when the commands are made, so replacing a component's function
 * later has no effect here. The functions are then called as members of the commands object, so
 * they must not rely on `this` being their component. The `Name` type makes a misspelt name a type
 * error; at run time `pick` would silently skip it.
 */
const forward = <Component extends object, Name extends keyof Component>(component: Component, names: Name[]) =>
  pick(component, names) as Pick<Component, Name>;

/** Commands that directly call functions of the components. */
export default ({ inMemoryDb, optimisticState, synchronization, SocketService, connectionChecker }: CommandTools): Commands => {
  const commands = {
    ...forward(inMemoryDb, [
      'getSizeOfStorageInBytes',
      'isIndexedDBSupported',
      'isListAvailableOffline',
      'isWorkspaceAvailableOffline',
      'getListSynchronization',
      'getActiveListSynchronizations',
      'getWorkspaceSynchronization',
      'getActiveWorkspaceSynchronizations',
    ]),
    ...forward(optimisticState, [
      'clearQueue',
      'takeLeftChanges',
      'retryAction',
      'dropAction',
      'revertAction',
      'getActionErrorDetails',
      'beginTransaction',
      'commitTransaction',
      'rollbackTransaction',
    ]),
    ...forward(synchronization, [
      'ensureSynchronizations',
      'createListSynchronization',
      'deleteListSynchronization',
      'deactivateListSynchronization',
      'triggerListSynchronization',
      'createWorkspaceSynchronization',
      'deleteWorkspaceSynchronization',
      'triggerWorkspaceSynchronization',
      'startBackgroundSynchronization',
      'triggerBackgroundSynchronization',
      'getSyncStatus',
    ]),
    requestSocketRoom: SocketService.requestRoomByName,
    releaseSocketRoom: SocketService.releaseRoomByName,
    isSocketRoomActive: SocketService.isRoomActive,
    reconnect: SocketService.reconnect,
    disconnect: SocketService.close,
    checkConnection: connectionChecker.checkConnection,
  };
  // Returning a variable instead of a literal avoids TypeScript's check for excess properties.
  return commands;
};
