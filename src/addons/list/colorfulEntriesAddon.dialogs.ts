import { ObservableValue } from '../../binding/observableValue';
import { expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { ListElement } from '../../shared/records';
import { getElementCategoryName } from '../../shared/utils/elementCategoryName';
import { isDiscarded } from '../settings/isDiscarded';

lazyModule('tavrin.dialogs').factory(
  'ColorfulEntriesAddonDialog',
  inject(
    ['$translate', 'AddonSettingsLogic', 'TavrinStore', 'TavrinUiDialogService', 'TavrinUiSelectDialog'],
    ($translate, logic, TavrinStore, TavrinUiDialogService, TavrinUiSelectDialog) =>
      ({ list, addon }) => {
        const ColorfulEntriesAddonController = inject(['$dialog', '$scope'], ($dialog, $scope) => {
          const storedUuid = list.settings?.colorfulEntries?.categoriesElementUuid;
          const options$ = ObservableValue<ListElement[]>([]);
          const element$ = ObservableValue<ListElement>();
          const savingInProgress$ = ObservableValue<boolean>(false);

          TavrinStore.elements({ listId: list.id })
            .load()
            .then((elements) => {
              options$.setValue(elements.filter((element) => getElementCategoryName(element, TavrinStore.getEcMap()) === 'Categories'));
              element$.setValue(elements.find(({ uuid }) => uuid === storedUuid) ?? options$.getValue()[0]);
            }, console.error);

          $dialog.setCloseHandler(async (request) => {
            const { isCancel, resolve, reject } = request;
            const uuid = element$.getValue()?.uuid;
            if (isDiscarded(request) || (isCancel && !uuid)) return reject();
            if (!uuid) return;
            if (uuid !== storedUuid) {
              const tellFailure = logic.startAttempt('ADD_ONS.ERRORS.SAVING_SETTINGS_FAILED');
              savingInProgress$.setValue(true);
              await logic.saveListSettings(list, addon, { categoriesElementUuid: uuid }).catch(tellFailure);
              savingInProgress$.setValue(false);
            }
            resolve();
          });

          expose($scope, {
            addon,
            element$,
            savingInProgress$,
            getElementDialog: () =>
              TavrinUiSelectDialog({
                titleTranslateId: 'ELEMENTCATEGORIES.CATEGORIES',
                options: options$,
                key: 'uuid',
                displayKey: 'name',
                initialOption: element$.getValue(),
              }),
            disable: () => logic.remove({ $scope, $dialog, addon, list }),
          });
        });

        return TavrinUiDialogService.createDialog({
          title: $translate.instant(addon.name),
          templateUrl: '/templates/addons/tavrin-colorful-entries-addon',
          controller: ColorfulEntriesAddonController,
        });
      },
  ),
);
