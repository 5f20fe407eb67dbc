import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import type { List } from '../../shared/records';
import type { ListSynchronizationChange } from '../../shell/contracts';

/** Shows how far the list is available offline on this device. */
module('kelbro.list').component('tavrinListOfflineBadge', {
  templateUrl: '/templates/lists/tavrin-list-offline-badge',
  controllerAs: 'offlineBadgeController',
  controller: inject(
    ['$attrs', '$scope', '$state', '$translate', 'TavrinStore', 'TavrinUiDialogService'],
    function (this: object, $attrs, $scope, $state, $translate, TavrinStore, TavrinUiDialogService) {
      const list: List = $scope.$parent.$eval($attrs.list);
      const listId = list.id;
      const listSyncIsEnabled$ = ObservableValue<boolean>(false);
      const listIsAvailableOffline$ = ObservableValue<boolean>(false);
      const syncInProgress$ = ObservableValue<boolean>(false);
      const syncLastCompletedAt$ = ObservableValue<string | null>(null);
      const errorMessage$ = ObservableValue<string | null>(null);
      const deactivatingInProgress$ = ObservableValue<boolean>(false);

      function apply(synchronization: ListSynchronizationChange['synchronization']) {
        listSyncIsEnabled$.setValue(Boolean(synchronization));
        listIsAvailableOffline$.setValue(Boolean(synchronization?.wasSynchronizedAtLeastOnce));
        syncLastCompletedAt$.setValue(synchronization?.last_completed_at ?? null);
        errorMessage$.setValue(synchronization?.error ? $translate.instant('LISTS.ERRORS.SYNC_FAILED') : null);
      }
      TavrinStore.getListSynchronization({ listId }).then(apply, () => {});

      for (const end of [
        TavrinStore.onListSynchronizationChanged((change) => {
          if (change.listId === listId) apply(change.synchronization);
        }),
        TavrinStore.onSyncStatusChanged(({ current }) =>
          syncInProgress$.setValue(current.some((item) => 'listId' in item && item.listId === listId)),
        ),
      ]) {
        onScopeEnd($scope, end);
      }

      const controller = Object.assign(this, {
        list$: ObservableValue(list),
        listSyncIsEnabled$,
        listIsAvailableOffline$,
        syncInProgress$,
        syncLastCompletedAt$,
        errorMessage$,
        deactivatingInProgress$,

        iconClasses$: computed($scope, [errorMessage$, syncInProgress$, listIsAvailableOffline$], (error, isInProgress, isAvailable) => {
          if (error) return 'tvi tvi-download tavrin-color-dangerzone';
          if (isInProgress) return 'tvi tvi-download tavrin-list-offline-badge__icon--in-progress';
          return isAvailable ? 'tvi tvi-download tavrin-color-secondary' : null;
        }),

        async deactivateListSync() {
          if (deactivatingInProgress$.getValue()) return;
          deactivatingInProgress$.setValue(true);
          try {
            await TavrinStore.deactivateListSyncForList({ listId });
          } finally {
            deactivatingInProgress$.setValue(false);
          }
          await $state.go($state.current, { ...$state.params }, { reload: true, inherit: false, notify: true } as object);
        },
        triggerSync: () => (syncInProgress$.getValue() ? Promise.resolve() : TavrinStore.triggerListSynchronization({ listId })),

        getDropdown: () =>
          TavrinUiDialogService.createDialog({
            listId,
            title: $translate.instant('LIST_DIALOG.AVAILABLE_OFFLINE'),
            templateUrl: '/templates/lists/tavrin-list-offline-badge-dropdown',
            controller: inject(['$scope'], (scope) => {
              expose(scope, { offlineBadgeController: controller });
            }),
          }),
      });
    },
  ),
});
