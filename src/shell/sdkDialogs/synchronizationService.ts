/*
 * Holds the latest synchronization status and derives from it whether an indicator should be
 * shown. The flag turns on once a synchronization has run for the delay and turns off when it
 * ends, so short ones never appear. Both values are handed out read-only.
 */
import { ObservableValue } from '../../binding/observableValue';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import type { SyncStatus } from '../../sdk/types';

/** The time in ms after which a synchronization is displayed. */
const delay = 1000;

module('tavrin.synchronization').factory(
  'SynchronizationService',
  inject(['TavrinStore'], (TavrinStore) => {
    const syncStatus$ = ObservableValue<SyncStatus>();
    const showSyncStatus$ = ObservableValue(false);

    TavrinStore.getSyncStatus().then(
      // an event that has already arrived is newer
      (status) => syncStatus$.getValue() ?? syncStatus$.setValue(status),
      (error: unknown) => console.error(error),
    );
    TavrinStore.onSyncStatusChanged(syncStatus$.setValue);

    let timer: ReturnType<typeof setTimeout> | undefined;
    syncStatus$.stream((status) => {
      if (status?.inProgress) {
        // Further events during the same synchronization keep the first timer, so frequent updates
        // do not postpone the display.
        timer ??= setTimeout(() => showSyncStatus$.setValue(true), delay);
        return;
      }
      clearTimeout(timer);
      // Without the reset, the assignment above would find the old timer and the next
      // synchronization would never be shown.
      timer = undefined;
      showSyncStatus$.setValue(false);
    });

    return { syncStatus$: syncStatus$.readOnly(), showSyncStatus$: showSyncStatus$.readOnly() };
  }),
);
