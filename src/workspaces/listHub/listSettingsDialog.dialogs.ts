import { followMissingRight, followRight } from '../../binding/followRight';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { List } from '../../shared/records';
import { exposeListActions } from './listSettingsActions';
import { exposeListProperties } from './listSettingsProperties';

lazyModule('tavrin.dialogs').factory(
  'ListSettingsDialog',
  inject(
    ['$injector', '$translate', 'appConfig', 'TavrinStore', 'TavrinUiDialogService', 'WorkspacesAndListsLiveCache'],
    ($injector, $translate, appConfig, TavrinStore, TavrinUiDialogService, { allListsById$ }) =>
      appConfig.getInContext('ListSettingsDialog') ??
      (({ listId }) =>
        TavrinUiDialogService.createDialog({
          listId,
          title: $translate.instant('BUTTONS.SETTINGS'),
          isForm: false,
          templateUrl: '/lazy-modules/tavrin.dialogs/tavrin-list-settings-dialog',
          controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
            const list: List | undefined = allListsById$.getValue()[listId];
            if (!list) {
              console.error('ListSettingsDialog: List not found: ', listId);
              return;
            }
            // Keeps the last record, so that the code below works even if the list has left the cache.
            const list$ = ObservableValue<List>(list);
            const isGone$ = computed($scope, [allListsById$], (lists) => !lists[listId]);
            onScopeEnd(
              $scope,
              allListsById$.onChange((lists) => lists[listId] && list$.setValue(lists[listId])),
            );

            const { workspaceId } = list;
            const canUpdate$ = followRight($scope, TavrinStore, list, 'updateList');
            expose($scope, {
              list$,
              listId,
              workspaceId,
              isGone$,
              canUpdate$,
              isReadOnly$: followMissingRight($scope, TavrinStore, list, 'updateList'),
              entryWords$: computed($scope, [list$], $injector.get('SharedAppLogic').getEntryInterpolateParamsForList),
              offers: {
                icon: appConfig.get('canListHaveCustomIcon')({ list }),
                entryNames: appConfig.get('supportsCustomEntryNames'),
                defaultView: appConfig.get('supportsDefaultListView'),
                move: appConfig.get('canListBeMoved')({ list }),
                csv: appConfig.get('supportsListCSVExport'),
                pdf: appConfig.get('supportsListCSVPrint'),
                json: appConfig.get('supportsListJSONExport'),
                moveEntries: appConfig.get('supportsMovingEntriesBetweenLists'),
                setValues: appConfig.get('supportsListEntryBulkActions'),
                clone: appConfig.get('canListBeCloned')({ list }),
                remove: appConfig.get('canListBeDeprecated')({ list }),
              },
            });
            // the rows disappear with the list, which may be earlier than the right to change it
            const canSave$ = computed($scope, [canUpdate$, isGone$], (canUpdate, isGone) => canUpdate && !isGone);
            exposeListProperties($scope, $injector, list$, canSave$);
            exposeListActions($scope, $injector, list$, $dialog);
          }),
        })),
  ),
);
