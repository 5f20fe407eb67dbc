/*
 * Registers a factory for a dialog with one tab per entry of `tabs`. The caller passes the
 * observable `workspace$`, which the controller puts on the scope beside the tabs and the
 * selection. The dialog itself is created by `TavrinUiDialogService`.
 */
import { ObservableValue } from '../../binding/observableValue';
import { expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';

/**
 * Only translation ids are kept here, because `$translate` is not available before the controller
 * runs.
 */
const tabs = [
  { key: 'lists', translateId: 'QUOTAS.LISTS' },
  { key: 'deprecatedLists', translateId: 'WORKSPACE_SETTINGS_DIALOG.TABS.DEPRECATED_LISTS' },
];

/** Shows the lists of a workspace as a page of its settings. */
lazyModule('tavrin.dialogs').factory(
  'WorkspaceSettingsListsDialog',
  inject(
    ['TavrinUiDialogService'],
    (TavrinUiDialogService) =>
      ({ workspace$ }) =>
        TavrinUiDialogService.createDialog({
          isForm: false,
          templateUrl: '/lazy-modules/tavrin.dialogs/tavrin-workspace-settings-lists-dialog',
          controller: inject(['$scope', '$translate', 'appConfig'], ($scope, $translate, appConfig) => {
            // The titles are translated once, when the controller runs. `tabs$` contains copies
            // with a title, while `selectedTab$` starts with the entry of `tabs` itself, so a tab
            // is recognised across both by its `key` and not by object identity.
            expose($scope, {
              workspace$,
              tabs$: ObservableValue(tabs.map((tab) => ({ ...tab, title: $translate.instant(tab.translateId) }))),
              selectedTab$: ObservableValue(tabs[0]),
              ChooseHowToCreateListDialog: appConfig.getInContext('ChooseHowToCreateListDialog'),
            });
          }),
        }),
  ),
);
