import { debounce, noop, throttle } from 'lodash-es';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { now } from '../../shared/utils/now';

/** In milliseconds. */
const rests = { catchUp: 60_000, outdated: 500 };
const atBothEnds = { leading: true, trailing: true };

module('kelbro.utils').factory(
  'AutoSynchronizationLogic',
  inject(['$rootScope', 'TavrinStore', 'mobileAppIsPaused$'], ($rootScope, TavrinStore, mobileAppIsPaused$) => ({ list, workspace }) => {
    const listId = list?.id;
    const workspaceId = list ? undefined : workspace?.id;
    let isOpen = true;

    const isAvailableOffline = async () => {
      if (listId !== undefined) return TavrinStore.isListAvailableOffline({ listId });
      return workspaceId !== undefined && TavrinStore.isWorkspaceAvailableOffline({ workspaceId });
    };
    const synchronize = async () => {
      if (listId !== undefined) await TavrinStore.triggerListSynchronization({ listId });
      else if (workspaceId !== undefined) await TavrinStore.triggerWorkspaceSynchronization({ workspaceId });
    };

    /** All changes by other users until this time have been loaded. */
    let isReadUntil = now();
    /** Requests the recent changes of a list that is not available offline. After a failure, the next call reads the same period again. */
    async function readChanges() {
      const next = now();
      if (listId !== undefined) await TavrinStore.updateRecentlyChangedResourcesOfList({ listId, fromDate: isReadUntil });
      isReadUntil = next;
    }

    /** True if changes may have been missed. */
    let isBehind = false;
    const catchUp = debounce(
      async () => {
        if (!isBehind) return;
        // if the connection breaks again in the meantime, `onDisconnect` sets this again
        isBehind = false;
        try {
          const isHeld = await isAvailableOffline();
          if (!isOpen) return;
          if (isHeld) await synchronize();
          else if (listId !== undefined) await readChanges();
        } catch {
          // try again after the next connection
          isBehind = true;
        }
      },
      rests.catchUp,
      atBothEnds,
    );
    const onDisconnect = () => {
      isBehind = true;
    };
    const onReconnect = () => {
      if (isBehind) void catchUp();
    };

    const readOutdated = throttle(() => readChanges().catch(() => {}), rests.outdated, atBothEnds);
    /**
     * The SDK only reports this for lists without an offline copy. Do not ask whether there is one by now: it contains the changes, but its
     * first download notifies no page.
     */
    function onOutdated(_event: unknown, outdated?: { listId: number }) {
      if (outdated?.listId === listId) void readOutdated();
    }

    /**
     * Tells the SDK whether this list is visible. Visible lists are updated immediately, all others once there is a pause in the
     * changes by other users.
     */
    const reportShown = (isOver: boolean) => {
      if (listId !== undefined) void TavrinStore.showList({ listId, isOver }).catch(noop);
    };
    reportShown(false);

    const releases = [
      () => reportShown(true),
      TavrinStore.onReconnectFailed(onDisconnect),
      TavrinStore.onReconnectSucceeded(onReconnect),
      mobileAppIsPaused$.onChange((isPaused) => (isPaused ? onDisconnect() : onReconnect())),
      ...(listId === undefined
        ? []
        : (['tavrin-entries-might-be-outdated', 'tavrin-elements-might-be-outdated'] as const).map((name) =>
            $rootScope.$on(name, onOutdated),
          )),
      catchUp.cancel,
      readOutdated.cancel,
    ];

    async function start() {
      const isKept = listId === undefined ? await isAvailableOffline() : await TavrinStore.getListSynchronization({ listId });
      if (isKept && isOpen) await synchronize();
    }
    start().catch(console.error);

    return () => {
      isOpen = false;
      for (const release of releases) release();
    };
  }),
);
