/*
 * Keeps one list, or else one workspace, up to date until the caller runs the returned function.
 * At the start it synchronizes what the store reports as kept. A failed connection or a paused app
 * notes the time, and the return of either starts a catch-up from that time: a full
 * synchronization if the resource is available offline, otherwise a read of the recent changes,
 * for lists only. Two root scope events make a list that is not available offline read its changes
 * too.
 */
import { debounce, throttle } from 'lodash-es';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { now } from '../../shared/utils/now';

/** Milliseconds. */
const rests = { catchUp: 60_000, outdated: 2000 };
const atBothEnds = { leading: true, trailing: true };

module('kelbro.utils').factory(
  'AutoSynchronizationLogic',
  inject(['$rootScope', 'TavrinStore', 'mobileAppIsPaused$'], ($rootScope, TavrinStore, mobileAppIsPaused$) => ({ list, workspace }) => {
    const listId = list?.id;
    // A list takes precedence, so at most one of the two ids is set, and the functions below
    // choose by `listId`.
    const workspaceId = list ? undefined : workspace?.id;
    let isOpen = true;

    const isAvailableOffline = async () => {
      if (listId !== undefined) return TavrinStore.isListAvailableOffline({ listId });
      return workspaceId !== undefined && TavrinStore.isWorkspaceAvailableOffline({ workspaceId });
    };
    const synchronize = () =>
      listId === undefined
        ? TavrinStore.triggerWorkspaceSynchronization({ workspaceId })
        : TavrinStore.triggerListSynchronization({ listId });
    /** What the SDK does not keep by itself is asked for, if it is a list. */
    const readChanges = (fromDate: string) => TavrinStore.updateRecentlyChangedResourcesOfList({ listId, fromDate });

    /** Since when changes may have been missed. */
    let missedSince: string | undefined;
    // The first call runs at once, later ones together after a minute without calls: calls at 0,
    // 10 and 20 seconds run at 0 and 80.
    const catchUp = debounce(
      async () => {
        const fromDate = missedSince;
        if (!fromDate) return;
        // a connection that breaks meanwhile is noted anew
        missedSince = undefined;
        try {
          const isHeld = await isAvailableOffline();
          if (!isOpen) return;
          if (isHeld) await synchronize();
          else if (listId !== undefined) await readChanges(fromDate);
        } catch {
          // the next connection catches up from the same time
          missedSince = fromDate;
        }
      },
      rests.catchUp,
      atBothEnds,
    );
    // The earliest time stays, so a pause during a lost connection does not shorten the period to
    // catch up.
    const onDisconnect = () => {
      missedSince ??= now();
    };
    const onReconnect = () => {
      if (missedSince) catchUp();
    };

    let isReadUntil = now();
    const readOutdated = throttle(
      async () => {
        // Taken before the request, so that changes made while it runs are read again next time
        // instead of being missed.
        const next = now();
        try {
          await readChanges(isReadUntil);
          isReadUntil = next;
        } catch {
          // the next time reads the same period again
        }
      },
      rests.outdated,
      atBothEnds,
    );
    function onOutdated(_event: unknown, outdated?: { listId: number }) {
      if (outdated?.listId !== listId) return;
      isAvailableOffline().then((isHeld) => {
        if (!isHeld && isOpen) readOutdated();
      }, console.error);
    }

    const releases = [
      TavrinStore.onReconnectFailed(onDisconnect),
      TavrinStore.onReconnectSucceeded(onReconnect),
      mobileAppIsPaused$.onChange((isPaused) => (isPaused ? onDisconnect() : onReconnect())),
      ...(listId === undefined
        ? []
        : ['tavrin-entries-might-be-outdated', 'tavrin-elements-might-be-outdated'].map((name) => $rootScope.$on(name, onOutdated))),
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
