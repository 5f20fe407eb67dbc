import { expose } from '../../../binding/screen';
import { inject } from '../../../framework/injectables';
import { module } from '../../../framework/modules';
import { TavrinControlsShared } from '../../../shared/constants';

/** The user settings of this edition. Each row opens a page next to the list. */
module('tavrin.apps').component('tavrinFendraAppSettings', {
  templateUrl: '/apps/fendra/templates/tavrin-fendra-app-settings',
  controller: inject(
    [
      '$attrs',
      '$scope',
      'SharedAppLogic',
      'TavrinProfileTabs',
      'appConfig',
      'tavgularComponentBindings',
      'tavrinIsOnMobilePhone',
      'tavrinLazyLoad',
    ],
    ($attrs, $scope, SharedAppLogic, TavrinProfileTabs, appConfig, tavgularComponentBindings, isOnPhone, { makeDialog }) => {
      const { initialTabId, dialogContainerKey } = tavgularComponentBindings<{ initialTabId?: string; dialogContainerKey?: string }>(
        $scope,
        $attrs,
        {
          initialTabId: '*',
          dialogContainerKey: '*',
        },
      );
      const { type } = TavrinControlsShared.apps.fendra;
      const HelpDialog = appConfig.getInContext('HelpDialog');

      expose($scope, {
        name: SharedAppLogic.getAppShortName(type),
        iconClassNames: SharedAppLogic.getAppIconClassNames(type),
        dialogContainerKey,
        rows: [
          {
            title: 'APP_SETTINGS',
            icon: 'tvi tvi-settings',
            open: makeDialog('tavrin.fendra.dialogs', 'FendraGeneralAppSettingsDialog'),
            isOpenAtFirst: initialTabId === TavrinProfileTabs.appSettings.id,
          },
          { title: 'PROFILE.TABS.THEME', icon: 'tvi tvi-theme-o', open: makeDialog('tavrin.dialogs', 'UserThemeDialog') },
          {
            title: 'PROFILE.TABS.NOTIFICATIONS',
            icon: 'tvi tvi-notifications-o',
            open: appConfig.getInContext('NotificationSettingsDialog'),
          },
          { title: 'GLOBAL_SEARCH.ARCHIVE', icon: 'tvi tvi-archive', open: makeDialog('tavrin.dialogs', 'UserArchiveDialog') },
          {
            title: 'PROFILE.TABS.OFFLINE_STORAGE',
            icon: 'tvi tvi-download',
            open: makeDialog('tavrin.fendra.dialogs', 'FendraAppSettingsOfflineDialog'),
          },
          { title: 'PROFILE.TABS.ADD_ONS', icon: 'tvi tvi-integrations', open: makeDialog('tavrin.dialogs', 'TavrinUserAddonsDialog') },
          // on other devices, the help is in the navigation
          ...(isOnPhone && HelpDialog ? [{ title: 'PROFILE.TABS.HELP', icon: 'tvi tvi-info', open: HelpDialog }] : []),
        ],
      });
    },
  ),
});
