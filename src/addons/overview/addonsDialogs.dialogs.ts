import { ignoreCancel } from '../../binding/ignoreCancel';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { List } from '../../shared/records';
import { validateParameters } from '../../shared/utils/validateParameters';
import type { ListAddon, UserAddon } from '../contracts';

const overview = { templateUrl: '/lazy-modules/tavrin.dialogs/tavrin-addons', isForm: false };

lazyModule('tavrin.dialogs')
  .factory(
    'TavrinListAddonsDialog',
    inject(
      ['$translate', 'TavrinAddonService', 'TavrinUiDialogService', 'WorkspacesAndListsLiveCache'],
      ($translate, TavrinAddonService, TavrinUiDialogService, liveCache) => (parameters: { list: List }) => {
        validateParameters({ list: parameters.list }, { list: { type: 'object' } });
        return TavrinUiDialogService.createDialog({
          ...overview,
          title: $translate.instant('LIST_SETTINGS_DIALOG.TABS.ADDONS'),
          controller: inject(['$scope'], ($scope) => {
            const list$ = ObservableValue(parameters.list);
            const refresh = () =>
              void liveCache.getList({ id: parameters.list.id }, { loadIfNotInCache: true }).then(
                (list) => list && list$.setValue(list),
                // keep the current rows
                () => {},
              );
            onScopeEnd($scope, liveCache.onChange(refresh));
            refresh();

            expose($scope, {
              addons$: computed($scope, [list$], TavrinAddonService.getListAddons),
              getSettingsDialog: (addon: ListAddon) => TavrinAddonService.getSettingsDialogForListAddon(list$.getValue(), addon),
              add: (addon: ListAddon) => ignoreCancel(TavrinAddonService.openSettingsForListAddon(list$.getValue(), addon)),
            });
          }),
        });
      },
    ),
  )
  .factory(
    'TavrinUserAddonsDialog',
    inject(
      ['$translate', 'AuthenticationService', 'TavrinAddonService', 'TavrinUiDialogService'],
      ($translate, { currentUser$, userSettings$ }, TavrinAddonService, TavrinUiDialogService) =>
        () =>
          TavrinUiDialogService.createDialog({
            ...overview,
            title: $translate.instant('PROFILE.TABS.ADD_ONS'),
            controller: inject(['$scope'], ($scope) => {
              expose($scope, {
                addons$: computed($scope, [currentUser$, userSettings$], (user) => (user ? TavrinAddonService.getUserAddons() : [])),
                getSettingsDialog: TavrinAddonService.getSettingsDialogForUserAddon,
                add: (addon: UserAddon) => ignoreCancel(TavrinAddonService.openSettingsForUserAddon(addon)),
              });
            }),
          }),
    ),
  );
