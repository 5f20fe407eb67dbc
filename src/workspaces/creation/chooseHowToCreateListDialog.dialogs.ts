/*
 * Offers the ways to start a new list in the given workspace: an empty one, a template or an
 * import. Each choice hands over to another dialog or state. The two inner dialogs are fetched
 * from the injector only on a click, and a cancelled one is ignored.
 */
import { expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { List } from '../../shared/records';
import { validateParameters } from '../../shared/utils/validateParameters';

lazyModule('tavrin.dialogs').factory(
  'ChooseHowToCreateListDialog',
  inject(['$injector', '$translate', 'TavrinUiDialogService'], ($injector, $translate, TavrinUiDialogService) => (parameters) => {
    const { workspace } = validateParameters(parameters, { workspace: { type: 'object' } });
    return TavrinUiDialogService.createDialog({
      title: $translate.instant('CREATE_LIST_DIALOG.HEADING'),
      isForm: true,
      dialogClassNames: ['tavrin-ui-dialog--medium'],
      templateUrl: '/lazy-modules/tavrin.dialogs/choose-how-to-create-list-dialog',
      controller: inject(
        ['$dialog', '$scope', '$state', 'appConfig', 'TavrinUrlService'],
        ($dialog, $scope, $state, appConfig, TavrinUrlService) => {
          // Both inner dialogs are opened with the container key of this one.
          const { containerKey } = $dialog;
          expose($scope, {
            // an edition with importers has at least this one
            hasImporters: appConfig.get('supportsListImporter')({ id: 'csv' }),
            hasTemplates: Boolean($state.get('templates')),
            openTemplates: () => $state.go('templates', { currentWorkspace: workspace }),
            // The second handler absorbs a cancelled dialog, so that it does not count as an
            // unhandled rejection. It does not cover a failure of the navigation in the first
            // handler.
            createList: () =>
              $injector
                .get('CreateListDialog')({ workspace })
                .open({ containerKey, isWizard: true })
                .then(
                  // a list that is still being filled cannot be shown yet
                  (list: List) => (list.isBuilding === true ? null : TavrinUrlService.goToListState({ listShortId: list.shortId })),
                  () => {},
                ),
            // Only a completed import submits this dialog. A rejected one changes nothing here.
            importList: () =>
              $injector
                .get('ListImportDialog')({ workspace })
                .open({ containerKey })
                .then(
                  () => $dialog.submit(),
                  () => {},
                ),
          });
        },
      ),
    });
  }),
);
