import { ignoreCancel } from '../../binding/ignoreCancel';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { apps } from '../../shared/editions';
import { type AppRow, getAppRows } from './listApps';

function getStatusText({ isConnected, isOwner }: AppRow) {
  if (!isConnected) return 'VELMORA.RESOURCE_IS_NOT_CONNECTED';
  return isOwner ? 'VELMORA.RESOURCE_OWNER' : 'VELMORA.RESOURCE_IS_CONNECTED';
}

lazyModule('tavrin.dialogs').factory(
  'ListAppsDialog',
  inject(
    ['$state', '$translate', 'globals', 'ListActionsService', 'SharedAppLogic', 'TavrinUiDialogService', 'TavrinUrlService'],
    ($state, $translate, globals, ListActionsService, SharedAppLogic, TavrinUiDialogService, TavrinUrlService) =>
      ({ list$ }) =>
        TavrinUiDialogService.createDialog({
          title: $translate.instant('VELMORA.TITLE'),
          isForm: false,
          templateUrl: '/lazy-modules/tavrin.dialogs/tavrin-list-apps-dialog',
          controller: inject(['$scope'], ($scope) => {
            const rows$ = computed($scope, [list$], (list) => getAppRows(list, globals.appType, SharedAppLogic.getAppShortName));
            const target = ({ type }: AppRow) => ({ list: list$.getValue(), app: apps[type] });
            expose($scope, {
              list$,
              canBeConnected$: computed($scope, [rows$], (rows) => rows.some(({ isConnected }) => !isConnected)),
              apps$: computed($scope, [rows$], (rows) =>
                rows.map((row) => ({
                  ...row,
                  iconSrc: TavrinUrlService.getAppIconWithBackgroundPath(row.type),
                  status: $translate.instant(getStatusText(row)),
                })),
              ),
              openListInApp: (row: AppRow) => TavrinUrlService.openListInApp(target(row)),
              removeListFromApp: (row: AppRow) =>
                row.isOwner || ignoreCancel(ListActionsService.removeListFromApp(target(row)).then(() => void $state.go('index'))),
              transferListResourceTagsOwnership: (row: AppRow) =>
                ignoreCancel(ListActionsService.transferListResourceTagsOwnership(target(row))),
            });
          }),
        }),
  ),
);
