/*
 * Decides when the buttons for the queue dialog are visible, and adds a separate indicator for
 * running synchronizations. The three queue buttons differ in their templates but share one
 * controller, so each instance has its own queue value, clock and subscription, which end with its
 * scope. The indicator only passes on a flag that SynchronizationService maintains.
 */
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { hasFailed } from '../../shared/errorCodes';
import type { QueuedAction } from '../contracts';
import { changesOfUser } from './changesOfUser';

/** The time in ms that a change may be pending before the user is notified. */
const patience = 30_000;

/** Buttons that open the dialog with the changes that have not reached the server yet. */
module('tavrin.sdk')
  .controller(
    'QueueDialogToggleController',
    inject(['$scope', 'TavrinStore', 'tavrinLazyLoad'], ($scope, TavrinStore, tavrinLazyLoad) => {
      const queue$ = ObservableValue<readonly QueuedAction[]>(changesOfUser(TavrinStore.getQueue()));
      const dialogIsOpen$ = ObservableValue(false);
      const now$ = ObservableValue(Date.now());
      // Time passes without any event of the queue. The tick makes show$ compute again; without
      // it, a change that is stuck would stay unnoticed until the queue changes.
      const clock = setInterval(() => now$.setValue(Date.now()), 1000);
      // Without this, the interval of each removed button would go on running.
      onScopeEnd($scope, () => clearInterval(clock));
      onScopeEnd(
        $scope,
        TavrinStore.onQueueChange((queue) => queue$.setValue(changesOfUser(queue))),
      );

      expose($scope, {
        QueueDialog: tavrinLazyLoad.makeDialog('tavrin.dialogs', 'QueueDialog'),
        dialogIsOpen$,
        queue$,
        // the toggle is kept while the dialog is open, even if the queue changes
        show$: computed($scope, [queue$, now$, dialogIsOpen$], ([oldest], now, isOpen) => {
          // Only the first action is looked at, as the one that has waited longest. A change from
          // 08:05:00 is still hidden at exactly 08:05:30 and shows with the next tick. An empty
          // queue hides the button unless the dialog is open.
          return isOpen || (oldest !== undefined && now - new Date(oldest.timestamp).getTime() > patience);
        }),
        containsAtLeastOneError: (queue: readonly QueuedAction[]) => queue.some(hasFailed),
      });
    }),
  )
  .component('tavrinQueueDialogToggleRow', {
    templateUrl: '/templates/shared/tavrin-queue-dialog-toggle-row',
    controller: 'QueueDialogToggleController',
  })
  .component('tavrinNavigationSidebarQueueDialogToggle', {
    templateUrl: '/templates/shared/tavrin-navigation-sidebar-queue-dialog-toggle',
    controller: 'QueueDialogToggleController',
  })
  .component('tavrinQueueDialogToggle', {
    templateUrl: '/templates/shared/tavrin-queue-dialog-toggle',
    controller: 'QueueDialogToggleController',
  });

module('tavrin.synchronization').component('tavrinNavigationSidebarSyncIndicator', {
  templateUrl: '/templates/shared/tavrin-navigation-sidebar-sync-indicator',
  controller: inject(['$scope', 'SynchronizationService', 'tavrinLazyLoad'], ($scope, { showSyncStatus$ }, tavrinLazyLoad) => {
    expose($scope, {
      showSyncStatus$,
      SynchronizationStatusDialog: tavrinLazyLoad.makeDialog('tavrin.dialogs', 'SynchronizationStatusDialog'),
    });
  }),
});
